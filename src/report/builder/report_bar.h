// The controls above the designer's grid, in groups that can be hidden. They show the commands of
// the area around them.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

#include "toolbox/views/frames/view.h"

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

class ReportBar final : public VView {
 public:
  // `willOpenMenu`: what is being typed has to be stored, as the menu shows what can be done.
  ReportBar(VView* parent, std::function<void()> willOpenMenu);

  bool IsBarVisible(int32_t bar) const { return fShown[static_cast<size_t>(bar)]; }
  void ShowBar(int32_t bar, bool shows) { fShown[static_cast<size_t>(bar)] = shows; }
  // Places the groups side by side, in as many rows as the width needs. Answers their height.
  int32_t LayOut(int32_t width);

  void Draw(VPainter& painter) override;

 private:
  void Add(int32_t bar, VFrame* control, int32_t gap = 0);
  void AddMenu(int32_t bar, int16_t title, std::vector<int32_t> commands, int32_t gap = 0);
  void AddMenus();
  void AddTextControls();
  void AddSwitch(int32_t bar, int32_t command, int16_t icon, int32_t gap = 0);

  struct Control {
    VFrame* frame;
    int32_t bar, gap;
  };
  std::vector<Control> fControls;  // in their order
  std::array<bool, kQRBars> fShown;
  const std::function<void()> fWillOpenMenu;
};

}  // namespace zv
