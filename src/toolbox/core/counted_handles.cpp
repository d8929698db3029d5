/*
 * Manages lists inside handles: entries of one size behind a counting header, a trailer of three
 * words, and handles that list other handles. Growing resizes the block before raising the count,
 * and deleting lowers the count before shrinking it, so the count never covers more than the block
 * holds. A resize may move the block, so the header is looked up anew afterwards.
 */
#include "toolbox/core/counted_handles.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <utility>

#include "toolbox/core/last_error.h"
#include "toolbox/core/memory_pressure.h"

namespace zv {
namespace {

CountedEntries& HeaderOf(Handle entries) { return *HPtr<CountedEntries>(entries); }

int32_t SizeWith(Handle entries, int32_t count) {
  return static_cast<int32_t>(sizeof(CountedEntries)) + count * HeaderOf(entries).entrySize;
}

// Locked handles can't grow.
OSErr ResizeLocked(Handle handle, Size size) {
  const int8_t state = HGetState(handle);
  HUnlock(handle);
  const OSErr error = SetHandleSizeErr(handle, size);
  // The lock state comes back even when resizing failed.
  HSetState(handle, state);
  return error;
}

}  // namespace

OwnedHandle NewCountedEntriesHandle(int16_t entrySize) {
  OwnedHandle made = NewHandleErr(sizeof(CountedEntries));
  if (made) HeaderOf(made.get()) = {be16(0), be16(entrySize)};
  return made;
}

bool GrowCountedHandleBy(Handle entries, int16_t n) {
  // Added in 32 bits, so that 32767 + 1 is seen as too many and doesn't wrap.
  const int32_t count = HeaderOf(entries).count + n;
  if (n < 0 || count > std::numeric_limits<int16_t>::max()) return false;
  if (ResizeLocked(entries, SizeWith(entries, count)) != 0) return false;
  HeaderOf(entries).count = static_cast<int16_t>(count);
  return true;
}

void DeleteCountedEntries(Handle entries, int32_t index, int32_t n) {
  const int32_t count = HeaderOf(entries).count;
  index = std::max(index, 0);
  // Of 5 entries, deleting 10 from index 3 removes 2. An index at or behind the end leaves nothing
  // to do.
  n = std::min(n, count - index);
  if (n <= 0) return;
  char* gap = *entries + SizeWith(entries, index);
  const char* behind = *entries + SizeWith(entries, index + n);
  std::memmove(gap, behind, *entries + SizeWith(entries, count) - behind);
  HeaderOf(entries).count -= static_cast<int16_t>(n);
  ResizeLocked(entries, SizeWith(entries, count - n));
}

HandleTrailer ReadHandleTrailer(Handle handle) {
  be16 words[3];
  const Size size = GetHandleSize(handle);
  if (size < Size{sizeof words}) return {};
  char* trailer = *handle + size - sizeof words;
  std::memcpy(words, trailer, sizeof words);
  // The last word is below 256, so its first byte is 0 when the high byte comes first. A 5 stored
  // as 05 00 shows that all three are reversed; they are written back turned, and a second call
  // leaves them alone.
  if (words[2].b[0] != 0) {
    for (be16& word : words) std::swap(word.b[0], word.b[1]);
    std::memcpy(trailer, words, sizeof words);
  }
  return {words[0], words[1], words[2]};
}

void DisposeHandleArray(Handle& list, int16_t& count) {
  if (list) {
    gBeforeDispose(list);
    // A negative count is taken by its size, and the length of the list limits it.
    const int32_t listed = std::min<int32_t>(std::abs(count), GetHandleSize(list) / sizeof(Handle));
    for (int32_t i = 0; i < listed; ++i) DisposeHandleVar(HPtr<Handle>(list)[i]);
    DisposeHandleVar(list);
  }
  count = 0;
}

}  // namespace zv
