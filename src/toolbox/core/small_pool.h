// Short-lived work buffers, carved out of large chunks. The chunks are kept until the pool ends.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <vector>

#include "toolbox/core/memory.h"

namespace zv {

class SmallBlockPool {
 public:
  SmallBlockPool();
  ~SmallBlockPool();
  SmallBlockPool(const SmallBlockPool&) = delete;
  SmallBlockPool& operator=(const SmallBlockPool&) = delete;

  // At a multiple of 16; null when there is no memory. Of the free blocks the smallest that is
  // large enough is taken, of equal ones that which was freed last.
  void* PoolAlloc(int32_t size);
  void PoolFree(void* area);  // null is ignored

  // Asked for room when there is none; an allocation is tried again as long as it answers true.
  void SetPurge(std::function<bool(int32_t wanted)> purge) { fPurge = std::move(purge); }

  int64_t TotalSize() const { return fTotalSize; }  // of all chunks

 private:
  struct Block;

  bool Grow(int32_t size);
  Block* TakeFree(int32_t size);
  void Split(Block* block, int32_t size);
  void ListFree(Block* block);
  void UnlistFree(Block* block);

  std::vector<OwnedPtr> fChunks;
  int64_t fTotalSize = 0;
  std::map<int32_t, Block*> fFree;  // by size; those of one size hang together
  std::function<bool(int32_t)> fPurge;
};

}  // namespace zv
