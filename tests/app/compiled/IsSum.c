// 9 boolean ()
#include "calls.h"

// Answers whether the first field matches "Sum@"; CountOnes hands it to a query by name.
void IsSum(int32_t index, ZvAddress* values, int32_t count) {
  Value field = {kZvField, 1, {.field = {1, 1, 0}}}, *const sum = TEXT("Sum@");
  COMMAND(kZvCombine, PARAMETER(0), &field, sum, (void*)6);
  RELEASE(sum);
}
