/*
 * Calculates sums, averages, extremes and measures of spread over the values of a field. Each
 * command first decides where the values come from: the subrecords of the current record, the
 * totals of a form being printed, or the selection of a table. For a selection, the server works
 * out sum, average, maximum and minimum, while variance, deviation and the sum of squares are
 * calculated here from values that are fetched. In both cases the loaded record counts with its
 * value in memory, as LoadedValue decides. FromSelection and FromMoments are the two entry points,
 * and the template arguments of InstallStatisticsCommands make the commands out of them.
 */
#include "lang/commands/statistics_commands.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "data/records/auto_relations.h"
#include "data/records/named_selections.h"
#include "data/records/record_errors.h"
#include "data/records/selection.h"
#include "data/records/selection_arrays.h"
#include "data/structure/tables.h"
#include "lang/commands/print_commands.h"
#include "lang/commands/subrecord_commands.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/values/field_value.h"
#include "lang/values/array_value.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "net/link/request_link.h"
#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "resources/lang/statistics_commands.h"
#include "toolbox/core/int64.h"

namespace zv {
namespace {

constexpr int16_t kNotNumericError = 2, kSubfieldNotNumericError = 3;

// A field of a subtable: the values of the subrecords that are selected in the current record.
// Nothing: it isn't numeric, which has been reported.
std::optional<std::vector<double>> SubrecordValues(const CommandParams& params,
                                                   const FieldPlace& place) {
  // The type is checked before any subrecord is looked for, so a wrong field is reported even when
  // there are no values.
  if (!IsNumericField(place.definition.Field(place.field).type)) {
    RaiseError(params, kSubfieldNotNumericError);
    return std::nullopt;
  }
  std::vector<double> values;
  const SubtablePlace subtable = FindFieldInSubtables(place.definition);
  const Subrecords* subrecords = subtable.owner ? GetSubrecordsAt(subtable) : nullptr;
  // An empty list is a valid answer and differs from nothing: Sum, Average, Maximum and Minimum
  // all make 0 of it.
  if (!subrecords) return values;
  for (RecordBuffer* subrecord : subrecords->selection) {
    TypedValue value;
    GetRecordFieldValue(place.definition, subrecord, place.field, value);
    values.push_back(ValueToReal(value));
  }
  return values;
}

double Sum(const std::vector<double>& values) {
  long double sum = 0;  // with digits to spare for the last cent
  for (const double value : values) sum += value;
  return static_cast<double>(sum);
}
double Average(const std::vector<double>& values) {
  // Without the test an empty list would divide 0 by 0.
  return values.empty() ? 0 : Sum(values) / static_cast<double>(values.size());
}
double Maximum(const std::vector<double>& values) {
  // max_element returns the end for an empty list, which must not be dereferenced. The same holds
  // for Minimum.
  return values.empty() ? 0 : *std::ranges::max_element(values);
}
double Minimum(const std::vector<double>& values) {
  return values.empty() ? 0 : *std::ranges::min_element(values);
}

// What sum of squares, variance and deviation need, in one form for fetched and for printed
// values, so that the same three functions serve both.
struct Moments {
  double count = 0, squares = 0;
  double distances = 0;  // the squares of those from the average
};
// Goes through the values twice, since the average must be known before distances from it can be
// added up. For 2, 4 and 6 the average is 4, `squares` is 4 + 16 + 36 = 56 and `distances` is 4 +
// 0 + 4 = 8.
Moments MomentsOf(const std::vector<double>& values) {
  Moments of{.count = static_cast<double>(values.size())};
  const double average = Average(values);
  for (const double value : values) {
    of.squares += value * value;
    of.distances += (value - average) * (value - average);
  }
  return of;
}
double SumOfSquares(const Moments& of) { return of.squares; }
// Divides by one less than the count, as for a sample. For 2, 4 and 6 this is 8 / 2 = 4, and the
// deviation is 2.
double Variance(const Moments& of) { return of.distances / (of.count - 1); }
double Deviation(const Moments& of) { return std::sqrt(Variance(of)); }

// Of the loaded record, which may not be stored yet. Nothing: the stored one counts. Others may
// have changed or deleted a record that is only looked at.
std::optional<TypedValue> LoadedValue(const FieldPlace& place) {
  const TableState* state = StateOfTable(place.definition->number);
  if (!state || !state->isLoaded || !state->buffer) return std::nullopt;
  // A record held without a lock counts only if it was modified here; otherwise the stored value
  // is the better one.
  if (state->withoutLock && !state->isModified) return std::nullopt;
  TypedValue value{kZvReal};
  GetRecordFieldValue(place.definition, state->buffer.get(), place.field, value);
  return value;
}

// A 64-bit integer is converted directly, because a double holds only 53 bits of precision:
// 9007199254740993 would become 9007199254740992 on the way.
be80 ExtendedOf(const TypedValue& number) {
  if (number.type == kZvInteger64) return int64::ToExtended(number.integer64);
  const double real = ValueToReal(number);
  be80 extended;
  dtox80(&real, &extended);
  return extended;
}

// False: its selection couldn't be made, which is reported. A sum of it would be 0.
bool IsSelected(int16_t table) {
  if (!HasFailedSelection(table)) return true;
  FailRecord(kSelectionNotMade, kNotSelectedError, table);
  return false;
}

// Of the selection, by the server. Nothing: it refuses, which has been reported.
std::optional<be80> AskServer(RequestCode request, const FieldPlace& place) {
  const int16_t table = place.definition->number;
  if (!IsSelected(table)) return std::nullopt;
  const std::optional<TypedValue> loaded = LoadedValue(place);
  ByteWriter body;
  body.U16(static_cast<uint16_t>(place.field));
  body.U16(static_cast<uint16_t>(table));
  body.Put(loaded ? ExtendedOf(*loaded) : be80{});
  // The number and the value must agree: without a loaded value both are blank, zero beside
  // kNoRecord. max() also turns record numbers below kNoRecord into kNoRecord.
  body.U32(
      static_cast<uint32_t>(loaded ? std::max(StateOfTable(table)->record, kNoRecord) : kNoRecord));
  const ServerReply reply = sendxrequest(request, body.View());
  ByteReader reader = reply.Reader();
  // The reply is read in order, so the result has to be taken before ErrorOf looks for the error
  // behind it, even when the result is then dropped.
  const auto result = reader.Get<be80>();
  const int16_t error = reply.ErrorOf(reader);
  ReportRefusal(error);
  return error == 0 ? std::optional(result) : std::nullopt;
}

// A time stays one, unless a number is expected, or it has more seconds than times can hold.
void SetResult(CommandParams& params, double result, uint8_t fieldType) {
  // The limit keeps rinttol within 32 bits. A sum of times above 2147483647 seconds is given as a
  // plain number.
  const bool isTime = fieldType == kTimeField && std::abs(result) <= INT32_MAX;
  if (isTime && params.result.type == kZvUndefined) return SetResultTime(params, rinttol(result));
  SetResultNumber(params, result);
}

// An empty place can mean a variable or a field that can't be resolved. Callers that care look at
// the kind of the argument too.
FieldPlace ArgField(const CommandParams& params) {
  const CommandArgument& argument = params.args[0];
  return argument.kind == CommandArgument::kField
             ? ResolveFieldToken(argument.field, StatementTable(params))
             : FieldPlace();
}

// Definitions of subtables carry the table number 0, which is why they must be sorted out before a
// number is used to find a TableState or to ask the server.
bool IsInSubtable(const FieldPlace& place) { return place && place.definition->number == 0; }

// A printed form adds up its own records, and those that they lead to. What its methods select
// themselves counts as anywhere.
bool HasPrintedTotals(const FieldPlace& place) {
  const PrintState& state = GetPrintState();
  // With no place, as for a variable, being in print is all that counts.
  if (!state.isPrinting || !place) return state.isPrinting;
  const int16_t table = place.definition->number;
  if (table != state.table && !LeadsToRecordOf(state.table, table)) return false;
  const auto known = static_cast<size_t>(table);
  // `selections` counts from 0 and tables from 1, so table 3 is compared with selections[2]. A
  // table beyond the end of the list has no entry to compare and counts as printed. If the entry
  // differs from otherSelections, a method has selected something itself, and the totals don't
  // apply.
  return known > state.selections.size() ||
         state.selections[known - 1] == StateOfTable(table)->otherSelections;
}

// A field has its type from the structure. A variable has the type of its present value, so
// SetResult can keep a time as a time in both cases.
uint8_t TypeOf(const TotalSource& source) {
  if (source.field) return GetTable(source.table).Field(source.field).type;
  TypedValue value{kZvUndefined};
  GetVariableByName(kProcessScope, source.variable, value);
  return value.type;
}

// Of the records that a form has printed so far.
template <AggregateKind kTotal, bool kIsAverage>
void FromPrintedRecords(CommandParams& params) {
  const PrintTotals& totals = GetPrintState().totals;
  TotalSource source;
  if (!ReadTotalSource(params, params.args[0], source)) return;
  double result = totals.GetAggregateValue(kTotal, source);
  // There is no total for averages: the sum is divided by the records printed so far, for instance
  // 120 over 4 records gives 30. Before the first record the divisor is 1, not 0.
  if (kIsAverage) result /= std::max(totals.CountRecords(), 1);
  SetResult(params, result, TypeOf(source));
}

// The three template arguments are the same calculation for the three sources: a function for
// subrecords, a request for the server and a kind of total for printing.
template <double (*kOfValues)(const std::vector<double>&), RequestCode kRequest,
          AggregateKind kTotal>
void FromSelection(CommandParams& params) {
  const FieldPlace place = ArgField(params);
  // Comes before the test for printing, so the fields of a subtable are calculated from the
  // current record even in a printed form.
  if (IsInSubtable(place)) {
    if (const auto values = SubrecordValues(params, place))
      SetResult(params, kOfValues(*values), place.definition.Field(place.field).type);
    return;
  }
  // A variable has no selection, so it goes to the printed totals whether or not a form is
  // printing.
  const bool namesVariable = params.args[0].kind != CommandArgument::kField;
  if (namesVariable || HasPrintedTotals(place))
    return FromPrintedRecords<kTotal, kRequest == req_average>(params);
  if (!place) return SetResultNumber(params, 0);
  const uint8_t type = place.definition.Field(place.field).type;
  if (!IsNumericField(type)) return;
  const std::optional<be80> result = AskServer(kRequest, place);
  if (!result) return;
  const int64_t whole = int64::FromExtended(*result);
  // A 64-bit result is kept whole only if the field is of that type, a real can't hold the number,
  // and the caller expects no type. Otherwise the extended result itself is converted, not
  // `whole`, so the fraction of an average survives.
  if (type != kInteger64Field || int64::FitsReal(whole) || params.result.type != kZvUndefined)
    return SetResult(params, x80tod(&*result), type);
  params.result.type = kZvInteger64;
  params.result.integer64 = whole;
}

// The server knows no squares, so the values of the selection come here. Nothing: see AskServer.
std::optional<std::vector<double>> SelectedValues(const FieldPlace& place) {
  constexpr int32_t kAll = 2'000'000'000;
  const int16_t table = place.definition->number;
  if (!IsSelected(table)) return std::nullopt;
  ACVCritArray arrays(table);
  arrays.AddValueEntry({}, table, place.field);
  // SelectionToArrays fills the arrays and returns how many values there are. The error has to be
  // checked before the elements are read, as the count alone doesn't tell of a failure.
  std::vector<double> values(static_cast<size_t>(arrays.SelectionToArrays(0, kAll)));
  if (DatabaseErrorValue() != 0) return std::nullopt;
  // Array elements are numbered from 1, those of the vector from 0.
  for (size_t i = 0; i < values.size(); ++i)
    values[i] = GetArrayElementAsReal(*arrays.GetEntryValue(0), static_cast<int32_t>(i + 1));

  const std::optional<TypedValue> loaded = LoadedValue(place);
  const auto records = loaded ? GetSelectionRecordNumbers(table, {}) : std::nullopt;
  // Values and record numbers are matched by position. If the two lists differ in length they
  // can't be paired, and the stored values are used as they came.
  if (!records || records->size() != values.size()) return values;
  const auto own = std::ranges::find(*records, StateOfTable(table)->record);
  // If the loaded record is fourth in the list, values[3] gets its value from memory. A loaded
  // record outside the selection changes nothing.
  if (own != records->end())
    values[static_cast<size_t>(own - records->begin())] = ValueToReal(*loaded);
  return values;
}

// Narrower than what FromSelection takes: fields of times and of 64-bit integers are refused here.
bool HasMoments(const FieldPlace& place) {
  const uint8_t type = place.definition.Field(place.field).type;
  return type == kRealField || type == kIntegerField || type == kLongintField;
}

Moments MomentsOfPrinted(const TotalSource& source) {
  const PrintTotals& totals = GetPrintState().totals;
  // The order has to follow the members of Moments: count, squares, distances.
  return {static_cast<double>(totals.CountRecords()),
          totals.GetAggregateValue(AggregateKind::kSumOfSquares, source),
          totals.GetSquaredDistances(source)};
}

template <double (*kOfMoments)(const Moments&)>
void FromMoments(CommandParams& params) {
  const FieldPlace place = ArgField(params);
  const bool isPrinting = HasPrintedTotals(place);
  // The type is checked for each field that was resolved, before its source is chosen, so a
  // printed field is refused like a selected one.
  if (place && !HasMoments(place))
    return RaiseError(params, IsInSubtable(place) ? kSubfieldNotNumericError : kNotNumericError);
  if (IsInSubtable(place) || (place && !isPrinting)) {
    const auto values =
        IsInSubtable(place) ? SubrecordValues(params, place) : SelectedValues(place);
    if (values) SetResultNumber(params, kOfMoments(MomentsOf(*values)));
    return;
  }
  TotalSource source;
  // What comes this far is a variable, a field that wasn't resolved, or a printed field. Outside
  // printing there are no totals, so the answer is 0.
  if (ReadTotalSource(params, params.args[0], source))
    SetResultNumber(params, isPrinting ? kOfMoments(MomentsOfPrinted(source)) : 0);
}

}  // namespace

void InstallStatisticsCommands() {
  RegisterCommand(kSumCommand, FromSelection<Sum, req_sum, AggregateKind::kSum>);
  // The average passes the sum as its kind of total; FromSelection tells it apart by req_average
  // and divides then.
  RegisterCommand(kAverageCommand, FromSelection<Average, req_average, AggregateKind::kSum>);
  RegisterCommand(kMaximumCommand, FromSelection<Maximum, req_max, AggregateKind::kMaximum>);
  RegisterCommand(kMinimumCommand, FromSelection<Minimum, req_min, AggregateKind::kMinimum>);
  RegisterCommand(kStandardDeviationCommand, FromMoments<Deviation>);
  RegisterCommand(kVarianceCommand, FromMoments<Variance>);
  RegisterCommand(kSumOfSquaresCommand, FromMoments<SumOfSquares>);
}

}  // namespace zv
