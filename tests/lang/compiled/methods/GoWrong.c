// 1005 longint (longint)
static int32_t Deeper(volatile int32_t* depth) {
  volatile int32_t own = *depth + 1;
  // own is read again after the inner call, so this is no tail call and each level keeps a frame
  // of its own.
  return own < 0 ? 0 : Deeper(&own) + own;
}

// Does what the number says, and nothing of it well.
void GoWrong(int32_t index, ZvAddress* values, int32_t count) {
  static const uint8_t name[] = "\7GoWrong";
  ((ZvCodeProcess*)zvProcess)->method = (ZvAddress)name;
  ((ZvCodeProcess*)zvProcess)->line = 7;
  ZvCodeValue kept = {kZvText};
  ZV_ROUTINE(kZvTextToText, int32_t, ZvCodeValue*, ZvCodeValue*)(&kept, &Note);
  // Being volatile, number is really read and written each time, so the compiler must keep the
  // endless loop of case 6.
  volatile int32_t number = ((ZvCodeValue*)values[1])->as.longint;
  switch (number) {
    case 1: *(volatile int32_t*)(number + 3) = 1; break;
    case 2: number = Deeper(&number); break;
    case 3: __asm__ volatile("sc"); break;
    case 4: number = ZV_ROUTINE(kZvDivide, int32_t, int32_t, int32_t)(1, 0); break;
    case 5:
      ZV_ROUTINE(kZvCheckIndex, int32_t, int32_t, int32_t, int32_t)(kZvRealArray, 3, 4);
      break;
    case 6:
      for (;;) ++number;
    case 7: zvRoutines[0] = 0; break;
    default: break;
  }
  // Only a case that comes out of the switch gets here and gives back the text in kept.
  ZV_ROUTINE(kZvClearValue, void, ZvCodeValue*)(&kept);
  ((ZvCodeValue*)values[0])->as.longint = 1;
}
