/*
 * Runs the menu bar, submenus, pop-up menus and command keys against scripted input. A test queues
 * its input first, because MenuSelect and PopUpMenuSelect keep control and consume the script
 * until the menu closes; only then is the result compared. The fixture's bar has File and Edit,
 * with Recent hanging below File. Results pack the menu's number and the item into one value, and
 * 0 means that nothing was chosen. Scripts name a place horizontal first, while Point and Rect
 * have the vertical first.
 */
#include "platform/ui/ui_menus.h"

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/ui/menu_row.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_menu_list.h"
#include "tests/platform/files/test_resources.h"
#include "tests/platform/ui/ui_fixture.h"

namespace zv {
namespace {

std::string TextOf(MenuRef menu, int16_t item) {
  Str255 text;
  GetMenuItemText(menu, item, text);
  // A Pascal string has its length in the first byte and no end mark.
  return {reinterpret_cast<const char*>(text + 1), text[0]};
}

// The menu is in the high half and the item in the low one: Choice(128, 2) is 8388610.
constexpr int32_t Choice(int id, int item) { return id << 16 | item; }

class MenusTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    // Items count from 1 and separators count too, so Recent is item 4 and the disabled Print is
    // item 6. Recent is not put into the bar itself; it is reached through item 4.
    fFile = NewMenu(128, "File"_p);
    AppendMenu(fFile, "New/N;Open/O;-;Recent;Close/W;(Print/P"_p);
    InsertMenu(fFile, 0);
    fRecent = NewMenu(200, "Recent"_p);
    AppendMenu(fRecent, "One;Two;Three"_p);
    SetMenuItemHierarchicalMenu(fFile, 4, fRecent);
    fEdit = NewMenu(129, "Edit"_p);
    AppendMenu(fEdit, "Cut/X;Copy/C"_p);
    InsertMenu(fEdit, 0);
  }

  // The middle of a menu's title; its item `item` lies below.
  static Point TitleOf(int index) {
    constexpr int kFirst = 116, kSecond = 162;
    return {10, static_cast<int16_t>(index == 0 ? kFirst : kSecond)};
  }

  // Takes only the press from the queue. The moves, keys and release that follow are left for
  // MenuSelect.
  static int32_t Select() { return MenuSelect(Next(EventMaskOf(kMouseDown)).where); }

  static EventRecord Press(std::string_view key) {
    UiKey(key);
    return Next(EventMaskOf(kKeyDown));
  }

  MenuRef fFile = nullptr, fRecent = nullptr, fEdit = nullptr;
};

TEST_F(MenusTest, ItemTextsHaveMetacharacters) {
  struct Case {
    const char* source;
    const char* text;
    int16_t mark, key;
    uint8_t style;
    uint32_t attributes;
  };
  // The signs are cut from the text only where they mean something. '<' before an unknown letter
  // and a '/' with nothing behind it stay in the text, while the control character after the last
  // '/' is removed without becoming a key.
  for (const Case& c : {
           Case{"Plain", "Plain", 0, 0, 0, 0},
           Case{"Open/O!x<B<U", "Open", 'x', 'O', kFaceBold | kFaceUnderline, 0},
           Case{"(Off", "Off", 0, 0, 0, kItemDisabled},
           Case{"Off(", "Off", 0, 0, 0, kItemDisabled},
           Case{"(-", "-", 0, 0, 0, kItemDisabled | kItemSeparator},
           Case{"A<Q", "A<Q", 0, 0, 0, 0},
           Case{"Both/", "Both/", 0, 0, 0, 0},
           Case{"None/\x1B", "None", 0, 0, 0, 0},
       }) {
    const MenuRef menu = NewMenu(1000, "m"_p);
    Str255 source;
    // The source becomes a Pascal string, length first, since AppendMenu takes no other.
    source[0] = static_cast<unsigned char>(strlen(c.source));
    memcpy(source + 1, c.source, source[0]);
    AppendMenu(menu, source);
    int16_t mark, key;
    uint8_t style;
    uint32_t attributes;
    GetItemMark(menu, 1, &mark);
    GetItemCmd(menu, 1, &key);
    GetItemStyle(menu, 1, &style);
    GetMenuItemAttributes(menu, 1, &attributes);
    EXPECT_EQ(TextOf(menu, 1), c.text) << c.source;
    EXPECT_EQ(mark, c.mark) << c.source;
    EXPECT_EQ(key, c.key) << c.source;
    EXPECT_EQ(style, c.style) << c.source;
    EXPECT_EQ(attributes & (kItemDisabled | kItemSeparator), c.attributes) << c.source;
    DisposeMenu(menu);
  }
}

