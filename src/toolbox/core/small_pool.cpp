#include "toolbox/core/small_pool.h"

#include <algorithm>
#include <memory>
#include <new>

namespace zv {

namespace {

constexpr int32_t kUnit = 16;  // of sizes and addresses
constexpr int32_t kChunkSize = 65536;
constexpr int32_t kLargest = INT32_MAX - 4 * kUnit;

}  // namespace

// The blocks of a chunk lie one after the other, each with its area behind it. A block of size 0,
// which is never free, ends the chunk.
struct alignas(kUnit) SmallBlockPool::Block {
  Block* before;  // in the chunk
  int32_t size;   // of the area
  bool isFree;

  char* Area() { return reinterpret_cast<char*>(this + 1); }
  Block* Behind() { return reinterpret_cast<Block*>(Area() + size); }

  // A free block keeps its neighbours of the same size in its area.
  struct Links {
    Block *previous, *next;
  };
  Links& SameSize() { return *reinterpret_cast<Links*>(Area()); }
};

SmallBlockPool::SmallBlockPool() { Grow(kChunkSize); }
SmallBlockPool::~SmallBlockPool() = default;

bool SmallBlockPool::Grow(int32_t size) {
  size = std::max(size, kChunkSize);
  const size_t needed = size + 2 * sizeof(Block) + kUnit;
  if (needed > INT32_MAX) return false;
  OwnedPtr chunk = gMemoryMgr.NewPtr(static_cast<Size>(needed));
  if (!chunk) return false;
  void* start = chunk.get();
  size_t room = needed;
  std::align(kUnit, needed - kUnit, start, room);
  Block* block = new (start) Block{nullptr, size, false};
  new (block->Behind()) Block{block, 0, false};
  fChunks.push_back(std::move(chunk));
  fTotalSize += size;
  ListFree(block);
  return true;
}

void SmallBlockPool::ListFree(Block* block) {
  Block*& first = fFree[block->size];
  block->isFree = true;
  block->SameSize() = {nullptr, first};
  if (first) first->SameSize().previous = block;
  first = block;
}

void SmallBlockPool::UnlistFree(Block* block) {
  const auto [previous, next] = block->SameSize();
  block->isFree = false;
  if (next) next->SameSize().previous = previous;
  if (previous) {
    previous->SameSize().next = next;
  } else if (next) {
    fFree[block->size] = next;
  } else {
    fFree.erase(block->size);
  }
}

SmallBlockPool::Block* SmallBlockPool::TakeFree(int32_t size) {
  const auto found = fFree.lower_bound(size);
  if (found == fFree.end()) return nullptr;
  Block* block = found->second;
  UnlistFree(block);
  return block;
}

// What is left over becomes a free block if it can hold anything.
void SmallBlockPool::Split(Block* block, int32_t size) {
  const int32_t left = block->size - size - static_cast<int32_t>(sizeof(Block));
  if (left < kUnit) return;
  block->size = size;
  Block* rest = new (block->Behind()) Block{block, left, false};
  rest->Behind()->before = rest;
  ListFree(rest);
}

void* SmallBlockPool::PoolAlloc(int32_t size) {
  if (size < 0 || size > kLargest) return nullptr;
  const int32_t wanted = std::max(kUnit, (size + kUnit - 1) / kUnit * kUnit);
  do {
    Block* block = TakeFree(wanted);
    if (!block && Grow(wanted)) block = TakeFree(wanted);
    if (!block) continue;
    Split(block, wanted);
    return block->Area();
  } while (fPurge && fPurge(size));
  return nullptr;
}

void SmallBlockPool::PoolFree(void* area) {
  if (!area) return;
  Block* block = static_cast<Block*>(area) - 1;
  if (Block* behind = block->Behind(); behind->isFree) {
    UnlistFree(behind);
    block->size += behind->size + static_cast<int32_t>(sizeof(Block));
  }
  if (Block* before = block->before; before && before->isFree) {
    UnlistFree(before);
    before->size += block->size + static_cast<int32_t>(sizeof(Block));
    block = before;
  }
  block->Behind()->before = block;
  ListFree(block);
}

}  // namespace zv
