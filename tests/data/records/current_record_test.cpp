/*
 * Tests what happens to a table's current record while it is loaded, edited, saved, pushed or kept
 * beside a form, and above all who holds its lock. Results are checked in the client's State and
 * by loading again from the server. OtherClient runs a callback as a second client, which finds
 * out whether a record is free or changes it to make a conflict. KeptRecords, EnteredRecords and
 * RelatedRecordsAside put records aside when they are made and give them back at the end of their
 * block, so the checks after a block show what a form finds.
 */
#include "data/records/current_record.h"

#include <fstream>
#include <optional>
#include <tuple>

#include "data/records/auto_relations.h"
#include "data/records/entered_record.h"
#include "data/records/kept_records.h"
#include "data/records/lost_locks.h"
#include "data/records/query_run.h"
#include "data/records/record_errors.h"
#include "data/records/record_request.h"
#include "data/records/record_save.h"
#include "data/records/relations.h"
#include "data/records/row_records.h"
#include "data/records/transaction.h"
#include "net/link/link_host.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

using CurrentRecordTest = RecordsTest;

TEST_F(CurrentRecordTest, LoadsChangesAndSaves) {
  SelectAllRecords(kFirms);
  EXPECT_EQ(State(kFirms).selectionCount, 3);
  EXPECT_EQ(Text(kFirms, 2), "Rio");
  EXPECT_FALSE(State(kFirms).withoutLock);

  SetAlpha(kFirms, 2, "Rio de Janeiro");
  EXPECT_TRUE(State(kFirms).isModified);
  EXPECT_TRUE(UpdateRecord(kFirms));
  EXPECT_FALSE(State(kFirms).isModified);

  // Going to another record and back shows that the new name comes from the server and not from
  // the edited buffer.
  LoadRecord(2, kFirms);
  EXPECT_EQ(Text(kFirms, 5), "cold and far away");
  LoadRecord(0, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "Rio de Janeiro");
  EXPECT_TRUE(gReports.empty());
}

TEST_F(CurrentRecordTest, NewRecordsGetTheirNumberWhenTheyAreSaved) {
  LoadRecord(kNewRecord, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "");
  SetLongint(kFirms, 1, 4);
  SetAlpha(kFirms, 2, "Bergen");
  EXPECT_TRUE(SaveRecordAndSelect(kFirms));
  // Records 0 to 2 exist, so the new one becomes number 3. It is then the whole selection.
  EXPECT_EQ(State(kFirms).record, 3);
  EXPECT_EQ(State(kFirms).selectionCount, 1);
  EXPECT_EQ(GetSelectedRecordNumber(0, kFirms), 3);

  LoadRecord(kNewRecord, kFirms);
  // Bergen already has 4 in this field, which must be unique. The refused record stays a new one,
  // so that it can be corrected and saved again.
  SetLongint(kFirms, 1, 4);
  EXPECT_FALSE(SaveCurrentRecord(kFirms)) << "the number exists";
  EXPECT_EQ(State(kFirms).record, kNewRecord);
  EXPECT_TRUE(State(kFirms).isModified) << "what was entered is kept";
  ASSERT_EQ(gReports.size(), 1u);
  EXPECT_EQ(gReports[0].first, 23);
  EXPECT_TRUE(RecordAbortFlag());
}

TEST_F(CurrentRecordTest, WhatAMethodSavesBesideAFormIsNotSavedAgain) {
  LoadRecord(kNewRecord, kFirms);
  SetLongint(kFirms, 1, 4);
  SetAlpha(kFirms, 2, "Bergen");
  {
    // The method saves the very record that the form holds. The form must get it back as record 3,
    // with the lock and without changes.
    const KeptRecords form;
    EXPECT_TRUE(SaveCurrentRecord(kFirms));
    LoadRecord(0, kFirms);
  }
  EXPECT_EQ(State(kFirms).record, 3) << "a new one would be a second one";
  EXPECT_FALSE(State(kFirms).isModified);
  EXPECT_FALSE(State(kFirms).withoutLock);

  SetAlpha(kFirms, 2, "entered");
  {
    const KeptRecords form;
    // The method changes what was entered and saves that, so its text replaces the form's and
    // nothing is left to save.
    SetAlpha(kFirms, 2, "by the method");
    EXPECT_TRUE(UpdateRecord(kFirms));
    LoadRecord(1, kFirms);
  }
  EXPECT_EQ(Text(kFirms, 2), "by the method");

  SetAlpha(kFirms, 2, "entered");
  {
    // This time the method works on another record. The form's text is still unsaved, and
    // isModified has to say so.
    const KeptRecords form;
    LoadRecord(1, kFirms);
    EXPECT_TRUE(UpdateRecord(kFirms));
  }
  EXPECT_EQ(Text(kFirms, 2), "entered");
  EXPECT_TRUE(State(kFirms).isModified);
  EXPECT_TRUE(UpdateRecord(kFirms));

  {
    const KeptRecords form;
    // Deleted beneath the form: the text stays to be seen, but a save must not claim that it was
    // stored.
    EXPECT_TRUE(DeleteRecordOnServer(kFirms, State(kFirms).record, true));
  }
  EXPECT_EQ(Text(kFirms, 2), "entered");
  EXPECT_FALSE(UpdateRecord(kFirms)) << "it can't be stored, and the form says so";
}

