/*
 * Checks the number helpers: comparison with a tolerance, rounding, conversion of blocks between
 * doubles and ten-byte extendeds, byte swapping and 64-bit arithmetic. The cases lean on the
 * edges, such as overflow, NaN, division by zero and blocks that end in the middle of an element.
 * The rounding mode is shared state that outlives the call setting it.
 */
#include "toolbox/core/real_math.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/base/numbers.h"
#include "toolbox/core/byte_order.h"
#include "toolbox/core/int64.h"

namespace zv {
namespace {

TEST(RealMathTest, ComparesWithTolerance) {
  EXPECT_TRUE(RealsNearlyEqual(1, 1 + 0.9e-6));
  EXPECT_FALSE(RealsNearlyEqual(1, 1 + 2e-6));
  // GreaterReal asks whether the second number is the greater one, GreaterReal2 whether the first
  // is, and by more than the tolerance.
  EXPECT_TRUE(GreaterReal(1, 2));
  EXPECT_FALSE(GreaterReal(2, 1));
  EXPECT_TRUE(GreaterReal2(2, 1));
  EXPECT_FALSE(GreaterReal2(1 + 0.9e-6, 1));
}

TEST(RealMathTest, RoundsInTheChosenDirection) {
  // Rows are the modes 0 to 3: to nearest, up, down and toward zero, for 2.7 and -2.7.
  const int32_t expected[][2] = {{3, -3}, {3, -2}, {2, -3}, {2, -2}};
  for (int32_t mode = 0; mode < 4; ++mode) {
    SetRoundingMode(mode);
    EXPECT_EQ(rinttol(2.7), expected[mode][0]);
    EXPECT_EQ(rinttol(-2.7), expected[mode][1]);
  }
  SetRoundingMode(0);
  // 70000 does not fit 16 bits; the low half remains, 70000 - 65536 = 4464.
  EXPECT_EQ(RoundToShort(70000.4), 4464);
}

TEST(RealMathTest, ExtendedBlocksComeBack) {
  const double reals[] = {1.0, -0.1, 1e300, 0};
  const OwnedHandle doubles(NewHandleOf(reals, sizeof reals));
  const OwnedHandle extendeds = DoubleHandleToExtendeds(doubles.get());
  ASSERT_EQ(GetHandleSize(extendeds.get()), 40);
  EXPECT_EQ(std::string_view(*extendeds, 4), std::string_view("\x3F\xFF\x80\0", 4));
  const OwnedHandle back = ExtendedHandleToDoubles(extendeds.get());
  EXPECT_TRUE(std::equal(reals, reals + 4, HPtr<double>(back.get())));
  // 25 bytes hold two whole extendeds and half of a third, which is dropped: two doubles, 16
  // bytes.
  SetHandleSize(extendeds.get(), 25);
  EXPECT_EQ(GetHandleSize(ExtendedHandleToDoubles(extendeds.get()).get()), 16);
  EXPECT_FALSE(DoubleHandleToExtendeds(nullptr));
}

TEST(ByteOrderTest, LeavesTheRestOfABlock) {
  char shorts[] = "abc", longs[] = "abcde";
  // Counts are in bytes. Three bytes make one short and leave c alone, five make one long and
  // leave e, and a negative count swaps nothing.
  SwapShortArray(shorts, 3);
  SwapLongArray(longs, 5);
  SwapLongArray(longs, -4);
  EXPECT_STREQ(shorts, "bac");
  EXPECT_STREQ(longs, "dcbae");
}

TEST(Int64Test, KeepsTheNumber) {
  // Halves go to the even neighbour, so 12.5 falls and 13.5 rises; numbers out of range stop at
  // the nearest limit.
  EXPECT_EQ(int64::FromReal(12.5), 12);
  EXPECT_EQ(int64::FromReal(13.5), 14);
  EXPECT_EQ(int64::FromReal(1e30), INT64_MAX);
  EXPECT_EQ(int64::FromReal(-1e30), INT64_MIN);
  EXPECT_EQ(int64::FromReal(NAN), INT64_MIN);
  for (const int64_t value : {INT64_MIN, int64_t{-5}, int64_t{0}, INT64_MAX})
    EXPECT_EQ(int64::FromText(int64::ToText(value)), value);
  EXPECT_EQ(int64::FromText("-1 234.9"), -1234);
  EXPECT_EQ(int64::Add(INT64_MAX, 1), INT64_MIN);
  // The true quotient is one more than INT64_MAX, and plain C++ division would be undefined here,
  // as it would by zero below.
  EXPECT_EQ(int64::Divide(INT64_MIN, -1), INT64_MIN);
  EXPECT_EQ(int64::Divide(7, 0), 0);
  EXPECT_EQ(int64::Modulo(-7, 2), -1);
  EXPECT_EQ(int64::Modulo(INT64_MIN, -1), 0);
}

}  // namespace
}  // namespace zv
