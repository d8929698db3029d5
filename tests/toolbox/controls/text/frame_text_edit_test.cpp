/*
 * Tests the text editors in a served window, first the plain one and then the one that filters
 * what is entered. Text gets in by three ways: set by the program, typed as keys or pasted from
 * the clipboard, and the tests compare what each of them leaves behind. StateOf writes text and
 * selection as one string, so most checks cover both. Key and Type go to the view that has the
 * focus, so a test requests it before it types, while Paste, Cut and Undo are called on the editor
 * directly.
 */
#include "toolbox/controls/text/frame_text_edit.h"

#include "platform/draw/draw_test.h"
#include "platform/ui/ui_scrap.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/text/filtered_text_edit.h"
#include "toolbox/controls/text/shared_text.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

// A single line that can be edited. Tests add further flags to it.
constexpr uint32_t kField = kTextVisible | kTextEnterable | kTextHorizontalAutoScroll;

VStr<255> Text(const char16_t* characters) {
  VStr<255> text;
  text.SetUniChars(characters);
  return text;
}

// With the selection in brackets, or the caret.
std::string StateOf(const VFrameTextEdit& editor) {
  VText text;
  editor.GetText(text);
  // These are the text's single bytes, not UTF-8, so é shows up as \x8E in the expected strings.
  std::string state(ByteView(text).operator std::string_view());
  int32_t start, end;
  editor.GetSelection(start, end);
  if (start == end) return state.insert(start, "|");
  // The end goes in first, since inserting at the start would shift it.
  return state.insert(end, "]").insert(start, "[");
}

// Puts the text on the clipboard as UTF-16, whose size is given in bytes. Clearing comes first,
// and the scrap is fetched anew after it.
void SetClipboard(std::u16string_view text) {
  ClearCurrentScrap();
  ScrapRef scrap;
  GetCurrentScrap(&scrap);
  PutScrapFlavor(scrap, "utxt"_4, 0, static_cast<int32_t>(text.size() * 2), text.data());
}

class FrameTextEditTest : public ServedWindowTest {
 protected:
  // Makes an editor of either class in the window and activates it. The window gets the editor as
  // its child, so tests don't delete it.
  template <class Editor = VFrameTextEdit>
  Editor* Make(uint32_t flags = kField, const VRect& place = VRect(10, 10, 200, 24)) {
    auto* editor = new Editor(window.get(), flags, &place);
    editor->SetActive(true);
    return editor;
  }
};

TEST_F(FrameTextEditTest, GetsTheKeysOfItsWindow) {
  VFrameTextEdit* editor = Make();
  editor->SetText(Text(u"abc"));
  EXPECT_FALSE(editor->IsModified());
  editor->RequestFocus();
  editor->SelectAll();
  // Gives up the selection and puts the caret at its end, so what is typed next is added instead
  // of replacing the text.
  Key("right");
  EXPECT_FALSE(editor->IsModified());
  Type("d\u00e9f");
  EXPECT_TRUE(editor->IsModified());
  Key("backspace");
  EXPECT_EQ(StateOf(*editor), "abcd\x8E|");
  Key("home");
  Key("delete");
  EXPECT_EQ(StateOf(*editor), "|bcd\x8E");
  editor->Undo();
  // The deleted letter comes back selected.
  EXPECT_EQ(StateOf(*editor), "[a]bcd\x8E");
}

TEST_F(FrameTextEditTest, LetsOnlyTheProgramChangeAReadOnlyText) {
  VFrameTextEdit* editor = Make();
  editor->SetOption(kTextReadOnly, true);
  editor->SetText(Text(u"fixed"));
  // The program may still change the look and the text. Only the ways of the user are shut.
  editor->SetBold(true);
  editor->RequestFocus();
  Type("x");
  Key("backspace");
  SetClipboard(u"pasted");
  editor->Paste();
  editor->Clear(true);
  editor->Cut();
  EXPECT_EQ(StateOf(*editor), "|fixed");
  EXPECT_FALSE(editor->IsModified());
  bool isBold = false;
  EXPECT_TRUE(editor->GetBold(isBold) && isBold);
  // Making the text enterable ends the read-only state, and typing works again.
  editor->SetOption(kTextEnterable, true);
  Type("x");
  EXPECT_EQ(StateOf(*editor), "x|fixed");
}

