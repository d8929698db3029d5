// What entries need of parts of the program that they don't know.
#pragma once

#include <cstdint>

namespace zv {

class VFormObject;

// Default: splitters stay where they are.
struct SplitterHost {
  void (*TrackSplit)(VFormObject& splitter) = [](VFormObject&) {};  // while the mouse is down
  void (*MoveFormSplitterBy)(VFormObject& splitter, int16_t distance) = [](VFormObject&, int16_t) {
  };
};
inline constinit SplitterHost gSplitterHost;

// For the help key and F1 in the forms of a database. False, the default: there is no help.
using HelpHook = bool (*)();
inline constinit HelpHook gShowHelp = [] { return false; };

}  // namespace zv
