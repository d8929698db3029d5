/*
 * Tests how a list of records and the forms opened from it work together: locks, saving,
 * cancelling, walking through the selection, adding, deleting, and drawing. Most tests open a
 * record by a double click or OpenRecord(), type and press buttons through the event queue, then
 * compare the names the server has with those expected. gInMethod is called while a form's method
 * runs, and lets a test interfere at that moment, as by another search. The current record, its
 * position and the selection are shared by the list, its child and the methods, so many tests
 * change one of them in between and check that the others still fit.
 */
#include <tuple>

#include "data/records/record_save.h"
#include "forms/runtime/entry/entry_input.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/process/task_user.h"
#include "net/link/query_lines.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "tests/forms/runtime/colleague.h"
#include "tests/forms/runtime/list/list_fixture.h"
#include "tests/lang/interp/process/test_dialogs.h"

namespace zv {
namespace {

class ListRecordsTest : public ListWindowTest {
 protected:
  // Only those that tell of the record: opened from the list, loaded, saved, closed.
  void NoteRecordEvents() {
    // Each event is added as the form's name and its number, followed by a space, so one string
    // shows both which events came and in what order.
    gInMethod = [this](PView form, int32_t event) {
      constexpr int32_t kNoted[] = {kEventRecordOpens, kEventLoad, kEventValidate,
                                    kEventRecordClosed};
      if (std::ranges::count(kNoted, event))
        events += std::string(form) + std::to_string(event) + " ";
    };
  }
  // By descending ID, which turns Rio Avila Oslo into Oslo Avila Rio.
  static void SortDown() {
    AddQueryLine(kFirms, 0, kID, kSortDown);
    std::ignore = SendSort(kFirms);
  }
  // As a method may do it: the record comes back, but the selection is another one.
  void QueryBesideTheRecord() {
    // Only the record is kept by the push. After the pop the position is still 0, where Oslo now
    // stands, so nothing may rely on it to find the open record.
    ASSERT_TRUE(PushCurrentRecord(kFirms));
    SortDown();
    LoadRecord(GetSelectedRecordNumber(0, kFirms), kFirms);
    State(kFirms).position = 0;
    PopCurrentRecord(kFirms);
    RecordEntryAfterExecute(Shown());
    Shown().menus.UpdateButtons();
  }

