/*
 * Checks undo and redo on a document that is a single string. Set changes the string and then
 * tells the history, which fetches the new state through write and puts older ones back through
 * read.
 */
#include "iff/document_history.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

struct DocumentHistoryTest : testing::Test {
  // Must stand before history, which takes "first" as its starting state while it is being
  // constructed.
  std::string text = "first";
  bool mayRead = true;
  DocumentHistory history{{.write = [this] { return text; },
                           .read =
                               [this](std::string_view bytes) {
                                 if (!mayRead) return false;
                                 text = bytes;
                                 history.Changed("Reading");  // as documents tell that they changed
                                 return true;
                               }}};

  void Set(std::string_view value, UndoSeries series = kNoSeries) {
    text = value;
    history.Changed("Change", series);
  }
};

TEST_F(DocumentHistoryTest, TakesBackAndDoesAgain) {
  // The bytes are the same as before, so this makes no step to undo.
  Set("first");
  EXPECT_FALSE(history.CanUndo());
  Set("second");
  Set("third");
  EXPECT_TRUE(history.Undo());
  EXPECT_EQ(text, "second");
  EXPECT_TRUE(history.Undo());
  EXPECT_EQ(text, "first");
  EXPECT_TRUE(history.IsSaved());
  EXPECT_TRUE(history.Redo());
  EXPECT_TRUE(history.Redo());
  EXPECT_EQ(text, "third");
  EXPECT_FALSE(history.CanRedo());
}

TEST_F(DocumentHistoryTest, TakesASeriesBackAtOnce) {
  Set("a", kTyping);
  Set("ab", kTyping);
  // Cuts the series: "a" and "ab" are one step, while "abc" becomes a second one despite the same
  // kTyping.
  history.EndSeries();
  Set("abc", kTyping);
  history.Undo();
  EXPECT_EQ(text, "ab");
  history.Undo();
  EXPECT_EQ(text, "first");
  history.Redo();
  EXPECT_EQ(text, "ab");
}

TEST_F(DocumentHistoryTest, StaysWhereADocumentCannotBeRead) {
  Set("second");
  mayRead = false;
  EXPECT_FALSE(history.Undo());
  // The failed read must not move the history either, or the next Undo would miss "first".
  EXPECT_EQ(text, "second");
  mayRead = true;
  EXPECT_TRUE(history.Undo());
  EXPECT_EQ(text, "first");
}

}  // namespace
}  // namespace zv
