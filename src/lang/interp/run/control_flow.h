// Conditions, choices and loops: which line of a method follows which.
#pragma once

#include "lang/interp/run/code_tree.h"

namespace zv {

// Answers where they begin. Structures may be incomplete: then
// the method ends where their end is missed.
const Instruction* ReadLines(CodeTree& tree, const MethodCode& code);

}  // namespace zv
