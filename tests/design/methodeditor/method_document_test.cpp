/*
 * Drives the method editor's document as a user would, by typing, pasting, moving, folding,
 * searching and undoing, and compares text, caret and indentation. A line stays as it was typed
 * until the caret leaves it; then it is written anew in its standard spelling, which can shift
 * columns, so several tests call LeaveLine before they look at the result. The last test plays
 * thousands of random edits, records the state before each one that changed something, and walks
 * back and forth through the undo steps.
 */
#include "design/methodeditor/method_document.h"

#include <gtest/gtest.h>

#include <random>

#include "design/methodeditor/caret_moves.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/find_dialogs.h"
#include "design/methodeditor/shared_texts.h"
#include "design/methodeditor/text_search.h"
#include "lang/tokens/vocabulary.h"
#include "tests/lang/interp/process/test_structure.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

class MethodDocumentTest : public testing::Test {
 protected:
  MethodDocumentTest() {
    OpenTestResources();
    BuildCommandLists();
    AddTestTable();
  }
  // The steps are cleared last, since pasting records steps itself and a test should begin with
  // nothing to undo.
  static void SetText(ME_Document& document, std::string_view text) {
    document.Clear();
    PasteText(document, text);
    document.Select({}, {});
    document.Steps().Clear();
  }
  static std::string All(const ME_Document& document) { return document.GetText(document.All()); }
  // The lines with their indentation, "|" at the caret; "+" begins a folded block.
  static std::string Picture(const ME_Document& document) {
    std::string text;
    // Going by rows leaves out the lines inside folded blocks; the caret's column doesn't count
    // the indentation dots, which are added afterwards.
    for (int32_t row = 0; row < document.Rows().Count(); ++row) {
      const int32_t i = document.Rows().LineAt(row);
      std::string line = document.TextOf(i);
      if (document.GetCaret().line == i) line.insert(size_t(document.GetCaret().column), "|");
      text += (document.Line(i).isFolded ? "+" : "") +
              std::string(size_t(document.Line(i).indent), '.') + line + "\n";
    }
    return text;
  }
};

TEST_F(MethodDocumentTest, WritesLinesAnewWhenTheyAreLeft) {
  ME_Document document;
  TypeText(document, "if (records in table([customers])>100)");
  EXPECT_EQ(Picture(document), "if (records in table([customers])>100)|\n");
  TypeText(document, "\r");
  TypeText(document, "alert  (\"many\")");
  document.SetCaret({0, 4});
  EXPECT_EQ(Picture(document), "If (|Records in table([Customers])>100)\n.Alert(\"many\")\n");
  // No step of its own.
  document.Undo();
  document.Undo();
  EXPECT_EQ(Picture(document), "|\n");
  // Three calls of TypeText and two rewritten lines came to two steps.
  EXPECT_FALSE(document.Steps().CanUndo());
  document.Redo();
  document.Redo();
  EXPECT_EQ(All(document), "If (Records in table([Customers])>100)\rAlert(\"many\")");
}

// Other methods have other fields of the same names.
TEST_F(MethodDocumentTest, CopiesFieldsWithTheirTable) {
  const ZvFieldReference home = MakeFieldReference(GetTable(1), 0);
  ME_Document document(home);
  SetText(document, "a:=Visits+\"Visits\"\rVisits:=[Customers]Visits");
  // The columns pick, in order, everything, the field name, a part of it, and the same word inside
  // the string; only whole field names outside strings get their table.
  const struct {
    TextPlace start, end;
    std::string here, elsewhere;
  } kSelections[] = {
      {{},
       document.End(),
       All(document),
       "a:=[Customers]Visits+\"Visits\"\r[Customers]Visits:=[Customers]Visits"},
      {{0, 3}, {0, 9}, "Visits", "[Customers]Visits"},
      {{0, 3}, {0, 8}, "Visit", "Visit"},
      {{0, 11}, {0, 17}, "Visits", "Visits"},
  };
  for (const auto& [start, end, here, elsewhere] : kSelections) {
    document.Select(start, end);
    const CopiedCode code = CopySelection(document);
    EXPECT_EQ(code.For(home), here);
    EXPECT_EQ(code.For({}), elsewhere);
  }
}

// Other windows and programs put their texts there, too.
TEST_F(MethodDocumentTest, PastesWhatWasCopiedLast) {
  const ZvFieldReference home = MakeFieldReference(GetTable(1), 0);
  PutCodeOnClipboard({"Visits", "[Customers]Visits", home}, VText(PView("Visits")));
  EXPECT_EQ(GetCodeOfClipboard(home), "Visits");
  EXPECT_EQ(GetCodeOfClipboard({}), "[Customers]Visits");
  // New text on the clipboard outdates the code that was put there before, in both its forms.
  PutClipboardText(VText(PView("vTotal")));
  EXPECT_EQ(GetCodeOfClipboard({}), "vTotal");
}

