// The editor in which a control shows its text.
#include <optional>
#include <utility>

#include "forms/look/look_context.h"
#include "forms/model/runtime/cut_number.h"
#include "forms/model/runtime/entry_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/text_entry.h"
#include "platform/ui/theme_text.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {

// --- In the window ---

bool VFormObject_TextEntry::IsEnterable(const VFormObjectRef*) {
  // An object without entry settings counts as enterable.
  return !Settings().entry || Settings().entry->isEnterable;
}

void VFormObject_TextEntry::SetFormatText(PView format, const VFormObjectRef* part) {
  VFormObject_Control::SetFormatText(format, part);
  // Only a loaded frame has to catch up; one created later loads its text with the new format
  // anyway.
  fFormatChanged = TextFrame() != nullptr;
}

void VFormObject_TextEntry::AttachToWindow(int32_t reason) {
  VFormObject_Control::AttachToWindow(reason);
  if (!IsInIdleRow()) InstallTextFrame();
}

void VFormObject_TextEntry::DetachFromWindow(int32_t) { DisposeTextFrame(); }

void VFormObject_TextEntry::OnHiddenChanged(bool hidden) {
  // An object that was hidden when attached has no frame yet. It gets one here once it is shown,
  // as InstallTextFrame does nothing for hidden objects.
  if (!TextFrame()) return InstallTextFrame();
  const VNoDrawFrameTextEdit quiet(TextFrame());
  TextFrame()->SetOption(kTextVisible, !hidden);
}

void VFormObject_TextEntry::OnMoved(const Rect&, const Rect& now) {
  VFilteredTextEdit* frame = TextFrame();
  if (!frame) return;
  const VNoDrawFrameTextEdit quiet(frame);
  const Rect area = TextFrameRect();
  frame->SetPosition(area.left, area.top, Redraw::kNone);
  frame->SetSize(area.right - area.left, area.bottom - area.top, Redraw::kNone);
  const bool hasSeveralLines = HasSeveralLines(now);
  // Only a change between one line and several needs more than the new place and size.
  if (hasSeveralLines == frame->GetOption(kTextMultiLine)) return;
  frame->SetOption(kTextMultiLine, hasSeveralLines);
  // While the object has the focus the text isn't reloaded, as the one for display would replace
  // what is being typed.
  if (!IsFocused()) LoadFrameText(false);
}

bool VFormObject_TextEntry::RefreshValue(bool force) {
  // While the text is entered it has no format.
  const bool hasNewFormat = !IsFocused() && std::exchange(fFormatChanged, false);
  // During entry the exchange above isn't reached, so fFormatChanged stays set and the first
  // refresh after the focus has gone applies the new format.
  if (!HasValueChanged(true) && !hasNewFormat) return false;
  // A variable can turn into a picture, and back.
  if (!UsesTextFrame()) {
    DisposeTextFrame();
  } else if (TextFrame()) {
    RefreshTextFrame();
  } else {
    // Nothing happens here if a frame isn't wanted now, such as for a hidden object; the new value
    // is still shown below.
    InstallTextFrame();
  }
  ShowNewValue();
  InvalidateVisible(force);
  return true;
}

// --- The frame ---

uint32_t VFormObject_TextEntry::TextFrameOptions() {
  uint32_t options = kTextEnterable | kTextDragAndDrop | kTextVisible;
  if (HasSeveralLines(GetWindowRect())) {
    options |= kTextMultiLine | kTextVerticalAutoScroll;
    if (GetVerticalScrollBarWidth() > 0) options |= kTextVerticalScrollBar;
    // Without a horizontal scroll bar the lines are wrapped at words; with one they run on and the
    // text scrolls sideways.
    options |= GetHorizontalScrollBarHeight() > 0
                   ? kTextHorizontalScrollBar | kTextHorizontalAutoScroll
                   : kTextWordWrap;
  } else {
    options |= kTextHorizontalAutoScroll;
  }
  // The font alone decides that a text is entered as a password.
  if (Settings().text.font == kPasswordFont) options |= kTextPassword;
  if (RetainTextConverter()->IsRightToLeft() || GetContext().IsDirectionReversed())
    options |= kTextRightToLeft;
  return options;
}

