/*
 * Implements the TextEdit calls on records that keep the classic public fields beside a
 * TextEditState with layout, selection and styles. MakeRecord builds both for TENew and
 * TEStyleNew; the editing calls reach the state through the handle and leave text, caret and
 * drawing to it. Where a call changes text or alignment itself, the layout comes first, then
 * GiveSelection, then any drawing. TETextBox needs no record and draws straight into the current
 * port.
 */
#include "platform/ui/text_edit.h"

#include <algorithm>
#include <utility>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/text_edit_state.h"

namespace zv {
namespace {

TEHandle MakeRecord(const Rect* dest, const Rect* view) {
  CGrafPtr port;
  GetPort(&port);
  auto* slot = static_cast<TEHandle>(LowNew(sizeof(TEPtr)));
  Handle text = NewHandle(0);
  if (!slot || !text) {
    LowFree(slot);
    DisposeHandle(text);
    return nullptr;
  }
  auto* te = new TERec;
  *slot = te;
  te->destRect = *dest;
  te->viewRect = *view;
  te->hText = text;
  te->inPort = port;
  const TextState state = port ? port->text : TextState{};
  te->txFont = state.font;
  te->txFace = state.face;
  te->txMode = state.mode;
  te->txSize = state.size;
  const FontMetrics& metrics = GlyphFont::Of(state.font, state.size, state.face).Metrics();
  te->lineHeight = static_cast<int16_t>(metrics.LineHeight());
  te->fontAscent = metrics.ascent;
  te->state = std::make_unique<TextEditState>(*te);
  return slot;
}

}  // namespace

TEHandle TENew(const Rect* dest, const Rect* view) {
  TEHandle te = MakeRecord(dest, view);
  if (te) (*te)->state->TakeText();
  return te;
}

TEHandle TEStyleNew(const Rect* dest, const Rect* view) {
  TEHandle te = MakeRecord(dest, view);
  if (!te) return te;
  TERec& record = **te;
  // The plain style has to be taken before -1 overwrites size and line metrics; in TextEdit, -1
  // there marks a record with styles.
  record.state->styles = TextEditStyles(record.state->PlainStyle());
  record.txSize = record.lineHeight = record.fontAscent = -1;
  record.state->TakeText();
  return te;
}

void TEDispose(TEHandle te) {
  if (!te) return;
  DisposeHandle((*te)->hText);
  delete *te;
  LowFree(te);
}

void TESetText(const void* text, int32_t length, TEHandle te) {
  TextEditState& state = StateOf(te);
  length = std::clamp(length, 0, kMaxTextEditLength);
  // Read before the old text goes: the new text takes the style of the first character throughout.
  const TextStyle style = state.styles ? state.styles->At(0) : TextStyle{};
  state.Replace(0, state.te.teLength, text, length, TextEditStyles(style, length));
  state.core.Select(state.te.teLength, state.te.teLength);
  state.LayOut();
  state.GiveSelection();
}

// The record's own handle, not a copy: TEDispose frees it, and after changing its bytes a caller
// needs TECalText.
Handle TEGetText(TEHandle te) { return (*te)->hText; }

void TEInsert(const void* text, int32_t length, TEHandle te) {
  TEStyleInsert(text, length, nullptr, te);
}

void TEDelete(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (state.core.HasRange()) state.Insert("", 0);
}

void TEKey(int16_t character, TEHandle te) {
  enum : uint8_t { kBackspace = 8, kLeft = 28, kRight, kUp, kDown, kForwardDelete = 127 };
  TextEditState& state = StateOf(te);
  const int32_t startBefore = state.core.Start(), endBefore = state.core.End();
  const auto key = static_cast<uint8_t>(character);
  switch (key) {
    case kLeft:
    case kRight:
    case kUp:
    case kDown:
      // Codes 28 to 31 become moves 0 to 3, so CaretMove has to list left, right, up and down in
      // this order.
      state.core.Move(state.layout, static_cast<CaretMove>(key - kLeft), false);
      state.SelectionChanged(startBefore, endBefore);
      if (state.features & 1u << kTEAutoScroll) state.ShowSelection();
      return;
    case kBackspace:
    case kForwardDelete:
      // Without a range, the neighbouring character is selected first and then deleted like any
      // selection. The layout finds its border, instead of a fixed step of one byte. If the range
      // is still empty, the text stays as it is.
      if (!state.core.HasRange()) {
        const int32_t other = key == kBackspace ? state.layout.PreviousCharacter(startBefore)
                                                : state.layout.NextCharacter(startBefore);
        state.core.Select(startBefore, other);
      }
      if (state.core.HasRange()) state.Insert("", 0);
      return;
    default: state.Insert(&key, 1);
  }
}

void TESetSelect(int32_t start, int32_t end, TEHandle te) {
  TextEditState& state = StateOf(te);
  start = std::clamp<int32_t>(start, 0, state.te.teLength);
  // The lower limit for end is start, so with 10 characters 7 to 3 becomes a caret at 7, and 2 to
  // 32767 selects 2 to 10.
  state.Select(start, std::clamp<int32_t>(end, start, state.te.teLength));
}

void TEClick(Point local, Boolean extend, TEHandle te) {
  TextEditState& state = StateOf(te);
  state.core.FollowMouse(state, local, extend);
}

void TEActivate(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (std::exchange(state.active, true)) return;
  state.core.RestartBlink(true);
  state.RedrawText(state.core.Start(), state.core.End());
}

void TEDeactivate(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (!std::exchange(state.active, false)) return;
  state.core.RestartBlink(false);
  state.RedrawText(state.core.Start(), state.core.End());
}

void TEIdle(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (!state.active || !state.core.BlinkIsDue()) return;
  const EditPort port(state.te.inPort, state.te.viewRect, state.te.txMode);
  if (port) state.InvertCaret();
}

void TECalText(TEHandle te) { (*te)->state->TakeText(); }

void TEUpdate(const Rect* area, TEHandle te) { StateOf(te).Redraw(*area); }

void TEScroll(int16_t dh, int16_t dv, TEHandle te) { StateOf(te).Scroll(dh, dv); }

void TEAutoView(Boolean on, TEHandle te) { TEFeatureFlag(kTEAutoScroll, on ? 1 : 0, te); }

void TESelView(TEHandle te) {
  TextEditState& state = StateOf(te);
  if (state.features & 1u << kTEAutoScroll) state.ShowSelection();
}

void TESetAlignment(int16_t just, TEHandle te) {
  TextEditState& state = StateOf(te);
  state.te.just = just;
  state.LayOut();
  state.GiveSelection();
  state.Redraw(state.te.viewRect);
}

int32_t TEGetHeight(int32_t lastLine, int32_t firstLine, TEHandle te) {
  const TERec& record = **te;
  const auto& lines = record.state->layout.Lines();
  firstLine = std::max(firstLine, 1);
  lastLine = std::min<int32_t>(lastLine, record.nLines);
  if (lastLine < firstLine) return 0;
  return lines[static_cast<size_t>(lastLine) - 1].Bottom() -
         lines[static_cast<size_t>(firstLine) - 1].top;
}

Point TEGetPoint(int16_t offset, TEHandle te) {
  const TextEditState& state = StateOf(te);
  const int32_t at = std::clamp<int32_t>(offset, 0, state.te.teLength);
  const TextLine& line = state.layout.Lines()[static_cast<size_t>(state.layout.LineOfOffset(at))];
  // The point lies at the bottom of the line. The sums are made in 64 bits, so they can't wrap
  // before they are cut to 16.
  return {ClampToShort(int64_t{state.Origin().v} + line.Bottom()),
          ClampToShort(int64_t{state.Origin().h} + state.layout.PointOfOffset(at).h)};
}

void TETextBox(const void* text, int32_t length, const Rect* box, int16_t just) {
  CGrafPtr port;
  GetPort(&port);
  if (!port) return;
  EraseRect(box);
  const TextState& state = port->text;
  const ByteText source(text, std::max(length, 0),
                        {state.font, state.size, state.face, port->fore});
  const int32_t width = std::max(0, box->right - box->left - kTextEditInset);
  TextLayout layout;
  layout.Build(source,
               {.wrapWidth = width, .align = AlignOf(just), .extraSpace = state.spaceExtra});
  // `inside` begins as the box and ends as its overlap with the port's clip, so nothing is drawn
  // outside either; the old clip is kept to be set again afterwards.
  OwnedRegion clip = MakeRegion(), inside = MakeRegion(*box);
  GetClip(clip.get());
  SectRgn(clip.get(), inside.get(), inside.get());
  SetClip(inside.get());
  layout.Draw(port, {box->left + kTextEditInset, box->top}, box->top, box->bottom);
  SetClip(clip.get());
}

int16_t TEFeatureFlag(int16_t feature, int16_t action, TEHandle te) {
  uint32_t& features = (*te)->state->features;
  // The mask keeps the shift below 32. An action other than 0 and 1 changes nothing and just asks
  // for the old value.
  const uint32_t bit = 1u << (feature & 31);
  const int16_t before = features & bit ? 1 : 0;
  if (action == 0) features &= ~bit;
  if (action == 1) features |= bit;
  return before;
}

}  // namespace zv
