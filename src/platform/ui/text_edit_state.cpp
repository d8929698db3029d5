/*
 * Keeps a TextEdit record, its line layout and the selection in EditCore in step, and draws the
 * result. StateOf takes over what the program has changed in the record. An edit runs in a fixed
 * order: Replace changes bytes and styles, LayOut breaks the lines again, GiveSelection writes the
 * selection back to the record, and Redraw shows it. The layout holds offsets into the text
 * handle, so it must be rebuilt before the selection is measured or drawn.
 */
#include "platform/ui/text_edit_state.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_caret.h"

namespace zv {

// Compares lengths alone: the end of the last laid-out line against teLength. Bytes changed at
// equal length keep their old line breaks until TakeText runs. The layout must have been built
// before, since its last line is read.
TextEditState& StateOf(TEHandle te) {
  TextEditState& state = *(*te)->state;
  const bool isStale = state.layout.Lines().back().end != state.te.teLength;
  isStale ? state.TakeText() : state.TakeSelection();
  return state;
}

void TextEditState::GetCharacters(int32_t start, int32_t end, char16_t* out) const {
  const auto* text = reinterpret_cast<const uint8_t*>(*te.hText);
  for (int32_t next; start < end; start = next) {
    const TextStyle style = StyleAt(start, next);
    // A run may reach past the wanted range, so it is cut at `end`; the lower bound moves on by at
    // least one character, so the loop ends.
    next = std::clamp(next, start + 1, end);
    CharactersOfText(text + start, next - start, style.font, out);
    out += next - start;
  }
}

TextStyle TextEditState::PlainStyle() const {
  return {te.txFont, te.txSize, te.txFace, te.inPort ? te.inPort->fore : RGBColor{}};
}

TextStyle TextEditState::StyleAt(int32_t offset, int32_t& runEnd) const {
  runEnd = te.teLength;
  return styles ? styles->At(offset, &runEnd) : PlainStyle();
}

TextStyle TextEditState::TypingStyle() const {
  return typing ? *typing : styles ? styles->At(te.teLength) : PlainStyle();
}

// Text that replaces a range takes the style of its first character. At a caret it continues the
// character before: a caret at 5 takes the style at 4, a caret at 0 the one at 0.
TextStyle TextEditState::StyleOfInsertion() const {
  if (typing) return *typing;
  if (!styles) return PlainStyle();
  return styles->At(core.HasRange() ? core.Start() : std::max(0, core.Start() - 1));
}

void TextEditState::TakeSelection() {
  const int32_t start = std::clamp<int32_t>(te.selStart, 0, te.teLength);
  const int32_t end = std::clamp<int32_t>(te.selEnd, start, te.teLength);
  // Select forgets the column kept for up and down and makes the start the anchor, so an unchanged
  // selection is left alone.
  if (start != core.Start() || end != core.End()) core.Select(start, end);
}

void TextEditState::GiveSelection() {
  te.selStart = static_cast<int16_t>(core.Start());
  te.selEnd = static_cast<int16_t>(core.End());
  const LayoutPoint origin = Origin();
  te.selRect = core.HasRange()
                   ? layout.SelectionBoxes(core.Start(), core.End(), origin, te.viewRect.right)[0]
                   : EditCore::CaretBox(layout, core.Start(), origin, te.viewRect);
}

void TextEditState::TakeText() {
  te.teLength = static_cast<int16_t>(std::min(GetHandleSize(te.hText), kMaxTextEditLength));
  // The styles must cover exactly the text. If they know 10 characters and 7 are left, those from
  // 7 on are dropped; if there are now 12, the last two take the style found at 10.
  if (styles && styles->Length() != te.teLength) {
    const int32_t known = styles->Length();
    if (known > te.teLength) {
      styles->Replace(te.teLength, known, TextEditStyles(styles->At(te.teLength)));
    } else {
      styles->Replace(known, known, TextEditStyles(styles->At(known), te.teLength - known));
    }
  }
  LayOut();
  TakeSelection();
  GiveSelection();
}

void TextEditState::LayOut() {
  const int32_t width = te.destRect.right - te.destRect.left - kTextEditInset;
  layout.Build(*this, {.wrapWidth = te.crOnly < 0 ? LayoutParams::kNoWrap : std::max(width, 0),
                       .boxWidth = width,
                       .align = AlignOf(te.just),
                       .lineHeight = std::max<int16_t>(te.lineHeight, 0),
                       .ascent = te.fontAscent});
  te.lineStarts.clear();
  // The empty line after a final return starts at the length and is left out: two letters and a
  // return give lineStarts 0, 3 and nLines 1. An empty text has nLines 0 and the single entry 0.
  for (const TextLine& line : layout.Lines())
    if (line.start < te.teLength) te.lineStarts.push_back(static_cast<int16_t>(line.start));
  te.nLines = static_cast<int16_t>(te.lineStarts.size());
  te.lineStarts.push_back(te.teLength);
}

// Leaves layout and selection to the caller. If the result would exceed 32767 characters or the
// handle cannot grow, text, length and styles stay as they were.
void TextEditState::Replace(int32_t start, int32_t end, const void* text, int32_t length,
                            const TextEditStyles& with) {
  const int32_t before = te.teLength, after = before - (end - start) + length;
  if (after > kMaxTextEditLength || length < 0) return;
  // `text` may lie in a block that moves when the handle is resized, so it is copied first.
  const std::string inserted(static_cast<const char*>(text), static_cast<size_t>(length));
  const int8_t state = HGetState(te.hText);
  HUnlock(te.hText);
  // Growing comes before the move, shrinking after it. Replacing 2 to 5 of 10 characters by 4
  // gives 11: the last 5 bytes move from 5 to 6, then the 4 are written at 2.
  if (after > before) SetHandleSize(te.hText, after);
  if (GetHandleSize(te.hText) >= after) {
    std::memmove(*te.hText + start + length, *te.hText + end, static_cast<size_t>(before - end));
    std::memcpy(*te.hText + start, inserted.data(), inserted.size());
    SetHandleSize(te.hText, after);
    te.teLength = static_cast<int16_t>(after);
    if (styles) styles->Replace(start, end, with);
    typing.reset();
  }
  HSetState(te.hText, state);
}

void TextEditState::Insert(const void* text, int32_t length) {
  // The old height is kept because lines that vanish at the bottom must be erased too.
  const int32_t bottom = layout.Height(), lengthBefore = te.teLength;
  const int32_t start = core.Start(), end = core.End();
  Replace(start, end, text, length, TextEditStyles(StyleOfInsertion(), length));
  // Replace returns nothing, so the new length tells whether it went through; if not, the
  // selection stays.
  if (te.teLength == lengthBefore - (end - start) + length)
    core.Select(start + length, start + length);
  LayOut();
  GiveSelection();
  core.RestartBlink(active);
  // A word may have moved back into the line before.
  const int32_t line = std::max(0, layout.LineOfOffset(start) - 1);
  const int32_t top = Origin().v + layout.Lines()[static_cast<size_t>(line)].top;
  Redraw({ClampToShort(top), te.viewRect.left,
          ClampToShort(Origin().v + std::max(bottom, layout.Height())), te.viewRect.right});
  if (te.state->features & 1u << kTEAutoScroll) ShowSelection();
}

void TextEditState::Select(int32_t start, int32_t end) {
  const int32_t startBefore = core.Start(), endBefore = core.End();
  core.Select(start, end);
  SelectionChanged(startBefore, endBefore);
}

// The chosen typing style ends once the selection really moves. `core` already holds the new
// selection, so redrawing the old range takes its marks away.
void TextEditState::SelectionChanged(int32_t startBefore, int32_t endBefore) {
  if (startBefore == core.Start() && endBefore == core.End()) return;
  typing.reset();
  GiveSelection();
  core.RestartBlink(active);
  if (!active) return;
  RedrawText(startBefore, endBefore);
  RedrawText(core.Start(), core.End());
}

bool TextEditState::ContinueAt(Point mouse) {
  if (!(features & 1u << kTEAutoScroll)) return true;
  // Styled records have -1 here and so scroll by single pixels.
  const int32_t step = std::max<int32_t>(te.lineHeight, 1);
  if (mouse.v < te.viewRect.top && te.destRect.top < te.viewRect.top) Scroll(0, step);
  if (mouse.v > te.viewRect.bottom && Origin().v + layout.Height() > te.viewRect.bottom)
    Scroll(0, -step);
  return true;
}

void TextEditState::Redraw(const Rect& area) {
  Rect shown;
  if (!SectRect(&area, &te.viewRect, &shown)) return;
  const EditPort port(te.inPort, shown, te.txMode);
  if (!port) return;
  EraseRect(&shown);
  const bool marks = active && core.HasRange();
  DrawEditedText(layout, Origin(), te.viewRect, marks ? core.Start() : 0, marks ? core.End() : 0);
  // The erase took the caret away too, so one inversion after the text brings it back.
  if (core.CaretIsOn()) InvertCaret();
}

void TextEditState::RedrawText(int32_t start, int32_t end) {
  const auto& lines = layout.Lines();
  const TextLine& first =
      lines[static_cast<size_t>(layout.LineOfOffset(std::min<int32_t>(start, te.teLength)))];
  const TextLine& last =
      lines[static_cast<size_t>(layout.LineOfOffset(std::min<int32_t>(end, te.teLength)))];
  Redraw({ClampToShort(Origin().v + first.top), te.viewRect.left,
          ClampToShort(Origin().v + last.Bottom()), te.viewRect.right});
}

void TextEditState::InvertCaret() {
  if (!active || core.HasRange()) return;
  const Rect box = EditCore::CaretBox(layout, core.Start(), Origin(), te.viewRect);
  UiNoteCaret(box);
  InvertRect(&box);
}

void TextEditState::Scroll(int32_t dh, int32_t dv) {
  if (dh == 0 && dv == 0) return;
  OffsetRect(&te.destRect, dh, dv);
  GiveSelection();
  Redraw(te.viewRect);
}

// By whole lines, as scroll bars count them.
void TextEditState::ShowSelection() {
  const Rect& view = te.viewRect;
  const Rect caret = EditCore::CaretBox(layout, core.End(), Origin(), view);
  const int32_t step = std::max<int32_t>(te.lineHeight, 1);
  int32_t dh = 0, dv = 0;
  // Rounds up to whole steps: with a step of 12, 5 pixels too low scroll by 12, and 13 by 24. Top
  // and left are tested last, so they win in a view too small for both edges.
  if (caret.bottom > view.bottom) dv = -(caret.bottom - view.bottom + step - 1) / step * step;
  if (caret.top + dv < view.top) dv = view.top - caret.top;
  if (caret.right > view.right) dh = view.right - caret.right;
  if (caret.left < view.left) dh = view.left - caret.left;
  Scroll(dh, dv);
}

void TextEditState::ChangeStyles(int32_t start, int32_t end, int16_t mode, const TextStyle& style,
                                 bool redraw) {
  uint8_t common = 0xFF;  // faces that all of the range has
  styles->Change(start, end, [&](TextStyle& run) { common &= run.face; });
  auto change = [&](TextStyle& run) {
    if (mode & kTEFont) run.font = style.font;
    if (mode & kTESize) run.size = style.size;
    if (mode & kTEColor) run.color = style.color;
    if (mode & kTEToggleFaces) {
      // Over runs with faces 1 and 3, `common` is 1: toggling 1 takes it off both, leaving 0 and
      // 2, while toggling 2 gives both 3. Hence `common` is gathered before the first run changes.
      run.face = static_cast<uint8_t>((run.face | style.face) & ~(common & style.face));
    } else if (mode & kTEFace) {
      run.face = style.face;
    }
  };
  // With no characters to change, the style waits in `typing`. An empty text also takes it as its
  // own, so it outlasts `typing`.
  if (start == end) {
    TextStyle next = StyleOfInsertion();
    common = next.face;
    change(next);
    typing = next;
    if (te.teLength == 0) styles = TextEditStyles(next);
    return;
  }
  styles->Change(start, end, change);
  LayOut();
  GiveSelection();
  if (redraw) Redraw(te.viewRect);
}

}  // namespace zv
