#include "toolbox/containers/row_merge.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

TEST(RowMergeTest, KeepsWhatBothHaveDone) {
  const struct {
    const char *before, *mine, *theirs, *expected;
  } kCases[] = {
      {"abc", "abcX", "abc", "abcX"},  // nobody else was there
      {"abc", "abcX", "bcT", "bcTX"},  // they have removed a and added T
      {"abc", "ab", "aTbc", "aTb"},    // I have removed c
      {"abc", "aXc", "abcT", "aXcT"},  // I have changed b
      {"abc", "aXc", "aTc", "aTXc"},   // both have changed it
      {"abc", "cab", "abTc", "cabT"},  // I have moved c
      {"a-b-c", "a-b-cX", "a-b-", "a-b-X"},
      {"a-b-c", "a-b-cX", "a-bc", "a-bcX"},      // they have removed the second line,
      {"a-b-c", "a-b-cX", "ab-c", "ab-cX"},      // the first one,
      {"a-b-c", "a-b-cX", "a-b-Tc", "a-b-TcX"},  // or added T behind the second
      {"abc", "ac", "abTc", "aTc"},              // I have removed the neighbour of T
      {"ab", "abX", "abX", "abX"},               // both have added the same
      {"abc", "aXc", "aXc", "aXc"},              // or changed it alike
      {"ab", "aXb", "abX", "aXbX"},              // in another group it is another row
      {"", "X", "T", "TX"},
      {"a", "", "a", ""},
  };
  for (const auto& each : kCases) {
    const auto rows = [](std::string_view text) {
      return std::vector<char>(text.begin(), text.end());
    };
    const std::vector<char> merged =
        MergeRows(rows(each.before), rows(each.mine), rows(each.theirs));
    EXPECT_EQ(std::string(merged.begin(), merged.end()), each.expected)
        << each.before << " " << each.mine << " " << each.theirs;
  }
}

struct Tree {
  char name;
  std::vector<Tree> sublist;

  bool operator==(const Tree&) const = default;
};

TEST(RowMergeTest, WorksBelowOneRowKeepItOnce) {
  using Trees = std::vector<Tree>;
  const auto merge = [](const Trees& before, const Trees& mine, const Trees& theirs) {
    const auto isSameHead = [](const Tree& one, const Tree& other) {
      return one.name == other.name;
    };
    return MergeTrees(before, mine, theirs, isSameHead, std::equal_to<>());
  };
  const Tree a{'a', {}}, x{'x', {}}, y{'y', {}};
  const Trees before{{'p', {a}}, {'q', {}}};
  EXPECT_EQ(merge(before, {{'p', {a, x}}, {'q', {}}}, {{'p', {y, a}}, {'q', {x}}}),
            (Trees{{'p', {y, a, x}}, {'q', {x}}}));
  // One removes the row below which the other works.
  EXPECT_EQ(merge(before, {{'q', {}}}, {{'p', {a, y}}, {'q', {}}}),
            (Trees{{'p', {a, y}}, {'q', {}}}));
  EXPECT_EQ(merge(before, {{'p', {a, x}}, {'q', {}}}, {{'q', {}}}),
            (Trees{{'p', {a, x}}, {'q', {}}}));
}

}  // namespace
}  // namespace zv