  std::string events;
};

TEST_F(ListRecordsTest, SavesWhatIsAcceptedAndDropsWhatIsCancelled) {
  NoteRecordEvents();
  ClickRow(*list, 1, 2);
  ASSERT_TRUE(list->child);
  EXPECT_EQ(&Shown(), list->child.Get());
  EXPECT_TRUE(IsLocked(kFirms, 1));
  Enter("Name", "Lima");
  ClickOn("bOK");
  EXPECT_EQ(&Shown(), list.get());
  // The list's method hears of the opening before the record's form loads, and of the closing
  // after that form has validated.
  EXPECT_EQ(events, "list25 firm1 firm3 list26 ");
  EXPECT_FALSE(IsLocked(kFirms, 1));

  ClickRow(*list, 2, 2);
  Enter("Name", "wrong");
  ClickOn("bCancel");
  EXPECT_EQ(list->endReason, kNoAction);  // the reason is the record's
  EXPECT_FALSE(IsLocked(kFirms, 2));
  EXPECT_EQ(Names(kFirms), "Rio Lima Oslo");
}

// Texts without a ground of their own have the colour that is meant for this one.
TEST_F(ListRecordsTest, ShowsTheOldPictureUntilTheNewOneIsDrawn) {
  const auto picture = [this] { return DrawTestText(GetWindowPort(window)); };
  const std::string rows = picture();
  // Opening and closing a child only changes what is to be drawn. The pixels stay until the next
  // Draw(), so the window never shows an empty state between.
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  EXPECT_EQ(picture(), rows);
  Draw();
  const std::string record = picture();
  EXPECT_NE(record, rows);
  list->child->CancelEntry();
  RecordEntryCloseChildEntry(*list);
  EXPECT_EQ(picture(), record);
  Draw();
  EXPECT_NE(picture(), record);
}

// It is drawn behind them before it has the size of the window.
TEST_F(ListRecordsTest, NothingOldStaysAroundARecordWhoseMethodsShowDialogs) {
  const CGrafPtr port = GetWindowPort(window);
  const RGBColor red{0xFFFF, 0, 0};
  const Rect all{0, 0, 300, 400};
  {
    // The window is filled with red to stand for old content. The pixel tested later, at 350
    // across and 270 down, lies outside all objects of the form.
    const StPort current(port);
    RGBForeColor(&red);
    PaintRect(&all);
    ForeColor(kBlackColor);
  }
  // Begins as red, so the test also fails if the load event never comes.
  uint32_t behind = 0xFF0000;
  gInMethod = [&](PView, int32_t event) {
    if (event != kEventLoad) return;
    DrawFormFrameNow(Shown());
    behind = DrawTestPixel(port, 350, 270);
  };
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  EXPECT_NE(behind, 0xFF0000u);
}

TEST_F(ListRecordsTest, HighlightedRowsAreFilledBetweenTheirObjects) {
  const auto ground = [this](int32_t row) {
    const Rect area = list->GetRowBounds(row);
    // 50 from the left is between ID and Name, so the pixel shows the ground of the row and not
    // that of a field.
    return DrawTestPixel(GetWindowPort(window), area.left + 50, area.top + 9);
  };
  const uint32_t plain = ground(1);
  ClickRow(*list, 1);
  EXPECT_NE(ground(1), plain);
  EXPECT_EQ(ground(2), plain);
  ClickRow(*list, 2);
  EXPECT_EQ(ground(1), plain);
}

TEST_F(ListRecordsTest, NobodyWaitsForWhatNoMethodLooksAt) {
  ClickRow(*list, 2);
  const auto open = [this] {
    const uint64_t before = gLinkHost.Current().requestCount;
    EXPECT_TRUE(list->OpenHighlightedRow());
    const uint64_t requests = gLinkHost.Current().requestCount - before;
    ClickOn("bCancel");
    // Set back so that each run starts from the same position.
    State(kFirms).position = 0;
    return requests;
  };
  // Not counted, so that whatever only a first opening asks for can't upset the comparison.
  open();
  const uint64_t withMethod = open();
  FormRecord& form = GetTable(kFirms).Form(1);
  // Taken out for one run and put back below. Without a method the record needn't be loaded for it
  // and released again, which saves two requests.
  const auto method = std::exchange(form.methodId, {});
  constexpr uint64_t kLoadAndRelease = 2;
  EXPECT_EQ(open(), withMethod - kLoadAndRelease);
  form.methodId = method;
}

TEST_F(ListRecordsTest, WalksThroughTheSelectionInOneChild) {
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  const saisierec* child = list->child.Get();
  // Begins after the first record is open, so the events of that opening are not among those
  // compared.
  NoteRecordEvents();
  Enter("Name", "Lima");
  ClickOn("bNext");
  // The record is validated before the list hears of the next one. No closing event comes between,
  // as the child stays open.
  EXPECT_EQ(events, "firm3 list25 firm1 ");
  ClickOn("bNext");
  EXPECT_EQ(list->child.Get(), child);
  EXPECT_EQ(FieldText(kFirms, kName), "Oslo");
  // The related people follow the record: Cid is the one whose Firm is 3, the ID of Oslo.
  EXPECT_EQ(Names(kPeople), "Cid");
  EXPECT_TRUE(Object("bNext").IsDisabled());
  EXPECT_FALSE(IsLocked(kFirms, 0) || IsLocked(kFirms, 1));
  ClickOn("bBack");
  EXPECT_EQ(FieldText(kFirms, kName), "Avila");
  EXPECT_EQ(Names(kFirms), "Lima Avila Oslo");
}

TEST_F(ListRecordsTest, AddsRecordsUntilOneIsCancelled) {
  ASSERT_TRUE(list->OpenRecord(1, true, 1));  // leaves its position behind
  ClickOn("bCancel");
  ASSERT_TRUE(list->OpenNewRecord(1));
  Enter("ID", "4");
  Enter("Name", "Zeta");
  ClickOn("bOK");
  ASSERT_TRUE(list->child);
  EXPECT_EQ(State(kFirms).record, kNewRecord);
  // Zeta was stored as the fourth record, so the position is 3 and not the 1 that the cancelled
  // record left behind. The form already holds another new record, and only that one is dropped.
  EXPECT_EQ(State(kFirms).position, 3);
  ClickOn("bCancel");
  EXPECT_FALSE(list->child);
  EXPECT_EQ(Names(kFirms), "Rio Avila Oslo Zeta") << "a cancel deletes nothing";
}

TEST_F(ListRecordsTest, ADoubleClickOnOKAddsOneRecord) {
  ASSERT_TRUE(list->OpenNewRecord(1));
  Enter("ID", "4");
  Enter("Name", "Zeta");
  // The first click saves Zeta and brings up an empty record, which the second click must not save
  // as well.
  QueueClick("bOK", 2);
  Play();
  EXPECT_EQ(Names(kFirms), "Rio Avila Oslo Zeta");
  ClickOn("bOK");
  EXPECT_EQ(State(kFirms).selectionCount, 5) << "a later click counts";
}

// The first click of the two must not enter the row: the record would be locked twice.
TEST_F(ListRecordsTest, ADoubleClickBetweenTwoColumnsOpensTheRecord) {
  list->enterRowsInPlace = true;
  const Rect row = list->GetRowBounds(1);
  // 51 misses ID and Name, which leave 46 to 56 free, so the click lands on no field that could be
  // entered.
  const Point between{static_cast<int16_t>(row.top + 9), static_cast<int16_t>(row.left + 51)};
  UiClick(window, between);
  Play();
  EXPECT_FALSE(IsLocked(kFirms, 1));
  UiClick(window, between, 0, 2);
  Play();
  EXPECT_TRUE(list->child);
}

TEST_F(ListRecordsTest, EscapeTakesARowBackBeforeItEndsTheList) {
  // Once for a stored row, which must stay, and once for an added one, which must vanish. Only an
  // escape with no row entered ends the list.
  for (const bool isNew : {false, true}) {
    ASSERT_TRUE(isNew ? list->AddRowInPlace() : list->EnterRowWithFocus(0));
    UiKey("escape");
    Play();
    EXPECT_EQ(list->GetEnteredRow(), kNoRow);
    EXPECT_FALSE(list->entryDone);
    EXPECT_EQ(Names(kFirms), "Rio Avila Oslo");
  }
  UiKey("escape");
  Play();
  EXPECT_TRUE(list->entryDone);
}

// Each try would leave another empty record, which no list shows.
TEST_F(ListRecordsTest, EntersTheAddedRowAlsoWhenAMethodSearchesForOthers) {
  // The search leaves Rio as the only selected record while the new row is being loaded. The added
  // record must still join the selection and be entered, hence "Rio Lima" afterwards.
  gInMethod = [](PView, int32_t event) {
    if (event != kEventLoad) return;
    const OwnedValue name = AlphaValue("Rio");
    AddQueryLine(kFirms, 0, kName, kIsEqual, &name);
    EXPECT_EQ(SendQuery(kFirms, true), 1);
  };
  // Name is readonly in the list form, and typing into the row needs a field that takes text.
  Object("Name").SetEnterable(true);
  ASSERT_TRUE(list->AddRowInPlace());
  UiType("Lima");
  Play();
  ASSERT_TRUE(list->EndRowEntry(true));
  EXPECT_EQ(Names(kFirms), "Rio Lima");
  SelectAllRecords(kFirms);
  EXPECT_EQ(Names(kFirms), "Rio Avila Oslo Lima");
}

TEST_F(ListRecordsTest, CancellingTakesAnAddedRowBack) {
  ASSERT_TRUE(list->AddRowInPlace());
  // Leaving the focus without saving must also remove the record that was added for the row.
  ASSERT_TRUE(list->focus.ValidateFocus(false));
  EXPECT_EQ(Names(kFirms), "Rio Avila Oslo");
}

TEST_F(ListRecordsTest, ShowsWhatIsStoredAfterACancelledTransaction) {
  ASSERT_TRUE(StartTransaction());
  LoadRecord(GetSelectedRecordNumber(0, kFirms), kFirms);
  SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kName, AlphaValue("Bergen"));
  ASSERT_TRUE(UpdateRecord(kFirms));
  UnloadCurrentRecord(kFirms);
  list->Refresh();
  CancelTransaction();
  // The list has read Bergen, which the cancelled transaction took back. It must notice this once,
  // and then find nothing more to do.
  EXPECT_TRUE(list->Refresh());
  EXPECT_FALSE(list->Refresh());
}

// The next click at the same place would meet a record from elsewhere.
TEST_F(ListRecordsTest, StaysInPlaceWhenARecordIsAddedOrDeleted) {
  // Adds 21 records to the three, enough rows to be scrolled by five.
  for (int32_t id = 4; id <= 24; ++id) {
    LoadRecord(kNewRecord, kFirms);
    SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kID, LongValue(id));
    ASSERT_TRUE(SaveCurrentRecord(kFirms));
  }
  SelectAllRecords(kFirms);
  UnloadCurrentRecord(kFirms);
  list->Refresh();
  // Rows of 20 make this 100. Row 7 is thus in sight when its record is deleted.
  const int32_t place = 5 * list->GetRowHeight();
  list->ScrollToV(place, true, VFormContext::ScrollDrawing::kLater);

