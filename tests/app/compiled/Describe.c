// 4 text (text, real)
#include "calls.h"

// Joins a name, a colon and a number into the result, "Average" and 4.5 to "Average: 4.5", and
// releases its own texts.
void Describe(int32_t index, ZvAddress* values, int32_t count) {
  Value number = {kZvText}, *const colon = TEXT(": ");
  COMMAND(kNumberToText, &number, PARAMETER(2));
  ZV_ROUTINE(kZvJoinTextText, int32_t, Value*, Value*, Value*)(PARAMETER(0), PARAMETER(1), colon);
  ZV_ROUTINE(kZvJoinTextText, int32_t, Value*, Value*, Value*)(PARAMETER(0), PARAMETER(0), &number);
  RELEASE(&number);
  RELEASE(colon);
}
