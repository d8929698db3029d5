#include "toolbox/system/intl/text_converter.h"

#include <algorithm>
#include <array>
#include <string>

#include "platform/base/clock.h"
#include "platform/files/resources.h"
#include "platform/files/script_manager.h"
#include "toolbox/core/utf8.h"
#include "toolbox/system/intl/conversion_figures.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

enum PrimaryLanguage { kArabic = 1, kHebrew = 13, kUrdu = 32, kFarsi = 41, kHindi = 57 };

// Between the Mac and the Windows set of Western Europe, for the bytes from 0x80 on. They lose
// nothing: what one set lacks gets a byte that the other has no use for.
using UpperHalf = std::array<uint8_t, 128>;
constexpr UpperHalf kAnsiToMac = {
    0xDB, 0xB0, 0xE2, 0xC4, 0xE3, 0xC9, 0xA0, 0xE0, 0xF6, 0xE4, 0xDE, 0xDC, 0xCE, 0xB2, 0xB3, 0xB6,
    0xB7, 0xD4, 0xD5, 0xD2, 0xD3, 0xA5, 0xD0, 0xD1, 0xF7, 0xAA, 0xDF, 0xDD, 0xCF, 0xBA, 0xFD, 0xD9,
    0xCA, 0xC1, 0xA2, 0xA3, 0xDB, 0xB4, 0xBD, 0xA4, 0xAC, 0xA9, 0xBB, 0xC7, 0xC2, 0xF0, 0xA8, 0xF8,
    0xA1, 0xB1, 0xC3, 0xC5, 0xAB, 0xB5, 0xA6, 0xE1, 0xFC, 0xC6, 0xBC, 0xC8, 0xF9, 0xDA, 0xD7, 0xC0,
    0xCB, 0xE7, 0xE5, 0xCC, 0x80, 0x81, 0xAE, 0x82, 0xE9, 0x83, 0xE6, 0xE8, 0xED, 0xEA, 0xEB, 0xEC,
    0xF5, 0x84, 0xF1, 0xEE, 0xEF, 0xCD, 0x85, 0xFB, 0xAF, 0xF4, 0xF2, 0xF3, 0x86, 0xFA, 0xB8, 0xA7,
    0x88, 0x87, 0x89, 0x8B, 0x8A, 0x8C, 0xBE, 0x8D, 0x8F, 0x8E, 0x90, 0x91, 0x93, 0x92, 0x94, 0x95,
    0xFE, 0x96, 0x98, 0x97, 0x99, 0x9B, 0x9A, 0xD6, 0xBF, 0x9D, 0x9C, 0x9E, 0x9F, 0xFF, 0xB9, 0xD8,
};
constexpr UpperHalf kMacToAnsi = {
    0xC4, 0xC5, 0xC7, 0xC9, 0xD1, 0xD6, 0xDC, 0xE1, 0xE0, 0xE2, 0xE4, 0xE3, 0xE5, 0xE7, 0xE9, 0xE8,
    0xEA, 0xEB, 0xED, 0xEC, 0xEE, 0xEF, 0xF1, 0xF3, 0xF2, 0xF4, 0xF6, 0xF5, 0xFA, 0xF9, 0xFB, 0xFC,
    0x86, 0xB0, 0xA2, 0xA3, 0xA7, 0x95, 0xB6, 0xDF, 0xAE, 0xA9, 0x99, 0xB4, 0xA8, 0x80, 0xC6, 0xD8,
    0x81, 0xB1, 0x8D, 0x8E, 0xA5, 0xB5, 0x8F, 0x90, 0xDE, 0xFE, 0x9D, 0xAA, 0xBA, 0xA6, 0xE6, 0xF8,
    0xBF, 0xA1, 0xAC, 0xB2, 0x83, 0xB3, 0xB9, 0xAB, 0xBB, 0x85, 0xA0, 0xC0, 0xC3, 0xD5, 0x8C, 0x9C,
    0x96, 0x97, 0x93, 0x94, 0x91, 0x92, 0xF7, 0xBE, 0xFF, 0x9F, 0xBD, 0x80, 0x8B, 0x9B, 0x8A, 0x9A,
    0x87, 0xB7, 0x82, 0x84, 0x89, 0xC2, 0xCA, 0xC1, 0xCB, 0xC8, 0xCD, 0xCE, 0xCF, 0xCC, 0xD3, 0xD4,
    0xAD, 0xD2, 0xDA, 0xDB, 0xD9, 0xD0, 0x88, 0x98, 0xAF, 0xBC, 0xDD, 0xD7, 0xB8, 0x9E, 0xF0, 0xFD,
};

constexpr int32_t kDialectsOfOneSet[] = {1028, 1041, 1042, 2052};  // Chinese, Japanese, Korean
constexpr int32_t kDialectsOfMaps[] = {1030, 1031, 1033, 1036, 1040, 1044, 1053, 2070, 3082};

template <size_t N>
bool Contains(const int32_t (&dialects)[N], int32_t dialect) {
  return std::ranges::find(dialects, dialect) != std::end(dialects);
}

Conversion MapBytes(std::string_view source, std::span<char> target, const UpperHalf& map) {
  const size_t count = std::min(source.size(), target.size());
  for (size_t i = 0; i < count; ++i) {
    const uint8_t byte = static_cast<uint8_t>(source[i]);
    target[i] = static_cast<char>(byte < 0x80 ? byte : map[byte - 0x80]);
  }
  return {count, count, count == source.size()};
}

// The dialect's own table, else that of all dialects.
bool LoadTableResource(ResType type, int32_t dialect, RangeTable& table) {
  Handle resource = GetResource(type, static_cast<int16_t>(dialect));
  if (!resource) resource = GetResource(type, 0);
  if (!resource) return false;
  ByteReader stored(*resource, GetHandleSize(resource));
  table = RangeTable(stored, true);
  return true;
}

