// Code as it is stored and run: a line, a formula or an expression is one block, with a header and
// then its tokens. Numbers in it are big-endian.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/memory.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

enum TokenKind : uint8_t {
  kOperatorToken = 0,
  kCommandToken = 1,
  kLiteralToken = 2,
  kFieldToken = 3,
  kOpenParenthesis = 4,
  kCloseParenthesis = 5,
  kSeparator = 6,
  kAssignment = 7,
  kEndOfLine = 8,
  kProcessVariable = 9,
  kMethodToken = 11,
  kNamedVariable = 12,  // a process variable, whose name the expression behind it gives
  kParameterToken = 13,
  kWhile = 14,
  kEndWhile = 15,
  kIf = 16,
  kElse = 17,
  kEndIf = 18,
  kCaseOf = 19,
  kCase = 20,
  kEndCase = 21,
  kPluginCommandToken = 22,
  kComment = 23,
  kOpenBrace = 24,
  kCloseBrace = 25,
  kLocalVariable = 26,
  kUnresolvedText = 27,
  kDereference = 28,
  kFor = 29,
  kEndFor = 30,
  kRepeat = 31,
  kUntil = 32,
  kOpenCharacterIndex = 33,
  kCloseCharacterIndex = 34,
  kInterprocessVariable = 35,
  kConstantToken = 36,
};
constexpr bool IsControlFlow(uint8_t kind) {
  return (kind >= kWhile && kind <= kEndCase) || (kind >= kFor && kind <= kUntil);
}
constexpr bool EndsExpression(uint8_t kind) {
  return kind == kEndOfLine || kind == kCloseParenthesis || kind == kSeparator ||
         kind == kCloseBrace || kind == kCloseCharacterIndex;
}

enum OperatorCode : uint8_t {
  kAdd = 0,
  kSubtract = 1,
  kDivide = 2,
  kMultiply = 3,
  kLessThan = 4,
  kGreaterThan = 5,
  kEqualTo = 6,
  kNotEqualTo = 7,
  kAnd = 8,
  kOr = 9,
  kPower = 10,
  kLessOrEqual = 11,
  kGreaterOrEqual = 12,
  kScaleWidth = 14,
  kScaleHeight = 15,
  kIntegerDivide = 16,
  kModulo = 17,
  kExclusiveOr = 18,
  kShiftRight = 20,
  kShiftLeft = 21,
  kSetBit = 22,
  kClearBit = 23,
  kTestBit = 24,
  kLastOperator = kTestBit,
};

constexpr int16_t kIndexedParameter = -1;  // its number is computed: an index in braces follows
constexpr int16_t kMaxFieldPath = 5;

struct TokenStreamHeader {
  be16 link;        // the next line to run, or the break mark of the line
  be16 usedLength;  // bytes of the tokens
  be16 trueLink;    // the next line when the condition is true
  uint8_t isCondition;
  uint8_t filler;
  be16 carried[4];
};
static_assert(sizeof(TokenStreamHeader) == 16);

// One token, read. What its kind doesn't have is 0 or empty.
struct TokenRecord {
  uint8_t kind = kEndOfLine;
  uint8_t operatorCode = 0;
  int16_t number = 0;  // of a command or a parameter
  ZvFieldReference field{};
  // A name, a comment, a text literal, or what could not be resolved.
  PStr<255> text;
  // Of a literal: a text, real, date, longint, time or 8-byte integer. `text` holds the text.
  uint8_t literal = kZvAlpha;
  union {
    double real = 0;
    int32_t longint;
    int64_t integer64;
    ZvDate date;
  };

  bool Is(OperatorCode code) const { return kind == kOperatorToken && operatorCode == code; }
};

// Constants and commands of plug-ins can be named by numbers, so that they are shown under the name
// that they have at the time. These stand in place of the name.
struct NumberedName {
  int16_t list = 0, item = 0;  // a list of constants and an item; a plug-in and its command
};
PStr<31> EncodeNumberedName(const NumberedName& name);
bool DecodeNumberedName(PView text, NumberedName& name);  // false: it is a name

OwnedHandle NewTokenStream();  // an empty line; null, and the last error, when memory is short

// The token at the offset, which moves behind it; offsets count from the first token. At the end,
// and where a token makes no sense, the line ends.
void ReadNextToken(std::string_view tokens, TokenRecord& token, int32_t& offset);
void ReadNextToken(Handle stream, TokenRecord& token, int32_t& offset);
// Of lines that older versions stored.
void ReadOldLayoutToken(Handle stream, TokenRecord& token, int32_t& offset);

// The tokens of a stream, where they lie. Good until the handle is resized.
std::string_view TokensOf(Handle stream);

// Where there is no room for it, in memory or in the longest possible line, the last error says so,
// the line stays as it was, and false is the answer.
bool AppendToken(Handle stream, const TokenRecord& token);

// Gathers a line and puts it in place of the tokens of a stream, all of them or none. Header fields
// stay as they are.
class TokenWriter {
 public:
  void Append(const TokenRecord& token);
  bool Store(Handle stream) const;
  bool HasRoom() const { return fHasRoom; }

 private:
  std::string fTokens;
  bool fHasRoom = true;
};

}  // namespace zv
