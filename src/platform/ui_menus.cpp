/*
 * Keeps the program's menus: it builds them from resources or calls, changes their items, arranges
 * them in the bar and turns key presses or choices into commands. Menus form a graph, held
 * together by the submenus of items and by a list of hierarchical menus; MenuWalk searches it for
 * lookups by id, command and key. References are counted by hand, so code that stores a menu
 * pointer retains it and code that drops one releases it. Item numbers start at 1, and some calls
 * take 0 for the menu itself. Changes to items or titles end in UiMenuBarChanged, so that the bar
 * can follow.
 */
#include "platform/ui_menus.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <optional>

#include "platform/bytes.h"
#include "platform/core_foundation.h"
#include "platform/fonts.h"
#include "platform/key_codes.h"
#include "platform/memory.h"
#include "platform/resources.h"
#include "platform/text_encodings.h"
#include "platform/ui_labels.h"
#include "platform/ui_menu_list.h"

namespace zv {
namespace {

constexpr int16_t kAppleMenuID = 1;
constexpr int16_t kNoIcon = 0;
constexpr uint8_t kEncodingKey = 28;  // the icon number of the item is its text encoding

// Holds one reference to the root menu, which SetRootMenu passes on when it replaces it.
MenuObject* gRoot = nullptr;

MenuObject* Retained(MenuObject* menu) {
  if (menu) ++menu->count;
  return menu;
}

// Deletes the menu with its last reference. The destructor releases the submenus in turn, so a
// whole branch may go at once.
void Release(MenuObject* menu) {
  if (menu && --menu->count == 0) LowDelete(menu);
}

// Retains the new submenu before releasing the old one. When both are the same menu with a count
// of 1, the count goes to 2 and back to 1 instead of touching 0.
void SetSubmenu(MenuItem& item, MenuObject* submenu) {
  MenuObject* before = std::exchange(item.submenu, Retained(submenu));
  Release(before);
}

// Keeps the original bytes beside the decoded text, so that a later change of encoding can decode
// them again. item.encoding has to be set before this call.
void SetText(MenuItem& item, std::string_view bytes) {
  item.bytes = bytes;
  item.text.clear();
  TextToUnicode(bytes, item.encoding, item.text);
}

std::string_view ViewOf(ConstStr255Param text) {
  return {reinterpret_cast<const char*>(text + 1), text[0]};
}

uint8_t StyleBit(char letter) {
  switch (letter) {
    case 'B': return kFaceBold;
    case 'I': return kFaceItalic;
    case 'U': return kFaceUnderline;
    case 'O': return kFaceOutline;
    case 'S': return kFaceShadow;
    default: return 0;
  }
}

// Reads one item in the old notation, where some characters set a property instead of appearing in
// the text. "(Save/S" gives the text "Save", the key S and a disabled item; "Bold<B" gives "Bold"
// in bold.
MenuItem ParseItem(std::string_view text) {
  MenuItem item;
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    const bool last = i + 1 == text.size();
    // This one takes no value after it, so it works as the last character too.
    if (c == '(') {
      item.attributes |= kItemDisabled;
      continue;
    }
    // A `<` counts as a sign only before a known style letter; otherwise it stays in the text, as
    // in "a<b".
    const uint8_t style = c == '<' && !last ? StyleBit(text[i + 1]) : uint8_t{0};
    // A sign at the very end has no value to take and is kept as text.
    if (last || (c != '!' && c != '/' && c != '^' && !style)) {
      plain += c;
      continue;
    }
    const char value = text[++i];
    switch (c) {
      case '!': item.mark = static_cast<uint8_t>(value); break;
      case '/': item.key = static_cast<uint8_t>(value); break;
      // The digit's character becomes its number: "^2" gives icon 2.
      case '^': item.icon = static_cast<int16_t>(value - '0'); break;
      default: item.style |= style; break;
    }
  }
  // With this key the icon field carries the encoding. It is moved over before SetText below
  // decodes the bytes, and icon and key are cleared so that neither shows.
  if (item.key == kEncodingKey) {
    item.encoding = static_cast<uint32_t>(item.icon);
    item.icon = kNoIcon;
    item.key = 0;
  } else if (item.key == kEscapeCharacter && !item.mark) {
    item.key = 0;
  }
  // Tests the text that is left after the signs were taken out, so "(-" is a separator as well.
  if (!plain.empty() && plain[0] == '-') item.attributes |= kItemSeparator | kItemDisabled;
  SetText(item, plain);
  return item;
}

// Splits at semicolons and returns and inserts the items in their written order, since `at` moves
// on with each one. "A;;B" makes three items with an empty one in the middle, while the end of
// "A;" adds none. The caller has to keep `at` within 0 and the number of items.
void InsertItems(MenuRef menu, std::string_view items, size_t at) {
  while (!items.empty()) {
    const size_t end = std::min(items.find_first_of(";\r"), items.size());
    const auto place = menu->items.begin() + static_cast<std::ptrdiff_t>(at++);
    menu->items.insert(place, ParseItem(items.substr(0, end)));
    items.remove_prefix(std::min(end + 1, items.size()));
  }
  UiMenuBarChanged();
}

// The pointer leads into the menu's item vector: adding or deleting items makes it invalid, so it
// must not be kept.
MenuItem* ItemOf(MenuRef menu, int16_t item) {
  return IsValidMenu(menu) ? menu->Item(item) : nullptr;
}

// The common path of the item setters. If the menu or item does not exist, `change` is not run and
// the result is kUiParamErr, which the setters without a result drop.
OSStatus WithItem(MenuRef menu, int16_t item, const std::function<void(MenuItem&)>& change) {
  MenuItem* found = ItemOf(menu, item);
  if (!found) return kUiParamErr;
  change(*found);
  UiMenuBarChanged();
  return 0;
}

OSStatus SetTitle(MenuRef menu, std::u16string title) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  menu->title = std::move(title);
  UiMenuBarChanged();
  return 0;
}

