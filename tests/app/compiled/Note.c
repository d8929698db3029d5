// 10 any (text)
#include "calls.h"

// Saves a new record with the given text in field 1 and, in field 2, whether the code runs
// compiled.
void Note(int32_t index, ZvAddress* values, int32_t count) {
  Value table = {kZvField, 1, {.field = {0, 1, 0}}}, field = {kZvField, 1, {.field = {1, 1, 0}}};
  COMMAND(kCreateRecord, 0, &table);
  COMMAND(kZvWriteField, 0, &field, PARAMETER(1));
  field.as.field.field = 2;
  Value isCompiled = {kZvBoolean};
  COMMAND(kIsCompiled, &isCompiled);
  COMMAND(kZvWriteField, 0, &field, &isCompiled);
  COMMAND(kSaveRecord, 0, &table);
}
