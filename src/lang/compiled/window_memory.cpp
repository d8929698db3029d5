/*
 * Reserves the window as one mapping and hands out blocks from its three zones. Each zone keeps
 * lists of freed blocks by size class and cuts new ones from its untouched rest; blocks are
 * neither split nor joined.
 */
#include "lang/compiled/window_memory.h"

#include <sys/mman.h>

#include <bit>
#include <utility>

namespace zv {
namespace {

// Four sizes between one power of two and the next, so that little is wasted.
uint32_t ClassOf(uint32_t size) {
  // 100 gives last = 99, power 6 and quarter 2, so class 26, whose size is 7 << 4 = 112.
  const uint32_t last = std::max(size, uint32_t{16}) - 1;
  const auto power = static_cast<uint32_t>(std::bit_width(last)) - 1;
  return power * 4 + (last >> (power - 2) & 3);
}
uint32_t SizeOfClass(uint32_t index) { return (4 + index % 4 + 1) << (index / 4 - 2); }

}  // namespace

WindowMemory::WindowMemory()
    : fFree{{kFirstAddress, kFirstPlain, {}},
            {kFirstPlain, kFirstWatched, {}},
            {kFirstWatched, kSize, {}}} {
  // Pages take memory only once touched, and start as zeros.
  void* const bytes = mmap(nullptr, kSize, PROT_READ | PROT_WRITE,
                           MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (bytes != MAP_FAILED) fBytes = static_cast<char*>(bytes);
}

WindowMemory::~WindowMemory() {
  if (fBytes) munmap(fBytes, kSize);
}

bool WindowMemory::AskWatch(WindowAddress address, uint32_t size, bool changes) const {
  // Compares with kSize - size, as address + size could overflow.
  if (!fWatch || address < kFirstWatched || address > kSize - size) return false;
  fWatch->BeforeAccess(address, size, changes);
  return true;
}

uint32_t WindowMemory::RoomOf(uint32_t size) { return SizeOfClass(ClassOf(size)); }

WindowAddress WindowMemory::Allocate(uint32_t size, Zone zone) {
  // Also keeps SizeOfClass from overflowing to 0 for sizes near 4 GB.
  if (size > kSize || !fBytes) return 0;
  FreeRoom& free = fFree[zone];
  const uint32_t index = ClassOf(size), room = SizeOfClass(index);
  WindowAddress address = 0;
  if (!free.blocks[index].empty()) {
    address = free.blocks[index].back();
    free.blocks[index].pop_back();
    // Only reused blocks need clearing.
    std::memset(fBytes + address, 0, size);
  } else if (room <= free.end - free.next) {
    address = std::exchange(free.next, free.next + room);
  }
  return address;
}

void WindowMemory::Free(WindowAddress address, uint32_t size, Zone zone) {
  // The size may be the one asked for or its room, as both have the same class.
  if (address != 0) fFree[zone].blocks[ClassOf(size)].push_back(address);
}

}  // namespace zv
