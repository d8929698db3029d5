/*
 * Converts texts between code pages, UTF-8 and UTF-16, and maps encodings to scripts and languages
 * and locales to languages. TextConverter joins one decoder and one encoder, which meet in a
 * single Unicode character, so that no pair of encodings needs code of its own. TextToUnicode and
 * TextFromUnicode size the output for the worst case, convert in one go through ConvertWhole and
 * cut it to what was written. The script and locale functions search two constant tables, in one
 * of which the order of rows decides; LocaleOf reads the environment at each call.
 */
#include "platform/base/text_encodings.h"

#include <unicode/unorm2.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>

#include "platform/base/code_pages.h"

namespace zv {
namespace {

// Decoders answer the number of bytes that one character took, encoders the number that they wrote;
// both an error instead. Sources hold one byte at least.

struct DecodeOneByte {
  const UniChar* characters;
  int operator()(const uint8_t* source, size_t, char32_t& character) const {
    character = characters[*source];
    return character == kNoCharacter ? kTextUnmappable : 1;
  }
};

// For code pages that mix single bytes with pairs. A pair is looked up by its two bytes as one
// number, the lead byte high: 0x81 0x40 is entry 0x8140. Single bytes use the entries of their own
// value.
struct DecodePairs {
  const CodePage& page;
  int operator()(const uint8_t* source, size_t size, char32_t& character) const {
    const bool pair = page.IsLead(source[0]);
    // A lead byte at the very end isn't wrong, only incomplete, and gets an error of its own.
    if (pair && size < 2) return kTextPartialCharacter;
    character = page.characters[static_cast<size_t>(pair ? source[0] << 8 | source[1] : source[0])];
    return character == kNoCharacter ? kTextUnmappable : pair ? 2 : 1;
  }
};

struct DecodeUTF8 {
  int operator()(const uint8_t* source, size_t size, char32_t& character) const {
    const auto end = static_cast<int32_t>(std::min<size_t>(size, 4));
    int32_t length = 0;
    UChar32 found;
    U8_NEXT(source, length, end, found);
    character = static_cast<char32_t>(found);
    if (found >= 0) return length;
    // Tells a character cut off by the end of the source from a malformed one. E2 82 uses up both
    // bytes and E2 promises two more, so it is partial; in E2 41 reading stops after one byte, so
    // it is unmappable.
    const bool cut = length == end && U8_COUNT_TRAIL_BYTES(source[0]) >= end;
    return cut ? kTextPartialCharacter : kTextUnmappable;
  }
};

struct DecodeUTF16 {
  int operator()(const uint8_t* source, size_t size, char32_t& character) const {
    if (size < 2) return kTextPartialCharacter;
    UniChar unit, next;
    // Copied because the bytes may not be aligned for a UniChar. The order of bytes is the
    // machine's.
    std::memcpy(&unit, source, 2);
    character = unit;
    if (!U16_IS_SURROGATE(unit)) return 2;
    // A second half without a first one before it can't be completed by more bytes.
    if (!U16_IS_LEAD(unit)) return kTextUnmappable;
    if (size < 4) return kTextPartialCharacter;
    std::memcpy(&next, source + 2, 2);
    character = U16_GET_SUPPLEMENTARY(unit, next);
    return U16_IS_TRAIL(next) ? 4 : int{kTextUnmappable};
  }
};

struct EncodeCodePage {
  const uint16_t* codes;
  int operator()(char32_t character, uint8_t* target, size_t room) const {
    const uint16_t code = character > 0xFFFF ? uint16_t{0} : codes[character];
    // 0 in the table means that the page lacks the character, except for the character 0 itself.
    if (!code && character) return kTextUnmappable;
    const int length = code > 0xFF ? 2 : 1;
    // Checked before the first byte is written, so a pair is never left half done.
    if (room < static_cast<size_t>(length)) return kTextOutputFull;
    if (length == 2) *target++ = static_cast<uint8_t>(code >> 8);
    *target = static_cast<uint8_t>(code);
    return length;
  }
};

struct EncodeUTF8 {
  int operator()(char32_t character, uint8_t* target, size_t room) const {
    const size_t length = U8_LENGTH(static_cast<UChar32>(character));
    if (room < length) return kTextOutputFull;
    int32_t end = 0;
    // The macro checks no bounds; the comparison with `room` above has to come first.
    U8_APPEND_UNSAFE(target, end, character);
    return end;
  }
};

struct EncodeUTF16 {
  int operator()(char32_t character, uint8_t* target, size_t room) const {
    const bool pair = character > 0xFFFF;
    if (room < (pair ? 4 : 2)) return kTextOutputFull;
    // Beyond U+FFFF a character becomes two surrogates: U+1F600 is written as D83D DE00.
    const auto first = static_cast<UniChar>(pair ? U16_LEAD(character) : character);
    std::memcpy(target, &first, 2);
    if (!pair) return 2;
    const UniChar second = U16_TRAIL(character);
    std::memcpy(target + 2, &second, 2);
    return 4;
  }
};

// The Mac encodings that a script has for some of its languages, after the script's own.
struct ScriptEncoding {
  TextEncoding encoding;
  int16_t script;
  int16_t language;
};

// The order matters. UpgradeScriptInfoToTextEncoding falls back to the first row of a script, and
// RevertTextEncodingToScriptInfo takes the first row of an encoding, so Croatian gives language
// 18, not 40. The last two rows serve only the latter, as the first row already answers for script
// 0 without a language.
constexpr ScriptEncoding kScriptEncodings[] = {
    {kTextEncodingMacRoman, 0, kLanguageUnknown},
    {kTextEncodingMacJapanese, 1, 11},
    {kTextEncodingMacChineseTrad, 2, 19},
    {kTextEncodingMacKorean, 3, 23},
    {kTextEncodingMacArabic, 4, 12},
    {kTextEncodingMacHebrew, 5, 10},
    {kTextEncodingMacGreek, 6, 14},
    {kTextEncodingMacCyrillic, 7, kLanguageUnknown},
    {kTextEncodingMacThai, 21, 22},
    {kTextEncodingMacChineseSimp, 25, 33},
    {kTextEncodingMacCentralEurRoman, 29, kLanguageUnknown},
    {kTextEncodingMacVietnamese, 30, 80},
    {kTextEncodingMacTurkish, 0, 17},
    {kTextEncodingMacCroatian, 0, 18},
    {kTextEncodingMacCroatian, 0, 40},  // Slovenian
    {kTextEncodingMacIcelandic, 0, 15},
    {kTextEncodingMacIcelandic, 0, 30},  // Faroese
    {kTextEncodingMacRomanian, 0, 37},
    {kTextEncodingMacFarsi, 4, 31},
    {kTextEncodingMacUkrainian, 7, 45},
    {kTextEncodingMacSymbol, 0, kLanguageUnknown},
    {kTextEncodingMacDingbats, 0, kLanguageUnknown},
};

struct LocaleLanguage {
  const char* code;
  int16_t language;
};

// Several codes may share a number, such as "he" and "iw", an older code for the same language.
constexpr LocaleLanguage kLocaleLanguages[] = {
    {"en", 0},  {"fr", 1},   {"de", 2},   {"it", 3},   {"nl", 4},  {"sv", 5},  {"es", 6},
    {"da", 7},  {"pt", 8},   {"no", 9},   {"nb", 9},   {"nn", 9},  {"he", 10}, {"iw", 10},
    {"ja", 11}, {"ar", 12},  {"fi", 13},  {"el", 14},  {"is", 15}, {"tr", 17}, {"hr", 18},
    {"th", 22}, {"ko", 23},  {"lt", 24},  {"pl", 25},  {"hu", 26}, {"lv", 28}, {"fo", 30},
    {"fa", 31}, {"ru", 32},  {"zh", 33},  {"sq", 36},  {"ro", 37}, {"cs", 38}, {"sk", 39},
    {"sl", 40}, {"sr", 42},  {"bg", 44},  {"uk", 45},  {"be", 46}, {"vi", 80}, {"id", 81},
    {"in", 81}, {"eu", 129}, {"ca", 130}, {"af", 141},
};
constexpr int16_t kTraditionalChinese = 19;

}  // namespace

// Holds the code pages of both sides, looked up once. IsPossible has to be asked before Convert,
// which takes an encoding without a page for UTF-16 unless it is UTF-8.
class TextConverter {
 public:
  TextConverter(TextEncoding from, TextEncoding to)
      : fFrom(from), fTo(to), fSourcePage(FindCodePage(from)), fTargetPage(FindCodePage(to)) {}

