/*
 * Turns image files into pictures and pictures into image files, and checks what is stored and
 * what is drawn. Most tests make bytes from MakeShade, pass them through Import and draw the
 * picture into a TestWorld, whose pixels are compared with the shade. JPEG data has to stay
 * compressed inside a picture, while other formats become exact pixels. A TestWorld has to exist
 * before anything is drawn or recorded, since the drawing calls work on the current port.
 */
#include "platform/dialogs/still_image.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "platform/base/bytes.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/image_codecs.h"
#include "platform/draw/picture_compressed.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/whole_file.h"
#include "tests/platform/draw/draw_world.h"
#include "tests/platform/draw/picture_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

constexpr int kWidth = 60, kHeight = 40;
// Rectangles go top, left, bottom, right, so the height comes before the width.
constexpr Rect kFrame{0, 0, kHeight, kWidth};

// A smooth shade, as photographs have them.
PixelImage MakeShade() {
  PixelImage image;
  image.SetSize(kWidth, kHeight);
  // Each pixel tells its own place: green is 4 * h, at most 236, and blue is 5 * v, at most 195,
  // so neither spills into the next byte. At h 50 and v 30 they are 200 and 150.
  for (int v = 0; v < kHeight; ++v)
    for (int h = 0; h < kWidth; ++h)
      image.Row(v)[h] = 0xFF800000 | static_cast<uint32_t>(4 * h) << 8 | 5 * v;
  return image;
}

// Picks the importer by the contents of the bytes. On failure it reports the error and returns an
// empty owner. The handle is declared before the importer is opened and freed after it is closed,
// since the importer works on its data.
OwnedPicture Import(std::string_view bytes) {
  const OwnedHandle image(NewHandleOf(bytes.data(), bytes.size()));
  const ComponentInstance importer = OpenDefaultComponent(kGraphicsImporter, ImageTypeOf(bytes));
  PicHandle picture = nullptr;
  EXPECT_EQ(GraphicsImportSetDataHandle(importer, image.get()), 0);
  EXPECT_EQ(GraphicsImportGetAsPicture(importer, &picture), 0);
  CloseComponent(importer);
  return OwnedPicture(picture);
}

std::string Export(const OwnedPicture& picture, OSType format) {
  // Starts empty and is grown by the exporter. Its size is read only after the exporter is closed.
  const OwnedHandle output(NewHandle(0));
  const ComponentInstance exporter = OpenDefaultComponent(kGraphicsExporter, format);
  GraphicsExportSetInputPicture(exporter, picture.get());
  GraphicsExportSetOutputHandle(exporter, output.get());
  EXPECT_EQ(GraphicsExportDoExport(exporter, nullptr), 0);
  CloseComponent(exporter);
  return {*output, static_cast<size_t>(GetHandleSize(output.get()))};
}

// Compares blue, green and red singly. The top byte is left out, so a different alpha doesn't
// count.
void ExpectNear(uint32_t pixel, uint32_t expected, int tolerance) {
  for (int shift : {0, 8, 16})
    EXPECT_NEAR(pixel >> shift & 0xFF, expected >> shift & 0xFF, tolerance) << std::hex << pixel;
}

TEST(StillImage, OthersGetTheFileOfAPhotographWithoutItsNotes) {
  const std::string jpeg = WriteJpeg(MakeShade(), 90);
  EXPECT_EQ(StoredJpegOf(Import(jpeg).get()), jpeg);
  std::string noted = jpeg;
  // Inserted after the two-byte mark that starts a JPEG file. The length 14 counts its own two
  // bytes, the 11 letters and the literal's closing zero, which is why 16 bytes are taken.
  noted.insert(2, std::string("\xFF\xE1\0\x0Eof a camera", 16));
  EXPECT_EQ(StoredJpegOf(Import(noted).get()), jpeg);
  // No JPEG was stored for a PNG, so there is nothing to hand on.
  EXPECT_EQ(StoredJpegOf(Import(WritePng(MakeShade())).get()), "");
  const OwnedPicture photo = Import(jpeg);
  const TestWorld world(32, kFrame);
  const OwnedPicture drawnOn = Record(kFrame, [&photo] {
    DrawPicture(photo.get(), &kFrame);
    MoveTo(3, 3);
    LineTo(30, 30);
  });
  // The stored file would lack the line, so a picture with more than the photograph mustn't pass
  // for one.
  EXPECT_EQ(StoredJpegOf(drawnOn.get()), "");
}

