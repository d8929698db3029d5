// 15 any ()
#include "calls.h"

// Counts the records of table 1 into vTotal, has kDescribe make a text of it, passes that to kNote
// and releases both texts.
void WriteCount(int32_t index, ZvAddress* values, int32_t count) {
  Value table = {kZvField, 1, {.field = {0, 1, 0}}}, described = {kZvText};
  Value* const records = TEXT("Records");
  COMMAND(kRecordsInTable, &vTotal, &table);
  METHOD(kDescribe, &described, records, &vTotal);
  METHOD(kNote, 0, &described);
  RELEASE(&described);
  RELEASE(records);
}
