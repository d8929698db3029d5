#include "design/toolkit/pictures/picture_tools.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <utility>

#include "design/toolkit/toolkit_changes.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr char kPenSize[] = "tPenSize", kGrid[] = "chkGrid", kZoom[] = "tZoom";
constexpr int kFirstTool = 1, kLastTool = 14;
// By the items of their menus.
constexpr int kZooms[] = {1, 2, 3, 4, 6, 8, 12, 16};
constexpr int kPenSizes[] = {1, 2, 3, 4, 6, 8, 12, 16};

PStr<31> ButtonOf(int tool) { return "tool" + std::to_string(tool); }

template <size_t count>
int Chosen(DialogContext& dialog, const char* menu, const int (&values)[count]) {
  const int32_t item = GetDialogNumVariable(dialog, menu);
  return values[std::clamp<int32_t>(item, 1, count) - 1];
}

}  // namespace

void PreparePictureTools(DialogContext& dialog) { SetDialogNumVariable(dialog, kPenSize, 1); }

void ShowPictureTools(DialogContext& dialog, const PictureEditorView& editor) {
  for (int tool = kFirstTool; tool <= kLastTool; ++tool)
    SetDialogNumVariable(dialog, ButtonOf(tool), tool == static_cast<int>(editor.ink.tool));
  SetDialogNumVariable(dialog, kGrid, editor.ShowsGrid());
  const auto* zoom = std::ranges::lower_bound(kZooms, editor.GetZoom());
  SetDialogNumVariable(dialog, kZoom,
                       static_cast<int32_t>(std::min(zoom, std::end(kZooms) - 1) - kZooms) + 1);
}

bool TakePictureTool(DialogContext& dialog, PView object, PictureEditorView& editor) {
  for (int tool = kFirstTool; tool <= kLastTool; ++tool) {
    if (!DialogNameEquals(object, ButtonOf(tool))) continue;
    editor.SetTool(static_cast<PictureTool>(tool));
    ShowPictureTools(dialog, editor);
    return true;
  }
  if (DialogNameEquals(object, kGrid)) {
    editor.ShowGrid(GetDialogNumVariable(dialog, kGrid) != 0);
  } else if (DialogNameEquals(object, kZoom)) {
    editor.SetZoom(Chosen(dialog, kZoom, kZooms));
  } else if (DialogNameEquals(object, kPenSize)) {
    editor.ink.penSize = Chosen(dialog, kPenSize, kPenSizes);
  } else {
    return false;
  }
  return true;
}

PictureSize SizeOfCells(const EditedPicture& picture) {
  return {picture.dots.width / picture.grid.columns, picture.dots.height / picture.grid.lines,
          CellFit::kTopLeft};
}

void ArrangePicture(EditedPicture& picture, const CellPlan& plan, const PictureSize& size) {
  constexpr int16_t kTooLargeText = 61;
  PictureEdit edit(picture, NameOfToolKitChange(kChangePicture).View());
  picture.DropSelection();
  std::optional<Dots> arranged =
      ArrangeCells(picture.dots, picture.grid, plan, size.width, size.height, size.fit);
  if (!arranged) {
    edit.Cancel();
    return Alert(PStr<255>(TextOfToolKit(kTooLargeText)));
  }
  picture.dots = std::move(*arranged);
  picture.grid = plan.grid;
  if (picture.cell >= plan.grid.Count()) picture.cell = kWholePicture;
}

}  // namespace zv
