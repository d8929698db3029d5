/*
 * Evaluates expressions of the language and compares the outcome with values written out by hand.
 * Value runs an expression as the right side of an assignment to r and turns r, or the error
 * number, into text that the tables can hold. The fixture supplies the variables the expressions
 * read, and some tests add methods that change those variables while an expression is being
 * evaluated. Results whose type or last digit matters beyond that text are read from the variables
 * directly.
 */
#include "lang/interp/run/expression.h"

#include <limits>

#include "lang/interp/process/variable_ref.h"
#include "tests/lang/interp/process/test_scheduler.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

class ExpressionTest : public MethodsTest {
 protected:
  // GoogleTest builds a new fixture for each test, so these values are set again whatever an
  // earlier test did to them.
  ExpressionTest() {
    Set("t", TextValue("Hello"));
    Set("numbers", LongArray({10, 20, 30}));
    Set("names", TextArray({"Anna", "Bert"}));
    Set("blob", BytesValue("AB"));
    Set("long", LongValue(7));
    Set("small", LongValue(2));
    Set("time", LongValue(60, kZvTime));
  }

  // What the expression comes to, as text.
  static std::string Value(const std::string& expression) {
    const int error = ErrorOf("r:=" + expression);
    // A failed statement assigns nothing, so r could still hold an earlier result and isn't read.
    if (error != 0) return "error " + std::to_string(error);
    const TypedValue& value = Variable("r");
    switch (value.type) {
      case kZvBoolean: return value.boolean ? "true" : "false";
      case kZvDate:
        return std::to_string(value.date.day) + "." + std::to_string(value.date.month) + "." +
               std::to_string(value.date.year);
      case kZvText:
      case kZvString: return TextOf(value);
      // Longints and times name their type and reals don't, so a table also checks the type:
      // long+small is "long 9", but time+1 is "61".
      case kZvLongint: return "long " + std::to_string(value.longint);
      case kZvTime: return "time " + std::to_string(value.longint);
      case kZvUndefined: return "undefined";
      default: {
        // std::to_string writes six decimals. 3.500000 loses its zeros and becomes 3.5; 100.000000
        // is cut back to "100." and then loses the point, while its whole zeros stay.
        std::string number = std::to_string(value.real);
        number.erase(number.find_last_not_of('0') + 1);
        return number.ends_with('.') ? number.substr(0, number.size() - 1) : number;
      }
    }
  }
};

TEST_F(ExpressionTest, WorksFromLeftToRight) {
  const struct {
    const char* expression;
    const char* value;
  } kCases[] = {
      {"1+2*3", "9"},
      {"1+(2*3)", "7"},
      {"-2+5", "3"},
      {"3*-2", "-6"},
      {"--2", "2"},
      {"2(3)", "6"},
      {"small(3)", "6"},
      {"Rond(2.567;2)", "error 44"},
      {"()", "undefined"},
      {"+2", "error 50"},
      {"7.5\\2", "3"},
      {"(-7.5)\\2", "-4"},
      {"7.6%2.4", "0"},
      {"(-7)%3", "-1"},
      {"7%0.4", "0"},
      {"1=1.0000005", "true"},
      {"1<1.0000005", "false"},
      {"1=1.000002", "false"},
      {"2^10", "1024"},
      {"long+small", "long 9"},
      {"long/small", "3.5"},
      {"long\\small", "long 3"},
      {"long\\(small-small)", "long 0"},
      {"-long%small", "long -1"},
      {"long+0.5", "7.5"},
      {"2.6 & 3", "long 3"},
      {"small<<31", "long 0"},
      {"time+time", "time 120"},
      {"time+1", "61"},
      {"time*time", "3600"},
      {"t+\" you\"", "Hello you"},
      {"\"ab\"*3", "ababab"},
      {"\"ab\"*-1", ""},
      {"t=\"h@\"", "true"},
      {"t#\"hello\"", "false"},
      {"t<\"Hi\"", "true"},
      {"!01/31/2004!+1.6", "2.2.2004"},
      {"!03/01/2004!-!02/01/2004!", "29"},
      {"!01/01/2004!<!12/01/2003!", "false"},
      {"(1=1) & (2=3) | (3=3)", "true"},
      {"(1=1)+(1=1)", "error 11"},
      {"t-1", "error 15"},
      {"t-t", "error 13"},
      {"nobody+1", "error 15"},
      {"nobody*5", "error 15"},
  };
  // Dates are written month first and come back day first: January 31 plus 1.6, rounded to two
  // days, is 2.2.2004. March 1 less February 1 is 29, as 2004 is a leap year.
  for (const auto& it : kCases) EXPECT_EQ(Value(it.expression), it.value) << it.expression;
}

