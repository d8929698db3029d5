/*
 * Checks the array of fixed-size elements: how its block grows, where it inserts and deletes, its
 * order, locks and handles. Fill and ElementsOf turn an array from and into a plain vector, so a
 * test compares whole contents. Positions count from 0, and a failed insertion answers -1 or
 * false.
 */
#include "toolbox/containers/array.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>
#include <vector>

namespace zv {
namespace {

using Numbers = std::vector<int32_t>;

Numbers ElementsOf(const VLongArray& array) { return {array.begin(), array.end()}; }

void Fill(VLongArray& array, const Numbers& elements) {
  array.Clear();
  for (int32_t element : elements) array.Append(element);
}

TEST(ArrayTest, GrowsByItsStepAndNeverShrinksOnRemoval) {
  VLongArray array;
  EXPECT_EQ(array.GetDataSize(), 0);
  for (int32_t i = 0; i < 3; ++i) {
    EXPECT_EQ(array.Add(i), i);
    EXPECT_EQ(array.GetDataSize(), 4 * (i + 1));
  }
  // Twelve bytes for two elements: the block keeps its size until Clear gives it back.
  array.DeleteAt(0);
  EXPECT_EQ(array.GetDataSize(), 12);
  array.Clear();
  EXPECT_EQ(array.GetDataSize(), 0);

  VLongArray large(10);
  large.Append(1);
  EXPECT_EQ(large.GetDataSize(), 40);
}

TEST(ArrayTest, InsertsAndDeletesAtItsNearerEnds) {
  VLongArray array;
  Fill(array, {1, 2});
  array.InsertAt(3, 5);
  array.InsertAt(0, -3);
  // The array is {0, 1, 2, 3} here, so 3 goes to place 1; it is read from the same array that has
  // to grow.
  array.InsertAt(array[3], 1);
  EXPECT_EQ(ElementsOf(array), (Numbers{0, 3, 1, 2, 3}));

  // {1, 2} takes out 2 and 3. A start outside or a negative count changes nothing, and in the last
  // case first + n exceeds int32_t.
  const struct {
    int32_t first, n;
    Numbers left;
  } cases[] = {{1, 100, {1}},         {1, 2, {1, 4}},        {4, 1, {1, 2, 3, 4}},
               {-1, 2, {1, 2, 3, 4}}, {1, -2, {1, 2, 3, 4}}, {3, 1, {1, 2, 3}},
               {1, 0x7FFFFFFF, {1}}};
  for (const auto& [first, n, left] : cases) {
    Fill(array, {1, 2, 3, 4});
    array.DeleteRange(first, n);
    EXPECT_EQ(ElementsOf(array), left) << first << " " << n;
  }
  EXPECT_EQ(array.GetAt(0), 1);
  EXPECT_EQ(array.GetAt(1), 0);
  EXPECT_EQ(array.GetAt(-1), 0);
}

TEST(ArrayTest, SortedArraysInsertWhereElementsBelong) {
  VLongArray array(1, kSortedArray);
  // The second 3 goes before the equal one at place 1.
  const int32_t given[] = {5, 1, 3, 3}, places[] = {0, 0, 1, 1};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(array.Add(given[i]), places[i]);
  EXPECT_EQ(ElementsOf(array), (Numbers{1, 3, 3, 5}));
  EXPECT_EQ(array.Find(5), 3);
  EXPECT_EQ(array.Find(4), -1);
}

TEST(ArrayTest, SortsBothWaysByTheOrderOfItsElements) {
  VRectArray rects;
  // The first field counts most, the second decides between equals; false sorts from high to low.
  const Rect top{1, 5, 0, 0}, left{2, 3, 0, 0}, right{2, 4, 0, 0};
  for (const Rect& rect : {left, top, right}) rects.Append(rect);
  rects.Sort(false);
  EXPECT_EQ(rects[0], right);
  EXPECT_EQ(rects[2], top);
  EXPECT_EQ(rects.Find(left), 1);

  Numbers expected(5000);
  std::iota(expected.begin(), expected.end(), -2500);
  Numbers shuffled = expected;
  std::ranges::shuffle(shuffled, std::mt19937(1));
  VLongArray many(100);
  Fill(many, shuffled);
  many.Sort();
  EXPECT_EQ(ElementsOf(many), expected);
}

TEST(ArrayTest, LockedArraysDontMove) {
  VLongArray array(2);
  // With a step of 2 the block has room for one more, but a third element would have to move it.
  array.Append(1);
  array.Lock();
  array.Lock();
  // Locks are counted, so one remains.
  array.Unlock();
  EXPECT_EQ(array.Append(2), 1) << "there is room";
  EXPECT_EQ(array.Append(3), -1);
  EXPECT_FALSE(array.InsertAt(3, 0));
  EXPECT_EQ(array.AddElements(1), -1);
  array.Unlock();
  EXPECT_EQ(array.Append(3), 2);
  array.Lock();
  array.Clear();
  EXPECT_EQ(array.Append(4), 0) << "clearing ends the locks";
}

TEST(ArrayTest, StaysAsItWasWhenMemoryIsShort) {
  VLongArray array, copy;
  Fill(array, {1, 2});
  TestMemoryLimit(0);
  EXPECT_EQ(array.Add(3), -1);
  EXPECT_EQ(array.AddElements(5), -1);
  EXPECT_FALSE(copy.CopyFrom(array));
  TestMemoryLimit(-1);
  EXPECT_EQ(array.AddElements(0x7FFFFFFF), -1) << "more bytes than a block can have";
  EXPECT_EQ(ElementsOf(array), (Numbers{1, 2}));
  // The answer is the place of the first new element, and the new ones are zero.
  EXPECT_EQ(array.AddElements(2), 2);
  EXPECT_EQ(ElementsOf(array), (Numbers{1, 2, 0, 0}));
}

TEST(ArrayTest, CopiesAndHandsOverItsElements) {
  VLongArray array(5), other;
  Fill(array, {1, 2, 3});
  EXPECT_TRUE(array.CopyFrom(array));
  EXPECT_TRUE(other.CopyFrom(array));
  EXPECT_EQ(ElementsOf(other), (Numbers{1, 2, 3}));

  OwnedHandle handle = array.DetachHandle();
  EXPECT_EQ(GetHandleSize(handle.get()), 12);
  EXPECT_TRUE(array.IsEmpty());
  // Ten bytes hold two whole elements; the rest is dropped.
  SetHandleSize(handle.get(), 10);
  array.AdoptHandle(std::move(handle));
  EXPECT_EQ(ElementsOf(array), (Numbers{1, 2}));
  EXPECT_NE(VLongArray().DetachHandle(), nullptr);
}

}  // namespace
}  // namespace zv