// Item 0 stands for the menu's own properties.
PropertyList* PropertiesOf(MenuRef menu, int16_t item) {
  if (!IsValidMenu(menu)) return nullptr;
  if (item == 0) return &menu->properties;
  MenuItem* found = menu->Item(item);
  return found ? &found->properties : nullptr;
}

// Depth first, each menu before its items. A menu may be attached in several places, even to
// itself.
class MenuWalk {
 public:
  // True when `visit` answered true for some menu, which is then the last one of Path.
  template <class Visit>
  bool Through(MenuObject* menu, const Visit& visit) {
    // fSeen spans the whole walk, not just the present path. It ends cycles and also keeps a menu
    // attached in two places from being visited twice, which FindCommand needs to count its
    // matches correctly.
    if (!menu || std::find(fSeen.begin(), fSeen.end(), menu) != fSeen.end()) return false;
    fSeen.push_back(menu);
    fPath.push_back(menu);
    // On success the path is left as it stands, from the top menu down to this one. On failure the
    // pop below removes it again, so a search without a hit ends with an empty path.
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
    // The application and help menus are not attached to the root, so they are walked on their
    // own.
    if (top) return Through(top, visit);
    return Through(UiApplicationMenu(), visit) || Through(UiRootMenu(), visit) ||
           Through(UiHelpMenu(), visit);
  }

  const std::vector<MenuObject*>& Path() const { return fPath; }

 private:
  std::vector<MenuObject*> fPath, fSeen;
};

struct FoundItem {
  MenuObject* menu = nullptr;
  int16_t item = 0;
  explicit operator bool() const { return menu; }
};

// Returns the first item that `wanted` accepts, with its number counted from 1. The result
// converts to false when there is none.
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

// `index` counts from 1 and runs down at each match: with 2 the first match leaves 1 and the
// second leaves 0, which ends the search.
FoundItem FindCommand(MenuRef menu, uint32_t commandID, uint32_t index) {
  return FindItem(menu, [&](MenuObject&, MenuItem& item) {
    return item.commandID == commandID && --index == 0;
  });
}

// Item 0 switches the whole menu. Enabling an item also clears kItemIconDisabled, whereas
// disabling sets kItemDisabled alone.
void SetEnabled(MenuRef menu, int16_t item, bool enabled) {
  if (!IsValidMenu(menu)) return;
  if (item == 0)
    menu->enabled = enabled;
  else if (MenuItem* found = menu->Item(item))
    found->attributes = enabled ? found->attributes & ~(kItemDisabled | kItemIconDisabled)
                                : found->attributes | kItemDisabled;
  UiMenuBarChanged();
}

// Looks at the ids of the attached menus, not at items linked by number. The result is an index
// from 0, or -1 when the bar has no such menu.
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
  // Bit 0 belongs to the menu itself; the items take the following bits in order.
  menu->enabled = enabled & 1;
  while (in.Ok()) {
    const std::string_view text = in.PString();
    if (text.empty()) break;
    // Each item moves its own bit down to bit 0. From 0xFFFFFFFB, item 1 sees 0xFFFFFFFD and is
    // enabled, item 2 sees 0xFFFFFFFE and is disabled.
    enabled = enabled >> 1 | 0x80000000;  // items past 31 are enabled
    MenuItem item;
    // The text is decoded as it is, without ParseItem: key, mark, icon and style have their own
    // bytes after it here.
    item.encoding = CFStringGetSystemEncoding();
    SetText(item, text);
    item.icon = in.U8();
    item.key = in.U8();
    item.mark = in.U8();
    item.style = in.U8();
    if (text[0] == '-') item.attributes |= kItemSeparator;
    if (!(enabled & 1) || text[0] == '-') item.attributes |= kItemDisabled;
    menu->items.push_back(std::move(item));
  }
  // A resource that ends too early gives no menu at all; the half-built one is released.
  if (!in.Ok()) return ReleaseMenu(menu), nullptr;

  if (const Handle more = GetResource("xmnu"_4, resourceID)) {
    ByteReader extra(std::string_view(*more, static_cast<size_t>(GetHandleSize(more))));
    const int count = extra.S16();
    for (int i = 1; i <= count && extra.Ok(); ++i) {
      const uint32_t command = extra.U32();
      const uint8_t modifiers = extra.U8();
      extra.Skip(1);
      // Entries match items by position. Surplus entries are ignored, and one that is cut off is
      // not applied, while those before it stay.
      if (MenuItem* item = menu->Item(i); item && extra.Ok()) {
        item->commandID = command;
        item->modifiers = modifiers;
      }
    }
  }
  return menu;
}

