#include "lang/interp/run/control_flow.h"

#include <optional>
#include <vector>

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/expression_parser.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/line_watch.h"
#include "lang/interp/run/statement_parser.h"
#include "toolbox/core/int64.h"

namespace zv {
namespace {

enum class Behind : bool { kGoesOn, kGoesRound };  // a condition that doesn't hold

// If, While, Until and cases: takes the boolean that the condition has come to, and leads to the
// next line when it holds, else to the line behind.
template <Behind kBehind>
class TestLine final : public CodeLine {
 public:
  explicit TestLine(int32_t position) : fPosition(position) {}

  Expression condition;  // that has been worked out before it

  void Run(MethodFrame& frame, Operand last) const override {
    if (!last.IsBoolean()) [[unlikely]]
      return GoOnWithout(frame);
    if (last.Holds()) return GoTo(next, frame, last);
    kBehind == Behind::kGoesRound ? GoRound(jump, frame, last) : GoTo(jump, frame, last);
  }

 private:
  [[gnu::noinline]] void GoOnWithout(MethodFrame& frame) const {
    GoToUnlessError(HoldsWithout(frame) ? next : jump, frame);
  }
  // What is no boolean leads out of loops. Where a command has failed, and an error method lets the
  // lines go on, its answer counts: a semaphore that can't be had isn't free.
  [[gnu::noinline]] bool HoldsWithout(MethodFrame& frame) const {
    if (!frame.HasError() && !LenientElementAccess()) frame.Raise(kNotABooleanError, fPosition);
    if (!frame.HasError() || !HasErrorMethod()) return kBehind == Behind::kGoesRound;
    --gRoundsUntilYield;
    const OwnedValue answer = condition.AnswerOfFailure(frame);
    return answer.type == kZvBoolean ? answer.boolean : kBehind == Behind::kGoesRound;
  }

  const int32_t fPosition;
};

// The same for a comparison whose operands are at hand and most likely reals. Otherwise it leads to
// the instructions for any operands.
template <uint8_t kCode, Expression::Form kLeft, Expression::Form kRight>
class RealTest final : public CodeLine {
 public:
  RealTest(const BinaryOperation& operation, const CodeLine& general)
      : fLeft(operation.left), fRight(operation.right), fGeneral(general) {}

  void Run(MethodFrame& frame, Operand last) const override {
    if (!fLeft.HasReal<kLeft>(frame, last)) [[unlikely]]
      return GoOn(frame, last);
    if (!fRight.HasReal<kRight>(frame, last)) [[unlikely]]
      return GoOn(frame, last);
    const bool holds =
        CompareReals(fLeft.RealOf<kLeft>(frame, last), fRight.RealOf<kRight>(frame, last), kCode);
    GoTo(holds ? fGeneral.next : fGeneral.jump, frame, last);
  }

 private:
  const Expression fLeft, fRight;
  const CodeLine& fGeneral;
};

// The same for the remainder of an own variable, compared with a whole number.
template <uint8_t kCode>
class RemainderTest final : public CodeLine {
 public:
  RemainderTest(const BinaryOperation& operation, const CodeLine& general)
      : fRemainder(operation.left),
        fNumber(RoundedLongint(*operation.right.ConstantReal())),
        fGeneral(general) {}

  void Run(MethodFrame& frame, Operand last) const override {
    if (!fRemainder.HasReal<Expression::kOwnRemainder>(frame, last)) [[unlikely]]
      return GoOn(frame, last);
    const double dividend = fRemainder.RealOf<Expression::kOwnRemainder>(frame, last);
    if (!IsNearLongint(dividend)) [[unlikely]]
      return GoOn(frame, last);
    const int32_t remainder = fDivisor.RemainderOf(NearestLongint(dividend));
    const bool holds = CompareExactly(remainder, fNumber, kCode);
    GoTo(holds ? fGeneral.next : fGeneral.jump, frame, last);
  }

