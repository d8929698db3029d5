// Values of records that were stored before the type of their field was changed.
#pragma once

#include <cstdint>

#include "toolbox/core/typed_value.h"

namespace zv {

// The empty value of a field, as records are read.
void MakeEmptyFieldValue(uint8_t fieldType, TypedValue& value);

// Into the type of another field. What doesn't convert becomes empty. Texts become alphas, since
// nobody would own their characters.
void ConvertFieldValue(const TypedValue& stored, uint8_t fieldType, TypedValue& value);

}  // namespace zv
