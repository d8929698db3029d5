// What the theme leaves to the program: the colours of frames and lines, and grips.
#pragma once

#include "toolbox/controls/look/mac_look.h"

namespace zv {

class VCopLookHandler : public VMacLookHandler {
 public:
  int32_t DrawElement(VPainter& painter, int32_t element, int32_t state, int32_t x, int32_t y,
                      int32_t width, int32_t height, const VString* text,
                      const void* extra) override;
  int32_t GetColor(int32_t role) override;
};

}  // namespace zv
