// 13 any ()
#include "calls.h"

/* What error methods do often sets OK to 1 again. */
void Trouble(int32_t index, ZvAddress* values, int32_t count) {
  vError.as.real = ERROR.as.real;
  Value table = {kZvField, 1, {.field = {0, 1, 0}}}, field = {kZvField, 1, {.field = {1, 1, 0}}};
  ZvCodePlace equal = {0, 1, kZvMarkAlone, 6};
  Value* const none = TEXT("none");
  COMMAND(kQuery, 0, &table, &field, &equal, none);
  vError.as.real += 1000 * OK.as.real;
  RELEASE(none);
}
