/*
 * Keeps the window of a list in step with its selection, its highlight and its scroll position.
 * Refresh compares stamps and counters remembered in the context with the present ones,
 * invalidates what has changed, and then carries out one scroll request: the one stored by
 * SetListScrollRequest or, failing that, the one FollowSelection proposes. The comparing steps
 * store the new value as they read it, so that a change is reported once. Scrolled handles the
 * movement: it shifts the pixels of the rows where it can and leaves the rest to VFormContext.
 */
#include <cstdlib>
#include <tuple>

#include "data/records/named_sets.h"
#include "data/records/record_buffer.h"
#include "data/records/table_state.h"
#include "forms/runtime/list/list_context.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/ui_windows.h"

namespace zv {

bool VFormListContext::Refresh() {
  VDBTableContext* records = GetTableContext();
  if (!records || !IsFormLoaded() || fIsDrawing) return false;
  if (fEnteredRow != kNoRow && GetContextRecordSerial(*records) != fEnteredRecordSerial)
    std::ignore = EndRowEntry(false);  // another record came under the row
  RemoveMovedRows();

  ScrollRequest scroll;
  // Rows may show what isn't stored after all.
  const uint32_t takenBack = CountTransactionsTakenBack();
  const bool isTakenBack = std::exchange(fTransactionsTakenBack, takenBack) != takenBack;
  // FollowSelection stands first because it also stores the new stamps. Behind the || it would be
  // skipped when a transaction was taken back, and the same change would count as new at the next
  // refresh.
  const bool redraws = FollowSelection(scroll) || isTakenBack;
  // A stored request wins over the proposed one, and is emptied here so that it isn't repeated.
  if (fScrollRequest.kind != ScrollRequest::kNone) scroll = std::exchange(fScrollRequest, {});
  if (redraws || scroll.kind != ScrollRequest::kNone) DropPendingClick();
  if (redraws) FormFrameInvalRect(*this, GetVisibleRect(true));
  fShowsOldRows |= redraws && fEnteredRow != kNoRow;
  PerformScroll(scroll);
  return redraws;
}

// True: all is to be drawn again.
bool VFormListContext::FollowSelection(ScrollRequest& scroll) {
  // Asked in all modes, though not all use the answer, so that the remembered count doesn't fall
  // behind.
  const bool isOther = FollowOtherSelection();
  if (highlightMode == HighlightMode::kOne) {
    const bool redraws = FollowStamp();
    const int32_t position = GetTableContext()->GetPosition();
    // Must come before fHighlightedRow changes below: it invalidates the row that was highlighted
    // until now.
    FollowHighlightedRecord();
    if (position == fHighlightedRow) return redraws;
    if (position == kNoRow && fEnteredRow == kNoRow) UnloadRelatedToNone();
    // The old row loses its highlight and the new one gains it, so both are drawn again.
    InvalidateRow(std::exchange(fHighlightedRow, position));
    InvalidateRow(position);
    return redraws;
  }
  if (highlightMode == HighlightMode::kSeveral) {
    VUserSet* set = GetHighlightSet();
    if (!set) return false;
    if (set->ChangeCount() != fUserSetStamp) {
      // A method may have highlighted others, or the user in a list that it has shown.
      if (set->Count() > 0 && KeepSelected(*set) != 0) set->Clear();
      // Read anew, since the set may just have been trimmed or cleared; the old count would make
      // the list's own change look like someone else's.
      fUserSetStamp = set->ChangeCount();
      FollowStamp();
      if (set->showsHighlighted) scroll.kind = ScrollRequest::kShowHighlighted;
      return true;
    }
  }
  // Reached in the other modes, and with kSeveral when the set itself is unchanged. A new
  // selection makes the highlighted rows meaningless, so they are cleared.
  if (!FollowStamp()) return false;
  ClearHighlight(false);
  // A row that is being entered would be left.
  if (isOther && fEnteredRow == kNoRow) scroll = {ScrollRequest::kRowToTop, 0};
  return true;
}

// Buttons change it, and store it later.
void VFormListContext::FollowHighlightedRecord() {
  VDBTableContext& records = *GetTableContext();
  const RecordBuffer* buffer = records.GetRecordBuffer();
  if (!buffer || records.AreSubrecords() || fEnteredRow != kNoRow) return;
  const bool isStored = !StateOfTable(records.OwnerTable())->isModified;
  // Packs three things into one number to compare: serial 3 with 2 field changes, stored, gives (2
  // + 196608) * 2 + 1 = 393221. Storing the record or changing a field once more gives another
  // number, and the row is drawn again.
  const uint32_t changes = (CountFieldChanges(*buffer) + (buffer->serial << 16)) * 2 + isStored;
  if (std::exchange(fHighlightedChanges, changes) != changes) InvalidateRow(fHighlightedRow);
}

// Where only a record was added or deleted, the list stays at its neighbours.
bool VFormListContext::FollowOtherSelection() {
  VDBTableContext& records = *GetTableContext();
  if (records.AreSubrecords()) return false;
  const int32_t others = StateOfTable(records.OwnerTable())->otherSelections;
  return std::exchange(fOtherSelections, others) != others;
}

// While a row is being entered the new stamp is still taken over, but scroll bars and position
// stay as they are, so that the row doesn't move under the user.
bool VFormListContext::FollowStamp() {
  const int32_t stamp = GetTableContext()->GetSelectionStamp();
  if (std::exchange(fSelectionStamp, stamp) == stamp) return false;
  if (fEnteredRow == kNoRow) {
    UpdateScrollBars(true);
    ScrollToV(GetScrollV(), true, ScrollDrawing::kLater);  // the selection may end above
  }
  return true;
}

// Numbers count from 1, rows from 0: 5 asks for row 4. Without toTop, -1 shows the highlighted
// rows; other numbers below 1 give a negative row, which PerformScroll replaces by the first
// highlighted one.
void VFormListContext::SetListScrollRequest(int32_t number, bool toTop) {
  fScrollRequest = {toTop          ? ScrollRequest::kRowToTop
                    : number == -1 ? ScrollRequest::kShowHighlighted
                                   : ScrollRequest::kShowRow,
                    number - 1};
}

void VFormListContext::PerformScroll(const ScrollRequest& scroll) {
  if (scroll.kind == ScrollRequest::kNone) return;
  if (scroll.kind == ScrollRequest::kShowHighlighted) return ShowHighlighted();
  const int32_t row = scroll.row < 0 ? FirstHighlightedRow() : scroll.row;
  if (scroll.kind == ScrollRequest::kShowRow) return ScrollRowIntoView(row);
  ScrollRowToTop(row);
}

void VFormListContext::ScrollRowToTop(int32_t row) {
  if (row < 0 || row >= CountRecords()) return;
  // Multiplied in 64 bits: row 100000 at a height of 30000 would be 3000000000, which is cut to
  // INT32_MAX instead of turning negative.
  const int64_t top = int64_t{row} * GetRowHeight();
  ScrollToV(static_cast<int32_t>(std::min<int64_t>(top, INT32_MAX)), true, ScrollDrawing::kLater);
}

void VFormListContext::ScrollRowIntoView(int32_t row) {
  if (row < 0 || row >= CountRecords()) return;
  const Rect area = GetRowsAreaRect();
  const auto top = static_cast<int32_t>(TopOfRow(row));
  if (ScrollVToShow(top, top + GetRowHeight(), area.top, area.bottom))
    FormFrameInvalRect(*this, area);
}

void VFormListContext::ShowHighlighted() {
  if (highlightMode != HighlightMode::kSeveral) return ScrollRowIntoView(fHighlightedRow);
  const Rect area = GetRowsAreaRect();
  const Rows rows = GetVisibleRows(area, CountRecords());
  int32_t found = kNoRow;
  // Goes upwards from the last visible row. A highlighted row that shows completely ends the
  // search without scrolling; otherwise the topmost one that is partly cut off is left in `found`
  // and goes to the top.
  for (int32_t row = rows.first + rows.count - 1; row >= rows.first; --row) {
    if (!IsRowHighlighted(row)) continue;
    if (TopOfRow(row) >= area.top && TopOfRow(row) + GetRowHeight() <= area.bottom) return;
    found = row;
  }
  ScrollRowToTop(found != kNoRow ? found : FirstHighlightedRow());
}

void VFormListContext::ScrollRectIntoView(const Rect& inForm, int32_t row) {
  const ListMarkers& form = Markers();
  if (inForm.top >= form.breakEnd) return;  // the footer never moves
  if (row == kNoRow) row = fDrawingRow;
  // Only what lies wholly between header and detail moves with a row. For anything else, or while
  // a row is being entered, just the horizontal position is adjusted.
  const bool isInRow = inForm.top >= form.header && inForm.bottom <= form.detail;
  bool scrolledV = false;
  if (isInRow && row != kNoRow && fEnteredRow == kNoRow) {
    const Rect area = GetRowsAreaRect();
    const auto top = static_cast<int32_t>(TopOfRow(row));
    scrolledV = ScrollVToShow(top, top + GetRowHeight(), area.top, area.bottom);
  }
  const Rect placed = FormToWindowRect(inForm, row), visible = GetVisibleRect(false);
  const bool scrolledH = ScrollHToShow(placed.left, placed.right, visible.left, visible.right);
  if (scrolledH || scrolledV) FormFrameInvalRect(*this, GetScrollingRect(scrolledH, scrolledV));
}

void VFormListContext::Scrolled(int32_t dh, int32_t dv, ScrollDrawing drawing) {
  // The entry ends before any pixels move, as its row is about to leave its place.
  if (dv != 0) std::ignore = EndRowEntry(true);
  // MoveRows must stay last in the condition: it already moves pixels, which is right only for a
  // purely vertical scroll that is drawn at once.
  if (dh == 0 && drawing == ScrollDrawing::kNow && MoveRows(dv)) {
    DrawFormFrameNow(*this);
  } else {
    VFormContext::Scrolled(dh, dv, drawing);
  }
}

// What shows already isn't loaded again: its pixels move. False: all rows are to be drawn.
bool VFormListContext::MoveRows(int32_t dv) {
  const WindowRef window = FindFormWindowRef(*this);
  const Rect visible = GetVisibleRect(true);
  Rect rows = GetRowsAreaRect();
  // CanBlitScroll may narrow `rows`, so the clipping to the visible part follows it. A move by the
  // full height or more leaves nothing to reuse: of 200 pixels, a scroll by 30 keeps 170 and
  // exposes 30.
  if (!window || !CanBlitScroll(rows) || !SectRect(&rows, &visible, &rows) ||
      std::abs(dv) >= rows.bottom - rows.top)
    return false;
  const OwnedRegion exposed = MakeRegion();
  if (ScrollWindowRect(window, &rows, 0, static_cast<int16_t>(-dv), 0, exposed.get()) != 0)
    return false;
  FormFrameInvalRgn(*this, exposed.get());
  return true;
}

// Narrows the rows area to what the objects of the rows cover. False: the background of the form
// shows between them, and that stays where it is.
bool VFormListContext::CanBlitScroll(Rect& rows) {
  if (!RedrawsHighlight()) return true;
  // The first visible row stands for all of them, as the rows share their height and objects.
  const PlacedIn placed(*this, GetVisibleRows(rows, 0).first);
  const OwnedRegion covered = MakeRegion();
  int16_t left = INT16_MAX, right = INT16_MIN;
  for (FormObjectRecord& record : CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    if (!object || object->IsHidden() || !object->IsInRowBand(true)) continue;
    const Rect bounds = object->GetWindowRect();
    object->AddToOpaqueRegion(covered.get(), MakeRegion(bounds).get());
    left = std::min(left, bounds.left), right = std::max(right, bounds.right);
  }
  // Still at their starting values when no visible object lies in the row band; then there is
  // nothing to move.
  if (left >= right) return false;
  const int64_t top = TopOfRow(fDrawingRow);
  const OwnedRegion band =
      MakeRegion(Rect{ClampToWord(top), left, ClampToWord(top + GetRowHeight()), right});
  // What remains of the band is background that no object covers. In a row 20 high whose objects
  // cover 18, a strip of 2 remains and the pixels aren't moved.
  DiffRgn(band.get(), covered.get(), band.get());
  rows.left = left, rows.right = right;
  return EmptyRgn(band.get());
}

}  // namespace zv
