#include "lang/tokens/token_check.h"

#include "data/structure/tables.h"
#include "lang/tokens/token_stream.h"
#include "lang/tokens/vocabulary.h"

namespace zv {
namespace {

bool IsSoundField(const ZvFieldReference& reference, TableDefinition defaultTable) {
  if (reference.table < 0 || reference.field < 0 || reference.depth < 0) return false;
  if (reference.field == 0) return true;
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
      return token.number < kIndexedParameter ? kBadParameterNumber : kSoundTokens;
    case kProcessVariable:
    case kLocalVariable:
    case kInterprocessVariable:
    case kMethodToken:
    case kPluginCommandToken:
    case kConstantToken: return token.text.Length() > kLongestName ? kDamagedToken : kSoundTokens;
    default: return kSoundTokens;
  }
}

}  // namespace

TokenFault ValidateTokenStream(TableDefinition defaultTable, Handle stream) {
  constexpr auto kHeader = static_cast<Size>(sizeof(TokenStreamHeader));
  if (!stream || GetHandleSize(stream) < kHeader) return kDamagedToken;
  const std::string_view tokens = TokensOf(stream);
  // Less than it claims, or the mark of machine code.
  if (std::ssize(tokens) != HPtr<TokenStreamHeader>(stream)->usedLength) return kDamagedToken;

  TokenRecord token;
  for (int32_t offset = 0; offset < std::ssize(tokens);) {
    const auto kind = static_cast<uint8_t>(tokens[offset]);
    if (kind > kConstantToken) return kUnknownToken;
    if (kind == kLiteralToken && offset + 2 < std::ssize(tokens) &&
        !IsLiteralType(static_cast<uint8_t>(tokens[offset + 2])))
      return kUnknownLiteral;
    ReadNextToken(tokens, token, offset);
    if (token.kind != kind) return kDamagedToken;
    if (const TokenFault fault = FaultOf(token, defaultTable)) return fault;
  }
  return kSoundTokens;
}

namespace {

// Of one kind of brackets. One that closes before any is open stays a fault, whatever follows.
struct Brackets {
  int32_t open = 0;
  bool closesTooMuch = false;

  void Count(uint8_t kind, uint8_t opening, uint8_t closing) {
    if (kind == opening) ++open;
    if (kind == closing && --open < 0) closesTooMuch = true;
  }
};

// Finds a sign that has a value before it and none behind. Alone it is an argument of a command.
class ValueBehindSign {
 public:
  void Pass(uint8_t kind) {
    const bool standsAlone = fBefore == kOpenParenthesis || fBefore == kSeparator;
    if (EndsExpression(kind)) fIsMissing |= fIsAwaited;
    fIsAwaited = (kind == kOperatorToken || kind == kAssignment) && !standsAlone;
    fBefore = kind;
  }
  bool IsMissing() const { return fIsMissing || fIsAwaited; }

 private:
  uint8_t fBefore = kEndOfLine;
  bool fIsAwaited = false, fIsMissing = false;
};

}  // namespace

FormulaFault CheckTokenBalance(Handle stream, Assignments assignments) {
  Brackets parentheses, braces, characters;
  ValueBehindSign values;
  bool hasUnknown = false, assigns = false, hasControlFlow = false, hasComment = false;
  const std::string_view tokens = TokensOf(stream);
  TokenRecord token;
  for (int32_t offset = 0; offset < std::ssize(tokens);) {
    ReadNextToken(tokens, token, offset);
    parentheses.Count(token.kind, kOpenParenthesis, kCloseParenthesis);
    braces.Count(token.kind, kOpenBrace, kCloseBrace);
    characters.Count(token.kind, kOpenCharacterIndex, kCloseCharacterIndex);
    values.Pass(token.kind);
    hasUnknown |= token.kind == kUnresolvedText;
    assigns |= token.kind == kAssignment;
    hasControlFlow |= IsControlFlow(token.kind);
    hasComment |= token.kind == kComment;
  }
  if (hasUnknown) return kHasUnknownName;
  if (assigns && assignments == Assignments::kRefused) return kHasAssignment;
  if (hasControlFlow) return kHasControlFlow;
  if (parentheses.closesTooMuch) return kParenthesisMissing;
  if (parentheses.open > 0) return kParenthesisLeftOpen;
  if (braces.closesTooMuch) return kBraceMissing;
  if (braces.open > 0) return kBraceLeftOpen;
  if (characters.closesTooMuch) return kCharacterIndexMissing;
  if (characters.open > 0) return kCharacterIndexLeftOpen;
  if (values.IsMissing()) return kValueMissing;
  return hasComment ? kHasComment : kSoundFormula;
}

}  // namespace zv
