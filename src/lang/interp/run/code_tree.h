// Code as the interpreter runs it: read once from its tokens into lines that know where they lead,
// and trees of expressions. Several runs share them: each has a frame for what it changes.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "lang/interp/run/method_frame.h"

namespace zv {

class CodeNode {
 public:
  virtual ~CodeNode() = default;
};

class CodeLine : public CodeNode {
 public:
  // Answers the line to go on with; null: the method ends. An error stays pending.
  virtual const CodeLine* Run(MethodFrame& frame) const = 0;

  Handle stream = nullptr;         // for messages
  const CodeLine* next = nullptr;  // behind this one, or behind a condition that holds
  const CodeLine* jump = nullptr;  // behind a condition that doesn't
};

class ExpressionNode : public CodeNode {
 public:
  // Undefined whenever an error is pending afterwards: who gets a number need not look for one.
  virtual Operand EvalStep(MethodFrame& frame) const = 0;
};

// What can also be assigned to, pointed at, or given to a command to be changed.
class ReferenceNode : public ExpressionNode {
 public:
  // Evaluates indexes and follows pointers. False: there is an error.
  virtual bool Designate(MethodFrame& frame, Designation& target) const = 0;
};

// Arrays stand for the number of their current element.
inline Operand LoadVariableOperand(const TypedValue& value) {
  if (value.type == kZvReal) [[likely]]
    return Operand::Real(value.real);
  return IsArrayType(value.type) ? Operand::Real(value.array.current) : Operand::Borrow(value);
}

// A node, as others hold it. The most frequent ones are read without a call.
class Expression {
 public:
  Expression() = default;  // none; not to be evaluated
  explicit Expression(const ExpressionNode* node) : fNode(node) {}
  static Expression OfReal(double real) { return {kReal, 0, real}; }
  static Expression OfOwnVariable(int32_t index) { return {kOwnVariable, index, 0}; }
  static Expression OfParameter(int32_t number) { return {kParameter, number, 0}; }

  explicit operator bool() const { return fForm != kNode || fNode; }
  std::optional<double> ConstantReal() const {
    return fForm == kReal ? std::optional(fReal) : std::nullopt;
  }

  [[gnu::always_inline]] Operand EvalStep(MethodFrame& frame) const {
    if (fForm == kNode) return fNode->EvalStep(frame);
    if (fForm == kReal) return Operand::Real(fReal);
    const TypedValue* value =
        fForm == kOwnVariable ? &frame.Own(fIndex).value : frame.statement.Parameter(fIndex);
    if (value && value->type == kZvReal) [[likely]]
      return Operand::Real(value->real);
    return value && value->type == kZvText ? Operand::Borrow(*value) : LoadOther(value);
  }

 private:
  enum Form : uint8_t { kNode, kReal, kOwnVariable, kParameter };
  Expression(Form form, int32_t index, double real) : fForm(form), fIndex(index), fReal(real) {}
  static Operand LoadOther(const TypedValue* value);

  Form fForm = kNode;
  int32_t fIndex = 0;
  double fReal = 0;
  const ExpressionNode* fNode = nullptr;
};

// The nodes of some code, and the layout of its frames, while they are made.
class CodeTree {
 public:
  enum class Locals : bool { kOwn, kOfCaller };
  explicit CodeTree(Locals locals) : fLocals(locals) {}

  template <class Node, class... Arguments>
  Node* Make(Arguments&&... arguments) {
    auto node = std::make_unique<Node>(std::forward<Arguments>(arguments)...);
    return static_cast<Node*>(fNodes.emplace_back(std::move(node)).get());
  }

  VariableSlot SlotOf(uint8_t scope, PView name);
  void BeginLine() { fTemporaries = fArguments = 0; }
  // Each answers the first of them.
  int32_t NewTemporary() { return NewTemporaries(1); }
  int32_t NewTemporaries(int32_t count);
  int32_t NewArguments(int32_t count);
  int32_t NewCountedLoop() { return fLayout.countedLoops++; }
  const FrameLayout& Layout() const { return fLayout; }

 private:
  const Locals fLocals;
  std::vector<std::unique_ptr<CodeNode>> fNodes;
  FrameLayout fLayout;
  int32_t fTemporaries = 0, fArguments = 0;  // that the line uses so far
};

}  // namespace zv
