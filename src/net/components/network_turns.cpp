#include "net/components/network_turns.h"

#include "platform/base/clock.h"

namespace zv {
namespace {

uint32_t gFirstTurn = 0, gLastTurn = 0;  // ticks; the first one since the last break

}  // namespace

void NoteNetworkTurn() {
  if (TicksOfNetworkTurns() == 0) gFirstTurn = TickCount();
  gLastTurn = TickCount();
}

uint32_t TicksOfNetworkTurns() {
  constexpr uint32_t kBreak = 3 * kTicksPerSecond / 4;
  const uint32_t now = TickCount();
  return now - gLastTurn < kBreak ? now - gFirstTurn : 0;
}

}  // namespace zv
