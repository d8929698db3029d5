#include "lang/interp/run/code_tree.h"

#include <algorithm>

namespace zv {
namespace {

// Behind the last one: leaves what the expression has come to in the frame, and leads nowhere.
class EndOfCode final : public Instruction {
 public:
  void Run(MethodFrame& frame, Operand last) const override { frame.last = last; }
};

const EndOfCode kEndOfCode;

// Begins an expression with a node: evaluates it, and goes on with what it comes to.
class Evaluation final : public Instruction {
 public:
  explicit Evaluation(const ExpressionNode& node) : fNode(node) {}
  void Run(MethodFrame& frame, Operand) const override { GoOn(frame, fNode.EvalStep(frame)); }
  OwnedValue AnswerOfFailure(MethodFrame& frame) const override {
    return fNode.AnswerOfFailure(frame);
  }

 private:
  const ExpressionNode& fNode;
};

}  // namespace

const Instruction* Instruction::End() { return &kEndOfCode; }

void CodeLine::BeginWith(const Expression& instructions) {
  first = instructions.FollowedBy(*this).First();
}

Instruction& ExpressionNode::MakeInstruction(CodeTree& tree) const {
  return *tree.Make<Evaluation>(*this);
}

Expression Expression::FollowedBy(Instruction& instruction) const {
  if (!IsInstructions()) return {instruction, instruction};
  fEnd->next = &instruction;
  return {*fFirst, instruction};
}

Expression Expression::InForm(Form form, const Expression& variable, double real) const {
  Expression same = *this;
  same.fForm = form;
  same.fIndex = variable.fIndex;
  same.fReal = real;
  return same;
}

Operand Expression::LoadOther(const TypedValue* value) {
  return value ? LoadVariableOperand(*value) : Operand::Undefined();
}

VariableSlot CodeTree::SlotOf(uint8_t scope, PView name) {
  const bool isOwn = scope == kLocalScope && fLocals == Locals::kOwn;
  std::vector<VariableSlot>& slots = isOwn ? fLayout.ownVariables : fLayout.otherVariables;
  // Each of the own ones has one place only, however its name is written.
  const auto found = std::ranges::find_if(slots, [&](const VariableSlot& slot) {
    return slot.scope == scope && (slot.name == name || (isOwn && IsSameVariable(slot.name, name)));
  });
  if (found != slots.end()) return *found;
  slots.push_back({name, scope, isOwn, static_cast<int32_t>(slots.size())});
  return slots.back();
}

int32_t CodeTree::NewTemporaries(int32_t count) {
  fLayout.temporaries = std::max(fLayout.temporaries, fTemporaries + count);
  return std::exchange(fTemporaries, fTemporaries + count);
}

int32_t CodeTree::NewArguments(int32_t count) {
  fLayout.arguments = std::max(fLayout.arguments, fArguments + count);
  return std::exchange(fArguments, fArguments + count);
}

}  // namespace zv
