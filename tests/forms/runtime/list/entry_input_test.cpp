/*
 * Feeds keys, clicks, mouse moves and window events into an open entry and checks what it does to
 * records, subforms and related records. ServeFirms lays down the forms, Open starts an entry on a
 * table, and the input then passes through the entry's event handler or its idle message. Form
 * methods report through alerts that end up in gLog with the number of their event, while
 * gInMethod lets a test act in the middle of a method. A Colleague works on the same records as a
 * second user, whose locks last until the record is unloaded.
 */
#include "forms/runtime/entry/entry_input.h"

#include "data/records/record_save.h"
#include "forms/runtime/list/entry_resolver.h"
#include "forms/runtime/list/list_context.h"
#include "forms/runtime/list/subform_object.h"
#include "lang/interp/scheduler/process_events.h"
#include "shell/guest_windows.h"
#include "tests/forms/runtime/colleague.h"
#include "tests/forms/runtime/entry/entry_fixture.h"
#include "toolbox/core/display_settings.h"

namespace zv {
namespace {

class EntryInputTest : public RecordEntryTest {
  void InstallLists() override { InstallSubforms(); }
};

constexpr char kWithSubform[] = R"(
field Name at 10,10 200x20
subform People at 10,40 250x100 table=People list="Rows"
field Size at 10,160 80x20
field ID at 110,160 80x20
)";

// Each run of the method leaves "form" and the number of its event in gLog, such as "form4" for a
// click or an accept key.
constexpr char kTellsEvents[] = R"(
field Name at 10,10 200x20
method <<
Alert("form")
>>
)";

TEST_F(EntryInputTest, TabGoesThroughTheRowsOfASubformAndSavesEach) {
  ServeFirms(kWithSubform);
  Open(0);
  Keys({"tab"});
  // The pointer is kept because the focus leaves the subform later and GetFocusedSubform is null
  // from then on, while the rows are still needed.
  auto* rows = static_cast<VFormListContext*>(entry->focus.GetFocusedSubform());
  ASSERT_TRUE(rows);
  // Joins the name of the object and the row: "Name0" is the first row, and -1 means that no row
  // is being entered. This tells the Name of a row from the Name of the form.
  const auto place = [&] { return Focus() + std::to_string(rows->GetEnteredRow()); };
  EXPECT_EQ(place(), "Name0");
  // The first tab goes to the second column of row 0, which takes the x, and the next one goes on
  // to row 1. Leaving the row is what saves it.
  Keys({"tab", "x", "tab"});
  EXPECT_EQ(place(), "Name1");
  Keys({"tab", "tab"});
  EXPECT_EQ(place(), "Size-1");
  EXPECT_EQ(entry->focus.GetFocusedSubform(), nullptr);

  // Loads row 0 afresh, so the x must come from the stored record and not from what was being
  // edited.
  ASSERT_TRUE(rows->GetTableContext()->LoadRecordAt(0, {}));
  EXPECT_EQ(FieldText(kPeople, 3), "x");
  Keys({"shift+tab", "shift+tab"});
  EXPECT_EQ(place(), "Name-1");
  EXPECT_EQ(State(kFirms).record, 0) << "no row has loaded its own firm";
}

TEST_F(EntryInputTest, AKeyAddsARowToTheSubform) {
  ServeFirms(kWithSubform);
  Open(0);
  Keys({"tab", "cmd+shift+/"});
  // The firm has two people, so the new one makes three and is entered as row 2, counted from 0.
  EXPECT_EQ(State(kPeople).selectionCount, 3);
  EXPECT_EQ(entry->focus.GetFocusedSubform()->GetEnteredRow(), 2);
}

TEST_F(EntryInputTest, AnotherKeySelectsOtherRelatedRecords) {
  ServeFirms(kWithSubform);
  Open(0);
  ASSERT_EQ(State(kPeople).selectionCount, 2);
  ClickOn("ID");
  // Selecting everything lets the 8 replace the old ID instead of being added to it. No person
  // belongs to firm 8, so the subform is empty once the field is left.
  Object("ID").SelectAll();
  Keys({"8", "tab"});
  EXPECT_EQ(State(kPeople).selectionCount, 0);
}

