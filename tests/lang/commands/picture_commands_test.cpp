/*
 * Takes one picture of two colours through loading, saving, scaling, compressing and converting,
 * and looks at its size and colours each time. The fixture writes a bitmap and loads it into the
 * variable "picture", from which the tests start. ExpectPicture draws a result and samples both
 * halves, so it works for formats that lose detail too. As each command sets OK anew, scripts copy
 * it into a variable before the next one.
 */
#include "platform/base/bytes.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/image_codecs.h"
#include "platform/ui/ui_test.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/lang/commands/test_documents.h"

namespace zv {
namespace {

constexpr int kWidth = 100, kHeight = 40;

// Its left half is red, its right half blue.
std::string TwoColouredBitmap() {
  // The length must be given, since the text holds zeros. Width and height stand in these bytes
  // too and must change together with the constants.
  std::string image("BM\0\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x64\0\0\0\x28\0\0\0\1\0\x18\0", 30);
  image.resize(54);
  // A row has 300 bytes, a multiple of 4, and so needs no padding. All rows are alike, so it
  // doesn't matter which comes first.
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x)
      image += x < kWidth / 2 ? std::string("\0\0\xFF", 3) : std::string("\xFF\0\0", 3);
  return image;
}

class PictureCommandsTest : public CommandsFixture {
 protected:
  // Each test begins with a loaded picture, the path of its file, and in "other" a path where no
  // file exists yet.
  PictureCommandsTest() {
    UiTestStart();
    WriteTestFile("a.bmp", TwoColouredBitmap());
    Set("file", TextValue(ColonPathOf("a.bmp")));
    Set("other", TextValue(ColonPathOf("other")));
    Run("Load picture(file;picture)");
    EXPECT_EQ(Number("OK"), 1);
  }

