/*
 * Checks how a menu is fitted to a target that knows only some of its commands, and how a chosen
 * item reaches that target. UpdateCommandMenu asks the target for the state of each command: what
 * it doesn't know is hidden, the rest gets its name, mark and enabling. Shown writes the visible
 * items as one string, so a whole menu is compared at once. PopUpCommandMenu takes the same target
 * and gives it the command that was chosen.
 */
#include "toolbox/controls/menus/command_menu.h"

#include <gtest/gtest.h>

#include <map>

#include "platform/ui/ui_test.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

// Knows just the commands in its map and answers nullopt for others, which is not the same as a
// state that isn't possible: the first hides an item, the second dims it.
struct TestTarget final : CommandTarget {
  std::optional<CommandState> GetCommandState(int32_t command) override {
    const auto found = states.find(command);
    return found == states.end() ? std::nullopt : std::optional(found->second);
  }
  bool DoCommand(int32_t command) override { return (done = command) != 0; }

  std::map<int32_t, CommandState> states;
  int32_t done = 0;
};

class CommandMenuTest : public testing::Test {
 protected:
  CommandMenuTest() {
    // Lines count as items, so Cut is item 4, Sort 6 and About 8. The tests use these numbers in
    // MenuCommand.
    AppendMenu(fMenu.get(), PStr<255>("Undo;Redo;-;Cut;-;Sort;-;About"));
    AppendMenu(fSorts.get(), PStr<255>("By Name;By Date"));
    SetMenuItemHierarchicalMenu(fMenu.get(), 6, fSorts.get());
  }

  // "(" can't be chosen, "*" is marked, "~" mixed.
  static std::string Shown(MenuRef menu) {
    std::string shown;
    for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
      uint32_t attributes = 0;
      int16_t mark = 0;
      Str255 text;
      GetMenuItemAttributes(menu, item, &attributes);
      GetItemMark(menu, item, &mark);
      GetMenuItemText(menu, item, text);
      if (attributes & kItemHidden) continue;
      const bool isLine = attributes & kItemSeparator;
      // Lines can't be chosen anyway, so they don't get the sign.
      if (!isLine && !IsMenuItemEnabled(menu, item)) shown += "(";
      shown += mark == kCheckMark ? "*" : mark ? "~" : "";
      shown += std::string(PView(text)) + ",";
    }
    return shown;
  }

  OwnedMenu fMenu{NewMenu(900, PStr<9>("Edit"))}, fSorts{NewMenu(901, PStr<9>("Sort"))};
  TestTarget fTarget;
};

TEST_F(CommandMenuTest, ShowsWhatItsWindowDoes) {
  // The target knows nothing yet, so no item is left, nor any line.
  EXPECT_FALSE(UpdateCommandMenu(fMenu.get(), fTarget));
  EXPECT_EQ(Shown(fMenu.get()), "");
  fTarget.states = {{MenuCommand(900, 1), {.name = "Undo Move"}},
                    {MenuCommand(900, 4), {.isPossible = false}},
                    {MenuCommand(901, 2), {.mark = CommandState::kMarked}}};
  EXPECT_TRUE(UpdateCommandMenu(fMenu.get(), fTarget));
  // Redo and About are unknown and vanish. The line before About goes too, since nothing would
  // follow it.
  EXPECT_EQ(Shown(fMenu.get()), "Undo Move,-,(Cut,-,Sort,");
  EXPECT_EQ(Shown(fSorts.get()), "*By Date,");
  // By Date was the only item left in the submenu, so Sort is dimmed along with it.
  fTarget.states[MenuCommand(901, 2)] = {.isPossible = false, .mark = CommandState::kMixed};
  UpdateCommandMenu(fMenu.get(), fTarget);
  EXPECT_EQ(Shown(fMenu.get()), "Undo Move,-,(Cut,-,(Sort,") << "it leads to nothing now";
  EXPECT_EQ(Shown(fSorts.get()), "(~By Date,");
}

// A menu that draws itself has no items to ask about.
TEST_F(CommandMenuTest, OffersGridsOnlyWhereTheyMeanSomething) {
  const OwnedMenu grid(NewMenu(902, PStr<9>("Lines")));
  SetMenuItemHierarchicalMenu(fMenu.get(), 8, grid.get());
  EXPECT_FALSE(UpdateCommandMenu(fMenu.get(), fTarget)) << "nobody knows it";
  // The menu has no items of its own, so the target is asked about item 1 of menu 902 on behalf of
  // the whole grid.
  fTarget.states = {{MenuCommand(902, 1), {.isPossible = false}}};
  EXPECT_TRUE(UpdateCommandMenu(fMenu.get(), fTarget));
  EXPECT_EQ(Shown(fMenu.get()), "(About,");
  fTarget.states = {{MenuCommand(902, 1), {}}};
  UpdateCommandMenu(fMenu.get(), fTarget);
  EXPECT_EQ(Shown(fMenu.get()), "About,");
}

TEST_F(CommandMenuTest, DoesWhatIsChosenUnderTheMouse) {
  UiTestStart();
  // The item now stands for command 77 instead of the one made from its menu and place.
  SetCommandOfItem(fSorts.get(), 1, 77);
  EXPECT_FALSE(PopUpCommandMenu(fMenu.get(), {10, 10}, fTarget)) << "it would be empty";
  fTarget.states = {{MenuCommand(900, 1), {}}, {77, {}}};
  // The choice is laid down beforehand, because the call below returns only when the menu is done.
  UiPopup("By Name");
  EXPECT_TRUE(PopUpCommandMenu(fMenu.get(), {10, 10}, fTarget));
  EXPECT_EQ(fTarget.done, 77);
}

}  // namespace
}  // namespace zv
