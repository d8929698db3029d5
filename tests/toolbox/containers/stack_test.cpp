/*
 * Checks stacks of numbers and of objects: their order, what an empty one returns, and who deletes
 * what.
 */
#include "toolbox/containers/stack.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

TEST(StackTest, GivesBackTheLatestValueFirst) {
  VWordStack words;
  for (int i = 1; i <= 15; ++i) words.Push(static_cast<int16_t>(-i));
  for (int i = 15; i > 10; --i) EXPECT_EQ(words.Pop(), -i);
  words.Clear();
  EXPECT_TRUE(words.IsEmpty());
  EXPECT_EQ(words.Pop(), 0);
  EXPECT_EQ(VRealStack().Pop(), 0.0);

  TestMemoryLimit(0);
  // Clear keeps the room that 15 values had needed, which is enough for 20; only the next one asks
  // for memory.
  for (int i = 0; i < 20; ++i) EXPECT_TRUE(words.Push(7)) << "the room is kept";
  EXPECT_FALSE(words.Push(8));
  TestMemoryLimit(-1);
  EXPECT_EQ(words.GetCount(), 20);
  EXPECT_EQ(words.Pop(), 7);
}

TEST(StackTest, OwnsItsObjects) {
  // Static, since a local class cannot use automatic variables of its function.
  static int living;
  struct Counted final : VObject {
    Counted() { ++living; }
    ~Counted() override { --living; }
  };
  {
    VObjectStack objects;
    for (int i = 0; i < 3; ++i) objects.Push(std::make_unique<Counted>());
    const std::unique_ptr<VObject> popped = objects.Pop();
    objects.Clear();
    // The popped object belongs to the caller and outlives Clear.
    EXPECT_EQ(living, 1);
    objects.Push(std::make_unique<Counted>());
  }
  EXPECT_EQ(living, 0);
}

}  // namespace
}  // namespace zv