TEST_F(MethodDocumentTest, FoldsBlocksAndFindsWhatTheyHide) {
  ME_Document document;
  SetText(document, "If (a)\rFor ($i;1;2)\rb:=1\rEnd for\rElse\rb:=2\rEnd if\rc:=3");
  document.ToggleBlock(0);
  EXPECT_EQ(Picture(document), "+|If (a)\nElse\n.b:=2\nEnd if\nc:=3\n");
  EXPECT_TRUE(MoveToEdge(document, CaretWay::kForward, false, false));
  MoveCaret(document, CaretWay::kForward, CaretUnit::kCharacter, false);
  EXPECT_EQ(document.GetCaret(), (TextPlace{4, 0}));
  const auto found = FindText(document, {.text = "b:=1"}, {});
  ASSERT_TRUE(found);
  // Selecting a place inside the folded block opens it.
  document.Select(found->start, found->end);
  EXPECT_EQ(Picture(document),
            "If (a)\n.For ($i;1;2)\n..b:=1|\n.End for\nElse\n.b:=2\nEnd if\nc:=3\n");
}

TEST_F(MethodDocumentTest, NamesTheFirstFault) {
  ME_Document document;
  SetText(document, "a:=1\rWhile (a<3)\ra:=(a+1\rEnd while");
  const LineFault fault = document.CheckStructure();
  EXPECT_EQ(fault.Text(), "\")\" is missing.");
  // The check also selects the line at fault, with its line end.
  EXPECT_EQ(document.GetSelectedText(), "a:=(a+1\r");
}

TEST_F(MethodDocumentTest, ChangesLines) {
  ME_Document document;
  SetText(document, "a:=b  `why\rc:=d");
  document.Select({0, 0}, {1, 2});
  SwapAssignments(document);
  EXPECT_EQ(All(document), "b:=a\xCA\xCA`why\rd:=c");
  ToggleComment(document);
  EXPECT_EQ(All(document), "`b:=a\xCA\xCA`why\r`d:=c");
  ToggleComment(document);
  EXPECT_EQ(All(document), "b:=a\xCA\xCA`why\rd:=c");
  document.Select({1, 0}, {1, 1});
  MoveSelection(document, {0, 0}, false);
  document.LeaveLine();
  EXPECT_EQ(Picture(document), "d|b:=a\xCA\xCA`why\n:=c\n");
  // The search ignores case unless told otherwise, so "A" finds the one a left in the text.
  EXPECT_EQ(ReplaceAll(document, {.text = "A"}, "x2"), 1);
  EXPECT_EQ(document.TextOf(0), "db:=x2\xCA\xCA`why");
}

// The line that the text leaves is written anew before the places count.
TEST_F(MethodDocumentTest, MovesTextOutOfALineThatIsBeingTyped) {
  const struct {
    bool copies;
    const char* text;
  } kMoves[] = {{false, "If (=1)\n.b:=2alpha|\n"}, {true, "If (alpha=1)\n.b:=2alpha|\n"}};
  for (const auto& [copies, text] : kMoves) {
    ME_Document document;
    SetText(document, "\rb:=2");
    TypeText(document, "if(alpha=1)");
    // As typed, alpha is in columns 3 to 8; once the line is written anew as If (alpha=1) it is in
    // 4 to 9.
    document.Select({0, 3}, {0, 8});
    MoveSelection(document, {1, 4}, copies);
    document.LeaveLine();
    EXPECT_EQ(Picture(document), text);
  }
}

TEST_F(MethodDocumentTest, FindsWordsBothWays) {
  ME_Document document;
  SetText(document, "total:=tot\rTot:=total");
  const SearchPattern word{.text = "tot", .isWholeWord = true};
  EXPECT_EQ(FindText(document, word, {}), (TextRange{{0, 7}, {0, 10}}));
  // Column 9 lies in total, which is no whole-word match, so the way back ends at Tot.
  EXPECT_EQ(FindText(document, word, {1, 9}, CaretWay::kBack), (TextRange{{1, 0}, {1, 3}}));
  EXPECT_EQ(FindText(document, {.text = "Tot", .matchesCase = true}, {}),
            (TextRange{{1, 0}, {1, 3}}));
  EXPECT_EQ(FindText(document, {}, {}), std::nullopt);
}

TEST_F(MethodDocumentTest, ReplacesNothingThatItHasWritten) {
  ME_Document document;
  // The replacement contains the searched text, so a third call would succeed if the search went
  // over what it had written.
  gFindState = {.find = "alpha", .replace = "xalpha"};
  for (const CaretWay way : {CaretWay::kForward, CaretWay::kBack}) {
    SetText(document, "alpha;alpha");
    document.SetCaret(way == CaretWay::kForward ? TextPlace{} : document.End());
    EXPECT_TRUE(ReplaceNext(document, way) && ReplaceNext(document, way));
    EXPECT_FALSE(ReplaceNext(document, way));
    EXPECT_EQ(document.TextOf(0), "xalpha;xalpha");
  }
}

