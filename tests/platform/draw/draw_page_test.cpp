/*
 * Draws on a page port, which works through a cairo context, and reads the result back as pixels.
 * One test wants the same drawing to come out equal on a window; the others check the origin,
 * comments for line width and rotation, image modes, erasing on blank paper and a lost context.
 * SetPort comes first, as shape calls go to the current port.
 */
#include <gtest/gtest.h>

#include "platform/base/memory.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "tests/platform/draw/draw_fixture.h"

namespace zv {
namespace {

constexpr Rect kBounds{-2, 5, 38, 65};

void DrawSquareThings() {
  const RGBColor red{0xFFFF, 0, 0}, white{0xFFFF, 0xFFFF, 0xFFFF}, black{};
  const Rect filled{2, 10, 20, 30}, framed{4, 8, 30, 40}, inverted{0, 20, 12, 60},
      clip{-2, 5, 36, 64};
  Pattern gray, light;
  // Rows 36 and 37 and column 64 of kBounds stay outside the clip, and some shapes run past it, so
  // both ports must cut at the same edges.
  ClipRect(&clip);
  FillRect(&filled, GetQDGlobalsGray(&gray));
  RGBForeColor(&red);
  PenSize(3, 2);
  FrameRect(&framed);
  MoveTo(12, 25);
  LineTo(80, 25);
  LineTo(80, 0);
  PenPat(GetQDGlobalsLightGray(&light));
  PenMode(kPatOr);
  PaintRect(&inverted);
  RGBForeColor(&black);
  InvertRect(&inverted);
  RGBBackColor(&white);
  const OwnedRegion region = MakeRegion({30, 40, 38, 64});
  DiffRgn(region.get(), MakeRegion({32, 42, 34, 50}).get(), region.get());
  PenNormal();
  PaintRgn(region.get());
}

TEST(DrawPage, SquareThingsEqualThoseOnPixels) {
  const TestWindow window(60, 40);
  // Gives the window the coordinates of the page, so that the same numbers fall on the same
  // pixels.
  SetOrigin(kBounds.left, kBounds.top);
  DrawSquareThings();
  const DrawTestPage page(kBounds);
  SetPort(page.Port());
  DrawSquareThings();
  EXPECT_EQ(DrawTestText(page.Port()), DrawTestText(window));
}

void SetLineWidth(int first, int second) {
  const Handle data = NewHandle(4);
  HPtr<be16>(data)[0] = static_cast<int16_t>(first);
  HPtr<be16>(data)[1] = static_cast<int16_t>(second);
  DrawCallComment(DrawCurrentPort(), 182, 4, data);
  DisposeHandle(data);
}

TEST(DrawPage, OriginRenamesThePlaces) {
  const DrawTestPage page({0, 0, 2, 4});
  SetPort(page.Port());
  SetOrigin(10, 20);
  const Rect box{21, 12, 30, 30};
  PaintRect(&box);
  EXPECT_EQ(DrawTestText(page.Port()), "....\n..##\n");
}

TEST(DrawPage, LineWidthCommentHoldsUntilTheNextOrPenNormal) {
  const DrawTestPage page({0, 0, 4, 4});
  SetPort(page.Port());
  SetLineWidth(1, 4);
  MoveTo(0, 0);
  LineTo(0, 4);
  SetLineWidth(3, 1);
  MoveTo(1, 0);
  LineTo(1, 1);
  PenNormal();
  MoveTo(0, 3);
  LineTo(3, 3);
  // A width of 1/4 covers a quarter of column 0, so white falls by a quarter to 0xBF. The second
  // comment replaces that width with 3 and does not multiply it, and columns 1 to 3 turn fully
  // black.
  EXPECT_EQ(DrawTestPixel(page.Port(), 0, 1), 0xBFBFBFu);
  EXPECT_EQ(DrawTestText(page.Port()), "a###\na###\na###\n####\n");
}

void SendNumbers(int kind, int32_t first, int32_t second) {
  const OwnedHandle data(NewHandleClear(8));
  HPtr<be32>(data.get())[0] = first;
  HPtr<be32>(data.get())[1] = second;
  DrawCallComment(DrawCurrentPort(), kind, 8, data.get());
}

// Around a point that is told from the pen on. Clips that were there before stay upright.
TEST(DrawPage, TurnsWhatStandsBetweenTwoComments) {
  const DrawTestPage page({0, 0, 6, 6});
  SetPort(page.Port());
  const Rect line{2, 0, 3, 6}, clip{0, 0, 5, 6};
  ClipRect(&clip);
  MoveTo(0, 0);
  SendNumbers(202, 3 << 16, 3 << 16);
  SendNumbers(200, 90, 90 << 16);
  // Turned by 90 degrees around 3, 3, row 2 becomes column 3. The upright clip still cuts off row
  // 5.
  PaintRect(&line);
  DrawCallComment(DrawCurrentPort(), 201, 0, nullptr);
  const Rect dot{0, 0, 1, 1};
  PaintRect(&dot);
  EXPECT_EQ(DrawTestText(page.Port()), "#..#..\n...#..\n...#..\n...#..\n...#..\n......\n");
}

TEST(DrawPage, ImagesTakeColoursAndModes) {
  const DrawTestPage page({0, 0, 2, 8});
  SetPort(page.Port());
  char bits[] = {'\xF0', 0};
  const BitMap source{bits, 2, {0, 0, 1, 8}};
  const RGBColor red{0xFFFF, 0, 0};
  const Rect from{0, 0, 1, 8}, upper{0, 0, 1, 8}, lower{1, 0, 2, 8};
  RGBForeColor(&red);
  PaintRect(&lower);
  ForeColor(kBlackColor);
  DrawCallBits(page.Port(), &source, &from, &upper, kSrcCopy, nullptr);
  // Clear bits leave the red, and the mask starts at column 1, so column 0 keeps it as well.
  DrawCallBits(page.Port(), &source, &from, &lower, kSrcOr, MakeRegion({0, 1, 2, 8}).get());
  EXPECT_EQ(DrawTestText(page.Port()), "####....\na###aaaa\n");
}

// So that documents are smaller. Here the paper is grey, which shows what is painted.
TEST(DrawPage, WhiteGroundsAreLeftOutOnBlankPaper) {
  const DrawTestPage page({0, 0, 2, 6});
  SetPort(page.Port());
  const RGBColor grey{0x8000, 0x8000, 0x8000};
  const Rect all{0, 0, 2, 6}, left{0, 0, 2, 3}, dot{0, 1, 1, 2}, right{0, 3, 2, 6};
  RGBForeColor(&grey);
  PaintRect(&all);
  ForeColor(kBlackColor);
  // With an empty dirty region the page counts as blank from here on, though it is already grey.
  // The dot makes the second erase of the left half real, while the right half, where nothing was
  // drawn since, stays grey.
  page.Port()->dirty = NewRgn();
  EraseRect(&left);
  PaintRect(&dot);
  EXPECT_EQ(DrawTestText(page.Port()), "a#aaaa\naaaaaa\n");
  EraseRect(&right);
  EraseRect(&left);
  EXPECT_EQ(DrawTestText(page.Port()), "...aaa\n...aaa\n");
}

TEST(DrawPage, WithoutAContextDrawingIsDropped) {
  const DrawTestPage page({0, 0, 1, 2});
  SetPort(page.Port());
  _cairo* context = page.Port()->page;
  const Rect all{0, 0, 1, 2};
  DrawSetPageContext(page.Port(), nullptr);
  PaintRect(&all);
  // Put back before the page is read. What was painted in between is lost, not kept for later.
  DrawSetPageContext(page.Port(), context);
  EXPECT_EQ(DrawTestText(page.Port()), "..\n");
}

}  // namespace
}  // namespace zv
