/*
 * Tries handles, plain blocks and low addresses against their rules for size, locking, errors and
 * limits. MemError belongs to the latest call, so it is read before anything else is done with the
 * handle. The limit, the grow zone and the resource forgetter are global too: a test that sets one
 * has to take it back, which the Limit fixture does for the first two.
 */
#include "platform/base/memory.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string_view>
#include <vector>

namespace zv {
namespace {

// The view points into the handle's block, so it is good only until the next resize. GetHandleSize
// sets MemError as well.
std::string_view DataOf(Handle h) { return {*h, static_cast<size_t>(GetHandleSize(h))}; }

OwnedHandle HandleWith(std::string_view text) {
  return OwnedHandle(NewHandleOf(text.data(), text.size()));
}

TEST(Memory, HandleKeepsItsBytesWhenResized) {
  OwnedHandle h = HandleWith("abc");
  const Handle other = NewHandleClear(4);
  const char* data = *other;
  SetHandleSize(h.get(), 100000);
  EXPECT_EQ(MemError(), 0);
  EXPECT_EQ(DataOf(h.get()).substr(0, 3), "abc");
  SetHandleSize(h.get(), 2);
  EXPECT_EQ(DataOf(h.get()), "ab");
  SetHandleSize(h.get(), 0);
  EXPECT_EQ(GetHandleSize(h.get()), 0);
  EXPECT_NE(*h, nullptr);
  EXPECT_EQ(*other, data) << "only its own resize moves a handle";
  EXPECT_EQ(DataOf(other), std::string_view("\0\0\0\0", 4));
  DisposeHandle(other);
}

TEST(Memory, AddressesFitInto32BitPlaces) {
  OwnedHandle h(NewHandle(1));
  // The cast keeps the low 32 bits; only because the result is positive does widening it give the
  // full address back.
  const auto number = static_cast<int32_t>(reinterpret_cast<intptr_t>(h.get()));
  EXPECT_GT(number, 0);
  EXPECT_EQ(number % 2, 0);
  EXPECT_EQ(reinterpret_cast<Handle>(static_cast<intptr_t>(number)), h.get());
  EXPECT_EQ(AddrToRef(h.get()), number);
}

TEST(Memory, LockedHandleShrinksInPlaceAndCannotGrow) {
  OwnedHandle h = HandleWith("0123456789");
  const char* data = *h;
  {
    StLock lock(h.get());
    EXPECT_EQ(HGetState(h.get()), static_cast<int8_t>(kLocked));
    SetHandleSize(h.get(), 4);
    EXPECT_EQ(MemError(), 0);
    EXPECT_EQ(*h, data);
    // The block once held 10 bytes, yet 5 is refused: a locked handle can't grow past its present
    // size, 4.
    SetHandleSize(h.get(), 5);
    EXPECT_EQ(MemError(), kMemoryFull);
    EXPECT_EQ(DataOf(h.get()), "0123");
  }
  EXPECT_EQ(HGetState(h.get()), 0);
  SetHandleSize(h.get(), 10);
  EXPECT_EQ(MemError(), 0);
  EXPECT_EQ(DataOf(h.get()).substr(0, 4), "0123");
}

TEST(Memory, ErrorsAreThoseOfTheLatestCall) {
  EXPECT_EQ(NewHandle(-1), nullptr);
  EXPECT_EQ(MemError(), kMemoryFull);
  DisposeHandle(nullptr);
  EXPECT_EQ(MemError(), 0);
  EXPECT_EQ(GetHandleSize(nullptr), 0);
  EXPECT_EQ(MemError(), kNullHandle);

  const Handle stale = NewHandle(8);
  DisposeHandle(stale);
  EXPECT_FALSE(IsHandleValid(stale));
  for (void (*call)(Handle) : {HLock, HUnlock, DisposeHandle}) {
    call(stale);
    EXPECT_EQ(MemError(), kFreedHandle);
  }
  Handle copy = stale;
  // On failure the variable keeps the old handle; on success it gets the copy, and both must be
  // disposed of.
  EXPECT_EQ(HandToHand(&copy), kFreedHandle);
  EXPECT_EQ(copy, stale);
  char* ordinary = nullptr;
  EXPECT_FALSE(IsHandleValid(&ordinary));
}

TEST(Memory, CopiesAreNewAndUnlocked) {
  OwnedHandle h = HandleWith("text");
  HLock(h.get());
  Handle copy = h.get();
  EXPECT_EQ(HandToHand(&copy), 0);
  EXPECT_NE(copy, h.get());
  EXPECT_EQ(DataOf(copy), "text");
  EXPECT_EQ(HGetState(copy), 0);
  DisposeHandle(copy);

  char bytes[] = "abcdef";
  // The ranges overlap: a simple forward copy would smear the first a over the rest.
  BlockMove(bytes, bytes + 1, 5);
  EXPECT_STREQ(bytes, "aabcde");
  BlockMove(bytes + 1, bytes, -1);
  EXPECT_STREQ(bytes, "aabcde");
}

TEST(Memory, ResourceLayerHearsOfDisposedResources) {
  static Handle forgotten;
  SetResourceForgetter([](Handle h) { forgotten = h; });
  const Handle h = NewHandle(1);
  // This state bit is what makes DisposeHandle call the forgetter.
  HSetState(h, static_cast<int8_t>(kResource));
  DisposeHandle(h);
  EXPECT_EQ(forgotten, h);
  SetResourceForgetter(nullptr);
}

// Takes the global limit and grow zone off after each test, so that they don't reach the next one.
// The members are static because grow zones are lambdas without captures.
class Limit : public testing::Test {
 protected:
  void TearDown() override {
    SetGrowZone(nullptr);
    TestMemoryLimit(-1);
  }
  static inline Handle cache;
  static inline int calls;
};

TEST_F(Limit, HoldsForHandlesAndBlocks) {
  TestMemoryLimit(1000);
  EXPECT_EQ(FreeMem(), 1000);
  EXPECT_EQ(NewHandle(1001), nullptr);
  EXPECT_EQ(MemError(), kMemoryFull);
  EXPECT_EQ(NewPtr(1001), nullptr);
  OwnedHandle h(NewHandle(600));
  // From 600 to 1001 takes 401 more bytes, and 400 are left; the handle keeps its size.
  SetHandleSize(h.get(), 1001);
  EXPECT_EQ(MemError(), kMemoryFull);
  EXPECT_EQ(GetHandleSize(h.get()), 600);
  const Ptr block = NewPtrClear(100);
  EXPECT_LE(FreeMem(), 300);
  DisposePtr(block);
  EXPECT_EQ(FreeMem(), 400);
}

TEST_F(Limit, GrowZoneMakesRoom) {
  cache = NewHandle(800);
  // The limit counts from here: 100 bytes are free although the cache holds 800. Disposing of the
  // cache makes 900, enough for 500.
  TestMemoryLimit(100);
  SetGrowZone([](Size needed) {
    EXPECT_EQ(needed, 500);
    EXPECT_EQ(NewHandle(2000), nullptr) << "not asked again while it runs";
    DisposeHandle(cache);
    return 800;
  });
  OwnedHandle h(NewHandle(500));
  EXPECT_NE(h, nullptr);
  EXPECT_EQ(MemError(), 0);
}

TEST_F(Limit, GrowZoneThatFreesNothingIsAskedTenTimesAtMost) {
  TestMemoryLimit(100);
  calls = 0;
  // A nonzero answer means try again, up to 10 times; 0 gives up at once, so the second zone adds
  // a single call.
  SetGrowZone([](Size) { return ++calls; });
  EXPECT_EQ(NewHandle(500), nullptr);
  EXPECT_EQ(calls, 10);
  SetGrowZone([](Size) { return ++calls * 0; });
  EXPECT_EQ(NewHandle(500), nullptr);
  EXPECT_EQ(calls, 11);
}

TEST_F(Limit, HoldsForHandlesThatGrowBack) {
  OwnedHandle h = HandleWith("0123456789");
  SetHandleSize(h.get(), 2);
  TestMemoryLimit(4);
  // From 2 to 7 takes 5 bytes and only 4 are left; 6 takes exactly 4. The present size counts, not
  // the room the block had before.
  SetHandleSize(h.get(), 7);
  EXPECT_EQ(MemError(), kMemoryFull);
  SetHandleSize(h.get(), 6);
  EXPECT_EQ(FreeMem(), 0);
  TestMemoryLimit(100);
  for (const Size size : {10, 0, 10, 11, 3, 12}) {
    SetHandleSize(h.get(), size);
    std::fill_n(*h, size, 'x');
    EXPECT_EQ(DataOf(h.get()), std::string(size, 'x'));
  }
}

TEST_F(Limit, OneRequestCanBeMadeToFail) {
  const int32_t live = TestLiveHandles();
  // Counts requests from here: the second fails, and the third works again.
  TestFailAlloc(2);
  OwnedHandle first(NewHandle(1)), second(NewHandle(1)), third(NewHandle(1));
  EXPECT_TRUE(first && !second && third);
  EXPECT_EQ(TestLiveHandles(), live + 2);
}

TEST(Memory, MillionHandles) {
  std::vector<Handle> handles(1000000);
  for (Handle& h : handles) h = NewHandle(8);
  for (Handle h : handles) DisposeHandle(h);
  // This handle was freed last; if its master were handed out at once, old copies of it would seem
  // valid.
  const Handle last = handles.back();
  EXPECT_NE(NewHandle(0), last) << "freed masters are reused last";
}

struct Window {
  int32_t width = 640;
  int32_t more[100] = {};
};

TEST(References, LiveBelowTwoGigabytesUntilFreed) {
  Window* window = LowMake<Window>();
  EXPECT_EQ(window->width, 640);
  EXPECT_EQ(RefToAddr(AddrToRef(window)), window);
  EXPECT_EQ(AddrToRef(window), static_cast<int32_t>(reinterpret_cast<intptr_t>(window)));
  EXPECT_TRUE(LowIsLive(window));
  EXPECT_FALSE(LowIsLive(&window->more[3]));
  EXPECT_FALSE(LowIsLive(nullptr));
  EXPECT_FALSE(LowIsLive(reinterpret_cast<void*>(-1)));
  LowDelete(window);
  EXPECT_FALSE(LowIsLive(window));

  for (int i = 0; i < 1000; ++i) {
    auto* record = static_cast<unsigned char*>(LowNew(400));
    EXPECT_EQ(record[0] + record[399], 0);
    // Dirties the block before it is freed, so that a reused one shows whether LowNew clears it.
    std::memset(record, 0xFF, 400);
    LowFree(record);
  }
}

}  // namespace
}  // namespace zv