TEST_F(CurrentRecordTest, WhatAMethodTakesBackBesideAFormIsStillEntered) {
  const auto enterNew = [] {
    LoadRecord(kNewRecord, kFirms);
    SetLongint(kFirms, 1, 4);
    SetAlpha(kFirms, 2, "entered");
  };
  const auto saveInTransaction = [] {
    EXPECT_TRUE(StartTransaction());
    EXPECT_TRUE(SaveRecordAndSelect(kFirms));
    LoadRecord(1, kFirms);
  };
  for (const int32_t record : {0, kNewRecord}) {
    if (record == kNewRecord)
      enterNew();
    else
      LoadRecord(record, kFirms);
    SetAlpha(kFirms, 2, "entered");
    // A method either cancels its transaction or forgets it. A forgotten one is ended when the
    // kept records come back, which is why no transaction is open after the loop in both cases.
    for (const bool isForgotten : {false, true}) {
      const KeptRecords form;
      saveInTransaction();
      if (!isForgotten) CancelTransaction();
    }
    EXPECT_FALSE(gRecordHost.Current().inTransaction);
    // The number that the save had given to a new record is taken back with the transaction. If it
    // stayed, the next save would look for a record that doesn't exist.
    EXPECT_EQ(State(kFirms).record, record);
    EXPECT_EQ(Text(kFirms, 2), "entered");
    EXPECT_TRUE(State(kFirms).isModified);
  }
  {
    const KeptRecords form;
    // The new record from the last pass is still entered. It becomes number 3, the method's own
    // record number 4, and both remain because the transaction is validated. The form must get
    // back 3 and not 4.
    saveInTransaction();
    LoadRecord(kNewRecord, kFirms);
    SetLongint(kFirms, 1, 5);
    EXPECT_TRUE(SaveCurrentRecord(kFirms));
    EXPECT_TRUE(ValidateTransaction());
    EXPECT_EQ(State(kFirms).record, 4);
  }
  EXPECT_EQ(State(kFirms).record, 3);
  EXPECT_EQ(Text(kFirms, 2), "entered");
  EXPECT_FALSE(State(kFirms).isModified) << "it is stored";
  EXPECT_TRUE(UpdateRecord(kFirms));
}

TEST_F(CurrentRecordTest, WhatAMethodSelectsBesideAListIsGoneWithIt) {
  SelectAllRecords(kFirms);
  // A list has a selection and a position but no loaded record. All three facts have to be the
  // same after the method has gone to a record of its own.
  UnloadCurrentRecord(kFirms);
  State(kFirms).position = 2;
  {
    const KeptRecords list;
    EXPECT_EQ(State(kFirms).selectionCount, 3);
    GotoRecordNumber(1, kFirms, true);
  }
  EXPECT_EQ(State(kFirms).selectionCount, 3);
  EXPECT_EQ(GetSelectedRecordNumber(0, kFirms), 0);
  EXPECT_EQ(State(kFirms).position, 2);
  EXPECT_FALSE(State(kFirms).isLoaded) << "others may have it";

  SetSelectionSize(kFirms, 0);
  LoadRecord(kNewRecord, kFirms);
  {
    const KeptRecords form;
    SelectAllRecords(kFirms);
  }
  EXPECT_EQ(State(kFirms).selectionCount, 0);
  // Fetches the count again, so a selection that was put back in the client alone would show up
  // here.
  RefreshTableCounts(kFirms);
  EXPECT_EQ(State(kFirms).selectionCount, 0) << "also on the server";
  EXPECT_EQ(State(kFirms).record, kNewRecord);

  SetLongint(kFirms, 1, 4);
  {
    const KeptRecords form;
    // An exception to giving everything back: the form's own record was saved, so the selection is
    // that record, not the empty one from before and not what the method selected last.
    EXPECT_TRUE(SaveRecordAndSelect(kFirms));
    SelectAllRecords(kFirms);
  }
  EXPECT_EQ(State(kFirms).record, 3);
  EXPECT_EQ(State(kFirms).selectionCount, 1);
  EXPECT_EQ(GetSelectedRecordNumber(0, kFirms), 3) << "as after every save of a new record";
}

TEST_F(CurrentRecordTest, OthersWorkOnARecordThatWasReleased) {
  OtherClient other;
  const auto change = [&](const auto& setFields) {
    LoadRecord(0, kFirms);
    // Without the lock the other client can change the record, while this one goes on showing
    // "Rio". Taking the lock back also reads the record again, so that no edit starts from old
    // values.
    ReleaseCurrentLock(kFirms);
    other.Do([&] {
      LoadRecord(0, kFirms);
      setFields();
      EXPECT_TRUE(UpdateRecord(kFirms));
      UnloadCurrentRecord(kFirms);
    });
  };
  change([] { SetAlpha(kFirms, 2, "changed"); });
  EXPECT_EQ(Text(kFirms, 2), "Rio");
  TakeCurrentLockBack(kFirms);
  EXPECT_EQ(Text(kFirms, 2), "changed");
  EXPECT_FALSE(State(kFirms).withoutLock);

  // Nothing but its number tells that it is the same one.
  change([] {
    SetLongint(kFirms, 1, 4);
    SetAlpha(kFirms, 2, "changed again");
  });
  TakeCurrentLockBack(kFirms);
  EXPECT_EQ(Text(kFirms, 2), "changed again");
}

// One button of a list has changed it, and the next one saves it.
TEST_F(CurrentRecordTest, AChangedRecordThatWasLentIsOursAgainUnlessOthersHaveChangedIt) {
  constexpr int16_t kPhones = 4;
  OtherClient other;
  for (const bool isChanged : {false, true}) {
    LoadRecord(0, kPeople);
    SetAlpha(kPeople, 3, "typed");
    // Lending gives up the lock but keeps what was typed. LockAgain then has to find out whether
    // the record was stored with changes in between.
    LendCurrentRecord(State(kPeople));
    other.Do([&] {
      LoadRecord(0, kPeople);
      EXPECT_FALSE(State(kPeople).withoutLock);
      const TableDefinition people = GetTable(kPeople);
      // The change is a new subrecord and touches no field that was typed here. It must count all
      // the same, or the next save would lose it.
      if (isChanged)
        AppendSubrecord(people, *State(kPeople).buffer, kPhones,
                        NewRecordBuffer(people.Subtable(kPhones)));
      EXPECT_TRUE(UpdateRecord(kPeople));
      UnloadCurrentRecord(kPeople);
    });
    LockAgain(State(kPeople));
    EXPECT_EQ(State(kPeople).lockedByOther, isChanged);
    EXPECT_EQ(Text(kPeople, 3), "typed");
    UnloadCurrentRecord(kPeople);
  }
}