TEST_F(FrameTextEditTest, ComposesWhatIsPasted) {
  VFrameTextEdit* editor = Make();
  editor->SetText(Text(u"a"));
  editor->SetSelection(1, 1);
  // The first accent has no letter of its own and joins the "a" already in the field. The line
  // break becomes a blank, so six characters are left: á, é, b, blank, c and d.
  SetClipboard(u"\u0301e\u0301b\rcd");
  editor->Paste();
  VStr<31> text;
  EXPECT_EQ(editor->GetText(text), 6);
  EXPECT_EQ(text.GetView(), u"\u00e1\u00e9b cd");
}

TEST_F(FrameTextEditTest, HidesPasswords) {
  VFrameTextEdit* editor = Make();
  editor->SetText(Text(u"secret"));
  SetClipboard(u"before");
  editor->SetFont(kPasswordFont);
  editor->SelectAll();
  editor->Copy();
  // Neither Copy nor Cut may take the text to the clipboard, and Cut must not delete it either.
  // The other editor then pastes what was there before.
  editor->Cut();
  VStr<31> text;
  editor->GetText(text);
  EXPECT_TRUE(text.EqualsCString("secret"));
  VFrameTextEdit* target = Make();
  target->Paste();
  target->GetText(text);
  EXPECT_TRUE(text.EqualsCString("before"));
  int32_t secretWidth, bulletWidth, height;
  editor->MeasureText(secretWidth, height);
  // As many characters as in "secret", but much narrower ones. Equal widths show that bullets are
  // measured, not the letters.
  const VStr<255> others = Text(u"iiiiii");
  editor->MeasureText(bulletWidth, height, &others);
  EXPECT_EQ(secretWidth, bulletWidth);
  // The password state hangs on the font, so another font ends it.
  editor->SetFont(kSystemFont);
  EXPECT_FALSE(editor->GetOption(kTextPassword));
}

TEST_F(FrameTextEditTest, KeepsAllWhenItGetsSeveralLines) {
  VFrameTextEdit* editor = Make();
  editor->SetText(Text(u"one two"));
  editor->SetFontSize(14);
  editor->SetItalic(true);
  editor->SetTextColorRGB(0x0000FF);
  editor->SetAlignment(TextAlignment::kRight);
  editor->RequestFocus();
  editor->SetSelection(1, 3);
  // Done while text, font, colour, alignment and selection are set, for all of them have to
  // survive the change. Word wrap comes along with it, though it wasn't asked for.
  editor->SetOption(kTextMultiLine, true);
  EXPECT_EQ(StateOf(*editor), "o[ne] two");
  int32_t size = 0;
  bool italic = false;
  EXPECT_TRUE(editor->GetFontSize(size) && editor->GetItalic(italic));
  EXPECT_EQ(size, 14);
  EXPECT_TRUE(italic);
  EXPECT_EQ(editor->GetAlignment(), TextAlignment::kRight);
  EXPECT_TRUE(editor->GetOption(kTextWordWrap));
  EXPECT_FALSE(editor->IsModified());
  // Now a line break is typed, in place of the selected "ne".
  Key("return");
  EXPECT_EQ(StateOf(*editor), "o\r| two");
}

TEST_F(FrameTextEditTest, ChangesOneFaceAtATime) {
  VFrameTextEdit* editor = Make(kField | kTextStyled);
  editor->SetText(Text(u"abcdef"));
  editor->SetSelection(1, 3);
  editor->SetItalic(true, TextPart::kSelection);
  // Without a part named this goes for the whole text, and must leave the italics of the selection
  // alone.
  editor->SetBold(true);
  bool on = false;
  EXPECT_TRUE(editor->GetBold(on) && on);
  EXPECT_FALSE(editor->GetItalic(on));  // of a part only
  EXPECT_TRUE(editor->GetItalic(on, TextPart::kSelection) && on);
}

