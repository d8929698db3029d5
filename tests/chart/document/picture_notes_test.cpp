// What pictures of pages tell other programs.
#include <gtest/gtest.h>

#include <sstream>

#include "chart/document/storage/page_picture.h"
#include "platform/draw/draw_test.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

constexpr DocRect kBox{0, 0, -UnitsOfPixels(40), UnitsOfPixels(100)};

// The object must be of a kind that has a line, as the result of LineOf is used unchecked.
ChartObject Lined(ChartObject object) {
  *LineOf(object) = LineStyle::Solid();
  return object;
}
ChartObject Turned(ChartObject object, int16_t degrees) {
  object.rotation = degrees;
  return object;
}
ChartObject Arrow(uint8_t ends) {
  ChartObject line = Lined(MakeLine({0, 0}, {-UnitsOfPixels(40), UnitsOfPixels(100)}));
  line.As<ChartObject::Line>()->ends = ends;
  return line;
}
ChartObject Group(const ChartObject& member) {
  return MakeGroup({std::make_shared<const ChartObject>(member)});
}

// Comments by their numbers, with what is drawn; those of exact widths and soft edges left out.
std::string Recorded(const ChartObject& object) {
  // Draws the object alone and shortens the list of drawing operations to one word each: comments
  // by number, text and images by operation, frames and paints by shape. A blank follows each
  // word, so the expected strings end with one.
  const OwnedHandle picture = DrawPagePicture({std::make_shared<const ChartObject>(object)});
  std::istringstream list(DrawTestListPicture(reinterpret_cast<PicHandle>(picture.get())));
  std::string told, operation, what;
  for (std::string line; std::getline(list, line);) {
    std::istringstream words(line);
    words >> operation >> what;
    if (operation == "comment" && what != "100" && what != "182") told += what + " ";
    if (operation == "text" || operation == "image") told += operation + " ";
    if (operation == "frame" || operation == "paint") told += what + " ";
  }
  return told;
}

TEST(PictureNotesTest, SayWhatTheObjectsAre) {
  OpenTestResources();
  const ChartObject text = MakeText(kBox, "Hello", {}), frame = Lined(MakeRectangle(kBox));
  const ChartObject triangle = MakePolygon({{0, 0}, {-40960, 0}, {-40960, 40960}}, true);
  const struct {
    const char* what;
    ChartObject object;
    std::string told;
  } kCases[] = {
      {"an oval", Lined(MakeArc(kBox)), "oval "},
      {"a turned one, once for screens", Turned(Lined(MakeArc(kBox)), 30),
       "202 200 oval 201 190 polygon 191 "},
      {"a text", text, "150 text 151 "},
      {"a turned text", Turned(text, 30), "150 image 154 text 151 "},
      {"a text that reads upward", Turned(text, 90), "202 200 text 201 190 image 191 "},
      {"arrows", Arrow(3), "172 173 polygon "},
      {"a line without arrows", Arrow(0), "polygon "},
      {"a polygon", Lined(triangle), "160 165 polygon 161 "},
      {"groups", Group(Group(frame)), "140 140 rect 141 141 "},
  };
  // A turned oval is told twice: unturned between 200 and 201, with the rotation left to the
  // program that reads it, and as a finished polygon between 190 and 191. Text at 30 degrees
  // becomes an image between 150 and 151, while at 90 it is still drawn as text first. Nested
  // groups nest their pairs of 140 and 141.
  for (const auto& [what, object, told] : kCases) EXPECT_EQ(Recorded(object), told) << what;
}

TEST(PictureNotesTest, TurnAroundTheMiddle) {
  const OwnedHandle picture = DrawPagePicture(
      {std::make_shared<const ChartObject>(Turned(Lined(MakeRectangle(kBox)), 90))});
  const std::string list = DrawTestListPicture(reinterpret_cast<PicHandle>(picture.get()));
  // The middle of a box 40 high and 100 wide is 20 down and 50 across. As fixed-point numbers with
  // 16 bits of fraction these are 00140000 and 00320000.
  EXPECT_NE(list.find("comment 202 0014000000320000"), std::string::npos) << list;
  // The angle is told the other way round: 90 degrees become 360 - 90 = 270, which is 010E.
  EXPECT_NE(list.find("comment 200 0000010E010E0000"), std::string::npos) << list;
}

}  // namespace
}  // namespace zv
