/*
 * Covers the stored form of styled text and the editor that works on it. The first test packs and
 * reads bytes without a window. The others drive a VTeTextEditor in a served window, partly by
 * scripted mouse and keys and partly by edit commands sent to its scrolled view, and compare text,
 * styles and selection afterwards. Resources have to be open before the engine is refreshed and
 * the menus are installed.
 */
#include "toolbox/controls/text/styled_text_editor.h"

#include <random>

#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/menus/text_menu.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

using namespace std::string_literals;

StyleScrapElement StyleAt(int32_t start, uint8_t face) {
  StyleScrapElement style{.face = face, .filler = 0};
  style.start = start;
  style.size = 12;
  return style;
}

TEST(StyledText, CommentsKeepTheirStyles) {
  const StyledMacText text{"one two", {StyleAt(0, 0), StyleAt(4, kFaceBold)}};
  const std::string stored = PackStyledText(text);
  // Four bytes of tag, four of length with the high byte first, seven characters and a zero that
  // makes the count even: 16 in all.
  EXPECT_EQ(stored.substr(0, 16), "TEXT\0\0\0\7one two\0"s);
  ASSERT_TRUE(ReadStyledText(stored));
  EXPECT_EQ(*ReadStyledText(stored), text);
  std::string flat = stored;
  flat.replace(0, 4, "\0\1\0\0"s);
  EXPECT_EQ(ReadStyledText(flat), text) << "as the clipboard has it";

  // In the next layout the face is read from the filler byte, so bold put there must come back in
  // face.
  StyledMacText inFiller = text;
  inFiller.styles[1].face = 0;
  inFiller.styles[1].filler = kFaceBold;
  ByteWriter stream;
  // Here the styles stand ahead of the text's length and characters, while the stored form begins
  // with the text.
  for (const uint32_t word : {0x48450000u, 128u, 42u}) stream.U32(word);
  stream.Bytes(inFiller.PackStyles());
  stream.U32(7);
  stream.Bytes(text.text);
  stream.Zeros(16);
  EXPECT_EQ(ReadStyledText(stream.View()), text);

  // Cuts both forms at every length short of the whole. A cut may be refused, which value_or lets
  // pass, or may cost styles, but a text that is returned must have all its characters.
  for (const std::string& whole : {stored, std::string(stream.View())})
    for (size_t length = 0; length < whole.size(); ++length)
      EXPECT_EQ(ReadStyledText(whole.substr(0, length)).value_or(text).text, text.text) << length;
  EXPECT_FALSE(ReadStyledText("PICT"));
}

class StyledTextEditorTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    OpenTestResources();
    ServedWindowTest::SetUp();
    VEngine::Refresh();  // behind the files that are open now
    InstallTextMenus();
    window->SetSize(300, 200, Redraw::kLater);
    editor = new VTeTextEditor(window.get());
    editor->SetSize(200, 60, Redraw::kLater);
    Serve();
    Click(20, 10);
  }
  void TearDown() override {
    ServedWindowTest::TearDown();
    VEngine::Forget();
  }
  void Click(int16_t h, int16_t v, int button = 1) {
    // A Point takes v before h, the reverse of this method's parameters.
    UiClick(window->GetWindowRef(), {v, h}, 0, 1, button);
    Serve();
  }
  void Play(std::string_view script) {
    ASSERT_TRUE(UiRun(script));
    Serve();
  }
  std::string Text() const { return editor->GetText().text; }

  VTeTextEditor* editor = nullptr;
};

TEST_F(StyledTextEditorTest, TypesSelectsAndTakesBack) {
  // The caret is at 7 after typing. Three steps left extend the selection to 4 and one step right
  // takes it back to 5, which leaves 5 to 7.
  Play("type \"one two\"\nkey shift+left\nkey shift+left\nkey shift+left\nkey shift+right");
  int32_t start, end;
  editor->GetSelection(start, end);
  EXPECT_EQ(start, 5);
  EXPECT_EQ(end, 7);
  // The choice is scripted ahead of the click with the second button that brings up the menu.
  Play("popup \"Bold\"");
  Click(20, 10, 2);
  const StyledMacText bold = editor->GetText();
  ASSERT_EQ(bold.styles.size(), 2u);
  EXPECT_EQ(bold.styles[1].start, 5);
  EXPECT_EQ(bold.styles[1].face, kFaceBold);
  // The two letters are still selected, so x takes their place: "one t" and "x".
  Play("type \"x\"");
  EXPECT_EQ(Text(), "one tx");
  EXPECT_EQ(editor->GetText().styles.back().face, kFaceBold) << "in the style there";

  VFrame* const zone = editor->GetScrolledView();
  const auto command = [&](int32_t number) { zone->HandleMessage(zone, number, 0); };
  // The first Undo takes back the typing and the second the bold face, so the single Redo ends at
  // the bold text again.
  command(kEditUndo);
  EXPECT_EQ(editor->GetText(), bold);
  command(kEditUndo);
  EXPECT_EQ(editor->GetText().styles.size(), 1u);
  EXPECT_EQ(Text(), "one two");
  command(kEditRedo);
  EXPECT_EQ(editor->GetText(), bold);

  command(kEditSelectAll);
  command(kEditCopy);
  editor->SetSelection(7, 7);
  command(kEditPaste);
  EXPECT_EQ(Text(), "one twoone two");
  // Plain and bold from the original, then plain and bold once more from the copy.
  EXPECT_EQ(editor->GetText().styles.size(), 4u) << "with its styles";
}

