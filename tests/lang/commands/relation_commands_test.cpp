/*
 * Runs short programs in the database's own language against a few firms and people, and checks
 * where relations lead, what subrecords, indexes and statistics give, and which error numbers come
 * back. Variables, selections and the record in hand last from one Run to the next within a test,
 * so the order of the calls matters. The expected values rest on firms 1 Rio, 2 Avila and 3 Oslo,
 * in records 0 to 2. Some tests add notes that lead to people, so that one relation goes on into
 * the next.
 */
#include <fstream>

#include "data/records/current_record.h"
#include "data/records/lists_behind.h"
#include "data/records/record_save.h"
#include "data/structure/title_lists.h"
#include "net/link/user_host.h"
#include "tests/lang/commands/record_commands_fixture.h"

namespace zv {
namespace {

// Ann and Bob belong to Rio, Cid to Oslo, Dan to nobody.
class RelationCommandsTest : public RecordCommandsFixture {
 protected:
  // Reads the record in hand, not the selection, and overwrites the variable name with each call.
  static std::string NameOf(const char* table) {
    Run(std::string("name:=[") + table + "]Name");
    return TextOf(Variable("name"));
  }
};

TEST_F(RelationCommandsTest, LeadToOneRecord) {
  Run("Set automatic relations(False;False)\nSelect all records([People])\nLast record([People])\n"
      "Previous record([People])\nRelate one([People]Firm)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(NameOf("Firms"), "Oslo");
  EXPECT_EQ(Evaluate("Records in selection([Firms])"), 1);
  // Firm becomes 1 only in memory. The old value is still 3, so the relation must lead back to the
  // renamed firm; the new value would give Rio.
  Run("[Firms]Name:=\"Lima\"\nSave related one([People]Firm)\nUnload record([Firms])\n"
      "[People]Firm:=1\nRelate one by old value([People]Firm)");
  EXPECT_EQ(NameOf("Firms"), "Lima");
  EXPECT_EQ(ErrorOf("Relate one([People]Name)"), 16);
}

// What the user has answered before still holds.
TEST_F(RelationCommandsTest, LeaveOKAloneWithAndWithoutAnIndex) {
  for (const char* index : {"True", "False"})
    for (const int ok : {0, 1}) {
      Run("Set index([Firms]ID;" + std::string(index) + ")\nSelect all records([People])\nOK:=" +
          std::to_string(ok) + "\nRelate one([People]Firm)");
      EXPECT_EQ(NameOf("Firms"), "Rio");
      EXPECT_EQ(Evaluate("OK"), ok) << index;
    }
}

// A method that deletes firms without people would delete them all.
TEST_F(RelationCommandsTest, FindNoNumberOfRecordsThatTheUserMayNotRead) {
  Run("Select all records([Firms])");
  gUserHost.BelongsToGroup = [](int16_t) { return false; };
  EXPECT_EQ(ErrorOf("Relate many([Firms]ID)"), kAccessRefusedError);
  // The selection is empty, yet its count has to be an error and not 0, which a method would take
  // for a firm without people.
  Run("Reduce selection([People];0)");  // as the server answers who may not read them
  EXPECT_EQ(ErrorOf("count:=Records in selection([People])"), kAccessRefusedError);
  EXPECT_EQ(ErrorOf("count:=Records in selection([Firms])"), 0);
}

TEST_F(RelationCommandsTest, MakeTheRecordThatIsMissing) {
  // No firm has the number 77, so the first call adds a fourth and fills in its ID. The second
  // call must find that firm instead of adding a fifth.
  Run("Select all records([People])\nLast record([People])\n[People]Firm:=77\n"
      "Relate one or create([People]Firm)");
  EXPECT_EQ(Evaluate("Records in table([Firms])"), 4);
  EXPECT_EQ(Evaluate("[Firms]ID"), 77);
  Run("Relate one or create([People]Firm)");
  EXPECT_EQ(Evaluate("Records in table([Firms])"), 4);
}

TEST_F(RelationCommandsTest, LeadToManyRecords) {
  Run("Set index([People]Firm;True)\nSelect all records([Firms])\nRelate many([Firms]ID)");
  EXPECT_EQ(Evaluate("Records in selection([People])"), 2);
  EXPECT_EQ(NameOf("People"), "Ann");
  // The entered 3 leads to Cid before it is saved, while the old value is still 1 and leads to
  // Ann.
  Run("[Firms]ID:=3\nRelate many([Firms]ID)");
  EXPECT_EQ(NameOf("People"), "Cid");
  Run("Relate many by old value([Firms]ID)");
  EXPECT_EQ(NameOf("People"), "Ann");
}

// The next line would change those that belong to another record.
TEST_F(RelationCommandsTest, LeadNowhereWithoutARecord) {
  for (const char* line :
       {"Relate many([Firms]ID)", "Relate many by old value([Firms]ID)", "Relate many([Firms])"}) {
    Run("Select all records([People])\nUnload record([Firms])\n" + std::string(line));
    EXPECT_EQ(Evaluate("Records in selection([People])"), 0) << line;
    EXPECT_EQ(Evaluate("Record number([People])"), -1) << line;
  }
  for (const char* line : {"Relate one([People]Firm)", "Relate one by old value([People]Firm)",
                           "Relate one or create([People]Firm)", "Relate one([People])"}) {
    // A firm is loaded beforehand and must be gone afterwards, and no firm may be added for a
    // person who isn't there.
    Run("Select all records([Firms])\nUnload record([People])\n" + std::string(line));
    EXPECT_EQ(Evaluate("Record number([Firms])"), -1) << line;
    EXPECT_EQ(Evaluate("Records in table([Firms])"), 3) << line;
  }
  // The new firm has no number yet and Dan has no firm; two empty values must not count as a
  // match.
  Run("Set index([People]Firm;True)\nCreate record([Firms])\nRelate many([Firms]ID)");
  EXPECT_EQ(Evaluate("Records in selection([People])"), 0) << "Dan has no firm";
  Run("[Firms]ID:=3\nRelate many([Firms]ID)");
  EXPECT_EQ(NameOf("People"), "Cid");
  Run("Create record([People])\n[People]Firm:=3\nRelate one([People]Firm)");
  EXPECT_EQ(NameOf("Firms"), "Oslo");
}

TEST_F(RelationCommandsTest, LeaveNoOtherRecordWhereTheyFindNone) {
  // The first firm is in hand when Relate one finds nothing for Dan. Were it still there, Delete
  // record would take away a firm that has nothing to do with him.
  Run("Select all records([Firms])\nSelect all records([People])\nLast record([People])\n"
      "Relate one([People])\nDelete record([Firms])\nReload record([Firms])");
  EXPECT_EQ(Evaluate("Records in table([Firms])"), 3) << "Dan has none";
  EXPECT_EQ(Evaluate("Record number([Firms])"), -1);
}

TEST_F(RelationCommandsTest, LetALoopThroughTheOthersGoOn) {
  for (const char* people : {"Last record([People])", "Reduce selection([People];0)"}) {
    // Finding nothing must keep both the 3 selected firms and the place among them, so that Next
    // record goes from 1 to 2.
    Run("Select all records([Firms])\nSelect all records([People])\n" + std::string(people) +
        "\nRelate one([People])\nNext record([Firms])");
    EXPECT_EQ(Evaluate("Records in selection([Firms])"), 3) << people;
    EXPECT_EQ(Evaluate("Selected record number([Firms])"), 2) << people;
  }
}

// Notes belong to people, and these to firms.
class WithNotes : public RecordsTest {
 protected:
  WithNotes() : RecordsTest(Text()) {}

 private:
  // Runs as an argument of the base constructor, before any part of the object exists, so it can't
  // use members. The data files are written before the text that names them is handed on.
  static std::string Text() {
    std::ofstream(TestHomeFolder() + "/firms.csv") << kFirmsData;
    std::ofstream(TestHomeFolder() + "/people.csv") << kPeopleData;
    std::ofstream(TestHomeFolder() + "/notes.csv") << "ID,Person\n1,1\n2,4\n3,0\n";
    return std::string(kDatabase) +
           "table 3 \"Notes\"\n  field 1 \"ID\" longint unique\n"
           "  field 2 \"Person\" longint -> 2.1 auto-one\ndata 3 from notes.csv\n";
  }
};

class RelationsInARowTest : public WithRecordMethods<WithNotes> {
 protected:
  void SetUp() override {
    WithNotes::SetUp();
    StartLanguage();
    InstallCommands();
  }
};

// An earlier line has had a firm in hand.
TEST_F(RelationsInARowTest, LeaveNoRecordThatAnotherLineHasLoaded) {
  const struct {
    int note;
    const char* firm;
  } kCases[] = {{1, "Rio"}, {2, ""}, {3, ""}};
  for (const auto& [note, firm] : kCases) {
    // Oslo is loaded first each time and belongs to none of these notes, so it must not show up.
    // Note 2 breaks the chain at a person without a firm, note 3 at the first step.
    Run("Query([Firms];[Firms]Name;=;\"Oslo\")\nQuery([Notes];[Notes]ID;=;" + std::to_string(note) +
        ")\nRelate one([Notes])\nname:=[Firms]Name");
    EXPECT_EQ(Text("name"), firm) << note;
  }
}

// As methods of formulas and on paper do, while a form's button has the same firm in hand.
TEST_F(RelationsInARowTest, LeadToARecordInHandAndAwayFromIt) {
  Run("Query([Firms];[Firms]Name;=;\"Rio\")");
  TableSet firms;
  firms.Add(1);
  {
    const RowsOfOpenRecord rows(firms);
    // The order matters: to Rio, away to no firm, and back to Rio when nothing is in hand.
    for (const auto& [note, firm] : {std::pair(1, "Rio"), std::pair(3, ""), std::pair(1, "Rio")}) {
      Run("Query([Notes];[Notes]ID;=;" + std::to_string(note) +
          ")\nRelate one([Notes])\nname:=[Firms]Name");
      EXPECT_EQ(Text("name"), firm) << note;
    }
  }
  Run("name:=[Firms]Name");
  EXPECT_EQ(Text("name"), "Rio");
}

TEST_F(RelationCommandsTest, FollowByThemselvesAsAsked) {
  // The star asks for another number than the plain form: 3 against 1 here, but 2 for both once
  // Set relation status has given 2.
  Run("Get relation status([People]Firm;one;many)\nGet relation status([People]Firm;now;later;*)");
  EXPECT_EQ(Evaluate("one"), 1);
  EXPECT_EQ(Evaluate("now"), 3);
  Run("Set relation status([People]Firm;2;0)\nGet relation status([People]Firm;one;many)\n"
      "Get relation status([People]Firm;now;later;*)");
  EXPECT_EQ(Evaluate("one"), 2);
  EXPECT_EQ(Evaluate("many"), 1);
  EXPECT_EQ(Evaluate("now"), 2);
  EXPECT_EQ(ErrorOf("Set relation status([People]Firm;4;0)"), 48);
  EXPECT_EQ(ErrorOf("Set relation status([People]Name;2;0)"), 16);
  Run("Set automatic relations(True)\nGet automatic relations(one;many)");
  EXPECT_EQ(Evaluate("one"), 1);
  EXPECT_EQ(Evaluate("many"), 0);
}

TEST_F(RelationCommandsTest, WalkThroughSubrecords) {
  // The phones are 20 at home, 10 at the Office and 30 without a kind. Sorted downwards by number
  // they stand as 30, 20, 10, and a step beyond 10 ends the subselection.
  Run("Select all records([People])\nCreate subrecord([People]Phones)\n"
      "[People]Phones'Number:=\"20\"\n[People]Phones'Kind:=\"home\"\nCreate "
      "subrecord([People]Phones)\n"
      "[People]Phones'Number:=\"10\"\n[People]Phones'Kind:=\"Office\"\nCreate "
      "subrecord([People]Phones)\n[People]Phones'Number:=\"30\"\n"
      "Order subrecords([People]Phones;[People]Phones'Number;<)\nfirst:=[People]Phones'Number\n"
      "Next subrecord([People]Phones)\nsecond:=[People]Phones'Number\n"
      "Last subrecord([People]Phones)\nlast:=[People]Phones'Number\n"
      "Next subrecord([People]Phones)\nends:=End of subselection([People]Phones)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  const auto text = [](const char* name) { return TextOf(Variable(name)); };
  EXPECT_EQ(text("first"), "30");
  EXPECT_EQ(text("second"), "20");
  EXPECT_EQ(text("last"), "10");
  EXPECT_TRUE(Variable("ends").boolean);
  // Downwards and without regard to case, Office stands before home, so phone 10 is first. By
  // character codes the small h would beat the capital O and give 20.
  Run("Order subrecords([People]Phones;[People]Phones'Kind;<)\nfirst:=[People]Phones'Number");
  EXPECT_EQ(text("first"), "10") << "as in lists, capitals don't come first";

  // The query keeps 20 and 30, and only these get the kind work. Deleting one of them then leaves
  // 2 of 3.
  Run("Query subrecords([People]Phones;[People]Phones'Number>\"10\")\n"
      "found:=Subrecord count([People]Phones)\n"
      "Apply to subrecords([People]Phones;[People]Phones'Kind:=\"work\")\nAll "
      "subrecords([People]Phones)\n"
      "Last subrecord([People]Phones)\nkind:=[People]Phones'Kind\nDelete "
      "subrecord([People]Phones)\n"
      "Save record([People])\ncount:=Subrecord count([People]Phones)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Evaluate("found"), 2);
  EXPECT_EQ(text("kind"), "work");
  EXPECT_EQ(Evaluate("count"), 2);
  // Who goes on behind an error must not work on all of them.
  EXPECT_NE(ErrorOf("Query subrecords([People]Phones;[People]Phones'Number>1)"), 0);
  EXPECT_EQ(Evaluate("Subrecord count([People]Phones)"), 0);
  Run("All subrecords([People]Phones)");
  // A formula that takes away what it walks through.
  Run("Apply to subrecords([People]Phones;Delete subrecord([People]Phones))\n"
      "count:=Subrecord count([People]Phones)");
  // A walk that skipped the successor of each deleted subrecord would leave 1 of the 2.
  EXPECT_EQ(Evaluate("count"), 0);
  EXPECT_EQ(ErrorOf("First subrecord([People]Name)"), 6);
}

TEST_F(RelationCommandsTest, CalculateWithFields) {
  Run("Select all records");
  EXPECT_EQ(Evaluate("Sum([Firms]Turnover)"), 3120.5);
  EXPECT_EQ(Evaluate("Maximum([Firms]Turnover)"), 3000);
  EXPECT_EQ(Evaluate("Minimum([Firms]Turnover)"), 20);
  EXPECT_NEAR(Evaluate("Average([Firms]ID)"), 2, 1e-9);
  // The divisor is one less than the number of records: IDs 1, 2 and 3 give squares of 1 + 0 + 1
  // around their mean, and 2 / 2 = 1. Dividing by 3 would give a deviation of about 0.82.
  EXPECT_NEAR(Evaluate("Standard deviation([Firms]ID)"), 1, 1e-9);
  EXPECT_NEAR(Evaluate("Variance([Firms]Turnover)"), 2882330.0833, 1e-3);
  // What has been entered counts before it is stored.
  Run("Last record\n[Firms]Turnover:=30");
  // The last firm's 3000 has become 30, so the sum is 20 + 100.5 + 30 and the squares are 400 +
  // 10100.25 + 900.
  EXPECT_EQ(Evaluate("Sum([Firms]Turnover)"), 150.5);
  EXPECT_EQ(Evaluate("Sum of squares([Firms]Turnover)"), 11400.25);
  EXPECT_EQ(ErrorOf("x:=Variance([Firms]Since)"), 2);
  EXPECT_EQ(ErrorOf("x:=Variance([People]Phones'Kind)"), 3);
}

TEST_F(RelationCommandsTest, CalculateWithWhatOthersHaveStored) {
  OtherClient other;
  Run("Read only([Firms])\nSelect all records");
  ASSERT_EQ(Evaluate("Sum([Firms]ID)"), 6);
  other.Do([] {
    LoadRecord(0, kFirms);
    SetLongint(kFirms, 1, 101);
    EXPECT_TRUE(UpdateRecord(kFirms));
  });
  // No new selection is made, so the sum has to see what the other client stored: 101 + 2 + 3.
  // After record 0 is deleted, 2 + 3 is left.
  EXPECT_EQ(Evaluate("Sum([Firms]ID)"), 106);
  EXPECT_EQ(Evaluate("Sum of squares([Firms]ID)"), 101 * 101 + 4 + 9);
  other.Do([] { EXPECT_TRUE(DeleteRecordOnServer(kFirms, 0, true)); });
  EXPECT_EQ(Evaluate("Sum([Firms]ID)"), 5);
}

TEST_F(RelationCommandsTest, UseIndexes) {
  // Case doesn't matter for the search, and the stored spelling is written back into the variable.
  Run("key:=\"oslo\"\nrecord:=Find key([Firms]Name;key)");
  EXPECT_EQ(Evaluate("record"), 2);
  EXPECT_EQ(TextOf(Variable("key")), "Oslo");
  // As a pattern O@o would match Oslo too, so a name that is there letter by letter has to win. No
  // firm is called @slo, so that one works as a pattern.
  Run("Create record([Firms])\n[Firms]ID:=9\n[Firms]Name:=\"O@o\"\nSave record([Firms])\n"
      "key:=\"O@o\"\nrecord:=Find key([Firms]Name;key)\n"
      "pattern:=\"@slo\"\nother:=Find key([Firms]Name;pattern)");
  EXPECT_EQ(TextOf(Variable("key")), "O@o");
  EXPECT_EQ(TextOf(Variable("pattern")), "Oslo");
  EXPECT_EQ(ErrorOf("record:=Find key([Firms]Turnover;key)"), 19);
  // 8.6 must not be rounded to 9, the ID of the firm just made.
  Run("key:=8.6\nrecord:=Find key([Firms]ID;key)");
  EXPECT_EQ(Evaluate("record"), -1) << "9 is another one";
  Run("Declare text array(names;2)\nnames{1}:=\"Oslo\"\nnames{2}:=\"Rio\"\nQuery by "
      "array([Firms]Name;names)");
  EXPECT_EQ(Evaluate("Records in selection"), 2);
  EXPECT_EQ(ErrorOf("Declare longint array(numbers;1)\nQuery by array([Firms]Name;numbers)"), 54);
  Run("Set index([Firms]Since;True)");
  EXPECT_TRUE(GetTable(kFirms).Field(3).IsIndexed());
  Run("Set index([Firms]Name;False)");
  EXPECT_FALSE(GetTable(kFirms).Field(2).IsIndexed());
}

TEST_F(RelationCommandsTest, TellAboutTheStructure) {
  Run("Relation properties(->[People]Firm;table;field;choice;one;many)");
  EXPECT_EQ(Evaluate("table"), kFirms);
  EXPECT_EQ(Evaluate("field"), 1);
  EXPECT_EQ(Evaluate("one"), 1);
  // Field 4 of table 2 leads nowhere, which shows as table 0 and not as an error.
  Run("Relation properties(2;4;table;field)\nTable properties(1;hidden)\n"
      "Field entry properties(1;2;list;mandatory)");
  EXPECT_EQ(Evaluate("table"), 0);
  EXPECT_FALSE(Variable("hidden").boolean);
  EXPECT_EQ(PendingRuntimeError(), 0);
}

TEST_F(RelationCommandsTest, GiveTitles) {
  Run("Get table titles(names;numbers)\ncount:=Array size(names)");
  EXPECT_EQ(Evaluate("count"), 2);
  Run("names{1}:=\"Persons\"\nnumbers{1}:=2\nnames{2}:=\"Companies\"\nnumbers{2}:=1\n"
      "Set table titles(names;numbers)\nGet table "
      "titles(shown;order)\nfirst:=shown{1}\nnumber:=order{1}");
  EXPECT_EQ(TextOf(Variable("first")), "Persons");
  EXPECT_EQ(Evaluate("number"), 2);
  EXPECT_EQ(GetTableDisplayName(GetTable(kFirms)), "Companies");
  // There is no table 9. The next line puts the number right again, so that only the title a+b can
  // cause error 36.
  EXPECT_EQ(ErrorOf("numbers{1}:=9\nSet table titles(names;numbers)"), 53);
  EXPECT_EQ(ErrorOf("numbers{1}:=2\nnames{1}:=\"a+b\"\nSet table titles(names;numbers;*)"), 36);
  Run("Declare text array(names;1)\nDeclare longint "
      "array(numbers;1)\nnames{1}:=\"Title\"\nnumbers{1}:=2\n"
      "Set field titles([Firms];names;numbers)\nGet field "
      "titles([Firms];shown;order)\ncount:=Array size(shown)\n"
      "first:=shown{1}");
  EXPECT_EQ(TextOf(Variable("first")), "Title");
  EXPECT_EQ(Evaluate("count"), 1);
  EXPECT_EQ(ErrorOf("Get field titles([Firms]Name;shown;order)"), 6);
}

TEST_F(RelationCommandsTest, LeadFromSelectionToSelection) {
  Run("Query([Firms];[Firms]Name;=;\"Oslo\")\nRelate selection([People]Firm)");
  EXPECT_EQ(NameOf("People"), "Cid");
  EXPECT_EQ(Evaluate("Records in selection([People])"), 1);
  Run("Query([Firms];[Firms]Name;=;\"Rio\")\nProject selection([Firms];[People])");
  EXPECT_EQ(Evaluate("OK"), 1);
  EXPECT_EQ(Evaluate("Records in selection([People])"), 2);
  EXPECT_EQ(ErrorOf("Relate selection([People]Name)"), 63);
}

TEST_F(RelationCommandsTest, FindTheValuesOfAField) {
  // Ann and Bob share 1, Cid has 3, and Dan's empty field counts as a value too, which makes
  // three. They come sorted, so 3 is last.
  Run("Select all records([People])\nDistinct values([People]Firm;aFirms)");
  EXPECT_EQ(Evaluate("Array size(aFirms)"), 3);
  EXPECT_EQ(Evaluate("aFirms{3}"), 3);
  Run("Declare string array(10;aNames;0)\nSelect all records([Firms])\n"
      "Distinct values([Firms]Name;aNames)\nname:=aNames{1}");
  EXPECT_EQ(TextOf(Variable("name")), "Avila");
  EXPECT_EQ(ErrorOf("vNumber:=1\nDistinct values([People]Firm;vNumber)"), 61);
  // One entry from the upper end of Avila, Oslo, Rio is Rio.
  Run("Scan index([Firms]Name;1;<)");
  EXPECT_EQ(NameOf("Firms"), "Rio");
  EXPECT_EQ(Evaluate("Records in selection([Firms])"), 1);
}

}  // namespace
}  // namespace zv
