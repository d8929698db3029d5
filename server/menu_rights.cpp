/*
 * Carries the groups that may choose menu items over to the menus of a new text, even where that
 * has renamed or moved the items. An item is known by up to five digests, from its full identity
 * to looser likenesses. The constructor files the rights of the database under all of them, and
 * RightOf looks them up again in the same order for items of the text. Note writes down which
 * items the text has had, so that the next run can recognize those that designers deleted.
 */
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
constexpr uint32_t kInText = UINT32_MAX;          // instead of a right: the text had it last time
constexpr size_t kRight = 38, kAction = 42;       // behind the name of an item

uint32_t RightIn(const NamedEntry& item) {
  return ByteReader(std::string_view(item.rest).substr(kRight)).U32();
}
// Only the lower half, the group, counts: 0x00050000 has an owner but is open, 0x00050003 is
// closed.
bool IsClosed(uint32_t right) { return uint16_t(right) != 0; }

std::string MethodOf(const NamedEntry& item) {
  return std::string(ByteReader(item.rest).PStringSlot(kMenuItems.nameWidth));
}

// The surest first. None: it does nothing.
std::vector<uint64_t> KeysOfItem(const std::string& menu, const NamedEntry& item) {
  const std::string method = MethodOf(item);
  const int16_t action = ByteReader(std::string_view(item.rest).substr(kAction)).S16();
  // Without keys such an item is neither filed nor changed.
  if (method.empty() && action == 0) return {};
  const std::string name = "\nname " + TextKey(item.name),
                    deed = method.empty() ? "\naction " + std::to_string(action)
                                          : "\nmethod " + TextKey(method);
  // The second key survives a move to another menu, the third a new name, the fourth both, the
  // last a new deed. The first must remain the full identity, as callers take front() for that.
  // Digests are stored between runs, so other wording here would make the noted ones useless.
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
  std::istringstream lines(store.Meta(kItemsOfText));
  // Ends at the first pair that can't be read, so a store without notes gives none.
  for (auto [key, right] = std::pair<uint64_t, uint32_t>(); lines >> key >> right;)
    fNoted[key] = right;
  ForEachItem(database, [&](const std::string& menu, const NamedEntry& item) {
    const std::vector<uint64_t> keys = KeysOfItem(menu, item);
    const auto add = [&](Rights& rights) {
      // A new key starts with 0, which is open, so the first item always sets it.
      for (const uint64_t key : keys)  // of several items the one that is closed counts
        if (uint32_t& right = rights[key]; !IsClosed(right)) right = RightIn(item);
    };
    add(fStored);
    // Items that the last text didn't have exactly so: made or altered in the program.
    if (!keys.empty() && !IsInText(keys.front())) add(fChanged);
  });
}

std::string MenuRights::WithGroups(const std::string& key, std::string menu) const {
  // 24 + 32 + 38 = 94 for the first item, 94 + 86 = 180 for the second. The entries are copies, so
  // `menu` can be changed while they are read.
  size_t place = kMenuItems.head + kMenuItems.nameWidth + kRight;
  for (const NamedEntry& item : ReadEntries(menu, kMenuItems)) {
    const std::optional<uint32_t> right = RightOf(key, item);
    if (right && !IsClosed(RightIn(item))) {
      ByteWriter bytes;
      bytes.U32(*right);
      // Four bytes replace four, so later places stay right.
      menu.replace(place, bytes.Size(), bytes.View());
    }
    place += kMenuItems.entry;
  }
  return menu;
}

bool MenuRights::IsInText(uint64_t key) const {
  const auto noted = fNoted.find(key);
  return noted != fNoted.end() && noted->second == kInText;
}

std::optional<uint32_t> MenuRights::RightOf(const std::string& menu, const NamedEntry& item) const {
  const std::vector<uint64_t> keys = KeysOfItem(menu, item);
  if (keys.empty()) return {};
  const auto find = [&](const Rights& rights) -> std::optional<uint32_t> {
    for (const uint64_t key : keys)
      if (const auto known = rights.find(key); known != rights.end()) return known->second;
    return {};
  };
  // Another item of the text, which does the same, says nothing about one that isn't there.
  if (IsInText(keys.front()) && !fStored.contains(keys.front()))
    return find(fChanged).value_or(kChiefsGroup);
  // What the database has now goes first; notes are asked only while no closed right is found.
  std::optional<uint32_t> right = find(fStored);
  for (const uint64_t key : keys) {
    if (right && IsClosed(*right)) break;
    const auto noted = fNoted.find(key);
    // A key that the database still has is answered by fStored. One that the text had and the
    // database lacks was deleted there.
    if (noted != fNoted.end() && !fStored.contains(key))
      right = noted->second == kInText ? kChiefsGroup : noted->second;
  }
  return right;
}

void MenuRights::Note(Store& store, DatabaseResources& wanted) const {
  // First the old notes are settled: what the database still has gets its present right, and what
  // has vanished goes to the chiefs. The new text's keys must come after that, or their marks
  // would be turned into rights as well.
  Rights noted = fNoted;
  for (auto& [key, right] : noted) {
    const auto stored = fStored.find(key);
    if (stored != fStored.end())
      right = stored->second;
    else if (right == kInText)
      right = kChiefsGroup;
  }
  ForEachItem(wanted, [&](const std::string& menu, const NamedEntry& item) {
    if (MethodOf(item).empty()) return;  // the program asks for no group there
    for (const uint64_t key : KeysOfItem(menu, item)) noted[key] = kInText;
  });
  std::string lines;
  for (const auto& [key, right] : noted)
    lines += std::to_string(key) + ' ' + std::to_string(right) + '\n';
  store.SetMeta(kItemsOfText, lines);
}

}  // namespace zv::server