TEST_F(ExpressionTest, KeepsOnItsStack) {
  const std::string open(500, '('), close(500, ')');
  EXPECT_EQ(Value(open + "1" + close), "1");
  // In a process of the language the stack is the limit, not the program's end.
  static int error;
  TestScheduler::Install();
  StartProcess({.main =
                    [] {
                      CurrentTaskUser()->isInteractive = false;
                      // error is static because main captures nothing and couldn't reach a local
                      // variable. The brackets nest ten times as deep as the 500 that work above.
                      error =
                          ErrorOf("r:=" + std::string(5000, '(') + "1" + std::string(5000, ')'));
                      KeepBasicTaskUser(gProcesses.Current());
                    },
                .name = "small"});
  EXPECT_EQ(error, -9996);
}

TEST_F(ExpressionTest, ReadsElementsCharactersAndBytes) {
  // x is no array, so x{3} joins index and name and reads x3. The text "3" serves as well, a date
  // doesn't.
  Set("x3", RealValue(33));
  Set("x", RealValue(1));
  // Array elements and characters count from 1, bytes of a blob from 0: numbers{2} is 20, and
  // (blob){0} is 65, the A of "AB". An element outside is error 53, a character past the end an
  // empty text.
  const struct {
    const char* expression;
    const char* value;
  } kCases[] = {
      {"numbers{2}+1", "21"},
      {"numbers{4}", "error 53"},
      {"names{2}+names{1}", "BertAnna"},
      {"names", "0"},
      {"t[[2]]", "e"},
      {"t[[9]]", ""},
      {"t[[\"a\"]]", "error 7"},
      {"names{1}[[1]]", "A"},
      {"long[[1]]", "error 8"},
      {"(blob){0}", "long 65"},
      {"blob{1}", "long 66"},
      {"blob{2}", "error 53"},
      {"x{3}", "33"},
      {"x{\"3\"}", "33"},
      {"x{!01/01/04!}", "error 46"},
      {"§(\"t\")", "undefined"},
  };
  for (const auto& it : kCases) {
    if (std::string_view(it.expression).starts_with("\xC2")) continue;  // typed in Mac Roman only
    EXPECT_EQ(Value(it.expression), it.value) << it.expression;
  }
  // A4 is the section sign in Mac Roman, where UTF-8 takes two bytes and starts with C2. With the
  // name "t" it reads that variable.
  EXPECT_EQ(Value("\xA4(\"t\")"), "Hello");
  // Turned off only now, since x{3} in the table relies on it.
  SetLenientElementAccess(false);
  EXPECT_EQ(Value("x{3}"), "error 52");
  EXPECT_EQ(ErrorOf("If (1)\nEnd if"), 55);
}

// Beyond 2^53, where reals hold no longer each of them.
TEST_F(ExpressionTest, LongWholeNumbersKeepTheirDigits) {
  OwnedValue code;
  code.type = kZvInteger64;
  code.integer64 = 123456789012345678;
  Set("code", std::move(code));
  // Around 123456789012345678 neighbouring doubles are 16 apart, so a detour over reals would lose
  // the 1 or 2 added or taken away here.
  const std::pair<const char*, int64_t> kSums[] = {{"code+1", 123456789012345679},
                                                   {"code-small", 123456789012345676},
                                                   {"1+code", 123456789012345679},
                                                   {"9223372036854775807-1", 9223372036854775806}};
  for (const auto& [sum, number] : kSums) {
    Run("r:=" + std::string(sum));
    EXPECT_EQ(Variable("r").type, kZvInteger64) << sum;
    EXPECT_EQ(Variable("r").integer64, number) << sum;
  }
  EXPECT_EQ(Value("code=123456789012345678"), "true");
  EXPECT_EQ(Value("code=123456789012345679"), "false");
  EXPECT_EQ(Value("123456789012345679>code"), "true");
  // The left number is 2^53 + 1, which no double holds; as reals both sides would be equal and the
  // difference 0.
  EXPECT_EQ(Value("9007199254740993-9007199254740992"), "1");
  // Division gives a real. The exact half ends in 839, but doubles are 8 apart there, and the
  // nearest one ends in 840.
  EXPECT_EQ(Value("code/2"), "61728394506172840");
}

// As `Integer part` has it: coins and packs are counted so.
TEST_F(ExpressionTest, ATraceCostsNoWhole) {
  // In doubles 0.3/0.1 is 2.9999999999999996, which plain rounding down would make 2. The
  // tolerance must stay tiny, though: 2.9999999\1 is still 2, and so are the large quotients with
  // a true fraction rounded down.
  const std::pair<const char*, const char*> kCases[] = {
      {"0.3\\0.1", "3"},
      {"0.29*100\\1", "29"},
      {"1.15*100\\5", "23"},
      {"(0-0.29)*100\\1", "-29"},
      {"2.999999\\1", "2"},
      {"2.9999999\\1", "2"},
      {"7.5\\2", "3"},
      {"(0-7.5)\\2", "-4"},
      {"1234567899999999\\10000000", "123456789"},  // the first digits of an account
      {"85877862.41\\0.01", "8587786241"},
      {"(0-85877862.41)\\0.01", "-8587786241"},
      {"1234567890.99999\\1", "1234567890"},
      {"1234567890123456.5\\1", "1234567890123456"},
      {"1.5\\0", "inf"}};
  for (const auto& [expression, value] : kCases) EXPECT_EQ(Value(expression), value) << expression;
}

