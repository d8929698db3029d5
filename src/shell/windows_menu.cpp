/*
 * Keeps the list of open windows at the end of the Windows menu and carries out the menu's
 * commands. CollectWindows fills gEntries group by group, RebuildWindowsMenu turns each entry into
 * one item, and SelectWindowsMenuItem goes back from an item's number to its window. This works
 * only while entries and items stay in step, the lines included. UpdateWindowsMenu therefore
 * rebuilds the items when the list differs and otherwise just refreshes their titles.
 */
#include "shell/windows_menu.h"

#include <algorithm>
#include <vector>

#include "lang/interp/scheduler/front_windows.h"
#include "net/protocol/resource_types.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "resources/shell/menus.h"
#include "shell/application_menus.h"
#include "shell/design_windows.h"
#include "shell/guest_windows.h"
#include "shell/session.h"
#include "toolbox/core/pstring.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// Items 1 to 5 are fixed and item 6 is a line, so gEntries[0] belongs to item 7.
constexpr int16_t kOwnItems = 5, kFirstWindowItem = 7;

// The tools come first, then the application's window, then the documents of the design
// environment, kind by kind and in the order of their titles, and last the windows of guests.
constexpr OSType kTools[] = {"STRU"_4, "EXPL"_4, "TlKt"_4, "CmpW"_4};
constexpr OSType kDocuments[] = {"FORM"_4,      "PROC"_4, "MENU"_4, "ENUM"_4,
                                 kPicturesType, "ObjL"_4, "SRCH"_4};

// Windows may close after the list was filled, so code that uses it later checks an entry before
// touching the window.
std::vector<WindowRef> gEntries;  // by item; null: a line

PStr<63> TitleOf(WindowRef window) {
  Str255 title;
  GetWTitle(window, title);
  return PView(title);
}

std::vector<WindowRef> WindowsOfKind(OSType kind) {
  std::vector<WindowRef> windows;
  ForEachDesignWindow([&](const WindowEntry& entry) {
    if (entry.designKind == kind && entry.key == 0) windows.push_back(entry.window);
    return false;
  });
  std::ranges::sort(windows,
                    [](WindowRef a, WindowRef b) { return TitleOf(a).View() < TitleOf(b).View(); });
  return windows;
}

bool IsWithinReach(WindowRef window) { return TitleStripOnScreen(GetWindowGlobalBounds(window)); }

// What methods show, in any process.
std::vector<WindowRef> WindowsOfMethods() {
  const std::vector<WindowRef> guests = gGuestWindows.List();
  std::vector<WindowRef> windows;
  ForEachWindowEntry([&](const WindowEntry& entry) {
    // The main window, design windows and guests have groups of their own and would otherwise
    // appear twice.
    const bool isOfProgram = entry.window == gMainWindow || entry.designKind != 0;
    if (!isOfProgram && std::ranges::find(guests, entry.window) == guests.end() &&
        IsDocumentKindWindow(entry.window) && IsWithinReach(entry.window))
      windows.push_back(entry.window);
    return false;
  });
  return windows;
}

void AddGroup(const std::vector<WindowRef>& windows) {
  if (windows.empty()) return;
  // A line goes between groups, not before the first, and empty groups add none. One tool and the
  // main window give {tool, null, main}, which are items 7, 8 and 9.
  if (!gEntries.empty()) gEntries.push_back(nullptr);
  gEntries.insert(gEntries.end(), windows.begin(), windows.end());
}

void CollectWindows() {
  gEntries.clear();
  std::vector<WindowRef> tools;
  for (const OSType kind : kTools)
    std::ranges::copy(WindowsOfKind(kind), std::back_inserter(tools));
  AddGroup(tools);
  if (gMainWindow) AddGroup({gMainWindow});
  for (const OSType kind : kDocuments) AddGroup(WindowsOfKind(kind));
  AddGroup(gGuestWindows.List());
  AddGroup(WindowsOfMethods());
}

void CollapseAll(bool collapse) {
  // A method may have hidden it, and nothing else would bring it back.
  if (!collapse && gMainWindow && !IsWindowVisible(gMainWindow)) ShowProcessWindow(gMainWindow);
  ForEachWindowEntry([collapse](const WindowEntry& entry) {
    if (IsDocumentKindWindow(entry.window)) CollapseWindow(entry.window, collapse);
    return false;
  });
}

