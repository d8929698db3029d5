/*
 * Runs the entry of records as a method does, in calls that return only when the user has left the
 * form. All typing and clicking is therefore queued before the call, and has to include something
 * that ends the form. Accepting gives true, while cancelling and deleting the record give false.
 * Afterwards the tests compare the current record with the stored ones to see what was saved.
 */
#include "forms/runtime/entry/entry_loop.h"

#include "data/records/selection.h"
#include "lang/interp/scheduler/record_locks.h"
#include "platform/draw/draw_test.h"
#include "tests/forms/runtime/entry/entry_fixture.h"

namespace zv {
namespace {

constexpr char kForm[] = R"(
field Name at 10,10 200x20
button bNext "Next" at 10,60 70x20 action=3
button bDelete "Delete" at 90,60 70x20 action=7
button bCancel "Cancel" at 10,90 70x20 action=cancel
default bOK "OK" at 90,90 70x20 action=accept
entry vWord at 10,120 200x20
)";

// A method waits for the loop; the user has the name selected when it begins.
class EntryLoopTest : public RecordEntryTest {
 protected:
  // Points name the vertical place first: 65 down and 20 across lies in bNext, which covers 60 to
  // 80 down and 10 to 80 across.
  static constexpr Point kNext{65, 20}, kDelete{65, 100}, kCancel{95, 20}, kOK{95, 100};

  void SetUp() override {
    ServeFirms(kForm);
    SelectAllRecords(kFirms);
  }
  void TearDown() override {
    // The loop makes its own entry and leaves the one of the fixture empty, so the checks in Close
    // don't run for these tests.
    EXPECT_EQ(EntryOfWindow(window), nullptr);
    for (const int32_t record : {0, 1, 2}) EXPECT_LE(WhoLockedRecord(kFirms, record), 0) << record;
    RecordEntryTest::TearDown();
  }
  // Reads a copy of its own, so that it shows what is stored and not what is being edited in the
  // current record.
  static std::string NameOf(int32_t record) {
    const auto firm = LoadRecordCopy(record, kFirms);
    TypedValue name;
    GetRecordFieldValue(GetTable(kFirms), firm.get(), kName, name);
    return std::string(ValueText(name));
  }
};

TEST_F(EntryLoopTest, SavesWhatTheUserAccepts) {
  UiType("Lima");
  UiClick(window, kOK);
  EXPECT_TRUE(RunRecordEntry(GetTable(kFirms)));
  UnloadCurrentRecord(kFirms);
  EXPECT_EQ(NameOf(0), "Lima");
}

// Next saves the first record and shows the second. Cancel then drops only what was typed into
// that one, so Lima stays and Avila is unchanged.
TEST_F(EntryLoopTest, GoesOnToOtherRecordsAndDropsWhatIsCancelled) {
  UiType("Lima");
  UiClick(window, kNext);
  UiType("wrong");
  UiClick(window, kCancel);
  EXPECT_FALSE(RunRecordEntry(GetTable(kFirms)));
  UnloadCurrentRecord(kFirms);
  EXPECT_EQ(NameOf(0), "Lima");
  EXPECT_EQ(NameOf(1), "Avila");
}

TEST_F(EntryLoopTest, ANewRecordBecomesTheSelection) {
  LoadRecord(kNewRecord, kFirms);
  TypedValue id{};
  id.type = kZvLongint;
  // The ID is unique and the firms already use 1 to 3.
  id.longint = 4;
  SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, 1, id);
  UiType("Turku");
  UiClick(window, kOK);
  EXPECT_TRUE(RunRecordEntry(GetTable(kFirms)));
  EXPECT_EQ(State(kFirms).selectionCount, 1);
  EXPECT_EQ(NameOf(*GetSelectedRecordNumber(0, kFirms)), "Turku");
  UnloadCurrentRecord(kFirms);
}

TEST_F(EntryLoopTest, DeletesTheRecordThatShows) {
  LoadRecord(1, kFirms);  // the selection still stands at the first one
  UiClick(window, kDelete);
  // Avila must go, as it is the one on show, and not Rio, where the selection stands. Two of three
  // records remain.
  EXPECT_FALSE(RunRecordEntry(GetTable(kFirms)));
  EXPECT_EQ(State(kFirms).selectionCount, 2);
  EXPECT_EQ(NameOf(0), "Rio");
}

TEST_F(EntryLoopTest, ANamedFormSavesNothing) {
  UiType("Lima");
  UiClick(window, kOK);
  EXPECT_TRUE(RunNamedFormEntry(kFirms, "Entry"));
  EXPECT_EQ(FieldText(kFirms, kName), "Lima") << "the method goes on with it";
  UnloadCurrentRecord(kFirms);
  EXPECT_EQ(NameOf(0), "Rio");
  // No input is queued for this call, because a form that doesn't exist has to return without
  // waiting.
  EXPECT_FALSE(RunNamedFormEntry(kFirms, "Missing"));
}

// As when the method of a record that opens shows it.
TEST_F(EntryLoopTest, WhatIsTypedShowsWhileTheFormBehindIsBeingMade) {
  // The resolver captures nothing, so what it shares with the test has to be static.
  static std::vector<std::string> pictures;
  static CGrafPtr port;
  port = GetWindowPort(window);
  UiSetResolver([](std::string_view, std::string_view, Rect*) {
    // Only the first 28 pixels of the field are compared, so that a blinking caret behind the text
    // can't make the pictures differ.
    constexpr Rect kBeforeCaret{10, 10, 30, 38};
    pictures.push_back(DrawTestText(port, kBeforeCaret));
    return true;
  });
  // Each wait calls the resolver, which takes a picture and says that the object was found. One
  // comes before the typing and one after it.
  UiRun("wait obj before");
  UiType("Lima");
  UiRun("wait obj after");
  UiClick(window, kOK);
  const StPort current(port);
  // A hidden pen draws nothing in the current port, as while a form is being made. ShowPen has to
  // balance it.
  HidePen();
  EXPECT_TRUE(RunNamedFormEntry(kFirms, "Entry"));
  ShowPen();
  UiSetResolver(nullptr);
  ASSERT_EQ(pictures.size(), 2u);
  EXPECT_NE(pictures[0], pictures[1]);
  UnloadCurrentRecord(kFirms);
}

// Behind a question, which this test never answers with Yes, the second key would accept.
TEST_F(EntryLoopTest, EscapeLeavesADialogWithATypedVariableUnasked) {
  for (const bool hasRecord : {true, false}) {
    if (!hasRecord) UnloadCurrentRecord(kFirms);
    // This point lies in vWord, which covers 120 to 140 down.
    UiClick(window, {130, 20});
    UiType("word");
    UiKey("escape");
    EXPECT_FALSE(RunNamedFormEntry(kFirms, "Entry")) << hasRecord;
  }
}

}  // namespace
}  // namespace zv
