// The look of Windows: as the classic grey one, but for what is said here.
#pragma once

#include "toolbox/controls/look/mac_look.h"

namespace zv {

class VWinLookHandler final : public VMacLookHandler {
 public:
  int32_t DrawElement(VPainter& painter, int32_t element, int32_t state, int32_t x, int32_t y,
                      int32_t width, int32_t height, const VString* text,
                      const void* extra) override;
  int32_t GetColor(int32_t role) override;
  bool GetFont(int32_t role, VString& name, int16_t& size, bool& bold, bool& italic) override;
  int32_t GetMetric(int32_t role) override;
};

}  // namespace zv
