#include "lang/commands/menu_item_text.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/platform/ui/ui_fixture.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

class MenuItemTextTest : public UiTest {
 protected:
  // "a|b" are two items.
  static std::string ItemsOf(std::string_view text) {
    const MenuRef menu = NewMenu(1000, PStr<7>("Menu"));
    AppendMenuItemsFromText(menu, text);
    std::string all;
    for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
      Str255 name;
      GetMenuItemText(menu, item, name);
      all += (item > 1 ? "|" : "") + std::string(PView(name));
    }
    DisposeMenu(menu);
    return all;
  }
};

// Methods take the chosen number for the element of an array whose texts they have joined.
TEST_F(MenuItemTextTest, CountsItemsWithoutText) {
  const struct {
    const char *text, *items;
  } cases[] = {{"one;two\rthree", "one|two|three"},
               {";customer;supplier", "|customer|supplier"},
               {"one;;three;", "one||three"},
               {"\1one;1\1\1three", "one;1||three"},
               {"", ""}};
  for (const auto& [text, items] : cases) EXPECT_EQ(ItemsOf(text), items) << text;
}

}  // namespace
}  // namespace zv
