// 8 any ()
#include "calls.h"

// Counts up in vTotal without calling a command, so its own steps never end it.
void Forever(int32_t index, ZvAddress* values, int32_t count) {
  while (vTotal.as.real >= 0) vTotal.as.real += 1;
}
