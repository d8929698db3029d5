/*
 * Checks arrays that own what they hold: objects, handles and plain bytes. Letters write
 * themselves to a log when they are destroyed, so the tests see what is deleted and in which
 * order. The same letters go through a stream and back, from sound and from damaged data.
 * TestMemoryLimit makes appending fail, and TestLiveHandles counts handles that are left over.
 */
#include "toolbox/containers/owning_arrays.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

// Filled by the destructor of Letter, also for temporary ones, so a test clears it before it
// looks.
std::string gDeleted;

// A letter, stored as a word.
class Letter : public VStreamableObject {
 public:
  explicit Letter(int16_t letter = 0) : fLetter(letter) {}
  ~Letter() override { gDeleted += static_cast<char>(fLetter); }

  int32_t WriteTo(VStreamVIT& stream) const override { return stream.PutWord(fLetter); }
  // The context is added to the letter, so a load that passed anything but 0 would bring back
  // another text.
  int32_t ReadFrom(VStreamVIT& stream, int32_t context) override {
    const int32_t error = stream.GetWord(fLetter);
    fLetter = static_cast<int16_t>(fLetter + context);
    return error;
  }
  int16_t fLetter;
};

class Letters : public VObjectPtrArray<Letter> {
 public:
  explicit Letters(const char* letters = "", bool storesClasses = false)
      : fStoresClasses(storesClasses) {
    for (; *letters; ++letters) Append(std::make_unique<Letter>(*letters));
  }
  std::string Text() const {
    std::string text;
    for (const Letter* letter : *this) text += static_cast<char>(letter->fLetter);
    return text;
  }

 protected:
  // Null stands for a class that is not known here; loading then ends with -108.
  std::unique_ptr<Letter> CreateElement(int32_t elementClass) override {
    return elementClass == (fStoresClasses ? 7 : 0) ? std::make_unique<Letter>() : nullptr;
  }
  bool StoresClasses() const override { return fStoresClasses; }
  int32_t GetElementClass(const Letter&) const override { return 7; }
  bool AcceptsStreamVersion(int32_t version) const override { return version == 1; }

 private:
  bool fStoresClasses;
};

std::string BytesOf(const OwnedHandle& handle) {
  return std::string(*handle, GetHandleSize(handle.get()));
}

TEST(ObjectArrayTest, DeletesWhatLeavesIt) {
  gDeleted.clear();
  {
    Letters letters("abcdef");
    letters.DeleteAt(1);
    EXPECT_EQ(gDeleted, "b");
    // Of "acdef", index 3 and the rest go, the last one first. A count that is too large is cut,
    // but a start outside the array deletes nothing.
    letters.DeleteRange(3, 10);
    EXPECT_EQ(gDeleted, "bfe");
    letters.DeleteRange(9, 1);
    letters.DeleteRange(-1, 1);
    // TakeAt gives the object away; the temporary pointer deletes it at the end of this statement.
    // "cd" is left and goes from the end, hence "a" and then "dc" in the log.
    EXPECT_EQ(letters.TakeAt(0)->fLetter, 'a');
    EXPECT_EQ(letters.Text(), "cd");
  }
  EXPECT_EQ(gDeleted, "bfeadc");

  gDeleted.clear();
  {
    VObjectArray<Letter> plain;
    for (char letter : {'a', 'b', 'c'}) plain.Append(std::make_unique<Letter>(letter));
    TestMemoryLimit(0);
    // The array has taken the object even though it has no room, so x is deleted at once. This
    // array then deletes its own from the front.
    EXPECT_EQ(plain.Append(std::make_unique<Letter>('x')), -1);
    TestMemoryLimit(-1);
  }
  EXPECT_EQ(gDeleted, "xabc");
}

TEST(ObjectArrayTest, StoresItsObjects) {
  OwnedHandle saved;
  ASSERT_EQ(Letters("ab").SaveToHandleVIT(saved), 0);
  // Four bytes of header, a marker of four, the count 2 and two words make 16. The length is given
  // because the text contains zeros.
  const std::string expected("\1\0\0\5\xFF\xFF\xFF\xFF\0\0\0\2\0a\0b", 16);
  EXPECT_EQ(BytesOf(saved), expected);
  Letters read("xyz");
  ASSERT_EQ(read.LoadFromHandleVIT(saved.get()), 0);
  EXPECT_EQ(read.Text(), "ab");
  EXPECT_EQ(BytesOf(saved), expected);

  ASSERT_EQ(Letters("c", true).SaveToHandleVIT(saved), 0);
  // Behind the first 12 bytes, the class comes as a long before the data of its object.
  EXPECT_EQ(BytesOf(saved).substr(12), std::string("\0\0\0\7\0c", 6));
  Letters classes("", true);
  ASSERT_EQ(classes.LoadFromHandleVIT(saved.get()), 0);
  EXPECT_EQ(classes.Text(), "c");
}

