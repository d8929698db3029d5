/*
 * Draws small recorded pictures through cached bitmaps into a 20 x 20 world of 32 bits and reads
 * the pixels back, as letters or as colour values. The fixture makes that world the current port
 * before each test, because the drawing calls name no port of their own. Three tests judge the
 * pixels, and the last compares the addresses of bitmaps that come from picture resources.
 */
#include "toolbox/graphics/quickdraw/cached_bitmap.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/files/resources.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/graphics/quickdraw/hilite.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

class CachedBitmapTest : public testing::Test {
 protected:
  void SetUp() override {
    port = MakeWorld({0, 0, 20, 20}, 32);
    SetGWorld(port.get(), nullptr);
  }

  // 4 x 4, white but for the part.
  static PicHandle Picture(const RGBColor& colour, const Rect& part) {
    // Erasing while the picture records makes the white part of its content, so a bitmap drawn
    // without mask or colour covers what was there.
    const Rect frame{0, 0, 4, 4};
    const PicHandle picture = OpenPicture(&frame);
    const StPortColors colours(colour, kWhiteRGB);
    EraseRect(&frame);
    PaintRect(&part);
    ClosePicture();
    return picture;
  }
  std::string Drawn(const Rect& area) const { return DrawTestText(port.get(), area); }

  OwnedWorld port;
  const Rect upperHalf{0, 0, 2, 4}, leftHalf{0, 0, 4, 2};
};

TEST_F(CachedBitmapTest, DrawsThroughMasksAndAroundColours) {
  const VCachedBitmap plain(Picture(kBlackRGB, upperHalf));
  const VCachedBitmap masked(Picture(kBlackRGB, upperHalf), Picture(kBlackRGB, leftHalf));
  const RGBColor red{0xFFFF, 0, 0};
  const StPortColors colours(red, kWhiteRGB);
  const Rect all{0, 0, 4, 12};
  PaintRect(&all);
  plain.Draw({0, 0, 4, 4});
  plain.Draw({0, 4, 4, 8}, kWhiteRGB);
  masked.Draw({0, 8, 4, 12}, kWhiteRGB);
  // Red shows as a, black as # and white as a dot. The plain bitmap covers the red, and with white
  // given as the colour to leave out, red stays in columns 4 to 7 below. The masked one keeps its
  // white at columns 8 and 9 although white was passed too: the mask decides, not the colour.
  EXPECT_EQ(Drawn(all), "##########aa\n##########aa\n....aaaa..aa\n....aaaa..aa\n");
}

TEST_F(CachedBitmapTest, TilesThatAreLargerThanABitmapShowToo) {
  const Rect frame{0, 0, 20, 6000};
  const PicHandle picture = OpenPicture(&frame);
  PaintRect(&frame);
  ClosePicture();
  DrawPictureTransparent(picture, {4, 4, 20, 20}, false);
  EXPECT_EQ(DrawTestPixel(port.get(), 2, 2), 0xFFFFFFu);
  EXPECT_EQ(DrawTestPixel(port.get(), 10, 10), 0u);
}

TEST_F(CachedBitmapTest, MakesGreyWhatHasNoMask) {
  VCachedBitmap red(Picture({0xFFFF, 0, 0}, upperHalf));
  const VCachedBitmap before(red);
  red.MakeGray();
  red.Draw({0, 0, 4, 4});
  before.Draw({0, 4, 4, 8});
  // Pure red turns into its brightness: 0.299 x 255 is about 76, or 0x4C, in all three parts. The
  // copy taken earlier must stay red, so a copy may not share the changed pixels.
  EXPECT_EQ(DrawTestPixel(port.get(), 0, 0), 0x4C4C4Cu);
  EXPECT_EQ(DrawTestPixel(port.get(), 4, 0), 0xFF0000u);
}

TEST_F(CachedBitmapTest, SharesPicturesOfTheProgramsDialogs) {
  OpenTestResources();
  AddResource(reinterpret_cast<Handle>(Picture(kBlackRGB, upperHalf)), "PICT"_4, 700, nullptr);
  EXPECT_FALSE(GetResBitmap(701));
  const auto alone = GetResBitmap(700);
  gDialogHost.IsProgramDialogCurrent = [] { return true; };
  auto first = GetResBitmap(700);
  // The first bitmap is still held here, so a new one can't get its address by chance and the
  // comparison is sound.
  EXPECT_NE(first.get(), alone.get());
  EXPECT_EQ(first.get(), GetResBitmap(700).get());
  first = {};
  EXPECT_TRUE(GetResBitmap(700));  // made anew
}

}  // namespace
}  // namespace zv
