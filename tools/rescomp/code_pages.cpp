// Tables between one-byte encodings and Unicode, computed from the platform's own encodings.

#include "platform/text_encodings.h"

#include "platform/bytes.h"
#include "tools/rescomp/bodies.h"

namespace zv {
namespace {

constexpr UniChar kNoCharacter = 0xFFFF;
constexpr uint16_t kBytesPerCharacter = 1;

const UniChar* TakeEncoding(Source& source) {
  const UniChar* characters = CharactersOfBytes(TextEncoding(source.TakeInteger(0, UINT32_MAX)));
  if (!characters) source.Fail("no one-byte encoding has this number");
  return characters;
}

std::string ToUnicodeTable(const UniChar* characters) {
  ByteWriter data;
  data.U16(kBytesPerCharacter);
  for (int byte = 0; byte < 256; ++byte) data.U16(characters[byte]);
  return std::string(data.View());
}

// Ranges of neighbouring characters: first, last, then the byte of each in a slot of two.
std::string FromUnicodeTable(const UniChar* characters) {
  std::map<UniChar, uint8_t> byteOf;
  for (int byte = 0; byte < 256; ++byte)
    if (characters[byte] != kNoCharacter) byteOf.emplace(characters[byte], uint8_t(byte));
  ByteWriter data;
  data.U16(kBytesPerCharacter);
  data.U16(0);
  uint16_t ranges = 0;
  size_t lastAt = 0;
  int last = -2;
  for (const auto& [character, byte] : byteOf) {
    if (character != last + 1) {
      ++ranges;
      data.U16(character);
      lastAt = data.Size();
      data.U16(0);
    }
    last = character;
    data.SetU16(lastAt, character);
    data.U8(byte);
    data.U8(0);
  }
  data.SetU16(2, ranges);
  return std::string(data.View());
}

}  // namespace

void CompileCodePage(Source& source, const Entry& entry, Collection& collection) {
  const UniChar* characters = TakeEncoding(source);
  switch (entry.type) {
    case "macu"_4:
    case "winu"_4: return entry.AddTo(collection, ToUnicodeTable(characters));
    case "umac"_4:
    case "uwin"_4: return entry.AddTo(collection, FromUnicodeTable(characters));
    default: throw SourceError(entry.place, "a resource of this type holds no code page");
  }
}

// 256 bytes: what each byte of the first encoding is in the second, "?" for what it lacks.
void CompileByteMap(Source& source, const Entry& entry, Collection& collection) {
  const UniChar* from = TakeEncoding(source);
  const UniChar* to = TakeEncoding(source);
  std::string map(256, '?');
  for (int byte = 0; byte < 256; ++byte)
    for (int code = 255; code >= 0; --code)
      if (from[byte] == to[code] && from[byte] != kNoCharacter) map[size_t(byte)] = char(code);
  entry.AddTo(collection, map);
}

}  // namespace zv
