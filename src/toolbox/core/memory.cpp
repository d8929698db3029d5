/*
 * Offers the platform's handles and pointers as methods that keep their result in fError.
 * Allocations go through Noting, which passes the new owner on, null on failure. Inside the class
 * a plain name finds the method, so the platform's function of the same name is called with zv::
 * in front.
 */
#include "toolbox/core/memory.h"

#include <cstring>

namespace zv {

template <class Owner>
Owner VMemoryMgr::Noting(Owner made) {
  fError = made ? 0 : MemError();
  return made;
}

OwnedHandle VMemoryMgr::NewHandle(Size size) { return Noting(OwnedHandle(zv::NewHandle(size))); }

OwnedHandle VMemoryMgr::NewHandleClear(Size size) {
  return Noting(OwnedHandle(zv::NewHandleClear(size)));
}

OwnedHandle VMemoryMgr::NewHandleFromData(const void* bytes, Size size) {
  OwnedHandle made = NewHandle(size);
  if (made && size > 0) std::memcpy(*made, bytes, size);
  return made;
}

OwnedHandle VMemoryMgr::DuplicateHandle(Handle source) {
  // HandToHand puts the copy in place of its argument. After a failure the variable still holds
  // the caller's handle, which must not get a second owner that disposes of it.
  if (HandToHand(&source)) source = nullptr;
  return Noting(OwnedHandle(source));
}

char* VMemoryMgr::LockHandle(Handle handle) {
  // A locked block doesn't move, so the pointer holds until the handle is unlocked.
  HLock(handle);
  return *handle;
}

void VMemoryMgr::UnlockHandle(Handle handle) { HUnlock(handle); }
bool VMemoryMgr::IsHandleLocked(Handle handle) const { return HGetState(handle) & kLocked; }
Size VMemoryMgr::GetHandleSize(Handle handle) const { return zv::GetHandleSize(handle); }

bool VMemoryMgr::SetHandleSize(Handle handle, Size size) {
  zv::SetHandleSize(handle, size);
  fError = MemError();
  return fError == 0;
}

bool VMemoryMgr::SetHandleSizeClear(Handle handle, Size size) {
  const Size before = GetHandleSize(handle);
  if (!SetHandleSize(handle, size)) return false;
  // Growing from 8 to 12 bytes clears bytes 8 to 11.
  if (size > before) std::memset(*handle + before, 0, size - before);
  return true;
}

OwnedPtr VMemoryMgr::NewPtr(Size size) { return Noting(OwnedPtr(zv::NewPtr(size))); }
OwnedPtr VMemoryMgr::NewPtrClear(Size size) { return Noting(OwnedPtr(zv::NewPtrClear(size))); }

OwnedPtr VMemoryMgr::NewPtrFromHandle(Handle source) {
  const Size size = GetHandleSize(source);
  OwnedPtr made = NewPtr(size);
  // The source is dereferenced after the allocation, which may have moved its block.
  if (made) std::memcpy(made.get(), *source, size);
  return made;
}

int32_t VMemoryMgr::GetFreeMemory() const { return FreeMem(); }

}  // namespace zv