bool LoadBreaks(RangeTable& table) {
  constexpr int16_t kBreaks = 2;
  const Handle resource = GetResource("uset"_4, kBreaks);
  if (!resource) return false;
  ByteReader stored(*resource, GetHandleSize(resource));
  table = RangeTable(stored, false);
  return true;
}

// What `convert` does is counted while somebody looks.
template <class Convert>
Conversion Measured(const VIntlMgr* converter, ConversionKind kind, size_t length,
                    const Convert& convert) {
  if (!gConversionFigures) return convert();
  uint64_t start = 0, end = 0;
  Microseconds(&start);
  const Conversion result = convert();
  Microseconds(&end);
  ConversionFigures& figures = (*gConversionFigures)[converter][kind];
  ++figures.conversions;
  figures.characters += static_cast<int64_t>(length);
  figures.microseconds += static_cast<int64_t>(end - start);
  return result;
}

}  // namespace

int32_t VIntlMgr::ResolveDialect(int32_t dialect) {
  return dialect > 0 ? dialect : LanguageToDialect(GetSystemLanguage());
}

int32_t VIntlMgr::SetDialect(int32_t dialect, VIntlManagerRoot& root) {
  fDialect = ResolveDialect(dialect);
  // Texts that name no dialect are in the system's characters, whatever the user speaks.
  const int32_t letters = dialect > 0 ? dialect : kAmericanEnglish;
  int32_t family = DialectToFamily(letters);
  if (family < 0) family = DialectToFamily(PrimaryDialect(letters));
  fData = root.GetConverterData(std::max(family, 0));

  fScript = DialectToScript(letters).value_or(kScriptRoman);
  if (UpgradeScriptInfoToTextEncoding(fScript, DialectToLanguage(letters), fTextEncoding) != 0)
    fTextEncoding = CFStringGetSystemEncoding();

  const int32_t language = LanguageOfDialect(letters);
  fIsRightToLeft =
      language == kArabic || language == kHebrew || language == kUrdu || language == kFarsi;
  fIsComplexScript = fIsRightToLeft || language == kHindi;

  const bool hasTables = LoadTableResource("lwra"_4, letters, fLower) &&
                         LoadTableResource("upra"_4, letters, fUpper) && LoadBreaks(fBreaks);
  return hasTables ? 0 : kNoTextResources;
}

Conversion VIntlMgr::ToUnicode(CharSet from, std::string_view source,
                               std::span<UniChar> target) const {
  if (from == kUtf8CharSet) return ConvertUTF8ToUnicode(source, target);
  const ConversionKind kind = from == kAnsiCharSet ? kWindowsToUnicode : kMacToUnicode;
  return Measured(this, kind, source.size(),
                  [&] { return fData->Table(from).ToUnicode(source, target); });
}

Conversion VIntlMgr::FromUnicode(CharSet to, std::u16string_view source,
                                 std::span<char> target) const {
  if (to == kUtf8CharSet) return ConvertUnicodeToUTF8(source, target);
  const ConversionKind kind = to == kAnsiCharSet ? kUnicodeToWindows : kUnicodeToMac;
  return Measured(this, kind, source.size(),
                  [&] { return fData->Table(to).FromUnicode(source, target); });
}

Conversion VIntlMgr::MacToAnsi(std::string_view source, std::span<char> target) const {
  return BetweenSets(kMacCharSet, source, kAnsiCharSet, target);
}

Conversion VIntlMgr::AnsiToMac(std::string_view source, std::span<char> target) const {
  return BetweenSets(kAnsiCharSet, source, kMacCharSet, target);
}

Conversion VIntlMgr::BetweenSets(CharSet from, std::string_view source, CharSet to,
                                 std::span<char> target) const {
  const bool hasLettersOfOthers = fScript != DialectToScript(fDialect).value_or(kScriptRoman);
  if (Contains(kDialectsOfMaps, fDialect) || hasLettersOfOthers)
    return MapBytes(source, target, from == kMacCharSet ? kMacToAnsi : kAnsiToMac);
  if (Contains(kDialectsOfOneSet, fDialect)) {
    const size_t count = source.copy(target.data(), target.size());
    return {count, count, count == source.size()};
  }
  const std::string_view part = source.substr(0, target.size());
  std::u16string wide(part.size(), 0);
  wide.resize(ToUnicode(from, part, wide).written);
  const Conversion result = FromUnicode(to, wide, target);
  return {part.size(), result.written, result.done && part.size() == source.size()};
}

UniChar VIntlMgr::CharToUnicode(uint8_t macByte) const {
  const char byte = static_cast<char>(macByte);
  UniChar character = 0;
  ToUnicode(kMacCharSet, {&byte, 1}, {&character, 1});
  return character;
}

void VIntlMgr::ToUpperChars(std::span<UniChar> text) const {
  for (UniChar& character : text) character = fUpper.NumberOf(character);
}

void VIntlMgr::ToLowerChars(std::span<UniChar> text) const {
  for (UniChar& character : text) character = fLower.NumberOf(character);
}

bool VIntlMgr::IsBreakChar(UniChar character) const { return fBreaks.Contains(character); }

void VIntlMgr::TrimToCharBoundary(PBuffer text, int32_t maxLength) const {
  if (maxLength < 0 || text.Length() < maxLength) return;
  const std::string_view whole = PView(text);
  const bool splits =
      maxLength > 0 && CharacterByteType(whole.data(), maxLength - 1, fScript) == kFirstByte;
  text.Assign(whole.substr(0, static_cast<size_t>(maxLength - splits)));
}

}  // namespace zv
