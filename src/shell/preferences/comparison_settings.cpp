// How texts are sorted, and where "@" stands for other characters. The server compares, so it takes
// the second one over when it opens the database the next time.
#include "lang/tokens/vocabulary.h"
#include "platform/files/resources.h"
#include "resources/forms/shell/preferences.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "shell/preferences/setting_choice.h"
#include "shell/preferences/settings_table.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr char kWildcard[] = "bstrcomp";
constexpr OSType kSortMode = "DICS"_4, kWildcardSetting = "cmps"_4;
// The wildcard choice waits under this number. The value in use, under kOfStructure, is only read
// here.
constexpr int16_t kOfNextOpening = -2;
// In the order of kSortOrderTexts, whose entries are used from 1 on: the first mode takes text 1.
// A new mode needs its text at the matching place.
constexpr int16_t kModes[] = {kSortByTables, kSortByScript, kSortGerman};
constexpr ResType kLanguage = "TRI2"_4;
constexpr int16_t kLanguageOfDatabase = -3;

SettingChoice gMode("xcompmode"), gLanguage("xtricresbase");  // there is one such dialog at a time

int32_t WildcardInUse() { return ReadPrefLong(kWildcardSetting, kOfStructure, 0); }
// Falls back to the value in use as long as nothing else was chosen. If 0 is in use and 1 was
// chosen, the page shows the box ticked.
int32_t WildcardChosen() { return ReadPrefLong(kWildcardSetting, kOfNextOpening, WildcardInUse()); }

// Each 'ZvTR' of the program names a language, and begins with its code.
void ShowLanguages(DialogContext& dialog) {
  constexpr ResType kDescription = "ZvTR"_4;
  NameChoice languages;
  languages.Add(GetIndexedString(kOneOrderForAllText), kUsualTextLanguage);
  for (int16_t i = 1; i <= CountResources(kDescription); ++i) {
    const Handle description = GetIndResource(kDescription, i);
    // The code takes two bytes, so a shorter resource can't be read and is left out.
    if (!description || GetHandleSize(description) < Size{sizeof(be16)}) continue;
    Str255 name = {};
    GetResInfo(description, nullptr, nullptr, name);
    languages.Add(PView(name), *HPtr<be16>(description));
  }
  // Without a stored language this selects the entry added first, the one order for all text.
  languages.SelectNumber(ReadPrefShort(kLanguage, kLanguageOfDatabase, kUsualTextLanguage));
  gLanguage.Show(dialog, std::move(languages));
}

void Load(DialogContext& dialog) {
  NameChoice modes;
  for (size_t i = 0; i < std::size(kModes); ++i)
    modes.Add(GetIndexedString(kSortOrderTexts[i + 1]), kModes[i]);
  modes.SelectNumber(ReadPrefShort(kSortMode, kOfStructure, kSortByTables));
  gMode.Show(dialog, std::move(modes));
  ShowLanguages(dialog);
  SetDialogNumVariable(dialog, kWildcard, WildcardChosen() != 0);
}

bool Check(DialogContext& dialog) {
  // Both sides are reduced to yes or no, since the stored number need not be 1. The comparison is
  // with the last choice, not with the value in use, so the question comes only when this visit
  // changes it.
  const bool isOther = (GetDialogNumVariable(dialog, kWildcard) != 0) != (WildcardChosen() != 0);
  return !isOther || AlertOK(dialog.form->GetWindow(), GetIndexedString(kAskNextOpeningText));
}

void Store(DialogContext& dialog) {
  // Only what was changed is written; settings left alone keep their stored values, or stay
  // without one.
  if (const auto mode = gMode.Changed(dialog)) WritePrefShort(kSortMode, kOfStructure, *mode);
  if (const auto language = gLanguage.Changed(dialog)) {
    WritePrefShort(kLanguage, kLanguageOfDatabase, *language);
    UpdateSortOrder(true);
  }
  const int32_t wildcard = GetDialogNumVariable(dialog, kWildcard) != 0;
  // Compared as yes or no again: a stored 5 with the box still ticked is not replaced by 1.
  if (wildcard != (WildcardChosen() != 0))
    WritePrefLong(kWildcardSetting, kOfNextOpening, wildcard);
}

}  // namespace

void InstallComparisonSettings() {
  RegisterPreferencePage(
      {.formPage = kComparisonPreferences, .Load = Load, .Check = Check, .Store = Store});
}

}  // namespace zv
