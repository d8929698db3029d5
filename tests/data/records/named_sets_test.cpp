/*
 * Runs named sets, the user set of highlighted records and named selections against a table of
 * three firms, records 0, 1 and 2. A typical test fills a set from the selection or from record
 * numbers, makes it the selection again and reads the numbers back as text. The selection is state
 * of the table that these steps share, so tests narrow it before using a set, and refresh the
 * table counts before reading what the set selected. Several tests do this inside a transaction,
 * whose new records must leave the sets when it is cancelled.
 */
#include "data/records/named_sets.h"

#include <tuple>

#include "data/records/named_selections.h"
#include "data/records/query_run.h"
#include "data/records/record_save.h"
#include "data/records/transaction.h"
#include "platform/files/resources.h"
#include "tests/data/records/records_fixture.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

// Everything twice: with sets on the server, and with sets of the process.
class NamedSetsTest : public RecordsTest, public testing::WithParamInterface<const char*> {
 protected:
  // The program's resources are opened before the base class sets up, and a failure ends SetUp
  // there. Each test then begins with all three firms selected.
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    RecordsTest::SetUp();
    SelectAllRecords(kFirms);
  }

  // Puts the prefix of the case before the name, so "All" stays as it is for the server and
  // becomes "$All" for the process.
  std::string Name(const char* name) const { return std::string(GetParam()) + name; }
  void MakeSet(const char* name, std::vector<int32_t> records) const {
    EXPECT_EQ(RecordNumbersToSelectionOrSet(kFirms, Name(name), RecordNumberTarget::kSet, records),
              0);
  }
  // Gives the record numbers in the order of the selection, each followed by a space, as in "0 2
  // ". It goes by selectionCount, which must be up to date.
  static std::string Selected(int16_t table = kFirms) {
    std::string text;
    for (int32_t i = 0; i < State(table).selectionCount; ++i)
      text += std::to_string(*GetSelectedRecordNumber(i, table)) + " ";
    return text;
  }
  // Replaces the selection of kFirms by the set. Without the refresh, Selected would still loop
  // over the count from before.
  std::string Used(const char* name) const {
    const UsedSet used = UseNamedSet(Name(name));
    EXPECT_EQ(used.error, 0);
    RefreshTableCounts(kFirms);
    return Selected();
  }
  // An error counts as not being there, so a set that doesn't exist holds nothing.
  static bool Holds(const std::string& set, int32_t record) {
    bool isThere = false;
    return FindRecordInSet(set, record, isThere) == 0 && isThere;
  }
  // Leaves the new firm as the current record, which AddToNamedSet then takes. The number is read
  // after saving, since a new record has none of its own before.
  static int32_t SaveFirm(int32_t id) {
    LoadRecord(kNewRecord, kFirms);
    SetLongint(kFirms, 1, id);
    EXPECT_TRUE(SaveCurrentRecord(kFirms));
    return State(kFirms).record;
  }
};

// The first character of the prefix decides the name of the case: a terminating null gives Server,
// anything else Process.
INSTANTIATE_TEST_SUITE_P(Places, NamedSetsTest, testing::Values("", "$"),
                         [](const auto& info) { return *info.param ? "Process" : "Server"; });

TEST_P(NamedSetsTest, TakeTheSelectionAndGiveItBack) {
  EXPECT_EQ(CreateSetFromSelection(Name("All"), kFirms, 2), 0);
  EXPECT_EQ(CountRecordsInSet(Name("All")), 3);
  SelectOneRecord(kFirms, 1);
  // Created as "All" and found as "all": case makes no difference in names. The position given at
  // creation, 2, comes back with the set.
  const UsedSet used = UseNamedSet(Name("all"));
  EXPECT_EQ(used.error, 0);
  EXPECT_EQ(used.table, kFirms);
  EXPECT_EQ(used.position, 2);
  RefreshTableCounts(kFirms);
  EXPECT_EQ(Selected(), "0 1 2 ");

  EXPECT_EQ(ClearNamedSet(Name("All")), 0);
  // A set that was cleared counts 0 records, and using it gives table 0.
  EXPECT_EQ(CountRecordsInSet(Name("All")), 0);
  EXPECT_EQ(UseNamedSet(Name("All")).table, 0);
}

