/*
 * Turns a written command call into an expression node and runs it each time that node is
 * evaluated. CallCommand prepares the call once and reserves places in the frame for arguments,
 * texts and the result. An evaluation works the arguments out into the frame, takes them through
 * the states of the command's syntax and hands them to the routine as CommandParams. The types of
 * plain values are remembered, so that the next evaluation can pass by the syntax while they stay
 * the same. After a refused argument the command's routine doesn't run, but a refusal routine may
 * still give a result.
 */
#include "lang/interp/run/command_call.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <optional>

#include "lang/interp/run/command_args.h"
#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/tokens/command_syntax.h"
#include "resources/lang/dispatcher_actions.h"
#include "shell/base/debug_log.h"

namespace zv {
namespace {

// A formula uses one written argument but fills three places: itself and two undefined values.
// CallCommand therefore reserves two places more than there are arguments, since the formula may
// be the last one.
constexpr int32_t kFormulaPositions = 3;

// By kind of parameter, from the first mark on.
constexpr std::array<uint8_t, 10> kMarks = {kMultiply,    kGreaterThan, kLessThan, kGreaterOrEqual,
                                            kLessOrEqual, kNotEqualTo,  kAnd,      kOr,
                                            kEqualTo,     kRangeMark};

// A mark of -1, which is an argument that is no lone operator, equals none of the codes and is
// refused.
bool AcceptsMark(uint8_t kind, int16_t mark) {
  if (kind == kDirectionParameter) return mark == kLessThan || mark == kGreaterThan;
  return kind < kDirectionParameter && mark == kMarks[kind - kFirstMarkParameter];
}

// A field number of 0 means the table itself. Table 3 with field 0 fits kTableParameter but not
// kFieldParameter; with field 2 it is the other way round. Both fit kTableFieldParameter.
bool AcceptsReference(uint8_t kind, const Designation& target) {
  if (target.kind == Designation::kParameter)
    return kind == kMethodParameter || kind >= kTargetOrMethodParameter;
  const bool isVariable = target.kind == Designation::kVariable;
  const bool isField = !isVariable && target.field.field != 0;
  switch (kind) {
    case kVariableParameter:
    case kVariableOrMethodParameter: return isVariable;
    case kFieldParameter: return isField;
    case kTargetParameter:
    case kTargetOrMethodParameter: return isVariable || isField;
    case kTableFieldParameter: return !isVariable && target.field.table != 0;
    case kTableParameter: return !isVariable && target.field.table != 0 && !isField;
    case kFieldOrTableParameter: return !isVariable;
    default: return false;
  }
}

// The types of a few values, the first one in the lowest byte.
using Signature = uint64_t;

struct CallSite {
  WrittenCall written;
  std::span<const ParameterState> syntax;
  int32_t firstArgument = 0;  // in the frame
  int32_t firstText = 0;      // temporaries, one for each argument, for strings that become texts
};

// Takes the arguments of one call through the states of the command's syntax.
class ArgumentReader {
 public:
  // The values of the first arguments are there already.
  ArgumentReader(const CallSite& site, MethodFrame& frame, int32_t evaluated)
      : fSite(site),
        fFrame(frame),
        fArguments(frame.Arguments(site.firstArgument)),
        fEvaluated(evaluated),
        fIsClosed(site.written.arguments.empty()) {}

  // False: an error is pending.
  bool Read() {
    // Without a syntax nothing is evaluated, and the command runs with a count of 0 even if
    // arguments are written.
    if (fSite.syntax.empty()) return true;
    if (!fSite.written.hasParenthesis) {
      if (fSite.syntax[0].kind == kEndOfArguments) return true;
      Raise(kNoArgumentsError);
      return false;
    }
    // State 1 lies at index 0. A number beyond the last state ends the reading just as kNoState
    // does, so Step never indexes behind the syntax.
    int16_t state = 1;
    while (state != kNoState && state <= std::ssize(fSite.syntax) && !fFrame.HasError())
      state = Step(state);
    return !fWasRefused && !fFrame.HasError();
  }

  int32_t Count() const { return fCount; }

  // Fills the places from the refused argument on without evaluating anything, so that a refusal
  // routine finds all written arguments: values are undefined, lone operators keep their mark.
  void PutUndefinedRest() {
    for (; fCount < std::ssize(fSite.written.arguments); ++fCount) {
      const int16_t mark = fSite.written.arguments[fCount].mark;
      CommandArgument& argument = fArguments[fCount];
      Put({.kind = mark < 0 ? Designation::kValue : Designation::kMark}, argument);
      argument.mark = mark < 0 ? uint8_t{0} : static_cast<uint8_t>(mark);
    }
  }

