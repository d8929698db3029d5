/*
 * Looks names up in the open database and its plug-ins; these are the functions that gNameSource
 * holds until others are put in place. Tables, fields and methods are answered by number or stored
 * spelling, constants by a text that ReadConstantOfPlugin can later turn back into a value.
 */
#include "lang/tokens/name_source.h"

#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/plugin_commands.h"
#include "toolbox/core/text_compare.h"

namespace zv {

// Counts down to 0, which doubles as the answer for no match; of two equal names the higher number
// wins.
int16_t NameSource::FindTableOfStructure(PView name) {
  int16_t table = CountTables();
  while (table > 0 && !AreTextsEqual(name, GetTableName(table).View())) --table;
  return table;
}

NamedField NameSource::FindFieldOfStructure(const ZvFieldReference& place, PView name) {
  const TableDefinition table = GetTable(place.table);
  const FieldPlace owner = ResolveFieldToken(place);
  const TableDefinition definition =
      place.field == 0 ? table : owner.definition.Subtable(owner.field);
  int16_t field = definition.FieldCount();
  while (field > 0 && !AreTextsEqual(name, PView(definition.Field(field).name))) --field;
  // Field 0 must not be asked for its definition, so the test of the number comes first.
  return {field, field > 0 && definition.Field(field).IsSubtable()};
}

bool NameSource::FindMethodOfDatabase(PView name, PStr<31>& spelling) {
  const int16_t method = FindProjectMethodByName(name, MethodsFound::kVisible);
  if (method == 0) return false;
  // Method numbers start at 1, places in the list at 0. The spelling is written only on success,
  // so a caller's text survives a failed search.
  const MethodRecord& record = ProjectMethods()[method - 1];
  if (gNameSource.IsRestrictedToWebMethods() && !record.IsForWeb()) return false;
  spelling = record.name;
  return true;
}

// Lists with these ids belong to one plug-in, whose constants may change their names.
bool NameSource::FindConstantOfPlugin(PView name, PStr<31>& stored) {
  const PluginConstant* constant = FindPluginConstant(name);
  if (!constant) return false;
  stored = constant->list >= kFirstSharedPluginId
               ? constant->name
               : EncodeNumberedName({constant->list, constant->item});
  return true;
}

bool NameSource::ReadConstantOfPlugin(PView stored, TypedValue& value) {
  NumberedName numbers;
  // A text that decodes to numbers is looked up by them, any other by name, which mirrors the two
  // forms that FindConstantOfPlugin stores.
  const PluginConstant* constant = DecodeNumberedName(stored, numbers)
                                       ? FindPluginConstant(numbers.list, numbers.item)
                                       : FindPluginConstant(stored);
  if (constant) DuplicateValue(constant->value, value);
  return constant != nullptr;
}

}  // namespace zv