  ASSERT_TRUE(list->OpenRecord(7, true, 1));
  ClickOn("bDelete");
  EXPECT_EQ(list->GetScrollV(), place) << "from its form";
  list->HighlightRow(7, RowClick::kPlain, false);
  EXPECT_TRUE(list->DeleteHighlighted(false));
  list->Refresh();
  EXPECT_EQ(list->GetScrollV(), place) << "in the list";
  EXPECT_TRUE(DeleteRecordOnServer(kFirms, *GetSelectedRecordNumber(7, kFirms)));
  list->Refresh();
  EXPECT_EQ(list->GetScrollV(), place) << "by a method";
  ASSERT_TRUE(list->OpenNewRecord(1));
  Enter("ID", "99");
  ClickOn("bOK");
  ClickOn("bCancel");
  EXPECT_EQ(list->GetScrollV(), place) << "added";
  // 24 less three deleted, one each from the form, the list and the server, plus the one added.
  EXPECT_EQ(list->CountRecords(), 22);

  SortDown();
  list->Refresh();
  EXPECT_EQ(list->GetScrollV(), 0) << "another selection begins at its top";
}

// A method may have selected others, and highlighted some or had a list that did.
TEST_F(ListRecordsTest, DeletesOnlyHighlightedRecordsThatItShows) {
  // Highlights row 2 by a click, then changes the selection behind the list's back and adds a
  // record to the set by its number. The list hasn't refreshed since.
  const auto selectAndHighlight = [this](int32_t selected, int32_t highlighted) {
    SelectAllRecords(kFirms);
    Draw();
    ClickRow(*list, 2);
    SelectOneRecord(kFirms, selected);
    std::ignore = list->GetHighlightSet()->Add(highlighted);
  };
  // Record 1 is highlighted but only record 0 is selected, so nothing may be deleted and the
  // highlight is dropped.
  selectAndHighlight(0, 1);
  EXPECT_FALSE(list->DeleteHighlighted(false)) << "other rows stand there now";
  EXPECT_TRUE(list->IsHighlightEmpty());
  selectAndHighlight(0, 0);
  list->Refresh();
  // The set also got record 2 from the click. It isn't selected any more and so doesn't count.
  EXPECT_EQ(list->CountHighlighted(), 1);
  server->Refuse("20 -10605");  // to say what is selected
  // Without knowing what is selected the list must not delete. The highlight survives the failure,
  // so the second try succeeds.
  EXPECT_FALSE(list->DeleteHighlighted(false));
  server->Refuse("");
  EXPECT_TRUE(list->DeleteHighlighted(false));
  SelectAllRecords(kFirms);
  EXPECT_EQ(Names(kFirms), "Avila Oslo");
}

