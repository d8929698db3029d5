// 1002 longint ()
// Doubles all numbers, and has the command "Values" append one to them.
void DoubleAll(int32_t index, ZvAddress* values, int32_t count) {
  for (int32_t i = 1; i <= Numbers.as.array.count; ++i) {
    double* const elements = *(double**)Numbers.as.array.elements;
    elements[i] *= 2;
  }
  ZvCodePlace place = {0, 1, kZvPlaceOfVariable, 0, (ZvAddress)&Numbers, -1, -1};
  ZvCodeValue last = {kZvReal, 0, {.real = 99}};
  ZvAddress call[] = {0, (ZvAddress)&place, (ZvAddress)&last};
  ZV_ROUTINE(kZvCallCommand, void, int32_t, int32_t, ZvAddress*)(4, 2, call);
  ((ZvCodeValue*)values[0])->as.longint = Numbers.as.array.count;
}