// A row is highlighted, and a button of the list changes its record.
TEST_F(CurrentRecordTest, AReleasedRecordIsLockedAgainWhileItHasChanges) {
  OtherClient other;
  // Loading takes the lock if it is free, so the other client has to unload the record again
  // before it answers.
  const auto isFree = [&] {
    bool isFree = false;
    other.Do([&] {
      LoadRecord(0, kFirms);
      isFree = !State(kFirms).withoutLock;
      UnloadCurrentRecord(kFirms);
    });
    return isFree;
  };
  LoadRecord(0, kFirms);
  ReleaseCurrentLock(kFirms);
  for (const char* name : {"Lima", "Quito"}) {
    EXPECT_TRUE(isFree());
    // The first edit of a released record locks it, and saving releases it again, so the second
    // name starts from the same situation as the first.
    SetAlpha(kFirms, 2, name);
    EXPECT_FALSE(isFree());
    EXPECT_TRUE(UpdateRecord(kFirms));
  }
  EXPECT_EQ(Text(kFirms, 2), "Quito");
  EXPECT_TRUE(StartTransaction());
  SetAlpha(kFirms, 2, "Bonn");
  EXPECT_TRUE(UpdateRecord(kFirms));
  // Within a transaction the save isn't final, so the lock stays until the transaction is
  // validated. Otherwise others could build on a value that may be taken back.
  EXPECT_FALSE(isFree());
  EXPECT_TRUE(ValidateTransaction());
  EXPECT_TRUE(isFree());
  other.Do([] {
    LoadRecord(0, kFirms);
    EXPECT_EQ(Text(kFirms, 2), "Bonn");
    SetAlpha(kFirms, 2, "by another");
    EXPECT_TRUE(UpdateRecord(kFirms));
    UnloadCurrentRecord(kFirms);
  });
  // The change of the other client isn't noticed while nobody edits here. The next edit tries to
  // lock the record, finds that it has changed and marks it as another's, without leaving a lock
  // behind.
  EXPECT_TRUE(IsOurs(State(kFirms)));
  SetAlpha(kFirms, 2, "too late");
  EXPECT_TRUE(State(kFirms).lockedByOther);
  EXPECT_FALSE(IsOurs(State(kFirms)));
  EXPECT_TRUE(isFree());
}

TEST_F(CurrentRecordTest, OthersReadWhatIsLocked) {
  OtherClient other;
  LoadRecord(0, kFirms);
  other.Do([&] {
    LoadRecord(0, kFirms);
    EXPECT_TRUE(State(kFirms).withoutLock);
    EXPECT_TRUE(State(kFirms).lockedByOther);
    EXPECT_EQ(Text(kFirms, 2), "Rio");
    EXPECT_FALSE(DeleteRecordOnServer(kFirms, 0));
  });
  EXPECT_EQ(DatabaseErrorValue(), -9986);
  UnloadCurrentRecord(kFirms);
  other.Do([&] {
    LoadRecord(0, kFirms);
    EXPECT_FALSE(State(kFirms).withoutLock);
  });
}

TEST_F(CurrentRecordTest, PushedRecordsKeepTheirLockAndChanges) {
  OtherClient other;
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "changed");
  ASSERT_TRUE(PushCurrentRecord(kFirms));
  // Loading another record normally gives up the lock of the one before. Here the pushed copy
  // still needs it, so the other client finds record 0 locked.
  LoadRecord(1, kFirms);
  other.Do([&] {
    LoadRecord(0, kFirms);
    EXPECT_TRUE(State(kFirms).withoutLock);
    UnloadCurrentRecord(kFirms);
  });
  PopCurrentRecord(kFirms);
  EXPECT_EQ(State(kFirms).record, 0);
  EXPECT_EQ(Text(kFirms, 2), "changed");
  EXPECT_TRUE(State(kFirms).isModified);
  EXPECT_TRUE(UpdateRecord(kFirms));
  EXPECT_EQ(gReports.size(), 0u);

  ASSERT_TRUE(PushCurrentRecord(kFirms));
  // The current record is gone, but its pushed copy still holds the lock. Disposing of the buffers
  // drops that copy without a pop and has to free the lock as well.
  UnloadCurrentRecord(kFirms);
  EXPECT_FALSE(PushCurrentRecord(kFirms)) << "there is no record";
  DisposeAllRecordBuffers();
  other.Do([&] {
    LoadRecord(0, kFirms);
    EXPECT_FALSE(State(kFirms).withoutLock);
  });
}

// As when methods that put the same record aside call each other.
TEST_F(CurrentRecordTest, RecordsPushedSeveralTimesKeepTheirLockUntilTheLastIsGone) {
  OtherClient other;
  const auto isHeld = [&other] {
    bool withoutLock = false;
    other.Do([&] {
      LoadRecord(0, kFirms);
      withoutLock = State(kFirms).withoutLock;
      UnloadCurrentRecord(kFirms);
    });
    return withoutLock;
  };
  // Leaves record 0 in hand three times: two pushed copies and the current one. Its lock may be
  // freed when the last of them is gone, not before.
  const auto pushTwice = [] {
    for (int i = 0; i < 2; ++i) {
      LoadRecord(0, kFirms);
      ASSERT_TRUE(PushCurrentRecord(kFirms));
    }
    LoadRecord(0, kFirms);
  };
  for (const bool areGivenBack : {false, true}) {
    pushTwice();
    if (areGivenBack) {
      LoadRecord(1, kFirms);
      // The request names the record that stays locked, so record 0 loses its lock on the server.
      // NoteLostLocks tells the client, and the first pop then has to lock the record again.
      std::ignore = sendxrequest(req_UnlockRecords, BytesOf(AddressOf(1, kFirms)));
      NoteLostLocks(kFirms);
    }
    for (int i = 0; i < 2; ++i) {
      PopCurrentRecord(kFirms);
      EXPECT_FALSE(State(kFirms).withoutLock);
      EXPECT_TRUE(isHeld()) << areGivenBack << i;
    }
    UnloadCurrentRecord(kFirms);
    EXPECT_FALSE(isHeld());
  }

  pushTwice();
  // Two copies are still pushed, so unloading the current record doesn't free it yet.
  UnloadCurrentRecord(kFirms);
  EXPECT_TRUE(isHeld());
  DisposeAllRecordBuffers();
  EXPECT_FALSE(isHeld());
}

