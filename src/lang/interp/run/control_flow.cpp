#include "lang/interp/run/control_flow.h"

#include <optional>
#include <vector>

#include "lang/interp/process/array_element.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/expression_parser.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/statement_parser.h"
#include "toolbox/core/int64.h"

namespace zv {
namespace {

class TestLine final : public CodeLine {
 public:
  // `otherwise`: what a value counts as that is no boolean.
  TestLine(Expression condition, bool otherwise, int32_t position)
      : fCondition(condition), fOtherwise(otherwise), fPosition(position) {}

  const CodeLine* Run(MethodFrame& frame) const override {
    const Operand value = fCondition.EvalStep(frame);
    if (value.IsBoolean()) [[likely]]
      return value.Holds() ? next : jump;
    if (!LenientElementAccess()) frame.Raise(kNotABooleanError, fPosition);
    return fOtherwise ? next : jump;
  }

 private:
  const Expression fCondition;
  const bool fOtherwise;
  const int32_t fPosition;
};

class Idle final : public CodeLine {
 public:
  const CodeLine* Run(MethodFrame&) const override { return next; }
};

// Head and end of a counted loop: both lead to its body, or jump behind it.
struct Counting {
  VariableSlot counter;
  int32_t loop = 0;  // in the frame

  bool GoesOn(double count, MethodFrame& frame) const {
    constexpr double kTolerance = 0.000001;
    const CountedLoop& range = frame.Loop(loop);
    return range.step < 0 ? count >= range.end - kTolerance : count <= range.end + kTolerance;
  }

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

// (counter; from; to; step)
class LoopHead final : public CodeLine {
 public:
  struct Parts {
    Expression from, to, step;
  };
  LoopHead(const Counting& counting, const Parts& parts) : fCounting(counting), fParts(parts) {}

  const CodeLine* Run(MethodFrame& frame) const override {
    if (fParts.from) {
      const Operand from = fParts.from.EvalStep(frame);
      if (!frame.HasError()) fCounting.Set(from, frame);
    }
    const double end = EvaluateLoopHeadPart(fParts.to, 0, frame);
    frame.Loop(fCounting.loop) = {EvaluateLoopHeadPart(fParts.step, 1, frame), end};
    return !frame.HasError() && fCounting.GoesOn(fCounting.Count(frame), frame) ? next : jump;
  }

 private:
  static double EvaluateLoopHeadPart(const Expression& part, double missing, MethodFrame& frame) {
    if (!part || frame.HasError()) return missing;
    return ValueToReal(OperandValue(part.EvalStep(frame)));
  }

  const Counting fCounting;
  const Parts fParts;
};

// The counter is read anew each time, so the body may change it.
class LoopEnd final : public CodeLine {
 public:
  explicit LoopEnd(const Counting& counting) : fCounting(counting) {}

  const CodeLine* Run(MethodFrame& frame) const override {
    VariableEntry* counter = frame.FindOrMake(fCounting.counter);
    if (!counter) return jump;
    ++counter->changeStamp;
    const double step = frame.Loop(fCounting.loop).step;
    if (counter->value.type != kZvReal) return StepOther(counter->value, step, frame);
    const double before = counter->value.real, count = before + step;
    counter->value.real = count;
    return GoOn(count, count != before, frame);
  }

 private:
  // A counter that stands still although it should move would never come to the end.
  const CodeLine* GoOn(double count, bool hasMoved, MethodFrame& frame) const {
    if (!fCounting.GoesOn(count, frame)) return jump;
    if (hasMoved || frame.Loop(fCounting.loop).step == 0) [[likely]]
      return next;
    Counting::Refuse(frame);
    return jump;
  }

  // Neither does one that comes to the end of its type.
  template <class Whole>
  const CodeLine* StepWhole(Whole& value, Whole step, MethodFrame& frame) const {
    Whole count;
    if (__builtin_add_overflow(value, step, &count)) return jump;
    value = count;
    return GoOn(static_cast<double>(value), step != 0, frame);
  }

  [[gnu::noinline]] const CodeLine* StepOther(TypedValue& value, double step,
                                              MethodFrame& frame) const {
    switch (value.type) {
      case kZvLongint:
      case kZvTime: return StepWhole(value.longint, RoundedLongint(step), frame);
      case kZvInteger64: return StepWhole(value.integer64, int64::FromReal(step), frame);
      default: break;
    }
    const double before = ValueToReal(value);
    fCounting.Set(Operand::Real(before + step), frame);
    if (frame.HasError()) return jump;
    const double count = fCounting.Count(frame);
    return GoOn(count, count != before, frame);
  }

