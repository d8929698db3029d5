// A tool bar whose buttons open menus, as a menu bar does. It takes the whole width of its side.
#pragma once

#include "toolbox/controls/bars/tool_bar.h"

namespace zv {

class VResourceFile;

class VMenuToolBar final : public VToolBar {
 public:
  static constexpr int32_t kCloseCommand = 20;

  VMenuToolBar(VBarDock& dock, int32_t id, const VString& name, BarSide side = BarSide::kTop);
  void AddCloseButton(VResourceFile& file);  // at the right end; sends kCloseCommand

  int32_t GetKindCode() const override { return "XMBA"_4; }
  void Arrange(BarSide side) override;
  void SetSize(int32_t width, int32_t height, Redraw redraw) override;
  void Draw(VPainter& painter) override;

 private:
  VFrame* fClose = nullptr;
};

}  // namespace zv
