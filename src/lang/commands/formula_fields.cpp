/*
 * Walks through the tokens of a formula once and works out what it takes from the database: the
 * fields it names, whether it assigns, and whether those fields are all it needs. NeedsOfFormula
 * does the walk and judges fields and assignments itself; NeedsNoRecord judges the other tokens.
 */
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

// A list of what is known to do without a record. Any other kind of token gives false, so a new
// kind counts as needing more until it is added here.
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
    // A command missing from kPureCommands makes the formula need more than its fields.
    case kCommandToken: return std::ranges::count(kPureCommands, CommandNumber{token.number}) != 0;
    default: return false;
  }
}

}  // namespace

FormulaNeeds NeedsOfFormula(int16_t table, Handle formula) {
  // areAll starts as true and can only be cleared, so a formula without tokens needs no fields and
  // has them all.
  FormulaNeeds needs{.areAll = true};
  int32_t offset = 0;
  TokenRecord token;
  for (ReadNextToken(formula, token, offset); token.kind != kEndOfLine;
       ReadNextToken(formula, token, offset)) {
    const ZvFieldReference& field = token.field;
    // Table 0 in a token stands for the formula's own table: with table 3, a token for field 5 of
    // table 0 gives {3, 5}. A field named twice is listed twice.
    if (token.kind == kFieldToken)
      needs.fields.push_back({field.table ? field.table : table, field.field});
    // A field with a depth, or with a number below 1, is still listed above, but it clears areAll.
    const bool isPlainField = token.kind == kFieldToken && field.field > 0 && field.depth == 0;
    needs.assigns |= token.kind == kAssignment;
    needs.areAll &= isPlainField || token.kind == kAssignment || NeedsNoRecord(token);
  }
  return needs;
}

}  // namespace zv