  // Of the picture's size and of the colours in its halves.
  static void ExpectPicture(const char* variable, int width, int height) {
    SCOPED_TRACE(variable);
    ASSERT_EQ(Variable(variable).type, kZvPicture);
    const auto picture = reinterpret_cast<PicHandle>(Variable(variable).bytes.data);
    Rect frame;
    QDGetPictureBounds(picture, &frame);
    EXPECT_EQ(frame.right - frame.left, width);
    EXPECT_EQ(frame.bottom - frame.top, height);
    // Whatever its own size, the picture is drawn 100 wide and 40 high, so columns 25 and 75 lie
    // in its left and right halves.
    const OwnedWorld world = MakeWorld({0, 0, 40, 100}, 32);
    const StPort inWorld(world.get());
    const Rect place{0, 0, 40, 100};
    DrawPicture(picture, &place);
    RGBColor left, right;
    GetCPixel(25, 20, &left);
    GetCPixel(75, 20, &right);
    // The limits are loose because a JPEG doesn't give the exact colours back.
    EXPECT_GT(left.red, 0xF000);
    EXPECT_LT(left.blue, 0x1000);
    EXPECT_GT(right.blue, 0xF000);
    EXPECT_LT(right.red, 0x1000);
  }
};

TEST_F(PictureCommandsTest, SaveInEveryFormatWhatTheyLoaded) {
  ExpectPicture("picture", kWidth, kHeight);
  Run("Picture formats(codes;names)\nn:=Array size(codes)");
  EXPECT_GE(Number("n"), 4);
  for (const char* format : {"PICT", "PNGf", "JPEG", "TIFF", "BMPf"}) {
    SCOPED_TRACE(format);
    Set("format", TextValue(format));
    Run("Save picture(other;picture;format)\nsaved:=OK\nLoad picture(other;again)");
    EXPECT_EQ(Number("saved"), 1);
    EXPECT_EQ(Number("OK"), 1);
    ExpectPicture("again", kWidth, kHeight);
    Run("Declare BLOB(image)\nPicture to BLOB(picture;image;format)");
    EXPECT_EQ(Number("OK"), 1);
    EXPECT_GT(GetHandleSize(Variable("image").bytes.data), 100);
    // Else the next format could pass with the file of this one.
    std::filesystem::remove(TestFilePath("other"));
  }
}

TEST_F(PictureCommandsTest, MakeThumbnails) {
  // Without a size a thumbnail is 48 by 48. Mode 5 keeps the proportions, so 100 by 40 in a frame
  // of 50 by 50 becomes 50 by 20. Mode 2 fills the frame and distorts.
  Run("Create thumbnail(picture;centred)\nCreate thumbnail(picture;small;50;50;5)\n"
      "Create thumbnail(picture;stretched;30;60;2)\nCompress picture(picture;\"JPEG\";500)");
  ExpectPicture("centred", 48, 48);
  ExpectPicture("small", 50, 20);
  ExpectPicture("stretched", 30, 60);
  ExpectPicture("picture", kWidth, kHeight);

  // An empty picture must empty the result as well, or the thumbnail made above would remain.
  Run("Declare picture(none)\nCreate thumbnail(none;small)");
  EXPECT_EQ(Variable("small").bytes.size, 0) << "the one before";
}

TEST_F(PictureCommandsTest, LeaveCompressedPicturesInTheirPlace) {
  // Adding 50 moves the picture by 50, and that offset must outlast the compression.
  Run("picture:=picture+50\nCompress picture(picture;\"jpeg\";500)\n"
      "Picture properties(picture;width;height;first;second)");
  EXPECT_EQ(Number("width"), kWidth);
  EXPECT_EQ(Number("second"), 50);
}

TEST_F(PictureCommandsTest, KeepThemInDocumentsThatAreOpen) {
  // The picture is read through the same open document that has just written it, with no closing
  // in between.
  Run("document:=Create document(other)\nWrite picture document(document;picture)\nsaved:=OK\n"
      "Read picture document(document;\"\";0;again)\nClose document(document)");
  EXPECT_EQ(Number("saved"), 1);
  EXPECT_EQ(Number("OK"), 1);
  ExpectPicture("again", kWidth, kHeight);
  // Compressing replaces the picture inside the open document, so loading the file by its path
  // afterwards must find a whole picture. The 3 stands for no open document.
  Run("document:=Open document(other)\nCompress picture document(document;\"jpeg\";500)\n"
      "compressed:=OK\nClose document(document)\nLoad picture(other;smaller)\n"
      "Compress picture document(3;\"jpeg\";500)");
  EXPECT_EQ(Number("compressed"), 1);
  EXPECT_EQ(Number("OK"), 0) << "no document of a method";
  ExpectPicture("smaller", kWidth, kHeight);
}

TEST_F(PictureCommandsTest, MakeImagesOfFewColours) {
  Run("Picture to GIF(picture;gif)\nPicture to BLOB(picture;wbmp;\"WBMP\")");
  const TypedValue& gif = Variable("gif");
  PixelImage image;
  ASSERT_EQ(ReadImage({*gif.bytes.data, static_cast<size_t>(gif.bytes.size)}, image), 0);
  EXPECT_EQ(image.width, kWidth);
  EXPECT_EQ(image.pixels.front(), 0xFFFF0000);
  EXPECT_EQ(image.pixels.back(), 0xFF0000FF);
  // One bit for each of 100 pixels makes 13 bytes a row, and 4 bytes come before the rows: 524 in
  // all.
  EXPECT_EQ(Variable("wbmp").bytes.size, 4 + 13 * kHeight);
}

// A load that fails empties its variable but leaves it a picture, so no method goes on with the
// old one. This holds for a file without a picture and for a missing one.
TEST_F(PictureCommandsTest, SayWhatTheyCannotDo) {
  WriteTestFile("a.bmp", "no picture");
  for (const std::string path : {"file", "other"}) {  // which isn't there
    Run("photo:=picture\nLoad picture(" + path + ";photo)");
    EXPECT_EQ(Number("OK"), 0) << path;
    EXPECT_EQ(Variable("photo").type, kZvPicture) << path;
    EXPECT_EQ(Variable("photo").bytes.size, 0) << path;
  }
  // An unknown format must be refused before a file is created.
  Run("Save picture(other;picture;\"none\")");
  EXPECT_EQ(Number("OK"), 0);
  EXPECT_FALSE(std::filesystem::exists(TestFilePath("other")));

  // The same refusal for a file that exists must change neither its type nor its contents, and the
  // failed compression must leave them alone too.
  Run("Set document type(file;\"DATA\")\nSave picture(file;picture;\"none\")\n"
      "type:=Document type(file)\ndocument:=Open document(file)\n"
      "photo:=picture\nRead picture document(document;\"\";0;photo)\nread:=OK\n"
      "Compress picture document(document;\"jpeg\";500)\ncompressed:=OK\n"
      "Close document(document)");
  EXPECT_EQ(Text("type"), "DATA");
  EXPECT_EQ(Number("read"), 0);
  EXPECT_EQ(Number("compressed"), 0);
  EXPECT_EQ(Variable("photo").bytes.size, 0) << "the one before";
  EXPECT_EQ(ReadTestFile(TestFilePath("a.bmp")), "no picture");
}

}  // namespace
}  // namespace zv
