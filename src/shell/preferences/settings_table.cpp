/*
 * Carries simple settings between their storage and the variables of the preferences dialog. One
 * table covers fields and bits of a StructurePrefs record, which are changed just in the caller's
 * copy; the other covers settings that are read and written one by one. ShowSettings notes the
 * latter in gShown and StoreSettings compares with that, so it has to run first.
 */
#include "shell/preferences/settings_table.h"

#include <iterator>

#include "data/structure/structure_prefs.h"
#include "net/link/server_session.h"
#include "shell/dialog_rows.h"
#include "toolbox/core/stored_settings.h"

namespace zv {
namespace {

enum class Shows : bool { kAsItIs, kInverted };

// Of the main record of the structure.
DialogRow<StructurePrefs> OptionRow(const char* variable, size_t byte, int32_t bit) {
  // The byte is captured by value, because the row outlives this call in kRecordSettings.
  return BitRow(
      variable, [=](StructurePrefs & record) -> auto& { return record.options[byte]; }, bit);
}
DialogRow<StructurePrefs> Inverted(DialogRow<StructurePrefs> row) {
  // The old function is copied into the new one before it is replaced. With hidesUsers at 0,
  // blistuser thus shows 1, and unchecking it sets the flag.
  row.get = [get = row.get](StructurePrefs& record) { return get(record) == 0; };
  row.set = [set = row.set](StructurePrefs& record, double isOn) { set(record, isOn == 0); };
  return row;
}
const DialogRow<StructurePrefs> kRecordSettings[] = {
    OptionRow("bprinttitle", 0, 0x10),
    OptionRow("cbCanChangePassword", 1, 0x02),
    Inverted(OptionRow("cbUseGroupsForRadioButtons", 1, 0x04)),
    OptionRow("bautotrans", 1, 0x80),
    Inverted(FlagRow("blistuser", &StructurePrefs::hidesUsers)),
    FlagRow("sortedusers", &StructurePrefs::sortsUsers),
    Inverted(FlagRow("cbCompatibleDialog", &StructurePrefs::entersLockedRecords)),
    FlagRow("pasdetrig", &StructurePrefs::runsTableMethods)};

struct ShownSetting {
  const char* variable;
  StoredSetting setting;
  Shows shows = Shows::kAsItIs;

  // Serves both directions: an inverted setting stored as 0 is shown as 1, and a shown 1 is
  // written as 0.
  int32_t Shown(int32_t value) const { return shows == Shows::kAsItIs ? value : value == 0; }
};
constexpr ShownSetting kShownSettings[] = {
    {"timeout", kNetworkTimeoutSetting},
    {"bAutomaticReconnection", kReconnectsSetting},
    {"AutoRegClient", kRegistersClientSetting},
    {"bQueryFormula2003", kFreeFormulasSetting},
    {"bQueryFormulaDesigner", kFreeDesignerFormulasSetting},
    {"bPrintProgress", kHidesPrintProgressSetting, Shows::kInverted},
    {"bShowCust", kShowsCustomDisplaySetting},
    {"cbShowTool2", kToolBarSetting},
    {"cbShowTool", kMenuPicturesSetting},
    {"CS_SSL", kServerEncryptsSetting},
    {"PubInfOpt", kIsPublishedSetting},
    {"NetPort", kServerPortSetting},
};

// When the dialog was opened. What others have set since stays, unless the user changes it, too.
int32_t gShown[std::size(kShownSettings)];

}  // namespace

void ShowSettings(DialogContext& dialog, const StructurePrefs& record) {
  // The rows take a record that they could change, so they get a copy of the constant one.
  StructurePrefs read = record;
  ShowRows(dialog, kRecordSettings, read);
  for (size_t i = 0; i < std::size(kShownSettings); ++i) {
    // Kept as shown, after any inversion, so that StoreSettings compares like with like and
    // converts just what it writes.
    gShown[i] = kShownSettings[i].Shown(kShownSettings[i].setting.Read());
    SetDialogNumVariable(dialog, kShownSettings[i].variable, gShown[i]);
  }
  if (!gCurrentServer.canEncrypt) EnableDialogVariableObjects(dialog, "CS_SSL", false);
}

void StoreSettings(DialogContext& dialog, StructurePrefs& record) {
  TakeRows(dialog, kRecordSettings, record);
  for (size_t i = 0; i < std::size(kShownSettings); ++i) {
    const ShownSetting& shown = kShownSettings[i];
    const int32_t value = GetDialogNumVariable(dialog, shown.variable);
    if (value != gShown[i]) shown.setting.Write(shown.Shown(value));
  }
}

}  // namespace zv
