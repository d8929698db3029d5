// The classic grey look.
#pragma once

#include <array>
#include <memory>

#include "toolbox/core/look_handler.h"
#include "toolbox/graphics/geometry/color_icon.h"

namespace zv {

// Enters the looks in the start of the toolbox.
void InstallLooks();

class VMacLookHandler : public VLookHandler {
 public:
  int32_t DrawElement(VPainter& painter, int32_t element, int32_t state, int32_t x, int32_t y,
                      int32_t width, int32_t height, const VString* text,
                      const void* extra) override;
  int32_t GetColor(int32_t role) override;
  bool GetFont(int32_t role, VString& name, int16_t& size, bool& bold, bool& italic) override;
  int32_t GetMetric(int32_t role) override;

 protected:
  // In the middle of its button.
  void DrawArrow(VPainter& painter, int32_t element, int32_t state, const VRect& button);

 private:
  CIconHandle GetArrow(int32_t element);  // loaded once; null: missing

  std::array<std::unique_ptr<VIcon>, 4> fArrows;
};

}  // namespace zv
