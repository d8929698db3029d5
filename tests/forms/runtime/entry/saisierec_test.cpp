/*
 * Drives a record entry with keys, clicks and messages and checks where the focus goes, what is
 * stored and how the entry ends. Each test first adds its objects to the form and then calls Open,
 * which hands that form to the entry, so an object added afterwards would land in another form.
 * Requests for a page or a target are only noted, and take effect when the running event is over
 * or a kFormGoTo message comes. The tests clear entryDone by hand to go on with the same entry.
 */
#include "forms/runtime/entry/saisierec.h"

#include "forms/model/records/form_lookup.h"
#include "forms/runtime/entry/entry_events.h"
#include "shell/dialogs.h"
#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

// Fields stand 20 high with a gap of 10, so Row(1) is top 40 and bottom 60. The order is that of
// Rect: top, left, bottom, right.
constexpr Rect Row(int16_t row) {
  const auto top = static_cast<int16_t>(10 + 30 * row);
  return {top, 10, static_cast<int16_t>(top + 20), 170};
}

class EntryTest : public ControlTest {
 protected:
  // The entry was built on the dialog and works with what the base class has set up, so it goes
  // before both.
  ~EntryTest() override { entry.reset(); }

  // Shows what was added. The form's method is `method`; 0: none.
  void Open(int16_t method = 0) {
    // It is static because the reader below captures nothing and could not reach a local variable
    // otherwise. The exchange leaves an empty table in `form`, and the reader moves `next` out, so
    // one Open serves one reading of the form.
    static std::unique_ptr<FormPageTable> next;
    next = std::exchange(form, std::make_unique<FormPageTable>());
    AddResource(NewHandle(0), "FOZv"_4, 128, nullptr);
    gFormReader = [](Handle, bool) { return std::move(next); };
    entry = std::make_unique<saisierec>(*dialog);
    entry->forcedActive = true;
    OSErr error;
    ASSERT_TRUE(entry->LoadDialogForm(128, method, error));
    entry->SetWindow(std::make_unique<VFormWindow>(window));
    RecordEntrySendMessage(*entry, kFormOpened);
  }
  VFormObject& Object(PView name) {
    return *ObjectOf(FormFindObjectByName(*entry->GetForm(), name));
  }
  std::string Focus() {
    const VFormObject* object = entry->GetCurrentObject();
    return object ? std::string(object->GetRecord().name.View()) : "";
  }
  // Each key is handed to the entry before the next one is made, so a key meets the focus that the
  // one before it has left behind.
  void Type(std::initializer_list<std::string_view> keys) {
    for (std::string_view key : keys) {
      UiKey(key);
      RecordEntryHandleEvent(*entry, Next(1 << kKeyDown));
      TakeAll();
    }
  }
  void ClickOn(PView name) {
    const Rect area = Object(name).GetWindowRect();
    // Nine in from the top left corner lies inside any object of Row: for Row(1) the click goes to
    // 49 down and 19 across.
    UiClick(window, {static_cast<int16_t>(area.top + 9), static_cast<int16_t>(area.left + 9)});
    RecordEntryHandleEvent(*entry, Next(1 << kMouseDown));
    TakeAll();
  }

  OwnedDialog dialog = NewDialogContext(DialogVariables::kOfProcess);
  std::unique_ptr<saisierec> entry;
};

// The text display between the fields is no stop on the way. The x reaches the variable when the
// tab key leaves the field.
TEST_F(EntryTest, TheTabKeyGoesRoundAndStoresWhatWasTyped) {
  SetText("a", "");
  SetText("b", "");
  Add(kEntryDisplay, "a", Row(0));
  Add(kShownTextDisplay, "shown", Row(1));
  Add(kEntryDisplay, "b", Row(2));
  Open();
  EXPECT_EQ(Focus(), "a");
  Type({"x", "tab"});
  EXPECT_EQ(Focus(), "b");
  EXPECT_EQ(ValueText(Get("a")), "x");
  Type({"tab"});
  EXPECT_EQ(Focus(), "a");
  entry->MoveFocus(true);
  EXPECT_EQ(Focus(), "b");
}

TEST_F(EntryTest, ButtonsEndTheEntry) {
  SetText("a", "");
  Add(kEntryDisplay, "a", Row(0));
  Add(kDefaultButtonDisplay, "ok", Row(1), "OK").standardAction = kAcceptAction;
  Add(kButtonDisplay, "no", Row(2), "Cancel").standardAction = kCancelAction;
  Open();
  Type({"y"});
  ClickOn("ok");
  EXPECT_TRUE(entry->entryDone);
  EXPECT_FALSE(entry->entryCancelled);
  EXPECT_EQ(ValueText(Get("a")), "y");  // the field was left before

  // The entry does not take the flag back by itself, so it is cleared here to let the next press
  // be seen.
  entry->entryDone = false;
  ClickOn("no");
  EXPECT_TRUE(entry->entryDone);
  EXPECT_TRUE(entry->entryCancelled);

  entry->entryDone = false;
  // Return in a text field acts like a press of the default button, wherever the focus came from.
  entry->ActivateObject(&Object("a"), FocusReason::kKeyboard);
  Type({"return"});
  EXPECT_EQ(entry->endReason, kAcceptAction);
}