TEST_F(ListRecordsTest, DeletesTheOpenRecord) {
  ASSERT_TRUE(list->OpenRecord(1, true, 1));
  ClickOn("bDelete");
  EXPECT_FALSE(list->child);
  SelectAllRecords(kFirms);
  EXPECT_EQ(Names(kFirms), "Rio Oslo");
}

TEST_F(ListRecordsTest, FindsTheOpenRecordAgainWhateverMethodsSelect) {
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  QueryBesideTheRecord();  // Oslo Avila Rio
  // In the new order Avila stands before Rio. Going by the old position 0 there would be no record
  // before it.
  ClickOn("bBack");
  EXPECT_EQ(FieldText(kFirms, kName), "Avila");
  QueryBesideTheRecord();
  ClickOn("bDelete");
  SelectAllRecords(kFirms);
  EXPECT_EQ(Names(kFirms), "Rio Oslo");
}

TEST_F(ListRecordsTest, DeletesTheRecordThatWasOpenWhenTheListIsSortedMeanwhile) {
  gInMethod = [](PView, int32_t event) {
    // The order is reversed between the closing of the record and its deletion. Row 2 is then Rio,
    // yet Oslo has to be the one that goes.
    if (event == kEventRecordClosed) SortDown();
  };
  ASSERT_TRUE(list->OpenRecord(2, true, 1));
  ClickOn("bDelete");
  SelectAllRecords(kFirms);
  EXPECT_EQ(Names(kFirms), "Rio Avila");
}

