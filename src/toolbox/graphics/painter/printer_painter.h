// Draws on the page that is being printed: reports, labels and texts.
//
//   if (!PrintPageBegin()) return;
//   VPrinterPainter painter(DrawCurrentPort());
//
// The origin is the corner of what can be printed. Lines are solid until a pattern is set.
#pragma once

#include "toolbox/graphics/painter/painter.h"

namespace zv {

class VPrinterPainter final : public VPainter {
 public:
  explicit VPrinterPainter(CGrafPtr page) : VPainter(page) { SetLinePattern(kPatternSolid); }

  bool IsPrinting() const override { return true; }
};

}  // namespace zv
