/*
 * Edits menus and menu bars of a stored structure as several designers would, and checks that
 * nobody's work is lost. An edit carries what was read as well as what is wanted, so that storing
 * can apply just the difference to what is there by then. Some tests play the other designer with
 * a second copy of the same reading, others with an OtherProgram that runs its next step at each
 * DoNext. Changes also go into gDesignHistory, whose Undo has to cope with what others did
 * afterwards.
 */
#include "design/toolkit/menu_edits.h"

#include <algorithm>
#include <utility>

#include "data/pseudores/edit_lock.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "toolbox/core/dialog_host.h"

namespace zv {
namespace {

MenuItemRecord Item(PView text) {
  MenuItemRecord item{};
  item.text = text;
  return item;
}

class MenuEditsTest : public StructureResourcesTest {
 protected:
  // Bars are known to callers by number but are read by id, hence the search. A missing number and
  // a failed reading both give a bar without menus.
  static StoredMenuBar Read(int16_t number) {
    const StPseudoResFile structure(StructurePseudoResFile());
    const auto bars = ListDesignedBars();
    const auto bar = std::ranges::find(bars, number, &DesignedBar::number);
    return bar == bars.end() ? StoredMenuBar() : ReadMenuBar(bar->id).value_or(StoredMenuBar());
  }
};

TEST_P(MenuEditsTest, WhatSomebodyElseHasChangedMeanwhileStays) {
  const StoredMenu read{.title = "Firms", .items = {Item("Count"), Item("Sum")}};
  DesignChange change({}, nullptr);
  int16_t id = 0;
  ASSERT_TRUE(change.Finish(change.Add("MENZ"_4, PackMenu(read), id)));

  // Both edits start from the items Count and Sum. Theirs drops Count and adds Theirs; mine
  // changes the title and adds Mine, but still lists Count. Mine is stored last, yet Count must
  // not return, because mine only kept it and didn't add it.
  EditedMenu theirs{id, read, read}, mine = theirs;
  theirs.now.items = {Item("Sum"), Item("Theirs")};
  mine.now.title = "Lists";
  mine.now.items.push_back(Item("Mine"));
  ASSERT_TRUE(StoreDesignedMenus({theirs}));
  ASSERT_TRUE(StoreDesignedMenus({mine}));

  const StPseudoResFile structure(StructurePseudoResFile());
  const auto stored = ReadMenu(id);
  ASSERT_TRUE(stored);
  std::string texts(stored->title.View());
  for (const MenuItemRecord& item : stored->items) texts += " " + std::string(item.text.View());
  EXPECT_EQ(texts, "Lists Sum Theirs Mine");
}

TEST_P(MenuEditsTest, ACopyOfABarHasMenusOfItsOwn) {
  int16_t first = 0, copy = 0, other = 0;
  ASSERT_TRUE(CreateMenuBar("Office", 0, first) && CreateMenuBar("Copy", first, copy));
  const std::vector<int16_t> menus = Read(first).menus, copies = Read(copy).menus;
  ASSERT_EQ(menus.size(), copies.size());
  for (size_t i = 0; i < menus.size(); ++i) {
    EXPECT_EQ(OtherBarsWithMenu(first, menus[i]), "");
    const StPseudoResFile structure(StructurePseudoResFile());
    // Copies stand in the same order as their originals. They are compared in packed form, so a
    // difference in any stored part of a menu shows.
    EXPECT_EQ(PackMenu(*ReadMenu(menus[i])), PackMenu(*ReadMenu(copies[i])));
  }
  // A bar made from 0 instead of from another bar shares its first menus with others made that
  // way, so Sales turns up beside Office here.
  ASSERT_TRUE(CreateMenuBar("Sales", 0, other));
  EXPECT_EQ(OtherBarsWithMenu(first, menus[0]), "Sales");
}

// Whichever of its readings the server refuses.
TEST_P(MenuEditsTest, ACopyOfABarIsWholeOrIsNotMade) {
  int16_t first = 0;
  ASSERT_TRUE(CreateMenuBar("Office", 0, first));
  const std::vector<int16_t> menus = Read(first).menus;
  const int16_t id = ListDesignedBars().back().id;
  for (const std::string after : {"0", "1", "2"}) {
    {
      // Resources still in memory would be used without asking the server, and the refusal would
      // never be met. The bar and its menus are therefore made purgeable and then purged before
      // each round.
      const StPseudoResFile structure(StructurePseudoResFile());
      MakePseudoResourcePurgeable(GetPseudoResource("BAZv"_4, id));
      for (const int16_t menu : menus)
        MakePseudoResourcePurgeable(GetPseudoResource("MENZ"_4, menu));
    }
    PurgePseudoResourcesForMemory(INT32_MAX);
    // Only the third number changes from round to round, which moves the refusal to a later
    // reading.
    server.Refuse("24 -10605 " + after + " 1");
    int16_t copy = 0;
    const bool isMade = CreateMenuBar("Copy", first, copy);
    server.Refuse("");
    EXPECT_EQ(ListDesignedBars().size(), isMade ? 2u : 1u) << after;
    // Either outcome is accepted, as long as a failure leaves just the first bar. A copy that was
    // made is deleted again below, so that each round starts with one bar.
    if (!isMade) continue;
    EXPECT_EQ(Read(copy).menus.size(), menus.size()) << after;
    for (const int16_t own : Read(copy).menus) EXPECT_EQ(OtherBarsWithMenu(copy, own), "") << after;
    ASSERT_TRUE(DeleteMenuBar(copy));
  }
}

TEST_P(MenuEditsTest, AMenuThatTwoHaveAddedToABarIsThereOnce) {
  int16_t number = 0, id = 0;
  ASSERT_TRUE(CreateMenuBar("Office", 0, number));
  DesignChange change({}, nullptr);
  ASSERT_TRUE(change.Finish(change.Add("MENZ"_4, PackMenu({.title = "Firms", .items = {}}), id)));
  const StoredMenuBar before = Read(number);
  ASSERT_FALSE(before.menus.empty());
  StoredMenuBar theirs = before, mine = before;
  // The same menu goes to the end in one edit and to the front in the other. With n menus before,
  // there must be n + 1 afterwards, in the order of the edit stored last.
  theirs.menus.push_back(id);
  mine.menus.insert(mine.menus.begin(), id);
  ASSERT_TRUE(StoreMenusOfBar(number, before, theirs));
  ASSERT_TRUE(StoreMenusOfBar(number, before, mine));
  EXPECT_EQ(Read(number).menus, mine.menus);
}

// Forms and methods know a bar by its number.
TEST_P(MenuEditsTest, NumbersOfDeletedBarsAreNotGivenAgain) {
  int16_t first = 0, second = 0, third = 0, fourth = 0;
  ASSERT_TRUE(CreateMenuBar("Office", 0, first) && CreateMenuBar("Stock", 0, second) &&
              CreateMenuBar("Sales", 0, third));
  const auto names = [] {
    std::string all;
    for (const DesignedBar& bar : ListDesignedBars())
      all += std::to_string(bar.number) + " " + std::string(bar.name.View()) + " ";
    return all;
  };
  const std::string before = names();
  ASSERT_TRUE(DeleteMenuBar(third));
  ASSERT_TRUE(DeleteMenuBar(second));
  // The bar with the highest number is gone by now, so taking the highest number left plus one
  // would give an old number again. If the three bars had 1, 2 and 3, the new one has to get 4.
  ASSERT_TRUE(CreateMenuBar("Other", 0, fourth));
  EXPECT_EQ(fourth, third + 1);
  ASSERT_TRUE(DeleteMenuBar(fourth));
  // The four steps are the deletion of the fourth bar, its creation, and the deletions of the
  // second and the third, taken back in that order. Numbers, names and the order of the bars must
  // all be as before.
  for (int step = 0; step < 4; ++step) EXPECT_TRUE(gDesignHistory.Undo());
  EXPECT_EQ(names(), before);
}

// It doesn't come back.
TEST_P(MenuEditsTest, AMenuThatSomebodyHasDeletedIsNotStored) {
  constexpr int16_t kGone = 77;
  // Storing changes menus that exist and must not create one under a number that has none; new
  // menus are made with Add.
  EXPECT_FALSE(StoreDesignedMenus({{kGone, {}, {.title = "Firms", .items = {}}}}));
  const StPseudoResFile structure(StructurePseudoResFile());
  EXPECT_FALSE(ReadMenu(kGone));
}

// Of the change of another program this one hasn't heard yet.
TEST_P(MenuEditsTest, WhatSomebodyElseHasJustMadeOfABarStays) {
  Disconnect();
  constexpr auto add = [] {
    // Relies on Sales, which is created last, being the last bar in the list.
    const int16_t sales = ListDesignedBars().back().number;
    EXPECT_TRUE(AddMenuToBar(sales, 0, {.title = "Firms", .items = {}}));
  };
  // It is set up while this program is disconnected, and its first step runs before Connect, so
  // both bars are there when this program connects.
  const OtherProgram other(*this, {[] {
                                     int16_t number = 0;
                                     EXPECT_TRUE(CreateMenuBar("Office", 0, number));
                                     EXPECT_TRUE(CreateMenuBar("Sales", 0, number));
                                   },
                                   add, add, add});
  other.DoNext();
  Connect();
  const int16_t sales = ListDesignedBars().back().number;
  const StoredMenuBar before = Read(sales);
  ASSERT_GT(before.menus.size(), 1u);
  StoredMenuBar now = before;
  // Swapping two menus changes the order without changing the count, so the one menu more that is
  // expected below can only be the other program's.
  std::swap(now.menus[0], now.menus[1]);
  other.DoNext();
  EXPECT_TRUE(StoreMenusOfBar(sales, before, now));
  EXPECT_EQ(Read(sales).menus.size(), before.menus.size() + 1);

  other.DoNext();
  EXPECT_TRUE(AddMenuToBar(sales, 0, {.title = "Mine", .items = {}}));
  // Three more than at first: two from the other program and Mine.
  EXPECT_EQ(Read(sales).menus.size(), before.menus.size() + 3);

  other.DoNext();
  LogIn();
  gDesignHistory.Undo();
  // Three menus of the other program and Mine make four, so the Undo has taken nothing away after
  // the bar was changed by somebody else. Its result is left unchecked for that reason.
  EXPECT_EQ(Read(sales).menus.size(), before.menus.size() + 4);
}

TEST_P(MenuEditsTest, UndoLeavesAMenuThatIsInABarOfSomebodyElseByNow) {
  Disconnect();
  constexpr auto make = [] {
    int16_t number = 0;
    // Both calls write to the same variable, so the numbers are not kept. The rest of the test
    // counts on Office being 1 and Sales being 2.
    EXPECT_TRUE(CreateMenuBar("Office", 0, number) && CreateMenuBar("Sales", 0, number));
  };
  constexpr auto share = [] {
    const StoredMenuBar sales = Read(2);
    StoredMenuBar now = sales;
    // The first menu of Office is the one that this program has just added at position 0. The step
    // must therefore run after AddMenuToBar and before Undo.
    now.menus.push_back(Read(1).menus.front());
    EXPECT_TRUE(StoreMenusOfBar(2, sales, now));
  };
  const OtherProgram other(*this, {make, share});
  other.DoNext();
  Connect();
  ASSERT_TRUE(AddMenuToBar(1, 0, {.title = "Firms", .items = {}}));
  other.DoNext();
  LogIn();
  gDesignHistory.Undo();
  const std::vector<int16_t> menus = Read(2).menus;
  EXPECT_EQ(menus.back(), Read(1).menus.front());
  const StPseudoResFile structure(StructurePseudoResFile());
  // It isn't enough that the bars still list the menu; the menu itself must be there too.
  EXPECT_TRUE(ReadMenu(menus.back()));
}

// It may have the same menus.
TEST_P(MenuEditsTest, NoMenuGoesWithItsBarWhileAnotherBarCantBeRead) {
  int16_t office = 0, sales = 0;
  ASSERT_TRUE(CreateMenuBar("Office", 0, office) && CreateMenuBar("Sales", 0, sales));
  const std::vector<int16_t> menus = Read(sales).menus;
  ASSERT_EQ(menus, Read(office).menus);
  const StPseudoResFile structure(StructurePseudoResFile());
  // Sales has to be read from the server again, which then refuses. DeleteMenuBar can't tell
  // whether Sales uses the same menus, so it deletes the bar of Office and leaves the menus.
  MakePseudoResourcePurgeable(GetPseudoResource("BAZv"_4, ListDesignedBars().back().id));
  PurgePseudoResourcesForMemory(INT32_MAX);
  server.Refuse("24 -10605");
  EXPECT_TRUE(DeleteMenuBar(office));
  server.Refuse("");
  for (const int16_t menu : menus) EXPECT_TRUE(ReadMenu(menu)) << menu;
}

// They wait while somebody changes menus.
TEST_P(MenuEditsTest, OthersLoadMenusWhileADesignerReadsAnError) {
  constexpr int16_t kNoBar = 9;
  // Static, so that the lambda given to gDialogHost can use it without a capture.
  static const OtherProgram* other = nullptr;
  Disconnect();
  const OtherProgram program(*this, {[] {
    const StPseudoResFile structure(StructurePseudoResFile());
    // The other program can get this lock only if the designer's program has let go of it before
    // it shows the error.
    EXPECT_TRUE(EditLock("LIBA"_4, 1).IsHeld());
  }});
  other = &program;
  Connect();
  gDialogHost.Open = [](const char* form, WindowRef parent) {
    // The pointer is cleared as the step runs. If it is still set at the end, no dialog was opened
    // and the lock was never tried.
    std::exchange(other, nullptr)->DoNext();
    return DialogHost::OpenNone(form, parent);
  };
  EXPECT_FALSE(RenameMenuBar(kNoBar, "Office"));
  EXPECT_FALSE(other) << "nothing was told";
}

// The single parameter is an empty list, so each test runs once.
INSTANTIATE_TEST_SUITE_P(Server, MenuEditsTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
