// Which language the user's system speaks.

#include <strings.h>

#include <algorithm>

#include "platform/base/core_foundation.h"
#include "platform/files/script_manager.h"
#include "toolbox/system/intl/dialects.h"

namespace zv {
namespace {

// Old preferences name languages in English.
struct LanguageName {
  const char *name, *code;
};
constexpr LanguageName kLanguageNames[] = {{"Afrikaans", "AF"},
                                           {"Albanian", "SQ"},
                                           {"Arabic", "AR"},
                                           {"Assamese", "AS"},
                                           {"Azerbaijani", "AZ"},
                                           {"Byelorussian", "BE"},
                                           {"Bulgarian", "BG"},
                                           {"Bengali - Bangla", "BN"},
                                           {"Catalan", "CA"},
                                           {"Czech", "CS"},
                                           {"Danish", "DA"},
                                           {"German", "DE"},
                                           {"Divehi", "DIV"},
                                           {"Greek", "EL"},
                                           {"English - American", "EN"},
                                           {"Spanish", "ES"},
                                           {"Estonian", "ET"},
                                           {"Basque", "EU"},
                                           {"Faeroese", "FO"},
                                           {"Finnish", "FI"},
                                           {"French", "FR"},
                                           {"Persian", "FA"},
                                           {"Galician", "GL"},
                                           {"Gujarati", "GU"},
                                           {"Hindi", "HI"},
                                           {"Croatian", "HR"},
                                           {"Hungarian", "HU"},
                                           {"Armenian", "HY"},
                                           {"Indonesian", "IN"},
                                           {"Icelandic", "IS"},
                                           {"Italian", "IT"},
                                           {"Hebrew", "IW"},
                                           {"Japanese", "JA"},
                                           {"Georgian", "KA"},
                                           {"Kazakh", "KK"},
                                           {"Kannada", "KN"},
                                           {"Korean", "KO"},
                                           {"Kashmiri", "KS"},
                                           {"Konkani", "KOK"},
                                           {"Kirghiz", "KY"},
                                           {"Lithuanian", "LT"},
                                           {"Latvian - Lettish", "LV"},
                                           {"Macedonian", "MK"},
                                           {"Malayalam", "ML"},
                                           {"Manipuri", "MNI"},
                                           {"Mongolian", "MN"},
                                           {"Marathi", "MR"},
                                           {"Malay", "MS"},
                                           {"Nepali", "NE"},
                                           {"Dutch", "NL"},
                                           {"Norwegian", "NO"},
                                           {"Oriya", "OR"},
                                           {"Punjabi", "PA"},
                                           {"Polish", "PL"},
                                           {"Portuguese", "PT"},
                                           {"Romanian", "RO"},
                                           {"Russian", "RU"},
                                           {"Sanskrit", "SA"},
                                           {"Sindhi", "SD"},
                                           {"Slovak", "SK"},
                                           {"Slovenian", "SL"},
                                           {"Serbian", "SR"},
                                           {"Swedish", "SV"},
                                           {"Swahili", "SW"},
                                           {"Syriac", "SYR"},
                                           {"Tamil", "TA"},
                                           {"Tegulu", "TE"},
                                           {"Thai", "TH"},
                                           {"Turkish", "TR"},
                                           {"Tatar", "TT"},
                                           {"Ukrainian", "UK"},
                                           {"Urdu", "UR"},
                                           {"Uzbek", "UZ"},
                                           {"Vietnamese", "VI"},
                                           {"Chinese", "ZH"}};

bool TakeLanguageOf(const std::string& locale, int16_t& language) {
  int16_t found;
  if (LocaleStringToLangAndRegionCodes(locale.c_str(), found) != 0) return false;
  language = found;
  return true;
}

std::string AsciiOf(const CFObject* object) {
  const auto* string = dynamic_cast<const CFString*>(object);
  std::string text;
  if (string) TextFromUnicode(string->text, kTextEncodingASCII, text);
  return text;
}

int16_t PreferredLanguage() {
  int16_t language = kLanguageUnknown;
  const auto preference = CFPreferencesCopyAppValue(CFSTR("AppleLanguages"), CFSTR(""));
  const auto* languages = dynamic_cast<const CFArray*>(preference.get());
  if (!languages || languages->values.empty()) return language;

  const std::string first = AsciiOf(languages->values.front().get());
  TakeLanguageOf(first, language);
  const auto* named = std::ranges::find_if(kLanguageNames, [&](const LanguageName& row) {
    return strcasecmp(row.name, first.c_str()) == 0;
  });
  if (named != std::end(kLanguageNames) && TakeLanguageOf(named->code, language)) {
    const auto ofDock = CFPreferencesCopyAppValue(CFSTR("loc"), CFSTR("com.apple.dock"));
    TakeLanguageOf(AsciiOf(ofDock.get()), language);
  }
  return language;
}

int16_t ScriptOf(TextEncoding encoding) {
  int16_t script = kScriptRoman, language;
  RevertTextEncodingToScriptInfo(encoding, script, language);
  return script;
}

}  // namespace

int16_t GetSystemLanguage() {
  int16_t script, language = kLanguageUnknown;
  RevertTextEncodingToScriptInfo(CFStringGetSystemEncoding(), script, language);
  return language != kLanguageUnknown ? language : PreferredLanguage();
}

int16_t GetSystemScriptCode() { return ScriptOf(CFStringGetSystemEncoding()); }
int16_t GetApplicationScriptCode() { return ScriptOf(GetApplicationTextEncoding()); }

void GetSystemEncodingName(VString& name) {
  name.SetUniChars(GetTextEncodingName(CFStringGetSystemEncoding()));
}

}  // namespace zv
