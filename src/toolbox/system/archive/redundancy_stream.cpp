#include "toolbox/system/archive/redundancy_stream.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>
#include <vector>

#include "platform/base/bytes.h"
#include "toolbox/core/md5.h"
#include "toolbox/system/files/file_errors.h"

namespace zv {
namespace {

constexpr OSType kGroupTag = "RDCY"_4;
constexpr size_t kPayloadSize = 2024;

// Fields behind the tag are big-endian even where tags are reversed.
struct SecuredBlock {
  std::array<char, 4> tag;
  beu32 fill;  // of the payload. In the older form: an index, and the fill in the low half
  std::array<uint8_t, kPayloadSize> payload;
  MD5Digest digest;  // of the payload and the fill

  bool IsOfForm(OSType form) const {
    return OrderOfTag({tag.data(), tag.size()}, form).has_value();
  }
  bool IsOlder() const { return IsOfForm(kOlderForm); }
  uint32_t Fill() const { return IsOlder() ? fill & 0xFFFF : uint32_t{fill}; }
  void SetFill(uint32_t bytes) { fill = IsOlder() ? (fill & 0xFFFF0000) | bytes : bytes; }

  MD5Digest Digest() const {
    VChecksumMD5 engine;
    engine.AddData(payload.data(), kPayloadSize);
    engine.AddData(&fill, sizeof fill);
    return engine.GetDigest();
  }
  bool IsSound() const { return (IsOfForm(kForm) || IsOlder()) && Digest() == digest; }
  bool HasData() const { return IsSound() && Fill() <= kPayloadSize; }

  // Joins a block into the parity of a group, or takes it out.
  void Fold(const SecuredBlock& other) {
    SetFill(Fill() ^ other.Fill());
    for (size_t i = 0; i < kPayloadSize; ++i) payload[i] ^= other.payload[i];
  }

  static constexpr OSType kForm = "SCB2"_4, kOlderForm = "SCBK"_4;
};
static_assert(sizeof(SecuredBlock) == 2048 && alignof(SecuredBlock) == 1);

SecuredBlock EmptyBlock() {
  SecuredBlock block{};
  std::memcpy(block.tag.data(), "SCB2", 4);
  return block;
}

size_t GroupBytes(size_t blocks) { return sizeof kGroupTag + (blocks + 1) * sizeof(SecuredBlock); }

// Puts the one bad block together from the others. False: what comes out isn't trustworthy either.
bool Repair(std::span<SecuredBlock> data, SecuredBlock& bad, const SecuredBlock& parity) {
  SecuredBlock rebuilt = parity;
  for (const SecuredBlock& block : data)
    if (&block != &bad) rebuilt.Fold(block);
  const uint32_t fill = rebuilt.Fill();
  const bool isParitySound = parity.IsSound();
  rebuilt.tag = bad.tag;
  rebuilt.fill = bad.IsOlder() ? (bad.fill & 0xFFFF0000) | fill : fill;
  if (fill > kPayloadSize || (!isParitySound && rebuilt.Digest() != bad.digest)) return false;
  bad = rebuilt;
  return true;
}

}  // namespace

VRedundancyStream::VRedundancyStream(VStream* inner, int32_t groupSize)
    : ArchiveLayer(inner, static_cast<size_t>(groupSize) * kPayloadSize),
      fBlocks(static_cast<size_t>(groupSize)) {}

int16_t VRedundancyStream::WriteUnit(std::string_view bytes) {
  ByteWriter group;
  group.U32(kGroupTag);
  SecuredBlock parity = EmptyBlock();
  for (size_t i = 0; i < fBlocks; ++i) {
    const std::string_view payload =
        bytes.substr(std::min(i * kPayloadSize, bytes.size()), kPayloadSize);
    SecuredBlock block = EmptyBlock();
    block.SetFill(static_cast<uint32_t>(payload.size()));
    std::ranges::copy(payload, block.payload.begin());
    block.digest = block.Digest();
    group.Put(block);
    parity.Fold(block);
  }
  parity.digest = parity.Digest();
  group.Put(parity);
  return WriteInner(group.View());
}

int16_t VRedundancyStream::ReadUnit(std::string& bytes) {
  if (const int16_t error = ReadInner(fStored, GroupBytes(fBlocks))) return error;
  // The tag may be damaged, too: only the blocks decide.
  auto* const blocks = reinterpret_cast<SecuredBlock*>(fStored.data() + sizeof kGroupTag);
  const std::span data(blocks, fBlocks);
  SecuredBlock* bad = nullptr;
  for (SecuredBlock& block : data) {
    if (block.HasData()) continue;
    if (bad) return kArchiveDamaged;
    bad = &block;
  }
  if (bad && !Repair(data, *bad, blocks[fBlocks])) return kArchiveDamaged;
  bytes.clear();
  for (const SecuredBlock& block : data)
    bytes.append(reinterpret_cast<const char*>(block.payload.data()), block.Fill());
  return 0;
}

}  // namespace zv
