/*
 * Turns typed text and numbers into query criteria, sends these to the server as the lines of one
 * query, and sees that the result ends up where the process's queryDestination says. RunQueryLines
 * replaces the lines of the table, sends them, and has TakeQueryResult do what the process must do
 * itself. Failures go through FailQuery or EndFailedQuery, which leave nothing at the destination.
 * The server has to know the destination before the query comes: SetQueryDestination tells it, and
 * changes the process's own copy only when that has worked, so the two agree.
 */
#include "data/records/query_run.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>
#include <tuple>
#include <utility>

#include "data/records/named_selections.h"
#include "data/records/named_sets.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "net/link/request_link.h"
#include "net/protocol/structure_records.h"
#include "resources/forms/records/queries.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

struct DestinationRecord {
  be16 kind;
  be16 hasLimit;
  be32 limit;
  PStr<81> name;
  PStr<31> variable;
  be32 element, secondElement;
  uint8_t scope, filler;
};
// The record is sent as raw bytes, so its layout must not shift: 8 bytes for the first three
// numbers, 82 and 32 for the strings with their length bytes, 8 for the elements and 2 at the end
// make 132.
static_assert(sizeof(DestinationRecord) == 132);

// The server doesn't know the sets that the process has itself. It puts what it finds into one of
// its own, of which the process takes a copy.
constexpr std::string_view kFoundSet = "zzfound";

bool IsIntoLocalSet(const QueryDestination& destination) {
  return destination.kind == QueryDestination::kSet && IsLocalSetName(destination.name);
}

void SetFoundCount(const QueryDestination& destination, int32_t count) {
  OwnedValue found;
  found.type = kZvLongint;
  found.longint = count;
  gLanguageHost.SetVariable(destination.variable, std::move(found));
}

// Reads three 16-bit numbers in the order day, month, year. A date of zeros and one that isn't
// valid both give an empty text.
PStr<80> DateText(ByteReader& value) {
  DateRecord date;
  date.day = static_cast<int16_t>(value.U16());
  date.month = static_cast<int16_t>(value.U16());
  date.year = static_cast<int16_t>(value.U16());
  PStr<80> text;
  if (date != DateRecord{} && IsValidDate(date)) FormatDate(date, text, kNumericDate);
  return text;
}

}  // namespace

QueryCriterion CriterionOfField(const ZvFieldReference& field, int16_t defaultTable) {
  QueryCriterion criterion;
  criterion.line.type = kZvUndefined;
  criterion.line.table = field.table ? field.table : defaultTable;
  // The sign tells that the field is reached through a path: field 3 at depth 1 is kept as -3, at
  // depth 0 as 3. FieldOfCriterion takes the sign off again.
  criterion.line.field = field.depth > 0 ? static_cast<int16_t>(-field.field) : field.field;
  criterion.path.depth = field.depth;
  for (int i = 0; i < field.depth; ++i) criterion.path.fields[i] = field.path[i];
  return criterion;
}

ZvFieldReference FieldOfCriterion(const QueryCriterion& criterion) {
  ZvFieldReference field{};
  field.table = criterion.line.table;
  field.field = static_cast<int16_t>(std::abs(criterion.line.field));
  // Whatever depth the criterion carries, the loop below stays within field.path.
  field.depth = std::clamp<int16_t>(criterion.path.depth, 0, std::size(field.path));
  for (int i = 0; i < field.depth; ++i) field.path[i] = criterion.path.fields[i];
  return field;
}

std::string GetQueryValueText(const QueryCriterion& criterion) {
  if (criterion.HasText()) return std::string(criterion.Text());
  const QueryLine& line = criterion.line;
  ByteReader value(line.value, sizeof line.value);
  PStr<80> text;
  switch (line.type) {
    // The real lies in the line in extended format and is converted straight from its bytes; the
    // other types are taken through the reader.
    case kZvReal: FormatReal(ZvRealFromExtended(line.value), text); break;
    case kZvDate: text = DateText(value); break;
    case kZvBoolean: text = GetIndexedString(value.U16() ? kQueryTrueText : kQueryFalseText); break;
    case kZvInteger: NumToPString(static_cast<int16_t>(value.U16()), text); break;
    case kZvLongint: NumToPString(static_cast<int32_t>(value.U32()), text); break;
    case kZvTime: FormatTime(static_cast<int32_t>(value.U32()), text, 1); break;
    case kZvInteger64: text = int64::ToText(static_cast<int64_t>(value.U64())); break;
    default: break;
  }
  return std::string(text.View());
}

// Takes the narrowest type that holds the number without loss. For an integer field 12 stays an
// integer, 40000 becomes a longint and 3000000000 an integer64, while 2.5 becomes a real. A real
// field gets a real in any case, and an integer64 field gets an integer64 for whole numbers.
void SetQueryNumber(double number, uint8_t fieldType, QueryCriterion& criterion) {
  constexpr double kEndOfWholeNumbers = 0x1p63;
  const int64_t whole = int64::FromReal(number);
  // From 2^63 on, a number has no place in an int64_t, and `whole` must not be used. NaN fails the
  // comparison too, so such values go on as reals.
  const bool isWhole = std::abs(number) < kEndOfWholeNumbers && number == std::trunc(number);
  OwnedValue value;
  if (fieldType == kRealField || !isWhole) {
    value.type = kZvReal;
    value.real = number;
  } else if (fieldType == kIntegerField && std::in_range<int16_t>(whole)) {
    value.type = kZvInteger;
    value.integer = static_cast<int16_t>(whole);
  } else if (fieldType != kInteger64Field && std::in_range<int32_t>(whole)) {
    value.type = kZvLongint;
    value.longint = static_cast<int32_t>(whole);
  } else {
    value.type = kZvInteger64;
    value.integer64 = whole;
  }
  criterion.SetValue(value);
}

