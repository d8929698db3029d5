// Settings of one number that the preferences show and others read: where each is stored, and what
// holds while nothing is.
#pragma once

#include <cstdint>

#include "toolbox/core/preferences.h"

namespace zv {

struct StoredSetting {
  ResType type;
  int16_t id;  // below 0: of the database
  int32_t otherwise = 0;
  bool isByte = false;  // else 4 bytes

  int32_t Read() const {
    return isByte ? ReadPrefByte(type, id, static_cast<int8_t>(otherwise))
                  : ReadPrefLong(type, id, otherwise);
  }
  bool IsOn() const { return Read() != 0; }
  // See TakePreferenceFailure.
  void Write(int32_t value) const {
    isByte ? WritePrefByte(type, id, static_cast<int8_t>(value)) : WritePrefLong(type, id, value);
  }
  void WriteIfOther(int32_t value) const {
    if (Read() != value) Write(value);
  }
};

// Connections.
constexpr StoredSetting kNetworkTimeoutSetting{"tim!"_4, 0, 2},  // minutes
    kReconnectsSetting{"AUre"_4, -1}, kRegistersClientSetting{"creg"_4, -1};
// Of the server and of programs that others connect to.
constexpr StoredSetting kIsPublishedSetting{"PUBL"_4, -1, 1},
    kServerPortSetting{"SEpo"_4, -1, 19813}, kServerEncryptsSetting{"eSSL"_4, -2};

// Who works with the database, by their numbers; 0: nobody is proposed, all groups may.
constexpr StoredSetting kProposedUserSetting{"dusr"_4, -1}, kUserModeGroupSetting{"umod"_4, -1};
// Whether formulas of users may have all commands, or those of designers.
constexpr StoredSetting kFreeFormulasSetting{"FEc3"_4, -1},
    kFreeDesignerFormulasSetting{"FEsu"_4, -1};

constexpr StoredSetting kToolBarSetting{"TBa2"_4, -128, 1}, kMenuPicturesSetting{"TBar"_4, -128};
constexpr StoredSetting kHidesPrintProgressSetting{"PRPG"_4, -1, 0, true},
    kShowsCustomDisplaySetting{"SHCW"_4, -1, 1, true};
constexpr StoredSetting kChoosesTemporaryFolderSetting{"tmpm"_4, -1};

}  // namespace zv
