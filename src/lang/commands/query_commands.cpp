#include "lang/commands/query_commands.h"

#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/query_run.h"
#include "data/records/record_host.h"
#include "data/structure/tables.h"
#include "forms/runtime/userenv/formula_scan.h"
#include "forms/runtime/userenv/query_by_form.h"
#include "forms/runtime/userenv/query_by_index.h"
#include "forms/runtime/userenv/query_editor.h"
#include "lang/commands/formula_args.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/method_searches.h"
#include "lang/interp/values/field_value.h"
#include "lang/tokens/command_syntax.h"
#include "lang/tokens/token_stream.h"
#include "lang/values/value_kinds.h"
#include "net/link/language_host.h"
#include "resources/lang/query_commands.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

enum QueryError : int16_t {
  kWrongValueError = 18,
  kNotIndexedError = 19,
  kNotAFieldError = 56,
  kTooManyLinesError = 80,
};

// Behind a search that was given up, or had nothing to look for, an open form keeps its record: the
// user goes on typing there.
bool StaysInForm(const TableState& state, int32_t selectionsBefore) {
  return state.otherSelections == selectionsBefore && IsEnteredRecord(state);
}

// While queries leave their result elsewhere, the current record stays.
class KeptRecord {
 public:
  explicit KeptRecord(TableState& state) : fState(state), fSelections(state.otherSelections) {
    const bool staysBehind = !FillsSelection() && state.isLoaded;
    fIsPushed = staysBehind && PushCurrentRecord(state.table);
  }
  ~KeptRecord() {
    if (fIsPushed)
      PopCurrentRecord(fState.table);
    else if (FillsSelection() && !StaysInForm(fState, fSelections))
      GoToFirstRecord(fState);
  }
  KeptRecord(const KeptRecord&) = delete;
  KeptRecord& operator=(const KeptRecord&) = delete;

 private:
  static bool FillsSelection() {
    return gRecordHost.Current().queryDestination.kind == QueryDestination::kCurrentSelection;
  }

  TableState& fState;
  const int32_t fSelections;
  bool fIsPushed = false;
};

// --- Values as the field has them ---

bool IsTextField(uint8_t type) { return type == kAlphaField || type == kTextField; }

enum class TextsAsNumbers : bool { kNo, kYes };

// "0 km" is one, "12,-" isn't.
bool IsZero(PView text) {
  return text.find('0') != text.npos && text.find_first_of("123456789") == text.npos;
}

// Units may stand behind a number, and the like.
bool HoldsValue(PView text, uint8_t fieldType) {
  switch (fieldType) {
    case kDateField: {
      const DateRecord date = ParseDate(text);
      return date != DateRecord() || ReadTypedDate(text, {}) == date;
    }
    case kTimeField: {
      int32_t seconds = 0;
      ParseTime(text, seconds);
      return seconds != 0 || IsZero(text) || ReadTypedTime(text).has_value();
    }
    case kBooleanField: return true;
    default: return ParseReal(text) != 0 || IsZero(text) || ReadTypedNumber(text).has_value();
  }
}

// What can't be read is no value, or 0, and nearly all records have more than that.
bool PutText(PView text, uint8_t fieldType, QueryCriterion& criterion) {
  const bool isEqual = criterion.line.comparison == kIsEqual;
  return (isEqual || HoldsValue(text, fieldType)) && ParseQueryValue(text, fieldType, criterion);
}

// False: the field can't have such a value.
bool PutValue(const TypedValue& value, uint8_t fieldType, TextsAsNumbers reads,
              QueryCriterion& criterion) {
  if (IsTextField(fieldType)) {
    if (!IsTextType(value.type)) return false;
    criterion.SetValue(value);
    return true;
  }
  if (IsTextType(value.type))
    return reads == TextsAsNumbers::kYes && PutText(GetValueText80(value), fieldType, criterion);
  const bool isNumber = value.type == kZvReal || value.type == kZvLongint ||
                        (value.type == kZvInteger64 && fieldType != kInteger64Field);
  if (isNumber && IsPureNumber(GetValueTypeOfField(fieldType))) {
    SetQueryNumber(ValueToReal(value), fieldType, criterion);
  } else if (value.type == fieldType) {
    criterion.SetValue(value);
  } else {
    return false;
  }
  return true;
}

// Queries by criteria, which several calls put together.

constexpr size_t kMostLines = 1025;

// The error method has queries of its own.
int16_t PlaceOfPendingQuery(int16_t table) {
  return RunsErrorMethod() ? static_cast<int16_t>(-table) : table;
}
PendingQuery& PendingQueryOf(int16_t table) {
  return (*gPendingQueries)[PlaceOfPendingQuery(table)];
}

uint8_t MarkOf(const CommandParams& params, int n) {
  return HasArg(params, n) && params.args[n - 1].kind == CommandArgument::kMark
             ? params.args[n - 1].mark
             : uint8_t{0};
}

