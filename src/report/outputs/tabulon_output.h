// Reports as spreadsheets: a window of the plug-in that has them.
#pragma once

#include "report/outputs/output.h"

namespace zv {

bool IsTabulonAvailable();

class CQR_TabulonOutput final : public CQR_Output {
 public:
  bool Begin(const QRTable& table) override { return fText.Begin(table); }
  bool Write(const QRLine& line) override { return fText.Write(line); }
  int16_t End(bool isComplete) override;

 private:
  QRTextInMemory fText;
};

}  // namespace zv
