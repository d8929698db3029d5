// While a process asks its user something that concerns all, such as what to do without a server,
// the others stand still. After 15 seconds they go on.
#pragma once

#include <cstdint>
#include <vector>

#include "toolbox/core/processes.h"

namespace zv {

class ExclusiveSection final : public ProcessClaim {
 public:
  void Enter();  // calls nest; several processes may hold it
  void Leave();
  bool IsTaken() const { return fHolders > 0; }
  bool LetsRun(ProcessNumber process) const;

  // Once in every turn of the main loop.
  void CheckTime();

  void ReleaseAllOf(ProcessNumber process) override;

 private:
  int DepthOf(ProcessNumber process) const {
    return static_cast<size_t>(process) < fDepths.size() ? fDepths[process] : 0;
  }

  std::vector<int> fDepths;  // by process number
  int fHolders = 0;
  bool fHasTimer = false, fIsOver = false;
  uint32_t fStart = 0;  // ticks
};
inline ExclusiveSection gExclusiveSection;

}  // namespace zv