QueryConjunction ConjunctionOf(uint8_t mark) {
  switch (mark) {
    case kNotEqualTo: return kExceptLine;
    case kOr: return kOrLine;
    default: return kAndLine;
  }
}

QueryComparison ComparisonOf(const CommandParams& params, int n) {
  constexpr std::pair<std::string_view, QueryComparison> kTexts[] = {{"#", kIsNotEqual},
                                                                     {">=", kIsGreaterOrEqual},
                                                                     {"<=", kIsLessOrEqual},
                                                                     {">", kIsGreater},
                                                                     {"<", kIsLess}};
  switch (MarkOf(params, n)) {
    case kLessThan: return kIsLess;
    case kGreaterThan: return kIsGreater;
    case kNotEqualTo: return kIsNotEqual;
    case kLessOrEqual: return kIsLessOrEqual;
    case kGreaterOrEqual: return kIsGreaterOrEqual;
    default: break;
  }
  for (const auto& [text, comparison] : kTexts) {
    if (ArgText(params, n) == text) return comparison;
  }
  return kIsEqual;
}

// Where the arguments of a criterion stand.
struct CriterionPlace {
  int field = 1;
  QueryConjunction conjunction = kAndLine;
  int16_t table = 0;
};

CriterionPlace PlaceOfCriterion(const CommandParams& params) {
  CriterionPlace place;
  if (HasArg(params, 1) && params.args[0].kind == CommandArgument::kField &&
      params.args[0].field.field == 0) {
    place.table = ArgTable(params, 1);
    ++place.field;
  }
  if (const uint8_t mark = MarkOf(params, place.field)) {
    place.conjunction = ConjunctionOf(mark);
    ++place.field;
  }
  return place;
}

// Answers the error.
int16_t AddCriterion(const CommandParams& params, const CriterionPlace& place, int16_t table) {
  const CommandArgument& argument = params.args[place.field - 1];
  if (argument.kind != CommandArgument::kField || argument.field.field == 0) return kNotAFieldError;
  const TableDefinition statementTable = StatementTable(params);
  const FieldPlace field = ResolveFieldToken(argument.field, statementTable);
  if (!field) return kNotAFieldError;

  const int16_t ownTable = statementTable ? int16_t{statementTable->number} : int16_t{0};
  QueryCriterion criterion = CriterionOfField(argument.field, ownTable);
  criterion.line.comparison = ComparisonOf(params, place.field + 1);
  criterion.line.conjunction = place.conjunction;
  if (!PutValue(ArgValue(params, place.field + 2), field.definition.Field(field.field).type,
                TextsAsNumbers::kYes, criterion))
    return kElementTypeError;

  std::vector<QueryCriterion>& criteria = PendingQueryOf(table).criteria;
  if (criteria.size() >= kMostLines) return kTooManyLinesError;
  criteria.push_back(criterion);
  return 0;
}

void Refuse(const CommandParams& params, int16_t error) {
  RaiseError(params, error);
  SetOK(false);
}

TableState* StateOfQuery(const CommandParams& params, const CriterionPlace& place) {
  return StateOfTable(place.table ? place.table : ArgTableOrDefault(params, 0));
}

// Methods put criteria together from what the user has written, which may be nothing. Then nobody
// has searched: the selection stays, and OK is 0.
void RunPendingQuery(TableState& state, QueryRange range) {
  const PendingQuery query = std::move(PendingQueryOf(state.table));
  gPendingQueries->erase(PlaceOfPendingQuery(state.table));
  const KeptRecord kept(state);
  if (!query.lacksCriterion && !query.criteria.empty()) {
    std::ignore = RunQueryLines(state.table, query.criteria, range);  // OK tells
    return;
  }
  const bool goesElsewhere =
      gRecordHost.Current().queryDestination.kind != QueryDestination::kCurrentSelection;
  if (query.lacksCriterion || goesElsewhere) EndFailedQuery(state.table);
  SetOK(false);
}

// The error has been told. Further lines of the query may follow, unless it ends the method.
void GoOnWithoutCriterion(TableState& state, bool moreFollows) {
  PendingQueryOf(state.table).lacksCriterion = true;
  const bool endsMethod = PendingRuntimeError() != 0 && !HasErrorMethod();
  if (!moreFollows || endsMethod) RunPendingQuery(state, QueryRange::kWholeTable);
}

void Query(CommandParams& params, QueryRange range) {
  const CriterionPlace place = PlaceOfCriterion(params);
  TableState* state = StateOfQuery(params, place);
  if (!state) return Refuse(params, kNoTableError);
  const int16_t error =
      HasArg(params, place.field) ? AddCriterion(params, place, state->table) : int16_t{0};
  const bool moreFollows = HasStar(params, place.field + 3);
  if (error) {
    Refuse(params, error);
    GoOnWithoutCriterion(*state, moreFollows);
  } else if (!moreFollows) {
    RunPendingQuery(*state, range);
  }
}

