#include "lang/commands/statistics_commands.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "lang/commands/subrecord_commands.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/values/field_value.h"
#include "net/link/request_link.h"
#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "resources/lang/statistics_commands.h"

namespace zv {
namespace {

constexpr int16_t kNotNumericError = 2, kSubfieldNotNumericError = 3;

bool IsNumericField(uint8_t type) {
  return type == kRealField || type == kIntegerField || type == kLongintField ||
         type == kTimeField || type == kInteger64Field;
}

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
double SumOfSquares(const std::vector<double>& values) {
  double sum = 0;
  for (const double value : values) sum += value * value;
  return sum;
}
// Rounding must not make that of equal values negative.
double Variance(const std::vector<double>& values) {
  const auto count = static_cast<double>(values.size());
  const double sum = Sum(values);
  const double variance = (count * SumOfSquares(values) - sum * sum) / (count * (count - 1));
  return variance < 0 ? 0 : variance;
}
double Deviation(const std::vector<double>& values) { return std::sqrt(Variance(values)); }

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

using Statistic = double (*)(const std::vector<double>&);

FieldPlace ArgField(const CommandParams& params) {
  const CommandArgument& argument = params.args[0];
  return argument.kind == CommandArgument::kField
             ? ResolveFieldToken(argument.field, StatementTable(params))
             : FieldPlace();
}

template <Statistic kOfValues, RequestCode kRequest>
void FromSelection(CommandParams& params) {
  const FieldPlace place = ArgField(params);
  if (!place) return SetResultNumber(params, 0);
  const uint8_t type = place.definition.Field(place.field).type;
  if (place.definition->number != 0)
    return IsNumericField(type) ? SetResult(params, AskServer(kRequest, place), type) : void();
  if (const auto values = SubrecordValues(params, place))
    SetResult(params, kOfValues(*values), type);
}

// Of whole selections nobody keeps the squares, but for what is being printed.
template <Statistic kOfValues>
void FromSubrecords(CommandParams& params) {
  SetResultNumber(params, 0);
  const FieldPlace place = ArgField(params);
  if (!place) return;
  const uint8_t type = place.definition.Field(place.field).type;
  if (place.definition->number != 0) {
    if (!IsNumericField(type)) RaiseError(params, kNotNumericError);
    return;
  }
  if (const auto values = SubrecordValues(params, place))
    SetResultNumber(params, kOfValues(*values));
}

}  // namespace

void InstallStatisticsCommands() {
  RegisterCommand(kSumCommand, FromSelection<Sum, req_sum>);
  RegisterCommand(kAverageCommand, FromSelection<Average, req_average>);
  RegisterCommand(kMaximumCommand, FromSelection<Maximum, req_max>);
  RegisterCommand(kMinimumCommand, FromSelection<Minimum, req_min>);
  RegisterCommand(kStandardDeviationCommand, FromSubrecords<Deviation>);
  RegisterCommand(kVarianceCommand, FromSubrecords<Variance>);
  RegisterCommand(kSumOfSquaresCommand, FromSubrecords<SumOfSquares>);
}

}  // namespace zv