// What an update draws is what the live texts show: selection, bar and all.
TEST_F(FrameTextEditTest, LooksTheSameAfterAnUpdate) {
  const auto look = [&] {
    // Top, left, bottom and right: 200 high and 300 wide, which takes in both editors.
    const Rect all{0, 0, 200, 300};
    return DrawTestHash(GetWindowPort(window->GetWindowRef()), all);
  };
  Serve();
  // The window without editors, to compare with after they are hidden again.
  const uint64_t empty = look();
  VFrameTextEdit* label = Make(kField | kTextTransparent, VRect(10, 44, 200, 24));
  label->SetText(Text(u"Transparent, centred"));
  label->SetAlignment(TextAlignment::kCenter);
  VFrameTextEdit* notes = Make(kField | kTextMultiLine | kTextWordWrap | kTextVerticalScrollBar,
                               VRect(10, 80, 200, 70));
  notes->SetText(
      Text(u"Several lines that wrap at the width of the editor, and so many of them "
           u"that there is no room for all, so that the bar can scroll them."));
  notes->RequestFocus();
  notes->SetSelection(0, 8);
  Serve();
  const uint64_t live = look();
  EXPECT_NE(live, empty);
  // Marks the whole window for drawing, so the next Serve paints everything anew.
  InvalWindowArea(window->GetWindowRef(), nullptr, false);
  Serve();
  EXPECT_EQ(look(), live);
  label->SetVisible(false);
  notes->SetVisible(false);
  Serve();
  // Hidden editors must leave nothing behind, the transparent one included.
  EXPECT_EQ(look(), empty);
}

TEST_F(FrameTextEditTest, MeasuresItsTextBesideTheScrollBar) {
  const VStr<255> text = Text(u"one two three four five six seven eight nine ten eleven twelve");
  int32_t width = 0, height = 0, heightWithoutBar = 0;
  VFrameTextEdit* plain = Make(kField | kTextMultiLine | kTextWordWrap, VRect(10, 10, 90, 60));
  plain->SetText(text);
  plain->MeasureText(width, heightWithoutBar);
  VFrameTextEdit* scrolled =
      Make(kField | kTextMultiLine | kTextWordWrap | kTextVerticalScrollBar, VRect(10, 80, 90, 60));
  scrolled->SetText(text);
  scrolled->MeasureText(width, height);
  // Both are 90 wide, but the bar takes some of it, so the text breaks into more lines and gets
  // higher.
  EXPECT_GT(height, heightWithoutBar);
  EXPECT_LT(width, 80);
}

class FilteredTextEditTest : public FrameTextEditTest {
 protected:
  // Types into the editor and answers its state. The caret stays where it was, so calls one after
  // another go on from there.
  std::string Fill(VFilteredTextEdit& editor, std::string_view keys) {
    editor.RequestFocus();
    Type(keys);
    return StateOf(editor);
  }
};

TEST_F(FilteredTextEditTest, OverwritesThePlacesOfItsTemplate) {
  auto* editor = Make<VFilteredTextEdit>();
  editor->SetFilterFormat("&9###-####");
  editor->SetText(Text(u"55512"));
  // In a template the place at the caret is shown as selected, since the next key overwrites it.
  EXPECT_EQ(StateOf(*editor), "[5]55-12__");
  editor->RequestFocus();
  Key("end");
  Key("delete");
  Key("backspace");
  // End goes to the first open place, and clearing what is open changes nothing.
  EXPECT_FALSE(editor->IsModified()) << "the last places are open";
  Key("home");
  // The x is refused without moving on, so 9 and 8 take the first two places.
  EXPECT_EQ(Fill(*editor, "9x8"), "98[5]-12__");
  Key("right");
  Key("backspace");
  // Right skipped the hyphen to the 1. Backspace cleared that and stepped back over the hyphen to
  // the 5.
  EXPECT_EQ(StateOf(*editor), "98[5]-_2__");
  SetClipboard(u"x");
  editor->Paste();
  VStr<31> typed;
  editor->GetFilledCharacters(typed);
  EXPECT_TRUE(typed.EqualsCString("9852")) << "nothing fits";
  SetClipboard(u" 555-039");
  editor->Paste();
  // Blank and hyphen are passed over, and the six digits fill the places from the first on. The
  // caret waits at the open one.
  EXPECT_EQ(StateOf(*editor), "555-039[_]");
}

