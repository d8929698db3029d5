/*
 * Pins down which points and edges belong to rectangles, regions and polygons, what is left after
 * combining them, and what survives a trip through a handle. BoundsOf reduces a shape to its
 * surrounding rectangle for comparison, and single points are probed besides, since bounds alone
 * can't show a missing corner. The tests build their own shapes and share no state.
 */
#include "toolbox/graphics/geometry/shapes.h"

#include <gtest/gtest.h>

#include "toolbox/core/handle_buffer.h"
#include "toolbox/core/stream.h"
#include "toolbox/graphics/geometry/polygon.h"
#include "toolbox/graphics/geometry/region.h"

namespace zv {
namespace {

VRect BoundsOf(const VShape& shape) { return VRect(shape); }

TEST(VShapeTest, HoldsItsLeftAndTopEdgesOnly) {
  const VRect rect(10, 20, 5, 5);
  EXPECT_TRUE(rect.Contains({10, 20}));
  EXPECT_TRUE(rect.Contains({14, 24}));
  EXPECT_FALSE(rect.Contains({15, 20}));
  EXPECT_FALSE(rect.Contains({10, 25}));
  EXPECT_TRUE(rect.ContainsLocal({0, 4}));
  EXPECT_FALSE(rect.ContainsLocal({5, 0}));
}

TEST(VRectTest, TouchingRectanglesOverlapWithoutACommonArea) {
  VRect left(0, 0, 10, 10);
  EXPECT_TRUE(left.Overlaps(VRect(10, 0, 10, 10)));
  EXPECT_FALSE(left.Overlaps(VRect(11, 0, 10, 10)));
  // Both have the edge at 10 but no pixel in common, so Overlaps counts touching while Intersect
  // gives the default rectangle.
  EXPECT_EQ(left.Intersect(VRect(10, 0, 10, 10)), VRect());

  VRect whole(0, 0, 10, 10);
  whole.Union(VRect(100, 100, 0, 0));
  EXPECT_EQ(whole, VRect(0, 0, 100, 100));
}

TEST(VRectTest, SizesBelowZero) {
  VRect rect(10, 10, -5, -7);
  // A negative size loses its sign and the position stays at 10, 10.
  EXPECT_EQ(rect, VRect(10, 10, 5, 7));
  rect.Inset(3, 3);
  // Twice 3 from a width of 5 gives -1, which is kept, not made positive as in the constructor.
  EXPECT_EQ(rect.GetWidth(), -1);
  EXPECT_TRUE(rect.IsEmpty());
}

TEST(VRectTest, KeepsTheLowBitsForThePlatform) {
  Rect out;
  VRect(40000, 0, 10, 10).ToQDRect(out);
  // The edges of a Rect have 16 bits, so 40000 comes out as -25536.
  EXPECT_EQ(out.left, 40000 - 65536);
}

TEST(VRegionTest, KeepsItsDataNearZero) {
  VRegion region(1000, 2000, 10, 10);
  EXPECT_EQ(region.GetOffsetH(), 1000);
  EXPECT_TRUE(region.Contains({1005, 2005}));
  EXPECT_FALSE(region.Contains({1010, 2005}));
  // Cut to 16 bits this would be 1005 and wrongly inside.
  EXPECT_FALSE(region.Contains({1005 + 65536, 2005}));

  region.SetPosition(100000, 5);
  EXPECT_TRUE(region.Contains({100005, 10}));
  // The rectangle is in outer coordinates and removes columns 100000 to 100004, half of the
  // region.
  region.DiffRect(100000, 0, 5, 100);
  EXPECT_EQ(BoundsOf(region), VRect(100005, 5, 5, 10));
}

TEST(VRegionTest, CombinesInTheOuterFrame) {
  VRegion far(5000, 0, 100, 100);
  far.IntersectRect(10, 10, 5000, 20);
  EXPECT_EQ(far.GetOffsetH(), 5000);
  EXPECT_EQ(BoundsOf(far), VRect(5000, 10, 10, 20));

  VRegion near(0, 0, 200, 200);
  near.IntersectRect(100, 50, 10, 10);
  // The offset moves to the left edge of what is left; above, that edge was at 5000 already.
  EXPECT_EQ(near.GetOffsetH(), 100);
  EXPECT_EQ(BoundsOf(near), VRect(100, 50, 10, 10));
}

TEST(VRegionTest, ScalesWithItsSize) {
  VRegion region(10, 10, 10, 10);
  region.DiffRect(10, 10, 5, 5);
  region.SetSize(20, 20);
  EXPECT_EQ(BoundsOf(region), VRect(10, 10, 20, 20));
  // The hole grows with the region, from 10 to 14 into 10 to 19.
  EXPECT_FALSE(region.Contains({19, 19}));
  EXPECT_TRUE(region.Contains({20, 19}));
}

TEST(VRegionTest, ShapesBecomeRegions) {
  const VRegion round(VOval(100, 100, 20, 20));
  EXPECT_FALSE(round.Contains({101, 101}));
  EXPECT_TRUE(round.Contains({110, 101}));

  VPolygon triangle;
  for (const VPoint& corner : {VPoint(50, 50), VPoint(70, 50), VPoint(50, 70)}) {
    triangle.AddPoint(corner.GetX(), corner.GetY());
  }
  triangle.Close();
  const VRegion half(triangle);
  EXPECT_TRUE(half.Contains({52, 52}));
  // The slanted side holds the points whose coordinates add up to 120; 68 and 68 are beyond it.
  EXPECT_FALSE(half.Contains({68, 68}));
}

TEST(VRegionTest, IsStoredInAbsoluteCoordinates) {
  VRegion region(100, 50, 10, 10);
  region.DiffRect(100, 50, 5, 5);
  const OwnedHandle stored = region.Flatten();
  ASSERT_TRUE(stored);
  EXPECT_EQ(std::string_view(*stored, 4), "Mrgn");

  VRegion copy(1, 1, 1, 1);
  copy.Unflatten(stored.get());
  EXPECT_EQ(BoundsOf(copy), VRect(100, 50, 10, 10));
  EXPECT_FALSE(copy.Contains({101, 51}));

  (*stored)[0] = 'X';
  // With a damaged tag nothing is taken over and the copy keeps its shape.
  copy.Unflatten(stored.get());
  EXPECT_EQ(BoundsOf(copy), VRect(100, 50, 10, 10));
}

TEST(VPolygonTest, StaysWithinItsRecord) {
  VPolygon polygon;
  for (int32_t i = 0; i < 9000; ++i) polygon.AddPoint(i, 1000 - i);
  // Points beyond 8189 are dropped without an error.
  EXPECT_EQ(polygon.GetCount(), 8189);
  polygon.SetEmpty();
  EXPECT_TRUE(polygon.IsEmpty());
  polygon.AddPoint(7, 8);
  polygon.AddPoint(5, 9);
  polygon.Close();
  EXPECT_EQ(polygon.GetCount(), 2);
  EXPECT_EQ(BoundsOf(polygon), VRect(5, 8, 2, 1));
}

TEST(VPolygonTest, TravelsThroughStreams) {
  VPolygon polygon;
  polygon.AddPoint(100000, -5);
  polygon.AddPoint(100010, 20);
  polygon.AddPoint(99990, 7);
  OwnedHandle stored;
  ASSERT_EQ(polygon.SaveToHandle(stored), 0);

  VPolygon copy;
  ASSERT_EQ(copy.LoadFromHandle(stored.get()), 0);
  EXPECT_EQ(copy.GetCount(), 3);
  EXPECT_EQ(BoundsOf(copy), BoundsOf(polygon));

  SetHandleSize(stored.get(), GetHandleSize(stored.get()) - 4);
  EXPECT_NE(copy.LoadFromHandle(stored.get()), 0);
  // A load that fails halfway still changes the polygon: the two whole points stay in it.
  EXPECT_EQ(copy.GetCount(), 2);

  (*stored)[0] = 'X';
  copy.LoadFromHandle(stored.get());
  EXPECT_EQ(copy.GetCount(), 2);
}

}  // namespace
}  // namespace zv