TEST_F(EntryInputTest, TheBeginningOfANameFindsTheRelatedRecord) {
  ServeFirms(kTellsEvents, "field Town at 10,10 200x20\nfield Name at 10,40 200x20\n");
  FieldRecord& town = GetTable(kPeople).Field(3);
  // Field 3 of the people now points to the name of a firm. The numbers are kept big-endian in the
  // structure, hence be16.
  town.related = {be16(kFirms), be16(kName)};
  town.relationFlags = kRelationAutoManyToOne;
  town.display = INT16_MIN;
  Open(0, nullptr, kPeople);
  // "Os" is the beginning of one name and is completed to "Oslo". "Zu" fits none, so it is stored
  // as typed and no firm is loaded. "Avila" is already whole.
  for (const auto& [typed, stored, isFound] :
       {std::tuple{"Os", "Oslo", true}, {"Zu", "Zu", false}, {"Avila", "Avila", true}}) {
    Type(typed);
    // The first tab leaves Town and starts the search; the second comes round to it again, ready
    // for the next case.
    Keys({"tab", "tab"});
    EXPECT_EQ(FieldText(kPeople, 3), stored);
    EXPECT_EQ(State(kFirms).isLoaded, isFound) << typed;
  }
}

TEST_F(EntryInputTest, TheAcceptKeyTellsTheFormAndChecksTheRecord) {
  ServeFirms(kTellsEvents);
  Open(kNewRecord);
  // Opening may have logged events of its own, which are not to be counted here.
  gLog.clear();
  Keys({"enter"});
  EXPECT_EQ(gLog, "form4");
  // The form method has had its event, but the empty new record is then refused with one alert and
  // the entry goes on. With a name in it the same key ends the entry.
  EXPECT_FALSE(entry->entryDone);
  EXPECT_EQ(gAlerts.size(), 1u);
  ClickOn("Name");
  Keys({"x", "enter"});
  EXPECT_TRUE(entry->entryDone);
  EXPECT_EQ(entry->endReason, kAcceptAction);
}

TEST_F(EntryInputTest, KeyboardsWithoutAnEnterKeyAcceptWithReturn) {
  ServeFirms(kTellsEvents);
  Open(kNewRecord);
  ClickOn("Name");
  Keys({"x", "cmd+return"});
  EXPECT_TRUE(entry->entryDone);
  EXPECT_EQ(entry->endReason, kAcceptAction);
}

// Somebody may have chosen it in the preferences for something else.
TEST_F(EntryInputTest, ReturnWithTheCommandKeyDoesWhatItWasChosenFor) {
  ServeFirms(kTellsEvents);
  for (const auto& [setting, action] :
       {std::pair{kCancelKey, kCancelAction}, {kAcceptKey, kAcceptAction}}) {
    constexpr int16_t kReturnKey = 0x240D;
    // A chosen key takes two neighbouring settings: the key itself and, in the next one, its
    // modifiers. The choice goes before the built-in meaning of the combination.
    gDisplaySettings[setting] = kReturnKey;
    gDisplaySettings[setting + 1] = kCommandModifier;
    Open(0);
    Keys({"cmd+return"});
    EXPECT_TRUE(entry->entryDone);
    EXPECT_EQ(entry->endReason, action);
    Close();
  }
}

TEST_F(EntryInputTest, AFieldWithAListOffersItWhenItIsReached) {
  ServeFirms(kTellsEvents, "field Name at 10,10 200x20\nfield Town at 10,40 200x20\n");
  FieldRecord& town = GetTable(kPeople).Field(3);
  town.attributes |= kFieldHasChoiceList;
  town.choiceList = GetPseudoResourceIDs("List"_4).at(0);
  Open(0, nullptr, kPeople);
  // The list comes up as soon as the tab reaches Town. Refusing it leaves the field empty.
  gConfirms = false;
  Keys({"tab"});
  EXPECT_EQ(FieldText(kPeople, 3), "");
  gConfirms = true;
  // Town has the focus already, so it takes one tab to leave it and another to reach it again and
  // get the list a second time.
  Keys({"tab", "tab"});
  EXPECT_EQ(FieldText(kPeople, 3), "Lima");
  EXPECT_EQ(Focus(), "Town");
}

