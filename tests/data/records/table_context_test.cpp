/*
 * Checks the contexts through which a list or form walks a selection, creates records and deletes
 * them, both for tables and for the subrecords inside a record. A context works on the shared
 * state of its table, so loading a record elsewhere changes what it sees, and the tests switch
 * freely between the two. A subtable's context depends on the current parent record, and its
 * changes are stored when that is saved. Two tests draw rows in between, which must leave the
 * process's own records and locks as they were.
 */
#include "data/records/table_context.h"

#include "data/records/drawn_records.h"
#include "data/records/named_sets.h"
#include "data/records/record_save.h"
#include "data/records/selection_arrays.h"
#include "data/records/transaction.h"
#include "lang/values/array_value.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

using TableContextTest = RecordsTest;

TEST_F(TableContextTest, WalksASelection) {
  SelectAllRecords(kFirms);
  const Counted<VDBTableContext> firms = VDBTableContext::Make(GetTable(kFirms));
  EXPECT_EQ(firms->GetRecordsInSelection(), 3);
  EXPECT_EQ(firms->GetPosition(), 0);
  EXPECT_FALSE(firms->HasPrevious());
  EXPECT_TRUE(firms->HasNext());
  const uint32_t serial = GetContextRecordSerial(*firms);
  firms->GoToPosition(0);
  EXPECT_EQ(GetContextRecordSerial(*firms), serial) << "it stays loaded";

  EXPECT_TRUE(firms->LoadRecordAt(2, {}));
  EXPECT_EQ(Text(kFirms, 2), "Oslo");
  EXPECT_FALSE(firms->HasNext());
  EXPECT_FALSE(firms->LoadRecordAt(3, {}));
  // Set behind the context's back, a position past the last record counts as no position at all.
  State(kFirms).position = 3;
  EXPECT_EQ(firms->GetPosition(), -1);
  EXPECT_FALSE(firms->HasPrevious());
  firms->GoToPosition(1);
  // Going to another position doesn't load its record; LoadRecordAt does that.
  EXPECT_EQ(firms->GetRecordBuffer(), nullptr);
  firms->UnloadRecord(false);
  EXPECT_EQ(firms->GetPosition(), -1);
}

TEST_F(TableContextTest, CreatesAndDeletesRecords) {
  SelectAllRecords(kFirms);
  const Counted<VDBTableContext> firms = VDBTableContext::Make(GetTable(kFirms));
  EXPECT_TRUE(firms->CreateRecord());
  EXPECT_EQ(firms->GetRecordsInSelection(), 4);
  EXPECT_EQ(firms->GetPosition(), 3);
  EXPECT_EQ(State(kFirms).record, 3);
  EXPECT_FALSE(firms->CreateRecord()) << "its number is the same as that of the first one";
  // After the failed creation no record is in hand, not even the one created before.
  EXPECT_EQ(firms->GetRecordBuffer(), nullptr);

  EXPECT_TRUE(firms->DeleteRecordAt(0, false));
  EXPECT_EQ(firms->GetRecordsInSelection(), 3);
  // Record 0 is gone and the rest move up, leaving 1, 2 and 3 at positions 0 to 2. Position 3 is
  // therefore refused below.
  EXPECT_EQ(GetSelectedRecordNumber(0, kFirms), 1);
  EXPECT_FALSE(firms->DeleteRecordAt(3, false));

  VUserSet highlighted(kFirms);
  // Bits 1 and 2 stand for record numbers, not positions. Of the records 1, 2 and 3, the one
  // created above remains.
  highlighted.SetRecords({{0b110, 0}, 3});
  EXPECT_TRUE(static_cast<VDBTableContext_Table&>(*firms).DeleteUserSetRecords(highlighted));
  EXPECT_EQ(firms->GetRecordsInSelection(), 1);
}

TEST_F(TableContextTest, RecordsInUseStay) {
  OtherClient other;
  other.Do([] { LoadRecord(0, kFirms); });
  SelectAllRecords(kFirms);
  const Counted<VDBTableContext> firms = VDBTableContext::Make(GetTable(kFirms));
  EXPECT_FALSE(firms->DeleteRecordAt(0, false));
  // The user gets a report, while the database error stays 0.
  EXPECT_EQ(gReports.back(), (std::pair<int16_t, int16_t>{65, -9986}));
  EXPECT_EQ(DatabaseErrorValue(), 0);
  EXPECT_EQ(firms->GetRecordsInSelection(), 3) << "it stays selected";
}