TEST_F(CurrentRecordTest, PushedRecordsAreLockedAgainUnlessOthersWereFaster) {
  OtherClient other;
  enum { kNobody, kHolds, kHasChanged };
  for (const int doesOther : {kNobody, kHolds, kHasChanged}) {
    LoadRecord(0, kFirms);
    ASSERT_TRUE(PushCurrentRecord(kFirms));
    LoadRecord(1, kFirms);
    std::ignore = sendxrequest(req_UnlockRecords, BytesOf(AddressOf(1, kFirms)));
    NoteLostLocks(kFirms);
    other.Do([&] {
      if (doesOther == kNobody) return;
      LoadRecord(0, kFirms);
      // Returns without unloading, so the other client still has the lock when the record is
      // popped.
      if (doesOther == kHolds) return;
      SetAlpha(kFirms, 2, "changed");
      EXPECT_TRUE(UpdateRecord(kFirms));
      UnloadCurrentRecord(kFirms);
    });
    PopCurrentRecord(kFirms);
    // It makes no difference whether the other client still holds the record or has changed and
    // released it: in both cases the popped copy can't be saved as it is.
    EXPECT_EQ(State(kFirms).lockedByOther, doesOther != kNobody);
    UnloadCurrentRecord(kFirms);
    // Loading record 0 again makes it the other client's to unload, which frees it for the next
    // pass even if it was held before.
    other.Do([&] {
      LoadRecord(0, kFirms);
      EXPECT_FALSE(State(kFirms).withoutLock) << "nobody has it any more";
      UnloadCurrentRecord(kFirms);
    });
  }
}

// The first try must not be taken for the last one: a form would close without what was typed.
TEST_F(CurrentRecordTest, AChangedRecordWhoseLockIsLostIsSavedOnceItIsFreeOrNever) {
  OtherClient other;
  for (const bool isChanged : {false, true}) {
    LoadRecord(0, kFirms);
    SetAlpha(kFirms, 2, "typed");
    ASSERT_TRUE(PushCurrentRecord(kFirms));
    LoadRecord(1, kFirms);
    std::ignore = sendxrequest(req_UnlockRecords, BytesOf(AddressOf(1, kFirms)));
    NoteLostLocks(kFirms);
    other.Do([&] {
      LoadRecord(0, kFirms);
      // Not saved yet, so during both failing tries below the record is merely locked. The two
      // passes differ once the other client saves.
      if (isChanged) SetAlpha(kFirms, 2, "by another");
    });
    PopCurrentRecord(kFirms);
    EXPECT_TRUE(State(kFirms).lockedByOther);
    for (int i = 0; i < 2; ++i) {
      EXPECT_FALSE(UpdateRecord(kFirms));
      EXPECT_TRUE(State(kFirms).isModified);
    }
    other.Do([&] {
      EXPECT_TRUE(UpdateRecord(kFirms));
      UnloadCurrentRecord(kFirms);
    });
    // If the other client has stored nothing, the typed text can be saved now. If it has, the save
    // fails for good: the buffer still shows "typed", and loading brings "by another".
    EXPECT_EQ(UpdateRecord(kFirms), !isChanged);
    EXPECT_EQ(Text(kFirms, 2), "typed");
    LoadRecord(0, kFirms);
    EXPECT_EQ(Text(kFirms, 2), isChanged ? "by another" : "typed");
    UnloadCurrentRecord(kFirms);
  }
}

// A method of the form has gone to another record, and unlocks all others. A subform may show the
// record meanwhile.
TEST_F(CurrentRecordTest, AnEnteredRecordThatWasUnlockedIsLockedWhenTheFormHasItBack) {
  TableSet entered;
  entered.Add(kFirms);
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "typed");
  {
    const EnteredRecords form(entered);
    // Leaving for record 1 doesn't free an entered record, but this request does.
    LoadRecord(1, kFirms);
    std::ignore = sendxrequest(req_UnlockRecords, BytesOf(AddressOf(1, kFirms)));
    NoteLostLocks(kFirms);
    // The table is read-only while a subform shows record 0. Loading it this way must not be taken
    // for the form getting its record back with the lock.
    State(kFirms).isReadOnly = true;
    LoadRecord(0, kFirms);
    LoadRecord(1, kFirms);
    State(kFirms).isReadOnly = false;
  }
  OtherClient other;
  // The form has its record back at the end of the block, and with it the lock, before anything is
  // saved.
  other.Do([] {
    LoadRecord(0, kFirms);
    EXPECT_TRUE(State(kFirms).withoutLock);
    UnloadCurrentRecord(kFirms);
  });
  EXPECT_TRUE(UpdateRecord(kFirms));
  EXPECT_EQ(Text(kFirms, 2), "typed");
}

// The method beside the form has unlocked it, and somebody changes it.
TEST_F(CurrentRecordTest, ARecordThatMethodsHaveUnlockedBesideAFormIsLeftToOthers) {
  OtherClient other;
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "typed");
  {
    const KeptRecords form;
    LoadRecord(1, kFirms);
    NoteLostLocks(kFirms);
    std::ignore = sendxrequest(req_UnlockRecords, BytesOf(AddressOf(1, kFirms)));
    // The change is stored before the form gets its record back. The form keeps its text, but
    // saving it would overwrite the other client's, so that has to fail.
    other.Do([] {
      LoadRecord(0, kFirms);
      SetAlpha(kFirms, 2, "by another");
      EXPECT_TRUE(UpdateRecord(kFirms));
      UnloadCurrentRecord(kFirms);
    });
  }
  EXPECT_EQ(Text(kFirms, 2), "typed");
  EXPECT_FALSE(UpdateRecord(kFirms));
}

// A click in a list has changed it, and lets others have it until the method saves it.
TEST_F(CurrentRecordTest, ARecordThatIsLentStaysWithOthersWhateverIsLoadedBesideIt) {
  OtherClient other;
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "typed");
  LendCurrentRecord(State(kFirms));
  {
    // Giving the record back at the end of this block must not lock it again: it was lent, and the
    // other client has to be able to store its change afterwards.
    const KeptRecords form;
    LoadRecord(1, kFirms);
  }
  other.Do([] {
    LoadRecord(0, kFirms);
    SetAlpha(kFirms, 2, "by another");
    EXPECT_TRUE(UpdateRecord(kFirms));
    UnloadCurrentRecord(kFirms);
  });
  EXPECT_EQ(Text(kFirms, 2), "typed");
  EXPECT_FALSE(UpdateRecord(kFirms));
}

