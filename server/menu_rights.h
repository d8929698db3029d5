#pragma once

// Who may choose the items of menus. That is set in the program, and stays so when the text of the
// database changes a menu, and gives its items other names, deeds or places.

#include <cstdint>
#include <map>
#include <optional>
#include <string>

namespace zv::server {

class DatabaseResources;
class Store;
struct NamedEntry;

class MenuRights {
 public:
  // `database`: with its menus as they are before the text is taken.
  MenuRights(Store& store, DatabaseResources& database);

  // A menu of the text, which has this key (see last_text.h). What the text says of an item itself
  // holds. An item that designers have deleted runs its method for the Designer and the
  // Administrator alone.
  std::string WithGroups(const std::string& key, std::string menu) const;

  // For the next time. `wanted`: with the menus of the text.
  void Note(Store& store, DatabaseResources& wanted) const;

 private:
  // As items have them: the number of the owner, and that of the group behind it. By what an item
  // may be known by.
  using Rights = std::map<uint64_t, uint32_t>;
  std::optional<uint32_t> RightOf(const std::string& menu, const NamedEntry& item) const;

  bool IsInText(uint64_t key) const;  // as it was taken last time

  Rights fStored, fChanged;  // of all items, and of those that the text doesn't have so
  Rights fNoted;             // of what the text has ever had, as it was when that left the text
};

}  // namespace zv::server
