/*
 * Checks how menu bars are built from stored records, kept in step with them and guarded against
 * records that are damaged or can't be read. Bar and Menu write the bytes of one small bar and its
 * menu, and Load stores both as pseudo resources before it builds the bar. Tests then alter the
 * shown menu, the stored bytes or the answers of the server. Where a resource must come from the
 * server again, the test first makes it purgeable and purges it, as a cached copy would hide the
 * refusal.
 */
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
    // Load asks for bar 1, a position in this list and not a resource number; it leads to resource
    // 7.
    gMenuBars = {kBar};
  }

  // Nine 16-bit words, the seventh of which is the number of the menu's resource.
  static std::string Bar() {
    ByteWriter bar;
    for (const int word : {1, 0, 0, 0, 0, 0, int{kMenu}, 0, 0})
      bar.U16(static_cast<uint16_t>(word));
    return std::string(bar.View());
  }
  // The head takes 24 bytes: 2 for the count, 16 for the title and 6 zeros. Tests that patch a
  // record rely on this when they add 24 to the start.
  static std::string Menu(std::initializer_list<const char*> texts = {"Open", "Quit"}) {
    ByteWriter menu;
    menu.U16(static_cast<uint16_t>(texts.size()));
    menu.PStringSlot("File", 16);
    menu.Zeros(6);
    for (const char* text : texts) {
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
    OSErr error;
    return UserMenuBar::Load(1, error);
  }
};

// Each test runs twice, once with a server started without options and once with little-endian
// order.
INSTANTIATE_TEST_SUITE_P(Servers, MenuCacheTest,
                         testing::Values(std::vector<std::string>{},
                                         std::vector<std::string>{"--order=little"}));

// One for each record, or those below would run the methods of others.
TEST_P(MenuCacheTest, ItemsShowTheirTextsAsTheyAre) {
  // Semicolon, slash, parenthesis, less-than, exclamation mark and caret have a meaning in Menu
  // Manager item strings, so each must arrive as plain text here.
  const char* const texts[] = {"Count; sort", "In/Out", "(none)",    "A<B!^1",
                               "-",           "(-",     "Delete all"};
  const Counted<UserMenuBar> bar =
      Load(Bar(), Menu({texts[0], texts[1], texts[2], texts[3], texts[4], texts[5], texts[6]}));
  ASSERT_TRUE(bar);
  const MenuRef menu = bar->Menus()[0]->Menu();
  ASSERT_EQ(CountMenuItems(menu), std::ssize(texts));
  for (int16_t item = 1; item <= std::ssize(texts); ++item) {
    Str255 shown;
    GetMenuItemText(menu, item, shown);
    // "-" and "(-" both become a dividing line, which can't be chosen.
    const bool isLine = item == 5 || item == 6;
    EXPECT_EQ(PView(shown), isLine ? "-" : texts[item - 1]);
    EXPECT_EQ(IsMenuItemEnabled(menu, item), !isLine) << texts[item - 1];
  }
}

// Those that methods insert have no record, and "Quit" stands elsewhere.
TEST_P(MenuCacheTest, ItemsKeepTheirRecordsWhereverMethodsMoveThem) {
  std::string stored = Menu({"Pay", "Quit", "Wipe", "Sort"});
  // Marks the second record, "Quit", as the one with action 27; it then gets kQuitPosition and no
  // place among the items.
  reinterpret_cast<MenuItemRecord*>(stored.data() + 24)[1].action = 27;
  const Counted<UserMenuBar> bar = Load(Bar(), stored);
  ASSERT_TRUE(bar);
  UserMenu& menu = *bar->Menus()[0];
  // The menu shows Pay, Wipe, Sort. Inserting after item 1 gives Pay, New, Wipe, Sort, which makes
  // Wipe the third one to be deleted.
  InsertMenuItem(menu.Menu(), PStr<31>("New"), 1);
  DeleteMenuItem(menu.Menu(), 3);  // "Wipe"
  ASSERT_EQ(CountMenuItems(menu.Menu()), 3);
  // By record, Pay is at 1, Quit elsewhere, Wipe gone and Sort at 3. By position, the items come
  // from records 1, none and 4.
  const int16_t places[] = {1, UserMenu::kQuitPosition, 0, 3}, records[] = {1, 0, 4};
  for (int16_t i = 0; i < 4; ++i) EXPECT_EQ(menu.GetMenuItemPositionFromIndex(i + 1), places[i]);
  for (int16_t i = 0; i < 3; ++i) EXPECT_EQ(menu.GetMenuItemIndexFromPosition(i + 1), records[i]);
  // Numbers count Quit in its old place, between Pay and New. So New at position 2 has number 3,
  // Sort at position 3 has number 4, and numbers outside 1 to 4 give 0.
  const int16_t numbered[] = {0, 1, UserMenu::kQuitPosition, 2, 3, 0};
  for (int number = 0; number < 6; ++number)
    EXPECT_EQ(menu.GetPositionOfNumber(number), numbered[number]) << number;
  for (const int16_t number : {1, 3, 4})
    EXPECT_EQ(menu.GetNumberOfPosition(menu.GetPositionOfNumber(number)), number);
  menu.RebuildMenuItems();
  // Rebuilding goes back to the records: New is dropped and Wipe is at position 2 again.
  EXPECT_EQ(menu.GetMenuItemPositionFromIndex(3), 2);
}

