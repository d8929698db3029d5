/*
 * Checks the drawn look and the geometry of theme buttons, frames, tracks and tabs. Drawing goes
 * into small test windows, whose pixels are read back and held against the rectangles that the
 * geometry calls report. A button is also drawn on a page and through a picture, which have to
 * match the window. The scroll bar tests draw nothing: they derive thumbs, hits and dragged values
 * from one ThemeTrackDrawInfo.
 */
#include "platform/ui/ui_appearance.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_controls.h"
#include "tests/platform/draw/draw_fixture.h"

namespace zv {
namespace {

constexpr uint16_t kButtonKinds[] = {0,  1,  2,  3,  4,  5,  6,  8,  10,
                                     11, 12, 13, 14, 15, 19, 20, 26, 27};
constexpr RGBColor kRed{0xFFFF, 0, 0};

// What was drawn in the window lies in this rectangle.
Rect Painted(CGrafPtr window) {
  // Starts inside out, so that the first painted pixel sets all four sides. With nothing painted,
  // it is returned like this.
  Rect bounds, painted{32767, 32767, -32768, -32768};
  GetPortBounds(window, &bounds);
  for (int16_t v = bounds.top; v < bounds.bottom; ++v)
    for (int16_t h = bounds.left; h < bounds.right; ++h) {
      // Background pixels are skipped, so paint in exactly that colour goes unnoticed.
      if (DrawTestPixel(window, h, v) == kPixelMask) continue;
      const Rect pixel{v, h, static_cast<int16_t>(v + 1), static_cast<int16_t>(h + 1)};
      UnionRect(&painted, &pixel, &painted);
    }
  return painted;
}

bool Contains(const Rect& outer, const Rect& inner) {
  Rect both;
  // The union equals outer just when inner adds nothing to it.
  UnionRect(&outer, &inner, &both);
  return both == outer;
}

TEST(ThemeButton, PaintsInsideItsBackgroundBounds) {
  for (const uint16_t kind : kButtonKinds)
    for (const uint32_t state : {0u, 1u, 2u, 7u, 8u})
      for (const uint16_t adornment : {0, 1, 4, 0x80, 0x100}) {
        // A fresh window for each combination, so that earlier paint isn't counted. The bounds
        // leave 15 points free on each side to catch what spills over.
        const TestWindow window(90, 50);
        const ThemeButtonDrawInfo info{state, 1, adornment};
        const Rect bounds{15, 15, 35, 75};
        Rect background;
        DrawThemeButton(&bounds, kind, &info, nullptr, nullptr, nullptr, 0);
        GetThemeButtonBackgroundBounds(&bounds, kind, &info, &background);
        EXPECT_TRUE(Contains(background, Painted(window)))
            << kind << ' ' << state << ' ' << adornment;
      }
}

TEST(ThemeButton, ContentGrowsWithTheButton) {
  const ThemeButtonDrawInfo info;
  for (const uint16_t kind : kButtonKinds) {
    Rect content, larger;
    for (int16_t size = 0; size < 40; ++size) {
      const Rect bounds{5, 5, static_cast<int16_t>(5 + size), static_cast<int16_t>(5 + size)};
      const Rect next{5, 5, static_cast<int16_t>(6 + size), static_cast<int16_t>(6 + size)};
      GetThemeButtonContentBounds(&bounds, kind, &info, &content);
      GetThemeButtonContentBounds(&next, kind, &info, &larger);
      // One point more of button has to give one point more of content, with top and left unmoved,
      // even at sizes smaller than the margins.
      ++content.right, ++content.bottom;
      ASSERT_EQ(content, larger) << kind << ' ' << size;
    }
  }
}

TEST(ThemeButton, LooksTheSameOnPagesAndInPictures) {
  const Rect bounds{5, 5, 25, 65}, all{0, 0, 30, 70};
  const ThemeButtonDrawInfo info{kThemeStatePressed, 0, 0};
  const auto draw = [&] {
    DrawThemeButton(&bounds, kThemeBevelButton, &info, nullptr, nullptr, nullptr, 0);
  };
  const TestWindow window(70, 30);
  draw();
  const uint32_t face = DrawTestPixel(window, 35, 15), edge = DrawTestPixel(window, 35, 5);

  const DrawTestPage page(all);
  SetPort(page.Port());
  draw();
  EXPECT_EQ(DrawTestPixel(page.Port(), 35, 15), face);
  EXPECT_EQ(DrawTestPixel(page.Port(), 35, 5), edge);

  SetPort(window);
  const PicHandle picture = OpenPicture(&all);
  draw();
  ClosePicture();
  // Clears the earlier button, so the pixels compared next can only come from the picture.
  EraseRect(&all);
  DrawPicture(picture, &all);
  EXPECT_EQ(DrawTestPixel(window, 35, 15), face);
  EXPECT_EQ(DrawTestPixel(window, 35, 5), edge);
  KillPicture(picture);
}

struct LabelCall {
  Rect content{};
  RGBColor fore{};
  int16_t depth = 0;
};

void RecordLabel(const Rect* content, uint16_t, const ThemeButtonDrawInfo*, intptr_t userData,
                 int16_t depth, Boolean) {
  auto* call = reinterpret_cast<LabelCall*>(userData);
  *call = {*content, {}, depth};
  GetForeColor(&call->fore);
  // Colour and pen are changed and left so on purpose: DrawThemeButton has to undo this.
  RGBBackColor(&kRed);
  PenSize(7, 7);
}

// The label must find black and not the caller's red, and afterwards the caller must find its own
// colours and pen again.
TEST(ThemeButton, LabelsDrawInANormalStateThatEndsWithThem) {
  const TestWindow window(90, 50);
  const ThemeButtonDrawInfo info;
  const Rect bounds{10, 10, 30, 80};
  RGBForeColor(&kRed);
  PenSize(3, 2);
  LabelCall call;
  DrawThemeButton(&bounds, kThemePushButton, &info, nullptr, nullptr, RecordLabel,
                  reinterpret_cast<intptr_t>(&call));
  EXPECT_EQ(call.content, (Rect{11, 20, 28, 70}));
  EXPECT_EQ(call.fore, RGBColor{});
  EXPECT_EQ(call.depth, 32);

  RGBColor fore, back;
  PenState pen;
  GetForeColor(&fore);
  GetBackColor(&back);
  GetPenState(&pen);
  EXPECT_EQ(fore, kRed);
  EXPECT_EQ(back, (RGBColor{0xFFFF, 0xFFFF, 0xFFFF}));
  // A Point holds the vertical first, so PenSize(3, 2) reads back as 2, 3.
  EXPECT_EQ(pen.pnSize, (Point{2, 3}));
}

TEST(ThemeFrame, LiesOutsideItsRectangle) {
  const Rect rect{10, 10, 30, 60};
  struct {
    OSStatus (*draw)(const Rect*, uint32_t);
    int16_t distance;
  } const frames[] = {
      {DrawThemeEditTextFrame, 1},
      {DrawThemeListBoxFrame, 1},
      {[](const Rect* r, uint32_t) { return DrawThemeFocusRect(r, true); }, 3},
  };
  for (const auto& frame : frames) {
    const TestWindow window(70, 40);
    frame.draw(&rect, kThemeStateActive);
    Rect outer = rect;
    // A negative inset grows the rectangle: with 3, {10, 10, 30, 60} becomes {7, 7, 33, 63}.
    InsetRect(&outer, -frame.distance, -frame.distance);
    EXPECT_EQ(Painted(window), outer);
    const std::string inside = DrawTestText(window, rect);
    EXPECT_EQ(inside.find_first_not_of(".\n"), std::string::npos) << inside;
  }
}

class ThemeScrollBar : public testing::Test {
 protected:
  // 16 thick, 150 long: the track goes from 15 to 135 and shares a line with each arrow.
  ThemeScrollBar() {
    GetThemeScrollBarTrackRect(&kBar, false, &info.bounds);
    info.max = 300;
    info.viewSize = 100;
    info.attributes = kTrackShowThumb;
  }

