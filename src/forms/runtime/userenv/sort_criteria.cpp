/*
 * Keeps the sort criteria of a table and the list rows that show them in step. ATriArray edits the
 * caller's vector and the HList together, so that row n stays criterion n - 1. New fields and
 * formulas both end in the private Append, and a formula that is just a field is first turned into
 * a field criterion. The rows point back to the array and look up their criterion when they are
 * drawn, so a new direction needs no new row.
 */
#include "forms/runtime/userenv/sort_criteria.h"

#include <algorithm>
#include <string>

#include "data/structure/chooser_names.h"
#include "data/structure/title_lists.h"
#include "lang/tokens/token_text.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/core/last_error.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/lists/icon_ref.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

enum DirectionIcon : IconRef { kAscendingIcon = 652, kDescendingIcon = 653 };
// Kept free at the right end of each row for the arrow; the text is clipped before it.
constexpr int16_t kDirectionWidth = 21;

// Asked wherever a field is to become a criterion, and before a field is shown as indexed.
bool HasOrder(uint8_t type) { return !IsHandleField(type) && type != kSubtableField; }

void DrawDirection(const HListRowDrawing& row, bool ascending) {
  const IconRef icon = ascending ? kAscendingIcon : kDescendingIcon;
  const int height = row.textArea.bottom - row.textArea.top;
  // Centres the icon: in a row 20 high, an icon of 12 starts 4 below the top.
  const int top = row.textArea.top + (height - GetIconRefSize(icon).height) / 2;
  DrawIconRef(icon, {static_cast<int16_t>(top),
                     static_cast<int16_t>(row.textArea.right - kDirectionWidth)});
}

// The item's reference is the array that it shows a criterion of.
void DrawSortCriterionRow(const HListRowDrawing& row) {
  const auto& criteria = *reinterpret_cast<const ATriArray*>(row.item.reference);
  // The position is looked up at each drawing rather than stored, so it stays right when other
  // rows are moved or deleted. The range check matters while a row is being added, since Append
  // makes the row before its criterion exists.
  const int32_t index = HListGetItemRow(&row.item, &row.list) - 1;
  if (index < 0 || index >= criteria.Count()) return;

  DrawRowGround(row.textArea, row.isSelected ? RowState::kSelected : RowState::kPlain);
  Rect area = row.textArea;
  area.left += 2;
  area.right -= kDirectionWidth;
  VStr<255> text;
  text.SetChars(row.item.text, kMacCharSet);
  {
    // The clip has to end before the arrow is drawn, which lies outside the text's area.
    ClipSaver clip;
    clip.ClipTo(area);
    HListDrawRowText(text, area, row.list, false);
  }
  DrawDirection(row, criteria.At(index).ascending);
}

}  // namespace

ATriArray::ATriArray(int16_t table, std::vector<SortCriterion>& criteria, HList& rows)
    : fTable(table), fCriteria(criteria), fRows(rows) {
  ShowAll();
}

void ATriArray::ShowAll() {
  HListClear(fRows);
  for (const SortCriterion& criterion : fCriteria) AddRow(criterion);
  HListRebuildRows(fRows);
}

// A fieldTable of 0 means the sorted table itself: with fTable 3, field 2 of table 0 is field 2 of
// table 3. A formula has no place and gives an empty one.
FieldPlace ATriArray::PlaceOf(const SortCriterion& criterion) const {
  if (criterion.formula) return {};
  return {GetTable(criterion.fieldTable ? criterion.fieldTable : fTable), criterion.field};
}

// Compares resolved places, so a field of the sorted table is found whether its table is written
// as 0 or by number. Formulas are passed over.
int32_t ATriArray::Find(const FieldPlace& field) const {
  for (int32_t i = 0; i < Count(); ++i) {
    const FieldPlace place = PlaceOf(fCriteria[i]);
    if (place && place.definition == field.definition && place.field == field.field) return i;
  }
  return kNone;
}

// Indexed fields come out bold. A field that no longer exists gives an empty text, but keeps its
// row, so the numbering holds.
std::string ATriArray::TextOf(const SortCriterion& criterion, uint8_t& style) const {
  style = kFacePlain;
  if (criterion.formula) return TokensToText(GetTable(fTable), criterion.formula.get()).text;
  const FieldPlace place = PlaceOf(criterion);
  if (!place.definition.HasField(place.field)) return {};
  const FieldRecord& field = place.definition.Field(place.field);
  if (HasOrder(field.type) && field.IsIndexed()) style = kFaceBold;
  return std::string(InTableMarks(GetTableDisplayName(place.definition)).View()) +
         std::string(GetFieldDisplayName(place.definition, place.field).View());
}

