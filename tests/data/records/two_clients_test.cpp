// Work with the sample database: two clients at once on one server.

#include "data/records/entered_record.h"
#include "data/records/kept_records.h"
#include "data/records/record_request.h"
#include "data/records/record_save.h"
#include "data/records/records_ahead.h"
#include "data/records/relations.h"
#include "data/records/run_locks.h"
#include "data/records/table_context.h"
#include "data/records/transaction.h"
#include "tests/data/records/sample_fixture.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

using TwoClientsTest = SampleTest;

// Each string is a parameter of its own, so each test below runs three times.
INSTANTIATE_TEST_SUITE_P(Servers, TwoClientsTest,
                         testing::Values("--push", "--order=little", "--mask=A1B2C3D4"));

// One client walks from a selection to a company, its employees and back, while the other finds
// the company locked. It then renames the company, lets go of it, and the other one deletes it.
TEST_P(TwoClientsTest, QuerySortRelateChangeAndDelete) {
  OtherClient other;
  SelectUpTo(kCompanies, 70);
  // The selection runs backwards: place 0 holds record 69 and place 69 holds record 0.
  EXPECT_EQ(GetSelectedRecordNumber(0, kCompanies), 69);
  EXPECT_EQ(GetSelectedRecordNumber(69, kCompanies), 0);

  const Counted<VDBTableContext> companies = VDBTableContext::Make(GetTable(kCompanies));
  // Place 69 is record 0, hence Firm 001. With oneToMany its employees become the selection of
  // people.
  ASSERT_TRUE(companies->LoadRecordAt(69, {.oneToMany = true}));
  EXPECT_EQ(Name(kCompanies, 2), "Firm 001");
  EXPECT_EQ(Value(kCompanies, 3).date.year, 1986);
  EXPECT_EQ(Value(kCompanies, 5).real, 12000);
  const int32_t employees = State(kPeople).selectionCount;
  EXPECT_GT(employees, 0);

  // The way back: an employee brings his company with him, so record 0 is current here and locked
  // for the other client.
  LoadRecord(GetSelectedRecordNumber(0, kPeople), kPeople, {.manyToOne = true});
  EXPECT_EQ(State(kCompanies).record, 0);
  other.Do([&] {
    LoadRecord(0, kCompanies, {.oneToMany = true});
    EXPECT_TRUE(State(kCompanies).lockedByOther);
    {
      TableSet own;
      own.Add(kCompanies);
      const EnteredRecords form(own);
      // The company is set aside and another load takes its place. When the block ends it comes
      // back, and has to bring along both that it is locked and the selection of its employees.
      KeepEnteredRecord(State(kCompanies));
      LoadRecord(kNoRecord, kCompanies);  // as a method that looks for others
    }
    EXPECT_TRUE(State(kCompanies).lockedByOther) << "also when it comes back";
    EXPECT_EQ(State(kPeople).selectionCount, employees);
  });

  Set(kCompanies, 2, "Renamed, and much longer");
  // The changed record is the company, but the save starts from the person and reaches it through
  // the relation.
  EXPECT_TRUE(SaveCurrentRecordAndRelated(kPeople, {}, true));
  // Both records have to go, or the other client would find the company locked and could not
  // delete it.
  UnloadCurrentRecord(kPeople);
  UnloadCurrentRecord(kCompanies);
  other.Do([] {
    LoadRecord(0, kCompanies);
    EXPECT_FALSE(State(kCompanies).lockedByOther);
    EXPECT_EQ(Name(kCompanies, 2), "Renamed, and much longer");
    EXPECT_TRUE(DeleteRecordOnServer(kCompanies, 0, true));
  });
  SelectAllRecords(kCompanies);
  // Deleting record 0 does not renumber the others, so the first one left is 1.
  EXPECT_EQ(GetSelectedRecordNumber(0, kCompanies), 1);

  GotoRecordNumber(1, kCompanies, true);
  EXPECT_TRUE(JoinSelections(kCompanies, kPeople));
  EXPECT_GT(State(kPeople).selectionCount, 0);
}

// A small number read with its bytes reversed becomes huge: a sequence number of 1 would turn into
// 16777216, far beyond the limit of 1000 below.
TEST_P(TwoClientsTest, NumbersHaveTheByteOrderOfTheServer) {
  EXPECT_EQ(CountRecordsOnServer(kCompanies), 120);
  const std::optional<int32_t> next = NextSequenceNumber(kCompanies);
  ASSERT_TRUE(next);
  EXPECT_GT(*next, 0);
  EXPECT_LT(*next, 1000);
}

