// Queries and sorts as they travel: a count, the table, then a line for each condition or key.
#pragma once

#include <cstdint>

#include "platform/base/types.h"
#include "toolbox/core/typed_value.h"

namespace zv {

enum QueryComparison : uint8_t {
  kNoComparison = 0,
  kIsEqual = 1,
  kIsNotEqual = 2,
  kIsGreater = 3,
  kIsGreaterOrEqual = 4,
  kIsLess = 5,
  kIsLessOrEqual = 6,
  kContains = 7,
  kContainsNot = 8,

  // In the lines of a sort.
  kSortUp = 3,
  kSortDown = 5,
};

// With what the lines before it found.
enum QueryConjunction : uint8_t { kFirstLine = 0, kAndLine = 1, kOrLine = 2, kExceptLine = 3 };

// As query documents hold it too.
struct QueryLine {
  be16 field;  // negative: of a subtable, to which the path of the line leads
  be16 table;  // 0: the one that is queried
  uint8_t comparison;
  uint8_t filler1;
  uint8_t type;  // of the value, as in ZvType; kZvUndefined: there is none
  uint8_t filler2;
  unsigned char value[84];  // a length-prefixed text, an extended real, or the stored number
  uint8_t conjunction;
  uint8_t filler3[3];

  // Texts are cut at 80 characters. What can't be compared leaves no value.
  void SetValue(const TypedValue& newValue);
};
static_assert(sizeof(QueryLine) == 96);

struct QueryLinePath {
  be16 depth;      // 0: the field belongs to the table itself
  be16 fields[5];  // of subtables, outermost first
};
static_assert(sizeof(QueryLinePath) == 12);

}  // namespace zv