TEST_F(EntryTest, ReturnPressesTheButtonThatHasTheFocus) {
  Add(kDefaultButtonDisplay, "ok", Row(0), "OK").standardAction = kAcceptAction;
  Add(kButtonDisplay, "no", Row(1), "Cancel").standardAction = kCancelAction;
  Open();
  entry->ActivateObject(&Object("no"), FocusReason::kKeyboard);
  ASSERT_EQ(Focus(), "no");
  Type({"return"});
  EXPECT_EQ(entry->endReason, kCancelAction);

  entry->entryDone = false;
  // A disabled button no longer takes the return key although it had the focus, and the default
  // button gets it instead.
  Object("no").SetDisabled(true);
  Type({"return"});
  EXPECT_EQ(entry->endReason, kAcceptAction);
}

// People type more digits than there are places, or the tab key that other fields want.
TEST_F(EntryTest, WhatIsTypedOnBehindAFullMaskGoesNowhere) {
  // Two digits fill the mask of "phone", and the focus then goes on to "sum" by itself. What the
  // typist adds without having noticed must not change "sum".
  for (const char* name : {"phone", "sum"}) SetText(name, "");
  Add(kEntryDisplay, "phone", Row(0)).entry.emplace().filter = "&9##";
  Add(kButtonDisplay, "call", Row(2), "Call");
  Add(kEntryDisplay, "sum", Row(1));
  Open();
  // Starts with 7 in "sum", types in "phone", waits for `pause` ticks and types on. Going back to
  // "phone" at the end makes "sum" store what was typed there, so a 7 that is still there means
  // that nothing arrived.
  const auto sumAfter = [&](std::initializer_list<std::string_view> keys, uint32_t pause,
                            std::initializer_list<std::string_view> more) {
    SetText("sum", "7");
    entry->ActivateObject(&Object("phone"), FocusReason::kKeyboard);
    Type(keys);
    TestAdvance(pause);
    Type(more);
    entry->ActivateObject(&Object("phone"), FocusReason::kKeyboard);
    return std::string(ValueText(Get("sum")));
  };
  EXPECT_EQ(sumAfter({"1", "2", "3", "4"}, 10, {"5"}), "7");
  EXPECT_EQ(sumAfter({"1", "2"}, 10, {"backspace"}), "7") << "it was to correct the mask";
  // The focus has already moved when the tab comes. If that key counted, it would lead away from
  // "sum" and the 9 would miss it.
  EXPECT_EQ(sumAfter({"1", "2", "tab"}, 0, {"9"}), "9");
  EXPECT_EQ(sumAfter({"1", "2"}, 90, {"9"}), "9") << "it was meant";
  // The last call left 9 in "sum". Anything else there shows that the 8 was taken: a click on the
  // field ends the wait at once.
  Type({"1", "2"});
  ClickOn("sum");
  Type({"8"});
  entry->ActivateObject(&Object("phone"), FocusReason::kKeyboard);
  EXPECT_NE(ValueText(Get("sum")), "9");
}

TEST_F(EntryTest, MethodsOfTheObjectRunBeforeThatOfTheForm) {
  WriteCode(2000, "log:=log+\"object \"");
  WriteCode(2001, "log:=log+\"form \"");
  Run("log:=\"\"");
  ActiveObjectRecord& button = Add(kButtonDisplay, "b", Row(0), "Go");
  // A method runs for the events whose bits are set in the mask of its own object, so the button
  // and the form both need the click bit.
  button.objectMethod = 2000;
  button.eventMask = uint64_t{1} << kEventClick;
  form->eventMask = uint64_t{1} << kEventClick;
  Open(2001);
  ClickOn("b");
  EXPECT_EQ(Text("log"), "object form ");
  EXPECT_EQ(Get("b").longint, 0);  // set only while its event ran
}

TEST_F(EntryTest, PagesTurnWhenTheEventIsOver) {
  SetText("a", "");
  SetText("b", "");
  Add(kEntryDisplay, "a", Row(0));
  Add(kButtonDisplay, "next", Row(1), "Next").standardAction = kNextPageAction;
  // It has the same place as "a" but stands on page 2, so the focus tells which page is shown.
  ActiveObjectRecord& other = AddVariable("b", Row(0), kEntryDisplay, 2);
  other.isInterprocess = true;
  Open();
  ClickOn("next");
  EXPECT_EQ(entry->GetCurrentPage(), 2);
  EXPECT_EQ(Focus(), "b");
  entry->pages.RequestPage(1);
  RecordEntrySendMessage(*entry, kFormGoTo);
  EXPECT_EQ(Focus(), "a");
  // There is no page 7, so the request is dropped and page 1 stays.
  entry->pages.RequestPage(7);
  RecordEntrySendMessage(*entry, kFormGoTo);
  EXPECT_EQ(entry->GetCurrentPage(), 1);
}

TEST_F(EntryTest, TargetsAreReachedAfterTheEvent) {
  for (const char* name : {"a", "b"}) SetText(name, "");
  Add(kEntryDisplay, "a", Row(0));
  Add(kEntryDisplay, "b", Row(1));
  Open();
  entry->SetTargetObjectRef(VFormObjectRef::OfName("b"));
  EXPECT_EQ(Focus(), "a");
  RecordEntrySendMessage(*entry, kFormGoTo);
  EXPECT_EQ(Focus(), "b");
  // An object that is hidden while it has the focus loses it at the next message, here to the
  // field that is left.
  Object("b").SetHidden(true);
  RecordEntrySendMessage(*entry, kFormGoTo);
  EXPECT_EQ(Focus(), "a");
}

}  // namespace
}  // namespace zv
