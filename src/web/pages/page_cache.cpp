/*
 * Keeps files in memory up to a number of bytes and drops those with the fewest hits when it needs
 * room. fEntries, sorted by falling hits, and fByKey hold the same entries, and fUsed is the sum
 * of their SizeOf, so whatever adds or removes one has to change all three. Lookup moves an entry
 * forward as its hits grow; Store and SetCapacity drop from the back through MakeRoom.
 */
#include "web/pages/page_cache.h"

#include <algorithm>
#include <ctime>
#include <utility>

#include "web/server/web_settings.h"

namespace zv {
namespace {

int32_t WantedCapacity() { return gWebSettings.usesCache ? gWebSettings.cacheSize : 0; }

// Equal hits count as well, so an entry is placed behind those that already have as many.
bool HasMoreHits(const CachedPage& entry, int32_t hits) { return entry->hits >= hits; }

}  // namespace

bool IsSettledFile(int64_t modified) { return std::time(nullptr) > modified + 1; }

int64_t WebPageCache::SizeOf(const WebCacheEntry& entry) {
  constexpr int64_t kOverhead = 293;
  return static_cast<int64_t>(entry.data.size()) + kOverhead;
}

void WebPageCache::Reset(int32_t capacity) {
  FreeAll();
  // Must follow FreeAll, which sets the capacity to 0.
  fCapacity = std::max(capacity, 0);
}

void WebPageCache::SetCapacity(int32_t capacity) {
  fCapacity = std::max(capacity, 0);
  MakeRoom(0);
}

int32_t WebPageCache::FreeAll() {
  const auto freed = static_cast<int32_t>(fUsed);
  fEntries.clear();
  fByKey.clear();
  fCapacity = fUsed = 0;
  return freed;
}

size_t WebPageCache::IndexOf(const CachedPage& entry) const {
  // Relies on the order by hits: among 9, 5, 5, 2 the search for a 5 begins at index 1 and
  // compares pointers from there. So it must run before the hits of the entry change.
  const auto sameHits =
      std::lower_bound(fEntries.begin(), fEntries.end(), entry->hits,
                       [](const CachedPage& other, int32_t hits) { return other->hits > hits; });
  return static_cast<size_t>(std::find(sameHits, fEntries.end(), entry) - fEntries.begin());
}

CachedPage WebPageCache::Lookup(std::string_view key) {
  constexpr int32_t kMostHits = 1 << 30;
  const auto found = fByKey.find(std::string(key));
  if (found == fByKey.end()) return nullptr;
  const CachedPage entry = found->second;
  const auto place = fEntries.begin() + static_cast<ptrdiff_t>(IndexOf(entry));
  ++entry->hits;
  // Among 9, 5, 5, 5 the last one, now 6, goes to index 1, and the two it passes move back by one.
  const auto target = std::partition_point(fEntries.begin(), place, [&](const CachedPage& other) {
    return HasMoreHits(other, entry->hits);
  });
  std::rotate(target, place, place + 1);
  // Halving all of them keeps their order and the counters from overflowing.
  if (fEntries.front()->hits > kMostHits)
    for (const CachedPage& other : fEntries) other->hits /= 2;
  return entry;
}

void WebPageCache::RemoveAt(size_t index) {
  const CachedPage entry = fEntries[index];
  fUsed -= SizeOf(*entry);
  fByKey.erase(entry->key);
  fEntries.erase(fEntries.begin() + static_cast<ptrdiff_t>(index));
}

void WebPageCache::Remove(std::string_view key) {
  const auto found = fByKey.find(std::string(key));
  if (found != fByKey.end()) RemoveAt(IndexOf(found->second));
}

bool WebPageCache::MakeRoom(int64_t size) {
  // Refused before anything is dropped in vain.
  if (size > fCapacity) return false;
  while (fCapacity - fUsed < size) RemoveAt(fEntries.size() - 1);
  return true;
}

void WebPageCache::Store(WebCacheEntry entry) {
  if (fCapacity == 0 || entry.key.empty() || !IsSettledFile(entry.modified)) return;
  if (const auto old = fByKey.find(entry.key); old != fByKey.end()) {
    entry.hits = old->second->hits;
    RemoveAt(IndexOf(old->second));
  }
  // One that is larger than the whole cache isn't kept, and the old one with its key is gone by
  // then.
  if (!MakeRoom(SizeOf(entry))) return;
  // Counted while the entry still has its data, which the next line moves away.
  fUsed += SizeOf(entry);
  const auto stored = std::make_shared<WebCacheEntry>(std::move(entry));
  const auto place = std::partition_point(
      fEntries.begin(), fEntries.end(),
      [&](const CachedPage& other) { return HasMoreHits(other, stored->hits); });
  fEntries.insert(place, stored);
  fByKey[stored->key] = stored;
}

int32_t WebPageCache::PercentUsed() const {
  // Reckoned in units of 1024 bytes: 5120 used of 10240 gives 50. A smaller capacity than one unit
  // would divide by zero.
  return fCapacity < 1024 ? 0 : static_cast<int32_t>(fUsed / 1024 * 100 / (fCapacity / 1024));
}

void WebCacheReset() { gWebPageCache.Reset(WantedCapacity()); }

void WebCacheApplySize() { gWebPageCache.SetCapacity(WantedCapacity()); }

}  // namespace zv
