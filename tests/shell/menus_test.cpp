/*
 * Checks how menu commands, the menu bar of each process and the Windows menu behave together. A
 * command names a menu and an item in one number, and whether it can be chosen depends on the
 * item, its menu and the bar of the current process. Bars can be built and changed out of sight;
 * Install puts one on the screen. Modal dialogs dim a bar and later restore it, which has to work
 * with nested dialogs, shared menus and bars exchanged in the meantime. Tests that need a current
 * process run their body in InProcess.
 */
#include <gtest/gtest.h>

#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "shell/application_menus.h"
#include "shell/design_windows.h"
#include "shell/environment.h"
#include "shell/menu_commands.h"
#include "shell/session.h"
#include "shell/windows_menu.h"
#include "tests/shell/fake_form.h"
#include "tests/shell/shell_fixture.h"

namespace zv {
namespace {

class MenusTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    BuildApplicationMenus();
  }

  // A kind of 0 leaves the window unregistered, as for the main window. Tests call ShowWindow
  // where a window has to be in front.
  static WindowRef OpenWindow(PView title, OSType kind) {
    const Rect content{100, 100, 200, 300};
    WindowRef window = nullptr;
    CreateNewWindow(kDocumentWindow, 0, &content, &window);
    SetWTitle(window, PStr<63>(title));
    if (kind) RegisterDialogWindow(window, kind);
    return window;
  }

  // Joins the texts from the given item on, counted from 1, each followed by a comma, so one
  // comparison covers order and dividing lines.
  static std::string ItemsFrom(int16_t menu, int16_t first) {
    std::string items;
    for (int16_t item = first; item <= CountMenuItems(GetApplicationMenu(menu)); ++item) {
      Str255 text;
      GetMenuItemText(GetApplicationMenu(menu), item, text);
      items += std::string(PView(text)) + ",";
    }
    return items;
  }
};

TEST_F(MenusTest, CommandsFindTheirItems) {
  int16_t item;
  EXPECT_EQ(GetMenuItemOfCommand(MenuCommand(181, 1), item), GetApplicationMenu(181));
  // The menu exists here but has no item 99; in the next check the menu itself is unknown.
  EXPECT_FALSE(GetMenuItemOfCommand(MenuCommand(1800, 99), item));
  EXPECT_FALSE(GetMenuItemOfCommand(MenuCommand(77, 1), item));
  EXPECT_FALSE(IsCommandEnabled(MenuCommand(1703, 1)));  // there is no debugger

  EnableMenuItemByCommand(MenuCommand(1800, 9), false);
  EXPECT_FALSE(IsCommandEnabled(MenuCommand(1800, 9)));
  CheckMenuItemByCommand(MenuCommand(1702, 2), true);
  int16_t mark = 0;
  GetItemMark(GetApplicationMenu(1702), 2, &mark);
  EXPECT_EQ(mark, kCheckMark);
}

// As the second press of a double click does, when the first one has opened a form.
TEST_F(MenusTest, ButtonsChooseOnlyWhatIsStillPossible) {
  InProcess(kApplicationProcess, [] {
    SwitchMenuBar(kStandardBar);
    const int32_t command = MenuCommand(1701, 4);
    EnableMenuItemByCommand(command, true);
    // A choice that is possible comes back as the command itself, and 0 means that nothing was
    // chosen.
    EXPECT_EQ(DoMenuSelect(MenuChoiceEvent(command)), command);
    // The item itself remains enabled; the dimming of the bar for a dialog is enough to refuse the
    // command.
    const auto dimmed = GetCurrentMenuBar()->DisableForDialog(0);
    EXPECT_EQ(DoMenuSelect(MenuChoiceEvent(command)), 0);
    VZvMenuBar::RestoreAfterDialog(dimmed);
    EnableMenuItemByCommand(command, false);
    EXPECT_EQ(DoMenuSelect(MenuChoiceEvent(command)), 0);
    // Without a bar the command has nowhere to be looked up, so it is refused as well.
    SetCurrentProcessMenuBar({});
    EXPECT_EQ(DoMenuSelect(MenuChoiceEvent(command)), 0);
  });
}