TEST_F(MenusTest, ResourcesHoldMenusAndTheirCommands) {
  TestResources resources;
  ByteWriter menu, commands;
  menu.U16(300);
  menu.Zeros(8);
  // Bit 0 stands for the whole menu and bit n for item n; ~2 clears bit 1 alone.
  menu.U32(~2u);  // the first item is disabled
  menu.PString("Special");
  for (const char* text : {"Undo", "-", "Levels"}) {
    menu.PString(text);
    const bool levels = *text == 'L';
    // Four bytes follow each text: icon, key, mark and style. For "Levels" the key says that there
    // is a submenu and the mark holds its number, 200.
    for (const int part : {0, levels ? kSubmenuKey : 'Z', levels ? 200 : 0, 0})
      menu.U8(static_cast<uint8_t>(part));
  }
  menu.U8(0);
  commands.U16(1);
  commands.U32("undo"_4);
  commands.U16(0x0100);  // with Shift
  resources.Add("MENU"_4, 300, menu.View());
  resources.Add("xmnu"_4, 300, commands.View());
  // Makes menu 200 known by its number without a title in the bar, so that the mark of "Levels"
  // can lead to it.
  InsertMenu(fRecent, kHierarchicalMenu);

  const MenuRef special = GetMenu(300);
  InsertMenu(special, 0);
  ASSERT_NE(special, nullptr);
  EXPECT_EQ(TextOf(special, 1), "Undo");
  EXPECT_FALSE(IsMenuItemEnabled(special, 1));
  EXPECT_TRUE(IsMenuItemEnabled(special, 3));
  // No menu is given, so the command is sought in the bar, where the menu was inserted above. The
  // item starts disabled and its key would choose nothing without this.
  EnableMenuCommand(nullptr, "undo"_4);
  const EventRecord undo = Press("cmd+shift+z");
  EXPECT_EQ(MenuEvent(&undo), Choice(300, 1));
  MenuRef levels = nullptr;
  GetMenuItemHierarchicalMenu(special, 3, &levels);
  EXPECT_EQ(levels, fRecent) << "the mark names the submenu";
}

TEST_F(MenusTest, DragThroughTheMenuChoosesWhereItIsReleased) {
  struct Case {
    int menu;
    int16_t v;
    int32_t choice;
  };
  // With File open, 38 is in the first row, 59 in the second and 77 on the separator, which cannot
  // be chosen. A release at 400 is below the menu.
  for (const Case& c : {Case{0, 38, Choice(128, 1)}, Case{0, 59, Choice(128, 2)}, Case{0, 77, 0},
                        Case{1, 59, Choice(129, 2)}, Case{0, 400, 0}}) {
    UiDrag(TitleOf(c.menu), {c.v, static_cast<int16_t>(TitleOf(c.menu).h + 10)}, 0, 20);
    EXPECT_EQ(Select(), c.choice) << c.v;
  }
}

TEST_F(MenusTest, SubmenuOpensAfterAMomentOfRest) {
  const auto isHilited = [] {
    // One pixel of the title is enough to tell. The wait comes first so that the screen is drawn
    // before the pixel is read.
    const Rect corner{2, 96, 3, 97};  // of the File menu's title
    HostWait(100000);
    return (*reinterpret_cast<uint32_t*>(HostScreenPixels(&corner).baseAddr) & 0xFF) == 0xD7;
  };
  // The press opens File and 95 down is Recent. Resting there for 12 ticks opens the submenu, and
  // the pointer then goes across into it and down to its second item.
  UiRun("press @ 116 10\nmove @ 130 95\nidle 12\nmove @ 200 95\nmove @ 290 118\nrelease");
  EXPECT_EQ(Select(), Choice(200, 2));
  EXPECT_TRUE(isHilited()) << "until the program did what was chosen";
  HiliteMenu(0);
  EXPECT_FALSE(isHilited());
}