// A method behind a list pushes the record that is highlighted, and its form relates to that.
TEST_F(CurrentRecordTest, APushedRecordTakesWhatIsStoredMeanwhile) {
  TableSet entered;
  entered.Add(kFirms);
  LoadRecord(0, kFirms);
  ASSERT_TRUE(PushCurrentRecord(kFirms));
  {
    const EnteredRecords form(entered);
    KeepEnteredRecord(State(kFirms));
    LoadRecord(1, kFirms);
    LoadRecord(0, kFirms);
    EXPECT_FALSE(State(kFirms).withoutLock);
    SetAlpha(kFirms, 2, "typed");
    // Stored while an older copy of the same record lies on the stack. That copy has no changes of
    // its own, so it can take the new name when it is popped.
    EXPECT_TRUE(UpdateRecord(kFirms));
  }
  PopCurrentRecord(kFirms);
  EXPECT_EQ(Text(kFirms, 2), "typed");
  // Changes another field and saves, because a copy that still had the old name would write it
  // back here.
  SetLongint(kFirms, 1, 9);
  EXPECT_TRUE(UpdateRecord(kFirms));
  LoadRecord(0, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "typed");
}

// The form around a subform works with the same related record.
TEST_F(CurrentRecordTest, AChangedRecordThatWaitsTakesTheOtherFieldsThatAreStoredMeanwhile) {
  LoadRecord(0, kPeople);
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "typed");
  {
    // The firm waits with an unsaved name while the inner form stores a new number in the same
    // record. Afterwards the name has to come from the waiting copy and the number from the
    // server, and saving must keep both.
    const RelatedRecordsAside form(kPeople);
    LoadRecord(0, kFirms);
    SetLongint(kFirms, 1, 9);
    EXPECT_TRUE(UpdateRecord(kFirms));
  }
  EXPECT_TRUE(UpdateRecord(kFirms));
  LoadRecord(0, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "typed");
  EXPECT_EQ(Text(kFirms, 1), "9");
}

// What it has saved before is no change of its own any more, unless that is taken back by a
// transaction that fails.
TEST_F(CurrentRecordTest, APushedRecordKeepsOnlyTheChangesThatItHasntSaved) {
  enum Way { kSaved, kSavedNew, kSavedBesideAForm, kFailed };
  // In each pass the name "first" is saved and the number is changed again before the push. Then
  // "second" is stored as the name. The pushed copy should save its number but not bring back
  // "first", as that is no longer a change of its own.
  for (const Way way : {kSaved, kSavedNew, kSavedBesideAForm, kFailed}) {
    LoadRecord(way == kSavedNew ? kNewRecord : 0, kFirms);
    // Other numbers in each pass, since two firms can't have the same one: 20 to 23 for the first
    // save and 30 to 33 for the second.
    SetLongint(kFirms, 1, 20 + way);
    SetAlpha(kFirms, 2, "first");
    EXPECT_TRUE(way != kFailed || StartTransaction());
    {
      std::optional<KeptRecords> form;
      if (way == kSavedBesideAForm) form.emplace();
      EXPECT_TRUE(SaveRecordAndSelect(kFirms));
      // Leaves the saved record, so that the form gets it back at the end of the block instead of
      // simply keeping it.
      if (form) LoadRecord(1, kFirms);
    }
    const int32_t record = State(kFirms).record;
    SetLongint(kFirms, 1, 30 + way);
    ASSERT_TRUE(PushCurrentRecord(kFirms));
    // Makes the validation fail in the last pass. That takes the save of "first" back, so it is an
    // unsaved change of the pushed copy again and wins over "second".
    gRecordHost.Current().transactionFails = way == kFailed;
    EXPECT_EQ(ValidateTransaction(), way != kFailed);
    LoadRecord(record, kFirms);
    SetAlpha(kFirms, 2, "second");
    EXPECT_TRUE(UpdateRecord(kFirms));
    PopCurrentRecord(kFirms);
    EXPECT_TRUE(UpdateRecord(kFirms));
    LoadRecord(record, kFirms);
    EXPECT_EQ(Text(kFirms, 1), std::to_string(30 + way));
    EXPECT_EQ(Text(kFirms, 2), way == kFailed ? "first" : "second") << way;
  }
}

class SubrecordsInHandTest : public CurrentRecordTest {
 protected:
  static constexpr int16_t kPhones = 4;

  // Refers into the buffer of the current person, so one must be loaded, and the result must not
  // be kept beyond anything that replaces that buffer.
  static Subrecords& Phones() {
    return *GetSubrecordOfField(GetTable(kPeople), State(kPeople).buffer.get(), kPhones);
  }
  // As "Create subrecord" and "Save record" do it: it stays the current one.
  static void AddPhone(const char* kind) {
    const TableDefinition people = GetTable(kPeople), phones = people.Subtable(kPhones);
    SetPhone(*AppendSubrecord(people, *State(kPeople).buffer, kPhones, NewRecordBuffer(phones)),
             kind);
    EXPECT_TRUE(UpdateRecord(kPeople));
  }
  // Writes straight into the subrecord and doesn't mark the person as changed. Callers do that by
  // appending the subrecord or with BeginRecordChange.
  static void SetPhone(RecordBuffer& phone, const char* kind) {
    SetRecordFieldValue(GetTable(kPeople).Subtable(kPhones), phone, 1, Alpha(kind));
  }
  static std::string KindOf(RecordBuffer* phone) {
    if (!phone) return "none";
    TypedValue kind;
    GetRecordFieldValue(GetTable(kPeople).Subtable(kPhones), phone, 1, kind);
    return std::string(PView(kind.alpha));
  }
  // Makes person 0 the current record, so a test that still needs the buffer in hand has to push
  // it before.
  static std::string StoredPhones() {
    LoadRecord(0, kPeople);
    std::string kinds;
    for (const auto& phone : Phones().all) kinds += KindOf(phone.get()) + " ";
    return kinds;
  }
};

TEST_F(SubrecordsInHandTest, APushedRecordTakesThoseThatAreStoredMeanwhile) {
  std::string stored = StoredPhones();
  // First without a subrecord in hand, then with "home" as the current one. The stored list grows
  // by "work " in the first pass and by "home work " in the second.
  for (const std::string own : {"", "home"}) {
    if (!own.empty()) AddPhone(own.c_str());
    SetAlpha(kPeople, 3, own.empty() ? "typed" : "later");
    ASSERT_TRUE(PushCurrentRecord(kPeople));
    LoadRecord(0, kPeople);
    AddPhone("work");
    PopCurrentRecord(kPeople);
    // The popped record takes "work" over from the server, but the current subrecord must be the
    // one from before the push, or none.
    EXPECT_EQ(KindOf(Phones().current), own.empty() ? "none" : own);
    EXPECT_TRUE(UpdateRecord(kPeople));
    stored += own.empty() ? "work " : own + " work ";
    EXPECT_EQ(StoredPhones(), stored);
    EXPECT_EQ(Text(kPeople, 3), own.empty() ? "typed" : "later");
  }
}

