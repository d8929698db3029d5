// Handles: blocks of memory that may move when they are resized, and only then. The data pointer *h
// is never null, also for an empty handle. One thread; nothing is ever purged.
#pragma once

#include <memory>
#include <new>
#include <utility>

#include "platform/base/types.h"

namespace zv {

enum MemoryResult : OSErr { kMemoryFull = -108, kNullHandle = -109, kFreedHandle = -111 };

enum HandleState : uint8_t { kLocked = 0x80, kPurgeable = 0x40, kResource = 0x20 };

// Loaded modules call these by name.
extern "C" {

// The result of the latest call of this header: 0 or a MemoryResult.
OSErr MemError();

// Unlocked; null when memory is short or the size is negative.
Handle NewHandle(Size size);
Handle NewHandleClear(Size size);
void DisposeHandle(Handle h);

Size GetHandleSize(Handle h);
// Keeps the bytes that fit. A locked handle can shrink, not grow; on failure nothing changes.
void SetHandleSize(Handle h, Size size);

// Locks don't nest: one HUnlock undoes any number of HLock.
void HLock(Handle h);
void HUnlock(Handle h);
// Marks that callers set and read; nothing is ever purged.
void HPurge(Handle h);
void HNoPurge(Handle h);
int8_t HGetState(Handle h);
void HSetState(Handle h, int8_t state);

// Puts a new, unlocked copy in place of the handle; on failure the variable stays as it is.
OSErr HandToHand(Handle* h);

void BlockMove(const void* source, void* destination, Size count);
void BlockMoveData(const void* source, void* destination, Size count);

Ptr NewPtr(Size size);
Ptr NewPtrClear(Size size);
void DisposePtr(Ptr block);

}  // extern "C"

// True for a handle in use; false for null, freed handles and other addresses.
bool IsHandleValid(Handle h);

// A handle with a copy of the bytes.
Handle NewHandleOf(const void* bytes, size_t count);

// Bytes that can still be allocated, at most 0x7FFFFFFF.
int32_t FreeMem();
int64_t MemoryLimit();  // what all blocks may take together

// Called with the bytes needed when an allocation would pass the limit of 1 GB (ZV_MEMORY: another
// one, in MB). An answer above 0 means that memory was freed and the allocation is tried again. It
// may dispose of any handle but the one being resized, and must not yield.
void SetGrowZone(int32_t (*procedure)(Size needed));
Handle GZSaveHnd();  // the one being resized; null: none

// Called when a handle marked as a resource is disposed of behind the resource layer's back.
void SetResourceForgetter(void (*forget)(Handle h));

template <class T>
T* HPtr(Handle h) {
  return reinterpret_cast<T*>(*h);
}

struct HandleDisposer {
  void operator()(Handle h) const { DisposeHandle(h); }
};
using OwnedHandle = std::unique_ptr<char*, HandleDisposer>;

// Locks a handle for a scope, then restores the state found.
class StLock {
 public:
  explicit StLock(Handle h) : fHandle(h), fState(HGetState(h)) { HLock(h); }
  ~StLock() { HSetState(fHandle, fState); }
  StLock(const StLock&) = delete;
  StLock& operator=(const StLock&) = delete;

 private:
  Handle fHandle;
  int8_t fState;
};

// References: cleared records below 2 GB for windows, menus, events and the like, whose addresses
// are kept in 32-bit places. They never move. Null when the range is full.
void* LowNew(size_t size);
void LowFree(void* record);
// True for the address of a record in use; any number may be asked.
bool LowIsLive(const void* address);

template <class T, class... Arguments>
T* LowMake(Arguments&&... arguments) {
  void* record = LowNew(sizeof(T));
  return record ? new (record) T{std::forward<Arguments>(arguments)...} : nullptr;
}
template <class T>
void LowDelete(T* record) {
  if (!record) return;
  record->~T();
  LowFree(record);
}

// From now on only so many more bytes can be allocated; -1 brings the usual limit back.
void TestMemoryLimit(int64_t bytes);
// The n-th request for memory from now (1 = the next one) fails, once, without the grow zone.
void TestFailAlloc(int n);
int32_t TestLiveHandles();

}  // namespace zv
