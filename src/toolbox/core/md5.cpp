/*
 * Computes MD5 digests from data that arrives in pieces. AddData passes bytes to AddByte, which
 * collects them in fBlock and runs Transform whenever 64 are there. GetDigest sends the padding
 * and the length the same way, so the last block is mixed in before the state is read out.
 */
#include "toolbox/core/md5.h"

#include <bit>
#include <cstring>

#include "platform/base/types.h"

namespace zv {
namespace {

constexpr uint32_t kSines[64] = {
    0xD76AA478, 0xE8C7B756, 0x242070DB, 0xC1BDCEEE, 0xF57C0FAF, 0x4787C62A, 0xA8304613, 0xFD469501,
    0x698098D8, 0x8B44F7AF, 0xFFFF5BB1, 0x895CD7BE, 0x6B901122, 0xFD987193, 0xA679438E, 0x49B40821,
    0xF61E2562, 0xC040B340, 0x265E5A51, 0xE9B6C7AA, 0xD62F105D, 0x02441453, 0xD8A1E681, 0xE7D3FBC8,
    0x21E1CDE6, 0xC33707D6, 0xF4D50D87, 0x455A14ED, 0xA9E3E905, 0xFCEFA3F8, 0x676F02D9, 0x8D2A4C8A,
    0xFFFA3942, 0x8771F681, 0x6D9D6122, 0xFDE5380C, 0xA4BEEA44, 0x4BDECFA9, 0xF6BB4B60, 0xBEBFBC70,
    0x289B7EC6, 0xEAA127FA, 0xD4EF3085, 0x04881D05, 0xD9D4D039, 0xE6DB99E5, 0x1FA27CF8, 0xC4AC5665,
    0xF4292244, 0x432AFF97, 0xAB9423A7, 0xFC93A039, 0x655B59C3, 0x8F0CCC92, 0xFFEFF47D, 0x85845DD1,
    0x6FA87E4F, 0xFE2CE6E0, 0xA3014314, 0x4E0811A1, 0xF7537E82, 0xBD3AF235, 0x2AD7D2BB, 0xEB86D391,
};
// Left rotations by round and by step modulo 4: step 17 is in round 1 and turns by 9.
constexpr int kTurns[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

}  // namespace

void VChecksumMD5::Reset() {
  // The block needs no clearing, since all its 64 bytes are written again before Transform reads
  // them.
  fBytes = 0;
  fState = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
}

void VChecksumMD5::AddData(const void* data, uint32_t length) {
  const auto* bytes = static_cast<const uint8_t*>(data);
  // A length of 65536 adds nothing and 70000 adds 4464 bytes. Null data adds nothing at all.
  for (uint32_t i = 0; data && i < (length & 0xFFFF); ++i) AddByte(bytes[i]);
}

void VChecksumMD5::AddByte(uint8_t byte) {
  fBlock[fBytes++ % 64] = byte;
  if (fBytes % 64 == 0) Transform();
}

MD5Digest VChecksumMD5::GetDigest() {
  // Taken before the padding, which raises fBytes as well.
  const leu64 bits(fBytes * 8);
  // A message of 3 bytes gets 0x80 and 52 zeros, then 8 bytes of length complete the block. One of
  // 60 bytes has no room for the length, so its padding runs on into a second block.
  AddByte(0x80);
  while (fBytes % 64 != 56) AddByte(0);
  AddData(&bits, sizeof bits);
  const std::array<leu32, 4> words = {leu32(fState[0]), leu32(fState[1]), leu32(fState[2]),
                                      leu32(fState[3])};
  return std::bit_cast<MD5Digest>(words);
}

MD5Digest VChecksumMD5::Compute(const void* data, uint32_t length) {
  VChecksumMD5 checksum;
  checksum.AddData(data, length);
  return checksum.GetDigest();
}

// The 64 steps of RFC 1321.
void VChecksumMD5::Transform() {
  // Little-endian whatever the processor's own order, as the standard demands.
  leu32 words[16];
  std::memcpy(words, fBlock.data(), sizeof words);
  auto [a, b, c, d] = fState;
  for (uint32_t i = 0; i < 64; ++i) {
    const uint32_t round = i / 16;
    uint32_t mixed, word;
    switch (round) {
      case 0:
        mixed = (b & c) | (~b & d);
        word = i;
        break;
      case 1:
        mixed = (b & d) | (c & ~d);
        // Taken modulo 16 below: step 16 uses word 1, step 17 word 6.
        word = 5 * i + 1;
        break;
      case 2:
        mixed = b ^ c ^ d;
        word = 3 * i + 5;
        break;
      default:
        mixed = c ^ (b | ~d);
        word = 7 * i;
        break;
    }
    const uint32_t sum = a + mixed + words[word % 16] + kSines[i];
    // The sum is already made, so the old values can move along; b is changed last because c takes
    // its old value.
    a = d;
    d = c;
    c = b;
    b += std::rotl(sum, kTurns[round][i % 4]);
  }
  fState[0] += a;
  fState[1] += b;
  fState[2] += c;
  fState[3] += d;
}

}  // namespace zv
