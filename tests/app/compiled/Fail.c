// 6 any ()
#include "calls.h"

// Appends to a plain number, writes a field and uses a set named "nowhere". vError ends as the
// first two errors plus 10000 times OK.
void Fail(int32_t index, ZvAddress* values, int32_t count) {
  COMMAND(kAppendToArray, 0, VARIABLE(&vTotal), REAL(1));
  vTotal.as.real = vError.as.real;
  Value field = {kZvField, 1, {.field = {1, 1, 0}}};
  COMMAND(kZvWriteField, 0, &field, REAL(1));
  vTotal.as.real += vError.as.real;
  Value* const nowhere = TEXT("nowhere");
  COMMAND(kUseSet, 0, nowhere);
  vError.as.real = vTotal.as.real + 10000 * OK.as.real;
  RELEASE(nowhere);
}
