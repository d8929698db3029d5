/*
 * Reads and writes files with the conversion tables of a Mac and a Windows code page. A file
 * begins with a header that gives the places of four tables, each of which has a header of its
 * own, and numbers are big-endian. ReadConversionFile cuts the file at those places and lets
 * ReadConversionTables check and fill one ConversionTables for each page. WriteConversionFile lays
 * out the same parts, with padding that reading ignores. Store and Remove change single entries in
 * memory, where 0 means no entry.
 */
#include "toolbox/system/intl/conversion_file.h"

#include <algorithm>

#include "platform/base/bytes.h"

namespace zv {
namespace {

// Read and written as raw bytes, so the order and size of the fields are the file format: three
// numbers, four places and four unused, 11 * 4 = 44 bytes.
struct FileHeader {
  beu32 magic;
  be32 reserved;
  be32 family;
  beu32 macToUnicode, unicodeToMac, winToUnicode, unicodeToWin;  // places in the file
  be32 unused[4];
};
static_assert(sizeof(FileHeader) == 44);
constexpr uint32_t kMagic = "UCVT"_4;

struct TableHeader {
  beu32 tag;
  uint8_t ones[2];
  be16 encoding;
  be16 bytesPerCharacter;
  be16 entries;  // modulo 65536; for people
};
static_assert(sizeof(TableHeader) == 12);

constexpr size_t kBytes = 256, kCharacters = 65536;
// A number of entries, so the highest code that a table for pairs can hold is 0xFF80.
constexpr size_t kCodesOfPairs = 0xFF81;
constexpr size_t kPaddingToUnicode = 2, kPaddingOfBytes = 3, kPaddingOfPairs = 2;

// Returns a reader that stands behind the table's header. A wrong tag or width marks the reader as
// failed instead of stopping here, so ReadConversionTables needs to ask only once, at its end.
ByteReader BodyOf(std::string_view table, uint32_t tag, ConversionTables& tables) {
  ByteReader reader(table);
  const auto header = reader.Get<TableHeader>();
  if (header.tag != tag || header.bytesPerCharacter != tables.bytesPerCharacter) reader.Fail();
  tables.encoding = static_cast<uint16_t>(header.encoding);
  return reader;
}

template <class Entries>
void PutHeader(ByteWriter& file, uint32_t tag, const ConversionTables& tables,
               const Entries& entries) {
  const auto used = std::ranges::count_if(entries, [](auto entry) { return entry != 0; });
  file.Put(TableHeader{.tag = beu32(tag),
                       .ones = {1, 1},
                       .encoding = be16(static_cast<int16_t>(tables.encoding)),
                       .bytesPerCharacter = be16(tables.bytesPerCharacter),
                       .entries = be16(static_cast<int16_t>(used))});
}

void PutToUnicode(ByteWriter& file, uint32_t tag, const ConversionTables& tables) {
  PutHeader(file, tag, tables, tables.characters);
  // Tables for pairs have 512 bytes of flags in front of the characters, first for lead bytes,
  // then for trail bytes. ReadConversionTables expects this order.
  if (tables.bytesPerCharacter == 2) {
    for (const bool flag : tables.isLead) file.U8(flag);
    for (const bool flag : tables.isTrail) file.U8(flag);
  }
  for (const UniChar character : tables.characters) file.U16(character);
  if (tables.bytesPerCharacter == 1) file.Zeros(kPaddingToUnicode);
}

void PutFromUnicode(ByteWriter& file, uint32_t tag, const ConversionTables& tables) {
  PutHeader(file, tag, tables, tables.codes);
  for (const uint16_t code : tables.codes) {
    if (tables.bytesPerCharacter == 2) {
      file.U16(code);
    } else {
      file.U8(static_cast<uint8_t>(code));
    }
  }
  file.Zeros(tables.bytesPerCharacter == 2 ? kPaddingOfPairs : kPaddingOfBytes);
}

}  // namespace

ConversionTables::ConversionTables(int16_t width, TextEncoding from)
    : bytesPerCharacter(width),
      encoding(from),
      characters(width == 2 ? kCodesOfPairs : kBytes),
      codes(kCharacters) {}

// Without `bothWays` the character gets a code, but the code keeps its earlier meaning, so several
// characters can share one code.
void ConversionTables::Store(UniChar character, uint16_t code, bool bothWays) {
  codes[character] = code;
  // 0x8140 marks 0x81 as a lead byte and 0x40 as a trail byte.
  if (code >= kBytes) isLead[code >> 8] = isTrail[code & 0xFF] = true;
  // Codes past the end of the table, such as 0xFF81 for pairs, are stored one way only.
  if (bothWays && code < characters.size()) characters[code] = character;
}

// Each direction is cleared only if it still holds this very pair, so another character that
// shares the code keeps it. The flags for lead and trail bytes stay, as other pairs may use the
// same bytes.
void ConversionTables::Remove(UniChar character, uint16_t code) {
  if (codes[character] == code) codes[character] = 0;
  if (code < characters.size() && characters[code] == character) characters[code] = 0;
}

std::optional<ConversionTables> ReadConversionTables(std::string_view toUnicode,
                                                     std::string_view fromUnicode, TableTags tags) {
  // The width must be known first, because the constructor sizes the tables by it. BodyOf then
  // demands the same width of both headers.
  const int16_t width = ByteReader(fromUnicode).Get<TableHeader>().bytesPerCharacter;
  if (width != 1 && width != 2) return std::nullopt;
  ConversionTables tables(width);

  ByteReader characters = BodyOf(toUnicode, tags.toUnicode, tables);
  if (width == 2) {
    for (bool& flag : tables.isLead) flag = characters.U8() == 1;
    for (bool& flag : tables.isTrail) flag = characters.U8() == 1;
  }
  for (UniChar& character : tables.characters) character = characters.U16();

  ByteReader codes = BodyOf(fromUnicode, tags.fromUnicode, tables);
  for (uint16_t& code : tables.codes) code = width == 2 ? codes.U16() : codes.U8();
  // The loops above run to their full length even on short input. Whether the data sufficed and
  // the headers matched is decided here.
  return characters.Ok() && codes.Ok() ? std::optional(std::move(tables)) : std::nullopt;
}

int32_t FamilyOfConversionFile(std::string_view file) {
  ByteReader reader(file);
  const auto header = reader.Get<FileHeader>();
  // -1 means that this is no conversion file. The magic is tested here and not in
  // ReadConversionFile.
  return reader.Ok() && header.magic == kMagic ? int32_t{header.family} : -1;
}

std::optional<ConversionFile> ReadConversionFile(std::string_view file) {
  const auto header = ByteReader(file).Get<FileHeader>();
  const auto tableAt = [&](uint32_t place) {
    // substr throws when it begins beyond the end, so a place of 5000 in a file of 100 bytes is
    // cut to 100. The table is then empty, and reading it fails.
    return file.substr(std::min<size_t>(place, file.size()));
  };
  auto mac =
      ReadConversionTables(tableAt(header.macToUnicode), tableAt(header.unicodeToMac), kMacTables);
  auto windows = ReadConversionTables(tableAt(header.winToUnicode), tableAt(header.unicodeToWin),
                                      kWindowsTables);
  // Both pages must have the same width: VIntlConverterData asks the Mac page alone for the bytes
  // of a character.
  if (!mac || !windows || mac->bytesPerCharacter != windows->bytesPerCharacter) return std::nullopt;
  return ConversionFile{header.family, std::move(*mac), std::move(*windows)};
}

std::string WriteConversionFile(const ConversionFile& file) {
  ByteWriter tables;
  FileHeader header{};
  header.magic = kMagic;
  header.family = file.family;
  // Gives the place of the next table, so it must be called just before each one is written. With
  // single bytes the first is at 44 and takes 12 + 512 + 2 = 526 bytes, which puts the second at
  // 570.
  const auto place = [&] {
    return beu32(static_cast<uint32_t>(sizeof(FileHeader) + tables.Size()));
  };
  header.macToUnicode = place();
  PutToUnicode(tables, kMacTables.toUnicode, file.mac);
  header.unicodeToMac = place();
  PutFromUnicode(tables, kMacTables.fromUnicode, file.mac);
  header.winToUnicode = place();
  PutToUnicode(tables, kWindowsTables.toUnicode, file.windows);
  header.unicodeToWin = place();
  PutFromUnicode(tables, kWindowsTables.fromUnicode, file.windows);

  // The header goes in front but is complete only now, which is why the tables were collected
  // separately.
  ByteWriter whole;
  whole.Put(header);
  whole.Bytes(tables.View());
  return std::string(whole.View());
}

}  // namespace zv
