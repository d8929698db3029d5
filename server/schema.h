#pragma once

// Tables and fields, as the structure's resources define them.

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "net/protocol/record_format.h"
#include "net/protocol/resource_types.h"
#include "net/protocol/structure_records.h"
#include "net/protocol/table_set.h"
#include "platform/base/types.h"

namespace zv::server {

constexpr int16_t kNoIndex = -1;

struct FieldDefinition {
  std::string name;
  FieldType type = kAlphaField;
  int16_t alphaLength = 0;
  int16_t relatedTable = 0, relatedField = 0;
  std::vector<int16_t> relatedPath;  // subtable fields on the way to the related field
  int16_t index = kNoIndex;          // unique in the database
  int16_t choices = -1;              // list of values
  uint8_t attributes = kFieldEnterable | kFieldModifiable;
  uint8_t relation = 0;
  int16_t subtable = 0;  // definition of a subtable field's records
};

struct TableDefinition {
  int16_t forms = 0;                                // resource with the table's forms
  int16_t number = 0;                               // 0 in a subtable
  std::array<int16_t, 4> box = {20, 20, 100, 150};  // in the structure window
  std::vector<FieldDefinition> fields;
};

// Empty when the bytes are no table's definition.
std::optional<TableDefinition> ReadTable(std::string_view bytes);
std::string WriteTable(const TableDefinition& table);

// Where a field lies: the table's field, or the subtable fields that lead to it and then the field.
using FieldPath = std::vector<int16_t>;

struct SchemaTable {
  std::string name;
  int16_t definition = 0;
  std::array<int16_t, 4> accessGroups{};  // by RecordAccess; 0: everybody
  TableDefinition fields;
};

class Schema {
 public:
  using ResourceReader = std::function<std::string(ResType type, int16_t id)>;

  // False when the resources contradict each other or pass the limits.
  [[nodiscard]] bool Read(const ResourceReader& read);

  int TableCount() const { return int(fTables.size()); }
  bool HasTable(int table) const { return table >= 1 && table <= TableCount(); }
  const SchemaTable& Table(int table) const { return fTables[size_t(table) - 1]; }
  int16_t DesignGroup() const {
    return fDesignGroup;
  }  // who may change the structure; 0: everybody
  // The field at the end of the path; null when there is none.
  const FieldDefinition* Field(int table, const FieldPath& path) const;
  // Null for fields that are no subtables.
  const TableDefinition* Subtable(const FieldDefinition& field) const;

  // Every field of every table, those of subtables included.
  void ForEachField(
      const std::function<void(int table, const FieldPath&, const FieldDefinition&)>& visit) const;

  // Records know their fields by place alone. The first one of the table that `after` doesn't have
  // where it is now, as "Companies.Since"; fields may get other names and types, and new ones stand
  // behind them. Empty: all stay.
  std::string FindLostPlace(const Schema& after, int table) const;

 private:
  std::string FindLostPlace(const TableDefinition& now, const Schema& after,
                            const TableDefinition& then) const;
  [[nodiscard]] bool ReadSubtables(const TableDefinition& table, int depth,
                                   const ResourceReader& read);

  int16_t fDesignGroup = 0;
  std::vector<SchemaTable> fTables;
  std::map<int16_t, TableDefinition> fSubtables;
};

}  // namespace zv::server
