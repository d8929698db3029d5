/*
 * Finds the first fault in a tokenized line, follows the nesting of blocks from line to line, and
 * tells which command surrounds the caret. The checks of a line run in a fixed order, from names
 * over keywords and parentheses to statements and calls, and the first that finds something ends
 * the search. Calls are cut into arguments and matched against the command's row of states by a
 * search that can step back. BlockCheck keeps its state between lines, so it must be given the
 * lines of a method in order, and End after the last one.
 */
#include "lang/tokens/line_check.h"

#include <algorithm>
#include <set>
#include <span>

#include "lang/tokens/command_syntax.h"
#include "lang/tokens/plugin_help.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"
#include "resources/forms/records/formulas.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

using Line = std::span<const TokenRecord>;

// Behind the end of the line this gives kEndOfLine, so callers may look ahead without testing the
// size.
uint8_t KindAt(Line line, size_t token) {
  return token < line.size() ? line[token].kind : uint8_t{kEndOfLine};
}

constexpr bool IsVariable(uint8_t kind) {
  return kind == kProcessVariable || kind == kLocalVariable || kind == kInterprocessVariable;
}
// What can be assigned to without being a call.
constexpr bool IsPlace(uint8_t kind) {
  return IsVariable(kind) || kind == kNamedVariable || kind == kParameterToken ||
         kind == kFieldToken;
}

std::string TextOf(const TokenRecord& token) {
  std::string text = FormatValueForDisplay({}, token).text;
  text.erase(text.find_last_not_of(' ') + 1);
  return text;
}

LineFault FaultAt(int16_t message, int32_t token, std::string first = {}) {
  return {.message = message, .first = std::move(first), .token = token};
}

// Whatever has no meaning becomes a variable, also what was meant as a command or a method.
LineFault FindUnknownName(Line line) {
  // A name that stands alone, or with just a comment behind it, is meant as a call. "Foo" is
  // therefore reported, while the Foo in "Foo:=1" is an ordinary variable.
  const bool isAlone = KindAt(line, 1) == kEndOfLine || KindAt(line, 1) == kComment;
  for (size_t i = 0; i < line.size(); ++i) {
    const std::string name(line[i].text.View());
    const auto token = static_cast<int32_t>(i);
    const bool isCalled = KindAt(line, i + 1) == kOpenParenthesis || (i == 0 && isAlone);
    if (const std::string table = TableOfMissingField(line[i]); !table.empty())
      return FaultAt(kFieldIsGone, token, table);
    // The tokenizer leaves an unreadable date with its "!" in front, which tells it from other
    // unresolved text.
    if (line[i].kind == kUnresolvedText)
      return FaultAt(name.starts_with('!') ? kNoSuchDate : kMeansNothing, token, name);
    if (line[i].kind == kProcessVariable && isCalled) return FaultAt(kMeansNothing, token, name);
  }
  return {};
}

constexpr bool TakesCondition(uint8_t kind) {
  return kind == kWhile || kind == kIf || kind == kCase || kind == kFor || kind == kUntil;
}

LineFault FindMisplacedKeyword(Line line) {
  const auto keyword = std::ranges::find_if(line, IsControlFlow, &TokenRecord::kind);
  if (keyword == line.end()) return {};
  const auto comments = std::ranges::count(line, kComment, &TokenRecord::kind);
  constexpr int kTooLong = 3;
  // Comments don't count, so a keyword with a remark behind it still stands alone.
  const bool isTooLong = std::ssize(line) - comments >= kTooLong;
  const auto mustStandAlone = std::ranges::find_if(line, [](const TokenRecord& token) {
    return IsControlFlow(token.kind) && !TakesCondition(token.kind);
  });
  if (mustStandAlone != line.end() && isTooLong)
    return FaultAt(kKeywordMustStandAlone, static_cast<int32_t>(mustStandAlone - line.begin()),
                   TextOf(*mustStandAlone));
  // The first token may be a keyword, so the search starts at the second. The line isn't empty
  // here, since a keyword was found in it.
  const auto misplaced = std::ranges::find_if(line.subspan(1), IsControlFlow, &TokenRecord::kind);
  if (misplaced == line.end()) return {};
  return FaultAt(kMisplacedKeyword, static_cast<int32_t>(misplaced - line.begin()),
                 TextOf(*misplaced));
}

// Opens and Closes give 1 or 0 as numbers, so that their difference can be added to a depth: 1 for
// "(", -1 for ")", 0 for the rest.
constexpr int Opens(uint8_t kind) {
  return kind == kOpenParenthesis || kind == kOpenBrace || kind == kOpenCharacterIndex;
}
constexpr int Closes(uint8_t kind) {
  return kind == kCloseParenthesis || kind == kCloseBrace || kind == kCloseCharacterIndex;
}

