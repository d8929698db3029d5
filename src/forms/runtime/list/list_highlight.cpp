/*
 * Keeps track of which rows of a list are highlighted and changes their look. Depending on
 * highlightMode the answer lies in the entered row, in one remembered row, or in the user set of
 * the table, which holds records, not rows. A click goes through HighlightRow(), which changes
 * that state, flips the look of the rows concerned and then runs the events. With the set, looks
 * are flipped once before a change and once after it, because afterwards the old rows are no
 * longer known.
 */
#include "data/records/current_record.h"
#include "data/records/lost_locks.h"
#include "data/records/related_records.h"
#include "data/records/row_records.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "forms/runtime/list/list_context.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

// Lets highlights be inverted in the window.
class RowsClip {
 public:
  explicit RowsClip(VFormListContext& list) : fPort(list) {
    const Rect visible = list.GetVisibleRect(true);
    ClipRect(&visible);
  }

 private:
  const WholePortClip fPort;
};

template <class Visit>
void ForEachShownHighlight(VFormListContext& list, Visit visit) {
  const auto rows = list.GetVisibleRows(list.GetRowsAreaRect(), list.CountRecords());
  for (int32_t row = rows.first; row < rows.first + rows.count; ++row) {
    if (list.IsRowHighlighted(row)) visit(row);
  }
}

}  // namespace

VUserSet* VFormListContext::GetHighlightSet() {
  VDBTableContext* records = GetTableContext();
  if (!records || records->AreSubrecords()) return nullptr;
  TableState* state = StateOfTable(records->OwnerTable());
  return state ? state->userSet.get() : nullptr;
}

// Older forms have no such setting.
bool VFormListContext::RedrawsHighlight() const {
  constexpr int16_t kFirstFormVersion = 2004, kFirstStructureVersion = 15;
  return Entry().redrawsHighlight &&
         (Entry().version == kFirstFormVersion || GetStructureVersion() >= kFirstStructureVersion);
}

int32_t VFormListContext::RecordAt(int32_t row) const {
  return GetSelectedRecordNumber(row, GetTableContext()->OwnerTable()).value_or(kNoRecord);
}

bool VFormListContext::IsRowHighlighted(int32_t row) {
  if (row < 0) return false;
  if (highlightMode == HighlightMode::kNone) return row == fEnteredRow;
  if (highlightMode == HighlightMode::kOne) return row == fHighlightedRow;
  const VUserSet* set = GetHighlightSet();
  // The tests run from cheap to dear: the record's number is fetched last, and only for a row that
  // exists.
  return set && set->Count() > 0 && row < CountRecords() && set->Contains(RecordAt(row));
}

bool VFormListContext::IsHighlightEmpty() { return CountHighlighted() == 0; }

int32_t VFormListContext::CountHighlighted() {
  if (highlightMode != HighlightMode::kSeveral) return FirstHighlightedRow() != kNoRow;
  const VUserSet* set = GetHighlightSet();
  return set ? set->Count() : 0;
}

int32_t VFormListContext::FirstHighlightedRow() { return FindHighlighted(0, 1); }

int32_t VFormListContext::LastHighlightedRow() { return FindHighlighted(CountRecords() - 1, -1); }

int32_t VFormListContext::FindHighlighted(int32_t from, int32_t step) {
  if (highlightMode == HighlightMode::kNone) return fEnteredRow;
  if (highlightMode == HighlightMode::kOne) return fHighlightedRow;
  if (IsHighlightEmpty()) return kNoRow;
  // Mostly it is one row in view, which spares fetching the numbers of all records.
  int32_t shown = kNoRow;
  if (CountHighlighted() == 1) ForEachShownHighlight(*this, [&](int32_t row) { shown = row; });
  if (shown != kNoRow) return shown;

  constexpr int32_t kRowsBetweenYields = 256;
  // From the end of an empty list the search starts at -1 and finds nothing. The count is read
  // anew at each step, since the selection may change while other processes have their turn.
  for (int32_t row = from; row >= 0 && row < CountRecords(); row += step) {
    if (IsRowHighlighted(row)) return row;
    if (row % kRowsBetweenYields == 0) gProcesses.YieldIfSliceElapsed();
  }
  return kNoRow;
}

