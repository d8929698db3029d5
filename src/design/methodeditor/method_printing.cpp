/*
 * Prints a method by splitting its lines into rows as wide as the paper and drawing them page by
 * page. RowsOf measures with the painter, so the method font has to be set before it runs. The
 * rows are made once, and one index runs through them across pages. Each page begins with a
 * header, whose height decides where its first row stands.
 */
#include "design/methodeditor/method_printing.h"

#include <algorithm>
#include <vector>

#include "design/common/design_pages.h"
#include "design/methodeditor/text_geometry.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/tokens/method_styles.h"

namespace zv {
namespace {

constexpr int32_t kTextMargin = 11, kGuideColor = 0xC0C0C0;

// What fits into the width, of a line that may need several rows.
struct PrintedRow {
  int32_t line;
  SharedLine content;
  bool continues = false;  // the row above
};

// Copies the characters from start up to end and cuts the styled runs to that range, counted anew
// from its start: a run 5 to 12 in the part 8 to 20 becomes 0 to 4.
SharedLine PartOfLine(const LineContent& line, int32_t start, int32_t end) {
  auto part = std::make_shared<LineContent>();
  part->text = line.text.substr(static_cast<size_t>(start), static_cast<size_t>(end - start));
  for (const TextRun& run : line.runs)
    if (run.start < end && run.end > start)
      part->runs.push_back(
          {std::max(run.start, start) - start, std::min(run.end, end) - start, run.display});
  return part;
}

// In front of a word, if there is one.
int32_t BreakOf(const LineContent& line, int32_t fitting) {
  // The search begins at the last character that fits, so the break character stays at the end of
  // its row. One at place 0 doesn't count, as the row would hold nothing else.
  const size_t blank = line.text.find_last_of(" ;(\xCA", static_cast<size_t>(fitting - 1));
  return blank == line.text.npos || blank == 0 ? fitting : static_cast<int32_t>(blank) + 1;
}

int32_t IndentOf(const ME_Document& document, int32_t line) {
  return document.Line(line).indent * GetMethodEditorSettings().indentStep;
}

std::vector<PrintedRow> RowsOf(VPainter& painter, const ME_Document& document, int32_t width) {
  constexpr int32_t kLeastWidth = 100;
  std::vector<PrintedRow> rows;
  for (int32_t i = 0; i < document.CountLines(); ++i) {
    // At least 100 is left for text however deep the indent. With a width of 500 and 3 indents of
    // 20 it is 500 - 11 - 60 = 429.
    const int32_t room = std::max(width - kTextMargin - IndentOf(document, i), kLeastWidth);
    SharedLine rest = document.Line(i).content;
    bool continues = false;
    for (auto length = static_cast<int32_t>(rest->text.size());
         WidthTo(painter, *rest, length) > room; length = static_cast<int32_t>(rest->text.size())) {
      // At least one character is taken in each pass, so the rest gets shorter and the loop ends.
      int32_t fitting = std::max(ColumnAt(painter, *rest, room), 1);
      if (fitting > 1 && WidthTo(painter, *rest, fitting) > room) --fitting;
      if (fitting >= length) break;
      // If 40 of 90 characters fit and the last blank is at 35, the row takes 36 and the other 54
      // are measured again.
      const int32_t end = BreakOf(*rest, fitting);
      rows.push_back({i, PartOfLine(*rest, 0, end), std::exchange(continues, true)});
      rest = PartOfLine(*rest, end, length);
    }
    // An empty line gets its row here too, so it keeps its height on paper.
    rows.push_back({i, std::move(rest), continues});
  }
  return rows;
}

void DrawRow(VPainter& painter, const ME_Document& document, const PrintedRow& row, int32_t left,
             int32_t top) {
  const MethodEditorSettings& settings = GetMethodEditorSettings();
  const int32_t height = painter.GetLineHeight();
  const int32_t x = left + kTextMargin + IndentOf(document, row.line);
  if (settings.foldsBlocks) {
    painter.SetLineWidth(1);
    painter.SetLinePattern(kPatternSolid);
    painter.SetLineColor(kGuideColor);
    for (int32_t level = 1; level <= document.Line(row.line).indent; ++level) {
      // Counted back from the text. With left 0, step 20 and two indents x is 51, and the guides
      // stand at 26 and 6.
      const int32_t guide = x - level * settings.indentStep - kTextMargin / 2;
      painter.DrawLine(guide, top, guide, top + height - 1);
    }
  }
  DrawLineText(painter, *row.content, row.continues ? x + settings.indentStep / 2 : x,
               top + painter.GetAscent());
}

// Answers how high it is.
int32_t DrawHeader(VPainter& painter, const VRect& area, int32_t page, PView name) {
  int32_t h, v;
  painter.GetPortOrigin(h, v);
  Rect rect;
  VRect(area.GetX() + h, area.GetY() + v, area.GetWidth(), area.GetHeight()).ToQDRect(rect);
  painter.PrepareText();  // makes the port the current one
  return DrawPrintHeader(rect, page, name);
}

}  // namespace

void PrintMethod(const ME_Document& document, PView name, VPrintSession& session) {
  constexpr int16_t kNotPrinted = 45;
  if (!session.PrintDialog(name)) return;
  VPainter* const painter = session.BeginDocument(name);
  if (painter) {
    const VRect area = session.GetPrintableArea();
    SetPainterMethodFont(*painter);
    const std::vector<PrintedRow> rows = RowsOf(*painter, document, area.GetWidth());
    size_t next = 0;
    for (int32_t page = 1;; ++page) {
      int32_t top = area.GetY() + DrawHeader(*painter, area, page, name);
      // Set again for each page, because the header was drawn in between.
      SetPainterMethodFont(*painter);
      const int32_t height = std::max<int32_t>(painter->GetLineHeight(), 1);
      const int32_t bottom = area.GetY() + area.GetHeight();
      // Draws a row before it tests the height, so each page takes at least one and the loop gets
      // on even where the header leaves no room.
      do {
        DrawRow(*painter, document, rows[next++], area.GetX(), top);
        top += height;
      } while (next < rows.size() && top + height <= bottom);
      // A new page is asked for while rows are left, so no empty one comes out at the end.
      if (next >= rows.size() || !session.NextPage()) break;
    }
  }
  const int16_t error = session.EndDocument();
  if (error != 0 && error != kPMCancel) ShowErrorText(kNotPrinted, error);
}

}  // namespace zv
