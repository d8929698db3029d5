/*
 * Draws thumbnails of black pictures into a white square and measures where the dark dots are.
 * This shows both the scale and the position that Thumbnails has chosen, without comparing whole
 * images.
 */
#include "design/toolkit/pictures/thumbnails.h"

#include <algorithm>

#include "design/toolkit/iconeditor/dots.h"
#include "design/toolkit/pictures/picture_edits.h"
#include "platform/base/text_memory.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {
namespace {

class ThumbnailsTest : public StructureResourcesTest {
 protected:
  static constexpr int kSize = 20;

  static int16_t AddBlack(const char* name, int width, int height) {
    // The id starts as 0 and is returned as it stands after the picture has been added.
    NewLibraryPicture entry{name, 0, {}};
    const OwnedHandle picture = PictureOfDots(Dots(width, height, kBlackDot));
    EXPECT_TRUE(AddPictureToLibrary(entry, BytesOfHandle(picture.get())));
    return entry.id;
  }

  // Where something dark is drawn.
  static Rect Drawn(Thumbnails& thumbnails, int16_t picture) {
    const OwnedWorld world = MakeWorld({0, 0, kSize, kSize});
    const StPort inWorld(world.get());
    const Rect all{0, 0, kSize, kSize};
    EraseRect(&all);
    thumbnails.Draw(picture, {0, 0});
    // The rectangle starts inside out, so the first dark dot sets all four sides. If nothing is
    // drawn, right stays 0, which the check for a missing picture relies on.
    Rect drawn{kSize, kSize, 0, 0};
    for (int16_t v = 0; v < kSize; ++v)
      for (int16_t h = 0; h < kSize; ++h) {
        RGBColor colour;
        GetCPixel(h, v, &colour);
        // Colour parts go up to 65535, so anything brighter than about half counts as background.
        if (colour.red > INT16_MAX) continue;
        drawn = {std::min(drawn.top, v), std::min(drawn.left, h),
                 std::max<int16_t>(drawn.bottom, v + 1), std::max<int16_t>(drawn.right, h + 1)};
      }
    return drawn;
  }
};

TEST_P(ThumbnailsTest, ShowPicturesWholeAndInTheMiddle) {
  Thumbnails thumbnails(kSize);
  // 200 by 100 shrinks to 20 by 10, which leaves (20 - 10) / 2 = 5 above. 10 by 40 becomes 5 by
  // 20, and 15 / 2 rounds down to 7 on the left. 8 by 4 already fits, so it isn't enlarged, only
  // centred at 6 and 8.
  const struct {
    const char* name;
    int width, height;
    Rect drawn;
  } cases[] = {{"Wide", 200, 100, {5, 0, 15, 20}},
               {"High", 10, 40, {0, 7, 20, 12}},
               {"Small", 8, 4, {8, 6, 12, 14}}};
  for (const auto& test : cases) {
    const Rect drawn = Drawn(thumbnails, AddBlack(test.name, test.width, test.height));
    EXPECT_TRUE(EqualRect(&drawn, &test.drawn))
        << test.name << ' ' << drawn.top << ' ' << drawn.left << ' ' << drawn.bottom << ' '
        << drawn.right;
  }
  EXPECT_EQ(Drawn(thumbnails, 999).right, 0) << "there is none";
}

INSTANTIATE_TEST_SUITE_P(Server, ThumbnailsTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
