// The list of related records that stands below the fields of a form.
#pragma once

#include <optional>
#include <vector>

#include "design/wizard/build_form.h"
#include "design/wizard/field_layout.h"

namespace zv {

// The list form that is to be made together with the form. Nothing: the recipe names a stored one.
struct ListOfSubform {
  TableDefinition table;
  AFieldGroupArray fields;
  BuiltForm built;
};
std::optional<ListOfSubform> BuildListOfSubform(const SubformChoice& choice,
                                                TableDefinition formTable);

struct PlacedSubform {
  int32_t page = 0;  // 0: there is none
  Rect bounds{};     // from the corner of the room for the fields
};

// Below the fields of the last page, or on one more.
PlacedSubform PlaceSubform(FormMaker& maker, const StyleNumbers& numbers, const FieldRoom& room,
                           std::vector<PlacedPage>& pages);
// With its buttons. `area`: where the fields are.
NewObjects MakeSubform(FormMaker& maker, const PlacedSubform& placed, const Rect& area);

}  // namespace zv
