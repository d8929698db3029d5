// What the pictures' page asks for. Each answers nothing, or false, when the user cancels.
#pragma once

#include <optional>
#include <string>

#include "design/toolkit/iconeditor/picture_selection.h"
#include "design/toolkit/pictures/picture_edits.h"

namespace zv {

struct PictureProperties {
  NewLibraryPicture entry;
  int width = 100, height = 100;  // of all of it
};
// With `isNew` the number can be chosen, and must be free.
bool AskForPicture(PictureProperties& picture, bool isNew);

// Rows, columns or cells to insert or remove; `current`: the cell that is edited.
std::optional<CellPlan> AskForCells(CellGrid grid, int current, bool inserts);

struct PictureSize {
  int width = 0, height = 0;  // of a cell
  CellFit fit = CellFit::kTopLeft;
};
bool AskForSize(PictureSize& size);

bool AskForText(EditedText& text);

}  // namespace zv
