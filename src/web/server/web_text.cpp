/*
 * Converts text between the program's character set and what browsers and other programs send or
 * expect, and writes it for HTML and URLs. Going out, bytes pass through a map or become
 * references such as "&#8804;", depending on the settings. Coming in, text is tried as UTF-8 first
 * and then as the page's set, with Unicode as the step between. A comparison with the way back
 * shows what the program's set lacks. The conversions read gWebSettings at each call, so a change
 * of the character set applies at once.
 */
#include "web/server/web_text.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "platform/base/text_encodings.h"
#include "platform/files/resources.h"
#include "resources/web/server.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/outside_text.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/string.h"
#include "toolbox/core/string_converter.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"
#include "web/server/web_settings.h"
#include "xml/dom/xml_text.h"
#include "xml/http/http_text.h"
#include "xml/soap/xsd_values.h"

namespace zv {
namespace {

// 0x7F, a control character, counts as not plain and is escaped like the bytes above it.
constexpr uint8_t kLastPlainByte = 0x7E;

// The program's own maps for browsers of Western Europe. Null: they are missing.
const uint8_t* IsoMap(int16_t id) {
  // Mapped looks up any byte without a check, so a map with fewer than 256 entries counts as
  // missing. The pointer leads into the resource itself, not to a copy.
  const Handle map = GetResource("ISO "_4, id);
  return map && GetHandleSize(map) >= 256 ? reinterpret_cast<const uint8_t*>(*map) : nullptr;
}

// In these sets a byte may be half of a character, so a map from byte to byte would break the
// text.
bool IsTwoByteSet(int32_t set) { return set >= 1 && set <= 3; }

// Null: bytes stay as they are.
const uint8_t* MapToWeb() {
  // Set 0 uses the program's own map, sets 1 to 3 none, and the others the map from the settings.
  const int32_t set = gWebSettings.characterSet;
  if (set == 0) return IsoMap(0);
  return IsTwoByteSet(set) ? nullptr : gWebSettings.toWeb.data();
}

// Has to choose as MapToWeb does, or text would come back changed.
const uint8_t* MapFromWeb() {
  const int32_t set = gWebSettings.characterSet;
  if (set == 0) return IsoMap(1);
  return IsTwoByteSet(set) ? nullptr : gWebSettings.fromWeb.data();
}

uint8_t Mapped(const uint8_t* map, char character) {
  const auto byte = static_cast<uint8_t>(character);
  return map ? map[byte] : byte;
}

bool MeansSomethingInHtml(uint8_t byte) {
  // Brackets are escaped just when tags stand in brackets, so that a value that holds one isn't
  // taken for a tag.
  constexpr std::string_view kMarks = "\"%&<=>";
  const bool isBracket = byte == '[' || byte == ']';
  return kMarks.find(static_cast<char>(byte)) != kMarks.npos ||
         (isBracket && gWebSettings.tagsAreComments == 0);
}

void AppendReference(std::string& text, uint32_t character) {
  text += "&#" + std::to_string(character) + ';';
}

UniChar UnicodeOf(char character) {
  // Stays 0 if the converter delivers nothing.
  UniChar unicode = 0;
  DefaultConverter().ToUnicode(kMacCharSet, {&character, 1}, {&unicode, 1});
  return unicode;
}

// With letters that look alike, or "?", for what the program's set lacks.
std::string FromUnicode(std::u16string_view text) {
  return std::string(std::string_view(ByteView(text, kMacCharSet, DefaultConverter())));
}

// Conversion replaces what it can't express, so the way back differs: a character that became "?"
// returns as "?" and not as itself.
bool IsSame(const std::string& own, std::u16string_view text) {
  return VText(PView(own)).GetView() == text;
}

// Such bytes mean the same in UTF-8 and in the page's set, so they don't tell which one was used.
bool IsPlain(std::string_view text) {
  return std::ranges::all_of(text, [](char c) { return static_cast<uint8_t>(c) < 0x80; });
}

// Nothing: it is another set, or can't be told from others.
std::optional<std::u16string> ReadUtf8(std::string_view text) {
  std::u16string unicode;
  if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);  // the mark of some editors
  if (IsPlain(text) || !TextToUnicode(text, kTextEncodingUTF8, unicode)) return {};
  // Some systems send a letter and its accent apart. Joined, they can match one character of the
  // program's set.
  return ComposeUnicode(unicode);
}

// Also tells whether the program's set lacks some.
void AppendEntered(std::u16string_view text, EnteredText& entered) {
  const std::string own = FromUnicode(text);
  entered.text += own;
  // Once a part has lost something, later parts can't set this back.
  entered.isWhole &= IsSame(own, text);
}

// What it shows in browsers. The maps have another letter for some of its bytes, so that each has a
// partner. Nothing: the settings name another set.
std::optional<std::u16string> ReadPageSet(std::string_view text) {
  const UniChar* characters = CharactersOfBytes(kTextEncodingWindowsLatin1);
  if (gWebSettings.characterSet != 0 || !characters) return {};
  std::u16string unicode;
  for (const char byte : text) {
    constexpr UniChar kNoCharacter = 0xFFFF;
    const UniChar character = characters[static_cast<uint8_t>(byte)];
    // Bytes that stand for no character still give one unit, so the text keeps its length.
    unicode += character == kNoCharacter ? u'?' : character;
  }
  return unicode;
}

// Of characters that take two places.
constexpr uint32_t kFirstHalf = 0xD800, kSecondHalf = 0xDC00;

// Codes from 0x10000 on are split into two units. 0x1F600 less 0x10000 is 0xF600: its upper bits,
// 0x3D, give 0xD83D, and the remaining 0x200 gives 0xDE00. Codes past the end of Unicode become
// "?".
std::u16string CharacterOfCode(int32_t code) {
  constexpr int32_t kFirstPair = 0x10000, kLast = 0x10FFFF;
  if (code > kLast) return u"?";
  if (code < kFirstPair) return {static_cast<UniChar>(code)};
  code -= kFirstPair;
  return {static_cast<UniChar>(kFirstHalf + (code >> 10)),
          static_cast<UniChar>(kSecondHalf + code % 1024)};
}

// In the set of the page, which has "&#8804;" for characters that it lacks.
EnteredText FromPage(std::string_view text) {
  // Lower references stay as they were typed: "&#60;" remains these five characters.
  constexpr int32_t kFirstReference = 128;
  EnteredText entered;
  std::u16string unicode;  // not in there yet: "u" and the two dots behind it are one letter
  const auto append = [&](std::string_view part) {
    if (const std::optional<std::u16string> read = ReadPageSet(part)) {
      unicode += *read;
      return;
    }
    // In other sets the part is mapped byte by byte. Characters from references that still wait
    // must go out first, or they would land behind it.
    AppendEntered(ComposeUnicode(std::exchange(unicode, {})), entered);
    entered.text += WebConvertFromWeb(part);
  };
  // In "a&#8804;b" the mark is at 1 and the digits end at 7, where the semicolon is. So "a" is
  // appended, then the character, and done becomes 8, which leaves "b" for the end. Whatever isn't
  // a full reference stays between done and the next find and is appended as text.
  size_t done = 0, start = 0;
  while ((start = text.find("&#", start)) != text.npos) {
    size_t end = start + 2;
    const std::optional<int32_t> code = ParseDecimalRun(text, end);
    if (code && *code >= kFirstReference && text.substr(end, 1) == ";") {
      append(text.substr(done, start - done));
      unicode += CharacterOfCode(*code);
      done = end + 1;
    }
    start = end;
  }
  append(text.substr(done));
  AppendEntered(ComposeUnicode(unicode), entered);
  return entered;
}

// With "%" among them, a text that is already encoded is encoded again: "%20" becomes "%2520".
constexpr std::string_view kMarksInUrls = "\"%&<=>";

bool StaysInUrl(char character, std::string_view marks) {
  const auto byte = static_cast<uint8_t>(character);
  // Spaces, control characters and bytes above 0x7E don't stay, whatever the marks are.
  return byte > ' ' && byte <= kLastPlainByte && marks.find(character) == marks.npos;
}

std::string EncodeUrl(std::string_view text, std::string_view marks) {
  std::string encoded;
  // Encoding works on bytes of UTF-8, so one character may give several codes: "é" becomes C3 and
  // A9, each encoded by itself.
  for (const char character : Utf8OfProgramText(text))
    if (StaysInUrl(character, marks))
      encoded += character;
    else
      AppendURLByte(encoded, static_cast<uint8_t>(character));
  return encoded;
}

// Of the program's own set, as pages for Western Europe write its characters.
std::array<std::string, 256> CharactersInPages() {
  std::array<std::string, 256> written;
  const uint8_t* map = IsoMap(0);
  const UniChar* shown = CharactersOfBytes(kTextEncodingWindowsLatin1);
  for (size_t i = 0; i < written.size(); ++i) {
    const char character = static_cast<char>(i);
    const uint8_t byte = Mapped(map, character);
    const UniChar unicode = UnicodeOf(character);
    // A mapped byte is used when browsers show the right character for it. Otherwise the map has a
    // substitute there, and a reference names the real character: "≤" becomes "&#8804;". ASCII
    // skips the test.
    if (i < 0x80 || !shown || shown[byte] == unicode)
      written[i] = static_cast<char>(byte);
    else
      AppendReference(written[i], unicode);
  }
  return written;
}

// Numbers have a point, as browsers send them, or the comma that people here write.
std::string WithPoint(std::string_view number) {
  std::string text(number);
  // A text with a point is left alone, so a separator in "1,234.5" isn't turned into a second
  // point. With a comma as separator, "3,5" becomes "3.5".
  if (text.find('.') == text.npos) std::ranges::replace(text, gSettings.decimalSeparator, '.');
  return text;
}

// "00/00/00", or nothing.
bool IsEmptyDate(PView text) { return text.find_first_not_of("0 /.-") == text.npos; }

}  // namespace

