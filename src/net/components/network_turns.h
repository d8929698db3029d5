// When the network gets time. While a dialog of the platform holds up the main loop it gets none,
// and nobody takes what has arrived.
#pragma once

#include <cstdint>

namespace zv {

void NoteNetworkTurn();
uint32_t TicksOfNetworkTurns();  // without a break

}  // namespace zv
