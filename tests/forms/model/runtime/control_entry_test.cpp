/*
 * Checks text and picture entries bound to interprocess variables. Keys, cuts and pastes of text
 * change the object's editor first, and the variable gets the text when the focus leaves, provided
 * that it is accepted. A test sets its variables, adds its objects and calls Show, which loads and
 * attaches them. A variable changed after that reaches the editor with the next Draw. The results
 * are read from the variable, from the editor's text, from pixel hashes or from the events and
 * moves that the test host records.
 */
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/entry_text.h"
#include "tests/forms/model/runtime/control_fixture.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

// Covers both ends of leaving an entry: an accepted text is stored and the focus moves, a refused
// one keeps the focus, the typed characters and the chance to undo.
TEST_F(ControlTest, TypedTextReachesTheVariableWhenTheFocusLeaves) {
  SetText("name", "Firm");
  Add(kEntryDisplay, "name", At(10, 10, 20, 160));
  Add(kEntryDisplay, "other", At(40, 10, 20, 160));
  Show();
  ASSERT_TRUE(context->host.ActivateObject(&Object("name"), FocusReason::kKeyboard));
  Key("name", "N");
  Key("name", "o");
  // Drawing refreshes the objects from their variables. That must neither store the unfinished
  // text nor put the old value back over it.
  Draw();
  EXPECT_EQ(ValueText(Get("name")), "Firm");
  EXPECT_TRUE(context->host.ActivateObject(&Object("other"), FocusReason::kKeyboard));
  EXPECT_EQ(ValueText(Get("name")), "No");  // the text was selected when the focus came

  ASSERT_TRUE(context->host.ActivateObject(&Object("name"), FocusReason::kKeyboard));
  for (const char* key : {"b", "a", "d"}) Key("name", key);
  EXPECT_FALSE(context->host.ActivateObject(&Object("other"), FocusReason::kKeyboard));
  EXPECT_EQ(context->host.current, &Object("name"));
  VText text;
  Object("name").GetEditText(text);
  EXPECT_TRUE(text.EqualsCString("bad"));  // to be corrected
  EXPECT_TRUE(Object("name").GetEditStatus().undo);
}

// Methods and imports can have put one into it.
TEST_F(ControlTest, ACorrectedTextKeepsWhatLiesBehindACharacterZero) {
  // The length is given because a plain C string would end at the zero and leave just "ab".
  SetText("name", std::string("ab\0cd", 5));
  Add(kEntryDisplay, "name", At(10, 10, 20, 160));
  Add(kEntryDisplay, "other", At(40, 10, 20, 160));
  Show();
  Focus("name");
  // The focus selects the whole text, so a letter typed at once would replace it. The arrow drops
  // the selection and leaves the caret before the "a".
  Key("name", "left");
  Key("name", "x");
  EXPECT_TRUE(context->host.ActivateObject(&Object("other"), FocusReason::kKeyboard));
  EXPECT_EQ(ValueText(Get("name")), PView(std::string("xab\0cd", 6)));
}

