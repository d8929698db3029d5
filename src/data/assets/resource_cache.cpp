/*
 * Counts the users of each loaded resource and keeps the resource when the count falls to 0.
 * Subclasses supply the loading and freeing; Purge frees only entries without users, while Clear
 * frees all of them.
 */
#include "data/assets/resource_cache.h"

namespace zv {

Handle ACachedResourceArray::Acquire(int16_t id) {
  auto found = fEntries.find(id);
  if (found == fEntries.end()) {
    const Handle resource = LoadResource(id);
    if (!resource) return nullptr;
    // Entered only after loading has succeeded, so a missing resource leaves no entry and is
    // looked for again next time.
    found = fEntries.emplace(id, Entry{resource}).first;
  }
  ++found->second.users;
  return found->second.resource;
}

void ACachedResourceArray::Release(int16_t id) {
  const auto found = fEntries.find(id);
  if (found != fEntries.end() && found->second.users > 0) --found->second.users;
}

int32_t ACachedResourceArray::Purge(int32_t wanted) {
  int32_t freed = 0;
  for (auto at = fEntries.begin(); at != fEntries.end() && (wanted <= 0 || freed < wanted);) {
    if (at->second.users > 0) {
      ++at;
      continue;
    }
    freed += ReleaseResource(at->second.resource);
    at = fEntries.erase(at);
  }
  return freed;
}

void ACachedResourceArray::Clear() {
  for (const auto& [id, entry] : fEntries) ReleaseResource(entry.resource);
  fEntries.clear();
}

}  // namespace zv
