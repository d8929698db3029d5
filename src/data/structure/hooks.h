// What the structure needs of rooms above it. Each hook works by itself until a higher room fills
// it in its Install...().
#pragma once

namespace zv {

struct StructureHost {
  // The design environment runs in a process of its own, which sees also what is invisible.
  bool (*IsDesignProcess)() = [] { return false; };
};
inline constinit StructureHost gStructureHost;

}  // namespace zv
