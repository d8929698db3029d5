/*
 * Makes menus, reads them from resources, counts their references and changes what the bar holds.
 * The root menu carries the bar: a menu with a title there hangs from one of its items, one
 * without stands in its `hierarchical` list, and InsertMenu, DeleteMenu and ClearMenuBar work on
 * both. Whoever keeps a menu takes a reference with RetainMenu; ReleaseMenu destroys it at zero,
 * and the destructor then releases the submenus in turn. Calls that get a menu test it with
 * IsValidMenu and answer with an error, an empty value or no action if it fails.
 */
#include "platform/ui/ui_menus.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "platform/base/core_foundation.h"
#include "platform/base/memory.h"
#include "platform/base/text_encodings.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_menu_list.h"

namespace zv {
namespace {

constexpr int16_t kAppleMenuID = 1;

MenuObject* gRoot = nullptr;

OSStatus SetTitle(MenuRef menu, std::u16string title) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  menu->title = std::move(title);
  UiMenuBarChanged();
  return 0;
}

// Counts from 0, or -1 for none; DeleteMenu adds 1 to get an item number.
int IndexOfBarMenu(int16_t id) {
  const auto& items = UiRootMenu()->items;
  const auto at = std::find_if(items.begin(), items.end(), [id](const MenuItem& item) {
    return item.submenu && item.submenu->id == id;
  });
  return at == items.end() ? -1 : static_cast<int>(at - items.begin());
}

// 'MENU': id, four zeros, enabled bits, title, then the items up to an empty one; 'xmnu' of the
// same id adds commands and modifiers.
MenuRef ReadMenu(Handle resource, int16_t resourceID) {
  constexpr int kHeaderZeros = 8;
  const auto size = static_cast<size_t>(GetHandleSize(resource));
  ByteReader in(std::string_view(*resource, size));
  const int16_t id = in.S16();
  in.Skip(kHeaderZeros);
  uint32_t enabled = in.U32();
  MenuRef menu;
  if (CreateNewMenu(id, 0, &menu)) return nullptr;
  TextToUnicode(in.PString(), CFStringGetSystemEncoding(), menu->title);
  // Bit 0 belongs to the menu itself, bit 1 to the first item and so on.
  menu->enabled = enabled & 1;
  while (in.Ok()) {
    const std::string_view text = in.PString();
    if (text.empty()) break;
    // One shift for each item brings its bit down to bit 0: with 0xFFFFFFFB bit 2 is clear, so
    // item 2 is disabled. The 1 set at the top reaches bit 0 from item 32 on.
    enabled = enabled >> 1 | 0x80000000;  // items past 31 are enabled
    MenuItem item;
    item.encoding = CFStringGetSystemEncoding();
    item.SetText(text);
    item.icon = in.U8();
    item.key = in.U8();
    item.mark = in.U8();
    item.style = in.U8();
    if (text[0] == '-') item.attributes |= kItemSeparator;
    if (!(enabled & 1) || text[0] == '-') item.attributes |= kItemDisabled;
    menu->items.push_back(std::move(item));
  }
  // The loop also ends when the data runs out early; a half-read menu is released rather than
  // returned.
  if (!in.Ok()) return ReleaseMenu(menu), nullptr;

  if (const Handle more = GetResource("xmnu"_4, resourceID)) {
    ByteReader extra(std::string_view(*more, static_cast<size_t>(GetHandleSize(more))));
    const int count = extra.S16();
    for (int i = 1; i <= count && extra.Ok(); ++i) {
      const uint32_t command = extra.U32();
      const uint8_t modifiers = extra.U8();
      extra.Skip(1);
      // Entries beyond the last item are read but dropped, and one cut short isn't applied.
      if (MenuItem* item = menu->Item(i); item && extra.Ok()) {
        item->commandID = command;
        item->modifiers = modifiers;
        // Where the id of the submenu doesn't fit into the mark.
        if (item->key == kSubmenuKey && command != 0) item->mark = static_cast<UniChar>(command);
      }
    }
  }
  return menu;
}

}  // namespace

MenuObject::MenuObject(int16_t menuID, uint32_t menuAttributes)
    : id(menuID), attributes(menuAttributes), target(GetApplicationEventTarget()) {}

