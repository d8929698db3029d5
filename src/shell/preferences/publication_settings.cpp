// How clients find the server.
#include "net/link/server_session.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "shell/preferences/settings_table.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

constexpr char kIsPublished[] = "PubInfOpt";

constexpr struct {
  const char* variable;
  ResType type;
} kNames[] = {{"PubName", "PBNM"_4}, {"vServerName", "SENM"_4}};

// Without a name of its own it has that of the database, and is one of the usual servers.
PStr<30> PublishedName(ResType type) {
  PStr<30> name;
  if (ReadPrefPString(type, kOfStructure, name) == 0 && !name.IsEmpty()) return name;
  return type == kNames[0].type ? PStr<30>("Zv Server") : PStr<30>(gCurrentServer.name);
}

void ShowNames(DialogContext& dialog) {
  ShowDialogNamedObject(dialog, "PubName@", GetDialogNumVariable(dialog, kIsPublished) != 0);
}

void Load(DialogContext& dialog) {
  for (const auto& [variable, type] : kNames)
    SetDialogTextVariable(dialog, variable, PublishedName(type));
  ShowNames(dialog);
}

void Hit(DialogContext& dialog, PView object) {
  if (DialogNameEquals(object, kIsPublished)) ShowNames(dialog);
}

void Store(DialogContext& dialog) {
  for (const auto& [variable, type] : kNames) {
    const PStr<30> name(GetDialogTextVariable(dialog, variable));
    if (name.View() != PublishedName(type).View()) WritePrefPString(type, kOfStructure, name);
  }
}

}  // namespace

void InstallPublicationSettings() {
  RegisterPreferencePage(
      {.formPage = kServerPreferences, .Load = Load, .Hit = Hit, .Store = Store});
}

}  // namespace zv
