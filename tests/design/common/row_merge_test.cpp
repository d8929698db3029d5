#include "design/common/row_merge.h"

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
      {"a-b-c", "a-b-cX", "a-b-", "a-b-X"}, {"", "X", "T", "TX"}, {"a", "", "a", ""},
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

}  // namespace
}  // namespace zv
