/*
 * Hands out handles, plain blocks and cleared records at low addresses. A handle is the address of
 * a 16-byte master in a fixed range; the master points to a block from the C heap, so the block
 * can move while the handle stays. Requests for handles and plain blocks pass through
 * WithinBudget, which checks them against one shared limit and calls the grow zone when room is
 * short; its callers book the result in `used` themselves. Records come from a range of their own,
 * outside that budget. Looking up a master sets the shared error, and so may a grow zone, hence
 * the error is often set again at the end.
 */
#include "platform/base/memory.h"

#include <malloc.h>
#include <sanitizer/asan_interface.h>
#include <sanitizer/lsan_interface.h>
#include <sys/mman.h>

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <span>

#include <deque>
#include <unordered_map>
#include "platform/base/memory_test.h"
#include "platform/base/text_memory.h"

namespace zv {
namespace {

// A fixed range of addresses below 2 GB, filled from its start.
class LowRange {
 public:
  // Being constexpr, it sets up the global range before dynamic initialization, so constructors of
  // static objects may already make handles. The mapping itself waits for the first Extend.
  constexpr LowRange(uintptr_t start, uintptr_t end) : fStart(start), fNext(start), fEnd(end) {}

  void* Extend(size_t bytes) {
    // fNext never passes fEnd, so this can't wrap, while fNext + bytes could with a huge size.
    if (bytes > fEnd - fNext) return nullptr;
    // Nothing handed out yet means not mapped yet. So `bytes` must not be 0: a second Map would
    // find the range taken and abort.
    if (fNext == fStart) Map();
    void* block = reinterpret_cast<void*>(fNext);
    fNext += bytes;
    ShowToLeakCheck();
    return block;
  }

  template <class T>
  std::span<const T> Contents() const {
    return {reinterpret_cast<const T*>(fStart), (fNext - fStart) / sizeof(T)};
  }

  bool Holds(const void* address) const {
    const auto number = reinterpret_cast<uintptr_t>(address);
    return number >= fStart && number < fNext;
  }

 private:
  void Map() {
    void* start = reinterpret_cast<void*>(fStart);
    // Kernels that don't know MAP_FIXED_NOREPLACE treat the address as a hint and may map
    // elsewhere, so the result is compared with the wanted start and not just with MAP_FAILED.
    if (mmap(start, fEnd - fStart, PROT_READ | PROT_WRITE,
             MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE | MAP_FIXED_NOREPLACE, -1, 0) == start)
      return;
    std::perror("cannot use the addresses below 2 GB");
    std::abort();
  }

  // What only these ranges refer to would be reported as lost.
  void ShowToLeakCheck() {
#ifdef __SANITIZE_ADDRESS__
    constexpr uintptr_t kStep = 1 << 20;
    // fShown runs ahead of fNext by up to 1 MB, so 65536 masters of 16 bytes share one
    // registration.
    for (; fShown < fNext; fShown += kStep)
      __lsan_register_root_region(reinterpret_cast<void*>(fShown), std::min(kStep, fEnd - fShown));
#endif
  }

  uintptr_t fStart, fNext, fEnd;
  [[maybe_unused]] uintptr_t fShown = fStart;
};

// What a handle points at: the data pointer comes first.
struct Master {
  char* data;
  Size size;
  uint8_t state;  // HandleState, or kFreed
  uint8_t spare;  // bytes that the block has behind the size, at least
  uint8_t filler[2];
};
static_assert(sizeof(Master) == 16);
static_assert(offsetof(Master, data) == offsetof(HandleStart, data) &&
              offsetof(Master, size) == offsetof(HandleStart, size));

// Must stay clear of the HandleState bits, which share the byte with it.
constexpr uint8_t kFreed = 1;

LowRange gMasters(0x40000000, 0x60000000);

// Freed masters wait in the order of their release; a stale handle is noticed as long as its master
// waits.
class FreeMasters {
 public:
  Master* Take() {
    constexpr int32_t kWaiting = 16384;
    // While fewer than 16384 masters wait, a new one is cut from the range. From then on, or once
    // the range is full, the one that has waited longest is used again, and stale handles to it
    // look valid from that moment.
    Master* master =
        fCount < kWaiting ? static_cast<Master*>(gMasters.Extend(sizeof(Master))) : nullptr;
    if (master || fCount == 0) return master;
    master = fFirst;
    fFirst = Next(master);
    --fCount;
    return master;
  }

