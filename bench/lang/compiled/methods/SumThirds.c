// 1 real (real)
void SumThirds(int32_t index, ZvAddress* values, int32_t count) {
  const int32_t end = (int32_t)((ZvCodeValue*)values[1])->as.real;
  double sum = 0;
  // For 6 the terms are -1, -1, 3, -1, -1 and 6, together 5.
  for (int32_t i = 1; i <= end; ++i) sum += i % 3 == 0 ? i : -1;
  ((ZvCodeValue*)values[0])->as.real = sum;
}