TEST_F(EntryInputTest, AClickOnAFieldOfALockedRelatedRecordTellsOfTheLockWhileThereIsOne) {
  ServeFirms(kTellsEvents, "field Town at 10,10 200x20\nfield [Firms]Name at 10,40 80x20\n");
  Colleague colleague;
  // The colleague loads the firm first and so holds the lock when this entry wants it.
  colleague.Do([] { LoadRecord(0, kFirms); });
  Open(0, nullptr, kPeople);
  gAlerts.clear();
  ClickOn("Name");
  ASSERT_FALSE(gAlerts.empty());
  EXPECT_EQ(gAlerts[0], "Another user is working on this record.");
  // The refused click leaves the focus where it was.
  EXPECT_EQ(Focus(), "Town");

  colleague.Do([] {
    SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kName, AlphaValue("Lima"));
    EXPECT_TRUE(UpdateRecord(kFirms));
    // Unloading gives up the lock. The click that follows reads the firm again, which is why the
    // colleague's "Lima" shows up here.
    UnloadCurrentRecord(kFirms);
  });
  gAlerts.clear();
  ClickOn("Name");
  EXPECT_TRUE(gAlerts.empty());
  EXPECT_EQ(Focus(), "Name");
  EXPECT_EQ(FieldText(kFirms, kName), "Lima");
}

// The click was meant for what the box showed.
TEST_F(EntryInputTest, AClickTakesNoTickBackThatAColleagueHasJustMade) {
  constexpr int16_t kPaid = 5;
  ServeFirms(kTellsEvents, R"(
field Name at 10,10 200x20
method Name <<
Alert("typed")
>>
field [Firms]Paid at 10,40 200x20 format="Paid"
)");
  // It is static so that the lambdas without captures, which run as the colleague or as a method,
  // can use it.
  static const auto setPaid = [](bool isPaid) {
    TypedValue value{};
    value.type = kZvBoolean;
    value.boolean = isPaid;
    SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kPaid, value);
  };
  const auto isPaid = [] {
    TypedValue value{};
    GetRecordFieldValue(GetTable(kFirms), State(kFirms).buffer.get(), kPaid, value);
    return value.boolean != 0;
  };
  Colleague colleague;
  // Once with the person untouched and once with a change in its Name, as the state of the main
  // record must make no difference.
  for (const bool isTyped : {false, true}) {
    SCOPED_TRACE(isTyped);
    colleague.Do([] {
      LoadRecord(0, kFirms);
      setPaid(false);
      EXPECT_TRUE(UpdateRecord(kFirms));
    });
    Open(0, nullptr, kPeople);
    EXPECT_FALSE(isPaid());
    colleague.Do([] {
      setPaid(true);
      EXPECT_TRUE(UpdateRecord(kFirms));
      UnloadCurrentRecord(kFirms);
    });
    if (isTyped) Type("x");
    ClickOn("Paid");
    // The box showed no tick here while the colleague had already stored one. Turning over the
    // fresh value would take it back, so the click sets what the user wanted to see. The second
    // click starts from a box that is up to date and turns it over.
    EXPECT_TRUE(isPaid());
    ClickOn("Paid");
    EXPECT_FALSE(isPaid());

    // The click on Paid leaves Name first, whose method sets the tick in this process. That is a
    // change made here, so the click is applied to it and ends with false.
    gInMethod = [](PView, int32_t) { setPaid(true); };
    ClickOn("Name");
    Type("y");
    ClickOn("Paid");
    EXPECT_FALSE(isPaid()) << "what a method here has set is turned over";
    gInMethod = nullptr;
    Close();
    // Both records are let go, or the colleague could not load and change the firm in the next
    // round.
    UnloadCurrentRecord(kPeople);
    UnloadCurrentRecord(kFirms);
  }
}