HListItem* ATriArray::AddRow(const SortCriterion& criterion) {
  uint8_t style;
  const std::string text = TextOf(criterion, style);
  return HListAppendNewItem(fRows, {.text = text,
                                    .reference = reinterpret_cast<intptr_t>(this),
                                    .draw = DrawSortCriterionRow,
                                    .style = style});
}

bool ATriArray::Append(const FieldPlace& field) {
  // The field must be known to exist before its type is read below.
  if (!field || !field.definition.HasField(field.field) || Count() >= kMostCriteria) return false;
  if (!HasOrder(field.definition.Field(field.field).type) || Find(field) != kNone) return false;
  const auto table = static_cast<int16_t>(field.definition->number);
  return Append({.field = field.field, .fieldTable = table == fTable ? int16_t{0} : table});
}

// Looks at the first two tokens: a field followed by the end of the line is a plain field, whereas
// a field plus 1 stays a formula. So does a field without an order. The direction isn't carried
// over; SetFormula restores it.
SortCriterion ATriArray::FromFormula(OwnedHandle formula) const {
  TokenRecord token, next;
  int32_t offset = 0;
  ReadNextToken(formula.get(), token, offset);
  ReadNextToken(formula.get(), next, offset);
  const bool isField = token.kind == kFieldToken && next.kind == kEndOfLine;
  const FieldPlace place =
      isField ? ResolveFieldToken(token.field, GetTable(fTable)) : FieldPlace();
  if (!place || !HasOrder(place.definition.Field(place.field).type))
    return {.formula = std::move(formula)};
  const auto table = static_cast<int16_t>(place.definition->number);
  return {.field = place.field, .fieldTable = table == fTable ? int16_t{0} : table};
}

bool ATriArray::Append(OwnedHandle formula) {
  if (!formula || TokensOf(formula.get()).empty() || Count() >= kMostCriteria) return false;
  return Append(FromFormula(std::move(formula)));
}

// The caller owns the result, a copy or a new stream. For a field it is a single field token,
// which FromFormula turns back into the same criterion.
OwnedHandle ATriArray::FormulaOf(int32_t index) const {
  const SortCriterion& criterion = fCriteria[index];
  if (criterion.formula) return CopyHandleErr(criterion.formula.get());
  OwnedHandle formula = NewTokenStream();
  TokenRecord token;
  token.kind = kFieldToken;
  token.field.table = criterion.fieldTable ? criterion.fieldTable : fTable;
  token.field.field = criterion.field;
  if (formula && !AppendToken(formula.get(), token)) formula.reset();
  return formula;
}

void ATriArray::SetFormula(int32_t index, OwnedHandle formula) {
  HListItem* row = HListGetRowItem(&fRows, index + 1);
  if (!row || index >= Count() || !formula) return;
  if (TokensOf(formula.get()).empty()) return Delete(index);
  // FromFormula makes a fresh criterion, so the user's direction is saved across the replacement.
  const bool ascending = fCriteria[index].ascending;
  fCriteria[index] = FromFormula(std::move(formula));
  fCriteria[index].ascending = ascending;
  // TextOf also writes the row's style, as the new criterion may be indexed where the old one
  // wasn't.
  HListSetItemText(fRows, *row, TextOf(fCriteria[index], row->style));
}

bool ATriArray::Append(SortCriterion criterion) {
  // The row comes first because making it can fail; the criteria are then still untouched.
  HListItem* row = AddRow(criterion);
  if (!row) return false;
  fCriteria.push_back(std::move(criterion));
  HListSelectItem(fRows, *row);
  return true;
}

void ATriArray::Turn(int32_t index) {
  if (index >= 0 && index < Count()) fCriteria[index].ascending = !fCriteria[index].ascending;
}

void ATriArray::Move(int32_t from, int32_t to) {
  if (std::min(from, to) < 0 || std::max(from, to) >= Count()) return;
  const auto first = fCriteria.begin() + std::min(from, to),
             end = fCriteria.begin() + std::max(from, to) + 1;
  // Shifts the criteria between the two places by one. In A B C D, moving 1 to 3 gives A C D B,
  // and 3 to 1 gives A D B C.
  std::rotate(first, from < to ? first + 1 : end - 1, end);
  ShowAll();
  HListSelectItem(fRows, *HListGetRowItem(&fRows, to + 1));
}

void ATriArray::Delete(int32_t index) {
  HListItem* row = HListGetRowItem(&fRows, index + 1);
  // Checked before either side changes, so that list and criteria lose the same entry or none.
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
