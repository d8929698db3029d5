// The editor in which a control shows its text.
#include <algorithm>
#include <optional>

#include "forms/look/aligned_text.h"
#include "forms/look/look_context.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/theme_text.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/core/colours.h"
#include "toolbox/graphics/painter/painter_kinds.h"

namespace zv {

bool VFormObject_Control::UsesTextFrame() {
  if (!IsText()) return false;
  if (fActive) {
    const uint8_t type = GetValueType();
    return type != kZvPicture && type != kZvBoolean;
  }
  const uint8_t type = FieldTypeOf();
  return type != kPictureField && type != kBooleanField && type != kSubtableField;
}

// A single line that has room to spare keeps off the border.
Rect VFormObject_Control::TextAreaIn(Rect area) {
  constexpr int kWidestMargin = 3;
  if (GetBorderStyle() == 0 || HasSeveralLines(area)) return area;
  const int margin = std::max((area.bottom - area.top - LineHeight(fControl.text)) / 2, 0);
  InsetRect(&area, ClampToWord(std::min(margin, kWidestMargin)), ClampToWord(margin));
  return area;
}

Rect VFormObject_Control::TextFrameRect() { return WithScrollBars(TextAreaIn(GetWindowRect())); }

int16_t VFormObject_Control::GetFrameText(bool forEntry, VString& text) {
  int16_t alignment = GetJustification();
  if (forEntry) {
    GetValueText(text);
  } else {
    FormatValueText(text, &alignment);
  }
  return alignment;
}

int16_t VFormObject_Control::MapAlignment(int16_t alignment) {
  const bool standsRight = alignment == kJustOfSystem && RetainTextConverter()->IsRightToLeft() &&
                           !GetContext().IsDirectionReversed();
  return AlignmentToJustification(standsRight ? int16_t{kJustRight} : alignment);
}

// Areas that are too low for one and a half lines have one line, which doesn't wrap.
bool VFormObject_Control::HasSeveralLines(const Rect& area) {
  if (!IsText()) return false;
  return GetVerticalScrollBarWidth() > 0 || GetHorizontalScrollBarHeight() > 0 ||
         area.bottom - area.top >= LineHeight(fControl.text) * 3 / 2;
}

uint32_t VFormObject_Control::TextFrameOptions() {
  uint32_t options = kTextEnterable | kTextDragAndDrop | kTextVisible;
  const bool hasHorizontalBar = IsText() && GetHorizontalScrollBarHeight() > 0;
  if (HasSeveralLines(GetWindowRect())) {
    options |= kTextMultiLine | kTextVerticalAutoScroll;
    if (GetVerticalScrollBarWidth() > 0) options |= kTextVerticalScrollBar;
    options |=
        hasHorizontalBar ? kTextHorizontalScrollBar | kTextHorizontalAutoScroll : kTextWordWrap;
  } else {
    options |= kTextHorizontalAutoScroll;
  }
  if (IsText() && fControl.wrapsOnBackground) options |= kTextTransparent;
  if (fControl.text.font == kPasswordFont) options |= kTextPassword;
  if (RetainTextConverter()->IsRightToLeft() || GetContext().IsDirectionReversed())
    options |= kTextRightToLeft;
  return options;
}

void VFormObject_Control::InstallTextFrame() {
  VFormWindow* window = FindFormWindow(GetContext());
  if (!window || TextFrame() || IsHidden() || !IsOnCurrentPage() || IsInIdleRow() ||
      !UsesTextFrame())
    return;
  VFilteredTextEdit& frame = CreateTextFrame(*window);
  LoadFrameText(IsFocused());
  if (IsFocused()) frame.SetFocusState(IsFormWindowActive(GetContext()));
  frame.SetOption(kTextNoDrawing, false);
}

// It doesn't draw yet.
VFilteredTextEdit& VFormObject_Control::CreateTextFrame(VView& window) {
  const Rect area = TextFrameRect();
  const VRect bounds({area.top, area.left}, {area.bottom, area.right});
  fTextFrame = new VFilteredTextEdit(&window, TextFrameOptions() | kTextNoDrawing, &bounds);
  TextFrame()->SetCharSet(RetainTextConverter()->GetScript());
  ApplyTextStyle();
  UpdateTextFrameEnterable();
  wantsIdle = true;
  return *TextFrame();
}

void VFormObject_Control::ApplyTextStyle() {
  VFilteredTextEdit* frame = TextFrame();
  if (!frame) return;
  const VNoDrawFrameTextEdit quiet(frame);
  const TextLook& text = fControl.text;
  frame->SetFont(text.font);
  frame->SetFontSize(text.size);
  frame->SetBold(text.face & kFaceBold);
  frame->SetItalic(text.face & kFaceItalic);
  frame->SetUnderline(text.face & kFaceUnderline);
}

void VFormObject_Control::AlignTextFrame(int16_t alignment) {
  const VNoDrawFrameTextEdit quiet(TextFrame());
  switch (MapAlignment(alignment)) {
    case kJustifyRight: return TextFrame()->SetAlignment(TextAlignment::kRight);
    case kJustifyCenter: return TextFrame()->SetAlignment(TextAlignment::kCenter);
    default: return TextFrame()->SetAlignment(TextAlignment::kLeft);
  }
}

// Colours tell whether the text can be entered; the editor refuses keys by itself when it can't.
void VFormObject_Control::UpdateTextFrameEnterable() {
  VFilteredTextEdit* frame = TextFrame();
  if (!frame) return;
  const VNoDrawFrameTextEdit quiet(frame);
  RGBColor fore{}, back{};
  VIObj(*this).GetColours(fore, back);
  frame->SetBackgroundRGB(back);
  frame->SetTextColor(fore);
  frame->SetOption(kTextReadOnly, !MayChangeValue());
}

void VFormObject_Control::LoadFrameText(bool forEntry) {
  VFilteredTextEdit* frame = TextFrame();
  if (!frame) return;
  const VNoDrawFrameTextEdit quiet(frame);
  VText text, before;
  const int16_t alignment = GetFrameText(forEntry, text);
  if (frame->GetMask().IsTemplate()) frame->SetMask(frame->GetMask());  // empties its places
  frame->GetText(before);
  if (std::u16string_view(UniView(text)) != std::u16string_view(UniView(before)))
    frame->SetText(text);
  AlignTextFrame(alignment);
  if (forEntry) return;
  frame->SetSelection(0, 0);
  frame->ScrollToSelection(false, true, true);
}

// The user who is typing in it keeps the selection.
void VFormObject_Control::RefreshTextFrame() {
  VFilteredTextEdit& frame = *TextFrame();
  const VNoDrawFrameTextEdit quiet(&frame);
  VText before;
  int32_t start, end;
  const int32_t length = frame.GetText(before);
  frame.GetSelection(start, end);
  LoadFrameText(IsFocused());
  UpdateTextFrameEnterable();
  if (!IsFocused() || length == 0) return;
  if (end - start == length) {
    frame.SelectAll();
  } else {
    frame.SetSelection(start, end);
  }
}

void VFormObject_Control::EraseAroundTextFrame() {
  const Rect area = GetWindowRect();
  if (fControl.wrapsOnBackground || TextAreaIn(area) == area) return;
  RGBColor fore{}, back{};
  VIObj(*this).GetColours(fore, back);
  const StPortColors colours(fore, back);
  EraseRect(&area);
}

// The editor draws in its own coordinates, straight into the port: a transparent text keeps what
// lies behind it.
void VFormObject_Control::DrawTextFrame(VPainter* painter) {
  CGrafPtr port;
  GetPort(&port);
  std::optional<VPainter> own;
  if (!painter) painter = &own.emplace(port);
  const FramePlace place = TextFrame()->GetPlace();
  painter->PushOrigin(place.originH, place.originV);
  TextFrame()->Draw(*painter);
  painter->PopOrigin();
}

bool VFormObject_Control::HitsTextFrame(Point point) {
  if (!TextFrame()) return false;
  const Rect own = GetWindowRect(), withBars = TextFrameRect();
  return !PtInRect(point, &own) && PtInRect(point, &withBars);
}

}  // namespace zv