void VFormObject_TextEntry::InstallTextFrame() {
  VFormWindow* window = FindFormWindow(GetContext());
  // These tests let callers ask for a frame at any time: an existing one is kept, and none is made
  // on another page, in an idle row or for a value shown without text.
  if (!window || TextFrame() || IsHidden() || !IsOnCurrentPage() || IsInIdleRow() ||
      !UsesTextFrame())
    return;
  VFilteredTextEdit& frame = CreateTextFrame(*window);
  LoadFrameText(IsFocused());
  HasValueChanged(true);  // from now on: another record may be back soon
  // The frame may be created while the object already has the focus, so it has to catch up with
  // what GainFocus would have set.
  if (IsFocused()) frame.SetFocusState(IsFormWindowActive(GetContext()));
  // Drawing is allowed last, when text, style and focus are in place, so that no half prepared
  // editor appears.
  frame.SetOption(kTextNoDrawing, false);
}

// It doesn't draw yet.
VFilteredTextEdit& VFormObject_TextEntry::CreateTextFrame(VView& window) {
  const Rect area = TextFrameRect();
  const VRect bounds({area.top, area.left}, {area.bottom, area.right});
  // VRect takes its corners as points with the vertical coordinate first.
  fTextFrame = new VFilteredTextEdit(&window, TextFrameOptions() | kTextNoDrawing, &bounds);
  TextFrame()->SetCharSet(RetainTextConverter()->GetScript());
  ApplyTextStyle();
  UpdateTextFrameEnterable();
  TextFrame()->SetDropOwner(*this);
  // Idle calls are needed from now on: they serve the focused editor and take dropped texts.
  wantsIdle = true;
  return *TextFrame();
}

void VFormObject_TextEntry::StyleChanged() {
  if (!TextFrame()) return;
  ApplyTextStyle();
  UpdateTextFrameEnterable();
  VText shown;
  // GetFrameText is called for the alignment it returns. The text it fills in is dropped, so what
  // the user has typed stays.
  AlignTextFrame(GetFrameText(IsFocused(), shown));
}

void VFormObject_TextEntry::ApplyTextStyle() {
  VFilteredTextEdit* frame = TextFrame();
  if (!frame) return;
  const VNoDrawFrameTextEdit quiet(frame);
  const TextLook& text = Settings().text;
  frame->SetFont(text.font);
  frame->SetFontSize(text.size);
  frame->SetBold(text.face & kFaceBold);
  frame->SetItalic(text.face & kFaceItalic);
  frame->SetUnderline(text.face & kFaceUnderline);
  frame->SetOutline(text.face & kFaceOutline);
  frame->SetShadow(text.face & kFaceShadow);
}

void VFormObject_TextEntry::AlignTextFrame(int16_t alignment) {
  const VNoDrawFrameTextEdit quiet(TextFrame());
  // Alignments other than right and centre, once mapped, end at the left.
  switch (MapAlignment(alignment)) {
    case kJustifyRight: return TextFrame()->SetAlignment(TextAlignment::kRight);
    case kJustifyCenter: return TextFrame()->SetAlignment(TextAlignment::kCenter);
    default: return TextFrame()->SetAlignment(TextAlignment::kLeft);
  }
}

// Colours tell whether the text can be entered; the editor refuses keys by itself when it can't.
void VFormObject_TextEntry::UpdateTextFrameEnterable() {
  VFilteredTextEdit* frame = TextFrame();
  if (!frame) return;
  const VNoDrawFrameTextEdit quiet(frame);
  RGBColor fore{}, back{};
  VIObj(*this).GetColours(fore, back);
  frame->SetBackgroundRGB(back);
  frame->SetTextColor(fore);
  // MayChangeValue also covers disabled objects, so this has to be renewed when the state changes,
  // not only when the text does.
  frame->SetOption(kTextReadOnly, !MayChangeValue());
}

