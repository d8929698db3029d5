#pragma once

#include <cstdint>

#include "data/structure/table_definition.h"

namespace zv {

struct RecordBuffer;
class VFormContext;

// Choices and subtables are never empty.
bool RecordFieldIsEmpty(TableDefinition definition, RecordBuffer* buffer, int16_t field);

// Tells the user about the first field of a list's entered row that must not be empty, but is, and
// leads him there. Fields that he can't fill there don't count. False: there is none.
bool CheckMandatoryInRow(VFormContext& list);

}  // namespace zv
