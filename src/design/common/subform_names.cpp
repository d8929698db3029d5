/*
 * Translates what a subform shows into a name and back, where a negative source is a table's
 * number, a positive one a field of the form's table, and 0 nothing.
 */
#include "design/common/subform_names.h"

#include "data/structure/tables.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

std::string InBrackets(PView table) { return "[" + std::string(table) + "]"; }

}  // namespace

// With source -3 the result is the name of table 3 in brackets. A field that doesn't exist gives
// "[]", which is read back as no source.
std::string NameOfSubformSource(const SubFormObject& subform, TableDefinition formTable) {
  if (subform.source == 0) return {};
  if (subform.source < 0)
    return InBrackets(GetTableName(static_cast<int16_t>(-subform.source)).View());
  return formTable.HasField(subform.source)
             ? std::string(formTable.Field(subform.source).name.View())
             : InBrackets({});
}

void TakeSubformSource(SubFormObject& subform, std::string_view name, TableDefinition formTable) {
  if (name.empty()) return;
  // Cleared first, so an unknown name leaves 0.
  subform.source = 0;
  if (name == InBrackets({})) return;
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (AreTextsEqual(InBrackets(GetTableName(table).View()), name))
      subform.source = static_cast<int16_t>(-table);
  for (int16_t field = 1; field <= formTable.FieldCount(); ++field)
    if (formTable.Field(field).type == kSubtableField &&
        AreTextsEqual(formTable.Field(field).name.View(), name))
      subform.source = field;
}

}  // namespace zv
