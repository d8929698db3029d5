/*
 * Runs short methods that assign to variables, array elements, single characters and parameters,
 * and compares the results or the error number. Variables are prepared directly in the process's
 * table or by the lines themselves. Many cases check that a text is not shared by mistake: after
 * an assignment or a call, changing one holder must not show in another.
 */
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

class AssignmentTest : public MethodsTest {
 protected:
  // Marks the new entry as typed, so later assignments convert to its type or fail.
  static void Declare(PView name, OwnedValue value) {
    CurrentTaskUser()->processVariables->CreateVariable(name, std::move(value))->typed = true;
  }
};

TEST_F(AssignmentTest, KeepsTheTypesOfDeclaredVariables) {
  Declare("n", LongValue(0));
  Declare("s", StringValue(3));
  // 2.6 is rounded to 3 and "abcdef" is cut to the 3 characters of `s`, while `free` was not
  // declared and may turn from number to text.
  Run("n:=2.6\ns:=\"abcdef\"\nfree:=1\nfree:=\"text\"");
  EXPECT_EQ(Variable("n").type, kZvLongint);
  EXPECT_EQ(Number("n"), 3);
  EXPECT_EQ(Text("s"), "abc");
  EXPECT_EQ(Text("free"), "text");
  EXPECT_EQ(ErrorOf("n:=\"x\""), 54);
  EXPECT_EQ(Number("n"), 3);
}

TEST_F(AssignmentTest, WritesElementsAndCharacters) {
  Set("numbers", RealArray({1, 2, 3}));
  Set("names", TextArray({"a", "b"}));
  // Assigning 3 to the whole array sets its current element and leaves the elements alone.
  // Characters 9 and 0 lie outside "Hello" and are ignored without an error.
  Run("numbers{2}:=9\nnames{1}:=\"Anna\"\nnames{1}[[2]]:=\"N\"\nnumbers:=3\n"
      "t:=\"Hello\"\nt[[1]]:=\"J\"\nt[[9]]:=\"?\"\nt[[0]]:=\"?\"");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(NumbersOf(Variable("numbers")), (std::vector<int32_t>{1, 9, 3}));
  EXPECT_EQ(Variable("numbers").array.current, 3);
  EXPECT_EQ(TextsOf(Variable("names")), (std::vector<std::string>{"ANna", "b"}));
  EXPECT_EQ(Text("t"), "Jello");
  EXPECT_EQ(ErrorOf("numbers{4}:=1"), 53);
  AddMethod("Move", "$1->:=3\n$0:=7");  // the index counts that was there before
  // The index on the left is read before the right side runs: `Move` sets $i to 3, but its 7 goes
  // to element 1. The next line then writes 3 + 5 into element 3.
  Run("$i:=1\nnumbers{$i}:=Move(->$i)\nnumbers{$i}:=$i+5");
  EXPECT_EQ(NumbersOf(Variable("numbers")), (std::vector<int32_t>{7, 9, 8}));
  EXPECT_EQ(ErrorOf("n:=1\nn[[1]]:=\"x\""), 8);
}

TEST_F(AssignmentTest, GivesEachVariableATextOfItsOwn) {
  Set("names", TextArray({"Anna"}));
  // Covers copies, assignment to itself, a text joined to itself, a text refilled after being
  // emptied, and a text replaced by a number.
  Run("a:=\"a long text\"\nb:=a\na:=\"short\"\nb:=b\nc:=a\nc:=names{1}\nc:=c+c\n"
      "d:=a\nd:=\"\"\nd:=d+\"x\"\ne:=a\ne:=1");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Text("a") + "," + Text("b") + "," + Text("c") + "," + Text("d"),
            "short,a long text,AnnaAnna,x");
  EXPECT_EQ(Number("e"), 1);
  EXPECT_EQ(TextsOf(Variable("names")), (std::vector<std::string>{"Anna"}));
}

TEST_F(AssignmentTest, LetsTextsGrow) {
  // The loop makes 900 characters and the doubling 1800, which is 600 times "abc". `short` first
  // held all of them, and nothing of that may show after "x".
  Run("t:=\"\"\nFor ($i;1;300)\nt:=t+\"abc\"\nEnd for\nt:=t+t\nshort:=t\nshort:=\"x\"\n"
      "short:=short+\"y\"");
  std::string expected;
  for (int i = 0; i < 600; ++i) expected += "abc";
  EXPECT_EQ(Text("t"), expected);
  EXPECT_EQ(Text("short"), "xy");
}

TEST_F(AssignmentTest, TellsThatThereIsNoRoomForACopy) {
  AddMethod("Take", "$0:=$1");
  Run("t:=\"x\"*30000\ncopy:=\"before\"");
  // The text of 30000 characters exists before the limit of 20000 is set, so it is the copy that
  // fails, whether into a variable, through a call or into a local. The limit is lifted before the
  // next round.
  for (const char* line : {"copy:=t", "copy:=Take(t)", "$copy:=t"}) {
    TestMemoryLimit(20000);
    EXPECT_EQ(ErrorOf(line), kMemoryFull) << line;
    TestMemoryLimit(-1);
  }
}

TEST_F(AssignmentTest, WritesParameters) {
  // $2 becomes 3, ${1} gets it through its number, and $0 returns it. Writing $5, which was not
  // passed, is no error.
  AddMethod("Second", "$2:=$2+1\n$5:=1\n${1}:=${2}\n$0:=$1");
  Run("a:=Second(1;2)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("a"), 3);
}

TEST_F(AssignmentTest, EachCallHasItsOwnCopyOfTexts) {
  AddMethod("Mark", "$1:=$1+\"!\"\n$0:=$1+$2");
  Run("long:=\"Anna Maria\"\nshort:=\"Bo\"\nnone:=\"\"\n"
      "a:=Mark(long;short)\nb:=Mark(short;long)\nc:=Mark(none;short)\nd:=Mark(long;long)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Text("a"), "Anna Maria!Bo");
  EXPECT_EQ(Text("b"), "Bo!Anna Maria");
  EXPECT_EQ(Text("c"), "!Bo");
  EXPECT_EQ(Text("d"), "Anna Maria!Anna Maria");
  EXPECT_EQ(Text("long"), "Anna Maria");
}

TEST_F(AssignmentTest, TellsFormsOfChangedElements) {
  Set("numbers", RealArray({1, 2, 3}));
  // The entry stays in place while the element is written, so the reference sees its new stamp.
  const VariableEntry& entry = *CurrentTaskUser()->processVariables->FindVariableEntry("numbers");
  const uint32_t before = entry.changeStamp;
  Run("numbers{2}:=9");
  EXPECT_NE(entry.changeStamp, before);
}

TEST_F(AssignmentTest, RefusesLinesThatDoNothing) {
  // A bare name is refused, but an expression or a comment alone is accepted.
  EXPECT_EQ(ErrorOf("a"), 37);
  EXPECT_EQ(ErrorOf("3+4"), 0);
  EXPECT_EQ(ErrorOf("`only a comment"), 0);
  EXPECT_EQ(ErrorOf("[Nothing]x:=1"), 48);
}

}  // namespace
}  // namespace zv
