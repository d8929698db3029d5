/*
 * Answers questions about 8-bit text by script, from the class of a character to its keyboard
 * layout, and transliterates it. The byte tests and TransliterateText first turn the script code
 * into a text encoding with EncodingOfScript and work from that. TransliterateText decodes a
 * handle, cuts the text into runs inside and outside the mask, and joins them again as bytes. The
 * keyboard's script and the layouts are globals without a lock.
 */
#include "platform/files/script_manager.h"

#include <unicode/uchar.h>
#include <unicode/uscript.h>
#include <unicode/utrans.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <string_view>

#include "platform/base/memory.h"

namespace zv {
namespace {

constexpr int16_t kKeyScriptUnicode = 254;
constexpr int16_t kKeyScriptForced = 0x80;
constexpr int16_t kFirstFontOfOtherScripts = 16384;
constexpr int16_t kFontsOfAScript = 512;

int16_t gKeyboardScript = kScriptRoman;
std::map<int16_t, int32_t> gKeyboardLayouts;  // by script

// Folds negative codes into Roman, so that a layout stored under kScriptOfSystem is found again
// under kScriptRoman.
int16_t RealScript(int16_t script) { return script < 0 ? int16_t{kScriptRoman} : script; }

// The characters that a script encodes in its own way.
constexpr bool IsKana(UniChar c) {
  return (c >= 0x3041 && c <= 0x30FF) || (c >= 0xFF61 && c <= 0xFF9F);
}

// ASCII letters have to be tested before letters in general. Digits, blanks and symbols leave the
// lowest four bits 0, so under kClassMask they read as kClassPunctuation.
uint16_t ClassOfCharacter(UniChar c) {
  if (c < 0x80 && u_isalpha(c)) return kClassASCIILetter;
  if (u_isalpha(c)) {
    UErrorCode error = U_ZERO_ERROR;
    return uscript_getScript(c, &error) == USCRIPT_HAN || IsKana(c) ? kClassIdeograph
                                                                    : kClassOtherLetter;
  }
  if (u_isdigit(c)) return kPunctuationDigit;
  if (u_isspace(c) || u_iscntrl(c)) return kPunctuationBlank;
  const int8_t type = u_charType(c);
  const bool symbol = type >= U_MATH_SYMBOL && type <= U_OTHER_SYMBOL;
  return symbol ? kPunctuationSymbol : kPunctuationNormal;
}

struct TransliterationRule {
  int16_t target;
  const char16_t* rules;  // ICU's names of transliterators, run one after the other
};

// The order within a rule matters: Hiragana has no halfwidth forms, so it turns into Katakana
// before it is narrowed, and halfwidth Katakana is widened before it turns into Hiragana. kToASCII
// has no row, which leaves the form alone.
constexpr TransliterationRule kTransliterations[] = {
    {kToOneByteASCII, u"Fullwidth-Halfwidth"},
    {kToTwoByteASCII, u"Halfwidth-Fullwidth"},
    {kToOneByteKatakana, u"Hiragana-Katakana; Fullwidth-Halfwidth"},
    {kToTwoByteKatakana, u"Halfwidth-Fullwidth; Hiragana-Katakana"},
    {kToTwoByteHiragana, u"Halfwidth-Fullwidth; Katakana-Hiragana"},
};

int32_t SourceOfCharacter(UniChar c) {
  // Must come before the test by script, as ICU counts fullwidth letters such as U+FF21 as Latin
  // too.
  if (c >= 0xFF01 && c <= 0xFF5E) return kFromTwoByteASCII;
  if (c >= 0xFF61 && c <= 0xFF9F) return kFromOneByteKatakana;
  if (c >= 0x30A0 && c <= 0x30FF) return kFromTwoByteKatakana;
  if (c >= 0x3041 && c <= 0x309F) return kFromTwoByteHiragana;
  // Accented letters of the Roman script go with its plain ones.
  UErrorCode error = U_ZERO_ERROR;
  const UScriptCode script = uscript_getScript(c, &error);
  const bool roman = script == USCRIPT_LATIN || script == USCRIPT_COMMON;
  return roman ? kFromASCII | kFromOneByteASCII : int32_t{kFromNative};
}

void ChangeForm(std::u16string& text, int16_t form) {
  const auto* rule = std::ranges::find(kTransliterations, form, &TransliterationRule::target);
  if (rule == std::end(kTransliterations)) return;
  UErrorCode error = U_ZERO_ERROR;
  UTransliterator* transliterator =
      utrans_openU(rule->rules, -1, UTRANS_FORWARD, nullptr, 0, nullptr, &error);
  if (U_FAILURE(error)) return;
  auto length = static_cast<int32_t>(text.size());
  int32_t limit = length;
  text.resize(text.size() * 2);  // a voiced character becomes two of one byte
  utrans_transUChars(transliterator, text.data(), &length, static_cast<int32_t>(text.size()), 0,
                     &limit, &error);
  text.resize(static_cast<size_t>(length));
  utrans_close(transliterator);
}

// Changes case first, then form. When the new form can't be encoded, the result falls back to
// `original`, which already has the new case. With both case bits set, upper case wins.
std::string Transliterated(std::u16string text, int16_t target, TextEncoding encoding) {
  std::string original, bytes, changed;
  for (UniChar& c : text) {
    const UChar32 other = target & kToUpperCase   ? u_toupper(c)
                          : target & kToLowerCase ? u_tolower(c)
                                                  : c;
    const auto character = static_cast<UniChar>(other);
    // Checked one by one, so a character without a counterpart stays while its neighbours change:
    // the upper case of µ is U+039C, which Mac Roman lacks.
    if (other <= 0xFFFF && TextFromUnicode({&character, 1}, encoding, changed)) c = character;
  }
  TextFromUnicode(text, encoding, original);
  ChangeForm(text, target & 0x00FF);
  return TextFromUnicode(text, encoding, bytes) ? bytes : original;
}

}  // namespace

TextEncoding EncodingOfScript(int16_t script) {
  TextEncoding encoding = CFStringGetSystemEncoding();
  if (script >= 0) UpgradeScriptInfoToTextEncoding(script, kLanguageUnknown, encoding);
  return encoding;
}

// Walks from the start of the text, since a second byte may have the value of a lead byte. With a
// lead byte at 0, offset 0 gives kFirstByte, 1 gives kLastByte, and a plain byte at 2 gives
// kSingleByte.
int16_t CharacterByteType(const void* text, int32_t offset, int16_t script) {
  const TextEncoding encoding = EncodingOfScript(script);
  if (CharactersOfBytes(encoding)) return kSingleByte;
  const auto* bytes = static_cast<const uint8_t*>(text);
  for (int32_t i = 0; i <= offset; ++i) {
    if (!IsLeadByte(bytes[i], encoding)) continue;
    if (i == offset) return kFirstByte;
    if (++i == offset) return kLastByte;
  }
  return kSingleByte;
}

// Both bytes of a pair give the same answer, 0x8002 for an ideograph. At a lead byte the next one
// is read too, so it must exist. Undecodable text gives 0.
uint16_t CharacterType(const void* text, int32_t offset, int16_t script) {
  const TextEncoding encoding = EncodingOfScript(script);
  const auto* bytes = static_cast<const char*>(text) + offset;
  const int16_t place = CharacterByteType(text, offset, script);
  if (place == kLastByte) --bytes;
  std::u16string character;
  if (!TextToUnicode({bytes, place == kSingleByte ? 1u : 2u}, encoding, character)) return 0;
  const uint16_t type = ClassOfCharacter(character[0]);
  return place == kSingleByte ? type : type | kClassTwoBytes;
}

bool IsWordCharacter(uint8_t code) {
  if ((code >= '0' && code <= '9') || (code >= 'A' && code <= 'Z') || (code >= 'a' && code <= 'z'))
    return true;
  // From 128 on the number alone decides, whatever the script: 128 to 159 count, later codes when
  // listed, so 174 does and 175 doesn't.
  if (code >= 128 && code < 160) return true;
  constexpr uint8_t kOthers[] = {'$', '\'', '[', ']', '_', 167, 174, 190, 203, 204, 205, 215};
  return std::find(std::begin(kOthers), std::end(kOthers), code) != std::end(kOthers);
}

int32_t GetScriptManagerVariable(int16_t variable) {
  switch (variable) {
    case kEnabledScripts: return 1;
    case kSystemScript: return kScriptRoman;
    case kKeyboardScript: return gKeyboardScript;
    default: return 0;
  }
}

OSErr SetScriptManagerVariable(int16_t, int32_t) { return 0; }

int32_t GetScriptVariable(int16_t script, int16_t variable) {
  switch (variable) {
    case kScriptApplicationFont: return kApplicationFont;
    case kScriptFlags: return CharactersOfBytes(EncodingOfScript(script)) ? kOnlySingleBytes : 0;
    case kScriptKeyboardLayout: return gKeyboardLayouts[RealScript(script)];
    default: return 0;
  }
}

OSErr SetScriptVariable(int16_t script, int16_t variable, int32_t value) {
  if (variable == kScriptKeyboardLayout) gKeyboardLayouts[RealScript(script)] = value;
  return 0;
}

// 254 becomes kScriptUnicode, 126. Other codes lose the 0x80 bit, so 0x81 and 1 both choose script
// 1.
void KeyScript(int16_t code) {
  if (code == kKeyScriptUnicode) {
    gKeyboardScript = kScriptUnicode;
  } else if (code >= 0) {
    gKeyboardScript = static_cast<int16_t>(code & ~kKeyScriptForced);
  }
}

// From 16384 on, blocks of 512 numbers belong to scripts 1, 2 and so on: 16895 still gives 1,
// 16896 gives 2.
int16_t FontToScript(int16_t font) {
  if (font < kFirstFontOfOtherScripts) return kScriptRoman;
  return static_cast<int16_t>(1 + (font - kFirstFontOfOtherScripts) / kFontsOfAScript);
}

int16_t GetSysDirection() { return 0; }

int32_t VisibleLength(const void* text, int32_t length) {
  const std::string_view bytes(static_cast<const char*>(text),
                               static_cast<size_t>(std::max(length, 0)));
  // Without a visible character the search gives npos, and npos + 1 wraps to 0. "ab \r" gives 2.
  return static_cast<int32_t>(bytes.find_last_not_of(" \t\r") + 1);
}

// The result is complete before the destination is touched, so both handles may be the same one.
// When decoding fails, the destination keeps its contents.
OSErr TransliterateText(Handle source, Handle destination, int16_t target, int32_t mask,
                        int16_t script) {
  const TextEncoding encoding = EncodingOfScript(script);
  std::u16string text;
  if (!TextToUnicode({*source, static_cast<size_t>(GetHandleSize(source))}, encoding, text)) {
    return static_cast<OSErr>(kTextUnmappable);
  }
  std::string result, part;
  for (size_t start = 0, end; start < text.size(); start = end) {
    // Reduced to yes or no, so that different kinds share a run: under kFromAll a letter (0x05)
    // and a Katakana (0x20) do. A run also keeps halfwidth Katakana beside its voice mark, which
    // ICU joins into one wide character.
    const bool wanted = SourceOfCharacter(text[start]) & mask;
    for (end = start + 1; end < text.size(); ++end) {
      if (static_cast<bool>(SourceOfCharacter(text[end]) & mask) != wanted) break;
    }
    const std::u16string run = text.substr(start, end - start);
    if (wanted) {
      result += Transliterated(run, target, encoding);
    } else {
      TextFromUnicode(run, encoding, part);
      result += part;
    }
  }
  SetHandleSize(destination, static_cast<Size>(result.size()));
  if (MemError()) return MemError();
  std::memcpy(*destination, result.data(), result.size());
  return 0;
}

}  // namespace zv
