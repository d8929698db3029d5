// The machine that the program runs on, as other subsystems and the server are told about it.
#pragma once

#include <cstdint>

#include "platform/base/machine.h"
#include "toolbox/core/pstring.h"

namespace zv {

// In bytes.
inline uint32_t GetPhysicalMemorySize() { return static_cast<uint32_t>(HostPhysicalMemory()); }
inline uint32_t GetWiredMemorySize() { return static_cast<uint32_t>(HostWiredMemory()); }
inline uint32_t GetFreeMemorySize() { return static_cast<uint32_t>(HostFreeMemory()); }

enum SystemInfo : uint8_t {
  kSystemName = 0,
  kComputerName = 1,  // that the owner gave it; empty when it has other than Mac characters
  kSystemRelease = 2,
  kSystemVersion = 3,
  kNetworkNodeName = 4,
  kLoginName = 5,
};

// False, and an empty text: not known.
bool GetSystemInfoString(uint8_t kind, PBuffer text);

}  // namespace zv
