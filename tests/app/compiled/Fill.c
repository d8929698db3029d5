// 7 any (real)
#include "calls.h"

// Empties vList and fills it with multiples of 1.5: 5 gives 1.5 to 7.5.
void Fill(int32_t index, ZvAddress* values, int32_t count) {
  COMMAND(kDeclareRealArray, 0, VARIABLE(&vList), REAL(0));
  for (int32_t i = 1; i <= PARAMETER(1)->as.real; ++i)
    COMMAND(kAppendToArray, 0, VARIABLE(&vList), REAL(i * 1.5));
}
