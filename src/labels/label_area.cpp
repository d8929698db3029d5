/*
 * Offers undo and redo to the Edit menu from the history of a LabelDesign, so that areas on the
 * same design share their steps.
 */
#include "labels/label_area.h"

#include <string>
#include <string_view>

namespace zv {
namespace {

// An empty name leaves the menu text as it is, without a space at its end.
void AppendName(VString& text, std::string_view name) {
  if (!name.empty()) text.AppendString(VText(PView(" " + std::string(name))));
}

}  // namespace

int32_t LabelArea::GetEditState() {
  return (fSteps.History().CanUndo() ? EditBit(kEditUndo) : 0) |
         (fSteps.History().CanRedo() ? EditBit(kEditRedo) : 0);
}

// "Undo Move"
void LabelArea::GetUndoText(VString& text) const {
  VPlugIn::GetUndoText(text);
  AppendName(text, fSteps.History().GetUndoName());
}

void LabelArea::GetRedoText(VString& text) const {
  VPlugIn::GetRedoText(text);
  AppendName(text, fSteps.History().GetRedoName());
}

bool LabelArea::HandleCommand(VObject*, int32_t command, intptr_t) {
  // False leaves other commands to whoever called.
  if (command != kEditUndo && command != kEditRedo) return false;
  command == kEditUndo ? fSteps.Undo() : fSteps.Redo();
  return true;
}

}  // namespace zv
