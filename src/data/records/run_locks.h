// Records that the methods of a run (see run_state.h) have looked at.
#pragma once

namespace zv {

// To be called when a run has just begun: those that it hasn't changed are free for others when it
// ends. What the process had locked before stays so.
void ReleaseLocksAfterRun();

}  // namespace zv