TEST_F(MenusTest, ClickedMenuStaysOpenForKeys) {
  UiClick(TitleOf(1));
  // From Edit to File, where the two downs go from item 1 to 2 and, past the separator, to 4.
  // Right enters the submenu at its first item, and one more down makes it the second.
  UiKey("left");
  for (int i = 0; i < 2; ++i) UiKey("down");  // from the first item over the separator
  UiKey("right");
  UiKey("down");
  UiKey("return");
  EXPECT_EQ(Select(), Choice(200, 2));
  UiClick(TitleOf(0));
  UiKey("escape");
  EXPECT_EQ(Select(), 0);
  UiClick(TitleOf(0));
  // An end of the program must also close an open menu, or MenuSelect would never return.
  UiRun("quit");
  EXPECT_EQ(Select(), 0);
}

TEST_F(MenusTest, ClickBesideTheTitlesLeavesTheNextKeyToTheWindow) {
  UiClick({10, 500});
  UiKey("x");
  // MenuSelect has to give up at once here; if it stayed open for keys, it would swallow the x
  // that the next line expects.
  EXPECT_EQ(Select(), 0);
  EXPECT_EQ(Next(EventMaskOf(kKeyDown)).what, kKeyDown);
}

TEST_F(MenusTest, KeysOpenTheBar) {
  // Select waits for a mouse press, so a key that opens the bar has to reach the program as one.
  // The menu opens at its first item, and one down gives item 2.
  UiKey("opt+e");
  UiKey("down");
  UiKey("return");
  EXPECT_EQ(Select(), Choice(129, 2));
  // This starts at the application menu, left of File, so one step right is File and not Edit.
  UiKey("f10");
  UiKey("right");
  UiKey("return");
  EXPECT_EQ(Select(), Choice(128, 1));
  EXPECT_EQ(Press("opt+x").what, kKeyDown) << "no menu begins with it";
  // Item 0 is the menu as a whole. Once disabled, it no longer claims the key, which goes on as a
  // plain key press.
  DisableMenuItem(fEdit, 0);
  EXPECT_EQ(Press("opt+e").what, kKeyDown) << "the window in front may have such a menu";
}

TEST_F(MenusTest, CommandKeysNeedTheirExactModifiers) {
  SetMenuItemModifiers(fEdit, 1, 1);  // with Shift
  struct Case {
    const char* key;
    int32_t choice;
  };
  // Additional modifiers count as much as absent ones: cmd+shift+o finds nothing, and cmd+x finds
  // nothing since Cut now wants Shift. Print has a key but is disabled.
  for (const Case& c : {Case{"cmd+o", Choice(128, 2)}, Case{"cmd+shift+o", 0}, Case{"o", 0},
                        Case{"cmd+x", 0}, Case{"cmd+shift+x", Choice(129, 1)}, Case{"cmd+p", 0}}) {
    const EventRecord event = Press(c.key);
    EXPECT_EQ(MenuEvent(&event), c.choice) << c.key;
    EXPECT_EQ(MenuEvent(&event), c.choice) << c.key << " asked again";
  }
}

OSStatus CountCommand(EventHandlerCallRef, EventRef event, void* data) {
  HICommand command;
  GetEventValue(event, kParamDirect, "hcmd"_4, command);
  static_cast<std::vector<uint32_t>*>(data)->push_back(command.commandID);
  // Zero ends the command's way here; the other answer lets it go on and remain a choice.
  return command.commandID == "Hit!"_4 ? 0 : int32_t{kEventNotHandledErr};
}

TEST_F(MenusTest, CommandGoesToTheMenuItsParentsAndTheProgram) {
  constexpr EventTypeSpec kCommands{kCommandEvents, kCommandProcess};
  std::vector<uint32_t> commands;
  // The handler sits on File though the items are in Recent, so it hears of them only because a
  // command climbs from a submenu to its parent.
  InstallEventHandler(GetMenuEventTarget(fFile), CountCommand, {&kCommands, 1}, &commands);
  SetMenuItemCommandID(fRecent, 1, "Hit!"_4);
  SetMenuItemCommandID(fRecent, 2, "Miss"_4);
  UiMenu("File", "One");
  EXPECT_EQ(Select(), 0) << "a handled command is no choice any more";
  UiMenu("File", "Two");
  EXPECT_EQ(Select(), Choice(200, 2));
  EXPECT_EQ(commands, (std::vector<uint32_t>{"Hit!"_4, "Miss"_4}));
}

