// A method that only waits still has the windows that plug-ins have opened for it.
#pragma once

#include <cstdint>

namespace zv {

// They get their events for so many ticks, or until somebody resumes the process.
void ServeWindowsWhileResting(int32_t ticks);

}  // namespace zv
