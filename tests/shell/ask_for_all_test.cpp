// Texts of questions about many objects.

#include "shell/ask_for_all.h"

#include <gtest/gtest.h>

#include "tests/lang/interp/process/test_dialogs.h"

namespace zv {
namespace {

std::string Text(const PStr<255>& text) { return std::string(text.View()); }

TEST(AskForAllTest, PutsTextsInTheirPlaces) {
  PStr<255> text("Delete ^ of ^?");
  // Texts fill the carets in order, and one too many is ignored.
  FormatPString(text, {"Entry", "Companies", "nothing"});
  EXPECT_EQ(Text(text), "Delete Entry of Companies?");
  // 200 letters and 100 put in for the caret make 300, which are cut to the 255 a Pascal string
  // can hold.
  text = PStr<255>(std::string(200, 'a') + "^");
  FormatPString(text, {std::string(100, 'b')});
  EXPECT_EQ(text.View().size(), 255u);
}

TEST(AskForAllTest, TakesTextsApart) {
  // Nested parentheses go as a whole, and the spaces around them stay. The head runs up to and
  // including the closing bracket; without a bracket it is the whole text and the tail is empty.
  const struct {
    const char *text, *stripped, *head, *tail;
  } kCases[] = {{"Entry (old) 2", "Entry  2", "Entry (old) 2", ""},
                {"a(b(c)d)e", "ade", "a(b(c)d)e", ""},
                {"[Companies]Entry", "[Companies]Entry", "[Companies]", "Entry"}};
  for (const auto& each : kCases) {
    PStr<255> stripped(each.text), head, tail;
    StripParenthesised(stripped);
    SplitAtBracket(each.text, head, tail);
    EXPECT_EQ(Text(stripped), each.stripped);
    EXPECT_EQ(Text(head), each.head);
    EXPECT_EQ(Text(tail), each.tail);
  }
}

}  // namespace
}  // namespace zv
