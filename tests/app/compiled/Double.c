// 5 any (pointer)
#include "calls.h"

// Reads the number behind a pointer, doubles it, and writes it back by the same access with 1 for
// 0.
void Double(int32_t index, ZvAddress* values, int32_t count) {
  Value number = {kZvReal};
  void* access[] = {&number, PARAMETER(1), 0, 0};
  ZV_ROUTINE(kZvFollowPointer, void, void**, int32_t)(access, 0);
  number.as.real *= 2;
  ZV_ROUTINE(kZvFollowPointer, void, void**, int32_t)(access, 1);
}
