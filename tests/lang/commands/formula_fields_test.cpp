/*
 * Builds token streams by hand and checks what NeedsOfFormula reports on them: the fields that are
 * read, whether these are all that must be known, and whether the formula assigns. The formula
 * belongs to table 2 throughout.
 */
#include "lang/commands/formula_fields.h"

#include <gtest/gtest.h>

#include "lang/tokens/token_stream.h"

namespace zv {
namespace {

FormulaNeeds NeedsOf(std::initializer_list<TokenRecord> tokens) {
  const OwnedHandle formula = NewTokenStream();
  for (const TokenRecord& token : tokens) EXPECT_TRUE(AppendToken(formula.get(), token));
  return NeedsOfFormula(2, formula.get());
}

// Takes the table first, although the token holds the field number first.
TokenRecord Field(int16_t table, int16_t field, int16_t depth = 0) {
  return {.kind = kFieldToken, .field = {field, table, depth, {1}}};
}

TEST(FormulaFieldsTest, AreKnownOnlyWhenNothingElseIsReadOrChanged) {
  const TokenRecord length{.kind = kCommandToken, .number = 16}, open{.kind = kOpenParenthesis},
      close{.kind = kCloseParenthesis}, plus{.kind = kOperatorToken},
      variable{.kind = kProcessVariable, .text = "x"};
  // Field(0, 1) names no table and counts for the formula's own, so it comes out as {2, 1}.
  const FormulaNeeds needs =
      NeedsOf({length, open, Field(2, 3), close, plus, Field(0, 1), plus, variable, Field(1, 3)});
  EXPECT_EQ(needs.fields, (std::vector<TableField>{{2, 3}, {2, 1}, {1, 3}}));
  EXPECT_TRUE(needs.areAll && !needs.assigns);
  EXPECT_TRUE(NeedsOf({Field(2, 3), TokenRecord{.kind = kAssignment}, variable}).assigns);

  const TokenRecord recordNumber{.kind = kCommandToken, .number = 243};
  // Each of these tokens alone makes areAll false, since the field and the variable before it
  // would leave it true.
  for (const TokenRecord& token :
       {Field(2, 4, 1), Field(2, 0), recordNumber,
        TokenRecord{.kind = kMethodToken, .text = "Rank"}, TokenRecord{.kind = kDereference}})
    EXPECT_FALSE(NeedsOf({Field(2, 1), plus, variable, token}).areAll) << int{token.kind};
}

}  // namespace
}  // namespace zv
