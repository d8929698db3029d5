/*
 * Converts menu bars from an old resource that holds them all into one resource for each bar and
 * one for each menu, then loads them. PutBar writes the old form of one bar, and Convert stores
 * such data, converts it and loads the result. Good data must make the old resources vanish, while
 * damaged data must leave the new ones and the old one as they were. An error may be reported only
 * when no lock on the old resource is held any more.
 */
#include "data/structure/old_menu_bars.h"

#include <utility>

#include "data/pseudores/edit_lock.h"
#include "net/link/language_host.h"
#include "net/link/menu_bar_load.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "tests/support/damage.h"

namespace zv {
namespace {

class OldMenuBarsTest : public StructureResourcesTest {
 protected:
  // "File" with two items, and "Help" without any.
  static void PutBar(ByteWriter& old) {
    // The count of menus comes first. Each menu then has its count of items, its title and the
    // items themselves.
    old.U16(2);
    old.U16(2);
    old.PStringSlot("File", 16);
    for (const char* item : {"Open", "Quit"}) {
      old.PStringSlot(item, 32);
      old.PStringSlot(std::string("Do") + item, 32);
      old.Bytes("\5\0\0\0Q\0", 6);
    }
    old.U16(0);
    old.PStringSlot("Help", 16);
  }
  static std::string TwoBars() {
    ByteWriter old;
    old.U16(static_cast<uint16_t>(-1002));
    PutBar(old);
    PutBar(old);
    return std::string(old.View());
  }
  static bool Convert(std::string_view old) {
    EXPECT_TRUE(PutPseudoResource(old, "MEZv"_4, 0));
    return ConvertOldMenuBars() && LoadMenuBars();
  }
};

INSTANTIATE_TEST_SUITE_P(Servers, OldMenuBarsTest, testing::Values(std::vector<std::string>{}));

TEST_P(OldMenuBarsTest, BecomeAResourceForEachBarAndMenu) {
  // With nothing to convert, the call still succeeds.
  EXPECT_TRUE(ConvertOldMenuBars()) << "there are none";
  ASSERT_TRUE(PutPseudoResource("list", "WLZv"_4, 0));
  ASSERT_TRUE(Convert(TwoBars()));
  ASSERT_EQ(gMenuBars.size(), 2u);
  // Two bars with two menus each.
  EXPECT_EQ(CountPseudoResources("MENZ"_4), 4);
  EXPECT_EQ(CountPseudoResources("MEZv"_4) + CountPseudoResources("WLZv"_4), 0);

  const std::string bar = Text(GetPseudoResource("BAZv"_4, gMenuBars[1]));
  ASSERT_EQ(bar.size(), 18u + 2 * 6);
  const std::string menu = Text(GetPseudoResource("MENZ"_4, ByteReader(bar.substr(12)).S16()));
  ASSERT_EQ(menu.size(), 24u + 2 * 86);
  EXPECT_EQ(menu.substr(0, 7), std::string("\0\2\4File", 7));
  // Skips the 24 bytes of the head, the first item of 86 and the name of the second in 32, which
  // leads to its method. The key then follows 32 + 32 + 4 = 68 bytes into the item.
  EXPECT_EQ(menu.substr(24 + 86 + 32, 7), "\6DoQuit");
  EXPECT_EQ(menu[24 + 86 + 68], 'Q');

  // A single bar stands without a number in front and begins with its count of menus.
  ByteWriter single;
  PutBar(single);
  EXPECT_TRUE(Convert(single.View()));
  EXPECT_EQ(gMenuBars.size(), 1u);
}

TEST_P(OldMenuBarsTest, DamagedOnesChangeNothing) {
  ASSERT_TRUE(Convert(TwoBars()));
  // Without a seed of its own the generator gives the same damage in each run.
  std::mt19937 random;
  int refused = 0;
  for (int round = 0; round < 40; ++round) {
    const int32_t menus = CountPseudoResources("MENZ"_4);
    const std::string list = Text(GetPseudoResource("LIBA"_4, 0));
    // Some damage still leaves readable bars, and those rounds say nothing about refusals.
    if (Convert(Damaged(TwoBars(), random) + " ")) continue;
    ++refused;
    EXPECT_EQ(CountPseudoResources("MENZ"_4), menus);
    EXPECT_EQ(Text(GetPseudoResource("LIBA"_4, 0)), list);
    EXPECT_EQ(CountPseudoResources("MEZv"_4), 1);
  }
  // Makes sure that the checks in the loop have run often enough to mean something.
  EXPECT_GT(refused, 10);
}

TEST_P(OldMenuBarsTest, OthersOpenTheDatabaseWhileSomebodyReadsThatTheyAreDamaged) {
  static const OtherProgram* other = nullptr;
  Disconnect();
  const OtherProgram program(*this, {[] { EXPECT_TRUE(EditLock("MEZv"_4, 0).IsHeld()); }});
  Connect();
  other = &program;
  // While the error is reported, the other program takes the lock on the old resource, which fails
  // if the conversion still holds it. Clearing the pointer shows afterwards that the report came.
  gLanguageHost.ReportError = [](int16_t, int16_t) { std::exchange(other, nullptr)->DoNext(); };
  EXPECT_FALSE(Convert("\x7F\xFF"));
  EXPECT_FALSE(other) << "nothing was told";
}

}  // namespace
}  // namespace zv
