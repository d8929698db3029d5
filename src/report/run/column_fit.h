// How wide the columns of a list are, in the designer as on paper. Automatic ones fit their
// heading, their totals and the values of the first records; longer values wrap.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "lang/values/value_ops.h"
#include "report/model/report_document.h"

namespace zv {

// The values that the first records have. They are read once for each source.
class QRSamples {
 public:
  void Read(const CQR_Document& report);
  const std::vector<OwnedValue>& Of(const QRSource& source) const;
  int32_t CountRecords() const { return fRecords; }  // of the whole selection

 private:
  std::map<QRSource, std::vector<OwnedValue>> fValues;
  int32_t fRecords = 0, fStamp = 0;
  int16_t fTable = 0;
};

struct QRColumnFit {
  int16_t width = 0;      // 0: it is hidden
  bool isNumber = false;  // so it stands to the right, unless it is told otherwise
};
std::vector<QRColumnFit> FitColumns(const CQR_Document& report, QRSamples& samples);

}  // namespace zv
