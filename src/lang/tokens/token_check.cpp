/*
 * Judges a line of tokens twice over: whether its bytes are well formed, and whether its tokens
 * make an acceptable formula. ValidateTokenStream walks the raw bytes and stops at the first
 * fault; the formula checks work on the records from ReadTokens, where damage looks like an
 * ordinary end of line, so only ValidateTokenStream can tell the two apart. CheckFormulaTokens
 * looks at what the line calls and then hands over to CheckTokenBalance, which in turn relies on
 * FindBalanceFault for brackets and missing values.
 */
#include "lang/tokens/token_check.h"

#include <algorithm>

#include "data/structure/tables.h"
#include "lang/tokens/command_enabler.h"
#include "lang/tokens/vocabulary.h"

namespace zv {
namespace {

bool IsSoundField(const ZvFieldReference& reference, TableDefinition defaultTable) {
  if (reference.table < 0 || reference.field < 0 || reference.depth < 0) return false;
  // Field 0 names the table itself, so there is no field to look up.
  if (reference.field == 0) return true;
  // With neither a table number nor a default table there is nothing to resolve against, and only
  // the length of the path counts: a depth of 5 passes, 6 doesn't.
  if (reference.table == 0 && !defaultTable) return reference.depth <= kMaxFieldPath;
  return static_cast<bool>(ResolveFieldToken(reference, defaultTable));
}

bool IsLiteralType(uint8_t type) {
  return type == kZvAlpha || type == kZvReal || type == kZvDate || type == kZvLongint ||
         type == kZvTime || type == kZvInteger64;
}

TokenFault FaultOf(const TokenRecord& token, TableDefinition defaultTable) {
  constexpr int32_t kLongestName = 31;
  switch (token.kind) {
    case kOperatorToken:
      return token.operatorCode > kLastOperator ? kUnknownOperator : kSoundTokens;
    case kCommandToken:
      return token.number < 1 || token.number > CountCommandNames() ? kUnknownCommand
                                                                    : kSoundTokens;
    case kFieldToken: return IsSoundField(token.field, defaultTable) ? kSoundTokens : kMissingField;
    case kParameterToken:
      // -1 passes, since it marks a parameter whose index is computed; -2 is a fault.
      return token.number < kIndexedParameter ? kBadParameterNumber : kSoundTokens;
    case kProcessVariable:
    case kLocalVariable:
    case kInterprocessVariable:
    case kMethodToken:
    case kPluginCommandToken:
    // WriteToken cuts names to 31 characters, so a longer one was not written by it.
    case kConstantToken: return token.text.Length() > kLongestName ? kDamagedToken : kSoundTokens;
    default: return kSoundTokens;
  }
}

}  // namespace

TokenFault ValidateTokenStream(TableDefinition defaultTable, Handle stream) {
  constexpr auto kHeader = static_cast<Size>(sizeof(TokenStreamHeader));
  if (!stream || GetHandleSize(stream) < kHeader) return kDamagedToken;
  // TokensOf clamps the length to what the handle holds. A header that claims 100 bytes where 40
  // lie behind it yields 40, and -1 yields 0; both differ from usedLength below.
  const std::string_view tokens = TokensOf(stream);
  // Less than it claims, or the mark of machine code.
  if (std::ssize(tokens) != HPtr<TokenStreamHeader>(stream)->usedLength) return kDamagedToken;

  TokenRecord token;
  for (int32_t offset = 0; offset < std::ssize(tokens);) {
    const auto kind = static_cast<uint8_t>(tokens[offset]);
    if (kind > kConstantToken) return kUnknownToken;
    // The type of a literal is its third byte. It is looked at before reading, because the reader
    // fails on an unknown type and the fault would come out as kDamagedToken.
    if (kind == kLiteralToken && offset + 2 < std::ssize(tokens) &&
        !IsLiteralType(static_cast<uint8_t>(tokens[offset + 2])))
      return kUnknownLiteral;
    ReadNextToken(tokens, token, offset);
    // The reader reports no errors: it answers with kEndOfLine and moves to the end. A kind that
    // differs from the byte in the stream gives that away, and also catches kind 10, which passes
    // the range check above.
    if (token.kind != kind) return kDamagedToken;
    if (const TokenFault fault = FaultOf(token, defaultTable)) return fault;
  }
  return kSoundTokens;
}

namespace {

// Of one kind of brackets. One that closes before any is open stays a fault, whatever follows.
struct Brackets {
  uint8_t opening, closing;
  FormulaFault missing, leftOpen;
  int32_t open = 0, firstOpen = -1, tooMuch = -1;  // numbers of tokens

