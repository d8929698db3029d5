/*
 * Checks copying, masking, filling and scrolling of pixels between offscreen worlds, plain bitmaps
 * and a window, and the making of the worlds. Tests paint a small source, run one call and compare
 * single pixels or a text picture in which '#' is black, '.' white and 'a' red. A new world
 * becomes the current port, so drawing goes to the one made last and the order of declarations
 * matters. Rectangles are written top, left, bottom, right, while MoveTo, LineTo and the pixel
 * calls take the column first.
 */
#include "platform/draw/draw_bits.h"

#include <gtest/gtest.h>

#include <cstring>

#include "platform/base/memory.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_screen.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "tests/platform/draw/draw_fixture.h"
#include "tests/platform/draw/draw_world.h"

namespace zv {
namespace {

constexpr RGBColor kRed{0xFFFF, 0, 0}, kYellow{0xFFFF, 0xFFFF, 0}, kGrey{0x8080, 0x8080, 0x8080};

// Source bits 1010 over red, red, white, white pixels, as 0xRRGGBB of the four results.
std::vector<uint32_t> CopyHalves(int mode, const RGBColor& fore, const RGBColor& back,
                                 const RGBColor& target) {
  uint8_t bits[2] = {0xA0, 0};
  const BitMap source{reinterpret_cast<char*>(bits), 2, {0, 0, 1, 4}};
  const TestWorld world(32, source.bounds);
  // The target color is painted while it is the foreground; the colors for the copy are set only
  // afterwards. Pixels 2 and 3 keep the white of a new world.
  RGBForeColor(&target);
  const Rect half{0, 0, 1, 2};
  PaintRect(&half);
  RGBForeColor(&fore);
  RGBBackColor(&back);
  CopyBits(&source, world.Map(), &source.bounds, &source.bounds, static_cast<int16_t>(mode),
           nullptr);
  std::vector<uint32_t> pixels;
  for (int h = 0; h < 4; ++h) pixels.push_back(DrawTestPixel(world, h, 0));
  return pixels;
}

TEST(CopyBits, ModesCombineSourceColorsAndTarget) {
  using Pixels = std::vector<uint32_t>;
  constexpr uint32_t r = 0xFF0000, y = 0xFFFF00, w = 0xFFFFFF, k = 0;
  constexpr RGBColor kBlack{}, kWhite{0xFFFF, 0xFFFF, 0xFFFF};
  const struct {
    int mode;
    Pixels plain, colored;  // black on white over black; red on yellow over black
  } cases[] = {
      {kSrcCopy, {k, w, k, w}, {r, y, r, y}},     {kSrcOr, {k, k, k, w}, {r, k, r, w}},
      {kSrcXor, {w, k, k, w}, {w, k, k, w}},      {kSrcBic, {w, k, w, w}, {y, k, y, w}},
      {kNotSrcCopy, {w, k, w, k}, {y, r, y, r}},  {kNotSrcOr, {k, k, w, k}, {k, r, w, r}},
      {kNotSrcXor, {k, w, w, k}, {k, w, w, k}},   {kNotSrcBic, {k, w, w, w}, {k, y, w, y}},
      {kTransparent, {k, k, k, w}, {r, k, r, w}}, {kModeNothing, {k, k, w, w}, {k, k, w, w}},
  };
  for (const auto& c : cases) {
    // With red on yellow, kSrcOr puts red at set bits and leaves the target at clear ones, giving
    // red, black, red, white. kSrcBic puts the back color at set bits instead, and the two xor
    // modes ignore the colors and invert the target.
    EXPECT_EQ(CopyHalves(c.mode, kBlack, kWhite, kBlack), c.plain) << c.mode;
    EXPECT_EQ(CopyHalves(c.mode, kRed, kYellow, kBlack), c.colored) << c.mode;
  }
}

TEST(CopyBits, ScalesToTheNearestPixelAndKeepsToClipAndMask) {
  const TestWorld source(32, {-1, -2, 2, 2});
  const Rect dot{0, -1, 1, 1};
  PaintRect(&dot);
  const TestWorld target(32, {0, 0, 6, 9});
  const Rect twice{0, 1, 6, 9}, clip{0, 0, 5, 9};
  ClipRect(&clip);
  const OwnedRegion mask = MakeRegion({0, 0, 6, 5});
  // Three rows and four columns double to six and eight. The dot, one row down and one column in,
  // lands on rows 2 and 3 and columns 1 + 2 = 3 to 6; the mask ends before column 5 and cuts off
  // columns 5 and 6.
  CopyBits(source.Map(), target.Map(), &source.Bounds(), &twice, kSrcCopy, mask.get());
  EXPECT_EQ(DrawTestText(target),
            ".........\n"
            ".........\n"
            "...##....\n"
            "...##....\n"
            ".........\n"
            ".........\n");

  // What the source has no pixels for stays.
  const Rect beyond{-1, 0, 2, 6}, to{0, 0, 3, 6};
  EraseRect(&target.Bounds());
  ClipRect(&target.Bounds());
  PaintRect(&target.Bounds());
  CopyBits(source.Map(), target.Map(), &beyond, &to, kSrcCopy, nullptr);
  EXPECT_EQ(DrawTestText(target, to), "..####\n#.####\n..####\n");
}

TEST(CopyBits, OverlappingCopiesMoveThePicture) {
  for (int depth : {1, 8, 32}) {
    const TestWorld world(depth, {0, 0, 3, 12});
    const Rect box{0, 0, 2, 3}, from{0, 0, 2, 10}, to{1, 2, 3, 12};
    FrameRect(&box);
    const Rect inner{0, 4, 1, 9};
    PaintRect(&inner);
    // Moves down one row and right two columns within one map. Row 0 lands on row 1, which has
    // still to be copied itself, so a plain copy from the top down would read pixels it had
    // already overwritten.
    CopyBits(world.Map(), world.Map(), &from, &to, kSrcCopy, nullptr);
    EXPECT_EQ(DrawTestText(world),
              "###.#####...\n"
              "#####.#####.\n"
              "..###.......\n")
        << depth;
  }
}

TEST(CopyBits, DepthsMeetByColor) {
  const Rect box{0, 0, 1, 4};
  const struct {
    int depth;
    std::vector<uint32_t> shown;
  } cases[] = {
      {32, {0xFF0000, 0xFFFF00, 0x808080, 0xFFFFFF}},
      {16, {0xFF0000, 0xFFFF00, 0x848484, 0xFFFFFF}},
      {8, {0xFF0000, 0xFFFF00, 0x888888, 0xFFFFFF}},
      {1, {0x000000, 0xFFFFFF, 0xFFFFFF, 0xFFFFFF}},
  };
  for (const auto& c : cases) {
    const TestWorld source(32, box);
    int16_t h = 0;
    for (const RGBColor& color : {kRed, kYellow, kGrey}) SetCPixel(h++, 0, &color);
    const TestWorld target(c.depth, box);
    CopyBits(source.Map(), target.Map(), &box, &box, kSrcCopy, nullptr);
    const TestWorld back(32, box);
    // Going back to 32 bits shows what the target depth kept. With five bits a channel 0x80
    // becomes 16, which widens to 16 * 8 + 16 / 4 = 0x84.
    CopyBits(target.Map(), back.Map(), &box, &box, kSrcCopy, nullptr);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(DrawTestPixel(back, i, 0), c.shown[i]) << c.depth;
  }
}

TEST(CopyBits, BitMapsKeepTheirBitsWhateverTheColors) {
  // Deep pixels travel as wide rows of bits.
  uint32_t from[3] = {0x12345678, 0x9ABCDEF0, 0x0F1E2D3C}, to[3] = {};
  const BitMap source{reinterpret_cast<char*>(from), 12, {0, 0, 1, 96}};
  const BitMap target{reinterpret_cast<char*>(to), 12, {0, 0, 1, 96}};
  const Rect last{0, 32, 1, 96}, first{0, 0, 1, 64};
  const TestWorld current(32, {0, 0, 1, 1});
  RGBForeColor(&kRed);
  RGBBackColor(&kYellow);
  // Between two plain bitmaps the bits move as they are, and the red and yellow of the current
  // port must not turn up. Bits 32 to 95 are the last two words and arrive as the first two.
  CopyBits(&source, &target, &last, &first, kSrcCopy, nullptr);
  EXPECT_EQ(to[0], from[1]);
  EXPECT_EQ(to[1], from[2]);
  EXPECT_EQ(to[2], 0u);

  // At odd places, with the bits around them untouched.
  uint8_t bits[4] = {0xFF, 0x0F, 0, 0}, result[4] = {0x80, 0, 0, 0x01};
  const BitMap narrow{reinterpret_cast<char*>(bits), 4, {0, 0, 1, 32}};
  const BitMap other{reinterpret_cast<char*>(result), 4, {0, 0, 1, 32}};
  const Rect odd{0, 3, 1, 19}, place{0, 9, 1, 25};
  // Bits 3 to 18 are five ones, four zeros, four ones and three zeros. Placed from bit 9 on they
  // make 0x7C and 0x3C, and the set bits at both ends stay.
  CopyBits(&narrow, &other, &odd, &place, kSrcCopy, nullptr);
  EXPECT_EQ(std::memcmp(result, "\x80\x7C\x3C\x01", 4), 0);
}

TEST(CopyBits, DitheringSpreadsColorsThatTheTargetLacks) {
  const Rect box{0, 0, 32, 32};
  const TestWorld source(32, box);
  RGBForeColor(&kGrey);
  PaintRect(&box);
  const TestWorld target(1, box);
  CopyBits(source.Map(), target.Map(), &box, &box, kDitherCopy, nullptr);
  const std::string text = DrawTestText(target);
  EXPECT_NEAR(std::count(text.begin(), text.end(), '#'), 512, 24);

  // Shrinking takes the mean.
  const Rect black{0, 0, 1, 2}, one{0, 0, 1, 1}, two{0, 0, 2, 2};
  const TestWorld halved(32, two);
  PaintRect(&black);
  const TestWorld shrunk(32, one);
  CopyBits(halved.Map(), shrunk.Map(), &two, &one, kDitherCopy, nullptr);
  EXPECT_EQ(DrawTestPixel(shrunk, 0, 0), 0x808080u);
}

TEST(CopyMask, CopiesWhereTheMaskIsSet) {
  uint8_t bits[4] = {0x60, 0, 0xF0, 0};
  const BitMap mask{reinterpret_cast<char*>(bits), 2, {0, 0, 2, 4}};
  const TestWorld source(32, mask.bounds);
  RGBForeColor(&kRed);
  PaintRect(&mask.bounds);
  const TestWorld target(32, {0, 0, 4, 8});
  // The four-column mask doubles along with the source: 0x60 sets columns 1 and 2, which become 2
  // to 5, and 0xF0 sets the whole lower half.
  CopyMask(source.Map(), &mask, target.Map(), &mask.bounds, &mask.bounds, &target.Bounds());
  EXPECT_EQ(DrawTestText(target), "..aaaa..\n..aaaa..\naaaaaaaa\naaaaaaaa\n");
}

TEST(CopyDeepMask, MixesSourceAndTargetByTheMask) {
  const Rect box{0, 0, 1, 3};
  const TestWorld source(32, box);
  RGBForeColor(&kRed);
  PaintRect(&box);
  const TestWorld mask(32, box);
  constexpr RGBColor kBlack{};
  SetCPixel(0, 0, &kBlack);
  SetCPixel(1, 0, &kGrey);
  const TestWorld target(32, box);
  // A black mask pixel takes the source, a white one keeps the target, and 0x80 mixes them, so
  // green and blue of red over white come to 0x80.
  CopyDeepMask(source.Map(), mask.Map(), target.Map(), &box, &box, &box, kSrcCopy, nullptr);
  EXPECT_EQ(DrawTestPixel(target, 0, 0), 0xFF0000u);
  EXPECT_EQ(DrawTestPixel(target, 1, 0), 0xFF8080u);
  EXPECT_EQ(DrawTestPixel(target, 2, 0), 0xFFFFFFu);
}

TEST(SeedCFill, FillsTheConnectedAreaOfOneColor) {
  const TestWorld world(32, {0, 0, 5, 8});
  const Rect ring{0, 0, 5, 6};
  FrameRect(&ring);
  SetCPixel(2, 2, &kRed);
  uint8_t bits[10];
  std::memset(bits, 0xFF, sizeof bits);
  const BitMap mask{reinterpret_cast<char*>(bits), 2, {0, 0, 5, 8}};
  SeedCFill(world.Map(), &mask, &world.Bounds(), &mask.bounds, 1, 1, nullptr, 0);
  // Each row has two bytes but the mask is eight pixels wide, so the second byte keeps its 0xFF.
  // Row 2 is 0x58, columns 1, 3 and 4, because the red pixel at column 2 is not filled.
  EXPECT_EQ(std::memcmp(bits, "\0\xFF\x78\xFF\x58\xFF\x78\xFF\0\xFF", 10), 0);
  // A seed outside the bounds selects nothing, yet the mask is still written: row 1 falls from
  // 0x78 to 0.
  SeedCFill(world.Map(), &mask, &world.Bounds(), &mask.bounds, 100, 1, nullptr, 0);
  EXPECT_EQ(bits[2], 0);
}

TEST(ScrollRect, MovesPixelsInsideTheClipAndTellsWhatTheyLeft) {
  const TestWorld world(32, {0, 0, 4, 8});
  for (int16_t h = 0; h < 8; h += 2) {
    MoveTo(h, 0);
    LineTo(h, 3);
  }
  const Rect clip{1, 0, 4, 7}, box{0, 0, 3, 8};
  ClipRect(&clip);
  Pattern black;
  BackPat(GetQDGlobalsBlack(&black));
  const OwnedRegion left = MakeRegion();
  // Box and clip share rows 1 and 2 and columns 0 to 6. Row 2 moves up and right into row 1;
  // column 0 of row 1 and all of row 2 are vacated, take the black back pattern and form the
  // region.
  ScrollRect(&box, 1, -1, left.get());
  EXPECT_EQ(DrawTestText(world),
            "#.#.#.#.\n"
            "##.#.#..\n"
            "#######.\n"
            "#.#.#.#.\n");
  EXPECT_TRUE(PtInRgn({1, 0}, left.get()));
  EXPECT_FALSE(PtInRgn({1, 1}, left.get()));
  EXPECT_TRUE(PtInRgn({2, 6}, left.get()));
  EXPECT_FALSE(PtInRgn({2, 7}, left.get()));
}

TEST(GWorld, KeepsBoundsAndReportsWhatCannotBe) {
  GetMainDevice();  // has handles of its own
  const int32_t before = TestLiveHandles();
  const Rect bounds{-3, -5, 2, 4}, wide{0, 0, 1, 4096}, inverted{0, 0, -1, 4};
  for (int depth : {1, 2, 4, 8, 16, 32}) {
    const TestWorld world(depth, bounds);
    EXPECT_EQ(world.Bounds(), bounds);
    EXPECT_EQ((*GetGWorldPixMap(world))->pixelSize, depth);
    EXPECT_EQ((*GetGDevice())->map, GetGWorldPixMap(world));
    // The bounds begin at column -5 and row -3, so this is the first pixel. Its neighbor must stay
    // white; red there would show as green 0.
    SetCPixel(-5, -3, &kRed);
    RGBColor corner;
    GetCPixel(-4, -3, &corner);
    EXPECT_EQ(corner.green, 0xFFFF) << depth;
  }
  EXPECT_EQ(GetGDevice(), GetMainDevice());

  GWorldPtr world;
  EXPECT_EQ(NewGWorld(&world, 5, &bounds, nullptr, nullptr, 0), kDrawDepthError);
  EXPECT_EQ(NewGWorld(&world, 32, &wide, nullptr, nullptr, 0), kDrawRowTooLongError);
  EXPECT_EQ(NewGWorld(&world, 32, &inverted, nullptr, nullptr, 0), kDrawRowTooLongError);
  DrawTestFailWorlds(1);
  EXPECT_EQ(NewGWorld(&world, 32, &bounds, nullptr, nullptr, 0), kDrawMemoryError);
  EXPECT_EQ(world, nullptr);
  // Worlds that were disposed and those that could not be made must leave no handle behind.
  EXPECT_EQ(TestLiveHandles(), before);

  DrawTestScreenDepth(8);
  {
    const TestWorld follower(0, bounds);
    EXPECT_EQ((*GetGWorldPixMap(follower))->pixelSize, 8);
  }
  DrawTestScreenDepth(32);
}

TEST(CopyBits, ShowsWhatItPutsIntoAWindow) {
  const TestWindow window(4, 4);
  const TestWorld world(32, {0, 0, 4, 4});  // is the current port
  const Rect box{1, 1, 3, 3};
  PaintRect(&box);
  CopyBits(world.Map(), GetPortBitMapForCopyBits(window), &box, &box, kSrcCopy, nullptr);
  EXPECT_EQ(DrawTestText(window), "....\n.##.\n.##.\n....\n");
  const OwnedRegion dirty = MakeRegion();
  Rect touched;
  DrawTakeDirty(window, dirty.get());
  // The window is not the current port, yet the copy must mark exactly the box as dirty.
  // TestWindow emptied the dirty region at the start.
  EXPECT_EQ(*GetRegionBounds(dirty.get(), &touched), box);
}

}  // namespace
}  // namespace zv