TEST_F(StyledTextEditorTest, HoldsSoMuchAndNoMore) {
  // The text is filled to its limit, so one more character must be refused, whether it comes by a
  // call or from the keyboard.
  editor->SetText({std::string(StyledMacText::kLongest, 'a'), {}});
  EXPECT_FALSE(editor->ReplaceSelection({"b", {}}));
  Play("type \"b\"\nkey return");
  EXPECT_EQ(Text(), std::string(StyledMacText::kLongest, 'a'));
  // One character for one selected keeps the length, so this is taken even in a full text.
  editor->SetSelection(5, 6);
  Play("type \"b\"");
  // Case doesn't count, here with true as the last argument and further down with false.
  EXPECT_EQ(editor->Find("AB", 0, true), 4);
  EXPECT_TRUE(editor->ReplaceRange(4, 2, "xy"));
  EXPECT_EQ(editor->Find("ab", 0, false), -1);
  EXPECT_EQ(editor->Find("xy", 0, true), 4);
  // With -1 for both ends the selection is replaced, which is xy by now: "aaaaxya" becomes
  // "aaaazaa", and aza begins at 3.
  EXPECT_TRUE(editor->ReplaceRange(-1, -1, "z"));
  EXPECT_EQ(editor->Find("aza", 0, false), 3) << "in place of the selection";
  // Everything behind the z is an a, so nothing is found only because the start lies past the end.
  EXPECT_EQ(editor->Find("a", 40000, false), -1);
  editor->SetText({"one \x80pfel", {}});  // a capital with its accent
  EXPECT_EQ(editor->Find("\x8AP", 0, false), 4);
  // Upper and lower case of an accented letter match, but the letter without its accent doesn't.
  EXPECT_EQ(editor->Find("ap", 0, false), -1);
}

TEST_F(StyledTextEditorTest, ScrollsWhileTextIsSelectedBeyondItsEdge) {
  std::string lines;
  for (int line = 0; line < 20; ++line) lines += "line\r";
  editor->SetText({lines, {}});
  // The button goes down inside the editor and is held below its lower edge. The idle steps give
  // the editor time to scroll before the release.
  std::string script = "press @ 120 110\nmove @ 120 190\n";
  for (int step = 0; step < 12; ++step) script += "idle 10\n";
  Play(script + "release");
  int32_t start, end;
  editor->GetSelection(start, end);
  // A line has five characters with its return, so the start is in the first line and the end more
  // than eight lines on.
  EXPECT_LT(start, 5);
  EXPECT_GT(end, 8 * 5) << "far more than shows at once";
  EXPECT_GT(editor->GetScrolledView()->GetScrollV(), 20) << "and it stays there";
}

// A damaged flavour changes nothing.
TEST_F(StyledTextEditorTest, PastesCommentsAndRefusesDamagedOnes) {
  const auto paste = [&](std::string_view data) {
    // Cleared first, so that a refused flavour leaves no other one to paste instead.
    ClearClipboard();
    PutClipboardData(static_cast<int32_t>(data.size()), "ZvHE"_4, data.data());
    VFrame* const zone = editor->GetScrolledView();
    zone->HandleMessage(zone, kEditPaste, 0);
  };
  paste(PackStyledText({"odd", {StyleAt(0, kFaceItalic)}}));
  EXPECT_EQ(Text(), "odd");
  EXPECT_EQ(editor->GetText().styles[0].face, kFaceItalic);
  // The tag is followed by only two of the length's four bytes.
  paste("\0\1\0\0\x7F\xFF"s);
  EXPECT_EQ(Text(), "odd");
}

// Whatever is done, Undo leads back to the beginning and Redo to the end.
TEST_F(StyledTextEditorTest, StepsLeadBackAndForth) {
  // The fixed seed repeats the same steps in every run.
  std::mt19937 random(3);
  editor->SetText({"some words to begin with", {}});
  // Read after SetText, so SetText itself must leave no step to undo.
  const StyledMacText first = editor->GetText();
  VFrame* const zone = editor->GetScrolledView();
  for (int step = 0; step < 200; ++step) {
    const auto from = static_cast<int32_t>(random() % 30);
    // The text begins with 24 characters and the range can reach 38, so selections beyond the end
    // are tried too.
    editor->SetSelection(from, from + static_cast<int32_t>(random() % 10));
    switch (random() % 4) {
      // An empty string comes up as well and deletes the selection.
      case 0: editor->ReplaceSelection({std::string(random() % 6, 'z'), {}}); break;
      case 1: editor->SetStyle(kTEFace | kTEToggleFaces, {.face = kFaceBold}); break;
      case 2: editor->SetStyle(kTESize, {.size = static_cast<int16_t>(9 + random() % 9)}); break;
      default: editor->SetAlignment(random() % 2 ? kJustifyCenter : kJustifyDefault);
    }
  }
  const StyledMacText last = editor->GetText();
  // The state is asked again after each step, and the loop ends when Undo is no longer offered.
  while (editor->GetScrolledView()->GetEditState() & EditBit(kEditUndo))
    zone->HandleMessage(zone, kEditUndo, 0);
  EXPECT_EQ(editor->GetText(), first);
  while (editor->GetScrolledView()->GetEditState() & EditBit(kEditRedo))
    zone->HandleMessage(zone, kEditRedo, 0);
  EXPECT_EQ(editor->GetText(), last);
}

}  // namespace
}  // namespace zv
