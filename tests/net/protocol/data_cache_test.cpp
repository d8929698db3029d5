/*
 * Checks that the cache size follows the memory between a lower and an upper limit, or is a fixed
 * one.
 */
#include "net/protocol/data_cache.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(DataCache, TakesItsShareOfTheMemory) {
  constexpr int32_t kMB = DataCacheSettings::kMB;
  constexpr DataCacheSettings kUsual;
  EXPECT_EQ(kUsual.Size(512 * kMB), 100 * kMB);
  EXPECT_EQ(kUsual.Size(228 * kMB), 50 * (100 * kMB / 100));
  EXPECT_EQ(kUsual.Size(64 * kMB), 16 * kMB);
  // The lower limit wins over a smaller maximum: 8 MB still gives 16 MB.
  EXPECT_EQ((DataCacheSettings{.maximum = 8 * kMB, .reserve = 0}.Size(512 * kMB)), 16 * kMB);
  EXPECT_EQ((DataCacheSettings{.adapts = 0, .fixedSize = 7 * kMB}.Size(512 * kMB)), 7 * kMB);
}

}  // namespace
}  // namespace zv
