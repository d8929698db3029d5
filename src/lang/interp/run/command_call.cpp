#include "lang/interp/run/command_call.h"

#include <array>
#include <optional>
#include <vector>

#include "lang/interp/run/command_syntax.h"
#include "lang/interp/run/reference_parser.h"

namespace zv {
namespace {

// By kind of parameter, from the first mark on. The last one takes two.
constexpr std::array<uint8_t, 10> kMarks = {
    kMultiply,   kGreaterThan, kLessThan, kGreaterOrEqual, kLessOrEqual,
    kNotEqualTo, kAnd,         kOr,       kEqualTo,        13};

bool IsReferenceKind(uint8_t kind) {
  return kind >= kVariableParameter && kind <= kVariableOrMethodParameter;
}

void MakeReal(OwnedValue& value) {
  const double real = ValueToReal(value);
  value = {};
  value.type = kZvReal;
  value.real = real;
}

bool IsNumber(uint8_t type) {
  return type == kZvReal || type == kZvLongint || type == kZvInteger64 || type == kZvTime;
}

// Converts where the parameter wants it.
bool AcceptValue(uint8_t kind, OwnedValue& value) {
  switch (kind) {
    case kNumberParameter:
      if (value.type == kZvTime) MakeReal(value);
      return IsNumber(value.type);
    case kRealParameter:
      if (!IsNumber(value.type)) return false;
      MakeReal(value);
      return true;
    case kStringParameter: return value.type == kZvText || value.type == kZvString;
    case kTextParameter:
      if (value.type == kZvString) {
        OwnedValue text;
        SetValueFromText(ValueText(value), text);
        value = std::move(text);
      }
      return value.type == kZvText;
    case kDateParameter: return value.type == kZvDate;
    case kBooleanParameter: return value.type == kZvBoolean;
    case kTimeParameter: return value.type == kZvTime;
    case kPointerParameter: return value.type == kZvPointer;
    case kDefinedParameter: return value.type != kZvUndefined;
    default: return true;
  }
}

bool AcceptReference(uint8_t kind, const CommandArgument& argument) {
  const bool isVariable = argument.kind == CommandArgument::kVariable;
  const bool isField = !isVariable && argument.field.field != 0;
  switch (kind) {
    case kVariableParameter:
    case kVariableOrMethodParameter: return isVariable;
    case kFieldParameter: return isField;
    case kTargetParameter:
    case kTargetOrMethodParameter: return isVariable || isField;
    case kTableFieldParameter: return !isVariable && argument.field.table != 0;
    case kTableParameter:
      return !isVariable && argument.field.table != 0 && argument.field.field == 0;
    default: return !isVariable;
  }
}

class ArgumentReader {
 public:
  ArgumentReader(int16_t command, ExprCursor& cursor)
      : fSyntax(SyntaxOfCommand(command)), fCursor(cursor) {}

  ~ArgumentReader() {
    fArguments.clear();
    SpareArguments().push_back(std::move(fArguments));
  }
  ArgumentReader(const ArgumentReader&) = delete;
  ArgumentReader& operator=(const ArgumentReader&) = delete;

  // False: an error is pending.
  bool Read() {
    if (fSyntax.empty()) return true;
    if (!fCursor.TakeIf(kOpenParenthesis)) {
      if (fSyntax[0].kind != kEndOfArguments) fCursor.Raise(kNoArgumentsError);
      return !HasError();
    }
    fIsClosed = fCursor.TakeIf(kCloseParenthesis);
    int16_t state = 1;
    while (state >= 1 && state <= std::ssize(fSyntax) && !HasError()) state = Step(state);
    return !HasError();
  }

  std::span<CommandArgument> Arguments() { return fArguments; }

 private:
  // Room that other calls had for theirs: arguments are large.
  static std::vector<std::vector<CommandArgument>>& SpareArguments() {
    static auto* spare = new std::vector<std::vector<CommandArgument>>;  // outlives all exits
    return *spare;
  }
  static std::vector<CommandArgument> TakeSpare() {
    std::vector<CommandArgument> taken;
    if (SpareArguments().empty()) return taken;
    taken = std::move(SpareArguments().back());
    SpareArguments().pop_back();
    return taken;
  }

  bool HasError() const { return fCursor.Run().HasError(); }

  // Answers the next state.
  int16_t Step(int16_t number) {
    const ParameterState& state = fSyntax[number - 1];
    if (!Match(state.kind, number)) return NextAfterMismatch(state, number);
    fTried.clear();
    fPending.reset();
    const int16_t next = NextAfterMatch(state, number);
    if (state.isRequired && !fIsFollowed)
      fCursor.Raise(next == kNoState ? kArgumentsEndError : kArgumentsGoOnError);
    return next;
  }

  static int16_t NextAfterMatch(const ParameterState& state, int16_t number) {
    if (state.transition == kRepeatState && state.nextA == kNoState) return number;
    const bool leadsBack = state.transition == kNextRound || state.transition == kNextOrFollowing;
    return leadsBack ? state.nextB : state.nextA;
  }

