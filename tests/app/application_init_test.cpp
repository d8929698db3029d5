#include "app/application_init.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(DataCache, TakesItsShareOfTheMemory) {
  constexpr int32_t kMB = 1 << 20;
  constexpr CacheLimits kUsual{100 * kMB, 16 * kMB, 128 * kMB, 50};
  EXPECT_EQ(ClampCacheSize(kUsual, 512 * kMB), 100 * kMB);
  EXPECT_EQ(ClampCacheSize(kUsual, 228 * kMB), 50 * (100 * kMB / 100));
  EXPECT_EQ(ClampCacheSize(kUsual, 64 * kMB), 16 * kMB);
  EXPECT_EQ(ClampCacheSize({8 * kMB, 16 * kMB, 0, 50}, 512 * kMB), 16 * kMB);
}

}  // namespace
}  // namespace zv
