// 2 real ()
#include "calls.h"

void AverageOfList(int32_t index, ZvAddress* values, int32_t count) {
  const double* const list = *(double**)vList.as.array.elements;
  double sum = 0;
  for (int32_t i = 1; i <= vList.as.array.count; ++i) sum += list[i];
  vTotal.as.real = sum;
  PARAMETER(0)->as.real = sum / vList.as.array.count;
}
