// Assignments to variables, elements, parameters and fields, and to characters of these.
#pragma once

#include "lang/interp/run/code_tree.h"
#include "lang/interp/run/expression_parser.h"

namespace zv {

// target[[character]] := value
struct Assignment {
  Term target;
  Expression character;
  Term value;
  int32_t position = 0;  // of its errors in the line
};
CodeLine* AssignmentLine(CodeTree& tree, Assignment assignment);

}  // namespace zv