// Compares the exact set of modifiers, with a bit for the absence of Command. Command-Shift-S
// gives 1, so an item with modifiers 0 does not match; a key pressed without Command gives 8.
bool MatchesKey(const MenuItem& item, const EventRecord& event) {
  constexpr uint8_t kShiftBit = 1, kOptionBit = 2, kControlBit = 4, kNoCommandBit = 8;
  const uint16_t down = event.modifiers;
  const uint8_t wanted = static_cast<uint8_t>(
      (down & kShiftModifier ? kShiftBit : 0) | (down & kOptionModifier ? kOptionBit : 0) |
      (down & kControlModifier ? kControlBit : 0) | (down & kCommandModifier ? 0 : kNoCommandBit));
  // An item with kSubmenuKey uses its key field to announce a submenu, so it is no shortcut.
  if (!item.key || item.key == kSubmenuKey || item.modifiers != wanted) return false;
  // The message holds the character in its low byte and the key code in the next. Virtual keys
  // compare the code; the others compare characters without regard to case, so Command-q finds Q.
  if (item.virtualKey) return item.key == (event.message >> 8 & 0xFF);
  const auto character = static_cast<unsigned char>(event.message & 0xFF);
  return std::toupper(character) == std::toupper(item.key & 0xFF);
}

}  // namespace

MenuObject::MenuObject(int16_t menuID, uint32_t menuAttributes)
    : id(menuID), attributes(menuAttributes), target(GetApplicationEventTarget()) {}

MenuObject::~MenuObject() {
  // The definition hears of the end first, while the items and their submenus still exist.
  if (definition) {
    Rect none{};
    definition(kMenuDispose, this, &none, {}, nullptr);
  }
  for (MenuItem& item : items) Release(item.submenu);
  for (MenuObject* menu : hierarchical) Release(menu);
}

// Made at first use, so callers need no set-up. The reference is borrowed; AcquireRootMenu is the
// call that adds a count.
MenuObject* UiRootMenu() {
  if (!gRoot) gRoot = LowMake<MenuObject>(int16_t{0}, 0u);
  return gRoot;
}

// Built once and kept for the life of the program. Its two commands need no handler in the
// program: UiSendMenuCommand posts them as Apple events when nobody takes them.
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

// Made once, without items, and kept outside the root menu; GetMenuHandle therefore answers its id
// separately.
MenuObject* UiHelpMenu() {
  static MenuObject* menu = [] {
    auto* made = LowMake<MenuObject>(kHelpMenuID, 0u);
    made->title = u"Help";
    return made;
  }();
  return menu;
}

// A submenu is attached either directly or by number: with kSubmenuKey as the key, the mark holds
// the submenu's id. For such items a change of the mark changes the submenu, and the id is looked
// up again at each call.
MenuObject* UiSubmenuOf(const MenuItem& item) {
  if (item.submenu) return item.submenu;
  return item.key == kSubmenuKey ? GetMenuHandle(static_cast<int16_t>(item.mark)) : nullptr;
}

// Looks at this menu and item only; a disabled menu further up the path makes no difference here.
bool UiCanChoose(const MenuObject& menu, const MenuItem& item) {
  return menu.enabled && !(item.attributes & (kItemDisabled | kItemSeparator | kItemHidden));
}

MenuRef NewMenu(int16_t id, ConstStr255Param title) {
  MenuRef menu = nullptr;
  if (!CreateNewMenu(id, 0, &menu)) SetMenuTitle(menu, title);
  return menu;
}

// Gives null in `out` together with kMemoryFull when there is no memory.
OSStatus CreateNewMenu(int16_t id, uint32_t attributes, MenuRef* out) {
  *out = LowMake<MenuObject>(id, attributes);
  return *out ? 0 : int32_t{kMemoryFull};
}

MenuRef GetMenu(int16_t resourceID) {
  const Handle resource = GetResource("MENU"_4, resourceID);
  return resource ? ReadMenu(resource, resourceID) : nullptr;
}

