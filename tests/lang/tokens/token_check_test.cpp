/*
 * Checks that a formula is sound before it is run: its tokens must balance and hold no comment,
 * control flow or unknown name, and the enabler must list its commands and methods.
 */
#include "lang/tokens/token_check.h"

#include <gtest/gtest.h>

#include "lang/tokens/command_enabler.h"
#include "lang/tokens/line_tokenizer.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

FormulaFault FaultOf(std::string_view formula, Assignments assignments = Assignments::kAllowed) {
  const OwnedHandle tokens = NewTokenStream();
  EXPECT_TRUE(TokenizeLine({}, tokens.get(), formula));
  return CheckTokenBalance(tokens.get(), assignments);
}

TEST(FormulaCheck, NamesTheFirstFault) {
  OpenTestResources();
  BuildCommandLists();
  // The first fault from the left counts: "$99999+(1" reports the unknown name, not the open
  // parenthesis. The star in "Program version(*)" is an argument, not an operator without values.
  const std::pair<const char*, FormulaFault> kFormulas[] = {
      {"(a+b)*c", kSoundFormula},   {"a)+(b", kParenthesisMissing},
      {"(a", kParenthesisLeftOpen}, {"a{1", kBraceLeftOpen},
      {"a}", kBraceMissing},        {"a[[1", kCharacterIndexLeftOpen},
      {"a:=1", kSoundFormula},      {"If (a)", kHasControlFlow},
      {"a `why", kHasComment},      {"$99999+(1", kHasUnknownName},
      {"a:=a+", kValueMissing},     {"(a=)|b", kValueMissing},
      {"a:=", kValueMissing},       {"Program version(*)", kSoundFormula},
  };
  for (const auto& [formula, fault] : kFormulas) EXPECT_EQ(FaultOf(formula), fault) << formula;
  EXPECT_EQ(FaultOf("a:=1", Assignments::kRefused), kHasAssignment);
}

TEST(FormulaCheck, LetsThroughOnlyCommandsAndMethodsThatAreListed) {
  ACommandEnabler& enabler = GetFormulaCommandEnabler();
  EXPECT_TRUE(enabler.IsCommandAllowed(8));
  EXPECT_FALSE(enabler.IsCommandAllowed(53));  // "Save record"
  EXPECT_FALSE(enabler.IsRoutineAllowed("Count"));
  // Names are compared without regard to case.
  enabler.SetTable(ACommandEnabler::Methods({"Count"}));
  EXPECT_TRUE(enabler.IsRoutineAllowed("count"));
  EXPECT_FALSE(enabler.IsRoutineAllowed("Report"));
  // The enabler is shared, so the list is emptied again for whoever uses it next.
  enabler.SetTable({});
}

}  // namespace
}  // namespace zv
