/*
 * Loads the record of each row before it is drawn and runs the row event on it. A form over a
 * selection hands its rows to SelectedRows, which takes them from the prefetcher where it can and
 * otherwise shows the record directly. A subform does the same for a selection, but loads
 * subrecords through the table context. In that case its destructor puts back the subrecord that
 * was current and the change counts that the constructor noted.
 */
#include "forms/runtime/list/row_iterator.h"

#include <algorithm>
#include <tuple>

#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/list/list_context.h"

namespace zv {

// Leans towards yes: an active object counts even without a look at whether it has a method. The
// table is asked last, and the form must have one, as it is used unchecked.
bool MayRunMethods(VFormContext& form) {
  if (FormRecord entry; form.GetFormProperties(entry) && entry.methodId != 0) return true;
  for (FormObjectRecord& record : form.CurrentChain()) {
    const FieldObjectRecord* field = AsFieldRecord(&record);
    if (AsActiveRecord(&record) || (field && field->objectMethod != 0)) return true;
  }
  return form.GetTable()->methodId != 0;
}

// A form with any method counts too, since its objects don't tell what a method reads.
bool MayUseRelatedRecords(VFormContext& form) {
  for (FormObjectRecord& record : form.CurrentChain()) {
    const FieldObjectRecord* field = AsFieldRecord(&record);
    if (field && field->table != 0 && field->table != form.GetTableNumber()) return true;
  }
  return MayRunMethods(form);
}

// Members are built in the order of the class, and fPrefetcher takes fRelated, so fRelated must
// stay declared before it.
SelectedRows::SelectedRows(VFormListContext& list, const DrawnRows& rows)
    : fDrawn(rows),
      fRelated(DrawnRecords::Related{MayUseRelatedRecords(list)}),
      fPassed(list.GetOwner() ? int16_t{0} : list.GetTableContext()->OwnerTable()),
      fRecords(list.GetTableContext()->OwnerTable()),
      fPrefetcher(list, fRelated) {
  fPrefetcher.Prefetch(rows.first, rows.count);
}

// When a form shows for the first time, its first row tells what the others will read.
bool SelectedRows::InstallLearned(int32_t row) {
  // With first 10 and count 5, a miss at row 11 prefetches rows 11 to 14. Later rows fail the
  // first test, so a miss there doesn't ask again.
  return row == fDrawn.first + 1 && fPrefetcher.Prefetch(row, fDrawn.count - 1) &&
         fPrefetcher.InstallRow(row, fRecords);
}

void SelectedRows::Load(int32_t row) {
  // Each step runs when the one before has failed; Show is the last resort, for one row.
  if (!fPrefetcher.InstallRow(row, fRecords) && !InstallLearned(row)) fRecords.Show(row, fRelated);
}

VDrawListFormIterator_Table::VDrawListFormIterator_Table(VFormListContext& list, bool runRowEvent,
                                                         const DrawnRows& rows)
    : VDrawListFormIterator(list, runRowEvent), fRows(list, rows) {}

// Objects come before the form's method, and any of them can stop the event for it.
void VDrawListFormIterator_Table::RunRowEvent() {
  List().ExecuteObjectsEvent(kEventRow, kRowArea);
  if (!FormEventStopped() && FormHasEventEnabled(List().GetForm(), kEventRow))
    List().ExecuteFormMethod(kEventRow);
}

void VDrawListFormIterator_Table::LoadRow(int32_t row) { fRows.Load(row); }

VDrawListFormIterator_Subform::VDrawListFormIterator_Subform(VFormListContext& list,
                                                             bool runRowEvent,
                                                             const DrawnRows& rows)
    : VDrawListFormIterator(list, runRowEvent), fPlace(list.GetTableContext()->GetOwner()) {
  // An owner means subrecords, and fRows stays empty; LoadRow tells the two kinds apart by that.
  if (fPlace.owner) {
    fSubrecord = list.GetTableContext()->GetRecordBuffer();
    fSubtableChanges = GetSubtableChangeCounts(*fPlace.owner);
  } else {
    fRows.emplace(list, rows);
  }
}

VDrawListFormIterator_Subform::~VDrawListFormIterator_Subform() {
  if (!fPlace.owner) return;
  const Subrecords* list = GetSubrecordsAt(fPlace);
  // The noted pointer is compared but not followed, as its subrecord may be gone; then none
  // becomes current.
  const bool isThere = list && std::ranges::count(list->selection, fSubrecord) > 0;
  SetCurrentSubrecord(fPlace, isThere ? fSubrecord : nullptr);  // methods may have deleted it
  SetSubtableChangeCounts(*fPlace.owner, fSubtableChanges);
}

void VDrawListFormIterator_Subform::RunRowEvent() {
  saisierec* entry = EntryOfForm(List());
  List().ExecuteTableMethod(kEventRow);
  if (!FormEventStopped() && FormHasEventEnabled(List().GetForm(), kEventRow))
    List().ExecuteFormMethod(kEventRow);
  // Also after a stopped event, since the table's method has run by then.
  if (entry) RecordEntryAfterExecute(*entry);
}

void VDrawListFormIterator_Subform::LoadRow(int32_t row) {
  if (fRows) return fRows->Load(row);
  VDBTableContext& records = *List().GetTableContext();
  std::ignore = records.LoadRecordAt(row, {});  // else the row is empty
  // Done before the row's methods run, so they don't meet change bits from earlier. Once a method
  // has stopped the event, the bits are left alone.
  if (RecordBuffer* buffer = runRowEvent ? records.GetRecordBuffer() : nullptr)
    ClearFormChangeBits(*buffer);
}

}  // namespace zv
