/*
 * Lets methods make named sets, change and combine them, ask what is in them, and turn them into
 * arrays or into the highlighted records. A handler typically reads table and names from the
 * arguments, calls into named_sets.h and hands the error number to RaiseIfAny, whose sign decides
 * how it is reported. ArgSetName puts the highlighted set in the place of a name that is left out,
 * so the commands work on it as on a set with a name.
 */
#include "lang/commands/set_commands.h"

#include <algorithm>

#include "data/records/named_sets.h"
#include "data/records/record_errors.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "net/link/request_link.h"
#include "resources/lang/set_commands.h"

namespace zv {
namespace {

constexpr std::string_view kHighlighted = "UserSet";

// A missing one, and a star, stand for the highlighted records.
PStr<80> ArgSetName(const CommandParams& params, int n = 1) {
  return HasArg(params, n) && !HasStar(params, n) ? GetValueText80(ArgValue(params, n))
                                                  : PStr<80>(kHighlighted);
}

// Those of the language name the line, those of the server say what it has refused.
void RaiseIfAny(const CommandParams& params, int16_t error) {
  // Zero leaves OK as it was, so a command that has to tell success as well must set OK itself.
  if (error == 0) return;
  error > 0 ? RaiseError(params, error) : ReportError(kSetNotMade, error);
  SetOK(false);
}

// --- Sets of a table ---

template <int16_t (*kAction)(PView name, const TableState& state)>
void OnSetOfTable(CommandParams& params) {
  // The table is optional and comes first, so the place of the name depends on it; next is the
  // index at which the name is looked for.
  const auto [table, next] = ArgLeadingTable(params);
  const TableState* state = StateOfTable(table);
  if (!state) return RaiseError(params, kNoTableError);
  RaiseIfAny(params, kAction(ArgSetName(params, next), *state));
}

// The position goes along with the table, which an empty set has no use for.
int16_t CreateSet(PView name, const TableState& state) {
  return CreateSetFromSelection(name, state.table, state.position);
}
int16_t CreateEmpty(PView name, const TableState& state) {
  return CreateEmptySet(name, state.table);
}
// One body serves both directions: true puts into the set, false takes out.
template <bool kAdd>
int16_t ChangeMembership(PView name, const TableState& state) {
  return AddToNamedSet(name, state.table, kAdd);
}

// --- Whole sets ---

void ClearSet(CommandParams& params) { RaiseIfAny(params, ClearNamedSet(ArgSetName(params))); }

void UseSet(CommandParams& params) {
  // The answer holds the error as well as the place to go to, which is why it is kept whole until
  // the error has been raised.
  const UsedSet used = UseNamedSet(ArgSetName(params));
  RaiseIfAny(params, used.error);
  GoToPlaceInSet(used);
}

template <SetOperation kOperation>
void Combine(CommandParams& params) {
  // The names are read in the order of the arguments, and the order matters for the difference; a
  // star in any of the three places means the highlighted set.
  RaiseIfAny(params, CombineSets(kOperation, ArgSetName(params, 1), ArgSetName(params, 2),
                                 ArgSetName(params, 3)));
}

void CopyWholeSet(CommandParams& params) {
  RaiseIfAny(params, CopySet(ArgSetName(params, 1), ArgSetName(params, 2)));
}

void RecordsInSet(CommandParams& params) {
  const std::optional<int32_t> count = CountRecordsInSet(ArgSetName(params));
  // The result is -1 when there is no count, which keeps a failure apart from an empty set with
  // its 0. It is set before the error is raised.
  SetResultNumber(params, count.value_or(-1));
  if (!count) RaiseIfAny(params, GetLastRequestError());
}

// A refusal is no answer: methods delete what isn't in a set, or what is.
void IsInSet(CommandParams& params) {
  bool isThere = false;
  const int16_t error = FindRecordInSet(ArgSetName(params), kNoRecord, isThere);
  // A positive number is raised as an error but still comes with an answer; a negative one leaves
  // the result unset.
  if (error >= 0) SetResultBoolean(params, isThere);
  RaiseIfAny(params, error);
}

// The array has an element for each record of the table, element 0 for the first.
void SetToArray(CommandParams& params) {
  NamedSet set;
  const int16_t error = GetNamedSet(ArgSetName(params, 2), set);
  OwnedValue array;
  // The array is made before anything is known about the set, so an error or a set without bits
  // gives the argument an empty boolean array and not its old contents.
  InitBooleanArrayValue(array);
  // Sizes of arrays don't count element 0, hence one less: a set of 10 bits needs elements 0 to 9,
  // which is size 9.
  if (set.bitCount > 0 && ResizeArrayValue(array, set.bitCount - 1)) {
    const auto size = static_cast<size_t>(GetHandleSize(array.array.elements));
    // Bits are copied as whole bytes, and the smaller of the two sizes keeps the copy inside both
    // buffers.
    std::copy_n(set.bits.begin(), std::min(size, set.bits.size()), *array.array.elements);
  }
  SetArgumentValue(params, 1, std::move(array));
  RaiseIfAny(params, error);
}

// --- Highlighted records ---

void NameHighlighted(CommandParams& params) {
  const auto [table, next] = ArgLeadingTable(params);
  const TableState* state = StateOfTable(table);
  SetOK(state && SendSetToServer(*state->userSet, ArgSetName(params, next)));
}

// A star keeps lists from scrolling to the records.
int16_t HighlightSet(PView name, int16_t table, bool scrolls) {
  // Fetched first because the set itself tells its table, which the caller may have left out.
  NamedSet set;
  if (const int16_t error = GetNamedSet(name, set)) return error;
  // Table 0 means that none was named, and then the set's own table is taken.
  if (table != 0 && table != set.table) return kSetsOfTwoTablesError;
  TableState* state = StateOfTable(set.table);
  if (!state || !LoadNamedSetIntoUserSet(*state->userSet, name)) return kNoReplyError;
  // Changed only once the set has been loaded, so a failed command leaves the scrolling as it was.
  state->userSet->showsHighlighted = scrolls;
  return 0;
}

void Highlight(CommandParams& params) {
  const int16_t table = ArgTable(params, 1);
  // With a table in front the name is the second argument, otherwise the first.
  const int next = table ? 2 : 1;
  const bool hasStar = HasStar(params, params.Count());
  const int16_t error = HighlightSet(ArgSetName(params, next), table, !hasStar);
  RaiseIfAny(params, error);
  // RaiseIfAny doesn't report success, so OK is set here for both outcomes.
  SetOK(error == 0);
}

}  // namespace

void InstallSetCommands() {
  RegisterCommand(kCreateSetCommand, OnSetOfTable<CreateSet>);
  RegisterCommand(kCreateEmptySetCommand, OnSetOfTable<CreateEmpty>);
  RegisterCommand(kAddToSetCommand, OnSetOfTable<ChangeMembership<true>>);
  RegisterCommand(kRemoveFromSetCommand, OnSetOfTable<ChangeMembership<false>>);
  RegisterCommand(kClearSetCommand, ClearSet);
  RegisterCommand(kUseSetCommand, UseSet);
  RegisterRefusal(kUseSetCommand, SelectNoneOfAnyTable);
  RegisterCommand(kIntersectionCommand, Combine<SetOperation::kIntersection>);
  RegisterCommand(kUnionCommand, Combine<SetOperation::kUnion>);
  RegisterCommand(kDifferenceCommand, Combine<SetOperation::kDifference>);
  RegisterCommand(kCopySetCommand, CopyWholeSet);
  RegisterCommand(kRecordsInSetCommand, RecordsInSet);
  RegisterRefusal(kRecordsInSetCommand, AnswerNone);
  RegisterCommand(kIsInSetCommand, IsInSet);
  RegisterCommand(kSetToArrayCommand, SetToArray);
  RegisterCommand(kNameHighlightedRecordsCommand, NameHighlighted);
  RegisterCommand(kHighlightSetCommand, Highlight);
}

}  // namespace zv
