/*
 * Checks that running method code gives the same result as handing the operands straight to
 * ApplyBinaryOperator. Operands go into process variables with Set, short sources run through
 * ErrorOf or Run, and the outcome is read back from r, first the error and then the value.
 * Describe turns values into text so that they can be compared exactly. The later tests look at
 * what such comparisons miss: both sides of logical operators, rounding of indexes, handles left
 * behind, and lines that meet another type when they run again.
 */
#include <cstdio>

#include "lang/interp/run/binary_operators.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

class EvaluatorTest : public MethodsTest {
 protected:
  // All bits of a real count, but for those of what is no number.
  static std::string Describe(const TypedValue& value) {
    if (value.type == kZvBoolean) return value.boolean ? "true" : "false";
    if (value.type != kZvReal) return TextOf(value) + std::to_string(ValueToLongint(value));
    // The longest text of a 64-bit double, such as -0x1.fffffffffffffp+1023, has 24 characters, so
    // nothing is cut off.
    char text[40];
    // The hexadecimal form shows a difference in the last bit, and that between 0 and -0, which a
    // few decimals would hide.
    std::snprintf(text, sizeof text, "%a", value.real);
    // A NaN isn't equal to itself, and two ways of computing one may leave different signs or
    // bits, so they share one text.
    return value.real == value.real ? text : "no number";
  }
};

// Frequent types take short cuts, which depend on where they stand and where the result goes.
TEST_F(EvaluatorTest, AgreesWithTheOperators) {
  // 3 and 3.0000005 are close enough to compare as equal, -3e10 lies outside the range of a
  // longint, and INT32_MIN has no positive counterpart in it.
  const OwnedValue kValues[] = {
      RealValue(3),         RealValue(-0.5),      RealValue(0),           RealValue(2.5),
      RealValue(3.0000005), RealValue(-3e10),     LongValue(7),           LongValue(-1),
      LongValue(0),         LongValue(INT32_MIN), LongValue(60, kZvTime), TextValue("x"),
      TextValue("X@"),      TextValue(""),        BooleanValue(true),     BooleanValue(false)};
  // With + and the right operand added, these end in r:=a+b, r:=$a+$b and r:=r+b: process
  // variables, local ones, and a target that is also the left operand.
  constexpr const char* kCalls[] = {"r:=a", "$a:=a\n$b:=b\nr:=$a", "r:=a\nr:=r"};
  for (const uint8_t code :
       {kAdd, kSubtract, kMultiply, kDivide, kIntegerDivide, kModulo, kLessThan, kGreaterThan,
        kEqualTo, kNotEqualTo, kLessOrEqual, kGreaterOrEqual, kAnd, kOr}) {
    for (const OwnedValue& a : kValues) {
      for (const OwnedValue& b : kValues) {
        OwnedValue expected;
        const int16_t error = ApplyBinaryOperator(a, b, code, expected);
        Set("a", OwnedValue::CopyOf(a));
        Set("b", OwnedValue::CopyOf(b));
        for (const std::string start : kCalls) {
          const std::string source =
              start + std::string(OperatorText(code)) + (start[0] == '$' ? "$b" : "b");
          ASSERT_EQ(ErrorOf(source), error) << source;
          // A failed line assigns nothing, so r may still hold the result of an earlier source.
          if (error != 0) continue;
          // Describe doesn't name the type of what is neither boolean nor real, so types are
          // compared on their own.
          ASSERT_EQ(Variable("r").type, expected.type) << source;
          ASSERT_EQ(Describe(Variable("r")), Describe(expected)) << source;
        }
      }
    }
  }
}

