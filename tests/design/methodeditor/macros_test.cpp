/*
 * Runs macros through their whole course: the text of a macro file is parsed, the first macro is
 * expanded against the document's selection, and the result replaces that selection and sets the
 * caret. The numbered clipboards and the copy history belong to no document, so what one test
 * leaves there reaches the next.
 */
#include <gtest/gtest.h>

#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/macro_expansion.h"
#include "design/methodeditor/macro_files.h"
#include "design/methodeditor/shared_texts.h"
#include "lang/tokens/vocabulary.h"
#include "tests/lang/interp/process/test_structure.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class MacrosTest : public testing::Test {
 protected:
  MacrosTest() {
    OpenTestResources();
    BuildCommandLists();
    AddTestTable();
  }
  // The method after the first macro was inserted, with "|" at the caret.
  static std::string Insert(std::string_view file, std::string_view method, TextPlace start,
                            TextPlace end) {
    const ME_MacroArray macros = ReadMacros(file);
    if (macros.empty()) return "no macro";
    ME_Document document;
    PasteText(document, method);
    document.Select(start, end);
    const auto result = ExpandMacro(macros[0], document, "Count");
    if (!result) return "nothing";
    InsertMacroResult(document, document.GetSelection(), *result);
    std::string text = document.GetText({{}, document.GetCaret()}) + "|" +
                       document.GetText({document.GetCaret(), document.End()});
    return text;
  }
};

TEST_F(MacrosTest, ReadFilesAndNothingBehindTheFirstOpenOne) {
  const ME_MacroArray macros = ReadMacros(
      "ignored <b>\r\n<macro name=\"One\">\n<text>\na:=1\r\n</text></macro>"
      "<macro name=\"\"><text>no name</text></macro>"
      "<macro name=\"No text\"></macro>"
      "<macro short=\"tw\" name=\"Two\" menu=\"false\" tip=\"1\"><text>b</text></macro>"
      "<macro name=\"Three\" tip=\"yes\"><text>c</text></macro>"
      "<macro name=\"Four\"><text>(<selection/>)</text></macro>"
      "<macro name=\"Five\"><text>e</text>");
  // Without a name or a text a macro is dropped, and "Five" lacks its closing tag, which leaves
  // One, Two, Three and Four.
  ASSERT_EQ(macros.size(), 4u);
  EXPECT_EQ(macros[0].name, "One");
  EXPECT_EQ(macros[0].abbreviation, "One");
  ASSERT_EQ(macros[0].before.size(), 1u);
  // The line ends next to the tags, \n as well as \r\n, are not part of the text.
  EXPECT_EQ(macros[0].before[0].text, "a:=1");
  EXPECT_EQ(macros[1].abbreviation, "tw");
  EXPECT_FALSE(macros[1].isInMenus);
  EXPECT_TRUE(macros[1].isOffered);
  EXPECT_FALSE(macros[2].isOffered);
  EXPECT_FALSE(macros[3].isOffered) << "what is selected would be gone";
}

TEST_F(MacrosTest, PutTheCaretWhereTheySay) {
  constexpr std::string_view kIf =
      "<macro name=\"If\"><text>\nIf (<cursor/>)\n<selection/>\nEnd if\n</text></macro>";
  EXPECT_EQ(Insert(kIf, "a:=1\rb:=2\rc:=3", {1, 0}, {1, 4}), "a:=1\rIf (|)\rb:=2\rEnd if\rc:=3");
  // This selection also takes in the line end after b:=2, yet no empty line appears before End if.
  EXPECT_EQ(Insert(kIf, "a:=1\rb:=2\rc:=3", {1, 0}, {2, 0}), "a:=1\rIf (|)\rb:=2\rEnd if\rc:=3");
  EXPECT_EQ(Insert("<macro name=\"a\"><text>` <method-name/>: <clip number=\"2\"/><clip "
                   "number=\"99\"/></text></macro>",
                   "", {}, {}),
            "` Count: |");
}

// What is filled in is never read as a part of the macro.
TEST_F(MacrosTest, InsertWhatLooksLikeAMacroAsItIs) {
  // Index 1 is what a macro calls number 2.
  SetNumberedClipboard(1, {"<METHOD>_action:=1</METHOD><user/>"});
  EXPECT_EQ(Insert("<macro name=\"a\"><text>`<clip number=\"2\"/></text></macro>", "", {}, {}),
            "`<METHOD>_action:=1</METHOD><user/>|");
  // Emptied again because other tests here count on clipboards without text.
  SetNumberedClipboard(1, {});
}

TEST_F(MacrosTest, ClipboardsAndTheHistoryHoldTen) {
  // Twelve texts push out 0 and 1; a text already kept and an empty one change nothing, so 11
  // stays first.
  for (int i = 0; i < 12; ++i) PushCopyHistory({"text " + std::to_string(i)});
  PushCopyHistory({"text 5"});
  PushCopyHistory({});
  SetNumberedClipboard(10, {"x"});
  EXPECT_EQ(GetNumberedClipboard(10).text, "");
  SetNumberedClipboard(2, {"a\rb" + std::string(50, 'a')});
  const std::vector<KeptText> texts = ListKeptTexts();
  ASSERT_EQ(texts.size(), 11u);
  EXPECT_EQ(texts[0].code.text, "text 11");
  // The line end becomes a visible \n between spaces, and the title is cut after 40 characters:
  // the 6 of "a \n b" and 34 more.
  EXPECT_EQ(texts[10].title, "3:  a \\n b" + std::string(34, 'a') + "...");
}

}  // namespace
}  // namespace zv
