/*
 * Checks how EarlierChanges puts a record back after edits that are to be dropped. The tests load
 * a record, change it, call Note or leave it out, change it again and call BringBack, then look at
 * the table's State and its fields. With a note, the unsaved changes of that moment return;
 * without one, or once the record has been saved, it is read again from the server.
 */
#include "data/records/earlier_changes.h"

#include "data/records/record_save.h"
#include "tests/data/records/records_fixture.h"

namespace zv {
namespace {

class EarlierChangesTest : public RecordsTest {};

TEST_F(EarlierChangesTest, AreLeftAloneUntilTheyAreSaved) {
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "Lima");
  EarlierChanges earlier;
  earlier.Note();
  // Twice, because bringing the record back must not use up what was noted.
  for (int i = 0; i < 2; ++i) {
    SetAlpha(kFirms, 2, "Wrong");
    earlier.BringBack(kFirms);
    EXPECT_EQ(Text(kFirms, 2), "Lima");
    EXPECT_TRUE(State(kFirms).isModified);
  }
  // Saving makes the noted "Lima" outdated. BringBack must then give the saved "Lisboa",
  // unmodified and with its lock still held.
  SetAlpha(kFirms, 2, "Lisboa");
  EXPECT_TRUE(UpdateRecord(kFirms));
  SetAlpha(kFirms, 2, "Wrong");
  earlier.BringBack(kFirms);
  EXPECT_EQ(Text(kFirms, 2), "Lisboa");
  EXPECT_FALSE(State(kFirms).isModified);
  EXPECT_FALSE(State(kFirms).withoutLock);
}

TEST_F(EarlierChangesTest, WhatCantBeReadAgainIsNotSavedEither) {
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "Wrong");
  fServer.Refuse("2 -10605");
  // Nothing was noted, so the record has to be read again, which the server refuses. It is then
  // unloaded rather than left with "Wrong" in it, and UpdateRecord succeeds without writing
  // anything.
  EarlierChanges().BringBack(kFirms);
  fServer.Refuse("");
  EXPECT_FALSE(State(kFirms).isLoaded);
  EXPECT_NE(DatabaseErrorValue(), 0);
  EXPECT_TRUE(UpdateRecord(kFirms));
  LoadRecord(0, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "Rio");
  EXPECT_FALSE(State(kFirms).withoutLock) << "its lock was given back";
}

// A form may be open for the subrecord, and its Cancel must not take another one back.
TEST_F(EarlierChangesTest, ASubrecordIsNeverTakenForItsNeighbour) {
  constexpr int16_t kPhones = 4;
  const TableDefinition people = GetTable(kPeople), phones = people.Subtable(kPhones);
  // Asks State for the buffer at each call, so it stays right when the buffer has been exchanged
  // in between.
  const auto subrecords = [&] {
    return GetSubrecordOfField(people, State(kPeople).buffer.get(), kPhones);
  };
  const auto current = [&]() -> std::string {
    TypedValue kind;
    if (!subrecords()->current) return "none";
    GetRecordFieldValue(phones, subrecords()->current, 1, kind);
    return std::string(PView(kind.alpha));
  };
  LoadRecord(0, kPeople);
  for (const char* kind : {"home", "work", "boat"}) {
    RecordBuffer& buffer = *State(kPeople).buffer;
    RecordBuffer* phone = AppendSubrecord(people, buffer, kPhones, NewRecordBuffer(phones));
    SetRecordFieldValue(phones, *phone, 1, Alpha(kind));
  }
  ASSERT_TRUE(UpdateRecord(kPeople));
  // With "work" current at index 1, deleting "home" moves it to index 0. BringBack restores all
  // three, and index 0 is "home" again, so going by index would pick the wrong one. With a note
  // "work" is found again; without one no subrecord is current.
  for (const bool isNoted : {true, false}) {
    subrecords()->current = subrecords()->all[1].get();
    EarlierChanges earlier;
    if (isNoted) earlier.Note();
    subrecords()->current = subrecords()->all[0].get();
    DeleteSubrecord(people, *State(kPeople).buffer, kPhones, false);
    subrecords()->current = subrecords()->all[0].get();
    EXPECT_EQ(current(), "work");
    earlier.BringBack(kPeople);
    EXPECT_EQ(subrecords()->all.size(), 3u);
    EXPECT_EQ(current(), isNoted ? "work" : "none");
  }
}

TEST_F(EarlierChangesTest, ALostServerIsNotReportedAgain) {
  LoadRecord(0, kFirms);
  SetAlpha(kFirms, 2, "Wrong");
  fServer.Kill();
  EarlierChanges().BringBack(kFirms);
  EXPECT_FALSE(State(kFirms).isLoaded);
  EXPECT_TRUE(gReports.empty());
  fServer.Restart();
}

}  // namespace
}  // namespace zv