// A method changes the firm of a person while somebody else has it.
TEST_P(TwoClientsTest, ChangesOfRecordsInUseAreRefused) {
  OtherClient other;
  other.Do([] { LoadRecord(0, kCompanies); });
  // The company comes in by the relation while the other client holds it. That is no obstacle to
  // saving the person until the company itself is modified.
  LoadRecord(0, kPeople, {.manyToOne = true});
  ASSERT_EQ(State(kCompanies).record, 0);
  EXPECT_FALSE(FindHeldRelatedRecord(kPeople)) << "it was only looked at";
  EXPECT_TRUE(SaveRelatedRecords(kPeople));
  Set(kCompanies, 2, "Lost");
  // From here on the save would have to write a record that somebody else holds, so it is refused
  // and the state of that company is reported.
  State(kCompanies).isModified = true;
  EXPECT_EQ(FindHeldRelatedRecord(kPeople), &State(kCompanies));
  EXPECT_FALSE(SaveRelatedRecords(kPeople));
}

// It was free for others while a visitor looked at his page, and somebody takes it a second time
// while its new values are read.
TEST_P(TwoClientsTest, ChangesOfRecordsThatOthersTakeInBetweenAreRefused) {
  // Static, so that the lambda put into the host below can use them without a capture.
  static OtherClient* others;
  static int reads;
  OtherClient other;
  others = &other;
  // Statics outlive a run and the suite repeats this test, so both are set anew.
  reads = 0;
  LoadRecord(0, kPeople, {.manyToOne = true});
  EXPECT_EQ(Name(kCompanies, 2), "Firm 001");
  ReleaseRelatedLocks(kPeople);
  // The other client changes the company and lets go of it again. Its lock is free when it is
  // asked for, but the values held here are old.
  other.Do([] {
    LoadRecord(0, kCompanies);
    Set(kCompanies, 2, "Changed");
    EXPECT_TRUE(UpdateRecord(kCompanies));
    UnloadCurrentRecord(kCompanies);
  });
  // This host function is called while records are read, which makes it a place to step in
  // between. At the second call the other client loads the company, so the new values arrive but
  // the lock is gone.
  const auto before = std::exchange(gUserHost.BelongsToGroup, [](int16_t) {
    if (++reads == 2) others->Do([] { LoadRecord(0, kCompanies); });
    return true;
  });
  EXPECT_EQ(TakeRelatedLocksBack(kPeople), LentRecord::kRelatedChanged);
  // The host is global and would carry the lambda, with its pointer to a client that is gone, into
  // later tests.
  gUserHost.BelongsToGroup = before;
  EXPECT_EQ(Name(kCompanies, 2), "Changed");
  // The values were brought up to date, yet the record belongs to the other client now, so a
  // change to it must not pass as saved.
  Set(kCompanies, 2, "Lost");
  BeginRecordChange(State(kCompanies));
  EXPECT_FALSE(SaveRelatedRecords(kPeople)) << "it wasn't stored";
}

TEST_P(TwoClientsTest, WhatMethodsOnlyLookedAtIsFreeAfterTheirRun) {
  OtherClient other;
  // Loaded before the run begins, so the end of the run must not free it. Company 3 is loaded
  // within the run and only looked at, so it is freed.
  LoadRecord(0, kPeople);
  BeginRun();
  ReleaseLocksAfterRun();
  LoadRecord(3, kCompanies);
  EndRun();
  other.Do([] {
    LoadRecord(3, kCompanies);
    EXPECT_FALSE(State(kCompanies).withoutLock);
    LoadRecord(0, kPeople);
    EXPECT_TRUE(State(kPeople).withoutLock) << "the process had it before";
  });
}

TEST_P(TwoClientsTest, WhatACutShortRunHasChangedIsFreeUnlessSomethingIsOpen) {
  OtherClient other;
  // Changes company 3 in a run without saving it, and tells whether the other client then finds it
  // locked.
  const auto isHeldAfterRun = [&](bool hasFailed) {
    BeginRun();
    ReleaseLocksAfterRun();
    LoadRecord(3, kCompanies);
    Set(kCompanies, 2, "Half done");
    BeginRecordChange(State(kCompanies));
    // Has to happen before the run ends, since it decides whether EndRun may free the changed
    // record.
    if (hasFailed) DropChangesOfRun();
    EndRun();
    bool isHeld = false;
    other.Do([&] {
      LoadRecord(3, kCompanies);
      isHeld = State(kCompanies).lockedByOther;
      // Otherwise the other client might keep the record itself and spoil the next call.
      UnloadCurrentRecord(kCompanies);
    });
    return isHeld;
  };
  EXPECT_FALSE(isHeldAfterRun(true));
  EXPECT_TRUE(isHeldAfterRun(false)) << "the next method may save it";
  // The call before has left the company held. Without this the third one would not start from a
  // free record.
  UnloadCurrentRecord(kCompanies);
  LoadRecord(0, kPeople);  // in a form
  // The same failed run as in the first call, but with a person loaded, and now the company stays
  // held.
  EXPECT_TRUE(isHeldAfterRun(true));
}