void QueryWithoutArguments(CommandParams& params) {
  const CriterionPlace place = PlaceOfCriterion(params);
  SetOK(false);
  if (TableState* state = StateOfQuery(params, place))
    GoOnWithoutCriterion(*state, HasStar(params, place.field + 3));
}

void QueryTable(CommandParams& params) { Query(params, QueryRange::kWholeTable); }
void QuerySelection(CommandParams& params) { Query(params, QueryRange::kSelection); }

// Formulas, behind a table or alone.

struct TableAndFormula {
  TableState* state = nullptr;
  OwnedHandle formula;
  explicit operator bool() const { return state && formula; }
};

TableAndFormula ReadFormula(const CommandParams& params) {
  TableAndFormula read{ArgTableState(params)};
  const int place = ArgTable(params, 1) ? 2 : 1;
  const std::vector<TokenRecord> tokens = FormulaReader(params, place).Next();
  if (!tokens.empty()) read.formula = StreamOfTokens(tokens);
  return read;
}

// Without one the user writes it. Visitors of the web don't: where all commands may stand in
// formulas, theirs would run programs on this machine.
void QueryFormula(const CommandParams& params, QueryRange range) {
  const TableAndFormula read = ReadFormula(params);
  if (!read.state) return;
  const KeptRecord kept(*read.state);
  if (read.formula) return QueryByFormula(read.formula.get(), read.state->table, range);
  const TaskUser* user = CurrentTaskUser();
  if (user && user->isWeb) return SetOK(false);
  gDebugger.CloseTraceWindow();
  if (!QueryByFormulaEditor(read.state->table, range)) SetOK(false);
  RedrawProcessWindow();
}

void QueryTableByFormula(CommandParams& params) { QueryFormula(params, QueryRange::kWholeTable); }
void QuerySelectionByFormula(CommandParams& params) {
  QueryFormula(params, QueryRange::kSelection);
}

void ApplyFormula(CommandParams& params) {
  if (const TableAndFormula read = ReadFormula(params))
    ApplyFormulaToSelection(read.formula.get(), read.state->table);
}

// Searches by indexes: groups of a field, an operator and a value, or two for a range.

class IndexSearch {
 public:
  explicit IndexSearch(const CommandParams& params) : fParams(params) {}

  // Answers the error.
  int16_t Read() {
    for (int n = 1; n <= fParams.Count();) {
      const CommandArgument& argument = fParams.args[n - 1];
      const bool isField = argument.kind == CommandArgument::kField;
      const int16_t table = isField ? TableOfField(fParams, argument.field) : int16_t{0};
      if (fTable == 0) fTable = table;
      if (table == 0 || table != fTable) {
        ++n;
        continue;
      }
      const bool isRange = MarkOf(fParams, n + 1) == kRangeMark;
      if (!HasArg(fParams, n + (isRange ? 3 : 2))) return kWrongValueError;
      const int16_t error = AddGroup(argument.field, n + 2, isRange);
      if (error) return error;
      n += isRange ? 4 : 3;
    }
    return 0;
  }

  int16_t Table() const { return fTable; }
  const std::vector<QueryCriterion>& Criteria() const { return fCriteria; }

 private:
  // The syntax can't tell a field that stands for its value from one that begins a group.
  OwnedValue ValueAt(int n) const {
    OwnedValue value = OwnedValue::CopyOf(ArgValue(fParams, n));
    if (HasArg(fParams, n) && fParams.args[n - 1].kind == CommandArgument::kField)
      ReadFieldForCode(fParams.args[n - 1].field, value, StatementTable(fParams));
    return value;
  }

  int16_t AddGroup(const ZvFieldReference& reference, int value, bool isRange) {
    const FieldPlace place = ResolveFieldToken(reference, StatementTable(fParams));
    if (!place) return kNotIndexedError;
    const FieldRecord& field = place.definition.Field(place.field);
    const auto add = [&](QueryComparison comparison, int n) {
      QueryCriterion criterion = CriterionOfField(reference, fTable);
      criterion.line.comparison = comparison;
      criterion.line.conjunction = kAndLine;
      const bool fits = PutValue(ValueAt(n), field.type, TextsAsNumbers::kNo, criterion);
      fCriteria.push_back(criterion);
      return fits;
    };
    const bool fits = isRange ? add(kIsGreaterOrEqual, value) && add(kIsLessOrEqual, value + 1)
                              : add(kIsEqual, value);
    if (!fits) return kWrongValueError;
    if (!field.IsIndexed()) return kNotIndexedError;
    return 0;
  }