MenuObject::~MenuObject() {
  // Told first, while the items and submenus still exist.
  if (definition) {
    Rect none{};
    definition(kMenuDispose, this, &none, {}, nullptr);
  }
  for (MenuItem& item : items) ReleaseMenu(item.submenu);
  for (MenuObject* menu : hierarchical) ReleaseMenu(menu);
}

MenuObject* UiRootMenu() {
  // Made on first use. SetRootMenu may replace it, so ask again rather than keep the pointer.
  if (!gRoot) gRoot = LowMake<MenuObject>(int16_t{0}, 0u);
  return gRoot;
}

// Has id 0 like the first root, so it is recognised by its pointer and not by its id.
MenuObject* UiApplicationMenu() {
  static MenuObject* menu = [] {
    auto* made = LowMake<MenuObject>(int16_t{0}, 0u);
    const auto add = [made](std::u16string_view text, int16_t key, uint32_t command) {
      MenuItem item;
      item.text = text;
      item.key = key;
      item.commandID = command;
      made->items.push_back(std::move(item));
    };
    add(u"Preferences…", ',', kPreferencesCommand);
    add(u"Quit ZvClient", 'Q', kQuitCommand);
    return made;
  }();
  return menu;
}

MenuObject* UiHelpMenu() {
  static MenuObject* menu = [] {
    auto* made = LowMake<MenuObject>(kHelpMenuID, 0u);
    // Without items until some are added, and UiShownMenus leaves it out that long.
    made->title = u"Help";
    return made;
  }();
  return menu;
}

// A submenu is tied to its item by pointer or, with kSubmenuKey, by the id in the mark; the
// pointer wins. The id is looked up on each call, so the menu may be inserted after the item, and
// null comes back until then.
MenuObject* UiSubmenuOf(const MenuItem& item) {
  if (item.submenu) return item.submenu;
  return item.key == kSubmenuKey ? GetMenuHandle(static_cast<int16_t>(item.mark)) : nullptr;
}

bool UiCanChoose(const MenuObject& menu, const MenuItem& item) {
  return menu.enabled && !(item.attributes & (kItemDisabled | kItemSeparator | kItemHidden));
}

MenuRef NewMenu(int16_t id, ConstStr255Param title) {
  MenuRef menu = nullptr;
  if (!CreateNewMenu(id, 0, &menu)) SetMenuTitle(menu, title);
  return menu;
}

OSStatus CreateNewMenu(int16_t id, uint32_t attributes, MenuRef* out) {
  *out = LowMake<MenuObject>(id, attributes);
  return *out ? 0 : int32_t{kMemoryFull};
}

MenuRef GetMenu(int16_t resourceID) {
  const Handle resource = GetResource("MENU"_4, resourceID);
  // Each call builds a new menu, even for the same id.
  return resource ? ReadMenu(resource, resourceID) : nullptr;
}

OSStatus DuplicateMenu(MenuRef menu, MenuRef* out) {
  *out = nullptr;
  if (!IsValidMenu(menu)) return kUiParamErr;
  if (const OSStatus result = CreateNewMenu(menu->id, menu->attributes, out)) return result;
  MenuObject& copy = **out;
  copy.title = menu->title;
  copy.enabled = menu->enabled;
  copy.items = menu->items;
  copy.hierarchical = menu->hierarchical;
  copy.definition = menu->definition;
  copy.width = menu->width;
  copy.height = menu->height;
  copy.font = menu->font;
  copy.fontSize = menu->fontSize;
  // Only the pointers were copied, so the submenus are shared; both destructors release them, and
  // each needs its own reference.
  for (const MenuItem& item : copy.items) Retained(item.submenu);
  for (MenuObject* other : copy.hierarchical) Retained(other);
  return 0;
}

OSStatus RetainMenu(MenuRef menu) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  ++menu->count;
  return 0;
}

OSStatus ReleaseMenu(MenuRef menu) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  if (--menu->count == 0) LowDelete(menu);
  return 0;
}

void DisposeMenu(MenuRef menu) { ReleaseMenu(menu); }
Boolean IsValidMenu(MenuRef menu) { return LowIsLive(menu); }

