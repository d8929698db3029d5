#include "report/run/column_fit.h"

#include <algorithm>
#include <cmath>

#include "data/records/table_state.h"
#include "report/outputs/report_text.h"
#include "report/run/report_rows.h"
#include "report/run/report_values.h"

namespace zv {
namespace {

constexpr int32_t kSamples = 100;
constexpr int32_t kAround = 12;  // a text, and what keeps it from its neighbours
constexpr int32_t kNarrowest = 10, kWidest = 240, kPictureWidth = 100;

int32_t WidthOfText(const CQR_FontInfo& font, std::string_view text) {
  return QRFont::Of(font).WidthOfLines(text);
}

// Totals aren't known yet: what the first records have, for as many as there are.
int32_t WidthOfStatistics(const QRColumn& column, const QRCell& cell,
                          const std::vector<OwnedValue>& samples, int32_t records) {
  QRStatisticsOf values;
  for (const OwnedValue& sample : samples) values.Add(sample);
  int32_t width = 0;
  for (int bit = 0; bit < kQRStatistics; ++bit) {
    const auto statistic = static_cast<QRStatistic>(1 << bit);
    if (!(cell.statistics & statistic)) continue;
    OwnedValue value = values.Get(statistic);
    if (statistic == kQRSum && value.type == kZvReal && !samples.empty())
      value.real *= std::max(1.0, static_cast<double>(records) / std::ssize(samples));
    if (statistic == kQRCount) value.longint = records;
    std::string text = ReportValueText(value, statistic == kQRCount ? "" : PView(column.format));
    if (cell.statistics != statistic) text = ReportStatisticName(bit) + ' ' + text;
    width = std::max(width, WidthOfText(cell.look.font, text));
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

int32_t FitColumn(const QRColumn& column, const std::vector<OwnedValue>& samples, int32_t records) {
  int32_t width = kNarrowest;
  if (!column.hidesTitle) width = std::max(width, WidthOfText(column.titleLook.font, column.title));
  if (!column.hidesRecords) {
    for (const OwnedValue& sample : samples)
      width = std::max(
          width, IsPictureType(sample.type)
                     ? kPictureWidth
                     : WidthOfText(column.recordLook.font, ReportValueText(sample, column.format)));
  }
  for (const QRCell& cell : column.cells)
    if (!cell.isHidden) width = std::max(width, WidthOfCellText(column, cell, samples));
  width = std::min(width, kWidest);
  for (const QRCell& cell : column.cells) {
    if (!cell.isHidden && cell.text.empty())
      width = std::max(width, WidthOfStatistics(column, cell, samples, records));
  }
  return width + kAround;
}

}  // namespace

void QRSamples::Read(const CQR_Document& report) {
  TableState* state = StateOfTable(report.table);
  if (!state) return;
  if (fTable != report.table || fStamp != state->selectionStamp) fValues.clear();
  fTable = report.table;
  fStamp = state->selectionStamp;
  fRecords = state->selectionCount;
  std::vector<QRSource> missing;
  for (const QRColumn& column : report.columns)
    if (column.source && !fValues.contains(column.source)) missing.push_back(column.source);
  if (missing.empty()) return;
  ReportRows rows(*state, missing, kSamples);
  for (const QRSource& source : missing) fValues[source];
  while (rows.Next())
    for (size_t i = 0; i < missing.size(); ++i)
      fValues[missing[i]].push_back(OwnedValue::CopyOf(rows.Value(i)));
}

const std::vector<OwnedValue>& QRSamples::Of(const QRSource& source) const {
  static const std::vector<OwnedValue> none;
  const auto found = fValues.find(source);
  return found == fValues.end() ? none : found->second;
}

std::vector<QRColumnFit> FitColumns(const CQR_Document& report, QRSamples& samples) {
  samples.Read(report);
  std::vector<QRColumnFit> fits;
  for (const QRColumn& column : report.columns) {
    const std::vector<OwnedValue>& values = samples.Of(column.source);
    uint8_t type = column.source ? column.source->GetValueType() : uint8_t{kZvUndefined};
    if (type == kZvUndefined && !values.empty()) type = values.front().type;
    QRColumnFit& fit =
        fits.emplace_back(QRColumnFit{.isNumber = IsNumberType(type) || type == kZvTime});
    if (column.isHidden) continue;
    fit.width = column.width > 0
                    ? column.width
                    : static_cast<int16_t>(FitColumn(column, values, samples.CountRecords()));
  }
  return fits;
}

}  // namespace zv
