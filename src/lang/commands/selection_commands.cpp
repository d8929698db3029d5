#include "lang/commands/selection_commands.h"

#include <algorithm>

#include "data/records/current_record.h"
#include "data/records/named_selections.h"
#include "data/records/named_sets.h"
#include "data/records/record_errors.h"
#include "data/records/selection.h"
#include "data/records/selection_arrays.h"
#include "data/structure/tables.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "net/link/request_link.h"
#include "resources/lang/selection_commands.h"

namespace zv {
namespace {

constexpr int16_t kNoTableForSelectionError = 1, kNoFieldError = 2;
constexpr int16_t kRecordsNotTaken = 86, kRecordsNotGiven = 87, kNamedSelectionNotCleared = 117;

// Under a name.

template <int16_t (*kStore)(PView name, int16_t table)>
void StoreSelection(CommandParams& params) {
  const auto [table, next] = ArgLeadingTable(params);
  if (table == 0) return RaiseError(params, kNoTableForSelectionError);
  kStore(GetValueText80(ArgValue(params, next)), table);
}

void UseSelection(CommandParams& params) { UseNamedSelection(GetValueText80(ArgValue(params, 1))); }

void ClearSelection(CommandParams& params) {
  const int16_t error = ClearNamedSelection(GetValueText80(ArgValue(params, 1)));
  if (error) ReportError(kNamedSelectionNotCleared, error);
}

void ReduceSelection(CommandParams& params) {
  const auto [table, next] = ArgLeadingTable(params);
  TableState* state = StateOfTable(table);
  if (!state) return RaiseError(params, kNoTableForSelectionError);
  const struct {
    be32 count;
    be16 table;
  } body{be32(ArgLongint(params, next)), be16(table)};
  sendxrequest(req_reducesel, BytesOf(body));
  RefreshTableCounts(table);
  GoToFirstRecord(*state);
}

// Record numbers and arrays.

// Nothing: the array is of another type, which has been reported.
std::optional<std::vector<int32_t>> RecordsOfArray(const CommandParams& params,
                                                   const TypedValue& array) {
  const int32_t count = GetArraySize(array);
  std::vector<int32_t> records;
  if (array.type == kZvRealArray || array.type == kZvLongintArray) {
    for (int32_t i = 1; i <= count; ++i) records.push_back(GetArrayElementAsLong(array, i));
  } else if (array.type == kZvBooleanArray) {
    for (int32_t i = 0; i <= count; ++i)
      if (GetBooleanArrayElement(array, i)) records.push_back(i);
  } else {
    RaiseError(params, kElementTypeError);
    return std::nullopt;
  }
  return records;
}

// Without a name: no name.
PStr<80> ArgOptionalName(const CommandParams& params, int n) {
  return HasStar(params, n) ? PStr<80>() : GetValueText80(ArgValue(params, n));
}

void TakeRecords(const CommandParams& params, bool makesSet) {
  const auto [table, next] = ArgLeadingTable(params);
  TableState* state = StateOfTable(table);
  if (!state) return RaiseError(params, kNoTableError);
  const OwnedValue array = GetArgumentValue(params, next);
  std::optional<std::vector<int32_t>> records = RecordsOfArray(params, array);
  if (!records) return;

  RefreshTableCounts(table);
  const auto isNone = [&](int32_t record) { return !IsRecordNumber(record, *state); };
  if (array.type == kZvBooleanArray) std::erase_if(*records, isNone);
  const auto wrong = std::ranges::find_if(*records, isNone);
  constexpr int16_t kNoSuchRecord = -10503;
  if (wrong != records->end())
    return ReportDatabaseError(kRecordsNotTaken, kNoSuchRecord, table, *wrong);

  PStr<80> name = ArgOptionalName(params, next + 1);
  if (makesSet && name.IsEmpty()) name = "UserSet";
  const RecordNumberTarget target = makesSet         ? RecordNumberTarget::kSet
                                    : name.IsEmpty() ? RecordNumberTarget::kSelection
                                                     : RecordNumberTarget::kNamedSelection;
  if (const int16_t error = RecordNumbersToSelectionOrSet(table, name, target, *records))
    ReportError(kRecordsNotTaken, error);
}

void ArrayToSelection(CommandParams& params) { TakeRecords(params, false); }
void ArrayToSet(CommandParams& params) { TakeRecords(params, true); }

void SelectionToArray(CommandParams& params) {
  const auto [table, next] = ArgLeadingTable(params);
  const PStr<80> name = ArgOptionalName(params, next + 1);
  if (table == 0 && name.IsEmpty()) return RaiseError(params, kNoTableError);
  const auto records = GetSelectionRecordNumbers(table, name);
  if (!records) return ReportError(kRecordsNotGiven, GetLastRequestError());
  OwnedValue array;
  InitLongintArrayValue(array);
  if (!ResizeArrayValue(array, static_cast<int32_t>(records->size())))
    return ReportError(kRecordsNotGiven, kMemoryFull);
  SetNumericArrayElement(array, 0, kNoRecord);
  for (int32_t i = 0; i < std::ssize(*records); ++i)
    SetNumericArrayElement(array, i + 1, (*records)[static_cast<size_t>(i)]);
  SetArgumentValue(params, next, std::move(array));
}

// Fields and arrays, in pairs. False: one of them is no such field, which has been reported.
bool AddPairs(const CommandParams& params, int first, bool isFieldFirst, ACVCritArray& arrays) {
  for (int n = first; n < params.Count(); n += 2) {
    const CommandArgument& field = params.args[static_cast<size_t>(isFieldFirst ? n : n + 1) - 1];
    const CommandArgument& array = params.args[static_cast<size_t>(isFieldFirst ? n + 1 : n) - 1];
    const FieldPlace place = ResolveFieldToken(field.field, StatementTable(params));
    const bool isPlain =
        place && field.field.depth == 0 && !place.definition.Field(place.field).IsSubtable();
    if (!isPlain || array.kind != CommandArgument::kVariable) {
      RaiseError(params, kNoFieldError);
      return false;
    }
    arrays.AddVariableEntry(array.variable, field.field.table, place.field);
  }
  return true;
}

// The selection is that of the first field.
int16_t TableOfPair(const CommandParams& params, int field) {
  if (!HasArg(params, field)) return 0;
  const int16_t table = params.args[static_cast<size_t>(field) - 1].field.table;
  return table || !params.statementContext ? table : params.statementContext->table;
}

void ReadFields(const CommandParams& params, int first, int32_t start, int32_t end) {
  ACVCritArray arrays(TableOfPair(params, first));
  if (AddPairs(params, first, true, arrays)) arrays.SelectionToArrays(start, end);
}

void FieldsToArrays(CommandParams& params) {
  constexpr int32_t kAll = 2'000'000'000;
  ReadFields(params, 1, 0, kAll);
}

void RangeToArrays(CommandParams& params) {
  const int32_t start = ArgLongint(params, 1);
  ReadFields(params, 3, start - 1, std::max(ArgLongint(params, 2), start - 1) - 1);
}

void ArraysToFields(CommandParams& params) {
  ACVCritArray arrays(TableOfPair(params, 2));
  if (AddPairs(params, 1, false, arrays)) arrays.ArraysToSelection(true);
}

}  // namespace

void InstallSelectionCommands() {
  RegisterCommand(kCopyNamedSelectionCommand, StoreSelection<CopyNamedSelection>);
  RegisterCommand(kCutNamedSelectionCommand, StoreSelection<CutNamedSelection>);
  RegisterCommand(kUseNamedSelectionCommand, UseSelection);
  RegisterCommand(kClearNamedSelectionCommand, ClearSelection);
  RegisterCommand(kReduceSelectionCommand, ReduceSelection);
  RegisterCommand(kArrayToSelectionCommand, ArrayToSelection);
  RegisterCommand(kArrayToSetCommand, ArrayToSet);
  RegisterCommand(kSelectionToArrayCommand, SelectionToArray);
  RegisterCommand(kFieldsToArraysCommand, FieldsToArrays);
  RegisterCommand(kFieldRangeToArraysCommand, RangeToArrays);
  RegisterCommand(kArraysToFieldsCommand, ArraysToFields);
}

}  // namespace zv