// By the method of a typed field or of a button, which adds to what is there.
TEST_F(EntryInputTest, MethodsChangeRelatedRecordsThatOthersAreDoneWith) {
  ServeFirms(kTellsEvents, R"(
field Name at 10,10 200x20
method Name <<
Alert("add")
>>
button bAdd "Add" at 10,40 80x20
method bAdd <<
Alert("add")
>>
field [Firms]Name at 10,70 200x20 name=Firm
)");
  enum class Colleagues { kStay, kGoBefore, kChangeBefore, kGoBehind, kChangeBehind };
  // The method adds "+" to the name it finds. If the colleague changes it to "Lima" and leaves
  // before the method runs, the result is "Lima+". A change behind the method must not be
  // overwritten: storing fails and "Lima" stays. If the colleague merely leaves, early or late,
  // "Rio+" is stored, and if they stay, the lock keeps "Rio".
  const struct {
    Colleagues colleagues;
    const char* stored;
    bool isDone;
  } kCases[] = {{Colleagues::kStay, "Rio", false},
                {Colleagues::kGoBefore, "Rio+", true},
                {Colleagues::kChangeBefore, "Lima+", true},
                {Colleagues::kGoBehind, "Rio+", true},
                {Colleagues::kChangeBehind, "Lima", false}};
  static const auto setName = [](std::string_view name) {
    SetRecordFieldValue(GetTable(kFirms), *State(kFirms).buffer, kName, AlphaValue(name));
  };
  gInMethod = [](PView text, int32_t) {
    // The form method also reports through here, with other words, and must not add anything.
    if (text == "add") setName(FieldText(kFirms, kName) + "+");
  };
  Colleague colleague;
  const auto leave = [&colleague] { colleague.Do([] { UnloadCurrentRecord(kFirms); }); };
  const auto change = [&colleague] {
    colleague.Do([] {
      setName("Lima");
      EXPECT_TRUE(UpdateRecord(kFirms));
    });
  };
  for (const bool isTyped : {true, false}) {
    for (const auto& [colleagues, stored, isDone] : kCases) {
      SCOPED_TRACE(std::to_string(static_cast<int>(colleagues)) +
                   (isTyped ? " typed" : " pressed"));
      // The colleague puts "Rio" back and keeps the record loaded, so the entry opens on a locked
      // firm in every case.
      colleague.Do([] {
        LoadRecord(0, kFirms);
        setName("Rio");
        EXPECT_TRUE(UpdateRecord(kFirms));
      });
      Open(0, nullptr, kPeople);
      gAlerts.clear();
      if (colleagues == Colleagues::kChangeBefore) change();
      if (colleagues == Colleagues::kGoBefore || colleagues == Colleagues::kChangeBefore) leave();
      // Leaving the typed field runs its method, just as the press runs that of the button.
      isTyped ? Keys({"x", "tab"}) : ClickOn("bAdd");
      if (colleagues == Colleagues::kChangeBehind) change();
      if (colleagues == Colleagues::kGoBehind || colleagues == Colleagues::kChangeBehind) leave();
      // A refused store returns false and tells the user; one that works does so without any
      // alert.
      EXPECT_EQ(entry->record.Store(OwnTransaction::kEnds), isDone);
      EXPECT_EQ(gAlerts.empty(), isDone);
      Close();
      UnloadCurrentRecord(kPeople);
      UnloadCurrentRecord(kFirms);
      // In the first case the colleague still has the record. It is given up here so that what was
      // really stored can be read.
      leave();
      LoadRecord(0, kFirms);
      EXPECT_EQ(FieldText(kFirms, kName), stored);
      UnloadCurrentRecord(kFirms);
    }
  }
}

