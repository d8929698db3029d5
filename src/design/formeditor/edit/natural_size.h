// How large objects are by what they show.
#pragma once

#include "design/formeditor/layout_editor.h"
#include "forms/model/layout/object_places.h"

namespace zv {

// Nothing: it shows nothing that has a size of its own.
std::optional<ObjectSize> NaturalSizeOf(const LayoutObject& object, TableDefinition formTable);

// A box has room for its title; everything else may be as small as it likes.
ObjectSize LeastSizeOf(const LayoutObject& object);

bool HasNaturalSize(const LayoutEditor& editor);  // one of the selected objects has
void UseNaturalSize(LayoutEditor& editor);
bool UseNaturalSizeOf(LayoutEditor& editor, ObjectKey key);  // false: it has none

// A subform that follows its form gets as many whole rows as fit; others stay as they are.
void FitToForm(LayoutObject& object, TableDefinition formTable);

// Texts and places for entry keep their lines when these get higher or lower.
int HeightOfLines(const LayoutObject& object);  // 0: it has no such lines
void KeepLines(LayoutObject& object, int heightBefore);

}  // namespace zv
