// Lists from which users pick tables and fields.
#pragma once

#include <cstdint>

#include "data/structure/tables.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {

enum class FieldListKind : int16_t {
  kOwnFields = 1,
  kRelatedFields = 2,  // below fields that relate to another table, that table's
  kAllTables = 3,
};

enum FieldListOption : uint16_t {
  kSortedByText = 1,
  kWithoutSubtables = 2,
  kWithoutBlobs = 4,
  kByTitles = 8,  // titles in their order, and nothing invisible
  kWithoutTexts = 16,
  kWithoutPictures = 32,
};

// Fills the list anew. Without a definition it shows all tables.
void BuildTableFieldList(TableDefinition definition, FieldListKind kind, uint16_t options,
                         HList& list);

// Parts of it, added behind what the list has, and not sorted. The second follows relations, as far
// as the user opens them, and never shows what is invisible.
void BuildFieldList(TableDefinition definition, uint16_t options, HList& list,
                    HListItem* parent = nullptr);
void BuildFieldListByTypes(TableDefinition definition, uint16_t options, HList& list,
                           HListItem* parent = nullptr);

// What an item of such a list stands for. Field 0: a table.
FieldPlace PlaceOfItem(const HListItem& item);

// Picking in an order: the items that are picked show their numbers, from 1. Both answer how many
// there are.
int16_t CountNumberedItems(const HList& list);
int16_t ToggleItemNumber(HList& list);  // of the selected row

// Moves a row before another one, beside it in the tree, and selects it.
constexpr int32_t kToEnd = -1, kOutOfList = -2;
Counted<HListItem> MoveListRow(HList& list, int32_t row, int32_t target);
void DeleteListRow(HList& list, int32_t row);
// Where a dragged row would go: the row at a height of the window, and its area from where its
// level begins. Below the last one: kToEnd.
int32_t RowAtPosition(const HList& list, int16_t v, Rect& area);

}  // namespace zv
