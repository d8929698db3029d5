// The memory manager of the class library: strings, arrays and streams keep their data through it.
#pragma once

#include <memory>
#include <new>

#include "platform/base/memory.h"

namespace zv {

struct PtrDisposer {
  void operator()(char* block) const { DisposePtr(block); }
};
using OwnedPtr = std::unique_ptr<char[], PtrDisposer>;

// What makes or resizes something notes its result, see GetLastError; without memory it answers
// null or false and changes nothing.
class VMemoryMgr {
 public:
  OwnedHandle NewEmptyHandle() { return NewHandle(0); }
  OwnedHandle NewHandle(Size size);
  OwnedHandle NewHandleClear(Size size);  // filled with zeros
  OwnedHandle NewHandleFromData(const void* bytes, Size size);
  OwnedHandle DuplicateHandle(Handle source);

  // The address stays good until the handle is resized; a locked handle can't grow. One unlock
  // undoes any number of locks.
  char* LockHandle(Handle handle);
  void UnlockHandle(Handle handle);
  bool IsHandleLocked(Handle handle) const;

  Size GetHandleSize(Handle handle) const;
  bool SetHandleSize(Handle handle, Size size);
  bool SetHandleSizeClear(Handle handle, Size size);  // new bytes are zeros

  OwnedPtr NewPtr(Size size);
  OwnedPtr NewPtrClear(Size size);
  OwnedPtr NewPtrFromHandle(Handle source);

  int32_t GetFreeMemory() const;
  int32_t GetLastError() const { return fError; }  // 0 after a success

 private:
  template <class Owner>
  Owner Noting(Owner made);

  int32_t fError = 0;
};

inline constinit VMemoryMgr gMemoryMgr;

// For containers of the standard library, so that they too make the caches of the program give way
// when memory is short. They then throw, as always.
template <class T>
struct ManagedAllocator {
  using value_type = T;
  ManagedAllocator() = default;
  template <class U>
  ManagedAllocator(const ManagedAllocator<U>&) {}

  T* allocate(size_t count) {
    const bool fits = count <= INT32_MAX / sizeof(T);
    OwnedPtr block = gMemoryMgr.NewPtr(fits ? static_cast<Size>(count * sizeof(T)) : -1);
    if (!block) throw std::bad_alloc();
    return reinterpret_cast<T*>(block.release());
  }
  void deallocate(T* block, size_t) { DisposePtr(reinterpret_cast<char*>(block)); }
  bool operator==(const ManagedAllocator&) const { return true; }
};

}  // namespace zv