 private:
  const Expression fRemainder;
  const Divisor fDivisor{RoundedLongint(fRemainder.RealOfForm())};
  const int32_t fNumber;
  const CodeLine& fGeneral;
};

template <uint8_t... kCodes>
Instruction* MakeRealTest(CodeTree& tree, const BinaryOperation& operation, const CodeLine& test) {
  using Form = Expression::Form;
  constexpr Form kOwn = Expression::kOwnVariable, kParameter = Expression::kParameter;
  const auto make = [&]<uint8_t kCode>() -> Instruction* {
    if (operation.left.GetForm() == Expression::kOwnRemainder)
      return tree.Make<RemainderTest<kCode>>(operation, test);
    return MakeForForm<Expression::kLast, kOwn, kParameter>(
        operation.left.GetForm(), [&]<Form kLeft>() {
          return MakeForForm<Expression::kReal, kOwn, kParameter>(
              operation.right.GetForm(), [&]<Form kRight>() -> Instruction* {
                return tree.Make<RealTest<kCode, kLeft, kRight>>(operation, test);
              });
        });
  };
  Instruction* made = nullptr;
  ((operation.code == kCodes && (made = make.template operator()<kCodes>())), ...);
  return made;
}

// Does nothing but lead on, or back to the head of a loop.
class Round final : public CodeLine {
 public:
  void Run(MethodFrame& frame, Operand) const override {
    GoRound(next, frame, Operand::Undefined());
  }
};

// Head and end of a counted loop: both lead to its body, or jump behind it.
struct Counting {
  VariableSlot counter;
  int32_t loop = 0;  // in the frame

  bool GoesOn(double count, MethodFrame& frame) const { return frame.Loop(loop).GoesOn(count); }

  // The value turns into the type of the counter.
  void Set(Operand value, MethodFrame& frame) const {
    VariableEntry* entry = frame.Find(counter);
    if (entry && value.IsReal() &&
        (entry->value.type == kZvReal || entry->value.type == kZvUndefined)) {
      value.ShareWith(entry->value);
      ++entry->changeStamp;
    } else if (VZvVariables* variables = GetVariablesOfScope(counter.scope)) {
      if (!variables->AssignVariable(counter.name, value.Take(), BooleanNumbers::kKeptApart))
        Refuse(frame);
    }
  }

  // The loop would never end.
  static void Refuse(MethodFrame& frame) { frame.Raise(kElementTypeError, 0); }

  double Count(MethodFrame& frame) const {
    const VariableEntry* entry = frame.Find(counter);
    return entry ? ValueToReal(entry->value) : 0;
  }
};

// For (counter; from; to; step): sets the counter, keeps end and step in the frame, and leads into
// the loop or behind it.
class LoopHead final : public CodeLine {
 public:
  struct Parts {
    Expression from, to, step;
  };
  LoopHead(const Counting& counting, const Parts& parts) : fCounting(counting), fParts(parts) {}

  void Run(MethodFrame& frame, Operand) const override {
    GoToUnlessError(Begin(frame) ? next : jump, frame);
  }

 private:
  [[gnu::noinline]] bool Begin(MethodFrame& frame) const {
    if (fParts.from) {
      const Operand from = fParts.from.EvalStep(frame);
      if (!frame.HasError()) fCounting.Set(from, frame);
    }
    const double end = EvaluateLoopHeadPart(fParts.to, 0, frame);
    const double step = EvaluateLoopHeadPart(fParts.step, 1, frame);
    constexpr double kTolerance = 0.000001;
    frame.Loop(fCounting.loop) = {step, step < 0 ? end - kTolerance : end + kTolerance};
    return !frame.HasError() && fCounting.GoesOn(fCounting.Count(frame), frame);
  }

  static double EvaluateLoopHeadPart(const Expression& part, double missing, MethodFrame& frame) {
    if (!part || frame.HasError()) return missing;
    return ValueToReal(OperandValue(part.EvalStep(frame)));
  }

