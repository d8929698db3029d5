/*
 * Moves whole columns between a selection and arrays, with one request for all entries in either
 * direction. Entries are collected first; a transfer then fetches the variables among them and
 * converts numbers between the user's notation and the server's. Reading fills the entries, keeps
 * the list of deleted elements for IsGone, and hands arrays back to their variables. Writing
 * checks the rights, sends the columns, refreshes the counts and brings loaded records up to what
 * was written. The order of the entries is that of the columns in request and answer.
 */
#include "data/records/selection_arrays.h"

#include <algorithm>

#include "data/records/current_record.h"
#include "data/records/kept_records.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/selection.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "lang/values/array_value.h"
#include "lang/values/value_kinds.h"
#include "net/link/language_host.h"
#include "net/link/request_link.h"
#include "net/link/server_connection.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/handle_buffer.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/typed_values.h"

namespace zv {
namespace {

constexpr int16_t kNoArraysError = 52, kOtherTypeError = 61;  // of the language

// The default means no array kind of its own: KindOf answers it for other values, and comparisons
// with ArrayKind().type look for it.
struct ArrayKind {
  int16_t type = 12;  // that which fits the field
  int16_t stringLength = 0;
};

// What compiled code has declared counts as the array that it will be.
ArrayKind KindOf(const TypedValue& value) {
  if (value.type == kZvStringArray) {
    // The elements start with the size of a slot, which is one more than the string length: 21
    // gives 20.
    const int16_t slotSize = *reinterpret_cast<const int16_t*>(*value.array.elements);
    return {value.type, static_cast<int16_t>(slotSize - 1)};
  }
  // Pointer arrays lie within this range of types, but get the default kind.
  if (value.type >= kZvRealArray && value.type <= kZvBooleanArray && value.type != kZvPointerArray)
    return {value.type, 0};
  if (value.type != kZvUndefined) return {};
  const bool isDeclared = gCompiledVariables.AreUsed() && IsArrayType(value.declared.array);
  if (!isDeclared) return {};
  const bool isString = value.declared.array == kZvStringArray;
  return {value.declared.array,
          isString ? static_cast<int16_t>(value.declared.slotSize - 1) : int16_t{0}};
}

// The length counts too: string arrays of 20 and of 30 characters have different slots.
bool AreSameKind(const ArrayKind& a, const ArrayKind& b) {
  return a.type == b.type && a.stringLength == b.stringLength;
}

// Element 0 isn't taken along. A failed append gives an undefined value.
OwnedValue TextsOfNumbers(const TypedValue& numbers) {
  OwnedValue texts;
  InitTextArrayValue(texts);
  for (int32_t i = 1; i <= GetArraySize(numbers); ++i)
    if (!AppendTextArrayElement(texts, int64::ToText(ElementAt<int64_t>(numbers, i)))) return {};
  return texts;
}

bool IsInteger64Field(int16_t table, int16_t field) {
  const TableDefinition definition = GetTable(table);
  return definition.HasField(field) && definition.Field(field).type == kInteger64Field;
}

// Texts have numbers as people write them, and the server knows the point alone. Where that parts
// thousands, "1.250" would be stored as 1.25, and 12.5 come back as 125.
bool HasWrittenNumbers(const TypedValue& array, int16_t table, int16_t field) {
  const bool areTexts = array.type == kZvTextArray || array.type == kZvStringArray;
  const TableDefinition definition = GetTable(table);
  return areTexts && gSettings.decimalSeparator != '.' && definition.HasField(field) &&
         IsAnyNumber(definition.Field(field).type);
}
// Texts of other programs: where one of them can only have a point, as "12.50", all have it.
bool HavePoints(const TypedValue& texts) {
  for (int32_t i = 1; i <= GetArraySize(texts); ++i) {
    const PView text = ArrayElementText(texts, i);
    if (text.find('.') != PView::npos && !ReadTypedNumber(text)) return true;
  }
  return false;
}
// Thousands separators go before the decimal separator becomes a point. With ',' for decimals and
// '.' for thousands, "1.250,5" turns into "1250,5" and then "1250.5"; the other way round, the new
// point would be removed as well.
std::string NumberForServer(PView text) {
  std::string number(text);
  if (!ReadTypedNumber(text)) return number;  // the server refuses it
  std::erase_if(number, [](char c) { return c == gSettings.thousandsSeparator || c == ' '; });
  std::ranges::replace(number, gSettings.decimalSeparator, '.');
  return number;
}
OwnedValue NumbersForServer(const TypedValue& texts) {
  OwnedValue numbers;
  InitTextArrayValue(numbers);
  for (int32_t i = 1; i <= GetArraySize(texts); ++i)
    if (!AppendTextArrayElement(numbers, NumberForServer(ArrayElementText(texts, i)))) return {};
  return numbers;
}
// Only the point is exchanged: "12.5" becomes "12,5", and no thousands separators are put in.
void WriteNumbersForUser(TypedValue& texts) {
  for (int32_t i = 1; i <= GetArraySize(texts); ++i) {
    std::string number(ArrayElementText(texts, i));
    if (number.find('.') == number.npos) continue;
    std::ranges::replace(number, '.', gSettings.decimalSeparator);
    SetTextArrayElement(texts, i, std::string_view(number));
  }
}

bool SwapsValues() { return ServerByteOrder() != std::endian::big; }

}  // namespace

OwnedValue NumbersOfTexts(const TypedValue& texts) {
  std::vector<int64_t> numbers;
  // Element 0 exists besides those that GetArraySize counts, so numbers[i] belongs to element i.
  for (int32_t i = 0; i <= GetArraySize(texts); ++i)
    numbers.push_back(int64::FromText(ArrayElementText(texts, i)));
  // One number decides for the whole array: 9007199254740993, which is 2^53 + 1, has no exact
  // double, so its neighbours stay 64-bit integers too.
  const bool areReals = std::ranges::all_of(numbers, int64::FitsReal);
  OwnedValue array;
  if (!MakeEmptyArray(array, areReals ? kZvRealArray : kZvInteger64Array) ||
      !ResizeArrayValue(array, GetArraySize(texts)))
    return {};
  for (size_t i = 0; i < numbers.size(); ++i) {
    const auto place = static_cast<int32_t>(i);
    if (areReals)
      ElementAt<double>(array, place) = int64::ToReal(numbers[i]);
    else
      ElementAt<int64_t>(array, place) = numbers[i];
  }
  return array;
}

void ACVCritArray::AddValueEntry(OwnedValue array, int16_t table, int16_t field) {
  fEntries.push_back({MainTable(table), field, std::move(array)});
}

// Only the reference is kept. The value is fetched when a transfer starts, so what the variable
// holds then is what counts.
void ACVCritArray::AddVariableEntry(const VariableRef& variable, int16_t table, int16_t field) {
  fEntries.push_back({MainTable(table), field, {}, true, variable});
}

void ACVCritArray::FetchVariables() {
  for (Entry& entry : fEntries) {
    if (!entry.hasVariable) continue;
    entry.value = gLanguageHost.GetVariable(entry.variable);
    MaterializeCompiledArray(entry.value);
  }
}

// Receive asks this again to know which columns it must turn back into numbers. The answer depends
// on the type of entry.value, so that may be replaced only afterwards.
bool ACVCritArray::TravelsAsText(const Entry& entry) {
  const int16_t type = KindOf(entry.value).type;
  return IsInteger64Field(entry.table, entry.field) && !gCompiledVariables.AreUsed() &&
         (type == ArrayKind().type || type == kZvRealArray);
}

// The request ahead and the one that follows are both built here, so the same range and unchanged
// entries give the same bytes.
ByteWriter ACVCritArray::RequestFor(int32_t first, int32_t last) const {
  ByteWriter body(ServerByteOrder());
  body.U32(static_cast<uint32_t>(first));
  body.U32(static_cast<uint32_t>(last));
  body.U16(static_cast<uint16_t>(fTable));
  body.U16(static_cast<uint16_t>(fEntries.size()));
  for (const Entry& entry : fEntries) {
    const ArrayKind kind = TravelsAsText(entry) ? ArrayKind{kZvTextArray} : KindOf(entry.value);
    for (const int16_t word : {entry.table, entry.field, kind.type, kind.stringLength})
      body.U16(static_cast<uint16_t>(word));
  }
  return body;
}

void ACVCritArray::AskAhead(int32_t first, int32_t last) const {
  const ByteWriter body = RequestFor(first, last);
  const ServerRequest request{req_selTOarray, body.View()};
  AskServerAhead({&request, 1});
}

// 0 or an error.
int16_t ACVCritArray::Receive(int32_t first, int32_t last, bool& typesDiffer) {
  ServerReply reply = sendxrequest(req_selTOarray, RequestFor(first, last).View());
  if (reply.Error() != 0) return reply.Error();
  const OwnedHandle received = reply.TakeBody();
  if (!received) return kMemoryFull;

  HBuf buffer;
  HBufInitReader(buffer, SwapsValues(), received.get(), 0);
  // The answer holds one array for each entry, in their order, and then the numbers of deleted
  // elements up to its end. There must be at least one entry, which SelectionToArrays sees to.
  std::vector<OwnedValue> values(fEntries.size());
  for (OwnedValue& value : values) {
    if (HBufGetValue(buffer, value) != 0 || !IsArrayType(value.type)) return kNoReplyError;
  }
  fReceived = std::max(GetArraySize(values[0]), 0);
  fGone.clear();
  OSErr end = 0;
  // They are kept in the order of arrival. IsGone does a binary search, so they have to come
  // ascending.
  while (end == 0 && HBufReadPos(buffer) < HBufLength(buffer))
    fGone.push_back(HBufGetLong(buffer, end));
  for (size_t i = 0; i < values.size(); ++i) {
    // This goes before the notation is changed: columns that only travelled as texts are numbers
    // by then, and just the texts that were wanted as such get the user's decimal separator.
    if (TravelsAsText(fEntries[i])) values[i] = NumbersOfTexts(values[i]);
    if (values[i].type == kZvUndefined) return kMemoryFull;
    if (HasWrittenNumbers(values[i], fEntries[i].table, fEntries[i].field))
      WriteNumbersForUser(values[i]);
    const ArrayKind wanted = KindOf(fEntries[i].value);
    // A compiled variable can't change its type. When another kind arrives, the entry keeps its
    // old value, while the other entries are still filled.
    const bool isFixed = gCompiledVariables.AreUsed() && wanted.type != ArrayKind().type;
    if (isFixed && !AreSameKind(wanted, KindOf(values[i])))
      typesDiffer = true;
    else
      fEntries[i].value = std::move(values[i]);
  }
  return 0;
}

int32_t ACVCritArray::SelectionToArrays(int32_t first, int32_t last, Reporting reporting) {
  if (fEntries.empty()) return 0;
  FetchVariables();
  const TableState* state = StateOfTable(fTable);
  // Positions start at 0, so a range is whole only if it reaches past the last one: of 10 records,
  // 0 to 10 is whole and 0 to 9 is a part.
  const bool isWhole = first <= 0 && state && last >= state->selectionCount;
  bool typesDiffer = false;
  const int16_t error = Receive(first, last, typesDiffer);
  DatabaseErrorValue() = error;
  if (error != 0 && reporting == kReports) FailRecord(kRecordsNotGiven, error, 0);
  if (error == 0 && isWhole) FollowDeletions(fTable, fReceived);
  if (fUse != kOnlyReads) RefreshAllTableCounts();
  if (typesDiffer && reporting == kReports) gLanguageHost.ReportErrorCode(kOtherTypeError);

  const int32_t count = error == 0 ? std::max(GetArraySize(fEntries[0].value), 0) : 0;
  for (Entry& entry : fEntries) {
    // Who goes on would take the values of another selection for those of this one.
    if (error != 0 && IsArrayType(entry.value.type)) ResizeArrayValue(entry.value, 0);
    // This is done after an error too, so that the variable shows the emptied array and not its
    // former values.
    if (entry.hasVariable) gLanguageHost.SetVariable(entry.variable, std::move(entry.value));
  }
  return count;
}

// What lies beyond the received elements counts as gone without being listed: of 8 received,
// element 9 is gone.
bool ACVCritArray::IsGone(int32_t element) const {
  return element > fReceived || std::ranges::binary_search(fGone, element);
}

// Refusals are reported in any case: they say which table the user may not change.
bool ACVCritArray::MaySave(int32_t count) const {
  // A right is asked for only where it is needed: 3 selected records and 5 elements need both, 5
  // records and 3 elements only that to modify, and an empty selection only that to create.
  const TableState* state = StateOfTable(fTable);
  const int32_t selected = state ? state->selectionCount : 0;
  return (selected == 0 || MayAccessRecords(fTable, RecordAccess::kModify)) &&
         (selected >= count || MayAccessRecords(fTable, RecordAccess::kCreate));
}

bool ACVCritArray::ArraysToSelection(bool usesSelection, Reporting reporting) {
  FetchVariables();
  for (const Entry& entry : fEntries) {
    if (IsArrayType(entry.value.type)) continue;
    if (reporting == kReports) gLanguageHost.ReportErrorCode(kNoArraysError);
    return false;
  }
  // The first array gives the number of elements. When it is empty, no rights are checked, but the
  // request is still sent.
  const int32_t count = fEntries.empty() ? 0 : GetArraySize(fEntries[0].value);
  if (count > 0 && !MaySave(count)) {
    DatabaseErrorValue() = kAccessRefusedError;
    RecordAbortFlag() = true;
    if (reporting == kReports)
      gLanguageHost.ReportDatabaseError(kRecordNotModified, kAccessRefusedError, fTable, kNoRecord);
    return false;
  }

  HBuf body;
  HBufInit(body, SwapsValues());
  HBufAppendWord(body, static_cast<int16_t>(fEntries.size()));
  HBufAppendWord(body, fTable);
  HBufAppendWord(body, usesSelection);
  for (const Entry& entry : fEntries) {
    HBufAppendWord(body, entry.table);
    HBufAppendWord(body, entry.field);
  }
  // The columns of an import have one notation: weights as "1.250" stand beside prices as "12.50".
  const bool havePoints = std::ranges::any_of(fEntries, [](const Entry& entry) {
    return HasWrittenNumbers(entry.value, entry.table, entry.field) && HavePoints(entry.value);
  });
  // The entries keep their own values, and converted texts live only until they are in the body.
  // Columns that have points already go as they stand; 64-bit integers become texts in any case.
  for (const Entry& entry : fEntries) {
    const bool isLong = entry.value.type == kZvInteger64Array;
    const bool isWritten = !havePoints && HasWrittenNumbers(entry.value, entry.table, entry.field);
    const OwnedValue texts = isLong      ? TextsOfNumbers(entry.value)
                             : isWritten ? NumbersForServer(entry.value)
                                         : OwnedValue();
    HBufPutValue(body, isLong || isWritten ? texts : entry.value);
  }
  // A body that couldn't be built isn't sent, and the caller is told of a lack of memory.
  int16_t error = body.error != 0 ? kMemoryFull : 0;
  if (error == 0)
    error = sendxrequest(req_arrayTOsel, {HBufLockedData(body), static_cast<size_t>(body.length)})
                .Error();
  DatabaseErrorValue() = error;
  if (error != 0 && reporting == kReports) FailRecord(kRecordsNotTaken, error, 0);

  TableState* state = StateOfTable(fTable);
  // The server creates the records, so the process must ask how many new ones its transaction has.
  // This happens after a failed transfer too; without an answer the old count stays.
  if (state && gRecordHost.Current().inTransaction) {
    const be16 table(fTable);
    const ServerReply created = sendxrequest(req_getnbnewrec, BytesOf(table));
    if (created.Error() == 0)
      state->transactionRecordCount =
          std::clamp(created.Reader().S32(), 0, kFirstTransactionRecord);
  }
  // The sizes are asked for even after an error, whereas the change is noted and loaded records
  // are followed only after success.
  RefreshTableCounts(fTable);
  if (error == 0) NoteRecordChange(fTable);
  if (error == 0 && state) FollowWrittenValues(*state);
  return error == 0;
}

// Records that somebody works on would write their old ones back when they are saved. Those that
// wait stay in any case: saving them tells if others have deleted them.
void ACVCritArray::FollowWrittenValues(TableState& state) const {
  FieldBits fields;
  for (const Entry& entry : fEntries) fields.set(static_cast<size_t>(entry.field));
  NoteWrittenValues(fTable);
  int32_t failed = kNoRecord;
  int16_t error = 0;
  const auto follow = [&](CurrentRecord& one) {
    // Nothing to follow counts as success, so such a record isn't unloaded below.
    if (!one.isLoaded || !one.buffer || one.record < 0) return true;
    const std::unique_ptr<RecordBuffer> written = LoadRecordCopy(one.record, fTable);
    if (written) {
      // The written fields lose their unsaved mark, so edits in them give way to the stored
      // values. Edits in other fields keep theirs.
      one.buffer->unsaved &= ~fields;
      FollowStoredValues(state, one, *written);
      return true;
    }
    // A later failure replaces an earlier one, so at most one is reported for all the records.
    failed = one.record;
    error = static_cast<int16_t>(LastError);
    return false;
  };
  if (!follow(state)) UnloadCurrentRecord(fTable);
  ForEachWaitingRecord([&](int16_t table, CurrentRecord& waiting) {
    if (table == fTable) std::ignore = follow(waiting);
  });
  // A locked record isn't reported, although the current one has been unloaded for it.
  if (error != 0 && error != kRecordLockedError) FailRecord(kRecordNotRead, error, fTable, failed);
}

const TypedValue* ACVCritArray::GetEntryValue(int32_t index) const {
  const bool exists = index >= 0 && index < std::ssize(fEntries);
  return exists && fEntries[index].value.type != kZvUndefined ? &fEntries[index].value : nullptr;
}

}  // namespace zv
