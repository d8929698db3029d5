// Whether the running process sees what only designers see.
#pragma once

namespace zv {

struct StructureHost {
  // The design environment runs in a process of its own, which sees also what is invisible.
  bool (*IsDesignProcess)() = [] { return false; };
};
inline constinit StructureHost gStructureHost;

}  // namespace zv