// The copy shares its submenus with the original instead of copying them. Copying the vectors
// copies bare pointers, so each reference is counted afterwards; otherwise the first of the two
// menus to go would take the submenus away from the other. The event target is not copied.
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
  copy.properties = menu->properties;
  for (const MenuItem& item : copy.items) Retained(item.submenu);
  for (MenuObject* other : copy.hierarchical) Retained(other);
  return 0;
}

OSStatus RetainMenu(MenuRef menu) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  Retained(menu);
  return 0;
}

OSStatus ReleaseMenu(MenuRef menu) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  Release(menu);
  return 0;
}

// Gives up one reference. A menu that is still attached somewhere lives on until it is removed
// there.
void DisposeMenu(MenuRef menu) { ReleaseMenu(menu); }
int32_t GetMenuRetainCount(MenuRef menu) { return IsValidMenu(menu) ? menu->count : 0; }
Boolean IsValidMenu(MenuRef menu) { return LowIsLive(menu); }

// The definition is stored before it is called with kMenuInit, and the destructor later sends it
// kMenuDispose.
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

// The caller gets a reference of its own and has to release it.
MenuRef AcquireRootMenu() { return Retained(UiRootMenu()); }

// The new root is retained before the old one is released, so setting the present root again does
// no harm.
OSStatus SetRootMenu(MenuRef menu) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  MenuObject* before = std::exchange(gRoot, Retained(menu));
  Release(before);
  UiMenuBarChanged();
  return 0;
}

void ClearMenuBar() {
  MenuObject* root = UiRootMenu();
  // For an empty bar this returns an error, which does not matter here.
  DeleteMenuItems(root, 1, static_cast<int32_t>(root->items.size()));
  // The list is emptied before the menus in it are released, so the root refers to none of them
  // while they go.
  for (MenuObject* menu : std::exchange(root->hierarchical, {})) Release(menu);
  UiMenuBarChanged();
}

// Replaces the menus of the bar and leaves the hierarchical list alone. The new items are
// collected and retained first, and the old ones released last, so a menu that is on both bars
// survives the change.
void SetMenuBar(Handle menuBar) {
  if (!menuBar) return;
  const auto* record = HPtr<MenuBarRecord>(menuBar);
  // `size` counts the bytes of the entries, so it is divided to get their number.
  const int count = record->size / static_cast<int>(sizeof(MenuBarEntry));
  MenuObject* root = UiRootMenu();
  std::vector<MenuItem> items;
  for (int i = 0; i < count; ++i) {
    auto* menu = reinterpret_cast<MenuObject*>(static_cast<intptr_t>(record->entries[i].menu));
    // The bar holds plain references without a count, so a menu may have been disposed of since;
    // such entries are left out.
    if (!IsValidMenu(menu)) continue;
    MenuItem item;
    item.text = menu->title;
    item.submenu = Retained(menu);
    items.push_back(std::move(item));
  }
  std::swap(root->items, items);
  for (MenuItem& item : items) Release(item.submenu);
  UiMenuBarChanged();
}

// Reads a count and then as many menu ids, and loads each menu. Menus that cannot be loaded are
// skipped, so the bar may be shorter than the resource says. The result goes to SetMenuBar to take
// effect.
Handle GetNewMBar(int16_t resourceID) {
  const Handle resource = GetResource("MBAR"_4, resourceID);
  if (!resource) return nullptr;
  ByteReader in(std::string_view(*resource, static_cast<size_t>(GetHandleSize(resource))));
  std::vector<MenuRef> menus;
  for (int count = in.S16(); count > 0 && in.Ok(); --count)
    if (MenuRef menu = GetMenu(in.S16())) menus.push_back(menu);
  const auto bytes = static_cast<Size>(menus.size() * sizeof(MenuBarEntry));
  const Handle bar = NewHandleClear(static_cast<Size>(offsetof(MenuBarRecord, entries)) + bytes);
  if (!bar) return nullptr;
  auto* record = HPtr<MenuBarRecord>(bar);
  record->size = static_cast<int16_t>(bytes);
  for (size_t i = 0; i < menus.size(); ++i)
    record->entries[i].menu = static_cast<int32_t>(reinterpret_cast<intptr_t>(menus[i]));
  return bar;
}

// Puts a menu before the one with the given id, or at the end for 0 or an id that is not in the
// bar. kHierarchicalMenu adds it to the list of menus that items refer to by number; the bar looks
// the same then, so it is not told.
void InsertMenu(MenuRef menu, int16_t beforeID) {
  if (!IsValidMenu(menu)) return;
  MenuObject* root = UiRootMenu();
  if (beforeID == kHierarchicalMenu) {
    root->hierarchical.push_back(Retained(menu));
    return;
  }
  const int before = beforeID ? IndexOfBarMenu(beforeID) : -1;
  MenuItem item;
  item.text = menu->title;
  item.submenu = Retained(menu);
  root->items.insert(before < 0 ? root->items.end() : root->items.begin() + before,
                     std::move(item));
  UiMenuBarChanged();
}

