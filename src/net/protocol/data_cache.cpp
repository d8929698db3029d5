/*
 * Works out the cache size, either fixed or as a share of the memory beyond the reserve, kept
 * within the limits.
 */
#include "net/protocol/data_cache.h"

#include <algorithm>

namespace zv {

int32_t DataCacheSettings::Size(int32_t physicalMemory) const {
  if (adapts == 0) return fixedSize;
  if (maximum <= minimum) return minimum;
  // Multiplied in 64 bits, as the product may exceed 32 before it is clamped.
  const int64_t size =
      reserve < physicalMemory ? int64_t{percentage} * ((physicalMemory - reserve) / 100) : minimum;
  return static_cast<int32_t>(std::clamp<int64_t>(size, minimum, maximum));
}

}  // namespace zv
