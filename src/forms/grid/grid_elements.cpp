/*
 * Translates the state of header buttons and check boxes into the element, state number and flags
 * that the painter's label box takes, and gets the header height from the view's look.
 */
#include "forms/grid/grid_elements.h"

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/frame.h"

namespace zv {

int32_t GetGridHeaderHeight(const VFrame& view) {
  constexpr int32_t kWithoutLook = 17;
  VLookHandler* look = view.GetLookHandler();
  const int32_t height = look ? look->GetMetric(kListHeaderHeightMetric) : 0;
  // A metric of zero or less counts as no answer, so the header keeps a height.
  return height > 0 ? height : kWithoutLook;
}

void DrawHeaderButton(VPainter& painter, const VRect& place, const HeaderButton& button) {
  // The upward arrow wins if both are set.
  const int32_t flags = button.sortsUp     ? int32_t{kHeaderSortsUp}
                        : button.sortsDown ? int32_t{kHeaderSortsDown}
                                           : 0;
  painter.DrawLabelBox(kHeaderButtonElement, button.isPressed ? kElementPushed : kElementNormal,
                       place.GetX(), place.GetY(), place.GetWidth(), place.GetHeight(), nullptr,
                       &flags);
}

void DrawCellBox(VPainter& painter, const VRect& place, const CellBox& box) {
  // The value is also the offset within the disabled states: a disabled box of value 2 is drawn as
  // kElementDisabled + 2.
  painter.DrawLabelBox(kCheckBoxElement, box.isEnabled ? box.value : kElementDisabled + box.value,
                       place.GetX(), place.GetY(), place.GetWidth(), place.GetHeight(), nullptr,
                       nullptr);
}

}  // namespace zv
