#include "forms/model/runtime/cut_number.h"

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"

namespace zv {

int16_t EndOnPaper(const Rect& area) {
  if (!IsDrawingOnPaper()) return area.right;
  const OwnedRegion clip = MakeRegion();
  GetClip(clip.get());
  Rect shown;
  GetRegionBounds(clip.get(), &shown);
  return shown.right > area.left ? std::min(area.right, shown.right) : area.right;
}

}  // namespace zv
