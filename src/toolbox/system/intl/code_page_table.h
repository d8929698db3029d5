// What the bytes of an 8-bit code page mean. A character has one byte or, in some pages, two.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "toolbox/core/string_converter.h"
#include "toolbox/system/intl/conversion_file.h"

namespace zv {

class CodePageTable {
 public:
  CodePageTable();  // has ASCII alone

  // What the code page lacks becomes U+FFFD. The other way it becomes the nearest letter, else "?".
  explicit CodePageTable(const ConversionTables& stored);
  // The two resources.
  static CodePageTable FromResources(std::string_view toUnicode, std::string_view fromUnicode);

  // The code, of one or two bytes, for line and paragraph separators.
  void SetLineEnd(uint16_t code);

  // What the target has no room for stays unused.
  Conversion ToUnicode(std::string_view source, std::span<UniChar> target) const;
  Conversion FromUnicode(std::u16string_view source, std::span<char> target) const;

  int16_t BytesPerChar() const { return fCharacters.size() == kBytes ? 1 : 2; }
  bool IsLeadByte(uint8_t byte) const { return fIsLead[byte]; }

  // By code, with the first byte of two in the high half; and by character.
  const std::vector<UniChar>& Characters() const { return fCharacters; }
  const std::vector<uint16_t>& Codes() const { return fCodes; }

 private:
  static constexpr size_t kBytes = 256, kCodes = 65536;

  uint16_t CodeOfMissing(UniChar character) const;
  void TakeCharacters(std::string_view stored);
  void TakeCodes(std::string_view stored);
  Conversion PairsToUnicode(std::string_view source, std::span<UniChar> target) const;

  std::vector<UniChar> fCharacters;
  std::vector<uint16_t> fCodes;  // 0: left out
  std::array<bool, kBytes> fIsLead{};
};

}  // namespace zv
