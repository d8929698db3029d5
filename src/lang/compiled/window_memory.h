// All the memory that compiled methods can see: 32-bit addresses, numbers in big-endian order. What
// the program itself keeps lies outside, so code can damage nothing but its own values.
//
// Address 0 to kFirstAddress is never memory: there lie the entries of routines. What code only
// reads follows. At the upper end stand the variables, whose owner is asked before each access.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

#include "platform/base/types.h"

namespace zv {

using WindowAddress = uint32_t;

// Whoever keeps the variables of compiled code. They are brought up to date before they are read.
class VariableWatch {
 public:
  virtual void BeforeAccess(WindowAddress address, uint32_t size, bool changes) = 0;

 protected:
  ~VariableWatch() = default;
};

class WindowMemory {
 public:
  static constexpr uint32_t kSize = 256 << 20, kWatchedSize = 32 << 20;
  static constexpr WindowAddress kFirstAddress = 1 << 20, kFirstPlain = 40 << 20,
                                 kFirstWatched = kSize - kWatchedSize;

  WindowMemory();
  ~WindowMemory();
  WindowMemory(const WindowMemory&) = delete;
  WindowMemory& operator=(const WindowMemory&) = delete;

  bool Exists() const { return fBytes != nullptr; }  // false: the machine has no room for it
  void SetWatch(VariableWatch* watch) { fWatch = watch; }

  // Access for code. False: the address is none of its own.
  template <class T>
  [[gnu::always_inline]] bool Load(WindowAddress address, T& value) const {
    if (!IsBetween(kFirstAddress, address, sizeof(T)) && !AskWatch(address, sizeof(T), false))
        [[unlikely]]
      return false;
    std::memcpy(&value, fBytes + address, sizeof(T));
    value = ReverseBytes(value);
    return true;
  }
  template <class T>
  [[gnu::always_inline]] bool Store(WindowAddress address, T value) const {
    if (!IsBetween(kFirstPlain, address, sizeof(T)) && !AskWatch(address, sizeof(T), true))
        [[unlikely]]
      return false;
    value = ReverseBytes(value);
    std::memcpy(fBytes + address, &value, sizeof(T));
    return true;
  }

  // For routines, before they use a value.
  void Touch(WindowAddress address, uint32_t size, bool changes) const {
    if (address >= kFirstWatched) AskWatch(address, size, changes);
  }

  // Access for the program, which doesn't ask the watch. Null: it isn't all inside.
  char* At(WindowAddress address, uint32_t size) const {
    const bool isInside = address >= kFirstAddress && address <= kSize && size <= kSize - address;
    return isInside ? fBytes + address : nullptr;
  }
  template <class Record>
  Record* RecordAt(WindowAddress address) const {
    static_assert(alignof(Record) == 1);
    return reinterpret_cast<Record*>(At(address, sizeof(Record)));
  }

  // Blocks, cleared. 0: there is no room.
  enum Zone : uint8_t { kFixed, kPlain, kWatched };  // fixed: code can't write there
  WindowAddress Allocate(uint32_t size, Zone zone = kPlain);
  void Free(WindowAddress address, uint32_t size, Zone zone = kPlain);
  static uint32_t RoomOf(uint32_t size);  // that a block of this size really has

 private:
  static constexpr uint32_t kClasses = 4 * 32;
  struct FreeRoom {
    WindowAddress next, end;
    std::vector<WindowAddress> blocks[kClasses];
  };

  // And the watched zone.
  static bool IsBetween(WindowAddress first, WindowAddress address, uint32_t size) {
    return address - first <= kFirstWatched - first - size;
  }
  bool AskWatch(WindowAddress address, uint32_t size, bool changes) const;

  char* fBytes = nullptr;
  VariableWatch* fWatch = nullptr;
  FreeRoom fFree[3];
};

}  // namespace zv
