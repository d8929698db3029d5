#include "report/run/report_rows.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/field_arrays.h"
#include "data/records/form_settings.h"
#include "data/records/formula_records.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/selection.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/interpreter_errors.h"
#include "net/link/process_status.h"
#include "report/run/report_lines.h"

namespace zv {
namespace {

constexpr int32_t kRowsAtOnce = 4096;

TypedValue NoValue() {
  TypedValue value;
  MakeUndefined(value);
  return value;
}

// Another number: a method has put other records in hand, or none.
int32_t CountRecordChanges() {
  int32_t count = 0;
  for (const auto& state : gRecordHost.Current().tables) count += state->changeCount;
  return count;
}

}  // namespace

ReportRows::ReportRows(TableState& state, const std::vector<QRSource>& sources, int32_t most)
    : fState(state), fMost(most), fColumns(sources.size()) {
  for (size_t i = 0; i < sources.size(); ++i) Plan(fColumns[i], sources[i]);
  if (fNeedsRecords) PrepareRecords(sources);
  // What couldn't be kept, or brought back before, would pass for an error of the first formula.
  fHasFailed = PendingRuntimeError() != 0;
  for (Column& column : fColumns) {
    if (column.way != kFromArray) continue;
    column.entry = static_cast<int32_t>(fFields.size());
    fFields.push_back(column.place);
  }
}

ReportRows::~ReportRows() {
  if (!fNeedsRecords) return;
  UnloadCurrentRecord(fState.table);
  fSelection.reset();
  fWindows.reset();
  fInHand.reset();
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
  const bool hasArray = HasExactArray(column.place.definition.Field(column.place.field).type);
  column.way = hasArray ? kFromArray : kFromRecord;
  fNeedsRecords |= !hasArray;
}

// Formulas of the table's own fields need no more than these. Its plain columns come from the same
// records, or somebody's change could stand in one column and not in the next.
void ReportRows::PrepareRecords(const std::vector<QRSource>& sources) {
  FormulaNeeds needs{.areAll = true};
  for (size_t i = 0; i < sources.size(); ++i) {
    Column& column = fColumns[i];
    if (column.way == kFromRecord) needs.areAll = false;
    if (column.way == kByFormula)
      needs.Add(gLanguageHost.NeedsOfFormula(fState.table, sources[i]->GetTokens()));
    if (column.way != kFromArray || column.place.definition != GetTable(fState.table)) continue;
    column.way = kFromRecord;
    needs.fields.push_back({fState.table, column.place.field});
  }

  fPositionBefore = fState.position;
  fHasPushed = fState.isLoaded && PushCurrentRecord(fState.table);
  fLoads.emplace(fState);
  if (FormulaRecords::MayReadColumns(fState.table, needs)) {
    fStandIns.emplace(fState, std::move(needs.fields));
  } else {
    fInHand.emplace(fState.table);
    fWindows.emplace(GetTable(fState.table), FollowRelations{.manyToOne = true});
    fSelection.emplace(fState);
  }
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
  const std::optional<int32_t> record =
      fSelection ? fSelection->Take(fPosition) : GetSelectedRecordNumber(fPosition, fState.table);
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
    case kFromRecord: {
      TypedValue stored;
      GetRecordFieldValue(column.place.definition, GetCurrentRecordBuffer(column.place.definition),
                          column.place.field, stored);
      column.result = OwnedValue::CopyOf(stored);  // methods may load other records
      CopyValue(column.result, column.value);
      break;
    }
    case kByFormula:  // has its turn when the others are read
    case kNowhere: column.value = NoValue();
  }
}

// One message is enough for all records. When the user goes on behind it, each of them has its own
// value.
void ReportRows::WorkOut(Column& column) {
  const int32_t shownBefore = CountShownErrors(), record = fState.record,
                changesBefore = CountRecordChanges();
  column.result = OwnedValue();
  DatabaseErrorValue() = 0;
  {
    const StQuietErrors quiet(
        fIsErrorTold, fGoesOnAfterErrors ? QuietLineError::kIsPassed : QuietLineError::kEndsMethod);
    column.formula(fState.record, column.result);
  }
  const int16_t error = std::exchange(PendingRuntimeError(), int16_t{0});
  const bool isShown = CountShownErrors() != shownBefore;
  // Totals would lack the row of which the server refuses something. Who has no right to it sees
  // an empty column.
  const bool isOfServer = error == GetLastRequestError() || error == DatabaseErrorValue();
  const bool isRefused = error != 0 && isOfServer && error != kAccessRefusedError;
  if (isRefused && fIsErrorTold) gLanguageHost.ShowErrorText(kReportNotWritten, error);
  fIsErrorTold |= error != 0 || isShown;
  fGoesOnAfterErrors |= error == 0 && isShown;
  fHasFailed |= isRefused || (error != 0 && (isShown || EndsAllMethods(error)));
  if (error != 0) column.result = OwnedValue();
  CopyValue(column.result, column.value);
  // The next columns belong to the same record and those that it relates to, and the next rows to
  // the same selection, whatever a method has looked for.
  DatabaseErrorValue() = 0;
  if (fSelection) {
    fSelection->Keep();
    const int32_t next = fSelection->Position() + 1;
    if (std::exchange(fPosition, next) != next) fRows = fRow;  // the next ones have moved up
  }
  fHasFailed |= DatabaseErrorValue() != 0;
  if (!fWindows || fHasFailed || CountRecordChanges() == changesBefore) return;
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
    fHasFailed = fWindows && !AreRelatedRead(fState.table);  // before methods look for others
    if (fHasFailed) return false;
    for (Column& column : fColumns)
      if (column.way == kByFormula) WorkOut(column);
    return !fHasFailed;
  }
  return false;
}

}  // namespace zv
