// 3 real ()
#include "calls.h"

/* Ways to look for records: by a field, by a method, in an order, and for their number alone. */
void CountOnes(int32_t index, ZvAddress* values, int32_t count) {
  // Field number 0 stands for the table itself.
  Value table = {kZvField, 1, {.field = {0, 1, 0}}}, field = {kZvField, 1, {.field = {1, 1, 0}}};
  Value found = {kZvReal}, *const total = TEXT("Total@"), *const isSum = TEXT("IsSum");
  ZvCodePlace equal = {0, 1, kZvMarkAlone, 6}, less = {0, 1, kZvMarkAlone, 4};
  ZvCodePlace formula = {0, 1, kZvMethodAsFormula, 0, (ZvAddress)isSum};
  COMMAND(kQuery, 0, &table, &field, &equal, total);
  COMMAND(kRecordsInSelection, &found, &table);
  // The four results share one number: the first counts ones, the second tens, the third hundreds
  // and the last ten thousands. The length in the third may thus have two digits.
  PARAMETER(0)->as.real = found.as.real;
  COMMAND(kQueryByFormula, 0, &table, &formula);
  COMMAND(kRecordsInSelection, &found, &table);
  PARAMETER(0)->as.real += 10 * found.as.real;
  COMMAND(kSelectAllRecords, 0, &table);
  COMMAND(kOrderBy, 0, &field, &less);
  COMMAND(kLength, &found, &field);
  PARAMETER(0)->as.real += 100 * found.as.real;
  // The next query puts its number of records into `found`; the destination must be set back to 0
  // afterwards, or later queries would do the same.
  COMMAND(kSetQueryDestination, 0, REAL(3), VARIABLE(&found));
  COMMAND(kQuery, 0, &table, &field, &equal, total);
  COMMAND(kSetQueryDestination, 0, REAL(0));
  PARAMETER(0)->as.real += 10000 * found.as.real;
  RELEASE(total);
  RELEASE(isSum);
}
