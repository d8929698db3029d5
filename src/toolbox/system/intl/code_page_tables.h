// What the bytes of 8-bit text mean: the two code pages of a family of languages.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/bytes.h"
#include "toolbox/core/object.h"
#include "toolbox/core/string_converter.h"

namespace zv {

// A code page with one byte for each character, or with up to two.
class CodePageTable {
 public:
  CodePageTable();  // has ASCII; all other bytes become U+FFFD, all other characters "?"

  // What the target has no room for stays unused, and so do both halves of a character.
  Conversion ToUnicode(std::string_view source, std::span<UniChar> target) const;
  Conversion FromUnicode(std::u16string_view source, std::span<char> target) const;

  int16_t BytesPerChar() const { return fCharacters.size() > 256 ? 2 : 1; }
  bool IsLeadByte(uint8_t byte) const { return fIsLead[byte]; }
  UniChar CharacterOf(uint8_t byte) const { return fCharacters[byte]; }

  // By code, the first byte of two in the high half; and back, by character.
  const std::vector<UniChar>& Characters() const { return fCharacters; }
  const std::vector<uint16_t>& Codes() const { return fCodes; }

  // Tables of a conversion file: what the code page lacks becomes U+FFFD, and "?" the other way.
  // Each begins at its tag.
  static CodePageTable FromFile(std::string_view toUnicode, std::string_view fromUnicode);
  // Tables of resources: what the code page lacks is left out.
  static CodePageTable FromResources(std::string_view toUnicode, std::string_view fromUnicode);

  // Line and paragraph separators become this: one character, or two in one number.
  void SetLineEnd(uint16_t code);

 private:
  Conversion PairsToUnicode(std::string_view source, std::span<UniChar> target) const;

  std::vector<UniChar> fCharacters;  // 256 or 65536
  std::vector<uint16_t> fCodes;      // 65536; 0 for what is left out
  std::array<bool, 256> fIsLead{};
};

// The Mac and the Windows code page of a family. They come from a file in the folder "Language
// Support" of the extensions folder or, without one, from the program's resources.
class VIntlConverterData final : public VObject, public IRefCountable {
 public:
  explicit VIntlConverterData(int32_t family);

  const CodePageTable& Table(CharSet charSet) const {
    return charSet == kAnsiCharSet ? fWindows : fMac;
  }
  int16_t GetBytesPerChar() const { return fMac.BytesPerChar(); }
  bool IsLeadByte(uint8_t byte, CharSet charSet) const { return Table(charSet).IsLeadByte(byte); }

  int32_t Family() const { return fFamily; }
  bool IsFromFile() const { return fIsFromFile; }

 private:
  bool LoadTableFile();
  bool LoadTableResources();

  int32_t fFamily;
  bool fIsFromFile = false;
  CodePageTable fMac, fWindows;
};

}  // namespace zv
