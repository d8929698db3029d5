#pragma once

// Character encodings by number, and strict conversion between them and UTF-16.
//
// Strict: a character without a code stops the conversion with an error, the output ending before
// it. Nothing is replaced by "?" or by a look-alike; whoever wants that does it on top of this.

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/base/types.h"

namespace zv {

// The numbers stand in resources, documents and language commands.
// Below 0x100 they are the script codes of script_manager.h and their variants.
using TextEncoding = uint32_t;

enum : TextEncoding {
  kTextEncodingMacRoman = 0,
  kTextEncodingMacJapanese = 1,
  kTextEncodingMacChineseTrad = 2,
  kTextEncodingMacKorean = 3,
  kTextEncodingMacArabic = 4,
  kTextEncodingMacHebrew = 5,
  kTextEncodingMacGreek = 6,
  kTextEncodingMacCyrillic = 7,
  kTextEncodingMacThai = 21,
  kTextEncodingMacChineseSimp = 25,
  kTextEncodingMacCentralEurRoman = 29,
  kTextEncodingMacVietnamese = 30,
  kTextEncodingMacSymbol = 33,
  kTextEncodingMacDingbats = 34,
  kTextEncodingMacTurkish = 35,
  kTextEncodingMacCroatian = 36,
  kTextEncodingMacIcelandic = 37,
  kTextEncodingMacRomanian = 38,
  kTextEncodingMacFarsi = 140,
  kTextEncodingMacUkrainian = 152,
  kTextEncodingUTF16 = 0x0100,  // native byte order, without a mark
  kTextEncodingUTF8 = 0x08000100,
  kTextEncodingComposedUTF16 = 0x01000100,  // as a target only: canonical composition
  kTextEncodingISOLatin1 = 0x0201,          // up to 0x0210: ISO 8859-16
  kTextEncodingDOSLatinUS = 0x0400,
  kTextEncodingWindowsLatin1 = 0x0500,
  kTextEncodingASCII = 0x0600,
  kTextEncodingShiftJIS = 0x0A01,
};

enum TextConversionError : OSStatus {
  kTextEncodingUnknown = -1,
  kTextUnmappable = -2,        // a character has no code, or a code no character
  kTextPartialCharacter = -3,  // the source ends inside a character, which stays unconsumed
  kTextOutputFull = -4,        // stopped between characters
};

// The encoding of all 8-bit text that names no other: the system script's.
TextEncoding CFStringGetSystemEncoding();
TextEncoding GetApplicationTextEncoding();

// The characters of a length-prefixed string.
inline std::string_view TextOf(ConstStr255Param text) {
  return {reinterpret_cast<const char*>(text) + 1, text[0]};
}

// Whole texts. False when a character can't be converted; `out` then holds what stands before it.
bool TextToUnicode(std::string_view text, TextEncoding encoding, std::u16string& out);
bool TextFromUnicode(std::u16string_view text, TextEncoding encoding, std::string& out);
std::u16string ComposeUnicode(std::u16string_view text);  // canonical composition (NFC)

// The 256 characters of a one-byte encoding, 0xFFFF where a byte has none; null for all others.
const UniChar* CharactersOfBytes(TextEncoding encoding);

// Whether a byte begins a two-byte character.
bool IsLeadByte(uint8_t byte, TextEncoding encoding);

// "Western (Mac OS Roman)"; empty when unknown.
std::u16string GetTextEncodingName(TextEncoding encoding);

// Languages are the numbers that old documents hold: English 0, French 1 ...
constexpr int16_t kLanguageUnknown = -128;

// The Mac encoding of a script, in the variant of a language that has one.
OSStatus UpgradeScriptInfoToTextEncoding(int16_t script, int16_t language, TextEncoding& encoding);

// `language` is kLanguageUnknown for an encoding that serves several.
OSStatus RevertTextEncodingToScriptInfo(TextEncoding encoding, int16_t& script, int16_t& language);

// The user's locale after $LANG, such as "fr_CA"; "en_US" when it names none.
std::string SystemLocale();

// For a name such as "fr", "fr_CA.UTF-8" or "zh-Hant".
OSStatus LocaleStringToLangAndRegionCodes(const char* locale, int16_t& language);

}  // namespace zv
