/*
 * Runs painters on a port in memory, 100 pixels wide and 60 high, and reads its pixels back. The
 * fixture makes a fresh port for each test, and the painters put their origin, clip, colours and
 * text state on top of it. The last tests cover VScreenPainter, which collects a frame offscreen
 * after BeginFrame and shows it with BeginDrawing, or drops it with EndFrame.
 */
#include "toolbox/graphics/painter/painter.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/graphics/painter/painter_kinds.h"

namespace zv {
namespace {

// A view whose place a test sets directly, in place of a real one in a window.
struct Frame final : FrameGeometry {
  FramePlace place;
  FramePlace GetPlace() const override { return place; }
};

class PainterTest : public testing::Test {
 protected:
  void SetUp() override {
    // A Rect lists top, left, bottom and right, so this is 100 wide and 60 high.
    const Rect bounds{0, 0, 60, 100};
    ASSERT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
  }
  void TearDown() override { DisposeGWorld(port); }

  // Gives a part of the port as rows of '#' and '.', each with a line break at its end. The right
  // and bottom edges aren't included.
  std::string Pixels(int left, int top, int right, int bottom) {
    Rect box;
    SetRect(&box, left, top, right, bottom);
    return DrawTestText(port, box);
  }

  GWorldPtr port = nullptr;
};

TEST_F(PainterTest, DrawsAtItsOrigin) {
  VPainter painter(port, true);
  painter.PushOrigin(10, 5);
  painter.PaintRectCoords(1, 1, 2, 2);
  EXPECT_EQ(Pixels(10, 5, 14, 9), "....\n.##.\n.##.\n....\n");

  painter.PushOrigin(10, 5);
  painter.PopOrigin();
  int32_t h, v;
  painter.PortToLocalPoint(h, v);
  EXPECT_EQ(h, 10);
  EXPECT_EQ(v, 5);
  painter.PopOrigin();
  // One pop more than there were pushes; the origin stays at zero.
  painter.PopOrigin();
  painter.PortToLocalPoint(h, v);
  EXPECT_EQ(h, 0);
}

TEST_F(PainterTest, CentresWideLines) {
  // Lines include both end points and lie centred on their coordinates, whichever end comes first.
  // A width of 4 at 10 covers 8 to 11, a width of 3 covers 9 to 11. A width of 1.01 already counts
  // as 2 and covers 9 and 10.
  struct {
    int32_t x1, y1, x2, y2;
    double width;
    Rect drawn;  // its bounds
  } const cases[] = {
      {10, 0, 10, 20, 4, {0, 8, 21, 12}},  {10, 20, 10, 0, 4, {0, 8, 21, 12}},
      {0, 10, 20, 10, 3, {9, 0, 12, 21}},  {10, 10, 10, 20, 1, {10, 10, 21, 11}},
      {10, 10, 20, 20, 3, {9, 9, 20, 20}}, {10, 10, 20, 10, 1.01, {9, 10, 11, 21}},
  };
  for (const auto& line : cases) {
    VPainter painter(port, true);
    // Removes the line of the previous case, as all of them share the port.
    painter.EraseRect(VRect(0, 0, 100, 60));
    painter.SetLineWidth(line.width);
    painter.DrawLine(line.x1, line.y1, line.x2, line.y2);
    const std::string text = DrawTestText(port);
    // Starts inside out, so that the first drawn pixel sets all four edges.
    Rect found{INT16_MAX, INT16_MAX, 0, 0};
    for (int16_t v = 0; v < 60; ++v) {
      for (int16_t h = 0; h < 100; ++h) {
        // A row of the text is 101 characters long, 100 pixels and the line break.
        if (text[v * 101 + h] == '.') continue;
        found = {std::min(found.top, v), std::min(found.left, h),
                 std::max(found.bottom, int16_t(v + 1)), std::max(found.right, int16_t(h + 1))};
      }
    }
    EXPECT_TRUE(EqualRect(&found, &line.drawn))
        << line.width << ": " << found.left << "," << found.top << " " << found.right << ","
        << found.bottom;
  }
}

TEST_F(PainterTest, ErasesInTheBackgroundAndGoesOnInItsColours) {
  VPainter painter(port, true);
  painter.SetBackColor(0x0000FF);
  painter.EraseRect(VRect(0, 0, 10, 10));
  EXPECT_EQ(DrawTestPixel(port, 5, 5), 0xFF0000u) << "red is the low byte";
  // Erasing has used the background colour; the fill and the line after it must come out in their
  // own.
  painter.SetFillColor(0x00FF00);
  painter.PaintRectCoords(0, 0, 4, 4);
  painter.SetLineColor(0xFF0000);
  painter.DrawLine(0, 5, 9, 5);
  EXPECT_EQ(DrawTestPixel(port, 1, 1), 0x00FF00u);
  EXPECT_EQ(DrawTestPixel(port, 1, 5), 0x0000FFu);
  EXPECT_EQ(DrawTestPixel(port, 8, 8), 0xFF0000u);
}

TEST_F(PainterTest, HighlightsInTheSystemsColourAndBack) {
  VPainter painter(port, true);
  painter.FrameRectCoords(0, 0, 20, 20);
  // Highlighting the same area twice has to bring back every pixel, which a hash of the whole port
  // shows.
  const uint64_t before = DrawTestHash(port, {0, 0, 60, 100});
  painter.HiliteFrameRect(2, 2, 10, 10);
  RGBColor highlight;
  LMGetHiliteRGB(&highlight);
  // The components of an RGBColor have 16 bits; their upper bytes make up the value that
  // DrawTestPixel gives.
  EXPECT_EQ(DrawTestPixel(port, 2, 2),
            static_cast<uint32_t>(highlight.red >> 8 << 16 | highlight.green >> 8 << 8 |
                                  highlight.blue >> 8));
  painter.HiliteFrameRect(2, 2, 10, 10);
  painter.HiliteRegion(VRegion(5, 5, 10, 10));
  // The same area as the region before, so the two kinds of highlighting must undo each other.
  painter.HiliteRect(5, 5, 10, 10);
  EXPECT_EQ(DrawTestHash(port, {0, 0, 60, 100}), before);

  painter.FrameRectCoords(30, 0, 10, 10);
  EXPECT_EQ(DrawTestPixel(port, 30, 0), 0u) << "lines copy again";
}

TEST_F(PainterTest, KeepsClipsOnAStack) {
  VPainter painter(port, true);
  // Nothing has been saved yet, which is reported and not an error that stops the painter.
  EXPECT_FALSE(painter.RestoreClip());
  painter.ClipToRect(VRect(0, 0, 10, 10), false);
  painter.SaveClip();
  // With true the clip is cut further, with false it is replaced. What remains here is 5 to 9 in
  // both directions.
  painter.ClipToRect(VRect(5, 5, 50, 50), true);
  // A single common pixel, 9, 9, is enough to be visible.
  EXPECT_TRUE(painter.IsRectVisible(VRect(9, 9, 5, 5)));
  EXPECT_FALSE(painter.IsRectVisible(VRect(0, 0, 5, 5)));
  VRegion clip;
  painter.GetClipRegion(clip);
  EXPECT_EQ(VRect(clip), VRect(5, 5, 5, 5));
  EXPECT_TRUE(painter.RestoreClip());
  EXPECT_TRUE(painter.IsRectVisible(VRect(0, 0, 5, 5)));

  Frame frame;
  frame.place = {.width = 20, .height = 20, .originH = 10, .originV = 10, .scrollV = 5};
  painter.PushOrigin(500, 500);
  // The frame's origin 10 plus 5 minus the scroll of 5 gives 10. The pushed origin of 500 must not
  // be added.
  painter.ClipToFrame(frame, VRect(0, 5, 10, 10), false);
  painter.GetClipRegion(clip);
  EXPECT_EQ(VRect(clip), VRect(10, 10, 10, 10)) << "frames know their place themselves";
}

TEST_F(PainterTest, ScrollsWhatItShows) {
  VPainter painter(port, true);
  painter.PaintRectCoords(10, 10, 2, 2);
  painter.ScrollRect(VRect(10, 10, 2, 2), -5, 0);
  EXPECT_EQ(DrawTestPixel(port, 5, 10), 0u);
  // The place that the pixels have left turns white.
  EXPECT_EQ(DrawTestPixel(port, 11, 10), 0xFFFFFFu);
}

TEST_F(PainterTest, MovesItsPenWithTheText) {
  VPainter painter(port, true);
  painter.PushOrigin(5, 5);
  // The pen keeps whole positions and cuts the rest off: 10.7 becomes 10.
  painter.SetTextPosition(10.7, 20.2);
  painter.DrawText("Sum");
  double x, y;
  painter.GetTextPosition(x, y);
  EXPECT_EQ(x, 10 + painter.GetTextWidth("Sum"));
  EXPECT_EQ(y, 20);
  // The baseline is at 20 + 5 = 25 in the port, so the letters have to show in the rows above it.
  EXPECT_NE(Pixels(15, 10, 40, 26).find_first_not_of(".\n"), std::string::npos);

  EXPECT_EQ(painter.GetTextWidth("Sum", kMacCharSet, 1.5), 1.5 * painter.GetTextWidth("Sum"));
  painter.SetTextPosition(0, 20);
  painter.DrawText("Sum", kMacCharSet, 1.5);
  painter.GetTextPosition(x, y);
  EXPECT_DOUBLE_EQ(x, 1.5 * painter.GetTextWidth("Sum"));
  const double width = painter.GetTextWidth("Sum");
  // Drawn again without a factor after the stretched text, to see that its size was put back.
  painter.SetTextPosition(0, 20);
  painter.DrawText("Sum");
  painter.GetTextPosition(x, y);
  EXPECT_EQ(x, width) << "the stretched size doesn't stay";
}

TEST_F(PainterTest, MeasuresTextsOfAllCharacterSets) {
  VPainter painter(port, true);
  const double width = painter.GetTextWidth(u"\u00E9t\u00E9");
  // The same three letters in other encodings: the accented one is 0x8E in the Mac set and 0xE9 in
  // the ANSI set.
  EXPECT_EQ(painter.GetTextWidth("\x8Et\x8E", kMacCharSet), width);
  EXPECT_EQ(painter.GetTextWidth("\xE9t\xE9", kAnsiCharSet), width);
  EXPECT_EQ(painter.GetStringWidth(VAnsiStr<10>("\xE9t\xE9", kAnsiCharSet)), width);
  EXPECT_EQ(painter.GetCachedCharWidth(u't'), painter.GetCharWidth('t'));
  EXPECT_GT(painter.GetCachedCharWidth(u't', 3), painter.GetCharWidth('t'));
  // Asked once more, because the wider result for 3 must not replace the cached plain one.
  EXPECT_EQ(painter.GetCachedCharWidth(u't'), painter.GetCharWidth('t'));
}

TEST_F(PainterTest, PushesFontsThatItHasNotLookedUpYet) {
  VPainter painter(port, true);
  painter.SetFontName(VStr<80>("Monaco"));
  painter.SetTextSize(14);
  // Name and size are set but nothing has been measured yet, so the state has to be saved and
  // brought back with a font that is still to be looked up.
  painter.PushTextState();
  const double width = painter.GetTextWidth("iii");
  painter.SetFontName(VStr<80>("Times"));
  painter.SetBold(true);
  painter.PopTextState();
  EXPECT_EQ(painter.GetTextWidth("iii"), width);
  EXPECT_FALSE(painter.IsBold());
}

TEST_F(PainterTest, PlacesTextInBoxes) {
  for (const bool useTheme : {false, true}) {
    VPainter painter(port, true);
    painter.EraseRect(VRect(0, 0, 100, 60));
    painter.DrawTextBox(VStr<10>("H"), kAlignCenter, kAlignCenter, 0, 0, 100, 60, useTheme);
    const std::string text = DrawTestText(port);
    // The first and the last inked pixel stand for the corners of the letter. This works for an H,
    // whose left stem reaches the top row and whose right stem reaches the bottom one; for an A
    // the columns would be wrong.
    const size_t first = text.find_first_not_of(".\n"), last = text.find_last_not_of(".\n");
    const size_t top = first / 101, bottom = last / 101;
    EXPECT_NEAR((top + bottom) / 2.0, 30, 3) << useTheme;
    EXPECT_NEAR((first % 101 + last % 101) / 2.0, 50, 3) << useTheme;
  }
}

TEST_F(PainterTest, MeasuresLines) {
  VPainter painter(port, true);
  int32_t width = 0, height = 0;
  painter.GetTextBoxSize(VStr<50>("one\rthree\r"), width, height, false);
  EXPECT_EQ(width, painter.GetTextWidth("three"));
  // The return at the end opens a third, empty line that counts for the height.
  EXPECT_EQ(height, 3 * painter.GetLineHeight());
  // When lines are wrapped, the width is an input and comes back unchanged.
  width = 40;
  painter.GetTextBoxSize(VStr<50>("one two three four five"), width, height, true);
  EXPECT_GT(height, painter.GetLineHeight());
  EXPECT_EQ(width, 40);
}

TEST_F(PainterTest, DrawsElsewhereForAWhile) {
  const Rect bounds{0, 0, 10, 10};
  GWorldPtr other;
  ASSERT_EQ(NewGWorld(&other, 32, &bounds, nullptr, nullptr, 0), 0);
  {
    VPainter painter(port);
    painter.PushOrigin(20, 20);
    painter.BeginPortDrawing(other);
    // A nested call without a port keeps drawing in the one before, but needs its own
    // EndPortDrawing.
    painter.BeginPortDrawing(nullptr);
    // Lands at 0, 0 of the other port: the origin of 20 doesn't go along and is back after the
    // last EndPortDrawing.
    painter.PaintRectCoords(0, 0, 2, 2);
    painter.EndPortDrawing();
    painter.EndPortDrawing();
    EXPECT_EQ(DrawTestPixel(other, 1, 1), 0u);
    int32_t h, v;
    painter.PortToLocalPoint(h, v);
    EXPECT_EQ(h, 20);
  }
  DisposeGWorld(other);
}

TEST_F(PainterTest, ShowsAFrameAtOnce) {
  VScreenPainter painter(port);
  Frame view;
  view.place = {.width = 30, .height = 20, .originH = 10, .originV = 10};
  painter.PushOrigin(10, 10);  // as callers do on their way to the view
  painter.BeginFrame(view);
  // Beginning the same view again neither moves the origin once more nor shows anything.
  painter.BeginFrame(view);
  painter.PaintRectCoords(1, 1, 2, 2);
  int32_t h, v;
  painter.PortToLocalPoint(h, v);
  EXPECT_EQ(h, 10);
  EXPECT_EQ(DrawTestPixel(port, 11, 11), 0xFFFFFFu);

  // Shows only the view's pixels 0 and 1, which are 10 and 11 in the port, and keeps the frame
  // open for the rest.
  painter.BeginDrawingRect(VRect(0, 0, 2, 2), true);
  EXPECT_EQ(DrawTestPixel(port, 11, 11), 0u);
  EXPECT_EQ(DrawTestPixel(port, 12, 12), 0xFFFFFFu) << "outside the part";
  // Shows all of the frame and ends it; what follows goes straight to the port.
  painter.BeginDrawing(false);
  EXPECT_EQ(DrawTestPixel(port, 12, 12), 0u);

  EXPECT_FALSE(painter.IsDrawingOffscreen());
  painter.PaintRectCoords(5, 5, 1, 1);
  EXPECT_EQ(DrawTestPixel(port, 15, 15), 0u);

  painter.BeginFrame(view);
  painter.PaintRectCoords(0, 0, 30, 20);
  painter.EndFrame();
  EXPECT_EQ(DrawTestPixel(port, 30, 20), 0xFFFFFFu) << "dropped";

  // Makes the next offscreen world fail, so that BeginFrame has to do without one.
  DrawTestFailWorlds(1);
  painter.BeginFrame(view);
  painter.PaintRectCoords(0, 0, 30, 20);
  EXPECT_EQ(DrawTestPixel(port, 30, 20), 0u) << "directly without memory";
  painter.BeginDrawing(false);
}

// A step of a drag in a large window costs no more than what it changes.
TEST_F(PainterTest, AFrameHoldsWhatTheClipShows) {
  VScreenPainter painter(port);
  Frame view;
  view.place = {.width = 30, .height = 20, .originH = 5, .originV = 5};
  painter.PushOrigin(5, 5);
  painter.SaveClip();
  painter.ClipToRect(VRect(10, 10, 3, 2), true);
  painter.BeginFrame(view);
  Rect drawn;
  GetPortBounds(painter.GetPort(), &drawn);
  // The clip is 3 pixels wide and the view 30; the offscreen port may have some room to spare but
  // must stay far below the view.
  EXPECT_LE(drawn.right - drawn.left, 15);
  painter.PaintRectCoords(0, 0, 30, 20);
  painter.BeginDrawing(false);
  painter.RestoreClip();
  // The clip at 10, 10 is at 15, 15 in the port. Only its 3 by 2 pixels arrive, though the whole
  // view was painted.
  EXPECT_EQ(Pixels(14, 14, 19, 18), ".....\n.###.\n.###.\n.....\n");

  // With an empty clip there is nothing to collect, and the frame must still begin and end without
  // a trace.
  painter.ClipToRect(VRect(), true);
  painter.BeginFrame(view);
  painter.PaintRectCoords(0, 0, 30, 20);
  painter.BeginDrawing(false);
  EXPECT_EQ(DrawTestPixel(port, 10, 10), 0xFFFFFFu);
}

}  // namespace
}  // namespace zv
