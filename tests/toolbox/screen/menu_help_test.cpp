/*
 * Switches menu items on and off and pops menus up with a scripted user, whose choice is set by
 * UiPopup before each call. The fixture starts the test interface, builds a menu of three colours
 * and records the pause announced to the host. After each test it checks that the interface
 * reports no failure and resets the host, so that its hook doesn't reach later tests.
 */
#include "toolbox/screen/menu_help.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/dialog_host.h"

namespace zv {
namespace {

constexpr int16_t kMenu = 300;

int32_t gAnnounced;

class MenuHelpTest : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    gDialogHost.ExpectPause = [](int32_t seconds) { gAnnounced = seconds; };
    menu = NewMenu(kMenu, "Colours"_p);
    AppendMenu(menu, "Red;Green;Blue"_p);
    InsertMenu(menu, kHierarchicalMenu);
  }
  void TearDown() override {
    EXPECT_EQ(UiFailure(), "");
    gDialogHost = DialogHost();
  }
  MenuRef menu;
};

TEST_F(MenuHelpTest, ItemZeroMeansTheWholeMenu) {
  EnableMenuItemFlag(menu, 2, false);
  EXPECT_TRUE(IsMenuItemEnabled(menu, 1));
  EXPECT_FALSE(IsMenuItemEnabled(menu, 2));
  EnableMenuItemFlag(menu, 0, false);
  for (int16_t item = 0; item <= 3; ++item) EXPECT_FALSE(IsMenuItemEnabled(menu, item));
  EnableMenuItemFlag(menu, 0, true);
  // Item 2 had been switched off by itself, yet enabling item 0 brings it back along with the
  // rest.
  for (int16_t item = 0; item <= 3; ++item) EXPECT_TRUE(IsMenuItemEnabled(menu, item));
}

TEST_F(MenuHelpTest, PopsUpInAFontOfItsOwn) {
  MenuRef more = NewMenu(kMenu + 1, "More"_p);
  AppendMenu(more, "Pink"_p);
  SetMenuItemHierarchicalMenu(menu, 3, more);
  UiPopup("Green");
  // The result holds the menu in the high half and the item in the low half: 300 x 65536 + 2.
  EXPECT_EQ(PopUpMenuSelectAt(menu, 200, 300, 1, 9, 3), kMenu << 16 | 2);
  // The host is told to expect a wait of up to two hours before the menu takes over.
  EXPECT_EQ(gAnnounced, 7200);
  int16_t font;
  uint16_t size;
  GetMenuFont(more, &font, &size);
  // The font is read from the submenu, so it has to be set there too and not just on the menu that
  // pops up.
  EXPECT_EQ(font, 3);
  EXPECT_EQ(size, 9);
}

TEST_F(MenuHelpTest, ObjectsShowTheirMenuWithoutBeingDrawn) {
  WindowRef window;
  const Rect content{100, 100, 400, 500};
  ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &window), 0);
  ShowWindow(window);
  // The hash of the window's pixels is taken before any menu shows. Being equal at the end proves
  // that neither kind of object was drawn.
  const uint64_t before = DrawTestHash(GetWindowPort(window), {0, 0, 300, 400});
  for (const bool isThemeButton : {false, true}) {
    const PopUpObject object{window, {20, 30, 40, 150}, 0, 12, 0, isThemeButton};
    UiPopup("Blue");
    EXPECT_EQ(PopUpMenuControl(object, kMenu, 1), 3);
    UiPopup("");
    EXPECT_EQ(PopUpMenuControl(object, kMenu, 2), 0) << "nothing was chosen";
    EXPECT_EQ(PopUpMenuControl(object, kMenu + 9, 1), 0) << "there is no such menu";
  }
  EXPECT_EQ(DrawTestHash(GetWindowPort(window), {0, 0, 300, 400}), before);
}

}  // namespace
}  // namespace zv
