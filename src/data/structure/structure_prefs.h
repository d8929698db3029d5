// The main record of a structure, 'PRZv' 0: its settings, then an entry for each table.
#pragma once

#include "platform/base/types.h"

namespace zv {

enum class StartMode { kDesign = 0, kUserEnvironment = 1, kCustomMenus = 2 };

struct StructurePrefs {
  be16 tableCount;
  uint8_t options[2];
  uint8_t kind;  // 15
  uint8_t version;
  uint8_t filler1;
  uint8_t hidesUsers;              // who logs in types a name
  uint8_t entersLockedRecords;     // their fields take entries all the same
  uint8_t runsTableMethods;        // in forms; else they are triggers
  be16 check;                      // kStructureCheck in every structure that this system can open
  beRect mainWindow, tableWindow;  // of the user environment, unless the user has his own
  uint8_t filler3[20];
  be32 designGroup;  // who may open the design environment; the high half is not used
  uint8_t filler4[18];
  uint8_t sortsUsers;
  uint8_t filler5[7];

  StartMode GetStartMode() const { return static_cast<StartMode>(options[0] >> 6); }
  bool NumbersRadioGroups() const { return options[1] & 4; }  // else first letters make them
  // Else an index on a variable that is no array names another variable.
  bool ChecksArrays() const { return options[0] & 1; }
  bool PasswordsMayChange() const { return options[1] & 2; }
  bool HasAutomaticTransactions() const { return options[1] & 0x80; }
};
static_assert(sizeof(StructurePrefs) == 78);

// Of the open database; null: none is open. Good until the next yield.
const StructurePrefs* GetStructurePrefs();

constexpr int16_t kStructureCheck = 4444;

struct TableEntry {
  be16 definition;       // id of the table's 'FIZv'
  be16 accessGroups[4];  // by RecordAccess; 0: everybody
  be16 ownerGroup;
  uint8_t isInvisible;
  uint8_t filler;
};
static_assert(sizeof(TableEntry) == 14);

}  // namespace zv
