// What designers set of the parts of a list box: of the whole, of its columns and their headers,
// and of the fonts and colours that these have.
#pragma once

#include "design/formeditor/properties/property_texts.h"
#include "forms/grid/list_box_object.h"

namespace zv {

template <class Part>
struct PartSetting {
  int16_t name;
  PropertyForm form;
  PropertyChoices choices;
  PropertyValue (*get)(const Part& part);
  PropertyFault (*set)(Part& part, const PropertyValue& value);  // says what is wrong
  std::vector<std::string> (*offered)() = nullptr;               // in place of fixed choices
};
template <class Part>
using PartSettings = std::vector<PartSetting<Part>>;

const PartSettings<VLayoutGrid>& SettingsOfListBox();
const PartSettings<GridFont>& SettingsOfFont();
const PartSettings<GridColours>& SettingsOfColours();

const PartSettings<GridColumn>& SettingsOfColumn();
const PartSettings<GridColumn>& SettingsOfWidth();
const PartSettings<GridColumn>& SettingsOfEntry();
const PartSettings<GridColumn>& SettingsOfFormat(GridArrayKind kind);

const PartSettings<GridHeader>& SettingsOfHeader();

}  // namespace zv
