/*
 * Converts between the coordinates of a list form and those of its window. The form's markers cut
 * it into a header, one row, breaks and a footer: the header keeps to the top of the visible
 * rectangle, breaks and footer to its bottom, and the row is repeated in the space between, where
 * it scrolls. Hit testing, row bounds and scrolling share that arithmetic, so a change to one must
 * be matched in the others. Row positions are worked out in 64 bits and brought down to 16-bit
 * window coordinates last.
 */
#include <algorithm>

#include "forms/runtime/list/list_context.h"

namespace zv {

VFormListContext::VFormListContext(TableDefinition table) : VFormContext(table, true) {}

VFormListContext::~VFormListContext() = default;

int32_t VFormListContext::CountRecords() const {
  VDBTableContext* records = GetTableContext();
  return records ? records->GetRecordsInSelection() : 0;
}

ListBands VFormListContext::FormBands() {
  const ListMarkers& form = Markers();
  return {form.header, form.detail, form.breakEnd, form.footer};
}

ListBands VFormListContext::WindowBands() {
  const ListMarkers& form = Markers();
  const Rect visible = GetVisibleRect(false), rows = GetRowsAreaRect();
  const int32_t breakEnd = visible.bottom - (form.footer - form.breakEnd);
  return {rows.top, rows.bottom, std::max<int32_t>(breakEnd, visible.top), visible.bottom};
}

int32_t VFormListContext::GetRowHeight() const { return Markers().detail - Markers().header; }

Rect VFormListContext::GetRowsAreaRect() const {
  const ListMarkers& form = Markers();
  Rect area = GetVisibleRect(false);
  // With a visible height of 400 and markers at 40, 60 and 100 for header, detail and footer, the
  // rows get 40 to 400 - (100 - 60) = 360. In a window too low for both, the two limits give an
  // empty area, not one with its bottom above its top.
  const int32_t below = area.bottom - (form.footer - form.detail);
  area.top = ClampToWord(std::min<int32_t>(area.top + form.header, area.bottom));
  area.bottom = ClampToWord(std::max<int32_t>(below, area.top));
  return area;
}

// Long lists have more rows than a window has coordinates.
int64_t VFormListContext::TopOfRow(int32_t row) const {
  return GetRowsAreaRect().top + int64_t{row} * GetRowHeight() - GetScrollV();
}

Rect VFormListContext::GetRowBounds(int32_t row) const {
  const Rect area = GetRowsAreaRect();
  const int64_t top = TopOfRow(row), bottom = top + GetRowHeight();
  // A row is cut to the area, so the 16-bit casts below lose nothing, however far a long list has
  // scrolled. Rows out of view have an empty rectangle.
  if (row < 0 || bottom <= area.top || top >= area.bottom) return {};
  return {static_cast<int16_t>(std::max<int64_t>(top, area.top)), area.left,
          static_cast<int16_t>(std::min<int64_t>(bottom, area.bottom)), area.right};
}

VFormListContext::Hit VFormListContext::HitTest(Point point, bool enterableOnly) {
  Hit hit;
  const Rect area = GetRowsAreaRect();
  if (PtInRect(point, &area)) {
    // With the area at 40, rows of 20 and a scroll of 30, a point at 75 gives (75 - 40 + 30) / 20
    // = row 3.
    const int32_t row = (point.v - area.top + GetScrollV()) / RowStep();
    const bool hasRecord = GetRowHeight() > 0 && (row < CountRecords() || row == fEnteredRow);
    hit.area = hasRecord ? Area::kRow : Area::kBelowRows;
    if (hasRecord) hit.row = row;
  }
  const PlacedIn placed(*this, hit.row);
  // The search doesn't stop at a match: where objects overlap, the last in the chain gets the hit.
  for (FormObjectRecord& record : CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    if (!object || (hit.row == kNoRow && object->IsInRowBand(false))) continue;
    if (object->HitTestVisible(point) && (!enterableOnly || object->IsEnterableAt(hit.row)))
      hit.object = object;
  }
  return hit;
}

VFormListContext::Rows VFormListContext::GetVisibleRows(const Rect& area,
                                                        int32_t recordCount) const {
  const int32_t height = RowStep();
  const int32_t top = GetScrollV() + area.top - GetRowsAreaRect().top;
  const int32_t bottom = top + area.bottom - area.top;
  Rows rows{.first = top / height};
  // The first row is rounded down and the end up: rows of 20 in a height of 100, scrolled by 30,
  // give rows 1 to 6, so 6 are spanned. Of 4 records, 3 are left to count.
  rows.spanned = (bottom + height - 1) / height - rows.first;
  rows.count = std::clamp(recordCount - rows.first, 0, rows.spanned);
  return rows;
}

Rect VFormListContext::FormToWindowRect(const Rect& inForm, int32_t row) const {
  const ListMarkers& form = Markers();
  const Rect visible = GetVisibleRect(false);
  const int32_t breakShift = visible.bottom - form.footer;
  int64_t dh = visible.left - GetScrollH(), top = inForm.top, bottom = inForm.bottom;
  if (inForm.top < form.header) {
    // What reaches from the header below the rows is stretched over all of them.
    bottom += inForm.bottom >= form.detail ? breakShift : visible.top;
    top += visible.top;
  } else if (inForm.top >= form.breakEnd) {
    // Header, row and breaks move with the horizontal scroll; the footer doesn't.
    dh = visible.left;
    top += breakShift, bottom += breakShift;
  } else if (inForm.top >= form.detail) {
    top += breakShift, bottom += breakShift;
  } else if (const int32_t placed = row >= 0 ? row : fDrawingRow; placed >= 0) {
    const int64_t dv = visible.top + int64_t{placed} * GetRowHeight() - GetScrollV();
    top += dv, bottom += dv;
  } else {
    const Rect area = GetRowsAreaRect();
    top = area.top, bottom = area.bottom;
  }
  return {ClampToWord(top), ClampToWord(inForm.left + dh), ClampToWord(bottom),
          ClampToWord(inForm.right + dh)};
}

Rect VFormListContext::GetScrollingRect(bool horizontal, bool) const {
  Rect area = GetRowsAreaRect();
  if (!horizontal) return area;
  const Rect visible = GetVisibleRect(false);
  const int32_t footer = Markers().footer - Markers().breakEnd;
  area.top = visible.top;
  area.bottom = ClampToWord(std::max<int32_t>(visible.bottom - footer, visible.top));
  return area;
}

VFormContext::Size VFormListContext::GetContentSize() {
  // Multiplied in 64 bits, then held at the 32-bit limit, since a height that wrapped could turn
  // negative.
  const int64_t height = int64_t{GetRowHeight()} * CountRecords();
  return {VFormContext::GetContentSize().width,
          static_cast<int32_t>(std::min<int64_t>(height, INT32_MAX))};
}

}  // namespace zv
