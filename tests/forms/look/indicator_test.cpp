/*
 * Checks that numbers with a point and with a comma are both read rightly from one list while the
 * desktop's decimal separator is a comma.
 */
#include "forms/look/indicator.h"

#include <gtest/gtest.h>

#include "toolbox/core/settings.h"

namespace zv {
namespace {

TEST(Indicator, StepsAlikeOnEveryDesktop) {
  gSettings.decimalSeparator = ',';
  gSettings.thousandsSeparator = '.';
  const IndicatorScale scale = ParseNumberList("-0.5;2.5;0.1;0,05;1;##0");
  EXPECT_EQ(scale.minimum, -0.5);
  EXPECT_EQ(scale.maximum, 2.5);
  EXPECT_EQ(scale.step, 0.1);
  EXPECT_EQ(scale.extra, 0.05);
  EXPECT_EQ(scale.format, "##0");
}

}  // namespace
}  // namespace zv