  // firstOpen is the bracket that took the count from 0 to 1: in "(a)(b" it is token 3, not 0.
  // tooMuch is set once and stays, so "a)(" is still a fault although its count returns to 0.
  void Count(uint8_t kind, int32_t token) {
    if (kind == opening && open++ == 0) firstOpen = token;
    if (kind == closing && --open < 0 && tooMuch < 0) tooMuch = token;
  }
};

// Finds a sign that has a value before it and none behind. Alone it is an argument of a command.
class ValueBehindSign {
 public:
  // The waiting sign is judged against this token before the token takes its place. In "a+)" the
  // sign is token 1, and the parenthesis turns it into the missing one. Only the token right
  // behind a sign matters, as fAwaiting is set anew each time.
  void Pass(uint8_t kind, int32_t token) {
    const bool standsAlone = fBefore == kOpenParenthesis || fBefore == kSeparator;
    if ((EndsExpression(kind) || kind == kComment) && fAwaiting >= 0 && fMissing < 0)
      fMissing = fAwaiting;
    fAwaiting = (kind == kOperatorToken || kind == kAssignment) && !standsAlone ? token : -1;
    fBefore = kind;
  }
  // A sign that still waits when the line is over has no value either, though no token came to say
  // so.
  int32_t Missing() const { return fMissing < 0 ? fAwaiting : fMissing; }

 private:
  uint8_t fBefore = kEndOfLine;
  int32_t fAwaiting = -1, fMissing = -1;  // the signs
};

bool IsListed(const TokenRecord& token) {
  const ACommandEnabler& enabler = GetFormulaCommandEnabler();
  switch (token.kind) {
    case kCommandToken: return enabler.IsCommandListed(token.number);
    case kMethodToken: return enabler.IsRoutineListed(token.text);
    case kPluginCommandToken: return false;
    default: return true;
  }
}

}  // namespace

bool IsSafeExpression(Handle stream, CalledMethods methods) {
  constexpr int16_t kSafeCommands = 130;
  // Read once, at the first call, and kept from then on; later changes to the list don't show
  // here.
  static const std::vector<int16_t> safe = CommandsOfList(kSafeCommands);
  const auto isSafe = [methods](const TokenRecord& token) {
    switch (token.kind) {
      case kCommandToken: return std::ranges::find(safe, token.number) != safe.end();
      case kMethodToken: return methods == CalledMethods::kAllowed;
      case kAssignment:
      case kPluginCommandToken: return false;
      default: return token.kind <= kConstantToken && !IsControlFlow(token.kind);
    }
  };
  return std::ranges::all_of(ReadTokens(stream), isSafe);
}

// A null or empty stream gives no records. Each read moves the offset, to the end if a token can't
// be read, so the loop ends.
std::vector<TokenRecord> ReadTokens(Handle stream) {
  std::vector<TokenRecord> line;
  const std::string_view tokens = TokensOf(stream);
  for (int32_t offset = 0; offset < std::ssize(tokens);)
    ReadNextToken(tokens, line.emplace_back(), offset);
  return line;
}

// Each kind of brackets is counted by itself, and the order of the kinds, not the place in the
// line, decides which fault is told first. "{a)" is reported as a missing opening parenthesis at
// token 2, not as a brace left open. Values come last.
BalanceFault FindBalanceFault(std::span<const TokenRecord> line) {
  Brackets kinds[] = {
      {kOpenParenthesis, kCloseParenthesis, kParenthesisMissing, kParenthesisLeftOpen},
      {kOpenBrace, kCloseBrace, kBraceMissing, kBraceLeftOpen},
      {kOpenCharacterIndex, kCloseCharacterIndex, kCharacterIndexMissing, kCharacterIndexLeftOpen}};
  ValueBehindSign values;
  for (int32_t i = 0; i < std::ssize(line); ++i) {
    for (Brackets& brackets : kinds) brackets.Count(line[i].kind, i);
    values.Pass(line[i].kind, i);
  }
  for (const Brackets& brackets : kinds) {
    if (brackets.tooMuch >= 0) return {brackets.missing, brackets.tooMuch};
    if (brackets.open > 0) return {brackets.leftOpen, brackets.firstOpen};
  }
  return values.Missing() < 0 ? BalanceFault() : BalanceFault{kValueMissing, values.Missing()};
}

FormulaFault CheckTokenBalance(Handle stream, Assignments assignments) {
  const std::vector<TokenRecord> line = ReadTokens(stream);
  const auto has = [&line](uint8_t kind) {
    return std::ranges::count(line, kind, &TokenRecord::kind) > 0;
  };
  // The first match is the answer, so the order of these tests is the order of importance. A
  // comment is named only where nothing else is wrong.
  if (has(kUnresolvedText)) return kHasUnknownName;
  if (has(kAssignment) && assignments == Assignments::kRefused) return kHasAssignment;
  if (std::ranges::any_of(line, IsControlFlow, &TokenRecord::kind)) return kHasControlFlow;
  if (const BalanceFault fault = FindBalanceFault(line); fault.fault) return fault.fault;
  return has(kComment) ? kHasComment : kSoundFormula;
}

FormulaFault CheckFormulaTokens(Handle stream, Assignments assignments, FormulaOrigin origin) {
  // The lifted restriction covers the whole list, plug-in commands included, but only for typed
  // formulas. A call that isn't allowed is reported like an unknown name.
  const bool mayCall = std::ranges::all_of(ReadTokens(stream), IsListed) ||
                       (origin == FormulaOrigin::kTyped && ACommandEnabler::IsUnrestricted());
  return mayCall ? CheckTokenBalance(stream, assignments) : kHasUnknownName;
}

}  // namespace zv
