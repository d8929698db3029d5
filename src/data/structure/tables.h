// The tables of the open database. All processes share them.
#pragma once

#include <cstdint>

#include "data/structure/table_definition.h"
#include "net/protocol/table_set.h"
#include "toolbox/core/pstring.h"
#include "zvvalue.h"

namespace zv {

// 0 while no database is open. Tables count from 1.
int16_t CountTables();
TableDefinition GetTable(int16_t table);  // none when there is no such table
PStr<31> GetTableName(int16_t table);

// Whom the structure lets do what with the records of a table.
enum class RecordAccess { kLoad, kModify, kCreate, kDelete };
bool MayAccessRecords(int16_t table, RecordAccess access);  // the user of the running process
bool IsTableInvisible(int16_t table);

// 0 while no database is open.
uint8_t GetStructureVersion();
// Records that are entered in subforms are kept or dropped with the record around them.
bool AutoTransactionSetting();

// As the server last told, its highest record number and 1. Sets of records have so many bits.
int32_t GetRecordsInTable(int16_t table);
void SetRecordsInTable(int16_t table, int32_t count);

// The table itself, or the one that the subtable belongs to at any depth.
TableDefinition FindOwningTable(TableDefinition definition);

// The id of its 'FIZv', by which the server knows also subtables. 0: none.
int16_t GetDefinitionResource(TableDefinition definition);
TableDefinition FindDefinitionOfResource(int16_t id);  // none: it is nobody's

// How expressions name a field: by the table that owns it and the path through its subtables.
ZvFieldReference MakeFieldReference(TableDefinition definition, int16_t field);
// The definition and the field that a reference leads to. Table 0 stands for `defaultTable`. False,
// and field 0: it leads nowhere.
struct FieldPlace {
  TableDefinition definition;
  int16_t field = 0;
  explicit operator bool() const { return field != 0; }
};
FieldPlace ResolveFieldToken(const ZvFieldReference& reference, TableDefinition defaultTable = {});

// Every field is a subtable or invisible.
bool TableHasNoPlainField(int16_t table);

// Reading the structure. What is loaded stays until the tables are closed.

[[nodiscard]] bool LoadTables();  // false: an error has been reported
void CloseTables();
// Takes over what other clients changed in tables, and new ones.
void ReloadTables();
// For definitions that have changed or are new: loads the subtables and forms that belong to them.
// None: they can't be read, or contradict themselves.
TableDefinition LoadTableDefinition(int16_t table);

// Loads the tables when a database opens, and answers for the structure in lower rooms.
void InstallTables();

}  // namespace zv