// Takes away one menu with this id, looking in the bar first and in the hierarchical list only if
// it is not there.
void DeleteMenu(int16_t id) {
  MenuObject* root = UiRootMenu();
  const int index = IndexOfBarMenu(id);
  if (index >= 0) return DeleteMenuItem(root, static_cast<int16_t>(index + 1));
  auto& others = root->hierarchical;
  const auto at = std::find_if(others.begin(), others.end(),
                               [id](const MenuObject* menu) { return menu->id == id; });
  if (at == others.end()) return;
  MenuObject* menu = *at;
  // Erased before the release, so the list does not hold a pointer to a menu that has just been
  // deleted.
  others.erase(at);
  Release(menu);
}

// Returns a borrowed reference. The root itself is passed over, since its id is no menu id that a
// caller could mean: the root made here has id 0.
MenuRef GetMenuHandle(int16_t id) {
  if (id == kHelpMenuID) return UiHelpMenu();
  MenuWalk walk;
  const bool found = walk.From(UiRootMenu(), [id](const MenuObject* menu) {
    return menu != UiRootMenu() && menu->id == id;
  });
  return found ? walk.Path().back() : nullptr;
}

// A program's own items start at 1, because the help menu is made empty.
OSStatus HMGetHelpMenu(MenuRef* menu, uint16_t* firstItem) {
  *menu = UiHelpMenu();
  if (firstItem) *firstItem = 1;
  return 0;
}

int16_t GetMenuID(MenuRef menu) { return IsValidMenu(menu) ? menu->id : int16_t{0}; }
void SetMenuID(MenuRef menu, int16_t id) {
  if (IsValidMenu(menu)) menu->id = id;
}

StringPtr GetMenuTitle(MenuRef menu, StringPtr title) {
  CopyToPString(IsValidMenu(menu) ? menu->title : std::u16string(), title);
  return title;
}

OSStatus SetMenuTitle(MenuRef menu, ConstStr255Param title) {
  return SetTitle(menu, UnicodeOf(title));
}

OSStatus SetMenuTitleWithCFString(MenuRef menu, const CFString* title) {
  return title ? SetTitle(menu, title->text) : int32_t{kUiParamErr};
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

int16_t GetMenuWidth(MenuRef menu) { return IsValidMenu(menu) ? menu->width : int16_t{0}; }
int16_t GetMenuHeight(MenuRef menu) { return IsValidMenu(menu) ? menu->height : int16_t{0}; }
void SetMenuWidth(MenuRef menu, int16_t width) {
  if (IsValidMenu(menu)) menu->width = width;
}
void SetMenuHeight(MenuRef menu, int16_t height) {
  if (IsValidMenu(menu)) menu->height = height;
}

// `items` may hold several items in the notation of ParseItem; AppendMenuItemText adds one item
// and takes its text literally.
void AppendMenu(MenuRef menu, ConstStr255Param items) {
  if (IsValidMenu(menu)) InsertItems(menu, ViewOf(items), menu->items.size());
}

void InsertMenuItem(MenuRef menu, ConstStr255Param items, int16_t after) {
  if (!IsValidMenu(menu)) return;
  const auto count = menu->items.size();
  // `after` is the number of the item that comes before the new ones, which equals the index to
  // insert at. In a menu of 5 items, 2 inserts after the second, -3 at the front and 99 at the
  // end.
  InsertItems(menu, ViewOf(items), std::min(static_cast<size_t>(std::max<int>(after, 0)), count));
}

OSStatus AppendMenuItemText(MenuRef menu, ConstStr255Param text) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  MenuItem item;
  item.encoding = CFStringGetSystemEncoding();
  SetText(item, ViewOf(text));
  menu->items.push_back(std::move(item));
  UiMenuBarChanged();
  return 0;
}

// The text is read in the notation of ParseItem if the system encoding can express it and the
// caller did not forbid that. Otherwise it is kept as Unicode, without bytes, and GetMenuItemText
// converts it when asked.
OSStatus AppendMenuItemTextWithCFString(MenuRef menu, const CFString* text, uint32_t attributes,
                                        uint32_t commandID, uint16_t* item) {
  if (!IsValidMenu(menu) || !text) return kUiParamErr;
  MenuItem added;
  std::string bytes;
  const bool plain = TextFromUnicode(text->text, CFStringGetSystemEncoding(), bytes);
  if (plain && !(attributes & kItemIgnoreMeta))
    added = ParseItem(bytes);
  else
    added.text = text->text;
  // Added to what ParseItem found, so a "(" in the text still disables the item.
  added.attributes |= attributes;
  added.commandID = commandID;
  menu->items.push_back(std::move(added));
  // The new item is the last one, so its number from 1 is the new size.
  if (item) *item = static_cast<uint16_t>(menu->items.size());
  UiMenuBarChanged();
  return 0;
}