  int16_t PartAt(int16_t v) {
    const Point at{v, 8};
    Rect track;
    int16_t part;
    // The arrows are asked first; only a point that they don't claim is tried on the track.
    if (!HitTestThemeScrollBarArrows(&kBar, info.enableState, 0, false, at, &track, &part))
      HitTestThemeTrack(&info, at, &part);
    return part;
  }

  static constexpr Rect kBar{0, 0, 150, 16};
  ThemeTrackDrawInfo info;
};

TEST_F(ThemeScrollBar, HasAThumbInProportion) {
  Rect thumb;
  // The thumb's share is viewSize out of max plus viewSize: 100 of 400, so 30 of the track's 120
  // points.
  GetThemeTrackThumbRect(&info, &thumb);
  EXPECT_EQ(thumb, (Rect{15, 0, 45, 16}));  // a quarter of 120
  info.value = 300;
  GetThemeTrackThumbRect(&info, &thumb);
  EXPECT_EQ(thumb, (Rect{105, 0, 135, 16}));
  // The proportional thumb would shrink to nothing here, so it stops at 15 points. The track
  // length times this maximum also exceeds 32 bits.
  info.max = info.value = 2000000000;
  GetThemeTrackThumbRect(&info, &thumb);
  EXPECT_EQ(thumb, (Rect{120, 0, 135, 16}));
}

TEST_F(ThemeScrollBar, KnowsThePartUnderThePoint) {
  // Half of 300 moves the thumb by half of its 90 free points, so it covers 60 to 90. The last
  // point, 150, lies just past the bar.
  info.value = 150;
  struct {
    int16_t at, part;
  } const hits[] = {{3, kUpButtonPart},  {17, kPageUpPart},      {60, kThumbPart},
                    {95, kPageDownPart}, {140, kDownButtonPart}, {150, kNoPart}};
  for (const auto& hit : hits) EXPECT_EQ(PartAt(hit.at), hit.part) << hit.at;
  info.enableState = kTrackNothingToScroll;
  for (const auto& hit : hits) EXPECT_EQ(PartAt(hit.at), kNoPart) << hit.at;
}

TEST_F(ThemeScrollBar, ValueFollowsADraggedThumb) {
  info.value = 100;
  EXPECT_EQ(GetThemeTrackLiveValue(&info, 0), 100);
  // 300 values over 90 free points: 9 points add 30. Drags beyond either end stop at the limits,
  // and with a maximum of 0 the value stays.
  EXPECT_EQ(GetThemeTrackLiveValue(&info, 9), 130);
  EXPECT_EQ(GetThemeTrackLiveValue(&info, 60), 300);
  EXPECT_EQ(GetThemeTrackLiveValue(&info, -1000), 0);
  info.max = 0;
  EXPECT_EQ(GetThemeTrackLiveValue(&info, 9), 100);
}

TEST(ThemeTrack, AmountsGrowUpwards) {
  ThemeTrackDrawInfo slider{.kind = kThemeSliderTrack,
                            .bounds = {0, 0, 118, 18},
                            .max = 10,
                            .attributes = kTrackShowThumb};
  Rect thumb;
  GetThemeTrackThumbRect(&slider, &thumb);
  EXPECT_EQ(thumb, (Rect{100, 0, 118, 18}));
  // The thumb is 18 high and has 100 points to travel for 10 values, with 0 at the bottom, so 30
  // up gives 3.
  EXPECT_EQ(GetThemeTrackLiveValue(&slider, -30), 3);

  const TestWindow window(14, 100);
  const ThemeTrackDrawInfo bar{
      .kind = kThemeProgressTrack, .bounds = {0, 0, 100, 14}, .max = 100, .value = 30};
  DrawThemeTrack(&bar, nullptr, nullptr, 0);
  const auto isBlue = [&](int v) {
    const uint32_t pixel = DrawTestPixel(window, 7, v);
    return (pixel & 255) > (pixel >> 16) + 40;
  };
  // 30 of 100 fills the lowest 30 points, from 70 to 100.
  EXPECT_TRUE(isBlue(75));
  EXPECT_FALSE(isBlue(65));
}

TEST(ThemeTab, FrontTabOpensIntoItsPane) {
  const TestWindow window(100, 60);
  // Tabs reach one line into the pane, which starts at 23. The pane is drawn first, since the
  // front tab has to paint over its edge there while the other leaves it.
  const Rect pane{23, 0, 60, 100}, front{0, 10, 24, 50}, other{0, 49, 24, 90};
  DrawThemeTabPane(&pane, kThemeStateActive);
  const uint32_t edge = DrawTestPixel(window, 95, 23);
  DrawThemeTab(&front, kTabFront, kTabAbove, nullptr, 0);
  DrawThemeTab(&other, kTabOther, kTabAbove, nullptr, 0);
  EXPECT_NE(DrawTestPixel(window, 30, 23), edge);
  EXPECT_EQ(DrawTestPixel(window, 70, 23), edge);
}

TEST(ThemeMetric, UnknownOnesFail) {
  int32_t value = -1;
  EXPECT_EQ(GetThemeMetric(kMetricScrollBarWidth, &value), 0);
  EXPECT_EQ(value, 15);
  EXPECT_NE(GetThemeMetric(7, &value), 0);
}

}  // namespace
}  // namespace zv
