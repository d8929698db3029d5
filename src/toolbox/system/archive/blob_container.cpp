/*
 * Packs a BLOB into a container of separately coded chunks and unpacks it again. Both ways build
 * the result in a second handle, chunk by chunk, and put it in place of the old contents at the
 * very end, so a failure on the way leaves the BLOB as it was. Each chunk has a header with its
 * stored size and checksums, and is stored as it is when coding doesn't pay.
 */
#include "toolbox/system/archive/blob_container.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "toolbox/system/archive/lz3a.h"
#include "toolbox/system/archive/lzss.h"

namespace zv {
namespace {

constexpr int32_t kChunkSize = 32000;
constexpr int32_t kSmallestBlob = 255;

struct BlobHeader {
  beu32 magic, method;
  beu32 expandedSize;
};
static_assert(sizeof(BlobHeader) == 12);
constexpr uint32_t kMagic = "JiVa"_4;

struct ChunkHeader {
  beu32 storedSize;
  beu32 checksum;        // of the expanded bytes
  beu32 storedChecksum;  // 0 in chunks that are not coded
  beu32 isCoded;
};
static_assert(sizeof(ChunkHeader) == 16);
constexpr int32_t kChunkHeaderSize = sizeof(ChunkHeader);

struct Method {
  OSType code;
  BlockCoder compress, expand;
};
constexpr Method kMethods[] = {{"LZSS"_4, CompressBlockLZSS, ExpandBlockLZSS},
                               {"LZ3a"_4, CompressBlockLZ3a, ExpandBlockLZ3a}};

// The 28 bytes are the BLOB header and the header of one chunk. With 70000 bytes there are three
// chunks, so the limit is 70000 + 2 * 16 + 28 = 70060.
int64_t LargestContainer(int64_t size) { return size + size / kChunkSize * kChunkHeaderSize + 28; }
// Counts headers alone, with the number of chunks rounded up: 70000 bytes need at least 12 + 3 *
// 16 = 60.
int64_t SmallestContainer(int64_t size) {
  return int64_t{sizeof(BlobHeader)} + (size + kChunkSize - 1) / kChunkSize * kChunkHeaderSize;
}

// Answers the size, or an error of the memory.
int32_t Replace(Handle blob, std::string_view bytes) {
  // Growing may move the block, so the handle is followed again only after this, and nothing is
  // copied if it fails.
  SetHandleSize(blob, static_cast<Size>(bytes.size()));
  if (const OSErr error = MemError()) return error;
  std::ranges::copy(bytes, *blob);
  return static_cast<int32_t>(bytes.size());
}

// A chunk is worth coding when it pays for its header.
char* WriteChunk(std::string_view chunk, char* out, BlockCoder compress) {
  const auto length = static_cast<int32_t>(chunk.size());
  char* const data = out + kChunkHeaderSize;
  const int32_t coded = compress(chunk.data(), data, length, 0);
  // A chunk of 1000 bytes is coded only if 984 or fewer remain. Otherwise the plain bytes
  // overwrite whatever the coder left behind the header.
  const bool isCoded = coded >= 0 && coded + kChunkHeaderSize <= length;
  if (!isCoded) std::ranges::copy(chunk, data);
  const int32_t stored = isCoded ? coded : length;
  const ChunkHeader header{beu32(stored), beu32(BlobChecksum(chunk)),
                           beu32(isCoded ? BlobChecksum({data, static_cast<size_t>(stored)}) : 0),
                           beu32(isCoded)};
  std::memcpy(out, &header, sizeof header);
  return data + stored;
}

// 0 or a BlobError.
int32_t ExpandChunk(ByteReader& container, char* out, int32_t length, BlockCoder expand) {
  const auto header = container.Get<ChunkHeader>();
  const std::string_view stored = container.Bytes(header.storedSize);
  // The stored bytes are checked before the coder sees them. Plain chunks have no checksum of
  // their own for that, but theirs of the expanded bytes covers the same bytes.
  const uint32_t checksum = header.isCoded ? header.storedChecksum : header.checksum;
  if (!container.Ok() || BlobChecksum(stored) != checksum) return kDamagedBlobChunk;
  if (!header.isCoded) {
    if (std::ssize(stored) != length) return kUnexpandableBlobChunk;
    std::ranges::copy(stored, out);
    return 0;
  }
  const int32_t expanded = expand(stored.data(), out, length, static_cast<int32_t>(stored.size()));
  const std::string_view chunk(out, static_cast<size_t>(length));
  return expanded == length && BlobChecksum(chunk) == header.checksum ? 0 : kUnexpandableBlobChunk;
}

}  // namespace

// Takes big-endian words and then the left over bytes one at a time, turning the sum by one bit
// after each, so that order counts. The bytes 00 00 00 01 01 give 1, turned to 2, then 2 ^ 1 = 3,
// turned to 6.
uint32_t BlobChecksum(std::string_view bytes) {
  uint32_t sum = 0;
  ByteReader reader(bytes);
  while (reader.Left() >= sizeof(uint32_t)) sum = std::rotl(sum ^ reader.U32(), 1);
  while (reader.Left() > 0) sum = std::rotl(sum ^ reader.U8(), 1);
  return sum;
}

int32_t CompressBlob(int16_t method, Handle blob) {
  if (!blob) return 0;
  const Size size = GetHandleSize(blob);
  if (size < kSmallestBlob) return kBlobTooSmall;
  const std::string_view text(*blob, static_cast<size_t>(size));
  if (IsCompressedBlob(text)) return kBlobIsCompressed;

  // Coders may need twice the room before they see that a chunk doesn't shrink.
  const int64_t room = LargestContainer(size) + 2 * kChunkSize;
  const OwnedHandle container(room <= INT32_MAX ? NewHandle(static_cast<Size>(room)) : nullptr);
  if (!container) return kMemoryFull;
  const StLock lock(blob);
  // Every method but kFastMethod picks the first entry, LZSS.
  const Method& coder = kMethods[method == kFastMethod];
  const BlobHeader header{beu32(kMagic), beu32(coder.code), beu32(size)};
  std::memcpy(*container, &header, sizeof header);
  char* out = *container + sizeof header;
  for (size_t at = 0; at < text.size(); at += kChunkSize)
    out = WriteChunk(text.substr(at, kChunkSize), out, coder.compress);
  // The text is no longer needed, and a locked block could not move if Replace has to make it
  // larger.
  HUnlock(blob);
  return Replace(blob, {*container, out});
}

int32_t ExpandBlob(Handle blob) {
  if (!blob) return 0;
  const Size containerSize = GetHandleSize(blob);
  ByteReader container(*blob, static_cast<size_t>(containerSize));
  const auto header = container.Get<BlobHeader>();
  const int64_t size = header.expandedSize;
  if (containerSize < 28 || header.magic != kMagic) return kNoCompressedBlob;
  const Method* coder = std::ranges::find(kMethods, OSType{header.method}, &Method::code);
  if (coder == std::end(kMethods)) return kUnknownBlobMethod;
  // The size comes from the container itself, so it has to fit the container's real length before
  // memory is taken for it.
  if (size > INT32_MAX || containerSize < SmallestContainer(size) ||
      containerSize > LargestContainer(size))
    return kNoCompressedBlob;

  const OwnedHandle text(NewHandle(static_cast<Size>(size)));
  if (!text) return kMemoryFull;
  for (int64_t at = 0; at < size; at += kChunkSize) {
    // Every chunk but the last must expand to exactly 32000 bytes; 70000 bytes end with a chunk of
    // 6000.
    const auto length = static_cast<int32_t>(std::min<int64_t>(kChunkSize, size - at));
    if (const int32_t error = ExpandChunk(container, *text + at, length, coder->expand))
      return error;
  }
  return Replace(blob, {*text, static_cast<size_t>(size)});
}

}  // namespace zv
