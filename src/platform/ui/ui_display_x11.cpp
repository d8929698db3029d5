// Apart from the display, because the names of X clash with ours.
#include "platform/ui/ui_display_x11.h"

#include <SDL_syswm.h>

namespace zv {

int ConnectionOfXWindow(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version)
  const bool isX = SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11;
  return isX ? ConnectionNumber(info.info.x11.display) : -1;
}

}  // namespace zv
