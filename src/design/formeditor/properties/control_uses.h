// What users do with a control, and which of its settings mean something then: nobody types into a
// button. Objects keep all settings, also for the kinds that they may become; lists show those that
// mean something.
#pragma once

#include <cstdint>

#include "data/structure/table_definition.h"
#include "forms/model/layout/layout_object.h"

namespace zv {

using ControlUses = uint16_t;                                                     // a bit for each
ControlUses UseOfControl(const LayoutObject& object, TableDefinition formTable);  // 0: none
bool HasMeaning(int16_t property, ControlUses uses);                              // for all these

}  // namespace zv
