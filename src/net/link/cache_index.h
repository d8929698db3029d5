// "Cache.xml": which file or folder each archive from the server expands to. The server writes it.
#pragma once

#include <vector>

#include "shell/base/locations.h"
#include "toolbox/core/string.h"

namespace zv {

constexpr char kCacheIndexName[] = "Cache.xml";

struct CachedArchive {
  VText archive, item;  // names, each a plain component of a path
  bool isFile = false;  // what it expanded to
};

// Of the folder; empty when there is no index or it can't be read.
std::vector<CachedArchive> ReadCacheIndex(SpecialLocation folder);

}  // namespace zv
