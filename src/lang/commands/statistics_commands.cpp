#include "lang/commands/statistics_commands.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "lang/commands/print_commands.h"
#include "lang/commands/subrecord_commands.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/values/field_value.h"
#include "net/link/language_host.h"
#include "net/link/request_link.h"
#include "net/protocol/result_codes.h"
#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "resources/lang/statistics_commands.h"

namespace zv {
namespace {

constexpr int16_t kSubfieldNotNumericError = 3;

// A field of a subtable: the values of the subrecords that are selected in the current record.
// Nothing: it isn't numeric, which has been reported.
std::optional<std::vector<double>> SubrecordValues(const CommandParams& params,
                                                   const FieldPlace& place) {
  if (!IsNumericField(place.definition.Field(place.field).type)) {
    RaiseError(params, kSubfieldNotNumericError);
    return std::nullopt;
  }
  std::vector<double> values;
  const SubtablePlace subtable = FindFieldInSubtables(place.definition);
  const Subrecords* subrecords = subtable.owner ? GetSubrecordsAt(subtable) : nullptr;
  if (!subrecords) return values;
  for (RecordBuffer* subrecord : subrecords->selection) {
    TypedValue value;
    GetRecordFieldValue(place.definition, subrecord, place.field, value);
    values.push_back(ValueToReal(value));
  }
  return values;
}

double Sum(const std::vector<double>& values) {
  double sum = 0;
  for (const double value : values) sum += value;
  return sum;
}
double Average(const std::vector<double>& values) {
  return values.empty() ? 0 : Sum(values) / static_cast<double>(values.size());
}
double Maximum(const std::vector<double>& values) {
  return values.empty() ? -1e50 : *std::ranges::max_element(values);
}
double Minimum(const std::vector<double>& values) {
  return values.empty() ? 1e50 : *std::ranges::min_element(values);
}

// What is known of values that nobody keeps one by one.
struct Moments {
  double count = 0, sum = 0, squares = 0;
};
Moments MomentsOf(const std::vector<double>& values) {
  Moments of{static_cast<double>(values.size()), Sum(values)};
  for (const double value : values) of.squares += value * value;
  return of;
}
double SumOfSquares(const Moments& of) { return of.squares; }
// Rounding must not make that of equal values negative.
double SquaredDistances(const Moments& of) {
  const double sum = of.squares - of.sum * of.sum / of.count;
  return sum < 0 ? 0 : sum;
}
double Variance(const Moments& of) { return SquaredDistances(of) / (of.count - 1); }
double Deviation(const Moments& of) { return std::sqrt(Variance(of)); }

// Of the selection, by the server.
double AskServer(RequestCode request, const FieldPlace& place) {
  const int16_t table = place.definition->number;
  const TableState* state = StateOfTable(table);
  const bool isLoaded = state && state->isLoaded && state->buffer;
  TypedValue value{kZvReal};
  if (isLoaded) GetRecordFieldValue(place.definition, state->buffer.get(), place.field, value);
  uint8_t extended[10];
  ZvExtendedFromReal(extended, isLoaded ? ValueToReal(value) : 0);
  ByteWriter body;
  body.U16(static_cast<uint16_t>(place.field));
  body.U16(static_cast<uint16_t>(table));
  body.Bytes(extended, sizeof extended);
  body.U32(static_cast<uint32_t>(isLoaded ? std::max(state->record, kNoRecord) : kNoRecord));
  const ServerReply reply = sendxrequest(request, body.View());
  if (reply.Error() == ServerResult::kNotAllowed) gLanguageHost.ReportErrorCode(reply.Error());
  ByteReader reader = reply.Reader();
  const std::string_view result = reader.Bytes(10);
  return reader.Ok() ? ZvRealFromExtended(reinterpret_cast<const uint8_t*>(result.data())) : 0;
}

// A time stays one, unless a number is expected.
void SetResult(CommandParams& params, double result, uint8_t fieldType) {
  if (fieldType == kTimeField && params.result.type == kZvUndefined)
    return SetResultTime(params, rinttol(result));
  SetResultNumber(params, result);
}

FieldPlace ArgField(const CommandParams& params) {
  const CommandArgument& argument = params.args[0];
  return argument.kind == CommandArgument::kField
             ? ResolveFieldToken(argument.field, StatementTable(params))
             : FieldPlace();
}

bool IsInSubtable(const FieldPlace& place) { return place && place.definition->number == 0; }

uint8_t TypeOf(const TotalSource& source) {
  if (source.field) return GetTable(source.table).Field(source.field).type;
  TypedValue value{kZvUndefined};
  GetVariableByName(kProcessScope, source.variable, value);
  return value.type;
}

// Of the records that a form has printed so far.
template <AggregateKind kTotal, bool kIsAverage>
void FromPrintedRecords(CommandParams& params) {
  const PrintState& print = GetPrintState();
  TotalSource source;
  if (!ReadTotalSource(params, params.args[0], source)) return SetResultNumber(params, 0);
  double result = print.totals.GetAggregateValue(kTotal, source);
  if (kIsAverage) result = print.recordCount > 0 ? result / print.recordCount : 0;
  SetResult(params, result, TypeOf(source));
}

template <double (*kOfValues)(const std::vector<double>&), RequestCode kRequest,
          AggregateKind kTotal>
void FromSelection(CommandParams& params) {
  const FieldPlace place = ArgField(params);
  if (IsInSubtable(place)) {
    if (const auto values = SubrecordValues(params, place))
      SetResult(params, kOfValues(*values), place.definition.Field(place.field).type);
    return;
  }
  const bool namesVariable = params.args[0].kind != CommandArgument::kField;
  if (namesVariable || GetPrintState().isPrinting)
    return FromPrintedRecords<kTotal, kRequest == req_average>(params);
  if (!place) return SetResultNumber(params, 0);
  const uint8_t type = place.definition.Field(place.field).type;
  if (IsNumericField(type)) SetResult(params, AskServer(kRequest, place), type);
}

// Of whole selections nobody keeps the squares, but for what is being printed.
template <double (*kOfMoments)(const Moments&)>
void FromMoments(CommandParams& params) {
  SetResultNumber(params, 0);
  if (const FieldPlace place = ArgField(params); IsInSubtable(place)) {
    if (const auto values = SubrecordValues(params, place))
      SetResultNumber(params, kOfMoments(MomentsOf(*values)));
    return;
  }
  TotalSource source;
  if (!ReadTotalSource(params, params.args[0], source)) return;
  const PrintState& print = GetPrintState();
  if (!print.isPrinting) return;
  const auto total = [&](AggregateKind kind) {
    return print.totals.GetAggregateValue(kind, source);
  };
  SetResultNumber(params,
                  kOfMoments({static_cast<double>(print.recordCount), total(AggregateKind::kSum),
                              total(AggregateKind::kSumOfSquares)}));
}

}  // namespace

void InstallStatisticsCommands() {
  RegisterCommand(kSumCommand, FromSelection<Sum, req_sum, AggregateKind::kSum>);
  RegisterCommand(kAverageCommand, FromSelection<Average, req_average, AggregateKind::kSum>);
  RegisterCommand(kMaximumCommand, FromSelection<Maximum, req_max, AggregateKind::kMaximum>);
  RegisterCommand(kMinimumCommand, FromSelection<Minimum, req_min, AggregateKind::kMinimum>);
  RegisterCommand(kStandardDeviationCommand, FromMoments<Deviation>);
  RegisterCommand(kVarianceCommand, FromMoments<Variance>);
  RegisterCommand(kSumOfSquaresCommand, FromMoments<SumOfSquares>);
}

}  // namespace zv
