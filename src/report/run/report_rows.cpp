#include "report/run/report_rows.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/field_arrays.h"
#include "data/records/form_settings.h"
#include "data/records/formula_records.h"
#include "data/records/selection.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/interpreter_errors.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

constexpr int32_t kRowsAtOnce = 4096;

TypedValue NoValue() {
  TypedValue value;
  MakeUndefined(value);
  return value;
}

}  // namespace

ReportRows::ReportRows(TableState& state, const std::vector<QRSource>& sources, int32_t most)
    : fState(state), fMost(most), fColumns(sources.size()) {
  for (size_t i = 0; i < sources.size(); ++i) Plan(fColumns[i], sources[i]);
  if (fNeedsRecords) PrepareRecords(sources);
}

ReportRows::~ReportRows() {
  if (!fNeedsRecords) return;
  UnloadCurrentRecord(fState.table);
  fWindows.reset();
  fLoads.reset();
  if (fHasPushed) PopCurrentRecord(fState.table);
  fState.position = fPositionBefore;
}

void ReportRows::Plan(Column& column, const QRSource& source) {
  column.value = NoValue();
  if (!source || source->IsLost()) return;
  if (source->GetKind() != CQR_Data_Ref::kField) {
    column.way = kByFormula;
    column.formula = gLanguageHost.PrepareFormula(fState.table, source->GetTokens());
    fNeedsRecords = true;
    return;
  }
  column.place = source->GetField();
  if (!HasExactArray(column.place.definition.Field(column.place.field).type)) {
    column.way = kFromRecord;
    fNeedsRecords = true;
    return;
  }
  column.way = kFromArray;
  column.entry = static_cast<int32_t>(fFields.size());
  fFields.push_back(column.place);
}

// Formulas of the table's own fields need no more than these.
void ReportRows::PrepareRecords(const std::vector<QRSource>& sources) {
  FormulaNeeds needs{.areAll = true};
  for (size_t i = 0; i < sources.size(); ++i) {
    if (fColumns[i].way == kFromRecord) needs.areAll = false;
    if (fColumns[i].way == kByFormula)
      needs.Add(gLanguageHost.NeedsOfFormula(fState.table, sources[i]->GetTokens()));
  }

  fPositionBefore = fState.position;
  fHasPushed = fState.isLoaded && PushCurrentRecord(fState.table);
  fLoads.emplace(fState);
  if (FormulaRecords::MayReadColumns(fState.table, needs))
    fStandIns.emplace(fState, std::move(needs.fields));
  else
    fWindows.emplace(GetTable(fState.table), FollowRelations{.manyToOne = true});
}

bool ReportRows::Fetch() {
  fRow = 0;
  fRows = std::min(kRowsAtOnce, Count() - fPosition);
  if (fFields.empty()) return true;
  fArrays.emplace(fState.table, ACVCritArray::kOnlyReads);
  for (const FieldPlace& place : fFields)
    fArrays->AddValueEntry({}, place.definition->number, place.field);
  fArrays->SelectionToArrays(fPosition, fPosition + fRows - 1);
  fHasFailed = DatabaseErrorValue() != 0;
  return !fHasFailed;
}

bool ReportRows::MakeRecordCurrent() {
  const std::optional<int32_t> record = GetSelectedRecordNumber(fPosition, fState.table);
  if (fStandIns && record) {
    fHasFailed = !fStandIns->MakeCurrent(fPosition, *record);
    return !fHasFailed;
  }
  Load(record);
  return !fHasFailed;
}

// Methods find it in its place, and come back there with the selection.
void ReportRows::Load(std::optional<int32_t> record) {
  DatabaseErrorValue() = 0;
  LoadRecord(record, fState.table, {.manyToOne = true});
  if (IsStandIn(fState)) UnloadCurrentRecord(fState.table);  // others have deleted it
  if (fWindows) fWindows->ShowEntered();
  fState.position = fPosition;
  fHasFailed |= DatabaseErrorValue() != 0;
}

void ReportRows::ReadValue(Column& column) {
  switch (column.way) {
    case kFromArray:
      ReadFieldInArray(*fArrays->GetEntryValue(column.entry), fRow,
                       column.place.definition.Field(column.place.field).type, column.value);
      break;
    case kFromRecord:
      GetRecordFieldValue(column.place.definition, GetCurrentRecordBuffer(column.place.definition),
                          column.place.field, column.value);
      break;
    case kByFormula: WorkOut(column); break;
    case kNowhere: column.value = NoValue();
  }
}

// One message is enough for all records. When the user goes on behind it, each of them has its own
// value.
void ReportRows::WorkOut(Column& column) {
  const int32_t shownBefore = CountShownErrors(), record = fState.record;
  column.result = OwnedValue();
  {
    const StQuietErrors quiet(
        fIsErrorTold, fGoesOnAfterErrors ? QuietLineError::kIsPassed : QuietLineError::kEndsMethod);
    column.formula(fState.record, column.result);
  }
  const int16_t error = std::exchange(PendingRuntimeError(), int16_t{0});
  const bool isShown = CountShownErrors() != shownBefore;
  fIsErrorTold |= error != 0 || isShown;
  fGoesOnAfterErrors |= error == 0 && isShown;
  fHasFailed |= error != 0 && (isShown || EndsAllMethods(error));
  if (error != 0) column.result = OwnedValue();
  CopyValue(column.result, column.value);
  // The next columns belong to the same record, whatever a method has loaded.
  if (!fWindows || fState.record == record || fHasFailed) return;
  Load(record);
  fState.position = fPosition - 1;  // Next has gone on already
}

bool ReportRows::Next() {
  while (!fHasFailed) {
    if (fRow >= fRows && (fPosition >= Count() || !Fetch())) return false;
    if (fNeedsRecords && !MakeRecordCurrent()) return false;
    ++fRow;
    ++fPosition;
    if (fNeedsRecords ? !fState.isLoaded : fArrays && fArrays->IsGone(fRow)) continue;
    for (Column& column : fColumns) ReadValue(column);
    return !fHasFailed;
  }
  return false;
}

}  // namespace zv
