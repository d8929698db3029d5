// Every element of each of the toolbox's looks, side by side in its states. With ZV_SHOTS the
// sheets can be looked at.
#include <gtest/gtest.h>

#include <cstdlib>
#include <set>
#include <string>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {
namespace {

// Size of one drawn element and the space to the next, so cells repeat every 98 pixels across and
// every 30 down.
constexpr int32_t kWidth = 90, kHeight = 22, kGap = 8;

// Sets up the toolbox anew for each look. The parameter is the number of the look, used both for
// its handler and for the painter's colour table.
class ToolboxLooksTest : public testing::TestWithParam<int16_t> {
 protected:
  void SetUp() override {
    UiTestStart();
    ASSERT_NE(OpenProgramResources(), -1);
    InstallBridge();
    InstallLooks();
    ToolboxInit(nullptr);
  }
  void TearDown() override { ToolboxShutdown(); }

  // Gives the data that DrawElement takes for some elements through an untyped pointer, so the
  // type has to suit the element: a ScrollBarState for scroll bars, an int32_t for header buttons.
  // The values are static because their addresses outlive the call. Other elements get null.
  static const void* ExtraOf(int32_t element, int32_t state) {
    static const ScrollBarState bar{30, 100, 50},
        pressed{30, 100, 50, ScrollBarState::Pressed::kThumb};
    static const int32_t up = kHeaderSortsUp, down = kHeaderSortsDown, plain = 0;
    if (element == kScrollBarElement) return IsPushed(state) ? &pressed : &bar;
    // Three header buttons in a row are taken: the first is plain, the next sorts up and the third
    // sorts down.
    if (element < kHeaderButtonElement || element > kHeaderButtonElement + 2) return nullptr;
    return element == kHeaderButtonElement       ? &plain
           : element == kHeaderButtonElement + 1 ? &up
                                                 : &down;
  }
};

TEST_P(ToolboxLooksTest, EveryElementShowsItsStates) {
  constexpr int32_t kStates[] = {kElementNormal,         kElementChecked,       kElementMixed,
                                 kElementPushed,         kElementPushedChecked, kElementDisabled,
                                 kElementDisabledChecked};
  constexpr int32_t kElements = 45, kInRow = 2;
  const auto columns = static_cast<int32_t>(std::size(kStates));
  Rect sheet;
  // With 7 states the sheet is 2 * 7 * 98 = 1372 wide. The 45 elements need 45 / 2 + 1 = 23 rows,
  // the last half empty, so it is 690 high.
  SetRect(&sheet, 0, 0, kInRow * columns * (kWidth + kGap),
          (kElements / kInRow + 1) * (kHeight + kGap));
  const OwnedWorld world = MakeWorld(sheet, 32);
  VPainter painter(world.get(), true);
  // The roles are looked up in the colours of the look under test, so the ground of the sheet is
  // that look's own face colour.
  painter.SetColorTableKind(GetParam());
  painter.SetFillColorIndex(kFaceRole);
  painter.FillRect({0, 0, sheet.right, sheet.bottom});
  VStr<31> caption;
  caption.FromCString("Caption");
  for (int32_t element = 0; element < kElements; ++element) {
    // Holds one hash for each distinct picture, so its size tells how many states can be told
    // apart.
    std::set<uint64_t> looks;
    for (int32_t state = 0; state < columns; ++state) {
      // Element 3 in its third state stands at x = (1 * 7 + 2) * 98 = 882 and y = 1 * 30.
      const int32_t x = (element % kInRow * columns + state) * (kWidth + kGap);
      const int32_t y = element / kInRow * (kHeight + kGap);
      GetLookHandler(GetParam())
          ->DrawElement(painter, element, kStates[state], x, y, kWidth, kHeight, &caption,
                        ExtraOf(element, kStates[state]));
      Rect cell;
      SetRect(&cell, x, y, x + kWidth, y + kHeight);
      looks.insert(DrawTestHash(world.get(), cell));
    }
    const bool isButton =
        element == kButtonElement || element == kRadioButtonElement || element == kCheckBoxElement;
    // Push buttons, radio buttons and check boxes must show at least four different pictures in
    // the seven states. Others may look alike in all of them.
    EXPECT_GE(looks.size(), isButton ? 4U : 1U) << element;
  }
  if (const char* folder = getenv("ZV_SHOTS")) {
    DrawTestPNG(world.get(),
                std::string(folder) + "/toolbox_look" + std::to_string(GetParam()) + ".png");
  }
}

INSTANTIATE_TEST_SUITE_P(Looks, ToolboxLooksTest, testing::Values(1, 2, 6));

}  // namespace
}  // namespace zv