// As while a method waits in an alert.
TEST_F(ListRecordsTest, DrawingLeavesTheRecordsInHandAlone) {
  LoadRecord(1, kFirms, kAllRelations);
  // Doesn't fit record 1 on purpose: drawing has to bring back both the record and the position as
  // they were, not derive one from the other.
  State(kFirms).position = 2;
  const int32_t people = State(kPeople).selectionCount;
  SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kName, AlphaValue("Lima"));
  list->window.Invalidate();
  Draw();
  EXPECT_EQ(FieldText(kFirms, kName), "Lima");
  EXPECT_EQ(State(kFirms).position, 2);
  EXPECT_EQ(State(kPeople).selectionCount, people);
  EXPECT_TRUE(IsLocked(kFirms, 1));
  // The unsaved change and the lock have outlasted the drawing, so the record can still be stored.
  EXPECT_TRUE(UpdateRecord(kFirms));
  EXPECT_EQ(Names(kFirms), "Rio Lima Oslo");
}

TEST_F(ListRecordsTest, KeepsARecordOpenThatCantBeSaved) {
  ASSERT_TRUE(list->OpenRecord(1, true, 1));
  Enter("Name", "Lima");
  SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kID, LongValue(3));  // Oslo's
  // Accepting and moving on both have to save first. Either one must leave the form open with what
  // was typed, until a free ID makes saving possible.
  for (const char* button : {"bOK", "bNext"}) {
    ClickOn(button);
    ASSERT_TRUE(list->child) << button;
    EXPECT_FALSE(list->child->entryDone);
    EXPECT_EQ(FieldText(kFirms, kName), "Lima");
  }
  Enter("ID", "9");
  ClickOn("bOK");
  EXPECT_EQ(Names(kFirms), "Rio Lima Oslo");
}

// Else the rows that were there before would stay, and take the clicks of others.
TEST_F(ListRecordsTest, DrawsAllRowsWhileAButtonBelowThemIsPressed) {
  const StPort port(GetWindowPort(window));
  const Rect row = list->GetRowBounds(0), button{280, 0, 300, 70};
  EraseRect(&row);
  list->window.Invalidate();
  {
    const ClipSaver pressed;
    // Drawing is confined to the button's rectangle, from 280 down, while row 0 lies far above it.
    // The erased row must be drawn nevertheless.
    ClipRect(&button);
    DrawFormFrameNow(*list);
  }
  EXPECT_NE(DrawTestText(GetWindowPort(window), row).find('#'), std::string::npos);
}

TEST_F(ListRecordsTest, TheWheelScrollsAlsoOverTextsOfTheEnteredRow) {
  ASSERT_TRUE(list->EnterRow(0));
  // Three rows of 20 no longer fit below the header of 22, so there is something to scroll.
  list->SetVisibleHeight(70);
  list->UpdateScrollBars(true);
  const StPort port(GetWindowPort(window));
  const Rect row = list->GetRowBounds(0);
  EventRecord wheel{.what = kWheelEvent, .message = -1};
  wheel.where = {static_cast<int16_t>(row.top + 9), static_cast<int16_t>(row.left + 70)};
  // Events carry their place in coordinates of the screen, while the bounds of a row are those of
  // the window.
  LocalToGlobal(&wheel.where);
  RecordEntryDoWheel(*list, wheel);
  EXPECT_GT(list->GetScrollV(), 0);
}

TEST_F(ListRecordsTest, MethodsOfTheListCantOpenAnotherRecord) {
  gInMethod = [](PView, int32_t event) {
    // The method loads Oslo just as Rio is being opened. Rio has to come up all the same, and no
    // lock may be left on Oslo.
    if (event == kEventRecordOpens) LoadRecord(2, kFirms);
  };
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  EXPECT_EQ(FieldText(kFirms, kName), "Rio");
  EXPECT_FALSE(IsLocked(kFirms, 2));
}