TEST_F(TableContextTest, DeletesManyInPartsAndKeepsWhatOthersHold) {
  constexpr int32_t kCount = 10'001;
  OwnedValue ids;
  InitLongintArrayValue(ids);
  ASSERT_TRUE(ResizeArrayValue(ids, kCount));
  // The numbers run from 101 to 10,101 and so avoid the keys 1 to 3 that the firms have already.
  for (int32_t i = 1; i <= kCount; ++i) SetNumericArrayElement(ids, i, 100 + i);
  ACVCritArray arrays(kFirms);
  arrays.AddValueEntry(std::move(ids), 0, 1);
  ASSERT_TRUE(arrays.ArraysToSelection(false));
  OtherClient other;
  other.Do([] { LoadRecord(1, kFirms); });

  SelectAllRecords(kFirms);
  const Counted<VDBTableContext> firms = VDBTableContext::Make(GetTable(kFirms));
  VUserSet highlighted(kFirms);
  // Three firms and 10,001 new ones have the record numbers 0 to 10,003.
  for (int32_t record = 0; record < 3 + kCount; ++record) highlighted.Add(record);
  // False because one record couldn't be deleted, though all the others are. It stays selected,
  // and the locked set names it.
  EXPECT_FALSE(static_cast<VDBTableContext_Table&>(*firms).DeleteUserSetRecords(highlighted));
  EXPECT_EQ(firms->GetRecordsInSelection(), 1);
  VUserSet locked(kFirms);
  ASSERT_TRUE(LoadNamedSetIntoUserSet(locked, kLockedSet));
  EXPECT_EQ(locked.Count(), 1);
  EXPECT_TRUE(locked.Contains(1));
}

TEST_F(TableContextTest, ViewsSeeTheSelectionThatFollowsADeletion) {
  SelectAllRecords(kFirms);
  const Counted<VDBTableContext> firms = VDBTableContext::Make(GetTable(kFirms));
  VUserSet highlighted(kFirms);
  highlighted.Add(1);
  EXPECT_TRUE(static_cast<VDBTableContext_Table&>(*firms).DeleteUserSetRecords(highlighted));
  const int32_t stamp = firms->GetSelectionStamp();
  SelectAllRecords(kFirms);
  // A stamp left over from the deletion would let a view go on showing the old selection.
  EXPECT_NE(firms->GetSelectionStamp(), stamp);
}

TEST_F(TableContextTest, DeletesWhatTheOpenTransactionHasAdded) {
  ASSERT_TRUE(StartTransaction());
  LoadRecord(kNewRecord, kFirms);
  SetLongint(kFirms, 1, 4);
  ASSERT_TRUE(SaveCurrentRecord(kFirms));
  VUserSet highlighted(kFirms);
  // The number that the record got inside the transaction must be good enough to delete it there.
  // The count is back at 3 after validation.
  highlighted.Add(State(kFirms).record);
  const Counted<VDBTableContext> firms = VDBTableContext::Make(GetTable(kFirms));
  EXPECT_TRUE(static_cast<VDBTableContext_Table&>(*firms).DeleteUserSetRecords(highlighted));
  EXPECT_TRUE(ValidateTransaction());
  EXPECT_EQ(CountRecordsOnServer(kFirms), 3);
}

// The row that is drawn last has another firm than the person in hand.
TEST_F(TableContextTest, DrawnRecordsLeaveNothingBehind) {
  LoadRecord(0, kPeople, {.manyToOne = true});
  SelectAllRecords(kPeople);
  // The person is loaded again because a new selection was made in between; this also brings the
  // related firm, Rio, into hand.
  LoadRecord(0, kPeople, {.manyToOne = true});
  // Left unsaved, so that drawing has something to lose if it doesn't put the buffer back.
  SetAlpha(kFirms, 2, "Lima");
  const int32_t firms = State(kFirms).selectionCount, stamp = State(kFirms).selectionChanges;
  {
    DrawnRecords rows(kPeople);
    // Cid is at position 2 and his firm is Oslo, so both tables now hold a record other than the
    // one being entered.
    rows.Show(2, DrawnRecords::Related::kYes);
    EXPECT_EQ(Text(kPeople, 3), "Cid");
    EXPECT_EQ(Text(kFirms, 2), "Oslo");
    LoadRecord(0, kPeople);  // as the method of a row may do
  }
  EXPECT_EQ(Text(kPeople, 3), "Ann");
  EXPECT_EQ(Text(kFirms, 2), "Lima");
  EXPECT_EQ(State(kPeople).position, 0);
  EXPECT_EQ(State(kFirms).selectionCount, firms);
  EXPECT_EQ(State(kFirms).selectionChanges, stamp);
  // The first check sees what the client remembers. After this the count comes from the server,
  // whose selection drawing might have changed.
  RefreshAllTableCounts();
  EXPECT_EQ(State(kFirms).selectionCount, firms) << "on the server, too";

  OtherClient other;
  other.Do([] {
    for (const int16_t table : {kFirms, kPeople}) {
      LoadRecord(0, table);
      // Both records were held before the drawing and must still be held after it. Firm 2 was
      // merely drawn and must be free for others.
      EXPECT_TRUE(State(table).lockedByOther) << table;
    }
    LoadRecord(2, kFirms);
    EXPECT_FALSE(State(kFirms).lockedByOther);
  });
  EXPECT_TRUE(UpdateRecord(kFirms));
}

