// Relations that are followed by themselves whenever a record is loaded. The structure says which;
// a process can set its own.
#pragma once

#include <cstdint>

#include "data/records/form_settings.h"

namespace zv {

// Many to one: the record that the field names is loaded with the field's record.
bool IsFieldFlagged(TableDefinition definition, int16_t field);
// One to many: the records that name a record through this field are selected with it.
bool IsOneToManyAutomatic(TableDefinition definition, int16_t field);

// Whether loading a record of the table selects records that name it by this field.
bool IsOneToManyTarget(int16_t table, int16_t field);
// The first field of the definition, or of its subtables, that does so; 0: none.
struct RelationSource {
  TableDefinition definition;
  int16_t field = 0;
  explicit operator bool() const { return field != 0; }
};
RelationSource FindAutoOneToManyIn(int16_t table, int16_t field, TableDefinition definition);

// Whether the first way along many-to-one relations is one that is followed by itself.
bool LeadsToRecordOf(int16_t from, int16_t to);

enum class RelationChange : uint8_t { kNone = 0, kOfStructure = 1, kManual = 2, kAutomatic = 3 };
// The server is told. False: the field relates to nothing, and nothing changed.
[[nodiscard]] bool SetFieldAutoRelations(TableDefinition definition, int16_t field,
                                         RelationChange manyToOne, RelationChange oneToMany);
// The same for every field that has a relation.
void SetTableAutoRelations(TableDefinition definition, RelationChange manyToOne,
                           RelationChange oneToMany);

}  // namespace zv