TEST_F(MenusTest, SlotsStandForTheCommandsOfTheProcess) {
  InProcess(kApplicationProcess, [] {
    EXPECT_EQ(GetCommandOfSlot(kCutSlot), 0);  // its bar is empty
    SwitchMenuBar(kStandardBar);
    EXPECT_EQ(GetCommandOfSlot(kCutSlot), MenuCommand(1701, 4));
    EXPECT_EQ(GetQuitCommand(false), 0);
    gUserEnvironmentIsOn = true;
    EXPECT_EQ(GetQuitCommand(true), MenuCommand(1700, 11));

    SlotMap states;
    // Slots left unchanged keep their state, so the map below touches Undo and Quit alone.
    states.fill(kSlotUnchanged);
    states[kUndoSlot] = kSlotDisabled;
    states[kQuitSlot] = kSlotDisabled;
    EnableMenuItemsFromMap(states);
    EXPECT_FALSE(IsCommandEnabled(MenuCommand(1701, 1)));
    // Quit is a state of the bar, and switching it off also makes GetQuitCommand give 0.
    EXPECT_FALSE(GetCurrentMenuBar()->IsQuitEnabled());
    EXPECT_EQ(GetQuitCommand(true), 0);
    // The flag is global and would reach later tests. The checks above are EXPECTs, which go on
    // after a failure, so this line is still reached.
    gUserEnvironmentIsOn = false;
  });
}

TEST_F(MenusTest, BackgroundProcessesChangeTheirOwnBar) {
  const auto bar = MakeCounted<VZvMenuBar>();
  const MenuRef first = NewMenu(900, PStr<7>("First")), second = NewMenu(901, PStr<7>("Second"));
  // 0 appends, and another number names the menu to insert before. First thus lands ahead of
  // Second, while the menu meant for 77 finds no such neighbour and is left out.
  bar->InsertMenu(second, 0);
  bar->InsertMenu(first, 901);
  bar->InsertMenu(NewMenu(902, PStr<7>("Nowhere")), 77);
  EXPECT_EQ(bar->GetSubmenu(1), first);
  EXPECT_EQ(bar->GetSubmenu(2), second);
  EXPECT_FALSE(bar->GetSubmenu(3));
  EXPECT_FALSE(GetMenuHandle(900));  // of the screen

  EXPECT_TRUE(bar->EnableQuit(false));
  // The bar isn't installed yet, so its disabled Quit must not show in the command on the screen.
  EXPECT_TRUE(IsMenuCommandEnabled(nullptr, kQuitCommand));
  bar->Install();
  EXPECT_FALSE(IsMenuCommandEnabled(nullptr, kQuitCommand));
  EXPECT_EQ(GetMenuHandle(900), first);
}

TEST_F(MenusTest, DialogsDimSharedMenusOnlyWhileTheirBarShows) {
  const auto bar = MakeCounted<VZvMenuBar>(), other = MakeCounted<VZvMenuBar>();
  const MenuRef menu = NewMenu(900, PStr<7>("First")), kept = NewMenu(901, PStr<7>("Second"));
  bar->InsertMenu(menu, 0);
  // This menu is the one that the dialog leaves enabled, by its number 901.
  bar->InsertMenu(kept, 0);
  other->InsertMenu(menu, 0);
  bar->Install();
  const auto dimmed = bar->DisableForDialog(901);
  // Dims and restores again at once. Restoring the inner dialog must not enable what the outer one
  // has dimmed.
  VZvMenuBar::RestoreAfterDialog(bar->DisableForDialog(901));  // one in front of the first
  // Item 0 stands for the menu as a whole.
  EXPECT_FALSE(IsMenuItemEnabled(menu, 0));
  EXPECT_TRUE(IsMenuItemEnabled(kept, 0));
  other->Install();
  // The same menu is in both bars, but only the first is dimmed, so its state has to change with
  // the bar that shows.
  EXPECT_TRUE(IsMenuItemEnabled(menu, 0));
  bar->Install();
  EXPECT_FALSE(IsMenuItemEnabled(menu, 0));
  VZvMenuBar::RestoreAfterDialog(dimmed);
  EXPECT_TRUE(IsMenuItemEnabled(menu, 0));
}

