#pragma once

struct SDL_Window;

namespace zv {

// The descriptor over which its events come. -1: it is a window of another window system.
int ConnectionOfXWindow(SDL_Window* window);
// How much larger than usual the desktop wants its programs. 1 where it doesn't say.
double ScaleOfXDesktop(SDL_Window* window);
// Whether this program has put there what the clipboard holds. False: also on other systems.
bool OwnsXClipboard(SDL_Window* window);
// A request that fails changes nothing for the user. When the display is gone, the program ends at
// once: the library would run its end in the middle of whatever is under way.
void HandleXErrors();

}  // namespace zv
