#include "forms/runtime/userenv/formula_scan.h"

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/formula_records.h"
#include "data/records/lists_behind.h"
#include "data/records/named_selections.h"
#include "data/records/named_sets.h"
#include "data/records/query_run.h"
#include "data/records/record_batch.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/records/user_set.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "forms/runtime/userenv/formula_editor.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/record_formula.h"
#include "lang/interp/run/users_formula.h"
#include "lang/interp/run/waiting_method.h"
#include "lang/tokens/token_stream.h"
#include "net/link/keep_alive.h"
#include "net/link/language_host.h"
#include "platform/base/clock.h"
#include "resources/lang/query_commands.h"
#include "shell/save_question.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/screen/interrupted_work.h"

namespace zv {
namespace {

// The formula in the place of the statement that runs it, whose parameters it sees.
class RunningFormula {
 public:
  RunningFormula(Handle tokens, int16_t table) : fFormula(table, tokens) {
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
  const RecordFormula fFormula;
  StatementContext fContext;
};

class Progress {
 public:
  Progress(TextId title, WorkKind kind, int16_t table, int32_t total)
      : fTitle(TextOf(title) + std::string(GetTableDisplayName(table).View())),
        fKind(kind),
        fTotal(total) {
    Open();
  }
  ~Progress() { gDialogHost.CloseProgress(); }
  Progress(const Progress&) = delete;
  Progress& operator=(const Progress&) = delete;

  // False: the user wants to stop, or the formula can't go on. One message is enough.
  bool Advance() {
    if (!gDialogHost.UpdateProgress(++fDone, fTotal) || StopFlag()) fIsStopped = true;
    return !fIsStopped && !HasFailed();
  }
  // The user has thought better of it.
  void GoOn() {
    gDialogHost.CloseProgress();
    StopFlag() = fIsStopped = false;
    KeepRunningMethod();
    Open();
  }
  bool IsStopped() const { return fIsStopped; }
  // Who wants to quit may go on all the same.
  bool HasFailed() const {
    const int16_t error = PendingRuntimeError();
    return (error != 0 && error != kUserLeaves) || CountShownErrors() != fErrorsBefore;
  }

 private:
  void Open() const { gDialogHost.OpenProgress({.title = fTitle, .kind = fKind}); }

  const PStr<255> fTitle;
  const WorkKind fKind;
  const int32_t fTotal, fErrorsBefore = CountShownErrors();
  int32_t fDone = 0;
  bool fIsStopped = false;
};

// --- Queries ---

// An empty subrecord in their place would be less than any value, and unlike most.
void MakeFirstSubrecordsCurrent(TableDefinition definition, RecordBuffer* buffer) {
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    Subrecords* subrecords = GetSubrecordOfField(definition, buffer, field);
    if (!subrecords || subrecords->all.empty()) continue;
    subrecords->current = subrecords->all.front().get();
    MakeFirstSubrecordsCurrent(definition.Subtable(field), subrecords->current);
  }
}

bool MatchesWithSubrecords(const RunningFormula& formula, TableDefinition definition,
                           RecordBuffer* buffer) {
  MakeFirstSubrecordsCurrent(definition, buffer);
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
    MakeFirstSubrecordsCurrent(definition, buffer);
  }
  return false;
}

constexpr int16_t kFormulaFailed = 201;

// Tests one record after the other, until the process has found as many as it wants, or the user
// has seen enough: he sees what was found so far, but a method would take that for all. 0 or an
// error, such as kFormulaFailed when a record could not be tested.
int16_t FindRecords(Handle tokens, TableState& state, const std::vector<int32_t>& records,
                    FormulaRecords& tested, int32_t limit, std::vector<int32_t>& found) {
  const auto count = static_cast<int32_t>(records.size());
  const RunningFormula formula(tokens, state.table);
  Progress progress(kSearchingInText, kFormulaSearchWork, state.table, count);
  for (int32_t i = 0; i < count; ++i) {
    if (!progress.Advance()) break;
    if (!tested.MakeCurrent(records, i)) return kFormulaFailed;
    if (!state.isLoaded || !state.buffer) continue;
    if (!MatchesWithSubrecords(formula, GetTable(state.table), state.buffer.get())) continue;
    found.push_back(records[i]);
    if (limit > 0 && std::ssize(found) >= limit) break;
  }
  if (progress.HasFailed()) return kFormulaFailed;
  return progress.IsStopped() && IsMethodAtWork() ? kStoppedByUser : int16_t{0};
}

// The whole table is the selection for as long as this lives.
class WholeTableSelected {
 public:
  explicit WholeTableSelected(TableState& state)
      : fTable(state.table),
        fBefore(SaveSelectionAsTemporary(state.table)),
        fIsSelected(SelectWholeTable(state)) {}
  ~WholeTableSelected() { RestoreTemporarySelection(fBefore, fTable); }
  WholeTableSelected(const WholeTableSelected&) = delete;
  WholeTableSelected& operator=(const WholeTableSelected&) = delete;

