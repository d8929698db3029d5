// How processes learn that resources of the structure have changed. A callback always runs in the
// process that registered it, when that process next waits for events.
#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"

namespace zv {

enum ResourceChange : int16_t { kResourceWritten = 1, kResourceAdded = 2, kResourceRemoved = 3 };

// Raised with every change. Who keeps something that was made from resources looks whether it is
// still good.
inline uint32_t gResourceChanges = 0;

using ResourceListener = void (*)(uint32_t type, int16_t id, int16_t change);

// For the running process, until it ends. A listener belongs to the last process that registered it
// for the type.
void RegisterResourceListener(uint32_t type, ResourceListener listener);
void UnregisterResourceListener(uint32_t type, ResourceListener listener);

void NotifyResourceListeners(uint32_t type, int16_t id, int16_t change);
// For one process alone. Ignored when it has ended, or never registered a listener.
void PostResourceMessage(ProcessNumber process, ResourceListener listener, uint32_t type,
                         int16_t id, int16_t change);

// Calls the listeners of the running process. Its event wait does this.
void DeliverResourceMessages();

}  // namespace zv
