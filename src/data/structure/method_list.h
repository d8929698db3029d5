// The project methods of the database. Their code lies in resources of their own.
#pragma once

#include <cstdint>
#include <span>

#include "platform/base/types.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/pstring.h"

namespace zv {

// In the resource 'TPZv' 0, which holds nothing else.
struct MethodRecord {
  PStr<31> name;
  be16 codeId;  // of its 'CCZv'
  uint8_t filler1;
  uint8_t flags;
  be16 filler2;
  be16 owner;       // a user or group
  be16 ownerGroup;  // who may run it by its name; 0: everybody
  be16 filler3;

  static constexpr uint8_t kHidden = 1, kService = 2, kInWsdl = 4, kNotForWeb = 8;
  bool IsHidden() const { return flags & kHidden; }        // not shown in lists
  bool IsService() const { return flags & kService; }      // other programs may call it
  bool IsInWsdl() const { return flags & kInWsdl; }        // and find it described
  bool IsForWeb() const { return !(flags & kNotForWeb); }  // visitors may name it
};
static_assert(sizeof(MethodRecord) == 44);

// Method n is the n-th of them. Good until the next yield: another client may change the list then.
std::span<const MethodRecord> ProjectMethods();

// Another number: the list may have changed. Which resource has changed isn't told, but changes are
// rare.
inline uint32_t gMethodListChanges = 1;
inline int32_t MethodListStamp() {
  return static_cast<int32_t>(gMethodListChanges + gResourceChanges);
}
inline void MethodListChanged() { ++gMethodListChanges; }

}  // namespace zv
