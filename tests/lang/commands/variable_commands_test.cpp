/*
 * Checks how variables get their types and keep them, how parameters are converted, and how
 * pointers are made from names. Run executes lines of the language, and Variable, Number and Text
 * then read what these left behind. Variables last between the runs of one test, so a later run
 * meets the types that an earlier one declared.
 */
#include "tests/lang/commands/commands_fixture.h"

namespace zv {
namespace {

using VariableCommandsTest = CommandsFixture;

TEST_F(VariableCommandsTest, DeclareAndConvert) {
  Run("a:=2.7\nDeclare longint(a)\nb:=\"text\"\nDeclare real(b)\nc:=\"abcdefghijkl\"\n"
      "Declare string(10;c)\nDeclare date(d)");
  EXPECT_EQ(Variable("a").type, kZvLongint);
  // Declaring a type converts the value: 2.7 is rounded to 3, a text without digits becomes 0, and
  // a string of ten loses its last two letters.
  EXPECT_EQ(Number("a"), 3);
  EXPECT_EQ(Variable("b").type, kZvReal);
  EXPECT_EQ(Number("b"), 0);
  EXPECT_EQ(Text("c"), "abcdefghij");
  EXPECT_EQ(Variable("d").date, DateRecord{});

  // It keeps its type from then on.
  Run("a:=4.2\nc:=\"0123456789ABC\"");
  EXPECT_EQ(Variable("a").type, kZvLongint);
  EXPECT_EQ(Text("c"), "0123456789");
}

TEST_F(VariableCommandsTest, DeclareParameters) {
  // ${2} declares the second parameter and those behind it. So $1 stays real, $2 and $3 become
  // longints, and $4, which wasn't passed, has no type.
  AddMethod("Typed",
            "Declare longint(${2})\nn:=Parameter count\na:=Type of($1)\nb:=Type of($2)\n"
            "c:=Type of($3)\nd:=Type of($4)");
  Run("Typed(1.5;2.6;3.6)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("n"), 3);
  EXPECT_EQ(Number("a"), kZvReal);
  EXPECT_EQ(Number("b"), kZvLongint);
  EXPECT_EQ(Number("c"), kZvLongint);
  EXPECT_EQ(Number("d"), kZvUndefined);
}

// As assignments do.
TEST_F(VariableCommandsTest, DeclaredParametersTakeTimesForNumbers) {
  AddMethod("Pay", "Declare longint($1)\nseconds:=$1");
  AddMethod("Book", "Declare time($1)\nhour:=$1");
  // Times count in seconds: one minute and five seconds arrive as 65, and 3600 arrives as one
  // hour.
  Run("Pay(?00:01:05?)\nDeclare longint(number)\nnumber:=3600\nBook(number)");
  EXPECT_EQ(Number("seconds"), 65);
  EXPECT_EQ(Variable("hour").type, kZvTime);
  EXPECT_EQ(Number("hour"), 3600);
}

TEST_F(VariableCommandsTest, TellTypes) {
  Run("Declare text array(t;3)\nDeclare picture(p)");
  ExpectNumbers({
      {"Type of(t)", kZvTextArray},
      {"Type of(t{3})", kZvText},
      {"Type of(p)", 3},
      {"Type of(nothing)", kZvUndefined},
  });
}

TEST_F(VariableCommandsTest, ClearVariables) {
  // In quotes the name itself is meant, and the variable is gone from the table. Clearing an
  // element empties it without moving the ones behind it.
  Run("a:=1\nb:=2\nClear variable(a)\nClear variable(\"b\")\nAppend to array(t;\"x\")\n"
      "Append to array(t;\"y\")\nClear variable(t{1})");
  EXPECT_EQ(Variable("a").type, kZvUndefined);
  EXPECT_EQ(CurrentTaskUser()->processVariables->FindVariableEntry("b"), nullptr);
  ExpectTexts({{"t{1}", ""}, {"t{2}", "y"}});
}

TEST_F(VariableCommandsTest, MakePointersFromNames) {
  Run("Declare text array(v;12)\np:=Pointer to variable(\"v{12}\")\np->:=\"last\"");
  ExpectTexts({{"v{12}", "last"}});
  // An index must be digits throughout, so 1a is refused instead of being read as 1.
  EXPECT_EQ(ErrorOf("p:=Pointer to variable(\"v{1a}\")"), 77);

  // Nobody has declared this array: the pointer keeps a name and an element, which can be taken
  // apart again.
  Run("p:=Pointer to variable(\"<>shared{4}\")\nResolve pointer(p;name;element;field)");
  EXPECT_EQ(Text("name"), "<>shared");
  EXPECT_EQ(Number("element"), 4);
  EXPECT_EQ(Number("field"), 0);
}

TEST_F(VariableCommandsTest, KnowPointersToNothing) {
  Run("x:=1\na:=Is nil pointer(->x)\nDeclare pointer(p)\nb:=Is nil pointer(p)\n"
      "c:=Is nil pointer(Pointer to current object)\nd:=Is nil pointer(Pointer to variable(\"\"))");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_FALSE(Variable("a").boolean);
  EXPECT_TRUE(Variable("b").boolean);
  EXPECT_TRUE(Variable("c").boolean);
  EXPECT_TRUE(Variable("d").boolean);
}

}  // namespace
}  // namespace zv
