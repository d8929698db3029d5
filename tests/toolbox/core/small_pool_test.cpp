/*
 * Checks a pool that cuts small blocks out of larger chunks: merging of freed neighbours, choice
 * of a free block, behaviour when memory runs out, and contents under a long random load.
 * TotalSize serves as the witness, since it grows only when the pool had to fetch more memory.
 */
#include "toolbox/core/small_pool.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>
#include <random>

namespace zv {
namespace {

TEST(SmallPoolTest, NeighboursGrowTogetherAgain) {
  SmallBlockPool pool;
  const int64_t chunk = pool.TotalSize();
  void* blocks[3];
  for (void*& block : blocks) block = pool.PoolAlloc(20000);
  // The middle block goes last and has to merge with free space on both sides; only then can one
  // block as large as the chunk begin at blocks[0].
  for (const int i : {0, 2, 1}) pool.PoolFree(blocks[i]);
  EXPECT_EQ(pool.PoolAlloc(static_cast<int32_t>(chunk)), blocks[0]);
  EXPECT_EQ(pool.TotalSize(), chunk);
  pool.PoolAlloc(100000);
  EXPECT_EQ(pool.TotalSize(), chunk + 100000);
}

TEST(SmallPoolTest, TakesTheBestFitAndOfEqualsTheLast) {
  SmallBlockPool pool;
  void* blocks[7];
  // The one-byte blocks stay allocated and keep the freed ones from merging. For 33 bytes 32 is
  // too small and 48 fits better than 64; of the two blocks of 64 the later one is taken first.
  const int32_t sizes[] = {64, 1, 32, 1, 64, 1, 48};
  for (int i = 0; i < 7; ++i) blocks[i] = pool.PoolAlloc(sizes[i]);
  const int32_t last = 1;
  pool.PoolAlloc(last);  // keeps the others from the rest of the chunk
  for (const int i : {0, 2, 4, 6}) pool.PoolFree(blocks[i]);
  EXPECT_EQ(pool.PoolAlloc(33), blocks[6]);
  EXPECT_EQ(pool.PoolAlloc(60), blocks[4]);
  EXPECT_EQ(pool.PoolAlloc(60), blocks[0]);
}

TEST(SmallPoolTest, AsksForRoomBeforeItGivesUp) {
  SmallBlockPool pool;
  int asked = 0;
  // The first call lifts the limit and returns true, so the pool tries again and succeeds. Later
  // calls return false, which ends in null.
  pool.SetPurge([&](int32_t) {
    TestMemoryLimit(-1);
    return ++asked == 1;
  });
  TestMemoryLimit(0);
  EXPECT_TRUE(pool.PoolAlloc(200000));
  EXPECT_EQ(asked, 1);
  EXPECT_FALSE(pool.PoolAlloc(-1));
  EXPECT_FALSE(pool.PoolAlloc(INT32_MAX));
}

TEST(SmallPoolTest, KeepsContentsThroughAnyOrder) {
  SmallBlockPool pool;
  std::map<char*, int32_t> live;
  // The fixed seed makes a failure repeatable.
  std::minstd_rand random(1);
  for (int round = 0; round < 20000; ++round) {
    if (live.size() < 100 || random() % 2) {
      // Size 0 can occur and needs an address of its own too, since live is keyed by address.
      const int32_t size = static_cast<int32_t>(random() % 3000);
      char* block = static_cast<char*>(pool.PoolAlloc(size));
      ASSERT_EQ(reinterpret_cast<uintptr_t>(block) % 16, 0u);
      std::memset(block, size & 127, size);
      live[block] = size;
    } else {
      const auto chosen = std::next(live.begin(), random() % live.size());
      for (int32_t i = 0; i < chosen->second; ++i)
        ASSERT_EQ(chosen->first[i], chosen->second & 127);
      pool.PoolFree(chosen->first);
      live.erase(chosen);
    }
  }
  for (const auto& [block, size] : live) pool.PoolFree(block);
  const int64_t before = pool.TotalSize();
  // With everything freed, 65000 bytes must fit into merged space without a new chunk.
  pool.PoolAlloc(65000);
  EXPECT_EQ(pool.TotalSize(), before);
}

}  // namespace
}  // namespace zv
