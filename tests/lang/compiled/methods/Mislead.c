// 1007 longint (longint)
static ZvAddress BytesOf(const ZvCodeValue* array) { return *(ZvAddress*)array->as.array.elements; }

static void Store(ZvCodeValue* array, int32_t index, ZvCodeValue* value) {
  ZvCodeReference reference = {5, kZvVariableAddress, (ZvAddress)array};
  ZvCodeValue element = {kZvLongint, 0, {.longint = index}}, pointer = {kZvPointer};
  ZV_ROUTINE(kZvMakeElementPointer, void, ZvCodeValue*, ZvCodeReference*, ZvCodeValue*, int32_t)
  (&pointer, &reference, &element, 0);
  ZvAddress access[] = {(ZvAddress)value, (ZvAddress)&pointer, 0, 0};
  ZV_ROUTINE(kZvFollowPointer, void, ZvAddress*, int32_t)(access, 1);
  ZV_ROUTINE(kZvClearValue, void, ZvCodeValue*)(&pointer);
}

// Leaves values that contradict themselves to the program.
void Mislead(int32_t index, ZvAddress* values, int32_t count) {
  ZvCodeValue empty = {kZvText}, number = {kZvLongint, 0, {.longint = 0x7FFF7FFF}};
  switch (((ZvCodeValue*)values[1])->as.longint) {
    case 1:  // an element that owns the array itself
      *(ZvAddress*)(BytesOf(&Names) + 6 + 2) = Names.as.array.elements;
      Store(&Names, 1, &empty);
      break;
    case 2:  // a text that goes on behind its array
      ((uint8_t*)BytesOf(&Slots))[2 + 2 * Slots.as.array.count] = 255;
      break;
    case 3: {  // a text in place of a field
      ZvAddress call[] = {0, (ZvAddress)&Note, (ZvAddress)&number};
      ZV_ROUTINE(kZvCallCommand, void, int32_t, int32_t, ZvAddress*)(kZvWriteField, 2, call);
      ZV_ROUTINE(kZvCallCommand, void, int32_t, int32_t, ZvAddress*)(kZvReadField, 2, call);
      break;
    }
    default: break;
  }
  ((ZvCodeValue*)values[0])->as.longint = 1;
}
