/*
 * Checks reading, counting and replacing the parts of a string divided by semicolons, where parts
 * count from 1.
 */
#include "forms/look/format_parts.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(FormatPartsTest, ReadsParts) {
  const PView format = "Title;;;;1;1;8;;;;";
  // Ten semicolons make eleven parts, yet an empty string has none.
  EXPECT_EQ(CountFormatParts(format), 11);
  EXPECT_EQ(CountFormatParts(""), 0);
  EXPECT_EQ(GetFormatPart(format, 1), "Title");
  EXPECT_EQ(GetFormatPart(format, 2), "");
  EXPECT_EQ(GetFormatPartNumber(format, 7), 8);
  EXPECT_EQ(GetFormatPart(format, 12), "");
}

TEST(FormatPartsTest, ReplacesParts) {
  EXPECT_EQ(SetFormatPart("a;b", "c", 3, 6, "0"), "a;b;c");
  // Missing parts before the new one are filled with the last argument.
  EXPECT_EQ(SetFormatPart("", "text", 2, 6, "0"), "0;text");
  EXPECT_EQ(SetFormatPart("a;b;c;d", "x", 1, 2, ""), "x;b") << "what is too much goes";
  EXPECT_EQ(SetFormatPartNumber("a;b;c;d;e;f", -7, 7, 6), "a;b;c;d;e;f;-7");
}

}  // namespace
}  // namespace zv
