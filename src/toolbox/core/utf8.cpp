/*
 * Converts between UTF-8 and UTF-16 piece by piece into buffers of the caller, and whole texts
 * between the program's character set and UTF-8. Both converters copy runs of ASCII in bulk and
 * take any other character singly, counting it as used only once all of it is written. They end
 * with `done` true when the source is used up or only an incomplete character remains, and with
 * `done` false when the target is full. The caller goes on from `used` in either case.
 */
#include "toolbox/core/utf8.h"

#include <algorithm>
#include <bit>
#include <type_traits>

#include "platform/base/text_encodings.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

constexpr uint32_t kLastCode = 0x10FFFF;

constexpr bool IsHighSurrogate(uint32_t code) { return (code & 0xFFFFFC00) == 0xD800; }
constexpr bool IsLowSurrogate(uint32_t code) { return (code & 0xFFFFFC00) == 0xDC00; }

struct Character {
  uint32_t code = 0;
  size_t length = 0;  // 0: its end is missing
};

Character OfItsOwnValue(std::string_view text) { return {static_cast<uint8_t>(text[0]), 1}; }

// The mask keeps the value bits of the first byte, and each further byte adds six. C3 A9 gives 3,
// then 3 << 6 | 0x29 = 0xE9. A code below kSmallest was written longer than needed, so C0 80 isn't
// read as 0: its first byte stands alone.
template <size_t kLength, uint32_t kSmallest>
Character DecodeAs(std::string_view text) {
  uint32_t code = static_cast<uint8_t>(text[0]) & (0x7F >> kLength);
  for (size_t i = 1; i < kLength; ++i) {
    if (i == text.size()) return {};
    const uint8_t byte = static_cast<uint8_t>(text[i]);
    if ((byte & 0xC0) != 0x80) return OfItsOwnValue(text);
    code = code << 6 | (byte & 0x3F);
  }
  return code < kSmallest ? OfItsOwnValue(text) : Character{code, kLength};
}

// The first byte is not ASCII.
Character Decode(std::string_view text) {
  // The number of leading one bits is the length of the sequence. One means a continuation byte
  // without a beginning, seven or eight no valid beginning at all. Lengths 5 and 6 are decoded
  // whole, though their codes exceed kLastCode and stop the conversion.
  switch (std::countl_one(static_cast<uint8_t>(text[0]))) {
    case 2: return DecodeAs<2, 0x80>(text);
    case 3: return DecodeAs<3, 0x800>(text);
    case 4: return DecodeAs<4, 0x10000>(text);
    case 5: return DecodeAs<5, 0x200000>(text);
    case 6: return DecodeAs<6, 0x4000000>(text);
    default: return OfItsOwnValue(text);
  }
}

constexpr size_t LengthOf(uint32_t code) {
  return code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
}

// Fills the bytes from the last to the first, as the low bits come off first. The length must be
// at least 2, because bytes[1] is written in any case; ASCII goes through CopyAscii instead.
void Encode(uint32_t code, size_t length, char* bytes) {
  const auto takeSixBits = [&] {
    const char byte = static_cast<char>(0x80 | (code & 0x3F));
    code >>= 6;
    return byte;
  };
  switch (length) {
    case 4: bytes[3] = takeSixBits(); [[fallthrough]];
    case 3: bytes[2] = takeSixBits(); [[fallthrough]];
    default: bytes[1] = takeSixBits();
  }
  // The shift leaves the length mark in the low eight bits: 0xC0 for 2, 0xE0 for 3, 0xF0 for 4.
  // For 0xE9 the rest is 3, which gives C3 in front of A9.
  bytes[0] = static_cast<char>((0xF00 >> length) | code);
}

// Copies the ASCII characters in front, eight at a time; answers how many.
template <class From, class To>
size_t CopyAscii(std::basic_string_view<From> source, std::span<To> target) {
  constexpr size_t kStep = 8;
  const size_t room = std::min(source.size(), target.size());
  size_t count = 0;
  for (; count + kStep <= room; count += kStep) {
    uint32_t all = 0;
    for (size_t i = 0; i < kStep; ++i) {
      const From unit = source[count + i];
      all |= static_cast<std::make_unsigned_t<From>>(unit);
      target[count + i] = static_cast<To>(unit);
    }
    // The block is already written but not counted. The loop below goes over it again and counts
    // only the ASCII in front; what lies behind the count in the target has no meaning.
    if (all >= 0x80) break;
  }
  // Without the unsigned type, bytes from 0x80 up would be negative where char is signed, and
  // would pass as ASCII.
  while (count < room && static_cast<std::make_unsigned_t<From>>(source[count]) < 0x80) {
    target[count] = static_cast<To>(source[count]);
    ++count;
  }
  return count;
}

}  // namespace

Conversion ConvertUTF8ToUnicode(std::string_view source, std::span<UniChar> target) {
  Conversion result;
  auto& [used, written, done] = result;
  while (true) {
    if (used == source.size()) break;
    // Tested after the end of the source, so that a target filled exactly by the last character
    // still counts as done.
    if (written == target.size()) return result;
    if (static_cast<uint8_t>(source[used]) < 0x80) {
      const size_t ascii = CopyAscii(source.substr(used), target.subspan(written));
      used += ascii;
      written += ascii;
      continue;
    }

    const auto [code, length] = Decode(source.substr(used));
    if (length == 0) break;
    if (code > kLastCode) return result;
    if (code <= 0xFFFF) {
      target[written++] = static_cast<UniChar>(code);
    } else {
      // Both halves of a pair go out together or not at all.
      if (target.size() - written < 2) return result;
      // 0xD7C0 is 0xD800 less 0x10000 >> 10, which saves subtracting 0x10000 first. 0x1F600
      // becomes D83D and DE00.
      target[written++] = static_cast<UniChar>(0xD7C0 + (code >> 10));
      target[written++] = static_cast<UniChar>(0xDC00 + (code & 0x3FF));
    }
    used += length;
  }
  done = true;
  return result;
}

Conversion ConvertUnicodeToUTF8(std::u16string_view source, std::span<char> target) {
  Conversion result;
  auto& [used, written, done] = result;
  while (true) {
    if (used == source.size()) break;
    if (written == target.size()) return result;
    if (source[used] < 0x80) {
      const size_t ascii = CopyAscii(source.substr(used), target.subspan(written));
      used += ascii;
      written += ascii;
      continue;
    }

    uint32_t code = source[used];
    size_t units = 1;
    if (IsHighSurrogate(code)) {
      // The other half may begin the next piece, so this one stays unused. A high half followed by
      // anything else is encoded alone.
      if (used + 1 == source.size()) break;
      if (IsLowSurrogate(source[used + 1])) {
        code = 0x10000 + ((code - 0xD800) << 10) + (source[used + 1] - 0xDC00u);
        units = 2;
      }
    }
    const size_t length = LengthOf(code);
    if (target.size() - written < length) return result;
    Encode(code, length, target.data() + written);
    written += length;
    used += units;
  }
  done = true;
  return result;
}

std::string TextToUtf8(std::string_view text) {
  return std::string(
      std::string_view(ByteView(text, kMacCharSet, kUtf8CharSet, DefaultConverter())));
}

std::string TextFromUtf8(std::string_view bytes) {
  std::u16string unicode;
  if (!TextToUnicode(bytes, kTextEncodingUTF8, unicode)) return std::string(bytes);
  const ByteView text(ComposeUnicode(unicode), kMacCharSet, DefaultConverter());
  return std::string(std::string_view(text));
}

}  // namespace zv
