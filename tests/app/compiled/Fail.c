// 6 any ()
#include "calls.h"

void Fail(int32_t index, ZvAddress* values, int32_t count) {
  COMMAND(kAppendToArray, 0, VARIABLE(&vTotal), REAL(1));
}