TEST_F(ListRecordsTest, OnlyShowsWhatOthersHold) {
  Colleague colleague;
  colleague.Do([] { LoadRecord(0, kFirms); });
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  // The record still opens though a change was asked for, but only for reading and with a message.
  EXPECT_FALSE(list->child->MayModify());
  EXPECT_FALSE(gAlerts.empty());
  ClickOn("bCancel");

  gAlerts.clear();
  EXPECT_TRUE(list->EnterRow(0) && list->EndRowEntry(true));
  ASSERT_FALSE(gAlerts.empty());
  EXPECT_EQ(gAlerts[0], "Another user is working on this record.");

  ASSERT_TRUE(list->OpenRecord(2, false, 1));
  EXPECT_FALSE(IsLocked(kFirms, 2)) << "it is only shown";
}

// Its row goes with the message.
TEST_F(ListRecordsTest, OpensNothingThatIsGone) {
  // The count of messages runs on through the test: one for each attempt, by button, by opening
  // and by entering the row. Each attempt also takes the missing record out of the selection.
  const auto expectGone = [this](size_t messages, const char* left) {
    EXPECT_FALSE(list->child);
    EXPECT_FALSE(State(kFirms).isLoaded);
    EXPECT_EQ(gAlerts.size(), messages);
    EXPECT_EQ(Names(kFirms), left);
  };
  Colleague colleague;
  colleague.Do([] { EXPECT_TRUE(DeleteRecordOnServer(kFirms, 1)); });
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  gAlerts.clear();
  // Row 1 was Avila, now deleted. The button must not go on to Oslo silently; the form closes
  // instead.
  ClickOn("bNext");
  expectGone(1, "Rio Oslo");

  colleague.Do([] { EXPECT_TRUE(DeleteRecordOnServer(kFirms, 2)); });
  EXPECT_FALSE(list->OpenRecord(1, true, 1));
  expectGone(2, "Rio");

  colleague.Do([] { EXPECT_TRUE(DeleteRecordOnServer(kFirms, 0)); });
  EXPECT_FALSE(list->EnterRow(0));
  expectGone(3, "");
}

TEST_F(ListRecordsTest, BehindARecordThatOthersHoldTheNextOneCanBeChanged) {
  Colleague colleague;
  colleague.Do([] { LoadRecord(0, kFirms); });
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  EXPECT_FALSE(list->child->MayModify());
  ClickOn("bNext");
  // That Rio could only be read must not stick to the child, which is used again for Avila.
  EXPECT_TRUE(list->child->MayModify());
  Enter("Name", "Lima");
  ClickOn("bOK");
  EXPECT_EQ(Names(kFirms), "Rio Lima Oslo");
}

TEST_F(ListRecordsTest, WhatTheMethodThatValidatesCancelsIsNotStored) {
  gInMethod = [this](PView form, int32_t event) {
    // Cancels from within the validation, after OK was pressed but before anything is stored.
    if (form == "firm" && event == kEventValidate) Shown().EndEntry(false);
  };
  for (const bool isNew : {false, true}) {
    ASSERT_TRUE(isNew ? list->OpenNewRecord(1) : list->OpenRecord(1, true, 1));
    Enter("ID", "9");
    Enter("Name", "Lima");
    ClickOn("bOK");
    // For a new record this also means that no further empty one is offered.
    EXPECT_FALSE(list->child) << isNew;
    EXPECT_FALSE(IsLocked(kFirms, 1));
    SelectAllRecords(kFirms);
    EXPECT_EQ(Names(kFirms), "Rio Avila Oslo") << isNew;
  }
}

// As when a method looks for others with the same name.
TEST_F(ListRecordsTest, WhatIsTypedStaysWhateverItsMethodLoads) {
  for (const bool isNew : {false, true}) {
    ASSERT_TRUE(isNew ? list->OpenNewRecord(1) : list->OpenRecord(0, true, 1));
    if (isNew) Enter("ID", "4");
    Enter("Name", "Lima");
    ASSERT_TRUE(list->child->focus.CanLeaveFocus());
    // Leaves another selection and no record loaded at all, the most a method can disturb. The
    // record with its typed name has to be put back from what was kept.
    list->child->record.KeepDuring([] {
      SelectAllRecords(kFirms);
      LoadRecord(2, kFirms);
      LoadRecord(kNewRecord, kFirms);
      UnloadCurrentRecord(kFirms);
    });
    RecordEntryAfterExecute(Shown());
    EXPECT_EQ(FieldText(kFirms, kName), "Lima");
    ClickOn("bOK");
    if (isNew) ClickOn("bCancel");  // the next one
    EXPECT_FALSE(IsLocked(kFirms, 0) || IsLocked(kFirms, 2));
    SelectAllRecords(kFirms);
    // The passes build on each other: the first renames Rio, the second adds a record of the same
    // name.
    EXPECT_EQ(Names(kFirms), isNew ? "Lima Avila Oslo Lima" : "Lima Avila Oslo");
    UnloadCurrentRecord(kFirms);
  }
}