TEST_F(MenusTest, QuitOfTheApplicationMenuBecomesAnAppleEventOnce) {
  const EventRecord event = Press("cmd+q");
  EXPECT_EQ(MenuEvent(&event), 0);
  // The same event asked about a second time must not send a second quit; the queue below holds
  // just one.
  EXPECT_EQ(MenuEvent(&event), 0);
  const std::vector<EventRecord> events = TakeAll(kHighLevelEventMask);
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(events[0].message, intptr_t{"aevt"_4});
  // A high-level event has its class in the message and its four-letter kind in the point: "qu" as
  // the vertical, 0x7175, and "it" as the horizontal, 0x6974.
  EXPECT_EQ(events[0].where, (Point{"qu"[0] << 8 | "qu"[1], "it"[0] << 8 | "it"[1]}));
  DisableMenuCommand(nullptr, kQuitCommand);
  const EventRecord again = Press("cmd+q");
  MenuEvent(&again);
  EXPECT_TRUE(TakeAll(kHighLevelEventMask).empty());
  EnableMenuCommand(nullptr, kQuitCommand);
}

TEST_F(MenusTest, AboutStandsInTheApplicationMenuAsMenuOne) {
  const MenuRef apple = NewMenu(1, "\x14"_p);
  AppendMenu(apple, "About this program"_p);
  InsertMenu(apple, 128);
  // The drag begins left of File, on the application menu. The choice still names menu 1, so a
  // program finds its About item under the number it gave.
  UiDrag({10, 40}, {38, 60}, 0, 10);
  EXPECT_EQ(Select(), Choice(1, 1));
}

TEST_F(MenusTest, MenuBarIsOneRootMenuThatCanBeExchanged) {
  // This reference keeps the first bar and its menus alive while the other one is the root. It is
  // released below, after the bar is back.
  const MenuRef shown = AcquireRootMenu();
  const MenuRef other = NewMenu(0, ""_p);
  SetRootMenu(other);
  // Numbers are looked up in the current root only, so File is unknown until its bar returns.
  EXPECT_EQ(GetMenuHandle(128), nullptr);
  InsertMenu(fEdit, 0);
  EXPECT_EQ(GetMenuHandle(129), fEdit);
  SetRootMenu(shown);
  EXPECT_EQ(GetMenuHandle(200), fRecent) << "found below the File menu";
  ReleaseMenu(shown);
  ReleaseMenu(other);
  DeleteMenu(129);
  EXPECT_EQ(GetMenuHandle(129), nullptr);
}

TEST_F(MenusTest, PopUpOpensWithItsItemUnderThePoint) {
  UiRun("idle 40\nclick @ 305 205");  // the item lies under the point at once
  // Item 2 is laid over the point 200 down and 300 across, so a click at 205 down hits it with no
  // move. The one at 100 down is outside the menu and closes it.
  EXPECT_EQ(PopUpMenuSelect(fRecent, 200, 300, 2), Choice(200, 2));
  UiRun("idle 40\nclick @ 305 100");
  EXPECT_EQ(PopUpMenuSelect(fRecent, 200, 300, 2), 0);
  UiPopup("Three");
  EXPECT_EQ(PopUpMenuSelect(fRecent, 200, 300, 0), Choice(200, 3));
  // The pointer lies on item 2 all the while. The key moves the selection to item 1, and only a
  // real move of the mouse could take it back.
  UiRun("move @ 305 205\nkey up\nidle 40\nkey return");
  EXPECT_EQ(PopUpMenuSelect(fRecent, 200, 300, 2), Choice(200, 1))
      << "a mouse that rests is silent";
}

TEST_F(MenusTest, ASlowClickAtTheEdgeOfTheScreenChoosesNothing) {
  const MenuRef fonts = NewMenu(300, "Fonts"_p);  // higher than the screen
  for (int i = 0; i < 100; ++i) AppendMenu(fonts, "Font"_p);
  for (const char* place : {"300 590", "790 300", "790 590", "300 300"}) {
    int h = 0, v = 0;
    ASSERT_EQ(std::sscanf(place, "%d %d", &h, &v), 2);
    // Near an edge the menu has to shift and comes to lie under the pointer. The release after 40
    // ticks is then over an item, yet must not choose it; the menu stays open until Escape.
    UiRun(std::string("press @ ") + place + " right\nidle 40\nrelease\nkey escape");
    EventRecord event;
    while (!WaitNextEvent(kEveryEvent, &event, 10, nullptr) || event.what != kMouseDown) continue;
    // Equal numbers mark the one place that tries the menu higher than the screen.
    EXPECT_EQ(PopUpMenuSelect(v == h ? fonts : fRecent, int16_t(v), int16_t(h), 0), 0) << place;
  }
  ReleaseMenu(fonts);
}

