/*
 * Runs transactions on the firms table and checks what each way of ending them leaves behind.
 * StartTransaction opens one, records saved in it get provisional numbers, and then
 * ValidateTransaction makes them real or CancelTransaction takes them back. ValidateTransaction
 * also cancels when the host marks the transaction as failing, when the server refuses it or when
 * the server is gone, and reports that in ProcessOK and DatabaseErrorValue. The tests count on
 * three stored firms, numbered 0 to 2, the first of them named Rio. What the current record,
 * pushed records and records set aside by a form hold afterwards is checked too.
 */
#include "data/records/transaction.h"

#include "data/records/entered_record.h"
#include "data/records/record_save.h"
#include "data/records/user_set.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

class TransactionTest : public RecordsTest {
 protected:
  // The new firm stays the current record, so a test can look at its State right after the call.
  static void CreateFirm(int32_t id, PView name) {
    LoadRecord(kNewRecord, kFirms);
    SetLongint(kFirms, 1, id);
    SetAlpha(kFirms, 2, name);
    EXPECT_TRUE(SaveCurrentRecord(kFirms));
  }
  // Static, so that lambdas without captures can call it for another client. It replaces the
  // selection of whoever calls it.
  static int32_t CountFirms() {
    SelectAllRecords(kFirms);
    return State(kFirms).selectionCount;
  }
};

TEST_F(TransactionTest, OthersSeeItWhenItIsValidated) {
  OtherClient other;
  ASSERT_TRUE(StartTransaction());
  CreateFirm(4, "Bergen");
  EXPECT_EQ(State(kFirms).record, kFirstTransactionRecord);
  EXPECT_EQ(State(kFirms).transactionRecordCount, 1);
  other.Do([] { EXPECT_EQ(CountFirms(), 3); });

  // Neither outcome may be there beforehand, or the 1 below would prove nothing.
  ProcessOK() = 0;
  EXPECT_TRUE(ValidateTransaction());
  EXPECT_EQ(ProcessOK(), 1);
  EXPECT_EQ(DatabaseErrorValue(), 0);
  // Records 0 to 2 are taken, so the provisional number becomes 3.
  EXPECT_EQ(State(kFirms).record, 3);
  EXPECT_EQ(State(kFirms).transactionRecordCount, 0);
  EXPECT_FALSE(gRecordHost.Current().inTransaction);
  other.Do([] { EXPECT_EQ(CountFirms(), 4); });
}

TEST_F(TransactionTest, NothingStaysWhenItIsCancelled) {
  ASSERT_TRUE(StartTransaction());
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "Lima");
  EXPECT_TRUE(UpdateRecord(kFirms));
  CreateFirm(4, "Bergen");
  CancelTransaction();
  EXPECT_EQ(State(kFirms).record, kNewRecord) << "it can still be saved";
  EXPECT_EQ(Text(kFirms, 2), "Bergen");
  EXPECT_EQ(State(kFirms).selectionCount, 0);
  EXPECT_EQ(CountFirms(), 3);
  // Selecting the firms again has made the first one current, and its update to Lima is undone.
  EXPECT_EQ(Text(kFirms, 2), "Rio");
}

// Lists would keep highlighted what they show no longer.
TEST_F(TransactionTest, ChangesNothingThatIsHighlighted) {
  VUserSet& highlighted = *State(kFirms).userSet;
  highlighted.Clear();
  EXPECT_TRUE(highlighted.Add(1));
  // Clearing the set and adding the same record again would leave Count at 1, so the count of
  // changes is compared as well.
  const int32_t changes = highlighted.ChangeCount();
  ASSERT_TRUE(StartTransaction());
  EXPECT_TRUE(ValidateTransaction());
  EXPECT_EQ(highlighted.ChangeCount(), changes);
  EXPECT_EQ(highlighted.Count(), 1);
}

TEST_F(TransactionTest, CancelledValuesAreNotSavedLater) {
  // The ID is changed once after the cancellation and once before it. Both times the later update
  // has to store the ID and leave the name as Rio, although Lima was the value last sent.
  for (const bool isChangedBefore : {false, true}) {
    ASSERT_TRUE(StartTransaction());
    LoadRecord(0, kFirms);
    SetAlpha(kFirms, 2, "Lima");
    EXPECT_TRUE(UpdateRecord(kFirms));
    // Changed after the update, so it was not part of what is taken back: 12 has to survive the
    // cancellation and be stored afterwards.
    if (isChangedBefore) SetLongint(kFirms, 1, 12);
    CancelTransaction();
    EXPECT_EQ(Text(kFirms, 2), "Rio");
    if (!isChangedBefore) SetLongint(kFirms, 1, 11);
    EXPECT_TRUE(UpdateRecord(kFirms));
    LoadRecord(0, kFirms);
    EXPECT_EQ(Text(kFirms, 2), "Rio");
    EXPECT_EQ(Text(kFirms, 1), isChangedBefore ? "12" : "11");
  }
}

