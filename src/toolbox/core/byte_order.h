// Bytes reversed where they lie, at any address, and extended reals. For one number in a record see
// the fields of platform/base/types.h.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

// Every number of the block. What is left over at the end stays as it is.
void SwapShortArray(void* bytes, int64_t length);
void SwapLongArray(void* bytes, int64_t length);
void SwapDoubleArray(void* bytes, int64_t length);

void DoublesToExtendeds(const double* reals, be80* extendeds, int64_t count);
void ExtendedsToDoubles(const be80* extendeds, double* reals, int64_t count);

}  // namespace zv
