// 1008 longint (longint)
// Doubles the number, and the plug-in puts a word into Note.
void AskPlugin(int32_t index, ZvAddress* values, int32_t count) {
  static const char name[] = "\6Double";
  ZvCodePlace note = {0, 1, kZvPlaceOfVariable, 0, (ZvAddress)&Note, -1, -1};
  struct {
    ZvAddress name, values[3];
  } call = {(ZvAddress)name, {values[0], values[1], (ZvAddress)&note}};
  ZV_ROUTINE(kZvCallPlugin, void, void*, int32_t)(&call, 2);
}
