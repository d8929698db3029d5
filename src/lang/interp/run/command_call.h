// Calls of commands from code.
#pragma once

#include "lang/interp/run/dispatcher.h"
#include "lang/interp/run/expression.h"

namespace zv {

// Reads the arguments behind the command as its syntax says, and runs it. An error in them keeps it
// from running. `result` arrives undefined.
void CallCommand(int16_t command, ExprCursor& cursor, OwnedValue& result);

enum ArgumentError : int16_t {
  kNoArgumentsError = 1,
  kArgumentsGoOnError = 24,
  kArgumentsEndError = 58,
  kWrongArgumentError = 59,
};

}  // namespace zv