TEST_F(MenusTest, MenusOfARowLeadToEachOther) {
  MenuRow row{.titles = {{180, 300, 200, 350}, {180, 350, 200, 400}}, .open = 0};
  // The pointer goes into the second title, 350 to 400 across. The call then returns 0 with
  // row.open changed, which tells the caller to open that menu next.
  UiRun("move @ 360 190");
  EXPECT_EQ(PopUpMenuOfRow(fRecent, row), 0);
  EXPECT_EQ(row.open, 1u);
  UiRun("idle 40\nclick @ 355 205");
  EXPECT_EQ(PopUpMenuOfRow(fRecent, row) >> 16, 200);
  EXPECT_EQ(row.open, 1u);
  // From the second of two menus, right wraps round to the first.
  UiRun("key right");
  EXPECT_EQ(PopUpMenuOfRow(fRecent, row), 0);
  EXPECT_EQ(row.open, 0u) << "behind the last one comes the first";
  // Also gives 0, but row.open stays as it was: the row is closed, not moved along.
  UiRun("key escape");
  EXPECT_EQ(PopUpMenuOfRow(fRecent, row), 0);
  EXPECT_EQ(row.open, 0u);
}

TEST_F(MenusTest, KeysReachItemsBeyondTheScreen) {
  const MenuRef menu = NewMenu(300, "m"_p);
  for (int ten = 0; ten < 6; ++ten) AppendMenu(menu, "1;2;3;4;5;6;7;8;9;10"_p);
  // With nothing selected, up goes to the last of the 60 items and scrolls there. The down in the
  // second script wraps from the last to the first and scrolls back.
  UiRun("idle 40\nkey up\nclick @ 310 570");
  EXPECT_GT(PopUpMenuSelect(menu, 100, 300, 0), Choice(300, 50)) << "the last ones show";
  UiRun("idle 40\nkey up\nkey down\nclick @ 310 60");
  EXPECT_LT(PopUpMenuSelect(menu, 100, 300, 0), Choice(300, 10));
  DisposeMenu(menu);
}

TEST_F(MenusTest, TheWheelReachesItemsBeyondTheScreen) {
  const MenuRef menu = NewMenu(300, "m"_p);
  for (int ten = 0; ten < 6; ++ten) AppendMenu(menu, "1;2;3;4;5;6;7;8;9;10"_p);
  // The pointer is put over the menu before the wheel turns. A turn of -100 goes towards the end
  // and 100 back to the start.
  UiRun("idle 40\nmove @ 310 300\nwheel -100\nclick @ 310 570");
  EXPECT_GT(PopUpMenuSelect(menu, 100, 300, 0), Choice(300, 50));
  UiRun("idle 40\nmove @ 310 300\nwheel -100\nwheel 100\nclick @ 310 60");
  EXPECT_LT(PopUpMenuSelect(menu, 100, 300, 0), Choice(300, 10));
  DisposeMenu(menu);
}

// Their rows lie further down than a coordinate can tell.
TEST_F(MenusTest, MenusOfThousandsOfItemsGiveTheOneThatIsSeen) {
  const MenuRef menu = NewMenu(300, "m"_p);
  Str255 wide = {255};
  std::fill_n(wide + 1, 255, 'W');
  AppendMenuItemText(menu, wide);
  // Even at 10 points a row, 8000 rows would take 80000 points, while an int16_t ends at 32767.
  for (int i = 2; i <= 8000; ++i) AppendMenuItemText(menu, "an item"_p);
  UiRun("idle 40\nclick @ 310 35");
  EXPECT_EQ(PopUpMenuSelect(menu, 100, 300, 0), Choice(300, 1));
  UiRun("idle 40\nclick @ 400 35");
  EXPECT_EQ(PopUpMenuSelect(menu, 590, 300, 0), Choice(300, 1)) << "at the end of the screen";
  UiRun("idle 40\nkey up\nkey return");
  EXPECT_EQ(PopUpMenuSelect(menu, 590, 300, 0), Choice(300, 8000));
  // Item 5000 is laid at 300 down, so a click 5 points lower must give exactly that one.
  UiRun("idle 40\nclick @ 310 305");
  EXPECT_EQ(PopUpMenuSelect(menu, 300, 300, 5000), Choice(300, 5000));
  DisposeMenu(menu);
}

