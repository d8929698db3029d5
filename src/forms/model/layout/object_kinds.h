// What an object is for designers, by number: buttons, lists and menus are kinds of their own here,
// though all of them show a variable.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "data/structure/table_definition.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

int16_t KindOfObject(const LayoutObject& object);  // 0: none of them
PStr<255> NameOfKind(int16_t kind);
// The format is no text that anybody should read: its parts are properties of their own.
bool HasFormatParts(const LayoutObject& object);
PView UsualFormatOf(DisplayType type);  // of those that have parts, without a title; else empty
// Into which it can be turned, itself among them. Empty: it stays what it is.
std::span<const int16_t> FamilyOfKind(int16_t kind);
// With all settings that both kinds have, and the same key. Null: there is no such kind.
std::unique_ptr<LayoutObject> ConvertObject(const LayoutObject& object, int16_t kind,
                                            TableDefinition formTable);

}  // namespace zv
