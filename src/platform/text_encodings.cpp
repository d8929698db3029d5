/*
 * Converts text between Mac, ISO, DOS and Windows encodings, UTF-8 and UTF-16, taking one
 * character at a time through its Unicode value. FindCodePage builds the tables of a code page
 * from ICU and from the variations listed here when it is first asked for, then keeps them. A
 * TextConverter points to the tables of its two sides and falls back on UTF-8 or UTF-16 where
 * there is none, so HasConversion has to approve the pair beforehand. Composition takes a path of
 * its own, over the whole text at once. Other functions match encodings with scripts and
 * languages, and locales with languages.
 */
#include "platform/text_encodings.h"

#include <unicode/ucnv.h>
#include <unicode/unorm2.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <map>
#include <vector>

namespace zv {
namespace {

// U+FFFF is a noncharacter in Unicode, so it can mark a byte without a meaning. The variations
// below use it in the same way.
constexpr UniChar kNoCharacter = 0xFFFF;

// Describes one encoding that can be converted. A null codePage marks the Unicode forms, which are
// computed instead of looked up.
struct KnownEncoding {
  TextEncoding number;
  const char* codePage;  // ICU's name of the code page, or of the one that ours varies
  const char16_t* name;
};

// HasConversion accepts just the numbers listed here. The Mac encodings based on US-ASCII take
// their remaining characters from kVariations.
constexpr KnownEncoding kEncodings[] = {
    {kTextEncodingMacRoman, "macintosh", u"Western (Mac OS Roman)"},
    {kTextEncodingMacJapanese, "windows-932", u"Japanese (Mac OS)"},
    {kTextEncodingMacChineseTrad, "windows-950", u"Traditional Chinese (Mac OS)"},
    {kTextEncodingMacKorean, "windows-949", u"Korean (Mac OS)"},
    {kTextEncodingMacArabic, "US-ASCII", u"Arabic (Mac OS)"},
    {kTextEncodingMacHebrew, "US-ASCII", u"Hebrew (Mac OS)"},
    {kTextEncodingMacGreek, "x-mac-greek", u"Greek (Mac OS)"},
    {kTextEncodingMacCyrillic, "x-mac-cyrillic", u"Cyrillic (Mac OS)"},
    {kTextEncodingMacThai, "US-ASCII", u"Thai (Mac OS)"},
    {kTextEncodingMacChineseSimp, "windows-936", u"Simplified Chinese (Mac OS)"},
    {kTextEncodingMacCentralEurRoman, "x-mac-centraleurroman", u"Central European (Mac OS)"},
    // No table of its own is known; this one holds the same letters.
    {kTextEncodingMacVietnamese, "windows-1258", u"Vietnamese (Mac OS)"},
    {kTextEncodingMacSymbol, "US-ASCII", u"Symbol (Mac OS)"},
    {kTextEncodingMacDingbats, "US-ASCII", u"Dingbats (Mac OS)"},
    {kTextEncodingMacTurkish, "x-mac-turkish", u"Turkish (Mac OS)"},
    {kTextEncodingMacCroatian, "macintosh", u"Croatian (Mac OS)"},
    {kTextEncodingMacIcelandic, "macintosh", u"Icelandic (Mac OS)"},
    {kTextEncodingMacRomanian, "macintosh", u"Romanian (Mac OS)"},
    {kTextEncodingMacFarsi, "US-ASCII", u"Farsi (Mac OS)"},
    {kTextEncodingMacUkrainian, "x-mac-cyrillic", u"Ukrainian (Mac OS)"},
    {0x201, "ISO-8859-1", u"Western (ISO Latin 1)"},
    {0x202, "ISO-8859-2", u"Central European (ISO Latin 2)"},
    {0x203, "ISO-8859-3", u"Western (ISO Latin 3)"},
    {0x204, "ISO-8859-4", u"Central European (ISO Latin 4)"},
    {0x205, "ISO-8859-5", u"Cyrillic (ISO 8859-5)"},
    {0x206, "ISO-8859-6", u"Arabic (ISO 8859-6)"},
    {0x207, "ISO-8859-7", u"Greek (ISO 8859-7)"},
    {0x208, "ISO-8859-8", u"Hebrew (ISO 8859-8)"},
    {0x209, "ISO-8859-9", u"Turkish (ISO Latin 5)"},
    {0x20A, "ISO-8859-10", u"Nordic (ISO Latin 6)"},
    {0x20B, "ISO-8859-11", u"Thai (ISO 8859-11)"},
    {0x20D, "ISO-8859-13", u"Baltic (ISO Latin 7)"},
    {0x20E, "ISO-8859-14", u"Celtic (ISO Latin 8)"},
    {0x20F, "ISO-8859-15", u"Western (ISO Latin 9)"},
    {0x210, "ISO-8859-1", u"Romanian (ISO Latin 10)"},
    {0x400, "ibm-437", u"Latin-US (DOS)"},
    {0x405, "ibm-737", u"Greek (DOS)"},
    {0x406, "ibm-775", u"Baltic (DOS)"},
    {0x410, "ibm-850", u"Western (DOS Latin 1)"},
    {0x411, "ibm-851", u"Greek (DOS Greek 1)"},
    {0x412, "ibm-852", u"Central European (DOS Latin 2)"},
    {0x413, "ibm-855", u"Cyrillic (DOS)"},
    {0x414, "ibm-857", u"Turkish (DOS)"},
    {0x415, "ibm-860", u"Portuguese (DOS)"},
    {0x416, "ibm-861", u"Icelandic (DOS)"},
    {0x417, "ibm-862", u"Hebrew (DOS)"},
    {0x418, "ibm-863", u"Canadian French (DOS)"},
    {0x419, "ibm-864", u"Arabic (DOS)"},
    {0x41A, "ibm-865", u"Nordic (DOS)"},
    {0x41B, "ibm-866", u"Russian (DOS)"},
    {0x41C, "ibm-869", u"Greek (DOS Greek 2)"},
    {0x41D, "windows-874", u"Thai (Windows, DOS)"},
    {0x420, "windows-932", u"Japanese (Windows, DOS)"},
    {0x421, "windows-936", u"Simplified Chinese (Windows, DOS)"},
    {0x422, "windows-949", u"Korean (Windows, DOS)"},
    {0x423, "windows-950", u"Traditional Chinese (Windows, DOS)"},
    {0x500, "windows-1252", u"Western (Windows Latin 1)"},
    {0x501, "windows-1250", u"Central European (Windows Latin 2)"},
    {0x502, "windows-1251", u"Cyrillic (Windows)"},
    {0x503, "windows-1253", u"Greek (Windows)"},
    {0x504, "windows-1254", u"Turkish (Windows Latin 5)"},
    {0x505, "windows-1255", u"Hebrew (Windows)"},
    {0x506, "windows-1256", u"Arabic (Windows)"},
    {0x507, "windows-1257", u"Baltic (Windows)"},
    {0x508, "windows-1258", u"Vietnamese (Windows)"},
    {kTextEncodingASCII, "US-ASCII", u"Western (ASCII)"},
    {kTextEncodingShiftJIS, "windows-932", u"Japanese (Shift JIS)"},
    {kTextEncodingUTF16, nullptr, u"Unicode (UTF-16)"},
    {kTextEncodingUTF8, nullptr, u"Unicode (UTF-8)"},
    {kTextEncodingComposedUTF16, nullptr, u"Unicode (UTF-16, composed)"},
};

// Where an encoding departs from its code page: characters of single bytes from `first` on.
struct Variation {
  TextEncoding encoding;
  uint8_t first;
  // One 16-bit unit for each byte, so characters beyond U+FFFF cannot be given. The first byte
  // plus the length must not exceed 256, because Vary writes without a check.
  std::u16string_view characters;
};

// Bytes that begin pairs in the Chinese and Korean code pages keep doing so where letters would be
// lost.
constexpr Variation kVariations[] = {
    {kTextEncodingMacJapanese, 0x80, u"\\"},
    {kTextEncodingMacJapanese, 0xA0, u"\u00A0"},
    {kTextEncodingMacJapanese, 0xFD, u"©™…"},
    {kTextEncodingMacChineseTrad, 0x80, u"\\"},
    {kTextEncodingMacChineseTrad, 0xA0, u"\u00A0"},
    {kTextEncodingMacChineseTrad, 0xFD, u"©™…"},
    {kTextEncodingMacKorean, 0x80, u"\u00A0"},
    {kTextEncodingMacKorean, 0xFE, u"™…"},
    {kTextEncodingMacChineseSimp, 0x80, u"ü"},
    {kTextEncodingMacChineseSimp, 0xFF, u"…"},

    {kTextEncodingMacArabic, 0x80,
     u"Ä\u00A0ÇÉÑÖÜáàâä\u06BA«çéèêëí…îïñó»ôö÷úùûü"
     u" !\"#$\u066A&'()*+\u060C-./\u0660\u0661\u0662\u0663\u0664\u0665\u0666\u0667\u0668\u0669"
     u":\u061B<=>\u061F"
     u"❊\u0621\u0622\u0623\u0624\u0625\u0626\u0627\u0628\u0629\u062A\u062B\u062C\u062D\u062E\u062F"
     u"\u0630\u0631\u0632\u0633\u0634\u0635\u0636\u0637\u0638\u0639\u063A[\\]^_"
     u"\u0640\u0641\u0642\u0643\u0644\u0645\u0646\u0647\u0648\u0649\u064A\u064B\u064C\u064D\u064E"
     u"\u064F\u0650\u0651\u0652\u067E\u0679\u0686\u06D5\u06A4\u06AF\u0688\u0691{|}\u0698\u06D2"},
    {kTextEncodingMacFarsi, 0x80,
     u"Ä\u00A0ÇÉÑÖÜáàâä\u06BA«çéèêëí…îïñó»ôö÷úùûü"
     u" !\"#$\u066A&'()*+\u060C-./\u06F0\u06F1\u06F2\u06F3\u06F4\u06F5\u06F6\u06F7\u06F8\u06F9"
     u":\u061B<=>\u061F"
     u"❊\u0621\u0622\u0623\u0624\u0625\u0626\u0627\u0628\u0629\u062A\u062B\u062C\u062D\u062E\u062F"
     u"\u0630\u0631\u0632\u0633\u0634\u0635\u0636\u0637\u0638\u0639\u063A[\\]^_"
     u"\u0640\u0641\u0642\u0643\u0644\u0645\u0646\u0647\u0648\u0649\u064A\u064B\u064C\u064D\u064E"
     u"\u064F\u0650\u0651\u0652\u067E\u0679\u0686\u06D5\u06A4\u06AF\u0688\u0691{|}\u0698\u06D2"},
    {kTextEncodingMacHebrew, 0x80,
     u"Ä\uFB1FÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü !\"#$%₪')(*+,-./0123456789:;<=>?"
     u"\uFFFF„\uF89B\uF89C\uF89D\uF89E\u05BC\uFB4B\uFB35…\u00A0\u05B8\u05B7\u05B5\u05B6\u05B4"
     u"–—“”‘’\uFB2A\uFB2B\u05BF\u05B0\u05B2\u05B1\u05BB\u05B9\u05C7\u05B3"
     u"\u05D0\u05D1\u05D2\u05D3\u05D4\u05D5\u05D6\u05D7\u05D8\u05D9\u05DA\u05DB\u05DC\u05DD\u05DE"
     u"\u05DF\u05E0\u05E1\u05E2\u05E3\u05E4\u05E5\u05E6\u05E7\u05E8\u05E9\u05EA}]{[|"},
    {kTextEncodingMacThai, 0x80,
     u"«»…\u0E48\u0E49\u0E4A\u0E4B\u0E4C\u0E48\u0E49\u0E4A\u0E4B\u0E4C“”\u0E4D"
     u"\uFFFF•\u0E31\u0E47\u0E34\u0E35\u0E36\u0E37\u0E48\u0E49\u0E4A\u0E4B\u0E4C‘’\uFFFF"
     u"\u00A0\u0E01\u0E02\u0E03\u0E04\u0E05\u0E06\u0E07\u0E08\u0E09\u0E0A\u0E0B\u0E0C\u0E0D\u0E0E"
     u"\u0E0F\u0E10\u0E11\u0E12\u0E13\u0E14\u0E15\u0E16\u0E17\u0E18\u0E19\u0E1A\u0E1B\u0E1C\u0E1D"
     u"\u0E1E\u0E1F\u0E20\u0E21\u0E22\u0E23\u0E24\u0E25\u0E26\u0E27\u0E28\u0E29\u0E2A\u0E2B\u0E2C"
     u"\u0E2D\u0E2E\u0E2F\u0E30\u0E31\u0E32\u0E33\u0E34\u0E35\u0E36\u0E37\u0E38\u0E39\u0E3A"
     u"\u2060\u200B–—\u0E3F\u0E40\u0E41\u0E42\u0E43\u0E44\u0E45\u0E46\u0E47\u0E48\u0E49\u0E4A"
     u"\u0E4B\u0E4C\u0E4D™\u0E4F\u0E50\u0E51\u0E52\u0E53\u0E54\u0E55\u0E56\u0E57\u0E58\u0E59®©"
     u"\uFFFF\uFFFF\uFFFF\uFFFF"},

    {kTextEncodingMacSymbol, 0x20,
     u" !∀#∃%&∍()∗+,−./0123456789:;<=>?≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
     u"\uF8E5αβχδεφγηιϕκλμνοπθρστυϖωξψζ{|}∼"},
    {kTextEncodingMacSymbol, 0xA0,
     u"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…\uF8E6⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
     u"⋄〈®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪\uF8FF〉∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭"},
    {kTextEncodingMacDingbats, 0x20,
     u" ✁✂✃✄☎✆✇✈✉☛☞✌✍✎✏✐✑✒✓✔✕✖✗✘✙✚✛✜✝✞✟✠✡✢✣✤✥✦✧★✩✪✫✬✭✮✯✰✱✲✳✴✵✶✷✸✹✺✻✼✽✾✿"
     u"❀❁❂❃❄❅❆❇❈❉❊❋●❍■❏❐❑❒▲▼◆❖◗❘❙❚❛❜❝❞\u007F❨❩❪❫❬❭❮❯❰❱❲❳❴❵"},
    {kTextEncodingMacDingbats, 0xA1,
     u"❡❢❣❤❥❦❧♣♦♥♠①②③④⑤⑥⑦⑧⑨⑩❶❷❸❹❺❻❼❽❾❿➀➁➂➃➄➅➆➇➈➉➊➋➌➍➎➏➐➑➒➓➔→↔↕➘➙➚➛➜➝➞➟"
     u"➠➡➢➣➤➥➦➧➨➩➪➫➬➭➮➯\uFFFF➱➲➳➴➵➶➷➸➹➺➻➼➽➾"},

    {kTextEncodingMacCroatian, 0xA9, u"Š"},
    {kTextEncodingMacCroatian, 0xAE, u"Ž"},
    {kTextEncodingMacCroatian, 0xB4, u"∆"},
    {kTextEncodingMacCroatian, 0xB9, u"š"},
    {kTextEncodingMacCroatian, 0xBE, u"ž"},
    {kTextEncodingMacCroatian, 0xC6, u"Ć«Č"},
    {kTextEncodingMacCroatian, 0xD0, u"Đ"},
    {kTextEncodingMacCroatian, 0xD8, u"\uF8FF©⁄€‹›Æ»–·‚„‰ÂćÁč"},
    {kTextEncodingMacCroatian, 0xF0, u"đ"},
    {kTextEncodingMacCroatian, 0xF9, u"πË˚¸Êæ"},
    {kTextEncodingMacIcelandic, 0xA0, u"Ý"},
    {kTextEncodingMacIcelandic, 0xDC, u"ÐðÞþý"},
    {kTextEncodingMacRomanian, 0xAE, u"ĂȘ"},
    {kTextEncodingMacRomanian, 0xBE, u"ăș"},
    {kTextEncodingMacRomanian, 0xDE, u"Țț"},
    {0x210, 0xA1, u"ĄąŁ€„Š§š©Ș«Ź\u00ADźŻ°±ČłŽ”¶·žčș»ŒœŸż"},
    {0x210, 0xC3, u"ĂÄĆ"},
    {0x210, 0xD0, u"ĐŃÒÓÔŐÖŚŰÙÚÛÜĘȚßàáâăäć"},
    {0x210, 0xF0, u"đńòóôőöśűùúûüęț"},
};

// Null for a number that is not in the table.
const KnownEncoding* FindEncoding(TextEncoding number) {
  const auto* found = std::ranges::find(kEncodings, number, &KnownEncoding::number);
  return found == std::end(kEncodings) ? nullptr : found;
}

// Tables for both directions, so converting a character is a single lookup either way. A code
// above 0xFF is a pair with its lead byte in the upper half.
struct CodePage {
  bool hasPairs = false;
  std::vector<UniChar> characters;  // by code: 256, or 65536 with pairs of bytes
  std::vector<uint16_t> codes;      // by character; 0 = none, but for U+0000