// A photograph of many pixels that shows small.
TEST(StillImage, SmallPhotographsAreTheSameWithFewerPixels) {
  constexpr int kTimes = 16;
  const PixelImage shade = MakeShade();
  PixelImage large;
  large.SetSize(kTimes * kWidth, kTimes * kHeight);
  // Repeats each pixel 16 times both ways, giving 960 by 640. Brought back to 60 by 40, the
  // photograph has to match the shade again.
  for (int v = 0; v < large.height; ++v)
    for (int h = 0; h < large.width; ++h) large.Row(v)[h] = shade.Row(v / kTimes)[h / kTimes];
  const std::string jpeg = WriteJpeg(large, 90);
  PixelImage part;
  // Asks for an eighth of the size: 960 by 640 becomes 120 by 80.
  ASSERT_EQ(ReadImage(jpeg, part, 8), 0);
  EXPECT_EQ(part.width, 2 * kWidth);
  EXPECT_EQ(part.height, 2 * kHeight);
  const OwnedPicture photo = Import(jpeg);
  const TestWorld world(32, kFrame);
  DrawPicture(photo.get(), &kFrame);
  for (const Point at : {Point{0, 0}, {20, 30}, {kHeight - 1, kWidth - 1}})
    ExpectNear(DrawTestPixel(world, at.h, at.v), shade.Row(at.v)[at.h], 8);
}

TEST(StillImage, JpegStaysCompressedOthersBecomePixels) {
  const PixelImage shade = MakeShade();
  const std::string jpeg = WriteJpeg(shade, 90);
  const OwnedPicture small = Import(jpeg), exact = Import(WritePng(shade));
  EXPECT_LT(BytesOf(small).size(), jpeg.size() + 300);
  // The file's bytes stand unchanged in the picture, so importing costs no quality. The 300 bytes
  // above leave room for the picture's own records.
  EXPECT_NE(BytesOf(small).find(jpeg), std::string_view::npos);
  // 8200 is the opcode of a compressed image, which a picture made from a PNG must not need.
  EXPECT_EQ(DrawTestListPicture(exact.get()).find("8200"), std::string::npos);

  const Rect twice{0, 0, 2 * kHeight, 2 * kWidth};
  const TestWorld world(32, twice);
  for (const auto& [picture, tolerance] : {std::pair(&small, 6), {&exact, 0}}) {
    Rect frame;
    EXPECT_EQ(*QDGetPictureBounds(picture->get(), &frame), kFrame);
    // Clears the world so that the first picture can't stand in for the second.
    EraseRect(&twice);
    DrawPicture(picture->get(), &twice);
    // At double size, column 101 and row 60 fall into the source pixel at 50, 30. JPEG may be off
    // by 6, a PNG not at all.
    ExpectNear(DrawTestPixel(world, 2 * 50 + 1, 2 * 30), shade.Row(30)[50], tolerance);
  }
}

