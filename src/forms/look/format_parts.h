// The parts of a display format: numbers, pictures and texts between ";", which mean something else
// for every kind of object. They count from 1.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

int32_t CountFormatParts(PView format);            // 0: the format is empty
PStr<255> GetFormatPart(PView format, int32_t n);  // empty: there is no such part
int32_t GetFormatPartNumber(PView format, int32_t n);

// Parts that are missing before it, or empty, become the filler; those behind `partCount` go.
PStr<255> SetFormatPart(PView format, PView part, int32_t n, int32_t partCount, PView filler);
PStr<255> SetFormatPartNumber(PView format, int32_t number, int32_t n, int32_t partCount);

}  // namespace zv
