// The frame of a window: the places of its parts, and how it looks.
#pragma once

#include "platform/ui/ui_window_list.h"

namespace zv {

int TitleHeightOf(const WindowObject& window);  // 0: no title bar

// Global rectangles; empty when the window has no such part.
Rect TitleBarOf(const WindowObject& window);
Rect GrowBoxOf(const WindowObject& window);
Rect FrameButtonOf(const WindowObject& window, int16_t part);  // close, zoom and collapse

int16_t FramePartAt(const WindowObject& window, Point global);

// Makes or resizes the pixels of the title bar and draws it. `pressed`: the part held down.
void DrawWindowFrame(WindowObject& window, int16_t pressed = kInDesktop);

// What marks the grow box above the window's content; lasts as long as the program.
_cairo_surface* GrowBoxMark();

}  // namespace zv
