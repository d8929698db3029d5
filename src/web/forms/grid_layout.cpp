/*
 * Puts the objects of a form into an HTML table whose cells are 5 pixels wide and high.
 * WriteObjectTable first collects the HTML of each object in a sparse map of rows and columns,
 * where the size of the object becomes a number of columns and rows. Then WriteRow writes the rows
 * from top to bottom. Spans carries the cells that reach down into later rows from one call to the
 * next, so the rows must be written in ascending order and none left out.
 */
#include "web/forms/grid_layout.h"

#include <algorithm>
#include <map>
#include <string>

#include "platform/draw/draw_geometry.h"
#include "web/forms/html_objects.h"

namespace zv {
namespace {

constexpr int32_t kCell = 5;  // pixels

// A size in cells, rounded to the nearest: 12 pixels give 2, 13 give 3. At least 1, as a thin
// object still needs a cell.
int32_t CellsIn(int32_t pixels) { return std::max((pixels + 2) / kCell, 1); }

// What begins in a cell.
struct Cell {
  std::string html;
  bool standsRight = false;
  int32_t columns = 1, rows = 1;
};

// Only those that hold something: an object may lie far away from the others.
using Row = std::map<int32_t, Cell>;
using Rows = std::map<int32_t, Row>;

// An object that begins within another one joins it: each place of a table is in one cell only.
Cell& CellAt(Rows& rows, int32_t row, int32_t column) {
  // A new cell counts as one by one until WriteObjectTable has set its size, so that must happen
  // before the next object is looked up.
  for (auto& [top, cells] : rows)
    for (auto& [left, cell] : cells)
      if (top <= row && row < top + cell.rows && left <= column && column < left + cell.columns)
        return cell;
  return rows[row][column];
}

// A place rounds as a size does, but may be 0. What lies left of the origin or above it moves to
// the first column or row.
int32_t Nearest(int32_t pixels) { return std::max((pixels + 2) / kCell, 0); }

// Of earlier rows, by their first columns.
struct Span {
  int32_t end = 0, lastRow = 0;  // the column behind it
};
using Spans = std::map<int32_t, Span>;

void DropEndedRowSpans(Spans& spans, int32_t row) {
  // A cell that begins in row 2 with 3 rows has the last row 4: it still blocks row 4 and is
  // dropped for row 5.
  std::erase_if(spans, [=](const auto& span) { return span.second.lastRow < row; });
}

// The columns up to the next span, or without an end.
int32_t FreeColumns(const Spans& spans, int32_t column) {
  // WriteRow has already skipped a span that begins at this very column, so the result is above 0
  // there.
  const auto next = spans.lower_bound(column);
  return next == spans.end() ? INT32_MAX : next->first - column;
}

void WriteRow(const Row& cells, int32_t number, int32_t columns, Spans& spans, HtmlWriter& html) {
  DropEndedRowSpans(spans, number);
  html.Line("<TR>");
  int32_t column = 0;
  while (column < columns) {
    // A place that a cell from above covers gets no TD, or the rest of the row would move to the
    // right.
    if (const auto span = spans.find(column); span != spans.end()) {
      column = span->second.end;
      continue;
    }
    const auto next = cells.upper_bound(column);
    const int32_t toNext = (next == cells.end() ? columns : next->first) - column;
    // An empty place becomes one wide cell up to the next object or span, whichever comes first.
    int32_t width = std::min(toNext, FreeColumns(spans, column));
    const auto cell = cells.find(column);
    if (cell == cells.end()) {
      html.Open("TD").Attribute("HEIGHT", kCell);
    } else {
      // An object is cut where its neighbour begins: one of 10 columns with another 6 columns
      // further on gets 6.
      width = std::min(width, cell->second.columns);
      html.Open("TD").Attribute("VALIGN", std::string_view("TOP"));
      if (cell->second.standsRight) html.Attribute("ALIGN", std::string_view("RIGHT"));
    }
    if (width > 1) html.Attribute("COLSPAN", width);
    if (cell != cells.end() && cell->second.rows > 1) {
      // Noted with the width after the cut, as later rows must skip just what this cell takes.
      spans[column] = {column + width, number + cell->second.rows - 1};
      html.Attribute("ROWSPAN", cell->second.rows);
    }
    html.Close();
    if (cell != cells.end()) html.Raw(cell->second.html);
    html.Line("</TD>");
    column += width;
  }
  html.Line("</TR>");
}

}  // namespace

bool StandsRight(FormObjectRecord& object) {
  if (object.kind == kTextObject)
    return static_cast<const TextRecord&>(object).text.justification == kJustRight;
  const ControlRecord* control = AsControlRecord(&object);
  return control && control->text.justification == kJustRight;
}

void WriteObjectTable(const WebFormPage& page, const std::vector<FormObjectRecord*>& objects,
                      HtmlWriter& html, Point origin) {
  Rows rows;
  int32_t right = 0;
  for (FormObjectRecord* object : objects) {
    Rect place = object->bounds;
    OffsetRect(&place, ClampToWord(-origin.h), ClampToWord(-origin.v));
    right = std::max<int32_t>(right, place.right);
    HtmlWriter text;
    WriteObjectAsHtml(page, *object, text);
    // Such an object takes no cell, but its right edge has already counted for the width of the
    // table.
    if (text.Html().empty()) continue;
    Cell& cell = CellAt(rows, Nearest(place.top), Nearest(place.left));
    // Must be asked before the HTML is added. An object that joins a cell leaves size and
    // alignment to the first one there.
    const bool isJoined = !cell.html.empty();
    cell.html += text.Html();
    if (isJoined) continue;
    cell.standsRight = StandsRight(*object);
    cell.columns = CellsIn(place.right - place.left);
    cell.rows = CellsIn(place.bottom - place.top);
  }
  if (rows.empty()) return;
  html.Open("TABLE").Attribute("BORDER", 0).Attribute("CELLPADDING", 0);
  html.Attribute("CELLSPACING", 0).Attribute("WIDTH", right);
  // Else browsers make columns as wide as what they hold, and those of two tables differ.
  html.Raw(" STYLE=\"table-layout: fixed\"").Close();
  // One COL stands for all columns: a right edge at 200 gives 41 of them, the same number that
  // WriteRow fills.
  html.Open("COL").Attribute("SPAN", right / kCell + 1).Attribute("WIDTH", kCell).Close().Line("");
  Spans spans;
  const Row nothing;
  // Rows without objects are written too, since their empty cells keep the distance between the
  // objects.
  for (int32_t row = 0; row <= rows.rbegin()->first; ++row) {
    const auto cells = rows.find(row);
    WriteRow(cells == rows.end() ? nothing : cells->second, row, right / kCell + 1, spans, html);
  }
  html.Line("</TABLE>");
}

}  // namespace zv
