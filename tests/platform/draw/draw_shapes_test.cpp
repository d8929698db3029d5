/*
 * Checks which pixels lines, shapes, polygons and patterns cover, and what colour each pen mode
 * leaves there. The tests set up the pen on a fresh window, draw, and compare the pixels as text
 * or as 0xRRGGBB values. Several draw in exclusive or, where a pixel covered twice turns back to
 * white, so an empty window proves that two drawings cover the same pixels. Pen state belongs to
 * the port, so a new TestWindow starts with the default pen.
 */
#include "platform/draw/draw_shapes.h"

#include <gtest/gtest.h>

#include <functional>

#include "platform/base/memory.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_test.h"
#include "tests/platform/draw/draw_fixture.h"

namespace zv {
namespace {

constexpr RGBColor kBlack{0, 0, 0}, kWhite{0xFFFF, 0xFFFF, 0xFFFF}, kRed{0xFFFF, 0, 0},
    kYellow{0xFFFF, 0xFFFF, 0};

TEST(DrawLine, PenHangsDownAndRightOfBothEnds) {
  const TestWindow window(14, 22);
  PenSize(4, 4);
  MoveTo(8, 0);
  // The pen's top left corner follows the line, so at column 8 it covers columns 8 to 11, and
  // ending at row 17 it reaches down to 17 + 4 = 21, exclusive.
  LineTo(8, 17);
  const OwnedRegion drawn = MakeRegion();
  DrawTakeDirty(window, drawn.get());
  Rect box;
  EXPECT_EQ(*GetRegionBounds(drawn.get(), &box), (Rect{0, 8, 21, 12}));
  EXPECT_EQ(DrawTestPixel(window, 11, 20), 0u);
  EXPECT_EQ(DrawTestPixel(window, 12, 20), 0xFFFFFFu);
}

TEST(DrawLine, CoversTheSamePixelsInBothDirections) {
  const TestWindow window(20, 20);
  PenMode(kPatXor);
  for (const Point end : {Point{3, 19}, Point{19, 4}, Point{0, 7}, Point{13, 13}, Point{9, 0}}) {
    MoveTo(6, 9);
    LineTo(end.h, end.v);
    // Both calls cover both end pixels, so the way back must round as the way there did, or stray
    // pixels remain.
    LineTo(6, 9);
    EXPECT_EQ(DrawTestText(window).find('#'), std::string::npos) << end.h << ", " << end.v;
  }
}

TEST(DrawLine, SlopesInOneSpanForEachRow) {
  const TestWindow window(10, 5);
  PenSize(2, 1);
  MoveTo(0, 0);
  // Each row begins in the column where the one above ends: 2, 4, 6. The last row stops at 7 + 2 =
  // 9, exclusive.
  LineTo(7, 3);
  EXPECT_EQ(DrawTestText(window),
            "###.......\n"
            "..###.....\n"
            "....###...\n"
            "......###.\n"
            "..........\n");
}

TEST(DrawShape, CurvesFollowTheOvalRule) {
  const TestWindow window(18, 7);
  const Rect oval{0, 0, 7, 8}, round{0, 10, 7, 18};
  FrameOval(&oval);
  PaintRoundRect(&round, 4, 4);
  EXPECT_EQ(DrawTestText(window),
            "..####.....######.\n"
            ".#....#...########\n"
            "#......#..########\n"
            "#......#..########\n"
            "#......#..########\n"
            ".#....#...########\n"
            "..####.....######.\n");
}

TEST(DrawShape, WedgesShareNoPixelAndFillTheOval) {
  const TestWindow window(41, 30);
  const Rect box{0, 0, 30, 41};
  PenMode(kPatXor);
  PaintOval(&box);
  // The extents add up to 360 and each wedge starts where the one before ended. Over the black
  // oval, a pixel in two wedges or in none would stay black.
  for (const auto& [start, extent] : {std::pair{0, 50}, {50, 130}, {180, 1}, {181, 179}})
    PaintArc(&box, start, extent);
  EXPECT_EQ(DrawTestText(window).find('#'), std::string::npos);
  // A negative extent sweeps back, here from 45 to 0 degrees. Zero points up and angles run
  // clockwise, so the wedge lies to the right of the centre and ends before (38, 13).
  PaintArc(&box, 45, -45);
  EXPECT_EQ(DrawTestPixel(window, 22, 3), 0u);
  EXPECT_EQ(DrawTestPixel(window, 18, 3), 0xFFFFFFu);
  EXPECT_EQ(DrawTestPixel(window, 38, 13), 0xFFFFFFu);
}

TEST(DrawShape, FramesLieInsideWithThePenInside) {
  const TestWindow window(9, 6);
  const Rect box{0, 0, 6, 9};
  PenSize(2, 1);
  FrameRect(&box);
  EXPECT_EQ(DrawTestText(window),
            "#########\n"
            "##.....##\n"
            "##.....##\n"
            "##.....##\n"
            "##.....##\n"
            "#########\n");
  PenSize(0, 5);
  const std::string before = DrawTestText(window);
  FrameOval(&box);
  EXPECT_EQ(DrawTestText(window), before);
}

// As drawn through a clip: a picture may hold thousands that reach far beyond it.
TEST(DrawShape, ThePartsThatShowAreThoseOfTheWhole) {
  // An area limited to this rectangle may leave out what lies beyond it, so both forms are cut to
  // it before they are compared. The second box passes it by one row at the bottom and by a few
  // columns on both sides, which tests the limits closely.
  const Rect within{-100, 40, 130, 90};
  const auto cut = [&](OwnedRegion area) {
    SectRgn(area.get(), MakeRegion(within).get(), area.get());
    return area;
  };
  for (const Rect& box : {Rect{-16000, -16000, 16000, 16000}, Rect{100, 30, 131, 92}}) {
    for (const DrawShape::Kind kind : {DrawShape::oval, DrawShape::roundRect, DrawShape::arc}) {
      DrawShape shape{};
      shape.kind = kind;
      shape.box = box;
      shape.ovalWidth = shape.ovalHeight = 21;
      shape.start = 45;
      shape.extent = 200;
      const Point pen{3, 2};
      EXPECT_TRUE(EqualRgn(cut(ShapeArea(shape, within)).get(), cut(ShapeArea(shape)).get()));
      EXPECT_TRUE(
          EqualRgn(cut(FrameArea(shape, pen, within)).get(), cut(FrameArea(shape, pen)).get()));
      if (kind == DrawShape::roundRect) continue;
      Rect made;
      const OwnedRegion area = ShapeArea(shape, within);
      EXPECT_LE(GetRegionBounds(area.get(), &made)->bottom, within.bottom) << "no work beside it";
    }
  }
}

// Records four sides of a five-pointed star and leaves the fifth, from column 2, row 10 back to
// the start, undrawn. The caller disposes of the result with KillPoly.
PolyHandle Star() {
  const PolyHandle star = OpenPoly();
  MoveTo(5, 0);
  for (const Point p : {Point{10, 8}, Point{4, 0}, Point{4, 10}, Point{10, 2}}) LineTo(p.h, p.v);
  ClosePoly();
  return star;
}

TEST(DrawPolygon, FillsOddPartsAndClosesItself) {
  const TestWindow window(11, 11);
  const PolyHandle star = Star();
  EXPECT_EQ(DrawTestText(window).find('#'), std::string::npos);
  // A header of 10 bytes and five points of 4 bytes; closing the polygon adds no point.
  EXPECT_EQ((*star)->size, 10 + 5 * 4);
  EXPECT_EQ((*star)->box, (Rect{0, 0, 10, 10}));
  PaintPoly(star);
  EXPECT_EQ(DrawTestPixel(window, 5, 2), 0u);
  EXPECT_EQ(DrawTestPixel(window, 5, 5), 0xFFFFFFu);  // the middle is surrounded twice
  EXPECT_EQ(DrawTestPixel(window, 3, 8), 0u);         // beside the side that was not drawn

  OffsetPoly(star, 10, 0);
  const Rect from{0, 10, 10, 20}, to{0, 0, 20, 5};
  // Rows double and columns halve: the first point, 5 columns into the source, lands at 2.5,
  // rounded to 3.
  MapPoly(star, &from, &to);
  EXPECT_EQ((*star)->box, to);
  EXPECT_EQ((*star)->points[0], (Point{0, 3}));
  KillPoly(star);
}

TEST(DrawPolygon, FramesAreItsLinesHoweverFarTheyReach) {
  constexpr int kPoints = 8000;
  const auto draw = [] {
    MoveTo(3, -16000);
    // Jumps between two far rows while the columns run from -9 to 30, so each line crosses the
    // window steeply. With a pen 2 wide, columns from 32 on stay white, which the last check uses
    // to rule out an all-black window.
    for (int i = 1; i < kPoints; ++i)
      LineTo(static_cast<int16_t>(i % 40 - 9), static_cast<int16_t>(i % 2 ? 16000 : -16000));
  };
  std::string lines;
  for (const bool asPolygon : {false, true}) {
    const TestWindow window(40, 12);
    PenSize(2, 3);
    // An open polygon records the lines without drawing them, so what the second pass shows comes
    // from FramePoly alone and can be compared with the first pass.
    const PolyHandle polygon = asPolygon ? OpenPoly() : nullptr;
    draw();
    if (polygon) {
      ClosePoly();
      FramePoly(polygon);
      KillPoly(polygon);
      EXPECT_EQ(DrawTestText(window), lines);
    }
    lines = DrawTestText(window);
  }
  EXPECT_NE(lines.find('.'), std::string::npos);
}

TEST(DrawPattern, StaysAnchoredWhereverItIsPainted) {
  const TestWindow window(9, 4);
  Pattern gray;
  const Rect left{0, 0, 4, 4}, right{1, 5, 4, 9};
  FillRect(&left, GetQDGlobalsGray(&gray));
  // In both rectangles a pixel is black where row plus column, counted from the window's corner,
  // is even: row 1, column 5 gives 6.
  FillRect(&right, &gray);
  EXPECT_EQ(DrawTestText(window),
            "#.#......\n"
            ".#.#.#.#.\n"
            "#.#...#.#\n"
            ".#.#.#.#.\n");
}

// Each mode over black and over white: where the pattern is set, where it is clear.
TEST(DrawMode, FollowsTheTableOfModes) {
  // Index 0 holds the colour where the pattern bit is set, index 1 where it is clear.
  struct Case {
    int mode;
    RGBColor fore, back;
    uint32_t onWhite[2], onBlack[2];
  };
  constexpr uint32_t white = 0xFFFFFF, black = 0, red = 0xFF0000, yellow = 0xFFFF00;
  // The exclusive-or modes ignore the port's colours and invert. kAddMax and kAddMin take the
  // larger or smaller value in each channel, so red over black gives red or black. kBlend
  // averages: 0xFF and 0 give 0x7F. The unknown mode 99 acts like kPatCopy.
  const Case cases[] = {
      {kPatCopy, kBlack, kWhite, {black, white}, {black, white}},
      {kPatOr, kBlack, kWhite, {black, white}, {black, black}},
      {kPatXor, kBlack, kWhite, {black, white}, {white, black}},
      {kPatBic, kBlack, kWhite, {white, white}, {white, black}},
      {kNotPatCopy, kBlack, kWhite, {white, black}, {white, black}},
      {kNotPatOr, kBlack, kWhite, {white, black}, {black, black}},
      {kNotPatXor, kBlack, kWhite, {white, black}, {black, white}},
      {kNotPatBic, kBlack, kWhite, {white, white}, {black, white}},
      {kPatCopy, kRed, kYellow, {red, yellow}, {red, yellow}},
      {kPatOr, kRed, kYellow, {red, white}, {red, black}},
      {kPatXor, kRed, kYellow, {black, white}, {white, black}},
      {kPatBic, kRed, kYellow, {yellow, white}, {yellow, black}},
      {kSrcOr, kRed, kYellow, {red, white}, {red, black}},  // pens take either form
      {kTransparent, kRed, kYellow, {red, white}, {red, black}},
      {kAddMax, kRed, kYellow, {white, white}, {red, yellow}},
      {kAddMin, kRed, kYellow, {red, yellow}, {black, black}},
      {kBlend, kRed, kYellow, {0xFF7F7F, 0xFFFF7F}, {0x7F0000, 0x7F7F00}},
      {kModeNothing, kRed, kYellow, {white, white}, {black, black}},
      {99, kRed, kYellow, {red, yellow}, {red, yellow}},
  };
  // Sets columns 0 to 3 and clears 4 to 7, so columns 0 and 7 sample both cases.
  constexpr Pattern leftHalf{{0xF0, 0xF0, 0xF0, 0xF0, 0xF0, 0xF0, 0xF0, 0xF0}};
  const Rect all{0, 0, 2, 8}, lower{1, 0, 2, 8};
  for (const Case& c : cases) {
    const TestWindow window(8, 2);
    // Must come before the colours and mode change: it makes row 1 black while row 0 stays white.
    PaintRect(&lower);
    RGBForeColor(&c.fore);
    RGBBackColor(&c.back);
    PenPat(&leftHalf);
    PenMode(c.mode);
    PaintRect(&all);
    const auto message = ::testing::Message() << "mode " << c.mode << " red " << c.fore.red;
    EXPECT_EQ(DrawTestPixel(window, 0, 0), c.onWhite[0]) << message;
    EXPECT_EQ(DrawTestPixel(window, 7, 0), c.onWhite[1]) << message;
    EXPECT_EQ(DrawTestPixel(window, 0, 1), c.onBlack[0]) << message;
    EXPECT_EQ(DrawTestPixel(window, 7, 1), c.onBlack[1]) << message;
  }
}

TEST(DrawMode, HighlightExchangesTwoColoursOnce) {
  const TestWindow window(3, 1);
  RGBColor colour;
  GetPortHiliteColor(window, &colour);
  const uint32_t highlight = (colour.red >> 8) << 16 | (colour.green >> 8) << 8 | colour.blue >> 8;
  const Rect all{0, 0, 1, 3}, dot{0, 1, 1, 2};
  PaintRect(&dot);
  // With the bit cleared, the next InvertRect swaps white and the highlight colour and leaves
  // black alone. That call uses the request up, so later ones invert plainly until the bit is
  // cleared again.
  LMSetHiliteMode(LMGetHiliteMode() & ~kHiliteModeBit);
  InvertRect(&all);
  EXPECT_EQ(DrawTestPixel(window, 0, 0), highlight);
  EXPECT_EQ(DrawTestPixel(window, 1, 0), 0u);
  InvertRect(&all);  // plain again
  EXPECT_EQ(DrawTestPixel(window, 0, 0), ~highlight & 0xFFFFFF);
  InvertRect(&all);
  LMSetHiliteMode(LMGetHiliteMode() & ~kHiliteModeBit);
  InvertRect(&all);
  EXPECT_EQ(DrawTestText(window), ".#.\n");
}

// Points the window at pixels of another depth, as offscreen drawing does.
class OtherDepth : public ::testing::TestWithParam<int> {};

TEST_P(OtherDepth, DrawsLikeDeepPixelsAndLeavesOthersAlone) {
  const TestWindow window(16, 4);
  PixMap& map = **GetPortPixMap(window);
  // map refers to the port's own record, so its old contents are kept here and put back at the
  // end. Otherwise the window, which outlives pixels, would be left pointing at freed memory.
  const PixMap own = map;
  std::vector<char> pixels(16 * 4 * 2, 0);
  map.baseAddr = pixels.data();
  map.pixelSize = static_cast<int16_t>(GetParam());
  // 16 pixels of n bits take 16 * n / 8 = 2 * n bytes a row, at most 32, which is what the buffer
  // provides.
  map.rowBytes = static_cast<int16_t>(kPixMapFlag | GetParam() * 2);

  const Rect all{0, 0, 4, 16}, part{1, 3, 3, 9};
  EraseRect(&all);
  PaintRect(&part);
  PenMode(kPatXor);
  MoveTo(0, 1);
  LineTo(15, 1);
  EXPECT_EQ(DrawTestText(window),
            "................\n"
            "###......#######\n"
            "...######.......\n"
            "................\n");
  map = own;
}
INSTANTIATE_TEST_SUITE_P(Depths, OtherDepth, ::testing::Values(1, 2, 4, 8, 16));

}  // namespace
}  // namespace zv
