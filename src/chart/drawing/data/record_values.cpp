/*
 * Turns the records of a selection, or a whole array, into lists of chart values. Fields are
 * loaded together into arrays and converted by type; series without a field are then evaluated
 * record by record, with lists as long as that of the categories. Formulas are checked before a
 * record is made current for them, and the current record is put back when the walk ends. The
 * caller's chart data changes only after both steps have succeeded.
 */
#include "chart/drawing/data/record_values.h"

#include "data/records/current_record.h"
#include "data/records/formula_records.h"
#include "data/records/lists_behind.h"
#include "data/records/named_selections.h"
#include "data/records/selection_arrays.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/run/record_formula.h"
#include "lang/interp/run/waiting_method.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_check.h"
#include "lang/values/array_type.h"
#include "lang/values/array_value.h"
#include "lang/values/value_kinds.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "toolbox/core/int64.h"

namespace zv {
namespace {

// 64-bit integers become reals, which hold whole numbers exactly only up to 2^53; ReadFieldValues
// therefore asks for texts where such numbers are names. Types not listed here become texts.
int16_t ValueTypeOfArray(uint8_t type) {
  switch (type) {
    case kZvRealArray:
    case kZvInteger64Array: return kRealValues;
    case kZvIntegerArray: return kIntegerValues;
    case kZvLongintArray: return kLongintValues;
    case kZvDateArray: return kDateValues;
    case kZvBooleanArray: return kBooleanValues;
    case kZvTimeArray: return kTimeValues;
    default: return kTextValues;
  }
}

ChartValueList ValuesOfType(int16_t type, const TypedValue& array) {
  // A negative size counts as an empty array.
  const auto count = static_cast<size_t>(std::max(GetArraySize(array), 0));
  ChartValueList values(type, count);
  for (size_t i = 0; i < count; ++i) {
    // Array elements count from 1, places in the list from 0.
    const auto element = static_cast<int32_t>(i + 1);
    if (type == kTextValues) {
      PStr<255> text;
      // ValueTypeOfArray gives reals for this array type, so this happens only when
      // ReadFieldValues chooses texts itself.
      if (array.type == kZvInteger64Array)
        text = int64::ToText(ElementAt<int64_t>(array, element));
      else
        GetTextArrayElement(array, element, text);
      values.Set(i, std::string(text.View()));
    } else if (type == kDateValues) {
      DateRecord date{};
      GetDateArrayElement(array, element, date);
      values.Set(i, date);
    } else if (type == kBooleanValues) {
      values.Set(i, GetBooleanArrayElement(array, element) ? 1.0 : 0.0);
    } else {
      values.Set(i, GetArrayElementAsReal(array, element));
    }
  }
  return values;
}

// One formula over all records; the first value tells the type.
class SeriesFormula {
 public:
  // Each step runs only if the one before succeeded. Otherwise there is no RecordFormula, so
  // IsSound has to be asked before Take.
  SeriesFormula(const ChartSeries& series, int16_t table) : fTokens(NewHandle(0)), fTable(table) {
    fIsSound =
        fTokens &&
        TokenizeLine(GetTable(table), fTokens.get(), series.formula, TextEscapes::kRead) &&
        CheckFormulaTokens(fTokens.get(), Assignments::kRefused, series.origin) == kSoundFormula;
    if (fIsSound) fFormula = std::make_unique<RecordFormula>(table, fTokens.get());
  }
  bool IsSound() const { return fIsSound; }
  FormulaNeeds Needs() const { return gLanguageHost.NeedsOfFormula(fTable, fTokens.get()); }

  // Stores the formula's value for the record that is current now. Index 0 has to come first, as
  // it creates the list: a date makes a list of dates, any number a list of reals. A later value
  // of the other sort gives false, such as a number in record 2 after a date in record 1.
  bool Take(ChartValueList& values, size_t index, size_t count) const {
    const OwnedValue value = fFormula->Evaluate({.table = fTable});
    if (PendingRuntimeError()) return false;
    const bool isDate = value.type == kZvDate;
    if (!isDate && !IsAnyNumber(value.type)) return false;
    if (index == 0) values = ChartValueList(isDate ? kDateValues : kRealValues, count);
    if (isDate != values.HasDates()) return false;
    isDate ? values.Set(index, value.date) : values.Set(index, ValueToReal(value));
    return true;
  }

 private:
  // Declared before fFormula, so the tokens are released after the formula that was built on them.
  OwnedHandle fTokens;
  const int16_t fTable;
  bool fIsSound = false;
  std::unique_ptr<RecordFormula> fFormula;
};

// The current record of the table is afterwards as it was: often there is none.
class RecordKept {
 public:
  // Members are set in the order of their declaration: fTable has to precede fIsKept, whose push
  // uses it.
  explicit RecordKept(TableState& state)
      : fTable(state.table), fWasLoaded(state.isLoaded), fIsKept(PushCurrentRecord(fTable)) {}
  // A pushed record is popped. If none was loaded before, whatever the walk left loaded is
  // unloaded. If one was loaded but couldn't be pushed, nothing is done here, and HasFailed makes
  // the caller stop before it moves to another record.
  ~RecordKept() {
    if (fIsKept)
      PopCurrentRecord(fTable);
    else if (!fWasLoaded)
      UnloadCurrentRecord(fTable);
  }
  // A copy would pop the same record a second time.
  RecordKept(const RecordKept&) = delete;
  RecordKept& operator=(const RecordKept&) = delete;
  bool HasFailed() const { return fWasLoaded && !fIsKept; }

