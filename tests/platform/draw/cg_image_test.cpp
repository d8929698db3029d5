/*
 * Draws through CGImage and CGContext calls and compares exact results, either worlds shown as
 * text or bitmap words. Those words are 0xAARRGGBB with the top row first and colors already
 * multiplied by alpha, while contexts count y from the bottom. The context is released before the
 * pixels are compared.
 */
#include "platform/draw/cg_image.h"

#include <gtest/gtest.h>

#include <array>

#include "platform/draw/draw_test.h"
#include "tests/platform/draw/draw_world.h"

namespace zv {
namespace {

TEST(CGImage, IsClearWhereTheMaskIsWhite) {
  const TestWorld world(32, {0, 0, 2, 3});
  constexpr RGBColor kGrey{0x8000, 0x8000, 0x8000}, kBlue{0, 0, 0xFFFF};
  SetCPixel(1, 0, &kGrey);
  SetCPixel(2, 1, &kBlue);
  CGImageRef image;
  ASSERT_EQ(CreateCGImageFromPixMaps(GetGWorldPixMap(world), GetGWorldPixMap(world), &image), 0);
  EXPECT_EQ(CGImageGetWidth(image), 3u);

  std::array<uint32_t, 6> pixels{};
  CGContextRef context = CGBitmapContextCreate(pixels.data(), 3, 2, 12);
  CGContextDrawImage(context, {0, 0, 3, 2}, image);
  CGContextRelease(context);
  CGImageRelease(image);
  // One map serves as picture and mask, so dark pixels come out opaque. Grey 0x80 gives alpha 0x7F
  // and a color of 0x80 * 0x7F / 0xFF, about 0x40; white gives 0.
  EXPECT_EQ(pixels, (std::array<uint32_t, 6>{0, 0x7F404040, 0, 0, 0, 0xE30000E3}));
}

TEST(CGContext, CountsFromTheBottomAndClearsToWhiteOnPorts) {
  const TestWorld world(32, {0, 0, 4, 8});
  CGContextRef context;
  ASSERT_EQ(CreateCGContextForPort(world, &context), 0);
  CGContextFillRect(context, {0, 0, 8, 4});
  CGContextClearRect(context, {4, 0, 4, 4});
  CGContextSetRGBFillColor(context, 1, 0, 0, 1);
  CGContextBeginPath(context);
  CGContextMoveToPoint(context, 0, 0);
  CGContextAddLineToPoint(context, 6, 0);
  CGContextAddLineToPoint(context, 6, 1);
  CGContextAddLineToPoint(context, 0, 1);
  CGContextClosePath(context);
  CGContextFillPath(context);
  CGContextRelease(context);
  EXPECT_EQ(DrawTestText(world), "####....\n####....\n####....\naaaaaa..\n");
}

TEST(CGContext, BitmapsKeepTheirAlpha) {
  std::array<uint32_t, 4> pixels;
  pixels.fill(0xFFFFFFFF);
  // Two pixels of four bytes need 8 bytes a row, so 4 is refused with null.
  EXPECT_EQ(CGBitmapContextCreate(pixels.data(), 2, 2, 4), nullptr);
  CGContextRef context = CGBitmapContextCreate(pixels.data(), 2, 2, 8);
  CGContextClearRect(context, {0, 0, 2, 1});
  CGContextSetRGBFillColor(context, 0, 0, 1, 0.5);
  CGContextFillRect(context, {0, 0, 1, 1});
  CGContextRelease(context);
  EXPECT_EQ(pixels, (std::array<uint32_t, 4>{0xFFFFFFFF, 0xFFFFFFFF, 0x80000080, 0}));
}

}  // namespace
}  // namespace zv