// Wherever they are, queries put what they find into them.
TEST_P(NamedSetsTest, TakeWhatQueriesFind) {
  ASSERT_TRUE(SetQueryDestination(
      {.kind = QueryDestination::kSet, .name = PStr<80>(Name("Found")), .variable = {}}));
  QueryCriterion named = CriterionOfField({2, kFirms, 0, {}}, kFirms);
  ASSERT_TRUE(ParseQueryValue("Oslo", kAlphaField, named));
  named.line.comparison = kIsEqual;
  // The one firm found, record 2, goes into the set, while the selection keeps its three records.
  // The destination holds until it is reset.
  EXPECT_EQ(RunQueryLines(kFirms, std::span(&named, 1), QueryRange::kWholeTable), 1);
  ResetQueryDestination();
  EXPECT_EQ(State(kFirms).selectionCount, 3);
  EXPECT_EQ(Used("Found"), "2 ");
}

TEST_P(NamedSetsTest, KeepWhatATransactionHasCreated) {
  ASSERT_TRUE(StartTransaction());
  EXPECT_EQ(CreateEmptySet(Name("New"), kFirms), 0);
  for (const int32_t id : {10, 11}) {
    SaveFirm(id);
    EXPECT_EQ(AddToNamedSet(Name("New"), kFirms, true), 0);
  }
  // Once validated, the set gives the new firms as 3 and 4, the numbers that follow the three
  // there were.
  ASSERT_TRUE(ValidateTransaction());
  EXPECT_EQ(Used("New"), "3 4 ");
}

TEST_P(NamedSetsTest, RecordsComeAndGo) {
  EXPECT_EQ(CreateEmptySet(Name("Some"), kFirms), 0);
  GotoRecordNumber(2, kFirms);
  EXPECT_EQ(AddToNamedSet(Name("Some"), kFirms, true), 0);
  EXPECT_TRUE(Holds(Name("Some"), 2));
  EXPECT_FALSE(Holds(Name("Some"), 1));
  EXPECT_FALSE(Holds(Name("None"), 1));
  // Record number -1 asks for the current record. It is found while that record is loaded, but no
  // longer after unloading, nor with position 99, past the end of the selection.
  State(kFirms).position = 0;
  EXPECT_TRUE(Holds(Name("Some"), -1)) << "the current record, wherever the selection is";
  UnloadCurrentRecord(kFirms);
  EXPECT_FALSE(Holds(Name("Some"), -1));
  State(kFirms).position = 99;
  EXPECT_FALSE(Holds(Name("Some"), -1));
  GotoRecordNumber(2, kFirms);
  // With false, the current record is taken out instead of added.
  EXPECT_EQ(AddToNamedSet(Name("Some"), kFirms, false), 0);
  EXPECT_EQ(CountRecordsInSet(Name("Some")), 0);
}

TEST_P(NamedSetsTest, Combine) {
  // The double 1 counts once, and -5 and 4000, which no firm has, are dropped. That leaves A with
  // 0 and 1, so with B the intersection is 1, the union 0, 1 and 2, and the difference 0.
  MakeSet("A", {0, 1, 1, -5, 4000});
  MakeSet("B", {1, 2});
  struct {
    SetOperation operation;
    const char* result;
  } const cases[] = {{SetOperation::kIntersection, "1 "},
                     {SetOperation::kUnion, "0 1 2 "},
                     {SetOperation::kDifference, "0 "}};
  for (const auto& [operation, result] : cases) {
    EXPECT_EQ(CombineSets(operation, Name("A"), Name("B"), Name("C")), 0);
    EXPECT_EQ(Used("C"), result);
  }
  // The result may replace one of the two sets it is made from.
  EXPECT_EQ(CombineSets(SetOperation::kUnion, Name("A"), Name("B"), Name("A")), 0);
  EXPECT_EQ(Used("A"), "0 1 2 ");
  EXPECT_EQ(CreateEmptySet(Name("People"), kPeople), 0);

  // Of what isn't there, or of another table, nothing comes that was there before.
  const std::pair<const char*, int16_t> wrong[] = {{"People", kSetsOfTwoTablesError},
                                                   {"None", kNoSuchSetError}};
  for (const auto& [second, error] : wrong) {
    // C gets a record before each failing call, so that a count of 0 shows it was emptied and not
    // just never filled.
    MakeSet("C", {2});
    EXPECT_EQ(CombineSets(SetOperation::kUnion, Name("A"), Name(second), Name("C")), error);
    EXPECT_EQ(CountRecordsInSet(Name("C")), 0) << second;
  }
}

