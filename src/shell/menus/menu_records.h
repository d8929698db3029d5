// The menus of a database as its structure stores them.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct MenuItemRecord {
  PStr<31> text;    // ":list,item" stands for a text of the structure
  PStr<31> method;  // the project method that it runs; empty: it does the action
  uint8_t flags;
  uint8_t moreFlags;
  be16 icon;          // 0: none
  uint8_t key, mark;  // kUsualMark: that of checked items, which only shows with them
  be16 owner;
  be16 accessGroup;  // who may choose it; 0: everybody
  be16 action;       // a CommandSlot, or another StandardAction; 0: none
  be16 hidden;       // in memory only: it is not put into the menu
  be32 filler;
  be32 picture;  // of its button in the tool bar; 0: none

  bool IsEnabled() const { return flags & 0x01; }
  bool IsSeparator() const { return flags & 0x02; }
  bool HasKey() const { return flags & 0x04 && key != 0 && key != ' '; }
  bool IsUnderlined() const { return flags & 0x20; }
  bool IsItalic() const { return flags & 0x40; }
  bool IsBold() const { return flags & 0x80; }
  bool RunsInNewProcess() const { return moreFlags & 0x01; }
  bool KeyNeedsShift() const { return moreFlags & 0x20; }
  bool LeavesEntryUnchecked() const { return moreFlags & 0x40; }  // what is being entered stays
  bool IsChecked() const { return moreFlags & 0x80; }
};
static_assert(sizeof(MenuItemRecord) == 86);
constexpr uint8_t kUsualMark = 18;

struct StoredMenuBar {
  std::vector<int16_t> menus;  // ids of their resources
  bool hasEditMenu = false;    // of its own
};
struct StoredMenu {
  PStr<15> title;
  std::vector<MenuItemRecord> items;
};

// By the ids of their resources. Nothing: missing, or damaged.
std::optional<StoredMenuBar> ReadMenuBar(int16_t id);
std::optional<StoredMenu> ReadMenu(int16_t id);
// Whether a bar has the menu. One that can't be read may have it.
bool IsInMenuBar(int16_t menu);
// 0 or an error: the server has some that can't be had.
[[nodiscard]] OSErr ForEachStoredMenu(
    const std::function<void(int16_t id, const StoredMenu&)>& visit);
// As they are stored.
std::string PackMenuBar(const StoredMenuBar& bar);
std::string PackMenu(const StoredMenu& menu);

}  // namespace zv
