/*
 * Searches, counts and combines strings of bits. The forward functions number bits from the first
 * byte and read them through WordAt, 64 at a time, with zeros behind the end; the anchored ones
 * number them from the last byte and go bit by bit. The two numberings don't mix: a string filled
 * with SetBit can't be searched with FindNextSetBit.
 */
#include "toolbox/core/bits.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace zv {
namespace {

// 64 bits from a byte on; beyond the end they are clear. Bit 0 is the lowest.
uint64_t WordAt(ConstBitString bits, size_t byte) {
  uint64_t word = 0;
  if (byte + sizeof word <= bits.size()) {
    std::memcpy(&word, bits.data() + byte, sizeof word);
  } else if (byte < bits.size()) {
    // Copies just what is left: from byte 8 of 10, two bytes are read and the upper 48 bits stay
    // 0.
    std::memcpy(&word, bits.data() + byte, bits.size() - byte);
  }
  // Only with the lowest byte first is bit n of the word also bit n of the string.
  static_assert(std::endian::native == std::endian::little);
  return word;
}

// Calls `visit` with each word that has bits set below the count, and the number of its bit 0.
template <class Visit>
void VisitWords(ConstBitString bits, int32_t count, Visit visit, int32_t first = 0) {
  // `first` must be a multiple of 8, since at / 8 drops the rest.
  for (int32_t at = first; at < count; at += 64) {
    uint64_t word = WordAt(bits, at / 8);
    // With a count of 70 the second word keeps 6 bits. A full word skips the mask, as shifting by
    // 64 is undefined.
    if (count - at < 64) word &= (uint64_t{1} << (count - at)) - 1;
    if (word) visit(word, at);
  }
}

// Each byte of a sum counts the bits in its place. Compilers make wide instructions of this, which
// they don't of counting word by word.
int32_t CountBitsOfWords(const uint8_t* bytes, int32_t words) {
  // A word adds up to 8 to each byte of the sum: 31 words give at most 248, 32 could give 256.
  constexpr int32_t kWordsOfSum = 31;  // more would overflow its bytes
  int32_t total = 0;
  while (words > 0) {
    const int32_t count = std::min(words, kWordsOfSum);
    uint64_t sum = 0;
    for (int32_t i = 0; i < count; ++i) {
      uint64_t word;
      std::memcpy(&word, bytes + i * 8, sizeof word);
      // Counts within pairs, then fours, then bytes: FF becomes AA, 44 and at last 08.
      word -= word >> 1 & 0x5555555555555555;
      word = (word & 0x3333333333333333) + (word >> 2 & 0x3333333333333333);
      sum += (word + (word >> 4)) & 0x0F0F0F0F0F0F0F0F;
    }
    // The total can reach 31 * 64 = 1984, too much for a byte, so the sums are widened to 16 bits
    // before the multiplication gathers them in the top 16.
    sum = (sum & 0x00FF00FF00FF00FF) + (sum >> 8 & 0x00FF00FF00FF00FF);
    total += static_cast<int32_t>(sum * 0x0001000100010001 >> 48);
    bytes += count * 8;
    words -= count;
  }
  return total;
}

template <class Combine>
void CombineBytes(BitString destination, ConstBitString source, Combine combine) {
  const size_t count = std::min(destination.size(), source.size());
  for (size_t i = 0; i < count; ++i)
    destination[i] = static_cast<uint8_t>(combine(destination[i], source[i]));
}

bool IsInside(ConstBitString bits, int32_t bit) {
  return bit >= 0 && static_cast<uint64_t>(bit) < uint64_t{bits.size()} * 8;
}

constexpr uint8_t MaskOf(uint32_t bit) { return static_cast<uint8_t>(1 << (bit % 8)); }

}  // namespace

void SetForwardBit(BitString bits, uint32_t bit) { bits[bit / 8] |= MaskOf(bit); }

int32_t FindNextSetBit(ConstBitString bits, int32_t from, int32_t to) {
  while (from < to) {
    if (const uint64_t word = WordAt(bits, from / 8) >> (from % 8)) {
      const int32_t found = from + std::countr_zero(word);
      // The word may reach past `to`, so a bit found there doesn't count.
      return found < to ? found : -1;
    }
    // Goes on at the first bit the word didn't cover: from 13, the word began at byte 1, and the
    // next one begins at bit 72.
    from += 64 - from % 8;
  }
  return -1;
}

