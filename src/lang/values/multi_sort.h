// Sorting arrays of the language together, so that their rows stay what they are.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/base/types.h"
#include "toolbox/core/typed_value.h"

namespace zv {

struct SortKey {
  int16_t array = 0;  // its place among the arrays, from 0
  bool ascending = true;
};

// An array with fewer elements than there are rows stays as it is, and so do those behind the rows.
struct MultiSortRequest {
  std::vector<TypedValue*> arrays;
  std::vector<SortKey> keys;  // the first one that tells two rows apart decides
  // Other processes may run meanwhile. Never with arrays that these can reach.
  bool mayYield = false;
  int32_t rows = -1;  // -1: as many as the first key's array has elements
};

// Equal rows keep their order. 0, or the error of the memory.
OSErr SortArrays(const MultiSortRequest& request);

OSErr SortArrayValue(TypedValue& array, bool ascending, bool mayYield = false);

// Element i becomes what element order[i - 1] was. Elements beyond the order stay.
OSErr ApplyPermutationToArray(TypedValue& array, std::span<const int32_t> order);
// All of them or, without memory, none.
OSErr ApplyPermutationToArrays(std::span<TypedValue* const> arrays, std::span<const int32_t> order);

}  // namespace zv
