// Whether a record holds other values than when its input began. What was changed and put back, by
// Undo or by hand, is as it was.
#pragma once

#include <map>
#include <vector>

#include "data/records/record_buffer.h"
#include "lang/values/value_ops.h"

namespace zv {

class OriginalValues {
 public:
  void Begin(const RecordBuffer* buffer);  // null: there is no record
  // Before the user sets a field.
  void Keep(TableDefinition table, RecordBuffer& buffer, int16_t field);
  bool HasChanged(TableDefinition table, RecordBuffer& buffer) const;

 private:
  uint16_t CountBefore(size_t slot) const {
    return slot < fCounts.size() ? fCounts[slot] : uint16_t{0};
  }

  uint32_t fAllChanges = 0;  // also those of subrecords
  std::vector<uint16_t> fCounts;
  std::map<int16_t, OwnedValue> fValues;  // of fields that only the user has set
};

}  // namespace zv
