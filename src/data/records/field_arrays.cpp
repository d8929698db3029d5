/*
 * Turns one element of an array into a field's value: it first makes the empty value of the
 * field's type, then fills in the member that this type uses.
 */
#include "data/records/field_arrays.h"

#include "data/records/field_conversion.h"
#include "lang/values/array_type.h"
#include "lang/values/array_value.h"
#include "net/protocol/structure_records.h"

namespace zv {

bool HasExactArray(uint8_t fieldType) {
  return fieldType == kTextField || (IsIndexableType(fieldType) && fieldType != kInteger64Field);
}

void ReadFieldInArray(const TypedValue& array, int32_t index, uint8_t fieldType,
                      TypedValue& value) {
  MakeEmptyFieldValue(fieldType, value);
  switch (fieldType) {
    case kAlphaField: GetTextArrayElement(array, index, PBuffer(value.alpha)); break;
    case kTextField:
      // Any other array, or an index past the count, leaves the empty text made above.
      if (array.type == kZvTextArray && index <= array.array.count)
        value.text = ElementAt<ZvText>(array, index);
      break;
    case kRealField: value.real = GetArrayElementAsReal(array, index); break;
    case kDateField: GetDateArrayElement(array, index, value.date); break;
    case kBooleanField: value.boolean = GetBooleanArrayElement(array, index); break;
    case kIntegerField: value.integer = GetIntegerArrayElement(array, index); break;
    // Longints and times end here, as both are kept in longint.
    default: value.longint = GetArrayElementAsLong(array, index);
  }
}

}  // namespace zv
