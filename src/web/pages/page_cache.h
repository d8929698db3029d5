// Files of the web folder that are kept in memory, those most asked for first.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace zv {

struct WebCacheEntry {
  std::string key;   // which file, see WebFile
  std::string name;  // as statistics show it
  std::string data;
  int64_t modified = 0;    // of the file when it was read
  uint32_t lastCheck = 0;  // ticks, when the file was last looked at
  int32_t hits = 1;
};

// Nobody who has the file, if only half of it, could tell it from what is written into it within
// the same second. `modified`: universal seconds since 1970.
bool IsSettledFile(int64_t modified);

// Who reads an entry keeps it: it may leave the cache meanwhile.
using CachedPage = std::shared_ptr<WebCacheEntry>;

class WebPageCache {
 public:
  // Empties it. 0: it is off.
  void Reset(int32_t capacity);
  void SetCapacity(int32_t capacity);  // keeps what fits

  // Null: it isn't there. Counts as a hit.
  CachedPage Lookup(std::string_view key);
  bool Has(std::string_view key) const { return fByKey.contains(std::string(key)); }
  // Takes the place, and the hits, of one with the same key. One that isn't settled isn't kept.
  void Store(WebCacheEntry entry);
  void Remove(std::string_view key);
  int32_t FreeAll();  // switches it off; answers the bytes

  const std::vector<CachedPage>& Entries() const { return fEntries; }  // most hits first
  int32_t PercentUsed() const;

 private:
  static int64_t SizeOf(const WebCacheEntry& entry);
  bool MakeRoom(int64_t size);
  void RemoveAt(size_t index);
  size_t IndexOf(const CachedPage& entry) const;

  int64_t fCapacity = 0, fUsed = 0;
  std::vector<CachedPage> fEntries;
  std::unordered_map<std::string, CachedPage> fByKey;
};
inline WebPageCache gWebPageCache;

void WebCacheReset();      // as the settings want it
void WebCacheApplySize();  // the same, but keeps what fits

}  // namespace zv
