/*
 * Reverses the bytes of 2-, 4- or 8-byte numbers in place, and converts rows of doubles to
 * extended reals and back.
 */
#include "toolbox/core/byte_order.h"

#include <cstring>

#include "platform/base/numbers.h"

namespace zv {
namespace {

template <class T>
void SwapEach(void* bytes, int64_t length) {
  char* at = static_cast<char*>(bytes);
  // The division drops an incomplete number: of 10 bytes taken as longs, the last 2 stay
  // untouched.
  for (int64_t left = length / static_cast<int64_t>(sizeof(T)); left > 0; --left, at += sizeof(T)) {
    T value;
    std::memcpy(&value, at, sizeof value);
    value = ReverseBytes(value);
    std::memcpy(at, &value, sizeof value);
  }
}

}  // namespace

void SwapShortArray(void* bytes, int64_t length) { SwapEach<uint16_t>(bytes, length); }
void SwapLongArray(void* bytes, int64_t length) { SwapEach<uint32_t>(bytes, length); }
// Swapped as integers, since a reversed pattern handled as a double might be a signalling NaN and
// get altered.
void SwapDoubleArray(void* bytes, int64_t length) { SwapEach<uint64_t>(bytes, length); }

void DoublesToExtendeds(const double* reals, be80* extendeds, int64_t count) {
  for (int64_t i = 0; i < count; ++i) dtox80(&reals[i], &extendeds[i]);
}

void ExtendedsToDoubles(const be80* extendeds, double* reals, int64_t count) {
  for (int64_t i = 0; i < count; ++i) reals[i] = x80tod(&extendeds[i]);
}

}  // namespace zv
