// Tables and their fields, as the structure of a database defines them.
#pragma once

#include <cstdint>

#include "net/protocol/structure_records.h"
#include "platform/base/memory.h"

namespace zv {

// A table or a subtable. Two of them are equal when they are the same one. References into a
// definition are good until the next yield: another client may change the structure then.
class TableDefinition {
 public:
  TableDefinition() = default;  // none
  explicit TableDefinition(Handle resource) : fResource(resource) {}

  explicit operator bool() const { return fResource != nullptr; }
  bool operator==(const TableDefinition&) const = default;
  Handle Resource() const { return fResource; }  // of the structure, which owns it

  TableRecord* operator->() const { return HPtr<TableRecord>(fResource); }
  int16_t FieldCount() const { return fResource ? int16_t{(*this)->fieldCount} : int16_t{0}; }
  bool HasField(int16_t field) const { return field > 0 && field <= FieldCount(); }
  FieldRecord& Field(int16_t field) const {  // from 1
    return reinterpret_cast<FieldRecord*>(*fResource + sizeof(TableRecord))[field - 1];
  }
  // None for every other field.
  TableDefinition Subtable(int16_t field) const;

  int16_t FormCount() const;
  FormRecord& Form(int16_t position) const;  // from 1
  FormListRecord* Forms() const;             // null: it has no list of forms

 private:
  Handle fResource = nullptr;
};

// At any depth.
bool IsSubtableOf(TableDefinition definition, TableDefinition subtable);

// Gives the fields their places in the data of a record, and the table the size of that.
void ComputeRecordLayout(TableDefinition definition);

}  // namespace zv