void DeleteMenuItem(MenuRef menu, int16_t item) {
  if (item > 0) DeleteMenuItems(menu, static_cast<uint16_t>(item), 1);
}

OSStatus DeleteMenuItems(MenuRef menu, uint16_t first, int32_t count) {
  if (!IsValidMenu(menu) || !first || first > menu->items.size()) return kUiParamErr;
  const auto from = menu->items.begin() + (first - 1);
  // The count is limited to what is left: with 5 items, first 4 and count 10, items 4 and 5 go. A
  // negative count deletes nothing.
  const auto to = from + std::clamp<std::ptrdiff_t>(count, 0, menu->items.end() - from);
  // Erasing an item does not release its submenu. The pointers are saved, the items erased, and
  // only then are the references dropped, so that the menu is consistent if a release deletes
  // something.
  std::vector<MenuObject*> submenus;
  for (auto item = from; item != to; ++item) submenus.push_back(item->submenu);
  menu->items.erase(from, to);
  for (MenuObject* submenu : submenus) Release(submenu);
  UiMenuBarChanged();
  return 0;
}

uint16_t CountMenuItems(MenuRef menu) {
  return IsValidMenu(menu) ? static_cast<uint16_t>(menu->items.size()) : uint16_t{0};
}

// Adds the names of fonts or of resources of a type, sorted by their bytes. They go in as literal
// text, so a "/" or "(" in a name has no special meaning.
void AppendResMenu(MenuRef menu, ResType type) {
  if (!IsValidMenu(menu)) return;
  std::vector<std::string> names;
  if (type == "FONT"_4 || type == "FOND"_4) {
    FMFontFamilyIterator fonts;
    FMFontFamily family;
    FMCreateFontFamilyIterator(&fonts);
    Str255 name;
    while (FMGetNextFontFamily(&fonts, &family) == 0)
      if (FMGetFontFamilyName(family, name) == 0) names.emplace_back(ViewOf(name));
    FMDisposeFontFamilyIterator(&fonts);
  } else {
    for (int16_t i = 1; i <= CountResources(type); ++i) {
      int16_t id;
      ResType found;
      Str255 name;
      GetResInfo(GetIndResource(type, i), &id, &found, name);
      names.emplace_back(ViewOf(name));
    }
  }
  // Names that are empty or begin with a dot or a percent sign are left out.
  std::erase_if(names,
                [](const std::string& n) { return n.empty() || n[0] == '.' || n[0] == '%'; });
  std::sort(names.begin(), names.end());
  for (const std::string& name : names) {
    MenuItem item;
    item.encoding = CFStringGetSystemEncoding();
    SetText(item, name);
    menu->items.push_back(std::move(item));
  }
  UiMenuBarChanged();
}

void GetMenuItemText(MenuRef menu, int16_t item, StringPtr text) {
  text[0] = 0;
  const MenuItem* found = ItemOf(menu, item);
  if (!found) return;
  // Items made from Unicode have no bytes, so their text is converted here. Bytes are given back
  // as they came, up to the 255 that a Pascal string can hold.
  if (found->bytes.empty()) return CopyToPString(found->text, text);
  text[0] = static_cast<unsigned char>(std::min<size_t>(found->bytes.size(), 255));
  std::memcpy(text + 1, found->bytes.data(), text[0]);
}

void SetMenuItemText(MenuRef menu, int16_t item, ConstStr255Param text) {
  WithItem(menu, item, [&](MenuItem& found) { SetText(found, ViewOf(text)); });
}

OSStatus SetMenuItemTextEncoding(MenuRef menu, int16_t item, uint32_t encoding) {
  return WithItem(menu, item, [&](MenuItem& found) {
    found.encoding = encoding;
    // Decodes the stored bytes again. SetText writes to the same field, so it gets a copy. An item
    // made from Unicode keeps its text.
    if (!found.bytes.empty()) SetText(found, std::string(found.bytes));
  });
}

OSStatus GetMenuItemTextEncoding(MenuRef menu, int16_t item, uint32_t* encoding) {
  const MenuItem* found = ItemOf(menu, item);
  *encoding = found ? found->encoding : 0;
  return found ? 0 : int32_t{kUiParamErr};
}

void GetItemMark(MenuRef menu, int16_t item, int16_t* mark) {
  const MenuItem* found = ItemOf(menu, item);
  *mark = found ? static_cast<int16_t>(found->mark) : int16_t{0};
}

void SetItemMark(MenuRef menu, int16_t item, int16_t mark) {
  WithItem(menu, item, [mark](MenuItem& found) { found.mark = static_cast<UniChar>(mark); });
}

