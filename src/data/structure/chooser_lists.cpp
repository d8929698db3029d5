/*
 * Fills hierarchical lists with tables and fields to choose from, and numbers, moves, deletes and
 * finds their rows. BuildTableFieldList empties the list and chooses what to fill it with: all
 * tables, the fields of one, or its fields with those of related tables. Items carry the handle of
 * their table definition and a field number, which PlaceOfItem turns back into a place. Lists with
 * related tables depend on this later, when list.fillBelow adds the next level below an item that
 * is opened.
 */
#include "data/structure/chooser_lists.h"

#include <algorithm>

#include "data/structure/chooser_names.h"
#include "data/structure/module_objects.h"
#include "data/structure/relation_paths.h"
#include "data/structure/title_lists.h"
#include "data/structure/visible_lists.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/fonts.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr IconRef kTableIcon = 500, kFirstFieldIcon = 1150;

bool IsLeftOut(const FieldRecord& field, uint16_t options) {
  switch (field.type) {
    case kSubtableField: return options & kWithoutSubtables;
    case kBlobField: return options & kWithoutBlobs;
    case kTextField: return options & kWithoutTexts;
    case kPictureField: return options & kWithoutPictures;
    default: return false;
  }
}

std::vector<int16_t> FieldsToShow(TableDefinition definition, uint16_t options,
                                  bool showsInvisible) {
  const ListOrder order = options & kByTitles ? ListOrder::kTitles : ListOrder::kStructure;
  std::vector<int16_t> fields = FieldsInOrder(definition, order);
  std::erase_if(fields, [&](int16_t number) {
    const FieldRecord& field = definition.Field(number);
    return IsLeftOut(field, options) || (field.IsInvisible() && !showsInvisible);
  });
  return fields;
}

HListItem* AddField(TableDefinition definition, int16_t field, uint16_t options, HList& list,
                    HListItem* parent) {
  const FieldRecord& record = definition.Field(field);
  const PStr<31> name = options & kByTitles ? GetFieldDisplayName(definition, field) : record.name;
  HListItemInfo info{.reference = reinterpret_cast<intptr_t>(definition.Resource())};
  const PStr<80> text = record.IsSubtable() ? InTableMarks(name) : PStr<80>(name);
  info.text = text.View();
  // A subtable is italic even if it is indexed, since that is asked first.
  info.style = record.IsSubtable() ? kFaceItalic : record.IsIndexed() ? kFaceBold : kFacePlain;
  HListItem* item = HListAppendNewItem(list, info, parent);
  item->id = field;
  // The icons follow the field types in order: type 2 has icon 1152.
  item->icon = kFirstFieldIcon + record.type;
  return item;
}

// Fields that relate to another table have that table's below them. Relations lead on and on, so
// these are added one level ahead of what the user has opened.
class FieldListBuilder {
 public:
  FieldListBuilder(HList& list, uint16_t options, bool followsRelations)
      : fList(list), fOptions(options), fFollowsRelations(followsRelations) {}

  void Add(TableDefinition definition, HListItem* parent, bool goesAhead = true) {
    // Invisible fields appear only in plain lists by structure, neither with titles nor where
    // relations are followed.
    const bool showsInvisible = !fFollowsRelations && !(fOptions & kByTitles);
    for (const int16_t field : FieldsToShow(definition, fOptions, showsInvisible)) {
      HListItem* item = AddField(definition, field, fOptions, fList, parent);
      // A subtable's fields belong to the same record, so they are added at once and `goesAhead`
      // is passed on. Related fields come with `goesAhead` false, which stops the recursion after
      // one level.
      if (definition.Field(field).IsSubtable())
        Add(definition.Subtable(field), item, goesAhead);
      else if (fFollowsRelations && goesAhead)
        AddRelated(*item);
    }
  }

  void GoAhead(HListItem& opened) {
    // Items that have children are passed over, so opening an item again adds nothing twice.
    for (HListItem* item = HListGetChildren(opened); item; item = item->next)
      if (!HListGetChildren(*item)) AddRelated(*item);
  }

