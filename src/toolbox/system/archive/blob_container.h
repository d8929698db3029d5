// BLOBs that are compressed in place.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

enum BlobMethod : int16_t { kThoroughMethod = 1, kFastMethod = 2 };  // LZSS, LZ3a

enum BlobError : int32_t {
  kNoCompressedBlob = -1,
  kUnknownBlobMethod = -2,
  kDamagedBlobChunk = -3,
  kUnexpandableBlobChunk = -4,
  kBlobTooSmall = -5,  // below 255 bytes
  kBlobIsCompressed = -6,
};

// The new size, 0 when there is no BLOB. On an error, also one of the memory, nothing changes.
// Bytes that no method shrinks become a container all the same, which is a little larger.
int32_t CompressBlob(int16_t method, Handle blob);
int32_t ExpandBlob(Handle blob);
inline bool IsCompressedBlob(std::string_view bytes) { return bytes.starts_with("JiVa"); }

uint32_t BlobChecksum(std::string_view bytes);

}  // namespace zv
