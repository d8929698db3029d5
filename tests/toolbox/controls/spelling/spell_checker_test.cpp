/*
 * Runs the checker over the text of a live editor, the way a dialog would: find an error, then
 * replace, replace all or skip it, and go on until nothing is found. The checker works on the
 * editor's own text, so corrections show there at once and mark it as modified. The speller is
 * shared by the tests' checkers and must be there before one is made; it is closed only after the
 * window is gone.
 */
#include "toolbox/controls/spelling/spell_checker.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "platform/files/resources.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/text/filtered_text_edit.h"

namespace zv {
namespace {

// With the program's own kit and the English dictionary of the system.
class SpellCheckerTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    ServedWindowTest::SetUp();
    ASSERT_NE(OpenProgramResources(), -1);
    // Without a kit and dictionary the tests can't mean anything, so they stop here.
    ASSERT_TRUE(GetSpeller());
    const VRect place(10, 10, 250, 100);
    editor = new VFilteredTextEdit(
        window.get(), kTextEnterable | kTextVisible | kTextMultiLine | kTextWordWrap, &place);
  }
  void TearDown() override {
    // The window goes first, and its editor with it, before the speller they worked with is
    // closed.
    ServedWindowTest::TearDown();
    CloseSpeller();
  }

  void SetText(std::u16string_view text) { editor->SetText(VText(text)); }
  std::u16string Text() const {
    VText text;
    editor->GetText(text);
    return std::u16string(UniView(text).operator std::u16string_view());
  }
  static std::u16string WordOf(VNLSAPISpellChecker& checker) {
    VText word;
    checker.GetWord(word);
    return std::u16string(UniView(word).operator std::u16string_view());
  }

  VFilteredTextEdit* editor = nullptr;
};

TEST_F(SpellCheckerTest, CorrectsWordsWhereTheyStand) {
  SetText(u"We recieve “teh” goods. Teh end, recieve.");
  {
    VNLSAPISpellChecker checker(*editor, GetSpeller());
    ASSERT_TRUE(checker.FindNextError());
    EXPECT_EQ(WordOf(checker), u"recieve");
    EXPECT_FALSE(editor->IsModified()) << "only a change modifies";
    const std::vector<std::string> words = checker.GetSuggestions();
    EXPECT_EQ(std::ranges::count(words, "receive"), 1);
    // Covers the other "recieve" at the end as well, which is corrected without being reported.
    checker.ReplaceAll(VText(u"receive"));
    ASSERT_TRUE(checker.FindNextError());
    EXPECT_EQ(WordOf(checker), u"teh");
    // Changes only the word just found. "Teh" with its capital is another word and is reported by
    // itself.
    checker.Replace(VText(u"the"));
    ASSERT_TRUE(checker.FindNextError());
    EXPECT_EQ(WordOf(checker), u"Teh");
    // Leaves the word as it stands, so it is still in the final text.
    checker.Skip();
    EXPECT_FALSE(checker.FindNextError());
  }
  EXPECT_TRUE(Text() == u"We receive “the” goods. Teh end, receive.");
  EXPECT_TRUE(editor->IsModified());
  // What is always changed ends with the check.
  SetText(u"recieve");
  VNLSAPISpellChecker next(*editor, GetSpeller());
  EXPECT_TRUE(next.FindNextError());
}

TEST_F(SpellCheckerTest, ChecksLongTextsInPortions) {
  std::u16string text;
  // Makes 8100 * 9 + 900 * 10 = 81900 characters without an error. The only one comes after them,
  // so it is found and replaced in the right place only if positions are carried along from
  // portion to portion.
  for (int i = 0; i < 9000; ++i) text += i % 10 == 9 ? u"good day.\r" : u"good day ";
  const std::u16string expected = text + u"the end";
  SetText(text + u"teh end");
  VNLSAPISpellChecker checker(*editor, GetSpeller());
  ASSERT_TRUE(checker.FindNextError());
  EXPECT_EQ(WordOf(checker), u"teh");
  checker.Replace(VText(u"the"));
  EXPECT_FALSE(checker.FindNextError());
  EXPECT_EQ(Text().size(), expected.size());
  // Compared as a truth value, so a failure doesn't print both long texts.
  EXPECT_TRUE(Text() == expected);
}

TEST_F(SpellCheckerTest, KeepsItsLanguageWhenAnotherIsMissing) {
  const int32_t before = GetSpeller()->GetLanguage();
  // A language that can't be had is refused, and the speller in use must stay as it was.
  EXPECT_FALSE(SetSpellingLanguage(0x90000));
  EXPECT_FALSE(SetSpellingLanguage(12345));
  EXPECT_EQ(GetSpeller()->GetLanguage(), before);
}

TEST_F(SpellCheckerTest, TextsOfAnotherLanguageArentCheckedInItsOwn) {
  constexpr int32_t kBritish = 2057, kNorwegian = 1044, kJapanese = 1041;
  for (const int32_t dialect : {0, -2, kBritish})
    EXPECT_EQ(GetSpellerOfDialect(dialect), GetSpeller()) << dialect;
  // No speller at all is the right answer here. Falling back to the usual one would mark nearly
  // every word as wrong.
  for (const int32_t dialect : {kNorwegian, kJapanese})
    EXPECT_FALSE(GetSpellerOfDialect(dialect)) << dialect << ": its dictionary is missing";
}

}  // namespace
}  // namespace zv
