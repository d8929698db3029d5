// What the server sends unasked, ahead of a reply: its status says which, its length how much.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

enum PushedStatus : int16_t {
  kResourceNotices = 3,
  kAnnouncement = 4,      // the server ends; the length is the time in seconds, -1: after all not
  kStructureChanges = 5,  // StructureChangeRecord
};

// Another client changed a resource of the structure.
struct ResourceNotice {
  enum Kind : uint8_t { kChanged = 1, kAdded = 2, kRemoved = 3 };
  ResType type;
  int16_t id;
  int32_t file;  // the server's reference of the file
  Kind kind;
  bool operator==(const ResourceNotice&) const = default;
};

// Another client, or a window of the design environment, changed a table, a form or the like. Where
// too many changes wait for a client, the server tells it by a single one of the kind `kEverything`
// that all of the structure may have changed.
struct StructureChangeRecord {
  static constexpr int16_t kEverything = 1;
  be16 kind;
  uint8_t references[40];
  be32 values[2];
};
static_assert(sizeof(StructureChangeRecord) == 50);

}  // namespace zv
