// The choice lists of the database: hierarchical lists of texts that users pick values from, and
// the table of their names. Lists are known by an id, or by their position in the table, from 1.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct ChoiceItem {
  PStr<255> text;
  int32_t icon = 0;       // IconRef
  int32_t reference = 0;  // by which methods know it
  uint8_t style = 0, state = 0;
  std::vector<ChoiceItem> sublist;
};

struct ChoiceList {
  std::vector<ChoiceItem> items;
  int32_t attribute = 0;  // stored and read back, as the next one
  int16_t shortAttribute = 0;
  bool mayBeModified = false;  // by users who pick from it
};

// Makes sure that the table can be asked at once.
void LoadChoiceListTable();

int16_t CountChoiceLists();
int16_t FindChoiceListIndexByName(PView name);  // a position; 0: none
int16_t FindChoiceListByName(PView name);       // an id; -1: none
int16_t FindChoiceListById(int16_t id);         // a position; 0: none
PStr<80> GetChoiceListName(int16_t position);   // empty: none

// Takes a list for editing; give it back with UnloadPseudoResource. By its name or, when that is
// empty, by its id: the other one comes back. Null: there is no such list.
Handle GetChoiceListForEdit(PBuffer name, int16_t& id, bool& lockedByOther);

// `mine`, which was made of `before`, with what others have made of it meanwhile.
ChoiceList MergeChoiceLists(const ChoiceList& before, ChoiceList mine, const ChoiceList& theirs);

// As a list is stored, and put into BLOBs. Reading fails at what is damaged.
void WriteStoredList(ByteWriter& out, const ChoiceList& list);
ChoiceList ReadStoredList(ByteReader& in);

// These answer 0 or an error. Those that change the table wait for others who do.

// The list is empty after an error.
[[nodiscard]] OSErr LoadChoiceList(int16_t id, ChoiceList& list);
[[nodiscard]] OSErr SaveChoiceList(int16_t id, const ChoiceList& list);
// Id 0 or -1, or one that another list has: `id` comes back as a new one. kErrExists: somebody has
// made a list of this name. kErrBadName: it has more than 31 characters.
[[nodiscard]] OSErr CreateChoiceList(const ChoiceList& list, PView name, int16_t& id,
                                     int16_t& position);
[[nodiscard]] OSErr RenameChoiceList(PView name, int16_t id);  // at most 30 characters
[[nodiscard]] OSErr DeleteChoiceList(int16_t id);

}  // namespace zv
