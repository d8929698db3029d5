// Tables between 8-bit encodings and Unicode, and of letters' other case, computed from what the
// platform itself knows.

#include <algorithm>
#include <array>
#include <map>
#include <optional>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/text_encodings.h"
#include "platform/files/text_utils.h"
#include "tools/rescomp/bodies.h"

namespace zv {
namespace {

constexpr UniChar kNoCharacter = 0xFFFF;

struct CodePageTable {
  int bytesPerCharacter = 1;
  std::map<uint16_t, UniChar> characters;  // by code: the first byte in the high half
};

void AddCode(CodePageTable& table, TextEncoding encoding, uint8_t first, uint8_t second) {
  const char bytes[] = {char(first), char(second)};
  std::u16string character;
  if (TextToUnicode({bytes, second ? 2u : 1u}, encoding, character) && character.size() == 1)
    table.characters[uint16_t(first << 8 | second)] = character[0];
}

CodePageTable TakeCodePage(Source& source) {
  const auto encoding = TextEncoding(source.TakeInteger(0, UINT32_MAX));
  CodePageTable table;
  for (int first = 0; first < 256; ++first) {
    if (!IsLeadByte(uint8_t(first), encoding)) {
      AddCode(table, encoding, uint8_t(first), 0);
      continue;
    }
    table.bytesPerCharacter = 2;
    for (int second = 1; second < 256; ++second)
      AddCode(table, encoding, uint8_t(first), uint8_t(second));
  }
  if (table.characters.empty() || encoding == kTextEncodingUTF8)
    source.Fail("no 8-bit encoding has this number");
  return table;
}

std::string ToUnicodeTable(const CodePageTable& table) {
  ByteWriter data;
  data.U16(uint16_t(table.bytesPerCharacter));
  if (table.bytesPerCharacter == 2) {
    data.U16(uint16_t(table.characters.size()));
    for (const auto& [code, character] : table.characters) {
      data.U16(character);
      data.U16(code);
    }
    return std::string(data.View());
  }
  for (int byte = 0; byte < 256; ++byte) {
    const auto found = table.characters.find(uint16_t(byte << 8));
    data.U16(found == table.characters.end() ? kNoCharacter : found->second);
  }
  return std::string(data.View());
}

// A count, then ranges: first and last character, and a number for each from the first to the last.
// Ranges with less than `gap` characters between them become one, filled up.
std::string RangesOf(const std::map<UniChar, uint16_t>& numbers, int gap,
                     uint16_t (*filling)(UniChar)) {
  ByteWriter data;
  data.U16(0);
  uint16_t ranges = 0;
  size_t lastAt = 0;
  int last = INT16_MIN;
  for (const auto& [character, number] : numbers) {
    if (character - last > gap + 1) {
      ++ranges;
      data.U16(character);
      lastAt = data.Size();
      data.U16(0);
      last = character - 1;
    }
    while (++last < character) data.U16(filling(UniChar(last)));
    data.SetU16(lastAt, character);
    data.U16(number);
  }
  data.SetU16(0, ranges);
  return std::string(data.View());
}

std::string FromUnicodeTable(const CodePageTable& table) {
  std::map<UniChar, uint16_t> codes;
  for (const auto& [code, character] : table.characters) codes.emplace(character, code);
  ByteWriter data;
  data.U16(uint16_t(table.bytesPerCharacter));
  data.Bytes(RangesOf(codes, 0, [](UniChar) { return uint16_t{0}; }));
  return std::string(data.View());
}

}  // namespace

void CompileCodePage(Source& source, const Entry& entry, Collection& collection) {
  const CodePageTable table = TakeCodePage(source);
  switch (entry.type) {
    case "macu"_4:
    case "winu"_4: return entry.AddTo(collection, ToUnicodeTable(table));
    case "umac"_4:
    case "uwin"_4: return entry.AddTo(collection, FromUnicodeTable(table));
    default: throw SourceError(entry.place, "a resource of this type holds no code page");
  }
}

// 256 bytes: what each byte of the first encoding is in the second. Those that it lacks take the
// bytes that are left over, so that the map back restores every text.
void CompileByteMap(Source& source, const Entry& entry, Collection& collection) {
  const CodePageTable from = TakeCodePage(source), to = TakeCodePage(source);
  std::array<std::optional<uint8_t>, 256> map;
  std::array<bool, 256> isTaken{};
  for (const auto& [code, character] : from.characters)
    for (const auto& [other, same] : to.characters)
      if (character == same && code % 256 == 0 && other % 256 == 0 && !isTaken[other >> 8]) {
        map[code >> 8] = uint8_t(other >> 8);
        isTaken[other >> 8] = true;
        break;
      }
  std::string bytes;
  size_t left = 0;
  for (const std::optional<uint8_t>& byte : map) {
    while (!byte && isTaken[left]) ++left;
    bytes += char(byte ? *byte : left++);
  }
  entry.AddTo(collection, bytes);
}

void CompileLetterCases(Source& source, const Entry& entry, Collection& collection) {
  constexpr struct {
    std::string_view word;
    UniChar (*change)(UniChar);
  } kChanges[] = {{"upper", UpperCharacter},
                  {"lower", LowerCharacter},
                  {"plainupper", PlainUpperCharacter},
                  {"plainlower", PlainLowerCharacter}};
  for (const auto& [word, change] : kChanges) {
    if (!source.TakeIf(word)) continue;
    std::map<UniChar, uint16_t> changed;
    for (int character = 0; character < kNoCharacter; ++character)
      if (const UniChar other = change(UniChar(character)); other != character)
        changed[UniChar(character)] = other;
    // Few ranges: whoever reads the table goes through all of them.
    constexpr int kGap = 32;
    return entry.AddTo(collection, RangesOf(changed, kGap, [](UniChar c) { return uint16_t{c}; }));
  }
  source.Fail("expected upper, lower, plainupper or plainlower");
}

}  // namespace zv
