// What file dialogs list: the items of a folder, the folders that it lies in, and the places beside
// them. Only the dialogs use it.
#pragma once

#include <string>
#include <vector>

#include "platform/dialogs/navigation.h"

namespace zv {

enum class NavKind : uint8_t { kOpen, kSave, kChooseFolder };

// Which items a dialog lists, and what the user can do with them.
struct NavRules {
  NavKind kind = NavKind::kOpen;
  uint32_t options = 0;       // NavOption bits
  std::vector<OSType> types;  // none: all
  NavObjectFilterUPP filter = nullptr;
  void* userData = nullptr;
};

struct NavItem {
  FSRef ref;  // of an alias: what it leads to, unless aliases are chosen themselves
  std::u16string name;
  std::u16string date, size;  // as shown
  bool isFolder = false;      // looks like one
  bool canEnter = false;
  bool canChoose = false;
};

// In the order of the folder's listing. One that can't be read has a line that says so.
std::vector<NavItem> ListNavItems(const FSRef& folder, const NavRules& rules);

std::vector<NavItem> FolderAndThoseAbove(const FSRef& folder);
// The user's own folders, the volumes, and the folders that he used last. Each is there once.
std::vector<NavItem> NavPlaces();

FSRef FolderToBeginWith();                // the user's documents, if he has such a folder
FSRef ParentFolderOf(const FSRef& item);  // of a volume: itself
bool IsExistingFolder(const FSRef& item);

// What dialogs with the same key find as the last one left it.
struct NavMemory {
  Rect window{};  // global; empty: not known
  std::string folder;
};
NavMemory RecallNavDialog(OSType key);
void RememberNavDialog(OSType key, const NavMemory& memory);

}  // namespace zv