  const Counting fCounting;
};

CodeLine* ParseCondition(CodeTree& tree, Handle stream, bool otherwise = false) {
  ExpressionParser parser(tree, stream);
  if (IsControlFlow(parser.PeekToken().kind)) parser.NextToken();
  const Expression condition = parser.ParseExpression();
  return tree.Make<TestLine>(condition, otherwise, parser.Position());
}

// A line that was read, and where it leads. Lines count from 0; beyond the last the method ends.
struct Link {
  uint8_t kind = kEndOfLine;  // of its first token
  CodeLine* line = nullptr;   // null: it only leads on
  int32_t next = 0, jump = 0;
};

class Listing {
 public:
  Listing(CodeTree& tree, const MethodCode& code)
      : fTree(tree), fCode(code), fLinks(code.lines.size()) {
    for (int32_t i = 0; i < Count(); ++i) {
      TokenRecord first;
      int32_t offset = 0;
      ReadNextToken(StreamOf(i), first, offset);
      fLinks[i] = {.kind = first.kind, .next = i + 1, .jump = Count()};
    }
    for (int32_t i = 0; i < Count(); ++i) Read(i);
  }

  const CodeLine* Connect() const {
    for (int32_t i = 0; i < Count(); ++i) {
      const Link& link = fLinks[i];
      if (!link.line) continue;
      link.line->stream = StreamOf(i);
      link.line->next = Arrive(link.next);
      link.line->jump = link.kind == kCase ? Try(link.jump) : Arrive(link.jump);
    }
    return Arrive(0);
  }

 private:
  struct OpenLoop {
    int32_t head;
    std::optional<Counting> counting;
  };

  int32_t Count() const { return static_cast<int32_t>(fLinks.size()); }
  uint8_t KindAt(int32_t i) const { return fLinks[i].kind; }
  Handle StreamOf(int32_t i) const { return fCode.lines[i].get(); }

  void Read(int32_t i) {
    Link& link = fLinks[i];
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
    Link& link = fLinks[i];
    link.jump = MatchOf(i, kFor, kEndFor) + 1;
    if (link.jump > Count()) link.next = link.jump;
    ExpressionParser parser(fTree, StreamOf(i));
    parser.NextToken();
    const uint8_t behind = parser.PeekToken(2).kind;
    if (!parser.TakeIf(kOpenParenthesis) || !IsVariableToken(parser.PeekToken().kind) ||
        (behind != kSeparator && behind != kCloseParenthesis)) {
      const int32_t position = parser.Position();
      link.line = fTree.Make<TestLine>(FaultyExpression(fTree, {}, kNoCounterError, position),
                                       false, position);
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
    Link& link = fLinks[i];
    if (fLoops.empty()) {
      link.next = Count();
      return;
    }
    const OpenLoop loop = fLoops.back();
    fLoops.pop_back();
    if (link.kind == kUntil) {
      link = {kUntil, ParseCondition(fTree, StreamOf(i), true), i + 1, loop.head + 1};
    } else if (loop.counting) {
      link = {kEndFor, fTree.Make<LoopEnd>(*loop.counting), loop.head + 1, i + 1};
    } else {
      link.next = loop.head;
      if (!fLinks[loop.head].line) link.line = fTree.Make<Idle>();  // nothing else might run in it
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
  const CodeLine* Arrive(int32_t i) const {
    while (i < Count()) {
      const Link& link = fLinks[i];
      if (link.kind == kCase) {
        i = MatchOf(i, kCaseOf, kEndCase) + 1;
      } else if (link.kind == kCaseOf) {
        if (link.jump < Count() && KindAt(link.jump) == kCase) return fLinks[link.jump].line;
        i = link.jump + 1;
      } else if (link.line) {
        return link.line;
      } else {
        i = link.next;
      }
    }
    return nullptr;
  }
  // The same where no case has held so far.
  const CodeLine* Try(int32_t i) const {
    return i < Count() && KindAt(i) == kCase ? fLinks[i].line : Arrive(i + 1);
  }

  CodeTree& fTree;
  const MethodCode& fCode;
  std::vector<Link> fLinks;
  std::vector<OpenLoop> fLoops;
};

// Its lines name each other, from 1 on. All are conditions or statements.
const CodeLine* ReadFlowchart(CodeTree& tree, const MethodCode& code) {
  const auto headerOf = [&](size_t i) { return *HPtr<TokenStreamHeader>(code.lines[i].get()); };
  std::vector<CodeLine*> lines;
  for (const OwnedHandle& stream : code.lines) {
    CodeLine* line = headerOf(lines.size()).isCondition ? ParseCondition(tree, stream.get())
                                                        : ParseStatement(tree, stream.get());
    lines.push_back(line ? line : tree.Make<Idle>());
    lines.back()->stream = stream.get();
  }
  const auto lineAt = [&](int16_t number) {
    return number >= 1 && number <= std::ssize(lines) ? lines[number - 1] : nullptr;
  };
  for (size_t i = 0; i < lines.size(); ++i) {
    const TokenStreamHeader header = headerOf(i);
    lines[i]->next = lineAt(header.isCondition ? header.trueLink : header.link);
    lines[i]->jump = lineAt(header.link);
  }
  return lineAt(1);
}

}  // namespace

const CodeLine* ReadLines(CodeTree& tree, const MethodCode& code) {
  return code.isFlowchart ? ReadFlowchart(tree, code) : Listing(tree, code).Connect();
}

}  // namespace zv
