#include "forms/model/runtime/edit_commands.h"

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_window.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {

EditStatus EditStatusOf(const VFrameTextEdit* editor) {
  if (!editor) return {.selectAll = true};
  int32_t start, end;
  editor->GetSelection(start, end);
  const bool mayChange = !editor->GetOption(kTextReadOnly);
  const bool mayCopy = end > start && !editor->GetOption(kTextPassword);
  return {.undo = mayChange && editor->CanUndo(),
          .redo = mayChange && editor->CanRedo(),
          .cut = mayCopy && mayChange,
          .copy = mayCopy,
          .paste = mayChange && ClipboardHasFlavor("TEXT"_4),
          .clear = mayChange,
          .selectAll = true};
}

void SelectInEditor(VFrameTextEdit* editor, int32_t start, int32_t end) {
  if (!editor) return;
  editor->SetSelection(start, end);
  editor->ScrollToSelection(false, true, true);
}

bool TextOfEditor(const VFrameTextEdit* editor, VString& text) {
  text.Empty();
  if (editor) editor->GetText(text);
  return editor != nullptr;
}

void SetTextOfEditor(VFrameTextEdit* editor, const VString& text) {
  if (!editor) return;
  const VNoDrawFrameTextEdit quiet(editor);
  editor->SetText(text);
}

// --- The text that a control edits ---

EditStatus VFormObject_Control::GetEditStatus() { return EditStatusOf(GetEditFrame()); }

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
  SelectInEditor(GetEditFrame(), start, end);
}

bool VFormObject_Control::GetEditText(VString& text) { return TextOfEditor(GetEditFrame(), text); }

void VFormObject_Control::SetEditText(const VString& text) {
  SetTextOfEditor(GetEditFrame(), text);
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