int32_t CountBits(ConstBitString bits, int32_t count) {
  // Whole words that lie in both the string and the count go the fast way; VisitWords adds the
  // rest. For 20 bytes and a count of 150, that is two words and then bits 128 to 149.
  const auto words =
      static_cast<int32_t>(std::min(bits.size() / 8, static_cast<size_t>(std::max(count, 0)) / 64));
  int32_t total = CountBitsOfWords(bits.data(), words);
  VisitWords(
      bits, count, [&](uint64_t word, int32_t) { total += std::popcount(word); }, words * 64);
  return total;
}

int32_t ListSetBits(ConstBitString bits, int32_t count, int32_t* numbers) {
  int32_t* next = numbers;
  VisitWords(bits, count, [&](uint64_t word, int32_t at) {
    // Each round clears the lowest set bit, so the numbers ascend. `numbers` needs room for every
    // set bit below the count.
    for (; word; word &= word - 1) *next++ = at + std::countr_zero(word);
  });
  return static_cast<int32_t>(next - numbers);
}

int32_t FindFreeBitRun(std::span<const uint8_t, kBitmapPage> page, int32_t& run, int32_t wanted) {
  // A run brought in from the page before began there, hence -1 until a set bit breaks it.
  int32_t start = run == 0 ? 0 : -1;
  for (int32_t at = 0; at < kBitmapPage * 8 && run < wanted;) {
    const uint64_t word = WordAt(page, at / 8) >> (at % 8);
    const int32_t left = 32 - at % 32;  // the run is counted in steps of four bytes
    // The shift brings in up to 7 false zeros at the top. The limit of 32 keeps them out of the
    // run and also stops it at the end of the page.
    const int32_t clear = std::min(std::countr_zero(word), left);
    run += clear;
    at += clear;
    // At the end of a step no set bit has been met, so the run carries on into the next one.
    if (clear == left || run >= wanted) continue;
    const int32_t set = std::countr_one(word >> clear);
    at += set;
    run = 0;
    start = at;
  }
  return start;
}

void SetBit(BitString bits, int32_t bit) { SetBitRun(bits, bit, bit); }

void ClearBit(BitString bits, int32_t bit) {
  // In a string of two bytes, bit 9 lies in byte 2 - 1 - 1 = 0, under mask 2.
  if (IsInside(bits, bit)) bits[bits.size() - 1 - bit / 8] &= static_cast<uint8_t>(~MaskOf(bit));
}

bool TestBit(ConstBitString bits, int32_t bit) {
  return IsInside(bits, bit) && (bits[bits.size() - 1 - bit / 8] & MaskOf(bit));
}

void SetBitRun(BitString bits, int32_t first, int32_t last) {
  // Starts at 0 at the earliest, since a negative bit would end the loop at once: -3 to 2 sets
  // bits 0, 1 and 2.
  for (int32_t bit = std::max(first, 0); bit <= last && IsInside(bits, bit); ++bit)
    bits[bits.size() - 1 - bit / 8] |= MaskOf(bit);
}

void AndBytes(BitString destination, ConstBitString source) {
  CombineBytes(destination, source, [](int a, int b) { return a & b; });
}
void OrBytes(BitString destination, ConstBitString source) {
  CombineBytes(destination, source, [](int a, int b) { return a | b; });
}
void AndNotBytes(BitString destination, ConstBitString source) {
  CombineBytes(destination, source, [](int a, int b) { return a & ~b; });
}
void InvertBytes(BitString bits) {
  for (uint8_t& byte : bits) byte = static_cast<uint8_t>(~byte);
}

void BytesToNibbleText(std::string_view bytes, char* text) {
  // The high half goes first: 4F becomes "DO". `text` needs twice the length of `bytes`.
  for (const char byte : bytes) {
    *text++ = static_cast<char>('@' + (static_cast<uint8_t>(byte) >> 4));
    *text++ = static_cast<char>('@' + (byte & 15));
  }
}

void NibbleTextToBytes(std::string_view text, char* bytes) {
  // An odd character at the end is ignored.
  for (size_t i = 0; i + 1 < text.size(); i += 2)
    *bytes++ = static_cast<char>((text[i] - '@') << 4 | (text[i + 1] - '@'));
}

}  // namespace zv