void VFormListContext::HighlightRow(int32_t row, RowClick how, bool runEvents) {
  bool changed = false;
  VUserSet* set = highlightMode == HighlightMode::kSeveral ? GetHighlightSet() : nullptr;
  if (set) {
    // The stamp tells up to which change the list has followed the set. It moves past this change
    // only if it was level before; otherwise changes made elsewhere would pass for followed.
    const bool wasFollowed = fUserSetStamp == set->ChangeCount();
    HighlightInSet(*set, row, how, changed);
    if (wasFollowed) fUserSetStamp = set->ChangeCount();
  } else if (highlightMode == HighlightMode::kOne) {
    HighlightOne(row, how, changed);
  }
  if (!runEvents) return;
  // The click event runs even when the highlight stays as it was, and after the selection change
  // if there is one.
  if (changed) ExecuteEvent(kEventSelectionChange);
  ExecuteEvent(kEventClick);
  // Its methods have had the record. Others may change it until it is entered or opened.
  VDBTableContext* records = GetTableContext();
  if (highlightMode != HighlightMode::kOne || !records || records->AreSubrecords()) return;
  LendCurrentRecord(*StateOfTable(records->OwnerTable()));
  ReleaseRelatedLocks(records->OwnerTable());
}

void VFormListContext::HighlightInSet(VUserSet& set, int32_t row, RowClick how, bool& changed) {
  const int32_t record = RecordAt(row);
  // A plain click on the one highlighted record changes nothing, so it needs neither drawing nor a
  // selection change event.
  changed = how != RowClick::kPlain || set.Count() != 1 || !set.Contains(record);
  if (!changed) return;
  if (how == RowClick::kToggle) {
    set.Contains(record) ? set.Remove(record) : void(set.Add(record));
    return ToggleRowLook(row);
  }
  // The set still names the old rows here; once it has changed, nobody could tell which to flip
  // back. Extending needs an anchor in the set, and without one the row is highlighted alone, as
  // by a plain click.
  ToggleHighlightedRowsLook();
  const int32_t anchor = set.FirstMember(0, true);
  if (how == RowClick::kExtend && anchor >= 0) {
    set.LoadRange(anchor, row);
  } else {
    set.Clear();
    set.Add(record);
  }
  ToggleHighlightedRowsLook();
}

void VFormListContext::HighlightOne(int32_t row, RowClick how, bool& changed) {
  VDBTableContext& records = *GetTableContext();
  changed = row != fHighlightedRow || how == RowClick::kToggle;
  if (row == fHighlightedRow && how == RowClick::kToggle) return ClearHighlight(true);
  if (row != fHighlightedRow) {
    if (fHighlightedRow != kNoRow) records.UnloadRecord(true);
    ToggleRowLook(std::exchange(fHighlightedRow, row));
    ToggleRowLook(row);
  }
  // Also for a row that was highlighted already: its record may have been lent to others or
  // unloaded since, and the events that follow need it.
  LoadRowForMethods(row);
}

void VFormListContext::LoadHighlighted() {
  VDBTableContext* records = GetTableContext();
  const bool hasOne = highlightMode == HighlightMode::kOne && fHighlightedRow != kNoRow;
  if (!records || records->AreSubrecords() || !hasOne) return;
  // A method may have left one that the list doesn't show.
  const TableState& state = *StateOfTable(records->OwnerTable());
  // Only a stored record without changes may be unloaded here; a new or changed one would lose
  // what was typed.
  const bool mayGo = !GetOwner() && state.record >= 0 && !state.isModified;
  if (mayGo && state.record != RecordAt(fHighlightedRow)) records->UnloadRecord(true);
  if (records->GetRecordBuffer()) return;
  if (!LoadRowForMethods(fHighlightedRow)) return;
  // The record was loaded only to be looked at, so the locks go at once.
  ReleaseCurrentLock(records->OwnerTable());
  ReleaseRelatedLocks(records->OwnerTable());
}

