// How wide the columns of a list are, in the designer as on paper. Automatic ones fit their
// heading, their totals, all numbers and the texts of the first records; longer texts wrap.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <utility>
#include <vector>

#include "lang/values/value_ops.h"
#include "report/model/report_document.h"
#include "report/run/report_values.h"

namespace zv {

class ReportRows;
struct TableState;

// The values by which a column is measured.
struct QRSample {
  std::vector<OwnedValue>
      values;                    // those of the first records, and further numbers that are longer
  QRStatisticsOf gains, losses;  // between which the sums of all groups lie
  int32_t counted = 0;           // records of these
};

// They are read once for each source. Formulas take their time, so the designer works them out for
// the first records alone, and doesn't look for numbers through the largest lists.
class QRSamples {
 public:
  QRSamples() = default;
  // For what is printed, all records count. `goesOn` is told after each how many of them are read;
  // it answers false when the user wants to stop.
  using GoesOn = std::function<bool(int32_t record, int32_t records)>;
  explicit QRSamples(GoesOn goesOn) : fGoesOn(std::move(goesOn)) {}

  void Read(const CQR_Document& report);
  const QRSample& Of(const QRSource& source) const;
  uint8_t TypeOf(const QRSource& source) const;      // that of a formula is known once it is read
  int32_t CountRecords() const { return fRecords; }  // of the whole selection
  bool IsStopped() const { return fIsStopped; }      // by the user
  // Of the server, which the user hasn't been told of. The selection may be lost then.
  int16_t GetError() const { return fError; }

 private:
  bool GoOn(const ReportRows& rows);
  void NoteError(const ReportRows& rows);
  void ReadFirst(TableState& state, const std::vector<QRSource>& sources);
  void ReadNumbers(TableState& state, const std::vector<QRSource>& sources, int32_t most);

  const GoesOn fGoesOn;  // none: of the designer
  std::map<QRSource, QRSample> fSamples;
  int32_t fRecords = 0, fStamp = 0;
  int16_t fTable = 0, fError = 0;
  bool fIsStopped = false;
};

struct QRColumnFit {
  int16_t width = 0;      // 0: it is hidden
  bool isNumber = false;  // so it stands to the right, unless it is told otherwise
};
std::vector<QRColumnFit> FitColumns(const CQR_Document& report, QRSamples& samples);

}  // namespace zv
