// What happens when an allocation can't be satisfied: the rooms above give up their caches, see
// AtMemoryPressure, and at last the emergency reserve goes.
#pragma once

#include <cstdint>

namespace zv {

// False while a caller would rather fail than use up the reserve, see StKeepReserve.
inline constinit bool gMayReleaseReserve = true;
// True while code of a plug-in runs or the main loop waits for events: the reserve is kept then.
// The scheduler exchanges it at every switch.
inline constinit bool gReserveIsHeld = false;

// Makes the reserve and asks the platform to call on us.
void InstallGrowZone();

// Called by the main loop: makes the reserve again once memory is no longer short.
void RestoreEmergencyReserve();
void DisposeEmergencyReserve();
// True from the moment when the reserve was used up until it is made again.
bool ReserveReleased();

// Tells the user that memory is low, and leaves kMemoryLowError as the last error.
void MemoryLowAlert();

}  // namespace zv