// Records that are asked for ahead are as they are when their turn comes.
TEST_P(TwoClientsTest, TheNextRecordsAreNeverStale) {
  OtherClient other;
  SelectAllRecords(kCompanies);
  // Record 5 is in the other client's hands when it is asked for ahead, so what comes then has
  // neither the lock nor the coming change. The load further down has to get both.
  other.Do([] { LoadRecord(5, kCompanies); });
  AskForRecordsBehind(4, kCompanies);
  other.Do([] {
    Set(kCompanies, 2, "Changed");
    EXPECT_TRUE(UpdateRecord(kCompanies));
    UnloadCurrentRecord(kCompanies);
  });
  LoadRecord(5, kCompanies);
  EXPECT_EQ(Name(kCompanies, 2), "Changed");
  EXPECT_FALSE(State(kCompanies).withoutLock);

  // This time record 6 is free, so asking ahead locks it and the other client can't change it
  // before its turn.
  AskForRecordsBehind(5, kCompanies);
  other.Do([] {
    LoadRecord(6, kCompanies);
    EXPECT_TRUE(State(kCompanies).lockedByOther) << "nobody changes it until then";
    UnloadCurrentRecord(kCompanies);
  });
  // The process's own lock doesn't stop it from deleting the record. What was read ahead is then
  // worthless, and loading 6 must find nothing.
  EXPECT_TRUE(DeleteRecordOnServer(kCompanies, 6));  // but for the process itself
  LoadRecord(6, kCompanies);
  EXPECT_FALSE(State(kCompanies).isLoaded);

  LoadRecord(10, kCompanies);
  AskForRecordsBehind(10, kCompanies);
  // Record 10 is left in expectation of the next one, which never gets loaded. Forgetting the
  // records ahead has to free 10 as well as those behind it, so 9 to 12 are tried.
  UnloadForNext(kCompanies);
  ForgetRecordsAhead();
  other.Do([] {
    for (int32_t record = 9; record < 13; ++record) {
      LoadRecord(record, kCompanies);
      EXPECT_FALSE(State(kCompanies).lockedByOther) << record;
    }
  });
}

TEST_P(TwoClientsTest, TheLocksOfRecordsAheadFollowTheirUse) {
  OtherClient other;
  // The other client unloads the record after each try, so that asking doesn't itself leave a lock
  // behind.
  const auto isLocked = [&](int32_t record) {
    bool isLockedByOther = false;
    other.Do([&] {
      LoadRecord(record, kCompanies);
      isLockedByOther = State(kCompanies).lockedByOther;
      UnloadCurrentRecord(kCompanies);
    });
    return isLockedByOther;
  };
  SelectAllRecords(kCompanies);
  LoadRecord(10, kCompanies);
  AskForRecordsBehind(10, kCompanies);
  UnloadForNext(kCompanies);
  // Record 10 was given up for the next one but is in use again. Forgetting what lies ahead may
  // free 11 and must leave 10 locked.
  LoadRecord(10, kCompanies);  // a method goes back to it
  ForgetRecordsAhead();
  EXPECT_TRUE(isLocked(10));
  EXPECT_FALSE(isLocked(11));

  AskForRecordsBehind(10, kCompanies);
  // Set after record 11 was asked for with a lock. A table that is read only by the time of the
  // load must not keep that lock.
  State(kCompanies).isReadOnly = true;
  LoadRecord(11, kCompanies);
  EXPECT_TRUE(State(kCompanies).withoutLock);
  ForgetRecordsAhead();
  EXPECT_FALSE(isLocked(11));
  State(kCompanies).isReadOnly = false;
}

// Who looks at records one after the other may change those that come next.
TEST_P(TwoClientsTest, WhatIsLookedAtAheadIsAsItWasLeft) {
  constexpr int32_t kRecords[] = {5, 6, 7, 8};
  LookingAhead ahead;
  // Loads one record without a lock and asks for the rest from that place on: place 1 gives 6, 7
  // and 8. The guard ends with the call, so the loads between the calls take locks again.
  const auto lookAt = [&](int place) {
    const LoadsWithoutLock looks(State(kCompanies));
    LoadRecord(kRecords[place], kCompanies);
    ahead.Ask(std::span(kRecords).subspan(static_cast<size_t>(place)), kCompanies);
  };
  SelectAllRecords(kCompanies);
  for (int place = 0; place < 2; ++place) lookAt(place);
  // Both were asked for ahead with their old names. Changing them here has to make those copies
  // useless, or places 2 and 3 would still show the old names.
  for (const int32_t record : {7, 8}) {
    LoadRecord(record, kCompanies);
    EXPECT_FALSE(State(kCompanies).withoutLock);
    Set(kCompanies, 2, "Changed" + std::to_string(record));
    EXPECT_TRUE(UpdateRecord(kCompanies));
  }
  for (int place = 2; place < 4; ++place) {
    lookAt(place);
    EXPECT_EQ(Name(kCompanies, 2), "Changed" + std::to_string(kRecords[place]));
  }
}

