// The tool bars around the designer's grid. They show the commands of its area.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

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
  // `willOpenMenu`: what is being typed has to be stored, as the menu shows what can be done.
  ReportBars(VBarDock& dock, std::function<void()> willOpenMenu);

  bool IsBarVisible(int32_t bar) const;
  void ShowBar(int32_t bar, bool shows);

 private:
  void AddMenu(int32_t bar, int16_t title, std::vector<int32_t> commands);
  void AddMenus();
  void AddTextControls();
  void AddSwitch(int32_t bar, int32_t command, int16_t icon);
  VToolBar* BarOf(int32_t bar) const { return fBars[static_cast<size_t>(bar)]; }

  VBarDock& fDock;
  std::array<VToolBar*, kQRBars> fBars{};  // null: it has no controls here
  std::array<bool, kQRBars> fShown;        // those without
  const std::function<void()> fWillOpenMenu;
};

}  // namespace zv
