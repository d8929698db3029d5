// The commands of the Edit menu in a control: on its text, or on its picture as a whole.
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/picture_value.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {

EditStatus VFormObject_Control::GetEditStatus() {
  const VFrameTextEdit* frame = GetEditFrame();
  if (!frame) {
    const bool isPicture = GetValueType() == kZvPicture, mayChange = IsText() && MayChangeValue();
    return {.cut = isPicture && mayChange,
            .copy = isPicture,
            .paste = isPicture && mayChange && ClipboardHasFlavor("PICT"_4),
            .clear = mayChange,
            .selectAll = true};
  }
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

void VFormObject_Control::ReplaceWholeValue(const TypedValue& value) {
  const ObjectGuard guard(this);
  SetValue(value, false);
  SetModified(true);
  InvalidateVisible(false);
  CallObjectMethod(kEventDataChange, Preparation::kResetModifiedFlags);
  if (guard) CallObjectMethod(kEventTextChange);
}

void VFormObject_Control::Undo() {
  if (GetEditStatus().undo) EditText([](VFrameTextEdit& frame) { frame.Undo(); });
}

void VFormObject_Control::Redo() {
  if (GetEditStatus().redo) EditText([](VFrameTextEdit& frame) { frame.Redo(); });
}

void VFormObject_Control::Cut() {
  if (!GetEditFrame()) return VFormObject::Cut();
  EditText([](VFrameTextEdit& frame) { frame.Cut(); });
}

void VFormObject_Control::Copy() {
  if (VFrameTextEdit* frame = GetEditFrame()) return frame->Copy();
  TypedValue value;
  if (GetValue(value) && value.type == kZvPicture) CopyPictureToClipboard(value);
}

void VFormObject_Control::Paste() {
  if (GetEditFrame()) return EditText([](VFrameTextEdit& frame) { frame.Paste(); });
  if (!GetEditStatus().paste) return;
  const OwnedValue picture = PastePictureFromClipboard();
  if (picture.bytes.data) ReplaceWholeValue(picture);
}

void VFormObject_Control::Clear() {
  if (GetEditFrame()) return EditText([](VFrameTextEdit& frame) { frame.Clear(false); });
  const uint8_t type = GetValueType();
  if (!IsText() || !MayChangeValue() || (type != kZvPicture && type != kZvBoolean)) return;
  TypedValue empty{};
  empty.type = type;
  ReplaceWholeValue(empty);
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

bool VFormObject_Control::IsEditFrameLocked() {
  const VFrameTextEdit* frame = GetEditFrame();
  return frame && frame->GetOption(kTextDragAndDrop) && !frame->GetOption(kTextPassword);
}

}  // namespace zv
