// The menus of a page in a form, above its tools.
#pragma once

#include <vector>

#include "toolbox/core/pstring.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class ChartArea;

class MenuStrip final : public VView {
 public:
  static constexpr int32_t kHeight = 22;

  explicit MenuStrip(ChartArea& area);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;

  VRect RectOf(size_t title) const;  // from 0

 private:
  static constexpr int32_t kNone = -1;

  const std::vector<PStr<63>>& Titles() const;

  ChartArea& fArea;
  mutable std::vector<PStr<63>> fTitles;
  mutable std::vector<int32_t> fWidths;
  int32_t fOpen = kNone;
};

}  // namespace zv
