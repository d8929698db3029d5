#pragma once

struct SDL_Window;

namespace zv {

// The descriptor over which its events come. -1: it is a window of another window system.
int ConnectionOfXWindow(SDL_Window* window);
// How much larger than usual the desktop wants its programs. 1 where it doesn't say.
double ScaleOfXDesktop(SDL_Window* window);
// Who has put there what the clipboard holds. 0: nobody, or another system.
struct XClipboardOwner {
  uint64_t window = 0;
  bool isThisProgram = false;
};
XClipboardOwner OwnerOfXClipboard(SDL_Window* window);
// A request that fails changes nothing for the user. When the display is gone, the program ends as
// when the desktop tells it to: the library would end it in the middle of whatever is under way.
void HandleXErrors(SDL_Window* window);

}  // namespace zv