  // None: other values of the same types might be taken otherwise, or not as they are.
  std::optional<Signature> SignatureOfValues() const {
    const auto count = static_cast<size_t>(fCount);
    // Eight types fit, one in each byte; a call with nine arguments takes the syntax every time.
    // So does one whose syntax ended before the last written argument, since the quick way would
    // pass on all of them.
    if (!fTookPlainValues || count != fSite.written.arguments.size() || count > sizeof(Signature))
      return std::nullopt;
    Signature signature = 0;
    // Runs backwards to get the first type lowest: types 1 and 4 give 4 << 8 | 1 = 1025.
    // ReadArguments compares the low byte, then shifts it out.
    for (size_t i = count; i > 0; --i) signature = signature << 8 | fArguments[i - 1].value.type;
    return signature;
  }

 private:
  const WrittenArgument* Written() const {
    const std::vector<WrittenArgument>& written = fSite.written.arguments;
    return !fIsClosed && fCount < std::ssize(written) ? &written[fCount] : nullptr;
  }

  // Answers the next state.
  int16_t Step(int16_t number) {
    const ParameterState& state = fSite.syntax[number - 1];
    if (!EvaluateCommandParameter(state.kind, number)) return NextAfterMismatch(state, number);
    fTried = 0;
    fTriedKinds.reset();
    const int16_t next = StateAfterMatch(state, number);
    // A required argument must end with a separator or the closing parenthesis. Otherwise the
    // error depends on whether the syntax would have gone on.
    if (!state.isRequired || fIsFollowed) return next;
    return Raise(next == kNoState ? kArgumentsEndError : kArgumentsGoOnError);
  }

  // With five states, a sixth mismatch for the same argument can only come from going round in a
  // circle, so it is refused.
  int16_t NextAfterMismatch(const ParameterState& state, int16_t number) {
    fTriedKinds.set(state.kind);
    // States that lead to each other would never end.
    if (++fTried > fSite.syntax.size()) return RefuseArgument();
    const std::optional<int16_t> next = StateAfterMismatch(state, number, fIsClosed);
    return next ? *next : RefuseArgument();
  }

  int16_t RefuseArgument() {
    if (const WrittenArgument* written = Written()) {
      fPosition = written->end;
      // Only when fEvaluated is ahead of fCount has this argument been worked out; before that,
      // its place says nothing about it.
      const bool isMissing = fEvaluated > fCount && fArguments[fCount].value.type == kZvUndefined;
      if (isMissing && !fFrame.HasError()) fFrame.NoteMissingValue();
    }
    std::vector<uint8_t> expected;
    for (uint8_t kind = kNumberParameter; kind <= kFormulaParameter; ++kind)
      if (fTriedKinds[kind]) expected.push_back(kind);
    return Raise(kWrongArgumentError, expected);
  }

  // The command doesn't run, also when the user lets the method go on.
  int16_t Raise(int16_t error, std::span<const uint8_t> expected = {}) {
    fFrame.Raise(error, fPosition, expected);
    fWasRefused = true;
    return kNoState;
  }

  // Whether the next argument is of the kind; then it has been taken.
  bool EvaluateCommandParameter(uint8_t kind, int16_t state) {
    fIsFollowed = kind == kEndOfArguments;
    // In state 1 the end doesn't match, so empty parentheses are left to what StateAfterMismatch
    // answers.
    if (kind == kEndOfArguments) return state > 1;
    const WrittenArgument* written = Written();
    if (!written) return false;
    CommandArgument& argument = fArguments[fCount];
    if (kind == kFormulaParameter) return TakeFormula(*written);
    // Kinds are numbered in ranges: values, references, then marks. The highest bound is tested
    // first, or marks would be taken for references.
    const bool matches = kind >= kFirstMarkParameter  ? MatchMark(kind, *written, argument)
                         : kind >= kVariableParameter ? MatchReference(kind, *written, argument)
                                                      : MatchValue(kind, *written, argument);
    if (!matches) return false;
    // Marks and references are taken without being evaluated, so fEvaluated has to be pulled
    // along; else MatchValue would find the counts unequal and use a place that was never filled.
    // It stays ahead where ReadArguments has evaluated more.
    fEvaluated = std::max(fEvaluated, ++fCount);
    fPosition = written->end;
    fIsClosed = written->endedBy == kCloseParenthesis;
    fIsFollowed = fIsClosed || written->endedBy == kSeparator;
    return true;
  }

