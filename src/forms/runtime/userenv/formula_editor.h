// The dialog in which the user writes a formula. It checks each key, so that only a sound formula
// can be accepted, and offers the fields, commands and methods that may stand in it.
#pragma once

#include <cstdint>
#include <string>

#include "data/structure/table_definition.h"
#include "platform/base/memory.h"

namespace zv {

enum class FormulaUse : uint8_t {
  kSearch = 0,  // a condition: it assigns nothing
  kApply = 1,   // to records
  kValue = 3,   // as a sort criterion
};

// False: he cancelled, and nothing has changed. `typed`: what stands there at first in place of the
// formula, unless it is empty; afterwards what the user has written, however he left. `title`: of
// the window, in place of the usual one.
bool OpenFormulaEditor(TableDefinition table, Handle tokens, FormulaUse use,
                       std::string* typed = nullptr, PView title = {});

}  // namespace zv