  void Give(Master* master) {
    *master = {nullptr, 0, kFreed, 0, {}};
    // When nothing waits, fLast may point to a master that is in use again, so it must not be
    // written through. Otherwise the old last master keeps the link in its size: addresses below 2
    // GB fit into 32 bits. The new last one has size 0, which Next reads as null.
    if (fCount++ == 0)
      fFirst = master;
    else
      fLast->size = static_cast<Size>(reinterpret_cast<intptr_t>(master));
    fLast = master;
  }

 private:
  static Master* Next(const Master* master) {
    return reinterpret_cast<Master*>(static_cast<intptr_t>(master->size));
  }

  Master* fFirst = nullptr;
  Master* fLast = nullptr;
  int32_t fCount = 0;
};
FreeMasters gFreeMasters;

OSErr gError = 0;
int32_t gLiveHandles = 0;
void (*gForgetResource)(Handle h) = nullptr;

int64_t UsualLimit() {
  const char* megabytes = std::getenv("ZV_MEMORY");
  const int64_t limit = megabytes ? std::atoll(megabytes) : 0;
  // Unset, zero, negative or unreadable as a number gives 1024 MB, which is 1073741824 bytes.
  return (limit > 0 ? limit : 1024) << 20;
}

struct Budget {
  int64_t limit = UsualLimit();
  // Handles count with their size, without spare bytes; plain blocks count with what malloc really
  // gave them.
  int64_t used = 0;
  int32_t (*growZone)(Size needed) = nullptr;
  bool isGrowing = false;
  Master* resized = nullptr;
  int failIn = 0;
};

inline Budget& TheBudget() {
  static Budget budget;
  return budget;
}

enum class GrowZoneUse { kAsk, kNever };

// Calls `allocate` while it fits into the limit; the grow zone may make room for it.
template <class Allocate>
void* WithinBudget(int64_t bytes, GrowZoneUse use, Allocate allocate) {
  constexpr int kMostRounds = 10;  // it may claim success without having freed anything
  Budget& budget = TheBudget();
  // Counts down per request, not per round: with 2, the next request passes and the one after it
  // fails.
  if (budget.failIn > 0 && --budget.failIn == 0) return nullptr;
  for (int round = 0;; ++round) {
    if (budget.used + bytes <= budget.limit) {
      if (void* block = allocate()) return block;
    }
    // isGrowing keeps the grow zone from being entered again: when it allocates and finds no room,
    // that request fails at once.
    if (use == GrowZoneUse::kNever || !budget.growZone || budget.isGrowing || round == kMostRounds)
      return nullptr;
    budget.isGrowing = true;
    const int32_t freed = budget.growZone(static_cast<Size>(bytes));
    budget.isGrowing = false;
    if (freed <= 0) return nullptr;
  }
}

// An empty handle has data too.
size_t BlockSize(Size size) { return static_cast<size_t>(std::max(size, 1)); }

inline bool IsInUse(Handle h) {
  // The order matters: the state is read only after the address has proved to lie in the part
  // already handed out and to be the start of a master. So numbers that were never handles can be
  // checked too.
  return gMasters.Holds(h) && reinterpret_cast<uintptr_t>(h) % sizeof(Master) == 0 &&
         reinterpret_cast<const Master*>(h)->state != kFreed;
}

// The master of a handle in use; otherwise null, and the error is set.
inline Master* MasterOf(Handle h) {
  gError = IsInUse(h) ? 0 : h ? kFreedHandle : kNullHandle;
  return gError == 0 ? reinterpret_cast<Master*>(h) : nullptr;
}

void Complain([[maybe_unused]] const char* message, [[maybe_unused]] Handle h) {
#ifndef NDEBUG
  std::fprintf(stderr, "%s (handle %p)\n", message, static_cast<void*>(h));
#endif
}

Handle MakeHandle(Size size, bool clear, GrowZoneUse use) {
  gError = kMemoryFull;
  if (size < 0) return nullptr;
  void* data = WithinBudget(size, use, [=] {
    return clear ? std::calloc(BlockSize(size), 1) : std::malloc(BlockSize(size));
  });
  gError = kMemoryFull;  // the grow zone calls this layer too
  if (!data) return nullptr;
  Master* master = gFreeMasters.Take();
  if (!master) {
    // The budget hasn't been charged yet, so freeing the block is enough; the error still says
    // that memory is full.
    std::free(data);
    return nullptr;
  }
  *master = {static_cast<char*>(data), size, 0, 0, {}};
  TheBudget().used += size;
  ++gLiveHandles;
  gError = 0;
  return &master->data;
}

// A block that shrinks a little stays as it is, and may grow back: texts do so all the time.
bool ResizeWithinBlock(Master* master, Size size) {
  // With 100 bytes and no spare, shrinking to 60 gives growth -40 and spare 40. Growing to 90 then
  // leaves spare 10, whereas growing to 101 would need 41 and is refused. Shrinking by 256 is
  // refused as well, since spare is one byte. The caller updates size and `used`.
  const int64_t growth = int64_t{size} - master->size, spare = master->spare - growth;
  if (spare < 0 || spare > UINT8_MAX) return false;
  const Budget& budget = TheBudget();
  // Refused growth goes on to Resize and WithinBudget, where the planned failure is counted and
  // the grow zone gets its chance.
  if (growth > 0 && (budget.failIn > 0 || budget.used + growth > budget.limit)) return false;
  master->spare = static_cast<uint8_t>(spare);
  if (growth > 0) ASAN_UNPOISON_MEMORY_REGION(master->data, BlockSize(size));
  if (growth < 0) ASAN_POISON_MEMORY_REGION(master->data + size, static_cast<size_t>(-growth));
  return true;
}

[[gnu::noinline]] bool Resize(Master* master, Size size) {
  const int64_t growth = int64_t{size} - master->size;
  // A locked block must not move, and realloc may move it even when it shrinks. `spare` stays as
  // it was, which is still true as a lower bound.
  if (growth < 0 && (master->state & kLocked)) {
    ASAN_POISON_MEMORY_REGION(master->data + size, static_cast<size_t>(-growth));
    return true;
  }
  const auto reallocate = [=] { return std::realloc(master->data, BlockSize(size)); };
  void* data;
  if (growth <= 0) {
    data = reallocate();
    if (!data) return true;  // the larger block serves as well
  } else {
    Budget& budget = TheBudget();
    // Lets GZSaveHnd name this handle to the grow zone. The grow zone may itself resize another
    // handle, so the outer value is put back afterwards.
    Master* const outer = std::exchange(budget.resized, master);
    data = WithinBudget(growth, GrowZoneUse::kAsk, reallocate);
    budget.resized = outer;
    if (!data) return false;
  }
  master->data = static_cast<char*>(data);
  master->spare = 0;
  return true;
}

void ChangeState(Handle h, uint8_t clear, uint8_t set) {
  if (Master* master = MasterOf(h))
    master->state = static_cast<uint8_t>((master->state & ~clear) | set);
}

Ptr MakeBlock(Size size, bool clear) {
  void* block = nullptr;
  if (size >= 0) {
    block = WithinBudget(size, GrowZoneUse::kAsk, [=] {
      return clear ? std::calloc(BlockSize(size), 1) : std::malloc(BlockSize(size));
    });
  }
  gError = block ? 0 : kMemoryFull;
  // DisposePtr gets no size, so both sides use malloc_usable_size, or `used` would drift. For a
  // null block it is 0, which makes DisposePtr(nullptr) harmless.
  if (block) TheBudget().used += static_cast<int64_t>(malloc_usable_size(block));
  return static_cast<Ptr>(block);
}

}  // namespace

OSErr MemError() { return gError; }

Handle NewHandle(Size size) { return MakeHandle(size, false, GrowZoneUse::kAsk); }

Handle NewHandleClear(Size size) { return MakeHandle(size, true, GrowZoneUse::kAsk); }

void DisposeHandle(Handle h) {
  if (!h) {
    gError = 0;
    return;
  }
  Master* master = MasterOf(h);
  if (!master) return Complain("disposing of a handle twice", h);
  assert(master != TheBudget().resized);
  if (master->state & kResource) {
    Complain("disposing of a resource's handle", h);
    // Called while the handle and its data still exist, so the forgetter can look at them.
    if (gForgetResource) gForgetResource(h);
  }
  // Give overwrites the size and the data pointer, so both are used up before it.
  TheBudget().used -= master->size;
  std::free(master->data);
  gFreeMasters.Give(master);
  --gLiveHandles;
  gError = 0;
}

Size GetHandleSize(Handle h) {
  const Master* master = MasterOf(h);
  return master ? master->size : 0;
}

void SetHandleSize(Handle h, Size size) {
  Master* master = MasterOf(h);
  if (!master) return;
  // Growing could move the block under pointers that the lock protects. The refusal is reported as
  // kMemoryFull, like a negative size.
  const bool growsLocked = size > master->size && (master->state & kLocked);
  if (growsLocked) Complain("growing a locked handle", h);
  const bool done =
      size >= 0 && !growsLocked && (ResizeWithinBlock(master, size) || Resize(master, size));
  if (done) {
    TheBudget().used += size - master->size;
    master->size = size;
  }
  gError = done ? 0 : kMemoryFull;
}

// Keeps the first `kept` bytes and puts `count` new ones behind them. `bytes` must not point into
// the handle's own block, which may have moved by the time they are copied.
bool WriteHandleEnd(Handle h, Size kept, const char* bytes, Size count) {
  // Growing to size + 240 and straight back leaves 240 spare bytes, so a run of small appends
  // needs one realloc. It must not exceed 255, or the way back would reallocate too. If the larger
  // size fails, the exact one is still tried, and its error decides.
  constexpr Size kRoomAhead = 240;
  Master* const master = MasterOf(h);
  if (!master) return false;
  const Size size = kept + count;
  if (size != master->size && ResizeWithinBlock(master, size)) {
    TheBudget().used += size - master->size;
    master->size = size;
  } else if (size != master->size) {
    // A block that has been longer keeps the room.
    if (kept > 0 && size > master->size + master->spare) SetHandleSize(h, size + kRoomAhead);
    SetHandleSize(h, size);
    if (gError != 0) return false;
  }
  if (count > 0) std::memcpy(master->data + kept, bytes, static_cast<size_t>(count));
  return true;
}

void HLock(Handle h) { ChangeState(h, 0, kLocked); }

void HUnlock(Handle h) { ChangeState(h, kLocked, 0); }
void HPurge(Handle h) { ChangeState(h, 0, kPurgeable); }
void HNoPurge(Handle h) { ChangeState(h, kPurgeable, 0); }

int8_t HGetState(Handle h) {
  const Master* master = MasterOf(h);
  return static_cast<int8_t>(master ? master->state : 0);
}

void HSetState(Handle h, int8_t state) {
  // Leaves out kFreed, so no saved state can make a live handle look freed.
  constexpr uint8_t kAll = kLocked | kPurgeable | kResource;
  ChangeState(h, kAll, static_cast<uint8_t>(state) & kAll);
}

OSErr HandToHand(Handle* h) {
  const Master* master = MasterOf(*h);
  if (!master) return gError;
  // The old handle isn't disposed of; it stays with whoever else holds it.
  if (Handle copy = NewHandleOf(master->data, static_cast<size_t>(master->size))) *h = copy;
  return gError;
}

void BlockMove(const void* source, void* destination, Size count) {
  if (count > 0) std::memmove(destination, source, static_cast<size_t>(count));
  gError = 0;
}

void BlockMoveData(const void* source, void* destination, Size count) {
  BlockMove(source, destination, count);
}

Ptr NewPtr(Size size) { return MakeBlock(size, false); }

Ptr NewPtrClear(Size size) { return MakeBlock(size, true); }

void DisposePtr(Ptr block) {
  TheBudget().used -= static_cast<int64_t>(malloc_usable_size(block));
  std::free(block);
  gError = 0;
}

bool IsHandleValid(Handle h) { return IsInUse(h); }

Handle NewHandleOf(const void* bytes, size_t count) {
  // A count beyond 32 bits becomes -1, which NewHandle refuses, instead of being cut to a smaller
  // size.
  Handle h = NewHandle(count <= INT32_MAX ? static_cast<Size>(count) : -1);
  if (h && count > 0) std::memcpy(*h, bytes, count);
  return h;
}

int32_t FreeMem() {
  gError = 0;
  const Budget& budget = TheBudget();
  // `used` can pass the limit, because plain blocks are charged more than was checked; the answer
  // is then 0.
  return static_cast<int32_t>(std::clamp<int64_t>(budget.limit - budget.used, 0, INT32_MAX));
}

int64_t MemoryLimit() { return TheBudget().limit; }

void SetGrowZone(int32_t (*procedure)(Size needed)) {
  TheBudget().growZone = procedure;
  gError = 0;
}

Handle GZSaveHnd() {
  Master* resized = TheBudget().resized;
  return resized ? &resized->data : nullptr;
}

void SetResourceForgetter(void (*forget)(Handle h)) { gForgetResource = forget; }

namespace {

// Blocks of one size wait in the order of their release until there are many of them.
class References {
 public:
  void* New(size_t size) {
    // Also keeps the rounding in RoomFor from overflowing.
    if (size > kLargest) return nullptr;
    const size_t room = RoomFor(size);
    auto& waiting = fWaiting[room];
    // Fresh memory is preferred until 64 KB of this room wait, so a freed address isn't live again
    // soon. A record of 40 bytes takes 48, one of 48 takes 64; of the latter, 1024 must wait
    // before the oldest is reused.
    void* record = waiting.size() * room < kWaitingBytes ? fRange.Extend(room) : nullptr;
    if (!record && !waiting.empty()) {
      record = waiting.front();
      waiting.pop_front();
    }
    if (!record) return nullptr;
    ASAN_POISON_MEMORY_REGION(record, room);
    ASAN_UNPOISON_MEMORY_REGION(record, size);
    fLive[record] = room;
    return std::memset(record, 0, size);
  }