TEST(ObjectArrayTest, RefusesDamagedData) {
  const struct {
    const char* what;
    std::string bytes;
    int32_t error;
  } cases[] = {
      {"no marker", std::string("\1\0\0\5\0\0\0\1\0\0\0\0", 12), -1},
      {"another version", std::string("\1\0\0\5\xFF\xFF\xFF\xFE\0\0\0\0", 12), -1},
      {"a negative count", std::string("\1\0\0\5\xFF\xFF\xFF\xFF\xFF\0\0\0", 12), -1},
      {"a huge count", std::string("\1\0\0\5\xFF\xFF\xFF\xFF\x7F\xFF\xFF\xFF\0a", 14), -39},
      {"no header", std::string("\1", 1), -39},
  };
  for (const auto& [what, bytes, error] : cases) {
    Letters letters("old");
    EXPECT_EQ(letters.LoadFromHandleVIT(OwnedHandle(NewHandleOf(bytes.data(), bytes.size())).get()),
              error)
        << what;
    // Without a header the load fails before the old letters are dropped. In the other cases they
    // are gone, and the one letter read before the huge count ran out of data is gone too.
    EXPECT_EQ(letters.Text(), what == std::string("no header") ? "old" : "") << what;
  }
  OwnedHandle saved;
  Letters("c", true).SaveToHandleVIT(saved);
  (*saved)[15] = 8;
  // Byte 15 is the lowest one of the class number, which has become 8 instead of 7.
  EXPECT_EQ(Letters("", true).LoadFromHandleVIT(saved.get()), -108) << "an unknown class";
}

TEST(HandleArrayTest, DisposesOfItsHandlesWhenItOwnsThem) {
  const int32_t before = TestLiveHandles();
  {
    VHandleArray owning(true), borrowing(false);
    // Both arrays hold the same three handles, but one of them owns them.
    for (int i = 0; i < 3; ++i) borrowing.Append(owning.GetAt(owning.Append(NewHandle(4))));
    owning.Append(nullptr);
    // The slots stay and become null; the count does not change.
    borrowing.DisposeAll();
    EXPECT_EQ(borrowing.GetCount(), 3);
    EXPECT_EQ(borrowing[0], nullptr);
    owning.Clear();
    // Left for the destructor, while Clear has seen to the others.
    owning.Append(NewHandle(4));
  }
  EXPECT_EQ(TestLiveHandles(), before);
}

TEST(DataArrayTest, GrowsByWholeStepsBeyondTheNeed) {
  VDataArray bytes(256);
  EXPECT_EQ(bytes.AppendBytes(std::string(10, 'a')), 0);
  EXPECT_EQ(bytes.GetDataSize(), 256);
  // 10 + 246 fill the 256 bytes exactly, so nothing grows. An empty array that needs 256 at once
  // takes the next step, 512.
  EXPECT_EQ(bytes.AppendBytes(std::string(246, 'b')), 10);
  EXPECT_EQ(bytes.GetDataSize(), 256);
  VDataArray exact(256);
  exact.AppendBytes(std::string(256, 'a'));
  EXPECT_EQ(exact.GetDataSize(), 512);
}

TEST(DataArrayTest, EditsRangesThatLieInside) {
  VDataArray bytes(4);
  const auto text = [&] { return std::string(bytes.GetBytes(0, bytes.GetCount())); };
  bytes.AppendBytes("cf");
  bytes.InsertBytes("de", 1);
  // An offset outside is moved to the nearer end: -7 to the start, 99 to the end.
  bytes.InsertBytes("ab", -7);
  bytes.InsertBytes("gh", 99);
  EXPECT_EQ(text(), "abcdefgh");
  bytes.InsertBytes(bytes.GetBytes(0, 3), 8);  // its own bytes, while it grows
  EXPECT_EQ(text(), "abcdefghabc");
  // Truncate takes the number of bytes to drop, not to keep: "abcdefgh" is left.
  bytes.Truncate(3);
  bytes.DeleteBytes(2, 3);
  EXPECT_EQ(text(), "abfgh");
  // Of five bytes, 3 + 3 reaches too far, and 1 + 0x7FFFFFFF does not even fit into 32 bits. Such
  // ranges are refused whole, not cut.
  for (const auto& [offset, n] : {std::pair{3, 3}, {-1, 2}, {1, -1}, {1, 0x7FFFFFFF}}) {
    bytes.DeleteBytes(offset, n);
    EXPECT_EQ(bytes.GetBytes(offset, n), "");
  }
  bytes.Truncate(-2);
  bytes.Truncate(6);
  EXPECT_EQ(text(), "abfgh");
}

}  // namespace
}  // namespace zv
