// The structure of the open database, as rooms below the data see it.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/base/types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// One call of the structure's resources. Each operation reads and fills what it needs.
struct StructureCall {
  int16_t file = -1;
  bool flag = false;  // in: take it for editing; out: somebody else holds it
  PStr<255> name;
  Handle handle = nullptr;
  OSErr error = 0;
  ResType type = 0;
  int32_t id = 0;      // or an index
  int32_t result = 0;  // a count or a size
};

constexpr OSErr kDamagedResource = -193;

// The structure of the open database: its resources, tables and fields. Default: none is open.
struct Structure {
  static void NoFile(StructureCall& call) { call.error = -4; }
  void (*Get)(StructureCall&) = NoFile;
  void (*GetIndexed)(StructureCall&) = NoFile;
  void (*Info)(StructureCall&) = NoFile;
  void (*Count)(StructureCall&) = NoFile;
  void (*IdList)(StructureCall&) = NoFile;
  void (*NameList)(StructureCall&) = NoFile;
  void (*SetName)(StructureCall&) = NoFile;
  void (*Remove)(StructureCall&) = NoFile;

  bool (*IsOpen)() = [] { return false; };
  // Borrowed; null when missing.
  Handle (*GetResource)(ResType, int16_t id) = [](ResType, int16_t) -> Handle { return nullptr; };
  // Why the last answer was null. 0: it is missing; kDamagedResource: it may be replaced.
  OSErr (*ReadingError)() = []() -> OSErr { return 0; };
  // Replaces or adds, and writes the file.
  OSErr (*PutResource)(ResType, int16_t id, std::string_view bytes) =
      [](ResType, int16_t, std::string_view) -> OSErr { return -1; };
  OSErr (*RemoveResource)(ResType, int16_t id) = [](ResType, int16_t) -> OSErr { return 0; };
  int16_t (*UniqueId)(ResType) = [](ResType) -> int16_t { return -1; };

  // Tables and fields count from 1; names are empty when there is none.
  int16_t (*TableCount)() = []() -> int16_t { return 0; };
  int16_t (*FieldCount)(int16_t table) = [](int16_t) -> int16_t { return 0; };
  PStr<31> (*TableName)(int16_t table) = [](int16_t) { return PStr<31>(); };
  PStr<31> (*FieldName)(int16_t table, int16_t field) = [](int16_t, int16_t) { return PStr<31>(); };

  int16_t (*CurrentUser)() = []() -> int16_t { return 1; };

  // ":list,item" as that text of the structure.
  PStr<255> (*ResolveStringListReference)(PView) = [](PView) { return PStr<255>(); };
};
inline constinit Structure gStructure;

}  // namespace zv