  // A value that one state refuses is offered to the next one, and not evaluated again.
  bool MatchValue(uint8_t kind, const WrittenArgument& written, CommandArgument& argument) {
    if (fEvaluated == fCount) {
      written.value.EvalStep(fFrame).ShareWith(argument.value);
      ++fEvaluated;
    }
    if (fFrame.HasError() || !AcceptsValue(kind, argument.value.type)) return false;
    argument.kind = CommandArgument::kValue;
    Convert(kind, argument.value);
    return true;
  }

  // Works in place. The quick way passes values on as they come, so a conversion also keeps their
  // types from being remembered. A longint 3 becomes 3.0 for kRealParameter, but stays a longint
  // for kNumberParameter.
  void Convert(uint8_t kind, TypedValue& value) {
    const bool becomesReal = kind == kRealParameter
                                 ? value.type != kZvReal
                                 : kind == kNumberParameter && value.type == kZvTime;
    if (becomesReal) {
      Operand::Real(ValueToReal(value)).ShareWith(value);
    } else if (kind == kTextParameter && value.type == kZvString) {
      OwnedValue& text = fFrame.Temporary(fSite.firstText + fCount);
      SetValueFromText(ValueText(value), text);
      CopyValue(text, value);
    } else {
      return;
    }
    fTookPlainValues = false;
  }

  bool MatchReference(uint8_t kind, const WrittenArgument& written, CommandArgument& argument) {
    if (!written.reference) return false;
    // Set even if the reference is refused and a later state takes the value: at the next call it
    // may lead elsewhere while the types are the same.
    fTookPlainValues = false;
    Designation target;
    if (!written.reference->Designate(fFrame, target) || !AcceptsReference(kind, target))
      return false;
    Put(target, argument);
    return true;
  }

  bool MatchMark(uint8_t kind, const WrittenArgument& written, CommandArgument& argument) {
    if (!AcceptsMark(kind, written.mark)) return false;
    Put({.kind = Designation::kMark}, argument);
    argument.mark = static_cast<uint8_t>(written.mark);
    return true;
  }

  // The command reads on from here.
  bool TakeFormula(const WrittenArgument& written) {
    for (int32_t i = 0; i < kFormulaPositions; ++i)
      Put({.kind = i == 0 ? Designation::kFormula : Designation::kValue}, fArguments[fCount + i]);
    fArguments[fCount].formulaStart = written.start;
    fCount += kFormulaPositions;
    // Counting as closed makes Written() answer null, so the states that follow don't take the
    // rest of the formula for further arguments.
    fIsFollowed = fIsClosed = true;
    return true;
  }

  // The value is cleared too, so that a reference or mark doesn't come with one that an earlier
  // state or call left in the place.
  void Put(const Designation& what, CommandArgument& argument) {
    static_cast<Designation&>(argument) = what;
    MakeUndefined(argument.value);
    fTookPlainValues = false;
  }

  // Has to stay before fPosition, whose initializer reads it.
  const CallSite& fSite;
  MethodFrame& fFrame;
  CommandArgument* const fArguments;
  int32_t fCount = 0;  // that have been taken
  int32_t fEvaluated;
  int32_t fPosition = fSite.written.position;
  std::bitset<UINT8_MAX + 1> fTriedKinds;  // for this argument
  size_t fTried = 0;
  bool fIsClosed;            // the closing parenthesis has been passed
  bool fIsFollowed = false;  // the last argument ended with it, or with a separator
  bool fTookPlainValues = true, fWasRefused = false;
};

// A command with its arguments: reads them, runs its routine, and comes to the result.
class CommandCall final : public ExpressionNode {
 public:
  CommandCall(CallSite site, int32_t result)
      : fSite(std::move(site)), fResult(result), fFunction(FunctionRoutine(Command())) {}

  Operand EvalStep(MethodFrame& frame) const override {
    CommandArgument* const arguments = frame.Arguments(fSite.firstArgument);
    OwnedValue result;
    const int32_t count = ReadArguments(frame, arguments, result);
    if (count < 0)
      return result.type == kZvUndefined ? Operand::Undefined() : frame.TakeResult(result, fResult);

    CommandParams params = ParamsOf(frame, result, count);
    // Functions are called directly unless the debug log is on. Other commands run with kYield,
    // and the frame is resumed after them.
    if (fFunction && !gDebugLogIsOn) [[likely]] {
      fFunction(params);
    } else {
      ExecuteCommand(params, fFunction ? AfterCommand::kStay : AfterCommand::kYield);
      if (!fFunction) frame.Resume();
    }
    return frame.TakeResult(result, fResult);
  }