  explicit operator bool() const { return fIsSelected; }

 private:
  const int16_t fTable;
  const int32_t fBefore;
  const bool fIsSelected;  // else the server has refused
};

bool HasSubtable(TableDefinition definition) {
  for (int16_t field = 1; field <= definition.FieldCount(); ++field)
    if (definition.Field(field).IsSubtable()) return true;
  return false;
}

// 0 or an error.
int16_t FindByFormula(Handle formula, TableState& state, QueryRange range,
                      const FormulaNeeds& needs, int32_t limit, std::vector<int32_t>& found) {
  const int16_t table = state.table;
  const bool readsColumns =
      !HasSubtable(GetTable(table)) && FormulaRecords::MayReadColumns(table, needs);
  std::optional<WholeTableSelected> wholeTable;
  if (range == QueryRange::kWholeTable && !wholeTable.emplace(state)) return kHasBeenTold;
  std::optional<std::vector<int32_t>> records = GetSelectionRecordNumbers(table, {});
  if (!records) return GetLastRequestError();
  if (!readsColumns) {  // methods look at the selection
    std::ranges::sort(*records);
    wholeTable.reset();
  }
  FormulaRecords tested(state, needs, readsColumns);
  const int16_t error = FindRecords(formula, state, *records, tested, limit, found);
  std::ranges::sort(found);
  UnloadCurrentRecord(table);
  return error;
}

// The user or the method is told what is in the way.
bool IsOutOfReach(int16_t table, const FormulaNeeds& needs) {
  constexpr int16_t kOutOfReach = 81;
  const int16_t missing = FormulaRecords::TableOutOfReach(table, needs, !IsMethodAtWork());
  if (missing == 0) return false;
  ShowRuntimeError(kOutOfReach, missing);
  return true;
}

// 0 or an error.
int16_t Deliver(int16_t table, const std::vector<int32_t>& found) {
  const QueryDestination& destination = gRecordHost.Current().queryDestination;
  switch (destination.kind) {
    case QueryDestination::kVariable: return TakeQueryResult(static_cast<int32_t>(found.size()));
    case QueryDestination::kSet:
      return RecordNumbersToSelectionOrSet(table, destination.name, RecordNumberTarget::kSet,
                                           found);
    case QueryDestination::kNamedSelection:
      return RecordNumbersToSelectionOrSet(table, destination.name,
                                           RecordNumberTarget::kNamedSelection, found);
    default: return RecordNumbersToSelectionOrSet(table, {}, RecordNumberTarget::kSelection, found);
  }
}

void EndScan(bool isDone) {
  ProcessOK() = isDone && !PendingRuntimeError();
  StopFlag() = false;
  gDebugger.CloseTraceWindow();
  gLanguageHost.SetOKVariable();
}

}  // namespace

void QueryByFormula(Handle formula, int16_t table, QueryRange range) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  PollServer();
  StopFlag() = false;
  UnloadCurrentRecord(table);
  const FormulaNeeds needs = gLanguageHost.NeedsOfFormula(table, formula);
  if (IsOutOfReach(table, needs) || !FormulaRecords::MayRead(table, needs, kSelectionNotMade)) {
    EndFailedQuery(table);
    return EndScan(false);
  }
  // What its methods look up is theirs, and so is where that goes.
  const QueryDestination wanted = gRecordHost.Current().queryDestination;
  if (!needs.areAll) ResetQueryDestination();
  const bool isOfNone = range == QueryRange::kSelection && state->hasFailed;
  std::vector<int32_t> found;
  std::optional<RowsOfOpenRecord> rows;
  if (!needs.areAll) rows.emplace(table);
  int16_t error = FindByFormula(formula, *state, range, needs, wanted.limit, found);
  rows.reset();
  if (!needs.areAll && !SetQueryDestination(wanted)) error = kHasBeenTold;
  UnloadCurrentRecord(table);
  if (error == 0) error = isOfNone ? kHasBeenTold : Deliver(table, found);
  if (error == kHasBeenTold || (error != 0 && PendingRuntimeError() != 0))
    EndFailedQuery(table);
  else if (error != 0)
    FailQuery(error, table);
  EndScan(error == 0);
}

