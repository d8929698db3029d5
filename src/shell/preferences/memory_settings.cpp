// How much memory the server takes.
#include "net/protocol/data_cache.h"
#include "platform/base/machine.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

constexpr char kAdapts[] = "bCalCacheAuto", kResult[] = "NouveauCache";

// In MB, but for the percentage.
constexpr struct {
  const char* variable;
  int32_t DataCacheSettings::*value;
  int32_t unit;
} kEntries[] = {{"cachemem", &DataCacheSettings::maximum, DataCacheSettings::kMB},
                {"mincachemem", &DataCacheSettings::minimum, DataCacheSettings::kMB},
                {"memSystemMini", &DataCacheSettings::reserve, DataCacheSettings::kMB},
                {"pourcentCache", &DataCacheSettings::percentage, 1},
                {"wantedCache", &DataCacheSettings::fixedSize, DataCacheSettings::kMB},
                {kAdapts, &DataCacheSettings::adapts, 1}};

DataCacheSettings ReadSettings() {
  DataCacheSettings settings;
  for (const auto& [id, value] : kDataCacheIds)
    settings.*value = ReadPrefLong(kDataCacheType, id, settings.*value);
  return settings;
}

DataCacheSettings gShown;  // when the dialog was opened

// As the dialog shows them. A size that isn't whole MB stays as long as nobody changes it.
DataCacheSettings SettingsOf(DialogContext& dialog) {
  DataCacheSettings settings = gShown;
  for (const auto& [variable, value, unit] : kEntries) {
    const int32_t shown = GetDialogNumVariable(dialog, variable);
    // 1.5 MB shows as 1. As long as 1 stands there the setting keeps its 1.5 MB; entering 2 makes
    // it exactly 2 MB.
    if (shown != settings.*value / unit) settings.*value = shown * unit;
  }
  return settings;
}

void ShowResult(DialogContext& dialog) {
  // Works on what is entered now, not on what is stored, so the resulting size follows the entries
  // before they are accepted.
  const DataCacheSettings settings = SettingsOf(dialog);
  // Just one of the two groups shows, by whether the cache adapts.
  ShowDialogNamedObject(dialog, "cacheAuto@", settings.adapts != 0);
  ShowDialogNamedObject(dialog, "manualCache@", settings.adapts == 0);
  SetDialogNumVariable(dialog, kResult,
                       settings.Size(HostPhysicalMemory()) / DataCacheSettings::kMB);
}

void Load(DialogContext& dialog) {
  gShown = ReadSettings();
  for (const auto& [variable, value, unit] : kEntries)
    SetDialogNumVariable(dialog, variable, gShown.*value / unit);
  // Comes last, since SettingsOf reads the variables back and would take whatever they held before
  // for entries of the user.
  ShowResult(dialog);
}

// The object doesn't matter: a hit anywhere, on other pages too, works the size out again.
void Hit(DialogContext& dialog, PView) { ShowResult(dialog); }

void Store(DialogContext& dialog) {
  // Values that nobody touched equal gShown and aren't written, even those that aren't whole MB.
  const DataCacheSettings settings = SettingsOf(dialog);
  for (const auto& [id, value] : kDataCacheIds)
    if (settings.*value != gShown.*value) WritePrefLong(kDataCacheType, id, settings.*value);
}

}  // namespace

void InstallMemorySettings() {
  RegisterPreferencePage(
      {.formPage = kMemoryPreferences, .Load = Load, .Hit = Hit, .Store = Store});
}

}  // namespace zv
