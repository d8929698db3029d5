// How users may enter data into a field or variable of a form.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"
#include "toolbox/core/value.h"

namespace zv {

struct EntryLimit {
  enum Type : uint8_t { kReal = 1, kDate = 4, kNone = 5, kTime = 11 } type = kNone;
  double number = 0;  // of a time its seconds
  DateRecord date{};

  bool operator==(const EntryLimit&) const = default;
};

struct DisplayAttributes {
  static constexpr int16_t kNoList = -1;

  int16_t choiceList = kNoList;    // that users may pick from
  int16_t requiredList = kNoList;  // values must be in it
  int16_t excludedList = kNoList;  // values must not be in it
  EntryLimit minimum, maximum;
  bool isEnterable = true;
  bool isMandatory = false;
  bool checksSpelling = false;      // at the end of the entry
  bool selectsSeveralRows = false;  // of a list
  bool verticalScrollBar = false, horizontalScrollBar = false;
  // Of new records; "#D", "#H" and "#N" stand for the date, the time and the next number.
  PStr<31> defaultValue;
  PStr<255> filter;  // see EntryMask

  bool operator==(const DisplayAttributes&) const = default;
};

}  // namespace zv