TEST_F(EntryInputTest, ObjectsHearOfTheMouse) {
  ServeFirms(kTellsEvents);
  Open(0);
  // The 7 sets three neighbouring bits: events 35, 36 and 37 for entering, leaving and moving.
  entry->GetForm()->eventMask = uint64_t{7} << kEventMouseEnter;
  const auto eventsAt = [this](Point global) {
    gLog.clear();
    UiMove(global);
    Feed(*entry);
    RecordEntrySendMessage(*entry, kFormIdle);
    return gLog;
  };
  Rect name{};
  ASSERT_TRUE(FindObjectOfFrontEntry("Name", "", &name));
  const Point inside{static_cast<int16_t>(name.top + 5), static_cast<int16_t>(name.left + 5)};
  // Below the field but still inside the window, so the form hears of a move there. The last point
  // lies outside the window and gives nothing.
  const Point below{static_cast<int16_t>(name.bottom + 100), inside.h};
  EXPECT_EQ(eventsAt(inside), "form35 form37");
  EXPECT_EQ(eventsAt(inside), "");
  EXPECT_EQ(eventsAt(below), "form36 form37");
  EXPECT_EQ(eventsAt({500, 700}), "");
}

TEST_F(EntryInputTest, TheErrorMethodGetsWhatFailedOutsideOfMethods) {
  ServeFirms(kTellsEvents);
  Open(0);
  CurrentTaskUser()->hasErrorMethod = true;
  CurrentTaskUser()->errorMethod = "Noted";
  gLog.clear();
  // Three idle messages follow, with a refused access, with nothing new and with error 2000.
  // Together they call the error method once, with 0 for its event.
  for (const int16_t error : {kAccessRefusedError, int16_t{0}, int16_t{2000}}) {
    if (error != 0) PendingRuntimeError() = error;
    RecordEntrySendMessage(*entry, kFormIdle);
  }
  EXPECT_EQ(gLog, "project0");
}

TEST_F(EntryInputTest, BehindAnIdleWindowOfItsProcessItComesForwardFirst) {
  ServeFirms(kTellsEvents);
  Open(0);
  WindowRef other = nullptr;
  const Rect content{450, 100, 500, 200};
  ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &other), 0);
  ShowProcessWindow(other);
  CurrentTaskUser()->currentWindow = other;
  // Either event brings the entry's window to the front. The x of the first is not put into the
  // field, whose text is still "Rio".
  for (const EventRecord event : {EventRecord{.what = kKeyDown, .message = 'x'},
                                  EventRecord{.what = kFormMenu, .message = 1800 << 16 | 5}}) {
    SelectWindowEntry(other);
    RecordEntryHandleEvent(*entry, event);
    EXPECT_EQ(GetFrontProcessWindow(), window);
    EXPECT_EQ(EditedText(), "Rio");
  }
}

TEST_F(EntryInputTest, TheTimerRunsWhenItIsDue) {
  ServeFirms(kTellsEvents);
  Open(0);
  const auto timerEventsAfter = [this](int32_t ticks) {
    gLog.clear();
    TestAdvance(ticks);
    RecordEntrySendMessage(*entry, kFormIdle);
    return gLog;
  };
  EXPECT_EQ(timerEventsAfter(100), "");
  // Due means more than 60 ticks later: nothing happens at 60, the event comes at 61, and it does
  // not come again one tick after that.
  entry->idle.SetTimer(60, TickCount());
  EXPECT_EQ(timerEventsAfter(60), "");
  EXPECT_EQ(timerEventsAfter(1), "form27");
  EXPECT_EQ(timerEventsAfter(1), "");
  EXPECT_EQ(entry->idle.SleepTicks(), 5);
  // A negative interval is due at each idle message, so there is no time to sleep. With 0 the
  // timer is off and the long sleep returns.
  entry->idle.SetTimer(-1, 0);
  EXPECT_EQ(timerEventsAfter(0), "form27");
  EXPECT_EQ(entry->idle.SleepTicks(), 0);
  entry->idle.SetTimer(0, 0);
  EXPECT_EQ(entry->idle.SleepTicks(), kWhileIdle);
  // One window in the list is enough to shorten the sleep, even a null one, as only its presence
  // counts here.
  gGuestWindows.List = [] { return std::vector<WindowRef>(1); };
  EXPECT_EQ(entry->idle.SleepTicks(), 5) << "a plug-in may move things in its window";
  gGuestWindows = {};
}

