// Taking back a change of a table in which others have changed something since.

#include "design/common/table_merge.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

// Entries of two characters behind a head with their number.
std::string Table(std::string_view entries) {
  return std::string({'\0', static_cast<char>(entries.size() / 2)}) + std::string(entries);
}
constexpr TableShape kShape{2, 2};

TEST(TableMergeTest, TakesBackAnEntryBesideTheChangesOfOthers) {
  const struct {
    const char *before, *after, *now, *expected;
  } kCases[] = {
      {"a1b1", "a1b1c1", "a1b1c1", "a1b1"},          // added, nobody else was there
      {"a1b1", "a1b1c1", "a2b1c1d1", "a2b1d1"},      // added; others changed a and added d
      {"a1b1c1", "a1c1", "a1x1c1", "a1b1x1c1"},      // removed; it comes back behind a
      {"a1b1c1", "b1c1", "b1c2", "a1b1c2"},          // the first one
      {"a1b1c1", "a1b2c1", "d1a1b2c1", "d1a1b1c1"},  // renamed
      {"a1", "", "x1", "a1x1"},
  };
  for (const auto& each : kCases)
    EXPECT_EQ(MergeTable(Table(each.now), Table(each.after), Table(each.before), kShape),
              Table(each.expected))
        << each.before << " " << each.after << " " << each.now;
  EXPECT_EQ(MergeTable("", Table(""), Table("a1"), kShape),
            Table("a1"));  // the last one was removed
}

// The head also names an entry by its place: here the one with the number behind the "#".
TEST(TableMergeTest, KeepsTheEntryThatTheHeadNames) {
  constexpr TableShape kNaming{.head = 4, .entry = 3, .id = 1};
  const auto table = [](std::string_view ids, int named) {
    std::string bytes{'\0', static_cast<char>(ids.size()), '\0', static_cast<char>(named)};
    for (const char id : ids) bytes += {'#', '\0', id};
    return bytes;
  };
  const struct {
    std::string before, after, now, expected;
  } kCases[] = {
      {table("abc", 1), table("abcd", 4), table("abcd", 1), table("abc", 1)},  // chosen again
      {table("abc", 1), table("abcd", 4), table("abcd", 2), table("abc", 2)},
      {table("abc", 3), table("abcd", 4), table("acd", 3), table("ac", 2)},  // another one has gone
      {table("abc", 1), table("abcd", 4), table("bcd", 3), table("bc", 0)},
      {table("abc", 1), table("abcd", 1), table("abcd", 4), table("abc", 1)},  // the new one chosen
      {table("abc", 3), table("bc", 2), table("bcd", 3), table("abcd", 4)},
  };
  for (const auto& each : kCases)
    EXPECT_EQ(MergeTable(each.now, each.after, each.before, kNaming), each.expected)
        << &each - kCases;
}

// Places are numbers there: each entry comes back at its own, and leaves a gap when it goes.
TEST(TableMergeTest, KeepsThePlacesOfTablesThatCountThem) {
  constexpr TableShape kPlaces{.head = 2, .entry = 2, .isByPlace = true};
  const std::string gap = "\xFF\xFF";
  EXPECT_EQ(MergeTable(Table("a1" + gap + gap + "d1"), Table("a1" + gap + gap),
                       Table("a1" + gap + "c1"), kPlaces),
            Table("a1" + gap + "c1d1"));
  EXPECT_EQ(MergeTable(Table("a1b1c1"), Table("a1b1"), Table("a1"), kPlaces),
            Table("a1" + gap + "c1"));
  EXPECT_EQ(MergeTable(Table("a1b2"), Table("a1" + gap), Table("a1b1"), kPlaces), std::nullopt);
}

TEST(TableMergeTest, RefusesWhatSomebodyElseHasChangedSince) {
  EXPECT_EQ(MergeTable(Table("a1b3"), Table("a1b2"), Table("a1b1"), kShape), std::nullopt);
  EXPECT_EQ(MergeTable(Table("a1"), Table("a1b1"), Table(""), kShape), std::nullopt);
  EXPECT_EQ(MergeTable("other", "after", "before", {}), std::nullopt);
  EXPECT_EQ(MergeTable("after", "after", "before", {}), "before");
}

TEST(TableMergeTest, TellsNamesThatAreTakenByNow) {
  constexpr TableShape kNamed{.head = 0, .entry = 3, .nameRoom = 2};
  const std::string first = "\1a1", second = "\1b2", other = "\1A3";
  EXPECT_FALSE(HasNameTwice(first + second, second, kNamed));
  EXPECT_TRUE(HasNameTwice(first + other, other, kNamed));
  EXPECT_FALSE(HasNameTwice(first + other + second, first + other, kNamed)) << "an old fault";
}

}  // namespace
}  // namespace zv
