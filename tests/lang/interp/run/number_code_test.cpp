/*
 * Random expressions are worked out twice, by evaluating their tokens as a formula and by
 * assigning them to a variable in a running method, and both ways must agree on error, type and
 * bits. The variables that the generator names are set before the first expression is made. A
 * second test runs lines whose variables change type from one line or call to the next, so that no
 * type seen earlier may be taken for granted.
 */
#include "lang/interp/run/number_code.h"

#include <cstdio>
#include <random>

#include "lang/interp/run/expression.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

class NumberCodeTest : public MethodsTest {
 protected:
  // Expressions with and without sense, of all that the fast form knows and some that it doesn't.
  std::string RandomExpression(int depth) {
    // The order counts: three draws of four take from the first seven, so "b", "text" and "flag"
    // come up less often.
    static constexpr const char* kOperands[] = {"1",   "2.5", "0", "a",    "long",
                                                "big", "0x7", "b", "text", "flag"};
    static constexpr const char* kSigns[] = {"+", "-",  "*",  "/",   "%",   "<",  ">", "=",
                                             "#", "<=", ">=", " & ", " | ", "\\", "^"};
    std::string text = fRandom() % 6 == 0 ? "-" : "";
    switch (depth > 0 ? fRandom() % 5 : 4) {
      case 0: text += "(" + RandomExpression(depth - 1) + ")"; break;
      case 1:
        text += (fRandom() % 2 ? "reals{" : "longs{") + RandomExpression(depth - 1) + "}";
        break;
      default: text += kOperands[fRandom() % (fRandom() % 4 ? 7 : std::size(kOperands))];
    }
    // To the right the depth may fall below zero, where just operands are drawn, so it is this
    // chance of one in three that ends the recursion.
    if (fRandom() % 3 == 0) return text;
    return text + kSigns[fRandom() % std::size(kSigns)] + RandomExpression(depth - 1);
  }

  // All bits of a real count, but for those of what is no number.
  static std::string Describe(const TypedValue& value) {
    if (value.type == kZvBoolean) return value.boolean ? "true" : "false";
    if (value.type != kZvReal) return TextOf(value) + std::to_string(ValueToLongint(value));
    char text[40];
    std::snprintf(text, sizeof text, "%a", value.real);
    return value.real == value.real ? text : "no number";
  }

  std::minstd_rand fRandom;
};

// A formula is evaluated by the rules of the language alone.
TEST_F(NumberCodeTest, AgreesWithTheRulesOfTheLanguage) {
  Set("a", RealValue(3));
  Set("b", RealValue(-0.5));
  Set("long", LongValue(7));
  Set("big", LongValue(INT32_MIN));
  Set("text", TextValue("x"));
  Set("longs", LongArray({5, -6, 2000000000}));
  Set("flag", BooleanValue(true));
  Set("reals", RealArray({1, 2, 3}));
  int sound = 0;
  for (int i = 0; i < 10000; ++i) {
    const std::string expression = RandomExpression(3);
    const std::vector<OwnedHandle> line = Tokenize(expression);
    const OwnedValue expected = Formula(line[0].get()).Evaluate({});
    const int expectedError = std::exchange(PendingRuntimeError(), int16_t{0});

    // Emptied each round, or an assignment that did nothing could pass with the result of the
    // round before.
    Set("r", {});
    ASSERT_EQ(ErrorOf("r:=" + expression), expectedError) << expression;
    if (expectedError != 0) continue;
    ++sound;
    const TypedValue& value = Variable("r");
    ASSERT_EQ(value.type, expected.type) << expression;
    ASSERT_EQ(Describe(value), Describe(expected)) << expression;
  }
  // Expressions that fail compare nothing but the error, so enough of them must have a value.
  EXPECT_GT(sound, 2000);
}

TEST_F(NumberCodeTest, NoticesThatAVariableChangesItsType) {
  Run("n:=1\nn:=n+1\nn:=\"a\"+(\"b\"*2)\nt:=n\nn:=5\nn:=n=5");
  EXPECT_EQ(Text("t"), "abb");
  EXPECT_EQ(Variable("n").type, kZvBoolean);

  // A typed variable converts what it is given: 2.6 becomes 3, and 3*3 is 9, where an untyped one
  // would reach 7.8.
  CurrentTaskUser()->processVariables->CreateVariable("declared", LongValue(0))->typed = true;
  Run("declared:=2.6\ndeclared:=declared*3\nfree:=declared+declared");
  EXPECT_EQ(Variable("declared").type, kZvLongint);
  EXPECT_EQ(Number("declared"), 9);
  EXPECT_EQ(Variable("free").type, kZvLongint);

  AddMethod("Twice", "$0:=$1\n$0:=$0+$1");
  // The same two lines of the method meet numbers, then texts, then numbers again: 4 + 4 is 8.
  Run("a:=Twice(2)\nb:=Twice(\"x\")\nc:=Twice(2)");
  EXPECT_EQ(Number("a") + Number("c"), 8);
  EXPECT_EQ(Text("b"), "xx");
}

}  // namespace
}  // namespace zv
