// What a file of the web folder is, by the end of its name.
#pragma once

#include <cstdint>
#include <string_view>

namespace zv {

enum ContentFlag : uint16_t {
  kPageWithTags = 0x10,
  kCachedPicture = 0x20,
  kKeepsItsType = 0x40,       // also when its tags were expanded
  kExpandedByAddress = 0x80,  // its tags are, whoever asks for it
  kProgramFile = 0x100,
  kLibraryFile = 0x200,
  kScriptFile = 0x400,   // for the gateway
  kNeverServed = 0x800,  // its source is nobody's business
};

struct ContentType {
  std::string_view type;  // empty: not known
  uint16_t flags = 0;
};
// Of a name, or of a type itself.
ContentType WebLookupContentType(std::string_view name);
// Programs of the gateway, and scripts for other ones, wherever an address or a page leads. The
// path of a file on disk.
bool HasSecretSource(std::string_view path);

}  // namespace zv