// The text starts with 31,999 characters. The "b" makes it 32,000 and the "c" finds no more room:
// it is refused, rather than let in at the cost of the "z" at the end.
TEST_F(ControlTest, WhatIsTypedAtTheTopOfAFullTextCutsNothingOffItsEnd) {
  const std::string full = std::string(31'998, 'a') + "z";
  OwnedValue letter;
  letter.type = kZvText;
  letter.text = NewText(full);
  Set("letter", std::move(letter));
  Add(kEntryDisplay, "letter", At(10, 10, 100, 160));
  Show();
  Focus("letter");
  Object("letter").SetSelection(0, 0);
  for (const char* key : {"b", "c"}) Key("letter", key);
  OwnedValue stored;
  stored.type = kZvText;
  // Converts the typed characters directly into a separate value, so the check doesn't depend on
  // the focus leaving or on a message.
  EXPECT_TRUE(ConvertEntryToValue(GetTypedCharacters(Object("letter"), kZvText), stored, nullptr,
                                  EntryMessages::kNone));
  EXPECT_EQ(ValueText(stored), "b" + full);
}

TEST_F(ControlTest, ABooleanVariableIsEditedAsText) {
  OwnedValue yes;
  yes.type = kZvBoolean;
  yes.boolean = true;
  Set("active", std::move(yes));
  Add(kEntryDisplay, "active", At(10, 10, 20, 160));
  Show();
  ASSERT_TRUE(context->host.ActivateObject(&Object("active"), FocusReason::kKeyboard));
  EXPECT_EQ(EditText("active"), "True");
}

// The host can put another character in place of a key before the entry handles it. A zero drops
// the key, so the "b" leaves the text at "x".
TEST_F(ControlTest, MethodsMayReplaceKeys) {
  Add(kEntryDisplay, "name", At(10, 10, 20, 160));
  Show();
  context->host.ActivateObject(&Object("name"), FocusReason::kKeyboard);
  VText text;
  context->host.replacedKey = 'x';
  Key("name", "a");
  context->host.replacedKey = 0;
  Key("name", "b");
  Object("name").GetEditText(text);
  EXPECT_TRUE(text.EqualsCString("x"));
  // The replacement is handled as if it had been pressed itself: Enter in place of "c" becomes a
  // move that the host records.
  context->host.replacedKey = kEnterCharacter;
  Key("name", "c");
  EXPECT_EQ(context->host.moves, "<");
}

TEST_F(ControlTest, KeysRunTheirEvents) {
  SetText("name", "Firm");
  Add(kEntryDisplay, "name", At(10, 10, 20, 160));
  Show();
  Focus("name");
  auto& name = static_cast<VFormObject_Control&>(Object("name"));
  // An arrow is a key but no change: it brings the two key events without a text change and leaves
  // the entry unmodified.
  Key("name", "left");
  EXPECT_EQ(TakeEvents(), (Events{kEventBeforeKey, kEventAfterKey}));
  EXPECT_FALSE(name.IsModified());
  Key("name", "A");
  EXPECT_EQ(TakeEvents(), (Events{kEventBeforeKey, kEventAfterKey, kEventTextChange}));
  EXPECT_TRUE(name.IsModified());
  // Leaving stores the text first and then gives up the focus, so a method for the data change
  // runs while the entry still counts as the one being left.
  context->host.ActivateObject(nullptr, FocusReason::kProgram);
  EXPECT_EQ(TakeEvents(), (Events{kEventDataChange, kEventLoseFocus}));
  EXPECT_EQ(ValueText(Get("name")), "AFirm");
}

TEST_F(ControlTest, ATemplateIsFilledFromItsFirstPlaceAndMovesTheFocusOn) {
  SetText("phone", "98765");
  // The entry filter has five places and wins over the display format "#-#" while the entry has
  // the focus.
  Add(kEntryDisplay, "phone", At(10, 10, 20, 160), "#-#").entry.emplace().filter = "&9(##)###";
  Show();
  Focus("phone");
  EXPECT_EQ(EditText("phone"), "(98)765");
  SetText("phone", "4");
  Draw();
  EXPECT_EQ(EditText("phone"), "(4_)___") << "nothing stays of the longer value";
  // Typing starts at the first place and overwrites the 4. The "x" doesn't fit a digit's place and
  // is ignored, so four places are filled and the focus stays. The 5 fills the last one and moves
  // it on.
  for (const char* key : {"1", "x", "2", "3", "4"}) Key("phone", key);
  EXPECT_EQ(context->host.moves, "");
  Key("phone", "5");
  EXPECT_EQ(EditText("phone"), "(12)345");
  EXPECT_EQ(context->host.moves, ">");
  SetText("phone", "9876543");
  Draw();
  EXPECT_EQ(EditText("phone"), "9876543") << "it has no room for all of it";
}

TEST_F(ControlTest, AValueShowsInItsFormatUnlessItIsEntered) {
  SetNumber("sum", 1234.5);
  Add(kEntryDisplay, "sum", At(10, 10, 20, 160), "###,##0.00");
  Show();
  EXPECT_EQ(EditText("sum"), "1,234.50");
  Focus("sum");
  // The new format has no decimals. That 1234.5 still shows its fraction proves that formats wait
  // until the focus has left.
  Object("sum").SetFormatText("###0");
  Draw();
  EXPECT_EQ(EditText("sum"), "1234.5");
  context->host.ActivateObject(nullptr, FocusReason::kProgram);
  Object("sum").SetFormatText("###0.0 m");
  Draw();
  EXPECT_EQ(EditText("sum"), "1234.5 m");
}

// The key set names the keys that an entry leaves to the form. At a height of 18 Return is among
// them; at 60 the entry has room for several lines and takes Return as text.
TEST_F(ControlTest, HighEntriesHaveSeveralLinesAndKeepTheReturnKey) {
  SetText("notes", "first");
  Add(kEntryDisplay, "notes", At(10, 10, 18, 160));
  Show();
  VFormObject& notes = Object("notes");
  EXPECT_TRUE(notes.GetKeySet().test(kReturnCharacter));
  // The key set has to follow a change of size at runtime, not just the size at loading.
  notes.SetRect(At(10, 10, 60, 160), true);
  EXPECT_FALSE(notes.GetKeySet().test(kReturnCharacter));
  Focus("notes");
  Key("notes", "return");
  Key("notes", "x");
  EXPECT_EQ(EditText("notes"), "first\rx") << "the text was not selected";
}

// The editor comes and goes with the need for it: none while the object is hidden or its variable
// holds a picture, and a new one as soon as a text can be seen again.
TEST_F(ControlTest, AnEditorExistsWhileThereIsATextToShow) {
  Add(kEntryDisplay, "v", At(10, 10, 20, 160)).isHidden = true;
  Show();
  VFormObject& object = Object("v");
  EXPECT_FALSE(object.HasTextEditor());
  object.SetHidden(false);
  EXPECT_TRUE(object.HasTextEditor());
  Set("v", Picture(8, 8));
  Draw();
  EXPECT_FALSE(object.HasTextEditor());
  SetText("v", "again");
  Draw();
  EXPECT_EQ(EditText("v"), "again");
}

TEST_F(ControlTest, TextsAreCutAndPastedUnlessTheyAreSecretOrShownOnly) {
  SetText("open", "plain"), SetText("secret", "hidden"), SetText("shown", "fixed");
  Add(kEntryDisplay, "open", At(10, 10, 20, 160));
  Add(kEntryDisplay, "secret", At(40, 10, 20, 160)).text.font = kPasswordFont;
  Add(kShownTextDisplay, "shown", At(70, 10, 20, 160));
  Show();
  Focus("secret");
  // An entry in the password font must not give its text away through the clipboard. The check
  // relies on no earlier step having put a text there.
  Object("secret").Cut();
  EXPECT_FALSE(ClipboardHasFlavor("TEXT"_4));

  Focus("open");
  Object("open").Cut();
  // Only the editor's text has changed. The variable is written when the focus leaves, so no data
  // change is reported yet.
  EXPECT_EQ(TakeEvents(), Events{kEventTextChange});
  Object("open").Paste();
  Object("open").Paste();
  EXPECT_EQ(EditText("open"), "plainplain");
  // Undo takes back the last paste alone, not both.
  Object("open").Undo();
  EXPECT_EQ(EditText("open"), "plain");
  TakeEvents();
  Object("shown").Paste();
  Object("shown").Clear();
  EXPECT_EQ(EditText("shown"), "fixed");
  EXPECT_EQ(TakeEvents(), Events{});
}

// Unlike typed text, a picture is stored at once: the cut reports a data change though the focus
// never leaves, and undo and redo act on the variable itself.
TEST_F(ControlTest, PicturesAreCutAndPastedAsAWhole) {
  Set("logo", Picture(20, 20));
  const int32_t size = Get("logo").bytes.size;
  Add(kEntryDisplay, "logo", At(10, 10, 40, 40));
  Show();
  const uint64_t withPicture = Pixels("logo");
  Object("logo").Cut();
  EXPECT_EQ(TakeEvents(), (Events{kEventDataChange, kEventTextChange}));
  // A picture value ends with three 16-bit words, its offset and transfer mode. These 6 bytes stay
  // out of the clipboard, and pasting adds them again.
  EXPECT_EQ(GetClipboardFlavorSize("PICT"_4), size - 6);
  Draw();
  EXPECT_NE(Pixels("logo"), withPicture);
  // Copying an empty entry must leave the clipboard alone, or the paste that follows would have
  // nothing to bring back.
  Object("logo").Copy();  // of nothing
  Object("logo").Paste();
  Draw();
  EXPECT_EQ(Get("logo").bytes.size, size);
  EXPECT_EQ(Pixels("logo"), withPicture);
  Object("logo").Clear();
  Object("logo").Undo();
  EXPECT_EQ(Get("logo").bytes.size, size);
  EXPECT_FALSE(Object("logo").GetEditStatus().undo);
  Object("logo").Redo();
  EXPECT_EQ(Get("logo").bytes.size, 0);
}

TEST_F(ControlTest, AnEntryIsHitInItsScrollBarToo) {
  Add(kEntryDisplay, "open", At(10, 10, 20, 160)).entry.emplace().verticalScrollBar = true;
  Show();
  VFormObject& open = Object("open");
  // The entry spans 10 to 170 across, so 175 lies outside its own rectangle, where the scroll bar
  // is. Points are given with the vertical part first.
  EXPECT_TRUE(open.HitTest({20, 175})) << "its scroll bar";
  Focus("open");
  // The entry ends at 30. The focus ring is drawn below it at 32 but takes no clicks.
  EXPECT_FALSE(open.HitTest({32, 20})) << "the ring of its focus";
}

TEST_F(ControlTest, TheWheelScrollsATextWithAScrollBar) {
  std::string lines;
  for (int i = 0; i < 30; ++i) lines += "line " + std::to_string(i) + "\r";
  SetText("notes", lines);
  Add(kEntryDisplay, "notes", At(10, 10, 60, 160)).entry.emplace().verticalScrollBar = true;
  Show();
  const uint64_t top = Pixels("notes");
  // The message carries a signed distance in an unsigned field, hence the cast: -3 scrolls towards
  // the end.
  Object("notes").HandleMouseWheel({kWheelEvent, static_cast<uint32_t>(-3)});
  const uint64_t below = Pixels("notes");
  EXPECT_NE(below, top);
  // 9 is more than the 3 scrolled before, so this also shows that scrolling stops at the top.
  Object("notes").HandleMouseWheel({kWheelEvent, 9});
  EXPECT_EQ(Pixels("notes"), top);
}

}  // namespace
}  // namespace zv