 private:
  void AddRelated(HListItem& item) {
    const FieldPlace place = PlaceOfItem(item);
    // An item whose id is no field of its definition gets nothing below it.
    if (!place.definition.HasField(place.field)) return;
    const FieldRecord& record = place.definition.Field(place.field);
    const bool leadsOn =
        record.RelatesToRecord() && !record.IsSubtable() && !IsHandleField(record.type);
    const TableDefinition related = leadsOn ? GetTable(record.related.table) : TableDefinition();
    if (related && !IsOnPath(item, related) && IsWayTo(item, related)) Add(related, &item, false);
  }

  // Where several fields lead to a table, searches and lists go by one of them. Its fields below
  // another one would be those of other records than the user means.
  bool IsWayTo(HListItem& from, TableDefinition table) const {
    // Climbs to the top item, whose table is where the path starts.
    HListItem* first = &from;
    while (HListItem* parent = HListGetParent(fList, *first)) first = parent;
    const std::vector<TableField> path =
        FindRelationPath(PlaceOfItem(*first).definition->number, table->number);
    const FieldPlace place = PlaceOfItem(from);
    // Without a path of two entries any field will do. Otherwise this one must be the second
    // entry: if fields 3 and 5 of table 1 both relate to table 2 and the entry names field 3, only
    // field 3 gets the fields of table 2 below it.
    return path.size() < 2 || path[1] == TableField{place.definition->number, place.field};
  }

  // Relations can lead back.
  bool IsOnPath(HListItem& from, TableDefinition table) const {
    // Begins with the item itself, so a table that relates to itself isn't repeated either. From
    // table 1 by way of 2, a field leading back to 1 stays without children.
    for (HListItem* item = &from; item; item = HListGetParent(fList, *item))
      if (PlaceOfItem(*item).definition->number == table->number) return true;
    return false;
  }

  HList& fList;
  const uint16_t fOptions;
  const bool fFollowsRelations;
};

std::vector<int16_t> TablesToShow(uint16_t options) {
  std::vector<int16_t> tables;
  // Title lists bring their own choice of tables and their order; otherwise the tables come by
  // number.
  if ((options & kByTitles) && !GetTitleLists().empty()) {
    for (const auto& titles : GetTitleLists()) tables.push_back(titles->table->number);
  } else {
    for (int16_t table = 1; table <= CountTables(); ++table) tables.push_back(table);
  }
  std::erase_if(tables, [&](int16_t table) {
    return !IsModuleObjectVisible(kTableType, table) ||
           ((options & kByTitles) && IsTableInvisible(table));
  });
  return tables;
}

void AddAllTables(uint16_t options, HList& list) {
  for (const int16_t table : TablesToShow(options)) {
    const TableDefinition definition = GetTable(table);
    const PStr<31> name =
        options & kByTitles ? GetTableDisplayName(definition) : GetTableName(table);
    const PStr<80> text = InTableMarks(name);
    HListItem* item = HListAppendNewItem(
        list,
        {.text = text.View(), .reference = reinterpret_cast<intptr_t>(definition.Resource())});
    item->icon = kTableIcon;
    // No relations are followed here: each table stands in the list with its own fields.
    BuildFieldList(definition, options, list, item);
  }
}

template <class Visit>
void ForEachItem(const HListItem* item, const Visit& visit) {
  // Goes through siblings in the loop and through children by recursion, parents first. The next
  // item is read after the visit, so `visit` must not take the item out of the list.
  for (; item; item = item->next) {
    visit(const_cast<HListItem&>(*item));
    ForEachItem(HListGetChildren(*item), visit);
  }
}

bool IsAtOrBelow(const HList& list, HListItem* item, const HListItem& top) {
  while (item && item != &top) item = HListGetParent(list, *item);
  return item != nullptr;
}

}  // namespace

void BuildTableFieldList(TableDefinition definition, FieldListKind kind, uint16_t options,
                         HList& list) {
  HListClear(list);
  // A filler left from the former content would add related fields below items of the new one.
  list.fillBelow = nullptr;
  if (!definition || kind == FieldListKind::kAllTables) {
    AddAllTables(options, list);
  } else if (kind == FieldListKind::kRelatedFields) {
    BuildFieldListByTypes(definition, options, list);
  } else {
    BuildFieldList(definition, options, list);
  }
  // Titles have an order of their own.
  const bool hasOrder = (options & kByTitles) && !GetTitleLists().empty();
  // Sorting by text would destroy the order that title lists give.
  if (!(options & kSortedByText) || hasOrder) return;
  HListSort(list);
  if (!list.fillBelow) return;
  // Fields that are added on opening come in structure order, so the filler is wrapped in one that
  // sorts again afterwards. The old one is moved into the new one before that takes its place.
  list.fillBelow = [&list, fill = std::move(list.fillBelow)](HListItem& item) {
    fill(item);
    HListSort(list);
  };
}

