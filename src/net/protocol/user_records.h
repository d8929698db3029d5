// Users as the server keeps them and as they travel.
#pragma once

#include <cstdint>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Users of the first table are numbered 1, 2 ... and those of the second, which the administrator
// keeps, -11, -12 ... Deleted ones keep their numbers.
constexpr int16_t kNoUser = 0, kDesignerUser = 1, kAdministratorUser = 2;
constexpr int16_t kNewUser = -1, kNewAdministratorsUser = -2;  // for WriteUserRecord

struct UserRecord {
  be32 state;
  PStr<31> name;
  PStr<15> password;  // scrambled; empty: none
  PStr<31> startupMethod;
  beRect mainWindow, tableWindow;
  be16 loginCount;
  be16 lastLogin[3];
  be32 defaultOwner;  // group that owns what the user creates

  static constexpr int32_t kDeleted = -4444;
  bool IsDeleted() const { return state == kDeleted; }
};
static_assert(sizeof(UserRecord) == 112);

// Added to the numbers of groups that are members of another one, further from 0.
constexpr int16_t kGroupMemberBase = 15000;
// Stands for the Designer and the Administrator. Groups that are made never get this number.
constexpr int16_t kChiefsGroup = kGroupMemberBase;

}  // namespace zv
