/*
 * Converts text between the bytes of a code page and UTF-16 with two lookup tables, one by code
 * and one by character. They are filled from the tables of a conversion file or from two
 * resources. The size of the table by code tells the kind of page: 256 entries for single bytes,
 * 65536 where characters may take two, and ToUnicode chooses its loop by that. Both directions
 * report how much they read and wrote and whether the source is used up, so a caller with a small
 * target can go on from there.
 */
#include "toolbox/system/intl/code_page_table.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "platform/base/plain_letters.h"
#include "toolbox/system/intl/range_table.h"

namespace zv {
namespace {

constexpr UniChar kReplacement = 0xFFFD;
constexpr UniChar kLeftOut = 0xFFFF;  // in pages of two bytes; in others it is the character
constexpr UniChar kLineSeparator = 0x2028, kParagraphSeparator = 0x2029;
constexpr UniChar kEndOfAscii = 0x80;

// Resources keep a code in its two bytes, the second 0 where there is only one.
constexpr uint16_t CodeOfBytes(uint16_t bytes) {
  // 0x8100 becomes 0x81, while 0x8140 stays as it is.
  return (bytes & 0xFF) != 0 ? bytes : static_cast<uint16_t>(bytes >> 8);
}

}  // namespace

// Other characters get "?", which FromUnicode treats as missing, so even this page writes the
// nearest plain letters.
CodePageTable::CodePageTable() : fCharacters(kBytes, kReplacement), fCodes(kCodes, '?') {
  for (uint8_t code = 0; code < kEndOfAscii; ++code) fCharacters[code] = fCodes[code] = code;
}

CodePageTable::CodePageTable(const ConversionTables& stored)
    : fCharacters(stored.characters), fCodes(stored.codes), fIsLead(stored.isLead) {
  if (stored.bytesPerCharacter == 2) {
    // The stored table for pairs is shorter than 65536 entries. Any two bytes must be a valid
    // index, and the new entries, 0 at first, are filled in below.
    fCharacters.resize(kCodes);
    // Some files have a yen sign in the place of the backslash.
    for (uint8_t code = 0; code < kEndOfAscii; ++code) fCharacters[code] = fCodes[code] = code;
  }
  // Elsewhere 0 means that the page lacks the entry, but the first belongs to the NUL character
  // and keeps its 0.
  std::replace(fCharacters.begin() + 1, fCharacters.end(), UniChar{0}, kReplacement);
  std::replace(fCodes.begin() + 1, fCodes.end(), uint16_t{0}, uint16_t{'?'});
}

CodePageTable CodePageTable::FromResources(std::string_view toUnicode,
                                           std::string_view fromUnicode) {
  CodePageTable table;
  table.TakeCharacters(toUnicode);
  table.TakeCodes(fromUnicode);
  return table;
}

void CodePageTable::TakeCharacters(std::string_view stored) {
  ByteReader reader(stored);
  // A first number of 1 marks a page of single bytes. Its ASCII half is skipped, since the
  // constructor has set it, and bytes beyond the end of a short resource keep U+FFFD.
  if (reader.S16() == 1) {
    reader.Skip(2 * kEndOfAscii);
    for (size_t byte = kEndOfAscii; byte < kBytes && reader.Left() >= 2; ++byte)
      fCharacters[byte] = reader.U16();
    return;
  }
  fCharacters.assign(kCodes, kLeftOut);
  for (UniChar code = 0; code < kEndOfAscii; ++code) fCharacters[code] = code;
  // A count comes first, then four bytes for each entry: the character and its code. The test of
  // what is left ends the loop early when the count promises more than there is.
  for (uint16_t left = reader.U16(); left > 0 && reader.Left() >= 4; --left) {
    const UniChar character = reader.U16();
    const uint16_t code = CodeOfBytes(reader.U16());
    // Codes below 0x80 are ignored, so ASCII can't be overwritten. A code such as 0x8140 also
    // marks 0x81 as a lead byte.
    if (code >= kEndOfAscii) fCharacters[code] = character;
    if (code >= kBytes) fIsLead[code >> 8] = true;
  }
}

void CodePageTable::TakeCodes(std::string_view stored) {
  // From here 0 stands for a missing character where the constructor had put "?". FromUnicode
  // takes either as missing.
  std::fill(fCodes.begin() + kEndOfAscii, fCodes.end(), 0);
  ByteReader reader(stored);
  reader.Skip(2);
  RangeTable(reader, true).ForEach([&](UniChar character, uint16_t bytes) {
    if (character >= kEndOfAscii) fCodes[character] = CodeOfBytes(bytes);
  });
}

// A code above 0xFF is written as two bytes, high one first, so 0x0D0A gives a return and a line
// feed.
void CodePageTable::SetLineEnd(uint16_t code) {
  fCodes[kLineSeparator] = fCodes[kParagraphSeparator] = code;
}

Conversion CodePageTable::ToUnicode(std::string_view source, std::span<UniChar> target) const {
  if (BytesPerChar() == 2) return PairsToUnicode(source, target);
  const size_t count = std::min(source.size(), target.size());
  for (size_t i = 0; i < count; ++i) target[i] = fCharacters[static_cast<uint8_t>(source[i])];
  return {count, count, count == source.size()};
}

// The last byte of the source is a character of its own, whatever it could begin.
Conversion CodePageTable::PairsToUnicode(std::string_view source, std::span<UniChar> target) const {
  Conversion result;
  auto& [used, written, done] = result;
  while (used < source.size()) {
    // Tested before a byte is taken, so `used` stays at the start of a character that has no room.
    if (written == target.size()) return result;
    const uint8_t first = static_cast<uint8_t>(source[used++]);
    UniChar character = fCharacters[first];
    // For 0x81 0x40 the entry 0x8140 is tried. If it is left out, the first byte is converted
    // alone and the second is read next by itself. A pair that a conversion file lacks holds
    // U+FFFD instead and takes both bytes.
    if (fIsLead[first] && used < source.size()) {
      const size_t pair = size_t{first} << 8 | static_cast<uint8_t>(source[used]);
      if (fCharacters[pair] != kLeftOut) {
        character = fCharacters[pair];
        ++used;
      }
    }
    if (character != kLeftOut) target[written++] = character;
  }
  done = true;
  return result;
}

// Of what is written in place of a character that the page lacks.
uint16_t CodePageTable::CodeOfMissing(UniChar plain) const {
  return fCodes[plain] == 0 ? uint16_t{'?'} : fCodes[plain];
}

Conversion CodePageTable::FromUnicode(std::u16string_view source, std::span<char> target) const {
  Conversion result;
  auto& [used, written, done] = result;
  for (; used < source.size(); ++used) {
    const UniChar character = source[used];
    const uint16_t code = fCodes[character];
    // A real question mark is below 0x80 and so doesn't count as missing, although its code is the
    // same.
    if (character >= kEndOfAscii && (code == 0 || code == '?')) {
      ByteWriter plain;
      for (const UniChar letter : PlainTextAt(source, used))
        CodeOfMissing(letter) > 0xFF ? plain.U16(CodeOfMissing(letter))
                                     : plain.U8(static_cast<uint8_t>(CodeOfMissing(letter)));
      // The substitute may have several letters. It is put together aside and written whole or not
      // at all.
      if (target.size() - written < plain.Size()) return result;
      written += plain.View().copy(target.data() + written, plain.Size());
      continue;
    }
    // NUL has the code 0 too, but is written as one byte.
    const size_t length = code > 0xFF ? 2 : code != 0 || character == 0 ? 1 : 0;
    if (target.size() - written < length) return result;
    if (length == 2) target[written++] = static_cast<char>(code >> 8);
    if (length > 0) target[written++] = static_cast<char>(code);
  }
  done = true;
  return result;
}

}  // namespace zv