// Unchecking removes whatever mark the item has, not just a check mark.
void CheckMenuItem(MenuRef menu, int16_t item, Boolean check) {
  SetItemMark(menu, item, check ? int16_t{kCheckMark} : int16_t{0});
}

void GetItemStyle(MenuRef menu, int16_t item, uint8_t* style) {
  const MenuItem* found = ItemOf(menu, item);
  *style = found ? found->style : uint8_t{0};
}

void SetItemStyle(MenuRef menu, int16_t item, int16_t style) {
  WithItem(menu, item, [style](MenuItem& found) { found.style = static_cast<uint8_t>(style); });
}

void GetItemIcon(MenuRef menu, int16_t item, int16_t* icon) {
  const MenuItem* found = ItemOf(menu, item);
  *icon = found ? found->icon : int16_t{0};
}

void SetItemIcon(MenuRef menu, int16_t item, int16_t icon) {
  WithItem(menu, item, [icon](MenuItem& found) { found.icon = icon; });
}

void GetItemCmd(MenuRef menu, int16_t item, int16_t* key) {
  const MenuItem* found = ItemOf(menu, item);
  *key = found ? found->key : int16_t{0};
}

// Makes the key a character again, even if a virtual key was set before. The item's modifiers stay
// as they are.
void SetItemCmd(MenuRef menu, int16_t item, int16_t key) {
  SetMenuItemCommandKey(menu, item, false, static_cast<uint16_t>(key));
}

OSStatus SetMenuItemCommandKey(MenuRef menu, int16_t item, Boolean virtualKey, uint16_t key) {
  return WithItem(menu, item, [&](MenuItem& found) {
    found.key = static_cast<int16_t>(key);
    found.virtualKey = virtualKey;
  });
}

OSStatus GetMenuItemModifiers(MenuRef menu, int16_t item, uint8_t* modifiers) {
  const MenuItem* found = ItemOf(menu, item);
  *modifiers = found ? found->modifiers : uint8_t{0};
  return found ? 0 : int32_t{kUiParamErr};
}

OSStatus SetMenuItemModifiers(MenuRef menu, int16_t item, uint8_t modifiers) {
  return WithItem(menu, item, [modifiers](MenuItem& found) { found.modifiers = modifiers; });
}

void EnableMenuItem(MenuRef menu, int16_t item) { SetEnabled(menu, item, true); }
void DisableMenuItem(MenuRef menu, int16_t item) { SetEnabled(menu, item, false); }

// Tests kItemDisabled alone, whereas UiCanChoose also refuses separators and hidden items.
Boolean IsMenuItemEnabled(MenuRef menu, int16_t item) {
  if (!IsValidMenu(menu) || !menu->enabled) return false;
  if (item == 0) return true;
  const MenuItem* found = menu->Item(item);
  return found && !(found->attributes & kItemDisabled);
}

OSStatus ChangeMenuItemAttributes(MenuRef menu, int16_t item, uint32_t set, uint32_t clear) {
  // Clears before it sets, so a bit in both masks ends up set: 1 with set 4 and clear 5 gives 4.
  return WithItem(menu, item,
                  [&](MenuItem& found) { found.attributes = (found.attributes & ~clear) | set; });
}

OSStatus GetMenuItemAttributes(MenuRef menu, int16_t item, uint32_t* attributes) {
  const MenuItem* found = ItemOf(menu, item);
  *attributes = found ? found->attributes : 0;
  return found ? 0 : int32_t{kUiParamErr};
}

// Null detaches the present submenu. A submenu that is not valid is refused before the item is
// changed.
OSStatus SetMenuItemHierarchicalMenu(MenuRef menu, int16_t item, MenuRef submenu) {
  if (submenu && !IsValidMenu(submenu)) return kUiParamErr;
  return WithItem(menu, item, [submenu](MenuItem& found) { SetSubmenu(found, submenu); });
}

// Also resolves a submenu given by its id, so the answer may be a menu that was not set on the
// item itself.
OSStatus GetMenuItemHierarchicalMenu(MenuRef menu, int16_t item, MenuRef* submenu) {
  const MenuItem* found = ItemOf(menu, item);
  *submenu = found ? UiSubmenuOf(*found) : nullptr;
  return found ? 0 : int32_t{kUiParamErr};
}

OSStatus SetMenuItemRefCon(MenuRef menu, int16_t item, intptr_t refCon) {
  return WithItem(menu, item, [refCon](MenuItem& found) { found.refCon = refCon; });
}

OSStatus GetMenuItemRefCon(MenuRef menu, int16_t item, intptr_t* refCon) {
  const MenuItem* found = ItemOf(menu, item);
  *refCon = found ? found->refCon : 0;
  return found ? 0 : int32_t{kUiParamErr};
}

