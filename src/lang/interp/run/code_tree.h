// Code as the interpreter runs it: read once from its tokens into instructions, each of which does
// its part and goes on with the next one. Operands that aren't at hand are trees of nodes. Several
// runs share all this: each has a frame for what it changes.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/method_frame.h"

namespace zv {

// Instructions call the next one where the compiler makes a jump of that. Without optimisation they
// return to RunFrom, which calls it.
#ifdef NDEBUG
constexpr bool kInstructionsJump = true;
#else
constexpr bool kInstructionsJump = false;
#endif

class CodeNode {
 public:
  virtual ~CodeNode() = default;
};

class Instruction : public CodeNode {
 public:
  // `last` is what the expression has come to so far; where one begins, it means nothing. It is
  // undefined whenever an error is pending: who gets a number or a boolean need not look for one.
  virtual void Run(MethodFrame& frame, Operand last) const = 0;

  // See Expression; asked of the last one, and the first only of one that is all there is to it.
  virtual bool IsSurelyBoolean(MethodFrame&) const { return false; }
  virtual OwnedValue AnswerOfFailure(MethodFrame&) const { return {}; }

  // Ends an expression or a method.
  static const Instruction* End();

  const Instruction* next = End();
  Handle line = nullptr;  // whose beginning this is, for messages

 protected:
  void GoOn(MethodFrame& frame, Operand last) const { GoOnAt(*next, frame, last); }
  static void GoOnAt(const Instruction& other, MethodFrame& frame, Operand last) {
    if constexpr (kInstructionsJump) return other.Run(frame, last);
    frame.last = last;
    frame.goOn = &other;
  }
};

// Answers what the instructions come to.
inline Operand RunFrom(const Instruction& first, MethodFrame& frame) {
  first.Run(frame, Operand::Undefined());
  if constexpr (!kInstructionsJump)
    while (const Instruction* next = std::exchange(frame.goOn, nullptr))
      next->Run(frame, frame.last);
  return frame.last;
}

class CodeTree;
class Expression;

// The last instruction of a line.
class CodeLine : public Instruction {
 public:
  Instruction* first = this;
  const Instruction* jump = End();  // behind a condition that doesn't hold

  // The instructions that work out what the line needs come before it.
  void BeginWith(const Expression& instructions);

 protected:
  // To the beginning of another line. There is no error.
  static void GoTo(const Instruction* other, MethodFrame& frame, Operand last) {
    frame.statement.line = other->line;
    GoOnAt(*other, frame, last);
  }
  // The same where other code has run, or an instruction has failed.
  static void GoToUnlessError(const Instruction* other, MethodFrame& frame) {
    frame.HasError() ? Pause(other, frame) : GoTo(other, frame, Operand::Undefined());
  }
  // The same for lines that can lead back: the process gives way from time to time.
  static void GoRound(const Instruction* other, MethodFrame& frame, Operand last) {
    --gRoundsUntilYield <= 0 ? Pause(other, frame) : GoTo(other, frame, last);
  }
  // Returns to RunMethodLines, which looks for errors and requests before it goes on there.
  static void Pause(const Instruction* other, MethodFrame& frame) { frame.pausedAt = other; }
};

class ExpressionNode : public CodeNode {
 public:
  // Undefined after an error, as with instructions.
  virtual Operand EvalStep(MethodFrame& frame) const = 0;
  // One that begins an expression with this.
  virtual Instruction& MakeInstruction(CodeTree& tree) const;
  virtual OwnedValue AnswerOfFailure(MethodFrame&) const { return {}; }  // see Expression
  // Of a text that stands in the code.
  virtual std::optional<std::string_view> LiteralText() const { return std::nullopt; }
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

// An operand: a node, instructions, or one of the most frequent, which are read without a call.
class Expression {
 public:
  enum Form : uint8_t {
    kNode,
    kReal,
    kOwnVariable,
    kParameter,
    kLast,  // what the instructions before have come to: only for instructions
    kInstructions,
    // Instructions as well, but quicker at hand while the variable is a real:
    kOwnSum,        // an own variable plus a real
    kParameterSum,  // the same with a parameter
    kOwnRemainder,  // of an own variable by a whole number above 0
  };

  Expression() = default;  // none; not to be evaluated
  explicit Expression(const ExpressionNode* node) : fNode(node) {}
  Expression(Instruction& first, Instruction& end)
      : fForm(kInstructions), fFirst(&first), fEnd(&end) {}
  static Expression OfReal(double real) { return {kReal, 0, real}; }
  static Expression OfOwnVariable(int32_t index) { return {kOwnVariable, index, 0}; }
  static Expression OfParameter(int32_t number) { return {kParameter, number, 0}; }
  static Expression OfLast() { return {kLast, 0, 0}; }

  explicit operator bool() const { return fForm != kNode || fNode; }
  Form GetForm() const { return fForm; }
  bool IsAtHand() const { return fForm >= kReal && fForm <= kParameter; }  // read without a call
  bool IsInstructions() const { return fForm >= kInstructions; }
  std::optional<std::string_view> LiteralText() const {
    return fForm == kNode && fNode ? fNode->LiteralText() : std::nullopt;
  }
  std::optional<double> ConstantReal() const {
    return fForm == kReal ? std::optional(fReal) : std::nullopt;
  }

