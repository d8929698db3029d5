/*
 * Builds the tables that turn the codes of a text encoding into UTF-16 and back. An encoding
 * starts from an ICU code page, and kVariations then replaces the single bytes in which it
 * differs. ReadCodePage reads single bytes, then pairs, then applies the variations, and derives
 * the codes of single bytes last; this order lets variations win over ICU and single bytes over
 * pairs. FindCodePage builds a table at the first request and keeps it until the program ends, so
 * callers may hold on to the pointer.
 */
#include "platform/base/code_pages.h"

#include <unicode/ucnv.h>

#include <algorithm>
#include <memory>
#include <string_view>
#include <unordered_map>

namespace zv {
namespace {

// One row per encoding that has a name. The Unicode forms have a null code page: they can be
// named, but get no table.
struct KnownEncoding {
  TextEncoding number;
  const char* codePage;  // ICU's name of the code page, or of the one that ours varies
  const char16_t* name;
};

// US-ASCII is the base where kVariations supplies the upper half, or nearly the whole set as for
// Symbol and Dingbats. Rows with the same code page still get a table each, since their variations
// differ by encoding number.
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
  // The number of a row in kEncodings. An encoding may have several variations, and all of them
  // are applied.
  TextEncoding encoding;
  // Together with the length of the text this must stay within 256, because the bytes are used as
  // indexes of single-byte codes.
  uint8_t first;
  // One 16-bit unit per byte: from 0xC6 on, "Ć«Č" sets 0xC6, 0xC7 and 0xC8. U+FFFF equals
  // kNoCharacter, so it leaves its byte without a character and keeps the following ones in place.
  // A character beyond U+FFFF would fill two places and can't be listed.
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

// Null for a number without a row; otherwise a pointer into the constant table, which stays valid.
const KnownEncoding* FindEncoding(TextEncoding number) {
  const auto* found = std::ranges::find(kEncodings, number, &KnownEncoding::number);
  return found == std::end(kEncodings) ? nullptr : found;
}

// Converts one code as a text of its own. A lead byte without its trail is an incomplete text and
// yields kNoCharacter, and that is how CodePage::IsLead later recognizes it.
UniChar CharacterOfCode(UConverter* converter, uint16_t code) {
  const char bytes[2] = {static_cast<char>(code >> 8), static_cast<char>(code)};
  // A pair is passed with its high byte first, 0x8140 as 0x81 0x40; for a single byte the leading
  // zero is left out, or it would be converted as a character too.
  const bool pair = code > 0xFF;
  UniChar character[4];
  UErrorCode error = U_ZERO_ERROR;
  ucnv_resetToUnicode(converter);
  const int32_t length =
      ucnv_toUChars(converter, character, 4, pair ? bytes : bytes + 1, pair ? 2 : 1, &error);
  // A code has to give exactly one 16-bit unit. Surrogate pairs, sequences and the replacement
  // character U+FFFD count as no character, because the table has one unit per code.
  return U_SUCCESS(error) && length == 1 && character[0] != 0xFFFD ? character[0] : kNoCharacter;
}

// The code that ICU writes for a character, or 0 when it has none or needs more than the two bytes
// that a code can hold. Two bytes 0x81 0x40 become 0x8140, the same form that CharacterOfCode
// takes.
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
  // Growing keeps the 256 single bytes, which must have been read before; the loop below depends
  // on them.
  page.characters.resize(0x10000, kNoCharacter);
  for (uint32_t lead = 0x80; lead < 0x100; ++lead) {
    // A byte that is a character by itself can't begin a pair, otherwise a text could be split in
    // two ways.
    if (page.characters[lead] != kNoCharacter) continue;
    // Trail bytes in these code pages don't start below 0x40.
    for (uint32_t trail = 0x40; trail < 0x100; ++trail) {
      const auto code = static_cast<uint16_t>(lead << 8 | trail);
      const UniChar character = CharacterOfCode(converter, code);
      if (character == kNoCharacter) continue;
      page.characters[code] = character;
      // Asked when a character has no code yet, so the answer doesn't depend on which of its codes
      // the loop meets first. If ICU has none, the entry stays 0 and the character can be read but
      // not written.
      if (!page.codes[character]) page.codes[character] = CodeOfCharacter(converter, character);
    }
  }
}

// Puts the characters of a variation over those of the code page. It leaves the codes of the new
// characters to the last loop of ReadCodePage, so it has to run before that.
void Vary(const Variation& variation, CodePage& page) {
  for (size_t i = 0; i < variation.characters.size(); ++i) {
    const size_t byte = variation.first + i;
    page.characters[byte] = variation.characters[i];
    // A byte that is now a character of its own no longer leads pairs. For 0x80 the entries 0x8000
    // to 0x80FF are emptied, and characters written with such codes lose them; otherwise they
    // would be written as pairs that are read back as two single bytes.
    if (page.hasPairs) {
      std::fill_n(page.characters.begin() + static_cast<ptrdiff_t>(byte << 8), 256, kNoCharacter);
      for (uint16_t& code : page.codes) {
        // Codes of single bytes have a high byte of 0 and are not touched, since no variation
        // starts at byte 0.
        if (code >> 8 == byte) code = 0;
      }
    }
  }
}

// Fills both directions of one table. If ICU can't open the code page, the table holds the
// variations alone.
CodePage ReadCodePage(const KnownEncoding& encoding) {
  CodePage page;
  page.characters.resize(256, kNoCharacter);
  // One entry for each 16-bit unit, all 0, so that any unit can be looked up without a test of its
  // range.
  page.codes.resize(0x10000);

  UErrorCode error = U_ZERO_ERROR;
  UConverter* converter = ucnv_open(encoding.codePage, &error);
  if (U_SUCCESS(error)) {
    // By default ICU puts a substitute for what it can't convert, and that would enter the table
    // as a real character or code. Stopping turns it into an error, which the two helpers above
    // report as none.
    ucnv_setToUCallBack(converter, UCNV_TO_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
    ucnv_setFromUCallBack(converter, UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &error);
    // Keeps ICU from writing a merely similar character's code, which would come back as something
    // else.
    ucnv_setFallback(converter, false);
    for (uint16_t byte = 0; byte < 256; ++byte) {
      // Some code pages of the DOS family shuffle the control characters.
      const bool control = byte < 0x20 || byte == 0x7F;
      page.characters[byte] = control ? byte : CharacterOfCode(converter, byte);
    }
    // Has to follow the loop above, since ReadPairs tries as lead bytes only those that were left
    // without a character.
    if (ucnv_getMaxCharSize(converter) > 1) ReadPairs(converter, page);
    ucnv_close(converter);
  }
  for (const Variation& variation : kVariations) {
    if (variation.encoding == encoding.number) Vary(variation, page);
  }
  // Going down lets the lowest byte be stored last: in the Mac Arabic table a space is both 0x20
  // and 0xA0, and is written as 0x20. It also replaces codes of pairs for the same character. Byte
  // 0 needs no turn, because the code of U+0000 is 0 already.
  for (uint16_t byte = 255; byte > 0; --byte) {  // the lowest byte of a character is its code
    if (page.characters[byte] != kNoCharacter) page.codes[page.characters[byte]] = byte;
  }
  return page;
}

}  // namespace

const CodePage* FindCodePage(TextEncoding encoding) {
  static std::unordered_map<TextEncoding, std::unique_ptr<const CodePage>> pages;
  // The entry is made before anything is known about the encoding, so unknown ones and those
  // without a table stay in the map as null and are not searched for again.
  const auto [entry, isNew] = pages.try_emplace(encoding);
  const KnownEncoding* known = isNew ? FindEncoding(encoding) : nullptr;
  // The page lies outside the map's own storage, so its address survives when the map grows.
  if (known && known->codePage) entry->second = std::make_unique<CodePage>(ReadCodePage(*known));
  return entry->second.get();
}

std::u16string GetTextEncodingName(TextEncoding encoding) {
  // Also finds the Unicode forms, for which FindCodePage is null; an unknown number gives an empty
  // name.
  const KnownEncoding* known = FindEncoding(encoding);
  return known ? known->name : std::u16string();
}

}  // namespace zv