// Others have deleted the first item and renamed the method of the second one since.
TEST_P(MenuCacheTest, AnItemRunsTheMethodThatItsTextHasNow) {
  const Counted<UserMenuBar> bar = Load(Bar(), Menu({"Open", "Pay"}));
  ASSERT_TRUE(bar);
  std::string changed = Menu({"Pay", "Print"});
  reinterpret_cast<MenuItemRecord*>(changed.data() + 24)->method = PView("Pay Bills");
  ASSERT_TRUE(PutPseudoResource(changed, "MENZ"_4, kMenu));
  // Item 2 was loaded as "Pay", which now stands in the first record. The search goes by text, so
  // it finds that record's method and not the one of "Print".
  EXPECT_EQ(PView(bar->Menus()[0]->ReadItem(2).method), "Pay Bills");
  // No stored record has this text any more, so the item keeps what was loaded.
  EXPECT_EQ(PView(bar->Menus()[0]->ReadItem(1).text), "Open");
}

TEST_P(MenuCacheTest, BarsStayWhileTheirListCantBeRead) {
  constexpr ResType kList = "LIBA"_4;
  ByteWriter list;
  list.U16(1);
  list.U16(kBar);
  ASSERT_TRUE(PutPseudoResource(std::string(list.View()), kList, 0));
  gMenuBars.clear();
  ASSERT_TRUE(LoadMenuBars());
  ASSERT_EQ(gMenuBars, std::vector{kBar});
  // Drops the cached list, so that the next call has to ask the server and meets the refusal.
  MakePseudoResourcePurgeable(GetPseudoResource(kList, 0));
  PurgePseudoResourcesForMemory(INT32_MAX);
  server.Refuse("24 -10605");
  LoadMenuBars();
  EXPECT_EQ(gMenuBars, std::vector{kBar});
}

// The bar itself, or only its menu.
TEST_P(MenuCacheTest, ABarWithAMenuThatCantBeReadIsNotShown) {
  // With 0 the first read is refused, that of the bar; with 1 that one passes and the menu is
  // refused.
  for (const std::string after : {"0", "1"}) {
    ASSERT_TRUE(Load(Bar(), Menu()));
    MakePseudoResourcePurgeable(GetPseudoResource("BAZv"_4, kBar));
    MakePseudoResourcePurgeable(GetPseudoResource("MENZ"_4, kMenu));
    PurgePseudoResourcesForMemory(INT32_MAX);
    server.Refuse("24 -10605 " + after);
    OSErr error = 0;
    EXPECT_FALSE(UserMenuBar::Load(1, error)) << after;
    EXPECT_NE(error, 0);
    server.Refuse("");
    // A failed load must leave nothing behind that spoils the next one, and error has to be set
    // back to 0.
    EXPECT_TRUE(UserMenuBar::Load(1, error));
    EXPECT_EQ(error, 0);
  }
}

TEST_P(MenuCacheTest, ADamagedMenuTakesNoOtherAlong) {
  // Two bytes are far short of the 24 of a menu's head. The bar must load without that menu, both
  // now and after the purge, when it is read anew.
  ASSERT_TRUE(Load(Bar(), "\x7F\xFF"));
  MakePseudoResourcePurgeable(GetPseudoResource("MENZ"_4, kMenu));
  PurgePseudoResourcesForMemory(INT32_MAX);
  OSErr error;
  EXPECT_TRUE(UserMenuBar::Load(1, error));
}

TEST_P(MenuCacheTest, DamagedMenusAreLeftOut) {
  {
    const Counted<UserMenuBar> whole = Load(Bar(), Menu());
    ASSERT_TRUE(whole);
    ASSERT_EQ(whole->Menus().size(), 1u);
    EXPECT_EQ(whole->Menus()[0]->Items().size(), 2u);
  }
  // The fixed seed gives the same damage in each run, so a failing round can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 60; ++round) {
    // Odd rounds keep the bar whole, so that damaged menus are reached even when damaged bars are
    // turned down.
    const std::string bar = round % 2 ? Bar() : Damaged(Bar(), random) + " ";
    const Counted<UserMenuBar> loaded = Load(bar, Damaged(Menu(), random) + " ");
    if (!loaded) continue;
    for (const auto& menu : loaded->Menus()) {
      const auto count = static_cast<int16_t>(menu->Items().size());
      EXPECT_LE(count, 2);
      // Positions from -1 to 4 include some outside the menu; none may lead to a record beyond
      // those that were loaded.
      for (int16_t position = -1; position < 5; ++position)
        EXPECT_LE(menu->GetMenuItemIndexFromPosition(position), count);
    }
  }
}

}  // namespace
}  // namespace zv
