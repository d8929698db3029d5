// 3 real (real)
void FillList(int32_t index, ZvAddress* values, int32_t count) {
  const int32_t end = (int32_t)((ZvCodeValue*)values[1])->as.real;
  ZvCodePlace list = {0, 1, kZvPlaceOfVariable, 0, (ZvAddress)&vList, -1, -1};
  ZvCodeValue number = {kZvReal};
  // Slot 0 is for a result, which neither command gives; the parameters start at 1. Command 219
  // sees the number while it is still 0, command 911 the current index.
  ZvAddress empty[] = {0, (ZvAddress)&list, (ZvAddress)&number};
  ZV_ROUTINE(kZvCallCommand, void, int32_t, int32_t, ZvAddress*)(219, 2, empty);
  for (int32_t i = 1; i <= end; ++i) {
    number.as.real = i;
    ZV_ROUTINE(kZvCallCommand, void, int32_t, int32_t, ZvAddress*)(911, 2, empty);
  }
  ((ZvCodeValue*)values[0])->as.real = vList.as.array.count;
}
