#include "data/structure/table_definition.h"

#include "zvvalue.h"

namespace zv {

int16_t FieldDataSize(uint8_t type) {
  switch (type) {
    case kAlphaField:
    case kBooleanField:
    case kIntegerField: return 2;
    case kLongintField:
    case kTimeField: return 4;
    case kDateField: return 6;
    case kSubtableField:
    case kInteger64Field: return 8;
    case kRealField: return 10;
    default: return 0;
  }
}

bool IsIndexableType(uint8_t type) {
  switch (type) {
    case kAlphaField:
    case kRealField:
    case kDateField:
    case kBooleanField:
    case kIntegerField:
    case kLongintField:
    case kTimeField:
    case kZvString:
    case kInteger64Field: return true;
    default: return false;
  }
}

bool FieldRecord::IsInvisible() const {
  return IsSubtable() ? relatedDepth.b[0] != 0 : attributes & kFieldInvisible;
}

int16_t FieldRecord::SubtableResource() const {
  return static_cast<int16_t>(attributes << 8 | relationFlags);
}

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