TEST_F(TransactionTest, PushedRecordsOutliveIt) {
  for (const bool isValidated : {true, false}) {
    ASSERT_TRUE(StartTransaction());
    // The first round stores 4 and 6, so the second one takes other IDs. 7 can be used twice
    // because it is cancelled each time.
    CreateFirm(isValidated ? 4 : 5, "Bergen");
    ASSERT_TRUE(PushCurrentRecord(kFirms));
    CreateFirm(isValidated ? 6 : 8, "Turku");
    if (isValidated)
      EXPECT_TRUE(ValidateTransaction());
    else
      CancelTransaction();

    // A second transaction with a new record of its own: if the pushed firm still had its
    // provisional number, it could be taken for this one.
    ASSERT_TRUE(StartTransaction());
    CreateFirm(7, "Other");
    PopCurrentRecord(kFirms);
    EXPECT_EQ(State(kFirms).record, isValidated ? 3 : kNewRecord);
    EXPECT_FALSE(State(kFirms).withoutLock);
    CancelTransaction();
  }
}

TEST_F(TransactionTest, FailingOnesAreCancelled) {
  ASSERT_TRUE(StartTransaction());
  CreateFirm(4, "Bergen");
  gRecordHost.Current().transactionFails = true;
  EXPECT_FALSE(ValidateTransaction());
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_EQ(DatabaseErrorValue(), 9445);
  EXPECT_EQ(CountFirms(), 3);

  // With no transaction open, validation succeeds and leaves the variable alone. 7 is neither of
  // the two outcomes.
  ProcessOK() = 7;
  EXPECT_TRUE(ValidateTransaction());
  EXPECT_EQ(ProcessOK(), 7) << "there is none";
}

// A form still shows them.
TEST_F(TransactionTest, WhatFailingOnesHaveSavedIsChangedAgain) {
  TableSet tables;
  tables.Add(kFirms);
  LoadRecord(0, kFirms);
  for (const bool fails : {false, true}) {
    const EnteredRecords form(tables);
    SetAlpha(kFirms, 2, fails ? "Lima" : "Quito");
    ASSERT_TRUE(StartTransaction());
    EXPECT_TRUE(UpdateRecord(kFirms));
    gRecordHost.Current().transactionFails = fails;
    EXPECT_NE(ValidateTransaction(), fails);
    // After a failure the values on screen are no longer the stored ones, so the record has to
    // count as modified again.
    EXPECT_EQ(State(kFirms).isModified, fails);
    // Going to another record and back sends the entered one through the form's store, which must
    // keep Lima with it.
    LoadRecord(1, kFirms);
    LoadRecord(0, kFirms);
  }
  EXPECT_EQ(Text(kFirms, 2), "Lima");
  EXPECT_TRUE(UpdateRecord(kFirms));
}

// Its next save would store what was taken back.
TEST_F(TransactionTest, ARecordSetAsideIsAsStoredBehindACancelledOne) {
  TableSet tables;
  tables.Add(kFirms);
  LoadRecord(0, kFirms);
  {
    const EnteredRecords form(tables);
    SetAlpha(kFirms, 2, "Quito");
    ASSERT_TRUE(StartTransaction());
    EXPECT_TRUE(UpdateRecord(kFirms));
    // Record 0 is now set aside and no longer current, so the cancellation has to reach it there.
    // The end of the block brings it back.
    LoadRecord(1, kFirms);
    CancelTransaction();
  }
  EXPECT_EQ(State(kFirms).record, 0);
  EXPECT_EQ(Text(kFirms, 2), "Rio");
}

TEST_F(TransactionTest, ServerMayRefuseIt) {
  ASSERT_TRUE(StartTransaction());
  CreateFirm(4, "Bergen");
  // Set after the save has succeeded, so that it is the validation that fails.
  fServer.Refuse("12 -10605");
  EXPECT_FALSE(ValidateTransaction());
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_NE(DatabaseErrorValue(), 0);
  EXPECT_FALSE(gRecordHost.Current().inTransaction);
  EXPECT_EQ(State(kFirms).record, kNewRecord);
  EXPECT_EQ(CountFirms(), 3);
}

TEST_F(TransactionTest, LostServerEndsIt) {
  ASSERT_TRUE(StartTransaction());
  CreateFirm(4, "Bergen");
  fServer.Kill();
  EXPECT_FALSE(ValidateTransaction());
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_NE(DatabaseErrorValue(), 0);
  EXPECT_FALSE(gRecordHost.Current().inTransaction);
  EXPECT_FALSE(StartTransaction());
  fServer.Restart();
}

}  // namespace
}  // namespace zv
