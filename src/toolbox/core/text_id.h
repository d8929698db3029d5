// Texts of the program by their names. A source below resources/ gives them, and the build makes a
// header of each source ("resources/report/reports.h"):
//
//   'STR#' 14905 "Texts of reports" {
//     3 "Total" as ReportTotal             // kReportTotalText
//     6 "Areas" as FirstKind  7 "Columns"  // kFirstKindText + 1
//   }
//   'STR#' 135 as Statistic { 1 "Sum"  2 "Average" }  // kStatisticTexts[2]
//
// The tests tell which names nobody uses. Plug-ins and stored forms know texts by their numbers, so
// these stay.
#pragma once

#include <cstdint>
#include <string>

#include "toolbox/core/pstring.h"

namespace zv {

struct TextId {
  int16_t list = 0, item = 0;  // a 'STR#' and a text there, from 1; 0: none

  constexpr explicit operator bool() const { return list != 0; }
  friend bool operator==(TextId, TextId) = default;
  friend constexpr TextId operator+(TextId text, int places) {
    return {text.list, static_cast<int16_t>(text.item + places)};
  }
};

// A list whose texts are counted.
struct TextList {
  int16_t list = 0;  // 0: none

  constexpr explicit operator bool() const { return list != 0; }
  constexpr TextId operator[](int item) const { return {list, static_cast<int16_t>(item)}; }
};

// As indexed_strings.h finds them.
PStr<255> GetIndexedString(TextId text);
std::string TextOf(TextId text);

}  // namespace zv
