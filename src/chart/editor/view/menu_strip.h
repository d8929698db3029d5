// The menus of a page in a form, above its tools.
#pragma once

#include <vector>

#include "chart/editor/chart_parts.h"
#include "chart/editor/page_preferences.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class ChartArea;

class MenuStrip final : public VView {
 public:
  explicit MenuStrip(ChartArea& area);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;

  VRect RectOf(size_t title) const;  // from 0
  void Update();                     // titles whose menu has nothing to offer are dimmed
  int32_t GetStripHeight() const { return fStyle.height; }

 private:
  static constexpr int32_t kNone = -1;

  void SetFont(VPainter& painter) const;
  void Measure();

  ChartArea& fArea;
  MenuStripStyle fStyle = GetMenuStripStyle();
  std::vector<ChartMenus::Title> fTitles;
  std::vector<int32_t> fWidths;
  int32_t fOpen = kNone;
};

}  // namespace zv
