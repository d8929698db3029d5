// The numbers of the -lh5- method, for both of its sides.
//
// A block is a count of items in 16 bits, the lengths of the codes, and the items. An item is a
// literal byte or a match: the number of bytes to be copied and, in two parts, how far back they
// lie.
#pragma once

#include <bit>
#include <cstdint>

namespace zv::lzss {

constexpr int kWindow = 8192;  // as far as a match reaches back
constexpr int kShortestMatch = 3, kLongestMatch = 256;

// Codes and the numbers of bits that hold how many of them have a length.
constexpr int kItemCodes = 256 + kLongestMatch - kShortestMatch + 1, kItemCountBits = 9;
constexpr int kDistanceCodes = 14, kDistanceCountBits = 4;
constexpr int kLengthCodes = 19, kLengthCountBits = 5;
constexpr int kLongestCode = 16;

// The lengths of the item codes are coded themselves: three codes stand for runs of zeros, the
// others for a length and kLengthBias.
enum LengthCode : uint8_t { kOneZero = 0, kSomeZeros = 1, kManyZeros = 2 };
constexpr int kLengthBias = 2;
constexpr int kSomeZerosBits = 4, kFewestSomeZeros = 3;
constexpr int kManyZerosBits = 9, kFewestManyZeros = 20;
// Lengths of the other codes take three bits, or more from 7 on. Behind the third one of the length
// codes, two bits say how many zeros follow.
constexpr int kLongestShortLength = 6;
constexpr int kLengthsBeforeZeros = 3, kZerosBits = 2;

// The code of a distance is the number of its bits; all but the highest follow.
constexpr int DistanceCodeOf(uint32_t distance) { return std::bit_width(distance); }

}  // namespace zv::lzss