// Literals, parameters and conditions have short cuts of their own.
TEST_F(EvaluatorTest, AgreesWithTheOperatorsInEveryPlace) {
  const OwnedValue kValues[] = {RealValue(3),   RealValue(-0.5),    RealValue(2.5),
                                RealValue(-7),  LongValue(7),       LongValue(-1),
                                TextValue("x"), BooleanValue(true), RealValue(5e9)};
  // The question mark is where operator and literal go: with +3 the first place becomes r:=$a+3.
  // The second has none, since its operation stands in the method Through.
  constexpr const char* kPlaces[] = {"$a:=a\nr:=$a?", "r:=Through(a)", "$a:=a\n$a:=$a?\nr:=$a",
                                     "$a:=a\nr:=($a?)"};
  AddMethod("Through", "");
  for (const uint8_t code : {kAdd, kSubtract, kMultiply, kDivide, kIntegerDivide, kModulo,
                             kLessThan, kEqualTo, kNotEqualTo, kGreaterOrEqual}) {
    for (const double literal : {3.0, 0.5, 0.0}) {
      const std::string operation = std::string(OperatorText(code)) + (literal == 0.5 ? "0.5"
                                                                       : literal == 0 ? "0"
                                                                                      : "3");
      // The place comes by value because replace changes the string it works on.
      const auto with = [&](std::string place) {
        return place.find('?') == std::string::npos ? place
                                                    : place.replace(place.find('?'), 1, operation);
      };
      // Through is the first method added here, so kFirstMethod means it. Its code is replaced for
      // each operation, and the calls below must run the new one.
      WriteCode(kFirstMethod, "$0:=$1" + operation);
      for (const OwnedValue& a : kValues) {
        OwnedValue expected;
        const int16_t error = ApplyBinaryOperator(a, RealValue(literal), code, expected);
        Set("a", OwnedValue::CopyOf(a));
        for (const char* place : kPlaces) {
          ASSERT_EQ(ErrorOf(with(place)), error) << with(place);
          if (error != 0) continue;
          ASSERT_EQ(Describe(Variable("r")), Describe(expected)) << with(place);
        }
        if (error != 0 || expected.type != kZvBoolean) continue;
        // r starts at 2 and becomes 1 only inside the If, so a branch wrongly taken or skipped
        // shows in the number.
        Run("$a:=a\nr:=2\nIf ($a" + operation + ")\nr:=1\nEnd if");
        ASSERT_EQ(Number("r"), expected.boolean ? 1 : 2) << operation;
      }
    }
  }
}

TEST_F(EvaluatorTest, AgreesWithTheOperatorsForLiteralTexts) {
  const OwnedValue kValues[] = {RealValue(3),    TextValue("x"), TextValue("X"),
                                TextValue("xy"), TextValue(""),  BooleanValue(true)};
  // An @ at the end matches any rest, so "xy" equals this literal though the texts differ.
  const OwnedValue literal = TextValue("x@");
  for (const uint8_t code : {kAdd, kMultiply, kLessThan, kEqualTo, kNotEqualTo, kGreaterOrEqual}) {
    for (const OwnedValue& a : kValues) {
      OwnedValue expected;
      const int16_t error = ApplyBinaryOperator(a, literal, code, expected);
      Set("a", OwnedValue::CopyOf(a));
      const std::string operation = std::string(OperatorText(code)) + "\"x@\"";
      for (const std::string start : {"r:=a", "$a:=a\n$a:=$a", "$a:=a\nr:=($a"}) {
        // "($a" ends with "$a" too, so it must be tested first; otherwise its bracket would stay
        // open.
        const std::string end = start.ends_with("($a")  ? ")"
                                : start.ends_with("$a") ? "\nr:=$a"
                                                        : "";
        const std::string source = start + operation + end;
        ASSERT_EQ(ErrorOf(source), error) << source;
        if (error != 0) continue;
        ASSERT_EQ(Describe(Variable("r")), Describe(expected)) << source;
      }
    }
  }
}

TEST_F(EvaluatorTest, ComparesRemaindersLikeOtherNumbers) {
  const OwnedValue kValues[] = {RealValue(4), RealValue(-2), RealValue(4.4), RealValue(1e10 + 1),
                                LongValue(7)};
  for (const OwnedValue& a : kValues) {
    Set("a", OwnedValue::CopyOf(a));
    for (const std::string other : {"=1)", "<1)", "=0.9999999)", "=$a)"}) {
      // s compares a remainder stored in r, t one that is compared at once. For 4 both are 1, so
      // "=1)" must set both to 1.
      Run("$a:=a\nr:=$a%3\ns:=0\nt:=0\nIf (r" + other + "\ns:=1\nEnd if\nIf ($a%3" + other +
          "\nt:=1\nEnd if");
      EXPECT_EQ(Number("s"), Number("t")) << Describe(a) << other;
    }
  }
}