  void Free(void* record) {
    const auto live = fLive.find(record);
    assert(live != fLive.end());
    // In builds without assertions, a second release is ignored, so the record can't wait twice
    // and be given to two owners.
    if (live == fLive.end()) return;
    ASAN_POISON_MEMORY_REGION(record, live->second);
    fWaiting[live->second].push_back(record);
    fLive.erase(live);
  }

  // Looks the address up without reading from it.
  bool IsLive(const void* address) const { return fLive.contains(address); }

 private:
  static constexpr size_t kLargest = 1 << 28, kWaitingBytes = 1 << 16;

  // Never quite full, so that the sanitizer sees a write past the end.
  static size_t RoomFor(size_t size) { return (size / 16 + 1) * 16; }

  // Begins where the masters end. As long as addresses stay below 0x80000000, they are positive in
  // signed 32-bit places too.
  LowRange fRange{0x60000000, 0x7F000000};
  std::unordered_map<const void*, size_t> fLive;
  std::unordered_map<size_t, std::deque<void*>> fWaiting;
};

// Never destroyed: static objects may still hold references.
References& TheReferences() {
  static auto& references = *new References;
  return references;
}

}  // namespace

void* LowNew(size_t size) { return TheReferences().New(size); }

void LowFree(void* record) {
  if (record) TheReferences().Free(record);
}

bool LowIsLive(const void* address) { return TheReferences().IsLive(address); }

void TestMemoryLimit(int64_t bytes) {
  Budget& budget = TheBudget();
  // Relative to what is in use now: with 5000 bytes used, 100 sets the limit to 5100.
  budget.limit = bytes < 0 ? UsualLimit() : budget.used + bytes;
}

void TestFailAlloc(int n) { TheBudget().failIn = n; }

int32_t TestLiveHandles() { return gLiveHandles; }

int32_t TestLiveHandlesButResources() {
  // Contents covers freed masters as well, so these must be left out here. Before the first handle
  // it is empty, and the unmapped range isn't read.
  const auto isOwn = [](const Master& master) { return !(master.state & (kFreed | kResource)); };
  return static_cast<int32_t>(std::ranges::count_if(gMasters.Contents<Master>(), isOwn));
}

}  // namespace zv
