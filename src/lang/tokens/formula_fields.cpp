/*
 * Lists the fields of one table that a tokenized formula reads, and gives up on the formula when
 * it holds a token that is neither such a field nor independent of records, such as a method call
 * or a field of another table.
 */
#include "lang/tokens/formula_fields.h"

#include <algorithm>

#include "lang/tokens/token_stream.h"

namespace zv {
namespace {

// Functions of their arguments alone: those on texts, conversions, and truth values.
constexpr int16_t kPureCommands[] = {10,  11,  12,  13,  14,  15,  16,  34,  90, 91,
                                     102, 179, 214, 215, 231, 232, 233, 234, 360};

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
    case kCommandToken: return std::ranges::count(kPureCommands, token.number) != 0;
    default: return false;
  }
}

// A reference without a table counts as one to this table. References to a whole table or into a
// subtable don't pass.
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
  // Fields stand in the order of the formula; one that is used twice stands here twice.
  return fields;
}

}  // namespace zv
