/*
 * Records drawing calls into pictures, plays them into offscreen worlds and compares the pixels
 * with those of direct drawing. Other tests list the recorded steps, look at the raw bytes, or
 * play pictures that were written by hand or damaged. The world made last is the current port,
 * which both recording and playing use, so the order in which worlds are made decides where things
 * are drawn.
 */
#include "platform/draw/draw_picture.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/draw/quickdraw_text.h"
#include "tests/platform/draw/draw_world.h"
#include "tests/platform/draw/picture_fixture.h"

namespace zv {
namespace {

constexpr RGBColor kRed{0xFFFF, 0, 0}, kBlue{0, 0, 0xFFFF};
constexpr Rect kFrame{0, 0, 40, 60};

void DrawAllKinds() {
  const Rect rect{2, 2, 12, 16}, oval{3, 20, 15, 36}, round{4, 40, 20, 58}, arc{20, 2, 38, 20};
  Pattern gray, dark;
  PenSize(2, 1);
  FrameRect(&rect);
  FillOval(&oval, GetQDGlobalsGray(&gray));
  RGBForeColor(&kRed);
  PaintRoundRect(&round, 8, 6);
  PenNormal();
  FrameArc(&arc, 30, 200);
  PolyHandle polygon = OpenPoly();
  MoveTo(24, 20);
  LineTo(40, 24);
  LineTo(30, 38);
  ClosePoly();
  RGBForeColor(&kBlue);
  PaintPoly(polygon);
  KillPoly(polygon);

  const OwnedRegion region = MakeRegion({24, 44, 36, 58});
  DiffRgn(region.get(), MakeRegion({28, 48, 32, 52}).get(), region.get());
  PenMode(kPatXor);
  PenPat(GetQDGlobalsDarkGray(&dark));
  PaintRgn(region.get());
  InvertRect(&rect);
  PenNormal();

  const Rect clip{0, 0, 40, 30};
  ClipRect(&clip);
  MoveTo(0, 39);
  LineTo(59, 0);
  RGBBackColor(&kRed);
  // The pattern is the one fetched for FillOval above, so that call has to stay ahead of this one.
  BackPat(&gray);
  const Rect erased{30, 20, 34, 60};
  EraseRect(&erased);
}

TEST(Picture, PlayedAtItsSizeEqualsDirectDrawing) {
  const TestWorld direct(32, kFrame);
  DrawAllKinds();
  const TestWorld played(32, kFrame);
  const OwnedPicture picture = Record(kFrame, DrawAllKinds);
  // Recording must not draw: the world that was current meanwhile is still all white.
  EXPECT_EQ(DrawTestText(played).find_first_not_of(".\n"), std::string::npos);

  const Rect clip{0, 0, 40, 60};
  ClipRect(&clip);
  RGBForeColor(&kBlue);
  PenSize(3, 3);
  MoveTo(7, 8);
  // The blue, the thick pen and the place set just before must not show in the playback, nor be
  // lost through it. The picture has to start from the state of a fresh port and put the old one
  // back.
  DrawPicture(picture.get(), &kFrame);
  EXPECT_EQ(DrawTestText(played), DrawTestText(direct));

  // The port is as it was.
  PenState pen;
  GetPenState(&pen);
  EXPECT_EQ(pen.pnSize, (Point{3, 3}));
  // Points hold the vertical part first, so MoveTo(7, 8) reads back as 8, 7.
  EXPECT_EQ(pen.pnLoc, (Point{8, 7}));
  RGBColor fore;
  GetForeColor(&fore);
  EXPECT_EQ(fore.blue, 0xFFFF);
  Rect box;
  EXPECT_EQ(*GetRegionBounds(static_cast<CGrafPtr>(played)->clip, &box), clip);

  // Played into another picture it draws the same.
  const OwnedPicture again = Record(kFrame, [&] { DrawPicture(picture.get(), &kFrame); });
  const TestWorld second(32, kFrame);
  DrawPicture(again.get(), &kFrame);
  EXPECT_EQ(DrawTestText(second), DrawTestText(direct));
}

TEST(Picture, RecordsWhatChangedAndNothingElse) {
  const TestWorld world(32, kFrame);
  const Rect clip{-5, 0, 100, 100}, box{0, 0, 8, 8};
  ClipRect(&clip);
  const OwnedPicture picture = Record({10, 20, 30, 40}, [&] {
    PenSize(0, 0);  // places a comment, draws nothing
    MoveTo(500, 1);
    LineTo(500, 1);
    PicComment(140, 0, nullptr);
    const OwnedHandle data(NewHandleOf("abc", 3));
    PicComment(182, 3, data.get());
    PenNormal();
    FrameRect(&box);
    PaintRect(&box);
    HidePen();
    LineTo(0, 0);
    ShowPen();
    SetOrigin(3, 2);
    PaintRect(&box);
    RGBForeColor(&kRed);
    TextSize(9);
    MoveTo(4, 30);
    DrawString("Hello"_p);
    LMSetHiliteMode(0x7F);
    InvertRect(&box);
    SetOrigin(0, 0);
  });
  // State is written when a drawing needs it, so the last SetOrigin leaves no trace, and neither
  // does the line drawn with the pen hidden. A new origin brings the clip along again. Numbers are
  // listed as signed 16-bit values, so the 0xFFFF of red reads -1.
  EXPECT_EQ(DrawTestListPicture(picture.get()),
            "clip -5 0 100 100\n"
            "pen size 0 0\n"
            "line 1 500 1 500\n"
            "comment 140\n"
            "comment 182 616263\n"
            "pen size 1 1\n"
            "frame rect 0 0 8 8\n"
            "paint rect 0 0 8 8\n"
            "origin 3 2\n"
            "clip -5 0 100 100\n"
            "paint rect 0 0 8 8\n"
            "fore -1 0 0\n"
            "text size 9\n"
            "text 30 4 \"Hello\"\n"
            "highlight -19019 -10795 -1\n"
            "highlight next\n"
            "invert rect 0 0 8 8\n"
            "end\n");
  const std::string_view bytes = BytesOf(picture);
  // The size word and the frame take 2 + 8 bytes. Then come the version, 4 bytes, and the header,
  // a 2-byte code with 24 bytes of data: 10 + 4 + 2 + 24 = 40, where the clip, the first step in
  // the list above, must begin.
  EXPECT_EQ(bytes.substr(10, 6), std::string_view("\0\x11\x02\xFF\x0C\0", 6));
  EXPECT_EQ(bytes.substr(40, 2), std::string_view("\0\1", 2));
  EXPECT_EQ((*picture)->size, bytes.size());
  Rect frame;
  EXPECT_EQ(*QDGetPictureBounds(picture.get(), &frame), (Rect{10, 20, 30, 40}));
}

TEST(Picture, CarriesImagesOfEveryDepth) {
  const Rect sizes[] = {{0, 0, 3, 1}, {0, 0, 3, 9}, {0, 0, 2, 300}};
  for (int depth : {1, 2, 4, 8, 16, 32}) {
    for (const Rect& size : sizes) {
      const TestWorld source(depth, size);
      for (int16_t h = 0; h < size.right; h += 3) {
        const RGBColor color{static_cast<uint16_t>(h * 300), 0, static_cast<uint16_t>(h * 100)};
        SetCPixel(h, static_cast<int16_t>(h % 2), &color);
      }
      // The left half, rounded up so that a single column does not become none: 1, 5 and 150
      // columns out of 1, 9 and 300.
      const Rect part{0, 0, size.bottom, static_cast<int16_t>((size.right + 1) / 2)};
      const TestWorld direct(32, size);
      CopyBits(source.Map(), direct.Map(), &part, &part, kSrcCopy, nullptr);
      const TestWorld played(32, size);
      const OwnedPicture picture = Record(size, [&] {
        CopyBits(source.Map(), played.Map(), &part, &part, kSrcCopy, MakeRegion(size).get());
      });
      EXPECT_EQ(DrawTestHash(played, size), DrawTestHash(TestWorld(32, size), size));
      // The temporary world in the check above was the current port for a while, so the playback
      // needs its own world set again.
      SetPort(played);
      DrawPicture(picture.get(), &size);
      EXPECT_EQ(DrawTestText(played), DrawTestText(direct)) << depth << " bits " << size.right;
    }
  }
}

TEST(Picture, ScalesPlacesPensAndText) {
  const Rect frame{10, 10, 20, 20}, box{0, 0, 20, 30}, dot{12, 12, 13, 14};
  const TestWorld world(32, box);
  const OwnedPicture picture = Record(frame, [&] {
    PaintRect(&dot);
    PenSize(1, 2);
    MoveTo(15, 15);
    LineTo(15, 15);
  });
  DrawPicture(picture.get(), &box);
  // Ten rows and columns are played into 20 rows and 30 columns, so heights double and widths
  // triple. Inside the frame the dot is 2, 2, 3, 4 and becomes 4, 6, 6, 12; the pen, 1 wide and 2
  // high at 5, 5, becomes a block 3 wide and 4 high at row 10, column 15.
  const OwnedRegion black = MakeRegion({4, 6, 6, 12});
  UnionRgn(black.get(), MakeRegion({10, 15, 14, 18}).get(), black.get());
  const TestWorld expected(32, box);
  PaintRgn(black.get());
  EXPECT_EQ(DrawTestText(world), DrawTestText(expected));

  const OwnedPicture text = Record({0, 0, 50, 100}, [] {
    MoveTo(10, 40);
    DrawString("Wm"_p);
  });
  const Rect twice{0, 0, 100, 200};
  const TestWorld large(32, twice);
  DrawPicture(text.get(), &twice);
  const TestWorld wanted(32, twice);
  TextSize(24);
  MoveTo(20, 80);
  DrawString("Wm"_p);
  EXPECT_EQ(DrawTestText(large), DrawTestText(wanted));
}

TEST(Picture, PlaysTheOldVersion) {
  ByteWriter bytes;
  for (int word : {0, 0, 0, 4, 8}) bytes.U16(static_cast<uint16_t>(word));
  // Version 1 has codes of one byte, unlike the two-byte codes of the pictures recorded above.
  bytes.Bytes("\x11\x01", 2);
  bytes.Bytes("\x0E\0\0\0\xCD", 5);               // red
  bytes.Bytes("\x31\0\0\0\1\0\1\0\3", 9);         // paint two pixels
  bytes.Bytes("\x90\0\2\0\0\0\0\0\1\0\x08", 11);  // one row of 8 bits
  bytes.Bytes("\0\0\0\0\0\1\0\x08\0\3\0\0\0\4\0\x08", 16);
  // Mode 1 paints set bits only, in the red from above: 0xA5 is 10100101, which shows as a.a..a.a
  // in row 3, the top of the destination.
  bytes.Bytes("\0\1\xA5\0", 4);
  bytes.Bytes("\xFF", 1);
  const Rect box{0, 0, 4, 8};
  const TestWorld world(32, box);
  DrawPicture(PictureOf(bytes.View()).get(), &box);
  EXPECT_EQ(DrawTestText(world), ".aa.....\n........\n........\na.a..a.a\n");
}

TEST(Picture, SurvivesDamage) {
  const TestWorld world(32, kFrame);
  const TestWorld image(8, {0, 0, 5, 20});
  SetPort(world);
  const OwnedPicture picture = Record(kFrame, [&] {
    DrawAllKinds();
    const Rect box = image.Bounds();
    CopyBits(image.Map(), world.Map(), &box, &box, kSrcCopy, MakeRegion(box).get());
    CopyBits(world.Map(), world.Map(), &box, &box, kTransparent, nullptr);
    MoveTo(5, 5);
    DrawString("abc"_p);
    PicComment(150, 0, nullptr);
  });
  const std::string whole(BytesOf(picture));
  // Cuts the picture at each length up to 40 bytes and in growing steps after that. Nothing is
  // compared, since the test is that playing comes to an end without a crash.
  for (size_t size = 0; size < whole.size(); size += 1 + size / 40)
    DrawPicture(PictureOf(whole.substr(0, size)).get(), &kFrame);

  // The fixed seed gives the same damage on each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int i = 0; i < 1500; ++i) {
    std::string damaged = whole;
    for (int n = 0; n < 3; ++n) damaged[random() % damaged.size()] = static_cast<char>(random());
    DrawPicture(PictureOf(damaged).get(), &kFrame);
  }
  const OwnedPicture giant = Record(kFrame, [] {
    TextFace(kFaceShadow);
    TextSize(INT16_MAX);
    MoveTo(-3000, 9000);
    DrawString("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz"_p);
  });
  DrawPicture(giant.get(), &kFrame);
  DrawPicture(nullptr, &kFrame);
  Rect bounds;
  EXPECT_EQ(*QDGetPictureBounds(nullptr, &bounds), Rect{});
}

// Whatever the port has filled last.
TEST(Pictures, BeginWithSolidFills) {
  const TestWorld world(32, kFrame);
  const Rect box{5, 5, 20, 20};
  Pattern black;
  GetQDGlobalsBlack(&black);
  const PicHandle picture = OpenPicture(&kFrame);
  FillRect(&box, &black);
  ClosePicture();
  const Pattern white{};
  // Wipes the frame and leaves white as the last fill of the port. The pixel turns black only if
  // the playback does not take that white over for the recorded fill.
  FillRect(&kFrame, &white);
  DrawPicture(picture, &kFrame);
  KillPicture(picture);
  EXPECT_EQ(DrawTestPixel(world, 10, 10), 0u);
}

}  // namespace
}  // namespace zv
