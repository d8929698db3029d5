#include "toolbox/controls/basic/edit_box.h"

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kTextCursor = 1;
constexpr int32_t kSideMargin = 4;

int32_t LineHeightOfFields() {
  VComputingPainter painter;
  painter.SetFontByIndex(kButtonFont);
  return painter.GetLineHeight();
}

}  // namespace

VEditBox::VEditBox(VView* parent, int32_t command, const VRect* bounds)
    : VControl(parent, command, bounds) {
  SetCursorID(kTextCursor);
  VFrame::SetActive(true);
}

void VEditBox::SetNumberKind(NumberKind kind) {
  fNumbers = kind;
  if (VNatifEditFrame* editor = GetEditor()) editor->SetNumberKind(kind);
}

VRect VEditBox::TextRect() const {
  const int32_t height = std::min(LineHeightOfFields(), fHeight);
  return {kSideMargin, (fHeight - height) / 2, std::max(fWidth - 2 * kSideMargin, 0), height};
}

void VEditBox::SetSize(int32_t width, int32_t height, Redraw redraw) {
  VControl::SetSize(width, height, redraw);
  if (!fEditor) return;
  const VRect place = TextRect();
  fEditor->SetPosition(place.GetX(), place.GetY(), Redraw::kNone);
  fEditor->SetSize(place.GetWidth(), place.GetHeight(), Redraw::kNone);
}

void VEditBox::SetVisible(bool visible) {
  const FrameRef self(this);
  VControl::SetVisible(visible);
  if (self && !visible && HasFocus()) LoseFocus(nullptr);
}

// --- Typing ---

void VEditBox::MakeEditor() {
  const VRect place = TextRect();
  auto* editor = new VNatifEditFrame(this, &place);
  fEditor = editor;
  editor->SetNumberKind(fNumbers);
  if (const VValue* value = GetValue()) editor->SetValue(*value);
}

void VEditBox::TakeFocus() {
  VControl::TakeFocus();
  if (!fEditor) MakeEditor();
  GetEditor()->SetFocusState(true);
  GetEditor()->SelectAll();
}

void VEditBox::LoseFocus(VFrame* next) {
  const FrameRef self(this);
  if (fEditor) GetEditor()->SetFocusState(false);
  DestroyFrame(fEditor.get());
  if (self) VControl::LoseFocus(next);
}

void VEditBox::FocusIdle() {
  if (fEditor) fEditor->FocusIdle();
}

void VEditBox::HandleEventCode(int32_t code) {
  if (fEditor) fEditor->HandleEventCode(code);
}

// From elsewhere. What is being typed stays.
void VEditBox::ValueChanged(Redraw redraw) {
  const bool isTyping = fEditor && GetEditor()->IsModified();
  if (fEditor && !fIsCommitting && !isTyping) RestoreText();
  VControl::ValueChanged(redraw);
}

void VEditBox::ShowText(const VString& text) {
  if (!fEditor) return;
  GetEditor()->SetText(text);
  GetEditor()->SelectAll();
  GetEditor()->SetModified(true);
}

// The caret stays where it is, unless the text is another one.
void VEditBox::RestoreText() {
  const VValue* value = GetCommand() ? GetCommand()->GetValue() : nullptr;
  if (!GetCommand() || !fEditor) return;
  const VStr<1> nothing;
  if (!ShowsValue()) GetEditor()->SetValue(value ? *value : static_cast<const VValue&>(nothing));
  GetEditor()->SetModified(false);
}

bool VEditBox::ShowsValue() const {
  VText shown, value;
  GetEditor()->GetText(shown);
  if (GetCommand() && GetCommand()->GetValue()) GetCommand()->GetValue()->GetString(value);
  return shown.CompareNoWildcard(value, true) == 0;
}

bool VEditBox::HasTyped() const {
  return fEditor && GetEditor()->IsModified() && GetCommand() && !ShowsValue();
}

bool VEditBox::CommitText() {
  if (fIsCommitting || !HasTyped() || !GetValue()) return true;
  const FrameRef self(this);
  VText before, typed;
  GetValue()->GetString(before);
  GetEditor()->GetText(typed);
  fIsCommitting = true;
  GetCommand()->CopyValueFrom(this, typed, Redraw::kLater);
  const bool isAccepted = Send() != 0;
  if (!self) return true;
  fIsCommitting = false;
  if (!isAccepted) {
    if (GetCommand()) GetCommand()->CopyValueFrom(this, before, Redraw::kLater);
    if (fEditor) GetEditor()->SelectAll();
    return false;
  }
  RestoreText();  // the receiver may have changed it
  return true;
}

