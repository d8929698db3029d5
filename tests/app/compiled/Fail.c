// 6 any ()
#include "calls.h"

void Fail(int32_t index, ZvAddress* values, int32_t count) {
  COMMAND(kAppendToArray, 0, VARIABLE(&vTotal), REAL(1));
  vTotal.as.real = vError.as.real;
  Value field = {kZvField, 1, {.field = {1, 1, 0}}};
  COMMAND(kZvWriteField, 0, &field, REAL(1));
  vError.as.real += 100 * vTotal.as.real;
}
