// Finds menus by id and items by command or key, and sends their commands.
#include <algorithm>
#include <cctype>
#include <functional>
#include <optional>

#include "platform/ui/ui_menu_keys.h"
#include "platform/ui/ui_menu_list.h"

namespace zv {
namespace {

// Depth first, each menu before its items. A menu may be attached in several places, even to
// itself.
class MenuWalk {
 public:
  // True when `visit` answered true for some menu, which is then the last one of Path.
  template <class Visit>
  bool Through(MenuObject* menu, const Visit& visit) {
    // fSeen lasts for the whole walk, not only for the current branch: a menu attached twice is
    // visited once, and one that contains itself ends here. Items without a submenu pass null and
    // end here too.
    if (!menu || std::find(fSeen.begin(), fSeen.end(), menu) != fSeen.end()) return false;
    fSeen.push_back(menu);
    fPath.push_back(menu);
    // Leaving before the pop keeps the found menu and those above it in fPath; a menu whose whole
    // subtree fails is popped at the end.
    if (visit(menu)) return true;
    for (size_t i = 0; i < menu->items.size(); ++i)
      if (Through(menu->items[i].submenu, visit)) return true;
    for (size_t i = 0; i < menu->hierarchical.size(); ++i)
      if (Through(menu->hierarchical[i], visit)) return true;
    fPath.pop_back();
    return false;
  }

  // `top` null: all that the bar shows.
  template <class Visit>
  bool From(MenuObject* top, const Visit& visit) {
    if (top) return Through(top, visit);
    // The order decides which of two matches wins. All three share fSeen, and a failed walk leaves
    // fPath empty for the next.
    return Through(UiApplicationMenu(), visit) || Through(UiRootMenu(), visit) ||
           Through(UiHelpMenu(), visit);
  }

  const std::vector<MenuObject*>& Path() const { return fPath; }