  int16_t NextAfterMismatch(const ParameterState& state, int16_t number) {
    fTried.push_back(state.kind);
    // States that lead to each other would never end.
    if (std::ssize(fTried) > std::ssize(fSyntax)) return RefuseArgument();
    if (state.alternative != kNoState) return state.alternative;
    const auto following = static_cast<int16_t>(number + 1);
    if (state.isOptional) {
      const int16_t next = state.transition == kNextOrFollowing ? following
                           : state.transition == kNextRound     ? state.nextB
                                                                : state.nextA;
      return next == kNoState && !fIsClosed ? RefuseArgument() : next;
    }
    switch (state.transition) {
      case kNextOrFollowing: return following;
      case kRepeatState: return state.nextB;
      case kNextRound: return state.nextA;
      default: return RefuseArgument();
    }
  }

  int16_t RefuseArgument() {
    fCursor.Raise(kWrongArgumentError, fTried);
    return kNoState;
  }

  bool Match(uint8_t kind, int16_t state) {
    fIsFollowed = false;
    if (kind == kEndOfArguments) {
      fIsFollowed = true;
      return state > 1;
    }
    if (fIsClosed) return false;
    if (kind == kFormulaParameter) return TakeFormula();
    if (kind >= kFirstMarkParameter) return MatchMark(kind);
    return IsReferenceKind(kind) ? MatchReference(kind) : MatchValue(kind);
  }

  // A value that one state refuses is offered to the next one, and not evaluated again.
  struct Pending {
    explicit Pending(const ExprCursor& cursor) : start(cursor) {}
    const ExprCursor start;
    OwnedValue value;
    uint8_t endedBy = kEndOfLine;
  };

  bool MatchValue(uint8_t kind) {
    if (!fPending) {
      fPending.emplace(fCursor);
      Operand value;
      EvalStep(fCursor, value);
      fPending->value = value.Take();
      fPending->endedBy = fCursor.EndedBy();
    }
    if (HasError() || !AcceptValue(kind, fPending->value)) return false;
    fArguments.emplace_back().value = std::move(fPending->value);
    NoteEnd(fPending->endedBy);
    return true;
  }

  void GoBack() {
    if (fPending) fCursor.GoBackTo(fPending->start);
    fPending.reset();
  }

  bool MatchReference(uint8_t kind) {
    GoBack();
    const ExprCursor start = fCursor;
    CommandArgument argument;
    const bool takesReference = kind != kMethodParameter;
    if (takesReference && ParseReferenceArgument(fCursor, argument) && !HasError() &&
        AcceptReference(kind, argument)) {
      fArguments.push_back(std::move(argument));
      TakeEnd();
      return true;
    }
    fCursor.GoBackTo(start);
    const bool takesParameter = !takesReference || kind >= kTargetOrMethodParameter;
    return takesParameter && !HasError() && MatchMethodParameter();
  }

  bool MatchMethodParameter() {
    if (fCursor.Peek().kind != kParameterToken) return false;
    CommandArgument argument;
    argument.kind = CommandArgument::kParameter;
    argument.parameter = fCursor.Next().number;
    if (argument.parameter == kIndexedParameter && fCursor.TakeIf(kOpenBrace))
      argument.parameter = static_cast<int16_t>(-EvalNumber(fCursor, kIndexNotNumericError));
    fArguments.push_back(std::move(argument));
    TakeEnd();
    return true;
  }

  bool MatchMark(uint8_t kind) {
    GoBack();
    const CodeToken& token = fCursor.Peek();
    if (token.kind != kOperatorToken) return false;
    const bool matches = kind == kDirectionParameter
                             ? token.code == kLessThan || token.code == kGreaterThan
                             : token.code == kMarks[kind - kFirstMarkParameter];
    if (!matches) return false;
    fCursor.Next();
    CommandArgument& argument = fArguments.emplace_back();
    argument.kind = CommandArgument::kMark;
    argument.mark = token.code;
    TakeEnd();
    return true;
  }

  // The command reads on from here. It counts as three arguments.
  bool TakeFormula() {
    GoBack();
    fFormula.emplace(fCursor);
    CommandArgument& argument = fArguments.emplace_back();
    argument.kind = CommandArgument::kFormula;
    argument.formula = &*fFormula;
    fArguments.resize(fArguments.size() + 2);
    fIsFollowed = fIsClosed = true;
    return true;
  }

  void TakeEnd() {
    const uint8_t next = fCursor.Peek().kind;
    if (next == kSeparator || next == kCloseParenthesis) fCursor.Next();
    NoteEnd(next);
  }
  void NoteEnd(uint8_t kind) {
    fIsClosed = kind == kCloseParenthesis;
    fIsFollowed = fIsClosed || kind == kSeparator;
  }

  const std::span<const ParameterState> fSyntax;
  ExprCursor& fCursor;
  std::vector<CommandArgument> fArguments = TakeSpare();
  std::optional<Pending> fPending;
  std::optional<ExprCursor> fFormula;
  std::vector<uint8_t> fTried;  // kinds, for this argument
  bool fIsClosed = false;       // the closing parenthesis has been read
  bool fIsFollowed = false;     // the last argument ended with it, or with a separator
};

}  // namespace

void CallCommand(int16_t command, ExprCursor& cursor, OwnedValue& result) {
  ArgumentReader reader(command, cursor);
  if (!reader.Read()) return;
  CommandParams params{command, result, &cursor.Run().statement, reader.Arguments()};
  ExecuteCommand(params);
  cursor.Run().MakeCurrent();
}

}  // namespace zv
