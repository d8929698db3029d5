// What others get of a page: its picture, wherever it is played.
#include "chart/document/objects/object_drawing.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/storage/page_picture.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_shapes.h"
#include "tests/chart/document/random_page.h"
#include "tests/chart/editor/area_fixture.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

// Draws random pages twice, once from their objects and once by playing the picture made of them,
// and counts the dots that one has and the other lacks. Both drawings go into worlds of the same
// size and are moved by the same offset, since dots are compared by position. The picture is then
// played under a narrower clip, which must leave the rest of the sheet untouched.
constexpr Rect kSheet{0, 0, 700, 1000};
constexpr Point kPlace{10, 20};

// Pictures know whole pixels alone: each dot of one is in the other, there or beside it.
int CountMissing(CGrafPtr a, CGrafPtr b) {
  // Each part runs from 0 to 255: black and white differ by 255 and are told apart, while a middle
  // gray of 128 passes for either.
  constexpr int kHalfOfBlack = 130;
  const auto isAlike = [](uint32_t one, uint32_t other) {
    return std::ranges::none_of(std::array{0, 8, 16}, [&](int part) {
      return std::abs(int(one >> part & 0xFF) - int(other >> part & 0xFF)) > kHalfOfBlack;
    });
  };
  int missing = 0;
  // The outermost dots are left out because the search below reaches one dot to each side.
  for (int16_t v = 1; v < kSheet.bottom - 1; ++v) {
    const Rect row{v, 0, int16_t(v + 1), kSheet.right};
    if (DrawTestHash(a, row) == DrawTestHash(b, row)) continue;
    for (int h = 1; h < kSheet.right - 1; ++h) {
      const uint32_t dot = DrawTestPixel(a, h, v);
      bool isThere = isAlike(dot, DrawTestPixel(b, h, v));
      // i runs over a square of three by three: 5 is the dot to the right in the same row, 4 the
      // dot itself.
      for (int i = 0; i < 9 && !isThere; ++i)
        isThere = isAlike(dot, DrawTestPixel(b, h + i % 3 - 1, v + i / 3 - 1));
      missing += !isThere;
    }
  }
  return missing;
}

// Of the objects themselves, or of their picture in the same place.
OwnedWorld Drawn(const ChartObjectList& objects, PicHandle picture) {
  DocRect ink = InkBounds(*objects.front());
  for (const ChartObjectRef& object : objects) ink.Include(InkBounds(*object));
  OwnedWorld world = MakeWorld(kSheet);
  const StPort port(world.get());
  EraseRect(&kSheet);
  Rect frame{};
  QDGetPictureBounds(picture, &frame);
  OffsetRect(&frame, kPlace.h, kPlace.v);
  const ObjectDrawing drawing{{{ink.top, ink.left}, kPlace}, true};
  ClipRect(&frame);
  DrawObjects(objects, drawing, ink);
  return world;
}

OwnedWorld Played(PicHandle picture, const Rect& clip) {
  OwnedWorld world = MakeWorld(kSheet);
  const StPort port(world.get());
  EraseRect(&kSheet);
  Rect frame{};
  QDGetPictureBounds(picture, &frame);
  OffsetRect(&frame, kPlace.h, kPlace.v);
  ClipRect(&clip);
  // The frame keeps the size of the picture's bounds, so nothing is scaled.
  DrawPicture(picture, &frame);
  return world;
}

TEST(PagePicturesTest, LookLikeThePage) {
  constexpr int kRounded = 60;  // at the ends of arcs
  OpenTestResources();
  for (uint32_t seed = 1; seed <= 12; ++seed) {
    RandomPage random(seed);
    const auto page = ChartDocument::Make();
    {
      ChartChange change(*page, ChartUndoKind::kInsert);
      for (int i = random.Number(1, 6); i > 0; --i) change.Add(random.Object(*page));
    }
    const OwnedHandle made = DrawPagePicture(page->GetObjects());
    ASSERT_TRUE(made);
    const auto picture = reinterpret_cast<PicHandle>(made.get());
    const OwnedWorld drawn = Drawn(page->GetObjects(), picture), played = Played(picture, kSheet);
    EXPECT_LT(CountMissing(drawn.get(), played.get()), kRounded) << "page " << seed;
    // Counted both ways, since the first count finds only dots that the picture lost and this one
    // those it added.
    EXPECT_LT(CountMissing(played.get(), drawn.get()), kRounded) << "page " << seed;

    // Its clips lie within those of whoever draws it.
    constexpr Rect kLeft{0, 0, 700, 150}, kRight{0, 150, 700, 1000};
    // An empty clip lets nothing through, so blank is the erased sheet that the right side of part
    // must match.
    const OwnedWorld part = Played(picture, kLeft), blank = Played(picture, {});
    EXPECT_TRUE(LookSame(part.get(), played.get(), kLeft)) << seed;
    EXPECT_EQ(DrawTestHash(part.get(), kRight), DrawTestHash(blank.get(), kRight)) << seed;
  }
}

}  // namespace
}  // namespace zv
