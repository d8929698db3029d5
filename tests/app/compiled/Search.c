// 11 any ()
#include "calls.h"

// Repeats a command, unlike Forever, until vTotal is negative; only then is Note called.
void Search(int32_t index, ZvAddress* values, int32_t count) {
  Value table = {kZvField, 1, {.field = {0, 1, 0}}};
  while (vTotal.as.real >= 0) COMMAND(kSelectAllRecords, 0, &table);
  METHOD(kNote, 0, TEXT("not reached"));
}
