// Splitters that the user drags.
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

}  // namespace zv
