#include "toolbox/system/intl/table_builder.h"

#include <cstdio>

#include "platform/files/script_manager.h"
#include "toolbox/system/intl/dialects.h"

namespace zv {
namespace {

constexpr UniChar kEuro = 0x20AC, kApple = 0xF8FF, kSquared = 0x00B2, kRoot = 0x221A, kHalf = 0xBD,
                  kYen = 0xA5;

// Encodings may also be named as Windows numbers them. Those have corrections of their own.
enum WindowsNumber : TextEncoding { kMacRomanOnWindows = 10000, kJapaneseOnWindows = 932 };
struct NumberedEncoding {
  TextEncoding number, encoding;
  uint8_t euro;  // 0: it has none
};
constexpr NumberedEncoding kNumbered[] = {
    {kMacRomanOnWindows, kTextEncodingMacRoman, 0xDB}, {10006, kTextEncodingMacGreek, 0x9C},
    {10007, kTextEncodingMacCyrillic, 0xFF},           {10010, kTextEncodingMacRomanian, 0xDB},
    {10017, kTextEncodingMacUkrainian, 0xFF},          {10079, kTextEncodingMacIcelandic, 0xDB},
    {10082, kTextEncodingMacCroatian, 0xDB},           {kJapaneseOnWindows, 0x0420, 0},
};

// A character's code, and whether the code stands for it.
struct Mapping {
  std::optional<uint16_t> code;
  bool bothWays = false;

  bool Is(uint16_t other) const { return code == other; }
};

class TableBuilder {
 public:
  TableBuilder(const TableRequest& request, TextEncoding number, std::string& log)
      : fRequest(request), fNumber(number), fEncoding(number), fLog(log) {
    for (const NumberedEncoding& row : kNumbered) {
      if (row.number != number) continue;
      fEncoding = row.encoding;
      fEuro = row.euro;
    }
  }

  Mapping MappingOf(UniChar character) {
    if (character == kEuro && fRequest.fixEuro)
      return {fRequest.forMac ? uint16_t{0xDB} : uint16_t{0x80}, false};
    Mapping mapping = SystemMappingOf(character);
    if (fRequest.forMac) CorrectForMac(character, mapping);
    if (fNumber == kJapaneseOnWindows && character == kYen) mapping = {0x818F, true};
    return mapping;
  }

 private:
  Mapping SystemMappingOf(UniChar character) {
    std::string bytes;
    if (!TextFromUnicode({&character, 1}, fEncoding, bytes) || bytes.empty() || bytes.size() > 2)
      return {};
    uint16_t code = 0;
    for (const char byte : bytes)
      code = static_cast<uint16_t>(code << 8 | static_cast<uint8_t>(byte));

    std::u16string back;
    TextToUnicode(bytes, fEncoding, back);
    if (back == std::u16string_view(&character, 1)) return {code, true};
    if (back.empty() || back[0] == 0) return {code, false};
    char line[60];
    std::snprintf(line, sizeof line, "no reversible : 0x%04X -> 0x%04X -> 0x%04X\r\n", character,
                  code, back[0]);
    fLog += line;
    return fRequest.dropIrreversible ? Mapping{} : Mapping{code, false};
  }

  void CorrectForMac(UniChar character, Mapping& mapping) {
    if (fEuro && mapping.Is(fEuro) && character != kEuro) {
      fLog += "pb euro\r\n";
      mapping.bothWays = false;
    }
    if (character == kApple && mapping.Is(0xF0)) mapping.bothWays = true;
    if (fNumber == kMacRomanOnWindows) CorrectRoman(character, mapping);
    if (fEuro && character == kEuro) mapping = {fEuro, true};
  }

  // Two signs that Windows lacks give their places to signs that it has.
  void CorrectRoman(UniChar character, Mapping& mapping) {
    constexpr uint16_t kRootCode = 0xC3, kFractionCode = 0xDA;
    if (character == kSquared) {
      fLog += "found exposant 2\r\n";
      mapping = {kRootCode, true};
    } else if (character == kRoot) {
      fLog += "found 0x221a 2\r\n";
      mapping = {kRootCode, false};
    } else if (mapping.Is(kRootCode)) {
      fLog += "pb exposant 2\r\n";
      mapping = {};
    }
    if (character == kHalf) {
      mapping = {kFractionCode, true};
    } else if (mapping.Is(kFractionCode)) {
      mapping.bothWays = false;
    }
  }

  const TableRequest& fRequest;
  TextEncoding fNumber, fEncoding;
  uint8_t fEuro = 0;
  std::string& fLog;
};

bool HasPairs(int32_t dialect) {
  const int16_t script = DialectToScript(dialect).value_or(kScriptRoman);
  return script == kScriptJapanese || script == kScriptChineseTrad || script == kScriptKorean ||
         script == kScriptChineseSimp;
}

}  // namespace

std::optional<ConversionTables> BuildConversionTables(const TableRequest& request,
                                                      std::string& log) {
  const CodePageFamily* family = GetFamilyInfo(request.dialect);
  if (!family) return std::nullopt;
  log += request.forMac ? "MAC \r\n" : "WIN \r\n";
  const TextEncoding own = request.forMac ? family->mac : family->windows;
  const TextEncoding encoding = request.encoding != 0 ? request.encoding : own;

  ConversionTables tables(HasPairs(request.dialect) ? 2 : 1, encoding);
  TableBuilder builder(request, encoding, log);
  for (uint32_t character = 0; character <= 0xFFFF; ++character) {
    const Mapping mapping = builder.MappingOf(static_cast<UniChar>(character));
    const bool fits = mapping.code && (tables.bytesPerCharacter == 2 || *mapping.code <= 0xFF);
    if (fits) tables.Store(static_cast<UniChar>(character), *mapping.code, mapping.bothWays);
  }
  return tables;
}

}  // namespace zv
