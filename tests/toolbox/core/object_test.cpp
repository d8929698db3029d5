/*
 * Checks how objects are saved to and loaded from handles and memory blocks, and how counted
 * owners share one object. Number overrides both stream methods and makes the round trip, while
 * Plain overrides neither and shows the error for that. Shared counts its own destructions, so a
 * second one would be noticed.
 */
#include "toolbox/core/object.h"

#include <gtest/gtest.h>

#include <cstring>

#include "toolbox/core/stream.h"

namespace zv {
namespace {

class Plain : public VObject {};

class Number : public VObject {
 public:
  int32_t fValue = 0;

  // Reports the state of the stream, which is how a block that is too short reaches the caller as
  // kStreamEnd.
  int32_t ReadFromStream(VStream& stream, int32_t) override {
    fValue = stream.GetLong();
    return stream.GetError();
  }
  int32_t WriteToStream(VStream& stream, int32_t) const override { return stream.PutLong(fValue); }
};

TEST(ObjectTest, GoesThroughAHandleAndABlock) {
  Number number;
  number.fValue = 0x01020304;
  OwnedHandle handle;
  ASSERT_EQ(number.SaveToHandle(handle), 0);
  ASSERT_EQ(GetHandleSize(handle.get()), 4);
  // The stream puts the high byte first, whatever the order of the machine.
  EXPECT_EQ(std::memcmp(*handle, "\1\2\3\4", 4), 0);

  Number fromHandle, fromBlock, fromTooLittle;
  EXPECT_EQ(fromHandle.LoadFromHandle(handle.get()), 0);
  EXPECT_EQ(fromHandle.fValue, 0x01020304);
  EXPECT_EQ(fromBlock.LoadFromPtr("\0\0\0\7", 4), 0);
  EXPECT_EQ(fromBlock.fValue, 7);
  EXPECT_EQ(fromTooLittle.LoadFromPtr("\0\0\0", 3), kStreamEnd);

  // Saving into an existing handle also shrinks it, here from 100 bytes to the 4 written.
  OwnedHandle larger(NewHandleClear(100));
  EXPECT_EQ(number.SaveToHandle(larger.get()), 0);
  EXPECT_EQ(GetHandleSize(larger.get()), 4);
}

TEST(ObjectTest, OneThatIsNotStreamableStillMakesTheHandle) {
  Plain plain;
  OwnedHandle handle;
  EXPECT_EQ(plain.SaveToHandle(handle), kNotStreamable);
  // The handle is made before the object refuses, so a caller may find one despite the error.
  EXPECT_TRUE(handle);
  EXPECT_EQ(plain.LoadFromHandle(handle.get()), kNotStreamable);
  EXPECT_EQ(plain.LoadFromPtr("", 0), kNotStreamable);
}

TEST(ObjectTest, LoadingFromNoHandleLeavesNothingBehind) {
  const int32_t before = TestLiveHandles();
  Number number;
  EXPECT_EQ(number.LoadFromHandle(nullptr), kStreamEnd);
  EXPECT_EQ(TestLiveHandles(), before);
}

class Shared : public VObject, public IRefCountable {
 public:
  explicit Shared(int& ends) : fEnds(ends) {}
  ~Shared() override {
    // Taking and giving back a reference during destruction brings the count to zero again; this
    // must not start a second destruction.
    Retain();
    Release();
    ++fEnds;
  }

 private:
  int& fEnds;
};

TEST(ObjectTest, LastOwnerDestroysASharedObject) {
  int ends = 0;
  {
    // The owners go from one to three, then to two when first is cleared, and to one when second
    // gives up its share for that of third. The object ends with the block.
    Counted<Shared> first = MakeCounted<Shared>(ends);
    Counted<Shared> second = first;
    Counted<Shared> third = Counted<Shared>::Share(first.get());
    first = {};
    second = std::move(third);
    EXPECT_EQ(ends, 0);
  }
  EXPECT_EQ(ends, 1);
}

}  // namespace
}  // namespace zv