// Else the record that it is for may have no room for it.
TEST(StillImage, ALargePngTakesNoMoreRoomThanItsFile) {
  // As plain pixels of four bytes this would take 4,320,000 bytes. The repeated values let it pack
  // well, and the picture has to keep that gain.
  PixelImage photograph;
  ASSERT_EQ(photograph.SetSize(1200, 900), 0);
  for (int v = 0; v < photograph.height; ++v)
    for (int h = 0; h < photograph.width; ++h)
      photograph.Row(v)[h] = 0xFF000000 | static_cast<uint32_t>(h / 5) << 8 | v / 4;
  const std::string png = WritePng(photograph);
  const OwnedPicture picture = Import(png);
  EXPECT_LT(BytesOf(picture).size(), png.size() + 300);
  const TestWorld world(32, kFrame);
  const Rect place{0, 0, 900, 1200};
  // Drawn at full size, so the small world shows just the upper left corner and pixel 50, 30 is
  // the photograph's own.
  DrawPicture(picture.get(), &place);
  ExpectNear(DrawTestPixel(world, 50, 30), photograph.Row(30)[50], 0);
}

// As a camera writes it, which tells how it was held.
std::string WithOrientation(std::string jpeg, char orientation) {
  // The length 0x22 is 34 and leaves out the two bytes of the mark before it, hence 36 in all. The
  // size is given because the zeros would end the text early.
  constexpr std::string_view kTags(
      "\xFF\xE1\0\x22"
      "Exif\0\0"
      "MM\0*\0\0\0\x08"
      "\0\1"
      "\x01\x12\0\3\0\0\0\1\0\0\0\0"
      "\0\0\0\0",
      36);
  std::string tags(kTags);
  // The orientation is a big-endian number of two bytes at 28, so its low byte is at 29.
  tags[29] = orientation;
  return jpeg.insert(2, tags);
}

// Other programs refuse those that begin with a wider region.
TEST(StillImage, PicturesOfImagesAreClippedToTheirFrame) {
  // The clip opcode, then a region of 10 bytes: its size and the rectangle 0, 0, 40, 60, which is
  // kFrame.
  constexpr std::string_view kClip("\0\x01\0\x0A\0\0\0\0\0\x28\0\x3C", 12);
  for (const std::string& image : {WriteJpeg(MakeShade(), 90), WritePng(MakeShade())})
    EXPECT_NE(BytesOf(Import(image)).find(kClip), std::string_view::npos);
}

TEST(StillImage, PhotographsStandUpright) {
  const PixelImage shade = MakeShade();
  const std::string jpeg = WriteJpeg(shade, 98);
  // Where the upper left corner of the file belongs.
  const struct {
    // The value put into the file. The flags say whether width and height change places and at
    // which corner of the drawn frame the file's first pixel lands. For 6 the frame is 40 wide and
    // 60 high, and the pixel is at 39, 0.
    char orientation;
    bool isOnSide, isRight, isBelow;
  } cases[] = {{1, false, false, false}, {2, false, true, false}, {3, false, true, true},
               {4, false, false, true},  {5, true, false, false}, {6, true, true, false},
               {7, true, true, true},    {8, true, false, true}};
  for (const auto& test : cases) {
    SCOPED_TRACE(int{test.orientation});
    const OwnedPicture picture = Import(WithOrientation(jpeg, test.orientation));
    Rect frame;
    QDGetPictureBounds(picture.get(), &frame);
    EXPECT_EQ(frame, (test.isOnSide ? Rect{0, 0, kWidth, kHeight} : kFrame));
    const TestWorld world(32, frame);
    DrawPicture(picture.get(), &frame);
    // The shade's other corners differ from the first by at least 195 in green or blue, so a
    // tolerance of 8 can't hide a wrong turn.
    ExpectNear(DrawTestPixel(world, test.isRight ? frame.right - 1 : 0,
                             test.isBelow ? frame.bottom - 1 : 0),
               shade.Row(0)[0], 8);
  }
}

