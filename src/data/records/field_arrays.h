// The values that a field has in many records, as they come in an array.
#pragma once

#include <cstdint>

#include "toolbox/core/typed_value.h"

namespace zv {

// Whether its values arrive as the records have them: 8-byte integers would come as reals.
bool HasExactArray(uint8_t fieldType);

// As the record would have it. A text stays the array's. Where there is no such element, it is
// empty.
void ReadFieldInArray(const TypedValue& array, int32_t index, uint8_t fieldType, TypedValue& value);

}  // namespace zv
