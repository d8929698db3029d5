// The settings of the open structure.
#pragma once

#include "net/protocol/structure_records.h"

namespace zv {

// Of the open database; null: none is open. Good until the next yield.
const StructurePrefs* GetStructurePrefs();

}  // namespace zv
