// The items of menus: their texts, and what stands beside them.
#include <algorithm>
#include <cstring>
#include <functional>
#include <utility>

#include "platform/base/core_foundation.h"
#include "platform/base/text_encodings.h"
#include "platform/draw/fonts.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_menu_list.h"

namespace zv {
namespace {

constexpr int16_t kNoIcon = 0;
// ParseItem compares this with the key it has read, and takes a match as a sign about the text
// rather than as a key to press.
constexpr uint8_t kEncodingKey = 28;  // the icon number of the item is its text encoding

// The new menu is retained before the old one is released. Attaching the menu that the item holds
// already takes a count of 1 to 2 and back to 1; in the other order it would touch 0 on the way.
void SetSubmenu(MenuItem& item, MenuObject* submenu) {
  MenuObject* before = std::exchange(item.submenu, Retained(submenu));
  ReleaseMenu(before);
}

// Answers 0 for a letter that names no style, by which ParseItem knows that the '<' before it is
// ordinary text.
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

// Splits one item's text into signs and plain text. '!', '/', '^' and '<' each use up the
// character after them, while '(' works alone. "(Open/O<B" gives the text "Open", the key 'O', a
// bold face and a disabled item.
MenuItem ParseItem(std::string_view text) {
  MenuItem item;
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    const bool last = i + 1 == text.size();
    if (c == '(') {
      item.attributes |= kItemDisabled;
      continue;
    }
    const uint8_t style = c == '<' && !last ? StyleBit(text[i + 1]) : uint8_t{0};
    // A sign at the very end has no value to read and stays text, as in "Wow!". So does '<' before
    // a letter that is no style: "a<b" is kept whole.
    if (last || (c != '!' && c != '/' && c != '^' && !style)) {
      plain += c;
      continue;
    }
    // Stepping over the value keeps it from being read as a sign itself: "!(" sets the mark '('
    // and doesn't disable the item.
    const char value = text[++i];
    switch (c) {
      case '!': item.mark = static_cast<uint8_t>(value); break;
      case '/': item.key = static_cast<uint8_t>(value); break;
      case '^': item.icon = static_cast<int16_t>(value - '0'); break;
      default: item.style |= style; break;
    }
  }
  // Key and icon are cleared once they have given the encoding, or they would be shown beside the
  // item. This has to come before SetText, which decodes with that encoding.
  if (item.key == kEncodingKey) {
    item.encoding = static_cast<uint32_t>(item.icon);
    item.icon = kNoIcon;
    item.key = 0;
  } else if (item.key == kEscapeCharacter && !item.mark) {
    item.key = 0;
  }
  // Looks at the text that is left without its signs, so "(-" is a line as well as "-".
  if (!plain.empty() && plain[0] == '-') item.attributes |= kItemSeparator | kItemDisabled;
  item.SetText(plain);
  return item;
}

// The bar shows the items of the root menu alone.
void ItemsChanged(MenuRef menu) {
  if (menu == UiRootMenu()) UiMenuBarChanged();
}

// Puts the pieces between ';' and return characters in as items, the first one after `at` existing
// items. "Open;Close" at 2 becomes the items 3 and 4. An empty piece between two separators makes
// an item without text, but a separator at the end adds none.
void InsertItems(MenuRef menu, std::string_view items, size_t at) {
  while (!items.empty()) {
    const size_t end = std::min(items.find_first_of(";\r"), items.size());
    // The iterator is made anew in each round, since an insertion can move the whole vector.
    const auto place = menu->items.begin() + static_cast<std::ptrdiff_t>(at++);
    menu->items.insert(place, ParseItem(items.substr(0, end)));
    // Without a separator `end` is the full size, and removing one more than that would be
    // undefined.
    items.remove_prefix(std::min(end + 1, items.size()));
  }
  ItemsChanged(menu);
}

// Null for an invalid menu as well as for a number outside 1 to the item count, so callers need
// one test for both.
MenuItem* ItemOf(MenuRef menu, int16_t item) {
  return IsValidMenu(menu) ? menu->Item(item) : nullptr;
}

// The setters go through here: the item is looked up, changed in place and the bar told. The
// reference is good only during `change`, which must not add or remove items of this menu.
OSStatus WithItem(MenuRef menu, int16_t item, const std::function<void(MenuItem&)>& change) {
  MenuItem* found = ItemOf(menu, item);
  if (!found) return kUiParamErr;
  change(*found);
  ItemsChanged(menu);
  return 0;
}

void SetEnabled(MenuRef menu, int16_t item, bool enabled) {
  if (!IsValidMenu(menu)) return;
  // The bar shows only the state of whole menus. Programs set that of items whenever they are idle.
  if (item == 0) {
    // The exchange stores the state and compares it with the old one, so setting the same state
    // again doesn't touch the bar.
    if (std::exchange(menu->enabled, enabled) != enabled) UiMenuBarChanged();
  } else if (MenuItem* found = menu->Item(item)) {
    // Enabling lifts the icon's disabled state too, while disabling sets only that of the item.
    found->attributes = enabled ? found->attributes & ~(kItemDisabled | kItemIconDisabled)
                                : found->attributes | kItemDisabled;
  }
}

}  // namespace

