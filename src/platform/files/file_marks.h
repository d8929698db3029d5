#pragma once

// What is kept about an item beside its data: type, creator and flags, creation date, the locked
// mark. For the sources of the file services.
//
// They live in extended attributes, on disks without them in the side file. Files of others have no
// type; a few get one by their extension.

#include <string>

#include "platform/files/file_types.h"

struct statx;

namespace zv {

FInfo ReadFinderInfo(const std::string& path, const struct statx& status);
OSErr WriteFinderInfo(const std::string& path, const FInfo& info);

UTCDateTime ReadCreationDate(const std::string& path, const struct statx& status);
OSErr WriteCreationDate(const std::string& path, const UTCDateTime& date);

// A mark of its own, not the mode: a read-only file can be deleted, a locked one can't. Locking
// clears the write bits too, so that other programs respect it.
bool IsLocked(const std::string& path);
OSErr SetLocked(const std::string& path, bool locked);

}  // namespace zv
