// The screens, in pixels and global coordinates.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv::VSystem {

int32_t GetMenuBarHeight(bool useDefault);  // the default is for layouts that must not vary
int16_t GetSystemFontSize();

Rect GetMainScreenRect();
// The screen that shows most of the rectangle; the first of equals, the main one when none does.
GDHandle GetDeviceForRect(const Rect& rect);
// What the content of a window can fill on the screen that shows most of it. `frame`: how far the
// frame reaches beyond the content on each side.
Rect GetWindowMaxContentRect(WindowRef window, const Rect& frame);

// Of the screen with the point, 0 when there is none; without a point, of all screens together.
int32_t GetScreenWidthAt(const Point* point);
int32_t GetScreenHeightAt(const Point* point);

}  // namespace zv::VSystem
