/*
 * Stores a stream as blocks of up to 32768 bytes, each behind a header with its sizes and the
 * digests of its plain and its stored form. The base class collects and hands out the plain bytes;
 * here a block is coded or decoded through fStored, which both directions share. Reading checks
 * the stored bytes before expanding them and the result afterwards.
 */
#include "toolbox/system/archive/compress_stream.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "toolbox/core/md5.h"
#include "toolbox/system/archive/lz3a.h"
#include "toolbox/system/archive/lzss.h"
#include "toolbox/system/files/file_errors.h"

namespace zv {
namespace {

constexpr OSType kBlockTag = "Comp"_4;
constexpr size_t kBlockSize = 32768, kLargestStored = 65536;
// Tag, method, stored size, size; the digests of the bytes and of the stored bytes.
constexpr size_t kHeaderSize = 48;

struct Coders {
  BlockCoder compress, expand;
};
Coders CodersOf(int32_t method) {
  return (method & 0xFF) == 1 ? Coders{CompressBlockLZ3a, ExpandBlockLZ3a}
                              : Coders{CompressBlockLZSS, ExpandBlockLZSS};
}

MD5Digest DigestOf(std::string_view bytes) {
  return VChecksumMD5::Compute(bytes.data(), static_cast<uint32_t>(bytes.size()));
}

bool HasDigest(std::string_view bytes, std::string_view digest) {
  // Where char is signed, a byte such as 0x80 would be -128 and never equal the digest's 128
  // without this.
  return std::ranges::equal(DigestOf(bytes), digest, {}, {},
                            [](char byte) { return static_cast<uint8_t>(byte); });
}

}  // namespace

VCompressStream::VCompressStream(VStream* inner, int32_t method)
    : ArchiveLayer(inner, kBlockSize), fMethod(method) {}

int16_t VCompressStream::WriteUnit(std::string_view bytes) {
  // Twice a full block, as a coder may write more than it reads before the result is found to be
  // too long.
  fStored.resize(kLargestStored);
  const int32_t coded = CodersOf(fMethod).compress(bytes.data(), fStored.data(),
                                                   static_cast<int32_t>(bytes.size()), 0);
  // Has to be strictly smaller, because equal sizes tell the reader that the block is not coded.
  // An empty last block is stored that way, too: a header and nothing else.
  const bool isSmaller = coded > 0 && static_cast<size_t>(coded) < bytes.size();
  const std::string_view stored =
      isSmaller ? std::string_view(fStored).substr(0, static_cast<size_t>(coded)) : bytes;
  ByteWriter header;
  header.U32(kBlockTag);
  header.U32(static_cast<uint32_t>(fMethod));
  header.U32(static_cast<uint32_t>(stored.size()));
  header.U32(static_cast<uint32_t>(bytes.size()));
  for (const std::string_view part : {bytes, stored}) header.Put(DigestOf(part));
  const int16_t error = WriteInner(header.View());
  return error ? error : WriteInner(stored);
}

int16_t VCompressStream::ReadUnit(std::string& bytes) {
  if (const int16_t error = ReadInner(fStored, kHeaderSize)) return error;
  // A copy, since the digests are views into it and fStored is about to take the block's contents.
  const std::string text = fStored;
  // The tag shows the byte order of the machine that wrote the header, and the numbers after it
  // are read in the same order.
  const auto order = OrderOfTag(text, kBlockTag);
  if (!order) return kArchiveDamaged;
  ByteReader header(text, *order);
  header.Skip(sizeof kBlockTag);
  const int32_t method = header.S32();
  const size_t storedSize = header.U32(), size = header.U32();
  const std::string_view digest = header.Bytes(16), storedDigest = header.Bytes(16);
  // Keeps damaged sizes from deciding how much memory is taken below.
  if (storedSize > kLargestStored || size > kBlockSize) return kArchiveDamaged;
  if (const int16_t error = ReadInner(fStored, storedSize)) return error;
  if (!HasDigest(fStored, storedDigest)) return kArchiveDamaged;
  if (storedSize == size) {
    bytes = fStored;
    return 0;
  }
  bytes.resize(size);
  const int32_t expanded = CodersOf(method).expand(
      fStored.data(), bytes.data(), static_cast<int32_t>(size), static_cast<int32_t>(storedSize));
  return expanded == static_cast<int32_t>(size) && HasDigest(bytes, digest)
             ? 0
             : int16_t{kArchiveDamaged};
}

// Only the last block is not full.
int16_t VCompressStream::ReadToEnd() {
  while (!fError && ReadSize() == kBlockSize) ReadNextUnit();
  return fError;
}

}  // namespace zv
