/*
 * Builds sets from selections of the `Firms` table, combines them, turns them into arrays and
 * documents, and checks how many records they hold. Two of the tests run once with plain names and
 * once with names that begin with `$`, since both kinds must behave alike. The sets are made from
 * the query for a turnover above 50, which finds two of the three records, or from all of them.
 */
#include "tests/lang/commands/record_commands_fixture.h"
#include "tests/lang/commands/test_documents.h"

namespace zv {
namespace {

using namespace std::string_literals;

// Records 0 to 2 are Oslo, Rio and Avila; the list shows them by name or as they came.
using SetCommandsTest = RecordCommandsFixture;

TEST_F(SetCommandsTest, CombineSetsOfEitherKind) {
  for (const std::string& prefix : {""s, "$"s}) {
    // Gives the name in quotes, ready to be put in program text.
    const auto named = [&](const char* name) { return "\"" + prefix + name + "\""; };
    // With three records and two rich ones, the difference leaves 1, its union with `rich` has all
    // 3 again and its intersection with `rich` is empty.
    Run("Query([Firms];[Firms]Turnover;>;50)\nCreate set(" + named("rich") + ")\n" +
        "Select all records\nCreate set(" + named("all") + ")\n" +  //
        "Difference(" + named("all") + ";" + named("rich") + ";" + named("poor") + ")\n" +
        "Union(" + named("poor") + ";" + named("rich") + ";" + named("both") + ")\n" +
        "Intersection(" + named("poor") + ";" + named("rich") + ";" + named("none") + ")");
    EXPECT_EQ(PendingRuntimeError(), 0);
    EXPECT_EQ(Evaluate("Records in set(" + named("rich") + ")"), 2) << prefix;
    EXPECT_EQ(Evaluate("Records in set(" + named("poor") + ")"), 1) << prefix;
    EXPECT_EQ(Evaluate("Records in set(" + named("both") + ")"), 3) << prefix;
    EXPECT_EQ(Evaluate("Records in set(" + named("none") + ")"), 0) << prefix;

    // This also makes the one poor record current. `Is in set`, `Add to set` and `Remove from set`
    // all work on the current record, so `rich` grows to 3 and `poor` loses its only member.
    Run("Use set(" + named("poor") + ")");
    EXPECT_EQ(Evaluate("Records in selection"), 1);
    EXPECT_EQ(Evaluate("Is in set(" + named("poor") + ")"), 1);
    Run("Add to set(" + named("rich") + ")\nRemove from set(" + named("poor") + ")");
    EXPECT_EQ(Evaluate("Records in set(" + named("rich") + ")"), 3);
    EXPECT_EQ(Evaluate("Is in set(" + named("poor") + ")"), 0);
    EXPECT_NE(ErrorOf("Clear set(" + named("rich") + ")\nUse set(" + named("rich") + ")"), 0);
  }
}

TEST_F(SetCommandsTest, CountNoDeletedRecords) {
  // The set is made before two of its records are deleted, and its count has to follow.
  Run("Select all records\nCreate set(\"all\")\nQuery([Firms];[Firms]Turnover;>;50)\n"
      "Delete selection([Firms])");
  EXPECT_EQ(Evaluate("Records in set(\"all\")"), 1);
}

TEST_F(SetCommandsTest, BecomeArraysAndBack) {
  Run("Query([Firms];[Firms]Turnover;>;50)\nCreate set(\"rich\")\nSet to array(flags;\"rich\")\n"
      "Selection to array(numbers)\nSelect all records\nArray to selection(numbers)");
  EXPECT_EQ(Evaluate("Records in selection"), 2);
  EXPECT_EQ(Evaluate("Array size(flags)"), 2);
  // Without a name the set becomes `UserSet`. `Array to selection` with a name fills a named
  // selection, which has to be used before its records can be counted.
  Run("Array to set(flags;\"again\")\nArray to set(flags)\nArray to selection(flags;\"kept\")\n"
      "Use named selection(\"kept\")");
  EXPECT_EQ(Evaluate("Records in set(\"again\")"), 2);
  EXPECT_EQ(Evaluate("Records in set(\"UserSet\")"), 2);
  EXPECT_EQ(Evaluate("Records in selection"), 2);

  // There is no record 3. One bad number empties the whole selection, though the other number is
  // good.
  Run("numbers{1}:=3\nArray to selection(numbers)");
  EXPECT_EQ(PendingRuntimeError(), -10503);
  // `Run` leaves the error pending, so it is taken back before more commands run.
  PendingRuntimeError() = 0;
  EXPECT_EQ(Evaluate("Records in selection"), 0);
  EXPECT_EQ(ErrorOf("Set to array(flags;\"nobody\")"), 39);
}

TEST_F(SetCommandsTest, HighlightRecords) {
  Run("Query([Firms];[Firms]Turnover;>;50)\nCreate set(\"rich\")\nHighlight set([Firms];\"rich\")");
  EXPECT_EQ(Number("OK"), 1);
  // Highlighting fills the table's own user set, from which the next command makes a named one.
  EXPECT_EQ(State(kFirms).userSet->Count(), 2);
  Run("Name highlighted records([Firms];\"shown\")");
  EXPECT_EQ(Evaluate("Records in set(\"shown\")"), 2);
  // The set holds records of `Firms` and can't highlight those of another table.
  EXPECT_EQ(ErrorOf("Highlight set([People];\"rich\")"), 35);
  EXPECT_EQ(ErrorOf("Highlight set(\"nobody\")"), 39);
  EXPECT_EQ(Number("OK"), 0);
}

TEST_F(SetCommandsTest, LieInDocuments) {
  const std::string path = "rich.set";
  // `ok` keeps the result of saving, because loading sets `OK` again.
  Run("Query([Firms];[Firms]Turnover;>;50)\nCreate set(\"rich\")\nfile:=\"" + ColonPathOf(path) +
      "\"\nSave set(\"rich\";file)\nok:=OK\nLoad set(\"again\";file)");
  EXPECT_EQ(Number("ok"), 1);
  EXPECT_EQ(Number("OK"), 1);
  EXPECT_EQ(Evaluate("Records in set(\"again\")"), 2);
  std::string bytes = ReadTestFile(TestFilePath(path));
  EXPECT_EQ(bytes.size(), 10u);

  // A damaged document leaves the set as it was.
  for (const std::string& damaged : {bytes.substr(0, 7), "\0\0\0\0\x7F\xFF\xFF\xFF\1\1"s, ""s}) {
    WriteTestFile(path, damaged);
    Run("Load set(\"again\";file)");
    EXPECT_NE(std::exchange(PendingRuntimeError(), int16_t{0}), 0);
    EXPECT_EQ(Number("OK"), 0);
    EXPECT_EQ(Evaluate("Records in set(\"again\")"), 2);
  }
  Run("Save set(\"nobody\";file)");
  EXPECT_EQ(Number("OK"), 0);
}

// They get their last number when the transaction is stored.
TEST_F(SetCommandsTest, DocumentsTakeNoSetWithRecordsOfTheOpenTransaction) {
  for (const std::string name : {"\"some\"", "\"$some\""}) {
    // The set is made before the transaction starts, so its three records have their last numbers
    // and it can be saved inside.
    Run("file:=\"" + ColonPathOf("some.set") + "\"\nSelect all records\nCreate set(" + name +
        ")\nStart transaction\nSave set(" + name + ";file)");
    EXPECT_EQ(Number("OK"), 1) << name;  // all of them are older

    Run("Create record\n[Firms]Name:=\"New\"\nSave record\nAdd to set(" + name + ")");
    EXPECT_EQ(Evaluate("Records in set(" + name + ")"), 4);
    EXPECT_NE(ErrorOf("Save set(" + name + ";file)"), 0);
    EXPECT_EQ(Number("OK"), 0) << name;

    Run("Validate transaction\nSave set(" + name + ";file)\nLoad set(\"again\";file)");
    EXPECT_EQ(Evaluate("Records in set(\"again\")"), 4) << name;
    // The new record is still the current one. Without it the next round starts with three records
    // again and can expect 4 once more.
    Run("Delete record");
  }
}

}  // namespace
}  // namespace zv
