// Requests of visitors who have a session, and how they get one.
#pragma once

#include <cstdint>

namespace zv {

// "/ZvMETHOD/method/text" begins a session, in which the method runs.
int32_t WebBeginSession();
int32_t WebDispatchContextURL();

}  // namespace zv
