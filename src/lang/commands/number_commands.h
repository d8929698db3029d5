// Commands that calculate with numbers.
#pragma once

#include <cstdint>

namespace zv {

void InstallNumberCommands();

// Halves, and what lies closely below, go away from zero. Places below 0 round to tens, hundreds…
double RoundToPlaces(double value, int32_t places);

}  // namespace zv
