// Base types of the platform: names, stored fields, addresses in 32 bits.
//
// A record that is stored, sent or put on the clipboard is a struct of `be` fields laid over its
// bytes. Its fields have alignment 1, so every filler byte is a member; pin the layout with
// static_assert(sizeof(Record) == n). Everything else is a plain struct with native numbers.
#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>

namespace zv {

using Boolean = uint8_t;
using OSErr = int16_t;
using OSStatus = int32_t;
using OSType = uint32_t;
using ResType = uint32_t;
using Size = int32_t;
using Fixed = int32_t;  // 16.16
using UniChar = char16_t;
using Ptr = char*;
using Handle = char**;

// Length byte, then the characters.
using Str255 = unsigned char[256];
using Str63 = unsigned char[64];
using Str31 = unsigned char[32];
using StringPtr = unsigned char*;
using ConstStr255Param = const unsigned char*;

struct Point {
  int16_t v, h;
  bool operator==(const Point&) const = default;
};

struct Rect {
  int16_t top, left, bottom, right;
  bool operator==(const Rect&) const = default;
};

// "PICT"_4: the first character is the highest byte.
consteval uint32_t operator""_4(const char* text, size_t length) {
  if (length != 4) throw "a four-character code has four bytes";
  uint32_t code = 0;
  for (size_t i = 0; i < 4; ++i) code = code << 8 | static_cast<unsigned char>(text[i]);
  return code;
}

template <size_t N>
struct PascalLiteral {
  unsigned char text[N];  // the final zero of the literal makes room for the length byte
  consteval PascalLiteral(const char (&literal)[N]) : text{} {
    static_assert(N <= 256, "a length-prefixed string has at most 255 characters");
    text[0] = N - 1;
    for (size_t i = 1; i < N; ++i) text[i] = static_cast<unsigned char>(literal[i - 1]);
  }
};

// "text"_p: a constant length-prefixed string that lives as long as the program.
template <PascalLiteral Literal>
consteval ConstStr255Param operator""_p() {
  return Literal.text;
}

template <class T>
constexpr T ReverseBytes(T value) {
  if constexpr (sizeof(T) == 8) {
    return std::bit_cast<T>(__builtin_bswap64(std::bit_cast<uint64_t>(value)));
  } else if constexpr (sizeof(T) == 4) {
    return std::bit_cast<T>(__builtin_bswap32(std::bit_cast<uint32_t>(value)));
  } else if constexpr (sizeof(T) == 2) {
    return std::bit_cast<T>(__builtin_bswap16(std::bit_cast<uint16_t>(value)));
  } else {
    static_assert(sizeof(T) == 1);
    return value;
  }
}

// A number in stored byte order, at any address.
template <class T, std::endian Order>
struct Field {
  std::array<unsigned char, sizeof(T)> b;

  Field() = default;
  constexpr explicit Field(T value) { *this = value; }

  constexpr operator T() const {
    const T value = std::bit_cast<T>(b);
    return Order == std::endian::native ? value : ReverseBytes(value);
  }
  constexpr Field& operator=(T value) {
    b = std::bit_cast<decltype(b)>(Order == std::endian::native ? value : ReverseBytes(value));
    return *this;
  }
  constexpr Field& operator+=(T value) { return *this = static_cast<T>(*this + value); }
  constexpr Field& operator-=(T value) { return *this = static_cast<T>(*this - value); }
  constexpr Field& operator|=(T bits) { return *this = static_cast<T>(*this | bits); }
  constexpr Field& operator&=(T bits) { return *this = static_cast<T>(*this & bits); }
};

using be16 = Field<int16_t, std::endian::big>;
using be32 = Field<int32_t, std::endian::big>;
using be64 = Field<int64_t, std::endian::big>;
using beu16 = Field<uint16_t, std::endian::big>;
using beu32 = Field<uint32_t, std::endian::big>;  // also four-character codes
using beu64 = Field<uint64_t, std::endian::big>;
using beF64 = Field<double, std::endian::big>;

using le16 = Field<int16_t, std::endian::little>;
using le32 = Field<int32_t, std::endian::little>;
using le64 = Field<int64_t, std::endian::little>;
using leu16 = Field<uint16_t, std::endian::little>;
using leu32 = Field<uint32_t, std::endian::little>;
using leu64 = Field<uint64_t, std::endian::little>;
using leF64 = Field<double, std::endian::little>;

// An extended real: sign and exponent, then the mantissa with its leading bit (see numbers.h).
struct be80 {
  unsigned char b[10];
};

struct bePoint {
  be16 v, h;
  operator Point() const { return {v, h}; }
  bePoint& operator=(const Point& p) {
    v = p.v;
    h = p.h;
    return *this;
  }
};

struct beRect {
  be16 top, left, bottom, right;
  operator Rect() const { return {top, left, bottom, right}; }
  beRect& operator=(const Rect& r) {
    top = r.top;
    left = r.left;
    bottom = r.bottom;
    right = r.right;
    return *this;
  }
};

// Any address as a 32-bit number, the same one for the same address. Handles, references of
// memory.h and numbers from -65536 to 65535 stand for themselves; a number that stands for nothing
// gives null.
int32_t AddrToRef(const void* address);
void* RefToAddr(int32_t ref);

// A slot of a stored record that holds an address while the record is in memory: a pointer, a
// handle or a function. Write 0 into it before storing.
template <class P>
struct Ref32 {
  be32 ref;

  operator P() const { return (P)RefToAddr(ref); }
  P operator->() const { return *this; }
  Ref32& operator=(P address) {
    ref = AddrToRef((const void*)address);
    return *this;
  }

  // Markers that stand in place of an address: -1, -2, small numbers.
  int32_t raw() const { return ref; }
  void setRaw(int32_t marker) { ref = marker; }
};

}  // namespace zv
