#pragma once

// Who may change which resource: by its type, which net/protocol/resource_rights.h tells, and by
// whom it belongs to.

#include <optional>
#include <string_view>

#include "server/resources.h"
#include "server/session.h"

namespace zv::server {

struct ResourceKey {
  int32_t file;
  ResType type;
  int16_t id;  // or an index
  operator EditLocks::Key() const { return {file, type, id}; }
};

// Without data it is to go.
bool MayWrite(const Session& session, const ResourceKey& key, std::optional<std::string_view> data);
// Whoever may only add to a resource may write it, too: what he writes is looked at then.
bool MayWriteSome(const Session& session, const ResourceKey& key);
// A form or a method of a group whose user isn't in it. To him it is as one that somebody edits.
bool BelongsToOthers(const Session& session, const ResourceKey& key);

}  // namespace zv::server
