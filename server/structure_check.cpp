/*
 * Goes through both structures and reports the first obstacle: a place lost in a table that has
 * records, then a newly unique field whose values repeat.
 */
#include "server/structure_check.h"

namespace zv::server {

StructureCheck CheckRecordsFit(Records& records, const Schema& before, const Schema& after) {
  for (int table = 1; table <= before.TableCount(); ++table)
    if (records.Count(table) > 0)
      if (const std::string lost = before.FindLostPlace(after, table); !lost.empty())
        return {kMalformed, lost};

  StructureCheck check;
  after.ForEachField([&](int table, const FieldPath& path, const FieldDefinition& field) {
    if (check.result != kDone || !(field.attributes & kFieldUnique) || !before.HasTable(table))
      return;
    const FieldDefinition* now = before.Field(table, path);
    // A field that was unique under another type counts as newly unique, so its values are
    // searched again.
    const bool wasUnique = now && now->type == field.type && now->attributes & kFieldUnique;
    if (!wasUnique && records.HasRepeatedValues(after, table, path))
      check = {kDuplicateValue, after.Table(table).name + "." + field.name};
  });
  return check;
}

}  // namespace zv::server