  const Counting fCounting;
  const Parts fParts;
};

// End for: moves the counter, and leads back into the loop or behind it. The counter is read anew
// each time, so the body may change it.
template <bool kIsOwn>
class LoopEnd final : public CodeLine {
 public:
  explicit LoopEnd(const Counting& counting) : fCounting(counting) {}

  void Run(MethodFrame& frame, Operand last) const override {
    VariableEntry* counter = frame.FindAtHand<kIsOwn>(fCounting.counter);
    if ((!kIsOwn && !counter) || counter->value.type != kZvReal) [[unlikely]]
      return GoOnBehindOther(frame);
    const CountedLoop loop = frame.Loop(fCounting.loop);
    const double before = counter->value.real;
    const double count = before + loop.step;
    if (count == before) [[unlikely]]
      return GoOnBehindOther(frame);
    ++counter->changeStamp;
    counter->value.real = count;
    loop.GoesOn(count) ? GoRound(next, frame, last) : GoTo(jump, frame, last);
  }

 private:
  [[gnu::noinline]] void GoOnBehindOther(MethodFrame& frame) const {
    StepOther(frame) ? GoRound(next, frame, Operand::Undefined()) : GoToUnlessError(jump, frame);
  }

  // Whether the loop goes on.
  bool StepOther(MethodFrame& frame) const {
    VariableEntry* counter = frame.FindOrMake(fCounting.counter);
    if (!counter) return false;
    ++counter->changeStamp;
    const double step = frame.Loop(fCounting.loop).step;
    switch (counter->value.type) {
      case kZvLongint:
      case kZvTime: return StepWhole(counter->value.longint, RoundedLongint(step), frame);
      case kZvInteger64: return StepWhole(counter->value.integer64, int64::FromReal(step), frame);
      default: break;
    }
    const double before = ValueToReal(counter->value);
    fCounting.Set(Operand::Real(before + step), frame);
    if (frame.HasError()) return false;
    const double count = fCounting.Count(frame);
    return GoesOn(count, count != before, frame);
  }

  // One that comes to the end of its type would never come to that of the loop.
  template <class Whole>
  bool StepWhole(Whole& value, Whole step, MethodFrame& frame) const {
    Whole count;
    if (__builtin_add_overflow(value, step, &count)) return false;
    value = count;
    return GoesOn(static_cast<double>(value), step != 0, frame);
  }

  // Neither does one that stands still although it should move.
  bool GoesOn(double count, bool hasMoved, MethodFrame& frame) const {
    if (!fCounting.GoesOn(count, frame)) return false;
    if (hasMoved || frame.Loop(fCounting.loop).step == 0) [[likely]]
      return true;
    Counting::Refuse(frame);
    return false;
  }

  const Counting fCounting;
};

template <Behind kBehind = Behind::kGoesOn>
CodeLine* ConditionLine(CodeTree& tree, const Term& condition, int32_t position) {
  auto* line = tree.Make<TestLine<kBehind>>(position);
  if (kBehind == Behind::kGoesRound || !condition.operation) {
    line->condition = condition.Value(tree);
    line->BeginWith(Loaded(tree, line->condition));
    return line;
  }
  BinaryOperation operation = *condition.operation;
  const Expression left = operation.left;
  const Expression before = TakeLeftOperand(tree, operation);
  Instruction& general = OperatorInstruction(tree, operation);
  line->condition = {general, general};
  general.next = line;
  line->first = before.FollowedBy(general).First();
  // The quick test replaces the operator, or all of it, when the left operand is at hand that way.
  const bool isWhole =
      left.GetForm() == Expression::kOwnRemainder && operation.right.IsWholeNumber();
  if (isWhole) operation.left = left;
  Instruction* quick =
      MakeRealTest<kLessThan, kGreaterThan, kEqualTo, kNotEqualTo, kLessOrEqual, kGreaterOrEqual>(
          tree, operation, *line);
  if (!quick) return line;
  quick->next = isWhole ? line->first : &general;
  line->first = isWhole ? quick : before.FollowedBy(*quick).First();
  return line;
}

template <Behind kBehind = Behind::kGoesOn>
CodeLine* ParseCondition(CodeTree& tree, Handle stream) {
  ExpressionParser parser(tree, stream);
  if (IsControlFlow(parser.PeekToken().kind)) parser.NextToken();
  const Term condition = parser.ParseTerms();
  return ConditionLine<kBehind>(tree, condition, parser.Position());
}

// A line that was read, and where it leads. Lines count from 0; beyond the last the method ends.
struct LineLink {
  uint8_t kind = kEndOfLine;  // of its first token
  CodeLine* line = nullptr;   // null: it only leads on
  int32_t next = 0, jump = 0;
};

class Listing;

// Stands before a line that somebody looks at, or before the method's end.
class LineStop final : public CodeLine {
 public:
  LineStop(const Listing& lines, int32_t index) : fLines(lines), fIndex(index) {}

