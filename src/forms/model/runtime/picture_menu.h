// A menu whose items are the cells of a picture.
#pragma once

#include "forms/model/runtime/picture_grid.h"
#include "platform/ui/ui_types.h"

namespace zv {

// Beside a point of the window, where there is room on the screen. Answers the chosen cell; 0:
// none.
int32_t RunPictureMenu(const VPictureButtonInfoBlock& info, int32_t current, WindowRef window,
                       Point where);

}  // namespace zv