namespace {

struct Changes {
  std::vector<int32_t> locked;  // by others, or because the table is read only
  std::span<const int32_t> left;
  bool isDone = false, isStopped = false;
};

// Asked when the user wants to stop, or to quit, after so many records. True: he does.
using StopQuestion = bool (*)(int32_t done, int32_t total);

// Nothing: the formula doesn't begin with an assignment to a field.
std::optional<ZvFieldReference> AssignedField(Handle formula, int16_t table) {
  int32_t offset = 0;
  TokenRecord target, assignment;
  ReadNextToken(formula, target, offset);
  ReadNextToken(formula, assignment, offset);
  if (target.kind != kFieldToken || assignment.kind != kAssignment) return {};
  if (target.field.table == 0) target.field.table = table;
  return target.field;
}

// A field that gets its value from the record alone doesn't notice when the others are stored.
RecordBatch::Travel TravelOf(Handle formula, int16_t table, const FormulaNeeds& needs) {
  const auto field = AssignedField(formula, table);
  const bool isOwnField = field && field->depth == 0 && field->table == table;
  return isOwnField && needs.areAll ? RecordBatch::Travel::kTogether : RecordBatch::Travel::kAlone;
}

// Related records come and go with those of the selection, and only the latter are stored. The user
// or the method is told.
bool IsForRelatedRecords(Handle formula, int16_t table) {
  constexpr int16_t kOtherTable = 22;
  const auto field = AssignedField(formula, table);
  if (!field || field->table == table || !LeadsToRecordOf(table, field->table)) return false;
  ShowRuntimeError(kOtherTable, field->table);
  return true;
}

// None of them is the current one when a record is loaded. The user or the method is told.
bool IsForSubrecords(Handle formula, int16_t table) {
  constexpr int16_t kFieldOfSubtable = 62;
  const auto field = AssignedField(formula, table);
  if (!field || field->table != table || field->depth == 0) return false;
  ShowRuntimeError(kFieldOfSubtable);
  return true;
}

Changes ChangeRecords(Handle tokens, TableState& state, std::span<const int32_t> records,
                      const FormulaNeeds& needs, StopQuestion stops) {
  const int16_t table = state.table;
  const auto total = static_cast<int32_t>(records.size());
  const RunningFormula formula(tokens, table);
  const StUsersFormula usersOwn(IsMethodAtWork() ? nullptr : tokens);
  Progress progress(kChangingInText, kOtherWork, table, total);
  FormulaRecords related(state, needs, false);
  std::optional<RowsOfOpenRecord> rows;
  std::optional<WalkedSelection> selection;
  if (!needs.areAll) {
    rows.emplace(table);
    selection.emplace(state);
  }
  RecordBatch batch(table, records, TravelOf(tokens, table, needs));
  Changes changes;
  bool areSaved = true, isReadOnly = false;
  int32_t position = 0, done = 0;
  for (; done < total; ++done) {
    if (!progress.Advance()) {
      areSaved = batch.Save();
      if (!areSaved || progress.HasFailed() || stops(done, total)) break;
      progress.GoOn();
    }
    const int32_t record = records[done];
    batch.Load(done);
    const bool isKnown = related.LoadRelated();
    state.position = position;
    bool isChanged = false;
    if (state.isLoaded && isKnown) {
      formula.Execute();
      if (selection) selection->Keep();
      isChanged = state.isLoaded && state.record == record && state.isModified && !StopFlag() &&
                  !PendingRuntimeError() && !progress.HasFailed();
      const bool isInVain = isChanged && state.withoutLock && !state.lockedByOther;
      if (isInVain || (state.lockedByOther && !StopFlag())) changes.locked.push_back(record);
      isReadOnly |= isInVain;
    }
    areSaved = batch.Leave(isChanged);
    if (!areSaved || !isKnown) break;
    if (StopFlag() || progress.HasFailed())
      --done;  // what the formula began is dropped, and done once more if the user goes on
    else if (GetSelectedRecordNumber(position, table) == record)
      ++position;
  }
  if (areSaved) areSaved = batch.Save();
  if (!areSaved) done = static_cast<int32_t>(batch.Refused());
  changes.left = records.subspan(done);
  // Others may have been looked at before the refusal was known.
  while (!changes.locked.empty() && std::ranges::count(changes.left, changes.locked.back()) > 0)
    changes.locked.pop_back();
  changes.isStopped = progress.IsStopped();
  changes.isDone =
      areSaved && !isReadOnly && done == total && !changes.isStopped && !progress.HasFailed();
  return changes;
}

Changes ChangeSelection(Handle tokens, int16_t table, std::vector<int32_t>& records,
                        StopQuestion stops) {
  TableState* state = StateOfTable(table);
  if (!state) return {};
  PollServer();
  StopFlag() = false;
  const FormulaNeeds needs = gLanguageHost.NeedsOfFormula(table, tokens);
  const bool mayRead =
      state->selectionCount == 0 || FormulaRecords::MayRead(table, needs, kRecordNotModified);
  const bool isPossible = mayRead && !IsOutOfReach(table, needs) &&
                          !IsForRelatedRecords(tokens, table) && !IsForSubrecords(tokens, table);
  // By their numbers: the formula may delete some.
  std::optional<std::vector<int32_t>> selected = GetSelectionRecordNumbers(table, {});
  if (!isPossible) {
    records = std::move(selected).value_or(std::vector<int32_t>());
    EndScan(false);
    return {.left = records};
  }
  Changes changes;
  if (selected) {
    records = std::move(*selected);
    changes = ChangeRecords(tokens, *state, records, needs, stops);
    // Other clients that change many records, too, hold each for a moment only.
    const bool mayTryAgain =
        TravelOf(tokens, table, needs) == RecordBatch::Travel::kTogether && changes.isDone;
    if (mayTryAgain && !changes.locked.empty()) {
      constexpr int32_t kAMoment = kTicksPerSecond / 2;
      std::ignore = WaitYielding([] { return false; }, kAMoment);
      records = std::exchange(changes.locked, {});
      changes = ChangeRecords(tokens, *state, records, needs, stops);
    }
    StoreLockedSet(table, changes.locked);
    UnloadCurrentRecord(table);
  } else {
    FailRecord(kRecordNotModified, GetLastRequestError(), table);
  }
  EndScan(changes.isDone);
  return changes;
}

bool AskWhetherToStop(int32_t done, int32_t total) {
  const WaitingQuit quit;
  const bool stops = !AskToGoOn(kAskStopChangingText, {done, total});
  if (stops) quit.GoOn();
  return stops;
}

void HighlightUnchanged(const Changes& changes, int16_t table) {
  const TableState* state = StateOfTable(table);
  if (!state || !state->userSet || (changes.left.empty() && changes.locked.empty())) return;
  state->userSet->Clear();
  for (const int32_t record : changes.locked) state->userSet->Add(record);
  for (const int32_t record : changes.left) state->userSet->Add(record);
}

void ApplyUsersFormula(Handle formula, int16_t table) {
  std::vector<int32_t> records;
  const Changes changes = ChangeSelection(formula, table, records, AskWhetherToStop);
  HighlightUnchanged(changes, table);
  // Who goes on after an error, or hears of one record, may take all others for done.
  const bool mayMistake = !changes.isStopped && !EndsAllMethods(PendingRuntimeError());
  if (!changes.left.empty() && mayMistake)
    Alert(kFormulaGivenUpText);
  else if (changes.left.empty() && !changes.locked.empty())
    Alert(kSomeRecordsNotChangedText);
}

}  // namespace