  void Run(MethodFrame& frame, Operand) const override { GoToUnlessError(Stop(frame), frame); }

 private:
  [[gnu::noinline]] const Instruction* Stop(MethodFrame& frame) const;

  const Listing& fLines;
  const int32_t fIndex;
};

class Listing final : public LineOrder {
 public:
  Listing(CodeTree& tree, const MethodCode& code)
      : fTree(tree), fCode(code), fLinks(code.lines.size()), fStops(code.lines.size() + 1) {
    for (int32_t i = 0; i < Count(); ++i) {
      TokenRecord first;
      int32_t offset = 0;
      ReadNextToken(StreamOf(i), first, offset);
      fLinks[i] = {.kind = first.kind, .next = i + 1, .jump = Count()};
    }
    for (int32_t i = 0; i < Count(); ++i) Read(i);
  }

  const Instruction* Link() override {
    FindStops();
    for (int32_t i = 0; i < Count(); ++i) {
      const LineLink& link = fLinks[i];
      if (!link.line) continue;
      link.line->first->line = StreamOf(i);
      link.line->next = Arrive(link.next);
      link.line->jump = link.kind == kCase ? Try(link.jump) : Arrive(link.jump);
    }
    for (int32_t i = 0; i <= Count(); ++i)
      if (fStops[i].made) fStops[i].made->next = Pass(i);
    return Arrive(0);
  }

  // The line itself, without a stop before it.
  const Instruction* Pass(int32_t i) const {
    if (i < 0 || i >= Count()) return Instruction::End();
    const LineLink& link = fLinks[i];
    if (link.line) return link.line->first;
    return link.kind == kCaseOf ? Try(link.jump) : Arrive(link.next);
  }

 private:
  struct OpenLoop {
    int32_t head;
    std::optional<Counting> counting;
  };

  // Kept once it was made, since a run may stand there.
  struct Stop {
    LineStop* made = nullptr;
    bool isOn = false;
  };

  void FindStops() {
    for (int32_t i = 0; i <= Count(); ++i) {
      Stop& stop = fStops[i];
      stop.isOn = gLineWatch.Concerns(fCode, i + 1);
      if (!stop.isOn || stop.made) continue;
      stop.made = fTree.Make<LineStop>(*this, i);
      if (i < Count()) stop.made->line = StreamOf(i);
    }
  }

  int32_t Count() const { return static_cast<int32_t>(fLinks.size()); }
  uint8_t KindAt(int32_t i) const { return fLinks[i].kind; }
  Handle StreamOf(int32_t i) const { return fCode.lines[i].get(); }