 private:
  const int16_t fTable;
  const bool fWasLoaded, fIsKept;
};

// Fills the values of all series in one walk over the selection. Without records Take isn't
// called, and the series keep the values they came with.
ChartError EvaluateSeries(int16_t table, std::vector<ChartSeries*> series, size_t count) {
  std::vector<SeriesFormula> formulas;
  FormulaNeeds needs{.areAll = true};
  for (const ChartSeries* one : series) {
    formulas.emplace_back(*one, table);
    if (!formulas.back().IsSound()) return kWrongValueForChart;
    needs.Add(formulas.back().Needs());
  }
  if (FormulaRecords::TableOutOfReach(table, needs, !IsMethodAtWork())) return kWrongValueForChart;
  if (!FormulaRecords::AreOpen(needs)) return static_cast<ChartError>(kAccessRefusedError);
  TableState* state = StateOfTable(table);
  const auto records = GetSelectionRecordNumbers(table, {});
  if (!state || !records) return kNoMemoryForChart;
  // Declared before `selection` and `shown`, so it is destroyed after them and puts the record
  // back last.
  const RecordKept kept(*state);
  if (kept.HasFailed()) return kNoMemoryForChart;
  std::optional<WalkedSelection> selection;
  if (!needs.areAll) selection.emplace(*state);
  // PopCodeDescriptor has to follow, so the loop ends through `isGood` and not by a return.
  PushExpressionDescriptor();
  FormulaRecords shown(*state, needs);
  bool isGood = true;
  // The count comes from the categories, read earlier; the smaller number keeps both the records
  // and the lists within bounds.
  for (size_t i = 0; isGood && i < std::min(count, records->size()); ++i) {
    isGood = shown.MakeCurrent(*records, static_cast<int32_t>(i));
    for (size_t one = 0; isGood && one < series.size(); ++one)
      isGood = formulas[one].Take(series[one]->values, i, count);
  }
  PopCodeDescriptor();
  return isGood ? kChartOk : kWrongValueForChart;
}

}  // namespace

ChartValueList ValuesOfArray(const TypedValue& array) {
  return ValuesOfType(ValueTypeOfArray(array.type), array);
}

// The lists come in the order of `fields`. Refused access or a database error leaves `values` as
// it was; a missing array ends the loop with the list partly filled.
ChartError ReadFieldValues(int16_t table, const std::vector<int16_t>& fields, size_t names,
                           std::vector<ChartValueList>& values) {
  constexpr int32_t kAll = 2'000'000'000;
  if (!MayAccessRecords(table, RecordAccess::kLoad))
    return static_cast<ChartError>(kAccessRefusedError);
  ACVCritArray arrays(table, ACVCritArray::kOnlyReads);
  for (const int16_t field : fields) arrays.AddValueEntry({}, 0, field);
  arrays.SelectionToArrays(0, kAll, ACVCritArray::kSilent);
  if (const int16_t error = DatabaseErrorValue()) return static_cast<ChartError>(error);
  const TableDefinition definition = GetTable(table);
  values.clear();
  for (size_t i = 0; i < fields.size(); ++i) {
    const TypedValue* array = arrays.GetEntryValue(static_cast<int32_t>(i));
    if (!array || !IsArrayType(array->type)) return kNoMemoryForChart;
    // The arrays of times have whole numbers.
    const bool areTimes =
        definition.HasField(fields[i]) && definition.Field(fields[i]).type == kTimeValues;
    // Long codes that only their last digits tell apart stay apart as texts.
    const bool areCodes = i < names && array->type == kZvInteger64Array;
    // With `names` 1, 64-bit integers in the first field become texts, but in the second field
    // they become reals, so that they can be summed.
    const int16_t type = areTimes   ? int16_t{kTimeValues}
                         : areCodes ? int16_t{kTextValues}
                                    : ValueTypeOfArray(array->type);
    values.push_back(ValuesOfType(type, *array));
  }
  return kChartOk;
}

// The categories' field goes first, then the fields of the series in order. With categories from
// field 2 and series from field 5, a formula and field 7, the fields are 2, 5, 7: values[1] goes
// to the first series, values[2] to the third, and the second waits for EvaluateSeries.
ChartError ReadCategoriesAndSeries(int16_t table, int16_t categories,
                                   std::vector<ChartSeries> series, ChartData& data) {
  std::vector<int16_t> fields = {categories};
  for (const ChartSeries& one : series)
    if (one.field > 0) fields.push_back(one.field);
  std::vector<ChartValueList> values;
  if (const ChartError error = ReadFieldValues(table, fields, 1, values)) return error;
  std::vector<ChartSeries*> formulas;
  size_t next = 1;
  for (ChartSeries& one : series) {
    if (one.field > 0) {
      one.values = std::move(values[next++]);
    } else {
      // These pointers go into `series`, which must not grow or shrink until the formulas are
      // evaluated.
      formulas.push_back(&one);
    }
  }
  // The count is taken from values[0] before that list is moved away below.
  if (!formulas.empty())
    if (const ChartError error = EvaluateSeries(table, formulas, values[0].Count())) return error;
  data.categories = std::move(values[0]);
  data.series = std::move(series);
  return kChartOk;
}

}  // namespace zv
