// How the program shares the processor with others.
#include "data/structure/chooser_names.h"
#include "lang/interp/scheduler/scheduler_settings.h"
#include "resources/forms/shell/preferences.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

constexpr char kPreset[] = "vscheduler_w", kOwnValues[] = "vcusto_sched";
constexpr int16_t kOfClients = -1, kUsualPreset = 1;

// Store writes a preset only where it differs from this. For values of one's own it holds
// kOwnSchedulerPreset, which the menu lacks, so any preset picked then counts as a change.
int16_t gShown;  // when the dialog was opened

int16_t StoredPreset() {
  SchedulerSettings settings;
  LoadSchedulerSetting(kOfClients, settings);
  return MatchSchedulerPreset(settings);
}

// Values of one's own are none of the presets; only unchecking them gives them up.
void Load(DialogContext& dialog) {
  gShown = StoredPreset();
  const bool isOwn = gShown == kOwnSchedulerPreset;
  NameChoice presets;
  for (int16_t i = 0; i < kOwnSchedulerPreset; ++i)
    presets.Add(GetIndexedString(kFirstProcessPresetText + i), i);
  // With values of one's own the menu is disabled but still needs a selection: the usual preset is
  // what gets stored if the user unchecks them and picks nothing.
  presets.SelectNumber(isOwn ? kUsualPreset : gShown);
  DefineDialogVariable(dialog, kPreset, std::move(presets.names), true);
  SetDialogNumVariable(dialog, kOwnValues, isOwn);
  ShowDialogVariableObjects(dialog, kOwnValues, isOwn);
  EnableDialogVariable(dialog, kPreset, !isOwn);
}

void Hit(DialogContext& dialog, PView object) {
  if (DialogNameEquals(object, kOwnValues))
    EnableDialogVariable(dialog, kPreset, GetDialogNumVariable(dialog, kOwnValues) == 0);
}

void Store(DialogContext& dialog) {
  // Menu elements count from 1 and presets from 0, so element 3 is preset 2. Element 0 becomes -1,
  // which the next line turns away.
  const auto preset = static_cast<int16_t>(GetDialogNumVariable(dialog, kPreset) - 1);
  if (GetDialogNumVariable(dialog, kOwnValues) != 0 || preset < 0 || preset == gShown) return;
  NotePreferenceFailure(WriteSchedulerPrefs(kOfClients, SchedulerPresetTicks(preset)));
  // After the write, since it is the stored settings that are put to use.
  UseStoredSchedulerSettings();
}

}  // namespace

void InstallProcessSettings() {
  RegisterPreferencePage(
      {.formPage = kProcessPreferences, .Load = Load, .Hit = Hit, .Store = Store});
}

}  // namespace zv