// The arguments of a call, each without the sign that ends it.
struct Arguments {
  std::vector<Line> each;
  bool isClosed = false;
};
// `parenthesis` is the index of the opening one. Behind it "a;b)" gives two arguments, ")" gives
// none, and ";)" gives two empty ones. If the line ends before the closing parenthesis, the piece
// behind the last separator is left out.
Arguments ArgumentsBehind(Line line, size_t parenthesis) {
  Arguments arguments;
  size_t start = parenthesis + 1;
  int depth = 0;
  for (size_t i = start; i < line.size(); ++i) {
    const uint8_t kind = line[i].kind;
    // Separators and parentheses inside nested pairs belong to the inner call and don't end an
    // argument here.
    const bool isEnd = depth == 0 && (kind == kCloseParenthesis || kind == kSeparator);
    if (isEnd && (kind == kSeparator || i > parenthesis + 1))
      arguments.each.push_back(line.subspan(start, i - start));
    if (isEnd) start = i + 1;
    arguments.isClosed = isEnd && kind == kCloseParenthesis;
    if (arguments.isClosed) break;
    depth += Opens(kind) - Closes(kind);
  }
  return arguments;
}

// Whether a command can take what is written. Types of values are known only when it runs, so what
// might fit counts as fitting.
class ArgumentCheck {
 public:
  ArgumentCheck(std::span<const ParameterState> syntax, const std::vector<Line>& arguments)
      : fSyntax(syntax), fArguments(arguments) {}

  // Tries to match the arguments from `argument` on, beginning with this state; states count from
  // 1. A state that may take the argument is tried first. If the rest then fails, the same
  // argument is offered to the state that StateAfterMismatch names. Behind the row, or at
  // kNoState, the call fits if no argument is left over.
  bool Accepts(int16_t state = 1, size_t argument = 0) {
    const bool isClosed = argument == fArguments.size();
    fFurthest = std::max(fFurthest, argument);
    if (state == kNoState || state > std::ssize(fSyntax)) return isClosed;
    // A pair that has been visited either failed before or is still being tried, so a second visit
    // can't help. This ends circles of states that take nothing, and keeps the work within states
    // times arguments.
    if (!fTried.insert({state, argument}).second) return false;
    const ParameterState& wanted = fSyntax[state - 1];
    const int16_t next = StateAfterMatch(wanted, state);
    // An end further back in the row takes no argument; the search passes through it.
    if (wanted.kind == kEndOfArguments && state > 1) return Accepts(next, argument);
    // A formula takes this argument and whatever follows, so the rest isn't looked at.
    if (!isClosed && wanted.kind == kFormulaParameter) return true;
    if (!isClosed && MayTake(wanted.kind, fArguments[argument]) && Accepts(next, argument + 1))
      return true;
    const std::optional<int16_t> other = StateAfterMismatch(wanted, state, isClosed);
    return other && Accepts(*other, argument);
  }
  // Some path used up the arguments and still wasn't content, so one is missing. If no path got
  // that far, an argument in between is wrong. Before the first Accepts this holds just for a call
  // without arguments.
  bool LacksArgument() const { return fFurthest == fArguments.size(); }

 private:
  bool MayTake(uint8_t kind, Line argument) const {
    if (argument.empty() || kind == kEndOfArguments) return false;
    const TokenRecord& first = argument.front();
    const bool isSign = argument.size() == 1 && first.kind == kOperatorToken;
    // A lone operator fits marks, and marks fit nothing else.
    if (isSign || kind >= kFirstMarkParameter) return isSign && kind >= kFirstMarkParameter;
    const uint8_t type = TypeOf(argument);
    // Commands that search take field, comparison and value one by one.
    const bool isCondition = type == kZvBoolean && first.kind == kFieldToken;
    // With a field parameter in the row, "[T]F=3" in one piece is refused: the three parts are
    // expected as separate arguments.
    if (isCondition && std::ranges::count(fSyntax, kFieldParameter, &ParameterState::kind) > 0)
      return false;
    // Kinds below kVariableParameter take values, and an unknown type gets the benefit of the
    // doubt. The others need something to refer to, which a literal or a comparison can't be.
    if (kind < kVariableParameter) return type == kZvUndefined || AcceptsValue(kind, type);
    return type == kZvUndefined && MayRefer(kind, argument);
  }
  // kZvUndefined: that is known only when the line runs.
  static uint8_t TypeOf(Line argument) {
    const TokenRecord& first = argument.front();
    if (argument.size() == 1 && first.kind == kLiteralToken)
      return first.literal == kZvAlpha ? uint8_t{kZvString} : first.literal;
    int depth = 0;
    bool isComparison = false;
    for (const TokenRecord& token : argument) {
      depth += Opens(token.kind) - Closes(token.kind);
      // The last operator outside parentheses decides: "a+1=b" is a comparison, "a=b+1" counts as
      // unknown.
      if (depth == 0 && token.kind == kOperatorToken) isComparison = Compares(token.operatorCode);
    }
    return isComparison ? kZvBoolean : kZvUndefined;
  }
  static bool Compares(uint8_t code) {
    return (code >= kLessThan && code <= kNotEqualTo) || code == kLessOrEqual ||
           code == kGreaterOrEqual;
  }