TEST_F(MenusTest, ModalDialogsLeaveOnlyTheEditMenu) {
  FakeForm::Install({"Question"});
  InProcess(kApplicationProcess, [] {
    SwitchMenuBar(kStandardBar);
    // One digit each for menu 1700, the Edit menu and Quit, with 1 for enabled.
    const auto states = [] {
      return std::to_string(IsMenuItemEnabled(GetApplicationMenu(1700), 0)) +
             std::to_string(IsMenuItemEnabled(GetApplicationMenu(kUserEditMenuId), 0)) +
             std::to_string(GetCurrentMenuBar()->IsQuitEnabled());
    };
    const OwnedDialog dialog = OpenDialogByName("Question", {.mode = DialogMode::kModal});
    // bPlain ends the first pass but not the dialog, so the bar can be looked at while the dialog
    // is still open. bOK then ends it.
    FakeForm::gSteps = {{"bPlain"}, {"bOK"}};
    RunModalDialog(*dialog);
    EXPECT_EQ(states(), "010");
    RunModalDialog(*dialog);
    // The bar is restored when the dialog ends, before its owner disposes of it.
    EXPECT_EQ(states(), "111");
  });
}

TEST_F(MenusTest, MenusThatAProcessGetsDuringADialogStay) {
  FakeForm::Install({"Question"});
  InProcess(kUserProcess, [] {
    const OwnedDialog dialog = OpenDialogByName("Question", {.mode = DialogMode::kModal});
    FakeForm::gSteps = {{"bPlain"}, {"bOK"}};
    RunModalDialog(*dialog);
    EXPECT_TRUE(ProcGetMenuHandle(kUserEditMenuId));  // which it didn't have
    const auto other = MakeCounted<VZvMenuBar>();
    // The new bar takes the place of the one that the dialog dimmed. Ending the dialog must
    // neither bring the old one back nor disable Quit in the new one.
    SetCurrentProcessMenuBar(other);
    RunModalDialog(*dialog);
    EXPECT_EQ(GetCurrentMenuBar(), other.get());
    EXPECT_TRUE(other->IsQuitEnabled());
  });
}

TEST_F(MenusTest, TheWindowMenuListsWindowsByKindAndTitle) {
  gMainWindow = OpenWindow("Main", 0);
  for (const char* title : {"b", "c"}) OpenWindow(title, "PROC"_4);
  // Opened after b and c, yet listed before them, which shows that titles are sorted within their
  // kind.
  OpenWindow("a", "PROC"_4);
  OpenWindow("Explorer", "EXPL"_4);
  const WindowRef form = OpenWindow("Form", "FORM"_4);
  OpenWindow("Library", "ObjL"_4);
  RebuildWindowsMenu();
  // Counting from item 6, Main is item 9, the line after it 10 and Form 11; the choices below rely
  // on this.
  EXPECT_EQ(ItemsFrom(1601, 6), "-,Explorer,-,Main,-,Form,-,a,b,c,-,Library,");

  SetWTitle(form, PStr<7>("Input"));
  // Changes the title in its place: Input is still item 11, and the other items keep their order.
  UpdateWindowsMenuTitles();
  EXPECT_EQ(ItemsFrom(1601, 11), "Input,-,a,b,c,-,Library,");

  ShowWindow(gMainWindow);
  ShowWindow(form);
  SelectWindowsMenuItem(9);
  EXPECT_EQ(FrontWindow(), gMainWindow);
  // A dividing line has no window, so choosing it leaves the front window as it is.
  SelectWindowsMenuItem(10);  // a line
  EXPECT_EQ(FrontWindow(), gMainWindow);

  // The result tells whether the set of windows has changed; here nothing was opened since the
  // last rebuild.
  EXPECT_FALSE(UpdateWindowsMenu());
  const WindowRef browser = OpenWindow("Browse", 0);  // a method has opened it
  RegisterWindow(browser);
  ShowWindow(browser);
  EXPECT_TRUE(UpdateWindowsMenu());
  // A window registered without a kind goes into a group of its own at the end, so a still is item
  // 13.
  EXPECT_EQ(ItemsFrom(1601, 13), "a,b,c,-,Library,-,Browse,");
}

}  // namespace
}  // namespace zv
