/*
 * Works out which totals the methods of a form ask for and keeps them up to date while its records
 * are printed. CollectFormTotals reads the tokens of the methods and fills two lists, of
 * aggregates and of subtotals. For a record, BeginRecord counts the fields, then the methods run,
 * then EndRecord counts the variables; AccumulateSubtotals does the same for the groups. The
 * getters look a source up in these lists and give 0 if it isn't there.
 */
#include "forms/print/print_totals.h"

#include <algorithm>
#include <initializer_list>

#include "data/records/form_settings.h"
#include "data/structure/tables.h"
#include "forms/print/printing_context.h"
#include "lang/interp/process/variable_table.h"
#include "lang/tokens/token_stream.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// Far beyond ordinary amounts, so that the first number replaces them: the smaller of 1e50 and 7
// is 7. GetAggregateValue also reads them as the sign that no number has come yet.
constexpr double kNoMinimum = 1e50, kNoMaximum = -1e50;

double BeginningOf(AggregateKind kind) {
  switch (kind) {
    case AggregateKind::kMinimum: return kNoMinimum;
    case AggregateKind::kMaximum: return kNoMaximum;
    default: return 0;
  }
}

// By the number of the command.
struct Wish {
  int16_t command;
  std::initializer_list<AggregateKind> aggregates;
  bool subtotal = false, breaks = false;
};
// Commands 26 to 28 need the squares because the distances from the average are kept in that
// aggregate. The source of 97 goes to the subtotals instead. 5 and 6 only turn the breaks on,
// whatever follows them.
const Wish kWishes[] = {
    {1, {AggregateKind::kSum}},
    {2, {AggregateKind::kSum}},
    {3, {AggregateKind::kMaximum}},
    {4, {AggregateKind::kMinimum}},
    {26, {AggregateKind::kSum, AggregateKind::kSumOfSquares}},
    {27, {AggregateKind::kSum, AggregateKind::kSumOfSquares}},
    {28, {AggregateKind::kSumOfSquares}},
    {97, {}, true, true},
    {5, {}, false, true},
    {6, {}, false, true},
};

const Wish* FindWish(const TokenRecord& token) {
  if (token.kind != kCommandToken) return nullptr;
  const auto found = std::ranges::find(kWishes, token.number, &Wish::command);
  return found == std::end(kWishes) ? nullptr : found;
}

bool IsNumeric(const TotalSource& source) {
  const TableDefinition table = GetTable(source.table);
  return table && source.field >= 1 && source.field <= table.FieldCount() &&
         IsNumericField(table.Field(source.field).type);
}

// False: there is no record, or the variable holds no number.
bool ReadNumber(const TotalSource& source, double& number) {
  // Starts undefined, so that a read that sets nothing ends in the default case. `number` is then
  // left alone, and the callers, who set it to 0 beforehand, go on with that.
  TypedValue value;
  MakeUndefined(value);
  if (source.field) {
    const TableDefinition table = GetTable(source.table);
    RecordBuffer* buffer = table ? GetCurrentRecordBuffer(table) : nullptr;
    if (!buffer) return false;
    GetRecordFieldValue(table, buffer, source.field, value);
  } else {
    GetVariableByName(kProcessScope, source.variable, value);
  }
  switch (value.type) {
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64:
    case kZvTime: number = ValueToReal(value); return true;
    default: return false;
  }
}

}  // namespace

bool IsNumericField(uint8_t type) {
  return type == kRealField || type == kIntegerField || type == kLongintField ||
         type == kTimeField || type == kInteger64Field;
}

// The table counts for variables too, so it must be the same on both sides; ScanLine leaves it 0.
bool TotalSource::operator==(const TotalSource& other) const {
  return field == other.field && table == other.table &&
         CompareKeyStringsNumeric(variable, other.variable) == kTextsEqual;
}

void PrintTotals::CollectFormTotals(VPrintingFormContext& form) {
  ResetAggregateTable();
  ResetSubtotalTable();
  const int16_t table = form.GetTableNumber();
  FormRecord entry;
  if (form.GetFormProperties(entry)) ScanMethod(entry.methodId, table);
  ScanMethod(form.GetTable()->methodId, table);
  form.ForEachObject([&](VFormObject& object) {
    ScanMethod(object.GetMethodId(), table);
    return false;
  });
}

void PrintTotals::ScanMethod(int16_t id, int16_t table) {
  const Counted<MethodCode> code = id ? LoadMethodCode(id).code : Counted<MethodCode>();
  if (!code) return;
  for (const OwnedHandle& line : code->lines) ScanLine(line.get(), table);
}

// A command, "(" and a field or variable.
void PrintTotals::ScanLine(Handle line, int16_t table) {
  int32_t offset = 0;
  TokenRecord token;
  // There is no step here, because each round reads on by itself and leaves a token that is still
  // to be looked up. So a command right behind another one is found as well.
  for (ReadNextToken(line, token, offset); token.kind != kEndOfLine;) {
    const Wish* wish = FindWish(token);
    ReadNextToken(line, token, offset);
    if (!wish) continue;
    fUsesBreaks |= wish->breaks;
    if (token.kind != kOpenParenthesis) continue;
    ReadNextToken(line, token, offset);
    TotalSource source;
    if (token.kind == kProcessVariable) {
      source.variable = token.text;
    } else if (token.kind == kFieldToken) {
      source = {token.field.field, token.field.table ? token.field.table : table, {}};
      if (!IsNumeric(source)) continue;
    } else {
      continue;
    }
    for (const AggregateKind kind : wish->aggregates) Add(kind, source);
    if (wish->subtotal) AddSubtotal(source);
  }
}