std::string WebConvertBuffer(std::string_view text, WebEscaping escaping, bool escapesColon) {
  // HTML goes a way of its own, which names characters by their Unicode numbers and doesn't use
  // the maps.
  if (escaping == WebEscaping::kHtml) return WebEscapeHtml(text);
  const uint8_t* map = MapToWeb();
  std::string converted;
  converted.reserve(text.size());
  for (const char character : text) {
    const uint8_t byte = Mapped(map, character);
    // Tested after mapping, because the mapped byte is the one that is sent.
    const bool stays = StaysInUrl(static_cast<char>(byte), kMarksInUrls);
    if (escaping == WebEscaping::kUrl && (!stays || (byte == ':' && escapesColon)))
      AppendURLByte(converted, byte);
    else
      converted += static_cast<char>(byte);
  }
  return converted;
}

std::string WebEscapeHtml(std::string_view text) {
  const bool isTwoByte = IsTwoByteSet(gWebSettings.characterSet);
  std::string escaped;
  escaped.reserve(text.size() + text.size() / 8);
  for (size_t i = 0; i < text.size(); ++i) {
    const auto byte = static_cast<uint8_t>(text[i]);
    if (byte > kLastPlainByte) {
      // Both bytes are copied and the second is skipped, since by itself it could look like a
      // mark. A lone byte falls through to the cases below.
      if (isTwoByte && CharacterCodeAt(text, i).bytes == 2)
        escaped.append(text, i++, 2);
      else if (gWebSettings.extendedCharacters)
        escaped += text[i];
      else
        AppendReference(escaped, UnicodeOf(text[i]));
    } else if (MeansSomethingInHtml(byte)) {
      // For ASCII the byte is also the Unicode number: "<" becomes "&#60;".
      AppendReference(escaped, byte);
    } else {
      escaped += text[i];
    }
  }
  return escaped;
}

