/*
 * Checks length-prefixed strings held in a fixed room, and the free functions that join, search,
 * insert into, delete from and rename them. Much of it is about texts that meet the end of their
 * room, where something must be cut, and about positions, which count from one.
 */
#include "toolbox/core/pstring.h"

#include <gtest/gtest.h>

#include <string>

#include "toolbox/core/settings.h"

namespace zv {
namespace {

TEST(PStringTest, IsCutToItsRoomAndLeavesNothingOldBehind) {
  PStr<9> text("abcdefghijklmnop");
  EXPECT_EQ(text, "abcdefghi");
  text = "xy";
  // Ten bytes are the length byte and the room of nine: 2, x, y and seven zeros, so nothing of
  // abcdefghi stays behind the shorter text.
  EXPECT_EQ(std::string(text.bytes, text.bytes + 10), std::string("\2xy\0\0\0\0\0\0\0", 10));
  text = PView(text).substr(1);
  EXPECT_EQ(text, "y");
}

TEST(PStringTest, JoiningKeepsWhatItPromises) {
  const std::string a(200, 'a'), b(100, 'b');
  PStr<255> text(b);
  // The target is also the second operand. Of 300 characters 255 fit, and a shrinks to 155 so that
  // the target's old text stays whole; further down the target comes first and b shrinks to 55.
  AppendPascalString(text, a, text);
  EXPECT_EQ(text, std::string(155, 'a') + b);
  text = a;
  AppendPascalString(text, text, b);
  EXPECT_EQ(text, a + std::string(55, 'b'));

  PStr<9> small("ab");
  // The target is read twice as a source; ab.ab-tail has ten characters and loses the last.
  ConcatPascalStrings(small, {small, ".", small, "-tail"});
  EXPECT_EQ(small, "ab.ab-tai");
}

TEST(PStringTest, InsertsAndDeletesWithinTheText) {
  const struct {
    int32_t position, count;
    const char* inserted;
    const char* deleted;
  } cases[] = {
      {1, 2, "XYabcdef", "cdef"},    {7, 2, "abcdefXY", "abcdef"},  {4, 99, "abcXYdef", "abc"},
      {0, -1, "XYabcdef", "abcdef"}, {99, 1, "abcdefXY", "abcdef"},
  };
  // Position 7 is just past the six letters: inserting appends there and deleting finds nothing.
  // Position 0 inserts in front, 99 at the end.
  for (const auto& [position, count, inserted, deleted] : cases) {
    PStr<31> text("abcdef");
    InsertPascalString("XY", text, position);
    EXPECT_EQ(text, inserted);
    text = "abcdef";
    DeletePascalChars(text, position, count);
    EXPECT_EQ(text, deleted);
  }
  // 250 + 10 is five too many, so the inserted digits are cut to 01234 and no x is lost.
  PStr<255> full(std::string(250, 'x'));
  InsertPascalString("0123456789", full, 3);
  EXPECT_EQ(full, "xx01234" + std::string(248, 'x'));
}

TEST(PStringTest, FindsFromOne) {
  EXPECT_EQ(FindPString("de", "abcde"), 4);
  EXPECT_EQ(FindPString("", "abc"), 1);
  EXPECT_EQ(FindPString("abc", "ab"), 0);
  EXPECT_EQ(FindCharInPString('c', "abc"), 3);
  EXPECT_EQ(FindCharInPString('x', "abc"), 0);
}

TEST(PStringTest, ExtensionsAreShort) {
  const struct {
    const char *name, *without, *with;
  } cases[] = {{"a.txt", "a", "a.rsr"},
               {"a.html", "a.html", "a.html.rsr"},
               {"a.b", "a", "a.rsr"},
               {"abc.", "abc", "abc.rsr"},
               {"", "", ".rsr"}};
  for (const auto& [name, without, with] : cases) {
    PStr<31> text(name);
    StripShortExtension(text);
    EXPECT_EQ(text, without);
    text = name;
    ReplaceFileExtension(text, "rsr");
    EXPECT_EQ(text, with);
  }
  // With .rsr the name would have 257 characters, so it is left unchanged instead of getting half
  // an extension.
  PStr<255> longName(std::string(253, 'n'));
  ReplaceFileExtension(longName, "rsr");
  EXPECT_EQ(longName.Length(), 253);
}

TEST(PStringTest, InterprocessNamesShowTheirPrefix) {
  gSettings.interprocessPrefix = "all ";
  PStr<31> name("<>total");
  PStringWithoutAngleBrackets(name);
  EXPECT_EQ(name, "all total");
  name = "<>";
  PStringWithoutAngleBrackets(name);
  EXPECT_EQ(name, "<>");
}

}  // namespace
}  // namespace zv
