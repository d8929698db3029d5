// 1001 text (text, string 10)
#define JOIN(target, a, b) \
  ZV_ROUTINE(kZvJoinTextText, int32_t, ZvCodeValue*, ZvCodeValue*, ZvCodeValue*)(target, a, b)

// The first text, the second one and its third character. What both come to is kept.
void JoinTexts(int32_t index, ZvAddress* values, int32_t count) {
  ZvCodeValue* const result = (ZvCodeValue*)values[0];
  ZV_STRING(1) character = {kZvString, 0, 1, {0}};
  ZvCodeValue joined = {kZvText};
  JOIN(&joined, (ZvCodeValue*)values[1], (ZvCodeValue*)values[2]);
  ZV_ROUTINE(kZvCharacterOfString, void, void*, ZvAddress, int32_t)(&character, values[2], 3);
  ZV_ROUTINE(kZvJoinTextString, int32_t, ZvCodeValue*, ZvCodeValue*, void*)
  (result, &joined, &character);
  ZV_ROUTINE(kZvTextToText, int32_t, ZvCodeValue*, ZvCodeValue*)(&Note, result);
  ZV_ROUTINE(kZvTextToString, int32_t, ZvCodeValue*, ZvCodeValue*)(&Short, result);
  ZV_ROUTINE(kZvClearValue, void, ZvCodeValue*)(&joined);
}
