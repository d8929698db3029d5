// Where the program keeps its temporary files.
#include "resources/forms/shell/preferences.h"
#include "shell/base/folder_paths.h"
#include "shell/dialogs.h"
#include "shell/preferences/preference_pages.h"
#include "shell/preferences/program_pages.h"
#include "shell/preferences/settings_table.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/stored_settings.h"
#include "toolbox/system/files/file_dialogs.h"

namespace zv {
namespace {

constexpr char kAutomatic[] = "u_tempauto", kChosen[] = "u_tempuser", kPath[] = "temploc",
               kBrowse[] = "tempbrowse";
constexpr OSType kFolder = "tmpf"_4;

// Outlives the dialog; Load sets it again at each opening.
PStr<255> gPath;  // as the open dialog has it; empty: none is chosen
struct {
  PStr<255> path;
  bool isChosen;
} gShown;  // when it was opened

bool IsChosen(DialogContext& dialog) { return GetDialogNumVariable(dialog, kChosen) != 0; }

// The browse button works only while a folder of one's own is chosen; otherwise a fixed text takes
// the place of the path.
void ShowPath(DialogContext& dialog) {
  const bool isChosen = IsChosen(dialog);
  EnableDialogVariable(dialog, kBrowse, isChosen);
  SetDialogTextVariable(dialog, kPath,
                        isChosen ? GetShownPath(gPath) : GetIndexedString(kFolderOfComputerText));
}

void Load(DialogContext& dialog) {
  ReadPrefPString(kFolder, kOfStructure, gPath);
  // Being on isn't enough: without a stored path the page opens on the automatic choice, and
  // gShown records that as what was there.
  const bool isChosen = kChoosesTemporaryFolderSetting.IsOn() && !gPath.IsEmpty();
  gShown = {gPath, isChosen};
  SetDialogNumVariable(dialog, kAutomatic, !isChosen);
  SetDialogNumVariable(dialog, kChosen, isChosen);
  ShowPath(dialog);
}

void Hit(DialogContext& dialog, PView object) {
  if (DialogNameEquals(object, kBrowse)) {
    VGetFolderDialogFilter filter;
    const std::unique_ptr<VFolder> folder = NavChooseFolder(filter);
    VStr<255> path;
    // Null if no folder came back; gPath then keeps the one it had.
    if (folder) folder->GetPath(path);
    if (folder) path.ToPString(gPath);
  } else if (!DialogNameEquals(object, kAutomatic) && !DialogNameEquals(object, kChosen)) {
    // Hits on other pages arrive here as well and change nothing that this page shows.
    return;
  }
  ShowPath(dialog);
}

void Store(DialogContext& dialog) {
  // Choosing without a folder counts as automatic. The path is compared and written apart from the
  // choice, so a folder picked before going back to automatic is kept.
  const bool isChosen = IsChosen(dialog) && !gPath.IsEmpty();
  if (isChosen != gShown.isChosen) kChoosesTemporaryFolderSetting.Write(isChosen);
  if (gPath.View() != gShown.path.View()) WritePrefPString(kFolder, kOfStructure, gPath);
}

}  // namespace

void InstallFileSettings() {
  RegisterPreferencePage(
      {.formPage = kTemporaryFilePreferences, .Load = Load, .Hit = Hit, .Store = Store});
}

}  // namespace zv
