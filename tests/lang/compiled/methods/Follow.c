// 1004 real (pointer)
static void Go(ZvCodeValue* value, ZvAddress pointer, ZvAddress element, int32_t isWritten) {
  ZvAddress access[] = {(ZvAddress)value, pointer, element, 0};
  ZV_ROUTINE(kZvFollowPointer, void, ZvAddress*, int32_t)(access, isWritten);
}

// Adds 1 to what the pointer leads to, answers what it was, and makes Target lead to Numbers{2}.
void Follow(int32_t index, ZvAddress* values, int32_t count) {
  ZvCodeValue* const result = (ZvCodeValue*)values[0];
  Go(result, values[1], 0, 0);
  ZvCodeValue more = {kZvReal, 0, {.real = result->as.real + 1}};
  Go(&more, values[1], 0, 1);
  ZvCodeReference numbers = {5, kZvVariableAddress, (ZvAddress)&Numbers};
  ZvCodeValue second = {kZvLongint, 0, {.longint = 2}};
  ZV_ROUTINE(kZvMakeElementPointer, void, ZvCodeValue*, ZvCodeReference*, ZvCodeValue*, int32_t)
  (&Target, &numbers, &second, 0);
}
