// A set of records that the client keeps; see named_sets.h.
#pragma once

#include <cstdint>

#include "data/records/record_bits.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct NamedSet {
  PStr<80> name;
  int16_t table = 0;
  int32_t currentRecord = -1;  // when the set was made; -1: there was none
  int32_t bitCount = 0;        // records that the bits stand for
  RecordBits bits;
};

}  // namespace zv
