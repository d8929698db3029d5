// The menus of a page in a form, above its tools.
#pragma once

#include <vector>

#include "chart/editor/page_preferences.h"
#include "toolbox/core/pstring.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class ChartArea;

class MenuStrip final : public VView {
 public:
  explicit MenuStrip(ChartArea& area);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;

  VRect RectOf(size_t title) const;  // from 0
  int32_t GetStripHeight() const { return fStyle.height; }

 private:
  static constexpr int32_t kNone = -1;

  const std::vector<PStr<63>>& Titles() const;
  void SetFont(VPainter& painter) const;
  void Measure();

  ChartArea& fArea;
  MenuStripStyle fStyle = GetMenuStripStyle();
  mutable std::vector<PStr<63>> fTitles;
  mutable std::vector<int32_t> fWidths;
  int32_t fOpen = kNone;
};

}  // namespace zv