// A method that deletes what it has chosen would delete all others, too.
TEST_F(SubrecordsInHandTest, ChosenOnesStayTheOnlyOnesWhenTheRecordIsStoredMeanwhile) {
  LoadRecord(0, kPeople);
  AddPhone("home");
  AddPhone("work");
  // The selection points at subrecords within the buffer. When the popped record takes the stored
  // values, it has to point at the matching ones, still "work" alone.
  Phones().selection = {Phones().all.back().get()};
  ASSERT_TRUE(PushCurrentRecord(kPeople));
  LoadRecord(0, kPeople);
  SetAlpha(kPeople, 3, "later");
  EXPECT_TRUE(UpdateRecord(kPeople));
  PopCurrentRecord(kPeople);
  EXPECT_EQ(Text(kPeople, 3), "later");
  ASSERT_EQ(Phones().selection.size(), 1);
  EXPECT_EQ(KindOf(Phones().selection.front()), "work");

  EXPECT_TRUE(StartTransaction());
  AddPhone("taken back");
  // The chosen subrecord exists in the cancelled transaction alone. The selection has to be
  // emptied, as it would otherwise point at a subrecord that is gone.
  Phones().selection = {Phones().current};
  CancelTransaction();
  EXPECT_TRUE(Phones().selection.empty());
}

TEST_F(SubrecordsInHandTest, ThoseOfACancelledTransactionAreNotStoredLater) {
  LoadRecord(0, kPeople);
  AddPhone("home");
  const std::string stored = StoredPhones();
  EXPECT_TRUE(StartTransaction());
  AddPhone("taken back");
  // Typed after the save within the transaction, so cancelling takes back the phone but not this
  // text. The next save must store the one without the other.
  SetAlpha(kPeople, 3, "later");
  CancelTransaction();
  EXPECT_EQ(KindOf(Phones().current), "none");
  EXPECT_TRUE(UpdateRecord(kPeople));
  EXPECT_EQ(StoredPhones(), stored);
  EXPECT_EQ(Text(kPeople, 3), "later");
}

TEST_F(SubrecordsInHandTest, AFailedTransactionLeavesTheirChangesForTheNextSave) {
  LoadRecord(0, kPeople);
  AddPhone("home");
  const std::string stored = StoredPhones();
  EXPECT_TRUE(StartTransaction());
  // The phone is changed in place, so the change has to be announced first. That gives the record
  // a chance to note what it was before.
  BeginRecordChange(GetTable(kPeople));
  SetPhone(*Phones().all.back(), "boat");
  EXPECT_TRUE(UpdateRecord(kPeople));
  ASSERT_TRUE(PushCurrentRecord(kPeople));
  gRecordHost.Current().transactionFails = true;
  // The save of "boat" is taken back on the server, while the pushed copy still has it and must
  // treat it as unsaved again.
  EXPECT_FALSE(ValidateTransaction());
  EXPECT_EQ(StoredPhones(), stored);
  SetAlpha(kPeople, 3, "of another");
  EXPECT_TRUE(UpdateRecord(kPeople));
  PopCurrentRecord(kPeople);
  EXPECT_TRUE(UpdateRecord(kPeople));
  // The last five characters, "home ", give way to "boat ". The name that was stored in between
  // stays, because the popped copy hadn't changed that field.
  EXPECT_EQ(StoredPhones(), stored.substr(0, stored.size() - 5) + "boat ");
  EXPECT_EQ(Text(kPeople, 3), "of another");
}

TEST_F(CurrentRecordTest, CopiesLeaveTheCurrentRecordAndItsLockAlone) {
  LoadRecord(0, kFirms);
  const std::unique_ptr<RecordBuffer> copy = LoadRecordCopy(2, kFirms);
  ASSERT_TRUE(copy);
  TypedValue name;
  GetRecordFieldValue(GetTable(kFirms), copy.get(), 2, name);
  EXPECT_EQ(std::string_view(PView(name.alpha)), "Oslo");
  EXPECT_EQ(Text(kFirms, 2), "Rio");
  EXPECT_FALSE(LoadRecordCopy(99, kFirms));
  OtherClient other;
  other.Do([] {
    // The copy was read without a lock, so the other client gets the record for itself.
    LoadRecord(2, kFirms);
    EXPECT_FALSE(State(kFirms).withoutLock);
  });
}

TEST_F(CurrentRecordTest, ProcessesThatEndLeaveNoLocks) {
  OtherClient other;
  other.Do([] {
    EXPECT_TRUE(StartTransaction());
    LoadRecord(0, kFirms);
    EXPECT_TRUE(PushCurrentRecord(kFirms));
    LoadRecord(1, kFirms);
    // Ends the process with an open transaction, a pushed record 0 and a current record 1. The
    // locks of both have to go, though nobody has popped, unloaded or cancelled anything.
    ReleaseTableStates();
  });
  for (const int32_t record : {0, 1}) {
    LoadRecord(record, kFirms);
    EXPECT_FALSE(State(kFirms).withoutLock) << record;
  }
  // The other client's states were released above, so it gets new ones before it ends itself.
  other.Do([] { InitTableStates(gRecordHost.Current()); });
}

TEST_F(CurrentRecordTest, ProcessesThatEndLeaveNoFormsAroundRows) {
  const int form = 0;  // later forms may lie at the same address
  LoadRecord(0, kFirms);
  // Puts firm 0 aside under the address of the form. The process then ends while this object still
  // exists, so the entry has to go with the table states.
  const RelatedRecordsAside ofEndedProcess(kPeople, &form);
  ReleaseTableStates();
  InitTableStates(gRecordHost.Current());
  LoadRecord(1, kFirms);
  const RelatedRecordsAside ofOtherForm(kPeople);
  LoadRecord(2, kFirms);
  const TableDefinition firms = GetTable(kFirms);
  // No record is put aside for this form any more, so it gets the current one, record 2. An entry
  // left by the ended process would give it a stranger's record.
  EXPECT_EQ(GetRecordOfForm(&form, firms), GetCurrentRecordBuffer(firms));
}

