// What shows in place of a number, a date or a time that is too wide: without some of its digits it
// would be another.
#pragma once

#include <algorithm>
#include <string>

#include "lang/values/value_kinds.h"
#include "platform/draw/draw_types.h"
#include "toolbox/core/string.h"

namespace zv {

// "12/31/19" and "23:59:59" aren't taken for others where they are cut, "12/31/1945" is.
constexpr int32_t kLongestShortMoment = 8;

// `text`: the value as it is written. What has words in it can be cut.
inline bool MisleadsWhenCut(const TypedValue& value, const VString& text) {
  const auto isLetter = [](UniChar c) { return c > u':'; };
  const bool isMoment = value.type == kZvDate || value.type == kZvTime;
  return IsPureNumber(value.type) ||
         (isMoment && text.GetLength() > kLongestShortMoment &&
          std::ranges::none_of(std::u16string_view(UniView(text)), isLetter));
}

// Of a written number: units behind it may be cut, and the third decimal of an average.
void KeepWhatCounts(VText& number, bool mayBeAverage);

constexpr int32_t kBehindText = 2;  // of its width, where no ink is

inline std::string MarksOfCutNumber(int room, int widthOfMark) {
  return std::string(static_cast<size_t>(std::max(room / std::max(widthOfMark, 1), 1)), '<');
}

// Where what shows of an area ends at the right: paper, or the room for rows there, may end before
// it, and nobody can scroll. On the screen it is the area's own side.
int16_t EndOnPaper(const Rect& area);

}  // namespace zv
