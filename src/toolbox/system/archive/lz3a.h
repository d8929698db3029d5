// The fast block coder "LZ3a", which is LZRW3-A: copies name a slot of a hash table that both sides
// keep alike.
#pragma once

#include "toolbox/system/archive/block_coder.h"

namespace zv {

// Needs room for 34 bytes more than it reads. What doesn't shrink is stored: 4 bytes more.
int32_t CompressBlockLZ3a(const void* source, void* destination, int32_t length, int32_t extra = 0);
// Damaged blocks give another number of bytes than the original had, or other bytes.
int32_t ExpandBlockLZ3a(const void* source, void* destination, int32_t length, int32_t extra);

}  // namespace zv
