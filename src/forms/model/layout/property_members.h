// How members of objects, and of their parts, become values of properties and back: for the tables
// that say which properties there are.
#pragma once

#include <cstdint>
#include <string>
#include <type_traits>

#include "forms/model/layout/object_properties.h"

namespace zv {

// Null: it is of another kind.
template <class Kind>
const Kind* As(const LayoutObject& object) {
  return dynamic_cast<const Kind*>(&object);
}
template <class Kind>
Kind& To(LayoutObject& object) {
  return dynamic_cast<Kind&>(object);
}

inline int32_t NumberOf(const PropertyValue& value) {
  const int32_t* number = std::get_if<int32_t>(&value);
  return number ? *number : 0;
}
inline std::string TextOf(const PropertyValue& value) {
  const std::string* text = std::get_if<std::string>(&value);
  return text ? *text : std::to_string(std::get<int32_t>(value));
}

template <class Field>
PropertyValue ReadMember(const Field& field) {
  if constexpr (requires { field.View(); })
    return std::string(field.View());
  else
    return static_cast<int32_t>(field);
}

template <class Field>
PropertyFault WriteMember(Field& field, const PropertyValue& value) {
  if constexpr (requires { field.View(); })
    field = TextOf(value);
  else if constexpr (std::is_same_v<Field, bool>)
    field = NumberOf(value) != 0;
  else
    field = static_cast<Field>(NumberOf(value));
  return PropertyFault::kNone;
}

}  // namespace zv
