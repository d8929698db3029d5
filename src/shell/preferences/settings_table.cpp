#include "shell/preferences/settings_table.h"

#include "data/structure/structure_prefs.h"
#include "net/link/database_settings.h"
#include "net/link/server_session.h"
#include "shell/dialog_rows.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

enum class Shows : bool { kAsItIs, kInverted };

// Of the main record of the structure.
DialogRow<StructurePrefs> OptionRow(const char* variable, size_t byte, int32_t bit) {
  return BitRow(
      variable, [=](StructurePrefs & record) -> auto& { return record.options[byte]; }, bit);
}
DialogRow<StructurePrefs> Inverted(DialogRow<StructurePrefs> row) {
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

struct PreferenceSetting {
  const char* variable;
  ResType type;
  int16_t id;
  int32_t otherwise;
  bool isByte = false;
  Shows shows = Shows::kAsItIs;

  int32_t Read() const {
    return Shown(isByte ? ReadPrefByte(type, id, static_cast<int8_t>(otherwise))
                        : ReadPrefLong(type, id, otherwise));
  }
  void Write(int32_t value) const {
    if (isByte) {
      WritePrefByte(type, id, static_cast<int8_t>(Shown(value)));
    } else {
      WritePrefLong(type, id, Shown(value));
    }
  }
  int32_t Shown(int32_t value) const { return shows == Shows::kAsItIs ? value : value == 0; }
};
constexpr PreferenceSetting kPreferences[] = {
    {"timeout", "tim!"_4, 0, 2},
    {"bAutomaticReconnection", "AUre"_4, kOfStructure, 0},
    {"AutoRegClient", "creg"_4, kOfStructure, 0},
    {"bQueryFormula2003", "FEc3"_4, kOfStructure, 0},
    {"bQueryFormulaDesigner", "FEsu"_4, kOfStructure, 0},
    {"bPrintProgress", "PRPG"_4, kOfStructure, 0, true, Shows::kInverted},
    {"bShowCust", "SHCW"_4, kOfStructure, 1, true},
    {"cbShowTool2", "TBa2"_4, -128, 1},
    {"cbShowTool", "TBar"_4, -128, 0},
    {"CS_SSL", "eSSL"_4, -2, 0},
    {"PubInfOpt", "PUBL"_4, kOfStructure, 1},
    {"NetPort", "SEpo"_4, kOfStructure, kDefaultServerPort},
};

}  // namespace

void ShowSettings(DialogContext& dialog, const StructurePrefs& record) {
  StructurePrefs shown = record;
  ShowRows(dialog, kRecordSettings, shown);
  for (const PreferenceSetting& setting : kPreferences)
    SetDialogNumVariable(dialog, setting.variable, setting.Read());
  if (!gCurrentServer.canEncrypt) EnableDialogVariableObjects(dialog, "CS_SSL", false);
}

void StoreSettings(DialogContext& dialog, StructurePrefs& record) {
  TakeRows(dialog, kRecordSettings, record);
  for (const PreferenceSetting& setting : kPreferences) {
    const int32_t value = GetDialogNumVariable(dialog, setting.variable);
    if (value != setting.Read()) setting.Write(value);
  }
}

void StorePreference(ResType type, int16_t id, int32_t value, int32_t otherwise) {
  if (ReadPrefLong(type, id, otherwise) != value) WritePrefLong(type, id, value);
}

}  // namespace zv
