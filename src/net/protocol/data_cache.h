// How much memory the server takes for what it keeps of the database in memory.
#pragma once

#include <cstdint>

#include "platform/base/types.h"

namespace zv {

// Bytes, unless it says otherwise.
struct DataCacheSettings {
  static constexpr int32_t kMB = 1 << 20;

  int32_t adapts = 1;  // to the machine; else 0
  int32_t fixedSize = 16 * kMB;
  int32_t maximum = 100 * kMB, minimum = 16 * kMB;
  int32_t reserve = 128 * kMB;  // of the machine's memory, for others
  int32_t percentage = 50;      // of the rest

  int32_t Size(int32_t physicalMemory) const;
};

// Where they lie in the structure, a number each.
constexpr ResType kDataCacheType = "mem!"_4;
constexpr struct {
  int16_t id;
  int32_t DataCacheSettings::*value;
} kDataCacheIds[] = {
    {-2, &DataCacheSettings::maximum},   {-3, &DataCacheSettings::minimum},
    {-5, &DataCacheSettings::reserve},   {-6, &DataCacheSettings::percentage},
    {-7, &DataCacheSettings::fixedSize}, {-8, &DataCacheSettings::adapts},
};

}  // namespace zv
