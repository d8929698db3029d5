// The criteria by which a table is sorted, and the list in which the user sees them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "toolbox/views/lists/list_model.h"

namespace zv {

// Changes the criteria in their place. Row n shows criterion n - 1. What can't be done is passed
// over: criteria that are there already, fields that have no order, and more than kMostCriteria.
class ATriArray {
 public:
  static constexpr int32_t kMostCriteria = 30;
  static constexpr int32_t kNone = -1;

  // The list has to go before this does.
  ATriArray(int16_t table, std::vector<SortCriterion>& criteria, HList& rows);
  ATriArray(const ATriArray&) = delete;
  ATriArray& operator=(const ATriArray&) = delete;

  int32_t Count() const { return static_cast<int32_t>(fCriteria.size()); }
  const SortCriterion& At(int32_t index) const { return fCriteria[index]; }
  int32_t Find(const FieldPlace& field) const;

  bool Append(const FieldPlace& field);  // ascending; false: passed over
  bool Append(OwnedHandle formula);
  OwnedHandle FormulaOf(int32_t index) const;  // also of a field; null: memory is short
  // A formula that is no more than a field sorts by that, and an empty one goes.
  void SetFormula(int32_t index, OwnedHandle formula);
  void Turn(int32_t index);  // into the other direction
  void Move(int32_t from, int32_t to);
  void Delete(int32_t index);
  void DeleteAll();

 private:
  FieldPlace PlaceOf(const SortCriterion& criterion) const;
  bool Append(SortCriterion criterion);
  SortCriterion FromFormula(OwnedHandle formula) const;
  std::string TextOf(const SortCriterion& criterion, uint8_t& style) const;
  HListItem* AddRow(const SortCriterion& criterion);
  void ShowAll();

  const int16_t fTable;
  std::vector<SortCriterion>& fCriteria;
  HList& fRows;
};

}  // namespace zv
