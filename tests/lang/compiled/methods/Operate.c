// 1006 text (longint, any, any)
// The operator with this number, as compiled code has it work.
void Operate(int32_t index, ZvAddress* values, int32_t count) {
  const int32_t number = ((ZvCodeValue*)values[1])->as.longint;
  const int isOrder = (number >= kZvCompareTexts && number <= 2055);
  // A command that writes no order leaves this 7, which then shows up in Count.
  int16_t order = 7;
  ZvCodeValue result = {kZvUndefined};
  // Comparisons write a 16-bit order and the other operators a whole value, so the first address
  // must fit the number.
  ZvAddress call[] = {isOrder ? (ZvAddress)&order : (ZvAddress)&result, values[2], values[3]};
  ZV_ROUTINE(kZvCallCommand, void, int32_t, int32_t, ZvAddress*)(number, 2, call);
  if (isOrder) {
    Count.as.longint = order;
  } else if (result.type == kZvText) {
    ZV_ROUTINE(kZvTextToText, int32_t, ZvCodeValue*, ZvCodeValue*)
    ((ZvCodeValue*)values[0], &result);
    ZV_ROUTINE(kZvClearValue, void, ZvCodeValue*)(&result);
  } else if (result.type == kZvDate) {
    // Puts the date into one number: 5 March 1999 becomes 19990305.
    Count.as.longint =
        result.as.date.year * 10000 + result.as.date.month * 100 + result.as.date.day;
  } else {
    // The cast cuts toward zero, so 2.9 becomes 2.
    Count.as.longint = (int32_t)result.as.real;
  }
}
