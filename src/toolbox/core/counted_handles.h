// Handles that hold lists in forms of their own.
#pragma once

#include <cstdint>

#include "platform/base/memory.h"

namespace zv {

// Entries of one size behind a header that counts them.
struct CountedEntries {
  be16 count;
  be16 entrySize;
};
OwnedHandle NewCountedEntriesHandle(int16_t entrySize);  // null without memory, see LastError
// Adds entries of undefined bytes at the end. False: memory is short, or there would be too many.
bool GrowCountedHandleBy(Handle entries, int16_t n);
// Indexes count from 0; negative ones mean the first entry.
void DeleteCountedEntries(Handle entries, int32_t index, int32_t n);

// The last three words of a handle, in whichever byte order they were written: the last is below
// 256. Zeros when the handle is shorter. They are in this order afterwards.
struct HandleTrailer {
  int16_t first, second, last;
};
HandleTrailer ReadHandleTrailer(Handle handle);

// Frees the handles that a handle lists, and the list. Both variables are empty afterwards.
void DisposeHandleArray(Handle& list, int16_t& count);

}  // namespace zv
