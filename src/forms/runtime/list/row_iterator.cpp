#include "forms/runtime/list/row_iterator.h"

#include <utility>

#include "data/records/selection.h"
#include "forms/runtime/list/list_context.h"

namespace zv {
namespace {

void RunMethodsOfRow(VFormListContext& list) {
  list.ExecuteObjectsEvent(kEventRow, kRowArea);
  if (!FormEventStopped() && FormHasEventEnabled(list.GetForm(), kEventRow))
    list.ExecuteFormMethod(kEventRow);
}

}  // namespace

void VDrawListFormIterator_Table::RunRowEvent() { RunMethodsOfRow(List()); }

void VDrawListFormIterator_Table::LoadRow(int32_t row) {
  const int16_t table = List().GetTableContext()->OwnerTable();
  TableState& state = *StateOfTable(table);
  const bool wasReadOnly = std::exchange(state.isReadOnly, true);
  const int32_t record = GetSelectedRecordNumber(row, table);
  LoadRecord(record < 0 ? kNoRecord : record, table);
  state.position = record < 0 ? state.selectionCount : row;
  state.isReadOnly = wasReadOnly;
  if (state.buffer) ClearFormChangeBits(*state.buffer);
}

void VDrawListFormIterator_Table::EndRow(int32_t) {
  UnloadCurrentRecord(List().GetTableContext()->OwnerTable());
}

void VDrawListFormIterator_Subrecords::RunRowEvent() { RunMethodsOfRow(List()); }

void VDrawListFormIterator_Subrecords::LoadRow(int32_t row) {
  VDBTableContext& records = *List().GetTableContext();
  records.LoadRecordAt(row, {});
  if (RecordBuffer* buffer = records.GetRecordBuffer()) ClearFormChangeBits(*buffer);
}

}  // namespace zv
