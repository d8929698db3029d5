/*
 * Finds how wide columns must be, from samples rather than from each text that will be printed.
 * QRSamples reads the first records for every new source, then goes through more records for
 * numbers, keeping those that may be longer and adding up sums. FitColumns measures titles,
 * values, cell texts and statistics in their own fonts, and takes the widest. The samples serve
 * again until the table or its selection changes, so one QRSamples should be kept for repeated
 * fits of the same report.
 */
#include "report/run/column_fit.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "data/records/table_state.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/values/value_kinds.h"
#include "net/link/process_status.h"
#include "report/outputs/report_text.h"
#include "report/run/report_rows.h"
#include "report/run/report_values.h"
#include "toolbox/core/number_format.h"

namespace zv {
namespace {

constexpr int32_t kSamples = 100, kMostInDesigner = 20'000;
constexpr int32_t kAround = 12;  // a text, and what keeps it from its neighbours
constexpr int32_t kNarrowest = 10, kWidest = 240, kPictureWidth = 100;

int32_t WidthOfText(const CQR_FontInfo& font, std::string_view text) {
  return QRFont::Of(font).WidthOfLines(text);
}

// Totals aren't known yet.
int32_t WidthOfStatistics(const QRColumn& column, const QRCell& cell, const QRSample& sample,
                          int32_t records) {
  QRStatisticsOf values;
  for (const OwnedValue& value : sample.values) values.Add(value);
  int32_t width = 0;
  for (int bit = 0; bit < kQRStatistics; ++bit) {
    const auto statistic = static_cast<QRStatistic>(1 << bit);
    if (!(cell.statistics & statistic)) continue;
    const auto measure = [&](const OwnedValue& value) {
      std::string text = ReportValueText(value, statistic == kQRCount ? "" : PView(column.format));
      // The name takes up room only where a cell shows more than this one statistic.
      if (cell.statistics != statistic) text = ReportStatisticName(bit) + ' ' + text;
      width = std::max(width, WidthOfText(cell.look.font, text));
    };
    // Those of groups may have decimals where that of all records has none.
    const auto measureReal = [&](double number) {
      OwnedValue value;
      value.type = kZvReal;
      value.real = number;
      measure(value);
    };
    if (statistic == kQRSum) {
      // Kept apart because a group may have only gains or only losses: 900 and -880 are both
      // measured, where their sum would be just 20.
      for (const QRStatisticsOf& sums : {std::ref(sample.gains), std::ref(sample.losses)}) {
        OwnedValue value = sums.Get(statistic);
        // Perhaps not all records were added up, so a real sum is scaled to their number: 5000
        // from 20000 of 60000 records becomes 15000. Sums of other types are measured as they are.
        if (value.type == kZvReal && sample.counted > 0)
          value.real *= static_cast<double>(records) / sample.counted;
        measure(value);
        if (value.type != kZvReal) continue;
        // Puts the decimals of each sample behind the whole part of the sum: 15000 and a sample of
        // 2.25 give 15000.25.
        for (const OwnedValue& one : sample.values)
          measureReal(std::trunc(value.real) + std::fmod(ValueToReal(one), 1));
      }
      // Groups may have one record each.
      for (const OwnedValue& value : sample.values) measure(value);
    } else {
      OwnedValue value = values.Get(statistic);
      // The count of all records, which that of a group can't exceed.
      if (statistic == kQRCount) value.longint = records;
      measure(value);
      if (statistic == kQRCount || value.type == kZvUndefined) continue;
      if (statistic == kQRMinimum || statistic == kQRMaximum) {
        // Each group has its own least and greatest value, so any sample may be shown.
        for (const OwnedValue& one : sample.values) measure(one);
      } else if (value.type != kZvTime) {
        // Statistics that are left are tried near both ends of the samples, with a third as
        // decimals to fill those of the format: 2.5 and 980 give 2.333... and 980.333...
        for (const QRStatistic end : {kQRMinimum, kQRMaximum})
          measureReal(std::trunc(ValueToReal(values.Get(end))) + 1 / 3.);
        measureReal(-1 / 60.);  // nothing has more decimals
      }
    }
  }
  return width;
}

// Groups show their values there; the designer shows the text itself.
int32_t WidthOfCellText(const QRColumn& column, const QRCell& cell,
                        const std::vector<OwnedValue>& samples) {
  int32_t width = WidthOfText(cell.look.font, cell.text);
  if (cell.text.find("<Value>") == std::string::npos) return width;
  for (const OwnedValue& sample : samples)
    width = std::max(
        width, WidthOfText(cell.look.font,
                           QRReplaceMarks(cell.text, ReportValueText(sample, column.format))));
  return width;
}

int32_t FitColumn(const QRColumn& column, const QRSample& sample, int32_t records) {
  int32_t width = kNarrowest;
  if (!column.hidesTitle) width = std::max(width, WidthOfText(column.titleLook.font, column.title));
  if (!column.hidesRecords) {
    for (const OwnedValue& value : sample.values)
      width = std::max(
          width, IsPictureType(value.type)
                     ? kPictureWidth
                     : WidthOfText(column.recordLook.font, ReportValueText(value, column.format)));
  }
  for (const QRCell& cell : column.cells)
    if (!cell.isHidden) width = std::max(width, WidthOfCellText(column, cell, sample.values));
  // Limits texts but not the statistics that follow: if the widest text has 400, the column gets
  // 240 + 12 = 252, but a sum of 300 makes it 312.
  width = std::min(width, kWidest);
  for (const QRCell& cell : column.cells) {
    // Statistics are measured only where the cell has no text of its own.
    if (!cell.isHidden && cell.text.empty())
      width = std::max(width, WidthOfStatistics(column, cell, sample, records));
  }
  return width + kAround;
}

double NumberOf(const TypedValue& value) {
  return value.type == kZvTime ? value.time : ValueToReal(value);
}

// Whether a number may have a longer text than those before it, in whatever format.
class LongestNumbers {
 public:
  // After 5, the number 3 gives false, but 2.75 has more digits and 7 is greater, so both give
  // true. The limits start at 0, and the first number always gives true because there were no
  // digits before it.
  bool Add(const TypedValue& value) {
    const double number = NumberOf(value);
    PStr<80> digits;
    FormatReal(number, digits);
    const bool isLonger = number < fLeast || number > fGreatest || digits.Length() > fMostDigits;
    fLeast = std::min(fLeast, number);
    fGreatest = std::max(fGreatest, number);
    fMostDigits = std::max(fMostDigits, digits.Length());
    return isLonger;
  }

