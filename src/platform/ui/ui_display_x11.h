#pragma once

struct SDL_Window;

namespace zv {

// The descriptor over which its events come. -1: it is a window of another window system.
int ConnectionOfXWindow(SDL_Window* window);

}  // namespace zv
