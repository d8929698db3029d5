/*
 * Carries out the commands that keep, use, reduce and fill selections of records, and those that
 * move values between fields and arrays. Each first finds its table, field or name among the
 * arguments, then sends a request or calls the code for records. Where a request changes a
 * selection, the table's counts are refreshed on success, the error goes to FailSelection
 * otherwise, and the first record is made current in both cases, since the old one may no longer
 * be in the selection.
 */
#include "lang/commands/selection_commands.h"

#include <algorithm>
#include <tuple>

#include "data/records/current_record.h"
#include "data/records/field_index.h"
#include "data/records/named_selections.h"
#include "data/records/named_sets.h"
#include "data/records/record_errors.h"
#include "data/records/relations.h"
#include "data/records/selection.h"
#include "data/records/selection_arrays.h"
#include "data/structure/tables.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/tokens/token_stream.h"
#include "net/link/process_status.h"
#include "net/link/progress_request.h"
#include "net/link/request_link.h"
#include "platform/files/file_types.h"
#include "resources/lang/selection_commands.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/handle_buffer.h"

namespace zv {
namespace {

constexpr int16_t kNoTableForSelectionError = 1, kNoFieldError = 2;
constexpr int16_t kNamedSelectionNotCleared = 117;

// --- Under a name ---

template <int16_t (*kStore)(PView name, int16_t table)>
void StoreSelection(CommandParams& params) {
  // next is the number of the argument that follows the table, where the name is expected.
  const auto [table, next] = ArgLeadingTable(params);
  if (table == 0) return RaiseError(params, kNoTableForSelectionError);
  // The result is dropped on purpose: this command reports no error of its own when storing fails.
  std::ignore = kStore(GetValueText80(ArgValue(params, next)), table);
}

// When it can't be had, nobody knows of which table it is. A name that none ever had changes
// nothing.
void UseSelection(CommandParams& params) {
  const PStr<80> name = GetValueText80(ArgValue(params, 1));
  const int16_t table = UseNamedSelection(name);
  // A failure other than "not found" empties the selections, and so does a name whose making
  // failed earlier, as after TakeNone. Only a name that was never tried leaves everything as it
  // was.
  if (table < 0 && (DatabaseErrorValue() != kErrNotFound || IsUnmade(name))) SelectNoneAnywhere();
}

void ClearSelection(CommandParams& params) {
  const int16_t error = ClearNamedSelection(GetValueText80(ArgValue(params, 1)));
  if (error) ReportError(kNamedSelectionNotCleared, error);
}

void ReduceSelection(CommandParams& params) {
  const auto [table, next] = ArgLeadingTable(params);
  TableState* state = StateOfTable(table);
  if (!state) return RaiseError(params, kNoTableForSelectionError);
  const int32_t count = ArgLongint(params, next);
  // The members are the request's bytes as they are sent, with the highest byte first, so their
  // order and widths must stay.
  const struct {
    be32 count;
    be16 table;
  } body{be32(count), be16(table)};
  const int16_t error = sendxrequest(req_reducesel, BytesOf(body)).Error();
  if (error == 0 && count == 0) SetSelectionSize(table, 0);  // also behind one that has failed
  error == 0 ? RefreshTableCounts(table) : FailSelection(error, table);
  // Done after a failure too, so that the current record always fits the selection that is left.
  GoToFirstRecord(*state);
}

// --- Record numbers and arrays ---

// Nothing: the array is of another type, which has been reported.
std::optional<std::vector<int32_t>> RecordsOfArray(const CommandParams& params,
                                                   const TypedValue& array) {
  const int32_t count = GetArraySize(array);
  std::vector<int32_t> records;
  // In an array of numbers each element from 1 on is a record number, and repeated ones are kept
  // in their order.
  if (array.type == kZvRealArray || array.type == kZvLongintArray) {
    for (int32_t i = 1; i <= count; ++i) records.push_back(GetArrayElementAsLong(array, i));
  } else if (array.type == kZvBooleanArray) {
    // In a Boolean array the position is the record number. Records count from 0, so element 0
    // takes part: true at 0 and 3 gives the records 0 and 3.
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
  // A star in the place of the name counts as no name, too.
  return HasStar(params, n) ? PStr<80>() : GetValueText80(ArgValue(params, n));
}

// After a wrong argument.
void TakeNone(TableState& state, RecordNumberTarget target, PView name) {
  switch (target) {
    // Returns at once, so the SetOK(false) below is only for sets and named selections. For these
    // the name is handed on as one that couldn't be made, which UseSelection asks about later
    // through IsUnmade.
    case RecordNumberTarget::kSelection: return SelectNone(state);
    case RecordNumberTarget::kSet: DropUnmadeSet(name); break;
    case RecordNumberTarget::kNamedSelection: DropUnmadeSelection(name); break;
  }
  SetOK(false);
}

void TakeRecords(const CommandParams& params, bool makesSet) {
  const auto [table, next] = ArgLeadingTable(params);
  TableState* state = StateOfTable(table);
  if (!state) return RaiseError(params, kNoTableError);
  PStr<80> name = ArgOptionalName(params, next + 1);
  // A set can't do without a name, so one is supplied. Without a name, ArrayToSelection changes
  // the table's current selection instead of a named one.
  if (makesSet && name.IsEmpty()) name = "UserSet";
  const RecordNumberTarget target = makesSet         ? RecordNumberTarget::kSet
                                    : name.IsEmpty() ? RecordNumberTarget::kSelection
                                                     : RecordNumberTarget::kNamedSelection;
  const OwnedValue array = GetArgumentValue(params, next);
  std::optional<std::vector<int32_t>> records = RecordsOfArray(params, array);
  if (!records) return TakeNone(*state, target, name);

  // IsRecordNumber judges by the table's state, so its counts have to be up to date before the
  // numbers are checked.
  RefreshTableCounts(table);
  const auto isNone = [&](int32_t record) { return !IsRecordNumber(record, *state); };
  // A Boolean array may be longer than the table, so places without a record are just left out. In
  // an array of numbers the method named the record itself, and there a wrong one is an error.
  if (array.type == kZvBooleanArray) std::erase_if(*records, isNone);
  const auto wrong = std::ranges::find_if(*records, isNone);
  constexpr int16_t kNoSuchRecord = -10503;
  // One wrong number refuses the whole array, and the report names the first. The target is
  // cleared before the error is shown.
  if (wrong != records->end()) {
    TakeNone(*state, target, name);
    return FailRecord(kRecordsNotTaken, kNoSuchRecord, table, *wrong);
  }

  if (const int16_t error = RecordNumbersToSelectionOrSet(table, name, target, *records))
    FailRecord(kRecordsNotTaken, error, 0);
}

void ArrayToSelection(CommandParams& params) { TakeRecords(params, false); }
void ArrayToSet(CommandParams& params) { TakeRecords(params, true); }

void SelectionToArray(CommandParams& params) {
  const auto [table, next] = ArgLeadingTable(params);
  const PStr<80> name = ArgOptionalName(params, next + 1);
  // A name is enough to find a named selection; the table is needed only for the current one.
  if (table == 0 && name.IsEmpty()) return RaiseError(params, kNoTableError);
  const auto records = GetSelectionRecordNumbers(table, name);
  int16_t error = records ? int16_t{0} : GetLastRequestError();
  const auto count = records ? static_cast<int32_t>(records->size()) : 0;
  OwnedValue array;
  InitLongintArrayValue(array);
  if (!ResizeArrayValue(array, count)) error = kMemoryFull;
  // Element 0 holds no record of the selection. The records follow from element 1, so each sits
  // one place higher than in the vector.
  SetNumericArrayElement(array, 0, kNoRecord);
  for (int32_t i = 0; error == 0 && i < count; ++i)
    SetNumericArrayElement(array, i + 1, (*records)[static_cast<size_t>(i)]);
  // The array is handed over after an error, too: when the request failed the method gets an empty
  // one instead of its old contents.
  SetArgumentValue(params, next, std::move(array));
  if (error != 0) FailRecord(kRecordsNotGiven, error, 0);
}

// Fields and arrays, in pairs. False: one of them is no such field, which has been reported.
bool AddPairs(const CommandParams& params, int first, bool isFieldFirst, ACVCritArray& arrays) {
  // A last argument without a partner is ignored: with first at 3 and seven arguments, the pairs
  // are 3 and 4, 5 and 6.
  for (int n = first; n < params.Count(); n += 2) {
    const CommandArgument& field = params.args[static_cast<size_t>(isFieldFirst ? n : n + 1) - 1];
    const CommandArgument& array = params.args[static_cast<size_t>(isFieldFirst ? n + 1 : n) - 1];
    const FieldPlace place = ResolveFieldToken(field.field, StatementTable(params));
    // Only a field of the table itself will do: neither one inside a subtable, which has a depth,
    // nor a field that is a subtable. The partner must be a variable, as the values are stored in
    // it or read from it later.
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
  // A field written without its table belongs to the table of the running statement, if there is
  // one.
  return table || !params.statementContext ? table : params.statementContext->table;
}

void ReadFields(const CommandParams& params, int first, int32_t start, int32_t end) {
  ACVCritArray arrays(TableOfPair(params, first));
  // Nothing is read unless all pairs are right, so one wrong pair leaves every array as it was.
  if (AddPairs(params, first, true, arrays)) arrays.SelectionToArrays(start, end);
}

void FieldsToArrays(CommandParams& params) {
  constexpr int32_t kAll = 2'000'000'000;
  ReadFields(params, 1, 0, kAll);
}

void RangeToArrays(CommandParams& params) {
  const int32_t start = ArgLongint(params, 1);
  // Methods count records from 1 and both ends are included, while the arrays count from 0: 3 to 5
  // becomes 2 to 4. An end before the start gives an empty range: 5 to 2 becomes 4 to 3.
  ReadFields(params, 3, start - 1, std::max(ArgLongint(params, 2), start - 1) - 1);
}

void ArraysToFields(CommandParams& params) {
  ACVCritArray arrays(TableOfPair(params, 2));
  // With a wrong pair the && keeps the records from being touched, and OK becomes false.
  SetOK(AddPairs(params, 1, false, arrays) && arrays.ArraysToSelection(true));
}

// --- Values of a field ---

constexpr int16_t kNoTextIndexError = 19, kNoValuesError = 59, kNoArrayError = 61;
constexpr int16_t kSubtableError = 62, kNoRelationError = 63;
// The same number as kSubtableError, but no clash: this one goes to ReportError and the other to
// RaiseError.
constexpr int16_t kValuesNotRead = 62;

// What receives them when nothing has been declared.
uint8_t ArrayTypeOfField(uint8_t field) {
  switch (field) {
    case kRealField: return kZvRealArray;
    case kDateField: return kZvDateArray;
    case kBooleanField: return kZvBooleanArray;
    case kIntegerField: return kZvIntegerArray;
    // Times are kept as whole numbers. Types that aren't listed, among them 64-bit integers, come
    // as text, which DistinctValues counts on.
    case kLongintField:
    case kTimeField: return kZvLongintArray;
    default: return kZvTextArray;
  }
}

// Sent byte for byte as the request, so the order and widths of the members must stay.
struct DistinctBody {
  be16 table, index;  // its reference, or the field below 0
  uint8_t field, array;
  be16 stringLength;
};

void DistinctValues(CommandParams& params) {
  SetOK(false);
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  if (!place) return;
  const uint8_t type = place.definition.Field(place.field).type;
  const int16_t index = GetFieldIndexRef(place.definition, place.field);
  // A field in a subtable can be read only through an index; a field of the table itself can do
  // without.
  if (index <= 0 && params.args[0].field.depth > 0) return RaiseError(params, kNoTextIndexError);
  if (type == kPictureField || type == kBlobField) return RaiseError(params, kNoValuesError);
  // Kept for its type, which decides the form of the values, and so that it can be given back
  // empty after a failure.
  OwnedValue before = GetArgumentValue(params, 2);
  const bool isNew = before.type == kZvUndefined;
  if (!isNew && !IsArrayType(before.type)) return RaiseError(params, kNoArrayError);

  // 64-bit numbers are asked for as texts and converted on arrival. That is done only in
  // interpreted code, for a new variable or an array of reals or 64-bit integers; a text array
  // keeps the texts.
  const bool areLongNumbers =
      type == kInteger64Field && !gCompiledVariables.AreUsed() &&
      (isNew || before.type == kZvRealArray || before.type == kZvInteger64Array);
  const uint8_t arrayType = isNew || areLongNumbers ? ArrayTypeOfField(type) : before.type;
  // One less than the slot: slots of 21 bytes take strings of up to 20.
  const int16_t length = arrayType == kZvStringArray
                             ? static_cast<int16_t>(GetStringSlotSize(before) - 1)
                             : int16_t{0};
  // The sign tells the index from the field: without an index, field 3 is sent as -3.
  const DistinctBody body{be16(TableOfPair(params, 1)),
                          be16(index > 0 ? index : static_cast<int16_t>(-place.field)), type,
                          arrayType, be16(length)};
  ProgressRequest request;
  const int16_t error = request.Run(req_distinct, BytesOf(body), {.kind = kSearchWork});
  // The request can succeed and still bring no values, and the report then needs an error of its
  // own.
  const int16_t failure = error != 0 ? error : kNoReplyError;
  const OwnedHandle bytes = request.TakeValues();
  HBuf buffer;
  // The flag is set when the server doesn't store the highest byte first, so the numbers are read
  // in the right order.
  HBufInitFromHandle(buffer, ServerByteOrder() != std::endian::big, bytes.get());
  OwnedValue values;
  bool isRead = bytes && HBufGetValue(buffer, values) == 0;
  if (isRead && areLongNumbers) {
    values = NumbersOfTexts(values);
    // If the texts couldn't be turned into numbers, the result is no array and counts as not read.
    isRead = IsArrayType(values.type);
  }
  // An array that can't hold them becomes one that can; in compiled code it has its type for good.
  const bool fits = values.type == arrayType || !gCompiledVariables.AreUsed();
  if (!isRead || !fits) {
    // The method's array is emptied but keeps its type, so that old values can't pass for new
    // ones. OK is still false from the start.
    if (ResizeArrayValue(before, 0)) SetArgumentValue(params, 2, std::move(before));
    return isRead ? RaiseError(params, kNoArrayError) : ReportError(kValuesNotRead, failure);
  }
  SetArgumentValue(params, 2, std::move(values));
  SetOK(true);
}

void ScanIndex(CommandParams& params) {
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  TableState* state = StateOfTable(TableOfPair(params, 1));
  if (!place || !state) return;
  if (params.args[0].field.depth > 0) return RaiseError(params, kSubtableError);
  const int16_t table = state->table;
  const struct {
    be32 count;
    be16 table, field;
  } body{be32(ArgLongint(params, 2)),
         be16(HasMark(params, 3, kLessThan) ? static_cast<int16_t>(-table) : table),
         be16(place.field)};
  const int16_t error = sendxrequest(req_scanindex, BytesOf(body)).Error();
  error == 0 ? RefreshTableCounts(table) : FailSelection(error, table);
  GoToFirstRecord(*state);
  SetOK(error == 0);
}

// --- Selections of related tables ---

void RelateByField(CommandParams& params) {
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  TableState* state = StateOfTable(TableOfPair(params, 1));
  if (!place || !state) return;
  const bool isOfSubtable = params.args[0].field.depth > 0;
  if (isOfSubtable || !place.definition.Field(place.field).HasRelation()) {
    RaiseError(params, isOfSubtable ? kSubtableError : kNoRelationError);
    // A field that can't lead to a relation leaves the table without a selection, so that the
    // method doesn't go on with the old one.
    return SelectNone(*state);
  }
  SetOK(RelateSelection(state->table, place.field));
  GoToFirstRecord(*state);
}

void ProjectSelection(CommandParams& params) {
  const int16_t table = ArgTable(params, 2);
  SetOK(JoinSelections(ArgTable(params, 1), table));
  // Only the second table gets a new current record, even if the joining failed; that of the first
  // isn't touched.
  if (TableState* state = StateOfTable(table)) GoToFirstRecord(*state);
}

}  // namespace

void InstallSelectionCommands() {
  RegisterCommand(kDistinctValuesCommand, DistinctValues);
  RegisterCommand(kScanIndexCommand, ScanIndex);
  RegisterCommand(kRelateSelectionCommand, RelateByField);
  RegisterCommand(kProjectSelectionCommand, ProjectSelection);
  RegisterCommand(kCopyNamedSelectionCommand, StoreSelection<CopyNamedSelection>);
  RegisterCommand(kCutNamedSelectionCommand, StoreSelection<CutNamedSelection>);
  RegisterCommand(kUseNamedSelectionCommand, UseSelection);
  // The name alone doesn't tell the table, so a refusal can't be limited to one, unlike for the
  // commands at the end.
  RegisterRefusal(kUseNamedSelectionCommand, SelectNoneOfAnyTable);
  RegisterCommand(kClearNamedSelectionCommand, ClearSelection);
  RegisterCommand(kReduceSelectionCommand, ReduceSelection);
  RegisterCommand(kArrayToSelectionCommand, ArrayToSelection);
  RegisterCommand(kArrayToSetCommand, ArrayToSet);
  RegisterCommand(kSelectionToArrayCommand, SelectionToArray);
  RegisterCommand(kFieldsToArraysCommand, FieldsToArrays);
  RegisterCommand(kFieldRangeToArraysCommand, RangeToArrays);
  RegisterCommand(kArraysToFieldsCommand, ArraysToFields);
  // These change the selection of a table they name, so a refusal acts on that table. ArrayToSet
  // isn't among them, because it fills a set and leaves the selection alone.
  for (const CommandNumber command :
       {kScanIndexCommand, kReduceSelectionCommand, kArrayToSelectionCommand,
        kRelateSelectionCommand, kProjectSelectionCommand})
    RegisterRefusal(command, SelectNoneOfTable);
}

}  // namespace zv
