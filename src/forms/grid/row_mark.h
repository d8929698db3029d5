// A row of a list box that is found again after other code has run. Timers and other processes fill
// all arrays anew, and rows have come, gone and changed places then.
#pragma once

#include <cstdint>
#include <vector>

#include "forms/model/records/list_box_settings.h"
#include "lang/values/value_ops.h"

namespace zv {

class GridRows;

class RowMark {
 public:
  RowMark() = default;  // of no row
  // The cell of the column is meant: while its array stays as it is, so does the row.
  RowMark(const ListBoxSettings& settings, const GridRows& rows, int32_t column, int32_t row);

  // Other processes fill the arrays one after the other.
  enum class Filling : bool { kIsDone, kMayGoOn };
  // 0: it is gone, or nothing tells where it is.
  int32_t Find(Filling filling = Filling::kIsDone) const;
  // After the list box's own methods, which may change all of a row at once where it stands.
  int32_t FindOr(int32_t row) const {
    const int32_t found = Find();
    return found > 0 ? found : row;
  }
  bool IsFresh(int32_t column, int32_t row) const;  // it is theirs, and no array has changed since
  bool IsOnItsWay() const;                          // until all columns reach as far as its name

 private:
  std::vector<uint32_t> Stamps() const;
  int32_t FindAgain() const;  // by what it is known by
  bool IsWhereItWas(Filling filling) const;
  bool IsName(int32_t column) const;
  int32_t FindName() const;
  bool HasSame(int32_t column, int32_t row) const;
  bool HasAll(int32_t row) const;
  std::vector<int32_t> FindAlike() const;
  int32_t CountSame(int32_t column, const TypedValue& array) const;
  bool HasStayed() const;

  const ListBoxSettings* fSettings = nullptr;
  const GridRows* fRows = nullptr;
  int32_t fColumn = 0, fRow = 0;
  std::vector<uint32_t> fStamps;    // by column
  std::vector<OwnedValue> fValues;  // by column; undefined: says nothing about the row
  int32_t fName = 0;                // the column whose value the row is known by; 0: by all values
  std::vector<OwnedValue> fArrays;  // by column, where nothing names the row
  int32_t fAlike = 0, fPlace = 0;  // rows that are known by the same, and which of them this one is
};

}  // namespace zv
