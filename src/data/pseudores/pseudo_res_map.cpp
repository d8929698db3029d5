/*
 * Holds the entries of a file in one list per type and finds them through two indexes, by key and
 * by handle. The lists own the entries through unique_ptr, so the pointers in the indexes stay
 * good while a list grows. Add and Remove keep the key index in step, SetData and TakeData the
 * handle index, so data must change hands through these two.
 */
#include "data/pseudores/pseudo_res_map.h"

#include <algorithm>

namespace zv {

const PseudoResMap::TypeList* PseudoResMap::FindType(ResType type) const {
  const auto found = std::ranges::find(fTypes, type, &TypeList::type);
  return found == fTypes.end() ? nullptr : &*found;
}

PseudoResEntry* PseudoResMap::Find(PseudoResKey key) const {
  const auto found = fByKey.find(key);
  return found == fByKey.end() ? nullptr : found->second;
}

PseudoResEntry* PseudoResMap::FindHandle(Handle data) const {
  const auto found = fByHandle.find(data);
  return found == fByHandle.end() ? nullptr : found->second;
}

PseudoResEntry* PseudoResMap::At(ResType type, int32_t n) const {
  const TypeList* list = FindType(type);
  // n is checked against 1 before the cast, which would turn a negative number into a huge one.
  if (!list || n < 1 || static_cast<size_t>(n) > list->entries.size()) return nullptr;
  return list->entries[n - 1].get();
}

PseudoResEntry& PseudoResMap::Add(PseudoResKey key) {
  auto list = std::ranges::find(fTypes, key.type, &TypeList::type);
  if (list == fTypes.end()) list = fTypes.insert(list, {key.type, {}});
  PseudoResEntry& entry = *list->entries.emplace_back(std::make_unique<PseudoResEntry>());
  entry.key = key;
  // emplace doesn't replace an existing row, so of several entries with one key the first stays
  // the one that Find returns.
  fByKey.emplace(key, &entry);
  return entry;
}

void PseudoResMap::Remove(PseudoResEntry& entry) {
  // Copied because erasing from the list destroys the entry, while its key is still needed below.
  const PseudoResKey key = entry.key;
  TakeData(entry);
  const auto list = std::ranges::find(fTypes, key.type, &TypeList::type);
  const bool wasFirst = Find(key) == &entry;
  // Most that go came last.
  const auto place = std::find_if(
      list->entries.rbegin(), list->entries.rend(),
      [&](const std::unique_ptr<PseudoResEntry>& held) { return held.get() == &entry; });
  // A reverse iterator's base lies one past its element, so the next one's base is the element
  // itself.
  list->entries.erase(std::next(place).base());
  if (wasFirst) {
    fByKey.erase(key);
    // The next entry with the same key, if there is one, takes over the place in the index.
    const auto next = std::ranges::find_if(
        list->entries,
        [&](const std::unique_ptr<PseudoResEntry>& held) { return held->key == key; });
    if (next != list->entries.end()) fByKey.emplace(key, next->get());
  }
  if (list->entries.empty()) fTypes.erase(list);
}

void PseudoResMap::SetData(PseudoResEntry& entry, OwnedHandle data) {
  TakeData(entry);
  if (data) fByHandle.emplace(data.get(), &entry);
  entry.fData = std::move(data);
}

OwnedHandle PseudoResMap::TakeData(PseudoResEntry& entry) {
  if (entry.fData) fByHandle.erase(entry.fData.get());
  return std::move(entry.fData);
}

}  // namespace zv
