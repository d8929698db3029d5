// Conditions, choices and loops: which line of a method follows which.
#pragma once

#include "lang/interp/run/code_tree.h"

namespace zv {

// Answers the first one that does something; null: none does. Structures may be incomplete: then
// the method ends where their end is missed.
const CodeLine* ReadLines(CodeTree& tree, const MethodCode& code);

}  // namespace zv