  // What a pointer or a parameter leads to isn't known.
  static bool MayRefer(uint8_t kind, Line argument) {
    const TokenRecord& first = argument.front();
    const bool isField = first.kind == kFieldToken && first.field.field != 0;
    const bool isTable = first.kind == kFieldToken && !isField;
    const bool isVariable = IsVariable(first.kind);
    // Longer expressions pass, as they may end in a pointer or an element. A single token that is
    // neither variable nor field passes if it is a parameter such as $1, whatever kind is wanted.
    if (argument.size() > 1 || (!isVariable && first.kind != kFieldToken))
      return argument.size() > 1 || first.kind == kParameterToken;
    switch (kind) {
      case kVariableParameter:
      case kVariableOrMethodParameter: return isVariable;
      case kTableParameter: return isTable;
      case kFieldParameter: return isField;
      case kTargetParameter:
      case kTargetOrMethodParameter: return !isTable;
      case kTableFieldParameter:
      case kFieldOrTableParameter: return !isVariable;
      default: return false;
    }
  }

  const std::span<const ParameterState> fSyntax;
  // Refers to the caller's vector, which must outlive the check.
  const std::vector<Line>& fArguments;
  // Isn't emptied between calls, so an object serves for one search from the start.
  std::set<std::pair<int16_t, size_t>> fTried;
  size_t fFurthest = 0;
};

// Looks at each command of the line, also at those inside the arguments of others, and reports the
// first whose arguments don't fit.
LineFault FindWrongCall(Line line) {
  for (size_t i = 0; i < line.size(); ++i) {
    if (line[i].kind != kCommandToken) continue;
    const auto token = static_cast<int32_t>(i);
    const std::span<const ParameterState> syntax = SyntaxOfCommand(line[i].number);
    if (syntax.empty()) continue;
    const bool hasArguments = KindAt(line, i + 1) == kOpenParenthesis;
    // A row that begins with its end allows the command to stand without parentheses.
    if (!hasArguments && syntax[0].kind == kEndOfArguments) continue;
    const Arguments arguments = hasArguments ? ArgumentsBehind(line, i + 1) : Arguments();
    ArgumentCheck check(syntax, arguments.each);
    if (hasArguments && check.Accepts()) continue;
    return FaultAt(check.LacksArgument() ? kArgumentMissing : kWrongArguments, token,
                   TextOf(line[i]));
  }
  return {};
}

LineFault FindWrongStatement(Line line) {
  const uint8_t first = KindAt(line, 0), second = KindAt(line, 1);
  // A line that begins with a place to store something must assign to it; what the message names
  // as missing is the ":=" sign.
  if (IsPlace(first) && std::ranges::count(line, kAssignment, &TokenRecord::kind) == 0)
    return FaultAt(kOpenerMissing, 0, std::string(SymbolText(kAssignmentSymbol)));
  if (!TakesCondition(first)) return {};
  const bool isEmpty = second == kEndOfLine || second == kComment;
  // "For (i;1;10)" has three arguments, a step makes four. Without a parenthesis the count is 0,
  // which is a fault for kFor alone.
  const size_t count = second == kOpenParenthesis ? ArgumentsBehind(line, 1).each.size() : 0;
  constexpr size_t kFewestOfFor = 3, kMostOfFor = 4;
  if (first == kFor && count > kMostOfFor) return FaultAt(kWrongArguments, 0, TextOf(line[0]));
  const bool lacks = isEmpty || (first == kFor && count < kFewestOfFor);
  return lacks ? FaultAt(kArgumentMissing, 0, TextOf(line[0])) : LineFault();
}

// --- Blocks ---

constexpr struct {
  uint8_t opener, closer;
} kBlocks[] = {
    {kWhile, kEndWhile}, {kIf, kEndIf}, {kCaseOf, kEndCase}, {kFor, kEndFor}, {kRepeat, kUntil}};

