// The names that inputs have in the page of a form. What a browser posts comes back under them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "toolbox/core/pstring.h"

namespace zv {

class VFormObject;

std::string WebFieldInputName(int16_t table, int16_t field);
bool IsWebInputOfTable(std::string_view name, int16_t table);  // of one of its fields
bool IsWebInputOfField(std::string_view name);                 // of any table
std::string WebVariableInputName(PView name, bool isInterprocess);
// Of an object that shows a field or variable; else empty. What stands on a page several times, as
// copies of a button do, has a name in each place. Radio buttons have that of their group, and the
// value posted is the variable's name.
std::string WebInputNameOf(VFormObject& object);

// One of these, or of a pressed picture.
bool IsWebInputName(std::string_view name);

// Of the buttons that forms without any of their own get.
constexpr char kWebDoneButton[] = "zzzdone", kWebCancelButton[] = "zzzcancel";

// Another one each time, above 0: browsers keep pictures by their addresses.
int32_t NewWebImageId();

}  // namespace zv
