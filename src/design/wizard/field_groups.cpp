/*
 * Edits the list of chosen fields and turns it into groups for the recipe. Items are fields or
 * groups; a group has reference 0, while a field carries its table's definition as reference and
 * its number as id. New fields pass through InsertFieldRow, which refuses what forms can't show
 * and what the list already has, whether one field or a whole table is added. Rows shift with each
 * change, so the code holds on to items and rebuilds the rows before it relies on them.
 */
#include "design/wizard/field_groups.h"

#include <algorithm>
#include <ranges>

#include "data/structure/chooser_lists.h"
#include "data/structure/chooser_names.h"
#include "platform/draw/fonts.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

// Fields of the form's own table are stored with table 0; PlaceOfChosenField turns that back into
// the table.
ChosenField ChosenFieldOf(const HListItem& item, TableDefinition formTable) {
  const FieldPlace place = PlaceOfItem(item);
  const bool isOwn = place.definition == formTable;
  return {isOwn ? int16_t{0} : int16_t{place.definition->number}, place.field};
}

// The fields of a row of the source list, which may be a table with all of its fields.
std::vector<FieldPlace> PlacesBelow(const HListItem& item) {
  // A row that is a field stands for itself. For any other, the rows directly below it count, and
  // those that are no field are passed over.
  if (const FieldPlace place = PlaceOfItem(item)) return {place};
  std::vector<FieldPlace> places;
  for (const HListItem* below = HListGetChildren(item); below; below = below->next)
    if (const FieldPlace place = PlaceOfItem(*below)) places.push_back(place);
  return places;
}

// Looks into groups as well, and compares table and number, since fields of different tables share
// numbers.
HListItem* FindField(HListItem* item, FieldPlace field) {
  for (; item; item = item->next) {
    if (IsFieldGroupItem(*item)) {
      if (HListItem* found = FindField(HListGetChildren(*item), field)) return found;
    } else if (const FieldPlace place = PlaceOfItem(*item);
               place.field == field.field && place.definition == field.definition) {
      return item;
    }
  }
  return nullptr;
}

}  // namespace

// An empty place comes back when the table or the field no longer exists, so callers must test it.
FieldPlace PlaceOfChosenField(TableDefinition formTable, ChosenField field) {
  const TableDefinition table = field.table ? GetTable(field.table) : formTable;
  return table && table.HasField(field.field) ? FieldPlace{table, field.field} : FieldPlace();
}

bool IsFormField(TableDefinition definition, int16_t field) {
  if (!definition || !definition.HasField(field)) return false;
  const uint8_t type = definition.Field(field).type;
  return type != kSubtableField && type != kBlobField;
}

AFieldGroupArray BuildFieldGroupsFromList(const HList& chosen, TableDefinition formTable) {
  AFieldGroupArray groups;
  // Neighbouring loose fields share one unnamed group, and a named one ends it: A, group G with B,
  // then C and D give {A}, G {B} and {C, D}.
  bool isLoose = false;  // the last group takes further fields
  for (const HListItem* item = chosen.items.first; item; item = item->next) {
    if (IsFieldGroupItem(*item)) {
      groups.push_back({.name = item->text});
      for (const HListItem* below = HListGetChildren(*item); below; below = below->next)
        groups.back().fields.push_back(ChosenFieldOf(*below, formTable));
      isLoose = false;
    } else {
      if (!isLoose) groups.emplace_back();
      groups.back().fields.push_back(ChosenFieldOf(*item, formTable));
      isLoose = true;
    }
  }
  return groups;
}

HListItem* AppendFieldGroup(HList& chosen, PView name) {
  HListItem* group = HListAppendNewItem(chosen, {.text = name, .style = kFaceBold});
  group->isEditable = true;
  HListSetItemExpanded(*group, chosen, true);
  HListRebuildRows(chosen);
  HListSelectItem(chosen, *group);
  return group;
}

bool IsFieldGroupItem(const HListItem& item) { return item.reference == 0; }

