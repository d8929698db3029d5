#include "forms/runtime/userenv/formula_scan.h"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/named_selections.h"
#include "data/records/named_sets.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/run/expression.h"
#include "net/link/keep_alive.h"
#include "net/link/language_host.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kScanTexts = 103, kQueryTitle = 3, kApplyTitle = 4;

// The formula in the place of the statement that runs it, whose parameters it sees.
class RunningFormula {
 public:
  RunningFormula(Handle tokens, int16_t table) : fFormula(tokens) {
    if (const StatementContext* statement = CurrentStatement())
      fContext.parameters = statement->parameters;
    fContext.table = table;
    PushExpressionDescriptor();
  }
  ~RunningFormula() { PopCodeDescriptor(); }
  RunningFormula(const RunningFormula&) = delete;
  RunningFormula& operator=(const RunningFormula&) = delete;

  bool IsTrue() const {
    const OwnedValue value = fFormula.Evaluate(fContext);
    return value.type == kZvBoolean && value.boolean;
  }
  void Execute() const { fFormula.Execute(fContext); }

 private:
  const Formula fFormula;
  StatementContext fContext;
};

class Progress {
 public:
  Progress(int16_t title, int16_t table, int32_t total) : fTotal(total) {
    const std::string text(GetIndexedString(kScanTexts, title).View());
    gDialogHost.OpenProgress(PStr<255>(text + std::string(GetTableName(table).View())));
  }
  ~Progress() { gDialogHost.CloseProgress(); }
  Progress(const Progress&) = delete;
  Progress& operator=(const Progress&) = delete;

  // False: the user wants to stop, or the formula can't go on.
  bool Advance() {
    return gDialogHost.UpdateProgress(++fDone, fTotal) && !StopFlag() && !InterruptedFlag() &&
           !PendingRuntimeError();
  }

 private:
  const int32_t fTotal;
  int32_t fDone = 0;
};

// Queries.

bool MatchesWithSubrecords(const RunningFormula& formula, TableDefinition definition,
                           RecordBuffer* buffer) {
  if (formula.IsTrue()) return true;
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    if (!definition.Field(field).IsSubtable()) continue;
    Subrecords* subrecords = GetSubrecordOfField(definition, buffer, field);
    if (!subrecords) continue;
    for (size_t i = 0; i < subrecords->all.size() && !PendingRuntimeError(); ++i) {
      subrecords->current = subrecords->all[i].get();
      if (MatchesWithSubrecords(formula, definition.Subtable(field), subrecords->current))
        return true;
    }
  }
  return false;
}

// Nothing: the server refused.
std::optional<std::vector<int32_t>> RecordsToTest(const TableState& state, QueryRange range) {
  if (range == QueryRange::kSelection) {
    std::optional<std::vector<int32_t>> records = GetSelectionRecordNumbers(state.table, {});
    if (records) std::ranges::sort(*records);
    return records;
  }
  RefreshRecordsInTable(state.table);
  std::vector<int32_t> records;
  for (int32_t i = 0; i < GetRecordsInTable(state.table); ++i) records.push_back(i);
  const int32_t created = gRecordHost.Current().inTransaction ? state.transactionRecordCount : 0;
  for (int32_t i = 0; i < created; ++i) records.push_back(kFirstTransactionRecord + i);
  return records;
}

void LoadToLook(TableState& state, int32_t record) {
  const LoadsWithoutLock looks(state);
  LoadRecord(record, state.table);
}

std::optional<std::vector<int32_t>> FindRecords(Handle tokens, TableState& state,
                                                QueryRange range) {
  const std::optional<std::vector<int32_t>> records = RecordsToTest(state, range);
  if (!records) return {};
  const int32_t limit = gRecordHost.Current().queryDestination.limit;
  const RunningFormula formula(tokens, state.table);
  Progress progress(kQueryTitle, state.table, static_cast<int32_t>(records->size()));
  std::vector<int32_t> found;
  for (const int32_t record : *records) {
    if (!progress.Advance()) break;
    LoadToLook(state, record);
    if (!state.isLoaded || !state.buffer) continue;
    if (!MatchesWithSubrecords(formula, GetTable(state.table), state.buffer.get())) continue;
    found.push_back(record);
    if (limit > 0 && std::ssize(found) >= limit) break;
  }
  return found;
}

// False: the server refused.
bool Deliver(int16_t table, const std::vector<int32_t>& found) {
  const QueryDestination& destination = gRecordHost.Current().queryDestination;
  switch (destination.kind) {
    case QueryDestination::kVariable: {
      OwnedValue count;
      count.type = kZvLongint;
      count.longint = static_cast<int32_t>(found.size());
      gLanguageHost.SetVariable(destination.variable, std::move(count));
      return true;
    }
    case QueryDestination::kSet:
      return RecordNumbersToSelectionOrSet(table, destination.name, RecordNumberTarget::kSet,
                                           found) == 0;
    case QueryDestination::kNamedSelection:
      return RecordNumbersToSelectionOrSet(table, destination.name,
                                           RecordNumberTarget::kNamedSelection, found) == 0;
    default:
      return RecordNumbersToSelectionOrSet(table, {}, RecordNumberTarget::kSelection, found) == 0;
  }
}

void EndScan(bool isDone) {
  ProcessOK() = isDone && !std::exchange(InterruptedFlag(), false) && !PendingRuntimeError();
  StopFlag() = false;
  gDebugger.CloseTraceWindow();
  gLanguageHost.SetOKVariable();
}

}  // namespace

void QueryByFormula(Handle formula, int16_t table, QueryRange range) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  PollServer();
  StopFlag() = InterruptedFlag() = false;
  const std::optional<std::vector<int32_t>> found = FindRecords(formula, *state, range);
  UnloadCurrentRecord(table);
  const bool isComplete = found && !InterruptedFlag() && !PendingRuntimeError();
  EndScan(isComplete && Deliver(table, *found));
}

void ApplyFormulaToSelection(Handle tokens, int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  PollServer();
  StopFlag() = InterruptedFlag() = false;
  // By their numbers: the formula may delete some.
  const std::optional<std::vector<int32_t>> records = GetSelectionRecordNumbers(table, {});
  if (!records) return EndScan(false);
  std::vector<int32_t> locked;
  bool areSaved = true;
  {
    const RunningFormula formula(tokens, table);
    Progress progress(kApplyTitle, table, static_cast<int32_t>(records->size()));
    int32_t position = 0;
    for (const int32_t record : *records) {
      if (!areSaved || !progress.Advance()) break;
      LoadRecord(record, table);
      state->position = position;
      if (state->isLoaded) {
        formula.Execute();
        if (state->lockedByOther) locked.push_back(record);
        const bool isSame = state->isLoaded && state->record == record;
        if (isSame && !StopFlag() && !PendingRuntimeError() && state->isModified)
          areSaved = UpdateRecord(table);
      }
      if (GetSelectedRecordNumber(position, table) == record) ++position;
    }
  }
  StoreLockedSet(table, locked);
  UnloadCurrentRecord(table);
  EndScan(areSaved);
}

}  // namespace zv
