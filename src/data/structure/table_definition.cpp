/*
 * Walks the definition of a table in memory: to its subtables, to its forms, and over its fields,
 * whose places in a record it computes.
 */
#include "data/structure/table_definition.h"

namespace zv {

TableDefinition TableDefinition::Subtable(int16_t field) const {
  if (!HasField(field) || !Field(field).IsSubtable()) return {};
  return TableDefinition(Field(field).subtable);
}

FormListRecord* TableDefinition::Forms() const {
  const Handle forms = fResource ? Handle((*this)->forms) : nullptr;
  return forms ? HPtr<FormListRecord>(forms) : nullptr;
}

int16_t TableDefinition::FormCount() const {
  return Forms() ? int16_t{Forms()->count} : int16_t{0};
}

FormRecord& TableDefinition::Form(int16_t position) const {
  // The records follow the head of the list. Positions count from 1, and the caller keeps them
  // within FormCount().
  return reinterpret_cast<FormRecord*>(Forms() + 1)[position - 1];
}

bool IsSubtableOf(TableDefinition definition, TableDefinition subtable) {
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    const TableDefinition inner = definition.Subtable(field);
    if (inner && (inner == subtable || IsSubtableOf(inner, subtable))) return true;
  }
  return false;
}

void ComputeRecordLayout(TableDefinition definition) {
  int16_t size = 0;
  bool hasHandles = false, hasSubtables = false;
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    FieldRecord& field = definition.Field(i);
    // Fields follow each other without gaps: sizes 4, 2 and 8 give offsets 0, 4 and 6, and a
    // record of 14.
    field.offset = size;
    size = static_cast<int16_t>(size + FieldDataSize(field.type));
    hasHandles |= IsHandleField(field.type);
    hasSubtables |= field.IsSubtable();
  }
  definition->dataSize = size;
  definition->hasHandles = hasHandles;
  definition->hasSubtables = hasSubtables;
}

}  // namespace zv
