// The tool bars around the designer's grid. They show the commands of its area.
#pragma once

#include <array>
#include <cstdint>

#include "toolbox/controls/bars/tool_bar.h"

namespace zv {

// As methods number them.
enum QRBar : int32_t {
  kQRMenuBar = 1,
  kQRColumnBar = 2,
  kQROutputBar = 3,
  kQRTextBar = 4,
  kQRTotalsBar = 5,
  kQRDocumentBar = 6,
  kQRBars = 7,
};

class ReportBars {
 public:
  explicit ReportBars(VBarDock& dock);

  bool IsBarVisible(int32_t bar) const;
  void ShowBar(int32_t bar, bool shows);

 private:
  VToolBar* BarOf(int32_t bar) const;  // null: it has no controls here

  VBarDock& fDock;
  std::array<bool, kQRBars> fShown;  // those without
};

}  // namespace zv
