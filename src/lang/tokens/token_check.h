// Whether code that came from outside can be run and shown.
#pragma once

#include <cstdint>

#include "data/structure/table_definition.h"
#include "platform/base/memory.h"

namespace zv {

enum TokenFault : int16_t {
  kSoundTokens = 0,
  kDamagedToken = 32700,  // its end lies outside the line, or its name is too long
  kUnknownCommand = 32701,
  kUnknownToken = 32702,
  kUnknownOperator = 32703,
  kUnknownLiteral = 32704,
  kMissingField = 32705,
  kBadParameterNumber = 32706,
};

// The first fault in the line. Fields without a table number are those of the default table;
// without one, they are not followed into subtables.
TokenFault ValidateTokenStream(TableDefinition defaultTable, Handle stream);

}  // namespace zv
