// One loaded copy of each resource that windows draw again and again, and how many use it.
#pragma once

#include <cstdint>
#include <map>

#include "platform/base/memory.h"

namespace zv {

// What nobody uses stays loaded until a purge. A subclass clears the cache in its destructor.
class ACachedResourceArray {
 public:
  virtual ~ACachedResourceArray() = default;
  ACachedResourceArray(const ACachedResourceArray&) = delete;
  ACachedResourceArray& operator=(const ACachedResourceArray&) = delete;

  // One more user, who calls Release once. Null: there is no such resource, and no user.
  Handle Acquire(int16_t id);
  void Release(int16_t id);

  // Gives back what nobody uses, until so many bytes are free; 0 or less: all of it. Answers how
  // many it freed. May be called in the middle of any allocation.
  int32_t Purge(int32_t wanted);

 protected:
  ACachedResourceArray() = default;

  void Clear();  // whoever uses it

  virtual Handle LoadResource(int16_t id) = 0;           // null: it is missing
  virtual int32_t ReleaseResource(Handle resource) = 0;  // answers its bytes

 private:
  struct Entry {
    Handle resource;
    int64_t users = 0;
  };
  std::map<int16_t, Entry> fEntries;
};

}  // namespace zv
