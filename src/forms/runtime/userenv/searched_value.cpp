#include "forms/runtime/userenv/searched_value.h"

#include "data/records/query_run.h"
#include "lang/values/value_kinds.h"
#include "net/protocol/structure_records.h"

namespace zv {

bool ReadSearchedValue(PView text, uint8_t fieldType, EntryMessages messages,
                       QueryCriterion& criterion) {
  if (!IsAnyNumber(fieldType) && fieldType != kDateField) {
    ParseQueryValue(text, fieldType, criterion);
    return true;
  }
  // Numbers beyond the range of the field are more or less than all that it holds.
  const bool isShort = fieldType == kIntegerField || fieldType == kLongintField;
  OwnedValue value;
  value.type = isShort ? uint8_t{kZvReal} : fieldType;
  value.integer64 = 0;
  if (!ConvertEntryToValue(text, value, nullptr, messages)) return false;
  isShort ? SetQueryNumber(value.real, fieldType, criterion) : criterion.SetValue(value);
  return true;
}

}  // namespace zv
