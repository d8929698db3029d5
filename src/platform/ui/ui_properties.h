// Data that the program hangs on windows, controls and menu items, by creator and tag.
#pragma once

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "platform/ui/ui_types.h"

namespace zv {

// A plain list searched from the front, with one entry for each pair of creator and tag, as Set
// overwrites an entry that it finds.
class PropertyList {
 public:
  OSStatus Set(uint32_t creator, uint32_t tag, int32_t size, const void* data) {
    // Size 0 is allowed, even without data: the entry then exists but is empty, and Get succeeds
    // with a size of 0.
    if (size < 0 || (size && !data)) return kUiParamErr;
    Entry* entry = Find(creator, tag);
    if (!entry) entry = &fEntries.emplace_back(Entry{creator, tag, {}});
    entry->data.assign(static_cast<const char*>(data), static_cast<size_t>(size));
    return 0;
  }

  // Copies at most `size` bytes; `data` and `actualSize` may be null.
  OSStatus Get(uint32_t creator, uint32_t tag, int32_t size, int32_t* actualSize, void* data) {
    const Entry* entry = Find(creator, tag);
    if (!entry) return kUiParamErr;
    // The whole length is reported even if less is copied: of 10 bytes, a `size` of 4 gets 4 and
    // `actualSize` says 10.
    const auto whole = static_cast<int32_t>(entry->data.size());
    if (actualSize) *actualSize = whole;
    if (data && size > 0)
      std::memcpy(data, entry->data.data(), static_cast<size_t>(std::min(size, whole)));
    return 0;
  }

  OSStatus Remove(uint32_t creator, uint32_t tag) {
    const auto removed = std::erase_if(
        fEntries, [&](const Entry& entry) { return entry.creator == creator && entry.tag == tag; });
    return removed ? 0 : int32_t{kUiParamErr};
  }

 private:
  struct Entry {
    uint32_t creator, tag;
    std::string data;
  };

  // The pointer leads into the vector and is void after the next entry is added or removed.
  Entry* Find(uint32_t creator, uint32_t tag) {
    for (Entry& entry : fEntries)
      if (entry.creator == creator && entry.tag == tag) return &entry;
    return nullptr;
  }

  std::vector<Entry> fEntries;
};

}  // namespace zv