uint8_t CloserOf(uint8_t opener) {
  for (const auto& block : kBlocks)
    if (block.opener == opener) return block.closer;
  return kEndOfLine;
}
uint8_t OpenerOf(uint8_t closer) {
  for (const auto& block : kBlocks)
    if (block.closer == closer) return block.opener;
  return kEndOfLine;
}

LineFault BlockFault(int16_t message, uint8_t keyword, int32_t line) {
  return {.message = message, .first = std::string(KeywordText(keyword)), .token = 0, .line = line};
}

}  // namespace

std::string LineFault::Text() const {
  std::string text = TextOf(kLineFaultTexts[message]);
  for (const auto& [mark, value] : {std::pair("%1", first), std::pair("%2", second)})
    if (const size_t place = text.find(mark); place != text.npos) text.replace(place, 2, value);
  return text;
}

LineFault CCurrentCommand::Locate(Handle tokens) {
  const std::vector<TokenRecord> line = ReadTokens(tokens);
  if (LineFault fault = FindUnknownName(line)) return fault;
  if (LineFault fault = FindMisplacedKeyword(line)) return fault;
  // Must come before the calls are looked at: ArgumentsBehind tracks one depth and doesn't tell
  // one kind of bracket from another.
  if (const BalanceFault fault = FindBalanceFault(line); fault.fault)
    return FaultAt(fault.fault, fault.token);
  if (LineFault fault = FindWrongStatement(line)) return fault;
  return FindWrongCall(line);
}

// Keeps a stack of the commands that are still open while it walks up to the caret. In
// "Alert(Length(x" the innermost is Length; behind its ")" it is Alert again.
std::string CCurrentCommand::Locate(const CParser& line, int32_t caret) {
  struct Command {
    int16_t number;
    bool isOfPlugin;
    int32_t depth = 0;
  };
  std::vector<Command> open;
  Command innermost{};
  const std::vector<TokenRecord> tokens = ReadTokens(line.tokens.get());
  // Tokens and runs go by the same index, so the walk ends with the shorter list.
  const size_t count = std::min(tokens.size(), line.runs.size());
  for (size_t i = 0; i < count && line.runs[i].start < caret; ++i) {
    switch (tokens[i].kind) {
      case kCommandToken: open.push_back({tokens[i].number, false}); break;
      case kPluginCommandToken:
        open.push_back({FindStoredPluginCommand(tokens[i].text), true});
        break;
      case kOpenParenthesis:
        // Parentheses that merely group count for the innermost command, too. In "Alert((a)" the
        // depth goes to 2 and back to 1, so Alert stays open.
        if (!open.empty()) ++open.back().depth;
        break;
      case kCloseParenthesis:
        if (!open.empty() && --open.back().depth <= 0) open.pop_back();
        break;
      case kSeparator:  // ends a command without parentheses
        if (!open.empty() && open.back().depth == 0) open.pop_back();
        break;
      // What stands left of ":=" has nothing to do with the call to its right.
      case kAssignment: open.clear(); break;
      default: break;
    }
    innermost = open.empty() ? Command{} : open.back();
  }
  if (innermost.number == 0) return {};
  return innermost.isOfPlugin ? GetPluginCommandTipText(innermost.number)
                              : GetCommandTipText(innermost.number);
}

LineFault BlockCheck::Take(uint8_t kind) {
  // Counts lines, so lines without a keyword must be passed as well.
  ++fLine;
  const uint8_t innermost = fOpen.empty() ? uint8_t{kEndOfLine} : fOpen.back().kind;
  if (CloserOf(kind) != kEndOfLine) {
    fOpen.push_back({kind, fLine});
  } else if (const uint8_t opener = OpenerOf(kind); opener != kEndOfLine) {
    if (fOpen.empty()) return BlockFault(kOpenerMissing, opener, fLine);
    // Removed before the comparison, so a wrong closer ends the innermost block all the same. With
    // If, While, End if, the fault names the missing end of the While, and the If stays open.
    fOpen.pop_back();
    if (innermost != opener) return BlockFault(kCloserMissing, CloserOf(innermost), fLine);
  } else if (kind == kElse && innermost != kIf && innermost != kCaseOf) {
    LineFault fault = BlockFault(kElseBelongsToNothing, kIf, fLine);
    fault.second = KeywordText(kCaseOf);
    return fault;
  } else if (kind == kCase && innermost != kCaseOf) {
    return BlockFault(kOpenerMissing, kCaseOf, fLine);
  }
  return {};
}

LineFault BlockCheck::End() const {
  // When several blocks are open, the innermost is reported.
  if (fOpen.empty()) return {};
  return BlockFault(kCloserMissing, CloserOf(fOpen.back().kind), fOpen.back().line);
}

}  // namespace zv