TEST_P(NamedSetsTest, CopiesGoAnywhere) {
  MakeSet("A", {0, 2});
  // Both targets are tried from both places, so each case copies once within a place and once
  // across. A copy that fails empties its target, which held two records just before.
  for (const char* copy : {"$copy", "copy"}) {
    EXPECT_EQ(CopySet(Name("A"), copy), 0);
    EXPECT_EQ(CountRecordsInSet(copy), 2);
    EXPECT_TRUE(Holds(copy, 2));
    EXPECT_EQ(CopySet(Name("None"), copy), kNoSuchSetError);
    EXPECT_EQ(CountRecordsInSet(copy), 0);
  }
}

TEST_P(NamedSetsTest, HoldWhatATransactionCreates) {
  MakeSet("Kept", {1});
  ASSERT_TRUE(StartTransaction(false));
  const int32_t created = SaveFirm(90);
  // Until the transaction is validated, the new firm has a number from kFirstTransactionRecord on,
  // far from the stored ones. Cancelling removes it from the set and leaves record 1.
  ASSERT_GE(created, kFirstTransactionRecord);
  RefreshTableCounts(kFirms);
  EXPECT_EQ(AddToNamedSet(Name("Kept"), kFirms, true), 0);
  EXPECT_EQ(CountRecordsInSet(Name("Kept")), 2);
  EXPECT_TRUE(Holds(Name("Kept"), created));
  EXPECT_TRUE(Holds(Name("Kept"), 1));
  CancelTransaction();
  EXPECT_EQ(CountRecordsInSet(Name("Kept")), 1);
}

// Also when they are copied from one place to another, as after each search into a local set.
TEST_P(NamedSetsTest, TakeWhatATransactionHasCreatedAnywhere) {
  ASSERT_TRUE(StartTransaction(false));
  const int32_t created = SaveFirm(90);
  SelectAllRecords(kFirms);
  ASSERT_EQ(CreateSetFromSelection(Name("All"), kFirms, 0), 0);
  for (const char* copy : {"$copy", "copy"}) {
    EXPECT_EQ(CopySet(Name("All"), copy), 0);
    EXPECT_EQ(CountRecordsInSet(copy), 4);
    EXPECT_TRUE(Holds(copy, created));
    // Narrowed to one record first, so that the 4 afterwards can only come from the set: three
    // stored firms and the created one.
    SelectOneRecord(kFirms, 1);
    EXPECT_EQ(UseNamedSet(copy).error, 0);
    RefreshTableCounts(kFirms);
    EXPECT_EQ(State(kFirms).selectionCount, 4);
  }
  VUserSet highlighted(kFirms);
  EXPECT_TRUE(LoadNamedSetIntoUserSet(highlighted, Name("All")));
  EXPECT_EQ(highlighted.Count(), 4);
  CancelTransaction();
  // Sets of the process lose the created record too when the transaction is cancelled.
  EXPECT_EQ(CountRecordsInSet("$copy"), 3);
}

TEST_P(NamedSetsTest, AStoredSetReplacesWhatATransactionCreated) {
  ASSERT_TRUE(StartTransaction(false));
  SaveFirm(90);
  SelectAllRecords(kFirms);
  EXPECT_EQ(CreateSetFromSelection(Name("All"), kFirms, 0), 0);
  EXPECT_EQ(CountRecordsInSet(Name("All")), 4);
  NamedSet stored;
  EXPECT_EQ(GetNamedSet(Name("All"), stored), 0);
  // Storing replaces the whole set, including its record from the transaction. The count falls
  // from 4 to 3 while the transaction is still open, although the set was just read under the same
  // name.
  EXPECT_EQ(StoreNamedSet(stored), 0);
  EXPECT_EQ(CountRecordsInSet(Name("All")), 3);
  CancelTransaction();
}

