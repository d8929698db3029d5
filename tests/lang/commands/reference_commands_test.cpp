/*
 * Runs commands that take or give tables and fields as numbers, names or pointers, and compares
 * the answers with the table definitions. Evaluate hands back a number, Run leaves its results in
 * variables that Text, Number and Variable read, and ErrorOf gives the error a run ended with.
 */
#include "tests/lang/commands/record_commands_fixture.h"

namespace zv {
namespace {

using ReferenceCommandsTest = RecordCommandsFixture;

TEST_F(ReferenceCommandsTest, NameTablesAndFields) {
  EXPECT_EQ(Evaluate("Table count"), CountTables());
  // The inner call makes a pointer from 2, and the outer one turns it back into 2.
  EXPECT_EQ(Evaluate("Table pointer(Table pointer(2))"), 2);
  EXPECT_EQ(Evaluate("Table pointer(->[Firms]Name)"), kFirms);
  EXPECT_EQ(Evaluate("Field pointer(->[Firms]Name)"), 2);
  EXPECT_EQ(Evaluate("Field count(->[Firms])"), GetTable(kFirms).FieldCount());
  Run("one:=Field name(1;2)\ntwo:=Table name(1)\nthree:=Field name(->[Firms]Name)\n"
      "four:=Field name(->one)");
  EXPECT_EQ(Text("one"), "Name");
  EXPECT_EQ(Text("two"), "Firms");
  EXPECT_EQ(Text("three"), "Name");
  EXPECT_EQ(Text("four"), "");
}

TEST_F(ReferenceCommandsTest, RefuseNumbersThatNameNothing) {
  for (const char* call : {"Table pointer(0)", "Field count(99)", "Field pointer(1;99)",
                           "Field pointer(1;2;1)", "Field name(0;1)"})
    EXPECT_EQ(ErrorOf(std::string("result:=") + call), 53) << call;
}

TEST_F(ReferenceCommandsTest, TellAboutFields) {
  EXPECT_EQ(ErrorOf("n:=2\nField properties(1;n;type;size;indexed;unique)"), 0);
  EXPECT_EQ(Number("type"), kAlphaField);
  EXPECT_GT(Number("size"), 0);
  EXPECT_TRUE(Variable("indexed").boolean);
  // A pointer stands for both table and field number, so the type is already the second argument.
  Run("Field properties(->[Firms]Name;same)");
  EXPECT_EQ(Number("same"), kAlphaField);
}

TEST_F(ReferenceCommandsTest, TellAboutTheDefaultTable) {
  EXPECT_EQ(Evaluate("Table pointer(Default table pointer)"), kFirms);
  EXPECT_EQ(Evaluate("Is read only"), 0);
  Run("Read only([Firms])");
  EXPECT_EQ(Evaluate("Is read only"), 1);
}

}  // namespace
}  // namespace zv