KeyResult VEditBox::HandleKey(VKeySwitch& key) {
  if (!IsVisible() || !HasFocus() || !fEditor) return kKeyNotUsed;
  const int16_t code = key.GetKey();
  const bool ends = (code == kReturnKey || code == kEnterKey) && !key.HasCommandKey();
  if (code == kEscapeKey && HasTyped()) {
    RestoreText();
    GetEditor()->SelectAll();
    return kKeyUsed;
  }
  if (ends && HasTyped()) {
    const FrameRef self(this);
    if (CommitText() && self && fEditor) GetEditor()->SelectAll();
    return kKeyUsed;
  }
  return fEditor->HandleKey(key);
}

bool VEditBox::HandleClick(VClic& click) {
  if (!IsActive()) return true;
  const FrameRef self(this);
  if (!HasFocus()) RequestFocus();
  if (!self || !HasFocus() || !fEditor) return true;
  int32_t h, v;
  fEditor->GetPosition(h, v);
  click.Offset(-h, -v);
  return click.IsSecondary() ? fEditor->HandleContextClick(click) : fEditor->HandleClick(click);
}

// Also in a bar, which has a menu of its own.
bool VEditBox::HandleContextClick(VClic& click) { return IsActive() && HandleClick(click); }

// --- Editing ---

intptr_t VEditBox::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  const bool isEdit = message >= kEditUndo && message <= kEditSelectAll;
  if (isEdit && fEditor && sender != fEditor.get())
    return fEditor->HandleMessage(sender, message, parameter);
  return VControl::HandleMessage(sender, message, parameter);
}

bool VEditBox::AcceptsScrapType(OSType type) const {
  return fEditor && fEditor->AcceptsScrapType(type);
}

int32_t VEditBox::GetEditState() { return fEditor ? fEditor->GetEditState() : 0; }

// What was taken belongs to whoever keeps the steps.
bool VEditBox::IsEditTarget() const { return HasTyped(); }

// --- Drawing ---

void VEditBox::DrawField(VPainter& painter) {
  VText text;
  const VValue* value = GetCommand() ? GetCommand()->GetValue() : nullptr;
  if (value && !fEditor) value->GetString(text);
  painter.DrawLabelBox(kTextFieldElement, IsUsable() ? kElementNormal : kElementDisabled, 0, 0,
                       fWidth, fHeight, nullptr, nullptr);
  if (text.IsEmpty()) return;
  painter.SetFontByIndex(kButtonFont);
  painter.SetTextColorIndex(IsUsable() ? kTextRole : kDisabledTextRole);
  const VRect place = TextRect();
  DrawTextInRect(painter, text, kAlignStart, kAlignCenter, &place);
}

void VEditBox::Draw(VPainter& painter) {
  DrawField(painter);
  DrawFocus(painter);
}

// --- Text box ---

bool VTextBox::HandleClick(VClic&) {
  if (IsUsable()) Send();
  return true;
}

void VTextBox::Draw(VPainter& painter) {
  constexpr int32_t kMargin = 5;
  painter.DrawLabelBox(kPanelElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr, nullptr);
  painter.DrawLabelBox(kSunkenFrameElement, kElementNormal, 0, 0, fWidth, fHeight, nullptr,
                       nullptr);
  const VValue* value = GetCommand() ? GetCommand()->GetValue() : nullptr;
  if (!value) return;
  VText text;
  value->GetString(text);
  painter.SetFontByIndex(kSmallMenuFont);
  painter.SetTextColorIndex(IsUsable() ? kTextRole : kDisabledTextRole);
  const UniView characters(text);
  std::u16string_view rest = characters;
  for (int32_t h = kMargin; !rest.empty(); h += fColumnWidth) {
    const size_t tab = std::min(rest.find(u'\t'), rest.size());
    painter.SetTextPosition(h, fHeight - 3 - painter.GetDescent() / 2);
    painter.DrawText(rest.substr(0, tab));
    rest.remove_prefix(std::min(tab + 1, rest.size()));
  }
}

}  // namespace zv
