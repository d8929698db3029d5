/*
 * Checks drawing with soft edges, which lasts as long as an StSmoothShapes object lives, and
 * turned texts. The same shapes are drawn directly, through a recorded picture and on a page, and
 * the results are compared by hash, text or grey level. Building a TestWorld makes it current, so
 * where two exist SetGWorld has to choose. ExactPoint takes fractional coordinates with the
 * horizontal value first, unlike Point.
 */
#include "platform/draw/draw_smooth.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "tests/platform/draw/draw_world.h"

namespace zv {
namespace {

constexpr Rect kSheet{0, 0, 40, 60};

// The drawings are black on white, so one channel is enough: 0 is black and 255 white.
int GreyAt(CGrafPtr port, int h, int v) {
  return static_cast<int>(DrawTestPixel(port, h, v) & 0xFF);
}

void DrawShapes() {
  const Rect box{4, 4, 12, 20}, oval{14, 4, 36, 30};
  const ExactPoint zigzag[] = {{32.5, 5.25}, {40.75, 30.5}, {50, 6}};
  const ExactPoint face[] = {{35, 20}, {55, 22}, {52, 36}, {33, 33}};
  const StSmoothShapes smooth;
  PaintRect(&box);
  Pattern black;
  FillExactPoly(face, *GetQDGlobalsBlack(&black));
  SetExactPen(0.25);
  FrameOval(&oval);
  MoveTo(2, 38);
  LineTo(50, 38);
  SetExactPen(1.5);
  FrameExactPoly(zigzag);
}

TEST(DrawSmooth, OnlySlopedAndThinLinesAreSoft) {
  const TestWorld world(32, kSheet);
  MoveTo(0, 0);
  LineTo(20, 7);
  const std::string hard = DrawTestText(world);
  EraseRect(&kSheet);
  {
    const StSmoothShapes smooth;
    MoveTo(5, 30);
    LineTo(25, 30);
    EXPECT_EQ(GreyAt(world, 5, 30), 0);
    EXPECT_EQ(GreyAt(world, 25, 30), 0);
    EXPECT_EQ(GreyAt(world, 10, 29), 255);
    SetExactPen(0.25);
    MoveTo(5, 20);
    LineTo(25, 20);
    // A quarter of the row is covered: 255 * (1 - 0.25) = 191. The row below stays white, so the
    // line is not spread over two.
    EXPECT_NEAR(GreyAt(world, 15, 20), 191, 2);
    EXPECT_EQ(GreyAt(world, 15, 21), 255);
    SetExactPen(1);
    MoveTo(0, 0);
    LineTo(20, 7);
    EXPECT_NE(DrawTestText(world), hard);
  }
  EraseRect(&kSheet);
  MoveTo(0, 0);
  LineTo(20, 7);
  EXPECT_EQ(DrawTestText(world), hard);
}

TEST(DrawSmooth, NeighboursLeaveNoSeam) {
  const TestWorld world(32, kSheet);
  const ExactPoint left[] = {{5, 5}, {20.5, 5}, {28.5, 30}, {5, 30}};
  const ExactPoint right[] = {{20.5, 5}, {50, 5}, {50, 30}, {28.5, 30}};
  Pattern black;
  GetQDGlobalsBlack(&black);
  const StSmoothShapes smooth;
  FillExactPoly(left, black);
  FillExactPoly(right, black);
  // The shared side runs through pixels that both areas cover in part. Blending two halves
  // independently would leave 255 / 4 = 64 there, far above the 8 allowed.
  for (int h = 5; h <= 50; ++h) EXPECT_LE(GreyAt(world, h, 17), 8) << h;
  EXPECT_EQ(GreyAt(world, 51, 17), 255);
}

// As charts of long series have them: 20,000 values between the rows 10 and 20.
TEST(DrawSmooth, AreasOfManyCornersAreWhole) {
  std::vector<ExactPoint> along, down;
  for (int i = 0; i < 20000; ++i) {
    along.push_back({i * 0.0025 + 5, 10.0 + i % 11});
    // The same outline turned on its side, with 5 to 55 scaled by 0.6 to rows 3 to 33, where the
    // closing corners join on.
    down.push_back({along.back().v, along.back().h * 0.6});
  }
  along.insert(along.end(), {{55, 35}, {5, 35}});
  down.insert(down.end(), {{50, 33}, {50, 3}});
  Pattern black;
  GetQDGlobalsBlack(&black);
  for (const auto& [area, inside] : {std::pair(along, Point{30, 53}), {down, Point{31, 45}}}) {
    const TestWorld world(32, kSheet);
    const StSmoothShapes smooth;
    FillExactPoly(area, black);
    EXPECT_EQ(GreyAt(world, inside.h, inside.v), 0);
    EXPECT_EQ(GreyAt(world, 7, 5), 255) << "outside of both";
  }
}

TEST(DrawSmooth, PicturesRememberIt) {
  const TestWorld world(32, kSheet), other(32, kSheet);
  SetGWorld(world, nullptr);
  DrawShapes();
  const PicHandle picture = OpenPicture(&kSheet);
  DrawShapes();
  ClosePicture();
  SetGWorld(other, nullptr);
  DrawPicture(picture, &kSheet);
  // world is hashed after the recording, so a match also needs the recording to have left it
  // untouched: soft edges drawn twice come out darker.
  EXPECT_EQ(DrawTestHash(other, kSheet), DrawTestHash(world, kSheet));
  // Twice as large, thin lines are as thin as before.
  const TestWorld large(32, {0, 0, 80, 120});
  DrawPicture(picture, &large.Bounds());
  // Row 38 doubles to 76. A pen of 0.25 leaves 255 / 4 = 64 of ink, summed over the two rows it
  // may fall on; one scaled with the picture would leave 128.
  EXPECT_NEAR(GreyAt(large, 60, 76) + GreyAt(large, 60, 77), 510 - 64, 8);
  KillPicture(picture);
}

TEST(DrawSmooth, PagesShowTheSame) {
  const TestWorld world(32, kSheet);
  DrawShapes();
  const DrawTestPage page(kSheet);
  SetPort(page.Port());
  DrawShapes();
  // Counts pixels more than 24 levels apart; 12 of the 40 * 60 = 2400 may be.
  int differing = 0;
  for (int v = 0; v < kSheet.bottom; ++v)
    for (int h = 0; h < kSheet.right; ++h)
      differing += std::abs(GreyAt(page.Port(), h, v) - GreyAt(world, h, v)) > 24;
  EXPECT_LE(differing, 12);
}

// --- Turned texts ---

constexpr Rect kTextSheet{0, 0, 80, 80};

void DrawWord(TextTurn turn) {
  TextFont(1);
  TextSize(12);
  DrawTurnedText("Item", turn, {40, 40});
}

// How much ink lies in the upper half.
int InkAbove(TextTurn turn, const char* text) {
  const TestWorld world(32, kTextSheet);
  TextFont(1);
  TextSize(12);
  DrawTurnedText(text, turn, {40, 40});
  int above = 0, below = 0;
  for (int v = 0; v < 80; ++v)
    for (int h = 0; h < 80; ++h) (v < 40 ? above : below) += 255 - GreyAt(world, h, v);
  EXPECT_GT(above + below, 2000);
  return above * 100 / (above + below);
}

TEST(TurnedText, ReadsUpwardOrDownward) {
  // The heavy letters begin the text and the light dots end it, so reading upward puts most ink in
  // the lower half and reading downward in the upper.
  EXPECT_LT(InkAbove(TextTurn::kCounterClockwise, "MMM..."), 40);
  EXPECT_GT(InkAbove(TextTurn::kClockwise, "MMM..."), 55);
}

// However thick those before them were.
TEST(DrawSmooth, ThinLinesOfEnlargedPicturesStayThin) {
  constexpr Rect kLarger{0, 0, 60, 90};
  const TestWorld world(32, kLarger);
  const ExactPoint line[] = {{4, 30}, {50, 34}};
  const auto shown = [&](double before) {
    const PicHandle picture = OpenPicture(&kSheet);
    {
      const StSmoothShapes smooth;
      SetExactPen(before);
      // Enlarged 1.5 times, this line runs from row 15 to 18, and even a pen of 4 stays above row
      // 30, where the hash begins. The hash thus sees just the second line, at rows 45 to 51.
      MoveTo(4, 10);
      LineTo(50, 12);
      SetExactPen(0.5);
      FrameExactPoly(line);
    }
    ClosePicture();
    EraseRect(&kLarger);
    DrawPicture(picture, &kLarger);
    KillPicture(picture);
    return DrawTestHash(world, {30, 0, 60, 90});
  };
  EXPECT_EQ(shown(0.5), shown(4));
}

TEST(TurnedText, PicturesKeepItAsText) {
  const TestWorld world(32, kTextSheet);
  DrawWord(TextTurn::kCounterClockwise);
  const uint64_t drawn = DrawTestHash(world, kTextSheet);
  const PicHandle picture = OpenPicture(&kTextSheet);
  DrawWord(TextTurn::kCounterClockwise);
  ClosePicture();
  // Equal pixels could also come from a stored image, so the listing must contain the word itself.
  const std::string operations = DrawTestListPicture(picture);
  EXPECT_NE(operations.find("Item"), std::string::npos) << operations;
  EraseRect(&kTextSheet);
  DrawPicture(picture, &kTextSheet);
  EXPECT_EQ(DrawTestHash(world, kTextSheet), drawn);
  KillPicture(picture);
}

}  // namespace
}  // namespace zv