  void Read(int32_t i) {
    LineLink& link = fLinks[i];
    switch (link.kind) {
      case kEndIf:
      case kEndCase: break;
      case kIf:
        link.line = ParseCondition(fTree, StreamOf(i));
        link.jump = EndOfAlternative(i, true) + 1;
        break;
      case kElse: link.next = EndOfAlternative(i, false) + 1; break;
      case kCase: link.line = ParseCondition(fTree, StreamOf(i)); [[fallthrough]];
      case kCaseOf: link.jump = NextCase(i); break;
      case kWhile:
        link.line = ParseCondition(fTree, StreamOf(i));
        link.jump = MatchOf(i, kWhile, kEndWhile) + 1;
        [[fallthrough]];
      case kRepeat: fLoops.push_back({i}); break;
      case kFor: ReadLoopHead(i); break;
      case kEndWhile:
      case kEndFor:
      case kUntil: ReadLoopEnd(i); break;
      default: link.line = ParseStatement(fTree, StreamOf(i));
    }
  }

  // Without a counter the loop is an error, and left out.
  void ReadLoopHead(int32_t i) {
    LineLink& link = fLinks[i];
    link.jump = MatchOf(i, kFor, kEndFor) + 1;
    if (link.jump > Count()) link.next = link.jump;
    ExpressionParser parser(fTree, StreamOf(i));
    parser.NextToken();
    const uint8_t behind = parser.PeekToken(2).kind;
    if (!parser.TakeIf(kOpenParenthesis) || !IsVariableToken(parser.PeekToken().kind) ||
        (behind != kSeparator && behind != kCloseParenthesis)) {
      const int32_t position = parser.Position();
      link.line =
          ConditionLine(fTree, {FaultyExpression(fTree, {}, kNoCounterError, position)}, position);
      return fLoops.push_back({i});
    }
    const Counting counting{parser.SlotOf(parser.NextToken()), fTree.NewCountedLoop()};
    LoopHead::Parts parts;
    if (parser.TakeIf(kSeparator)) parts.from = parser.ParseExpression();
    if (parser.EndedBy() == kSeparator) parts.to = parser.ParseExpression();
    if (parser.EndedBy() == kSeparator) parts.step = parser.ParseExpression();
    link.line = fTree.Make<LoopHead>(counting, parts);
    fLoops.push_back({i, counting});
  }

  // Of the innermost loop. Without one, the method ends.
  void ReadLoopEnd(int32_t i) {
    LineLink& link = fLinks[i];
    if (fLoops.empty()) {
      link.next = Count();
      return;
    }
    const OpenLoop loop = fLoops.back();
    fLoops.pop_back();
    if (link.kind == kUntil) {
      link = {kUntil, ParseCondition<Behind::kGoesRound>(fTree, StreamOf(i)), i + 1, loop.head + 1};
    } else if (loop.counting) {
      CodeLine* end = loop.counting->counter.isOwn
                          ? static_cast<CodeLine*>(fTree.Make<LoopEnd<true>>(*loop.counting))
                          : fTree.Make<LoopEnd<false>>(*loop.counting);
      link = {kEndFor, end, loop.head + 1, i + 1};
    } else {
      link = {kEndWhile, fTree.Make<Round>(), loop.head};
    }
  }

  // Each answers the line, or the count where there is none.

  int32_t MatchOf(int32_t line, uint8_t head, uint8_t end) const {
    int depth = 0;
    for (int32_t i = line + 1; i < Count(); ++i) {
      if (KindAt(i) == head) ++depth;
      if (KindAt(i) == end && depth-- == 0) return i;
    }
    return Count();
  }

  // The first line of the same depth for which `ends` holds.
  template <class Ends>
  int32_t FindBehindBranches(int32_t line, const Ends& ends) const {
    int depth = 0;
    for (int32_t i = line + 1; i < Count(); ++i) {
      const uint8_t kind = KindAt(i);
      if (depth == 0 && ends(kind)) return i;
      if (kind == kIf || kind == kCaseOf) ++depth;
      if (depth > 0 && (kind == kEndIf || kind == kEndCase)) --depth;
    }
    return Count();
  }
  int32_t EndOfAlternative(int32_t line, bool isFirst) const {
    return FindBehindBranches(
        line, [=](uint8_t kind) { return kind == kEndIf || kind == (isFirst ? kElse : kEndCase); });
  }
  int32_t NextCase(int32_t line) const {
    return FindBehindBranches(
        line, [](uint8_t kind) { return kind == kCase || kind == kElse || kind == kEndCase; });
  }

