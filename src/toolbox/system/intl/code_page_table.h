// What the bytes of an 8-bit code page mean. A character has one byte or, in some pages, two.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "toolbox/core/string_converter.h"

namespace zv {

class CodePageTable {
 public:
  CodePageTable();  // has ASCII alone

  // The two tables of a conversion file, each from its own start to the end of the file. None: one
  // isn't wholly there, or isn't what its tag should say. What the code page lacks becomes U+FFFD,
  // and "?" the other way.
  static std::optional<CodePageTable> FromFile(std::string_view toUnicode, uint32_t toTag,
                                               std::string_view fromUnicode, uint32_t fromTag);
  // The two resources. What the code page lacks is left out.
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

  void TakeCharactersOfFile(std::string_view body);
  void TakeCodesOfFile(std::string_view body);
  void TakeCharactersOfResource(std::string_view stored);
  void TakeCodesOfResource(std::string_view stored);
  Conversion PairsToUnicode(std::string_view source, std::span<UniChar> target) const;

  std::vector<UniChar> fCharacters;
  std::vector<uint16_t> fCodes;  // 0: left out
  std::array<bool, kBytes> fIsLead{};
};

}  // namespace zv