std::string WebConvertFromWeb(std::string_view text) {
  std::string converted(text);
  // Without a map the text comes back unchanged.
  if (const uint8_t* map = MapFromWeb())
    for (char& character : converted) character = static_cast<char>(Mapped(map, character));
  return converted;
}

// Marks aren't escaped, as a page consists of tags as well as text.
std::string WebConvertPage(std::string_view page) {
  if (gWebSettings.characterSet != 0) return WebConvertBuffer(page, WebEscaping::kNone);
  // Built at the first page and kept. It depends on the program's resources and not on the
  // settings, so it stays valid when these change.
  static const std::array<std::string, 256> characters = CharactersInPages();
  std::string converted;
  converted.reserve(page.size());
  for (const char character : page) converted += characters[static_cast<uint8_t>(character)];
  return converted;
}

// Plain ASCII answers False, although it is valid UTF-8.
bool IsUtf8Text(std::string_view bytes) { return ReadUtf8(bytes).has_value(); }

std::string ReadForeignText(std::string_view text) {
  const std::optional<std::u16string> unicode = ReadUtf8(text);
  return WithoutFragmentMarks(unicode ? FromUnicode(*unicode) : WebConvertFromWeb(text));
}

std::string ReadForeignPage(std::string_view page) {
  std::optional<std::u16string> unicode = ReadUtf8(page);
  if (!unicode) unicode = ReadPageSet(page);
  if (!unicode) return WebConvertFromWeb(page);
  std::string own = FromUnicode(*unicode);
  // Usually nothing is lost and the text can go as a whole. If something is, the loop below goes
  // through it again and writes just the missing characters as references.
  if (IsSame(own, *unicode)) return own;
  own.clear();
  uint32_t firstHalf = 0;
  for (const UniChar character : *unicode) {
    if (character >> 10 == kFirstHalf >> 10) {
      firstHalf = character;
    } else if (character >> 10 == kSecondHalf >> 10) {
      // Joins the two units again: 0xD83D and 0xDE00 give 0x10000 + 0xF400 + 0x200, which is
      // 0x1F600, written as "&#128512;".
      AppendReference(own, 0x10000 + ((firstHalf - kFirstHalf) << 10) + (character - kSecondHalf));
    } else if (character < 0x80) {
      own += static_cast<char>(character);
    } else if (const std::string one = FromUnicode({&character, 1}); IsSame(one, {&character, 1})) {
      own += one;
    } else {
      AppendReference(own, character);
    }
  }
  return own;
}