bool ParseQueryValue(PView text, uint8_t fieldType, QueryCriterion& criterion) {
  if (fieldType == kAlphaField || fieldType == kTextField) return criterion.SetText(text), true;
  OwnedValue value;
  value.type = fieldType;
  value.integer64 = 0;
  switch (fieldType) {
    case kRealField: value.real = ParseReal(text); break;
    case kDateField: value.date = ParseDate(text); break;
    // Besides the words for it, a number other than 0 means true, such as "1".
    case kBooleanField: value.boolean = ParseBooleanText(text) || PStringToLong(text) != 0; break;
    case kIntegerField:
    // Read as a real first, so that 2.5 or 40000 typed for an integer field isn't cut to what the
    // field holds before SetQueryNumber chooses the type.
    case kLongintField: SetQueryNumber(ParseReal(text), fieldType, criterion); return true;
    case kTimeField: ParseTime(text, value.time); break;
    case kInteger64Field: value.integer64 = int64::FromText(text); break;
    default: value.type = kZvUndefined; break;
  }
  criterion.SetValue(value);
  return value.type != kZvUndefined;
}

std::optional<int32_t> RunQueryLines(int16_t table, std::span<const QueryCriterion> criteria,
                                     QueryRange range) {
  ClearQueryLines(table);
  for (const QueryCriterion& criterion : criteria) AddQueryLine(table, criterion);
  // A failed selection has nothing to search in. The query is still sent, but its result is
  // dropped below: the destination is emptied and OK becomes 0, without an error being reported.
  const bool isOfNone = range == QueryRange::kSelection && HasFailedSelection(table);
  const std::optional<int32_t> count = SendQuery(table, true, range);
  // Even a query that has succeeded can fail here, when its result can't be copied into the
  // process's own set.
  const int16_t error = count ? TakeQueryResult(*count) : GetLastRequestError();
  if (error == 0 && !isOfNone) return count;
  if (error != 0) {
    FailQuery(error, table);
  } else {
    // A variable that TakeQueryResult has just given its number gets -1 instead.
    EndFailedQuery(table);
    ProcessOK() = 0;
    gLanguageHost.SetOKVariable();
  }
  return {};
}

void FailQuery(int16_t error, int16_t table) {
  const QueryDestination& destination = gRecordHost.Current().queryDestination;
  if (destination.kind == QueryDestination::kCurrentSelection) return FailSearch(error, table);
  // The destination is emptied before the error is reported, so that whoever reacts to the error
  // finds no earlier result there.
  EndFailedQuery(table);
  FailRecord(kSelectionNotMade, error, table);
}

void EndFailedQuery(int16_t table) {
  const QueryDestination& destination = gRecordHost.Current().queryDestination;
  if (destination.kind == QueryDestination::kCurrentSelection) return EndFailedSearch(table);
  LeaveNothingIn(destination);
}

void LeaveNothingIn(const QueryDestination& destination) {
  switch (destination.kind) {
    case QueryDestination::kCurrentSelection: return SelectNoneAnywhere();
    case QueryDestination::kSet: DropUnmadeSet(destination.name); break;
    case QueryDestination::kNamedSelection: DropUnmadeSelection(destination.name); break;
    // -1 can't be taken for a query that ran and found 0 records.
    case QueryDestination::kVariable: SetFoundCount(destination, -1); break;
  }
}

// Has work to do for a variable and for a set of the process's own; for other destinations it
// answers 0. The found set is cleared even if copying fails, and the error of the copy is the one
// answered.
int16_t TakeQueryResult(int32_t found) {
  const QueryDestination& destination = gRecordHost.Current().queryDestination;
  if (destination.kind == QueryDestination::kVariable) SetFoundCount(destination, found);
  if (!IsIntoLocalSet(destination)) return 0;
  const int16_t error = CopySet(kFoundSet, destination.name);
  std::ignore = ClearNamedSet(kFoundSet);  // else the next one takes its place
  return error;
}

bool SetQueryDestination(QueryDestination destination) {
  DestinationRecord record{};
  record.kind = destination.kind;
  // Limits of 0 or less count as none: 50 is sent with the flag set, 0 with the flag clear.
  record.hasLimit = destination.limit > 0;
  record.limit = destination.limit;
  // The server gets the name of its own set here, while the process keeps the real one, by which
  // TakeQueryResult later recognizes the case.
  record.name = IsIntoLocalSet(destination) ? PView(kFoundSet) : destination.name.View();
  if (destination.kind == QueryDestination::kVariable) {
    record.variable = destination.variable.name;
    record.element = destination.variable.element;
    record.secondElement = destination.variable.secondElement;
    record.scope = destination.variable.scope;
  }
  const int16_t error = sendxrequest(req_SetSearchDest, BytesOf(record)).Error();
  if (error != 0)
    FailRecord(kSelectionNotMade, error, 0);
  else
    gRecordHost.Current().queryDestination = std::move(destination);
  return error == 0;
}

void ResetQueryDestination() {
  const QueryDestination& destination = gRecordHost.Current().queryDestination;
  // Saves a request where queries already go to the current selection without a limit.
  if (destination.kind == QueryDestination::kCurrentSelection && destination.limit == 0) return;
  std::ignore = SetQueryDestination({});  // who searches next has been told
}

}  // namespace zv