// Else a name would change when its field is left.
TEST_F(FilteredTextEditTest, ShowsWhatWillBeStored) {
  auto* editor = Make<VFilteredTextEdit>();
  editor->RequestFocus();
  for (const UniChar character : {u'Ł', u'ö', u'Ж', u'?'}) {
    // Given to the editor as keys of their own, so that characters of any script can be tried.
    VKeySwitch key(character, 0, false, false, false);
    editor->HandleKey(key);
  }
  VStr<31> text;
  editor->GetText(text);
  // Ł becomes a plain L and ö can be kept, but Ж has no likeness and is dropped. The question mark
  // is the one that was typed, not a substitute.
  EXPECT_EQ(text.GetView(), u"Lö?");
  editor->SelectAll();
  SetClipboard(u"Łukasz Жуков");
  editor->Paste();
  editor->GetText(text);
  EXPECT_EQ(text.GetView(), u"Lukasz ");
  // Tells that something of the paste was lost, here the whole second name.
  EXPECT_TRUE(editor->LacksCharacters());
}

// As people would type them, who search for them later. Notes stay as they are.
TEST_F(FilteredTextEditTest, PastesNamesWithPlainLettersAndBlanks) {
  const std::u16string pasted = u"A\u00A0B \uFB01nal O\u2019Neil";
  SetClipboard(pasted);
  // A limit marks a field for a name or the like, where signs are made plain. Without one, 0, the
  // text counts as notes and is kept as pasted.
  for (const int32_t limit : {40, 0}) {
    auto* editor = Make<VFilteredTextEdit>(kField | kTextMultiLine);
    editor->SetMaxLength(limit);
    editor->Paste();
    VStr<31> text;
    editor->GetText(text);
    EXPECT_EQ(text.GetView(), limit ? u"A B final O'Neil" : pasted);
  }
}

// Several numbers aren't one with blanks between its digits.
TEST_F(FilteredTextEditTest, TellsCellsOfASpreadsheetFromOne) {
  auto* editor = Make<VFilteredTextEdit>();
  // Only a break or tab between two values makes several. One before or after a single value does
  // not, as spreadsheets add them to a lone cell.
  const std::pair<const char16_t*, bool> cases[] = {
      {u"10\r20\r30\r", true}, {u"10\t20", true}, {u"10\r", false}, {u"\t10\r", false},
      {u"1 234,50", false},     {u"\r", false},    {u"", false}};
  for (const auto& [pasted, several] : cases) {
    editor->SelectAll();
    SetClipboard(pasted);
    editor->Paste();
    EXPECT_EQ(editor->LacksCharacters(), several);
    // The state belongs to the text it came with, so it must go and return with it.
    editor->Undo();
    EXPECT_FALSE(editor->LacksCharacters());
    editor->Redo();
    EXPECT_EQ(editor->LacksCharacters(), several);
  }
}

TEST_F(FilteredTextEditTest, WritesSignsInOtherWordsBeforeTheyChangeTheirMeaning) {
  auto* editor = Make<VFilteredTextEdit>();
  editor->RequestFocus();
  // Blanks matter: 7½ must not become 71/2, nor 10⁶ become 106. Digits of other scripts turn into
  // the usual ones.
  const std::pair<const char16_t*, const char16_t*> cases[] = {
      {u"7½ Liter, 2¼ m", u"7 1/2 Liter, 2 1/4 m"},
      {u"10⁶ m², 10⁻³", u"10^6 m2, 10^-3"},
      {u"⅔ Ⅷ ⑫ № H₂O", u"2/3 VIII 12 No H2O"},
      {u"−1,234.50", u"-1,234.50"},
      {u"20×30 cm, E‑Mail, 5′ 3″", u"20x30 cm, E-Mail, 5' 3\""},
      {u"۲۰۰۶/۳/۵ ١٢ １２", u"2006/3/5 12 12"},
  };
  VText text;
  for (const auto& [pasted, stored] : cases) {
    editor->SelectAll();
    SetClipboard(pasted);
    editor->Paste();
    editor->GetText(text);
    EXPECT_EQ(text.GetView(), stored);
    EXPECT_FALSE(editor->LacksCharacters());
  }
  editor->SetText(Text(u"7"));
  editor->SetSelection(1, 1);
  VKeySwitch key(u'½', 0, false, false, false);
  editor->HandleKey(key);
  editor->GetText(text);
  // Typing the sign after a 7 sets the blank as well, just as pasting does.
  EXPECT_EQ(text.GetView(), u"7 1/2");
  editor->SetOption(kTextReadOnly, true);
  editor->SetSelection(1, 1);
  editor->HandleKey(key);
  editor->GetText(text);
  // In a read-only text the key must not get in by way of its replacement.
  EXPECT_EQ(text.GetView(), u"7 1/2");
}