TEST_P(NamedSetsTest, HighlightedRecordsAreASetToo) {
  VUserSet highlighted(kFirms);
  highlighted.Add(0);
  highlighted.Add(2);
  EXPECT_TRUE(SendSetToServer(highlighted, Name("Marked")));
  EXPECT_EQ(Used("Marked"), "0 2 ");
  VUserSet loaded(kFirms), ofOthers(kPeople);
  EXPECT_TRUE(LoadNamedSetIntoUserSet(loaded, Name("Marked")));
  EXPECT_EQ(loaded.Count(), 2);
  // A user set belongs to one table and refuses a named set of another.
  EXPECT_FALSE(LoadNamedSetIntoUserSet(ofOthers, Name("Marked")));
  loaded.Remove(0);
  std::ignore = SendUserSetAsSelection(loaded);
  EXPECT_EQ(Selected(), "2 ");
}

class UserSetTest : public RecordsTest {};

TEST_F(UserSetTest, CountsAndFindsItsRecords) {
  VUserSet set(kFirms);
  const int32_t changes = set.ChangeCount();
  EXPECT_TRUE(set.Add(300));
  EXPECT_TRUE(set.Add(0));
  EXPECT_FALSE(set.Add(-1)) << "a row without a record";
  EXPECT_TRUE(set.Add(kFirstTransactionRecord + 5));
  EXPECT_NE(set.ChangeCount(), changes);
  // Add accepts the transaction's record, and Contains finds it, but Count and FirstMember pass
  // over it until a transaction is open. So 300 and 0 make 2, and nothing is found from 301 on.
  EXPECT_EQ(set.Count(), 2) << "no transaction is open";
  EXPECT_FALSE(set.Contains(5));
  EXPECT_TRUE(set.Contains(kFirstTransactionRecord + 5));
  EXPECT_EQ(set.FirstMember(1, true), 300);
  EXPECT_EQ(set.FirstMember(301, true), -1);
  // Only the flag is set; no transaction is started on the server. The members are now 0 and the
  // transaction's record, which counts, and which FirstMember gives only if its second argument is
  // true.
  gRecordHost.Current().inTransaction = true;
  set.Remove(300);
  EXPECT_EQ(set.Count(), 2);
  EXPECT_EQ(set.FirstMember(1, true), kFirstTransactionRecord + 5);
  EXPECT_EQ(set.FirstMember(1, false), -1);
  gRecordHost.Current().inTransaction = false;
  set.Clear();
  EXPECT_EQ(set.Count(), 0);
}

TEST_F(UserSetTest, TakesARangeOfTheSelection) {
  SelectAllRecords(kFirms);
  VUserSet set(kFirms);
  // Of the selected 0, 1 and 2, the first is left out.
  set.LoadRange(1, 2);
  EXPECT_EQ(set.Count(), 2);
  EXPECT_TRUE(set.Contains(1) && set.Contains(2));
}

TEST_F(UserSetTest, KeepsWhatIsSelected) {
  ASSERT_TRUE(StartTransaction());
  LoadRecord(kNewRecord, kFirms);
  SetLongint(kFirms, 1, 90);
  ASSERT_TRUE(SaveCurrentRecord(kFirms));
  const int32_t created = State(kFirms).record;
  VUserSet set(kFirms);
  for (const int32_t record : {0, 2, created}) set.Add(record);
  SelectAllRecords(kFirms);
  const int32_t changes = set.ChangeCount();
  // KeepSelected drops the members that aren't selected. Here all of them are, so the change count
  // must stay as it is.
  EXPECT_EQ(KeepSelected(set), 0);
  EXPECT_EQ(set.ChangeCount(), changes) << "lists would draw again";
  // The first round reduces 0, 2 and the created record to 2. The second adds the created one to
  // that 2 and keeps it alone, so records of the transaction are matched like stored ones.
  for (const int32_t record : {2, created}) {
    SelectOneRecord(kFirms, record);
    set.Add(record);
    EXPECT_EQ(KeepSelected(set), 0);
    EXPECT_EQ(set.Count(), 1);
    EXPECT_TRUE(set.Contains(record));
  }
}

