/*
 * Sorts a table's selection by fields, by formulas or by one index. The first two gather criteria
 * in the TableState and then run SortAndGoToFirst, while the index command sends a single query
 * line to the server. Criteria can build up over several field commands: a star leaves them
 * waiting, and the next command without a star sorts by all of them. Formula commands start from
 * an empty list instead.
 */
#include "lang/commands/sort_commands.h"

#include <tuple>

#include "data/records/client_sort.h"
#include "data/records/formula_records.h"
#include "data/structure/tables.h"
#include "lang/commands/formula_args.h"
#include "lang/commands/formula_fields.h"
#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/tokens/token_stream.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "net/link/query_lines.h"
#include "resources/lang/sort_commands.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

enum SortError : int16_t { kFieldNotSortableError = 10, kTooManyFieldsError = 25 };
constexpr size_t kMostCriteria = 30;

void SortAndGoToFirst(TableState& state) {
  // The first record is made current whether or not the sort succeeded.
  std::ignore = SortSelection(state.table);  // OK tells
  GoToFirstRecord(state);
}

// Answers the error.
int16_t AddField(TableState& state, int16_t fieldTable, int16_t field, bool ascending) {
  // Criteria that have already sorted are dropped before a new one is added; those still waiting
  // for their sort are kept and extended.
  if (state.sortCriteriaUsed) ClearSortCriteria(state.table);
  const size_t before = state.sortCriteria.size();
  // With 30 criteria in the list the next one is refused, before anything is added.
  if (before >= kMostCriteria) return kTooManyFieldsError;
  // Table 0 marks a field of the sorted table itself; fields of other tables keep their number.
  AddSortCriterion(state.table,
                   {.ascending = ascending,
                    .field = field,
                    .fieldTable = fieldTable == state.table ? int16_t{0} : fieldTable});
  // AddSortCriterion is judged by its effect: a list that hasn't grown means that the field was
  // not taken.
  if (state.sortCriteria.size() == before) return kFieldNotSortableError;
  return 0;
}

// Criteria that a call has ended with a star wait for the next one of the same run.
void WaitForMoreCriteria(const TableState& state) {
  // The closure keeps the table number and not the reference, so it doesn't depend on the state
  // still being there when it runs.
  PutBackAfterRun(&state.sortCriteria, [table = state.table] { ClearUnusedSortCriteria(table); });
}

void OrderByFields(CommandParams& params) {
  TableState* state = nullptr;
  bool isFinished = true;
  for (int n = 1; n <= params.Count() && !PendingRuntimeError(); ++n) {
    const CommandArgument& argument = params.args[n - 1];
    if (argument.kind != CommandArgument::kField) {
      // Tables and marks need no step of their own: a mark is read together with the field before
      // it, and only a star matters here.
      isFinished &= !HasStar(params, n);
      continue;
    }
    const int16_t table = TableOfField(params, argument.field);
    // The first field decides which table is sorted. Later fields may belong to others, as
    // AddField notes.
    if (!state) state = StateOfTable(table);
    if (!state) break;
    // The mark follows its field, and ascending is the default: for a field, a less-than sign and
    // a second field, the first goes down and the second up.
    const bool ascending = !HasMark(params, n + 1, kLessThan);
    if (const int16_t error = AddField(*state, table, argument.field.field, ascending)) {
      // One refused field discards the whole list, including criteria that earlier calls left
      // waiting, and empties the selection.
      ClearSortCriteria(state->table);
      RaiseError(params, error);
      return SelectNone(*state);
    }
  }
  // Without any field the table comes from the argument or the default, and the criteria already
  // waiting there are used.
  if (!state) state = StateOfTable(ArgTableOrDefault(params, 0));
  if (!state) return RaiseError(params, kNoTableError);
  // What is left of the criteria isn't what the method has asked for.
  if (PendingRuntimeError()) return SetOK(false);
  isFinished ? SortAndGoToFirst(*state) : WaitForMoreCriteria(*state);
}

// A field alone sorts by its values, where the server can; an operator alone turns the criterion
// before it.
void AddFormula(const CommandParams& params, TableState& state,
                const std::vector<TokenRecord>& tokens) {
  if (tokens.empty()) return;
  const TokenRecord& first = tokens[0];
  const bool isAlone = tokens.size() == 1;
  if (isAlone && first.kind == kOperatorToken) {
    // With no criterion before it the operator has no effect.
    if (!state.sortCriteria.empty()) state.sortCriteria.back().ascending = !first.Is(kLessThan);
    return;
  }
  // If the field can't be added as such, control falls through and the same token becomes a
  // formula criterion.
  if (isAlone && first.kind == kFieldToken &&
      AddField(state, TableOfField(params, first.field), first.field.field, true) == 0)
    return;
  if (OwnedHandle formula = StreamOfTokens(tokens))
    AddSortCriterion(state.table, {.formula = std::move(formula)});
}

TableState* ReadFormulas(const CommandParams& params) {
  TableState* state = ArgTableState(params);
  if (!state) return nullptr;
  ClearSortCriteria(state->table);
  // Formulas begin at the second argument; the first is the table.
  FormulaReader formulas(params, 2);
  while (!formulas.IsAtEnd()) AddFormula(params, *state, formulas.Next());
  return state;
}

void OrderByFormula(CommandParams& params) {
  if (TableState* state = ReadFormulas(params)) SortAndGoToFirst(*state);
}

void RefuseOrderByFormula(CommandParams& params) {
  // The arguments are read just as for a real sort, then the criteria are thrown away unused.
  TableState* state = ReadFormulas(params);
  if (!state) return;
  RefuseSort();
  ClearSortCriteria(state->table);
  GoToFirstRecord(*state);
}

void OrderByIndex(CommandParams& params) {
  // Each early return below therefore leaves OK false and the selection in its old order.
  SetOK(false);
  if (!HasArg(params, 1)) return;
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  TableState* state = StateOfTable(TableOfField(params, params.args[0].field));
  if (!place || !state) return;
  const FieldRecord& field = place.definition.Field(place.field);
  const bool isSortable =
      field.type < 12 && IsIndexableType(field.type) && field.type != kTextField;
  if (!isSortable || !field.IsIndexed() || field.attributes & kFieldIndexUnusable) return;

  // With no record or just one there is nothing to sort; the command still goes to the first
  // record and sets OK to true.
  const bool hasSeveral = state->selectionCount > 1;
  if (hasSeveral && !FormulaRecords::MayRead(state->table, {}, kSelectionNotMade)) return;
  int16_t error = 0;
  if (hasSeveral) {
    ClearQueryLines(state->table);
    AddQueryLine(state->table, 0, place.field, HasMark(params, 2, kLessThan) ? kSortDown : kSortUp);
    error = SendSort(state->table);
  }
  // The error is handled before going to the first record, which happens in both cases.
  if (error != 0) FailSearch(error, state->table);
  GoToFirstRecord(*state);
  SetOK(error == 0);
}

}  // namespace

void InstallSortCommands() {
  // Installed as a function pointer, so the network code can ask about formulas through
  // gLanguageHost.
  gLanguageHost.NeedsOfFormula = NeedsOfFormula;
  RegisterCommand(kOrderByCommand, OrderByFields);
  RegisterRefusal(kOrderByCommand, SelectNoneOfTable);
  RegisterRefusal(kOrderByIndexCommand, SelectNoneOfTable);
  RegisterCommand(kOrderByIndexCommand, OrderByIndex);
  RegisterCommand(kOrderByFormulaOnServerCommand, RefuseOrderByFormula);
  RegisterCommand(kOrderByFormulaCommand, OrderByFormula);
}

}  // namespace zv
