// Conditions, choices and loops: which line of a method follows which.
#pragma once

#include <memory>

#include "lang/interp/run/code_tree.h"

namespace zv {

// The lines of a method, as they were read.
class LineOrder {
 public:
  virtual ~LineOrder() = default;
  // Leads each line to the next one, with stops where line_watch.h wants them. Answers where they
  // begin. They may be linked anew while the method runs.
  virtual const Instruction* Link() = 0;
};

// Both outlive it. Structures may be incomplete: then the method ends where their end is missed.
std::unique_ptr<LineOrder> ReadLines(CodeTree& tree, const MethodCode& code);

}  // namespace zv
