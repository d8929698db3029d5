// Memory that the values of compiled code own. As elsewhere a handle is the address of a word that
// leads to the bytes; code may read and write these, but where they lie is told here alone.
#pragma once

#include <vector>

#include "lang/compiled/window_memory.h"

namespace zv {

class WindowHandles {
 public:
  explicit WindowHandles(WindowMemory& memory);

  // 0: there is no room. `holder`: the value that owns it, for what an aborted run leaves.
  WindowAddress New(uint32_t size, WindowAddress holder);
  bool Resize(WindowAddress handle, uint32_t size);  // false: no room, and nothing has changed
  void Dispose(WindowAddress handle);                // nothing for what is no handle

  bool IsValid(WindowAddress handle) const { return Find(handle) != nullptr; }
  std::span<char> Bytes(WindowAddress handle) const;  // empty for what is no handle
  void SetHolder(WindowAddress handle, WindowAddress holder);

  struct Held {
    WindowAddress handle, holder;
  };
  std::vector<Held> HeldBetween(WindowAddress first, WindowAddress end) const;

 private:
  struct Block {
    WindowAddress address = 0, holder = 0;
    uint32_t size = 0, room = 0;  // no room: it is free
  };
  const Block* Find(WindowAddress handle) const;
  Block* Find(WindowAddress handle);

  static constexpr uint32_t kMostHandles = 1 << 20;
  WindowMemory& fMemory;
  WindowAddress fWords = 0;  // of all handles, one behind the other
  std::vector<Block> fBlocks;
  std::vector<uint32_t> fFree;
};

}  // namespace zv