// Also where the first condition decides, a second one that makes no sense is an error.
TEST_F(EvaluatorTest, LooksAtBothSidesOfALogicalOperator) {
  const std::string start = "$n:=5\n$t:=\"y\"\nr:=";
  EXPECT_EQ(ErrorOf(start + "(1=2) & ($t=\"x\")"), 0);
  EXPECT_EQ(Describe(Variable("r")), "false");
  EXPECT_EQ(ErrorOf(start + "(1=1) | ($n<3)"), 0);
  EXPECT_EQ(Describe(Variable("r")), "true");
  // The right sides compare a number with a text, a text with a number, and give a number where a
  // boolean belongs.
  for (const char* line : {"(1=2) & ($n=\"x\")", "(1=1) | ($t<3)", "(1=2) & ($n+1)"})
    EXPECT_NE(ErrorOf(start + line), 0) << line;
}

TEST_F(EvaluatorTest, RoundsIndexesAsTheSystemDoes) {
  // Halves are where ways of rounding part: 2.5 goes to 2 as the even neighbour but to 3 away from
  // zero. The large values touch or pass the ends of a longint.
  for (const double x : {0.5, 1.5, 2.5, -0.5, -1.5, -2.6, 2147483646.5, -2147483648.0, 1e20, -1e20})
    EXPECT_EQ(RoundedLongint(x), rinttol(x)) << x;
}

TEST_F(EvaluatorTest, LeavesNoMemoryBehind) {
  AddMethod("Join", "$t:=$1+\"-\"\n$t:=$t+$t\n$0:=$t+($2*2)");
  Set("names", TextArray({"a", "b"}));
  // Join makes "a-", "a-a-" and then "a-a-bb", whose fifth character is b. The second line drops a
  // result and the third fails on a text plus a number, so t stays "b!" and these paths must free
  // their handles as well.
  const auto run = [] { Run("t:=Join(names{1};names{2})[[5]]+\"!\"\nJoin(t;t)\nt:=t+1"); };
  run();
  // Counted after a first run, since that one may leave handles that are meant to stay, such as
  // the text in t.
  const int32_t handles = TestLiveHandles();
  run();
  EXPECT_EQ(Text("t"), "b!");
  EXPECT_EQ(TestLiveHandles(), handles);
}

TEST_F(EvaluatorTest, NoticesThatAVariableChangesItsType) {
  Run("n:=1\nn:=n+1\nn:=\"a\"+(\"b\"*2)\nt:=n\nn:=5\nn:=n=5");
  EXPECT_EQ(Text("t"), "abb");
  EXPECT_EQ(Variable("n").type, kZvBoolean);

  CurrentTaskUser()->processVariables->CreateVariable("declared", LongValue(0))->typed = true;
  // A typed variable converts what it gets: 2.6 is stored as 3, and 3*3 gives 9. The untyped free
  // takes the type of the sum.
  Run("declared:=2.6\ndeclared:=declared*3\nfree:=declared+declared");
  EXPECT_EQ(Variable("declared").type, kZvLongint);
  EXPECT_EQ(Number("declared"), 9);
  EXPECT_EQ(Variable("free").type, kZvLongint);

  AddMethod("Twice", "$0:=$1\n$0:=$0+$1");
  // The same lines of Twice add numbers, then texts, then numbers again, so nothing remembered
  // from one call may decide the next.
  Run("a:=Twice(2)\nb:=Twice(\"x\")\nc:=Twice(2)");
  EXPECT_EQ(Number("a") + Number("c"), 8);
  EXPECT_EQ(Text("b"), "xx");
}

}  // namespace
}  // namespace zv
