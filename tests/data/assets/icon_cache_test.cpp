/*
 * Checks how icons are shared, purged, drawn and hit. Drawing goes to an off-screen port of 100 by
 * 40 pixels, and squares of it are compared by hash instead of with stored pictures. Icons are
 * purged after each test, so the next one starts with none left over from it.
 */
#include "data/assets/icon_cache.h"

#include <gtest/gtest.h>

#include <optional>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

constexpr int16_t kCheckBox = 131, kRadioButton = 135, kMissing = 31999;
constexpr int16_t kSide = 12;

class IconCacheTest : public testing::Test {
 protected:
  void SetUp() override {
    OpenTestResources();
    const Rect bounds{0, 0, 40, 100};
    ASSERT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
    SetGWorld(port, nullptr);
    EraseRect(&bounds);
  }
  void TearDown() override {
    PurgeIcons();
    DisposeGWorld(port);
  }
  uint64_t IconAt(int left, int top) {
    Rect box;
    SetRect(&box, left, top, left + kSide, top + kSide);
    return DrawTestHash(port, box);
  }
  GWorldPtr port;
};

TEST_F(IconCacheTest, IconIsSharedAndStaysUntilNobodyUsesItAndItIsPurged) {
  // Three users at first: two AIcon objects and the handle. The release and the first reset leave
  // one, so nothing is purged. The extra release at zero must not count below it, or the next
  // GetIconHandle would not hold the icon.
  std::optional<AIcon> first(std::in_place, kCheckBox), second(std::in_place, kCheckBox);
  const CIconHandle loaded = GetIconHandle(kCheckBox);
  ReleaseIcon(kCheckBox);
  first.reset();
  EXPECT_EQ(PurgeIcons(), 0);
  second.reset();
  ReleaseIcon(kCheckBox);  // once too often
  EXPECT_EQ(GetIconHandle(kCheckBox), loaded);
  EXPECT_EQ(PurgeIcons(), 0);
  ReleaseIcon(kCheckBox);
  EXPECT_GT(PurgeIcons(), 0);
  EXPECT_EQ(PurgeIcons(), 0);
  EXPECT_EQ(GetIconHandle(kMissing), nullptr);
}

TEST_F(IconCacheTest, PurgeStopsWhenEnoughIsFree) {
  // Plotting leaves an icon loaded without a user. Asking for one byte frees one icon per call, so
  // two calls free something and the third finds nothing.
  GetIconList().PlotIcon({}, kCheckBox);
  GetIconList().PlotIcon({}, kRadioButton);
  EXPECT_GT(GetIconList().Purge(1), 0);
  EXPECT_GT(GetIconList().Purge(1), 0);
  EXPECT_EQ(GetIconList().Purge(1), 0);
}

TEST_F(IconCacheTest, IconIsPlacedAndShaded) {
  const uint64_t blank = IconAt(0, 0);
  AIcon(kMissing, true).Draw({0, 0, kSide, kSide}, false, false);
  EXPECT_EQ(IconAt(0, 0), blank);

  const AIcon icon(kCheckBox);
  icon.Draw({0, 0, 30, 30}, false, false);
  const uint64_t plain = IconAt(0, 0);
  EXPECT_NE(plain, blank);
  // The last argument centres the icon. The frame is 8 wide and 4 high, so a side of 12 starts at
  // 20 - 2 = 18 across and 20 - 4 = 16 down.
  icon.Draw({20, 20, 24, 28}, false, true);
  EXPECT_EQ(IconAt(18, 16), plain) << "it reaches out of a smaller frame";

  icon.DrawTransformed({0, 40, 30, 70}, false, true);
  icon.Draw({0, 60, 30, 90}, true, false);
  EXPECT_NE(IconAt(40, 0), plain);
  EXPECT_NE(IconAt(60, 0), plain);
  icon.Draw({0, 80, 30, 100}, false, false);
  EXPECT_EQ(IconAt(80, 0), plain) << "its own colours are kept";
}

TEST_F(IconCacheTest, OnlyItsMaskIsHit) {
  const AIcon round(kRadioButton);
  // Points are vertical first and taken relative to the icon's corner: this one is 6, 6, near the
  // middle. The next is the corner outside the round mask, and the third is 12 across, one past
  // the last column.
  EXPECT_TRUE(round.HitTest({16, 26}, {10, 20}));
  EXPECT_FALSE(round.HitTest({10, 20}, {10, 20}));
  EXPECT_FALSE(round.HitTest({16, 32}, {10, 20}));
  EXPECT_FALSE(AIcon(kMissing).HitTest({0, 0}, {0, 0}));
}

}  // namespace
}  // namespace zv
