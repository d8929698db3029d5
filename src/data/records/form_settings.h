// What each process sets for the tables: the forms in use, and how relations behave.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "data/records/record_buffer.h"
#include "data/structure/form_reference.h"
#include "data/structure/table_definition.h"

namespace zv {

struct TableFormSettings;

enum class RelationMode : uint8_t { kOfStructure = 0, kManual = 1, kAutomatic = 2 };

struct FieldSettings {
  std::unique_ptr<TableFormSettings> subtable;  // of a subtable field

  // Raised when the selection of the subrecords, or the current one, changes. Views compare them.
  int32_t listChangeCount = 0;
  int32_t currentChangeCount = 0;

  RelationMode manyToOne = RelationMode::kOfStructure;
  RelationMode oneToMany = RelationMode::kOfStructure;
  // Whether records related to this field are selected by themselves; worked out at first use.
  enum Target : uint8_t { kUnknown = 0, kNo = 1, kYes = 2 } oneToManyTarget = kUnknown;
};

struct TableFormSettings {
  // With the default forms of the table, and the settings of its subtables.
  explicit TableFormSettings(TableDefinition table);

  TableDefinition definition;
  PStr<31> name;  // of a table
  FormReference inputForm, outputForm;
  std::vector<FieldSettings> fields;  // field n has entry n - 1

  FieldSettings& Field(int16_t field) { return fields[field - 1]; }
};

// In the running process; null when it has no record states.
TableFormSettings* GetTableStructureRecord(TableDefinition definition);
// After the definition has changed: adds what is new and drops what is gone.
void SyncTableInfoWithDefinition(TableFormSettings& settings, TableDefinition definition);

// Where a subtable hangs: the settings of its owner, and the field there.
struct SubtablePlace {
  TableFormSettings* owner = nullptr;  // null: nowhere
  int16_t field = 0;

  FieldSettings& Settings() const { return owner->Field(field); }
};
SubtablePlace FindFieldInSubtables(TableDefinition subtable, TableFormSettings* start = nullptr);

// Of the owner's current record; null: it has none.
Subrecords* GetSubrecordsAt(const SubtablePlace& place);

// The record that field references mean: of a table its current record, of a subtable the current
// subrecord in that. Null: none.
RecordBuffer* GetCurrentRecordBuffer(TableDefinition definition);
// Makes a subrecord of the owner's current record the current one; null: none. Counts the change.
void SetCurrentSubrecord(const SubtablePlace& place, RecordBuffer* subrecord);
// Another record came: counts a change for each subtable field.
void ResetSubtableCaches(TableDefinition definition);
// These counts, for a record that comes back as if it had never been away.
std::vector<int32_t> GetSubtableChangeCounts(TableFormSettings& settings);
void SetSubtableChangeCounts(TableFormSettings& settings, const std::vector<int32_t>& counts);

}  // namespace zv
