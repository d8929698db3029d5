// Values for fields of another type than theirs: they were stored before the type of their field
// was changed, or come from a related one.
#pragma once

#include <cstdint>
#include <optional>

#include "data/structure/table_definition.h"
#include "toolbox/core/typed_value.h"

namespace zv {

struct RecordBuffer;

// The empty value of a field, as records are read.
void MakeEmptyFieldValue(uint8_t fieldType, TypedValue& value);

// Into the type of another field. What doesn't convert becomes empty. Texts become alphas, since
// nobody would own their characters.
void ConvertFieldValue(const TypedValue& stored, uint8_t fieldType, TypedValue& value);

// Of the types that a relation can have. Texts and all larger ones never do.
bool HaveSameValue(const TypedValue& a, const TypedValue& b);
// Related fields may be numbers of different types. Answers the value as a field of this type has
// it; nothing: it can't.
std::optional<TypedValue> ValueForField(const TypedValue& value, uint8_t fieldType);
// Gives it to the field. False: the field can't have it, and stays as it is.
[[nodiscard]] bool SetRelatedValue(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                                   const TypedValue& value);

}  // namespace zv
