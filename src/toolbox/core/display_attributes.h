// How users may enter data into a field or variable of a form, as forms store it.
#pragma once

#include "platform/memory.h"
#include "platform/types.h"

namespace zv {

struct DisplayAttributes {
  static constexpr uint8_t kNoLimit = 5;  // in place of a value's type

  be16 choiceList;  // -1: none
  uint8_t hasChoiceList;
  uint8_t filler3;
  be16 requiredList;  // values must be in it; -1: none
  uint8_t filler6;
  uint8_t verticalScrollBar;
  be16 excludedList;  // values must not be in it; -1: none
  uint8_t maximumType;
  uint8_t filler11;
  unsigned char maximum[8];  // a real or a date, by the type
  uint8_t filler20[2];
  uint8_t minimumType;
  uint8_t filler23;
  unsigned char minimum[8];
  uint8_t filler32[2];
  uint8_t enterable;
  uint8_t filler35;
  unsigned char defaultValue[32];  // length-prefixed
  uint8_t horizontalScrollBar;
  uint8_t filler69;
  uint8_t filterLength;  // the entry filter's characters follow
};
static_assert(sizeof(DisplayAttributes) == 71);

// Without lists, limits and texts; enterable. Null without memory, see LastError.
OwnedHandle NewDisplayAttributes();

// Frees attributes that say nothing but the defaults, and empties the variable then.
OSErr DisposeDefaultDisplayAttributes(Handle& variable);

}  // namespace zv
