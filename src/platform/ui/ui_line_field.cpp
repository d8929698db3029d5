/*
 * Wraps a single-line text object in a frame with a focus ring. The text itself lives in the text
 * object, while the field keeps the frame and the focus, and derives the text's box from the
 * frame. The owner passes presses, keys and idle time on and calls Draw; a press inside also takes
 * the focus, but one outside leaves it to the owner to remove.
 */
#include "platform/ui/ui_line_field.h"

#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/theme_paint.h"
#include "platform/ui/ui_windows.h"

namespace zv {

LineField::LineField(WindowRef window, const Rect& frame) : fWindow(window), fFrame(frame) {
  const Rect box = TextBox();
  uint32_t frameID;
  TXNNewObject(window, &box, kTXNSingleLine | kTXNMonostyled, nullptr, &fText, &frameID);
}

std::u16string LineField::Text() const {
  Handle text = nullptr;
  if (TXNGetData(fText, 0, kTXNEnd, &text) != 0) return {};
  // Frees the handle on return, after the characters were copied into the result.
  const OwnedHandle owned(text);
  return {reinterpret_cast<const char16_t*>(*text), static_cast<size_t>(GetHandleSize(text)) / 2};
}

void LineField::SetText(std::u16string_view text, size_t selected) {
  // Replaces everything from 0 to the end; the size is in bytes, so 5 characters count as 10.
  TXNSetData(fText, text.data(), static_cast<int32_t>(text.size() * sizeof(char16_t)), 0, kTXNEnd);
  TXNSetSelection(fText, 0, static_cast<int32_t>(selected));
}

void LineField::Place(const Rect& frame) {
  fFrame = frame;
  const Rect box = TextBox();
  TXNSetRectBounds(fText, &box, nullptr, false);
}

void LineField::Focus(bool focus) {
  if (fHasFocus == focus) return;
  fHasFocus = focus;
  TXNFocus(fText, focus);
  // Covers the ring, which reaches beyond the frame, so that Draw can paint or erase it.
  const Rect changed = Outset(fFrame, 3);
  InvalWindowRect(fWindow, &changed);
}

bool LineField::Press(const EventRecord& press) {
  CGrafPtr port;
  GetPort(&port);
  SetPortWindowPort(fWindow);
  // GlobalToLocal works in the current port, hence the switch before it. Only this copy is
  // converted; TXNClick gets the record as it came.
  Point local = press.where;
  GlobalToLocal(&local);
  const bool isInside = PtInRect(local, &fFrame);
  if (isInside) {
    Focus(true);
    TXNClick(fText, &press);
  }
  SetPort(port);
  return isInside;
}

bool LineField::EditByKey(const EventRecord& key) {
  if (!(key.modifiers & kCommandModifier)) return false;
  switch (key.message & 0xFF) {
    case 'a': TXNSelectAll(fText); return true;
    case 'c': TXNCopy(fText); return true;
    case 'v': TXNPaste(fText); return true;
    case 'x': TXNCut(fText); return true;
    default: return false;
  }
}

void LineField::Draw() const {
  const NormalDrawing around;
  // Without focus, an earlier ring has to be wiped with the window's background before the frame
  // is drawn.
  if (!fHasFocus) {
    const Rect ring = Outset(fFrame, 3);
    SetThemeBackground(1, ThemeDepth(), true);
    EraseRect(&ring);
  }
  const NormalDrawing normal;
  EraseRect(&fFrame);
  DrawThemeEditTextFrame(&fFrame, kThemeStateActive);
  if (fHasFocus) DrawThemeFocusRect(&fFrame, true);
  TXNDraw(fText, nullptr);
}

Rect LineField::TextBox() const {
  return RectOf(fFrame.left + 4, fFrame.top + 3, fFrame.right - 4, fFrame.bottom - 2);
}

}  // namespace zv