  bool IsPossible() const {
    const auto isUnicode = [](TextEncoding encoding) {
      return encoding == kTextEncodingUTF16 || encoding == kTextEncodingUTF8;
    };
    return (fSourcePage || isUnicode(fFrom)) && (fTargetPage || isUnicode(fTo));
  }

  // Starts at the given `consumed` and `written` and moves both on. Returns 0 at the end of the
  // source, otherwise the error of the character that stopped it.
  OSStatus Convert(std::string_view source, size_t& consumed, uint8_t* target, size_t targetSize,
                   size_t& written) const {
    // The generic lambdas make a separate loop for each decoder and encoder, so the encodings are
    // chosen once and not for each character.
    const auto convertFrom = [&](const auto& decode) {
      const auto convert = [&](const auto& encode) -> OSStatus {
        const auto* bytes = reinterpret_cast<const uint8_t*>(source.data());
        // Both counts advance only after decoding and encoding have succeeded. At an error they
        // therefore end before the failing character, and the bytes written so far are whole
        // characters.
        for (int taken, given; consumed < source.size(); consumed += taken, written += given) {
          char32_t character;
          taken = decode(bytes + consumed, source.size() - consumed, character);
          if (taken < 0) return taken;
          given = encode(character, target + written, targetSize - written);
          if (given < 0) return given;
        }
        return 0;
      };
      if (fTargetPage) return convert(EncodeCodePage{fTargetPage->codes.data()});
      return fTo == kTextEncodingUTF8 ? convert(EncodeUTF8{}) : convert(EncodeUTF16{});
    };
    // Pages with pairs must be sorted out first, since DecodeOneByte would take a lead byte for a
    // character.
    if (fSourcePage && fSourcePage->hasPairs) return convertFrom(DecodePairs{*fSourcePage});
    if (fSourcePage) return convertFrom(DecodeOneByte{fSourcePage->characters.data()});
    return fFrom == kTextEncodingUTF8 ? convertFrom(DecodeUTF8{}) : convertFrom(DecodeUTF16{});
  }

