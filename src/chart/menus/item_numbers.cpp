/*
 * Translates menu commands into the numbers that methods use, and back. Both directions try the
 * About command and the table of moved items first, then fall back on a formula with a thousand
 * numbers for each menu. Several numbers may lead to one item, so going there and back need not
 * return the same number.
 */
#include "chart/menus/item_numbers.h"

#include <algorithm>
#include <iterator>

#include "resources/charts/menus.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {
namespace {

constexpr int16_t kFirstMenuId = 0x2000, kMenus = 25;
constexpr int32_t kNumbersOfMenu = 1000, kAboutNumber = 50001;
constexpr int16_t kPageMenu = 2, kChartMenu = 5, kKindsInSpace = 13;

struct Moved {
  int16_t menu, item;
  int32_t number;
};
// The first line of an item is its number; the others are understood, too.
constexpr Moved kMoved[] = {
    {kPageMenu, 1, 1001},   {kPageMenu, 2, 1002},  {kPageMenu, 3, 1013},  {kPageMenu, 4, 1003},
    {kPageMenu, 5, 1004},   {kPageMenu, 6, 1015},  {kPageMenu, 7, 1014},  {kPageMenu, 8, 1006},
    {kPageMenu, 10, 1008},  {kPageMenu, 11, 1009}, {kPageMenu, 12, 1010}, {kPageMenu, 14, 1012},
    {kChartMenu, 1, 4001},  {kChartMenu, 1, 4002}, {kChartMenu, 2, 4003}, {kChartMenu, 3, 4004},
    {kChartMenu, 4, 4005},  {kChartMenu, 5, 4006}, {kChartMenu, 5, 4007}, {kChartMenu, 6, 4008},
    {kChartMenu, 6, 4012},  {kChartMenu, 7, 4009}, {kChartMenu, 8, 4017}, {kChartMenu, 9, 4010},
    {kChartMenu, 11, 4014},
};
// Both numbers lead back to item 6 of menu 5; which one a command gives depends on whether the
// chart is in space.
constexpr int32_t kDepthNumber = 4008, kViewNumber = 4012;
constexpr int16_t kLastBeforeGap = 3;  // of the kinds in space

}  // namespace

int32_t NumberOfPageCommand(int32_t command, bool isChartInSpace) {
  const auto menu = static_cast<int16_t>(MenuOfCommand(command) - kFirstMenuId);
  const int16_t item = ItemOfCommand(command);
  if (command == kAboutChartsCommand) return kAboutNumber;
  if (command == kChartDepthCommand) return isChartInSpace ? kViewNumber : kDepthNumber;
  // The first row with the item wins, so item 1 of menu 5 gives 4001, though 4002 leads to it as
  // well.
  const auto moved = std::ranges::find_if(
      kMoved, [&](const Moved& one) { return one.menu == menu && one.item == item; });
  if (moved != std::end(kMoved)) return moved->number;
  // Item 3 of menu 13 becomes 12003 and item 4 becomes 12005, since 12004 is skipped.
  const bool isBehindGap = menu == kKindsInSpace && item > kLastBeforeGap;
  return (menu - 1) * kNumbersOfMenu + item + (isBehindGap ? 1 : 0);
}

int32_t PageCommandOfNumber(int32_t number) {
  if (number == kAboutNumber) return kAboutChartsCommand;
  const auto commandOf = [](int32_t menu, int32_t item) {
    return MenuCommand(static_cast<int16_t>(kFirstMenuId + menu), static_cast<int16_t>(item));
  };
  const auto moved = std::ranges::find(kMoved, number, &Moved::number);
  if (moved != std::end(kMoved)) return commandOf(moved->menu, moved->item);
  const int32_t menu = number / kNumbersOfMenu + 1, item = number % kNumbersOfMenu;
  // Numbers below 1000 would mean menu 1 and those from 25000 on a menu above 25, so both give 0.
  if (number < kNumbersOfMenu || menu > kMenus) return 0;
  return commandOf(menu, menu == kKindsInSpace && item > kLastBeforeGap ? item - 1 : item);
}

}  // namespace zv
