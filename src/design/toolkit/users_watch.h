// Users and groups are no resources: whoever shows them asks the server whether they have changed.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>

#include "platform/base/clock.h"
#include "users/access/user_tables.h"

namespace zv {

class UsersWatch {
 public:
  // Since the last call.
  bool HasNews() {
    constexpr uint32_t kInterval = 90;  // ticks
    if (TickCount() - fAskedAt >= kInterval) {
      fAskedAt = TickCount();
      RefreshPasswordTableIfStale(true);
    }
    return std::exchange(fSeen, CurrentUserTables()) != fSeen;
  }

 private:
  uint32_t fAskedAt = 0;
  std::shared_ptr<const UserTables> fSeen = CurrentUserTables();
};

}  // namespace zv
