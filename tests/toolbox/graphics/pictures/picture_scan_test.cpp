/*
 * Builds QuickDraw pictures operation by operation and checks how they are scanned for deep,
 * compressed and plain images. BeginPicture writes the header, AddDirectBits and others append
 * operations, and kEnd closes the picture. Some are left open or cut short on purpose, since the
 * scan must stop there without harm.
 */
#include "toolbox/graphics/pictures/picture_scan.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

constexpr uint16_t kVersion = 0x11, kText = 0x28, kDirectBits = 0x9A, kEnd = 0xFF;

ByteWriter BeginPicture() {
  ByteWriter picture;
  picture.Zeros(10);
  picture.U16(kVersion);
  picture.U16(0x02FF);
  return picture;
}

// One row of two pixels.
void AddDirectBits(ByteWriter& picture, uint16_t componentSize, uint16_t packing = 1) {
  picture.U16(kDirectBits);
  picture.U32(0xFF);
  picture.U16(0x8008);
  for (const uint16_t edge : {0, 0, 1, 2}) picture.U16(edge);
  picture.U16(0);
  picture.U16(packing);
  picture.Zeros(18);
  picture.U16(componentSize);
  picture.Zeros(30);
  // The pixels: one row of 8 bytes, as 0x8008 says without its top bit.
  picture.Zeros(8);
}

TEST(PictureScanTest, LimitsTheComponentsOfAllImages) {
  ByteWriter writer = BeginPicture();
  AddDirectBits(writer, 16);
  writer.U16(kText);  // of odd length
  writer.U32(0);
  writer.PString("odd1");
  // Operations start at even offsets, and 2 + 4 + 1 + 4 bytes of text make 11, so one is added.
  writer.U8(0);
  AddDirectBits(writer, 5);
  AddDirectBits(writer, 16);
  writer.U16(kEnd);
  std::string picture(writer.View());
  const std::string before = picture;
  EXPECT_TRUE(LimitPictureComponents(picture));
  int changed = 0;
  for (size_t i = 0; i < picture.size(); ++i) changed += picture[i] != before[i];
  // One byte in each of the two images with 16 bits; the one with 5 stays as it is.
  EXPECT_EQ(changed, 2);
  EXPECT_FALSE(LimitPictureComponents(picture));
}

TEST(PictureScanTest, FindsCompressedImages) {
  for (const uint16_t operation : {0x8100, 0x8200, 0x8201}) {
    ByteWriter picture = BeginPicture();
    picture.U16(operation);
    picture.U32(4);
    // Read as operations, these bytes would be an end and a compressed image.
    picture.U32(0x00FF8200);  // its data isn't looked at
    picture.U16(kEnd);
    EXPECT_EQ(HasCompressedImage(picture.View()), operation != 0x8100) << operation;
  }
}

TEST(PictureScanTest, EndsWithWhatItCannotUnderstand) {
  ByteWriter writer = BeginPicture();
  writer.U16(0x90);  // tells no length
  AddDirectBits(writer, 16);
  std::string picture(writer.View());
  EXPECT_FALSE(LimitPictureComponents(picture));

  ByteWriter whole = BeginPicture();
  AddDirectBits(whole, 16, 4);
  whole.U16(kEnd);
  // Cuts the picture at each possible length; the scan may not change that length.
  for (size_t length = 0; length <= whole.Size(); ++length) {
    std::string part(whole.View().substr(0, length));
    LimitPictureComponents(part);
    EXPECT_EQ(part.size(), length);
  }
}

TEST(PictureScanTest, TellsImagesFromWhatIsDrawn) {
  ByteWriter image = BeginPicture();
  AddDirectBits(image, 8);
  const ByteWriter open = image;
  image.U16(kEnd);
  EXPECT_TRUE(IsPictureOfImages(image.View()));
  EXPECT_FALSE(IsPictureOfImages(open.View()));

  ByteWriter text = open;
  text.U16(kText);
  text.U32(0);
  text.PString("odd1");
  text.U8(0);
  text.U16(kEnd);
  EXPECT_FALSE(IsPictureOfImages(text.View()));

  std::string scaled(image.View());
  // The operation's code ends at 16, then come 50 bytes of pixel map, 8 of source and 8 of target.
  // Both rectangles are zero until the 9 makes them differ.
  constexpr size_t kLastOfPlaces =
      12 + 2 + 2 + 50 + 15;  // the right edge that the image is drawn to
  scaled[kLastOfPlaces] = 9;
  EXPECT_FALSE(IsPictureOfImages(scaled));
}

}  // namespace
}  // namespace zv
