// Requests of visitors who have a session, and how they get one.
#pragma once

#include <cstdint>

namespace zv {

class WebSession;

// "/ZvMETHOD/method/text" begins a session, in which the method runs.
int32_t WebBeginSession();
int32_t WebDispatchContextURL();

// The visitor's next session takes over what this one couldn't store, also where another window of
// his browser has had a later one.
void KeepWaitingEntries(const WebSession& session);

}  // namespace zv
