/*
 * Compresses and expands Handles in place and compares return values, sizes and stored bytes. Text
 * goes into a Handle through Blob and comes back through BytesOf, so that a result can be held
 * against what went in. Both methods share one container, whose tag tells them apart. Calls that
 * fail have to leave the Handle as it was, which is checked by comparing or by expanding it
 * afterwards.
 */
#include "toolbox/system/archive/blob_container.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

#include "platform/base/memory.h"

namespace zv {
namespace {

OwnedHandle Blob(std::string_view bytes) {
  return OwnedHandle(NewHandleOf(bytes.data(), bytes.size()));
}
// Takes the length from the Handle, as the bytes may contain zeros.
std::string BytesOf(const OwnedHandle& blob) {
  return {*blob, static_cast<size_t>(GetHandleSize(blob.get()))};
}

std::string Noise(size_t size) {
  // The fixed seed makes each call give the same bytes, so a shorter noise is the beginning of a
  // longer one.
  std::mt19937 random(3);
  std::string noise(size, '\0');
  for (char& byte : noise) byte = static_cast<char>(random());
  return noise;
}

TEST(BlobContainerTest, HasItsChecksum) {
  EXPECT_EQ(BlobChecksum(""), 0u);
  EXPECT_EQ(BlobChecksum("abc"), 0x246u);
  // Four bytes count as one big-endian word: 0x61626364 rotated left by one bit is 0xC2C4C6C8.
  // Bytes left over are taken singly, each XORed in before a rotation, which gives 0x246 for
  // "abc".
  EXPECT_EQ(BlobChecksum("abcd"), 0xC2C4C6C8u);
  EXPECT_EQ(BlobChecksum("abcdefg"), 0x16263438u);
}

TEST(BlobContainerTest, GivesBackWhatWasCompressed) {
  const std::string noise = Noise(100000), letters(100000, 'x');
  // Chunks that shrink, and chunks that don't, in all orders.
  const std::string texts[] = {letters.substr(0, 255),
                               noise.substr(0, 255),
                               noise,
                               letters,
                               letters.substr(0, 32000),
                               letters.substr(0, 32001),
                               noise.substr(0, 64000) + letters + noise.substr(0, 40000)};
  for (const std::string& text : texts) {
    for (const int16_t method : {kThoroughMethod, kFastMethod}) {
      const OwnedHandle blob = Blob(text);
      const int32_t size = CompressBlob(method, blob.get());
      EXPECT_EQ(size, GetHandleSize(blob.get()));
      EXPECT_EQ(BytesOf(blob).substr(0, 8), method == kFastMethod ? "JiVaLZ3a" : "JiVaLZSS");
      // Blobs under 255 bytes are refused as too small, so a text that shrank below that can't be
      // asked for this error. The refused call must change nothing, because the same Handle is
      // expanded next.
      if (size > 255) {
        EXPECT_EQ(CompressBlob(method, blob.get()), kBlobIsCompressed);
      }
      EXPECT_EQ(ExpandBlob(blob.get()), std::ssize(text));
      EXPECT_TRUE(BytesOf(blob) == text) << text.size();
    }
  }
  const OwnedHandle blob = Blob(texts[1]);
  // Noise doesn't shrink: 12 bytes for the container, 16 for the chunk and the 255 bytes
  // themselves make 283.
  EXPECT_EQ(CompressBlob(kFastMethod, blob.get()), 283);
}

TEST(BlobContainerTest, LeavesTheBlobAloneOnErrors) {
  EXPECT_EQ(CompressBlob(kFastMethod, nullptr), 0);
  EXPECT_EQ(ExpandBlob(nullptr), 0);
  const OwnedHandle small = Blob(std::string(254, 'x'));
  EXPECT_EQ(CompressBlob(kFastMethod, small.get()), kBlobTooSmall);

  // The first 32000 bytes are noise and stay as they are, the next chunk has 8000 of noise and
  // 24000 letters and gets coded. The offsets below rely on this: the second chunk begins at 12 +
  // 16 + 32000.
  const OwnedHandle compressed = Blob(Noise(40000) + std::string(40000, 'x'));
  ASSERT_GT(CompressBlob(kThoroughMethod, compressed.get()), 0);
  const std::string sound = BytesOf(compressed);
  const struct {
    size_t at;
    std::string bytes;
    int32_t error;
  } kCases[] = {
      {0, "j", kNoCompressedBlob},
      {4, "RAR ", kUnknownBlobMethod},
      {8, "\x7F", kNoCompressedBlob},             // more chunks than there is room for
      {9, std::string(1, 0), kNoCompressedBlob},  // more bytes than the BLOB can have
      {12, "\x7F", kDamagedBlobChunk},            // a chunk that reaches past the end
      {40, "????", kDamagedBlobChunk},            // its bytes
      {32000 + 12 + 16 + 16 + 30, "????", kDamagedBlobChunk},
      {32000 + 12 + 16 + 4, "?", kUnexpandableBlobChunk},  // the checksum of a coded one
  };
  for (const auto& damage : kCases) {
    std::string bytes = sound;
    bytes.replace(damage.at, damage.bytes.size(), damage.bytes);
    const OwnedHandle blob = Blob(bytes);
    EXPECT_EQ(ExpandBlob(blob.get()), damage.error) << damage.at;
    EXPECT_TRUE(BytesOf(blob) == bytes) << damage.at;
  }
  // Wherever the blob is cut off, even at nothing, the answer is an error; only a null Handle
  // gives 0.
  for (size_t size = 0; size < sound.size(); size += 997)
    EXPECT_LT(ExpandBlob(Blob(sound.substr(0, size)).get()), 0);

  TestMemoryLimit(10000);
  EXPECT_EQ(ExpandBlob(compressed.get()), kMemoryFull);
  EXPECT_TRUE(BytesOf(compressed) == sound);
}

}  // namespace
}  // namespace zv
