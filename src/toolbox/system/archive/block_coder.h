// The one shape of all block coders: they take bytes in memory to bytes in memory.
#pragma once

#include <cstdint>

namespace zv {

// Compressing: `length` bytes are read, `extra` is not used. Expanding: `length` is the room for
// the result and `extra` the number of coded bytes. The answer is the number of bytes written, or
// an error below 0. Coders never touch anything outside these, whatever the coded bytes say.
using BlockCoder = int32_t (*)(const void* source, void* destination, int32_t length,
                               int32_t extra);

constexpr int32_t kDamagedBlock = -1;

}  // namespace zv
