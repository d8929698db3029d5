/*
 * Checks the exchange between arrays and the records of a selection in both directions, and the
 * column reader that visits the records in place. An ACVCritArray gets one entry per field;
 * SelectionToArrays then fills the entries and ArraysToSelection writes them to the records. Most
 * of the tests are about copies that are in hand meanwhile: the current record, pushed ones, those
 * a form has set aside and those left changed. Such a copy must take over what was written and
 * keep what was typed. If the transaction is cancelled, it must lose just the written part.
 */
#include "data/records/selection_arrays.h"

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/record_save.h"
#include "data/records/related_records.h"
#include "data/records/selection_columns.h"
#include "data/records/selection_moves.h"
#include "data/records/transaction.h"
#include "lang/values/array_value.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

// Each test starts with the three firms selected: record 0 is Rio with key 1, record 1 is Avila
// with key 2 and record 2 is Oslo with key 3.
class SelectionArraysTest : public RecordsTest {
 protected:
  void SetUp() override {
    RecordsTest::SetUp();
    SelectAllRecords(kFirms);
  }

  static OwnedValue Texts(std::initializer_list<const char*> texts) {
    OwnedValue array;
    InitTextArrayValue(array);
    for (const char* text : texts) AppendTextArrayElement(array, text);
    return array;
  }
  static OwnedValue Numbers(std::initializer_list<int32_t> numbers) {
    OwnedValue array;
    InitLongintArrayValue(array);
    for (const int32_t number : numbers) AppendArrayElement(array, number);
    return array;
  }
  // Joins the elements, with a space behind each one, the last included. Array elements count from
  // 1. One without text is shown as a number, which is how the numeric arrays get printed.
  static std::string Shown(const TypedValue* array) {
    if (!array) return "none";
    std::string text;
    for (int32_t i = 1; i <= GetArraySize(*array); ++i) {
      const std::string_view element = ArrayElementText(*array, i);
      text += (element.empty() ? std::to_string(GetArrayElementAsLong(*array, i))
                               : std::string(element)) +
              " ";
    }
    return text;
  }
};

