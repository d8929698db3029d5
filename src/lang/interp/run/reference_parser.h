// What stands left of an assignment, or is given to a command to be changed: variables, elements,
// fields, tables, also through pointers.
#pragma once

#include "lang/interp/run/dispatcher.h"
#include "lang/interp/run/expression.h"

namespace zv {

// Fills kind, and variable or field with its element. False: the tokens name nothing of that sort;
// who wants to read them otherwise puts the cursor back.
bool ParseReferenceArgument(ExprCursor& cursor, CommandArgument& argument);

}  // namespace zv
