// How members of objects, and of their parts, become values of properties and back: for the tables
// that say which properties there are.
#pragma once

#include <cstdint>
#include <string>
#include <type_traits>

#include "forms/model/layout/object_properties.h"

namespace zv {

template <class Kind>
constexpr bool IsRecordOf(FormObjectKind record) {
  if constexpr (std::is_same_v<Kind, VarObject>) return record == kActiveObject;
  if constexpr (std::is_same_v<Kind, FieldObject>) return record == kFieldObject;
  if constexpr (std::is_same_v<Kind, SubFormObject>) return record == kSubformObject;
  if constexpr (std::is_same_v<Kind, MatrixObject>) return record == kMatrixObject;
  if constexpr (std::is_same_v<Kind, EditableObject>)
    return record == kActiveObject || record == kFieldObject;
  if constexpr (std::is_same_v<Kind, StaticTextObject>)
    return record == kTextObject || record == kGroupBoxObject;
  if constexpr (std::is_same_v<Kind, ImageObject>)
    return record == kPictureObject || record == kLibraryPictureObject;
  if constexpr (std::is_same_v<Kind, LibraryImageObject>) return record == kLibraryPictureObject;
  if constexpr (std::is_same_v<Kind, DrawingObject>)
    return record == kRectangleObject || record == kRoundRectObject || record == kOvalObject ||
           record == kLineObject || record == kMatrixObject;
}

// Null: it is of another kind. Its record tells in far less time than a cast would, and lists of
// properties ask each selected object for all that there are.
template <class Kind>
const Kind* As(const LayoutObject& object) {
  if constexpr (std::is_base_of_v<Kind, LayoutObject>) {
    return &object;
  } else if constexpr (std::is_same_v<Kind, ControlSettings>) {
    return As<EditableObject>(object);
  } else if constexpr (std::is_same_v<Kind, SubformSettings>) {
    return As<SubFormObject>(object);
  } else {
    return IsRecordOf<Kind>(object.GetRecordKind()) ? static_cast<const Kind*>(&object) : nullptr;
  }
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

// How users enter data there; made anew where the object has the usual rules. Those of lists with
// branches let nobody rename their rows.
inline DisplayAttributes& MakeEntry(LayoutObject& object) {
  auto& entry = To<EditableObject>(object).entry;
  if (entry) return *entry;
  const auto* variable = dynamic_cast<const VarObject*>(&object);
  entry.emplace().isEnterable = !variable || variable->displayType != kHierarchicalListDisplay;
  return *entry;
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