 private:
  double fLeast = 0, fGreatest = 0;
  int32_t fMostDigits = 0;
};

}  // namespace

void QRSamples::Read(const CQR_Document& report) {
  TableState* state = StateOfTable(report.table);
  if (!state) return;
  // A new stamp means another selection, whose values the old samples don't show.
  if (fTable != report.table || fStamp != state->selectionStamp) fSamples.clear();
  fTable = report.table;
  fStamp = state->selectionStamp;
  fRecords = state->selectionCount;
  std::vector<QRSource> missing;
  // Sources that have samples aren't read again, so a new column costs only its own reading.
  for (const QRColumn& column : report.columns)
    if (column.source && !fSamples.contains(column.source)) missing.push_back(column.source);
  if (missing.empty()) return;
  const StQuietErrors quiet(true, QuietLineError::kIsPassed);  // whoever prints them is told
  ReadFirst(*state, missing);
  // The first value decides; texts, pictures and sources without values need no second pass.
  std::erase_if(missing, [this](const QRSource& source) {
    const std::vector<OwnedValue>& values = fSamples[source].values;
    return values.empty() || !IsAnyNumber(values.front().type);
  });
  const auto isField = [](const QRSource& source) {
    return source->GetKind() == CQR_Data_Ref::kField;
  };
  // Fields are read for up to 20000 records but formulas, which have to be computed for each, for
  // 100. With fGoesOn set, both go through all records.
  const auto formulas = std::ranges::partition(missing, isField).begin();
  ReadNumbers(*state, {missing.begin(), formulas}, fGoesOn ? ReportRows::kAll : kMostInDesigner);
  ReadNumbers(*state, {formulas, missing.end()}, fGoesOn ? ReportRows::kAll : kSamples);
  if (fError == 0) fError = PendingRuntimeError();  // other records couldn't be brought back
}

bool QRSamples::GoOn(const ReportRows& rows) {
  // Once stopped it stays so: the callback isn't asked again, and later passes end before they
  // read.
  fIsStopped = fIsStopped || (fGoesOn && !fGoesOn(rows.Position(), fRecords));
  return !fIsStopped;
}

void QRSamples::NoteError(const ReportRows& rows) {
  // The first error is kept, later ones don't replace it.
  if (rows.HasFailed() && fError == 0) fError = DatabaseErrorValue();
}

void QRSamples::ReadFirst(TableState& state, const std::vector<QRSource>& sources) {
  ReportRows rows(state, sources, kSamples);
  // Makes an entry even when no record follows; otherwise the source would count as missing at the
  // next Read.
  for (const QRSource& source : sources) fSamples[source];
  while (rows.Next() && GoOn(rows))
    for (size_t i = 0; i < sources.size(); ++i)
      fSamples[sources[i]].values.push_back(OwnedValue::CopyOf(rows.Value(i)));
  NoteError(rows);
}

void QRSamples::ReadNumbers(TableState& state, const std::vector<QRSource>& sources, int32_t most) {
  if (sources.empty() || fIsStopped || fError != 0) return;
  std::vector<LongestNumbers> longest(sources.size());
  // Begins at the first record again, since ReadFirst has added nothing to the sums. A number
  // among the first hundred may therefore be in the samples twice.
  ReportRows rows(state, sources, most);
  while (rows.Next() && GoOn(rows)) {
    for (size_t i = 0; i < sources.size(); ++i) {
      const TypedValue& value = rows.Value(i);
      // A formula may give a number in one record and something else in the next; only numbers are
      // added and counted.
      if (!IsAnyNumber(value.type)) continue;
      QRSample& sample = fSamples[sources[i]];
      // Keeps just the numbers that may need more room, so the samples stay few, while the sums
      // below take in every number.
      if (longest[i].Add(value)) sample.values.push_back(OwnedValue::CopyOf(value));
      (NumberOf(value) < 0 ? sample.losses : sample.gains).Add(value);
      ++sample.counted;
    }
  }
  NoteError(rows);
}

// Gives an empty sample for a source that was never read. The reference may end when Read clears
// the samples.
const QRSample& QRSamples::Of(const QRSource& source) const {
  static const QRSample none;
  const auto found = fSamples.find(source);
  return found == fSamples.end() ? none : found->second;
}

uint8_t QRSamples::TypeOf(const QRSource& source) const {
  const uint8_t type = source ? source->GetValueType() : uint8_t{kZvUndefined};
  const std::vector<OwnedValue>& values = Of(source).values;
  // A source without a known type of its own is judged by its first value.
  return type == kZvUndefined && !values.empty() ? values.front().type : type;
}

std::vector<QRColumnFit> FitColumns(const CQR_Document& report, QRSamples& samples) {
  samples.Read(report);
  std::vector<QRColumnFit> fits;
  for (const QRColumn& column : report.columns) {
    const QRSample& sample = samples.Of(column.source);
    // Hidden columns get an entry as well, so that fits and columns have the same indexes, on
    // which QRAreaGetColumnWidth relies.
    QRColumnFit& fit =
        fits.emplace_back(QRColumnFit{.isNumber = IsAnyNumber(samples.TypeOf(column.source))});
    if (column.isHidden) continue;
    fit.width = column.width > 0
                    ? column.width
                    : static_cast<int16_t>(FitColumn(column, sample, samples.CountRecords()));
  }
  return fits;
}

}  // namespace zv
