#include "shell/preferences/settings_table.h"

#include <cstddef>

#include "data/structure/structure_prefs.h"
#include "net/link/database_settings.h"
#include "net/link/server_session.h"
#include "shell/dialogs.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

enum class Shows : bool { kAsItIs, kInverted };

// Bits of a byte in the main record of the structure.
struct RecordSetting {
  const char* variable;
  size_t offset;
  uint8_t mask;
  Shows shows = Shows::kAsItIs;

  const uint8_t& Byte(const StructurePrefs& record) const {
    return reinterpret_cast<const uint8_t*>(&record)[offset];
  }
  bool IsOn(const StructurePrefs& record) const {
    return ((Byte(record) & mask) != 0) == (shows == Shows::kAsItIs);
  }
  void Set(StructurePrefs& record, bool on) const {
    auto& byte = const_cast<uint8_t&>(Byte(record));
    const bool isSet = on == (shows == Shows::kAsItIs);
    const uint8_t bits = mask == kWholeByte ? uint8_t{1} : mask;
    byte = static_cast<uint8_t>((byte & ~mask) | (isSet ? bits : 0));
  }

  static constexpr uint8_t kWholeByte = 0xFF;
};
constexpr size_t kOptions = offsetof(StructurePrefs, options);
constexpr RecordSetting kRecordSettings[] = {
    {"bprinttitle", kOptions, 0x10},
    {"cbCanChangePassword", kOptions + 1, 0x02},
    {"cbUseGroupsForRadioButtons", kOptions + 1, 0x04, Shows::kInverted},
    {"bautotrans", kOptions + 1, 0x80},
    {"blistuser", offsetof(StructurePrefs, hidesUsers), 0xFF, Shows::kInverted},
    {"sortedusers", offsetof(StructurePrefs, sortsUsers), 0xFF},
    {"cbCompatibleDialog", offsetof(StructurePrefs, entersLockedRecords), 0xFF, Shows::kInverted},
    {"pasdetrig", offsetof(StructurePrefs, runsTableMethods), 0xFF},
};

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
  for (const RecordSetting& setting : kRecordSettings)
    SetDialogNumVariable(dialog, setting.variable, setting.IsOn(record));
  for (const PreferenceSetting& setting : kPreferences)
    SetDialogNumVariable(dialog, setting.variable, setting.Read());
  if (!gCurrentServer.canEncrypt) EnableDialogVariableObjects(dialog, "CS_SSL", false);
}

void StoreSettings(DialogContext& dialog, StructurePrefs& record) {
  for (const RecordSetting& setting : kRecordSettings) {
    const bool isOn = GetDialogNumVariable(dialog, setting.variable) != 0;
    if (isOn != setting.IsOn(record)) setting.Set(record, isOn);
  }
  for (const PreferenceSetting& setting : kPreferences) {
    const int32_t value = GetDialogNumVariable(dialog, setting.variable);
    if (value != setting.Read()) setting.Write(value);
  }
}

void StorePreference(ResType type, int16_t id, int32_t value, int32_t otherwise) {
  if (ReadPrefLong(type, id, otherwise) != value) WritePrefLong(type, id, value);
}

}  // namespace zv
