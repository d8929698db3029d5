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
  for (int i = 0; i < 2; ++i) {
    SetAlpha(kFirms, 2, "Wrong");
    earlier.BringBack(kFirms);
    EXPECT_EQ(Text(kFirms, 2), "Lima");
    EXPECT_TRUE(State(kFirms).isModified);
  }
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
  EarlierChanges().BringBack(kFirms);
  fServer.Refuse("");
  EXPECT_FALSE(State(kFirms).isLoaded);
  EXPECT_NE(DatabaseErrorValue(), 0);
  EXPECT_TRUE(UpdateRecord(kFirms));
  LoadRecord(0, kFirms);
  EXPECT_EQ(Text(kFirms, 2), "Rio");
  EXPECT_FALSE(State(kFirms).withoutLock) << "its lock was given back";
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