class NamedSelectionsTest : public RecordsTest {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    RecordsTest::SetUp();
  }
  // Without a name, the numbers of the current selection. If they can't be had, -99, which is no
  // record number, makes the comparison fail instead of reading an empty optional.
  static std::vector<int32_t> Numbers(PView name = {}) {
    return GetSelectionRecordNumbers(kFirms, name).value_or(std::vector<int32_t>{-99});
  }
  static void Select(std::vector<int32_t> records) {
    EXPECT_EQ(RecordNumbersToSelectionOrSet(kFirms, {}, RecordNumberTarget::kSelection, records),
              0);
  }
};

TEST_F(NamedSelectionsTest, KeepTheirOrderAndTheCurrentRecord) {
  Select({2, 0, 1});
  EXPECT_EQ(Numbers(), (std::vector<int32_t>{2, 0, 1}));
  // Position 1 in 2, 0, 1 is record 0. Using the copy brings back the position and makes that
  // record current again.
  State(kFirms).position = 1;
  EXPECT_EQ(CopyNamedSelection("Mine", kFirms), 0);
  Select({1});
  EXPECT_EQ(Numbers("Mine"), (std::vector<int32_t>{2, 0, 1}));
  EXPECT_EQ(UseNamedSelection("Mine"), kFirms);
  EXPECT_EQ(State(kFirms).position, 1);
  EXPECT_EQ(State(kFirms).record, 0);
  EXPECT_EQ(Numbers(), (std::vector<int32_t>{2, 0, 1}));

  // Who has left the name empty doesn't change what the current one is.
  EXPECT_EQ(CopyNamedSelection({}, kFirms), 0);
  Select({1});
  EXPECT_EQ(Numbers(), (std::vector<int32_t>{1}));

  // Cutting stores the selection under the name and leaves the table with nothing selected.
  EXPECT_EQ(CutNamedSelection("Other", kFirms), 0);
  EXPECT_EQ(State(kFirms).selectionCount, 0);
  EXPECT_EQ(ClearNamedSelection("Other"), 0);
}

TEST_F(NamedSelectionsTest, UnknownOnesAreReported) {
  gLanguageHost.ReportError = [](int16_t message, int16_t code) {
    gReports.emplace_back(message, code);
  };
  // The result is normally the table's number; -1 says that no selection has the name, and the
  // error is reported once.
  EXPECT_EQ(UseNamedSelection("Other"), -1);
  EXPECT_EQ(gReports.size(), 1u);
}

TEST_F(NamedSelectionsTest, LeaveOutWhatWasDeletedMeanwhile) {
  Select({2, 0, 1});
  // Position 2 is record 1. With record 0 deleted, the selection shrinks to 2, 1 and that record
  // moves to position 1, so the current record has to be followed by its number and not by its
  // position.
  State(kFirms).position = 2;
  EXPECT_EQ(CopyNamedSelection("Mine", kFirms), 0);
  EXPECT_TRUE(DeleteRecordOnServer(kFirms, 0, false));
  EXPECT_EQ(UseNamedSelection("Mine"), kFirms);
  EXPECT_EQ(Numbers(), (std::vector<int32_t>{2, 1}));
  EXPECT_EQ(State(kFirms).record, 1) << "the one that was current";
}

TEST_F(NamedSelectionsTest, AreSetAsideByNumber) {
  Select({1, 2});
  const int32_t first = SaveSelectionAsTemporary(kFirms);
  Select({0});
  // Each selection set aside gets the next number. The first one is restored after the second was
  // saved, which shows that they don't overwrite each other.
  EXPECT_EQ(SaveSelectionAsTemporary(kFirms), first + 1);
  RestoreTemporarySelection(first, kFirms);
  EXPECT_EQ(Numbers(), (std::vector<int32_t>{1, 2}));
}

}  // namespace
}  // namespace zv
