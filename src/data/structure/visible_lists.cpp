/*
 * Lists the tables and fields to offer to the running process, in the order of the structure or of
 * the ordinary titles. BuildVisibleTableList chooses the tables and calls BuildVisibleFieldList
 * for each, which filters what FieldsInOrder gives. The design process skips the filters for
 * invisible tables and fields.
 */
#include "data/structure/visible_lists.h"

#include "data/structure/design_process.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"

namespace zv {

std::vector<int16_t> FieldsInOrder(TableDefinition definition, ListOrder order) {
  std::vector<int16_t> fields;
  const TitleList* titles =
      order == ListOrder::kTitles ? FindTitleList(definition, TitleSet::kOrdinary) : nullptr;
  if (titles && titles->hasFieldTitles) {
    for (const FieldTitle& title : titles->fields) {
      // Titles may name a field that the table doesn't have. It is dropped here because
      // BuildVisibleFieldList looks up each number without a check.
      if (definition.HasField(title.field)) fields.push_back(title.field);
    }
  } else {
    for (int16_t field = 1; field <= definition.FieldCount(); ++field) fields.push_back(field);
  }
  return fields;
}

std::vector<int16_t> BuildVisibleFieldList(TableDefinition definition, ListOrder order) {
  std::vector<int16_t> fields = FieldsInOrder(definition, order);
  if (!gStructureHost.IsDesignProcess()) {
    std::erase_if(fields, [&](int16_t field) { return definition.Field(field).IsInvisible(); });
  }
  return fields;
}

std::vector<VisibleTable> BuildVisibleTableList(ListOrder order) {
  const bool seesAll = gStructureHost.IsDesignProcess();
  std::vector<VisibleTable> tables;
  // With no titled tables shown, the order of the structure applies to the tables, though their
  // fields may still follow titles.
  if (order == ListOrder::kTitles && !GetTitleLists().empty()) {
    for (const auto& titles : GetTitleLists()) {
      const int16_t table = titles->table->number;
      if (!seesAll && (IsTableInvisible(table) || TableHasNoPlainField(table))) continue;
      tables.push_back({table, BuildVisibleFieldList(titles->table, order)});
    }
    return tables;
  }
  for (int16_t table = 1; table <= CountTables(); ++table) {
    if (!seesAll && IsTableInvisible(table)) continue;
    std::vector<int16_t> fields = BuildVisibleFieldList(GetTable(table), order);
    if (!fields.empty()) tables.push_back({table, std::move(fields)});
  }
  return tables;
}

}  // namespace zv
