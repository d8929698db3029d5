// Selected objects in rows and columns, and whole forms in another size.
#pragma once

#include "design/formeditor/layout_editor.h"

namespace zv {

struct CopyGrid {
  int16_t columns = 1, rows = 1;   // with the object itself
  int16_t across = 50, down = 50;  // from one to the next
  enum Numbering : uint8_t { kNone = 0, kByRows = 1, kByColumns = 2 } numbering = kByRows;
};

bool HasVariables(const LayoutEditor& editor);  // among the selected objects: they can be numbered
// Each object stands in the first cell, its copies right in front of it. False: there was nothing
// to do, or the user has stopped it, and all is as before.
bool DuplicateMany(LayoutEditor& editor, const CopyGrid& grid);

// A matrix and one other object inside its first cell are selected.
bool CanFillMatrix(const LayoutEditor& editor);
void FillMatrix(LayoutEditor& editor, CopyGrid::Numbering numbering);

// The selected variables get numbers behind their names, from the top down and from left to right.
void NumberVariables(LayoutEditor& editor, int16_t first, int16_t step);

// Everything on all pages. `scalesPictures`: else they keep their sizes.
void ScaleForm(LayoutEditor& editor, int32_t percent, bool scalesPictures);

}  // namespace zv
