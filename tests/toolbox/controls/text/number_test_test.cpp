/*
 * Asks MayBecomeNumber about one table of texts, kind by kind with English separators, then tries
 * two texts with the German set. A text passes as long as more typing could still turn it into a
 * number, which is why the empty text and a lone minus are let through.
 */
#include "toolbox/controls/text/number_test.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(NumberTest, KnowsWhatCanBecomeANumber) {
  // The decimal mark comes first and the grouping mark second.
  constexpr NumberSeparators kEnglish{u'.', u','}, kGerman{u',', u'.'};
  constexpr struct {
    std::u16string_view text;
    bool integer, positiveInteger, real, positiveReal;
  } kCases[] = {
      {u"", true, true, true, true},        {u"120", true, true, true, true},
      {u"-", true, false, true, false},     {u"-5", true, false, true, false},
      {u"--5", false, false, false, false}, {u"5-", false, false, false, false},
      {u"1,234", true, true, true, true},   {u"-1,234.5", false, false, true, false},
      {u"1.5", false, false, true, true},   {u"1.5.2", false, false, false, false},
      {u".5", false, false, false, false},  {u"abc", false, false, false, false},
  };
  for (const auto& c : kCases) {
    const auto may = [&](NumberKind kind) { return MayBecomeNumber(c.text, kind, kEnglish); };
    EXPECT_EQ(may(NumberKind::kInteger), c.integer) << c.text.size();
    EXPECT_EQ(may(NumberKind::kPositiveInteger), c.positiveInteger);
    EXPECT_EQ(may(NumberKind::kReal), c.real);
    EXPECT_EQ(may(NumberKind::kPositiveReal), c.positiveReal);
    // kNone sets no condition, so even abc passes.
    EXPECT_TRUE(may(NumberKind::kNone));
  }
  EXPECT_TRUE(MayBecomeNumber(u"1.234,5", NumberKind::kReal, kGerman));
  EXPECT_FALSE(MayBecomeNumber(u"1,234.5", NumberKind::kReal, kGerman));
}

}  // namespace
}  // namespace zv
