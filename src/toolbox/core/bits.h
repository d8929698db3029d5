// Bit strings: sets of records, bitmaps of free space, and small sets in stored records; and bytes
// as printable text.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace zv {

using BitString = std::span<uint8_t>;
using ConstBitString = std::span<const uint8_t>;

// Forward: bit 0 is the lowest of the first byte. Bits lie within the string.
void SetForwardBit(BitString bits, uint32_t bit);
int32_t FindNextSetBit(ConstBitString bits, int32_t from, int32_t to);  // before `to`; -1: none
int32_t CountBits(ConstBitString bits, int32_t count);
int32_t ListSetBits(ConstBitString bits, int32_t count, int32_t* numbers);  // answers how many

// Looks for `wanted` clear bits in a row on one page of a bitmap. `run` comes in with those at the
// end of the page before and goes out with those found last: enough, or go on with the next page.
// Answers where they begin, -1 on an earlier page.
constexpr int32_t kBitmapPage = 512;
int32_t FindFreeBitRun(std::span<const uint8_t, kBitmapPage> page, int32_t& run, int32_t wanted);

// Anchored at the end: bit 0 is the lowest of the last byte. Bits outside are clear and stay so.
void SetBit(BitString bits, int32_t bit);
void ClearBit(BitString bits, int32_t bit);
bool TestBit(ConstBitString bits, int32_t bit);
void SetBitRun(BitString bits, int32_t first, int32_t last);

// Intersection, union and difference, over the bytes that both have.
void AndBytes(BitString destination, ConstBitString source);
void OrBytes(BitString destination, ConstBitString source);
void AndNotBytes(BitString destination, ConstBitString source);
void InvertBytes(BitString bits);

// Two characters a byte, from "@" to "O"; no zero behind them.
void BytesToNibbleText(std::string_view bytes, char* text);
void NibbleTextToBytes(std::string_view text, char* bytes);

}  // namespace zv
