/*
 * Checks that a window can show finer pixels than its pixel map holds while the map itself stays
 * the same. At fineness 2 a point has 2 x 2 shown pixels, which ShownBy reads and PointsWithSteps
 * compares. The first test runs the table of drawings at both scales; the others draw a word in a
 * FineWindow and then invert, scroll, overwrite, resize or shift it. Each test sets the fineness
 * before it draws.
 */
#include "platform/draw/fine_pixels.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_smooth.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "tests/platform/draw/draw_fixture.h"

namespace zv {
namespace {

constexpr int kWidth = 120, kHeight = 60;
constexpr Rect kAll{0, 0, kHeight, kWidth};

// Draws into the current port. The first byte, 8, is the length of the Pascal string.
void DrawWord() {
  MoveTo(10, 30);
  TextSize(13);
  DrawString(reinterpret_cast<ConstStr255Param>("\x08Wavelets"));
}

// Lists the pixels row by row from the top. The mask keeps bits that aren't part of the colour out
// of the comparisons.
std::vector<uint32_t> PixelsOf(const PixMap& map) {
  const DeepPixels pixels(map, map.bounds, DeepPixels::kRead);
  std::vector<uint32_t> all;
  for (int v = map.bounds.top; v < map.bounds.bottom; ++v)
    for (int h = map.bounds.left; h < map.bounds.right; ++h)
      all.push_back(*pixels.At(h, v) & kPixelMask);
  return all;
}

std::vector<uint32_t> ShownBy(CGrafPtr port) { return PixelsOf(DrawShownPixels(port, kAll)); }

// The points whose pixels on a screen of two for each aren't alike.
int PointsWithSteps(CGrafPtr port) {
  const std::vector<uint32_t> shown = ShownBy(port);
  EXPECT_EQ(shown.size(), size_t{4} * kWidth * kHeight);
  int count = 0;
  for (int v = 0; v < kHeight; ++v)
    for (int h = 0; h < kWidth; ++h) {
      // A shown row has 2 * kWidth pixels and a point covers two rows, hence 4 * v * kWidth. For h
      // = 3, v = 1 that is 480 + 6 = 486, the pixel in column 6 of row 2; the one below it is 240
      // further on.
      const uint32_t* first = &shown[size_t{4} * v * kWidth + 2 * h];
      const uint32_t* below = first + 2 * kWidth;
      count += first[1] != *first || below[0] != *first || below[1] != *first;
    }
  return count;
}

struct Drawing {
  const char* name;
  bool hasSteps;  // finer ones than points
  std::function<void()> draw;
};

const Drawing kDrawings[] = {
    {"text", true, DrawWord},
    {"outlined text", true,
     [] {
       TextFace(kFaceOutline);
       DrawWord();
     }},
    {"turned text", true,
     [] {
       DrawTurnedText("Wavelets", TextTurn::kClockwise, {60, 30});
     }},
    {"oval", true, [] { FrameOval(&kAll); }},
    {"sloped line", true,
     [] {
       MoveTo(10, 10);
       LineTo(70, 40);
     }},
    {"smooth line", true,
     [] {
       // Needs a name: an unnamed object would be gone before the line is drawn.
       const StSmoothShapes smooth;
       MoveTo(10, 10);
       LineTo(70, 40);
     }},
    {"smooth polygon", true,
     [] {
       const StSmoothShapes smooth;
       FillExactPoly(std::vector<ExactPoint>{{10, 10}, {70, 20}, {30, 50}}, {{1, 2, 4, 8}});
     }},
    {"world", true,
     [] {
       // Must be fetched before StPort makes the world current. The inner block ends that again
       // before the copy, which has to carry the finer pixels along with the map.
       const CGrafPtr port = DrawCurrentPort();
       const OwnedWorld world = MakeWorld(kAll);
       {
         const StPort inWorld(world.get());
         DrawWord();
       }
       CopyBits(GetPortBitMapForCopyBits(world.get()), GetPortBitMapForCopyBits(port), &kAll, &kAll,
                kSrcCopy, nullptr);
     }},
    {"rectangle", false, [] { FrameRect(&kAll); }},
    {"upright line", false,
     [] {
       MoveTo(10, 10);
       LineTo(10, 40);
     }},
    {"pattern", false,
     [] {
       // Neighbouring points differ here, but the four pixels of one point are alike, so this
       // doesn't count as steps.
       const Pattern grey{{0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55}};
       FillRect(&kAll, &grey);
     }},
};

TEST(FinePixels, ShapesHaveFinerStepsAndTheMapStaysAsItIs) {
  for (const Drawing& drawing : kDrawings) {
    std::string plain;
    // Scale 1 has to come first, as it fills in the text that the map at scale 2 must equal.
    for (const int scale : {1, 2}) {
      DrawSetFineness(scale);
      const TestWindow window(kWidth, kHeight);
      drawing.draw();
      if (scale == 1) {
        plain = DrawTestText(window);
      } else {
        EXPECT_EQ(DrawTestText(window), plain) << drawing.name;
        EXPECT_EQ(PointsWithSteps(window) > 0, drawing.hasSteps) << drawing.name;
      }
    }
  }
}

class FineWindow : public testing::Test {
 protected:
  void SetUp() override { DrawSetFineness(2); }
  // Made before SetUp runs, so in these tests the fineness is set after the window exists.
  TestWindow fWindow{kWidth, kHeight};
};

TEST_F(FineWindow, InvertingTwiceBringsAllPixelsBack) {
  DrawWord();
  const std::vector<uint32_t> before = ShownBy(fWindow);
  for (int i = 0; i < 2; ++i) {
    // Unchanged at the start of the first round. At the start of the second, the rectangle and the
    // oval have been inverted once and must show.
    EXPECT_EQ(ShownBy(fWindow) == before, i == 0);
    const Rect part{10, 15, 40, 50};
    InvertRect(&part);
    PenMode(kPatXor);
    FrameOval(&kAll);
  }
  EXPECT_EQ(ShownBy(fWindow), before);
}

TEST_F(FineWindow, ScrollingTakesThemAlong) {
  DrawWord();
  const int steps = PointsWithSteps(fWindow);
  const OwnedRegion uncovered = MakeRegion();
  // Moves the word 7 to the right and 3 up. It stays wholly inside the window, so the number of
  // points with steps can't change.
  ScrollRect(&kAll, 7, -3, uncovered.get());
  EXPECT_EQ(PointsWithSteps(fWindow), steps);
  const BitMap* map = GetPortBitMapForCopyBits(fWindow);
  Rect back = kAll;
  OffsetRect(&back, -7, 3);
  // Source and destination overlap in the same map. The copy undoes the scroll, and the result
  // must match a word drawn afresh, pixel for pixel.
  CopyBits(map, map, &kAll, &back, kSrcCopy, nullptr);
  const std::vector<uint32_t> moved = ShownBy(fWindow);
  EraseRect(&kAll);
  DrawWord();
  EXPECT_EQ(moved, ShownBy(fWindow));
}

TEST_F(FineWindow, WhatOthersWriteIntoTheMapShows) {
  DrawWord();
  const int steps = PointsWithSteps(fWindow);
  PixMap& map = **GetPortPixMap(fWindow);
  for (int h = 0; h < 30; ++h)
    for (int v = 0; v < kHeight; ++v)
      reinterpret_cast<uint32_t*>(map.baseAddr)[v * kWidth + h] = 0x123456;
  const std::vector<uint32_t> shown = ShownBy(fWindow);
  // 30 columns of 60 points with 4 pixels each make 7200. The word starts at column 10, so its
  // beginning is overwritten and its end keeps the finer pixels.
  EXPECT_EQ(std::ranges::count(shown, 0x123456u), 4 * 30 * kHeight);
  EXPECT_LT(PointsWithSteps(fWindow), steps);
  EXPECT_GT(PointsWithSteps(fWindow), 0) << "the rest of the word";
}

TEST_F(FineWindow, KeepsThemWithAnotherSize) {
  DrawWord();
  const int steps = PointsWithSteps(fWindow);
  ASSERT_TRUE(DrawResizeWindowPort(fWindow, kWidth + 30, kHeight + 30));
  ASSERT_TRUE(DrawResizeWindowPort(fWindow, kWidth, kHeight));
  EXPECT_EQ(PointsWithSteps(fWindow), steps);
}

TEST_F(FineWindow, OriginAndClipMoveThemToo) {
  DrawWord();
  const std::vector<uint32_t> usual = ShownBy(fWindow);
  EraseRect(&kAll);
  SetOrigin(-1000, 20000);
  // The window's corner is now at h -1000, v 20000, so the pen position (10, 30) becomes (-990,
  // 20030). The two clips meet 30 points from the left edge, inside the word, and the two halves
  // must join without a seam.
  Rect left{20000, -1000, 20000 + kHeight, -970}, right = left;
  right.left = left.right;
  right.right = -1000 + kWidth;
  for (const Rect& part : {left, right}) {
    ClipRect(&part);
    MoveTo(-990, 20030);
    DrawString(reinterpret_cast<ConstStr255Param>("\x08Wavelets"));
  }
  EXPECT_EQ(ShownBy(fWindow), usual);
}

}  // namespace
}  // namespace zv
