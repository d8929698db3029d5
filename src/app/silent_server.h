#pragma once

namespace zv {

// From now on the user hears of it when the program waits for a server that says nothing, and can
// quit all the same.
void WatchForSilentServer();

// The program has been told to end by a signal: nobody waits for such a server any more.
void StopWaitingForServer();

}  // namespace zv
