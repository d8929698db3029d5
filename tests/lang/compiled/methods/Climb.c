// 1003 real (real)
// 1 + 2 + … by calling itself, and AddUp at the end.
void Climb(int32_t index, ZvAddress* values, int32_t count) {
  const double number = ((ZvCodeValue*)values[1])->as.real;
  ZvCodeValue result = {kZvReal}, next = {kZvReal, 0, {.real = number - 1}},
              own = {kZvReal, 0, {.real = number}};
  ZvAddress passed[] = {(ZvAddress)&result, (ZvAddress)&next, (ZvAddress)&own};
  // Above 0 this calls itself with one value, else AddUp with two. At 0, AddUp gets -1 and 0 and
  // answers -1, and the 1 added below makes 0.
  const int32_t method = number > 0 ? kClimb : kAddUp;
  ((ZvCodeMethod*)zvRoutines[kZvRoutineCount + method - 1])(method, passed, 2 - (number > 0));
  ((ZvCodeValue*)values[0])->as.real = result.as.real + (number > 0 ? number : 1);
}
