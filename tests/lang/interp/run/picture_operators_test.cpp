/*
 * Black pictures with a known size and place are put into variables, combined by operators in
 * running methods, and checked in two ways. The first test compares size and place, which come
 * from the bounds of the picture and from the trailer behind its data. The second draws the
 * results into an offscreen world and looks at single pixels, since size and place don't tell how
 * two pictures were laid over each other.
 */
#include "lang/interp/run/picture_operators.h"

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

class PictureOperatorsTest : public MethodsTest {
 protected:
  // All black.
  static OwnedValue PictureValue(int16_t width, int16_t height, int16_t left = 0, int16_t top = 0) {
    const StPort before;
    const CGrafPtr port = CreateNewPort();
    // OpenPicture records what is drawn in the current port, so this must come first.
    SetPort(port);
    const Rect frame{0, 0, height, width};
    OwnedHandle data(reinterpret_cast<Handle>(OpenPicture(&frame)));
    PaintRect(&frame);
    ClosePicture();
    DisposePort(port);
    const Size size = GetHandleSize(data.get());
    SetHandleSize(data.get(), size + static_cast<Size>(sizeof(PictureTrailer)));
    // The trailer lies right behind the picture data. The handle is dereferenced after the
    // resizing, which may have moved its block.
    auto& trailer = *reinterpret_cast<PictureTrailer*>(*data + size);
    trailer.top = top;
    trailer.left = left;
    // A mark that Describe looks for, to see that the operators keep this field of the trailer.
    trailer.carried = 7;
    OwnedValue value;
    value.type = kZvPicture;
    value.bytes = {GetHandleSize(data.get()), data.get()};
    // The value owns the handle from here on; without the release it would be disposed of twice.
    data.release();
    return value;
  }

  // Size and place, such as "50x100 at 3,4".
  static std::string Describe(const TypedValue& value) {
    if (value.type != kZvPicture) return "no picture";
    if (!value.bytes.data) return "empty";
    Rect frame;
    QDGetPictureBounds(reinterpret_cast<PicHandle>(value.bytes.data), &frame);
    const auto& trailer = *reinterpret_cast<const PictureTrailer*>(
        *value.bytes.data + value.bytes.size - sizeof(PictureTrailer));
    EXPECT_EQ(trailer.carried, 7);
    return std::to_string(frame.right - frame.left) + "x" +
           std::to_string(frame.bottom - frame.top) + " at " + std::to_string(trailer.left) + "," +
           std::to_string(trailer.top);
  }

  static bool IsBlackAt(const TypedValue& picture, const Rect& place, int16_t h, int16_t v) {
    // The place is both the bounds of the world and the target of the drawing, so h and v count in
    // the same coordinates.
    const OwnedWorld world = MakeWorld(place, 32);
    const StPort inWorld(world.get());
    DrawPicture(reinterpret_cast<PicHandle>(picture.bytes.data), &place);
    RGBColor color;
    GetCPixel(h, v, &color);
    return color.red < 0x1000;
  }
};

TEST_F(PictureOperatorsTest, MoveScaleAndJoin) {
  Set("wide", PictureValue(50, 100, 3, 4));
  Set("other", PictureValue(20, 10, 40, 95));
  Set("torn", BytesValue("torn", kZvPicture));
  Run("none:=wide*0");
  // Side by side the widths add up, 50+50, and one above the other the heights do, 100+10, with
  // the larger of the other measure. Laid over each other, the pictures span 3,4 to 60,105, which
  // makes 57x101.
  const struct {
    const char* expression;
    const char* result;
  } kCases[] = {
      {"wide+10", "50x100 at 13,4"},
      {"wide-10", "50x100 at -7,4"},
      {"wide/5", "50x100 at 3,9"},
      {"10+wide", "50x100 at 13,4"},
      {"wide*0.5", "25x50 at 3,4"},
      {"wide*-1", "empty"},
      {"wide<1", "empty"},
      {"none+1", "empty"},
      {"torn+1", "empty"},
      {"wide+wide", "100x100 at 3,4"},
      {"wide/other", "50x110 at 3,4"},
      {"none+other", "20x10 at 40,95"},
      {"none+none", "empty"},
      {"wide | other", "57x101 at 0,0"},
      {"wide & other", "57x101 at 0,0"},
  };
  for (const auto& it : kCases) {
    EXPECT_EQ(ErrorOf(std::string("r:=") + it.expression), 0) << it.expression;
    EXPECT_EQ(Describe(Variable("r")), it.result) << it.expression;
  }
  EXPECT_EQ(ErrorOf("r:=wide-other"), 70);
  EXPECT_EQ(ErrorOf("r:=wide+\"x\""), 15);
}

// Where both are black, the exclusive one shows white.
TEST_F(PictureOperatorsTest, LayOneOverTheOther) {
  Set("a", PictureValue(20, 20));
  Set("b", PictureValue(20, 20, 10, 10));
  Run("both:=a | b\neither:=a & b");
  const Rect place{0, 0, 30, 30};
  for (const char* name : {"both", "either"}) {
    // The points lie in the first square alone, in the second alone, in neither, and in the
    // overlap from 10 to 20.
    EXPECT_TRUE(IsBlackAt(Variable(name), place, 5, 5)) << name;
    EXPECT_TRUE(IsBlackAt(Variable(name), place, 25, 25)) << name;
    EXPECT_FALSE(IsBlackAt(Variable(name), place, 25, 5)) << name;
    EXPECT_EQ(IsBlackAt(Variable(name), place, 15, 15), name == std::string("both")) << name;
  }
}

}  // namespace
}  // namespace zv