// Those of designers, the tools first, each a little further down than the one behind it.
void Cascade() {
  constexpr int kStep = 24, kMargin = 8, kTitle = 24;
  const Rect screen = GetMainScreenBounds();
  // Noted before the loop, because selecting the windows one after another changes which is in
  // front; it is selected again at the end.
  const WindowRef front = GetFrontDocumentWindow();
  int h = screen.left + kMargin, v = screen.top + kTitle;
  // Works on a copy, so the loop stays valid even if gEntries is refilled while windows are being
  // selected.
  for (const WindowRef window : std::vector<WindowRef>(gEntries)) {
    const WindowEntry* entry = window ? FindWindowEntry(window) : nullptr;
    // Lines, windows without an entry and those of methods or guests are passed over without using
    // up a step. On a screen starting at 0, 0 the first three windows placed go to 8, 24, then 32,
    // 48, then 56, 72.
    if (!entry || entry->designKind == 0 || window == gMainWindow) continue;
    CollapseWindow(window, false);
    MoveWindow(window, static_cast<int16_t>(h), static_cast<int16_t>(v), false);
    SelectWindowEntry(window);
    h += kStep;
    v += kStep;
  }
  if (front) SelectWindowEntry(front);
}

void AppendLine(MenuRef menu) {
  // A Pascal string with its length first; "(-" is the Menu Manager's notation for a disabled
  // dividing line.
  constexpr uint8_t kLine[] = {2, '(', '-'};
  AppendMenu(menu, kLine);
}

}  // namespace

void RebuildWindowsMenu() {
  const MenuRef menu = GetApplicationMenu(kWindowsMenuId);
  if (!menu) return;
  // Removes from the end down to the fixed items, so the old line at item 6 goes too and is
  // appended anew below.
  while (CountMenuItems(menu) > kOwnItems)
    DeleteMenuItem(menu, static_cast<int16_t>(CountMenuItems(menu)));
  CollectWindows();
  AppendLine(menu);
  for (const WindowRef window : gEntries) {
    if (window) {
      AppendMenuItemText(menu, TitleOf(window));
    } else {
      AppendLine(menu);
    }
  }
}

void UpdateWindowsMenuTitles() {
  const MenuRef menu = GetApplicationMenu(kWindowsMenuId);
  if (!menu) return;
  int16_t item = kFirstWindowItem;
  for (const WindowRef window : gEntries) {
    if (IsValidWindowPtr(window)) SetMenuItemText(menu, item, TitleOf(window));
    // Counts on for lines and closed windows as well; otherwise later titles would land on the
    // wrong items.
    ++item;
  }
}

bool UpdateWindowsMenu() {
  // CollectWindows clears the list, so the old one must be copied first. The comparison includes
  // the order: a new title that sorts a window elsewhere leads to a rebuild, one that leaves it in
  // place only to new text.
  const std::vector<WindowRef> before = gEntries;
  CollectWindows();
  gEntries == before ? UpdateWindowsMenuTitles() : RebuildWindowsMenu();
  bool areDesigned = false;
  ForEachDesignWindow([&](const WindowEntry& entry) {
    // One design window with key 0 is enough to show the Cascade command, so the walk can end
    // there.
    return areDesigned = entry.designKind != 0 && entry.key == 0;
  });
  if (const MenuRef menu = GetApplicationMenu(kWindowsMenuId))
    ShowMenuItem(menu, ItemOfCommand(kCascadeCommand), areDesigned);
  // The answer concerns only windows that methods show; it may be false while the menu lists
  // others.
  return !WindowsOfMethods().empty();
}

void SelectWindowsMenuItem(int16_t item) {
  const int32_t command = MenuCommand(kWindowsMenuId, item);
  if (command == kMinimizeCommand) {
    if (const WindowRef window = GetFrontDocumentWindow()) CollapseWindow(window, true);
  } else if (command == kMinimizeAllCommand || command == kShowAllWindowsCommand) {
    CollapseAll(command == kMinimizeAllCommand);
  } else if (command == kCascadeCommand) {
    Cascade();
  }
  // Fixed items and the line after them give a negative index, as item 6 gives -1, and end here
  // once their command has run. Item 9 gives index 2. The validity test also stops null entries,
  // which are lines.
  const int index = item - kFirstWindowItem;
  if (index < 0 || index >= std::ssize(gEntries) || !IsValidWindowPtr(gEntries[index])) return;
  // A minimized window has to be expanded as well, since the user chose it in order to see it.
  CollapseWindow(gEntries[index], false);
  SelectWindowEntry(gEntries[index]);
}

}  // namespace zv
