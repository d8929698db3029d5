// The thorough block coder "LZSS": the -lh5- method of LHA archives, without their headers.
#pragma once

#include "toolbox/system/archive/block_coder.h"

namespace zv {

// Bytes that no method shrinks take about a tenth more; there must be room for that.
int32_t CompressBlockLZSS(const void* source, void* destination, int32_t length, int32_t extra = 0);
// Always gives `length` bytes or kDamagedBlock: the coded bytes don't say how many there were.
int32_t ExpandBlockLZSS(const void* source, void* destination, int32_t length, int32_t extra);

}  // namespace zv