void ApplyFormulaToSelection(Handle formula, int16_t table) {
  std::vector<int32_t> records;
  const StopQuestion stops =
      HasErrorMethod() ? [](int32_t, int32_t) { return true; } : AskWhetherToStop;
  const Changes changes = ChangeSelection(formula, table, records, stops);
  if (changes.isStopped && !PendingRuntimeError()) PendingRuntimeError() = kStoppedByUser;
}

namespace {

// What the user has written last for a table, until it has done its work.
PerProcess<std::map<std::pair<int16_t, FormulaUse>, std::string>> gTypedFormulas;

bool WriteFormula(int16_t table, FormulaUse use, const std::function<void(Handle)>& run) {
  const OwnedHandle formula = NewTokenStream();
  std::string& typed = (*gTypedFormulas)[{table, use}];
  PStr<255> title = GetIndexedString(kSearchByFormulaText);
  if (use == FormulaUse::kApply)  // who changes many records reads how many
    title = FormatIndexedString(kFormulaForRecordsText, {PView(GetTableDisplayName(table)),
                                                         StateOfTable(table)->selectionCount});
  if (!formula || !OpenFormulaEditor(GetTable(table), formula.get(), use, &typed, title))
    return false;
  if (TokensOf(formula.get()).empty()) return false;
  run(formula.get());
  if (ProcessOK()) typed.clear();
  return true;
}

}  // namespace

bool QueryByFormulaEditor(int16_t table, QueryRange range) {
  return WriteFormula(table, FormulaUse::kSearch,
                      [&](Handle formula) { QueryByFormula(formula, table, range); });
}

bool ApplyFormulaEditor(int16_t table) {
  return WriteFormula(table, FormulaUse::kApply,
                      [&](Handle formula) { ApplyUsersFormula(formula, table); });
}

}  // namespace zv