EnteredText TakeEnteredText(std::string_view text, EnteredIn set) {
  EnteredText entered;
  if (const std::optional<std::u16string> unicode = ReadUtf8(text)) {
    // In UTF-8 a reference is text that somebody typed, so it isn't decoded here.
    AppendEntered(*unicode, entered);
  } else if (set == EnteredIn::kPageSet || !IsPlain(text)) {
    entered = FromPage(text);
  } else {
    entered.text = text;
  }
  entered.text = TextFromOutside(std::move(entered.text));
  return entered;
}

std::string URLDecodeAndConvert(std::string_view text) {
  // The codes are resolved first, because a character in UTF-8 may be spread over several of them.
  return TextFromOutside(ReadForeignText(URLDecode(text)));
}

// These differ in what they protect. A path encodes "&" and "="; a query keeps them, as they
// separate its parts; the rest of an address also keeps "%", so codes that it already has survive.
std::string EncodeUrlPath(std::string_view path) { return EncodeUrl(path, kMarksInUrls); }
std::string EncodeUrlQuery(std::string_view query) { return EncodeUrl(query, "\"%<>"); }
std::string EncodeUrlRest(std::string_view address) { return EncodeUrl(address, {}); }

std::string IPAddressToText(uint32_t address) {
  return std::to_string(address >> 24) + '.' + std::to_string(address >> 16 & 255) + '.' +
         std::to_string(address >> 8 & 255) + '.' + std::to_string(address & 255);
}

std::optional<OwnedValue> WebTextToValue(std::string_view text, const TypedValue& like) {
  const PStr<80> shortText = text;
  // Turns False when a text isn't a value of the wanted type, and the caller then gets nothing
  // instead of a zero.
  bool fits = true;
  OwnedValue value;
  value.type = like.type;
  switch (like.type) {
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64: fits = ParseXsdValue(WithPoint(text), value); break;
    case kZvDate:
      value.date = ParseDate(shortText);
      // A day of 0 means that no date was read. That is accepted for an empty field or "00/00/00",
      // but not for other text.
      fits = value.date.day != 0 || IsEmptyDate(shortText);
      break;
    case kZvBoolean:  // browsers send "on" for a ticked box without a value
      value.boolean = text == "on" || text == "true" || PStringToLong(shortText) != 0;
      break;
    case kZvTime: fits = ParseXsdValue(text, value); break;
    case kZvBlob:
      value.bytes = {static_cast<int32_t>(text.size()), NewHandleOf(text.data(), text.size())};
      // Without memory for the bytes the answer is an undefined value, not a text that doesn't
      // fit.
      if (!value.bytes.data) MakeUndefined(value);
      break;
    default:
      MakeUndefined(value);
      if (like.type == kZvString) DuplicateValue(like, value);
      // Text beyond the longest that the program holds is cut off before it is converted.
      SetValueFromText(TextFromOutside(std::string(text.substr(0, kMaxTextLength))), value);
  }
  return fits ? std::optional(std::move(value)) : std::nullopt;
}

std::string WebCharacterSetName() {
  // The user's own set has no name that browsers would know.
  if (gWebSettings.characterSet == WebSettings::kUserDefinedSet) return {};
  // The texts start one place before set 0, hence the 1.
  std::string name(GetIndexedString(kCharacterSetTexts[gWebSettings.characterSet + 1]).View());
  // "ISO-8859-1 (Western)"
  if (const size_t comment = name.find('('); comment != name.npos && comment >= 2)
    name.resize(comment - 1);
  return name;
}

}  // namespace zv
