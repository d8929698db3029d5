#include "toolbox/core/utf8.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace zv {
namespace {

constexpr uint32_t kLastCode = 0x10FFFF;

constexpr bool IsHighSurrogate(uint32_t code) { return (code & 0xFFFFFC00) == 0xD800; }
constexpr bool IsLowSurrogate(uint32_t code) { return (code & 0xFFFFFC00) == 0xDC00; }

struct Character {
  uint32_t code = 0;
  size_t length = 0;  // 0: its end is missing
};

// The first byte is not ASCII.
Character Decode(std::string_view text) {
  const uint8_t lead = static_cast<uint8_t>(text[0]);
  const Character ofItsOwnValue{lead, 1};
  const size_t length = static_cast<size_t>(std::countl_one(lead));
  if (length < 2 || length > 6 || lead < 0xC2) return ofItsOwnValue;

  uint32_t code = lead & (0x7F >> length);
  for (size_t i = 1; i < length; ++i) {
    if (i == text.size()) return {};
    const uint8_t byte = static_cast<uint8_t>(text[i]);
    if ((byte & 0xC0) != 0x80) return ofItsOwnValue;
    code = code << 6 | (byte & 0x3F);
  }
  constexpr uint32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000, 0x200000, 0x4000000};
  return code < kSmallest[length] ? ofItsOwnValue : Character{code, length};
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
      const auto unit = static_cast<std::make_unsigned_t<To>>(source[count + i]);
      all |= static_cast<std::make_unsigned_t<From>>(source[count + i]);
      target[count + i] = static_cast<To>(unit);
    }
    if (all >= 0x80) break;
  }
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
    const size_t ascii = CopyAscii(source.substr(used), target.subspan(written));
    used += ascii;
    written += ascii;
    if (used == source.size()) break;
    if (written == target.size()) return result;

    const auto [code, length] = Decode(source.substr(used));
    if (length == 0) break;
    if (code > kLastCode) return result;
    if (code <= 0xFFFF) {
      target[written++] = static_cast<UniChar>(code);
    } else {
      if (target.size() - written < 2) return result;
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
    const size_t ascii = CopyAscii(source.substr(used), target.subspan(written));
    used += ascii;
    written += ascii;
    if (used == source.size()) break;

    uint32_t code = source[used];
    size_t units = 1;
    if (IsHighSurrogate(code)) {
      if (used + 1 == source.size()) break;
      if (IsLowSurrogate(source[used + 1])) {
        code = 0x10000 + ((code - 0xD800) << 10) + (source[used + 1] - 0xDC00u);
        units = 2;
      }
    }
    const size_t length = code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
    if (target.size() - written < length) return result;
    for (size_t i = length; i-- > 1; code >>= 6)
      target[written + i] = static_cast<char>(0x80 | (code & 0x3F));
    target[written] = static_cast<char>(length == 1 ? code : (0xF00 >> length) | code);
    written += length;
    used += units;
  }
  done = true;
  return result;
}

}  // namespace zv
