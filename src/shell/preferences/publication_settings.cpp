// How clients find the server.
#include <iterator>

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

PStr<30> gShown[std::size(kNames)];  // when the dialog was opened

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
  for (size_t i = 0; i < std::size(kNames); ++i) {
    gShown[i] = PublishedName(kNames[i].type);
    SetDialogTextVariable(dialog, kNames[i].variable, gShown[i]);
  }
  ShowNames(dialog);
}

void Hit(DialogContext& dialog, PView object) {
  if (DialogNameEquals(object, kIsPublished)) ShowNames(dialog);
}

void Store(DialogContext& dialog) {
  for (size_t i = 0; i < std::size(kNames); ++i) {
    const PStr<30> name(GetDialogTextVariable(dialog, kNames[i].variable));
    if (name.View() != gShown[i].View()) WritePrefPString(kNames[i].type, kOfStructure, name);
  }
}

}  // namespace

void InstallPublicationSettings() {
  RegisterPreferencePage(
      {.formPage = kServerPreferences, .Load = Load, .Hit = Hit, .Store = Store});
}

}  // namespace zv
