/*
 * Counted handles have a head of four bytes with a count in it, followed by entries of a fixed
 * size. Entries builds one with two-byte entries, and TextOf shows what follows the head, so
 * deletions can be compared as text. Trailers at the end of a handle and lists of handles are
 * checked as well.
 */
#include "toolbox/core/counted_handles.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

namespace zv {
namespace {

// Two bytes for each entry: "aabbcc".
OwnedHandle Entries(int16_t count) {
  OwnedHandle entries = NewCountedEntriesHandle(2);
  EXPECT_TRUE(GrowCountedHandleBy(entries.get(), count));
  for (int i = 0; i < 2 * count; ++i) (*entries)[4 + i] = static_cast<char>('a' + i / 2);
  return entries;
}

std::string TextOf(const OwnedHandle& entries) {
  return std::string(*entries + 4, GetHandleSize(entries.get()) - 4);
}

TEST(CountedHandlesTest, DeletesOnlyWhatIsThere) {
  // A negative index starts at 0 and a count beyond the end is cut, while an index at the end or a
  // negative n deletes nothing.
  const struct {
    int32_t index, n;
    const char* left;
  } cases[] = {{2, 5, "aabb"},   {-3, 1, "bbcc"},   {1, 1, "aacc"},
               {3, 1, "aabbcc"}, {0, -1, "aabbcc"}, {0, 3, ""}};
  for (const auto& [index, n, left] : cases) {
    const OwnedHandle entries = Entries(3);
    // The handle has to shrink while locked and still be locked afterwards.
    HLock(entries.get());
    DeleteCountedEntries(entries.get(), index, n);
    EXPECT_EQ(TextOf(entries), left) << index << " " << n;
    EXPECT_EQ(HPtr<CountedEntries>(entries.get())->count * 2, std::strlen(left));
    EXPECT_EQ(HGetState(entries.get()) & kLocked, kLocked);
  }
}

TEST(CountedHandlesTest, CountNeverPassesItsField) {
  const OwnedHandle entries = Entries(3);
  HLock(entries.get());
  // 3 + 32764 = 32767, the most a signed 16-bit count can hold.
  EXPECT_TRUE(GrowCountedHandleBy(entries.get(), 32764));
  EXPECT_FALSE(GrowCountedHandleBy(entries.get(), 1));
  EXPECT_EQ(GetHandleSize(entries.get()), 4 + 2 * 32767);
}

TEST(CountedHandlesTest, TrailersAreReadInBothOrders) {
  for (const std::string& bytes :
       {std::string("x\1\2\3\4\0\5", 7), std::string("x\2\1\4\3\5\0", 7)}) {
    const OwnedHandle handle(NewHandleOf(bytes.data(), bytes.size()));
    // A second reading must give the same fields as the first, in either order.
    for (int times = 0; times < 2; ++times) {
      const HandleTrailer trailer = ReadHandleTrailer(handle.get());
      EXPECT_EQ(trailer.first, 0x0102);
      EXPECT_EQ(trailer.second, 0x0304);
      EXPECT_EQ(trailer.last, 5);
    }
  }
  // Five bytes are too few for three 16-bit fields.
  EXPECT_EQ(ReadHandleTrailer(OwnedHandle(NewHandleOf("abcde", 5)).get()).first, 0);
}

TEST(CountedHandlesTest, HandleListsFreeWhatTheyList) {
  const int32_t before = TestLiveHandles();
  const Handle listed[] = {NewHandle(1), nullptr, NewHandle(1)};
  Handle list = NewHandleOf(listed, sizeof listed);
  // The count -9 says nothing about the three places, one of them null, yet the handles are freed.
  // A list that is already null is accepted too.
  int16_t count = -9;
  DisposeHandleArray(list, count);
  EXPECT_EQ(list, nullptr);
  EXPECT_EQ(count, 0);
  EXPECT_EQ(TestLiveHandles(), before);
  count = 3;
  DisposeHandleArray(list, count);
  EXPECT_EQ(count, 0);
}

}  // namespace
}  // namespace zv
