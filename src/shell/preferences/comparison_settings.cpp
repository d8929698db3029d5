// How texts are sorted, and where "@" stands for other characters. The server compares, so it takes
// the second one over when it opens the database the next time.
#include <algorithm>

#include "data/structure/chooser_names.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "shell/preferences/settings_table.h"
#include "toolbox/core/alerts.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

constexpr char kMode[] = "xcompmode", kWildcard[] = "bstrcomp";
constexpr OSType kSortMode = "DICS"_4, kWildcardSetting = "cmps"_4;
constexpr int16_t kOfNextOpening = -2;
constexpr int16_t kModes[] = {kSortByTables, kSortByScript, kSortGerman};

int32_t WildcardInUse() { return ReadPrefLong(kWildcardSetting, kOfStructure, 0); }
int32_t WildcardChosen() { return ReadPrefLong(kWildcardSetting, kOfNextOpening, WildcardInUse()); }

void Load(DialogContext& dialog) {
  constexpr int16_t kModeNames = 11138;
  NameChoice modes;
  for (size_t i = 0; i < std::size(kModes); ++i)
    modes.Add(GetIndexedString(kModeNames, static_cast<int16_t>(i + 1)), kModes[i]);
  modes.SelectNumber(ReadPrefShort(kSortMode, kOfStructure, kSortByTables));
  DefineDialogVariable(dialog, kMode, std::move(modes.names), true);
  SetDialogNumVariable(dialog, kWildcard, WildcardChosen() != 0);
}

bool Check(DialogContext& dialog) {
  constexpr int16_t kQuestions = 1058, kAtNextOpening = 10;
  const bool isOther = (GetDialogNumVariable(dialog, kWildcard) != 0) != (WildcardChosen() != 0);
  return !isOther ||
         AlertOK(dialog.form->GetWindow(), GetIndexedString(kQuestions, kAtNextOpening));
}

void Store(DialogContext& dialog) {
  const int32_t chosen = GetDialogNumVariable(dialog, kMode);
  const int16_t stored = ReadPrefShort(kSortMode, kOfStructure, kSortByTables);
  const bool isMode = chosen >= 1 && chosen <= std::ssize(kModes);
  if (isMode && kModes[chosen - 1] != stored && std::ranges::count(kModes, stored) > 0)
    WritePrefShort(kSortMode, kOfStructure, kModes[chosen - 1]);
  const int32_t wildcard = GetDialogNumVariable(dialog, kWildcard) != 0;
  if (wildcard != (WildcardChosen() != 0))
    WritePrefLong(kWildcardSetting, kOfNextOpening, wildcard);
}

}  // namespace

void InstallComparisonSettings() {
  RegisterPreferencePage(
      {.formPage = kComparisonPreferences, .Load = Load, .Check = Check, .Store = Store});
}

}  // namespace zv
