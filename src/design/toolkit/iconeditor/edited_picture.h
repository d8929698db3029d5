// A picture while it is edited: one image, the cells that it may be divided into, the part that has
// been lifted, and the steps that can be taken back. It needs no window.
//
//   {
//     PictureEdit edit(picture, "Pencil");
//     DrawBrushLine(picture.dots, picture.GetArea(), from, to, brush);
//   }  // is one step now, of the rectangle that has changed
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "design/toolkit/iconeditor/picture_cells.h"
#include "design/toolkit/iconeditor/picture_selection.h"
#include "platform/base/undo_steps.h"

namespace zv {

constexpr int kWholePicture = -1;

struct EditedPicture {
  EditedPicture(Dots itsDots, CellGrid itsGrid) : dots(std::move(itsDots)), grid(itsGrid) {}
  EditedPicture(const EditedPicture&) = delete;
  EditedPicture& operator=(const EditedPicture&) = delete;

  Dots dots;  // without the selection
  CellGrid grid;
  int cell = kWholePicture;  // that view and tools are confined to
  std::optional<PictureSelection> selection;
  UndoSteps steps;

  DotRect GetArea() const;
  bool HasCells() const { return grid.Count() > 1; }
  // With the selection at its place.
  Dots GetSeen() const;
  // Into the picture; without one nothing happens.
  void DropSelection();
};

// Everything that changes a picture happens inside one.
class PictureEdit {
 public:
  PictureEdit(EditedPicture& picture, std::string_view name, UndoSeries series = kNoSeries);
  ~PictureEdit();  // a step, if anything has changed
  PictureEdit(const PictureEdit&) = delete;
  PictureEdit& operator=(const PictureEdit&) = delete;

  void Cancel();  // all is as before

 private:
  struct State;
  class Step;

  EditedPicture& fPicture;
  const std::string fName;
  const UndoSeries fSeries;
  std::unique_ptr<State> fBefore;
};

}  // namespace zv