 private:
  TextEncoding fFrom, fTo;
  const CodePage* fSourcePage;  // null for UTF-8 and UTF-16
  const CodePage* fTargetPage;
};

// The view shares the memory of `text` and must not outlive it.
static std::string_view BytesOf(std::u16string_view text) {
  return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(UniChar)};
}

static bool ConvertWhole(TextEncoding from, TextEncoding to, std::string_view source, void* target,
                         size_t targetSize, size_t& written) {
  const TextConverter converter(from, to);
  size_t consumed = 0;
  return converter.IsPossible() &&
         !converter.Convert(source, consumed, static_cast<uint8_t*>(target), targetSize, written);
}

TextEncoding CFStringGetSystemEncoding() { return kTextEncodingMacRoman; }

TextEncoding GetApplicationTextEncoding() { return CFStringGetSystemEncoding(); }

// On failure `out` holds what was converted before the error.
bool TextToUnicode(std::string_view text, TextEncoding encoding, std::u16string& out) {
  out.resize(text.size());  // no encoding takes fewer bytes than 16-bit units
  size_t written = 0;
  const bool done = ConvertWhole(encoding, kTextEncodingUTF16, text, out.data(),
                                 out.size() * sizeof(UniChar), written);
  out.resize(written / sizeof(UniChar));
  return done;
}

bool TextFromUnicode(std::u16string_view text, TextEncoding encoding, std::string& out) {
  // A unit takes at most 3 bytes, and a surrogate pair takes 4 for its two units. Code pages need
  // 2 at most.
  out.resize(text.size() * 3);  // UTF-8 is the longest
  size_t written = 0;
  const bool done =
      ConvertWhole(kTextEncodingUTF16, encoding, BytesOf(text), out.data(), out.size(), written);
  out.resize(written);
  return done;
}

