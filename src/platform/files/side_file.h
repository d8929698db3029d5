#pragma once

// The side file `._name` of an item `name`: an AppleDouble file with the resource fork and, on
// disks without extended attributes, type, creation date and locked mark. For the sources of the
// file services.

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

enum SideEntryID : uint32_t {
  kSideResourceFork = 2,
  kSideDates = 8,
  kSideFinderInfo = 9,
  kSideAttributes = 10,
};

struct SideEntry {
  uint32_t offset = 0;
  uint32_t length = 0;
  uint32_t lengthAt = 0;  // where the file keeps the length
};

std::string SideFilePath(const std::string& path);

// In an open side file. False when it has no such entry, or a damaged one.
bool FindSideEntry(int file, SideEntryID id, SideEntry* entry);

// The first bytes of an entry; false when it holds fewer.
bool ReadSideEntry(const std::string& path, SideEntryID id, void* bytes, size_t size);
OSErr WriteSideEntry(const std::string& path, SideEntryID id, const void* bytes, size_t size);

// 0 without one.
uint32_t ResourceForkSize(const std::string& path);

// Opens the side file so that its resource fork can grow: made when missing, laid out anew when the
// fork isn't its last entry. -1: see errno.
int OpenSideFileForFork(const std::string& path);

// The old fork stays until the new one is complete.
OSErr ReplaceResourceFork(const std::string& path, std::string_view bytes);

}  // namespace zv
