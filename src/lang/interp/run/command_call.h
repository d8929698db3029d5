// Calls of commands from code.
#pragma once

#include <vector>

#include "lang/interp/run/code_tree.h"
#include "lang/interp/run/dispatcher.h"

namespace zv {

// An argument as it is written. What it is taken for, the syntax of the command says at each call.
struct WrittenArgument {
  Expression value;
  const ReferenceNode* reference = nullptr;  // null: it names no place
  int16_t mark = -1;                         // the OperatorCode, when that stands alone
  int32_t start = 0, end = 0;                // in the line; the end lies behind what ends it
  uint8_t endedBy = 0;                       // TokenKind
  bool callsOut = false;                     // other code can run while it is evaluated
};

struct WrittenCall {
  int16_t command = 0;
  bool hasParenthesis = false;
  std::vector<WrittenArgument> arguments;
  int32_t position = 0;  // behind the command and its parenthesis
};

// An error in the arguments keeps the command from running, and OK is 0: see RegisterRefusal.
Expression CallCommand(CodeTree& tree, WrittenCall call);

}  // namespace zv
