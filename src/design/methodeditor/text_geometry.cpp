/*
 * Splits a line of a method into pieces of one style and draws them, or turns columns into pixels
 * and back. DrawLineText, WidthTo and ColumnAt walk the line with ForEachPiece and set the
 * painter's style for a piece before they use it, so measuring and drawing rest on the same
 * pieces. TextMeasure supplies a painter for a window and puts the earlier port back in the end.
 */
#include "design/methodeditor/text_geometry.h"

#include <algorithm>

#include "lang/tokens/method_styles.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

// The pieces of one face and colour, until `visit` answers false. Blanks that were typed between
// two runs are plain.
template <class Visit>
void ForEachPiece(const LineContent& line, Visit visit) {
  const auto end = static_cast<int32_t>(line.text.size());
  // How far the line has been handed out; it never goes back. With 10 characters and runs 2-5 and
  // 5-8 the pieces are 0-2 plain, 2-5, 5-8 and 8-10 plain.
  int32_t at = 0;
  for (const TextRun& run : line.runs) {
    if (run.start > at && !visit(at, std::min(run.start, end), DisplayClass::kPlain)) return;
    at = std::max(at, run.start);
    if (run.end > at && !visit(at, std::min(run.end, end), run.display)) return;
    at = std::max(at, run.end);
  }
  if (at < end) visit(at, end, DisplayClass::kPlain);
}

// A tab is as wide as a blank.
std::string PieceOf(const LineContent& line, int32_t start, int32_t end) {
  std::string piece =
      line.text.substr(static_cast<size_t>(start), static_cast<size_t>(end - start));
  std::ranges::replace(piece, '\t', ' ');
  return piece;
}

int32_t WidthOf(VPainter& painter, const std::string& text) {
  return static_cast<int32_t>(painter.GetTextWidth(text));
}

}  // namespace

TextMeasure::TextMeasure(WindowRef window) : fPainter(GetWindowPort(window)) {
  GetPort(&fBefore);
  SetPainterMethodFont(fPainter);
}

TextMeasure::~TextMeasure() {
  fPainter.ReleasePort(true);
  SetPort(fBefore);
}

int32_t DrawLineText(VPainter& painter, const LineContent& line, int32_t x, int32_t baseline) {
  painter.SetTextPosition(x, baseline);
  ForEachPiece(line, [&](int32_t start, int32_t end, DisplayClass display) {
    SetPainterMethodStyle(painter, display);
    painter.DrawText(PieceOf(line, start, end));
    return true;
  });
  double endX, endY;
  painter.GetTextPosition(endX, endY);
  return static_cast<int32_t>(endX) - x;
}

int32_t WidthTo(VPainter& painter, const LineContent& line, int32_t column) {
  int32_t width = 0;
  ForEachPiece(line, [&](int32_t start, int32_t end, DisplayClass display) {
    SetPainterMethodStyle(painter, display);
    // The piece that holds the column is cut there, and the walk ends with it. A column behind the
    // text gives the full width.
    width += WidthOf(painter, PieceOf(line, start, std::min(end, column)));
    return end < column;
  });
  return column > 0 ? width : 0;
}

int32_t ColumnAt(VPainter& painter, const LineContent& line, int32_t x) {
  int32_t column = 0, left = x;
  ForEachPiece(line, [&](int32_t start, int32_t end, DisplayClass display) {
    SetPainterMethodStyle(painter, display);
    const std::string piece = PieceOf(line, start, end);
    const int32_t width = WidthOf(painter, piece);
    column = end;
    // Exactly at the end of a piece counts as past it, so behind the last piece `column` stays at
    // the end of the line.
    if (left >= width) {
      left -= width;
      return true;
    }
    // Where the text up to a character is at least as wide.
    size_t low = 0, high = piece.size();
    while (low < high) {
      const size_t middle = (low + high) / 2;
      WidthOf(painter, piece.substr(0, middle)) < left ? low = middle + 1 : high = middle;
    }
    const int32_t after = WidthOf(painter, piece.substr(0, low));
    const int32_t before = low > 0 ? WidthOf(painter, piece.substr(0, low - 1)) : 0;
    // The nearer side of the character wins. With characters 8 wide and `left` 19, low is 3,
    // before 16 and after 24; their middle, 20, isn't less than 19, so the place is behind the
    // second character. With 21 it is behind the third.
    column = start + static_cast<int32_t>(low) - (low > 0 && (before + after) / 2 >= left);
    return false;
  });
  return x > 0 ? column : 0;
}

}  // namespace zv
