// How new objects begin to look: what was chosen from the menus while nothing was selected. It
// holds for all forms until the program ends. A template of the user goes before it.
#pragma once

#include "design/formeditor/properties/property_rows.h"

namespace zv {

const PropertyRow* FindNewLook(int16_t property);  // by the item of its name; null: there is none
void UseNewLooks(LayoutObject& object);

}  // namespace zv
