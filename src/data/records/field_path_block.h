// A field, also one of a subtable, in requests.
#pragma once

#include <algorithm>

#include "platform/base/types.h"
#include "zvvalue.h"

namespace zv {

struct FieldPathBlock {
  uint8_t kind = 3, filler = 0;
  be16 field{};  // of the table
  be16 table{};
  be16 depth{};  // subtables on the way
  be16 path[16]{};

  explicit FieldPathBlock(const ZvFieldReference& reference)
      : field(reference.field), table(reference.table), depth(reference.depth) {
    std::copy(std::begin(reference.path), std::end(reference.path), path);
  }
};
static_assert(sizeof(FieldPathBlock) == 40);

}  // namespace zv