TEST_F(CurrentRecordTest, AccessGroupsAreAsked) {
  // The user belongs to no group, so whatever is tied to a group is refused.
  gUserHost.BelongsToGroup = [](int16_t) { return false; };
  LoadRecord(0, kFirms);
  EXPECT_FALSE(State(kFirms).isLoaded);
  EXPECT_EQ(GetLastRequestError(), kAccessRefusedError);
  EXPECT_TRUE(RecordAbortFlag());
  LoadRecord(kNewRecord, kFirms);
  EXPECT_FALSE(SaveCurrentRecord(kFirms));
  EXPECT_FALSE(DeleteRecordOnServer(kFirms, 1));
  // The refused load shows in the request error and the abort flag alone; the save and the
  // deletion are reported, one entry each.
  EXPECT_EQ(gReports, (std::vector<std::pair<int16_t, int16_t>>{{64, -9991}, {65, -9991}}));
}

TEST_F(CurrentRecordTest, TellsThatAQueryWasRefused) {
  QueryCriterion criterion = CriterionOfField({99, kFirms, 0, {}}, kFirms);
  ASSERT_TRUE(ParseQueryValue("Oslo", kAlphaField, criterion));
  std::ignore = RunQueryLines(kFirms, std::span(&criterion, 1), QueryRange::kWholeTable);
  EXPECT_EQ(gReports, (std::vector<std::pair<int16_t, int16_t>>{{83, -10603}}));
  std::ignore = RunQueryLines(kFirms, {}, QueryRange::kWholeTable);
  EXPECT_EQ(gReports.size(), 1u) << "there was nothing to ask for";
}

TEST_F(CurrentRecordTest, MissingRecordsLeaveNone) {
  LoadRecord(77, kFirms);
  EXPECT_FALSE(State(kFirms).isLoaded);
  // A record that doesn't exist is no error for the user: nothing is loaded or reported. Going to
  // it with a selection leaves that empty.
  EXPECT_TRUE(gReports.empty());
  GotoRecordNumber(77, kFirms, true);
  EXPECT_EQ(State(kFirms).selectionCount, 0);
}

TEST_F(CurrentRecordTest, RelationsBringTheOtherTablesAlong) {
  LoadRecord(0, kPeople, {.manyToOne = true, .oneToMany = true});
  EXPECT_EQ(Text(kPeople, 3), "Ann");
  EXPECT_EQ(State(kFirms).record, 0);
  // At first the firm is known by its number alone, and reading a field fetches the rest. This
  // check must therefore come before the one of the name.
  EXPECT_EQ(State(kFirms).buffer->content, RecordBuffer::kNotLoaded);
  EXPECT_EQ(Text(kFirms, 2), "Rio");
  EXPECT_EQ(State(kFirms).selectionCount, 1);

  LoadRecord(0, kFirms, {.oneToMany = true});
  EXPECT_EQ(State(kPeople).selectionCount, 2);
  // The related people are selected, but none of them is loaded and so none is locked.
  EXPECT_EQ(State(kPeople).record, kNoRecord);
}

TEST_F(CurrentRecordTest, WhatCouldNotBeReadIsNotSavedOverTheRecord) {
  LoadRecord(0, kFirms);
  // A stub stands for a record whose contents haven't arrived. Saving it would replace the stored
  // fields with empty ones, so the save has to refuse and leave "Rio" on the server.
  State(kFirms).buffer = NewRecordStub(99);
  EXPECT_FALSE(UpdateRecord(kFirms));
  EXPECT_TRUE(RecordAbortFlag());
  LoadRecord(0, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "Rio");
}

TEST_F(CurrentRecordTest, SavesThatFailLeaveEverythingForAnotherTry) {
  LoadRecord(0, kPeople, {.manyToOne = true});
  SetLongint(kFirms, 1, 2);  // another firm has it
  EXPECT_FALSE(SaveCurrentRecordAndRelated(kPeople, {}, true));
  EXPECT_TRUE(State(kFirms).isModified);
  TypedValue old;
  // The old value must still be the stored 1 and not the refused 2, because the next save compares
  // against it.
  GetOldFieldValue(GetTable(kFirms), State(kFirms).buffer.get(), 1, old);
  EXPECT_EQ(old.longint, 1);

  LoadRecord(kNewRecord, kFirms);
  SetLongint(kFirms, 1, 2);
  EXPECT_FALSE(SaveCurrentRecord(kFirms));
  // If the record no longer counted as new, another try would change a record instead of adding
  // one.
  EXPECT_TRUE(State(kFirms).buffer->isNew);
}

// The user may look at firms, but not change them.
class FirmsToLookAtTest : public RecordsTest {
 protected:
  FirmsToLookAtTest() : RecordsTest(WithRights()) {}

 private:
  // Runs before the constructor of the base class, so the data files are there when the database
  // described by the text is opened.
  static std::string WithRights() {
    std::ofstream(TestHomeFolder() + "/firms.csv") << kFirmsData;
    std::ofstream(TestHomeFolder() + "/people.csv") << kPeopleData;
    std::string text = kDatabase;
    // Inserted just before the second table, which makes it the last line about the first one, the
    // firms.
    text.insert(text.find("table 2"), "  access change 1\n");
    return text;
  }
};

TEST_F(FirmsToLookAtTest, RecordsAreSavedWithAllThatBelongsToThemOrNotAtAll) {
  gUserHost.BelongsToGroup = [](int16_t group) { return group != 1; };
  LoadRecord(0, kPeople, {.manyToOne = true});
  SetAlpha(kPeople, 3, "Anna");
  SetAlpha(kFirms, 2, "Lima");
  // The change of the person would be allowed by itself. Since the firm is refused, neither may be
  // stored, and "Ann" is still there when the record is loaded again.
  EXPECT_FALSE(SaveCurrentRecordAndRelated(kPeople, {}, true));
  EXPECT_EQ(gReports, (std::vector<std::pair<int16_t, int16_t>>{{67, -9991}}));
  UnloadCurrentRecord(kPeople);
  LoadRecord(0, kPeople);
  EXPECT_EQ(Text(kPeople, 3), "Ann");
}

