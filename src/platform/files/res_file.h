#pragma once

// The stored form of a resource file: typed, numbered and possibly named blocks of bytes.
// Pure memory: whoever uses it reads and writes the file.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/file_types.h"

namespace zv {

enum ResAttribute : uint8_t {
  kResCompressed = 0x01,
  kResChanged = 0x02,  // in memory only, never stored
  kResPreload = 0x04,
  kResProtected = 0x08,
  kResLocked = 0x10,
  kResPurgeable = 0x20,
  kResSystemHeap = 0x40,
};

enum ResourceResult : OSErr {
  kErrResNotFound = -192,
  kErrResFileNotFound = -193,
  kErrAddResource = -194,
  kErrRemoveResource = -196,
  kErrResChanged = -198,  // a changed resource can't be detached
  kErrResMapDamaged = -199,
};

struct Resource {
  ResType type = 0;
  int16_t id = 0;
  uint8_t attributes = 0;
  std::string name;  // Mac Roman, at most 255 bytes; empty = none
  std::string data;
};

// Resources keep the order in which they were added; stored, those of one type lie together.
struct ResFile {
  uint16_t attributes = 0;
  std::vector<Resource> resources;

  const Resource* Find(ResType type, int16_t id) const;
};

// No bytes at all: kErrEndOfFile. Anything inconsistent: kErrResMapDamaged. `file` is then empty.
OSErr ReadResFile(std::string_view bytes, ResFile& file);

// Fails with kErrParameter, leaving `bytes` as they were, when the resources pass what the format
// can address: 16 MB of data, 64 KB of references or of names.
OSErr WriteResFile(const ResFile& file, std::string& bytes);

// The resources of a large database, as tools hand them to each other: as many files as they need,
// one behind the other. One resource that is too large is still refused.
OSErr WriteResFiles(const ResFile& file, std::string& bytes);
OSErr ReadResFiles(std::string_view bytes, ResFile& file);

}  // namespace zv