TEST_F(EntryInputTest, OnlyTheActivationOfTheWindowIsAnEvent) {
  ServeFirms(kTellsEvents);
  Open(0);
  gLog.clear();
  const auto message = reinterpret_cast<intptr_t>(window);
  // Both kinds of event come without and then with the active modifier, four in all, but one pair
  // alone reaches the form: 12 for losing the front and 11 for gaining it.
  for (const uint16_t what : {uint16_t{kActivateEvent}, uint16_t{kWindowActivation}}) {
    RecordEntryHandleEvent(*entry, {.what = what, .message = message});
    RecordEntryHandleEvent(*entry,
                           {.what = what, .message = message, .modifiers = kActiveModifier});
  }
  EXPECT_EQ(gLog, "form12 form11");
}

TEST_F(EntryInputTest, TheCloseBoxIsForWindowsOfMethods) {
  ServeFirms(kTellsEvents);
  const auto clickCloseBox = [this] {
    // Goes to the right along the title bar until the close box is hit and then two further, to
    // click inside it and not on its edge. The limit of 500 ends the search if there is none.
    Point at{90, 100};
    for (WindowRef hit; FindWindow(at, &hit) != kInGoAway && at.h < 500;) ++at.h;
    at.h += 2;
    gLog.clear();
    UiClick(at);
    Feed(*entry);
  };
  Open(0);
  clickCloseBox();
  EXPECT_FALSE(entry->entryDone);
  Close();

  // Listed among the windows of its process, the window counts as opened by a method. The entry
  // locks it while it is open and gives the lock back on closing.
  CurrentTaskUser()->windows.push_back({.window = window});
  Open(0);
  EXPECT_EQ(CurrentTaskUser()->windowLocks, 1);
  entry->GetForm()->eventMask = uint64_t{1} << kEventCloseBox;
  clickCloseBox();
  EXPECT_EQ(gLog, "form22");
  EXPECT_FALSE(entry->entryDone);
  // The close method of the window runs before the form hears of event 22.
  CurrentTaskUser()->windows.back().closeMethod = "Noted";
  clickCloseBox();
  EXPECT_EQ(gLog, "project22 form22");
  CurrentTaskUser()->windows.back().closeMethod = {};
  // With neither a close method nor the bit in the form's mask, nobody handles the click, and the
  // entry is cancelled.
  entry->GetForm()->eventMask = 0;
  clickCloseBox();
  EXPECT_TRUE(entry->entryDone && entry->entryCancelled);
  Close();
  EXPECT_EQ(CurrentTaskUser()->windowLocks, 0);
}

TEST_F(EntryInputTest, WhatAMethodAsksForWaitsUntilItsEventIsOver) {
  ServeFirms(R"(
page 1
field Size at 10,10 80x20
button bGo "Go" at 10,60 70x20
page 2
field ID at 10,10 80x20
field Name at 10,40 200x20
method bGo <<
Alert("go")
>>
)");
  Open(0);
  // The three requests depend on each other: Name stands on page 2, and the selection is meant for
  // the text of Name. They are carried out together after the click, not by the message sent from
  // inside the method.
  gInMethod = [this](PView, int32_t) {
    entry->pages.RequestPage(2);
    entry->SetTargetObjectRef(VFormObjectRef::OfName("Name"));
    entry->focus.RequestSelection({1, 2});
    RecordEntrySendMessage(*entry, kFormGoTo);  // as an alert would pass events on
    EXPECT_EQ(entry->GetCurrentPage(), 1);
  };
  ClickOn("bGo");
  EXPECT_EQ(entry->GetCurrentPage(), 2);
  // The selection from 1 to 2 covers the "i" of "Rio", so the typed "e" replaces it.
  Type("e");
  EXPECT_EQ(EditedText(), "Reo");
}

}  // namespace
}  // namespace zv
