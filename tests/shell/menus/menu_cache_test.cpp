#include "shell/menus/menu_cache.h"

#include "net/link/menu_bar_load.h"
#include "platform/ui/ui_test.h"
#include "shell/menus/menu_records.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "tests/support/damage.h"

namespace zv {
namespace {

class MenuCacheTest : public StructureResourcesTest {
 protected:
  static constexpr int16_t kBar = 7, kMenu = 8;

  void SetUp() override {
    UiTestStart();
    StructureResourcesTest::SetUp();
    gMenuBars = {kBar};
  }

  static std::string Bar() {
    ByteWriter bar;
    for (const int word : {1, 0, 0, 0, 0, 0, int{kMenu}, 0, 0})
      bar.U16(static_cast<uint16_t>(word));
    return std::string(bar.View());
  }
  static std::string Menu() {
    ByteWriter menu;
    menu.U16(2);
    menu.PStringSlot("File", 16);
    menu.Zeros(6);
    for (const char* text : {"Open", "Quit"}) {
      MenuItemRecord item{};
      item.text = PView(text);
      item.flags = 1;
      menu.Put(item);
    }
    return std::string(menu.View());
  }
  static Counted<UserMenuBar> Load(const std::string& bar, const std::string& menu) {
    EXPECT_TRUE(PutPseudoResource(bar, "BAZv"_4, kBar));
    EXPECT_TRUE(PutPseudoResource(menu, "MENZ"_4, kMenu));
    return UserMenuBar::Load(1);
  }
};

INSTANTIATE_TEST_SUITE_P(Servers, MenuCacheTest, testing::Values(std::vector<std::string>{}));

TEST_P(MenuCacheTest, DamagedMenusAreLeftOut) {
  {
    const Counted<UserMenuBar> whole = Load(Bar(), Menu());
    ASSERT_TRUE(whole);
    ASSERT_EQ(whole->Menus().size(), 1u);
    EXPECT_EQ(whole->Menus()[0]->Items().size(), 2u);
  }
  std::mt19937 random(1);
  for (int round = 0; round < 60; ++round) {
    const std::string bar = round % 2 ? Bar() : Damaged(Bar(), random) + " ";
    const Counted<UserMenuBar> loaded = Load(bar, Damaged(Menu(), random) + " ");
    if (!loaded) continue;
    for (const auto& menu : loaded->Menus()) {
      const auto count = static_cast<int16_t>(menu->Items().size());
      EXPECT_LE(count, 2);
      for (int16_t position = -1; position < 5; ++position)
        EXPECT_LE(menu->GetMenuItemIndexFromPosition(position), count);
    }
  }
}

}  // namespace
}  // namespace zv
