/*
 * Converts menu bars and menus between their stored bytes and records, in both directions. The
 * reading and packing functions mirror each other field by field, so a change to one layout needs
 * both. The functions that go through all ids select the structure's file first, whereas
 * ReadMenuBar and ReadMenu select none themselves.
 */
#include "shell/menus/menu_records.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_manager.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"

namespace zv {
namespace {

// A bar has 2 + 2 + 2 + 6 = 12 bytes before its list and 6 for each menu, so one with two menus
// takes 24.
constexpr size_t kReserved = 6, kHandleSize = 4;  // of bars
// The title slot is a length byte and 15 characters. With the count and the part for memory, items
// begin at byte 24.
constexpr size_t kTitleSize = 16, kInMemory = 6;  // of menus

ByteReader ReaderOf(ResType type, int16_t id) {
  const Handle resource = GetPseudoResource(type, id);
  return resource ? ByteReader(*resource, static_cast<size_t>(GetHandleSize(resource)))
                  : ByteReader({});
}

bool IsSound(const MenuItemRecord& item) {
  constexpr int32_t kLongestText = 31;
  // A greater length byte would reach beyond its field. One such item makes ReadMenu refuse the
  // whole menu.
  return item.text.bytes[0] <= kLongestText && item.method.bytes[0] <= kLongestText;
}

}  // namespace

std::optional<StoredMenuBar> ReadMenuBar(int16_t id) {
  ByteReader reader = ReaderOf(kMenuBarType, id);
  StoredMenuBar bar;
  const int16_t count = reader.S16();
  reader.Skip(sizeof(int16_t));
  bar.hasEditMenu = reader.S16() == 1;
  reader.Skip(kReserved);
  if (count < 0 || !reader.Expect(count, sizeof(int16_t) + kHandleSize)) return {};
  for (int16_t i = 0; i < count; ++i) {
    bar.menus.push_back(reader.S16());
    reader.Skip(kHandleSize);
  }
  return bar;
}

std::optional<StoredMenu> ReadMenu(int16_t id) {
  ByteReader reader = ReaderOf(kMenuType, id);
  StoredMenu menu;
  const int16_t count = reader.S16();
  menu.title = PView(reader.PStringSlot(kTitleSize));
  reader.Skip(kInMemory);
  if (count < 0 || !reader.Expect(count, sizeof(MenuItemRecord))) return {};
  for (int16_t i = 0; i < count; ++i) {
    MenuItemRecord& item = menu.items.emplace_back(reader.Get<MenuItemRecord>());
    if (!IsSound(item)) return {};
    item.hidden = 0;
  }
  return menu;
}

bool IsInMenuBar(int16_t menu) {
  const StPseudoResFile structure(StructurePseudoResFile());
  return std::ranges::any_of(GetPseudoResourceIDs(kMenuBarType), [menu](int16_t id) {
    const std::optional<StoredMenuBar> bar = ReadMenuBar(id);
    return !bar || std::ranges::find(bar->menus, menu) != bar->menus.end();
  });
}

OSErr ForEachStoredMenu(const std::function<void(int16_t id, const StoredMenu&)>& visit) {
  const StPseudoResFile structure(StructurePseudoResFile());
  OSErr result = 0;
  for (const int16_t id : GetPseudoResourceIDs(kMenuType)) {
    const std::optional<StoredMenu> menu = ReadMenu(id);
    // The error is fetched before the visitor runs, which might cause another. An id that isn't
    // found is passed over; after other errors the loop goes on, and the last one is returned.
    if (const OSErr error = PseudoResError(); error != 0 && error != kPseudoResNotFound)
      result = error;
    if (menu) visit(id, *menu);
  }
  return result;
}

std::string PackMenuBar(const StoredMenuBar& bar) {
  ByteWriter bytes;
  bytes.U16(static_cast<uint16_t>(bar.menus.size()));
  bytes.U16(0);
  bytes.U16(bar.hasEditMenu);
  bytes.Zeros(kReserved);
  for (const int16_t menu : bar.menus) {
    bytes.U16(static_cast<uint16_t>(menu));
    bytes.Zeros(kHandleSize);
  }
  return std::string(bytes.View());
}

std::string PackMenu(const StoredMenu& menu) {
  ByteWriter bytes;
  bytes.U16(static_cast<uint16_t>(menu.items.size()));
  bytes.PStringSlot(menu.title.View(), kTitleSize);
  bytes.Zeros(kInMemory);
  // Works on a copy, so the caller's items keep their hidden marks.
  for (MenuItemRecord item : menu.items) {
    item.hidden = 0;
    bytes.Put(item);
  }
  return std::string(bytes.View());
}

}  // namespace zv