// Joins letters with the accents that follow them: "e" and U+0301, two units, become the single
// "é".
std::u16string ComposeUnicode(std::u16string_view text) {
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* composer = unorm2_getNFCInstance(&error);
  const auto length = static_cast<int32_t>(text.size());
  std::u16string composed(text.size(), 0);
  for (;;) {
    error = U_ZERO_ERROR;
    const int32_t needed = unorm2_normalize(composer, text.data(), length, composed.data(),
                                            static_cast<int32_t>(composed.size()), &error);
    // A buffer that is too small is no failure: `needed` then holds the full length, and the next
    // round has the room. On any other error the text comes back unchanged.
    if (U_FAILURE(error) && error != U_BUFFER_OVERFLOW_ERROR) return std::u16string(text);
    composed.resize(static_cast<size_t>(needed));
    if (U_SUCCESS(error)) return composed;
  }
}

// Null for encodings with pairs and those without a code page, as a single byte doesn't stand for
// a character there.
const UniChar* CharactersOfBytes(TextEncoding encoding) {
  const CodePage* page = FindCodePage(encoding);
  return page && !page->hasPairs ? page->characters.data() : nullptr;
}

bool IsLeadByte(uint8_t byte, TextEncoding encoding) {
  const CodePage* page = FindCodePage(encoding);
  return page && page->IsLead(byte);
}

OSStatus UpgradeScriptInfoToTextEncoding(int16_t script, int16_t language, TextEncoding& encoding) {
  const ScriptEncoding* found = nullptr;
  for (const ScriptEncoding& candidate : kScriptEncodings) {
    if (candidate.script != script) continue;
    // The first row of the script is the default until a row with the right language replaces it:
    // script 4 with language 31 gives Farsi, with an unlisted language Arabic. For an unknown
    // script `encoding` stays as it was.
    if (!found || candidate.language == language) found = &candidate;
    if (candidate.language == language) break;
  }
  if (!found) return kTextEncodingUnknown;
  encoding = found->encoding;
  return 0;
}

OSStatus RevertTextEncodingToScriptInfo(TextEncoding encoding, int16_t& script, int16_t& language) {
  const auto* found = std::ranges::find(kScriptEncodings, encoding, &ScriptEncoding::encoding);
  if (found == std::end(kScriptEncodings)) return kTextEncodingUnknown;
  script = found->script;
  language = found->language;
  return 0;
}

std::string LocaleOf(const char* category) {
  for (const char* variable : {"LC_ALL", category, "LANG"}) {
    const char* value = std::getenv(variable);
    // A variable that is set but empty counts as not set, and the next one is asked.
    if (!value || !*value) continue;
    const std::string_view name(value);
    // Cuts off the character set and the variant: "de_CH.UTF-8" gives "de_CH", and "C.UTF-8" gives
    // "C", which the next line turns into "en_US".
    const std::string locale(name.substr(0, name.find_first_of(".@")));
    return locale == "C" || locale == "POSIX" ? "en_US" : locale;
  }
  return "en_US";
}

std::string SystemLocale() { return LocaleOf("LC_MESSAGES"); }

// Only the part before the first separator is looked up, in lower case. When it isn't in the
// table, `language` stays unchanged.
OSStatus LocaleStringToLangAndRegionCodes(const char* locale, int16_t& language) {
  const std::string_view name(locale);
  std::string code(name.substr(0, name.find_first_of("-_.@")));
  // tolower is undefined for negative values, which a plain char may have.
  for (char& letter : code) letter = static_cast<char>(std::tolower(static_cast<uint8_t>(letter)));
  const auto* found =
      std::ranges::find(kLocaleLanguages, std::string_view(code),
                        [](const LocaleLanguage& row) -> std::string_view { return row.code; });
  if (found == std::end(kLocaleLanguages)) return kTextEncodingUnknown;
  language = found->language;
  // Chinese has one code for two languages here, so the script or region in the full name decides:
  // "zh_TW" gives 19, "zh_CN" stays at 33.
  for (const char* place : {"Hant", "TW", "HK", "MO"}) {
    if (code == "zh" && name.find(place) != name.npos) language = kTraditionalChinese;
  }
  return 0;
}

}  // namespace zv
