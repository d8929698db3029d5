/*
 * Takes record entries through their life: opening, typing, moving on, accepting, cancelling,
 * refusing and closing. The tests send messages or feed clicks and keys, then read entryDone,
 * entryCancelled and endReason, by which an entry says that it wants to end and why. It doesn't
 * move to another record by itself: that takes LoadRecordAt, then kFormEndsCycle, then
 * kFormStartsCycle. With gInMethod a test acts from inside the form's methods, for example to
 * refuse through entryRejected or to close the form under its own feet.
 */
#include "forms/runtime/entry/entry_cycle.h"
#include "forms/runtime/entry/saisierec.h"

#include "data/records/transaction.h"
#include "data/structure/structure_prefs.h"
#include "forms/runtime/entry/entry_input.h"
#include "forms/runtime/entry/navigator.h"
#include "forms/runtime/entry/record_leaving.h"
#include "forms/runtime/entry/standard_actions.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/record_locks.h"
#include "platform/ui/key_codes.h"
#include "shell/menus/database_menus.h"
#include "shell/save_question.h"
#include "shell/session.h"
#include "tests/forms/runtime/entry/entry_fixture.h"

namespace zv {
namespace {

// Serves a form with a button for each way to end an entry, and bGo, which has a method but no
// action. The form's method and that of bGo both write to gLog.
class EntryCycleTest : public RecordEntryTest {
 protected:
  void SetUp() override {
    ServeFirms(R"(
field Name at 10,10 200x20
field Size at 10,40 80x20
button bNext "Next" at 10,100 70x20 action=3
button bBack "Back" at 90,100 70x20 action=4
button bDelete "Delete" at 170,100 70x20 action=7
button bCancel "Cancel" at 10,130 70x20 action=cancel
default bOK "OK" at 90,130 70x20 action=accept
button bGo "Go" at 170,130 70x20
method <<
Alert("form")
>>
method bGo <<
Alert("go")
>>
)");
  }
  // Joins the names without a gap, in the order back, next, delete, whatever their places in the
  // form: "bNextbDelete" means that only bBack is disabled.
  std::string Enabled() {
    std::string names;
    for (const char* name : {"bBack", "bNext", "bDelete"})
      if (!Object(name).IsDisabled()) names += name;
    return names;
  }
};

TEST_F(EntryCycleTest, ShowsOneRecordAfterTheOther) {
  Open(0);
  EXPECT_EQ(gLog, "form1");
  EXPECT_EQ(Focus(), "Name");
  // The first record has none before it, so there is no way back.
  EXPECT_EQ(Enabled(), "bNextbDelete");
  EXPECT_TRUE(gRecordHost.Current().tablesLeftAlone.Has(kFirms));
  EXPECT_FALSE(entry->record.IsModified());

  Type("Lima");
  ClickOn("bNext");
  // The button only reports the wish. The typed name is in the buffer by now, but the record still
  // counts as modified, so storing is left to others.
  EXPECT_TRUE(entry->entryDone);
  EXPECT_FALSE(entry->entryCancelled);
  EXPECT_EQ(entry->endReason, kNextRecordAction);
  EXPECT_EQ(FieldText(kFirms, kName), "Lima");
  EXPECT_TRUE(entry->record.IsModified());

  gLog.clear();
  // Bit n stands for event n. With just these two set, the log shows nothing but the change of
  // records.
  entry->GetForm()->eventMask = uint64_t{1} << kEventLoad | uint64_t{1} << kEventUnload;
  ASSERT_TRUE(entry->GetTableContext()->LoadRecordAt(2, {}));
  RecordEntrySendMessage(*entry, kFormEndsCycle);
  RecordEntrySendMessage(*entry, kFormStartsCycle);
  // The old record's unload comes before the new one's load.
  EXPECT_EQ(gLog, "form24 form1");
  EXPECT_FALSE(entry->entryDone);
  EXPECT_EQ(EditedText(), "Oslo");
  // Positions count from 0, so 2 is the last of three records and there is no next one.
  EXPECT_EQ(Enabled(), "bBackbDelete");
  EXPECT_FALSE(entry->record.IsModified());
  // The lock has moved along: the first record is free again, the third is held.
  EXPECT_EQ(WhoLockedRecord(kFirms, 0), 0);
  EXPECT_NE(WhoLockedRecord(kFirms, 2), 0);
  EXPECT_EQ(State(kFirms).selectionCount, 3);
  EXPECT_EQ(State(kFirms).position, 2);
}

TEST_F(EntryCycleTest, ItsMethodsHearOfOtherMenusWithoutAnOldChoice) {
  Open(0);
  std::optional<int32_t> choice;
  gInMethod = [&](PView, int32_t event) {
    if (event == kEventMenu) choice = GetProcessMenuChoice();
  };
  // An older choice is still set when the command arrives. The method must read 0 and not this
  // one, while the entry keeps the new command in lastMenuResult.
  const StMenuChoice before(MenuCommand(300, 2));
  entry->menus.MenuCommand(MenuCommand(1800, 2));
  EXPECT_EQ(choice, 0);
  EXPECT_EQ(entry->lastMenuResult, MenuCommand(1800, 2));
}

TEST_F(EntryCycleTest, AMethodCanRefuseTheRecord) {
  Open(0);
  Type("Lima");
  // Sets the flag at each call, so it is true after the validate event and false after others.
  gInMethod = [&](PView, int32_t event) { entry->entryRejected = event == kEventValidate; };
  // Brings the typed text into the field first, since Store deals with the record.
  ASSERT_TRUE(entry->focus.ValidateFocus(true));
  EXPECT_FALSE(entry->record.Store(OwnTransaction::kEnds));
  // A refusal costs nothing: value and modified mark stay, so the same Store succeeds once the
  // method agrees.
  EXPECT_EQ(FieldText(kFirms, kName), "Lima");
  EXPECT_TRUE(entry->record.IsModified());
  gInMethod = nullptr;
  EXPECT_TRUE(entry->record.Store(OwnTransaction::kEnds));
}

TEST_F(EntryCycleTest, WhatWasTypedDoesNotReachTheNextRecord) {
  Open(0);
  Type("wrong");
  // The buffer changes while "wrong" is still mere text in the focused field. Ending the cycle
  // must drop that text, or it would be written into the record just loaded.
  ASSERT_TRUE(entry->GetTableContext()->LoadRecordAt(1, {}));
  RecordEntrySendMessage(*entry, kFormEndsCycle);
  RecordEntrySendMessage(*entry, kFormStartsCycle);
  EXPECT_EQ(EditedText(), "Avila");
  EXPECT_TRUE(RecordEntrySendMessage(*entry, kFormMayBeLeft));
  EXPECT_FALSE(entry->record.IsModified());
}

// The value has changed, and the field got the focus, while nothing was drawn.
TEST_F(EntryCycleTest, WhatIsTypedStaysWhenTheFormDrawsAgain) {
  Open(0);
  {
    const EntryNesting method(*entry);
    TypedValue name{};
    name.type = kZvAlpha;
    PBuffer(name.alpha).Assign("Lima");
    // The focus leaves Name before the value changes and returns after it, so Name takes up "Lima"
    // without having been drawn.
    ASSERT_TRUE(entry->focus.ActivateObject(&Object("Size"), FocusReason::kKeyboard));
    SetRecordFieldValue(GetTable(kFirms), *entry->GetRecordBuffer(), kName, name);
    ASSERT_TRUE(entry->focus.ActivateObject(&Object("Name"), FocusReason::kKeyboard));
  }
  Type("x");
  // This drawing must not fetch the value again, or "Lima" would replace the "x".
  entry->window.DrawNow();
  Type("y");
  EXPECT_EQ(EditedText(), "xy");
}

// Held a little longer, the key would store one empty record after the other.
TEST_F(EntryCycleTest, AKeyThatIsHeldAcceptsNoFurtherRecord) {
  Open(0, nullptr, kPeople);
  // Key code in bits 8 to 15, character below. The same message is refused as a repeat and
  // accepted as a fresh press.
  EventRecord enter{.what = kAutoKey, .message = kKeyEnter << 8 | kEnterCharacter};
  RecordEntryHandleEvent(*entry, enter);
  EXPECT_FALSE(entry->entryDone);
  enter.what = kKeyDown;
  RecordEntryHandleEvent(*entry, enter);
  EXPECT_TRUE(entry->entryDone);
}

TEST_F(EntryCycleTest, ANewRecordNeedsItsMandatoryFields) {
  Open(kNewRecord);
  // A new record has no neighbours and can't be deleted.
  EXPECT_EQ(Enabled(), "");
  ClickOn("bOK");
  EXPECT_FALSE(entry->entryDone);
  ASSERT_EQ(gAlerts.size(), 1u);
  EXPECT_NE(gAlerts[0].find("Name"), std::string::npos);
  EXPECT_NE(gAlerts[0].find("[Firms]"), std::string::npos);
  EXPECT_FALSE(RecordEntrySendMessage(*entry, kFormMayBeLeft));

  constexpr int16_t kWorth = 4;  // a number of eight bytes
  // Moves the duty from Name to Worth. An empty number has no empty text to show for it, so it
  // needs a test of its own.
  GetTable(kFirms).Field(kName).attributes &= ~kFieldMandatory;
  GetTable(kFirms).Field(kWorth).attributes |= kFieldMandatory;
  ClickOn("bOK");
  EXPECT_FALSE(entry->entryDone);
  EXPECT_NE(gAlerts.back().find("Worth"), std::string::npos);

  // The same empty record may be left when the entry serves as a dialog: the duty belongs to
  // records.
  entry->purpose = EntryPurpose::kDialog;
  EXPECT_TRUE(RecordEntrySendMessage(*entry, kFormMayBeLeft));
  entry->purpose = EntryPurpose::kRecord;
  gAlerts.clear();
  ClickOn("bCancel");
  EXPECT_TRUE(entry->entryDone && entry->entryCancelled);
  // Cancelling doesn't ask for the mandatory fields.
  EXPECT_TRUE(gAlerts.empty());
}

TEST_F(RecordEntryTest, ARelatedRecordKeepsItsMandatoryFields) {
  ServeFirms("field Name at 10,10 200x20\n",
             "field Town at 10,10 200x20\n"
             "field [Firms]Name at 10,40 200x20\n"
             "default bOK \"OK\" at 10,70 70x20 action=accept\n");
  Open(0, nullptr, kPeople);
  // Tab goes from the person's town to the firm's name, and del empties it. The duty comes from
  // the firm's table, though the record entered is a person.
  Keys({"tab", "del"});
  ClickOn("bOK");
  EXPECT_FALSE(entry->entryDone);
  EXPECT_EQ(gAlerts.size(), 1u);
}

TEST_F(RecordEntryTest, AFieldMayBeMandatoryInItsFormAlone) {
  ServeFirms(
      "field Name at 10,10 200x20\n"
      "field Size at 10,40 80x20\n"
      "default bOK \"OK\" at 10,70 70x20 action=accept\n");
  Open(1);
  // Set in the object's record of the loaded form; the table's field attributes stay as they are.
  AsFieldRecord(&Object("Size").GetRecord())->entry.emplace().isMandatory = true;
  ClickOn("bOK");
  EXPECT_FALSE(entry->entryDone);
  ASSERT_EQ(gAlerts.size(), 1u);
  EXPECT_NE(gAlerts[0].find("Size"), std::string::npos);
  // No click before this key: the refusal has put the focus on Size.
  Keys({"9"});
  ClickOn("bOK");
  EXPECT_TRUE(entry->entryDone);
}

// With a person his firm, whose name has been changed, and the field left since.
class RelatedEntryTest : public RecordEntryTest {
 protected:
  void SetUp() override {
    ServeFirms("field Name at 10,10 200x20\n",
               "field Town at 10,10 200x20\n"
               "field [Firms]Name at 10,40 200x20\n");
    Open(0, nullptr, kPeople);
    // Opening alone, with the related firm loaded, doesn't count as a change by the user.
    EXPECT_FALSE(entry->record.HasUserChanged());
    Keys({"tab"});
    Type("Lima");
  }
  // Loads a copy of firm 0 of its own instead of looking at the entry's buffer, so it tells what
  // has been stored and not what was typed.
  std::string StoredFirm() {
    TypedValue name;
    const std::unique_ptr<RecordBuffer> firm = LoadRecordCopy(0, kFirms);
    GetRecordFieldValue(GetTable(kFirms), firm.get(), kName, name);
    return std::string(ValueText(name));
  }
};

// Else Escape would drop it without a question.
TEST_F(RelatedEntryTest, AChangeOfARelatedRecordIsOneOfTheUser) {
  Keys({"tab"});
  // Leaving the field has turned the text into a value, so the record's own mark is all that still
  // tells of the change.
  EXPECT_FALSE(entry->focus.HasTypedText());
  EXPECT_TRUE(entry->record.HasUserChanged());
}

TEST_F(RelatedEntryTest, WhatAFailedTransactionTookBackIsStoredByTheNextOK) {
  HPtr<StructurePrefs>(GetPseudoResource("PRZv"_4, 0))->options[1] |= 0x80;
  ASSERT_TRUE(StartTransaction());
  Keys({"tab"});
  // Makes the end of the transaction fail. Store must then report false and keep the firm marked
  // as changed; otherwise the second Store would find nothing to do and "Rio" would stay.
  gRecordHost.Current().transactionFails = true;
  EXPECT_FALSE(entry->record.Store(OwnTransaction::kEnds));
  EXPECT_EQ(StoredFirm(), "Rio");
  EXPECT_TRUE(entry->record.Store(OwnTransaction::kEnds));
  EXPECT_EQ(StoredFirm(), "Lima");
}

TEST_F(RecordEntryTest, ShowsTheFirmOfAPersonBehindOneWithoutAFirm) {
  ServeFirms("field Name at 10,10 200x20\n",
             "field Town at 10,10 200x20\n"
             "field [Firms]Name at 10,40 200x20\n");
  Open(0, nullptr, kPeople);
  const auto shownFirm = [&](int32_t person) {
    // manyToOne brings the person's firm along, and RefreshObjects makes the form take up the new
    // values.
    LoadRecord(person, kPeople, {.manyToOne = true});
    entry->RefreshObjects();
    VText shown;
    Object("Name").GetEditText(shown);
    PStr<255> text;
    shown.ToPString(text);
    return std::string(text.View());
  };
  // The order matters: the empty firm comes first, and the next person's firm must show in spite
  // of it.
  EXPECT_EQ(shownFirm(kNewRecord), "");
  EXPECT_EQ(shownFirm(2), "Oslo");
}

TEST_F(RecordEntryTest, WhatIsSearchedForShowsAsItWasTyped) {
  ServeFirms("field Name at 10,10 200x20\nfield Size at 10,40 200x20 format=\"###,##0.00\"\n");
  Open(kNewRecord, [](saisierec& form) { form.purpose = EntryPurpose::kSearch; });
  ClickOn("Size");
  Type(">=1234.5");
  Keys({"tab"});
  VText shown;
  // The display format would turn 1234.5 into 1,234.50. A search condition is no number, so its
  // text must pass through unchanged.
  EXPECT_TRUE(Object("Size").FormatValueText(shown));
  PStr<255> text;
  shown.ToPString(text);
  EXPECT_EQ(text.View(), ">=1234.5");
}

TEST_F(EntryCycleTest, ARefusedValueHoldsTheFocusButNobodyWhoCancels) {
  Open(0);
  Keys({"tab", "4", "0", "0", "0", "0", "tab"});
  EXPECT_EQ(Focus(), "Size");
  ClickOn("bOK");
  EXPECT_FALSE(entry->entryDone);
  // One alert for the tab and one for the OK. Cancel adds none, as the count below shows.
  EXPECT_EQ(gAlerts.size(), 2u);
  ClickOn("bCancel");
  EXPECT_TRUE(entry->entryDone && entry->entryCancelled);
  EXPECT_EQ(gAlerts.size(), 2u);
}

TEST_F(EntryCycleTest, DeletingAsksFirst) {
  Open(1);
  // The question is answered with no, so the entry goes on as if nothing had been pressed.
  gConfirms = false;
  ClickOn("bDelete");
  EXPECT_FALSE(entry->entryDone);
  gConfirms = true;
  ClickOn("bDelete");
  // Deleting ends the entry as cancelled too; only endReason tells the two apart.
  EXPECT_TRUE(entry->entryDone && entry->entryCancelled);
  EXPECT_EQ(entry->endReason, kDeleteRecordAction);
}

TEST_F(EntryCycleTest, AMethodRefusesTheAccept) {
  Open(0);
  gInMethod = [this](PView, int32_t event) { entry->entryRejected = event == kEventClick; };
  ClickOn("bOK");
  EXPECT_FALSE(entry->entryDone);
  gInMethod = nullptr;
  ClickOn("bOK");
  EXPECT_TRUE(entry->entryDone);
}

// What the user had wanted says nothing about how the entry ends later.
TEST_F(EntryCycleTest, AMethodRefusesTheCancelOfAKey) {
  Open(0);
  gInMethod = [this](PView, int32_t event) { entry->entryRejected = event == kEventClick; };
  // Calls the action directly, with no click on a button, as a key would.
  RecordEntryButtonAction(*entry, kCancelAction);
  EXPECT_FALSE(entry->entryDone);
  EXPECT_FALSE(entry->entryCancelled);
  EXPECT_EQ(entry->endReason, kNoAction);
}

TEST_F(EntryCycleTest, ARecordThatIsShownOnlyTakesNoKeys) {
  Open(0, [](saisierec& opened) { opened.modifyAllowed = false; });
  Type("x");
  // The "x" was not taken, so there is nothing to store and the entry may be left.
  EXPECT_TRUE(RecordEntrySendMessage(*entry, kFormMayBeLeft));
  EXPECT_EQ(FieldText(kFirms, kName), "Rio");
  // Moving on is still allowed, deleting is not.
  EXPECT_EQ(Enabled(), "bNext");
}

TEST_F(EntryCycleTest, AFormThatIsMissingEndsTheEntryAtOnce) {
  // Built by hand, as the form must be taken from the table before the entry opens.
  entry = std::make_unique<saisierec>(GetTable(kPeople));
  entry->SetWindow(std::make_unique<VFormWindow>(window));
  ClearFormReference(GetTableStructureRecord(GetTable(kPeople))->inputForm);
  RecordEntrySendMessage(*entry, kFormOpened);
  EXPECT_FALSE(entry->formLoaded);
  EXPECT_TRUE(entry->entryDone && entry->entryCancelled);
  EXPECT_EQ(gAlerts, std::vector<std::string>{"This table has no form for it."});
  // Without a form there is no object to take the key, and the entry has to bear that.
  Keys({"tab"});
}

TEST_F(EntryCycleTest, WhoMayNotUseTheFormOrTheTableSeesNothing) {
  constexpr int16_t kClosedGroup = 5;
  const auto expectRefusal = [this] {
    EXPECT_FALSE(entry->formLoaded || entry->IsFormLoaded());
    EXPECT_TRUE(entry->entryDone && entry->entryCancelled);
    // Takes the error and clears it, so that the second round starts without one.
    EXPECT_EQ(std::exchange(PendingRuntimeError(), int16_t{0}), kAccessRefusedError);
    // Not even the load event has reached a method.
    EXPECT_EQ(gLog, "");
    Close();
  };
  Open(0, [](saisierec&) {
    // First the form is closed: the user is in every group but 5, and form 1 asks for 5.
    gUserHost.BelongsToGroup = [](int16_t group) { return group != kClosedGroup; };
    GetTable(kFirms).Form(1).accessGroup = kClosedGroup;
  });
  expectRefusal();
  Open(0, [](saisierec&) {
    // Now the other way round: the user is in group 5 alone. The form, which still asks for 5,
    // would open, so the refusal comes from the table.
    gUserHost.BelongsToGroup = [](int16_t group) { return group == kClosedGroup; };
  });
  expectRefusal();
}

// The fixture looks at what is left.
TEST_F(EntryCycleTest, AMethodClosesItsOwnForm) {
  for (const int32_t closingEvent : {kEventLoad, kEventClick, kEventUnload}) {
    SCOPED_TRACE(closingEvent);
    gInMethod = [&](PView, int32_t event) {
      // The entry is closed while its own method is still running, so the code that called the
      // method must notice this when it returns.
      if (event == closingEvent) RecordEntrySendMessage(*entry, kFormClosed);
    };
    Open(0);
    entry->GetForm()->eventMask = ~uint64_t{0};
    // Closed in its load event, the form has no button left to click.
    if (entry->window.IsOpen()) ClickOn("bGo");
    // The click sends no unload. In that round the form is still open here, and its method asks
    // for the close again from within Close.
    EXPECT_EQ(entry->window.IsOpen(), closingEvent == kEventUnload);
    Close();
  }
}

TEST_F(EntryCycleTest, AMethodClosesTheWindow) {
  Open(0);
  gInMethod = [this](PView text, int32_t) {
    if (text != "go") return;
    // The form goes first, then the entry's hold on the window, then the window, all during the
    // click on bGo. Whatever follows the method must do without them.
    RecordEntrySendMessage(*entry, kFormClosed);
    entry->SetWindow(nullptr);
    CloseProcessWindow(window);
  };
  ClickOn("bGo");
  EXPECT_FALSE(entry->window.IsOpen()) << gLog;
}

TEST_F(EntryCycleTest, AnotherEntryOfTheTableCoversItForAWhile) {
  Open(0);
  Keys({"tab"});
  // The window serves one entry at a time, so this one lets go before the other takes it.
  entry->window.Detach();
  saisierec other(GetTable(kFirms));
  other.SetWindow(std::make_unique<VFormWindow>(window));
  RecordEntrySendMessage(other, kFormOpened);
  EXPECT_EQ(EntryOfWindow(window), &other);
  RecordEntrySendMessage(other, kFormClosed);
  // Closing the other entry must not lift this mark, because the first is still open on the same
  // table.
  EXPECT_TRUE(gRecordHost.Current().tablesLeftAlone.Has(kFirms));

  entry->window.Attach();
  EXPECT_EQ(EntryOfWindow(window), entry.get());
  // The focus has outlasted the pause, and the keys below go to Size without a click.
  EXPECT_EQ(Focus(), "Size");
  Keys({"9", "tab"});
  EXPECT_EQ(Object("Size").GetLongValue(), 9);
}

TEST_F(EntryCycleTest, QuittingEndsItUnlessItOpenedLater) {
  Open(0);
  QuitSession();
  // Quitting only leaves a note; the entry acts on it at its next idle message.
  RecordEntrySendMessage(*entry, kFormIdle);
  EXPECT_TRUE(entry->entryDone && entry->entryCancelled);
  Close();
  Open(0);
  RecordEntrySendMessage(*entry, kFormIdle);
  // This entry was opened after the quit, so that quit doesn't concern it.
  EXPECT_FALSE(entry->entryDone);
}

TEST_F(EntryCycleTest, EditCommandsAreItsOwnAndOthersItsOpeners) {
  constexpr int32_t kClear = MenuCommand(1701, 7), kShowAll = MenuCommand(1800, 5);
  Open(0);
  EXPECT_EQ(entry->menus.BuildEnableMap()[kCopyAction], kSlotEnabled);
  RecordEntryHandleEvent(*entry, {.what = kFormMenu, .message = kClear});
  EXPECT_EQ(EditedText(), "");
  // A command of the Edit menu is used up by the entry and not reported to its opener.
  EXPECT_EQ(entry->lastMenuResult, 0);
  // After the clear there is no text left to copy.
  EXPECT_EQ(entry->menus.BuildEnableMap()[kCopyAction], kSlotDisabled);

  Type("Lima");
  RecordEntryHandleEvent(*entry, {.what = kFormMenu, .message = kShowAll});
  EXPECT_EQ(entry->lastMenuResult, kShowAll);
  // Before the opener learns of the command, the typed text has reached the field, so that it
  // finds the current value.
  EXPECT_EQ(FieldText(kFirms, kName), "Lima");
  RecordEntrySendMessage(*entry, kFormIdle);
  // The result lasts until the next idle message, so the opener has to read it before that.
  EXPECT_EQ(entry->lastMenuResult, 0);
}

TEST_F(EntryCycleTest, KeepsThePlaceOfItsWindowWhereOneIsWanted) {
  Open(0);
  const int16_t form = entry->GetFormId();
  Close();
  // Nothing is created for a window whose place nobody asked to keep.
  EXPECT_EQ(GetPseudoResource("POSW"_4, form), nullptr);

  // Ten bytes for each user: a number, here 0x63 = 99, and four edges of 16 bits. The length is
  // given because the text contains zeros.
  const std::string ofOtherUser("\0\x63\0\1\0\2\0\3\0\4", 10);
  // The three bytes of "cut" are a piece of an entry and must be gone afterwards.
  ASSERT_TRUE(PutPseudoResource(ofOtherUser + "cut", "POSW"_4, form));
  // The second round must replace the place saved by the first, not add another.
  for (const int16_t left : {120, 140}) {
    MoveWindow(window, left, 100, false);
    Open(0);
    Close();
  }
  const Handle places = GetPseudoResource("POSW"_4, form);
  // Two entries of 10 bytes, the other user's and this one's.
  ASSERT_EQ(GetHandleSize(places), 20);
  EXPECT_EQ(std::string(*places, 10), ofOtherUser);
  // Behind the user's number, top 0x64 = 100, left 0x8C = 140, bottom 0x190 = 400, right 0x21C =
  // 540: the window of 300 by 400 after its second move.
  EXPECT_EQ(std::string(*places + 12, 8), std::string("\0\x64\0\x8C\1\x90\2\x1C", 8));
}

class NavigatorTest : public RecordEntryTest {
 protected:
  void SetUp() override { ServeFirms("field Name at 110,10 200x20\nfield Size at 110,40 80x20\n"); }
  // Needs an open entry with a navigator. Aims at the middle of the button, so top 20 and bottom
  // 40 give 30, and only queues the press.
  void QueuePress(StandardAction action, int clicks = 1) {
    Rect button{};
    ASSERT_TRUE(entry->navigator && entry->navigator->FindButton(action, button));
    UiClick(window,
            {static_cast<int16_t>((button.top + button.bottom) / 2),
             static_cast<int16_t>((button.left + button.right) / 2)},
            0, clicks);
  }
  void Press(StandardAction action) {
    QueuePress(action);
    Feed(*entry);
  }
};

TEST_F(NavigatorTest, StoresWhatWasTypedUnlessItCancels) {
  for (const StandardAction action : {kCancelAction, kAcceptAction, kNextRecordAction}) {
    SCOPED_TRACE(action);
    Open(0);
    Type("Lima");
    Press(action);
    EXPECT_TRUE(entry->entryDone);
    EXPECT_EQ(entry->endReason, action);
    // The cancel leaves the field as it was, the other two bring the typed name into it.
    EXPECT_EQ(FieldText(kFirms, kName), action == kCancelAction ? "Rio" : "Lima");
    Close();
  }
  Open(0);
  // No tab at the end: the press itself has to check the text that is still being typed.
  Keys({"tab", "4", "0", "0", "0", "0"});
  Press(kAcceptAction);
  EXPECT_FALSE(entry->entryDone) << "no such size";
}

TEST_F(NavigatorTest, WhoIsRefusedGoesOnTyping) {
  Open(kNewRecord);
  Press(kAcceptAction);
  EXPECT_FALSE(entry->entryDone) << "it has no name";
  // The press must not take the focus away for good, or the next keys would go nowhere.
  EXPECT_EQ(Focus(), "Name");
  // Saving as the answer to a question meets the same refusal, and gives the focus back too.
  EXPECT_FALSE(EndEntryAsAnswered(*entry, SaveAnswer::kSave));
  EXPECT_EQ(Focus(), "Name");
}

// The first press has brought the next new record.
TEST_F(NavigatorTest, TheSecondPressOfADoubleClickAcceptsNothing) {
  Open(0);
  QueuePress(kAcceptAction, 2);
  EventRecord first{};
  while (first.what != kMouseDown) WaitNextEvent(1 << kMouseDown, &first, 1, nullptr);
  // Only the first press is handled here; the second stays in the queue.
  RecordEntryHandleEvent(*entry, first);
  EXPECT_TRUE(entry->entryDone);
  // Plays the opener, who has gone on to the next record. The second press now arrives at an entry
  // that looks fresh, and must still not accept it.
  entry->entryDone = false;
  EndClickSeries();
  Feed(*entry);
  EXPECT_FALSE(entry->entryDone);
}

}  // namespace
}  // namespace zv
