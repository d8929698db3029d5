/*
 * Measures, wraps and draws text with the current port's font, which must be set before.
 * FitTextLength narrows down how much fits by halving, FindLineBreak turns that into a break at a
 * blank or between characters, and the drawing and measuring loops take one such piece after
 * another off the front of the text.
 */
#include "toolbox/graphics/quickdraw/text_boxes.h"

#include <algorithm>

#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/script_manager.h"
#include "platform/ui/theme_text.h"
#include "toolbox/graphics/quickdraw/caret_moves.h"

namespace zv {
namespace {

constexpr size_t kLongestLine = 1000;  // measured at once

int32_t WidthOf(std::string_view text) {
  return TextWidth(text.data(), 0, static_cast<int>(text.size()));
}

// Without the cast, bytes from 0x80 on could be negative and count as blanks.
bool IsBlank(char character) { return static_cast<uint8_t>(character) <= ' '; }

std::string_view NextLine(std::string_view text) {
  text = text.substr(0, kLongestLine);
  return text.substr(0, text.find('\r'));
}

struct LineBox {
  int16_t just;
  int32_t width;
  int32_t offset = 0;

  bool IsFlushLeft() const {
    return just == kJustifyLeft || (just == kJustifyDefault && GetSysDirection() != -1);
  }
  // Other justifications stand where the line before does.
  int32_t Place(int32_t lineWidth) {
    if (IsFlushLeft()) {
      offset = 1;
    } else if (just == kJustifyCenter) {
      offset = (width - lineWidth) >> 1;
    } else if (just == kJustifyRight || just == kJustifyDefault) {
      offset = width - lineWidth;
    }
    return offset;
  }
};

void DrawLineAt(std::string_view line, const Rect& box, LineBox& place, int32_t baseline) {
  MoveTo(box.left + place.Place(WidthOf(line)), baseline);
  DrawText(line.data(), 0, static_cast<int>(line.size()));
}

std::string_view CutToWidth(std::string_view line, int32_t width) {
  if (WidthOf(line) <= width) return line;
  std::vector<int16_t> edges;
  // The length found may be one character too wide, so the steps after it go back to an edge that
  // fits and then to the start of a character. At least one byte stays.
  int32_t length = FitTextLength(line, width, edges);
  while (length > 1 && edges[length] > width) --length;
  while (length > 1 && IsInsideCharacter(line, length)) --length;
  return line.substr(0, length);
}

std::string_view WithoutLeadingBlanks(std::string_view text) {
  // A carriage return is not skipped, since it still has to end its line.
  const auto isSkipped = [](char c) { return IsBlank(c) && c != '\r'; };
  return {std::find_if_not(text.begin(), text.end(), isSkipped), text.end()};
}

}  // namespace

int32_t FitTextLength(std::string_view text, int32_t width, std::vector<int16_t>& edges) {
  // The first `low` bytes fit; the first `high` are too wide or are the whole text. With
  // characters 6 wide and a width of 20, ten bytes narrow to 5, then 4, and edges become 0, 6, 12,
  // 18, 24.
  int32_t low = 0, high = static_cast<int32_t>(text.size());
  while (high > low + 1) {
    int32_t middle = (low + high) / 2;
    while (middle > low && IsInsideCharacter(text, middle)) --middle;
    // No character begins between low and the middle, so halving can't go on.
    if (middle == low) break;
    (WidthOf(text.substr(0, middle)) > width ? high : low) = middle;
  }
  edges.assign(high + 1, 0);
  MeasureText(static_cast<int16_t>(high), text.data(), edges.data());
  return high;
}

int32_t FindLineBreak(std::string_view line, int32_t width) {
  if (line.empty()) return 0;
  const std::string_view measured = line.substr(0, kLongestLine);
  std::vector<int16_t> edges;
  int32_t end = FitTextLength(measured, width, edges);
  // A line that fits as a whole may fill the width exactly; a break within it has to end below the
  // width.
  if (edges[end] <= width) return end;

  while (end > 0 && edges[end] >= width) --end;
  while (end > 0 && IsInsideCharacter(line, end)) --end;
  // The break falls before the blank, which is left to the caller. "ab cd ef" with characters 6
  // wide and a width of 20 gets to 3, inside "cd", and back to 2.
  int32_t blank = end;
  while (blank > 0 && !IsBlank(line[blank])) --blank;
  if (blank > 0) return blank;
  int32_t first = 1;
  while (first < static_cast<int32_t>(line.size()) && IsInsideCharacter(line, first)) ++first;
  // Even when nothing fits, one whole character is taken. Otherwise the loops that remove this
  // length would never end.
  return std::max(end, first);
}

void DrawTextInBox(std::string_view text, const Rect& box, int16_t just) {
  if (text.empty()) return;
  FontInfo font;
  GetFontInfo(&font);
  const int32_t lineHeight = font.ascent + font.descent + font.leading;
  LineBox place{just, box.right - box.left};
  // Up to one and a half line heights count as room for one line: with lines of 12, a box 18 high
  // cuts and one 19 high wraps.
  if (3 * lineHeight >= 2 * (box.bottom - box.top)) {
    const std::string_view line = NextLine(text);
    DrawLineAt(CutToWidth(line, place.width), box, place, box.top + font.ascent);
    return;
  }

  bool isFirst = true;
  // Starts higher by the leading, which is added again to the baseline, so the first line sits at
  // the top plus the ascent.
  for (int32_t y = box.top - font.leading; y < box.bottom && !text.empty(); y += lineHeight) {
    const std::string_view line = NextLine(text);
    const int32_t length = FindLineBreak(line, place.width);
    const bool isWhole = isFirst && static_cast<size_t>(length) == text.size();
    // Blanks at the end don't count when the end of the line is what stands in place.
    const int32_t visible =
        isWhole || place.IsFlushLeft() ? length : VisibleLength(line.data(), length);
    if (length > 0) {
      DrawLineAt(line.substr(0, visible), box, place, y + font.ascent + font.leading);
    }
    text.remove_prefix(length);
    // After a carriage return the blanks that follow are kept as an indent; after a wrap they are
    // dropped.
    text = text.starts_with('\r') ? text.substr(1) : WithoutLeadingBlanks(text);
    isFirst = false;
  }
}

TextLinesSize MeasureTextLines(std::string_view text, int32_t maximumWidth) {
  FontInfo font;
  GetFontInfo(&font);
  TextLinesSize size;
  size.lineHeight = static_cast<int16_t>(font.ascent + font.descent + font.leading);
  while (maximumWidth > 0 && !text.empty()) {
    const int32_t length = FindLineBreak(NextLine(text), maximumWidth);
    // One more than the text, as much as flush-left lines stand in.
    size.width = std::max(size.width, WidthOf(text.substr(0, length)) + 1);
    size.height += size.lineHeight;
    // The length is 0 only before a carriage return, which is then removed, so each round shortens
    // the text.
    text.remove_prefix(length);
    if (text.starts_with('\r')) text.remove_prefix(1);
  }
  return size;
}

}  // namespace zv