  bool IsWholeNumber() const { return fForm == kReal && RoundedLongint(fReal) == fReal; }

  double RealOfForm() const { return fReal; }  // what is added, or divided by

  const ExpressionNode& Node() const { return *fNode; }
  // Of instructions: the first one, and all of them with another one behind. None have only that.
  Instruction* First() const { return fFirst; }
  Expression FollowedBy(Instruction& instruction) const;
  // The same instructions, which do what the form says.
  Expression InForm(Form form, const Expression& variable, double real) const;

  [[gnu::always_inline]] Operand EvalStep(MethodFrame& frame) const {
    if (fForm == kNode) return fNode->EvalStep(frame);
    if (fForm == kReal) return Operand::Real(fReal);
    if (IsInstructions()) return EvalInstructions(frame);
    const TypedValue* value =
        fForm == kOwnVariable ? ValueAtHand<kOwnVariable>(frame) : ValueAtHand<kParameter>(frame);
    if (value && value->type == kZvReal) [[likely]]
      return Operand::Real(value->real);
    return value && value->type == kZvText ? Operand::Borrow(*value) : LoadOther(value);
  }
  // Whether it comes to a boolean in any case, and does nothing else. It need not be evaluated then
  // where the outcome doesn't matter.
  bool IsSurelyBoolean(MethodFrame& frame) const {
    return IsInstructions() && fFirst == fEnd && fFirst->IsSurelyBoolean(frame);
  }

  // What it comes to with that which a command in it has answered although it has just failed, such
  // as 0 for a document that could not be opened, or true for a semaphore that others may have.
  // Undefined: nothing. Asked once, while the error is pending.
  OwnedValue AnswerOfFailure(MethodFrame& frame) const {
    if (IsInstructions()) return fEnd->AnswerOfFailure(frame);
    return fForm == kNode && fNode ? fNode->AnswerOfFailure(frame) : OwnedValue();
  }

  // For instructions that were made for one form.
  template <Form kForm>
  bool HasReal(MethodFrame& frame, Operand last) const {
    if constexpr (kForm == kReal) return true;
    if constexpr (kForm == kLast) return last.IsReal();
    const TypedValue* value = ValueAtHand<kForm>(frame);
    return value && value->type == kZvReal;
  }
  template <Form kForm>
  double RealOf(MethodFrame& frame, Operand last) const {
    if constexpr (kForm == kReal) return fReal;
    if constexpr (kForm == kLast) return last.Number();
    const double real = ValueAtHand<kForm>(frame)->real;
    if constexpr (kForm == kOwnSum || kForm == kParameterSum) return real + fReal;
    return real;  // that of a remainder still has to be divided
  }

 private:
  Expression(Form form, int32_t index, double real) : fForm(form), fIndex(index), fReal(real) {}
  template <Form kForm>
  const TypedValue* ValueAtHand(MethodFrame& frame) const {
    if constexpr (kForm == kParameter || kForm == kParameterSum) return frame.Parameter(fIndex);
    return &frame.Own(fIndex).value;
  }
  Operand EvalInstructions(MethodFrame& frame) const {
    const Operand none = Operand::Undefined();
    if (fForm == kOwnSum && HasReal<kOwnSum>(frame, none))
      return Operand::Real(RealOf<kOwnSum>(frame, none));
    if (fForm == kParameterSum && HasReal<kParameterSum>(frame, none))
      return Operand::Real(RealOf<kParameterSum>(frame, none));
    return RunFrom(*fFirst, frame);
  }
  static Operand LoadOther(const TypedValue* value);

  Form fForm = kNode;
  int32_t fIndex = 0;
  double fReal = 0;
  union {
    const ExpressionNode* fNode = nullptr;
    Instruction* fFirst;
  };
  Instruction* fEnd = nullptr;  // of the instructions
};

// Makes an instruction for the form that an operand has. Null: it has none of them.
template <Expression::Form... kForms, class Make>
Instruction* MakeForForm(Expression::Form form, const Make& make) {
  Instruction* made = nullptr;
  ((form == kForms && (made = make.template operator()<kForms>())), ...);
  return made;
}

// The instructions and nodes of some code, and the layout of its frames, while they are made.
class CodeTree {
 public:
  enum class Locals : bool { kOwn, kOfCaller };
  explicit CodeTree(Locals locals, const MethodCode* code = nullptr) : fLocals(locals) {
    fLayout.code = code;
    fLayout.codeId = code ? code->id : int16_t{0};
  }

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
  bool IsFormula() const { return fLocals == Locals::kOfCaller; }

 private:
  const Locals fLocals;
  std::vector<std::unique_ptr<CodeNode>> fNodes;
  FrameLayout fLayout;
  int32_t fTemporaries = 0, fArguments = 0;  // that the line uses so far
};

}  // namespace zv
