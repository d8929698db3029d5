// What happens when an allocation can't be satisfied: the rooms above give up their caches, see
// gMemoryPressure, and at last the emergency reserve goes.
#pragma once

#include <cstdint>

namespace zv {

// Installs the grow zone and makes the reserve.
void InstallGrowZone();

// Called by the main loop: makes the reserve again once memory is no longer short.
void RestoreEmergencyReserve();
void DisposeEmergencyReserve();

// True from the moment when the reserve was used up until it is made again.
bool ReserveReleased();

// Tells the user that memory is low, and leaves kMemoryLowError as the last error.
void MemoryLowAlert();

}  // namespace zv
