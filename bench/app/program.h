// The whole program with its server. Its application process shows the list of the first table,
// which has an entry form with all fields.
#pragma once

#include <functional>
#include <string>

#include "forms/runtime/list/list_records.h"

namespace zv {

// Tables that measurements work on. The first has every second column of numbers.
constexpr int kRecords = 100000, kRows = 50, kColumns = 10;
constexpr int kRowHeight = 20, kColumnWidth = 100, kHeaderHeight = 22, kScrollBar = 15;
constexpr int kWidth = kColumns * kColumnWidth + kScrollBar;
constexpr int kHeight = kHeaderHeight + kRows * kRowHeight + kScrollBar;

inline bool IsText(int column) { return column % 2 == 1; }
inline std::string ColumnName(int column) { return "Column" + std::to_string(column); }
inline std::string Cell(int record, int column) {
  return (IsText(column) ? "Text " : "") + std::to_string(record * (column + 1));
}
template <class Part>
std::string ForColumns(const char* separator, Part part) {
  std::string text = part(0);
  for (int column = 1; column < kColumns; ++column) text += separator + part(column);
  return text;
}

// The second has sales to be printed in groups.
constexpr int16_t kSales = 2;
constexpr int kSaleCount = 10000;
std::string SalesText();  // as a file of data, with the names in the first line

// The third is empty. The method "Import" puts the lines of a text into it, whose path is in
// "vPath".

// The method "Long" has as many lines as long ones have.
constexpr int kMethodLines = 5000;

// In the application process. It starts with the first call.
void DoInProgram(std::function<void(saisierec_list&)> work);

}  // namespace zv
