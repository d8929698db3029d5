#include "design/toolkit/pictures/picture_tools.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <string>
#include <utility>

#include "data/structure/chooser_names.h"
#include "resources/design/toolkit.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr char kPenSize[] = "tPenSize", kGrid[] = "chkGrid", kZoom[] = "tZoom";
constexpr int kFirstTool = 1, kLastTool = 14;
constexpr int kPenSizes[] = {1, 2, 3, 4, 6, 8, 12, 16};  // by the items of their menu

PStr<31> ButtonOf(int tool) { return "tool" + std::to_string(tool); }

int ChosenPenSize(DialogContext& dialog) {
  const int32_t item = GetDialogNumVariable(dialog, kPenSize);
  return kPenSizes[std::clamp<int32_t>(item, 1, std::size(kPenSizes)) - 1];
}

int ChosenZoom(DialogContext& dialog) {
  return PStringToLong(GetDialogTextVariable(dialog, kZoom)) / 100;  // "300%"
}

// Keys and the tool lead to steps between those of the menu, which then has them, too.
void ShowZoom(DialogContext& dialog, int zoom) {
  if (ChosenZoom(dialog) == zoom) return;
  std::set<int> zooms{1, 2, 3, 4, 6, 8, 12, 16};
  zooms.insert(zoom);
  NameChoice choice;
  for (const int each : zooms)
    choice.Add(std::to_string(100 * each) + "%", static_cast<int16_t>(each));
  choice.SelectNumber(static_cast<int16_t>(zoom));
  DefineDialogVariable(dialog, kZoom, std::move(choice.names), true);
}

}  // namespace

void PreparePictureTools(DialogContext& dialog) { SetDialogNumVariable(dialog, kPenSize, 1); }

void ShowPictureTools(DialogContext& dialog, const PictureEditorView& editor) {
  for (int tool = kFirstTool; tool <= kLastTool; ++tool)
    SetDialogNumVariable(dialog, ButtonOf(tool), tool == static_cast<int>(editor.ink.tool));
  SetDialogNumVariable(dialog, kGrid, editor.ShowsGrid());
  ShowZoom(dialog, editor.GetZoom());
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
    editor.SetZoom(ChosenZoom(dialog));
  } else if (DialogNameEquals(object, kPenSize)) {
    editor.ink.penSize = ChosenPenSize(dialog);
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
  PictureEdit edit(picture, GetIndexedString(kChangePictureStepText).View());
  picture.DropSelection();
  std::optional<Dots> arranged =
      ArrangeCells(picture.dots, picture.grid, plan, size.width, size.height, size.fit);
  if (!arranged) {
    edit.Cancel();
    return Alert(kPictureTooLargeText);
  }
  picture.dots = std::move(*arranged);
  picture.grid = plan.grid;
  if (picture.cell >= plan.grid.Count()) picture.cell = kWholePicture;
}

}  // namespace zv