OSStatus SetMenuItemProperty(MenuRef menu, int16_t item, uint32_t creator, uint32_t tag,
                             int32_t size, const void* data) {
  PropertyList* list = PropertiesOf(menu, item);
  return list ? list->Set(creator, tag, size, data) : int32_t{kUiParamErr};
}

OSStatus GetMenuItemProperty(MenuRef menu, int16_t item, uint32_t creator, uint32_t tag,
                             int32_t size, int32_t* actualSize, void* data) {
  PropertyList* list = PropertiesOf(menu, item);
  return list ? list->Get(creator, tag, size, actualSize, data) : int32_t{kUiParamErr};
}

OSStatus RemoveMenuItemProperty(MenuRef menu, int16_t item, uint32_t creator, uint32_t tag) {
  PropertyList* list = PropertiesOf(menu, item);
  return list ? list->Remove(creator, tag) : int32_t{kUiParamErr};
}

OSStatus SetMenuItemCommandID(MenuRef menu, int16_t item, uint32_t commandID) {
  return WithItem(menu, item, [commandID](MenuItem& found) { found.commandID = commandID; });
}

OSStatus GetMenuItemCommandID(MenuRef menu, int16_t item, uint32_t* commandID) {
  const MenuItem* found = ItemOf(menu, item);
  *commandID = found ? found->commandID : 0;
  return found ? 0 : int32_t{kUiParamErr};
}

// Changes the first item with this command. A null menu searches the application menu, the bar and
// the help menu.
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

// On failure the outputs that were asked for become null and 0.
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
  return WithItem(found.menu, found.item, [mark](MenuItem& item) { item.mark = mark; });
}

// Sends the command of an item to its menu, then to the menus that lead to it and last to the
// application. Returns false when the item has no command or nobody took it, so that the caller
// can treat the choice the old way.
bool UiSendMenuCommand(MenuObject* top, MenuObject& menu, int item) {
  const MenuItem* chosen = menu.Item(item);
  if (!chosen || !chosen->commandID) return false;
  MenuWalk walk;
  const bool found = walk.From(top, [&menu](const MenuObject* other) { return other == &menu; });
  // A menu that cannot be reached from `top` is sent the command on its own.
  const std::vector<MenuObject*> path = found ? walk.Path() : std::vector{&menu};
  EventTargetObject* next = GetApplicationEventTarget();
  for (MenuObject* opened : path) {
    // Links the targets from the top down. For root, File and Recent, Recent passes on to File,
    // File to root and root to the application. Each menu is retained, because a handler may
    // dispose of it while the event is on its way.
    Retained(opened)->target.next = next;
    next = &opened->target;
  }
  // Copied before the event goes out: a handler may change the items, and `chosen` would then
  // point to nothing.
  const uint32_t commandID = chosen->commandID;
  EventRef event;
  CreateEvent(kCommandEvents, kCommandProcess, &event);
  SetEventValue(event, kParamDirect, "hcmd"_4,
                HICommand{1, commandID, &menu, static_cast<uint16_t>(item)});
  const bool handled = SendEventToEventTarget(event, &menu.target) == 0;
  ReleaseEvent(event);
  for (MenuObject* opened : path) {
    // The link is reset before the release, which may delete the menu.
    opened->target.next = GetApplicationEventTarget();
    Release(opened);
  }
  if (handled) return true;
  // These two commands have a second way to the program: unhandled, they are posted as Apple
  // events with the command as the event's id, and count as dealt with.
  if (commandID != kQuitCommand && commandID != kPreferencesCommand) return false;
  PostAppleEvent("aevt"_4, commandID);
  return true;
}

// Finds the item for a key event, key repeats included. Returns its menu choice for the caller to
// act on, or 0 when no item fits or the command has been handled already.
int32_t MenuEvent(const EventRecord* event) {
  static std::optional<EventRecord> done;  // whose command was handled
  if (event->what != kKeyDown && event->what != kAutoKey) return 0;
  // The same event may be passed in again. If its command was handled the first time, it is
  // recognised by time, message and modifiers and not sent twice.
  if (done && done->when == event->when && done->message == event->message &&
      done->modifiers == event->modifiers)
    return 0;

  const FoundItem found = FindItem(nullptr, [event](MenuObject& menu, MenuItem& item) {
    // An item that cannot be chosen does not end the search, so a later one with the same key can
    // still match.
    return MatchesKey(item, *event) && UiCanChoose(menu, item);
  });
  if (!found) return 0;
  const int32_t choice = UiMenuChoice(*found.menu, found.item);
  if (!UiSendMenuCommand(nullptr, *found.menu, found.item)) return choice;
  // Stored for handled commands only; otherwise a repeated call finds the item again and returns
  // the same kind of choice.
  done = *event;
  return 0;
}

}  // namespace zv