void BuildFieldList(TableDefinition definition, uint16_t options, HList& list, HListItem* parent) {
  FieldListBuilder(list, options, false).Add(definition, parent);
}

void BuildFieldListByTypes(TableDefinition definition, uint16_t options, HList& list,
                           HListItem* parent) {
  FieldListBuilder(list, options, true).Add(definition, parent);
  // The filler refers to the list by address, so the list must stay where it is as long as it has
  // this filler. A builder keeps nothing between calls and is made anew each time.
  list.fillBelow = [&list, options](HListItem& item) {
    FieldListBuilder(list, options, true).GoAhead(item);
  };
}

FieldPlace PlaceOfItem(const HListItem& item) {
  return {TableDefinition(reinterpret_cast<Handle>(item.reference)), static_cast<int16_t>(item.id)};
}

int16_t CountNumberedItems(const HList& list) {
  int16_t count = 0;
  ForEachItem(list.items.first, [&](const HListItem& item) { count += item.mark > 0; });
  return count;
}

int16_t ToggleItemNumber(HList& list) {
  const int16_t count = CountNumberedItems(list);
  HListItem* selected = HListGetSelectedItem(list);
  if (!selected || !list.options.isEnabled) return count;
  // The next free number: with three numbered items, this one becomes the fourth.
  if (selected->mark <= 0) return selected->mark = static_cast<int16_t>(count + 1);
  const int16_t dropped = std::exchange(selected->mark, int16_t{0});
  // Closes the gap, so that the numbers stay 1 to n. With 1, 2 and 3, dropping 2 turns 3 into 2
  // and leaves 1 alone. The dropped item has 0 by now and isn't touched.
  ForEachItem(list.items.first, [&](HListItem& item) { item.mark -= item.mark > dropped; });
  return static_cast<int16_t>(count - 1);
}

Counted<HListItem> MoveListRow(HList& list, int32_t row, int32_t target) {
  HListItem* moved = HListGetRowItem(&list, row);
  // Found before anything is taken out, since rows shift once the item is gone.
  HListItem* before = HListGetRowItem(&list, target);
  // An item can't go before itself or into its own branch. It is answered where it stands, or null
  // if the row has none.
  if (!moved || IsAtOrBelow(list, before, *moved)) return Counted<HListItem>::Share(moved);
  Counted<HListItem> item = HListTakeItem(list, *moved);
  // Dragged out of the list: the item now lives on only through the answer.
  if (target == kOutOfList) return item;
  if (before) {
    HListInsertItemBefore(list, *before, item);
  } else {
    HListAppendItem(list, item);
  }
  HListSelectItem(list, *item);
  return item;
}

void DeleteListRow(HList& list, int32_t row) {
  HListItem* item = HListGetRowItem(&list, row);
  if (!item) return;
  HListDeleteItem(list, *item);
  // The rows still reflect the deleted item until they are rebuilt.
  HListRebuildRows(list);
}

int32_t RowAtPosition(const HList& list, int16_t v, Rect& area) {
  constexpr int32_t kIndent = 10;
  const HList::View& view = list.view;
  // Avoids dividing by zero. With kToEnd, here and below, `area` is left as it was.
  if (view.rowHeight <= 0) return kToEnd;
  // Rows count from 1, and view.top is how many lie above the visible part. With top 4, rows 16
  // high and a point 40 below the upper edge, that is 4 + 2 + 1 = 7. Points above the edge count
  // as in the first visible row.
  const int32_t row = view.top + std::max(v - view.rowArea.top, 0) / view.rowHeight + 1;
  const HListItem* item = HListGetRowItem(&list, row);
  if (!item) return kToEnd;
  area = HListGetRowRect(list, row);
  // The left edge moves in by 10 per level, so that the area begins where the item does: 20 for
  // level 2.
  area.left = static_cast<int16_t>(area.left + kIndent * HListGetItemLevel(item, list));
  return row;
}

}  // namespace zv
