// Apart from the display, because the names of X clash with ours.
#include "platform/ui/ui_display_x11.h"

#include <SDL_syswm.h>
#include <dlfcn.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/ui/ui_host.h"

namespace zv {
namespace {

// Another program asks for the clipboard, and is closed before it has the answer.
int GoOnAfterXError(Display*, XErrorEvent* error) {
  std::fprintf(stderr, "The display reports error %d for request %d.\n", int{error->error_code},
               int{error->request_code});
  return 0;
}

// SDL has loaded it by itself.
class XLibrary {
 public:
  XLibrary() : fLibrary(dlopen("libX11.so.6", RTLD_NOW | RTLD_NOLOAD)) {}
  ~XLibrary() {
    if (fLibrary) dlclose(fLibrary);
  }
  XLibrary(const XLibrary&) = delete;
  XLibrary& operator=(const XLibrary&) = delete;

  template <class Function>
  Function* Find(const char* name) const {
    return fLibrary ? reinterpret_cast<Function*>(dlsym(fLibrary, name)) : nullptr;
  }

 private:
  void* const fLibrary;
};

int TellOfLostX(Display*) {
  std::fputs("The display is gone, so the program ends.\n", stderr);
  return 0;
}

// The library would end the program in the middle of a method's work. So that goes on without a
// display, and ends as when the desktop tells it to.
void GoOnWithoutX(Display*, void*) {
  static bool isGone = false;
  if (std::exchange(isGone, true)) return;
  HostLeaveDisplay();
  std::raise(SIGTERM);
}

}  // namespace

int ConnectionOfXWindow(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version)
  const bool isX = SDL_GetWindowWMInfo(window, &info) && info.subsystem == SDL_SYSWM_X11;
  return isX ? ConnectionNumber(info.info.x11.display) : -1;
}

double ScaleOfXDesktop(SDL_Window* window) {
  constexpr char kKey[] = "Xft.dpi:";
  constexpr double kUsual = 96;
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version)
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return 1;
  const XLibrary library;
  const auto read = library.Find<decltype(XResourceManagerString)>("XResourceManagerString");
  const char* settings = read ? read(info.info.x11.display) : nullptr;
  const char* found = settings ? std::strstr(settings, kKey) : nullptr;
  const double dots = found ? std::atof(found + sizeof kKey - 1) : kUsual;
  return std::clamp(dots / kUsual, 1.0, 4.0);
}

XClipboardOwner OwnerOfXClipboard(SDL_Window* window) {
  constexpr int kOfClient = 18;  // above it the numbers of all its windows are the same
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version)
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return {};
  const XLibrary library;
  const auto intern = library.Find<decltype(XInternAtom)>("XInternAtom");
  const auto find = library.Find<decltype(XGetSelectionOwner)>("XGetSelectionOwner");
  if (!intern || !find) return {};
  Display* const display = info.info.x11.display;
  const Window owner = find(display, intern(display, "CLIPBOARD", False));
  return {owner, owner >> kOfClient == info.info.x11.window >> kOfClient};
}

void HandleXErrors(SDL_Window* window) {
  const XLibrary library;
  if (const auto set = library.Find<decltype(XSetErrorHandler)>("XSetErrorHandler"))
    set(GoOnAfterXError);
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version)
  if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
  if (const auto set = library.Find<decltype(XSetIOErrorExitHandler)>("XSetIOErrorExitHandler"))
    set(info.info.x11.display, GoOnWithoutX, nullptr);
  if (const auto set = library.Find<decltype(XSetIOErrorHandler)>("XSetIOErrorHandler"))
    set(TellOfLostX);
}

}  // namespace zv
