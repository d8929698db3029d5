/*
 * Makes records of a selection current without loading each: it reads just the wanted fields in
 * windows of rows and fills record buffers from the arrays. CanRead tells beforehand whether the
 * fields allow this. MakeCurrent serves a position from the present window or has Fetch get
 * another. When windows follow each other, the next is requested ahead, and the destructor drops
 * an answer that wasn't taken.
 */
#include "data/records/selection_columns.h"

#include <algorithm>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/field_arrays.h"
#include "data/records/record_buffer.h"
#include "data/records/record_host.h"
#include "data/structure/tables.h"
#include "net/link/process_status.h"
#include "net/link/request_link.h"

namespace zv {
namespace {

constexpr int32_t kRowsAtOnce = 4096;

// Sorting brings duplicates together for unique, and also sets the order of the columns.
std::vector<TableField> EachOnce(std::vector<TableField> fields) {
  std::ranges::sort(fields);
  fields.erase(std::ranges::unique(fields).begin(), fields.end());
  return fields;
}

}  // namespace

bool SelectionColumns::CanRead(int16_t table, const std::vector<TableField>& fields) {
  const TableSet& leftAlone = gRecordHost.Current().tablesLeftAlone;
  const auto isReached = [&](int16_t other) {
    return other == table || (!leftAlone.Has(other) && LeadsToRecordOf(table, other));
  };
  return MayAccessRecords(table, RecordAccess::kLoad) &&
         std::ranges::all_of(fields, [&](const TableField& one) {
           const TableDefinition definition = GetTable(one.table);
           return definition.HasField(one.field) &&
                  HasExactArray(definition.Field(one.field).type) && isReached(one.table) &&
                  MayAccessRecords(one.table, RecordAccess::kLoad);
         });
}

SelectionColumns::SelectionColumns(TableState& state, std::vector<TableField> fields)
    : fState(state), fFields(EachOnce(std::move(fields))) {
  // The table itself comes first even if none of its fields is wanted, so it gets a buffer in any
  // case.
  fStandIns.push_back({state, {}});
  for (const TableField& field : fFields) {
    const bool isKnown = std::ranges::any_of(
        fStandIns, [&](const StandIn& one) { return one.state.table == field.table; });
    if (!isKnown) fStandIns.push_back({*StateOfTable(field.table), {}});
  }
  if (fStandIns.size() > 1) fRelatedAside.emplace(state.table);
}

SelectionColumns::~SelectionColumns() {
  if (fIsAhead) ForgetAnswersAhead(req_selTOarray);
}

bool SelectionColumns::MakeCurrent(int32_t position, int32_t record) {
  const bool isThere = fFields.empty() || (position >= fFirst && position - fFirst < fCount);
  if (!isThere && !Fetch(position)) return false;
  // Elements count from 1: with fFirst 4096, position 4100 is element 5. A deleted record leaves
  // none current, which is no failure.
  if (fColumns && fColumns->IsGone(position - fFirst + 1)) {
    UnloadCurrentRecord(fState.table);
    return true;
  }
  for (StandIn& standIn : fStandIns) {
    const int16_t table = standIn.state.table;
    const TableDefinition definition = GetTable(table);
    RecordBuffer& buffer = standIn.Buffer();
    for (int32_t i = 0; i < std::ssize(fFields); ++i) {
      const int16_t field = fFields[i].field;
      if (fFields[i].table != table || !definition.HasField(field)) continue;
      TypedValue value;
      ReadFieldInArray(*fColumns->GetEntryValue(i), position - fFirst + 1,
                       definition.Field(field).type, value);
      SetRecordFieldValue(definition, buffer, field, value);
    }
    standIn.state.isModified = false;
  }
  fState.record = record;
  return true;
}

// Column i belongs to fFields[i], which MakeCurrent relies on.
ACVCritArray SelectionColumns::NewColumns() const {
  ACVCritArray columns(fState.table, ACVCritArray::kOnlyReads);
  for (const TableField& field : fFields) columns.AddValueEntry({}, field.table, field.field);
  return columns;
}

// Whoever reads on has the next ones when he needs them.
void SelectionColumns::AskAhead(int32_t first) {
  // Of 10000 records, 1808 are left from 8192 on. Fetch computes its range the same way, so its
  // request matches this one.
  const int32_t count = std::min(kRowsAtOnce, fState.selectionCount - first);
  fIsAhead = count > 0;
  if (fIsAhead) NewColumns().AskAhead(first, first + count - 1);
}

bool SelectionColumns::Fetch(int32_t first) {
  // This is compared before fFirst and fCount change. Going on takes the answer asked for ahead;
  // after a jump it is still outstanding.
  const bool goesOn = fCount > 0 && first == fFirst + fCount;
  fIsAhead &= !goesOn;
  fFirst = first;
  fCount = std::min(kRowsAtOnce, fState.selectionCount - first);
  if (fCount > 0) {
    fColumns.emplace(NewColumns());
    // The range ends before selectionCount, so it isn't taken as whole, and deleted records keep
    // their places.
    fColumns->SelectionToArrays(first, first + fCount - 1);
    if (DatabaseErrorValue() != 0) fCount = 0;
  }
  // The second window in a row shows that reading goes on; a shorter one is the last.
  if (goesOn && fCount == kRowsAtOnce) AskAhead(first + fCount);
  return fCount > 0;
}

// Windows may have loaded another one meanwhile.
RecordBuffer& SelectionColumns::StandIn::Buffer() {
  // The serial tells whether the buffer is still the one made here.
  if (state.buffer && state.buffer->serial == serial) return *state.buffer;
  UnloadCurrentRecord(state.table);
  state.buffer = NewRecordBuffer({});
  state.isLoaded = state.withoutLock = true;
  serial = state.buffer->serial;
  return *state.buffer;
}

}  // namespace zv
