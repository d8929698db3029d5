// Files that the server keeps for its clients, and the client's copies of them.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "net/link/server_reply.h"
#include "toolbox/core/string.h"

namespace zv {

enum CacheKind : int32_t {
  kStructureCache = 0,
  kOwnPluginCache = 3,
  kClientArchives = 4,  // for an upgrade
  kPluginCache = 5,
  kExtrasCache = 8,
};

struct CatalogueEntry {
  VText name;          // a plain component of a path
  PStr<31> askedName;  // under which the server knows the file
  OSType type = 0, creator = 0;
  uint32_t modified = 0;                   // seconds since 1904
  int32_t dataSize = 0, resourceSize = 0;  // the second is -1 when only one size counts
};

// Brings the copies up to date. `quiet`: without telling how far it is. When it fails the user is
// told, and the program ends.
void RefreshServerResourceCache(CacheKind kind, bool quiet = false);

struct Catalogue {
  PStr<63> serverName;
  std::vector<CatalogueEntry> entries;
};
// Of the reply to req_GetZvXCatInfo; nothing when it contradicts itself.
std::optional<Catalogue> ReadCatalogue(const ServerReply& reply);

}  // namespace zv
