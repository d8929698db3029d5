/*
 * Lays a text field in a bordered box and decides when typing is over. Keys and edit commands go
 * on to the field, except the keys that end the editing and the function keys. Each way of ending
 * runs through one callback that may delete the editor, so no member is touched after it.
 */
#include "toolbox/views/cells/cell_editor.h"

#include <algorithm>
#include <utility>

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {

VCellEditor::VCellEditor(VView& table, std::function<void(bool)> end)
    : VView(&table), fText(new VNatifEditFrame(this)), fEnd(std::move(end)) {
  VFrame::SetActive(true);
}

void VCellEditor::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VView::SetSize(width, height, redraw);
  // The inset leaves the border uncovered: a box of 80 by 20 gives a field of 76 by 18. Very small
  // cells give 0, not a negative size.
  fText->SetPosition(2, 1, Redraw::kNone);
  fText->SetSize(std::max(width - 4, 0), std::max(height - 2, 0), Redraw::kLater);
}

void VCellEditor::Draw(VPainter& painter) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFieldRole);
  painter.SetLineColorIndex(kSelectionRole);
  painter.SetLineWidth(1);
  painter.DrawRect(0, 0, GetWidth(), GetHeight());
}

void VCellEditor::End(bool takes) {
  const auto end = fEnd;  // it goes with the editor
  end(takes);
}

KeyResult VCellEditor::HandleKey(VKeySwitch& key) {
  switch (key.GetKey()) {
    case kReturnKey:
    case kEnterKey:
    case kTabKey: End(true); return kKeyUsed;
    case kEscapeKey: End(false); return kKeyUsed;
    default: break;
  }
  constexpr int16_t kFunctionKeys = 12;
  const bool isFunctionKey = key.GetKey() >= kF1Key && key.GetKey() < kF1Key + kFunctionKeys;
  // Function keys are reported as not used, so that the caller can still act on them.
  return isFunctionKey ? kKeyNotUsed : fText->HandleKey(key);
}

void VCellEditor::TakeFocus() {
  VView::TakeFocus();
  fText->SetFocusState(true);
  fText->SelectAll();
}

void VCellEditor::LoseFocus(VFrame* next) {
  // Giving up the focus may already destroy the editor; End reads a member, so it runs only if the
  // editor is still there.
  const FrameRef self(this);
  fText->SetFocusState(false);
  VView::LoseFocus(next);
  if (self) End(true);
}

intptr_t VCellEditor::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  // Relies on the edit commands being numbered without foreign ones between undo and select all.
  const bool isEdit = message >= kEditUndo && message <= kEditSelectAll;
  return isEdit ? fText->HandleMessage(sender, message, parameter)
                : VView::HandleMessage(sender, message, parameter);
}

}  // namespace zv