TEST(StillImage, HalfAPhotographIsRefused) {
  const std::string jpeg = WriteJpeg(MakeShade(), 90);
  EXPECT_TRUE(Import(jpeg.substr(0, jpeg.size() - 2))) << "only the mark of the end is missing";
  const OwnedHandle half(NewHandleOf(jpeg.data(), jpeg.size() * 2 / 3));
  ComponentInstance importer = OpenDefaultComponent(kGraphicsImporter, "JPEG"_4);
  PicHandle picture = nullptr;
  // Handing over the data succeeds, as it isn't decoded yet. The damage shows when the picture is
  // asked for, and then no picture may come out.
  EXPECT_EQ(GraphicsImportSetDataHandle(importer, half.get()), 0);
  EXPECT_NE(GraphicsImportGetAsPicture(importer, &picture), 0);
  EXPECT_EQ(picture, nullptr);
  CloseComponent(importer);
}

TEST(StillImage, ClearPixelsShowWhatLiesBelow) {
  const std::string png(
      "\x89PNG\r\n\x1A\n\0\0\0\rIHDR\0\0\0\1\0\0\0\1\x08\6\0\0\0\x1F\x15\xC4\x89"
      "\0\0\0\x0BIDAT\x78\x9C\x63\x60\0\2\0\0\5\0\1\x7A\x5E\xAB\x3F"
      "\0\0\0\0IEND\xAE\x42\x60\x82",
      68);
  const TestWorld world(32, {0, 0, 1, 1});
  const Rect box{0, 0, 1, 1};
  constexpr RGBColor kRed{0xFFFF, 0, 0};
  // Red goes down first; it has to be still there after the picture is drawn over it.
  RGBForeColor(&kRed);
  PaintRect(&box);
  const OwnedPicture picture = Import(png);
  ASSERT_TRUE(picture);
  DrawPicture(picture.get(), &box);
  EXPECT_EQ(DrawTestPixel(world, 0, 0), 0xFF0000u);
}

TEST(StillImage, ExportersComeInTheirOrderAndGiveTheirFormat) {
  const TestWorld world(32, kFrame);
  const OwnedPicture picture = Record(kFrame, [] {
    const Rect box{10, 10, 30, 50};
    PaintRect(&box);
  });
  // Zeros match any subtype and maker. The last field is the mask for the flags, so only exporters
  // whose lowest flag is 0 are found.
  const ComponentDescription wanted{kGraphicsExporter, 0, 0, 0, 1};
  std::string names;
  // Starting from null gives the first match, and each further call the one after it, until null
  // ends the loop.
  for (Component one = nullptr; (one = FindNextComponent(one, &wanted));) {
    ComponentDescription description;
    const OwnedHandle name(NewHandle(0));
    GetComponentInfo(one, &description, name.get(), nullptr);
    // The name is a Pascal string: its first byte is the length and the letters follow.
    names.append(*name + 1, **name).append(" ");

    const std::string bytes = Export(picture, description.subtype);
    if (description.subtype == "WBMP"_4) {  // for telephones; nothing here reads it
      // Two zero bytes, then width and height. 60 and 40 are below 128, so each takes a single
      // byte.
      EXPECT_EQ(bytes.substr(0, 4), std::string({0, 0, kFrame.right, kFrame.bottom}));
      continue;
    }
    const OwnedPicture again = Import(bytes);
    ASSERT_TRUE(again) << names;
    const Rect all = kFrame;
    EraseRect(&all);
    DrawPicture(again.get(), &all);
    ExpectNear(DrawTestPixel(world, 20, 20), 0, 2);
    ExpectNear(DrawTestPixel(world, 2, 2), 0xFFFFFF, 2);
    // ImageTypeOf gives 0 for a picture file, and Import has to find an importer for that too.
    EXPECT_EQ(ImageTypeOf(bytes), description.subtype == "PICT"_4 ? 0 : description.subtype);
  }
  // The order counts here as well as the set of formats.
  EXPECT_EQ(names, "PICT JPEG PNG TIFF BMP GIF WBMP ");
}

