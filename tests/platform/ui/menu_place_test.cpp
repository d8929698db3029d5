#include "platform/ui/menu_place.h"

#include <gtest/gtest.h>

#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_test.h"

namespace zv {
namespace {

TEST(MenuPlace, IsBesideTheControlWhereThereIsRoom) {
  UiTestStart(800, 600);
  constexpr uint8_t kTitle[] = {1, 'M'},
                    kItems[] = {9, 'O', 'n', 'e', ';', 'A', ' ', 'T', 'w', 'o'};
  const MenuRef menu = NewMenu(300, kTitle);
  AppendMenu(menu, kItems);
  const auto place = [&](int16_t top, int16_t left, MenuSide side) {
    const Point at = PlaceMenuAt(menu, {top, left, int16_t(top + 20), int16_t(left + 50)}, side);
    return std::pair(at.v - top, at.h - left);
  };
  using Way = std::pair<int, int>;
  EXPECT_EQ(place(100, 100, MenuSide::kBelow), Way(20, 0));
  EXPECT_EQ(place(100, 100, MenuSide::kBeside), Way(0, 50));
  const auto [above, same] = place(570, 100, MenuSide::kBelow);
  EXPECT_LT(above, -20);
  EXPECT_EQ(same, 0);
  const auto [level, left] = place(100, 740, MenuSide::kBeside);
  EXPECT_EQ(level, 0);
  EXPECT_LT(left, -20);
  ReleaseMenu(menu);
}

}  // namespace
}  // namespace zv
