// Reads the lines that do something: assignments, and calls whose result nobody uses.
#pragma once

#include "lang/interp/run/code_tree.h"

namespace zv {

// Null: the line does nothing.
CodeLine* ParseStatement(CodeTree& tree, Handle stream);

}  // namespace zv