void PrintTotals::Add(AggregateKind kind, const TotalSource& source) {
  const bool isThere = std::ranges::any_of(fAggregates, [&](const Aggregate& known) {
    return known.kind == kind && known.source == source;
  });
  if (!isThere) fAggregates.push_back({kind, source, BeginningOf(kind)});
}

void PrintTotals::AddAggregates(const TotalSource& source) {
  for (const AggregateKind kind : {AggregateKind::kSum, AggregateKind::kSumOfSquares,
                                   AggregateKind::kMinimum, AggregateKind::kMaximum})
    Add(kind, source);
}

void PrintTotals::AddSubtotal(const TotalSource& source) {
  fUsesBreaks = true;
  if (std::ranges::find(fSubtotals, source, &Subtotal::source) == fSubtotals.end())
    fSubtotals.push_back({source});
}

// The distances are added one by one: squares of large numbers would differ by rounding alone.
void PrintTotals::Aggregate::AddSquare(double number) {
  value += number * number;
  // With 2 and then 4, the average goes from 2 to 3 and the distances from 0 to 2 * (4 - 3) = 2.
  // The second factor needs the new average, so the order of these lines matters.
  const double distance = number - average;
  average += distance / ++count;
  distances += distance * (number - average);
}

void PrintTotals::Aggregate::AddCurrent() {
  double number = 0;
  // Without a number, a sum stays as it is, but the squares count a 0, which pulls their average
  // down. Minimum and maximum leave it out, or a missing value would make 0 the smallest of 3 and
  // 5.
  const bool hasNumber = ReadNumber(source, number);
  switch (kind) {
    case AggregateKind::kSum: value += number; break;
    case AggregateKind::kSumOfSquares: AddSquare(number); break;
    case AggregateKind::kMinimum:
      if (hasNumber) value = std::min<long double>(value, number);
      break;
    case AggregateKind::kMaximum:
      if (hasNumber) value = std::max<long double>(value, number);
      break;
  }
}

void PrintTotals::BeginRecord() {
  ++fRecordCount;
  fIsInRecord = true;
  for (Aggregate& aggregate : fAggregates)
    if (!aggregate.source.IsVariable()) aggregate.AddCurrent();
}

void PrintTotals::EndRecord() {
  fIsInRecord = false;
  for (Aggregate& aggregate : fAggregates)
    if (aggregate.source.IsVariable()) aggregate.AddCurrent();
}

void PrintTotals::AccumulateSubtotals(int firstLevel, int levels) {
  // `values` ends at kMostLevels. With firstLevel 2 and levels 3, levels 2 and 3 are left with
  // this record's number alone, while 0 and 1 go on adding.
  levels = std::min(levels, kMostLevels);
  for (Subtotal& subtotal : fSubtotals) {
    for (int level = firstLevel; level <= levels; ++level) subtotal.values[level] = 0;
    double number = 0;
    ReadNumber(subtotal.source, number);
    for (int level = 0; level <= levels; ++level) subtotal.values[level] += number;
  }
}

std::optional<PrintTotals::Aggregate> PrintTotals::Find(AggregateKind kind,
                                                        const TotalSource& source) const {
  for (const Aggregate& aggregate : fAggregates) {
    if (aggregate.kind != kind || !(aggregate.source == source)) continue;
    Aggregate found = aggregate;
    // Counts into the copy, so that asking twice changes nothing: with 10 stored and 5 in the
    // variable, both answers are 15, and EndRecord still adds the final value once.
    if (fIsInRecord && source.IsVariable()) found.AddCurrent();
    return found;
  }
  return {};
}

double PrintTotals::GetAggregateValue(AggregateKind kind, const TotalSource& source) const {
  const auto aggregate = Find(kind, source);
  // A minimum or maximum that has met no number comes out as 0, not as its starting value.
  return !aggregate || aggregate->value == BeginningOf(kind)
             ? 0
             : static_cast<double>(aggregate->value);
}

double PrintTotals::GetSquaredDistances(const TotalSource& source) const {
  const auto aggregate = Find(AggregateKind::kSumOfSquares, source);
  return aggregate ? aggregate->distances : 0;
}

double PrintTotals::GetSubtotalValue(const TotalSource& source, int level) const {
  const auto found = std::ranges::find(fSubtotals, source, &Subtotal::source);
  // A level outside 0 to 20 gives 0 instead of reading beyond `values`.
  const bool isThere = found != fSubtotals.end() && level >= 0 && level <= kMostLevels;
  return isThere ? static_cast<double>(found->values[static_cast<size_t>(level)]) : 0;
}

PrintState& GetPrintState() {
  static PerRequest<PrintState> state;
  return *state;
}

}  // namespace zv
