/*
 * Runs commands on records as methods of the language and checks what they leave behind: the
 * selection, the current record, locks, transactions, OK and error numbers. Run executes
 * statements, Evaluate gives a value, Name the current firm, and ErrorOf the number of the error
 * that ended a method. State shows what this client holds of a table, and OtherClient acts as a
 * second user. The tests count on three firms, Rio, Avila and Oslo, in this order.
 */
#include "data/records/data_host.h"
#include "data/records/record_save.h"
#include "data/records/transaction.h"
#include "tests/lang/commands/record_commands_fixture.h"

namespace zv {
namespace {

using RecordCommandsTest = RecordCommandsFixture;

TEST_F(RecordCommandsTest, WalkThroughTheSelection) {
  Run("Select all records");
  EXPECT_EQ(Name(), "Rio");
  EXPECT_EQ(Evaluate("Records in selection"), 3);
  EXPECT_EQ(Evaluate("Selected record number"), 1);
  Run("Next record");
  EXPECT_EQ(Name(), "Avila");
  // Going beyond the last record is no error: the place becomes 4, one after the three records,
  // and none is loaded.
  Run("Last record([Firms])\nNext record");
  EXPECT_EQ(Evaluate("End of selection"), 1);
  EXPECT_EQ(Evaluate("Selected record number"), 4);
  EXPECT_EQ(Evaluate("Is record loaded"), 0);
  // The place before the first record is a separate state, from which the next one is the first
  // again.
  Run("First record\nPrevious record");
  EXPECT_EQ(Evaluate("Before selection"), 1);
  EXPECT_EQ(Evaluate("End of selection"), 0);
  Run("Next record");
  EXPECT_EQ(Name(), "Rio");
  // Only the current record stays in the selection, and it stays current.
  Run("Next record\nReduce to record");
  EXPECT_EQ(Evaluate("Records in selection"), 1);
  EXPECT_EQ(Name(), "Avila");
}

TEST_F(RecordCommandsTest, CreateSaveAndDelete) {
  // A new record enters the table when it is saved. It then is the whole selection, whatever was
  // selected before.
  Run("Create record\n[Firms]ID:=9\n[Firms]Name:=\"Lima\"");
  EXPECT_EQ(Evaluate("Is new record"), 1);
  EXPECT_EQ(Evaluate("Field modified([Firms]Name)"), 1);
  Run("Save record");
  EXPECT_EQ(Evaluate("Is new record"), 0);
  EXPECT_EQ(Evaluate("Records in selection"), 1);
  EXPECT_EQ(Evaluate("Records in table"), 4);

  Run("Duplicate record\n[Firms]ID:=10\nSave record");
  EXPECT_EQ(Evaluate("Records in table"), 5);
  EXPECT_EQ(Name(), "Lima");

  // Five records less the deleted duplicate make four. Deleting the selection then empties the
  // table.
  Run("Delete record\nSelect all records");
  EXPECT_EQ(Evaluate("Records in selection"), 4);
  Run("Delete selection");
  EXPECT_EQ(Evaluate("Records in table"), 0);
  EXPECT_TRUE(gReports.empty());
}

TEST_F(RecordCommandsTest, GiveEachNewRecordANumberOfItsOwn) {
  const char number[] = "[Firms]ID:=Sequence number([Firms])\n";
  const auto begin = std::string("Create record\n") + number;
  // Two new records exist at once. The first takes 4 and is put aside, the second takes the next
  // number and is saved. The first must come back with its 4.
  Run(begin + number + "Push record\n" + begin + number + "Save record\nPop record\n");
  EXPECT_EQ(Evaluate("[Firms]ID"), 4);
  Run("Save record\nSelect all records\nLast record");
  EXPECT_EQ(Evaluate("Records in selection([Firms])"), 5) << "both were saved";
  // Those that are given up leave their number to the next one.
  Run(begin + "given:=[Firms]ID\n" + begin);
  // The first record was given up by creating the second, so both got the same number.
  EXPECT_EQ(Evaluate("[Firms]ID-given"), 0);
  // A record put aside isn't given up, so its number stays taken and the duplicate needs another.
  Run("given:=[Firms]ID\nPush record\nDuplicate record\n" + std::string(number));
  EXPECT_NE(Evaluate("[Firms]ID-given"), 0);
}

TEST_F(RecordCommandsTest, ADuplicateLeavesTheOriginalToOthers) {
  OtherClient other;
  // The other client loads the first firm and sees whether this one holds it. It unloads the
  // record again, or it would hold the lock itself.
  const auto isHeld = [&] {
    bool isLocked = false;
    other.Do([&] {
      LoadRecord(0, kFirms);
      isLocked = State(kFirms).lockedByOther;
      UnloadCurrentRecord(kFirms);
    });
    return isLocked;
  };
  Run("Select all records");
  EXPECT_TRUE(isHeld());
  // The record in hand is now a new one, so nothing needs the lock on the original.
  Run("Duplicate record");
  EXPECT_FALSE(isHeld());
}

TEST_F(RecordCommandsTest, ACountedQueryLeavesTheLoopAroundItAlone) {
  // Destination 3 only counts, so the queries must not move the selection the loop walks through.
  // If one did, the limit of 9 steps would end the loop and the names would differ.
  Run(R"(Select all records
Next record
Set query destination(3;found)
steps:=0
names:=""
While (Not(End of selection)&(steps<9))
Query([Firms]Turnover;>;0)
names:=names+[Firms]Name+" "
steps:=steps+1
Next record
End while
)");
  EXPECT_EQ(Text("names"), "Avila Oslo ");
}

TEST_F(RecordCommandsTest, DropANewRecordWithoutDeleting) {
  // The record was never saved, so deleting it just drops it, and all three firms remain.
  Run("Select all records\nCreate record\nDelete record");
  EXPECT_EQ(Evaluate("Is record loaded"), 0);
  EXPECT_EQ(Evaluate("Records in table"), 3);
}

TEST_F(RecordCommandsTest, PutARecordAside) {
  // After Pop record the current record is Rio, while the selection still stands at Oslo. Reload
  // record must go by the record and not by that place.
  Run("Select all records\nPush record\nLast record");
  EXPECT_EQ(Name(), "Oslo");
  Run("Pop record");
  EXPECT_EQ(Name(), "Rio");
  Run("[Firms]Name:=\"typed\"\nReload record");
  EXPECT_EQ(Name(), "Rio") << "not the one at the selection's place";
  EXPECT_EQ(ErrorOf("Unload record\nPush record"), 42);
}

TEST_F(RecordCommandsTest, ReadOnlyTablesTakeNoLocks) {
  // The star means all tables. Read write changes Firms alone, and the lock is taken when a record
  // is loaded again.
  Run("Read only(*)");
  EXPECT_TRUE(State(kPeople).isReadOnly);
  Run("Select all records");
  EXPECT_TRUE(State(kFirms).withoutLock);
  Run("Read write([Firms])\nFirst record");
  EXPECT_FALSE(State(kFirms).withoutLock);
  EXPECT_TRUE(State(kPeople).isReadOnly);
}

TEST_F(RecordCommandsTest, TellThatARecordOfOthersIsNotSaved) {
  // The other client holds Rio, so saving it fails and clears OK. Avila is free, and saving it
  // sets OK again.
  OtherClient other;
  other.Do([] { LoadRecord(0, kFirms); });
  Run("Select all records\nOK:=1\n[Firms]Name:=\"x\"\nSave record");
  EXPECT_EQ(Number("OK"), 0);
  Run("Next record\n[Firms]Name:=\"x\"\nSave record");
  EXPECT_EQ(Number("OK"), 1);
}

TEST_F(RecordCommandsTest, SortByAFormulaWithTheMethodsParameters) {
  // Multiplied by -1 the numbers sort the other way round, so Oslo comes first only if the formula
  // sees the parameter $1 of the method around it.
  for (const int factor : {-1, 1}) {
    auto code = MakeCounted<MethodCode>();
    code->lines =
        Tokenize("Select all records\nOrder by formula([Firms];[Firms]ID*$1;>)\nfactor:=$1");
    // Slot 1 is $1, so two slots are needed for one parameter.
    OwnedValue slots[2];
    slots[1].type = kZvLongint;
    slots[1].longint = factor;
    StatementContext context;
    context.parameters = slots;
    // The method is run directly and not by Run, so the descriptor is pushed here and popped after
    // it.
    PushExpressionDescriptor();
    RunMethod(code, context);
    PopCodeDescriptor();
    EXPECT_EQ(PendingRuntimeError(), 0);
    // Sorting must not disturb the method's own parameter either.
    EXPECT_EQ(Number("factor"), factor);
    EXPECT_EQ(Name(), factor < 0 ? "Oslo" : "Rio");
  }
}

TEST_F(RecordCommandsTest, QueryByCriteria) {
  Run("Query([Firms];[Firms]Turnover;>;50)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Evaluate("Records in selection"), 2);
  EXPECT_EQ(Name(), "Rio");
  Run("Query selection([Firms]Name;=;\"O@\")");
  EXPECT_EQ(Evaluate("Records in selection"), 1);
  EXPECT_EQ(Name(), "Oslo");

  // With a star nothing is sent yet. Numbers and dates can be given as texts.
  Run("Query([Firms]ID;=;1;*)");
  EXPECT_EQ(Name(), "Oslo");
  // This adds to the criterion kept by the star: number 1, or a turnover below 50, which are two
  // firms.
  Run("Query(|;[Firms]Turnover;\"<\";\"50\")");
  EXPECT_EQ(Evaluate("Records in selection"), 2);
  // Naming just the table sends what the star has collected.
  Run("Query([Firms]ID;#;1;*)\nQuery([Firms])");
  EXPECT_EQ(Evaluate("Records in selection"), 2);
  // Without any criterion nobody has searched.
  Run("OK:=1\nQuery([Firms])");
  EXPECT_EQ(Evaluate("OK"), 0);
  EXPECT_EQ(Evaluate("Records in selection"), 2);
  // When only counting, -1 tells a query that never ran from one that found 0.
  Run("OK:=1\nSet query destination(3;found)\nQuery([Firms])\nSet query destination(0)");
  EXPECT_EQ(Number("found"), -1);
  EXPECT_EQ(Evaluate("OK"), 0);
  EXPECT_EQ(ErrorOf("Query([Firms]Since;=;5)"), 54);
  EXPECT_EQ(Evaluate("OK"), 0);
}

// Else they would find nearly all records. In a search of several fields the same text may be
// sought in each of them.
TEST_F(RecordCommandsTest, QueriesFindNothingBeyondATextThatIsNoValue) {
  // These have no such day, no year, or no number at all. The query fails, and the selection is
  // emptied so that nobody works on the wrong records.
  for (const char* condition : {"Since;>=;\"2/30/24\"", "Since;>=;\"3/5\"", "Since;#;\"today\"",
                                "Turnover;>=;\"much\"", "Turnover;\"<=\";\"much\""}) {
    EXPECT_EQ(ErrorOf("Query([Firms];[Firms]" + std::string(condition) + ")"), 54) << condition;
    EXPECT_EQ(Evaluate("Records in selection([Firms])"), 0) << condition;
  }
  // An empty text is a value, and so is a number with a unit behind it.
  for (const char* condition : {"Since;>=;\"\"", "Turnover;>=;\"\"", "Since;>=;\"01/01/1900\"",
                                "Turnover;>=;\"12 EUR\"", "Turnover;>=;\"0 EUR\""})
    EXPECT_EQ(ErrorOf("Query([Firms];[Firms]" + std::string(condition) + ")"), 0) << condition;
  // "Rio" is no turnover, but with an equals sign that just finds nothing in this field. The
  // second criterion still finds the name.
  Run("Query([Firms];[Firms]Turnover;=;\"Rio\";*)\nQuery([Firms];|;[Firms]Name;=;\"Rio\")");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_NE(Evaluate("Records in selection([Firms])"), 0);
}

// Values are compared as they are and not cut to the field's size. In 32 bits 4294967297 would
// become 1 and find Rio, and in 16 bits 40000 would become -25536.
TEST_F(RecordCommandsTest, QueriesCompareNumbersThatNoFieldHolds) {
  const struct {
    const char* condition;
    int found;
  } cases[] = {{"Size;>;40000", 0},        {"Size;<;40000", 3},    {"Size;>;\"40000\"", 0},
               {"ID;<;\"3000000000\"", 3}, {"ID;=;4294967297", 0}, {"ID;>;-3000000000", 3},
               {"ID;<;\"1e30\"", 3}};
  for (const auto& [condition, found] : cases) {
    Run("Query([Firms]" + std::string(condition) + ")");
    EXPECT_EQ(Evaluate("Records in selection"), found) << condition;
  }
}

TEST_F(RecordCommandsTest, CountWithoutTouchingTheSelection) {
  // The count goes into the variable, while the selection keeps its three records and its place at
  // Oslo.
  Run("Select all records\nLast record\nSet query destination(3;found)\n"
      "Query([Firms]Turnover;>;50)");
  EXPECT_EQ(Number("found"), 2);
  EXPECT_EQ(Evaluate("Records in selection"), 3);
  EXPECT_EQ(Name(), "Oslo");
  // Two firms match, but the limit stops at one. It still holds for the query by array below,
  // which has the numbers of all firms.
  Run("Set query destination(0)\nSet query limit(1)\nQuery([Firms]Turnover;>;50)");
  EXPECT_EQ(Evaluate("Records in selection"), 1);
  Run("Select all records\nFields to arrays([Firms]ID;ids)\nQuery by array([Firms]ID;ids)");
  EXPECT_EQ(Evaluate("Records in selection"), 1);
}

TEST_F(RecordCommandsTest, SearchIndexesOnly) {
  Run("Search by index([Firms]Name;=;\"Avila\")");
  EXPECT_EQ(Name(), "Avila");
  // The first criterion is a range from A to Z, which all three names lie in. The second takes its
  // value from the current record, Avila, before the selection changes.
  Run("Search by index([Firms]Name;\xB1;\"A\";\"Z\";[Firms]Name;=;[Firms]Name)");
  EXPECT_EQ(Evaluate("Records in selection"), 1);
  EXPECT_EQ(Name(), "Avila");
  // Turnover has no index, which gives 19. A number sought in a text field gives 18.
  EXPECT_EQ(ErrorOf("Search by index([Firms]Turnover;=;20)"), 19);
  EXPECT_EQ(ErrorOf("Search by index([Firms]Name;=;20)"), 18);
  EXPECT_EQ(Evaluate("OK"), 0);
  EXPECT_NE(ErrorOf("Search by index([Firms]Name;>;\"A\")"), 0) << "it can only look for values";
}

TEST_F(RecordCommandsTest, OrderByFields) {
  Run("Select all records\nOrder by([Firms]Turnover;<)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Name(), "Oslo");
  // With a star the criterion is only kept, so Oslo still is the first.
  Run("Order by([Firms]Since;>;*)");
  EXPECT_EQ(Name(), "Oslo");
  // By turnover alone Oslo would come first. It comes second, because the date kept before counts
  // more.
  Run("Last record\nOrder by([Firms]Turnover;<)\nNext record");
  EXPECT_EQ(Name(), "Oslo");
  Run("Next record");
  EXPECT_EQ(Name(), "Rio");
  static int editors;
  // Counts how often the sort editor is asked for. The host is reset below, so later tests don't
  // call this function.
  gDataHost.EditSortCriteria = [](int16_t) { ++editors; };
  EXPECT_EQ(ErrorOf("Order by([Firms]Notes)"), 10);
  EXPECT_EQ(Evaluate("OK"), 0);
  EXPECT_EQ(editors, 0) << "the error is enough";
  gDataHost = {};

  // From Z to A by name, Rio comes first. Turnover has no index to sort by, so the next try clears
  // OK.
  Run("Select all records\nOrder by index([Firms]Name;<)\na:=OK");
  EXPECT_EQ(Number("a"), 1);
  EXPECT_EQ(Name(), "Rio");
  Run("Order by index([Firms]Turnover)\na:=OK");
  EXPECT_EQ(Number("a"), 0);
}

TEST_F(RecordCommandsTest, RecordsChangeWithTheirSubrecords) {
  LoadRecord(0, kPeople);
  const TableDefinition people = GetTable(kPeople);
  // The subrecord is added and stored before the assignment, so that the change found below is the
  // one made in the subfield.
  AppendSubrecord(people, *State(kPeople).buffer, 4, NewRecordBuffer(people.Subtable(4)));
  ASSERT_TRUE(UpdateRecord(kPeople));
  EXPECT_EQ(ErrorOf("[People]Phones'Kind:=\"home\""), 0);
  EXPECT_TRUE(State(kPeople).isModified);
}

TEST_F(RecordCommandsTest, OrderByFormulas) {
  // By the last letter, which two names share, then by the number.
  Run("Select all records\n"
      "Order by formula([Firms];Subtext([Firms]Name;Length([Firms]Name));<;[Firms]ID;<)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Name(), "Oslo");
  Run("Next record");
  EXPECT_EQ(Name(), "Rio");
  Run("Next record");
  EXPECT_EQ(Name(), "Avila");
}

TEST_F(RecordCommandsTest, CancelAndValidateTransactions) {
  // Cancelling brings the deleted record back, so there are three again. After validating, the
  // table has two.
  Run("Start transaction\nSelect all records\nDelete record\na:=In transaction\n"
      "Cancel transaction");
  EXPECT_TRUE(Variable("a").boolean);
  EXPECT_EQ(Evaluate("In transaction"), 0);
  EXPECT_EQ(Evaluate("Records in table"), 3);
  Run("Start transaction\nSelect all records\nDelete record\nValidate transaction\na:=OK");
  EXPECT_EQ(Number("a"), 1);
  EXPECT_EQ(Evaluate("Records in table"), 2);
}

// What the next ones save would be in it.
TEST_F(RecordCommandsTest, MethodsThatAreEndedLeaveNoTransactionOfTheirs) {
  const std::string work =
      "Start transaction\nSelect all records\n[Firms]Name:=\"Half\"\nSave record\n";
  for (const char* end : {"a:=\"a\"+1\n", "Stop method\n"}) {
    // Both endings come before Validate transaction, so the method leaves its transaction open. It
    // must be cancelled for it, and Rio keeps its name.
    EXPECT_NE(ErrorOf(work + end + "Validate transaction"), 0);
    EXPECT_FALSE(gRecordHost.Current().inTransaction) << end;
    Run("Select all records");
    EXPECT_EQ(Name(), "Rio") << end;

    // Here the transaction was begun by a method that ended normally, so a later one that fails
    // must not end it.
    Run(work);
    EXPECT_NE(ErrorOf(end), 0);
    EXPECT_TRUE(gRecordHost.Current().inTransaction) << "that of an earlier method";
    Run("Cancel transaction");

    // This one is begun outside the language. The method's own Start transaction must not make it
    // the method's, or the form would lose it.
    EXPECT_TRUE(StartTransaction());
    EXPECT_NE(ErrorOf(work + end), 0);
    EXPECT_TRUE(gRecordHost.Current().inTransaction) << "that of a form";
    EXPECT_FALSE(gRecordHost.Current().isMethodTransaction) << "which ends it";
    CancelTransaction();
  }
}

// A new person for a firm, and the names of all who work there.
TEST_F(RecordCommandsTest, WorkTogetherInAMethod) {
  // The new person gets Rio's number, so the query finds Al with Ann and Bob. Sorting makes the
  // result independent of the order they were found in.
  Run(R"(Query([Firms]Name;=;"Rio")
Create record([People])
[People]ID:=77
[People]Firm:=[Firms]ID
[People]Name:="Al"
Save record([People])
Query([People];[People]Firm;=;[Firms]ID)
Declare text array(names;0)
While(Not(End of selection([People])))
If([People]Name#"")
Append to array(names;[People]Name)
End if
Next record([People])
End while
Sort arrays(names;>)
all:=Number to text(Array size(names))
For(i;1;Array size(names))
all:=all+" "+names{i}
End for)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Text("all"), "3 Al Ann Bob");
}

TEST_F(RecordCommandsTest, QueryByFormula) {
  // The formula must see the local variable of the method that runs it. Avila and Oslo have more
  // than three letters.
  Run("$least:=3\nQuery by formula([Firms];Length([Firms]Name)>$least)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Evaluate("Records in selection"), 2);
  EXPECT_EQ(Name(), "Avila");
  // The records found are loaded with locks again, as before the search.
  EXPECT_FALSE(State(kFirms).withoutLock);
  Run("$least:=50\nQuery selection by formula([Firms]Turnover>$least)\na:=OK");
  EXPECT_EQ(Evaluate("Records in selection"), 1);
  EXPECT_EQ(Name(), "Oslo");
  EXPECT_EQ(Number("a"), 1);

  // After one that fails nobody goes on with what was selected before.
  EXPECT_EQ(ErrorOf("Query by formula(names{2}{x}=1)"), 7);
  EXPECT_EQ(Evaluate("Records in selection"), 0);
}

TEST_F(RecordCommandsTest, NoFormulaIsTrueForDeletedRecords) {
  // A record that can't be read would have an empty firm name as well and make the formula true.
  // Cid is deleted, so only Dan may be found.
  Run("Query([People];[People]Name;=;\"Cid\")\nDelete selection([People])\n"
      "Query by formula([People];[Firms]Name=\"\")\nwho:=[People]Name");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Evaluate("Records in selection([People])"), 1);
  EXPECT_EQ(Text("who"), "Dan");
}

TEST_F(RecordCommandsTest, FormulasDontAskForDeletedRecords) {
  // Forty records are created and deleted to leave as many gaps in the table.
  Run(R"(For(i;1;40)
Create record([People])
[People]ID:=100+i
[People]Name:="Eve"
Save record([People])
End for
Query([People];[People]Name;=;"Eve")
Delete selection([People])
Query([People];[People]Name;=;"Cid"))");
  const uint64_t before = gLinkHost.Current().requestCount;
  // The result goes into a set, so the selection keeps its one record, Cid. Using the set then
  // selects all four.
  Run("Set query destination(1;\"found\")\nQuery by formula([People];Length([People]Name)=3)\n"
      "Set query destination(0)\nselected:=Records in selection([People])\n"
      "Use set(\"found\")");
  // A request for each deleted record would make at least 40.
  EXPECT_LT(gLinkHost.Current().requestCount - before, 40u);
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("selected"), 1);
  EXPECT_EQ(Evaluate("Records in selection([People])"), 4);
}

TEST_F(RecordCommandsTest, FormulasFindWhatATransactionHasCreated) {
  // The formula has to see the transaction's own state: Eve is there though not yet validated, and
  // Cid is gone. With Ann, Bob and Dan that makes four.
  Run(R"(Start transaction
Create record([People])
[People]ID:=100
[People]Name:="Eve"
Save record([People])
Query([People];[People]Name;=;"Cid")
Delete selection([People])
Query by formula([People];Length([People]Name)=3)
found:=Records in selection([People])
Last record([People])
who:=[People]Name
Cancel transaction)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("found"), 4);
  EXPECT_EQ(Text("who"), "Eve");
}

TEST_F(RecordCommandsTest, FindByFormulasInSubrecords) {
  Run("Select all records([People])\nNext record([People])");
  // Bob is the second person. He gets a subrecord directly in his buffer, which the assignment
  // below then fills.
  RecordBuffer& bob = *State(kPeople).buffer;
  AppendSubrecord(GetTable(kPeople), bob, 4, NewRecordBuffer(GetTable(kPeople).Subtable(4)));
  Run("[People]Phones'Kind:=\"home\"\nSave record([People])\n"
      "Query by formula([People];[People]Phones'Kind=\"home\")\nwho:=[People]Name");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Text("who"), "Bob");
  EXPECT_EQ(Evaluate("Subrecord count([People]Phones)"), 1);
  // A field without subrecords gives error 6 instead of a count of 0.
  EXPECT_EQ(ErrorOf("a:=Subrecord count([People]Name)"), 6);
  EXPECT_EQ(Evaluate("Records in selection([People])"), 1);
  // His only one is what the formula rules out.
  Run("Query by formula([People];([People]Name=\"Bob\") & ([People]Phones'Kind#\"home\"))");
  EXPECT_EQ(Evaluate("Records in selection([People])"), 0);
}

TEST_F(RecordCommandsTest, ApplyAFormulaToTheSelection) {
  Run("Select all records\nApply formula([Firms];[Firms]Turnover:=[Firms]Turnover*2)");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Evaluate("Records in selection"), 3);
  // Each changed record is saved, so a new query reads the doubled turnover, 6000 after 3000.
  Run("Query([Firms]Name;=;\"Oslo\")");
  EXPECT_EQ(Evaluate("[Firms]Turnover"), 6000);
  // Nobody would store these.
  EXPECT_EQ(ErrorOf("Select all records([People])\nApply formula([People];[Firms]Size:=1)"), 22);
  EXPECT_EQ(ErrorOf("Apply formula([People];[People]Phones'Kind:=\"home\")"), 62);
}

// Looking for a table in the first argument must not run a part of the formula.
TEST_F(RecordCommandsTest, ApplyAFormulaOnceToEachRecord) {
  Run("Select all records\ncount:=0\nApply formula(count:=count+1)");
  EXPECT_EQ(Number("count"), 3);
  // With nothing selected the formula doesn't run, so the faulty index in it causes no error.
  Run("Query([Firms]Name;=;\"Nowhere\")");
  EXPECT_EQ(ErrorOf("Apply formula(list{\"a\"+1}:=1)"), 0);
}

TEST_F(RecordCommandsTest, SeeEachRecordOnceWhileDeleting) {
  // Deleting as it goes must not shift the records that are still to come, or some would be left.
  Run("Select all records\nApply formula(Delete record)");
  EXPECT_EQ(Evaluate("Records in table"), 0);
}

TEST_F(RecordCommandsTest, GoOnBehindADeletedRecord) {
  // The deleted record keeps its place in the selection, so Next record goes to the one after it
  // and skips none.
  Run("Select all records\ncount:=0\nWhile(Not(End of selection))\nDelete record\ncount:=count+1\n"
      "Next record\nEnd while");
  EXPECT_EQ(Number("count"), 3);
  EXPECT_EQ(Evaluate("Records in table"), 0);
}

TEST_F(RecordCommandsTest, RefuseResultsWithoutARecord) {
  // The result is meant for a field, but no record is loaded to take it. That gives 42, as for
  // Push record.
  EXPECT_EQ(
      ErrorOf("Unload record\nText to clipboard(\"a\")\nGet from clipboard(\"TEXT\";[Firms]Notes)"),
      42);
  EXPECT_EQ(Evaluate("OK"), 0);
}

TEST_F(RecordCommandsTest, WantATable) {
  // Takes back the default table that the fixture has set, so commands without a table have none
  // to work on.
  CurrentTaskUser()->defaultTable = 0;
  EXPECT_EQ(ErrorOf("First record"), 5);
  EXPECT_EQ(ErrorOf("a:=Records in selection"), 5);
}

// The form in use would show or print something else.
TEST_F(RecordCommandsTest, ChooseNoFormThatIsMissing) {
  constexpr int kNoSuchForm = 82;
  EXPECT_EQ(ErrorOf("Output form([Firms];\"Lost\")"), kNoSuchForm);
  EXPECT_EQ(ErrorOf("Input form([Firms];\"Lost\")"), kNoSuchForm);
}

TEST_F(RecordCommandsTest, QueryEditorThatDoesNotOpenFindsNothing) {
  // The selection stays, but its first record is current afterwards and no longer the last.
  Run("Select all records\nLast record\nQuery editor([Firms])");
  EXPECT_EQ(Evaluate("OK"), 0);
  EXPECT_EQ(Evaluate("Records in selection"), 3);
  EXPECT_EQ(Name(), "Rio");
}

}  // namespace
}  // namespace zv