OSStatus CreateCustomMenu(MenuDefinition definition, int16_t id, uint32_t attributes,
                          MenuRef* out) {
  if (const OSStatus result = CreateNewMenu(id, attributes, out)) return result;
  (*out)->definition = definition;
  Rect none{};
  definition(kMenuInit, *out, &none, {}, nullptr);
  return 0;
}

EventTargetRef GetMenuEventTarget(MenuRef menu) {
  return IsValidMenu(menu) ? &menu->target : nullptr;
}

MenuRef AcquireRootMenu() { return Retained(UiRootMenu()); }

OSStatus SetRootMenu(MenuRef menu) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  // The new root is retained before the old one is released: setting the same menu again takes its
  // count from 1 to 2 and back to 1, not to 0.
  MenuObject* before = std::exchange(gRoot, Retained(menu));
  ReleaseMenu(before);
  UiMenuBarChanged();
  return 0;
}

void ClearMenuBar() {
  MenuObject* root = UiRootMenu();
  DeleteMenuItems(root, 1, static_cast<int32_t>(root->items.size()));
  // The list is emptied before the release, so it doesn't name menus that are being destroyed.
  for (MenuObject* menu : std::exchange(root->hierarchical, {})) ReleaseMenu(menu);
  UiMenuBarChanged();
}

void InsertMenu(MenuRef menu, int16_t beforeID) {
  if (!IsValidMenu(menu)) return;
  MenuObject* root = UiRootMenu();
  // Such a menu gets no title, but GetMenuHandle finds it by id, as UiSubmenuOf needs. The bar
  // looks the same, so no redraw is asked for.
  if (beforeID == kHierarchicalMenu) {
    root->hierarchical.push_back(Retained(menu));
    return;
  }
  // 0 or an id that isn't in the bar puts the menu at the end.
  const int before = beforeID ? IndexOfBarMenu(beforeID) : -1;
  MenuItem item;
  // A copy that doesn't follow SetMenuTitle; the bar draws the title of the submenu itself.
  item.text = menu->title;
  item.submenu = Retained(menu);
  root->items.insert(before < 0 ? root->items.end() : root->items.begin() + before,
                     std::move(item));
  UiMenuBarChanged();
}

// Looks in the bar first; with the same id in both lists one call removes only the bar's.
void DeleteMenu(int16_t id) {
  MenuObject* root = UiRootMenu();
  const int index = IndexOfBarMenu(id);
  if (index >= 0) return DeleteMenuItem(root, static_cast<int16_t>(index + 1));
  auto& others = root->hierarchical;
  const auto at = std::find_if(others.begin(), others.end(),
                               [id](const MenuObject* menu) { return menu->id == id; });
  if (at == others.end()) return;
  MenuObject* menu = *at;
  others.erase(at);
  ReleaseMenu(menu);
}

OSStatus HMGetHelpMenu(MenuRef* menu, uint16_t* firstItem) {
  *menu = UiHelpMenu();
  // The help menu is made without items, so the program's begin at 1.
  if (firstItem) *firstItem = 1;
  return 0;
}

int16_t GetMenuID(MenuRef menu) { return IsValidMenu(menu) ? menu->id : int16_t{0}; }
void SetMenuID(MenuRef menu, int16_t id) {
  if (IsValidMenu(menu)) menu->id = id;
}

StringPtr GetMenuTitle(MenuRef menu, StringPtr title) {
  // A menu that isn't valid gives an empty title, so the caller's buffer is filled in either case.
  CopyToPString(IsValidMenu(menu) ? menu->title : std::u16string(), title);
  return title;
}

OSStatus SetMenuTitle(MenuRef menu, ConstStr255Param title) {
  return SetTitle(menu, UnicodeOf(title));
}

OSStatus SetMenuFont(MenuRef menu, int16_t font, uint16_t size) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  menu->font = font;
  menu->fontSize = size;
  return 0;
}

OSStatus GetMenuFont(MenuRef menu, int16_t* font, uint16_t* size) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  *font = menu->font;
  *size = menu->fontSize;
  return 0;
}

void SetMenuWidth(MenuRef menu, int16_t width) {
  if (IsValidMenu(menu)) menu->width = width;
}
void SetMenuHeight(MenuRef menu, int16_t height) {
  if (IsValidMenu(menu)) menu->height = height;
}

}  // namespace zv