// Lists 40 rows of 20 points, of which 5 are seen, and scrolls while the mouse is in the last one.
struct OwnList {
  static inline int first = 0;
  static inline std::vector<int16_t> messages;

  static void Define(int16_t message, MenuRef menu, Rect* rect, Point point, void* data) {
    // Repeats in a row are kept once, since a resting mouse asks the same thing many times.
    if (messages.empty() || messages.back() != message) messages.push_back(message);
    switch (message) {
      case kMenuSize:
        SetMenuWidth(menu, 80);
        SetMenuHeight(menu, 100);
        break;
      case kMenuPopUp:
        *rect = {point.v, point.h, static_cast<int16_t>(point.v + 100),
                 static_cast<int16_t>(point.h + 80)};
        break;
      case kMenuFindItem: {
        auto* found = static_cast<MenuTrackingData*>(data);
        found->itemSelected = 0;
        if (!PtInRect(point, rect)) break;
        const int row = (point.v - rect->top) / 20;
        // Each question while the pointer is in the last row scrolls by one. With first at 0, row
        // 4 makes it 1 and gives item 1 + 4 + 1 = 6; the limit of 35 makes item 40 the last.
        if (row == 4 && first < 35) ++first;
        found->itemSelected = static_cast<uint16_t>(first + row + 1);
        break;
      }
      default: break;
    }
  }
};

TEST_F(MenusTest, MenuThatDrawsItselfIsAskedWhileTheMouseRests) {
  MenuRef menu;
  ASSERT_EQ(CreateCustomMenu(OwnList::Define, 300, 0, &menu), 0);
  // The button is already down when the menu opens, so the release at the end of the script makes
  // the choice.
  HostPostInput({.kind = HostInputKind::kButtonDown, .where = {210, 310}, .button = 1});
  // 290 down is 90 below the menu's top, in row 4, the one that scrolls. An item above 12 needs at
  // least eight questions without any further move.
  UiRun("move @ 310 290\nidle 40\nrelease");
  const int32_t choice = PopUpMenuSelect(menu, 200, 300, 0);
  EXPECT_EQ(choice >> 16, 300);
  EXPECT_GT(choice & 0xFFFF, 12) << "it scrolled on";
  EXPECT_EQ(OwnList::messages[0], kMenuInit);
  DisposeMenu(menu);
  EXPECT_EQ(OwnList::messages.back(), kMenuDispose);
}

TEST_F(MenusTest, HiddenMenuBarTakesNoRoom) {
  Rect free;
  HideMenuBar();
  GetAvailableWindowPositioningBounds(nullptr, &free);
  EXPECT_EQ(free.top, 0);
  EXPECT_EQ(FindWindow({5, 200}, nullptr), kInDesktop);
  ShowMenuBar();
  EXPECT_EQ(FindWindow({5, 200}, nullptr), kInMenuBar);
}

TEST_F(MenusTest, LinesThatFollowEachOtherShowAsOne) {
  const auto heightOf = [](ConstStr255Param items, int16_t hidden = 0) {
    const MenuRef menu = NewMenu(300, "m"_p);
    AppendMenu(menu, items);
    // Hiding has to come before CalcMenuSize, which settles the height. With Save hidden, the
    // separators at 2 and 4 follow each other and count as one.
    if (hidden) ChangeMenuItemAttributes(menu, hidden, kItemHidden, 0);
    CalcMenuSize(menu);
    const int16_t height = menu->height;
    DisposeMenu(menu);
    return height;
  };
  const int16_t one = heightOf("Open;-;Close"_p);
  EXPECT_EQ(heightOf("Open;-;-;-;Close"_p), one);
  EXPECT_EQ(heightOf("Open;-;Save;-;Close"_p, 3), one);
  EXPECT_GT(heightOf("Open;-;Save;-;Close"_p), one);
}

}  // namespace
}  // namespace zv