  // A high byte without a character of its own counts as a lead, whether or not pairs exist for
  // it. Giving it a character, as Vary does, ends that role.
  bool IsLead(uint8_t byte) const {
    return hasPairs && byte >= 0x80 && characters[byte] == kNoCharacter;
  }
};

UniChar CharacterOfCode(UConverter* converter, uint16_t code) {
  const char bytes[2] = {static_cast<char>(code >> 8), static_cast<char>(code)};
  const bool pair = code > 0xFF;
  UniChar character[4];
  UErrorCode error = U_ZERO_ERROR;
  ucnv_resetToUnicode(converter);
  const int32_t length =
      ucnv_toUChars(converter, character, 4, pair ? bytes : bytes + 1, pair ? 2 : 1, &error);
  // The tables hold one unit per code, so a code that gives two units, a surrogate pair included,
  // counts as having no character, as does the replacement character U+FFFD.
  return U_SUCCESS(error) && length == 1 && character[0] != 0xFFFD ? character[0] : kNoCharacter;
}

// The result 0 stands for no code, also when the converter would need more than two bytes, which a
// 16-bit code cannot hold.
uint16_t CodeOfCharacter(UConverter* converter, UniChar character) {
  char bytes[4];
  UErrorCode error = U_ZERO_ERROR;
  ucnv_resetFromUnicode(converter);
  const int32_t length = ucnv_fromUChars(converter, bytes, 4, &character, 1, &error);
  if (U_FAILURE(error) || length < 1 || length > 2) return 0;
  const auto first = static_cast<uint8_t>(bytes[0]);
  return length == 1 ? first : static_cast<uint16_t>(first << 8 | static_cast<uint8_t>(bytes[1]));
}

// When several codes stand for a character, the code page prefers one of them. What it would turn
// into something else on the way back is no code at all.
void ReadPairs(UConverter* converter, CodePage& page) {
  page.hasPairs = true;
  // Enlarging keeps the 256 single bytes read before. They must be there already, since the loop
  // below tells leads by them.
  page.characters.resize(0x10000, kNoCharacter);
  for (uint32_t lead = 0x80; lead < 0x100; ++lead) {
    if (page.characters[lead] != kNoCharacter) continue;
    // Pairs with a second byte below 0x40 are not looked for and stay without a character.
    for (uint32_t trail = 0x40; trail < 0x100; ++trail) {
      const auto code = static_cast<uint16_t>(lead << 8 | trail);
      const UniChar character = CharacterOfCode(converter, code);
      if (character == kNoCharacter) continue;
      page.characters[code] = character;
      // The converter is asked for the code instead of storing the one at hand, which may not be
      // the one it prefers. Later codes for the same character find the entry filled.
      if (!page.codes[character]) page.codes[character] = CodeOfCharacter(converter, character);
    }
  }
}

// Overwrites single bytes after the code page has been read. The way back for them is set at the
// end of ReadCodePage, so it must not run after that.
void Vary(const Variation& variation, CodePage& page) {
  for (size_t i = 0; i < variation.characters.size(); ++i) {
    const size_t byte = variation.first + i;
    page.characters[byte] = variation.characters[i];
    if (page.hasPairs) {
      // A byte that now stands alone can begin no pair. For 0xFD the entries 0xFD00 to 0xFDFF are
      // emptied, and then the characters that had such codes lose them. Otherwise encoding could
      // write a pair that decoding would read as two characters.
      std::fill_n(page.characters.begin() + static_cast<ptrdiff_t>(byte << 8), 256, kNoCharacter);
      for (uint16_t& code : page.codes) {
        if (code >> 8 == byte) code = 0;
      }
    }
  }
}

// The order matters: single bytes first, then pairs, which depend on them, then the variations on
// top, and last the codes of single bytes. If ICU cannot open the page, just the variations fill
// the tables.
CodePage ReadCodePage(const KnownEncoding& encoding) {
  CodePage page;
  page.characters.resize(256, kNoCharacter);
  page.codes.resize(0x10000);

  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = ucnv_open(encoding.codePage, &error);
  if (U_SUCCESS(error)) {
    // With these callbacks ICU reports an error for what it cannot map, instead of putting in a
    // substitute that would look like a real entry. Switching off fallbacks leaves out its one-way
    // approximations.
    ucnv_setToUCallBack(converter, UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
    ucnv_setFromUCallBack(converter, UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
    ucnv_setFallback(converter, false);
    for (uint16_t byte = 0; byte < 256; ++byte) {
      // Some code pages of the DOS family shuffle the control characters.
      const bool control = byte < 0x20 || byte == 0x7F;
      page.characters[byte] = control ? byte : CharacterOfCode(converter, byte);
    }
    // Converters whose characters take one byte at most have no pairs to read.
    if (ucnv_getMaxCharSize(converter) > 1) ReadPairs(converter, page);
    ucnv_close(converter);
  }
  for (const Variation& variation : kVariations) {
    if (variation.encoding == encoding.number) Vary(variation, page);
  }
  // Going downward lets lower bytes overwrite higher ones, and single bytes overwrite pairs. In
  // Mac Arabic the space stands at 0x20 and 0xA0 and ends up with 0x20. Byte 0 is left out, as its
  // entry is 0 anyway.
  for (uint16_t byte = 255; byte > 0; --byte) {  // the lowest byte of a character is its code
    if (page.characters[byte] != kNoCharacter) page.codes[page.characters[byte]] = byte;
  }
  return page;
}

// Null for an encoding without a code page.
const CodePage* FindCodePage(TextEncoding number) {
  // The nodes of a std::map stay in place when others are added, so the pointers kept by
  // converters and given out by CharactersOfBytes remain good.
  static std::map<TextEncoding, CodePage> pages;
  const auto known = pages.find(number);
  if (known != pages.end()) return &known->second;
  const KnownEncoding* encoding = FindEncoding(number);
  // Unknown numbers and the Unicode forms both end here; HasConversion is what tells them apart.
  if (!encoding || !encoding->codePage) return nullptr;
  return &pages.emplace(number, ReadCodePage(*encoding)).first->second;
}

// One character; the number of bytes that it took, or an error.
int DecodeCodePage(const CodePage& page, const uint8_t* source, size_t size, char32_t& character) {
  UniChar found = page.characters[source[0]];
  int length = 1;
  if (page.IsLead(source[0])) {
    // A lead byte at the end of the buffer is reported apart from a bad one, so the caller can
    // come back with the rest. At least one byte must be present.
    if (size < 2) return kTextPartialCharacter;
    // The two bytes form the index: 0x81 and 0x40 give 0x8140.
    found = page.characters[static_cast<size_t>(source[0] << 8 | source[1])];
    length = 2;
  }
  character = found;
  return found == kNoCharacter ? kTextUnmappable : length;
}

int DecodeUTF8(const uint8_t* source, size_t size, char32_t& character) {
  // Four bytes are the longest sequence in UTF-8, so no more are looked at.
  const auto end = static_cast<int32_t>(std::min<size_t>(size, 4));
  int32_t length = 0;
  UChar32 found;
  U8_NEXT(source, length, end, found);
  if (found < 0) {
    // Tells a sequence cut off by the end of the buffer from a broken one. E2 82 alone is used up,
    // and its first byte asks for 2 more while just 2 bytes are there, so it is partial. In E2 82
    // 41 the reading stops at 2 of 3 bytes, so it is an error.
    const bool cut = length == end && U8_COUNT_TRAIL_BYTES(source[0]) >= end;
    return cut ? kTextPartialCharacter : kTextUnmappable;
  }
  character = static_cast<char32_t>(found);
  return length;
}

// Reads units in the byte order of the machine. The copy into an array is needed because the
// source may have an odd address.
int DecodeUTF16(const uint8_t* source, size_t size, char32_t& character) {
  UniChar units[2] = {};
  if (size < 2) return kTextPartialCharacter;
  std::memcpy(units, source, std::min<size_t>(size, 4));
  character = units[0];
  if (!U16_IS_SURROGATE(units[0])) return 2;
  // A trail surrogate without a lead before it is an error at once, while a lead without enough
  // bytes after it may still be completed by the caller.
  if (!U16_IS_LEAD(units[0])) return kTextUnmappable;
  if (size < 4) return kTextPartialCharacter;
  if (!U16_IS_TRAIL(units[1])) return kTextUnmappable;
  character = U16_GET_SUPPLEMENTARY(units[0], units[1]);
  return 4;
}

// The number of bytes written, which may be none: then there is no room for them.
int EncodeCodePage(const CodePage& page, char32_t character, uint8_t* target, size_t room) {
  // The table has entries up to U+FFFF, so higher characters are turned away before the lookup.
  const uint16_t code = character > 0xFFFF ? uint16_t{0} : page.codes[character];
  // Code 0 means none, except for U+0000, whose code really is 0.
  if (!code && character) return kTextUnmappable;
  const int length = code > 0xFF ? 2 : 1;
  if (room < static_cast<size_t>(length)) return kTextOutputFull;
  // Pairs are written lead first: 0x8140 becomes 81 40.
  if (length == 2) *target++ = static_cast<uint8_t>(code >> 8);
  *target = static_cast<uint8_t>(code);
  return length;
}

int EncodeUTF8(char32_t character, uint8_t* target, size_t room) {
  const size_t length = U8_LENGTH(static_cast<UChar32>(character));
  // The macro below writes without looking at the room, so the check has to come first. U+20AC,
  // for example, needs 3 bytes.
  if (room < length) return kTextOutputFull;
  int32_t end = 0;
  U8_APPEND_UNSAFE(target, end, character);
  return end;
}

int EncodeUTF16(char32_t character, uint8_t* target, size_t room) {
  // The second unit is computed for every character but copied just for those above U+FFFF:
  // U+1F600 gives D83D DE00 and 4 bytes.
  const UniChar units[2] = {
      static_cast<UniChar>(character > 0xFFFF ? U16_LEAD(character) : character),
      U16_TRAIL(character)};
  const int length = character > 0xFFFF ? 4 : 2;
  if (room < static_cast<size_t>(length)) return kTextOutputFull;
  std::memcpy(target, units, static_cast<size_t>(length));
  return length;
}

bool HasConversion(TextEncoding from, TextEncoding to) {
  // Composing starts from UTF-16 alone, and the composed form cannot be a source. For other pairs
  // it is enough that both are in the table.
  if (to == kTextEncodingComposedUTF16) return from == kTextEncodingUTF16;
  return from != kTextEncodingComposedUTF16 && FindEncoding(from) && FindEncoding(to);
}

// The Mac encodings that a script has for some of its languages, after the script's own.
struct ScriptEncoding {
  TextEncoding encoding;
  int16_t script;
  int16_t language;
};

// The order is part of the data. The first row of a script is its default, and the first row of an
// encoding gives the language it turns back into: Croatian yields 18, not 40.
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

// Several codes may share a language, such as "no", "nb" and "nn" with 9. Chinese starts as 33 and
// is corrected by place in LocaleStringToLangAndRegionCodes.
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

// Holds nothing that changes during a conversion, so one converter can serve many texts. What is
// left over from a call is told by the two counts, not kept here.
class TextConverter {
 public:
  TextConverter(TextEncoding from, TextEncoding to)
      : fFrom(from), fTo(to), fSourcePage(FindCodePage(from)), fTargetPage(FindCodePage(to)) {}

  // Adds to both counts, so they must be 0 at the start, which TECConvertText sees to. It stops at
  // the first character that cannot be read or written and returns that error, a negative number.
  OSStatus Convert(const uint8_t* source, size_t sourceSize, size_t& consumed, uint8_t* target,
                   size_t targetSize, size_t& written) const {
    if (fTo == kTextEncodingComposedUTF16) {
      return Compose(source, sourceSize, consumed, target, targetSize, written);
    }
    while (consumed < sourceSize) {
      char32_t character;
      const int taken = Decode(source + consumed, sourceSize - consumed, character);
      if (taken < 0) return taken;
      const int given = Encode(character, target + written, targetSize - written);
      if (given < 0) return given;
      // The counts move just after both halves have succeeded, so after an error they point to the
      // start of the character concerned and the caller can go on from there. For "A€" from UTF-16
      // into 2 bytes of UTF-8, the output is full with 2 bytes consumed and 1 written.
      consumed += static_cast<size_t>(taken);
      written += static_cast<size_t>(given);
    }
    return 0;
  }

 private:
  int Decode(const uint8_t* source, size_t size, char32_t& character) const {
    // A source without a table is UTF-8 or else taken as UTF-16, so other encodings must have been
    // refused before. Encode chooses in the same way.
    if (fSourcePage) return DecodeCodePage(*fSourcePage, source, size, character);
    if (fFrom == kTextEncodingUTF8) return DecodeUTF8(source, size, character);
    return DecodeUTF16(source, size, character);
  }

  int Encode(char32_t character, uint8_t* target, size_t room) const {
    if (fTargetPage) return EncodeCodePage(*fTargetPage, character, target, room);
    if (fTo == kTextEncodingUTF8) return EncodeUTF8(character, target, room);
    return EncodeUTF16(character, target, room);
  }

  // Takes the text as a whole, because a mark may join the character before it wherever the text
  // is split. If the result does not fit, nothing is written and the counts stay 0.
  static OSStatus Compose(const uint8_t* source, size_t sourceSize, size_t& consumed,
                          uint8_t* target, size_t targetSize, size_t& written) {
    std::u16string text(sourceSize / sizeof(UniChar), 0);
    std::memcpy(text.data(), source, text.size() * sizeof(UniChar));
    const std::u16string composed = ComposeUnicode(text);
    const size_t size = composed.size() * sizeof(UniChar);
    if (size > targetSize) return kTextOutputFull;
    std::memcpy(target, composed.data(), size);
    consumed = text.size() * sizeof(UniChar);
    written = size;
    // An odd last byte is left out of the text and reported here: of 5 bytes, 2 units are
    // composed, 4 bytes are consumed and the result is partial.
    return consumed < sourceSize ? kTextPartialCharacter : 0;
  }

  TextEncoding fFrom, fTo;
  const CodePage* fSourcePage;  // null for UTF-8 and UTF-16
  const CodePage* fTargetPage;
};

// The class is defined in this source file, so the deletion has to be compiled here, where the
// type is complete.
void DisposeTextConverter::operator()(TextConverter* converter) const { delete converter; }

// True if the whole source was converted. After an error, written still tells how much came before
// it. Without a conversion it is not touched, so callers set it to 0 first.
static bool ConvertWhole(TextEncoding from, TextEncoding to, const void* source, size_t sourceSize,
                         void* target, size_t targetSize, size_t& written) {
  if (!HasConversion(from, to)) return false;
  TextConverter converter(from, to);
  size_t consumed;
  return !TECConvertText(converter, source, sourceSize, consumed, target, targetSize, written);
}

TextEncoding CFStringGetSystemEncoding() { return kTextEncodingMacRoman; }

TextEncoding GetApplicationTextEncoding() { return CFStringGetSystemEncoding(); }

bool TextToUnicode(std::string_view text, TextEncoding encoding, std::u16string& out) {
  out.resize(text.size());  // no encoding takes fewer bytes than 16-bit units
  size_t written = 0;
  const bool done = ConvertWhole(encoding, kTextEncodingUTF16, text.data(), text.size(), out.data(),
                                 out.size() * sizeof(UniChar), written);
  // Cut to what was written, so after a failure the string holds the part before the trouble.
  out.resize(written / sizeof(UniChar));
  return done;
}

// One unit gives at most 3 bytes in UTF-8, and a surrogate pair gives 4 for its two units. On
// failure the string keeps the part that was converted.
bool TextFromUnicode(std::u16string_view text, TextEncoding encoding, std::string& out) {
  out.resize(text.size() * 3);  // UTF-8 is the longest
  size_t written = 0;
  const bool done = ConvertWhole(kTextEncodingUTF16, encoding, text.data(),
                                 text.size() * sizeof(UniChar), out.data(), out.size(), written);
  out.resize(written);
  return done;
}

std::u16string ComposeUnicode(std::u16string_view text) {
  UErrorCode error = U_ZERO_ERROR;
  const UNormalizer2* composer = unorm2_getNFCInstance(&error);
  const auto length = static_cast<int32_t>(text.size());
  // A first guess, since composing tends to shorten a text; the loop corrects it if need be.
  std::u16string composed(text.size(), 0);
  for (;;) {
    // ICU functions return at once when they are handed an error, so the overflow of the round
    // before has to be cleared.
    error = U_ZERO_ERROR;
    const int32_t needed = unorm2_normalize(composer, text.data(), length, composed.data(),
                                            static_cast<int32_t>(composed.size()), &error);
    if (U_FAILURE(error) && error != U_BUFFER_OVERFLOW_ERROR) return std::u16string(text);
    // Serves both outcomes: after an overflow it makes the room that ICU asked for, and after
    // success it cuts the string to its real length. On other errors the text has already been
    // returned unchanged.
    composed.resize(static_cast<size_t>(needed));
    if (U_SUCCESS(error)) return composed;
  }
}

// A table of 256 characters, with 0xFFFF for bytes that have none. It is null for the Unicode
// forms, for unknown encodings and where bytes form pairs, since one byte would not decide the
// character there.
const UniChar* CharactersOfBytes(TextEncoding encoding) {
  const CodePage* page = FindCodePage(encoding);
  return page && !page->hasPairs ? page->characters.data() : nullptr;
}

bool IsLeadByte(uint8_t byte, TextEncoding encoding) {
  const CodePage* page = FindCodePage(encoding);
  return page && page->IsLead(byte);
}

// Gives an empty pointer if the pair cannot be converted, so callers have to test the result
// before they use it.
OwnedTextConverter TECCreateConverter(TextEncoding from, TextEncoding to) {
  return OwnedTextConverter(HasConversion(from, to) ? new TextConverter(from, to) : nullptr);
}

OwnedTextConverter CreateUnicodeToTextInfoByEncoding(TextEncoding to) {
  return TECCreateConverter(kTextEncodingUTF16, to);
}

OwnedTextConverter CreateTextToUnicodeInfoByEncoding(TextEncoding from) {
  return TECCreateConverter(from, kTextEncodingUTF16);
}

OSStatus TECConvertText(TextConverter& converter, const void* source, size_t sourceSize,
                        size_t& consumed, void* target, size_t targetSize, size_t& written) {
  // Convert adds to the counts, so clearing them here makes a converter ready for the next text.
  consumed = written = 0;
  return converter.Convert(static_cast<const uint8_t*>(source), sourceSize, consumed,
                           static_cast<uint8_t*>(target), targetSize, written);
}

// The buffer must hold 256 bytes: the length comes first and up to 255 characters follow. Text
// that is too long counts as an error.
OSStatus ConvertFromUnicodeToPString(TextConverter& converter, std::u16string_view unicode,
                                     Str255 text) {
  size_t consumed, written;
  const OSStatus result =
      TECConvertText(converter, unicode.data(), unicode.size() * sizeof(UniChar), consumed,
                     text + 1, 255, written);
  // After an error the string is made empty, although bytes may already stand behind the length.
  text[0] = result ? uint8_t{0} : static_cast<uint8_t>(written);
  return result;
}

OSStatus ConvertFromPStringToUnicode(TextConverter& converter, const unsigned char* text,
                                     std::u16string& unicode) {
  // Room for one unit per byte is enough in every encoding. Unlike the other direction, an error
  // leaves the characters converted before it.
  unicode.resize(text[0]);
  size_t consumed, written;
  const OSStatus result = TECConvertText(converter, text + 1, text[0], consumed, unicode.data(),
                                         unicode.size() * sizeof(UniChar), written);
  unicode.resize(written / sizeof(UniChar));
  return result;
}

std::u16string GetTextEncodingName(TextEncoding encoding) {
  const KnownEncoding* known = FindEncoding(encoding);
  return known ? known->name : std::u16string();
}

// The first row of the script is held as a default until one with the right language turns up.
// Script 0 with language 17 passes Roman and stops at Turkish, while with an unlisted language it
// stays Roman. An unknown script returns an error and leaves the encoding alone.
OSStatus UpgradeScriptInfoToTextEncoding(int16_t script, int16_t language, TextEncoding& encoding) {
  const ScriptEncoding* found = nullptr;
  for (const ScriptEncoding& candidate : kScriptEncodings) {
    if (candidate.script != script) continue;
    if (!found || candidate.language == language) found = &candidate;
    if (candidate.language == language) break;
  }
  if (!found) return kTextEncodingUnknown;
  encoding = found->encoding;
  return 0;
}

// Takes the first row of the encoding. Encodings that are not listed, such as the ISO ones, return
// an error and leave both results alone.
OSStatus RevertTextEncodingToScriptInfo(TextEncoding encoding, int16_t& script, int16_t& language) {
  const auto* found = std::ranges::find(kScriptEncodings, encoding, &ScriptEncoding::encoding);
  if (found == std::end(kScriptEncodings)) return kTextEncodingUnknown;
  script = found->script;
  language = found->language;
  return 0;
}

std::string SystemLocale() {
  const char* language = std::getenv("LANG");
  const std::string_view name(language ? language : "");
  // Drops the character set and the modifier: "de_DE.UTF-8" becomes "de_DE", and "C.UTF-8" becomes
  // "C", which counts as unset below.
  const std::string locale(name.substr(0, name.find_first_of(".@")));
  return locale.empty() || locale == "C" || locale == "POSIX" ? "en_US" : locale;
}

OSStatus LocaleStringToLangAndRegionCodes(const char* locale, int16_t& language) {
  const std::string_view name(locale);
  std::string code(name.substr(0, name.find_first_of("-_.@")));
  // The cast keeps bytes above 0x7F from reaching tolower as negative numbers, for which it is not
  // defined.
  for (char& letter : code) letter = static_cast<char>(std::tolower(static_cast<uint8_t>(letter)));
  const auto* found =
      std::ranges::find(kLocaleLanguages, std::string_view(code),
                        [](const LocaleLanguage& row) -> std::string_view { return row.code; });
  if (found == std::end(kLocaleLanguages)) return kTextEncodingUnknown;
  language = found->language;
  // Places are looked for in the full name, since the code was cut before the first separator.
  // "zh_TW" and "zh-Hant" give 19, and "zh_CN" stays at 33.
  for (const char* place : {"Hant", "TW", "HK", "MO"}) {
    if (code == "zh" && name.find(place) != name.npos) language = kTraditionalChinese;
  }
  return 0;
}

}  // namespace zv
