// 14 any (real)
#include "calls.h"

// Adds parameter 1 to vSum three times; vDone rises last, so whoever sees it raised finds all
// three additions made.
void Worker(int32_t index, ZvAddress* values, int32_t count) {
  Value process = {kZvReal};
  COMMAND(kCurrentProcess, &process);
  for (int i = 0; i < 3; ++i) {
    vSum.as.real += PARAMETER(1)->as.real;
    COMMAND(kDelayProcess, 0, &process, REAL(1));
  }
  ++vDone.as.longint;
}