bool VFormListContext::LoadRowForMethods(int32_t row) {
  // The many-to-one load below moves related records that the form around and the lists beside
  // this one may be using. The first guard must stand until the load is over, and the other lists
  // are brought back after it.
  const RelatedRecordsStay formsOwn(TableOfFormAround());
  ListsBeside lists(GetTableContext()->OwnerTable(), ListsAround());
  const bool isLoaded = GetTableContext()->LoadRecordAt(row, {.manyToOne = true});
  lists.BringBack(SelectedForRecords());
  return isLoaded;
}

// No row is highlighted. Methods would take what the one before has led to for that of a row.
void VFormListContext::UnloadRelatedToNone() {
  VDBTableContext& records = *GetTableContext();
  if (records.AreSubrecords() || records.GetRecordBuffer()) return;
  const RelatedRecordsStay formsOwn(TableOfFormAround());
  LoadRecord(kNoRecord, records.OwnerTable(), {.manyToOne = true});
}

bool VFormListContext::HighlightAll() {
  if (fPendingClick) {  // all of the cell's text is meant, which the next key may delete
    VFormObject* cell = OpenClickedCell();
    if (!cell) return false;
    const ObjectClip clip(*cell);
    cell->SelectAll();
    return true;
  }
  if (!EndRowEntry(true)) return false;
  VUserSet* set = highlightMode == HighlightMode::kSeveral ? GetHighlightSet() : nullptr;
  if (!set) return true;
  ToggleHighlightedRowsLook();
  set->Clear();
  // The range runs from the first record to the last row: with 50 records it ends at row 49. An
  // empty list leaves the set cleared.
  if (CountRecords() > 0) set->LoadRange(RecordAt(0), CountRecords() - 1);
  fUserSetStamp = set->ChangeCount();
  ToggleHighlightedRowsLook();
  ExecuteEvent(kEventSelectionChange);
  ExecuteEvent(kEventClick);
  return true;
}

void VFormListContext::ClearHighlight(bool redraw) {
  if (highlightMode == HighlightMode::kSeveral) {
    VUserSet* set = GetHighlightSet();
    if (!set) return;
    // Before Clear(), while the set still tells which rows to flip back. No second call is needed
    // after it, since no row is left.
    if (redraw) ToggleHighlightedRowsLook();
    set->Clear();
    fUserSetStamp = set->ChangeCount();
    return;
  }
  // The record of an entered row has changes that are still to be saved.
  if (fEnteredRow == kNoRow && GetTableContext()) {
    // The record goes first, as UnloadRelatedToNone() does nothing while one is in the buffer.
    GetTableContext()->UnloadRecord(false);
    UnloadRelatedToNone();
  }
  const int32_t before = std::exchange(fHighlightedRow, kNoRow);
  if (redraw) ToggleRowLook(before);
}

void VFormListContext::InvalidateRow(int32_t row) { FormFrameInvalRect(*this, GetRowBounds(row)); }

// For a row that becomes highlighted, or ceases to be.
void VFormListContext::ToggleRowLook(int32_t row) {
  if (RedrawsHighlight()) return InvalidateRow(row);
  const RowsClip clip(*this);
  InvertListFormRow(*this, row);
}

// Before the set changes, and after.
void VFormListContext::ToggleHighlightedRowsLook() {
  if (RedrawsHighlight())
    return ForEachShownHighlight(*this, [this](int32_t row) { InvalidateRow(row); });
  const RowsClip clip(*this);
  InvertSelectedListFormRows(*this);
}

// The methods of a subform get it too.
void VFormListContext::ExecuteEvent(int32_t event) {
  if (EntryHost* host = GetInputContext())
    host->ExecuteEvent(event, nullptr, GetOwner() ? this : nullptr);
}

void InvertListFormRow(const VFormListContext& list, int32_t row) {
  const Rect place = list.GetRowBounds(row);
  // Inverting is its own undoing, so the same call shows a highlight and takes it away.
  if (!EmptyRect(&place)) InvertRect(&place);
}

void InvertSelectedListFormRows(VFormListContext& list) {
  ForEachShownHighlight(list, [&list](int32_t row) { InvertListFormRow(list, row); });
}

}  // namespace zv
