// The values of a report's sources in all records of a selection, in its order. Fields, also those
// of related records, come for thousands of records at once. Records are loaded only for what needs
// more: pictures, and formulas that do more than work out fields.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

#include "data/records/lists_behind.h"
#include "data/records/selection_arrays.h"
#include "data/records/selection_columns.h"
#include "data/records/table_state.h"
#include "forms/print/windows_aside.h"
#include "net/link/language_host.h"
#include "report/model/data_reference.h"

namespace zv {

class ReportRows {
 public:
  static constexpr int32_t kAll = INT32_MAX;
  ReportRows(TableState& state, const std::vector<QRSource>& sources, int32_t most = kAll);
  ~ReportRows();
  ReportRows(const ReportRows&) = delete;
  ReportRows& operator=(const ReportRows&) = delete;

  int32_t Count() const { return std::min(fState.selectionCount, fMost); }
  int32_t Position() const { return fPosition; }  // behind the current row
  // False: there are no more, or the values didn't come, which has been reported, or the user has
  // aborted at an error in a formula.
  bool Next();
  bool HasFailed() const { return fHasFailed; }

  // In the current row. Undefined: there is nothing to show. Good until the next one.
  const TypedValue& Value(size_t source) const { return fColumns[source].value; }

 private:
  enum Way : uint8_t {
    kNowhere,     // its source is lost
    kFromArray,   // `entry` of the arrays
    kFromRecord,  // that is loaded
    kByFormula,
  };
  struct Column {
    Way way = kNowhere;
    int32_t entry = 0;
    FieldPlace place;
    LanguageHost::RecordFormula formula;
    OwnedValue result;   // of the formula, or of the record, which formulas may replace
    TypedValue value{};  // borrowed
  };

  void Plan(Column& column, const QRSource& source);
  void PrepareRecords(const std::vector<QRSource>& sources);
  bool Fetch();
  bool MakeRecordCurrent();
  void Load(std::optional<int32_t> record);
  void ReadValue(Column& column);
  void WorkOut(Column& column);

  TableState& fState;
  const int32_t fMost;
  std::vector<Column> fColumns;
  std::vector<FieldPlace> fFields;  // of the arrays
  std::optional<ACVCritArray> fArrays;
  int32_t fRow = 0, fRows = 0;  // of them
  int32_t fPosition = 0;
  bool fHasFailed = false;
  bool fIsErrorTold = false, fGoesOnAfterErrors = false;  // in formulas

  // Only where a record has to be the current one.
  bool fNeedsRecords = false, fHasPushed = false;
  int32_t fPositionBefore = 0;
  std::optional<SelectionColumns> fStandIns;
  std::optional<LoadsWithoutLock> fLoads;
  std::optional<RecordsInHand> fInHand;
  std::optional<StWindowsAside> fWindows;
  std::optional<WalkedSelection> fSelection;
};

}  // namespace zv