TEST_F(MethodDocumentTest, SelectionsGrowFromTheWordThatTheyBeganWith) {
  ME_Document document;
  SetText(document, "a:=one+two\rb:=2\rc:=3");
  document.Select({0, 3}, {0, 6});
  EXPECT_TRUE(MoveCaret(document, CaretWay::kBack, CaretUnit::kCharacter, true));
  EXPECT_EQ(document.GetSelectedText(), "=one");
  EXPECT_TRUE(MoveCaret(document, CaretWay::kForward, CaretUnit::kCharacter, true));
  EXPECT_TRUE(MoveCaret(document, CaretWay::kForward, CaretUnit::kCharacter, true));
  // The word stays selected while the caret passes from its left to its right side; leaving =
  // behind takes one step and reaching + the other.
  EXPECT_EQ(document.GetSelectedText(), "one+");

  document.SelectLine(1);
  MoveToEdge(document, CaretWay::kForward, false, false);
  EXPECT_EQ(document.GetCaret(), (TextPlace{1, 4}));
  document.SelectLine(1);
  MoveToEdge(document, CaretWay::kBack, false, false);
  EXPECT_EQ(document.GetCaret(), (TextPlace{1, 0}));
}

TEST_F(MethodDocumentTest, ABlockWithoutAnEndGoesToTheLastLine) {
  ME_Document document;
  SetText(document, "If (a=1)\rb:=2\rc:=3");
  document.SetCaret({1, 0});
  EXPECT_EQ(EnclosingRange(document), (TextRange{{0, 0}, {2, 4}}));
}

// Text, code and selection are the same on the way back, and on the way forth again.
TEST_F(MethodDocumentTest, TakesBackWhateverHappened) {
  struct State {
    std::string text;
    std::vector<std::string> code;
    TextRange selection;
    bool operator==(const State&) const = default;
  };
  ME_Document document;
  const auto stateNow = [&document] {
    State state{All(document), {}, document.GetSelection()};
    for (int32_t i = 0; i < document.CountLines(); ++i)
      state.code.push_back(document.Line(i).content->code);
    return state;
  };
  // A fixed seed repeats the same run, so the i shown by a failure can be found again.
  std::minstd_rand random(3);
  const auto anyPlace = [&] {
    const auto line = static_cast<int32_t>(random() % size_t(document.CountLines()));
    // The 1 added lets a place lie behind the last character and keeps an empty line from dividing
    // by zero.
    return TextPlace{line, static_cast<int32_t>(random() % size_t(document.LengthOf(line) + 1))};
  };
  const std::string_view kTyped[] = {
      "a", "\r",    "if (x)",  "end if", " ",    "\"",           "`", ":=", "1",
      "(", "alert", "case of", ")",      "else", "for ($i;1;2)", "\r"};
  std::vector<State> states;
  for (int i = 0; i < 3000; ++i) {
    if (random() % 4 == 0) document.Select(anyPlace(), anyPlace());
    // A line still being typed is written anew before the snapshot, and ending the series keeps
    // this round's typing out of the step before.
    document.LeaveLine();
    document.Steps().EndSeries();
    const State before = stateNow();
    const bool couldUndo = document.Steps().CanUndo();
    // From here IsChanged speaks for this round alone.
    document.MarkSaved();
    switch (random() % 9) {
      case 0: DeleteText(document, CaretWay::kBack); break;
      case 1: DeleteText(document, CaretWay::kForward, CaretUnit::kWord); break;
      case 2: ToggleComment(document); break;
      case 3: MoveSelection(document, anyPlace(), random() % 2 == 0); break;
      case 4:
        // The literal is split because the e of end would be read as another hexadecimal digit of
        // \x01.
        PasteText(document,
                  "if (a)\r\nb:=1\n\x01"
                  "end if");
        break;
      case 5: ReplaceAll(document, {.text = "a"}, random() % 2 ? "ab" : ""); break;
      default: TypeText(document, kTyped[random() % std::size(kTyped)]); break;
    }
    // Rounds without effect are left out, so that states has one entry for each undo step.
    if (document.IsChanged()) states.push_back(before);
    ASSERT_EQ(couldUndo || document.IsChanged(), document.Steps().CanUndo());
    // Folding comes after the comparison: it is no part of State and counts as no step, but
    // changes what later rounds meet.
    if (random() % 20 == 0) document.ToggleBlock(anyPlace().line);
  }
  document.LeaveLine();
  // This list runs backwards, from the last state to the first. With 3 changes it holds 4 states,
  // and the first redo must reach later[2], the state after the first change.
  std::vector<State> later{stateNow()};
  for (size_t i = states.size(); i > 0; --i) {
    ASSERT_TRUE(document.Undo());
    // Comparing the text first gives a readable message when the states differ.
    ASSERT_EQ(stateNow().text, states[i - 1].text) << i;
    ASSERT_TRUE(stateNow() == states[i - 1]) << i;
    later.push_back(states[i - 1]);
  }
  EXPECT_FALSE(document.Undo());
  for (size_t i = 1; i <= states.size(); ++i) {
    ASSERT_TRUE(document.Redo());
    ASSERT_EQ(stateNow().text, later[later.size() - 1 - i].text) << i;
  }
  // The indentation is what it would be if the lines were new.
  ME_Document fresh;
  PasteText(fresh, All(document));
  for (int32_t i = 0; i < document.CountLines(); ++i)
    ASSERT_EQ(document.Line(i).indent, fresh.Line(i).indent) << i;
}

}  // namespace
}  // namespace zv
