#include "server/menu_rights.h"

#include <functional>
#include <sstream>
#include <vector>

#include "net/protocol/user_records.h"
#include "platform/base/bytes.h"
#include "platform/base/digest.h"
#include "server/last_text.h"
#include "server/named_lists.h"
#include "server/resources.h"
#include "server/store.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr char kItemsOfText[] = "items of text";  // lines: a key and a right
constexpr size_t kRight = 38, kAction = 42;       // behind the name of an item

uint32_t RightIn(const NamedEntry& item) {
  return ByteReader(std::string_view(item.rest).substr(kRight)).U32();
}
bool IsClosed(uint32_t right) { return uint16_t(right) != 0; }

// The surest first. None: it does nothing.
std::vector<uint64_t> KeysOfItem(const std::string& menu, const NamedEntry& item) {
  const std::string method(ByteReader(item.rest).PStringSlot(kMenuItems.nameWidth));
  const int16_t action = ByteReader(std::string_view(item.rest).substr(kAction)).S16();
  if (method.empty() && action == 0) return {};
  const std::string name = "\nname " + TextKey(item.name),
                    deed = method.empty() ? "\naction " + std::to_string(action)
                                          : "\nmethod " + TextKey(method);
  return {DigestOf(menu + name + deed), DigestOf(name + deed), DigestOf(menu + deed),
          DigestOf(deed), DigestOf(menu + name)};
}

void ForEachItem(
    DatabaseResources& resources,
    const std::function<void(const std::string& menu, const NamedEntry& item)>& visit) {
  const std::vector<int16_t> bars = ReadBars(resources);
  for (size_t place = 0; place < bars.size(); ++place)
    for (const auto& [key, menu] : MenusByKey(resources, place, bars[place]))
      for (const NamedEntry& item : ReadEntries(resources.DataOf(kMenuType, menu), kMenuItems))
        visit(key, item);
}

}  // namespace

MenuRights::MenuRights(Store& store, DatabaseResources& database) {
  ForEachItem(database, [&](const std::string& menu, const NamedEntry& item) {
    for (const uint64_t key : KeysOfItem(menu, item)) {
      uint32_t& right = fStored[key];
      if (!IsClosed(right)) right = RightIn(item);  // of several the one that is closed counts
    }
  });
  std::istringstream lines(store.Meta(kItemsOfText));
  for (auto [key, right] = std::pair<uint64_t, uint32_t>(); lines >> key >> right;)
    fReturning[key] = right;
}

std::string MenuRights::WithGroups(const std::string& key, std::string menu) const {
  size_t place = kMenuItems.head + kMenuItems.nameWidth + kRight;
  for (const NamedEntry& item : ReadEntries(menu, kMenuItems)) {
    const std::optional<uint32_t> right = RightOf(key, item);
    if (right && !IsClosed(RightIn(item))) {
      ByteWriter bytes;
      bytes.U32(*right);
      menu.replace(place, bytes.Size(), bytes.View());
    }
    place += kMenuItems.entry;
  }
  return menu;
}

std::optional<uint32_t> MenuRights::RightOf(const std::string& menu, const NamedEntry& item) const {
  for (const Rights* rights : {&fStored, &fReturning})
    for (const uint64_t key : KeysOfItem(menu, item))
      if (const auto known = rights->find(key); known != rights->end()) return known->second;
  return {};
}

void MenuRights::Note(Store& store, DatabaseResources& wanted) const {
  Rights returning = fReturning;
  for (auto& [key, right] : returning)
    if (const auto stored = fStored.find(key); stored != fStored.end()) right = stored->second;
  ForEachItem(wanted, [&](const std::string& menu, const NamedEntry& item) {
    for (const uint64_t key : KeysOfItem(menu, item)) returning[key] = kChiefsGroup;
  });
  std::string lines;
  for (const auto& [key, right] : returning)
    lines += std::to_string(key) + ' ' + std::to_string(right) + '\n';
  store.SetMeta(kItemsOfText, lines);
}

}  // namespace zv::server
