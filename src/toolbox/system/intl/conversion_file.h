// Files with the code pages of a family of languages, as they are stored: 'UCVT'.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/text_encodings.h"

namespace zv {

// One code page. Codes of two bytes have the first one in the high half.
struct ConversionTables {
  explicit ConversionTables(int16_t width = 1, TextEncoding encoding = 0);

  // In both directions, or from Unicode alone.
  void Store(UniChar character, uint16_t code, bool bothWays);
  void Remove(UniChar character, uint16_t code);

  int16_t bytesPerCharacter;        // 1, or up to 2
  TextEncoding encoding;            // of the system, from which they were made
  std::vector<UniChar> characters;  // by code; 0: none. The last codes of two bytes have no place
  std::vector<uint16_t> codes;      // by character; 0: none
  std::array<bool, 256> isLead{}, isTrail{};  // whether a byte begins or ends a code of two
};

struct ConversionFile {
  int32_t family = 0;
  ConversionTables mac, windows;
};

int32_t FamilyOfConversionFile(std::string_view file);  // -1: it is none
// None: a table isn't wholly there, or isn't what it should be.
std::optional<ConversionFile> ReadConversionFile(std::string_view file);
std::string WriteConversionFile(const ConversionFile& file);

// The same tables in resources of their own.
struct TableTags {
  uint32_t toUnicode, fromUnicode;
};
constexpr TableTags kMacTables{"macu"_4, "umac"_4}, kWindowsTables{"winu"_4, "uwin"_4};
std::optional<ConversionTables> ReadConversionTables(std::string_view toUnicode,
                                                     std::string_view fromUnicode, TableTags tags);

}  // namespace zv