  // Not answers the opposite of its argument: if the failed call inside answers true, the
  // condition gets false. Where that answer is no boolean, the empty value leaves the decision to
  // the caller.
  OwnedValue AnswerOfFailure(MethodFrame& frame) const override {
    if (CommandNumber{Command()} != kNotCommand) return frame.TakeFailedResult(fResult);
    if (fSite.written.arguments.size() != 1) return {};
    OwnedValue answer = fSite.written.arguments[0].value.AnswerOfFailure(frame);
    if (answer.type != kZvBoolean) return {};
    answer.boolean = !answer.boolean;
    return answer;
  }

 private:
  int16_t Command() const { return fSite.written.command; }

  // The parameters refer to the frame's arguments and to `result`, which must both outlive the run
  // of the routine.
  CommandParams ParamsOf(MethodFrame& frame, OwnedValue& result, int32_t count) const {
    return {CommandNumber{Command()},
            result,
            &frame.statement,
            {frame.Arguments(fSite.firstArgument), static_cast<size_t>(count)}};
  }

  // Answers their count; -1: the command doesn't run, and may have a result all the same. Values of
  // the types that the syntax took last time need not be taken through it again.
  int32_t ReadArguments(MethodFrame& frame, CommandArgument* arguments, OwnedValue& result) const {
    if (!fTaken) return ReadBySyntax(frame, 0, result);
    // A copy, because it is shifted away type by type, and because an argument can run other code
    // that comes to this same call and changes fTaken.
    Signature expected = *fTaken;
    CommandArgument* argument = arguments;
    for (const WrittenArgument& written : fSite.written.arguments) {
      argument->kind = CommandArgument::kValue;
      written.value.EvalStep(frame).ShareWith(argument->value);
      const uint8_t type = argument++->value.type;
      // Undefined may be the expected type, so the type alone doesn't show a failure.
      const bool hasFailed = type == kZvUndefined && frame.HasError();
      // The argument that differs is counted as evaluated. If it is the second, the syntax starts
      // with 2, and only later ones are still worked out.
      if (type != static_cast<uint8_t>(expected) || hasFailed)
        return ReadBySyntax(frame, static_cast<int32_t>(argument - arguments), result);
      expected >>= 8;
    }
    return static_cast<int32_t>(fSite.written.arguments.size());
  }

  [[gnu::noinline]] int32_t ReadBySyntax(MethodFrame& frame, int32_t evaluated,
                                         OwnedValue& result) const {
    ArgumentReader reader(fSite, frame, evaluated);
    const bool isRead = reader.Read();
    fTaken = isRead ? reader.SignatureOfValues() : std::nullopt;
    if (isRead) return reader.Count();
    if (!fFunction) SetOK(false);  // what the command before has left would answer for this one
    const CommandRoutine refusal = RefusalRoutine(Command());
    // The refusal routine may fill `result`, which EvalStep hands on despite the -1.
    if (refusal && !EndsAllMethods(frame.Error())) {
      reader.PutUndefinedRest();
      CommandParams params = ParamsOf(frame, result, reader.Count());
      refusal(params);
      frame.Resume();
    }
    return -1;
  }

  // Declared before fFunction, whose initializer reads the command through it.
  const CallSite fSite;
  const int32_t fResult;
  const CommandRoutine fFunction;  // of a command that only computes
  mutable std::optional<Signature> fTaken;
};

// Values that something could change before the command has read them are copied.
void KeepValues(CodeTree& tree, WrittenCall& call) {
  // Goes from the last argument to the first, since only what runs later can change a value. If
  // the command only computes and the second of three arguments calls out, just the first is kept.
  bool mayChange = !OnlyComputes(call.command);
  for (auto argument = call.arguments.rbegin(); argument != call.arguments.rend(); ++argument) {
    if (mayChange) argument->value = KeptExpression(tree, argument->value);
    mayChange = mayChange || argument->callsOut;
  }
}

}  // namespace

Expression CallCommand(CodeTree& tree, WrittenCall call) {
  KeepValues(tree, call);
  // Counted before the call is moved into the site, which leaves its argument list empty.
  const auto count = static_cast<int32_t>(call.arguments.size());
  const std::span<const ParameterState> syntax = SyntaxOfCommand(call.command);
  CallSite site{std::move(call), syntax, tree.NewArguments(count + kFormulaPositions - 1)};
  // Only a state of this kind makes Convert use a text temporary; without one, firstText stays 0
  // and unused.
  const bool takesText = std::ranges::count(syntax, kTextParameter, &ParameterState::kind) > 0;
  if (takesText) site.firstText = tree.NewTemporaries(count);
  return Expression(tree.Make<CommandCall>(std::move(site), tree.NewTemporary()));
}

}  // namespace zv