TEST(StillImage, FilesGoByTheirContents) {
  // The ending says text while the contents are a BMP, so a choice made by the name would fail.
  const std::string folder = TestHomeFolder(), path = folder + "/shade.txt";
  ReplaceWholeFile(path, WriteBmp(MakeShade()));
  FSRef ref, parent;
  FSSpec file;
  ASSERT_EQ(FSPathMakeRef(path, &ref), 0);
  ASSERT_EQ(FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &file, &parent), 0);
  ComponentInstance importer;
  ASSERT_EQ(GetGraphicsImporterForFile(&file, &importer), 0);
  PicHandle picture = nullptr;
  EXPECT_EQ(GraphicsImportGetAsPicture(importer, &picture), 0);
  CloseComponent(importer);
  const Rect frame = (*picture)->frame;
  EXPECT_EQ(frame, (Rect{0, 0, kHeight, kWidth}));
  const OwnedPicture owned(picture);

  ReplaceWholeFile(path, "only a text");
  // The same FSSpec now leads to the new contents; on failure the importer is set to null instead
  // of keeping the closed one.
  EXPECT_EQ(GetGraphicsImporterForFile(&file, &importer), kImageUnreadable);
  EXPECT_EQ(importer, nullptr);

  // Eight gibibytes, mostly a hole that takes no room on disk. The wide type is needed because an
  // int can't be shifted that far.
  std::filesystem::resize_file(path, uintmax_t{1} << 33);  // nobody can hold that
  EXPECT_EQ(GetGraphicsImporterForFile(&file, &importer), kErrNoMemory);
}

TEST(StillImage, CompressesImagesAndKeepsTheRest) {
  const OwnedPicture exact = Import(WritePng(MakeShade()));
  const TestWorld world(32, kFrame);
  const OwnedPicture picture = Record(kFrame, [&] {
    const Rect all = kFrame, box{2, 2, 6, 9};
    DrawPicture(exact.get(), &all);
    FrameRect(&box);
    PicComment(140, 0, nullptr);
  });
  const OwnedPicture compressed = PictureOf(""), same = PictureOf("");
  // Only the image is compressed. The frame and the comment have to follow it unchanged and in
  // their order, as the list below shows.
  EXPECT_EQ(CompressPicture(picture.get(), compressed.get(), 0x200, "jpeg"_4), 0);
  EXPECT_LT(BytesOf(compressed).size(), BytesOf(picture).size() / 2);
  const std::string list = DrawTestListPicture(compressed.get());
  EXPECT_NE(list.find("8200"), std::string::npos) << list;
  EXPECT_NE(list.find("frame rect 2 2 6 9\ncomment 140\nend"), std::string::npos) << list;
  EXPECT_EQ(CompressPicture(picture.get(), same.get(), 0x200, "rle "_4), 0);
  // With this codec the picture is copied byte for byte.
  EXPECT_EQ(BytesOf(same), BytesOf(picture));

  const std::string path = TestHomeFolder() + "/document";
  ReplaceWholeFile(path, std::string(512, '\0').append(BytesOf(picture)));
  FSRef ref;
  FSSpec file;
  int16_t fork;
  FSPathMakeRef(path, &ref);
  FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &file);
  ASSERT_EQ(FSpOpenDF(file, kPermReadWrite, &fork), 0);
  // Source and target are the same fork, so the picture has to be read before it is overwritten.
  // The result is shorter, and the comparison to the file's end shows that no old bytes are left
  // behind it.
  EXPECT_EQ(CompressPictureFile(fork, fork, 0x200, "jpeg"_4), 0);
  FSClose(fork);
  std::string bytes;
  ReadWholeFile(path, &bytes);
  EXPECT_EQ(std::string_view(bytes).substr(512), BytesOf(compressed));
}

