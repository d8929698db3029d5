// 2 real (real, text)
void SumLengths(int32_t index, ZvAddress* values, int32_t count) {
  const int32_t end = (int32_t)((ZvCodeValue*)values[1])->as.real;
  ZvCodeValue length = {kZvReal};
  // The length comes back through slot 0. Slot 1 passes on the caller's own text, so the loop
  // copies nothing here.
  ZvAddress call[] = {(ZvAddress)&length, values[2]};
  double sum = 0;
  for (int32_t i = 1; i <= end; ++i) {
    ZV_ROUTINE(kZvCallCommand, void, int32_t, int32_t, ZvAddress*)(16, 1, call);
    sum += length.as.real;
  }
  ((ZvCodeValue*)values[0])->as.real = sum;
}