// What nobody has read of it doesn't wait for the next one who looks.
TEST_P(TwoClientsTest, WhatWasLookedAtAheadIsForgotten) {
  constexpr int32_t kRecords[] = {5, 6};
  OtherClient other;
  SelectAllRecords(kCompanies);
  // Without a lock on either record, the other client is free to change record 6.
  const LoadsWithoutLock looks(State(kCompanies));
  {
    // Record 6 is asked for but not loaded before this object ends. Its copy has to end with it,
    // since the other client changes the record next.
    LookingAhead ahead;
    LoadRecord(kRecords[0], kCompanies);
    ahead.Ask(kRecords, kCompanies);
  }
  other.Do([&] {
    LoadRecord(kRecords[1], kCompanies);
    Set(kCompanies, 2, "Changed");
    EXPECT_TRUE(UpdateRecord(kCompanies));
  });
  LoadRecord(kRecords[1], kCompanies);
  EXPECT_EQ(Name(kCompanies, 2), "Changed");
}

// What was validated survives the death of the server. The other client lives in a block of its
// own and is gone before the server is killed.
TEST_P(TwoClientsTest, TransactionsAndTheEndOfTheServer) {
  {
    OtherClient other;
    SelectAllRecords(kCompanies);
    const int32_t before = State(kCompanies).selectionCount;
    ASSERT_TRUE(StartTransaction());
    LoadRecord(kNewRecord, kCompanies);
    Set(kCompanies, 1, 5000);
    Set(kCompanies, 2, "New firm");
    EXPECT_TRUE(SaveCurrentRecord(kCompanies));
    EXPECT_EQ(State(kCompanies).record, kFirstTransactionRecord);
    EXPECT_TRUE(ValidateTransaction());
    EXPECT_EQ(ProcessOK(), 1);
    EXPECT_EQ(Name(kCompanies, 2), "New firm");
    other.Do([&] {
      SelectAllRecords(kCompanies);
      EXPECT_EQ(State(kCompanies).selectionCount, before + 1);
    });
  }
  // The provisional number became a real one at validation. It is noted before the server dies and
  // has to lead to the same firm after the restart.
  const int32_t record = State(kCompanies).record;
  fServer.Kill();
  // With no server the load leaves no record and raises the abort flag.
  LoadRecord(0, kCompanies);
  EXPECT_FALSE(State(kCompanies).isLoaded);
  EXPECT_TRUE(RecordAbortFlag());
  Close();

  fServer.Restart();
  Open();
  LoadRecord(record, kCompanies);
  EXPECT_EQ(Name(kCompanies, 2), "New firm");
}

// One client has changed record 1 and deleted record 2 in an open transaction, the other has
// changed record 3 outside of it. Only the last of these may be found after the restart.
TEST_P(TwoClientsTest, WhatWasNotValidatedEndsWithTheServerAndSoDoItsLocks) {
  {
    OtherClient other;
    ASSERT_TRUE(StartTransaction());
    LoadRecord(1, kCompanies);
    Set(kCompanies, 2, "Undecided");
    EXPECT_TRUE(UpdateRecord(kCompanies));
    EXPECT_TRUE(DeleteRecordOnServer(kCompanies, 2));
    other.Do([] {
      LoadRecord(1, kCompanies);
      EXPECT_TRUE(State(kCompanies).lockedByOther) << "until the transaction ends";
      // The other client reads the name as it was before the transaction, and can't delete the
      // record either.
      EXPECT_EQ(Name(kCompanies, 2), "Firm 002");
      EXPECT_FALSE(DeleteRecordOnServer(kCompanies, 1));
      LoadRecord(3, kCompanies);
      Set(kCompanies, 2, "Decided");
      EXPECT_TRUE(UpdateRecord(kCompanies));
    });
    fServer.Kill();
  }
  EXPECT_FALSE(ValidateTransaction());
  Close();
  fServer.Restart();
  Open();
  int32_t record = 1;
  // Record n holds Firm n+1, so 1 and 2 have their old names and 3 the decided one. Each must also
  // be free to lock, as the transaction held some of them when the server died.
  for (const char* name : {"Firm 002", "Firm 003", "Decided"}) {
    LoadRecord(record++, kCompanies);
    EXPECT_EQ(Name(kCompanies, 2), name);
    EXPECT_FALSE(State(kCompanies).withoutLock) << name;
  }
}

}  // namespace
}  // namespace zv
