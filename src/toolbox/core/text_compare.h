// Comparing, searching and cleaning 8-bit texts as the database does: by its tables of character
// order and its sort mode, with a wildcard in queries. Positions count from 1, 0 means absent.
#pragma once

#include <string>
#include <string_view>

#include "toolbox/core/pstring.h"
#include "toolbox/core/settings.h"
#include "zvvalue.h"

namespace zv {

enum TextOrder : int16_t {
  kTextsEqual = 0,  // or the text matches the pattern
  kFirstTextAfter = 1,
  kFirstTextBefore = 2,
};

// Case and accents folded, sorted as the language of the texts does.
const OrderingTables& SystemOrderingTables();

// The two letters of a language, as the setting of a database holds them: "SV" for Swedish. 0 and
// the usual code stand for none: then texts have the same order on every machine.
constexpr int16_t kUsualTextLanguage = 0x4444;
void UseTextLanguage(int16_t code);

// Three questions, each with its own answer. To the first two "@" is a character like any other.
bool AreTextsEqual(std::string_view first, std::string_view second);
bool BeginsWithText(std::string_view text, std::string_view beginning);
// The wildcard in the pattern stands for any characters.
bool MatchesTextPattern(std::string_view text, std::string_view pattern);

// Equal texts have the same key, and keys compare byte by byte as CompareTextBytes orders texts in
// a query. What a text begins with, its key begins with, unless the settings compare by script.
std::string TextKey(std::string_view text);
bool HaveTextKeysBeginnings();
// Changes with the settings: keys that were kept under another name are void.
std::string TextKeysName();

// "ss" in place of each sharp s, as the German sort mode reads them.
std::string WithoutSharpS(std::string_view text);

// In a query, the second text is a pattern whose wildcards match any characters; else the texts are
// ordered for sorting, and only equal bytes are equal.
TextOrder CompareTextBytes(std::string_view first, std::string_view second, bool isQuery);
inline TextOrder CompareTextsWithFlag(PView first, PView second, bool isQuery) {
  return CompareTextBytes(first, second, isQuery);
}
inline TextOrder CompareTexts(PView first, PView second) {
  return CompareTextBytes(first, second, true);
}
inline TextOrder CompareTextRuns(std::string_view first, std::string_view second) {
  return CompareTextBytes(first, second, true);
}

// To sort many texts: their keys compare byte by byte. False: the settings order texts by rules
// that have no keys, and CompareTextBytes has to.
bool GetTextSortKey(std::string_view text, std::string& key);

TextOrder CompareTextsInHandle(const ZvText& first, const ZvText& second);

// Names may hold an encoded reference in place of a text: five bytes, a tag from 0 to 7 and a
// 32-bit number. CompareKeyStringsNumeric orders two of those by their numbers, everything else as
// texts.
TextOrder CompareKeyStrings(PView first, PView second);
TextOrder CompareKeyStringsNumeric(PView first, PView second);

// Byte for byte; in two-byte scripts a match begins where a character does.
int32_t FindPStringScriptAware(PView pattern, PView text);
// By the classes of the characters. Texts of the same length match whole or not at all.
int32_t MatchTextByOrdering(std::string_view pattern, std::string_view text);

// Puts the replacement in place of the first "^".
void ReplaceInPascalString(PBuffer destination, PView text, PView replacement);

// Characters as numbers: one byte, or two with the lead byte first. 0 in an empty text.
int32_t FirstCharacterCode(PView text);
struct CharacterCode {
  int32_t code = 0;
  int32_t bytes = 0;
};
CharacterCode CharacterCodeAt(std::string_view text, size_t offset);
// False for both halves of a two-byte character.
bool IsSingleByteAt(std::string_view text, size_t offset);
int32_t DigitOfCharacter(int32_t code);  // -1: none

// The symbol of the language that begins with a character, as an item of its list; 0: none.
int16_t BinarySearchSortedTable(int32_t characterCode);
// The bytes of a code without its leading zeros.
PStr<4> FourCharCodeToPString(uint32_t code);

// Cuts without splitting a two-byte character.
void TruncatePString(PBuffer text, int32_t maxLength);
// Makes a name of it: no spaces around it, "_" for control characters, but for the very last one.
void CleanUpPString(PBuffer name);

// Upper case in place; accents stay.
void UpperPString(char* text, int32_t length);
void UppercaseTextInBuffer(char* text, int32_t length);
uint8_t UpperChar(uint8_t character);  // without its accent
uint8_t UpperCharKeepDiacritics(uint8_t character);
// The form in which names are the same whatever their case and accents. In two-byte scripts the
// letters become lower case, and the sort mode may ask for one kind of kana.
std::string UpperCaseStripDiacriticsHandle(std::string_view text);

}  // namespace zv