// Keeps the bytes beside the decoded text, so that a later change of encoding can decode them
// again. The encoding must be set before this is called.
void MenuItem::SetText(std::string_view given) {
  bytes = given;
  text.clear();
  TextToUnicode(bytes, encoding, text);
}

void AppendMenu(MenuRef menu, ConstStr255Param items) {
  if (IsValidMenu(menu)) InsertItems(menu, TextOf(items), menu->items.size());
}

void InsertMenuItem(MenuRef menu, ConstStr255Param items, int16_t after) {
  if (!IsValidMenu(menu)) return;
  const auto count = menu->items.size();
  // With 5 items, an `after` of 9 is taken as 5, the end, and one of -1 as 0, the front.
  InsertItems(menu, TextOf(items), std::min(static_cast<size_t>(std::max<int>(after, 0)), count));
}

// Takes the text literally, unlike AppendMenu: ';' and '/' are ordinary characters here.
OSStatus AppendMenuItemText(MenuRef menu, ConstStr255Param text) {
  if (!IsValidMenu(menu)) return kUiParamErr;
  MenuItem item;
  item.encoding = CFStringGetSystemEncoding();
  item.SetText(TextOf(text));
  menu->items.push_back(std::move(item));
  ItemsChanged(menu);
  return 0;
}

// The signs are read only if the text converts to the system's encoding and the attributes don't
// forbid it. Otherwise the UTF-16 text is kept as it is and `bytes` stays empty, which
// GetMenuItemText and SetMenuItemTextEncoding test for.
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
  // Added to what is there, since ParseItem may have disabled the item or made it a line.
  added.attributes |= attributes;
  added.commandID = commandID;
  menu->items.push_back(std::move(added));
  // Items count from 1, so the size after the insertion is the new item's number.
  if (item) *item = static_cast<uint16_t>(menu->items.size());
  ItemsChanged(menu);
  return 0;
}

void DeleteMenuItem(MenuRef menu, int16_t item) {
  if (item > 0) DeleteMenuItems(menu, static_cast<uint16_t>(item), 1);
}

// Removes up to `count` items from `first` on. With 5 items, 10 from the third removes 3, 4 and 5;
// a negative count removes none and still succeeds.
OSStatus DeleteMenuItems(MenuRef menu, uint16_t first, int32_t count) {
  if (!IsValidMenu(menu) || !first || first > menu->items.size()) return kUiParamErr;
  const auto from = menu->items.begin() + (first - 1);
  const auto to = from + std::clamp<std::ptrdiff_t>(count, 0, menu->items.end() - from);
  // A MenuItem has no destructor that gives up its submenu, so the pointers are saved here and
  // released once no item refers to them any more.
  std::vector<MenuObject*> submenus;
  for (auto item = from; item != to; ++item) submenus.push_back(item->submenu);
  menu->items.erase(from, to);
  for (MenuObject* submenu : submenus) ReleaseMenu(submenu);
  ItemsChanged(menu);
  return 0;
}

uint16_t CountMenuItems(MenuRef menu) {
  return IsValidMenu(menu) ? static_cast<uint16_t>(menu->items.size()) : uint16_t{0};
}

// For the two font types the names come from the font families, for others from the resources of
// that type. They are collected first, so that filtering and sorting leave the items already in
// the menu alone.
void AppendResMenu(MenuRef menu, ResType type) {
  if (!IsValidMenu(menu)) return;
  std::vector<std::string> names;
  if (type == "FONT"_4 || type == "FOND"_4) {
    FMFontFamilyIterator fonts;
    FMFontFamily family;
    FMCreateFontFamilyIterator(&fonts);
    Str255 name;
    while (FMGetNextFontFamily(&fonts, &family) == 0)
      if (FMGetFontFamilyName(family, name) == 0) names.emplace_back(TextOf(name));
    FMDisposeFontFamilyIterator(&fonts);
  } else {
    for (int16_t i = 1; i <= CountResources(type); ++i) {
      int16_t id;
      ResType found;
      Str255 name;
      GetResInfo(GetIndResource(type, i), &id, &found, name);
      names.emplace_back(TextOf(name));
    }
  }
  std::erase_if(names,
                [](const std::string& n) { return n.empty() || n[0] == '.' || n[0] == '%'; });
  // Compares by character code, so "Zebra" comes before "apple".
  std::sort(names.begin(), names.end());
  for (const std::string& name : names) {
    MenuItem item;
    item.encoding = CFStringGetSystemEncoding();
    item.SetText(name);
    menu->items.push_back(std::move(item));
  }
  ItemsChanged(menu);
}

