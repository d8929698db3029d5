#include "forms/runtime/userenv/sort_criteria.h"

#include <string>

#include "data/structure/chooser_names.h"
#include "data/structure/title_lists.h"
#include "lang/tokens/token_text.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/colours.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/views/lists/icon_ref.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

enum DirectionIcon : IconRef { kAscendingIcon = 652, kDescendingIcon = 653 };
constexpr int16_t kDirectionWidth = 21;

bool HasOrder(uint8_t type) { return !IsHandleField(type) && type != kSubtableField; }

void DrawDirection(const HListRowDrawing& row, bool ascending) {
  const IconRef icon = ascending ? kAscendingIcon : kDescendingIcon;
  const int height = row.textArea.bottom - row.textArea.top;
  const int top = row.textArea.top + (height - GetIconRefSize(icon).height) / 2;
  DrawIconRef(icon, {static_cast<int16_t>(top),
                     static_cast<int16_t>(row.textArea.right - kDirectionWidth)});
}

// The item's reference is the array that it shows a criterion of.
void DrawSortCriterionRow(const HListRowDrawing& row) {
  constexpr int32_t kSelectedText = 28;
  const auto& criteria = *reinterpret_cast<const ATriArray*>(row.item.reference);
  const int32_t index = HListGetItemRow(&row.item, &row.list) - 1;
  if (index < 0 || index >= criteria.Count()) return;

  if (row.isSelected) {
    DrawListBackground(row.textArea, false, false);
    SetForeColorRGB24(std::max(GetDefaultColor(kSelectedText), 0));
  } else {
    EraseRect(&row.textArea);
  }
  Rect area = row.textArea;
  area.left += 2;
  area.right -= kDirectionWidth;
  VStr<255> text;
  text.SetChars(row.item.text, kMacCharSet);
  {
    ClipSaver clip;
    clip.ClipTo(area);
    HListDrawRowText(text, area, row.list, false);
  }
  DrawDirection(row, criteria.At(index).ascending);
}

}  // namespace

ATriArray::ATriArray(int16_t table, std::vector<SortCriterion>& criteria, HList& rows)
    : fTable(table), fCriteria(criteria), fRows(rows) {
  HListClear(fRows);
  for (const SortCriterion& criterion : fCriteria) AddRow(criterion);
  HListRebuildRows(fRows);
}

FieldPlace ATriArray::PlaceOf(const SortCriterion& criterion) const {
  if (criterion.formula) return {};
  return {GetTable(criterion.fieldTable ? criterion.fieldTable : fTable), criterion.field};
}

int32_t ATriArray::Find(const FieldPlace& field) const {
  for (int32_t i = 0; i < Count(); ++i) {
    const FieldPlace place = PlaceOf(fCriteria[i]);
    if (place && place.definition == field.definition && place.field == field.field) return i;
  }
  return kNone;
}

HListItem* ATriArray::AddRow(const SortCriterion& criterion) {
  std::string text;
  uint8_t style = kFacePlain;
  if (const FieldPlace place = PlaceOf(criterion); place.definition.HasField(place.field)) {
    text = std::string(InTableMarks(GetTableDisplayName(place.definition)).View()) +
           std::string(GetFieldDisplayName(place.definition, place.field).View());
    const FieldRecord& field = place.definition.Field(place.field);
    if (HasOrder(field.type) && field.IsIndexed()) style = kFaceBold;
  } else if (criterion.formula) {
    text = TokensToText(GetTable(fTable), criterion.formula.get()).text;
  }
  return HListAppendNewItem(fRows, {.text = text,
                                    .reference = reinterpret_cast<intptr_t>(this),
                                    .draw = DrawSortCriterionRow,
                                    .style = style});
}

bool ATriArray::Append(const FieldPlace& field) {
  if (!field || !field.definition.HasField(field.field) || Count() >= kMostCriteria) return false;
  if (!HasOrder(field.definition.Field(field.field).type) || Find(field) != kNone) return false;
  const auto table = static_cast<int16_t>(field.definition->number);
  SortCriterion criterion{.field = field.field, .fieldTable = table == fTable ? int16_t{0} : table};
  HListItem* row = AddRow(criterion);
  if (!row) return false;
  fCriteria.push_back(std::move(criterion));
  HListSelectItem(fRows, *row);
  return true;
}

void ATriArray::Turn(int32_t index) {
  if (index >= 0 && index < Count()) fCriteria[index].ascending = !fCriteria[index].ascending;
}

void ATriArray::Delete(int32_t index) {
  HListItem* row = HListGetRowItem(&fRows, index + 1);
  if (!row || index >= Count()) return;
  HListDeleteItem(fRows, *row);
  HListRebuildRows(fRows);
  fCriteria.erase(fCriteria.begin() + index);
}

void ATriArray::DeleteAll() {
  HListClear(fRows);
  HListRebuildRows(fRows);
  fCriteria.clear();
}

}  // namespace zv