 private:
  std::vector<MenuObject*> fPath, fSeen;
};

// `item` counts from 1, as the menu calls do; a null menu means that nothing was found.
struct FoundItem {
  MenuObject* menu = nullptr;
  int16_t item = 0;
  explicit operator bool() const { return menu; }
};

FoundItem FindItem(MenuRef top, const std::function<bool(MenuObject&, MenuItem&)>& wanted) {
  MenuWalk walk;
  FoundItem found;
  walk.From(top, [&](MenuObject* menu) {
    for (size_t i = 0; i < menu->items.size(); ++i)
      if (wanted(*menu, menu->items[i])) {
        found = {menu, static_cast<int16_t>(i + 1)};
        return true;
      }
    return false;
  });
  return found;
}

// `index` counts from 1. Only items with the command lower it, since && stops before the decrement
// for others: with 2, the first match leaves 1 and is passed over, the second leaves 0 and wins.
FoundItem FindCommand(MenuRef menu, uint32_t commandID, uint32_t index) {
  return FindItem(menu, [&](MenuObject&, MenuItem& item) {
    return item.commandID == commandID && --index == 0;
  });
}

bool MatchesKey(const MenuItem& item, const EventRecord& event) {
  constexpr uint8_t kShiftBit = 1, kOptionBit = 2, kControlBit = 4, kNoCommandBit = 8;
  const uint16_t down = event.modifiers;
  // The command bit is turned round: Command-Shift gives 1, Shift alone 1 + 8 = 9. An item with
  // modifiers 0 therefore wants Command and none of the other three.
  const uint8_t wanted = static_cast<uint8_t>(
      (down & kShiftModifier ? kShiftBit : 0) | (down & kOptionModifier ? kOptionBit : 0) |
      (down & kControlModifier ? kControlBit : 0) | (down & kCommandModifier ? 0 : kNoCommandBit));
  if (!item.key || item.key == kSubmenuKey || item.modifiers != wanted) return false;
  if (item.virtualKey) return item.key == (event.message >> 8 & 0xFF);
  const auto character = static_cast<unsigned char>(event.message & 0xFF);
  return std::toupper(character) == std::toupper(item.key & 0xFF);
}

}  // namespace

MenuRef GetMenuHandle(int16_t id) {
  if (id == kHelpMenuID) return UiHelpMenu();
  MenuWalk walk;
  // The root holds the menus but isn't one of them, so its own id must not match. The result is
  // borrowed: no reference is taken for the caller.
  const bool found = walk.From(UiRootMenu(), [id](const MenuObject* menu) {
    return menu != UiRootMenu() && menu->id == id;
  });
  return found ? walk.Path().back() : nullptr;
}

void EnableMenuCommand(MenuRef menu, uint32_t commandID) {
  if (const FoundItem found = FindCommand(menu, commandID, 1))
    EnableMenuItem(found.menu, found.item);
}

void DisableMenuCommand(MenuRef menu, uint32_t commandID) {
  if (const FoundItem found = FindCommand(menu, commandID, 1))
    DisableMenuItem(found.menu, found.item);
}

Boolean IsMenuCommandEnabled(MenuRef menu, uint32_t commandID) {
  const FoundItem found = FindCommand(menu, commandID, 1);
  return found && IsMenuItemEnabled(found.menu, found.item);
}

OSStatus GetIndMenuItemWithCommandID(MenuRef menu, uint32_t commandID, uint32_t index,
                                     MenuRef* outMenu, uint16_t* outItem) {
  const FoundItem found = FindCommand(menu, commandID, index);
  if (outMenu) *outMenu = found.menu;
  if (outItem) *outItem = static_cast<uint16_t>(found.item);
  return found ? 0 : int32_t{kUiParamErr};
}

OSStatus GetMenuCommandMark(MenuRef menu, uint32_t commandID, UniChar* mark) {
  const FoundItem found = FindCommand(menu, commandID, 1);
  *mark = found ? found.menu->Item(found.item)->mark : UniChar{0};
  return found ? 0 : int32_t{kUiParamErr};
}

OSStatus SetMenuCommandMark(MenuRef menu, uint32_t commandID, UniChar mark) {
  const FoundItem found = FindCommand(menu, commandID, 1);
  if (!found) return kUiParamErr;
  SetItemMark(found.menu, found.item, static_cast<int16_t>(mark));
  return 0;
}

// Sends to the menu first, then to the menus it was opened from, then to the application. For a
// path of root, File and Recent the targets are linked Recent, File, root, application. False
// means that the caller still has to report the choice.
bool UiSendMenuCommand(MenuObject* top, MenuObject& menu, int item) {
  const MenuItem* chosen = menu.Item(item);
  if (!chosen || !chosen->commandID) return false;
  MenuWalk walk;
  const bool found = walk.From(top, [&menu](const MenuObject* other) { return other == &menu; });
  const std::vector<MenuObject*> path = found ? walk.Path() : std::vector{&menu};
  EventTargetObject* next = GetApplicationEventTarget();
  for (MenuObject* opened : path) {
    // The reference keeps each menu alive while handlers run, since the targets are written once
    // more afterwards.
    Retained(opened)->target.next = next;
    next = &opened->target;
  }
  // Copied out first: a handler may change the items and leave `chosen` dangling.
  const uint32_t commandID = chosen->commandID;
  EventRef event;
  CreateEvent(kCommandEvents, kCommandProcess, &event);
  SetEventValue(event, kParamDirect, "hcmd"_4, HICommand{1, commandID, &menu});
  const bool handled = SendEventToEventTarget(event, &menu.target) == 0;
  ReleaseEvent(event);
  for (MenuObject* opened : path) {
    opened->target.next = GetApplicationEventTarget();
    ReleaseMenu(opened);
  }
  if (handled) return true;
  if (commandID != kQuitCommand && commandID != kPreferencesCommand) return false;
  PostAppleEvent("aevt"_4, commandID);
  return true;
}

bool IsMenuKey(const EventRecord& event) {
  // Disabled items count here, only hidden ones don't; MenuEvent asks for an item that can be
  // chosen, so it may answer 0 for a key that passes here.
  return static_cast<bool>(FindItem(nullptr, [&event](const MenuObject&, const MenuItem& item) {
    return !item.IsHidden() && MatchesKey(item, event);
  }));
}

int32_t MenuEvent(const EventRecord* event) {
  static std::optional<EventRecord> done;  // whose command was handled
  if (event->what != kKeyDown && event->what != kAutoKey) return 0;
  // Handing in the same event again doesn't send its command twice. Only handled commands are
  // remembered; an event that gave a choice is looked up anew.
  if (done && done->when == event->when && done->message == event->message &&
      done->modifiers == event->modifiers)
    return 0;

  const FoundItem found = FindItem(nullptr, [event](MenuObject& menu, MenuItem& item) {
    return MatchesKey(item, *event) && UiCanChoose(menu, item);
  });
  if (!found) return 0;
  UiNoteMenuKey(true);
  const int32_t choice = UiMenuChoice(*found.menu, found.item);
  if (!UiSendMenuCommand(nullptr, *found.menu, found.item)) return choice;
  done = *event;
  return 0;
}

}  // namespace zv
