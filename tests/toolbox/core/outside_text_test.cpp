/*
 * Checks that text and files from outside cannot begin a tag of the program, while ordinary HTML,
 * comments and mail addresses pass unchanged.
 */
#include "toolbox/core/outside_text.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(OutsideTextTest, BeginsNoTags) {
  // The opening < becomes 0xDC, and a leading ! becomes 0xC1, since a < might stand right before
  // the text. For the same reason an unfinished beginning at the end is changed too. Control bytes
  // are dropped before the check, so they cannot hide a tag.
  const struct {
    std::string sent, taken;
  } cases[] = {
      {"<!--ZvVAR v-->", "\xDC!--ZvVAR v-->"},
      {"a<!--#zvIF b-->", "a\xDC!--#zvIF b-->"},
      {"\x01<@!-\x01-Z@v", "\xDC@!--Z@v"},
      {"Ann <!--", "Ann \xDC!--"},
      {"Ann <!--Z", "Ann \xDC!--Z"},
      {"Ann <", "Ann \xDC"},
      {"!--ZvVAR v--", "\xC1--ZvVAR v--"},
      {"<b>1 < 2!</b> <!-- Zoo --> <!DOCTYPE html>", "<b>1 < 2!</b> <!-- Zoo --> <!DOCTYPE html>"},
      {"Zvi <zvi@example.com>", "Zvi <zvi@example.com>"},
  };
  for (const auto& test : cases) {
    EXPECT_EQ(TextFromOutside(test.sent), test.taken) << test.sent;
    // A second pass must change nothing.
    EXPECT_EQ(TextFromOutside(test.taken), test.taken) << test.sent;
  }
}

TEST(OutsideTextTest, FilesStayAsTheyAreButForTags) {
  const std::string file = "<!DOCTYPE html>\x01<!-- Zoo --><!--ZvVAR v--><!--#zvIF b--><!--Z";
  std::string taken = file;
  // In files just the first letter of the tag's name becomes a blank, so the length stays the
  // same.
  taken[taken.find("ZvVAR")] = taken[taken.find("zvIF")] = ' ';
  EXPECT_EQ(BytesFromOutside(file), taken);
}

}  // namespace
}  // namespace zv