// As a row's method may do, for which the server has then another selection.
TEST_F(TableContextTest, SearchesWhileDrawingAreKnownAfterwards) {
  SelectAllRecords(kPeople);
  SelectAllRecords(kFirms);
  // Fetches a number of the old selection. It must not be taken for one of the new selection
  // later.
  EXPECT_EQ(GetSelectedRecordNumber(0, kFirms), 0);
  {
    DrawnRecords rows(kPeople);
    rows.Show(0, DrawnRecords::Related::kYes);
    SelectOneRecord(kFirms, 1);
    // Shows another row after the search, so that the selection made in between isn't mistaken for
    // one that drawing caused and has to undo.
    rows.Show(1, DrawnRecords::Related::kYes);
  }
  EXPECT_EQ(State(kFirms).selectionCount, 1);
  EXPECT_EQ(GetSelectedRecordNumber(0, kFirms), 1);
}

TEST_F(TableContextTest, WalksSubrecords) {
  LoadRecord(0, kPeople);
  const TableDefinition phones = GetTable(kPeople).Subtable(4);
  const Counted<VDBTableContext> context = VDBTableContext::Make(phones);
  EXPECT_EQ(context->OwnerTable(), kPeople);
  EXPECT_EQ(context->GetOwner().field, 4);
  EXPECT_EQ(context->GetPosition(), -1);
  EXPECT_FALSE(context->LoadRecordAt(0, {}));

  for (const char* number : {"100", "200", "300"}) {
    const int32_t stamp = context->GetSelectionStamp();
    EXPECT_TRUE(context->CreateRecord());
    // The stamp changes with each new subrecord, which tells a view that its rows are out of date.
    EXPECT_NE(context->GetSelectionStamp(), stamp);
    SetRecordFieldValue(phones, *context->GetRecordBuffer(), 2, Alpha(number));
  }
  EXPECT_EQ(context->GetPosition(), 2);
  EXPECT_FALSE(context->HasNext());
  // Subrecords are part of the person, so adding them marks the person as changed and UpdateRecord
  // stores them.
  EXPECT_TRUE(State(kPeople).isModified);
  EXPECT_TRUE(UpdateRecord(kPeople));

  LoadRecord(1, kPeople);
  // The context follows the current person: Bob has no phones, and Ann's three are back once she
  // is loaded.
  EXPECT_EQ(context->GetRecordsInSelection(), 0);
  LoadRecord(0, kPeople);
  EXPECT_EQ(context->GetRecordsInSelection(), 3);
  EXPECT_TRUE(context->LoadRecordAt(1, {}));
  EXPECT_EQ(Text(phones, 2), "200");
  EXPECT_TRUE(context->HasPrevious());
  EXPECT_TRUE(context->DeleteRecordAt(1, false));
  EXPECT_TRUE(UpdateRecord(kPeople));
  LoadRecord(0, kPeople);
  context->GoToPosition(1);
  // With "200" deleted, "300" has moved from position 2 to 1, also after saving and loading.
  EXPECT_EQ(Text(phones, 2), "300");

  VUserSet highlighted(0);
  // Here the bits count the subrecords of the current person. The first of two, "100", goes and
  // "300" is left.
  highlighted.SetRecords({{0b01}, 2});
  static_cast<VDBTableContext_SubTable&>(*context).DeleteSetRecords(highlighted);
  EXPECT_EQ(context->GetRecordsInSelection(), 1);
  context->GoToPosition(0);
  EXPECT_EQ(Text(phones, 2), "300");

  // The push keeps the subrecord that is current.
  EXPECT_TRUE(PushCurrentRecord(kPeople));
  LoadRecord(1, kPeople);
  PopCurrentRecord(kPeople);
  EXPECT_EQ(Text(phones, 2), "300");
  UnloadCurrentRecord(kPeople);
  EXPECT_EQ(context->GetRecordsInSelection(), 0);
  // Without a person in hand there is nothing that a subrecord could belong to.
  EXPECT_FALSE(context->CreateRecord());
}

}  // namespace
}  // namespace zv
