// The arrays behind the rows of a list box. Row n is element n of each of them. An array is here
// once, however many columns show it, so that it is changed once.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "forms/grid/bound_array.h"
#include "forms/model/records/list_box_settings.h"

namespace zv {

struct GridSortKey {
  int32_t column = 0;
  bool ascending = true;
};

enum class SelectMode : uint8_t { kOnly = 0, kAdd = 1, kRemove = 2 };

constexpr int32_t kNoRowAttribute = -255;  // in the arrays of styles and colours

class GridRows {
 public:
  GridRows(VFormContext& form, const ListBoxSettings& settings, const VariableRef& selection);

  // When the form opens, and whenever columns have come, gone or moved. Makes the arrays that don't
  // exist yet.
  void Bind();

  void Update();  // what is asked for below, after methods have run

  // Once in each pass. The arrays of the selection and of the rows follow the columns. True:
  // something has changed since.
  bool Follow();

  bool HasChanged(int32_t column) const;           // as the last Follow has found
  bool IsFilledAnew(int32_t column) const;         // by methods, with others of the same rows
  int32_t Count() const { return fCount; }         // of the shortest column
  const TypedValue* Column(int32_t column) const;  // null: no array. Good until foreign code runs
  uint32_t GetStamp(int32_t column) const;         // another one: its array has changed

  // Before the row; behind the last one: at the end. Nothing happens for rows that don't exist, and
  // when there is no memory for all arrays.
  void Insert(int32_t row);
  void Delete(int32_t row);
  void Move(int32_t from, int32_t to);
  // What is no array of numbers or texts is no key. False: nothing was sorted.
  bool Sort(std::span<const GridSortKey> keys);

  // The old value becomes element 0 of the array. False: it doesn't convert, and nothing changed.
  bool Store(int32_t column, int32_t row, const TypedValue& value);
  // The characters that an element has room for. -1: any number.
  int32_t GetCapacity(int32_t column) const;

  bool IsSelected(int32_t row) const;
  int32_t FirstSelected() const;     // 0: none
  int32_t GetSelectionSize() const;  // of the variable itself; 0: no array of booleans
  // Rows from 1 on; 0: all of them, and 1 alone where only one can be added. True: the selection
  // has changed.
  bool Select(int32_t first, int32_t count, SelectMode mode);
  void GrowSelection(int32_t rows);

  // The current element of all arrays.
  void SetCurrentRow(int32_t row);
  int32_t GetCurrentRow() const;

  int32_t GetRowAttribute(GridRowArray which, int32_t row) const;  // kNoRowAttribute: none

 private:
  int32_t Place(const VariableRef& variable);  // among the arrays; -1: it has no name
  void ResizeRowArrays();
  bool MovesWithRows(int32_t place) const;
  const BoundArray* ArrayOf(int32_t place) const;
  TypedValue* SelectionArray() const;
  std::vector<BoundArray*> RowArrays();  // all that move with the rows
  void Changed(std::span<BoundArray* const> arrays);

  VFormContext& fForm;
  const ListBoxSettings& fSettings;
  const VariableRef fSelectionVariable;

  std::vector<BoundArray> fArrays;
  std::vector<bool> fNews, fHaveChanged;         // by array: since the last Follow, and before it
  std::vector<int32_t> fColumns;                 // the array of each
  bool fMovesRows = true, fHasMovedRows = true;  // the list box itself: since then, and before it
  int32_t fSelection = -1;
  std::array<int32_t, kGridRowArrays> fRowArrays{-1, -1, -1};
  int32_t fCount = 0, fSeenCount = 0;
};

}  // namespace zv
