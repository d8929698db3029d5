// 1 any ()
#include "calls.h"

/* The method of a button. */
void Pressed(int32_t index, ZvAddress* values, int32_t count) {
  vTotal.as.real = 0;
  METHOD(kForever, 0);
  METHOD(kNote, 0, TEXT("not reached"));
}
