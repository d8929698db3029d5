/*
 * Draws the visible controls of one page, from the last added to the first, skipping handles no
 * longer valid.
 */
#include "forms/model/runtime/external_controls.h"

#include <ranges>

#include "platform/ui/ui_controls.h"

namespace zv {

void ExternalControls::Draw(int32_t page) const {
  for (const Entry& entry : fControls | std::views::reverse) {
    if (entry.page == page && IsValidControlHandle(entry.control) &&
        IsControlVisible(entry.control))
      Draw1Control(entry.control);
  }
}

}  // namespace zv
