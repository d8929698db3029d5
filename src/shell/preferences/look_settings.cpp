// Which look the forms have. Newer structures leave that to each computer.
#include "data/structure/structure_prefs.h"
#include "resources/forms/shell/preferences.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "shell/preferences/setting_choice.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

constexpr ResType kLook = "Look"_4;
constexpr char kEveryLook[] = "xinterf";
constexpr int16_t kAutomatic = -1;

// What is stored is the look's number less `offset`, or -1.
struct LookSetting {
  // `id` is the resource that holds the stored byte.
  int16_t id, offset;
  SettingChoice choice;
};
LookSetting gLooks[] = {{128, 1, SettingChoice(kEveryLook)},  // of all clients; else of each kind:
                        {3, 0, SettingChoice("xinterfmac")},
                        {2, 0, SettingChoice("xinterfwin")}};

bool IsChosenHere() {
  // From version 15 on the answer is no, and so it is without structure preferences.
  constexpr uint8_t kFirstWithoutChoice = 15;
  const StructurePrefs* prefs = GetStructurePrefs();
  return prefs && prefs->version < kFirstWithoutChoice;
}

void EnableKinds(DialogContext& dialog) {
  // 1 is the first entry, the automatic one. While one look is set for all clients, those of each
  // kind can't be chosen.
  const bool isAutomatic = GetDialogNumVariable(dialog, kEveryLook) == 1;
  for (const char* variable : {"xinterfmac", "xinterfwin"})
    EnableDialogVariable(dialog, variable, isAutomatic);
}

void Load(DialogContext& dialog) {
  for (LookSetting& look : gLooks) {
    // Starts as automatic, since the result of the read isn't tested.
    int8_t stored = kAutomatic;
    ReadPrefResource(kLook, look.id, &stored, sizeof stored, kStructurePreferences);
    NameChoice names;
    for (int16_t item = 1;; ++item) {
      const PStr<255> name = GetIndexedString(kLookTexts[item]);
      // The empty text after the last look ends the list.
      if (name.IsEmpty()) break;
      // Item 1 is -1 in each list. Item 2 becomes 0 with offset 1, and 1 with offset 0.
      names.Add(name, item == 1 ? kAutomatic : static_cast<int16_t>(item - 1 - look.offset));
    }
    names.SelectNumber(stored);
    look.choice.Show(dialog, std::move(names));
  }
  ShowDialogNamedObject(dialog, "xinterf@", IsChosenHere());
  EnableKinds(dialog);
}

void Hit(DialogContext& dialog, PView object) {
  if (DialogNameEquals(object, kEveryLook)) EnableKinds(dialog);
}

void Store(DialogContext& dialog) {
  for (const LookSetting& look : gLooks) {
    const std::optional<int16_t> chosen = look.choice.Changed(dialog);
    if (!chosen) continue;
    // One signed byte is stored; Load reads it back with the same size.
    const auto stored = static_cast<int8_t>(*chosen);
    WritePrefResource(kLook, look.id, &stored, sizeof stored, kStructurePreferences);
  }
}

}  // namespace

void InstallLookSettings() {
  // Shares its form page with the font settings: each registration brings its own functions, and
  // both are called.
  RegisterPreferencePage({.formPage = kFontPreferences, .Load = Load, .Hit = Hit, .Store = Store});
}

}  // namespace zv
