/*
 * Looks for a chain of related fields that leads from one table to another. Each table is visited
 * once, so circles end. The pairs are added on the way back, hence the last step first. From a
 * table to itself the path is empty.
 */
#include "data/structure/relation_paths.h"

#include "data/structure/tables.h"
#include "net/protocol/structure_records.h"
#include "net/protocol/table_set.h"

namespace zv {
namespace {

// Depth first: of several paths, the one through the lowest fields.
bool FindPath(int16_t from, int16_t to, TableSet& visited, std::vector<TableField>& path) {
  visited.Add(from);
  if (from == to) return true;
  const TableDefinition definition = GetTable(from);
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    const FieldRecord& field = definition.Field(i);
    if (!IsIndexableType(field.type) || !field.HasRelation()) continue;
    if (visited.Has(field.related.table) || !FindPath(field.related.table, to, visited, path))
      continue;
    // If field 3 of table 1 names field 1 of table 2, this adds {2, 1} and then {1, 3}.
    path.push_back({field.related.table, field.related.field});
    path.push_back({from, i});
    return true;
  }
  return false;
}

}  // namespace

std::vector<TableField> FindRelationPath(int16_t from, int16_t to) {
  std::vector<TableField> path;
  TableSet visited;
  FindPath(from, to, visited, path);
  return path;
}

}  // namespace zv
