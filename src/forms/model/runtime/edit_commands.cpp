// The commands of the Edit menu in the text that a control edits.
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_window.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {

EditStatus VFormObject_Control::GetEditStatus() {
  const VFrameTextEdit* frame = GetEditFrame();
  if (!frame) return {.selectAll = true};
  int32_t start, end;
  frame->GetSelection(start, end);
  const bool mayChange = !frame->GetOption(kTextReadOnly);
  const bool mayCopy = end > start && !frame->GetOption(kTextPassword);
  return {.undo = mayChange && frame->CanUndo(),
          .redo = mayChange && frame->CanRedo(),
          .cut = mayCopy && mayChange,
          .copy = mayCopy,
          .paste = mayChange && ClipboardHasFlavor("TEXT"_4),
          .clear = mayChange,
          .selectAll = true};
}

void VFormObject_Control::EditText(void (*edit)(VFrameTextEdit&)) {
  VFrameTextEdit* frame = GetEditFrame();
  if (!frame || frame->GetOption(kTextReadOnly)) return;
  edit(*frame);
  fControl.isModified |= frame->IsModified();
  InvalidateVisible(false);
  CallObjectMethod(kEventTextChange);
}

void VFormObject_Control::Undo() {
  if (GetEditStatus().undo) EditText([](VFrameTextEdit& frame) { frame.Undo(); });
}

void VFormObject_Control::Redo() {
  if (GetEditStatus().redo) EditText([](VFrameTextEdit& frame) { frame.Redo(); });
}

void VFormObject_Control::Cut() {
  EditText([](VFrameTextEdit& frame) { frame.Cut(); });
}

void VFormObject_Control::Copy() {
  if (VFrameTextEdit* frame = GetEditFrame()) frame->Copy();
}

void VFormObject_Control::Paste() {
  EditText([](VFrameTextEdit& frame) { frame.Paste(); });
}

void VFormObject_Control::Clear() {
  EditText([](VFrameTextEdit& frame) { frame.Clear(false); });
}

void VFormObject_Control::SelectAll() {
  if (VFrameTextEdit* frame = GetEditFrame()) frame->SelectAll();
}

void VFormObject_Control::SetSelection(int32_t start, int32_t end) {
  VFrameTextEdit* frame = GetEditFrame();
  if (!frame) return;
  frame->SetSelection(start, end);
  frame->ScrollToSelection(false, true, true);
}

bool VFormObject_Control::GetEditText(VString& text) {
  text.Empty();
  const VFrameTextEdit* frame = GetEditFrame();
  if (frame) frame->GetText(text);
  return frame != nullptr;
}

void VFormObject_Control::SetEditText(const VString& text) {
  VFrameTextEdit* frame = GetEditFrame();
  if (!frame) return;
  const VNoDrawFrameTextEdit quiet(frame);
  frame->SetText(text);
}

void VFormObject_Control::Activate(bool active, bool takeFocus) {
  if (!IsFocused()) return;
  if (VFrameTextEdit* frame = GetEditFrame())
    frame->SetFocusState(active && (!takeFocus || IsFormWindowActive(GetContext())));
  InvalidateVisible(false);
}

bool VFormObject_Control::IsEditFrameLocked() {
  const VFrameTextEdit* frame = GetEditFrame();
  return frame && frame->GetOption(kTextDragAndDrop) && !frame->GetOption(kTextPassword);
}

}  // namespace zv
