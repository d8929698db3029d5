// The look of the system's theme. What the theme has no element for is drawn as in the classic one.
#pragma once

#include "toolbox/controls/look/copland_look.h"

namespace zv {

class VMacThemeLookHandler final : public VCopLookHandler {
 public:
  int32_t DrawElement(VPainter& painter, int32_t element, int32_t state, int32_t x, int32_t y,
                      int32_t width, int32_t height, const VString* text,
                      const void* extra) override;
  int32_t GetColor(int32_t role) override;
  bool GetFont(int32_t role, VString& name, int16_t& size, bool& bold, bool& italic) override;
  int32_t GetMetric(int32_t role) override;
};

}  // namespace zv
