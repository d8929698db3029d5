#include "data/structure/chooser_lists.h"

#include <algorithm>

#include "data/structure/chooser_names.h"
#include "data/structure/module_objects.h"
#include "data/structure/title_lists.h"
#include "data/structure/visible_lists.h"
#include "platform/fonts.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

constexpr IconRef kTableIcon = 500, kFirstFieldIcon = 1150;

bool IsLeftOut(const FieldRecord& field, uint16_t options) {
  if ((options & kByTitles) && field.IsInvisible()) return true;
  switch (field.type) {
    case kSubtableField: return options & kWithoutSubtables;
    case kBlobField: return options & kWithoutBlobs;
    case kTextField: return options & kWithoutTexts;
    case kPictureField: return options & kWithoutPictures;
    default: return false;
  }
}

std::vector<int16_t> FieldsToShow(TableDefinition definition, uint16_t options) {
  const ListOrder order = options & kByTitles ? ListOrder::kTitles : ListOrder::kStructure;
  std::vector<int16_t> fields = FieldsInOrder(definition, order);
  std::erase_if(fields, [&](int16_t field) { return IsLeftOut(definition.Field(field), options); });
  return fields;
}

HListItem* AddField(TableDefinition definition, int16_t field, uint16_t options, HList& list,
                    HListItem* parent) {
  const FieldRecord& record = definition.Field(field);
  const PStr<31> name = options & kByTitles ? GetFieldDisplayName(definition, field) : record.name;
  HListItemInfo info{.reference = reinterpret_cast<intptr_t>(definition.Resource())};
  const PStr<80> text = record.IsSubtable() ? InTableMarks(name) : PStr<80>(name);
  info.text = text.View();
  info.style = record.IsSubtable() ? kFaceItalic : record.IsIndexed() ? kFaceBold : kFacePlain;
  HListItem* item = HListAppendNewItem(list, info, parent);
  item->id = field;
  item->icon = kFirstFieldIcon + record.type;
  return item;
}

class FieldListBuilder {
 public:
  FieldListBuilder(HList& list, uint16_t options, bool followsRelations)
      : fList(list), fOptions(options), fFollowsRelations(followsRelations) {}

  void Add(TableDefinition definition, HListItem* parent) {
    const auto table = static_cast<int16_t>(definition->number);
    if (fPath.Has(table) && table != 0) return;  // relations can lead back
    fPath.Add(table);
    for (const int16_t field : FieldsToShow(definition, fOptions)) {
      HListItem* item = AddField(definition, field, fOptions, fList, parent);
      const FieldRecord& record = definition.Field(field);
      if (record.IsSubtable()) {
        Add(definition.Subtable(field), item);
      } else if (fFollowsRelations && record.RelatesToRecord() && !IsHandleField(record.type)) {
        if (const TableDefinition related = GetTable(record.related.table)) Add(related, item);
      }
    }
    if (table != 0) fPath.Remove(table);
  }

 private:
  HList& fList;
  const uint16_t fOptions;
  const bool fFollowsRelations;
  TableSet fPath;
};

std::vector<int16_t> TablesToShow(uint16_t options) {
  std::vector<int16_t> tables;
  if ((options & kByTitles) && !GetTitleLists().empty()) {
    for (const auto& titles : GetTitleLists()) tables.push_back(titles->table->number);
  } else {
    for (int16_t table = 1; table <= CountTables(); ++table) tables.push_back(table);
  }
  std::erase_if(tables, [&](int16_t table) {
    return !IsModuleObjectVisible("FIZv"_4, table) ||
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
    FieldListBuilder(list, options, false).Add(definition, item);
  }
}

template <class Visit>
void ForEachItem(const HListItem* item, const Visit& visit) {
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
  if (!definition || kind == FieldListKind::kAllTables) {
    AddAllTables(options, list);
  } else {
    FieldListBuilder(list, options, kind == FieldListKind::kRelatedFields).Add(definition, nullptr);
  }
  // Titles have an order of their own.
  const bool hasOrder = (options & kByTitles) && !GetTitleLists().empty();
  if ((options & kSortedByText) && !hasOrder) HListSort(list);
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
  if (selected->mark <= 0) return selected->mark = static_cast<int16_t>(count + 1);
  const int16_t dropped = std::exchange(selected->mark, int16_t{0});
  ForEachItem(list.items.first, [&](HListItem& item) { item.mark -= item.mark > dropped; });
  return static_cast<int16_t>(count - 1);
}

Counted<HListItem> MoveListRow(HList& list, int32_t row, int32_t target) {
  HListItem* moved = HListGetRowItem(&list, row);
  HListItem* before = HListGetRowItem(&list, target);
  if (!moved || IsAtOrBelow(list, before, *moved)) return Counted<HListItem>::Share(moved);
  Counted<HListItem> item = HListTakeItem(list, *moved);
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
  HListRebuildRows(list);
}

}  // namespace zv
