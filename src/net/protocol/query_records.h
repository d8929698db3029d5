// Queries and sorts as they travel: a count, the table, then a line for each condition or key.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/types.h"
#include "toolbox/core/text_keys.h"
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
  Wildcards wildcards;  // in a text that is equal or not
  uint8_t filler3[2];
};
static_assert(sizeof(QueryLine) == 96);

struct QueryLinePath {
  be16 depth;      // 0: the field belongs to the table itself
  be16 fields[5];  // of subtables, outermost first
};
static_assert(sizeof(QueryLinePath) == 12);

struct QueryCriterion {
  QueryLine line{};
  QueryLinePath path{};
  std::string longText;  // the whole value, when the line has no room for it

  // What can't be compared leaves no value.
  void SetValue(const TypedValue& value);
  void SetText(std::string_view text);
  bool HasText() const { return line.type == kZvAlpha || line.type == kZvText; }
  std::string_view Text() const { return longText.empty() ? PView(line.value) : PView(longText); }
};

// Long texts stand behind the lines and their paths, each with the place of its line. Who doesn't
// know them reads the first 80 characters.
void WriteLongTexts(std::span<const QueryCriterion> criteria, ByteWriter& out);
struct LongQueryText {
  size_t line;
  std::string_view text;
};
std::vector<LongQueryText> ReadLongTexts(ByteReader& in);

}  // namespace zv
