// Where a text of the program stands. Sources below resources/ name their texts, and the build
// makes a header of each source ("resources/design/texts.h"):
//
//   'STR#' 310 "Questions of the Explorer" {
//     3 "Delete “%S”?" as AskDelete           // kAskDeleteText
//     6 "Areas" as FirstKind  7 "Columns"     // kFirstKindText + 1
//   }
//   'STR#' 309 as ExplorerPage { 1 "Tables"  2 "Forms" }   // kExplorerPageTexts[2]
//
// The tests name texts that nobody reads. Plug-ins and stored forms know texts by their numbers, so
// these stay.
#pragma once

#include <cstdint>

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

}  // namespace zv