TEST_F(SelectionArraysTest, FieldsOfTheSelectionAndOfRelatedRecords) {
  ACVCritArray firms(kFirms);
  // Table 0 stands for the table of the ACVCritArray itself. The old array is replaced as a whole,
  // so nothing of "old" remains.
  firms.AddValueEntry(Texts({"old"}), 0, 2);
  firms.AddValueEntry({}, kFirms, 1);  // as the field is
  const int32_t current = State(kFirms).record;
  // The range is given by first and last position, both included and counted from 0. An end far
  // behind the selection is cut to its last record, while 1 to 1 below gives a single one.
  EXPECT_EQ(firms.SelectionToArrays(0, 2'000'000'000), 3);
  EXPECT_EQ(Shown(firms.GetEntryValue(0)), "Rio Avila Oslo ");
  EXPECT_EQ(Shown(firms.GetEntryValue(1)), "1 2 3 ");
  EXPECT_EQ(State(kFirms).record, current);
  EXPECT_EQ(firms.SelectionToArrays(1, 1), 1);
  EXPECT_EQ(Shown(firms.GetEntryValue(0)), "Avila ");

  SelectAllRecords(kPeople);
  ACVCritArray people(kPeople);
  people.AddValueEntry({}, 0, 3);
  people.AddValueEntry({}, kFirms, 2);
  EXPECT_EQ(people.SelectionToArrays(0, 2), 3);
  // The firm's name is read through the relation of each person: Ann and Bob lead to Rio and Cid
  // to Oslo. Dan, at position 3, is outside the range.
  EXPECT_EQ(Shown(people.GetEntryValue(1)), "Rio Rio Oslo ");
}

TEST_F(SelectionArraysTest, WhatIsBeingEnteredStaysAndWhatIsGoneIsLeftOut) {
  OtherClient other;
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "typed");
  other.Do([] { EXPECT_TRUE(DeleteRecordOnServer(kFirms, 1, false)); });
  ACVCritArray firms(kFirms);
  firms.AddValueEntry({}, 0, 2);
  // Reading finds that record 1 is gone, leaves it out of the arrays and also takes it out of the
  // selection, so that elements and positions still agree.
  EXPECT_EQ(firms.SelectionToArrays(0, 10), 2);
  // The arrays get the stored name, not the "typed" one that is still unsaved in the buffer.
  EXPECT_EQ(Shown(firms.GetEntryValue(0)), "Rio Oslo ");
  EXPECT_EQ(Text(kFirms, 2), "typed");
  EXPECT_EQ(State(kFirms).selectionCount, 2);
  EXPECT_EQ(GetSelectedRecordNumber(1, kFirms), 2) << "the second element is the second record";
}

// A method that walks through the selection leaves none out.
TEST_F(SelectionArraysTest, TheNextRecordIsTheSameWhenOthersHaveDeletedOneBefore) {
  SelectAllRecords(kPeople);
  OtherClient other;
  const auto deleteOne = [&](void (*work)()) {
    // Our own hold on the record has to go first, as the other client may be about to delete this
    // very one.
    UnloadCurrentRecord(kPeople);
    other.Do(work);
    ACVCritArray people(kPeople);
    people.AddValueEntry({}, 0, 3);
    people.SelectionToArrays(0, 10);
  };
  MoveToPosition(State(kPeople), 1);
  deleteOne([] { EXPECT_TRUE(DeleteRecordOnServer(kPeople, 0, false)); });
  // Bob was at position 1. With Ann gone before him he is at 0, and the position follows him.
  EXPECT_EQ(State(kPeople).position, 0);
  MoveToPosition(State(kPeople), 1);
  ASSERT_EQ(State(kPeople).record, 2);
  deleteOne([] { EXPECT_TRUE(DeleteRecordOnServer(kPeople, 2, false)); });
  // The selection was 1, 2, 3 with the position on record 2. Once that is deleted the position
  // steps back, so that adding 1 leads to record 3 instead of past it.
  EXPECT_EQ(GetSelectedRecordNumber(State(kPeople).position + 1, kPeople), 3);
}

TEST_F(SelectionArraysTest, ColumnsKeepThePlacesOfWhatIsGone) {
  OtherClient other;
  other.Do([] { EXPECT_TRUE(DeleteRecordOnServer(kFirms, 1, false)); });
  SelectionColumns columns(State(kFirms), {{kFirms, 2}, {kFirms, 2}});
  std::string names;
  for (int32_t position = 0; position < 3; ++position) {
    // Unlike SelectionToArrays, the columns keep a deleted record's position. MakeCurrent still
    // succeeds, and isLoaded tells that nothing is there.
    ASSERT_TRUE(columns.MakeCurrent(position, position));
    names += State(kFirms).isLoaded ? Text(kFirms, 2) + " " : "- ";
  }
  EXPECT_EQ(names, "Rio - Oslo ");
}

// The records that relations lead to stand beside each record; those of the process are back then.
TEST_F(SelectionArraysTest, ColumnsOfRelatedRecords) {
  SelectAllRecords(kPeople);
  LoadRecord(1, kFirms);
  const std::vector<TableField> fields = {{kPeople, 3}, {kFirms, 2}};
  EXPECT_TRUE(SelectionColumns::CanRead(kPeople, fields));
  EXPECT_FALSE(SelectionColumns::CanRead(kFirms, fields)) << "one firm has many people";
  std::string names;
  {
    // While this object exists it replaces the current records of both tables. The end of the
    // block brings back firm 1, which is checked below.
    SelectionColumns columns(State(kPeople), fields);
    for (int32_t position = 0; position < 4; ++position) {
      ASSERT_TRUE(columns.MakeCurrent(position, position));
      names += Text(kPeople, 3) + " " + Text(kFirms, 2) + ", ";
    }
  }
  // Dan has no firm. His column must be empty and not repeat Oslo from the row before.
  EXPECT_EQ(names, "Ann Rio, Bob Rio, Cid Oslo, Dan , ");
  EXPECT_EQ(Text(kFirms, 2), "Avila");
  EXPECT_FALSE(State(kFirms).withoutLock);
}

TEST_F(SelectionArraysTest, TheCurrentRecordHasWhatWasWritten) {
  LoadRecord(1, kFirms);
  ACVCritArray firms(kFirms);
  firms.AddValueEntry(Texts({"A", "B", "C"}), 0, 2);
  EXPECT_TRUE(firms.ArraysToSelection(true));
  // The buffer in hand takes over the new name. Otherwise the save below, meant for field 1, could
  // put "Avila" back.
  EXPECT_EQ(Text(kFirms, 2), "B");
  SetLongint(kFirms, 1, 22);
  EXPECT_TRUE(UpdateRecord(kFirms));
  LoadRecord(1, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "B");
  // Once it is released it stays so: nobody else is taken for its holder.
  ReleaseCurrentLock(kFirms);
  ACVCritArray next(kFirms);
  next.AddValueEntry(Texts({"D", "E", "F"}), 0, 2);
  EXPECT_TRUE(next.ArraysToSelection(true));
  EXPECT_EQ(Text(kFirms, 2), "E");
  // The record can still be changed and saved here, although its lock was released before the
  // arrays were written.
  EXPECT_TRUE(IsOurs(State(kFirms)));
  SetLongint(kFirms, 1, 23);
  EXPECT_TRUE(UpdateRecord(kFirms));
}

// The methods of its form work on others meanwhile.
TEST_F(SelectionArraysTest, ARecordSetAsideHasWhatWasWritten) {
  TableSet tables;
  tables.Add(kFirms);
  LoadRecord(1, kFirms);
  {
    // Puts the form's record back at the end of the block. Until then the table is free for other
    // records, such as record 0 below.
    const EnteredRecords form(tables);
    SetAlpha(kFirms, 2, "typed");
    LoadRecord(0, kFirms);
    ACVCritArray firms(kFirms);
    firms.AddValueEntry(Numbers({21, 22, 23}), 0, 1);
    EXPECT_TRUE(firms.ArraysToSelection(true));
    EXPECT_EQ(State(kFirms).record, 0);
  }
  EXPECT_EQ(Text(kFirms, 2), "typed");
  // Both changes meet in the restored record: the name typed in the form and the number 22, the
  // second element, written while it was set aside.
  EXPECT_EQ(Text(kFirms, 1), "22");
}

TEST_F(SelectionArraysTest, APushedRecordHasWhatWasWritten) {
  for (const bool isChanged : {false, true}) {
    LoadRecord(1, kFirms);
    if (isChanged) SetAlpha(kFirms, 2, "typed");
    ASSERT_TRUE(PushCurrentRecord(kFirms));
    ACVCritArray firms(kFirms);
    firms.AddValueEntry(Numbers({21, 22, 23}), 0, 1);
    // Record 1 is on the stack now and not current, yet it must get 22 as well. A changed copy
    // can't simply be read again, as that would lose the typed name.
    EXPECT_TRUE(firms.ArraysToSelection(true));
    PopCurrentRecord(kFirms);
    EXPECT_EQ(Text(kFirms, 1), "22");
    EXPECT_EQ(Text(kFirms, 2), isChanged ? "typed" : "Avila");
  }
}

TEST_F(SelectionArraysTest, ACancelledTransactionTakesBackWhatWasWritten) {
  for (const bool isChanged : {false, true}) {
    LoadRecord(1, kFirms);
    if (isChanged) SetAlpha(kFirms, 2, "typed");
    ASSERT_TRUE(PushCurrentRecord(kFirms));
    LoadRecord(0, kFirms);
    ASSERT_TRUE(StartTransaction());
    ACVCritArray firms(kFirms);
    firms.AddValueEntry(Numbers({21, 22, 23}), 0, 1);
    EXPECT_TRUE(firms.ArraysToSelection(true));
    EXPECT_EQ(Text(kFirms, 1), "21");
    CancelTransaction();
    // Cancelling must reach both copies: the current record goes from 21 back to 1, and the pushed
    // one from 22 back to 2. A name typed before the transaction began isn't part of it and stays.
    EXPECT_EQ(Text(kFirms, 1), "1");
    PopCurrentRecord(kFirms);
    EXPECT_EQ(Text(kFirms, 1), "2");
    EXPECT_EQ(Text(kFirms, 2), isChanged ? "typed" : "Avila");
  }
}

// They weren't in hand when it was written.
TEST_F(SelectionArraysTest, ACancelledTransactionTakesBackWhatWasReadSince) {
  LoadRecord(0, kFirms);
  ASSERT_TRUE(StartTransaction());
  ACVCritArray firms(kFirms);
  firms.AddValueEntry(Numbers({21, 22, 23}), 0, 1);
  EXPECT_TRUE(firms.ArraysToSelection(true));
  LoadRecord(1, kFirms);
  // The record is read after the write and so brings 22 from the server. Nothing in its buffer was
  // replaced, yet the cancellation has to undo it.
  EXPECT_EQ(Text(kFirms, 1), "22");
  ASSERT_TRUE(PushCurrentRecord(kFirms));
  LoadRecord(2, kFirms);
  SetAlpha(kFirms, 2, "typed");
  CancelTransaction();
  // Record 2 was read with 23 and then changed. Its number goes back to 3 while the typed name
  // stays.
  EXPECT_EQ(Text(kFirms, 1), "3");
  EXPECT_EQ(Text(kFirms, 2), "typed");
  PopCurrentRecord(kFirms);
  EXPECT_EQ(Text(kFirms, 1), "2");
}

TEST_F(SelectionArraysTest, ACancelledTransactionLeavesWhatWasSetAfterwards) {
  for (const bool isChangedBefore : {false, true}) {
    LoadRecord(0, kFirms);
    const std::string text = Text(kFirms, 5);
    // In the second pass the field has an unsaved value before the arrays overwrite it. The 50 set
    // later must win in both passes.
    if (isChangedBefore) SetLongint(kFirms, 1, 4);
    ASSERT_TRUE(StartTransaction());
    ACVCritArray firms(kFirms);
    firms.AddValueEntry(Numbers({21, 22, 23}), 0, 1);
    firms.AddValueEntry(Texts({"one", "two", "three"}), 0, 5);
    EXPECT_TRUE(firms.ArraysToSelection(true));
    SetLongint(kFirms, 1, 50);
    CancelTransaction();
    // Saving and loading again shows what the server has: the 50 set by hand, and in field 5 the
    // text from before the transaction.
    EXPECT_TRUE(UpdateRecord(kFirms));
    LoadRecord(0, kFirms);
    EXPECT_EQ(Text(kFirms, 1), "50");
    EXPECT_EQ(Text(kFirms, 5), text);
  }
}

// The user is told, and may try to save it.
TEST_F(SelectionArraysTest, ARecordSetAsideStaysWhenItCantBeRead) {
  TableSet tables;
  tables.Add(kFirms);
  LoadRecord(1, kFirms);
  {
    const EnteredRecords form(tables);
    SetAlpha(kFirms, 2, "typed");
    LoadRecord(0, kFirms);
    fServer.Refuse("2 -10605");
    ACVCritArray firms(kFirms);
    firms.AddValueEntry(Numbers({21, 22, 23}), 0, 1);
    // Writing the arrays itself succeeds. The trouble with the record set aside shows in gReports,
    // not in the result.
    EXPECT_TRUE(firms.ArraysToSelection(true));
    EXPECT_FALSE(gReports.empty());
    fServer.Refuse("");
  }
  EXPECT_EQ(Text(kFirms, 2), "typed");
  // The typed name would be of no use without the lock, since the record could no longer be saved.
  EXPECT_TRUE(IsOurs(State(kFirms)));
}

// The form stores them with its own one.
TEST_F(SelectionArraysTest, RecordsLeftChangedHaveWhatWasWrittenUnlessTheyAreDeleted) {
  LoadRecord(1, kFirms);
  SetAlpha(kFirms, 2, "typed");
  // Puts the unsaved record into leftChanged, from where loading record 1 again takes it, with the
  // typed name and the written number.
  KeepChangedRecord(State(kFirms));
  SelectAllRecords(kFirms);
  ACVCritArray firms(kFirms);
  firms.AddValueEntry(Numbers({21, 22, 23}), 0, 1);
  EXPECT_TRUE(firms.ArraysToSelection(true));
  LoadRecord(1, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "typed");
  EXPECT_EQ(Text(kFirms, 1), "22");

  KeepChangedRecord(State(kFirms));
  SelectAllRecords(kFirms);
  DeleteSelection(State(kFirms));
  EXPECT_TRUE(gRecordHost.Current().leftChanged.empty()) << "nobody could store it";
}

TEST_F(SelectionArraysTest, TheRecordOfAFormIsThereBehindItsMethodsUnlessTheyDeleteIt) {
  TableSet tables;
  tables.Add(kFirms);
  LoadRecord(1, kFirms);
  {
    const EnteredRecords form(tables);
    // Takes the form's record out of hand without deleting it, so the end of the block can bring
    // it back. In the second block the record itself is deleted, and there is nothing to bring
    // back.
    SelectNoneAnywhere();
    EXPECT_FALSE(State(kFirms).isLoaded);
  }
  EXPECT_EQ(State(kFirms).record, 1);
  {
    const EnteredRecords form(tables);
    SetAlpha(kFirms, 2, "typed");
    SelectAllRecords(kFirms);
    DeleteSelection(State(kFirms));
  }
  EXPECT_FALSE(State(kFirms).isLoaded);
}

TEST_F(SelectionArraysTest, VariablesAreFilled) {
  // Static, as the two lambdas capture nothing. Reading hands out a copy so that the variable
  // keeps its own value.
  static OwnedValue variable;
  variable = Texts({"before"});
  gLanguageHost.GetVariable = [](const VariableRef&) { return OwnedValue::CopyOf(variable); };
  gLanguageHost.SetVariable = [](const VariableRef&, OwnedValue value) {
    variable = std::move(value);
  };
  ACVCritArray firms(kFirms);
  firms.AddVariableEntry({.name = "aNames"}, 0, 2);
  EXPECT_EQ(firms.SelectionToArrays(0, 10), 3);
  EXPECT_EQ(Shown(&variable), "Rio Avila Oslo ");

  ACVCritArray wrong(kFirms);
  wrong.AddValueEntry({}, 77, 1);
  // An entry for a table that doesn't exist gives 0 records and sets the database error, but
  // nothing is reported to the user.
  EXPECT_EQ(wrong.SelectionToArrays(0, 10), 0);
  EXPECT_EQ(gReports.size(), 0u);
  EXPECT_NE(DatabaseErrorValue(), 0);
  // The variable and the host both outlive the test, so they are cleared for the tests that
  // follow.
  variable = {};
  gLanguageHost = {};
}

TEST_F(SelectionArraysTest, ArraysChangeRecordsAndMakeNewOnes) {
  ACVCritArray firms(kFirms);
  // Three records are selected, so the first three elements change them and the fourth makes a new
  // one, which joins the selection.
  firms.AddValueEntry(Numbers({11, 12, 13, 14}), 0, 1);
  firms.AddValueEntry(Texts({"A", "B", "C", "D"}), 0, 2);
  EXPECT_TRUE(firms.ArraysToSelection(true));
  EXPECT_EQ(State(kFirms).selectionCount, 4);
  LoadRecord(GetSelectedRecordNumber(3, kFirms), kFirms);
  EXPECT_EQ(Text(kFirms, 2), "D");
  LoadRecord(1, kFirms);
  EXPECT_EQ(Text(kFirms, 1), "12");

  firms.AddValueEntry({}, 0, 3);
  // One entry without an array is enough for the whole call to fail.
  EXPECT_FALSE(firms.ArraysToSelection(true)) << "not all are arrays";
}

TEST_F(SelectionArraysTest, RightsOfTheUser) {
  // The user now belongs to no group, so writing is refused and the database error gives the
  // reason.
  gUserHost.BelongsToGroup = [](int16_t) { return false; };
  ACVCritArray firms(kFirms);
  firms.AddValueEntry(Numbers({11}), 0, 1);
  EXPECT_FALSE(firms.ArraysToSelection(true));
  EXPECT_EQ(DatabaseErrorValue(), kAccessRefusedError);
  gUserHost = {};
}

}  // namespace
}  // namespace zv
