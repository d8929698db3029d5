// Plug-ins, as processes see them.
#pragma once

#include <cstdint>

namespace zv {

// Messages that all plug-ins get. Default: there are none.
enum PluginMessage : int16_t { kProcessStartsMessage = -3, kProcessEndsMessage = -4 };
struct PluginHost {
  void (*Broadcast)(PluginMessage) = [](PluginMessage) {};
};
inline constinit PluginHost gPluginHost;

}  // namespace zv
