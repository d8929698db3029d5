/*
 * Checks a list that stores objects under indexes from 1 on, with gaps between them. IndexesOf
 * walks it by iterator and compares each step with GetAt, so the tests check both ways at once.
 * Cell counts its living objects, which shows whether a removal has deleted them: with false as
 * the last argument it does, with true the object is left to its owner.
 */
#include "toolbox/containers/indexed_list.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "platform/base/memory.h"

namespace zv {
namespace {

using Indexes = std::vector<int32_t>;

int gLiving;
struct Cell final : VObject {
  Cell() { ++gLiving; }
  ~Cell() override { --gLiving; }
};

// By iterator, which must find each object that GetAt finds.
Indexes IndexesOf(const VIndexedList& list) {
  Indexes indexes;
  VIndexedIterator walk(&list);
  EXPECT_EQ(walk.GetIndex(), 0);
  while (VObject* object = walk.Next()) {
    EXPECT_EQ(object, walk.Current());
    EXPECT_EQ(object, list.GetAt(walk.GetIndex()));
    indexes.push_back(walk.GetIndex());
    if (indexes.size() > 100) break;
  }
  EXPECT_EQ(walk.GetIndex(), 0);
  EXPECT_EQ(static_cast<int32_t>(indexes.size()), list.GetCount());
  return indexes;
}

class IndexedListTest : public testing::Test {
 protected:
  void SetUp() override { gLiving = 0; }
  void Fill(VIndexedList& list, const Indexes& indexes) {
    for (int32_t index : indexes) list.SetAt(new Cell, index);
  }
};

TEST_F(IndexedListTest, HoldsObjectsAtAnyIndex) {
  // They lie on both sides of 256, 65536 and 16777216, and the last is beyond each maximum below:
  // the list grows as needed.
  const Indexes indexes = {1, 2, 256, 257, 300, 65536, 70000, 16777216, 16777217, 0x7FFFFFFF};
  for (uint32_t maximum : {1u, 255u, 256u, 100000u, 20000000u}) {
    VIndexedList list(maximum);
    Fill(list, indexes);
    EXPECT_EQ(IndexesOf(list), indexes) << maximum;
    EXPECT_EQ(list.FindLast().index, 0x7FFFFFFF);
    EXPECT_EQ(list.GetAt(258), nullptr);
    EXPECT_EQ(list.GetAt(0), nullptr);
    list.RemoveAll(false);
    EXPECT_EQ(gLiving, 0);
  }
}

TEST_F(IndexedListTest, EndsBehindTheLastIndexOfItsPages) {
  for (int32_t last : {256, 65536, 16777216}) {
    VIndexedList list(last - 1);
    // The capacity is rounded up to whole pages: a maximum of 255 gives 256.
    EXPECT_EQ(list.GetCapacity(), last);
    Fill(list, {last});
    EXPECT_EQ(IndexesOf(list), Indexes{last});
    EXPECT_EQ(list.GetAt(last + 1), nullptr);
    list.RemoveAll(false);
  }
}

TEST_F(IndexedListTest, MovesWhatStandsBehindAChange) {
  VIndexedList list(100);
  Fill(list, {3, 5, 9});
  VObject* nine = list.GetAt(9);
  list.InsertGap(5, 2);
  EXPECT_EQ(IndexesOf(list), (Indexes{3, 7, 11}));
  list.InsertGap(11, 300);
  EXPECT_EQ(list.GetAt(311), nine);
  list.RemoveRange(11, 300, false);
  // Takes out 6 to 8, so the cell at 7 is deleted and the one at 11 moves to 8.
  list.RemoveRange(6, 3, false);
  EXPECT_EQ(gLiving, 2);
  EXPECT_EQ(IndexesOf(list), (Indexes{3, 8}));
  list.SetMaxIndex(100000);
  list.SetMaxIndex(1);
  // 8 + 0x7FFFFFFF would be no valid index, so nothing moves.
  list.InsertGap(8, 0x7FFFFFFF);
  list.InsertGap(20, 1);
  list.RemoveRange(1, -1, false);
  EXPECT_EQ(IndexesOf(list), (Indexes{3, 8}));

  const VIndexedList copy = list;
  // Both lists hold the same pointers. The one at 8 is deleted below, so the copy is asked just
  // for its count.
  const std::unique_ptr<VObject> kept(list.GetAt(3));
  list.Remove(3, true);
  list.Remove(8, false);
  list.Remove(8, false);
  EXPECT_EQ(gLiving, 1);
  EXPECT_TRUE(list.IsEmpty());
  EXPECT_EQ(copy.GetCount(), 2);
}

TEST_F(IndexedListTest, WithoutMemoryNothingIsStored) {
  VIndexedList list(70000);
  Cell cell;
  TestFailAlloc(3);  // the page of the lowest level
  // This attempt fails at the third allocation and must leave the list empty but usable: the
  // second one succeeds.
  list.SetAt(&cell, 70000);
  EXPECT_EQ(IndexesOf(list), Indexes());
  list.SetAt(&cell, 70000);
  EXPECT_EQ(list.GetAt(70000), &cell);
}

}  // namespace
}  // namespace zv