TEST_F(FilteredTextEditTest, CutsOnlyWhatWasTypedIntoItsTemplate) {
  auto* editor = Make<VFilteredTextEdit>();
  editor->SetFilterFormat("&9###-####");
  editor->SetText(Text(u"5551234"));
  editor->SetSelection(2, 6);
  editor->Cut();
  // The hyphen lies within the selection but belongs to the template, so it stays, and the digits
  // after the cut don't move up.
  EXPECT_EQ(StateOf(*editor), "55[_]-__34");
  editor->SelectAll();
  editor->Clear(false);
  EXPECT_EQ(StateOf(*editor), "[_]__-____");
  editor->SetText(Text(u"5551234"));
  editor->SelectAll();
  // A refused key must not clear the selection first, or the number would be lost.
  EXPECT_EQ(Fill(*editor, "x"), "[555-1234]") << "refused";
  EXPECT_EQ(Fill(*editor, "9"), "9[_]_-____") << "typed over the whole";
}

TEST_F(FilteredTextEditTest, MovesThroughAFullText) {
  auto* editor = Make<VFilteredTextEdit>();
  const auto press = [&](std::initializer_list<std::string_view> keys) {
    for (const std::string_view key : keys) Key(key);
    return StateOf(*editor);
  };
  editor->RequestFocus();
  editor->SetMaxLength(3);
  editor->SetText(Text(u"abc"));
  // Free text has a caret position behind its last character, even when it is full.
  EXPECT_EQ(press({"end"}), "abc|");
  EXPECT_EQ(press({"pageup", "home"}), "|abc");
  editor->SetFilterFormat("&9##-#");
  editor->SetText(Text(u"123"));
  // In a full template End goes onto the last place, not behind it, so that the next key can
  // overwrite it.
  EXPECT_EQ(press({"end"}), "12-[3]");
  EXPECT_EQ(press({"home", "down"}), "[1]2-3");
}

TEST_F(FilteredTextEditTest, SaysWhenItIsFull) {
  auto* editor = Make<VFilteredTextEdit>();
  editor->SetFilterFormat("&9##");
  const auto type = [&](UniChar character) {
    VKeySwitch key(character, 0, false, false, false);
    return editor->HandleKey(key);
  };
  editor->SetText(Text(u""));
  EXPECT_EQ(type(u'1'), kKeyUsed);
  EXPECT_EQ(type(u'x'), kKeyNotUsed);
  // The last place is filled, so the key is used and also asks to move on to the next field. The
  // refused x before it did neither.
  EXPECT_EQ(type(u'2'), kKeyLeavesForward);
  EXPECT_EQ(StateOf(*editor), "12|");
}

TEST_F(FilteredTextEditTest, LimitsFreeText) {
  auto* editor = Make<VFilteredTextEdit>();
  editor->SetFilterFormat("~A");
  editor->SetMaxLength(5);
  // The set takes letters only and makes them capitals, so the 1 is dropped.
  EXPECT_EQ(Fill(*editor, "a1b"), "AB|");
  SetClipboard(u"C2DEFG");
  editor->Paste();
  // The 2 is sifted out before the length is counted. C, D and E fill up the five, and the rest is
  // cut off.
  EXPECT_EQ(StateOf(*editor), "ABCDE|");
  EXPECT_EQ(Fill(*editor, "z"), "ABCDE|");
  Key("backspace");
  EXPECT_EQ(StateOf(*editor), "ABCD|");

  editor->SetSelection(1, 3);
  SetClipboard(u"123");
  editor->Paste();
  EXPECT_EQ(StateOf(*editor), "A[BC]D") << "nothing of it belongs there";
  SetClipboard(u"X1Y\rZ");
  editor->Paste();
  // Only X, Y and Z pass, and they take the place of BC. With A and D that makes exactly five.
  EXPECT_EQ(StateOf(*editor), "AXYZ|D");
  editor->Undo();
  EXPECT_EQ(StateOf(*editor), "A[BC]D") << "in one step";
}

}  // namespace
}  // namespace zv
