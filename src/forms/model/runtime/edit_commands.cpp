// What the Edit menu and commands do in the editor of an object.
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_window.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {

// Without an editor only Select All is on. A read-only text bars what would change it, a password
// bars Cut and Copy, and Paste needs text on the clipboard.
EditStatus VFormObject::GetStatusOfEditor() {
  const VFrameTextEdit* editor = GetEditFrame();
  if (!editor) return {.selectAll = true};
  int32_t start, end;
  editor->GetSelection(start, end);
  const bool mayChange = !editor->GetOption(kTextReadOnly);
  const bool mayCopy = end > start && !editor->GetOption(kTextPassword);
  return {.undo = mayChange && editor->CanUndo(),
          .redo = mayChange && editor->CanRedo(),
          .cut = mayCopy && mayChange,
          .copy = mayCopy,
          .paste = mayChange && MayPaste({"TEXT"_4}),
          .clear = mayChange,
          .selectAll = true};
}

// The way of the commands that change text: it refuses read-only editors, and it reports to
// TextWasEdited even if `edit` changed nothing.
void VFormObject::EditText(void (*edit)(VFrameTextEdit&)) {
  VFrameTextEdit* editor = GetEditFrame();
  if (!editor || editor->GetOption(kTextReadOnly)) return;
  edit(*editor);
  TextWasEdited(*editor);
}

void VFormObject::Undo() {
  // Asked first, because EditText would report an edit with nothing to undo.
  if (GetEditStatus().undo) EditText([](VFrameTextEdit& editor) { editor.Undo(); });
}

void VFormObject::Redo() {
  if (GetEditStatus().redo) EditText([](VFrameTextEdit& editor) { editor.Redo(); });
}

void VFormObject::Cut() {
  // One edit, so the text change is reported once.
  if (GetEditFrame()) return EditText([](VFrameTextEdit& editor) { editor.Cut(); });
  Copy();
  Clear();
}

void VFormObject::Copy() {
  if (VFrameTextEdit* editor = GetEditFrame()) editor->Copy();
}

void VFormObject::Paste() {
  EditText([](VFrameTextEdit& editor) { editor.Paste(); });
}

void VFormObject::Clear() {
  EditText([](VFrameTextEdit& editor) { editor.Clear(false); });
}

void VFormObject::SelectAll() {
  if (VFrameTextEdit* editor = GetEditFrame()) editor->SelectAll();
}

void VFormObject::SetSelection(int32_t start, int32_t end) {
  VFrameTextEdit* editor = GetEditFrame();
  if (!editor) return;
  editor->SetSelection(start, end);
  editor->ScrollToSelection(false, true, true);
}

bool VFormObject::GetEditText(VString& text) {
  text.Empty();
  const VFrameTextEdit* editor = GetEditFrame();
  if (editor) editor->GetText(text);
  return editor != nullptr;
}

// Doesn't go through TextWasEdited, so no method for a text change runs from here, and read-only
// editors aren't refused.
void VFormObject::SetEditText(const VString& text) {
  VFrameTextEdit* editor = GetEditFrame();
  if (!editor) return;
  const VNoDrawFrameTextEdit quiet(editor);
  editor->Clear(true);  // a mask would keep what the new text is too short for
  editor->SetText(text);
}

void VFormObject_Control::TextWasEdited(VFrameTextEdit& editor) {
  // Once set it stays: an undo back to the old text doesn't reset it here.
  fControl.isModified |= editor.IsModified();
  InvalidateVisible(false);
  // Last, since the method may do anything to the object.
  CallObjectMethod(kEventTextChange);
}

void VFormObject_Control::Activate(bool active, bool takeFocus) {
  if (!IsFocused()) return;
  // Losing activity always clears the focus state. Gaining it sets the state, but with `takeFocus`
  // only in the active form window.
  if (VFrameTextEdit* frame = GetEditFrame())
    frame->SetFocusState(active && (!takeFocus || IsFormWindowActive(GetContext())));
  InvalidateVisible(false);
}

}  // namespace zv