  const CommandParams& fParams;
  int16_t fTable = 0;
  std::vector<QueryCriterion> fCriteria;
};

// The user writes what he looks for into the input form; with the star it has no scroll bars.
// Visitors of the web server get the dialog.
void OpenQueryEditor(CommandParams& params) {
  TableState* state = ArgTableState(params);
  if (!state) return;
  gDebugger.CloseTraceWindow();
  const int32_t selections = state->otherSelections;
  std::vector<QueryCriterion> criteria;
  const TaskUser* user = CurrentTaskUser();
  if (user && user->isWeb) {
    RunQueryEditor(state->table, criteria);
  } else {
    const bool hasStar = HasStar(params, 1) || HasStar(params, 2);
    SetOK(RunQueryByForm(state->table, criteria, !hasStar) && !criteria.empty() &&
          RunQueryLines(state->table, criteria, QueryRange::kWholeTable));
  }
  if (gRecordHost.Current().queryDestination.kind == QueryDestination::kCurrentSelection &&
      !StaysInForm(*state, selections))
    GoToFirstRecord(*state);
  RedrawProcessWindow();
}

// The user gives the values.
void AskForIndexedValues(CommandParams& params) {
  TableState* state = ArgTableState(params);
  if (!state) return;
  gDebugger.CloseTraceWindow();
  UnloadCurrentRecord(state->table);
  RunQueryByExampleWindow(state->table);
  GoToFirstRecord(*state);
}

void SearchByIndex(CommandParams& params) {
  if (params.Count() == 0) return AskForIndexedValues(params);
  IndexSearch search(params);
  if (const int16_t error = search.Read()) {
    RaiseError(params, error);
    return FindNone(params);
  }
  TableState* state = StateOfTable(search.Table());
  if (!state) return Refuse(params, kNoTableError);
  std::ignore =
      RunQueryLines(state->table, search.Criteria(), QueryRange::kWholeTable);  // OK tells
  UnloadCurrentRecord(state->table);
  GoToFirstRecord(*state);
}

// --- Where the result goes ---

// False: the method has been told.
bool ChangeDestination(const QueryDestination& destination) {
  const QueryDestination& before = gRecordHost.Current().queryDestination;
  PutBackAfterRun(&before, [before] { std::ignore = SetQueryDestination(before); });
  return SetQueryDestination(destination);
}

void SetDestination(CommandParams& params) {
  QueryDestination destination = gRecordHost.Current().queryDestination;
  const int32_t kind = HasArg(params, 2) ? ArgLongint(params, 1) : 0;
  const bool isKnown = kind > 0 && kind <= QueryDestination::kVariable;
  destination.kind =
      isKnown ? static_cast<QueryDestination::Kind>(kind) : QueryDestination::kCurrentSelection;
  if (isKnown) {
    CommandArgument& target = params.args[1];
    const bool isVariable = target.kind == CommandArgument::kVariable;
    if (isVariable) {
      destination.variable = target.variable;
      BindToRunningCall(destination.variable);  // the query may run in another method
    }
    if (destination.kind != QueryDestination::kVariable) {
      OwnedValue name;
      if (isVariable) name = gLanguageHost.GetVariable(target.variable);
      destination.name = GetValueText80(isVariable ? name : ArgValue(params, 2));
    }
    const bool isNowhere =
        destination.kind == QueryDestination::kVariable ? !isVariable : destination.name.IsEmpty();
    if (isNowhere) destination.kind = QueryDestination::kCurrentSelection;
  }
  if (!ChangeDestination(destination)) LeaveNothingIn(destination);  // where queries don't lead
}

void SetLimit(CommandParams& params) {
  QueryDestination destination = gRecordHost.Current().queryDestination;
  destination.limit = ArgLongint(params, 1);
  std::ignore = ChangeDestination(destination);
}

}  // namespace

void InstallQueryCommands() {
  RegisterCommand(kQueryByFormulaCommand, QueryTableByFormula);
  RegisterCommand(kSearchByIndexCommand, SearchByIndex);
  RegisterCommand(kApplyFormulaCommand, ApplyFormula);
  RegisterCommand(kQuerySelectionByFormulaCommand, QuerySelectionByFormula);
  RegisterCommand(kQueryCommand, QueryTable);
  RegisterCommand(kQueryEditorCommand, OpenQueryEditor);
  RegisterCommand(kQuerySelectionCommand, QuerySelection);
  RegisterCommand(kSetQueryDestinationCommand, SetDestination);
  RegisterCommand(kSetQueryLimitCommand, SetLimit);
  RegisterCommand(kLimitQueriesCommand, SetLimit);
  RegisterRefusal(kQueryCommand, QueryWithoutArguments);
  RegisterRefusal(kQuerySelectionCommand, QueryWithoutArguments);
  RegisterRefusal(kSearchByIndexCommand, FindNone);
}

}  // namespace zv
