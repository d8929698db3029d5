#pragma once

// Files read and written as a whole. For the sources of the file services.

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

constexpr int64_t kLongestInMemory = INT32_MAX;  // no handle holds more

// A file that is longer is refused before it takes the memory of all.
OSErr ReadWholeFile(const std::string& path, std::string* bytes,
                    int64_t longest = kLongestInMemory);

// The old file stays until the new one is complete, and hands on its mode, owner and attributes.
// Devices and pipes take the bytes and stay. `opened`, when given, receives the new file, open for
// reading and writing.
OSErr ReplaceWholeFile(const std::string& path, std::string_view bytes, int* opened = nullptr);

}  // namespace zv