TEST_F(ListRecordsTest, AFormWhoseRecordIsGoneTakesNoEntriesAndSaysSo) {
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  // The method deletes the very record that the form shows, so there is nothing to put back
  // afterwards.
  list->child->record.KeepDuring(
      [] { EXPECT_TRUE(DeleteRecordOnServer(kFirms, State(kFirms).record, true)); });
  RecordEntryAfterExecute(Shown());
  gAlerts.clear();
  ClickOn("Name");
  EXPECT_EQ(gAlerts.size(), 1u);
  EXPECT_NE(Focus(), "Name");
  EXPECT_EQ(Names(kPeople), "") << "no rows without a record";
  // Accepting has nothing to save and simply leads back to the list.
  ClickOn("bOK");
  EXPECT_EQ(&Shown(), list.get());
}

TEST_F(ListRecordsTest, AHiddenWindowTakesNoKeys) {
  ASSERT_TRUE(list->OpenRecord(0, true, 1));
  ASSERT_TRUE(Shown().focus.ActivateObject(&Object("Name"), FocusReason::kKeyboard));
  HideWindow(window);
  // The keys are handed over directly. Neither the letters may change the record nor the tab move
  // the focus away from Name.
  for (const char character : std::string_view("Lima\t"))
    RecordEntryHandleEvent(*list, {.what = kKeyDown, .message = character});
  ShowWindow(window);
  EXPECT_FALSE(Shown().record.HasUserChanged());
  EXPECT_EQ(Focus(), "Name");
}

TEST_F(ListRecordsTest, AMethodStopsTheEventsOfRowsForGood) {
  int32_t rowEvents = 0;
  gInMethod = [&](PView, int32_t event) {
    // Stops at the second of three rows. The log then shows two row events in all, so the second
    // drawing sent none.
    if (event == kEventRow && ++rowEvents == 2) FormEventStopped() = true;
  };
  for (int draws = 0; draws < 2; ++draws) {
    list->window.Invalidate();
    Draw();
  }
  EXPECT_EQ(gLog, "list5 list8 list8");
}

TEST_F(ListRecordsTest, AnErrorInOneRowIsToldOnceAndLeavesTheOthersTheirValues) {
  std::string rows;
  gInMethod = [&](PView, int32_t event) {
    EXPECT_EQ(PendingRuntimeError(), 0) << "the error that ended an earlier method";
    if (event != kEventRow) return;
    rows += MayShowErrors() ? "told " : "quiet ";
    // Each row fails anew. The check above, that no error is pending, thus also proves that one
    // row's error doesn't reach the next.
    PendingRuntimeError() = 18;
  };
  for (int draws = 0; draws < 2; ++draws) {
    // Stands for an error left by an earlier method, which must be cleared before a row's method
    // runs.
    PendingRuntimeError() = 15;
    list->window.Invalidate();
    Draw();
  }
  // Two drawings of three rows give six events, and only the very first may show its error.
  // Outside the rows errors may be shown again.
  EXPECT_EQ(rows, "told quiet quiet quiet quiet quiet ");
  EXPECT_TRUE(MayShowErrors());
}

TEST_F(ListRecordsTest, TheMethodsOfAllRowsGoOnAfterAnErrorAsTheUserDid) {
  InstallTestDialogs();
  // Holds a single answer for a single dialog. The other five errors must go on by that answer
  // without asking.
  gTestDialogs = {.hits = {"bContinue"}};
  CurrentTaskUser()->isInteractive = true;
  int rows = 0;
  gInMethod = [&](PView, int32_t event) {
    if (event != kEventRow) return;
    ShowRuntimeError(18);
    // Counts a row only if the error is no longer pending, that is, if its method may go on.
    rows += PendingRuntimeError() == 0;
  };
  for (int draws = 0; draws < 2; ++draws) {
    list->window.Invalidate();
    Draw();
  }
  EXPECT_EQ(rows, 6);
  EXPECT_EQ(gTestDialogs.shown.size(), 1u);
}

}  // namespace
}  // namespace zv
