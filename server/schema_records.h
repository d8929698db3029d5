#pragma once

// The stored records of a structure.

#include "platform/base/types.h"

namespace zv {

// 'PRZv' 0: this header, then an entry for each table.
struct StructureHeader {
  be16 tableCount;
  uint8_t options;  // bits 6 and 7: what opens first
  uint8_t moreOptions;
  uint8_t format, version;
  uint8_t unused6[4];
  be16 check;
  beRect windows[4];
  be32 saveInterval;  // ticks
  be32 designGroup;
  uint8_t unused52[6];
  beRect moreWindow;
  be16 externalGroup;
  be16 port;
  uint8_t sortUsers, unused71, startOldMethods, dialogLook, defaultLook, unused75[3];
};
static_assert(sizeof(StructureHeader) == 78);

struct StructureEntry {
  be16 definition;
  be16 loadGroup, saveGroup, addGroup, deleteGroup, ownerGroup;
  uint8_t isInvisible, unused13;
};
static_assert(sizeof(StructureEntry) == 14);

// 'FIZv': this header, then the fields.
struct TableHeader {
  be16 fieldCount;
  be16 unused2;
  be16 forms;
  be16 number;
  uint8_t hasLongFields, hasSubtables;
  be32 unused10;  // an address in the client's memory
  beRect box;
  be16 dataSize;
  uint8_t triggers[4];
  be16 unused28;
};
static_assert(sizeof(TableHeader) == 30);

struct FieldRecord {
  uint8_t name[32];
  uint8_t type, unused33;
  be16 alphaLength;
  be16 dataOffset, unused38;
  be16 relatedTable, relatedField;
  be16 index;
  be16 choices;
  uint8_t attributes, relation;  // a subtable field has the id of its definition here
  be16 relatedDepth;
  be16 relatedPath[4];
  be16 choiceFlags;
  be16 unused62[2];
};
static_assert(sizeof(FieldRecord) == 66);

constexpr int16_t kUsualChoiceFlags = 0x4000;

}  // namespace zv
