// The values that an object showed in the rows of a list, so that rows can be drawn again without
// their records.
#pragma once

#include <cstdint>
#include <map>

#include "lang/values/value_ops.h"

namespace zv {

constexpr int32_t kNoRow = -1;  // of objects that aren't repeated

class VCVCache {
 public:
  struct Entry {
    OwnedValue value;
    bool isDisabled = false;
  };

  void Store(int32_t row, const TypedValue& value, bool isDisabled);
  const Entry* Fetch(int32_t row) const;  // null: the row was never shown, or long ago
  void Forget(int32_t row) { fEntries.erase(row); }
  void Clear() { fEntries.clear(); }

 private:
  std::map<int32_t, Entry> fEntries;
};

}  // namespace zv
