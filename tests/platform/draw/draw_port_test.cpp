/*
 * Checks how a port stands between drawing calls and pixels: origin, clip, visibility, pen,
 * replaced procedures, and the overlay that takes exclusive-or drawing outside a window. Building
 * a TestWindow also makes it current, so the calls after it draw there. Results are read back as
 * text, one character for each pixel, # for black and . for white. Rects list top, left, bottom,
 * right and Points put the vertical value first, whereas MoveTo, LineTo and SetOrigin start with
 * the horizontal one.
 */
#include "platform/draw/draw_port.h"

#include <cairo.h>
#include <gtest/gtest.h>

#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "tests/platform/draw/draw_fixture.h"

namespace zv {
namespace {

Rect Bounds(RgnHandle region) {
  Rect box;
  return *GetRegionBounds(region, &box);
}

TEST(DrawPort, WithoutACurrentPortDrawingDoesNothing) {
  const CGrafPtr port = CreateNewPort();
  SetPort(port);
  DisposePort(port);
  EXPECT_FALSE(IsValidPort(port));
  CGrafPtr current = port;
  GetPort(&current);
  EXPECT_EQ(current, nullptr);

  const Rect box{0, 0, 10, 10};
  PenNormal();
  PaintRect(&box);
  InvertRect(&box);
  EXPECT_EQ(DrawOverlay(), nullptr);
}

TEST(DrawPort, OriginRenamesPixelsButNotClipAndPen) {
  const TestWindow window(6, 3);
  DrawSetPortGlobal(window, {200, 100});
  const Rect clip{0, 0, 3, 4}, all{-10, -10, 30, 30};
  ClipRect(&clip);
  MoveTo(1, 1);
  // The window's top left pixel is now column 2, row 1. The clip keeps its numbers, so just its
  // columns 2 to 3 and rows 1 to 2 still fall on the window. The pen's global place becomes row
  // 200 + 1 - 1 = 200, column 100 + 1 - 2 = 99.
  SetOrigin(2, 1);

  Point p;
  GetPen(&p);
  EXPECT_EQ(p, (Point{1, 1}));
  LocalToGlobal(&p);
  EXPECT_EQ(p, (Point{200, 99}));
  GlobalToLocal(&p);
  EXPECT_EQ(p, (Point{1, 1}));

  PaintRect(&all);
  EXPECT_EQ(DrawTestText(window),
            "##....\n"
            "##....\n"
            "......\n");
  const OwnedRegion dirty = MakeRegion();
  // Taking the dirty region also clears it; it counts from the window's corner, not the origin.
  DrawTakeDirty(window, dirty.get());
  EXPECT_EQ(Bounds(dirty.get()), (Rect{0, 0, 2, 2}));
  DrawTakeDirty(window, dirty.get());
  EXPECT_TRUE(EmptyRgn(dirty.get()));
}

TEST(DrawPort, HiddenWindowsAndHiddenPensDrawNothing) {
  const TestWindow window(4, 1);
  const Rect all{0, 0, 1, 4};
  DrawSetPortVisible(window, MakeRegion().get());
  PaintRect(&all);
  DrawSetPortVisible(window, nullptr);
  HidePen();
  MoveTo(0, 0);
  // A hidden pen still moves, so the later Line starts at column 2.
  LineTo(2, 0);
  ShowPen();
  EXPECT_EQ(DrawTestText(window), "....\n");
  Line(1, 0);
  EXPECT_EQ(DrawTestText(window), "..##\n");
}

TEST(DrawPort, ResizedWindowsKeepWhatBothSizesShare) {
  const TestWindow window(3, 2);
  const Rect all{0, 0, 2, 3};
  PaintRect(&all);
  // Shrinking to one row loses row 1; growing again brings it back white.
  ASSERT_TRUE(DrawResizeWindowPort(window, 5, 1));
  ASSERT_TRUE(DrawResizeWindowPort(window, 4, 2));
  EXPECT_EQ(DrawTestText(window), "###.\n....\n");
}

int rectCalls = 0;

TEST(DrawPort, OwnProceduresReplaceTheStandardOnes) {
  const TestWindow window(2, 1);
  const Rect all{0, 0, 1, 2};
  CQDProcs procs{};
  procs.rect = [](GrafVerb verb, const Rect*) { rectCalls += verb == kVerbErase; };
  SetPortGrafProcs(window, &procs);
  PaintRect(&all);
  EraseRect(&all);
  EXPECT_EQ(rectCalls, 1);
  EXPECT_EQ(DrawTestText(window), "..\n");
  PaintOval(&all);
  EXPECT_EQ(DrawTestText(window), "##\n");
  // procs is destroyed before window, so the port must let go of it first.
  SetPortGrafProcs(window, nullptr);
}

TEST(DrawFeedback, TogglesTheOverlayAndLeavesWithItsPort) {
  const Rect screen{0, 0, 50, 100}, box{10, 10, 20, 20};
  DrawSetScreens({&screen, 1});
  const CGrafPtr port = CreateNewPort();
  SetPort(port);
  PaintRect(&box);
  EXPECT_EQ(DrawOverlay(), nullptr) << "only exclusive or shows";

  PenMode(kPatXor);
  PaintRect(&box);
  ASSERT_NE(DrawOverlay(), nullptr);
  // One bit for each pixel, leftmost highest: byte 1 holds columns 8 to 15, and the box starts at
  // 10, giving 00111111.
  EXPECT_EQ(DrawOverlay()->baseAddr[10 * RowBytesOf(*DrawOverlay()) + 1], 0x3F);
  const OwnedRegion dirty = MakeRegion();
  DrawTakeOverlayDirty(dirty.get());
  EXPECT_EQ(Bounds(dirty.get()), box);
  PaintRect(&box);
  EXPECT_EQ(DrawOverlay(), nullptr);

  MoveTo(0, 0);
  LineTo(90, 40);
  EXPECT_NE(DrawOverlay(), nullptr);
  DisposePort(port);
  EXPECT_EQ(DrawOverlay(), nullptr);
}

TEST(DrawCairo, KeepsToClipAndLocalCoordinates) {
  const TestWindow window(5, 3);
  const Rect clip{1, 11, 3, 14}, box{0, 10, 3, 15};
  SetOrigin(10, 0);
  ClipRect(&clip);
  DrawWithCairo(window, box, [](cairo_t* cairo) {
    cairo_set_source_rgb(cairo, 0, 0, 0);
    // Columns 10 to 12, cut by the clip, leave 11 and 12, which are window columns 1 and 2.
    cairo_rectangle(cairo, 10, 0, 3, 3);
    cairo_fill(cairo);
  });
  EXPECT_EQ(DrawTestText(window), ".....\n.##..\n.##..\n");
}

TEST(DrawMask, SmoothsOnlyWhereColoursMayMix) {
  const uint8_t coverage[] = {0, 100, 200, 255};
  const GlyphMask mask{coverage, 4, 4, 1, 8};
  const TestWindow window(4, 3);
  const Rect lowest{2, 0, 3, 4};
  // Coverage 100 of black over white gives 255 - 100 = 155, or 0x9B. The other two modes do not
  // mix: 100 counts as clear, 200 as set.
  DrawMask(window, mask, {0, 0}, kSrcOr);
  EXPECT_EQ(DrawTestPixel(window, 1, 0), 0x9B9B9Bu);
  DrawMask(window, mask, {1, 0}, kSrcXor);
  InvertRect(&lowest);
  DrawMask(window, mask, {2, 0}, kSrcBic);
  EXPECT_EQ(DrawTestText(window), ".ab#\n..##\n##..\n");
}

}  // namespace
}  // namespace zv