// Those of articles, phones and accounts: check digits, and every second one.
TEST_F(ExpressionTest, LongNumbersHaveTheirRemainders) {
  OwnedValue code;
  code.type = kZvInteger64;
  code.integer64 = 123456789012345678;
  Set("code", std::move(code));
  Run("ean:=4006381333931");
  // 4294967296 is 2^32, so a divisor cut to 32 bits would look like 0. The remainder of
  // (0-ean)%ean must be 0 and not -0, or 1 divided by it would be -inf.
  const std::pair<const char*, const char*> kCases[] = {{"ean%10", "1"},
                                                        {"ean%(5-3)", "1"},
                                                        {"(0-ean)%10", "-1"},
                                                        {"(0-ean)%(0-10)", "-1"},
                                                        {"ean%ean", "0"},
                                                        {"ean%0", "0"},
                                                        {"ean%0.4", "0"},
                                                        {"2147483647%4294967296", "2147483647"},
                                                        {"2147483648%10", "8"},
                                                        {"5%4294967296", "5"},
                                                        {"7.6%3", "2"},
                                                        {"code%100", "78"},
                                                        {"code%0", "0"},
                                                        {"1/((0-ean)%ean)", "inf"},
                                                        {"ean & 255", "long 171"},
                                                        {"2147483648 ?? 31", "true"}};
  for (const auto& [expression, value] : kCases) EXPECT_EQ(Value(expression), value) << expression;
}

TEST_F(ExpressionTest, FollowsPointers) {
  EXPECT_EQ(Value("->t=->t"), "true");
  EXPECT_EQ(Value("->t=->long"), "false");
  // a and b are read before p->:="new" changes t, so they keep "Hello". Likewise d keeps 20, while
  // c->:=5 writes into the array itself.
  Run("p:=->t\nq:=->p\na:=p->\nb:=q->->\np->:=\"new\"\nc:=->numbers{2}\nd:=c->\nc->:=5");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Text("a"), "Hello");
  EXPECT_EQ(Text("b"), "Hello");
  EXPECT_EQ(Text("t"), "new");
  EXPECT_EQ(Number("d"), 20);
  EXPECT_EQ(NumbersOf(Variable("numbers")), (std::vector<int32_t>{10, 5, 30}));

  EXPECT_EQ(Value("long->"), "error 56");
  EXPECT_EQ(ErrorOf("long->:=1"), 56);
  // The assignment through something that is no pointer must leave the variable as it was.
  EXPECT_EQ(Number("long"), 7);

  // A local variable is that of the call that made the pointer, and gone with it.
  AddMethod("Write", "$x:=1\n$1->:=$x+1");
  AddMethod("Leak", "$x:=5\n$0:=->$x");
  // Write has an $x of its own and stores 1+1 = 2 in the caller's, which was 10. The $x of Leak
  // has ended with its call, so writing 7 through p doesn't bring it back and b ends undefined.
  Run("$x:=10\nWrite(->$x)\na:=$x\np:=Leak\np->:=7\nb:=p->");
  EXPECT_EQ(Number("a"), 2);
  EXPECT_EQ(Variable("b").type, kZvUndefined);
}

TEST_F(ExpressionTest, LeavesOperandsAloneThatCallsChange) {
  AddMethod("Change", "t:=\"changed\"\n$0:=\"!\"");
  // The left operand is read before the call on its right runs and must outlast the change:
  // t+Change is still "Hello!", and long+Raise is 7+5, not 100+5.
  EXPECT_EQ(Value("t+Change"), "Hello!");
  AddMethod("Raise", "long:=100\n$0:=5");
  EXPECT_EQ(Value("long+Raise"), "12");
  AddMethod("Rename", "names{1}:=\"Carl\"\n$0:=1");
  // names{1} is read as "Anna" before Rename gives the index 1, hence the A; the second names{1}
  // is read afterwards and is "Carl".
  EXPECT_EQ(Value("names{1}[[Rename]]+names{1}"), "ACarl");
}

TEST_F(ExpressionTest, EvaluatesAFormulaManyTimes) {
  const std::vector<OwnedHandle> line = Tokenize("long*2");
  // One formula serves all rounds, and long is read anew in each: 1, 2 and 3 give 2, 4 and 6.
  const Formula formula(line[0].get());
  for (int32_t i = 1; i < 4; ++i) {
    Set("long", LongValue(i));
    EXPECT_EQ(ValueToReal(formula.Evaluate({})), 2 * i);
  }
  // Evaluating outside a method mustn't leave a current statement behind.
  EXPECT_EQ(CurrentStatement(), nullptr);
}

}  // namespace
}  // namespace zv
