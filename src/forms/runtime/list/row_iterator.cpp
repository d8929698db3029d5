#include "forms/runtime/list/row_iterator.h"

#include <utility>

#include "data/records/selection.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/list/list_context.h"

namespace zv {
namespace {

// Of a selection, without its lock.
void LoadSelectedRecord(VFormListContext& list, int32_t row) {
  const int16_t table = list.GetTableContext()->OwnerTable();
  TableState& state = *StateOfTable(table);
  const bool wasReadOnly = std::exchange(state.isReadOnly, true);
  const int32_t record = GetSelectedRecordNumber(row, table);
  LoadRecord(record < 0 ? kNoRecord : record, table,
             {.manyToOne = record >= 0 && MayUseRelatedRecords(list)});
  state.position = record < 0 ? state.selectionCount : row;
  state.isReadOnly = wasReadOnly;
}

}  // namespace

bool MayUseRelatedRecords(VFormContext& form) {
  if (FormRecord entry; form.GetFormProperties(entry) && entry.methodId != 0) return true;
  for (FormObjectRecord& record : form.CurrentChain()) {
    const FieldObjectRecord* field = AsFieldRecord(&record);
    if (AsActiveRecord(&record) || (field && field->objectMethod != 0)) return true;
    if (field && field->table != 0 && field->table != form.GetTableNumber()) return true;
  }
  return form.GetTable()->methodId != 0;
}

void VDrawListFormIterator_Table::RunRowEvent() {
  List().ExecuteObjectsEvent(kEventRow, kRowArea);
  if (!FormEventStopped() && FormHasEventEnabled(List().GetForm(), kEventRow))
    List().ExecuteFormMethod(kEventRow);
}

void VDrawListFormIterator_Table::LoadRow(int32_t row) {
  VDBTableContext& records = *List().GetTableContext();
  LoadSelectedRecord(List(), row);
  if (RecordBuffer* buffer = records.GetRecordBuffer()) ClearFormChangeBits(*buffer);
}

void VDrawListFormIterator_Table::EndRow(int32_t) {
  UnloadCurrentRecord(List().GetTableContext()->OwnerTable());
}

void VDrawListFormIterator_Subform::RunRowEvent() {
  saisierec* entry = EntryOfForm(List());
  if (entry) RecordEntryMarkFocusAtEventStart(*entry);
  List().ExecuteTableMethod(kEventRow);
  if (!FormEventStopped() && FormHasEventEnabled(List().GetForm(), kEventRow))
    List().ExecuteFormMethod(kEventRow);
  if (entry) RecordEntryAfterExecute(*entry);
}

void VDrawListFormIterator_Subform::LoadRow(int32_t row) {
  VDBTableContext& records = *List().GetTableContext();
  if (records.GetOwner().owner) {
    records.LoadRecordAt(row, {});
  } else {
    LoadSelectedRecord(List(), row);
  }
  RecordBuffer* buffer = records.GetRecordBuffer();
  EntryHost* host = List().GetInputContext();
  if (buffer && host) host->ResetModifiedFlags(List().GetTable(), buffer);
}

void VDrawListFormIterator_Subform::EndRow(int32_t) {
  VDBTableContext& records = *List().GetTableContext();
  if (!records.GetOwner().owner) UnloadCurrentRecord(records.OwnerTable());
}

}  // namespace zv