  // What runs when the method comes to a line. A case that it comes to ends the one before it.
  const Instruction* Arrive(int32_t i) const {
    while (i < Count()) {
      const LineLink& link = fLinks[i];
      if (link.kind == kCase) {
        i = MatchOf(i, kCaseOf, kEndCase) + 1;
      } else if (fStops[i].isOn) {
        return fStops[i].made;
      } else if (link.kind == kCaseOf) {
        if (link.jump < Count() && KindAt(link.jump) == kCase) return Test(link.jump);
        i = link.jump + 1;
      } else if (link.line) {
        return link.line->first;
      } else {
        i = link.next;
      }
    }
    return fStops[Count()].isOn ? fStops[Count()].made : Instruction::End();
  }
  // The same where no case has held so far.
  const Instruction* Try(int32_t i) const {
    return i < Count() && KindAt(i) == kCase ? Test(i) : Arrive(i + 1);
  }
  const Instruction* Test(int32_t i) const {
    return fStops[i].isOn ? fStops[i].made : fLinks[i].line->first;
  }

  CodeTree& fTree;
  const MethodCode& fCode;
  std::vector<LineLink> fLinks;
  std::vector<Stop> fStops;  // the last one before the method's end
  std::vector<OpenLoop> fLoops;
};

const Instruction* LineStop::Stop(MethodFrame& frame) const {
  const int32_t line = gLineWatch.BeforeLine(frame, fIndex + 1);
  frame.Resume();
  return line == fIndex + 1 ? next : fLines.Pass(line - 1);
}

// Its lines name each other, from 1 on. All are conditions or statements.
class Flowchart final : public LineOrder {
 public:
  Flowchart(CodeTree& tree, const MethodCode& code) : fTree(tree), fCode(code) {
    for (const OwnedHandle& stream : code.lines) {
      CodeLine* line = HeaderOf(fLines.size()).isCondition ? ParseCondition(tree, stream.get())
                                                           : ParseStatement(tree, stream.get());
      fLines.push_back(line ? line : tree.Make<Round>());
      fLines.back()->first->line = stream.get();
    }
    for (size_t i = 0; i < fLines.size(); ++i) {
      const TokenStreamHeader header = HeaderOf(i);
      fLines[i]->next = LinkFrom(i, header.isCondition ? header.trueLink : header.link);
      fLines[i]->jump = LinkFrom(i, header.link);
    }
  }

  // Nobody looks at single lines here.
  const Instruction* Link() override {
    return fLines.empty() ? Instruction::End() : fLines[0]->first;
  }

 private:
  TokenStreamHeader HeaderOf(size_t i) const {
    return *HPtr<TokenStreamHeader>(fCode.lines[i].get());
  }

  const Instruction* LinkFrom(size_t i, int16_t number) const {
    if (number < 1 || number > std::ssize(fLines)) return Instruction::End();
    const size_t to = number - 1;
    if (to > i) return fLines[to]->first;
    auto* back = fTree.Make<Round>();
    back->line = fLines[to]->first->line;
    back->next = fLines[to]->first;
    return back;
  }

  CodeTree& fTree;
  const MethodCode& fCode;
  std::vector<CodeLine*> fLines;
};

}  // namespace

std::unique_ptr<LineOrder> ReadLines(CodeTree& tree, const MethodCode& code) {
  if (code.isFlowchart) return std::make_unique<Flowchart>(tree, code);
  return std::make_unique<Listing>(tree, code);
}

}  // namespace zv
