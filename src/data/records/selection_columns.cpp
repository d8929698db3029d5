#include "data/records/selection_columns.h"

#include <algorithm>

#include "data/records/current_record.h"
#include "data/records/field_arrays.h"
#include "data/records/record_buffer.h"
#include "data/structure/tables.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

constexpr int32_t kRowsAtOnce = 4096;

}  // namespace

bool SelectionColumns::CanRead(int16_t table, const std::vector<int16_t>& fields) {
  const TableDefinition definition = GetTable(table);
  const auto isExact = [&](int16_t field) {
    return definition.HasField(field) && HasExactArray(definition.Field(field).type);
  };
  return MayAccessRecords(table, RecordAccess::kLoad) && std::ranges::all_of(fields, isExact);
}

bool SelectionColumns::MakeCurrent(int32_t position, int32_t record) {
  const bool isThere = fFields.empty() || (position >= fFirst && position - fFirst < fCount);
  if (!isThere && !Fetch(position)) return false;
  if (fIsGone) {
    UnloadCurrentRecord(fState.table);
    return true;
  }
  RecordBuffer& buffer = StandIn();
  fState.record = record;
  const TableDefinition definition = GetTable(fState.table);
  for (int32_t i = 0; i < std::ssize(fFields); ++i) {
    const int16_t field = fFields[i];
    if (!definition.HasField(field)) continue;
    TypedValue value;
    ReadFieldInArray(*fColumns->GetEntryValue(i), position - fFirst + 1,
                     definition.Field(field).type, value);
    SetRecordFieldValue(definition, buffer, field, value);
  }
  fState.isModified = false;
  return true;
}

// Records that are gone have no row. As long as there are fewer than records, nobody can tell which
// is whose: then fewer are asked for.
bool SelectionColumns::Fetch(int32_t first) {
  fFirst = first;
  fCount = std::min(kRowsAtOnce, fState.selectionCount - first);
  for (; fCount > 0; fCount /= 2) {
    fColumns.emplace(fState.table, ACVCritArray::kOnlyReads);
    for (const int16_t field : fFields) fColumns->AddValueEntry({}, 0, field);
    const int32_t rows = fColumns->SelectionToArrays(first, first + fCount - 1);
    if (DatabaseErrorValue() != 0) break;
    fIsGone = rows == 0 && fCount == 1;
    if (rows == fCount || fIsGone) return true;
  }
  fCount = 0;
  return false;
}

// One serves for all records, unless a window has loaded another one meanwhile.
RecordBuffer& SelectionColumns::StandIn() {
  if (fState.buffer && fState.buffer->serial == fSerial) return *fState.buffer;
  UnloadCurrentRecord(fState.table);
  fState.buffer = NewRecordBuffer({});
  fState.isLoaded = fState.withoutLock = true;
  fSerial = fState.buffer->serial;
  return *fState.buffer;
}

}  // namespace zv
