/*
 * Checks a UTF-16 string class whose copies share one counted buffer until one of them is edited.
 * The tests build a text with U(), run an edit, search or conversion, and read the result through
 * View(). Where sharing or growth matters, they look at the buffer's address and at the count and
 * capacity in its header. Indexes count from 0.
 */
#include "toolbox/core/ustring.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/base/memory.h"

namespace zv {
namespace {

UString U(std::u16string_view text) { return UString(text); }

TEST(UStringTest, CopiesShareUntilOneChanges) {
  UString first = U(u"abc");
  UString second = first;
  EXPECT_EQ(first.Chars(), second.Chars());
  EXPECT_EQ(UniStringGetHeader(first).count, 2);
  second.AppendChar('d');
  EXPECT_EQ(first.View(), u"abc");
  EXPECT_EQ(second.View(), u"abcd");
  EXPECT_EQ(UniStringGetHeader(first).count, 1);

  second = first;
  second.ReplaceChar('b', 'x');
  second.Reverse();
  EXPECT_EQ(first.View(), u"abc");
  EXPECT_EQ(second.View(), u"cxa");
  // A Mid() that covers the whole text hands back the shared buffer, and the two empty texts below
  // meet in one buffer as well.
  EXPECT_EQ(first.Mid(0, 3).Chars(), first.Chars());
  EXPECT_EQ(UString().Chars(), U(u"").Chars());
}

// Up to a length of 511 the capacities here are 64 doubled as needed, so 300 gets 512. The two
// longer cases add a fifth less one: 512 + 102 - 1 = 613 and 1000 + 200 - 1 = 1199.
TEST(UStringTest, BuffersGrowInSteps) {
  const struct {
    int32_t length, capacity;
  } cases[] = {{1, 64}, {63, 64}, {64, 128}, {300, 512}, {511, 512}, {512, 613}, {1000, 1199}};
  for (const auto& c : cases) {
    const UString text = UString::Repeat('x', c.length);
    EXPECT_EQ(UniStringGetHeader(text).capacity, c.capacity) << c.length;
  }
  // A buffer made for 63 characters takes the 64th in place, and the 65th moves the capacity to
  // 128. Building 64 at once gives 128 already, so equal lengths can have different capacities.
  UString text = UString::Repeat('x', 63);
  const UniChar* before = text.Chars();
  text.AppendChar('y');
  EXPECT_EQ(text.Chars(), before);
  text.AppendChar('y');
  EXPECT_EQ(UniStringGetHeader(text).capacity, 128);

  // What is written into the reserved room becomes the text through SetLength(), so that call has
  // to come after the writing.
  UniChar* written = text.Reserve(200);
  std::fill_n(written, 150, u'z');
  EXPECT_TRUE(text.SetLength(150));
  EXPECT_EQ(text.View(), std::u16string(150, u'z'));
  EXPECT_TRUE(text.SetLength(1000));  // more than there was room for
  EXPECT_EQ(text.Chars()[1000], 0);
}

TEST(UStringTest, EditsWithinTheText) {
  UString text = U(u"abcdef");
  // The result is 6, the length before the cut, though two characters are left; the inserts below
  // return the new length. Position -3 means the front and 99 the end.
  EXPECT_EQ(text.Delete(2, 100), 6);
  EXPECT_EQ(text.View(), u"ab");
  EXPECT_EQ(text.InsertChar(-3, 'x'), 3);
  EXPECT_EQ(text.InsertUniCString(99, u"yz"), 5);
  EXPECT_EQ(text.View(), u"xabyz");
  // The source lies in the buffer being changed, so its characters must survive the shift or a
  // move to a larger buffer: "x" + "xabyz" + "abyz".
  text.InsertUniCString(1, text.Chars());  // its own characters
  EXPECT_EQ(text.View(), u"xxabyzabyz");
  text.AppendString(text);
  EXPECT_EQ(text.Length(), 20);
  EXPECT_EQ(text.RemoveChar('x'), 4);

  EXPECT_EQ(U(u"abcde").Mid(3, 100).View(), u"de");
  EXPECT_EQ(U(u"abcde").Mid(10, 2).View(), u"");
  EXPECT_EQ(U(u"abcde").Mid(-2, 2).View(), u"ab");
  EXPECT_EQ(U(u"abcde").Left(2).View(), u"ab");
  EXPECT_EQ(U(u"abcde").Right(2).View(), u"de");
  EXPECT_EQ(UString::FromChar('a', UString::FromCharCopy(U(u"b"), 'c')).View(), u"abc");

  text = U(u" \t x y\u3000 ");
  text.TrimTrailingSpaces();
  text.TrimLeadingSpaces();
  EXPECT_EQ(text.View(), u"x y");
}

// The search goes on behind a replaced match, so "aaaa" holds "aa" twice, not three times. An
// empty pattern matches nothing.
TEST(UStringTest, ReplacesEachOccurrenceOnce) {
  const struct {
    const UniChar *text, *pattern, *replacement;
    int32_t count;
    const UniChar* result;
  } cases[] = {{u"aaaa", u"aa", u"b", 2, u"bb"},
               {u"banana", u"a", u"xy", 3, u"bxynxynxy"},
               {u"banana", u"", u"x", 0, u"banana"},
               {u"banana", u"A", u"x", 0, u"banana"},
               {u"aaa", u"a", u"", 3, u""}};
  for (const auto& c : cases) {
    UString text = U(c.text);
    EXPECT_EQ(text.ReplaceAll(c.pattern, c.replacement), c.count);
    EXPECT_EQ(text.View(), c.result);
  }
  UString text = U(u"\u00C9t\u00E9");
  EXPECT_EQ(text.ReplaceAllLoose(U(u"e"), U(u"a")), 2);
  EXPECT_EQ(text.View(), u"ata");
}

TEST(UStringTest, FindsAndReads) {
  const UString text = U(u"caf\u00E9 Caf\u00E9");
  // Find() ignores case and accents: from 1 on, "CAFE" matches the second word at 5. An empty
  // pattern gives 0 even from 3.
  EXPECT_EQ(text.Find(U(u"CAFE"), 1), 5);
  EXPECT_EQ(text.Find(U(u""), 3), 0);
  EXPECT_EQ(text.Find(U(u"x"), 0), -1);
  EXPECT_EQ(text.Find(U(u"c"), 100), -1);
  EXPECT_EQ(text.FindCharFrom('a', 2), 6);
  EXPECT_EQ(text.FindCharFrom('c', 100), -1);
  EXPECT_EQ(text.FindChar('\xE9'), -1);
  EXPECT_EQ(UString::CompareChars(u"A", u"B"), -1);
  EXPECT_EQ(UString::CompareChars(u"\uFFFF", u"A"), -1);  // as signed numbers
  EXPECT_EQ(UString::CompareChars(u"AB", u"A"), 1);
  const UniChar* whole = u"xAb";
  EXPECT_EQ(UString::FindSubChars(whole, u"ab"), nullptr);
  EXPECT_EQ(UString::FindSubCharsLoose(whole, u"ab"), whole + 1);
  EXPECT_EQ(UString::FindSubChars(whole, u""), whole);
  EXPECT_EQ(U(u"-42").ToLong(), -42);
  EXPECT_EQ(U(u"12ab").ToLong(), 12);
}

TEST(UStringTest, ConvertsTo8BitSets) {
  UString text;
  // Two 8-bit sets give the same letter: 8E is é in Mac Roman, E9 is é in Latin-1.
  text.AssignCStringDefault("\x8E");
  EXPECT_EQ(text.View(), u"\u00E9");
  text.AssignCString("\xE9");
  EXPECT_EQ(text.View(), u"\u00E9");
  text.AssignBytes(u"ab", 2, 2);
  EXPECT_EQ(text.View(), u"ab");
  text.AssignBytes("ab", 2, 7);
  EXPECT_EQ(text.View(), u"");

  text = U(u"a\u2028b");
  // A length byte and four characters: just enough for the ANSI form, where the line separator
  // U+2028 becomes two characters instead of one.
  unsigned char name[5];
  EXPECT_TRUE(text.ToPString(name, sizeof name));
  EXPECT_EQ(PView(name), "a\rb");
  EXPECT_TRUE(text.ToPStringAnsi(name, sizeof name));
  EXPECT_EQ(PView(name), "a\r\nb");
  char small[3];
  EXPECT_FALSE(text.ToCString(small, sizeof small));
  EXPECT_STREQ(small, "a\r");
  const OwnedHandle handle = text.ToHandle();
  EXPECT_EQ(std::string(*handle, GetHandleSize(handle.get())), "a\rb");
}

TEST(UStringTest, TagsOfTemplates) {
  EXPECT_EQ(U(u"<!--X;12-->").FindTag(0, U(u"X"), false, true).length, 11);
  EXPECT_EQ(U(u"<!--X;12-->").FindTag(0, U(u"x"), false, true).number, 12);
  EXPECT_EQ(U(u"<!--X").FindTag(0, U(u"X"), false, true).start, -1);
  for (const auto* rejected : {u"<X1>", u"<X;1;2>", u"<X 1>", u"</X>"}) {
    EXPECT_EQ(U(rejected).FindTag(0, U(u"X"), false, false).start, -1);
  }

  const UString text = U(u"a<b1><b;3>text</b>z");
  int32_t number;
  UString content;
  // 18 is the index just behind the closing tag, and b1 is passed over as another name. A tag that
  // isn't there gives -1 and empties content; one that is never closed gives -2.
  EXPECT_EQ(text.ExtractTagContent(0, U(u"b"), number, content, false), 18);
  EXPECT_EQ(number, 3);
  EXPECT_EQ(content.View(), u"text");
  EXPECT_EQ(text.ExtractTagContent(0, U(u"c"), number, content, false), -1);
  EXPECT_EQ(content.View(), u"");
  EXPECT_EQ(U(u"<b>x").ExtractTagContent(0, U(u"b"), number, content, false), -2);
}

TEST(UStringTest, StyleMarkersAreNotText) {
  // A marker runs from a control character to the next one of the same value. Here the markers
  // fill 0 to 2 and 5 to 6, so a, b and c lie at 3, 4 and 7.
  const UString text = U({u"\1x\1ab\0\0c", 8});
  EXPECT_EQ(text.CountVisibleChars(), 3);
  EXPECT_EQ(text.StripStyleMarkers().View(), u"abc");
  EXPECT_EQ(text.StyledIndexToPlain(3), 0);
  EXPECT_EQ(text.PlainIndexToStyled(1), 4);
  EXPECT_EQ(text.PlainIndexToStyled(2), 7);
  EXPECT_EQ(text.PlainIndexToStyled(9), 8);
  EXPECT_EQ(text.FindCharStyled('x'), -1);
  EXPECT_EQ(text.FindCharStyled('c'), 7);

  const UString cut = U(u"ab\4x");  // a marker without its end
  EXPECT_EQ(cut.SkipStyleMarkers(2), 4);
  EXPECT_EQ(cut.StripStyleMarkers().View(), u"ab");
  EXPECT_EQ(U(u"x\4").CountVisibleChars(), 0);
}

TEST(UStringTest, FormatsArgumentsByTheirTypes) {
  // The argument's type decides how it is printed: int16_t{-1} gives 65535 with %u, and the size
  // letters l, h and L change nothing. %n prints nothing but uses up an argument. A specifier
  // whose argument is missing or of an unfitting type stays in the result as it is written.
  const struct {
    UString result;
    const char16_t* expected;
  } cases[] = {
      {UString::Format("%d%% of %s", 42, u"caf\u00E9"), u"42% of caf\u00E9"},
      {UString::Format("%05d|%-4d|%+d|%.3d", -42, 7, 7, 7), u"-0042|7   |+7|007"},
      {UString::Format("%x %X %#x %u %o", -1, 255, 255, int16_t{-1}, 8),
       u"ffffffff FF 0xff 65535 10"},
      {UString::Format("%.2f %e %g %5.1f", 1.005, 1500.0, 0.5, -2.25),
       u"1.00 1.500000e+03 0.5  -2.2"},
      {UString::Format("%*d %.2s %c", 4, 1, "abc", 65), u"   1 ab A"},
      {UString::Format("%ld %hd %Lf", 1, 2, 3.0), u"1 2 3.000000"},
      {UString::Format("%n%d", 1, 2), u"2"},
      {UString::Format("%s %d %f %y %", 1, u"x", 2), u"%s %d %f %y %"},
      {UString::Format("%d %d", 1), u"1 %d"},
  };
  for (const auto& c : cases) EXPECT_EQ(c.result.View(), c.expected);
}

TEST(UStringTest, KeepsItsTextWithoutMemory) {
  UString text = U(u"abc");
  // So many two-byte characters need more bytes than an int32_t can count. Failure shows as null
  // or false, and the text must survive it.
  EXPECT_FALSE(text.Reserve(INT32_MAX));
  EXPECT_FALSE(text.SetLength(INT32_MAX));
  EXPECT_EQ(text.View(), u"abc");
}

}  // namespace
}  // namespace zv
