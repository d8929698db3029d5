/*
 * Gives out blocks of window memory that can move while their handle stays the same. Word i of a
 * fixed table in the window and fBlocks[i] belong together: the word holds the address for code to
 * follow, the block the sizes and the holder. Whatever moves or frees a block has to change both.
 */
#include "lang/compiled/window_handles.h"

#include <algorithm>
#include <utility>

namespace zv {

// Sets aside 4 MB of addresses that code can read but not write. If that fails, fWords is 0 and
// New gives out nothing.
WindowHandles::WindowHandles(WindowMemory& memory)
    : fMemory(memory), fWords(memory.Allocate(4 * kMostHandles, WindowMemory::kFixed)) {}

const WindowHandles::Block* WindowHandles::Find(WindowAddress handle) const {
  // A handle below the table wraps to a huge offset, so the one comparison with the size refuses
  // both sides.
  const uint32_t offset = handle - fWords;
  if (handle == 0 || offset % 4 != 0 || offset / 4 >= fBlocks.size()) return nullptr;
  const Block& block = fBlocks[offset / 4];
  return block.room > 0 ? &block : nullptr;
}
WindowHandles::Block* WindowHandles::Find(WindowAddress handle) {
  return const_cast<Block*>(std::as_const(*this).Find(handle));
}

WindowAddress WindowHandles::New(uint32_t size, WindowAddress holder) {
  if (fFree.empty() && (fWords == 0 || fBlocks.size() == kMostHandles)) return 0;
  // Memory comes before the place in the table, so a failure here leaves both lists unchanged.
  const WindowAddress address = fMemory.Allocate(size);
  if (address == 0) return 0;
  if (fFree.empty()) {
    fFree.push_back(static_cast<uint32_t>(fBlocks.size()));
    fBlocks.emplace_back();
  }
  const uint32_t index = fFree.back();
  fFree.pop_back();
  // Even size 0 gets a room of 16 bytes, so a room of 0 can mark free places.
  fBlocks[index] = {address, holder, size, WindowMemory::RoomOf(size)};
  const WindowAddress handle = fWords + 4 * index;
  *fMemory.RecordAt<beu32>(handle) = address;
  return handle;
}

bool WindowHandles::Resize(WindowAddress handle, uint32_t size) {
  Block* const block = Find(handle);
  if (!block) return false;
  // A size of 100 has a room of 112: growing to 110 stays in place, 120 moves.
  if (size > block->room) {
    const WindowAddress larger = fMemory.Allocate(size);
    if (larger == 0) return false;
    std::memcpy(fMemory.At(larger, size), fMemory.At(block->address, block->size), block->size);
    fMemory.Free(block->address, block->room);
    block->address = larger;
    block->room = WindowMemory::RoomOf(size);
    *fMemory.RecordAt<beu32>(handle) = larger;
  } else if (size > block->size) {
    // An earlier, larger size may have left bytes here. A new block needs no such step, as
    // Allocate clears it.
    std::memset(fMemory.At(block->address, size) + block->size, 0, size - block->size);
  }
  block->size = size;
  return true;
}

void WindowHandles::Dispose(WindowAddress handle) {
  Block* const block = Find(handle);
  if (!block) return;
  fMemory.Free(block->address, block->room);
  *block = {};
  *fMemory.RecordAt<beu32>(handle) = 0;
  // The place is reused by a later New, which then returns the same handle.
  fFree.push_back((handle - fWords) / 4);
}

// The span holds until the handle is resized or disposed of.
std::span<char> WindowHandles::Bytes(WindowAddress handle) const {
  const Block* const block = Find(handle);
  if (!block) return {};
  return {fMemory.At(block->address, block->size), block->size};
}

void WindowHandles::SetHolder(WindowAddress handle, WindowAddress holder) {
  if (Block* const block = Find(handle)) block->holder = holder;
}

std::vector<WindowHandles::Held> WindowHandles::HeldBetween(WindowAddress first,
                                                            WindowAddress end) const {
  std::vector<Held> found;
  for (size_t i = 0; i < fBlocks.size(); ++i) {
    const Block& block = fBlocks[i];
    // The end itself is excluded. The result is a copy, so its handles may be disposed of while
    // walking through it.
    if (block.room > 0 && block.holder >= first && block.holder < end)
      found.push_back({fWords + 4 * static_cast<uint32_t>(i), block.holder});
  }
  return found;
}

}  // namespace zv