TEST(StillImage, DamagedCompressionDrawsWhatItCan) {
  const TestWorld world(32, kFrame);
  // Copied into a string, because the imported picture is freed at the end of this statement.
  const std::string whole(BytesOf(Import(WriteJpeg(MakeShade(), 60))));
  const size_t image = whole.find('\x82');
  // A fixed seed gives the same damage on each run, so a failure can be repeated.
  std::mt19937 random(7);
  for (int i = 0; i < 1500; ++i) {
    std::string damaged = whole;
    // Damage starts at the image's opcode and leaves the picture's header alone. Nothing is
    // expected of the pixels: the test passes when all 1500 drawings return.
    damaged[image + random() % (whole.size() - image)] = static_cast<char>(random());
    damaged[image + random() % 160] = static_cast<char>(random());  // placement and description
    DrawPicture(PictureOf(damaged).get(), &kFrame);
  }
}

// What old pictures say where a compressed image can't be shown.
TEST(StillImage, TextOnAnImageShowsOnlyWithoutIt) {
  // The text counts as a notice only if it comes right after the image and lies on it. 0x10 is 16,
  // inside the 20 rows; 0x26 is 38, below them. The shape is an empty rectangle that paints
  // nothing but stands between the two.
  struct {
    const char* name;
    std::string between;  // the image and the text
    int v;                // of the text; the image ends at 20
    bool isNotice;
  } const cases[] = {{"on its place", "", 0x10, true},
                     {"below it", "", 0x26, false},
                     {"behind a shape", std::string("\0\x31\0\0\0\0\0\0\0\0", 10), 0x10, false}};
  const std::string jpeg = WriteJpeg(MakeShade(), 90);
  const Rect all = kFrame;
  for (const auto& one : cases)
    for (const bool known : {true, false}) {
      // Builds the picture by hand, with or without the text, and returns a hash of what it shows.
      const auto draw = [&](bool hasText) {
        ByteWriter bytes;
        bytes.U16(0);
        beRect frame;
        bytes.Put(frame = kFrame);
        bytes.Bytes("\0\x11\2\xFF", 4);
        WriteCompressedImage(bytes, known ? jpeg : "of a lost format", kWidth, kHeight,
                             {0, 0, 20, 30}, kSrcCopy, nullptr);
        // Opcodes in such a picture begin at even offsets, so an odd image is padded.
        if (bytes.Size() & 1) bytes.U8(0);
        bytes.Bytes(one.between);
        if (hasText) {
          bytes.Bytes("\0\x28\0", 3);
          bytes.U8(static_cast<uint8_t>(one.v));
          bytes.Bytes("\0\2\3WWW", 6);
        }
        bytes.Bytes("\0\xFF", 2);
        const TestWorld world(32, kFrame);
        DrawPicture(PictureOf(bytes.View()).get(), &all);
        EXPECT_NE(DrawTestPixel(world, 0, 10), 0xFFFFFFu);  // image or frame
        return DrawTestHash(world, kFrame);
      };
      // Equal hashes mean that the text wasn't shown. That is right only for a notice on an image
      // that can be decoded; in the other five cases it has to appear.
      EXPECT_EQ(draw(true) == draw(false), known && one.isNotice) << one.name << ' ' << known;
    }
}

TEST(StillImage, CompressedPicturesKeepTheirLabels) {
  const OwnedPicture exact = Import(WritePng(MakeShade()));
  const Rect all = kFrame;
  // Compresses an image with a label drawn right after it and on it, just how the notices of the
  // test above look. The label must still show, so the result has to differ from the one with an
  // empty label.
  const auto look = [&](ConstStr255Param label) {
    const TestWorld world(32, kFrame);
    const OwnedPicture picture = Record(kFrame, [&] {
      DrawPicture(exact.get(), &all);
      MoveTo(2, 15);
      DrawString(label);
    });
    const OwnedPicture compressed = PictureOf("");
    EXPECT_EQ(CompressPicture(picture.get(), compressed.get(), 0x200, "jpeg"_4), 0);
    DrawPicture(compressed.get(), &all);
    return DrawTestHash(world, kFrame);
  };
  EXPECT_NE(look("WWW"_p), look(""_p));
}

}  // namespace
}  // namespace zv
