// Languages by dialect code, and what older documents, fonts and keyboards name them by.
//
// A dialect code has the language in its low ten bits and the country's variety above them: 1033
// is American English, 1036 French, 3084 Canadian French. Structures and documents store it.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/base/text_encodings.h"
#include "toolbox/core/array_kinds.h"

namespace zv {

constexpr int32_t kDefaultDialect = -2;  // wherever a dialect is asked for; so are 0 and -1
constexpr int32_t kAmericanEnglish = 1033;

constexpr int32_t LanguageOfDialect(int32_t dialect) { return dialect & 0x3FF; }
// The variety that stands for the whole language.
constexpr int32_t PrimaryDialect(int32_t dialect) { return LanguageOfDialect(dialect) | 0x400; }

// Languages that are written with the same two code pages.
struct CodePageFamily {
  std::string_view name;
  TextEncoding mac, windows;
};
constexpr int32_t kCodePageFamilies = 17;

int32_t DialectToFamily(int32_t dialect);              // -1: none
const CodePageFamily* GetFamilyInfo(int32_t dialect);  // null: none

// Languages by the numbers that text_encodings.h uses: English 0, French 1 ...
int32_t LanguageToDialect(int16_t language);
int16_t DialectToLanguage(int32_t dialect);  // -1: none

// Scripts are those of script_manager.h.
std::optional<int16_t> DialectToScript(int32_t dialect);
std::optional<int16_t> DialectToKeyboardID(int32_t dialect);  // its script's keyboard layout
int32_t ScriptToDialect(int16_t script);                      // kDefaultDialect: none

// Appends the dialects that a user can choose from, and their names. Either may be null.
void GetDialectNames(VArrayLong* dialects, VArrayString* names);

// The number by which documents in RTF name the characters of a font, for the language of a
// dialect. 0 and below: the language of that dialect's converter.
int32_t DialectToFontCharset(int32_t language);

int16_t GetSystemScriptCode();
int16_t GetApplicationScriptCode();
int16_t GetSystemLanguage();
void GetSystemEncodingName(VString& name);  // "Western (Mac OS Roman)"

}  // namespace zv
