// Finds places for the fields of forms that show one record.
#pragma once

#include <span>
#include <vector>

#include "design/wizard/object_makers.h"
#include "design/wizard/styles/form_decorator.h"

namespace zv {

struct PlacedField {
  ChosenField field;
  Rect label{}, bounds{};  // the label is empty when there is none
  bool mayGrow = false;    // nothing stands at the right of it
};

struct PlacedGroup {
  PView name;     // of the caller's group; empty: loose fields
  Rect bounds{};  // around labels and fields
  std::vector<PlacedField> fields;
};

// Coordinates count from the corner of the room.
struct PlacedPage {
  std::vector<PlacedGroup> groups;
  int32_t width = 0, height = 0;
};

struct FieldRoom {
  int32_t width = 0, height = 0;
};

// In the order of the groups. Named ones stay together, unless not even an empty page holds them.
// With labels in a column all fields of a column stand below each other. `missing` gets what has no
// room, which happens only when there is one page.
std::vector<PlacedPage> PlaceFields(const FormMaker& maker, const AFormDecorator& style,
                                    std::span<const AFieldGroup> groups, const FieldRoom& room,
                                    std::vector<ChosenField>& missing);

}  // namespace zv
