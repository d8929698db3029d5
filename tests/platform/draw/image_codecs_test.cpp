/*
 * Writes a sample image in several formats and reads it back, and reads GIF and BMP data made here
 * for cases such as interlacing and runs. LargestDifference compares images with a tolerance, as
 * JPEG and the GIF palette change colours. Cut and damaged data goes through ReadImage too, often
 * without a check of the result: there the reader only has to come back.
 */
#include "platform/draw/image_codecs.h"

#include <gif_lib.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>

namespace zv {
namespace {

constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF;

// Odd sizes, and every corner another colour.
PixelImage MakeSample() {
  PixelImage image;
  image.SetSize(23, 17);
  for (int v = 0; v < 17; ++v)
    for (int h = 0; h < 23; ++h)
      image.Row(v)[h] = 0xFF000000 | static_cast<uint32_t>(h * 11) << 16 | v * 15 << 8 | (h + v);
  return image;
}

int LargestDifference(const PixelImage& a, const PixelImage& b) {
  // Above the largest possible channel difference of 255, so images of unequal size fail any
  // tolerance used here.
  if (a.width != b.width || a.height != b.height) return 1000;
  int largest = 0;
  for (size_t i = 0; i < a.pixels.size(); ++i)
    for (int shift : {0, 8, 16, 24})
      largest = std::max(largest, std::abs(static_cast<int>(a.pixels[i] >> shift & 0xFF) -
                                           static_cast<int>(b.pixels[i] >> shift & 0xFF)));
  return largest;
}

// Two lines on a screen of 6 x 9, interlaced; colour 3 is clear.
std::string MakeGif() {
  std::string bytes;
  // The library hands its output to this function, with the string as user data. Returning the
  // full count reports success.
  const auto append = [](GifFileType* gif, const GifByteType* from, int count) {
    static_cast<std::string*>(gif->UserData)->append(reinterpret_cast<const char*>(from), count);
    return count;
  };
  int fault;
  GifFileType* gif = EGifOpen(&bytes, append, &fault);
  const GifColorType colors[] = {{0, 0, 0}, {255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
  ColorMapObject* map = GifMakeMapObject(4, colors);
  EGifSetGifVersion(gif, true);
  EGifPutScreenDesc(gif, 6, 9, 2, 0, map);
  const GraphicsControlBlock control{DISPOSAL_UNSPECIFIED, false, 0, 3};
  GifByteType block[4];
  EGifGCBToExtension(&control, block);
  EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, sizeof block, block);
  // The image is 5 wide and starts at column 1 of the screen, so column 0 is covered by nothing.
  EGifPutImageDesc(gif, 1, 0, 5, 9, true, nullptr);
  // Lines go out in interlaced order: every eighth from 0, every eighth from 4, every fourth from
  // 2, then the odd ones. The fourth pixel depends on the row, so a line put in the wrong place
  // can show.
  for (int v : {0, 8, 4, 2, 6, 1, 3, 5, 7}) {
    GifPixelType row[] = {1, 2, 3, static_cast<GifPixelType>(v % 3), 1};
    EGifPutLine(gif, row, 5);
  }
  GifFreeMapObject(map);
  EGifCloseFile(gif, &fault);
  return bytes;
}

// 5 x 2 pixels; the colours are black, red, green, blue.
std::string MakeRunsBmp(char depth, char compression, std::string_view runs) {
  // The pixel data starts at 0x46 = 70: 14 bytes of file header, 40 of image header and 4 colours
  // of 4 bytes. Explicit lengths are needed because the strings contain zeros.
  std::string bytes("BM\0\0\0\0\0\0\0\0\x46\0\0\0\x28\0\0\0\5\0\0\0\2\0\0\0\1\0", 28);
  bytes += depth;
  bytes += '\0';
  bytes += compression;
  bytes.append(15, '\0').append("\4\0\0\0\0\0\0\0", 8);
  bytes.append("\0\0\0\0\0\0\xFF\0\0\xFF\0\0\xFF\0\0\0", 16);
  return bytes.append(runs);
}

TEST(ImageCodecs, ReadWhatTheyWrite) {
  const PixelImage sample = MakeSample();
  struct Format {
    OSType type;
    std::string bytes;
    int tolerance;
  };
  const Format formats[] = {{"PNGf"_4, WritePng(sample), 0},
                            {"TIFF"_4, WriteTiff(sample), 0},
                            {"BMPf"_4, WriteBmp(sample), 0},
                            {"JPEG"_4, WriteJpeg(sample, 98), 12}};
  // A fixed seed makes a failure repeatable.
  std::mt19937 random(3);
  for (const Format& format : formats) {
    EXPECT_EQ(ImageTypeOf(format.bytes), format.type);
    PixelImage image;
    EXPECT_EQ(ReadImage(format.bytes, image), 0) << format.type;
    EXPECT_LE(LargestDifference(image, sample), format.tolerance) << format.type;

    // The step grows with the size, so short prefixes are tried one by one and long ones sparsely.
    for (size_t size = 0; size < format.bytes.size(); size += 1 + size / 8)
      ReadImage(std::string_view(format.bytes).substr(0, size), image);
    for (int i = 0; i < 200; ++i) {
      std::string damaged = format.bytes;
      damaged[random() % damaged.size()] = static_cast<char>(random());
      ReadImage(damaged, image);
    }
  }
}

// They are compressed in another manner.
TEST(ImageCodecs, KeepEachPixelOfLargePhotographsInPng) {
  PixelImage photograph, read;
  ASSERT_EQ(photograph.SetSize(1200, 1000), 0);
  std::mt19937 random(5);
  for (uint32_t& pixel : photograph.pixels) pixel = kOpaque | (random() & 0xFFFFFF);
  ASSERT_EQ(ReadImage(WritePng(photograph), read), 0);
  EXPECT_EQ(read.width, photograph.width);
  EXPECT_TRUE(read.pixels == photograph.pixels);
}

TEST(ImageCodecs, ReadInterlacedGifWithClearPixels) {
  const std::string bytes = MakeGif();
  PixelImage image;
  ASSERT_EQ(ReadImage(bytes, image), 0);
  ASSERT_EQ(image.width, 6);
  ASSERT_EQ(image.height, 9);
  constexpr uint32_t kByRow[] = {0xFF000000, kRed, kGreen};
  for (int v = 0; v < 9; ++v) {
    const std::vector<uint32_t> row(image.Row(v), image.Row(v) + 6);
    // Column 0 lies outside the image and column 3 has the clear index, so both are 0 although the
    // palette has blue for index 3.
    EXPECT_EQ(row, (std::vector<uint32_t>{0, kRed, kGreen, 0, kByRow[v % 3], kRed})) << v;
  }
  for (size_t size = 0; size < bytes.size(); ++size) ReadImage(bytes.substr(0, size), image);
}

// The page behind a drawing shows, and no other colour is lost, however many there are.
TEST(ImageCodecs, MakeWhiteClearInGif) {
  constexpr uint32_t kWhite = 0xFFFFFFFF, kNearlyWhite = 0xFFFEFEFE;
  PixelImage image = MakeSample(), read;
  image.Row(0)[0] = image.Row(5)[7] = kWhite;
  image.Row(5)[8] = kNearlyWhite;
  ASSERT_EQ(ReadImage(WriteGif(image), read), 0);
  EXPECT_EQ(read.Row(0)[0], 0U);
  EXPECT_EQ(read.Row(5)[7], 0U);
  EXPECT_EQ(read.Row(5)[8], kNearlyWhite);
  // White came back as 0, so it has to be restored before the comparison. The tolerance is needed
  // because the sample has 391 pixels of nearly as many colours, and a GIF palette holds 256.
  read.Row(0)[0] = read.Row(5)[7] = kWhite;
  EXPECT_LE(LargestDifference(read, image), 12);

  std::ranges::fill(image.pixels, kWhite);
  ASSERT_EQ(ReadImage(WriteGif(image), read), 0);
  EXPECT_EQ(std::ranges::count(read.pixels, 0U), std::ssize(image.pixels));
}

TEST(ImageCodecs, ReadBmpRunsFromTheBottom) {
  const std::vector<uint32_t> expected{0xFF000000, kRed, kRed, kRed, kGreen,  // above
                                       kBlue,      kRed, kRed, kRed, kGreen};
  // Both hold the same pixels. 0 5 starts five literal pixels, padded to an even length, and 0 0
  // ends the line. 0 2 1 0 skips one pixel, which stays black, then come three red ones and a
  // green one, and 0 1 ends the image. The first row stored is the lower one.
  const std::string bytes[] = {
      MakeRunsBmp(8, 1, {"\0\5\3\1\1\1\2\0\0\0\0\2\1\0\3\1\1\2\0\1", 20}),
      MakeRunsBmp(4, 2, {"\0\5\x31\x11\x20\0\0\0\0\2\1\0\3\x11\1\x20\0\1", 18})};
  for (const std::string& one : bytes) {
    PixelImage image;
    EXPECT_EQ(ReadImage(one, image), 0);
    EXPECT_EQ(image.pixels, expected);
    // Without the last 9 bytes the data stops inside the skip at the start of the second row.
    EXPECT_EQ(ReadImage(one.substr(0, one.size() - 9), image), kImageUnreadable);
  }
}

TEST(ImageCodecs, RefuseSizesThatNobodyCanDraw) {
  std::string bytes = WriteBmp(MakeSample());
  // The width is a little-endian number at offset 18, so a 1 in its third byte adds 65536 to 23.
  bytes[20] = 1;  // 65559 pixels wide
  PixelImage image;
  EXPECT_EQ(ReadImage(bytes, image), kImageUnreadable);
  // Either side fits into 16 bits, but the product is over a billion pixels.
  EXPECT_EQ(image.SetSize(32767, 32767), kImageUnreadable);
  EXPECT_EQ(ReadImage("no image at all", image), kImageUnreadable);

  std::string gif = MakeGif();
  gif.replace(6, 4, "\xFF\x7F\xFF\x0F");  // a screen of 32767 x 4095
  EXPECT_EQ(ReadImage(gif, image), kImageUnreadable);
}

TEST(ImageCodecs, RefuseBmpRunsOfOtherDepths) {
  PixelImage image;
  // Compression 1 means runs of 8-bit pixels and fits no other depth.
  for (const char depth : {1, 4, 16, 24, 32})
    EXPECT_EQ(ReadImage(MakeRunsBmp(depth, 1, {"\3\1\0\1", 4}), image), kImageUnreadable);
}

}  // namespace
}  // namespace zv