TEST_F(CurrentRecordTest, NothingIsPushedWithoutMemoryForTheCopy) {
  LoadRecord(0, kFirms);
  // The copy can't be made. The push must fail as a whole, with nothing on the stack and the
  // current record still locked.
  TestFailAlloc(1);
  EXPECT_FALSE(PushCurrentRecord(kFirms));
  EXPECT_TRUE(State(kFirms).pushed.empty());
  EXPECT_FALSE(State(kFirms).withoutLock);
}

TEST_F(CurrentRecordTest, RelationsAreFollowedFromARecordThatStays) {
  LoadRecord(0, kPeople);
  SetLongint(kPeople, 2, 3);
  const int32_t changes = State(kPeople).changeCount;
  // Follows the relation from the value in the buffer, the unsaved 3, and not from the stored one.
  // The record isn't loaded again, so its changes and their count stay as they are.
  LoadRecord(kKeepRecord, kPeople, {.manyToOne = true});
  EXPECT_EQ(Text(kFirms, 2), "Oslo");
  EXPECT_EQ(State(kPeople).record, 0);
  EXPECT_TRUE(State(kPeople).isModified);
  EXPECT_EQ(State(kPeople).changeCount, changes);

  LoadRecord(0, kFirms);
  LoadRecord(kKeepRecord, kFirms, {.oneToMany = true});
  EXPECT_EQ(State(kPeople).selectionCount, 2);
}

// After the user has entered a value, the client follows the relations itself.
TEST_F(CurrentRecordTest, OneFieldsRelationsAreFollowedByTheClient) {
  LoadRecord(kNewRecord, kPeople);
  SetLongint(kPeople, 2, 3);
  // Works from the buffer that is passed in, so it also serves a new record that the server
  // doesn't know yet.
  LoadRelatedRecords(kPeople, {.manyToOne = true}, GetTable(kPeople), State(kPeople).buffer.get(),
                     2);
  EXPECT_EQ(Text(kFirms, 2), "Oslo");
  EXPECT_EQ(State(kPeople).record, kNewRecord);

  LoadRecord(0, kFirms);
  LoadRelatedRecords(kFirms, {.oneToMany = true}, GetTable(kFirms), State(kFirms).buffer.get(), 1);
  EXPECT_EQ(State(kPeople).selectionCount, 2);
  UnloadCurrentRecord(kFirms);
  // Without a record there is no value to relate to, so the selection is emptied instead of
  // keeping the two people from before.
  LoadRelatedRecords(kFirms, {.oneToMany = true}, GetTable(kFirms), nullptr, 1);
  EXPECT_EQ(State(kPeople).selectionCount, 0);
}

TEST_F(CurrentRecordTest, RelatedRecordsAreSavedWhenTheyWereChanged) {
  LoadRecord(0, kPeople, {.manyToOne = true});
  SetAlpha(kPeople, 3, "Anna");
  SetAlpha(kFirms, 2, "Lima");
  EXPECT_TRUE(SaveCurrentRecordAndRelated(kPeople, {}, true));
  LoadRecord(1, kFirms);
  LoadRecord(0, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "Lima");

  LoadRecord(0, kPeople, {.manyToOne = true});
  SetAlpha(kFirms, 2, "Quito");
  // The firm is skipped, and the save still succeeds. Its change stays in hand, unsaved.
  gRecordHost.Current().tablesLeftAlone.Add(kFirms);
  EXPECT_TRUE(SaveCurrentRecordAndRelated(kPeople, {}, true));
  EXPECT_TRUE(State(kFirms).isModified) << "read-only tables are left alone";
  // The callback has a say in whether the record is saved. Even if it agrees, the save fails when
  // the callback has unloaded the record, as there is nothing left to store.
  const auto validate = [](bool throwsAway, bool answer) {
    return SaveCurrentRecordAndRelated(
        kPeople,
        [=] {
          if (throwsAway) UnloadCurrentRecord(kPeople);
          return answer;
        },
        true);
  };
  EXPECT_FALSE(validate(false, false)) << "the form has refused it";
  EXPECT_FALSE(validate(true, true)) << "the form has thrown the record away";
}

TEST_F(CurrentRecordTest, ProcessesSetTheirOwnRelations) {
  const TableDefinition people = GetTable(kPeople);
  EXPECT_TRUE(IsFieldFlagged(people, 2));
  EXPECT_TRUE(IsOneToManyTarget(kFirms, 1));
  // Field 3 has no relation that could be made automatic, so this is refused. Field 2 has one.
  EXPECT_FALSE(SetFieldAutoRelations(people, 3, RelationChange::kAutomatic, RelationChange::kNone));
  EXPECT_TRUE(SetFieldAutoRelations(people, 2, RelationChange::kManual, RelationChange::kManual));
  EXPECT_FALSE(IsFieldFlagged(people, 2));
  EXPECT_FALSE(IsOneToManyTarget(kFirms, 1));
  LoadRecord(0, kPeople, {.manyToOne = true});
  EXPECT_EQ(State(kFirms).record, kNoRecord) << "the server knows too";

  // The switch for the whole process goes before the manual setting of the field, but doesn't
  // replace it: once it is off, that setting could apply again.
  gRecordHost.Current().allManyToOneAutomatic = true;
  EXPECT_TRUE(IsFieldFlagged(people, 2));
  gRecordHost.Current().allManyToOneAutomatic = false;
  // Drops the process's own settings, so what the structure says counts again.
  SetTableAutoRelations(people, RelationChange::kOfStructure, RelationChange::kOfStructure);
  EXPECT_TRUE(IsOneToManyTarget(kFirms, 1));
}

// Windows are drawn under the alert, and their records can't be loaded.
TEST_F(CurrentRecordTest, NothingMoreIsReportedWhileTheUserReadsThatTheServerIsLost) {
  // The silent case has to come first: reports collect in gReports, so one from the other case
  // would still be there.
  for (const bool isRead : {true, false}) {
    gLinkHost.Current().alertShowing = isRead;
    FailRecord(kRecordNotRead, kZvNetConnectionLost, kFirms, 0);
    EXPECT_EQ(gReports.empty(), isRead);
  }
}

}  // namespace
}  // namespace zv
