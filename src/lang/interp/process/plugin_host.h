// Plug-ins, as processes and the running code see them. Which commands there are: method_lookup.h.
#pragma once

#include <cstdint>

#include "platform/base/memory.h"

namespace zv {

// Messages that all plug-ins get. Default: there are none.
enum PluginMessage : int16_t { kProcessStartsMessage = -3, kProcessEndsMessage = -4 };
struct PluginHost {
  void (*Broadcast)(PluginMessage) = [](PluginMessage) {};
  // `command` counts from 1 in gPluginNames. `cells` has the address of each parameter's cell, and
  // `result` is that of the result, as zvplugin.h describes them. A plug-in that may not be called
  // raises an error.
  void (*CallCommand)(int16_t command, void** cells, void* result) = [](int16_t, void**, void*) {};
  // Whether the program only lent it to the running plug-in, and still owns it.
  bool (*IsLent)(Handle) = [](Handle) { return false; };
  // Those that plug-ins have opened in the running process, whether they agree or not.
  void (*CloseWindows)() = [] {};
};
inline constinit PluginHost gPluginHost;

}  // namespace zv