void VFormObject_TextEntry::LoadFrameText(bool forEntry) {
  VFilteredTextEdit* frame = TextFrame();
  if (!frame) return;
  const VNoDrawFrameTextEdit quiet(frame);
  VText text, before;
  const int16_t alignment = GetFrameText(forEntry, text);
  if (frame->GetMask().IsTemplate()) frame->SetMask(frame->GetMask());  // empties its places
  frame->GetText(before);
  // An equal text isn't set again, which leaves the editor's changes and their undo alone.
  if (std::u16string_view(UniView(text)) != std::u16string_view(UniView(before)))
    ShowStoredValue(*frame, text, GetValueType());
  AlignTextFrame(alignment);
  // For entry the selection is left to the caller: LoadEditText and RefreshTextFrame each place it
  // in their own way. A text for display is shown from its start.
  if (forEntry) return;
  frame->SetSelection(0, 0);
  frame->ScrollToSelection(false, true, true);
}

// The user who is typing in it keeps the selection.
void VFormObject_TextEntry::RefreshTextFrame() {
  VFilteredTextEdit& frame = *TextFrame();
  const VNoDrawFrameTextEdit quiet(&frame);
  VText before;
  int32_t start, end;
  // Length and selection are read before loading, which can change both.
  const int32_t length = frame.GetText(before);
  frame.GetSelection(start, end);
  LoadFrameText(IsFocused());
  UpdateTextFrameEnterable();
  if (!IsFocused()) return;
  // If all 5 characters were selected and the new text has 8, all 8 are selected. An empty text
  // with the caret at 0 passes the test too, but in several lines nothing is then selected.
  if (end - start == length) {  // also when there was none yet; a long one isn't to be wiped out
    if (length > 0 || !frame.GetOption(kTextMultiLine)) frame.SelectAll();
  } else {
    frame.SetSelection(start, end);
  }
}

// The editor draws in its own coordinates, straight into the port: a transparent text keeps what
// lies behind it.
void VFormObject_TextEntry::DrawTextFrame(VPainter* painter) {
  CGrafPtr port;
  GetPort(&port);
  std::optional<VPainter> own;
  // Without a painter one is made on the port that was current on entry, fetched before the port
  // is switched below.
  if (!painter) painter = &own.emplace(port);
  // It draws in the window even while the form is drawn in memory, and ends where that does.
  std::optional<ClipSaver> shown;
  // The clip is set in the port of the window, and the port is switched only for this block. The
  // saver is declared outside it, so the clip still holds while the editor draws.
  if (const WindowRef window = FindFormWindowRef(GetContext())) {
    const StPort inWindow(GetWindowPort(window));
    shown.emplace().ClipTo(GetClipRect());
  }
  const FramePlace place = TextFrame()->GetPlace();
  // The origin moves to the place of the editor and must be taken back, as the painter may belong
  // to the caller.
  painter->PushOrigin(place.originH, place.originV);
  TextFrame()->Draw(*painter);
  painter->PopOrigin();
}

// --- Numbers that are too wide ---

void VFormObject_TextEntry::HideCutNumber(VString& text, const Rect& area) {
  const int room = area.right - area.left;
  // The measured width may exceed the room by kBehindText before the number counts as cut.
  if (WidthInOneLine(text, area) - kBehindText <= room) return;
  // A single mark is put in first only to measure it; its width and the room then determine the
  // marks that replace the number.
  text.FromPString("<");
  text.FromPString(MarksOfCutNumber(room, WidthInOneLine(text, area)));
}

int32_t VFormObject_TextEntry::WidthInOneLine(const VString& text, const Rect& area) {
  int32_t width = 0, height = 0;
  // The rectangle has no height, as its top serves as bottom too; only its left and right edges
  // carry a size.
  MeasureValueText(text, {area.top, area.left, area.top, area.right}, false, width, height);
  return width;
}

}  // namespace zv