// Works in the order of refusal, label, place. Nothing in the list changes until the field has
// passed the checks.
HListItem* InsertFieldRow(HList& chosen, TableDefinition formTable, FieldPlace field, int32_t row) {
  if (!field || !IsFormField(field.definition, field.field)) return nullptr;
  const bool isOwn = field.definition == formTable;
  // Table 0 already stands for the form's own in a ChosenField, so fields of such a table couldn't
  // be told apart.
  if (!isOwn && field.definition->number == 0) return nullptr;  // another subtable
  // Searches the groups too, so a field that is in one can't be added loose.
  if (FindField(chosen.items.first, field)) return nullptr;

  const FieldRecord& record = field.definition.Field(field.field);
  std::string text(record.name.View());
  // Fields of other tables show their table's name before their own.
  if (!isOwn) {
    const PStr<80> table = InTableMarks(GetTableName(field.definition->number));
    text.insert(0, table.View());
  }
  const Counted<HListItem> item =
      HListNewItem(chosen, {.text = text,
                            .reference = reinterpret_cast<intptr_t>(field.definition.Resource()),
                            .style = record.IsIndexed() ? kFaceBold : kFacePlain});
  item->id = field.field;

  // The row is only meaningful once the rows match the items.
  HListRebuildIfNeeded(chosen);
  HListItem* target = HListGetRowItem(&chosen, row);
  if (target && IsFieldGroupItem(*target)) {
    HListSetItemExpanded(*target, chosen, true);
    // An open group takes the field before its first one. An empty group has no item to insert
    // before, so a new item is appended with the group as parent, and the prepared one is dropped.
    if (HListItem* first = HListGetChildren(*target)) {
      HListInsertItemBefore(chosen, *first, item);
    } else {
      HListItem* only = HListAppendNewItem(
          chosen, {.text = text, .reference = item->reference, .style = item->style}, target);
      // The id isn't among the values given above; without it the item would not tell which field
      // it is.
      only->id = item->id;
      return only;
    }
  } else if (target) {
    HListInsertItemBefore(chosen, *target, item);
  } else {
    // No item at the row, as with 0 or a row beyond the last, means the end.
    HListAppendItem(chosen, item);
  }
  return item.get();
}

void AddSourceItemToList(HList& chosen, TableDefinition formTable, const HListItem& source,
                         int32_t row, bool selects) {
  std::vector<FieldPlace> places = PlacesBelow(source);
  HListRebuildIfNeeded(chosen);
  // The target is kept as an item, because its row number changes with every field inserted before
  // it.
  HListItem* target = HListGetRowItem(&chosen, row);
  // Each becomes the first one of a group.
  if (target && IsFieldGroupItem(*target)) std::ranges::reverse(places);
  HListItem* last = nullptr;
  for (const FieldPlace& place : places) {
    // Asked anew for each field. Before a plain row 3, A goes to row 3 and pushes the target to 4,
    // so B lands at 4, after A. A group stays where it is and takes B first, then A before it,
    // which is why the places were reversed.
    const int32_t before = target ? HListGetItemRow(target, &chosen) : 0;
    if (HListItem* added = InsertFieldRow(chosen, formTable, place, before)) last = added;
    HListRebuildRows(chosen);
  }
  // Only a single field is selected, not a whole table. If it was refused as a duplicate, the one
  // already in the list is selected instead.
  if (selects && places.size() == 1)
    if (HListItem* item = last ? last : FindField(chosen.items.first, places.front()))
      HListSelectItem(chosen, *item, true);
}

void MoveGroupListRow(HList& chosen, int32_t row, int32_t target) {
  const HListItem* moved = HListGetRowItem(&chosen, row);
  if (!moved) return;
  // A group can't go before a row that has a parent, as it would land inside that group. A target
  // without an item passes this test and is left to MoveListRow.
  if (const HListItem* before = HListGetRowItem(&chosen, target))
    if (IsFieldGroupItem(*moved) && HListGetParent(chosen, *before)) return;
  MoveListRow(chosen, row, target);
  HListRebuildRows(chosen);
}

}  // namespace zv
