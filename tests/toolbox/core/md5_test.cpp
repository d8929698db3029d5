/*
 * Checks MD5 digests as lowercase hex text, first against known values and then against each
 * other: a message added in pieces must match the same message computed at once. The last test
 * pins down how a length beyond 16 bits is counted.
 */
#include "toolbox/core/md5.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

std::string Hex(const MD5Digest& digest) {
  std::string text;
  for (const uint8_t byte : digest) {
    text += "0123456789abcdef"[byte >> 4];
    text += "0123456789abcdef"[byte & 15];
  }
  return text;
}

std::string Digest(const std::string& text) {
  return Hex(VChecksumMD5::Compute(text.data(), static_cast<uint32_t>(text.size())));
}

TEST(MD5Test, KnownMessages) {
  EXPECT_EQ(Digest(""), "d41d8cd98f00b204e9800998ecf8427e");
  EXPECT_EQ(Digest("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");
  EXPECT_EQ(Digest("1234567890123456789012345678901234567890123456789012345678901234567890"
                   "1234567890"),
            "57edf4a22be3c955ac49da2e2107b67a");
}

TEST(MD5Test, PiecesMakeOneMessage) {
  const std::string text(1000, 'x');
  VChecksumMD5 checksum;
  // Pieces grow by one byte each time: 44 of them cover 990 bytes, and the 45th is cut to the 10
  // that remain.
  for (size_t at = 0, piece = 1; at < text.size(); at += piece++) {
    checksum.AddData(text.data() + at, static_cast<uint32_t>(std::min(piece, text.size() - at)));
  }
  EXPECT_EQ(Hex(checksum.GetDigest()), Digest(text));
}

TEST(MD5Test, LengthsCountModulo65536) {
  // 65537 modulo 65536 is 1, which leaves a single x; 65536 leaves 0, the empty message.
  const std::string text(65537, 'x');
  EXPECT_EQ(Digest(text), Digest("x"));
  EXPECT_EQ(Digest(text.substr(1)), Digest(""));
}

}  // namespace
}  // namespace zv
