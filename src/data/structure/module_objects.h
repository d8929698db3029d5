// Design objects can belong to modules that hide or protect them. This system keeps no modules:
// every object belongs to the database itself. Lists and editors ask all the same, so that they
// agree.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

enum class ModuleState : uint8_t { kOwn = 0, kShared = 1, kProtected = 2, kHidden = 3 };

inline ModuleState GetModuleObjectState(ResType, int16_t) { return ModuleState::kOwn; }

inline bool IsModuleObjectVisible(ResType type, int16_t id) {
  return GetModuleObjectState(type, id) != ModuleState::kHidden;
}
inline bool CanShowModuleObject(ResType type, int16_t id) {
  return GetModuleObjectState(type, id) < ModuleState::kProtected;
}
inline bool CanModifyModuleObject(ResType type, int16_t id) {
  return GetModuleObjectState(type, id) <= ModuleState::kShared;
}
inline bool IsOwnModuleObject(ResType type, int16_t id) {
  return GetModuleObjectState(type, id) == ModuleState::kOwn;
}

}  // namespace zv