void GetMenuItemText(MenuRef menu, int16_t item, StringPtr text) {
  // The caller gets an empty string when there is no such item.
  text[0] = 0;
  const MenuItem* found = ItemOf(menu, item);
  if (!found) return;
  if (found->bytes.empty()) return CopyToPString(found->text, text);
  // The length has to fit the first byte of a Pascal string: of 300 bytes the first 255 are
  // copied.
  text[0] = static_cast<unsigned char>(std::min<size_t>(found->bytes.size(), 255));
  std::memcpy(text + 1, found->bytes.data(), text[0]);
}

void SetMenuItemText(MenuRef menu, int16_t item, ConstStr255Param text) {
  WithItem(menu, item, [&](MenuItem& found) { found.SetText(TextOf(text)); });
}

OSStatus SetMenuItemTextEncoding(MenuRef menu, int16_t item, uint32_t encoding) {
  return WithItem(menu, item, [&](MenuItem& found) {
    found.encoding = encoding;
    // SetText overwrites `bytes`, so it is given a copy to read from. An item that came as UTF-16
    // has none, and its text stays.
    if (!found.bytes.empty()) found.SetText(std::string(found.bytes));
  });
}

void GetItemMark(MenuRef menu, int16_t item, int16_t* mark) {
  const MenuItem* found = ItemOf(menu, item);
  *mark = found ? static_cast<int16_t>(found->mark) : int16_t{0};
}

void SetItemMark(MenuRef menu, int16_t item, int16_t mark) {
  WithItem(menu, item, [mark](MenuItem& found) { found.mark = static_cast<UniChar>(mark); });
}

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

void SetItemIcon(MenuRef menu, int16_t item, int16_t icon) {
  WithItem(menu, item, [icon](MenuItem& found) { found.icon = icon; });
}

void GetItemCmd(MenuRef menu, int16_t item, int16_t* key) {
  const MenuItem* found = ItemOf(menu, item);
  *key = found ? found->key : int16_t{0};
}

void SetItemCmd(MenuRef menu, int16_t item, int16_t key) {
  SetMenuItemCommandKey(menu, item, false, static_cast<uint16_t>(key));
}

// The modifiers of the item are left as they were.
OSStatus SetMenuItemCommandKey(MenuRef menu, int16_t item, Boolean virtualKey, uint16_t key) {
  return WithItem(menu, item, [&](MenuItem& found) {
    found.key = static_cast<int16_t>(key);
    found.virtualKey = virtualKey;
  });
}

OSStatus SetMenuItemModifiers(MenuRef menu, int16_t item, uint8_t modifiers) {
  return WithItem(menu, item, [modifiers](MenuItem& found) { found.modifiers = modifiers; });
}

void EnableMenuItem(MenuRef menu, int16_t item) { SetEnabled(menu, item, true); }

void DisableMenuItem(MenuRef menu, int16_t item) { SetEnabled(menu, item, false); }

// A disabled menu disables its items, whatever their own state; the item 0 asks for the menu
// alone.
Boolean IsMenuItemEnabled(MenuRef menu, int16_t item) {
  if (!IsValidMenu(menu) || !menu->enabled) return false;
  if (item == 0) return true;
  const MenuItem* found = menu->Item(item);
  return found && !(found->attributes & kItemDisabled);
}

// Clears before it sets, so a bit in both masks ends up set: 6 with `clear` 2 and `set` 3 gives 7.
OSStatus ChangeMenuItemAttributes(MenuRef menu, int16_t item, uint32_t set, uint32_t clear) {
  return WithItem(menu, item,
                  [&](MenuItem& found) { found.attributes = (found.attributes & ~clear) | set; });
}

OSStatus GetMenuItemAttributes(MenuRef menu, int16_t item, uint32_t* attributes) {
  const MenuItem* found = ItemOf(menu, item);
  *attributes = found ? found->attributes : 0;
  return found ? 0 : int32_t{kUiParamErr};
}

OSStatus SetMenuItemHierarchicalMenu(MenuRef menu, int16_t item, MenuRef submenu) {
  // Null passes this test and takes the present submenu off the item.
  if (submenu && !IsValidMenu(submenu)) return kUiParamErr;
  return WithItem(menu, item, [submenu](MenuItem& found) { SetSubmenu(found, submenu); });
}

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

OSStatus SetMenuItemCommandID(MenuRef menu, int16_t item, uint32_t commandID) {
  return WithItem(menu, item, [commandID](MenuItem& found) { found.commandID = commandID; });
}

}  // namespace zv
