/*
 * Counts how deep each process is inside, and how many processes are, so nested calls make one
 * holder. Others may run when nobody holds it or time is up.
 */
#include "lang/interp/scheduler/exclusive_section.h"

#include <cstdlib>
#include <utility>

#include "platform/base/clock.h"

namespace zv {

void ExclusiveSection::Enter() {
  const ProcessNumber process = gProcesses.Current();
  if (fDepths.size() <= static_cast<size_t>(process)) fDepths.resize(process + 1);
  if (fDepths[process]++ > 0) return;
  ++fHolders;
  NoteHeldBy(process);
}

void ExclusiveSection::Leave() {
  const ProcessNumber process = gProcesses.Current();
  // Leaving without having entered changes nothing.
  if (DepthOf(process) == 0 || --fDepths[process] > 0) return;
  --fHolders;
  NoteFreedBy(process);
}

bool ExclusiveSection::LetsRun(ProcessNumber process) const {
  return !IsTaken() || fIsOver || DepthOf(process) > 0;
}

void ExclusiveSection::CheckTime() {
  constexpr int32_t kLongest = 900;  // ticks
  if (!IsTaken()) {
    fHasTimer = fIsOver = false;
  } else if (!std::exchange(fHasTimer, true)) {
    // The first turn that finds it taken only starts the clock.
    fStart = TickCount();
  } else {
    // The signed difference stays right when the tick counter wraps round.
    fIsOver = std::abs(static_cast<int32_t>(TickCount() - fStart)) > kLongest;
  }
}

void ExclusiveSection::ReleaseAllOf(ProcessNumber process) {
  if (DepthOf(process) == 0) return;
  fDepths[process] = 0;
  --fHolders;
}

}  // namespace zv
