/*
 * Measures styled text, breaks it into lines, finds offsets, points, words and selections in them,
 * and draws them. Build must come first: it copies the characters, sums their widths into fEdges
 * and breaks lines from those sums, so later queries are differences and binary searches over
 * fEdges and fLines. The layout keeps only a pointer to its source and asks it for styles again
 * while drawing. Words of 8-bit text go by the system's encoding, those of UTF-16 by ICU.
 */
#include "platform/draw/text_layout.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <memory>

#include "platform/base/text_encodings.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/text_glyphs.h"
#include "platform/files/script_manager.h"
#include "platform/files/text_utils.h"

namespace zv {
namespace {

bool IsReturn(char16_t c) { return c == '\r' || c == 0x2028 || c == 0x2029; }
bool IsBlank(char16_t c) { return c == ' ' || c == '\t' || c == 0x3000; }

// Looks up the byte that stands for the character in the system's encoding and goes by the class
// of that byte. A character outside the 256 is in no word.
bool IsInOldWord(char16_t c) {
  const UniChar* characters = CharactersOfBytes(CFStringGetSystemEncoding());
  if (!characters) return u_isalnum(c);
  const UniChar* found = std::find(characters, characters + 256, c);
  return found != characters + 256 && IsWordCharacter(static_cast<uint8_t>(found - characters));
}

// Adding half before the shift rounds halves upward: 0x18000 (1.5) gives 2, -0x18000 gives -1. In
// 64 bits the sum can't overflow.
int16_t Rounded(Fixed number) { return static_cast<int16_t>((int64_t{number} + 0x8000) >> 16); }

struct CloseBreaks {
  void operator()(UBreakIterator* breaks) const { ubrk_close(breaks); }
};
using Breaks = std::unique_ptr<UBreakIterator, CloseBreaks>;

// The iterator refers to the text without copying it, so the text must outlive it. Null when ICU
// can't open one.
Breaks WordBreaks(std::u16string_view text) {
  UErrorCode status = U_ZERO_ERROR;
  return Breaks(
      ubrk_open(UBRK_WORD, nullptr, text.data(), static_cast<int32_t>(text.size()), &status));
}

// A recorded picture, and a procedure of the program, take 8-bit text with its state.
void DrawAsCharacters(CGrafPtr port, std::u16string_view text, const TextStyle& style,
                      Fixed extraSpace) {
  const std::string bytes = BytesOf(text);
  const TextState before = port->text;
  port->text.font = style.font;
  port->text.size = style.size;
  port->text.face = style.face;
  port->text.spaceExtra = extraSpace;
  DrawCallText(port, bytes.data(), static_cast<int>(bytes.size()));
  port->text = before;
}

bool HasOwnTextProcedure(CGrafPtr port) {
  return port->procs && port->procs->text && port->procs->text != StdText;
}

}  // namespace

void ByteText::GetCharacters(int32_t start, int32_t end, char16_t* out) const {
  CharactersOfText(fText + start, end - start, fStyle.font, out);
}

void UnicodeText::GetCharacters(int32_t start, int32_t end, char16_t* out) const {
  std::copy(fText.begin() + start, fText.begin() + end, out);
}

void TextLayout::Build(const TextSource& source, const LayoutParams& params) {
  fSource = &source;
  fParams = params;
  const int32_t length = source.Length();
  fText.resize(static_cast<size_t>(length));
  if (params.echo) {
    // Each unit is replaced, returns too, so offsets stay those of the source while its returns no
    // longer end lines.
    std::fill(fText.begin(), fText.end(), params.echo);
  } else {
    source.GetCharacters(0, length, fText.data());
  }
  MeasureRuns();
  BreakLines();
}

void TextLayout::MeasureRuns() {
  const auto length = static_cast<int32_t>(fText.size());
  const ExtraWidth extra{0, Rounded(fParams.extraSpace)};
  fRuns.clear();
  // One entry more than there are units, so that the offset after the last one has an edge too.
  fEdges.assign(fText.size() + 1, 0);
  for (int32_t start = 0, end; start < length; start = end) {
    const TextStyle style = fSource->StyleAt(start, end);
    // At least one unit forward, so that the loop ends whatever run end the source gives, and not
    // beyond the text.
    end = std::clamp(end, start + 1, length);
    GlyphFont& font = GlyphFont::Of(style.font, style.size, style.face);
    // By paragraphs: what joins or combines does so inside of one.
    for (int32_t first = start, next; first < end; first = next) {
      // The index moves on even when a return stops the loop, so a return goes with the paragraph
      // it ends: "ab\rcd" is shaped as 0 to 3 and 3 to 5.
      next = first;
      while (next < end && !IsReturn(fText[static_cast<size_t>(next++)])) {
      }
      font.Shape(std::u16string_view(fText).substr(static_cast<size_t>(first),
                                                   static_cast<size_t>(next - first)),
                 extra, &fEdges[static_cast<size_t>(first) + 1], nullptr);
    }
    fRuns.push_back({end, font.Metrics()});
  }
  // Each width was stored one slot after its character. Widths 5, 7, 6 lie here as 0, 5, 7, 6 and
  // become 0, 5, 12, 18; the width from offset 1 to 3 is then 18 - 5 = 13.
  for (size_t i = 1; i < fEdges.size(); ++i) fEdges[i] += fEdges[i - 1];
}

// Walks on to a return or to the first non-blank past the wrap width; blanks may hang over. With
// 10 pixels a character and a width of 50, "aaaa bbbb" overflows at offset 5 and breaks there,
// where the word began.
int32_t TextLayout::EndOfLine(int32_t start) const {
  const auto length = static_cast<int32_t>(fText.size());
  int32_t wordStart = start;
  for (int32_t i = start; i < length; ++i) {
    const char16_t c = CharacterAt(i);
    if (IsReturn(c)) return i + 1;
    if (IsBlank(c)) {
      wordStart = i + 1;
    } else if (fParams.wrapWidth != LayoutParams::kNoWrap &&
               WidthOf(start, i + 1) > fParams.wrapWidth) {
      if (wordStart > start) return wordStart;
      // A word too long for the line is cut before the character that didn't fit. If not even the
      // first one fits, it is taken all the same, or BreakLines would never advance.
      const int32_t fitting = IsCharacterStart(i) ? i : PreviousCharacter(i);
      return fitting > start ? fitting : NextCharacter(start);
    }
  }
  return length;
}

void TextLayout::BreakLines() {
  const auto length = static_cast<int32_t>(fText.size());
  fLines.clear();
  int32_t start = 0, top = 0;
  size_t run = 0;
  do {
    // Fields left out start at zero, which SetHeights counts on when it takes maxima.
    TextLine line{.start = start, .end = EndOfLine(start), .top = top};
    line.visibleEnd = line.end;
    while (line.visibleEnd > start && (IsBlank(CharacterAt(line.visibleEnd - 1)) ||
                                       IsReturn(CharacterAt(line.visibleEnd - 1))))
      --line.visibleEnd;
    line.width = WidthOf(start, line.visibleEnd);
    line.left = LeftOf(line.width);
    SetHeights(line, run);
    fLines.push_back(line);
    top = line.Bottom();
    start = line.end;
  } while (start < length);
  // A final return opens one more line, an empty one, so that the offset after it has a place.
  if (length > 0 && IsReturn(fText.back())) {
    TextLine line{
        .start = length, .end = length, .visibleEnd = length, .left = LeftOf(0), .top = top};
    SetHeights(line, run);
    fLines.push_back(line);
  }
}

// `run` is the one at the line's start and becomes the one at its end.
void TextLayout::SetHeights(TextLine& line, size_t& run) const {
  if (fParams.lineHeight > 0) {
    // Leading stays 0, so the height comes out as lineHeight: 16 with an ascent of 12 gives a
    // descent of 4.
    line.ascent = fParams.ascent;
    line.descent = static_cast<int16_t>(fParams.lineHeight - fParams.ascent);
    return;
  }
  if (line.start == line.end) {
    const TextStyle style = fSource->TypingStyle();
    const FontMetrics& metrics = GlyphFont::Of(style.font, style.size, style.face).Metrics();
    line.ascent = metrics.ascent, line.descent = metrics.descent, line.leading = metrics.leading;
    return;
  }
  while (fRuns[run].end <= line.start) ++run;
  // Each maximum is taken by itself: runs of 12/3 and 9/5 make a line of 12/5. `run` stays on the
  // last run touched, as the next line may begin in it.
  for (;; ++run) {
    const FontMetrics& metrics = fRuns[run].metrics;
    line.ascent = std::max(line.ascent, metrics.ascent);
    line.descent = std::max(line.descent, metrics.descent);
    line.leading = std::max(line.leading, metrics.leading);
    if (fRuns[run].end >= line.end) return;
  }
}

// Negative when the line is wider than its room: 120 pixels in 100 start at -10 centred and at -20
// flush right.
int32_t TextLayout::LeftOf(int32_t lineWidth) const {
  const int32_t room =
      (fParams.wrapWidth == LayoutParams::kNoWrap ? fParams.boxWidth : fParams.wrapWidth) -
      lineWidth;
  switch (fParams.align) {
    case TextAlign::kDefault: return fParams.rightToLeft ? room : 0;
    case TextAlign::kLeft: return 0;
    case TextAlign::kCenter: return room / 2;
    case TextAlign::kRight: return room;
  }
  return 0;
}

int32_t TextLayout::Width() const {
  int32_t widest = 0;
  for (const TextLine& line : fLines) widest = std::max(widest, line.width);
  return widest;
}

int32_t TextLayout::LineOfOffset(int32_t offset) const {
  auto next =
      std::upper_bound(fLines.begin(), fLines.end(), offset,
                       [](int32_t wanted, const TextLine& line) { return wanted < line.start; });
  return std::max<int32_t>(0, static_cast<int32_t>(next - fLines.begin()) - 1);
}

int32_t TextLayout::LineAtHeight(int32_t v) const {
  auto next =
      std::upper_bound(fLines.begin(), fLines.end(), v,
                       [](int32_t wanted, const TextLine& line) { return wanted < line.top; });
  return std::max<int32_t>(0, static_cast<int32_t>(next - fLines.begin()) - 1);
}

LayoutPoint TextLayout::PointOfOffset(int32_t offset) const {
  const TextLine& line = fLines[static_cast<size_t>(LineOfOffset(offset))];
  return {line.left + WidthOf(line.start, offset), line.top};
}

int32_t TextLayout::OffsetAtPoint(LayoutPoint point) const {
  return OffsetInLine(LineAtHeight(point.v), point.h);
}

int32_t TextLayout::OffsetInLine(int32_t index, int32_t h) const {
  const TextLine& line = fLines[static_cast<size_t>(index)];
  // The offset after the last blank or the return already shows in the next line.
  int32_t last = line.end;
  if (last > line.start && last > line.visibleEnd && static_cast<size_t>(index) + 1 < fLines.size())
    last = PreviousCharacter(last);

  const auto from = fEdges.begin() + line.start, to = fEdges.begin() + last + 1;
  const int32_t wanted = *from + h - line.left;
  // Needs edges that don't decrease. With edges 0, 10 and 20, a point at 14 lies between 10 and 20
  // and picks 10; at 15 the tie goes to the right.
  auto right = std::lower_bound(from, to, wanted);
  if (right == to) return last;
  auto left = right == from ? right : right - 1;
  auto offset =
      static_cast<int32_t>((wanted - *left < *right - wanted ? left : right) - fEdges.begin());
  while (offset > line.start && !IsCharacterStart(offset)) --offset;
  return offset;
}

// Both ends of the text count as starts, which is what stops the loops in NextCharacter and
// PreviousCharacter.
bool TextLayout::IsCharacterStart(int32_t offset) const {
  if (offset <= 0 || offset >= static_cast<int32_t>(fText.size())) return true;
  const char16_t c = CharacterAt(offset), before = CharacterAt(offset - 1);
  // Only in 8-bit text does this unit mean a first byte; in UTF-16 it is an ordinary zero-width
  // space.
  if (before == kInvisibleCharacter && fSource->IsEightBit()) return false;
  if (U16_IS_TRAIL(c)) return !U16_IS_LEAD(before);
  // Nonspacing and enclosing marks belong to the character before, like U+0301 after an e; a
  // joiner ties both its neighbours.
  constexpr uint32_t kMarks = U_GC_MN_MASK | U_GC_ME_MASK;
  constexpr char16_t kJoiner = 0x200D;
  return !(U_GET_GC_MASK(c) & kMarks) && c != kJoiner && before != kJoiner;
}

int32_t TextLayout::NextCharacter(int32_t offset) const {
  const auto length = static_cast<int32_t>(fText.size());
  if (offset >= length) return length;
  do ++offset;
  while (!IsCharacterStart(offset));
  return offset;
}

int32_t TextLayout::PreviousCharacter(int32_t offset) const {
  if (offset <= 0) return 0;
  do --offset;
  while (!IsCharacterStart(offset));
  return offset;
}

void TextLayout::WordAt(int32_t offset, int32_t& start, int32_t& end) const {
  const auto length = static_cast<int32_t>(fText.size());
  start = end = std::clamp(offset, 0, length);
  if (start == length) return;
  if (!fSource->IsEightBit()) {
    Breaks breaks = WordBreaks(fText);
    if (!breaks) return;
    // The order matters: ICU finds the boundary after the offset, then steps back from there to
    // the one at or before it. In "hello world" offset 7 gives 11, then 6.
    end = ubrk_following(breaks.get(), start);
    start = ubrk_previous(breaks.get());
    return;
  }
  end = NextCharacter(start);
  if (!IsInOldWord(CharacterAt(start))) return;
  while (start > 0 && IsInOldWord(CharacterAt(start - 1))) --start;
  while (end < length && IsInOldWord(CharacterAt(end))) ++end;
}

bool TextLayout::IsInWord(int32_t offset) const {
  return fSource->IsEightBit() ? IsInOldWord(CharacterAt(offset)) : u_isalnum(CharacterAt(offset));
}

// Skips what lies between words, then the word: in "ab, cd" offset 2 goes to 6. Answers the length
// when no word follows.
int32_t TextLayout::NextWordEnd(int32_t offset) const {
  const auto length = static_cast<int32_t>(fText.size());
  while (offset < length && !IsInWord(offset)) ++offset;
  while (offset < length && IsInWord(offset)) ++offset;
  return offset;
}

int32_t TextLayout::PreviousWordStart(int32_t offset) const {
  while (offset > 0 && !IsInWord(offset - 1)) --offset;
  while (offset > 0 && IsInWord(offset - 1)) --offset;
  return offset;
}

std::vector<Rect> TextLayout::SelectionBoxes(int32_t start, int32_t end, LayoutPoint origin,
                                             int32_t right) const {
  std::vector<Rect> boxes;
  if (start >= end) return boxes;
  for (auto i = static_cast<size_t>(LineOfOffset(start));
       i < fLines.size() && fLines[i].start < end; ++i) {
    const TextLine& line = fLines[i];
    const int32_t from = line.left + WidthOf(line.start, std::max(start, line.start));
    // `right` is in port coordinates and the origin is added again below, so it is taken off here:
    // with an origin of 10, 210 becomes 200. The maximum keeps the box from turning inside out.
    const int32_t to = end >= line.end && i + 1 < fLines.size()
                           ? std::max(right - origin.h, from)
                           : line.left + WidthOf(line.start, end);
    boxes.push_back(
        {ClampToShort(int64_t{origin.v} + line.top), ClampToShort(int64_t{origin.h} + from),
         ClampToShort(int64_t{origin.v} + line.Bottom()), ClampToShort(int64_t{origin.h} + to)});
  }
  return boxes;
}

void TextLayout::Draw(CGrafPtr port, LayoutPoint origin, int32_t top, int32_t bottom) const {
  for (auto i = static_cast<size_t>(LineAtHeight(top - origin.v)); i < fLines.size(); ++i) {
    if (origin.v + fLines[i].top >= bottom) return;
    if (origin.v + fLines[i].Bottom() > top) DrawLine(port, fLines[i], origin);
  }
}

void TextLayout::DrawLine(CGrafPtr port, const TextLine& line, LayoutPoint origin) const {
  int32_t last = line.end;
  while (last > line.visibleEnd && IsReturn(CharacterAt(last - 1))) --last;
  const Point penBefore = port->pen;
  const RGBColor colorBefore = port->fore;
  std::vector<PlacedGlyph> glyphs;
  std::vector<int32_t> widths;
  for (int32_t start = line.start, end; start < last; start = end) {
    // Asked anew rather than kept from Build, so a colour changed since then shows.
    const TextStyle style = fSource->StyleAt(start, end);
    end = std::clamp(end, start + 1, last);
    const std::u16string_view text = std::u16string_view(fText).substr(
        static_cast<size_t>(start), static_cast<size_t>(end - start));
    port->pen = {ClampToShort(int64_t{origin.v} + line.Baseline()),
                 ClampToShort(int64_t{origin.h} + line.left + WidthOf(line.start, start))};
    port->fore = style.color;
    if (port->recorder || HasOwnTextProcedure(port)) {
      DrawAsCharacters(port, text, style, fParams.extraSpace);
    } else if (port->DrawsOnDevice()) {
      GlyphFont& font = GlyphFont::Of(style.font, style.size, style.face);
      glyphs.clear();
      widths.resize(text.size());
      // Build kept only widths, so the glyphs are made here, with the same rounded extra space as
      // in MeasureRuns.
      const int32_t width =
          font.Shape(text, {0, Rounded(fParams.extraSpace)}, widths.data(), &glyphs);
      font.Draw(port, glyphs, port->pen, width, port->text.mode);
    }
  }
  port->fore = colorBefore;
  port->pen = penBefore;
}

}  // namespace zv
