// In the place of an area that is too small for its page: opens it in a window.
#pragma once

#include "toolbox/views/frames/view.h"

namespace zv {

class ChartArea;

class PageButton final : public VView {
 public:
  explicit PageButton(ChartArea& area);

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;

 private:
  ChartArea& fArea;
  bool fIsPushed = false;
};

}  // namespace zv
