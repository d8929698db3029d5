#pragma once

#include <optional>

namespace zv {

// How large the user has made the host's window, in its own units. None: he never did.
struct HostWindowSize {
  int width = 0, height = 0;
};
std::optional<HostWindowSize> RememberedWindowSize();
void RememberWindowSize(HostWindowSize size);  // once he is done with it

}  // namespace zv
