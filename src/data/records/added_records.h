// Records that were stored for a new one that is still being entered, as lists in its form do it.
// They name a record that isn't there yet, and would name none for ever if it is given up.
#pragma once

#include <cstdint>
#include <vector>

#include "toolbox/core/typed_value.h"

namespace zv {

class AddedRecords {
 public:
  // The current record of a table, if it names that of the other one.
  void Note(int16_t table, int16_t namedTable);
  // The key of the other one was typed only now: they go on naming it.
  void FollowKey(int16_t namedTable);
  // Also when all were deleted again, or name another record by now. Asks the server.
  bool IsEmpty() const;
  // Those stay that name a record which was stored meanwhile, or may have been.
  void Delete();

 private:
  struct Added {
    int16_t table = 0;
    int32_t record = 0;
    int16_t field = 0;  // which names the other record, by this value
    TypedValue value{};
  };
  static bool IsNamingStill(const Added& added);
  static bool IsOrphan(const Added& added);

  std::vector<Added> fRecords;
};

}  // namespace zv
