// The fields that a new form shall show, as the designer has chosen and grouped them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "data/structure/tables.h"
#include "toolbox/core/pstring.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {

struct ChosenField {
  int16_t table = 0;  // 0: that of the form
  int16_t field = 0;

  bool operator==(const ChosenField&) const = default;
};

struct AFieldGroup {
  PStr<31> name;  // empty: loose fields
  std::vector<ChosenField> fields;

  bool IsNamed() const { return !name.IsEmpty(); }
};
using AFieldGroupArray = std::vector<AFieldGroup>;

// None: the field is gone, or the form's table has nothing to do with it.
FieldPlace PlaceOfChosenField(TableDefinition formTable, ChosenField field);
// Whether forms can show it at all.
bool IsFormField(TableDefinition definition, int16_t field);

// --- The list of chosen fields that designers work on ---
//
// Its items are those of BuildTableFieldList (chooser_lists.h), and groups, which hold such items
// and stand for no table. Row 0 or beyond the last one: the end.

AFieldGroupArray BuildFieldGroupsFromList(const HList& chosen, TableDefinition formTable);

// An empty one at the end, open and selected.
HListItem* AppendFieldGroup(HList& chosen, PView name);
bool IsFieldGroupItem(const HListItem& item);

// Into the group when the row is one, else before the row. Null: it is in the list already, or no
// form can show it.
HListItem* InsertFieldRow(HList& chosen, TableDefinition formTable, FieldPlace field, int32_t row);
// A row of the list of all fields: one field, or all of a table, in the order that they have there.
void AddSourceItemToList(HList& chosen, TableDefinition formTable, const HListItem& source,
                         int32_t row, bool selects);
// As MoveListRow does, with kToEnd and kOutOfList; but no group gets into another one.
void MoveGroupListRow(HList& chosen, int32_t row, int32_t target);

}  // namespace zv
