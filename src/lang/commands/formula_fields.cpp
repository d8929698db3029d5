#include "lang/commands/formula_fields.h"

#include <algorithm>

#include "lang/tokens/token_stream.h"
#include "resources/lang/date_commands.h"
#include "resources/lang/dispatcher_actions.h"
#include "resources/lang/number_commands.h"
#include "resources/lang/text_commands.h"

namespace zv {
namespace {

// Functions of their arguments alone.
constexpr CommandNumber kPureCommands[] = {
    kNotCommand,          kTrueCommand,           kFalseCommand,         kNumberToTextCommand,
    kTextToNumberCommand, kTextToDateCommand,     kTextToTimeCommand,    kTimeToTextCommand,
    kSubtextCommand,      kUpperCaseCommand,      kLowerCaseCommand,     kPositionCommand,
    kLengthCommand,       kCharacterCommand,      kCharacterCodeCommand, kInsertTextCommand,
    kDeleteTextCommand,   kReplaceTextCommand,    kOverwriteTextCommand, kTransliterateCommand,
    kIntegerPartCommand,  kFractionalPartCommand, kRoundCommand,         kTruncateCommand,
    kModuloCommand,       kAbsoluteValueCommand,  kSineCommand,          kCosineCommand,
    kTangentCommand,      kArctangentCommand,     kExponentialCommand,   kNaturalLogarithmCommand,
    kDayOfCommand,        kMonthOfCommand,        kYearOfCommand,        kDayOfWeekCommand,
    kAddToDateCommand};

bool NeedsNoRecord(const TokenRecord& token) {
  switch (token.kind) {
    case kOperatorToken:
    case kLiteralToken:
    case kConstantToken:
    case kOpenParenthesis:
    case kCloseParenthesis:
    case kSeparator:
    case kOpenBrace:
    case kCloseBrace:
    case kOpenCharacterIndex:
    case kCloseCharacterIndex:
    case kLocalVariable:
    case kProcessVariable:
    case kInterprocessVariable: return true;
    case kCommandToken: return std::ranges::count(kPureCommands, CommandNumber{token.number}) != 0;
    default: return false;
  }
}

bool IsFieldOf(int16_t table, const TokenRecord& token) {
  const ZvFieldReference& field = token.field;
  return token.kind == kFieldToken && (field.table == 0 || field.table == table) &&
         field.field > 0 && field.depth == 0;
}

}  // namespace

std::optional<std::vector<int16_t>> FieldsOfFormula(int16_t table, Handle formula) {
  std::vector<int16_t> fields;
  int32_t offset = 0;
  TokenRecord token;
  for (ReadNextToken(formula, token, offset); token.kind != kEndOfLine;
       ReadNextToken(formula, token, offset)) {
    if (IsFieldOf(table, token))
      fields.push_back(token.field.field);
    else if (!NeedsNoRecord(token))
      return {};
  }
  return fields;
}

}  // namespace zv
