#pragma once

#include <cstdint>

namespace zv {

// What the program reads from its resources and the machine, once, when the toolbox runs.
void InitApplication();

// Bytes for records that are kept in memory, by the user's preferences.
int32_t ComputeDataCacheSize();

struct CacheLimits {
  int32_t maximum, minimum;
  int32_t reserve;     // of the machine's memory, for others
  int16_t percentage;  // of the rest
};
int32_t ClampCacheSize(const CacheLimits& limits, int32_t physicalMemory);

}  // namespace zv
