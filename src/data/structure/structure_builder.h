// Adding tables, fields and relations to a structure: that of the open database, whose server then
// makes room for the data, or one in a file that is being built.
//
// Tables come first, then their fields, then the relations between them. All answer 0, one of the
// errors below, which change nothing, or that of storing.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "net/protocol/structure_records.h"
#include "toolbox/core/pstring.h"

namespace zv {

enum StructureError : int16_t {
  // Or there are too many tables. Of a new one also: methods couldn't tell its name from others.
  kBadTableNumber = 4001,
  kBadSubtableField = 4002,
  kBadFieldNumber = 4003,  // the same of fields; or its type can't do that
};

struct NewTable {
  PStr<31> name;
  bool isVisible = true;
  int16_t left = 0, top = 0;  // of its box in the plan
};
// `file`: of structure resources, see pseudo_res_manager.h.
[[nodiscard]] int16_t CreateStructureTable(int16_t file, const NewTable& table, int16_t& number);
// The same of the open database, with all its fields at once and the name that the server gives it.
// Relations and choice lists of the fields are dropped.
[[nodiscard]] int16_t CreateTableWithFields(std::span<const FieldRecord> fields, int16_t& number);
// Fields can't reach it yet. `id`: of its definition.
[[nodiscard]] int16_t CreateStructureSubtable(int16_t file, const NewTable& table, int16_t& id);

struct NewField {
  PStr<31> name;
  int16_t table = 0;
  int16_t subtableField = 0;  // of the table, to whose subtable it is added; 0: to the table itself
  FieldType type = kAlphaField;
  int16_t length = 0;       // of an alpha
  uint16_t attributes = 0;  // FieldAttribute, then RelationFlag in the low byte
};
[[nodiscard]] int16_t CreateStructureField(int16_t file, const NewField& field, int16_t& number);

struct NewRelation {
  int16_t table = 0, field = 0;
  int16_t relatedTable = 0, relatedField = 0;  // field 0: as if there were no relation
};
[[nodiscard]] int16_t CreateStructureRelation(int16_t file, const NewRelation& relation);

// Where a field of a stored definition leads: to another table's field, or into its subtable.
struct FieldLead {
  int16_t definition = 0;  // id of the 'FIZv'; 0: nowhere
  int16_t field = 0;       // 0: to the subtable as a whole
  explicit operator bool() const { return definition != 0; }
};
// In the current file.
FieldLead FollowFieldRelation(std::string_view definition, int16_t field);

}  // namespace zv
