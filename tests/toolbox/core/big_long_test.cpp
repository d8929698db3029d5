/*
 * Wide integers are checked through their decimal text, arithmetic, conversions, comparison and
 * bytes, and after them blobs and pointer values. Parsed turns text into a number of a chosen byte
 * width, and TextOf turns a value back into text, so expected results beyond 64 bits can be
 * written as plain digits. Blobs and pointers are checked for what they own and what they report.
 */
#include "toolbox/core/big_long.h"

#include <gtest/gtest.h>

#include <cmath>

#include "toolbox/core/blob_pointer.h"
#include "toolbox/core/scalars.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

std::string TextOf(const VValue& value) {
  VMacText text;
  value.GetString(text);
  return std::string(text.GetView());
}

// The width is in bytes: 16 holds -2^127 to 2^127 - 1, and 12 holds -2^95 to 2^95 - 1.
VBigLong Parsed(const char* text, int32_t width = 16) {
  VBigLong number(width);
  number.FromString(VText(text));
  return number;
}

TEST(BigLongTest, AllDigitsComeBack) {
  for (const char* text :
       {"0", "-123", "39614081257132168796771975168", "170141183460469231731687303715884105727",
        "-170141183460469231731687303715884105728"}) {
    EXPECT_EQ(TextOf(Parsed(text)), text);
  }
  // Other characters are skipped, and a minus sign counts even behind a digit.
  EXPECT_EQ(TextOf(Parsed("12a3")), "123");
  EXPECT_EQ(TextOf(Parsed("4-5")), "-45");
  EXPECT_EQ(TextOf(Parsed("39614081257132168796771975168", 12)),  // 2^95 wraps in 12 bytes
            "-39614081257132168796771975168");
}

TEST(BigLongTest, Calculates) {
  const VBigLong a = Parsed("-100000000000000000000"), b = Parsed("30000000000", 12);
  EXPECT_EQ(TextOf(VBigLong::Add(a, b)), "-99999999970000000000");
  EXPECT_EQ(TextOf(VBigLong::Subtract(b, a)), "100000000030000000000");
  EXPECT_EQ(TextOf(VBigLong::Multiply(a, b)), "-3000000000000000000000000000000");
  // The quotient -3333333333.33 is cut toward zero; rounding down would give -3333333334.
  EXPECT_EQ(TextOf(VBigLong::Divide(a, b)), "-3333333333");
  EXPECT_EQ(TextOf(VBigLong::Divide(a, VBigLong())), "1");
  EXPECT_EQ(TextOf(a.Negated()), "100000000000000000000");
  EXPECT_TRUE(VBigLong::IsLess(a, b));
  EXPECT_TRUE(VBigLong::IsGreater(b, a));
}

TEST(BigLongTest, ReadsAndGivesOtherKinds) {
  VBigLong number;
  number.FromLong64(int64_t{1} << 40);
  EXPECT_EQ(number.GetLong64(), int64_t{1} << 40);
  // 2^40 has no bit among its lowest 32, so the 32-bit form gives 0 and not a limit value.
  EXPECT_EQ(number.GetLong(), 0);
  EXPECT_EQ(number.GetReal(), std::ldexp(1.0, 40));

  number.FromReal(12.9);
  EXPECT_EQ(TextOf(number), "12");
  // Below the range the result stops at -2^127, and NaN ends at the same value.
  number.FromReal(-1e60);
  EXPECT_EQ(TextOf(number), "-170141183460469231731687303715884105728");
  number.FromReal(NAN);
  EXPECT_EQ(TextOf(number), "-170141183460469231731687303715884105728");

  // The sign survives in a wider number.
  number.ImportFrom(VLong12(-7));
  EXPECT_EQ(number.GetLong64(), -7);
  VReal real;
  number.ExportTo(real);
  EXPECT_EQ(real.GetReal(), -7.0);
  number.ImportFrom(VLong(9));
  EXPECT_EQ(TextOf(number), "9");

  number.SetNull(true);
  EXPECT_TRUE(number.Clone()->IsNull());
}

TEST(BigLongTest, IsComparedWithAnyKind) {
  const VLong16 five(5);
  EXPECT_EQ(five.CompareTo(VLong(7)), -1);
  EXPECT_EQ(five.CompareTo(VLong(5)), 0);
  EXPECT_EQ(five.CompareTo(VStr<31>("-6")), 1);
  EXPECT_EQ(five.CompareTo(VDate(DateRecord{1, 1, 2004})), 1);
}

TEST(BigLongTest, LiesWithItsLowestByteFirst) {
  char bytes[12];
  // In two's complement -2 is FE followed by FF bytes. Writing and reading both return the address
  // behind the twelve bytes, where a next value could go on.
  EXPECT_EQ(VLong12(-2).WriteToPtr(bytes), bytes + 12);
  EXPECT_EQ(std::string_view(bytes, 12), "\xFE\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF");
  VLong12 read;
  EXPECT_EQ(read.ReadFromPtr(bytes), bytes + 12);
  EXPECT_EQ(read.GetLong64(), -2);
}

TEST(BlobTest, KeepsItsOwnCopy) {
  char bytes[] = "abc";
  VBlob blob(bytes, 3);
  // Changing the source after the constructor shows whether the blob still leans on it.
  bytes[0] = 'x';
  const std::unique_ptr<VValue> clone = blob.Clone();
  EXPECT_EQ(blob.GetSize(), 3);
  EXPECT_EQ(std::string_view(blob.LockData(), 3), "abc");
  EXPECT_EQ(std::string_view(static_cast<VBlob&>(*clone).LockData(), 3), "abc");
  EXPECT_EQ(VBlob().GetSize(), 0);
  EXPECT_FALSE(VBlob().LockData());

  // When its allocation fails, a blob is left empty with null data.
  TestFailAlloc(1);
  VBlob none(bytes, 3);
  EXPECT_EQ(none.GetSize(), 0);
  EXPECT_FALSE(none.LockData());
}

TEST(PointerTest, TellsWhatItPointsAt) {
  PointerRecord record = {};
  // The closer description wins: a field number outranks the table, and isVariable outranks both,
  // though table and field are still set.
  EXPECT_EQ(VPointer(record).GetPointerKind(), kPointsAtNothing);
  record.field.table = 7;
  EXPECT_EQ(VPointer(record).GetPointerKind(), kPointsAtTable);
  record.field.field = 3;
  EXPECT_EQ(VPointer(record).GetPointerKind(), kPointsAtField);
  record.isVariable = 1;
  VPointer pointer(record);
  EXPECT_EQ(pointer.GetPointerKind(), kPointsAtVariable);
  const OwnedHandle handle = pointer.ToHandle();
  EXPECT_EQ(HPtr<PointerRecord>(handle.get())->field.field, 3);
  pointer.Clear();
  EXPECT_EQ(pointer.GetPointerKind(), kPointsAtNothing);
}

}  // namespace
}  // namespace zv
