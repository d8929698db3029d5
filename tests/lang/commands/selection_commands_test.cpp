/*
 * Runs programs that keep, copy, sort and walk selections of the `Firms` table, then checks the
 * count, the current record and the variables left behind. The fixture supplies three records,
 * which come up with Rio first and Avila second when all are selected. Most expectations rest on
 * that order, because commands that load a record take it by its place in the selection.
 */
#include "tests/lang/commands/record_commands_fixture.h"

namespace zv {
namespace {

using SelectionCommandsTest = RecordCommandsFixture;

TEST_F(SelectionCommandsTest, KeepSelectionsUnderNames) {
  // Copying leaves the current selection alone, while cutting moves it away and leaves none, hence
  // the 0 that follows.
  Run("Query([Firms];[Firms]Turnover;>;50)\nCopy named selection(\"rich\")\nSelect all records\n"
      "Cut named selection(\"all\")");
  EXPECT_EQ(Evaluate("Records in selection"), 0);
  Run("Use named selection(\"rich\")");
  EXPECT_EQ(Evaluate("Records in selection"), 2);
  Run("Use named selection(\"all\")\nReduce selection(1)");
  EXPECT_EQ(Evaluate("Records in selection"), 1);
  EXPECT_EQ(Name(), "Rio");
  Run("Clear named selection(\"rich\")");
  EXPECT_EQ(PendingRuntimeError(), 0);
}

TEST_F(SelectionCommandsTest, BecomeArraysAndBack) {
  Run("Select all records\nFields to arrays([Firms]Name;names;[Firms]ID;ids)");
  EXPECT_EQ(Evaluate("Array size(names)"), 3);
  Run("name:=names{2}");
  EXPECT_EQ(Text("name"), "Avila");
  Run("Field range to arrays(2;3;[Firms]Name;names)\nname:=names{1}");
  EXPECT_EQ(Evaluate("Array size(names)"), 2);
  EXPECT_EQ(Text("name"), "Avila");
  // A range that starts behind the last of the three records gives an empty array and no stale
  // names from the run before.
  Run("Field range to arrays(5;3;[Firms]Name;names)");
  EXPECT_EQ(Evaluate("Array size(names)"), 0);

  Run("Select all records\nFields to arrays([Firms]Name;names)\nnames{1}:=\"Lima\"\n"
      "Arrays to fields(names;[Firms]Name)\nFirst record");
  EXPECT_EQ(Name(), "Lima");
  EXPECT_EQ(ErrorOf("Fields to arrays([People]Phones;names)"), 2);

  // Whatever the variables were before.
  EXPECT_EQ(ErrorOf("names:=5\nDeclare text array(ids;2;2)\n"
                    "Fields to arrays([Firms]Name;names;[Firms]ID;ids)\nname:=names{1}"),
            0);
  EXPECT_EQ(Text("name"), "Lima");
  EXPECT_EQ(Evaluate("ids{3}"), 3);

  // Of cards, as texts and back.
  Run("First record\n[Firms]Turnover:=4111111111111101\nSave record\nDeclare text array(cards;0)\n"
      "Select all records\nFields to arrays([Firms]Turnover;cards)\n"
      "Arrays to fields(cards;[Firms]Turnover)\nFirst record");
  EXPECT_EQ(Evaluate("[Firms]Turnover"), 4111111111111101);
}

// Rates that were typed, and one that was worked out: `Query` finds all for each of them.
TEST_F(SelectionCommandsTest, TakeNumbersThatLookAlikeForOne) {
  // 0.1*3 gives 0.30000000000000004 in Avila's record, a little more than the 0.3 of the others.
  // If the sort told them apart, Avila would come last; as equals, they are ordered by name and it
  // comes first.
  Run("Select all records\n[Firms]Turnover:=0.3\nSave record\nNext record\n"
      "[Firms]Turnover:=0.1*3\nSave record\nNext record\n[Firms]Turnover:=0.3\nSave record\n"
      "Distinct values([Firms]Turnover;rates)");
  EXPECT_EQ(Evaluate("Array size(rates)"), 1);
  Run("Order by([Firms]Turnover;>;[Firms]Name;>)");
  EXPECT_EQ(Name(), "Avila");
  Run("Select all records\nOrder by formula([Firms];[Firms]Turnover;>;[Firms]Name;>)");
  EXPECT_EQ(Name(), "Avila");
}

TEST_F(SelectionCommandsTest, FindSingleRecords) {
  Run("Select all records\nnumber:=Record number\nLast record\nGo to record(number)");
  EXPECT_EQ(Name(), "Rio");
  EXPECT_EQ(Evaluate("Records in selection"), 1);
  Run("Select all records\nGo to selected record(2)");
  EXPECT_EQ(Name(), "Avila");
  for (const std::string place : {"4", "-1"}) {  // as "Find in array" answers
    // Each round first loads a record, so that there is one to lose, and sets `OK` to 1, so that a
    // 0 can only come from the failed move. `isOK` keeps the answer from later commands.
    Run("Go to selected record(2)\nOK:=1\nGo to selected record(" + place + ")\nisOK:=OK");
    EXPECT_EQ(Number("isOK"), 0) << place;
    EXPECT_EQ(Evaluate("Record number"), -1) << place;
  }
  Run("Go to selected record(0)");
  EXPECT_EQ(Evaluate("Before selection"), 1);

  // Record numbers start at 0, so 3 is the first one that doesn't exist. The failure leaves no
  // record loaded.
  EXPECT_EQ(ErrorOf("Go to record(3)"), -10503);
  EXPECT_EQ(Evaluate("Is record loaded"), 0);
}

TEST_F(SelectionCommandsTest, TellWhatFieldsHeld) {
  // Nothing is saved here: the old values are those that were loaded, whatever was assigned since.
  // Without a current record the answer is empty.
  Run("Select all records\n[Firms]Name:=\"Lima\"\n[Firms]Turnover:=1\nold:=Old value([Firms]Name)\n"
      "amount:=Old value([Firms]Turnover)\nUnload record\nnone:=Old value([Firms]Name)");
  EXPECT_EQ(Text("old"), "Rio");
  EXPECT_GT(Number("amount"), 50);
  EXPECT_EQ(Text("none"), "");
  EXPECT_EQ(ErrorOf("name:=Old value([Firms]Notes)"), 59);  // nothing keeps texts
}

}  // namespace
}  // namespace zv
