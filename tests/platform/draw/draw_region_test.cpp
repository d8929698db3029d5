/*
 * Checks region arithmetic against small cases worked out by hand, then the stored byte form and
 * the way an open region collects lines. Operations write their result into a region made
 * beforehand, which may also be one of the sources. Edges are half open: the bottom row and right
 * column named by a Rect lie outside it. Points put the vertical value first.
 */
#include "platform/draw/draw_region.h"

#include <gtest/gtest.h>

#include "platform/base/memory.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "tests/platform/draw/draw_fixture.h"

namespace zv {
namespace {

Rect Bounds(const OwnedRegion& region) {
  Rect box;
  return *GetRegionBounds(region.get(), &box);
}

// A 10 x 10 square without its upper right quarter.
OwnedRegion Corner() {
  OwnedRegion region = MakeRegion({0, 0, 10, 10});
  DiffRgn(region.get(), MakeRegion({0, 5, 5, 10}).get(), region.get());
  return region;
}

TEST(DrawRect, SharedPartIsZeroWhenEmptyAndUnionCountsEmptyOnes) {
  const Rect a{0, 0, 10, 10}, touching{0, 10, 10, 20}, flat{50, 3, 50, 3};
  Rect out{1, 2, 3, 4};
  // Sharing just the edge at column 10 gives no common pixel. The union, though, counts flat
  // despite its zero size, so the bottom moves to 50.
  EXPECT_FALSE(SectRect(&a, &touching, &out));
  EXPECT_EQ(out, Rect{});
  UnionRect(&a, &flat, &out);
  EXPECT_EQ(out, (Rect{0, 0, 50, 10}));
}

TEST(DrawRect, MapsToTheNearestPixelAndKeepsDistancesOfFlatSources) {
  const Rect from{0, 0, 10, 0}, to{100, 100, 125, 300};
  Point p{5, 7};
  // Rows scale by 25 / 10: 5 gives 112.5 and -5 gives 87.5, and both halves round up. The source
  // has no width, so columns keep their distance: 100 + 7 and 100 - 7.
  MapPt(&p, &from, &to);
  EXPECT_EQ(p, (Point{113, 107}));
  p = {-5, -7};
  MapPt(&p, &from, &to);
  EXPECT_EQ(p, (Point{88, 93}));
}

TEST(DrawRegion, InsetReachesIntoNarrowHoles) {
  OwnedRegion region = MakeRegion({0, 0, 20, 20});
  DiffRgn(region.get(), MakeRegion({10, 10, 11, 11}).get(), region.get());
  // The hole at row 10, column 10 grows to rows 9 to 11 and columns 8 to 12. The points below sit
  // just inside and just outside it.
  InsetRgn(region.get(), 2, 1);
  EXPECT_EQ(Bounds(region), (Rect{1, 2, 19, 18}));
  EXPECT_FALSE(PtInRgn({9, 8}, region.get()));
  EXPECT_TRUE(PtInRgn({9, 7}, region.get()));
  EXPECT_TRUE(PtInRgn({8, 10}, region.get()));
  InsetRgn(region.get(), -2, -1);
  EXPECT_EQ(Bounds(region), (Rect{0, 0, 20, 20}));
}

TEST(DrawRegion, ResultMayBeASource) {
  OwnedRegion a = MakeRegion({0, 0, 10, 10});
  XorRgn(a.get(), MakeRegion({0, 5, 5, 15}).get(), a.get());
  EXPECT_EQ(Bounds(a), (Rect{0, 0, 10, 15}));
  EXPECT_FALSE(PtInRgn({2, 7}, a.get()));
  XorRgn(a.get(), a.get(), a.get());
  EXPECT_TRUE(EmptyRgn(a.get()));
}

TEST(DrawRegion, CoordinatesStayShort) {
  OwnedRegion region = MakeRegion({0, 0, 100, 100});
  // The right edge would reach 100 + 32700 = 32800 and stops at 32767, while the left one moves
  // the full distance.
  OffsetRgn(region.get(), 32700, 0);
  EXPECT_EQ(Bounds(region), (Rect{0, 32700, 100, 32767}));
}

TEST(DrawRegion, MapsEachOfItsRectangles) {
  OwnedRegion region = Corner();
  const Rect from{0, 0, 10, 10}, to{0, 100, 20, 110};
  MapRgn(region.get(), &from, &to);
  OwnedRegion expected = MakeRegion({0, 100, 20, 110});
  // Rows double and columns shift by 100, so the missing quarter {0, 5, 5, 10} becomes {0, 105,
  // 10, 110}.
  DiffRgn(expected.get(), MakeRegion({0, 105, 10, 110}).get(), expected.get());
  EXPECT_TRUE(EqualRgn(region.get(), expected.get()));
}

TEST(DrawRegion, StoredFormListsWhereRowsSwap) {
  // Words are stored high byte first. Each row entry lists the columns between which inside and
  // outside swap compared with the row above, and 0x7FFF ends it; one more 0x7FFF ends the list.
  // That makes 10 + 3 * 8 + 2 = 36 bytes. A plain rectangle has no row entries and takes 10.
  const std::vector<uint8_t> expected{0,    36,  0, 0, 0, 0,  0,    10,   0, 10,  // size, box
                                      0,    0,   0, 0, 0, 5,  0x7F, 0xFF,         // row 0: 0 to 5
                                      0,    5,   0, 5, 0, 10, 0x7F, 0xFF,         // row 5: on to 10
                                      0,    10,  0, 0, 0, 10, 0x7F, 0xFF,         // row 10: nothing
                                      0x7F, 0xFF};
  EXPECT_EQ(RegionToBytes(Corner().get()), expected);
  const std::vector<uint8_t> square{0, 10, 0, 1, 0, 2, 0, 3, 0, 4};
  EXPECT_EQ(RegionToBytes(MakeRegion({1, 2, 3, 4}).get()), square);
}

TEST(DrawRegion, ReadsBackWhatItWrote) {
  OwnedRegion region = Corner();
  UnionRgn(region.get(), MakeRegion({20, -3, 30, 4}).get(), region.get());
  const Handle stored = RgnToHandle(region.get());
  const OwnedRegion read = MakeRegion();
  EXPECT_TRUE(HandleToRgn(stored, read.get()));
  EXPECT_TRUE(EqualRgn(region.get(), read.get()));
  DisposeHandle(stored);
}

TEST(DrawRegion, MalformedBytesGiveAnEmptyRegion) {
  const std::vector<uint8_t> good = RegionToBytes(Corner().get());
  // Offset 1 is the low byte of the size, 19 that of the second row number, and 16 the high byte
  // of the first row's end mark.
  const auto with = [&](size_t at, uint8_t value) {
    std::vector<uint8_t> bytes = good;
    bytes[at] = value;
    return bytes;
  };
  const std::vector<std::vector<uint8_t>> broken{
      {},          {0, 10, 0}, {good.begin(), good.end() - 2},  // shorter than it says
      with(1, 34),                                              // no last word
      with(1, 9),                                               // smaller than a header
      with(19, 0),                                              // rows go back
      with(16, 0),  // a row without end takes the next one's start
  };
  for (size_t i = 0; i < broken.size(); ++i) {
    // Starts filled, so finding it empty shows that a failed read clears it.
    const OwnedRegion region = MakeRegion({0, 0, 1, 1});
    EXPECT_EQ(RegionFromBytes(broken[i], region.get()), 0u) << "case " << i;
    EXPECT_TRUE(EmptyRgn(region.get())) << "case " << i;
  }
}

TEST(DrawRegion, OpenRegionTakesLinesAndFramesAndDrawsNothing) {
  const TestWindow window(12, 8);
  const Rect hole{2, 2, 4, 4}, apart{0, 10, 2, 12};
  OpenRgn();
  MoveTo(0, 0);
  LineTo(8, 0);
  LineTo(8, 6);
  LineTo(0, 6);  // closed by itself
  // Lies inside the outline and is therefore cut out, while the next one lies apart and is added.
  FrameRect(&hole);
  FrameRect(&apart);
  const OwnedRegion region = MakeRegion();
  CloseRgn(region.get());
  EXPECT_EQ(DrawTestText(window).find('#'), std::string::npos);
  PaintRgn(region.get());
  EXPECT_EQ(DrawTestText(window),
            "########..##\n"
            "########..##\n"
            "##..####....\n"
            "##..####....\n"
            "########....\n"
            "########....\n"
            "............\n"
            "............\n");
}

}  // namespace
}  // namespace zv
