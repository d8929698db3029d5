/*
 * Runs the array commands in scripts and reads the results back as text or numbers. Elements and
 * Texts join an array into one string by a loop in the script itself, so one comparison covers
 * length, order and content. Variables live on between the Run calls of a test, and later steps
 * build on what earlier ones left. Wrong calls are checked by the error number they raise.
 */
#include "tests/lang/commands/commands_fixture.h"

namespace zv {
namespace {

class ArrayCommandsTest : public CommandsFixture {
 protected:
  static std::string Elements(const char* array) {
    Run(std::string("all:=\"\"\nFor(i;1;Array size(") + array + "))\nall:=all+Number to text(" +
        array + "{i})+\" \"\nEnd for");
    return Text("all");
  }
  // Each element is followed by a space, so an empty one shows as a space more.
  static std::string Texts(const char* array) {
    Run(std::string("all:=\"\"\nFor(i;1;Array size(") + array + "))\nall:=all+" + array +
        "{i}+\" \"\nEnd for");
    return Text("all");
  }
};

TEST_F(ArrayCommandsTest, KeepElementsOfTheSameType) {
  // A smaller size drops the 3, and growing again adds zeros instead of bringing it back. Another
  // type clears the values, while a negative size leaves the array as it was.
  Run("Declare real array(a;3)\na{1}:=1\na{2}:=2\na{3}:=3\nDeclare real array(a;2)");
  EXPECT_EQ(Elements("a"), "1 2 ");
  Run("Declare real array(a;4)");
  EXPECT_EQ(Elements("a"), "1 2 0 0 ");
  Run("Declare longint array(a;2)");
  EXPECT_EQ(Elements("a"), "0 0 ");
  Run("Declare longint array(a;-1)");
  EXPECT_EQ(Elements("a"), "0 0 ");
}

TEST_F(ArrayCommandsTest, MakeRowsAndColumns) {
  Run("Declare text array(t;2;3)\nt{2}{3}:=\"x\"\nb:=Array size(t)\nc:=Array size(t{2})");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("b"), 2);
  EXPECT_EQ(Number("c"), 3);
  // The new first row gets three columns like the others, and the x moves from row 2 to row 3.
  Run("Insert array elements(t;1)\nb:=Array size(t)\nc:=Array size(t{1})\nd:=t{3}{3}");
  EXPECT_EQ(Number("b"), 3);
  EXPECT_EQ(Number("c"), 3);
  EXPECT_EQ(Text("d"), "x");
}

TEST_F(ArrayCommandsTest, InsertAndDelete) {
  Run("Declare text array(a;3)\na{1}:=\"a\"\na{2}:=\"b\"\na{3}:=\"c\"\nInsert array elements(a;2)");
  EXPECT_EQ(Texts("a"), "a  b c ");
  // A position past the end appends: two empty elements follow c. Then the empty one at 2 is
  // removed.
  Run("Insert array elements(a;100;2)\nDelete array elements(a;2)");
  EXPECT_EQ(Texts("a"), "a b c   ");
  // A count that is too large deletes up to the end. Positions, in contrast, must be from 1 to the
  // size, here 3, as the two errors below show.
  Run("Delete array elements(a;3;100)\nAppend to array(a;\"z\")");
  EXPECT_EQ(Texts("a"), "a b z ");
  EXPECT_EQ(ErrorOf("Delete array elements(a;0)"), 53);
  EXPECT_EQ(ErrorOf("Delete array elements(a;4)"), 53);
  EXPECT_EQ(ErrorOf("Append to array(a;5)"), 54);

  // Nine elements before it move the true one from 2 to 2 + 9 = 11.
  Run("Declare boolean array(b;2)\nb{2}:=(1=1)\nInsert array elements(b;1;9)\nc:=b{11}\nd:=b{2}");
  EXPECT_TRUE(Variable("c").boolean);
  EXPECT_FALSE(Variable("d").boolean);
  EXPECT_EQ(ErrorOf("Delete array elements(b;0)"), 53);
}

TEST_F(ArrayCommandsTest, Search) {
  Run("Append to array(a;3)\nAppend to array(a;5)\nAppend to array(a;3)");
  // The third argument is where the search starts. From 0 it includes element zero, which holds 0
  // here, and a negative start finds nothing.
  ExpectNumbers({
      {"Find in array(a;3)", 1},
      {"Find in array(a;3;2)", 3},
      {"Find in array(a;4)", -1},
      {"Find in array(a;0;0)", 0},
      {"Find in array(a;3;-1)", -1},
      {"Count in array(a;3)", 2},
      {"Count in array(a;3;2)", 1},
      {"Count in array(a;4)", 0},
  });
  // 70000 - 65536 = 4464, so a value cut to 16 bits would be found by mistake.
  Run("Declare integer array(small;1)\nsmall{1}:=4464");
  ExpectNumbers({{"Find in array(small;4464)", 1},
                 {"Find in array(small;70000)", -1},
                 {"Count in array(small;70000)", 0}});
  EXPECT_EQ(ErrorOf("b:=Find in array(a;\"x\")"), 54);
  EXPECT_EQ(ErrorOf("x:=1\nb:=Find in array(x;1)"), 52);

  // These numbers are larger than 2^53, where a double can't tell neighbours apart. They must be
  // compared as 64-bit integers.
  Run("Declare long integer(code)\ncode:=123456789012345678\nAppend to array(codes;code)\n"
      "Append to array(codes;code+1)");
  ExpectNumbers({
      {"Find in array(codes;code+1)", 2},
      {"Find in array(codes;code+2)", -1},
      {"Find in array(codes;7)", -1},
      {"Count in array(codes;code)", 1},
  });
  // 5000000000 doesn't fit in 32 bits. It has to survive the way from a real into the integers and
  // from an integer into the reals.
  Run("Append to array(codes;7)\nAppend to array(codes;5000000000)\ncode:=5000000000\n"
      "Append to array(reals;0.5)\nAppend to array(reals;code)");
  ExpectNumbers({
      {"Find in array(codes;7)", 3},
      {"Find in array(codes;code)", 4},
      {"reals{2}", 5e9},
  });
}

TEST_F(ArrayCommandsTest, SortTogether) {
  Run("Append to array(a;2)\nAppend to array(a;3)\nAppend to array(a;2)\n"
      "Append to array(b;\"x\")\nAppend to array(b;\"y\")\nAppend to array(b;\"w\")");
  // Sorting a downwards gives 3 2 2, and b follows with y, x, w. Although b is named twice, it may
  // be moved just once.
  Run("Sort arrays(a;b;b;<)");
  EXPECT_EQ(Texts("b"), "y x w ");
  // Equal keys in a are now ordered by b, so w comes before x.
  Run("Sort arrays by keys(a;>;b;>)");
  EXPECT_EQ(Elements("a"), "2 2 3 ");
  EXPECT_EQ(Texts("b"), "w x y ");

  // The arrays and their directions can also be given as two arrays. A direction of 0 makes a move
  // along without being a key, and -1 sorts b downwards.
  Run("Append to array(p;->a)\nAppend to array(p;->b)\nAppend to array(c;0)\nAppend to "
      "array(c;-1)\n"
      "Sort arrays by keys(p;c)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Elements("a"), "3 2 2 ");
  EXPECT_EQ(ErrorOf("Sort arrays by keys(a;b)"), 78);
  // With a fourth element b no longer has the length of a.
  EXPECT_EQ(ErrorOf("Append to array(b;\"v\")\nSort arrays by keys(a;b;>)"), 74);
}

TEST_F(ArrayCommandsTest, CopyWholeArrays) {
  // The copy has elements of its own, so the later change to a doesn't reach it. Copying an array
  // onto itself must not empty it.
  Run("Append to array(a;\"x\")\nCopy array(a;b)\na{1}:=\"y\"\nCopy array(b;b)");
  EXPECT_EQ(Texts("b"), "x ");
  EXPECT_EQ(ErrorOf("x:=1\nCopy array(x;b)"), 52);
}

}  // namespace
}  // namespace zv
