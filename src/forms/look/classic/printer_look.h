// The look of paper: black outlines, and what lies behind the objects stays.
#pragma once

#include "forms/look/classic/classic_look.h"

namespace zv {

class VI_Handler_Printer final : public VI_Handler_MacOS {
 protected:
  void EraseBehind(const Rect&) const override {}
  void DrawGroupFrame(const Rect& box, const GroupTitle& title) const override;
  void DrawPaneEdges(const Rect& pane) const override;
  void DrawTabEdges(const Rect& tab) const override;
};

}  // namespace zv
