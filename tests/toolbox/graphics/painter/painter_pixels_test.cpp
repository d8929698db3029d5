/*
 * Draws into small offscreen painters and compares the outcome pixel by pixel, as rows of text or
 * as single colours. Pictures for the tests are drawn by an offscreen painter too, and MakePicture
 * turns its pixels into data that a VPicture then owns. Colours come in two orders: the painter
 * and GetPixelColor have red in the low byte, DrawTestPixel has it in the high one.
 */
#include <gtest/gtest.h>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/graphics/geometry/color_icon.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/graphics/painter/picture_shape.h"
#include "toolbox/graphics/painter/pixel_tools.h"

namespace zv {
namespace {

// White, with a black frame and a black dot at the top left.
std::unique_ptr<VPictData> MakePicture(int32_t width, int32_t height) {
  VOffscreenPainter painter(width, height);
  painter.FrameRectCoords(0, 0, width, height);
  painter.PaintRectCoords(0, 0, 2, 2);
  return painter.MakePicture();
}

// Gives "x,y WxH", the form of the expected places, so that a failure shows both sides readably.
std::string TextOf(const VRect& r) {
  return std::to_string(r.GetX()) + "," + std::to_string(r.GetY()) + " " +
         std::to_string(r.GetWidth()) + "x" + std::to_string(r.GetHeight());
}

TEST(PainterPixels, PlacePicturesInTheirShapes) {
  // The shapes are at 10, 20. Centring rounds halves down on both sides of zero: 100 in 105 leaves
  // 2.5 and starts at 12, 105 in 100 leaves -2.5 and starts at 7. Fitting keeps the proportions:
  // 200 by 100 becomes 100 by 50 and moves down by 25 to 45. For tiles the place is that of the
  // first one.
  struct {
    int width, height, shapeWidth, shapeHeight;
    PictureFormat format;
    const char* place;
  } const cases[] = {
      {100, 40, 250, 90, kPictureInCorner, "10,20 100x40"},
      {100, 40, 105, 90, kPictureInCentre, "12,45 100x40"},
      {105, 40, 100, 40, kPictureInCentre, "7,20 105x40"},
      {100, 40, 250, 90, kPictureAsTiles, "10,20 100x40"},
      {200, 100, 100, 100, kPictureFittedToCentre, "10,45 100x50"},
      {100, 200, 100, 100, kPictureFittedToCentre, "35,20 50x100"},
      {100, 200, 100, 100, kPictureFittedToCorner, "10,20 50x100"},
      {100, 40, 250, 90, kPictureStretched, "10,20 250x90"},
  };
  const VPainter painter;
  for (const auto& one : cases) {
    VPicture picture(MakePicture(one.width, one.height));
    EXPECT_EQ(picture.GetWidth(), one.width);
    picture.SetPosition(10, 20);
    picture.SetSize(one.shapeWidth, one.shapeHeight);
    picture.format = one.format;
    EXPECT_EQ(TextOf(painter.LayoutPicture(picture).picture), one.place);
  }
  EXPECT_EQ(TextOf(painter.LayoutPicture(VPicture()).picture), "0,0 0x0");

  // Five words with the high byte first: the size 10, then top 0, left 0, bottom 40 and right 0.
  // With a width of 0 tiling would never advance and fitting would divide by zero, so these
  // formats have to give an empty place.
  constexpr char kWithoutWidth[] = {0, 10, 0, 0, 0, 0, 0, 40, 0, 0};
  auto flat = std::make_unique<VPictData>();
  flat->SetFromBuffer(kWithoutWidth, sizeof kWithoutWidth);
  VPicture picture(std::move(flat));
  picture.SetSize(100, 100);
  for (const PictureFormat format : {kPictureAsTiles, kPictureStretched, kPictureFittedToCentre}) {
    picture.format = format;
    EXPECT_EQ(TextOf(painter.LayoutPicture(picture).picture), "0,0 0x0");
  }
}

TEST(PainterPixels, DrawPicturesInTheirShapes) {
  VPicture picture(MakePicture(5, 4));
  const auto draw = [&](PictureFormat format, bool isTransparent) {
    VOffscreenPainter painter(12, 8);
    // The two lowest rows are black beforehand, and the shape reaches into the first of them, from
    // row 1 to row 6. That row tells whether white pixels of the picture cover what is below.
    painter.PaintRectCoords(0, 6, 12, 2);
    painter.PushOrigin(1, 1);
    picture.SetSize(9, 6);
    picture.format = format;
    picture.isTransparent = isTransparent;
    painter.DrawPicture(picture);
    return DrawTestText(painter.GetPort());
  };
  // The picture ends at row 4, and the rest of its shape isn't erased: row 6 stays black.
  EXPECT_EQ(draw(kPictureInCorner, false),
            "............\n.#####......\n.##..#......\n.#...#......\n.#####......\n............\n"
            "############\n############\n");
  // Row 6 shows the second row of the second line of tiles, as 5 modulo 4 is 1. The last tile is
  // cut after four of its five columns, where the shape ends.
  EXPECT_EQ(draw(kPictureAsTiles, false),
            "............\n.#########..\n.##..###....\n.#...##.....\n.#########..\n.#########..\n"
            "###..###..##\n############\n");
  EXPECT_EQ(draw(kPictureAsTiles, true),
            "............\n.#########..\n.##..###....\n.#...##.....\n.#########..\n.#########..\n"
            "############\n############\n");
}

// A check box that is on: a frame and a tick on white.
TEST(PainterPixels, DrawIconsInTheirLooks) {
  // Has to come before the icon, which is looked up by its number 131.
  OpenTestResources();
  VIcon icon(nullptr, 131);
  ASSERT_TRUE(icon.GetIcon());
  icon.SetSize(24, 24);
  VOffscreenPainter painter(150, 30, 32);
  painter.SetFillColorBytes(255, 230, 160);
  // Offsets in a cell of 30 pixels. The icon begins at 3, so these are its pixels 1 and 6.
  const int32_t edge = 4, inside = 9;
  std::vector<uint32_t> seen;
  for (int16_t look = 0; look < 5; ++look) {
    painter.PaintRectCoords(30 * look, 0, 30, 30);
    icon.SetPosition(30 * look + 3, 3);
    painter.DrawPixels(icon, IconLook{look});
    for (const int32_t at : {edge, inside})
      seen.push_back(DrawTestPixel(painter.GetPort(), 30 * look + at, at));
  }
  // For looking at the icons by eye; the test's result doesn't depend on it.
  if (const char* folder = getenv("ZV_SHOTS"))
    DrawTestPNG(painter.GetPort(), std::string(folder) + "/icon-looks.png");
  constexpr uint32_t kWhite = 0xFFFFFF, kGround = 0xFFE6A0;
  // Two values for each look. Selecting halves them, 0x80 to 0x40 and 0xFF to 0x7F; disabling goes
  // halfway to white, 0x80 to 0xC0. The last two looks draw nothing and leave the ground.
  EXPECT_EQ(seen, (std::vector{0x808080u, kWhite, 0x404040u, 0x7F7F7Fu, 0xC0C0C0u, kWhite, kGround,
                               kGround, kGround, kGround}))
      << "normal, selected, disabled, without its black and white form, unknown";
}

TEST(PainterPixels, CopyThemselvesToOthers) {
  VOffscreenPainter from(8, 8), to(8, 8);
  from.PaintRectCoords(0, 0, 2, 2);
  to.PaintRectCoords(0, 4, 8, 4);
  // Doubles the width, so the dot of 2 by 2 becomes 4 by 2 in rows 2 and 3. The white below it
  // leaves the black of rows 4 and 5 alone.
  from.CopyBitsFrom(VRect(0, 0, 4, 4), to, VRect(0, 2, 8, 4), kPaintTransparent);
  EXPECT_EQ(DrawTestText(to.GetPort()),
            "........\n........\n####....\n####....\n########\n########\n########\n########\n");
  EXPECT_EQ(from.SetDrawOption(128), 0);
  // With 128 black covers white by about half; one step is allowed for rounding.
  from.CopyBitsFrom(VRect(0, 0, 2, 2), to, VRect(6, 0, 2, 2), kPaintBlend);
  EXPECT_NEAR(DrawTestPixel(to.GetPort(), 7, 1) & 0xFF, 127, 1);
}

TEST(PainterPixels, OffscreenPaintersKeepTheSizeThatWasAskedFor) {
  VOffscreenPainter painter(3, 0);
  EXPECT_EQ(painter.GetOffscreenWidth(), 3);
  EXPECT_EQ(painter.GetOffscreenHeight(), 0);
  VComputingPainter measure;
  painter.SetTextSize(12);
  measure.SetTextSize(12);
  EXPECT_EQ(measure.GetTextWidth("Width"), painter.GetTextWidth("Width"));
  // Without this, two widths of zero would count as equal above.
  EXPECT_GT(measure.GetTextWidth("Width"), 20);
}

// A view of 6 by 6 pixels whose origin is at 2, 2 of the window, so it covers 2 to 7 in both
// directions.
class WholeWindow final : public FrameGeometry {
 public:
  FramePlace GetPlace() const override { return {0, 0, 6, 6, 2, 2, 0, 0}; }
};

TEST(PainterPixels, FillAndCopyAreas) {
  constexpr int32_t kRed = 0x0000FF, kWhite = 0xFFFFFF;
  VOffscreenPainter painter(10, 10, 32);
  painter.FrameRectCoords(2, 2, 6, 6);
  SeedFill(painter, 4, 4, kRed);
  EXPECT_EQ(GetPixelColor(painter, 3, 6), kRed);
  EXPECT_EQ(GetPixelColor(painter, 2, 2), 0) << "the frame";
  EXPECT_EQ(GetPixelColor(painter, 1, 1), kWhite) << "outside of it";

  VOffscreenPainter window(10, 10, 32);
  // In the window the target starts at 3 + 2 = 5 and would end with pixel 8, which is already
  // outside the view.
  CopyBitsToView(painter, VRect(3, 3, 4, 4), window.GetPort(), WholeWindow(), VRect(3, 3, 4, 4), 0);
  EXPECT_EQ(GetPixelColor(window, 5, 5), kRed);
  EXPECT_EQ(GetPixelColor(window, 4, 4), kWhite);
  EXPECT_EQ(GetPixelColor(window, 8, 8), kWhite) << "cut by the view";
  EXPECT_EQ(GetPixelColor(*std::make_unique<VPainter>(), 0, 0), kNoColor);
}

// Upwards from the pen, where level text goes to the right.
TEST(PainterPixels, TurnTexts) {
  VOffscreenPainter painter(100, 100, 32);
  painter.SetTextColorRGB(0);
  painter.SetTextPosition(50, 50);
  DrawTurnedText(painter, "HHHH", 90);
  const auto inked = [&](int left, int top, int right, int bottom) {
    int count = 0;
    for (int v = top; v < bottom; ++v)
      for (int h = left; h < right; ++h) count += GetPixelColor(painter, h, v) != 0xFFFFFF;
    return count;
  };
  // Some ink has to be there, or the two checks for empty areas would pass with nothing drawn. The
  // areas keep two or three pixels of distance from the pen at 50, 50.
  EXPECT_GT(inked(30, 10, 52, 52), 40);
  EXPECT_EQ(inked(53, 0, 100, 100), 0);
  EXPECT_EQ(inked(0, 53, 100, 100), 0);
}

}  // namespace
}  // namespace zv
