/*
 * Draws single elements of look 1 into a small offscreen world and compares the results as text,
 * so a test can say which drawings must differ and which must match without keeping a stored
 * picture. Draw paints through the painter that SetUp put on the port and reads the box back from
 * that same port. Drawings begin at the same corner, one over the other, so a result is kept as a
 * string before the next is made. The last test paints nothing and asks the look handler for its
 * colours and fonts.
 */
#include "toolbox/controls/look/mac_look.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/files/resources.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/startup.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {
namespace {

constexpr int16_t kClassicLook = 1;

class MacLookTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    InstallBridge();
    InstallLooks();
    ToolboxInit(nullptr);
    const Rect bounds{0, 0, 40, 40};
    ASSERT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
    painter = std::make_unique<VPainter>(port, true);
  }
  // The painter was made on this port, so it goes before the world it draws into.
  void TearDown() override {
    painter.reset();
    DisposeGWorld(port);
    ToolboxShutdown();
  }
  // The size must stay within the 40 by 40 world. Neither a caption nor extra data is passed, so
  // what is compared is the bare element.
  std::string Draw(int32_t element, int32_t state, int32_t width, int32_t height) {
    GetLookHandler(kClassicLook)
        ->DrawElement(*painter, element, state, 0, 0, width, height, nullptr, nullptr);
    Rect box;
    SetRect(&box, 0, 0, width, height);
    return DrawTestText(port, box);
  }

  GWorldPtr port = nullptr;
  std::unique_ptr<VPainter> painter;
};

TEST_F(MacLookTest, ShowsTheStateOfButtons) {
  const std::string normal = Draw(kButtonElement, kElementNormal, 20, 10);
  EXPECT_NE(Draw(kButtonElement, kElementPushed, 20, 10), normal);
  EXPECT_NE(Draw(kButtonElement, kElementChecked, 20, 10), normal);
  EXPECT_EQ(Draw(kButtonElement, kElementDisabled, 20, 10), normal);
  // Flat until it is used.
  const std::string flat = Draw(kFlatButtonElement, kElementNormal, 20, 10);
  EXPECT_EQ(flat, Draw(kPanelElement, kElementNormal, 20, 10));
  EXPECT_EQ(Draw(kFlatButtonElement, kElementPushed, 20, 10),
            Draw(kButtonElement, kElementPushed, 20, 10));
}

TEST_F(MacLookTest, PutsArrowsOnTheirButtons) {
  const std::string box = Draw(kRaisedBoxElement, kElementNormal, 16, 16);
  // Relies on the arrow elements being numbered without gaps, with the pop-up arrow last.
  for (int32_t element = kLeftArrowElement; element <= kPopUpArrowElement; ++element) {
    EXPECT_NE(Draw(element, kElementNormal, 16, 16), box) << element;
  }
  EXPECT_EQ(Draw(kPopUpArrowElement, kElementNormal, 16, 16),
            Draw(kDownArrowElement, kElementNormal, 16, 16));
}

TEST_F(MacLookTest, FollowsTheHighlightColour) {
  const RGBColor colour{0x1111, 0x2222, 0x3333};
  LMSetHiliteRGB(&colour);
  VLookHandler* look = GetLookHandler(kClassicLook);
  // The high bytes of the three parts, 11, 22 and 33, are packed with red lowest, which gives
  // 0x332211.
  EXPECT_EQ(look->GetColor(kPushedFaceRole), 0x332211);
  EXPECT_EQ(look->GetColor(kFaceRole), 0xDDDDDD);
  EXPECT_EQ(look->GetColor(59), -1);
  VStr<63> name;
  int16_t size = 0;
  // Both start as true, so the check below fails unless GetFont itself clears them.
  bool bold = true, italic = true;
  EXPECT_TRUE(look->GetFont(kApplicationFontRole, name, size, bold, italic));
  EXPECT_EQ(size, 10);
  EXPECT_FALSE(name.IsEmpty() || bold || italic || look->GetFont(8, name, size, bold, italic));
}

}  // namespace
}  // namespace zv
