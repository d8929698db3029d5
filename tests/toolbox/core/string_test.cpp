/*
 * Exercises the string classes behind VString: editing, searching, comparing, conversion to
 * numbers, dates and times, and the exchange with handles, resources and platform strings. Mac()
 * turns a text into Mac bytes for comparison, so one literal fits whatever way a class stores its
 * characters. The first tests run the same steps on a string of each kind from AllKinds(); later
 * ones choose a class whose capacity or storage matters. Positions count from 1, and a search that
 * fails gives 0. The number tests depend on the global gSettings and the test clock, which their
 * fixture sets before each test.
 */
#include "toolbox/core/string.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/resource_source.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// The bytes are copied into the result before the temporary ByteView ends, so callers may keep
// what they get.
std::string Mac(const VString& text) {
  return std::string(std::string_view(ByteView(text, kMacCharSet)));
}

// An empty string of each class.
std::vector<std::unique_ptr<VString>> AllKinds() {
  std::vector<std::unique_ptr<VString>> strings;
  // The kinds must be consecutive numbers from kStringInPlace to kAnsiStringInHandle, as the loop
  // counts through them.
  for (int32_t kind = kStringInPlace; kind <= kAnsiStringInHandle; ++kind) {
    strings.push_back(VString::NewStringOfKind(kind));
  }
  return strings;
}

TEST(StringTest, KeepsWhatIsAsked) {
  for (const auto& text : AllKinds()) {
    text->FromCString("abcdef");
    // A count that reaches past the end is cut: from position 3 only four characters are left. A
    // start behind the end, 7 in a text of four, leaves an empty string, which is not the same as
    // a null one.
    text->KeepSubString(3, 10);
    EXPECT_EQ(Mac(*text), "cdef");
    text->KeepSubString(7, 1);
    EXPECT_TRUE(text->IsEmpty());
    EXPECT_FALSE(text->IsNull());

    text->FromCString("abcd");
    // Two characters from position 2 give way to three, so "abcd" becomes "a" + "XYZ" + "d".
    EXPECT_TRUE(text->Replace(VStr<8>("XYZ"), 2, 2));
    EXPECT_EQ(Mac(*text), "aXYZd");
    text->Remove(4, 100);
    EXPECT_EQ(Mac(*text), "aXY");
    // Positions outside the text are moved to its nearest end: removing at -5 takes the first
    // character, and inserting at 99 appends.
    text->Remove(-5, 1);
    EXPECT_EQ(Mac(*text), "XY");
    EXPECT_TRUE(text->Insert(VMacStr<8>("12"), 99));
    EXPECT_TRUE(text->InsertUniChar(u'\u00E9', 1));
    EXPECT_EQ(Mac(*text), "\x8EXY12");
    EXPECT_EQ(text->GetCharAt(1), u'\u00E9');
    // Reading at 0 or behind the last character gives 0, and writing there changes nothing. The
    // text has five characters here, so 6 is the first position outside.
    EXPECT_EQ(text->GetCharAt(0), 0);
    EXPECT_EQ(text->GetCharAt(6), 0);
    text->SetCharAt(1, 'e');
    text->SetCharAt(6, 'e');
    EXPECT_EQ(Mac(*text), "eXY12");
  }
}

// The argument may be the string itself, so an edit must not read characters that it has already
// moved or overwritten. "abcabc" inserted into itself at 2 gives "a" + "abcabc" + "bcabc"; then
// the first 11 of these 12 characters are replaced by all 12, which leaves one more "c" at the
// end.
TEST(StringTest, TakesItself) {
  for (const auto& text : AllKinds()) {
    text->FromCString("abc");
    text->FromString(*text);
    EXPECT_TRUE(text->AppendString(*text));
    EXPECT_TRUE(text->Insert(*text, 2));
    EXPECT_EQ(Mac(*text), "aabcabcbcabc");
    EXPECT_TRUE(text->Replace(*text, 1, 11));
    EXPECT_EQ(Mac(*text), "aabcabcbcabcc");
    text->ReplaceAll(*text, *text);
    EXPECT_EQ(Mac(*text), "aabcabcbcabcc");
  }
}

TEST(StringTest, Finds) {
  for (const auto& text : AllKinds()) {
    text->FromCString("abcabC");
    EXPECT_EQ(text->Find(VText("BC"), 3), 5);
    // With case respected nothing matches from position 3 on, as the text ends in "bC". An empty
    // pattern is found right where the search starts.
    EXPECT_EQ(text->Find(VText("bc"), 3, true), 0);
    EXPECT_EQ(text->Find(VText(""), 3), 3);
    EXPECT_EQ(text->Find(VText("abcabCd")), 0);
    // The last argument turns the search round: from 6 back to the "b" at 5. A backward start
    // behind the end, 7 here, finds nothing.
    EXPECT_EQ(text->FindUniChar('b', 6, true), 5);
    EXPECT_EQ(text->FindUniChar('b', 3), 5);
    EXPECT_EQ(text->FindUniChar('b', 7, true), 0);
    EXPECT_TRUE(text->BeginsWith(VText("AB")));
    EXPECT_TRUE(text->EndsWith(VText("bc")));
    EXPECT_FALSE(text->EndsWith(VText("0123456789")));
  }
}

TEST(StringTest, ChangesCaseAndClones) {
  for (const auto& text : AllKinds()) {
    text->FromCString("caf\x8E");
    // The clone has characters of its own, so it still holds the text after the original was
    // changed and emptied. The case changes keep the accent: 8E and 83 are the small and the
    // capital e acute in Mac bytes.
    const std::unique_ptr<VValue> copy = text->Clone();
    text->ToUpper();
    EXPECT_EQ(Mac(*text), "CAF\x83");
    text->ToLower();
    EXPECT_EQ(Mac(*text), "caf\x8E");
    text->Empty();
    EXPECT_EQ(Mac(static_cast<const VString&>(*copy)), "caf\x8E");
  }
}

TEST(StringTest, FixedStringsAreCutAtTheirCapacity) {
  VStr<8> text("abcde");
  // Appending to a string of limited capacity takes what fits, three of ten characters here, and
  // still reports success. SetLength refuses a length above the capacity instead of cutting it.
  EXPECT_TRUE(text.AppendCString("0123456789"));
  EXPECT_EQ(Mac(text), "abcde012");
  EXPECT_FALSE(text.SetLength(9));
  EXPECT_TRUE(text.SetLength(8));
  // On a full string AppendUniChar reports true and InsertUniChar false, yet both leave the text
  // as it was.
  EXPECT_TRUE(text.AppendUniChar('x'));
  EXPECT_FALSE(text.InsertUniChar('x', 1));
  EXPECT_EQ(Mac(text), "abcde012");

  VStr<4> small("ab");
  // Insert lets the tail fall off: "a" + "xyz" + "b" would be five characters, so the "b" is lost.
  // Replace refuses in the same situation and changes nothing.
  EXPECT_TRUE(small.Insert(VText("xyz"), 2));
  EXPECT_EQ(Mac(small), "axyz");
  small = VText("abcd");
  EXPECT_FALSE(small.Replace(VText("XYZ"), 2, 2));
  EXPECT_EQ(Mac(small), "abcd");
  VMacStr<4> bytes("abcdef");
  EXPECT_EQ(PView(ConstStr255Param(bytes)), "abcd");
}

// Text and pattern are longer than the 255 characters a Pascal string can hold. Each run of 300 is
// one match, so the "y" between them stays.
TEST(StringTest, LongTextsAreFoundAndReplaced) {
  const std::string longText(300, 'x');
  VText text(longText + "y" + longText);
  EXPECT_EQ(text.Find(VText("y" + longText)), 301);
  text.ReplaceAll(VText(longText), VText("ab"));
  EXPECT_EQ(Mac(text), "abyab");
}

TEST(StringTest, WithoutMemoryNothingChanges) {
  VText text("abc");
  // This text has to exist before the limit is set, as it needs memory itself. The limit is lifted
  // again before Mac() builds its result.
  const VText more(std::string(1000, 'x'));
  TestMemoryLimit(0);
  EXPECT_FALSE(text.AppendString(more));
  EXPECT_FALSE(text.Replace(more, 2, 1));
  EXPECT_FALSE(text.Insert(more, 2));
  TestMemoryLimit(-1);
  EXPECT_EQ(Mac(text), "abc");
}

// The clone of a VStrInMem works on the same buffer, so a change made through the clone shows in
// the original. The buffer must therefore outlive both.
TEST(StringTest, AViewClonesAsAView) {
  UniChar buffer[6];
  VStrInMem text(buffer, 4, true);
  text.FromCString("abcdef");
  const std::unique_ptr<VValue> clone = text.Clone();
  static_cast<VString&>(*clone).SetCharAt(1, 'x');
  EXPECT_EQ(Mac(text), "xbcd");
}

TEST(StringTest, Compares) {
  const VText abc("abc"), upper("ABC");
  EXPECT_EQ(abc.Compare(upper), 0);
  EXPECT_NE(abc.Compare(upper, true), 0);
  // Equal across two character sets, with case and accent ignored.
  EXPECT_EQ(VMacStr<8>("caf\x8E").Compare(VAnsiStr<8>("CAFE", kAnsiCharSet)), 0);
  const VText pattern("ab@");
  EXPECT_EQ(VText("abcdef").Compare(pattern), 0);
  EXPECT_NE(VText("abcdef").CompareNoWildcard(pattern), 0);
  // Asked again, because CompareNoWildcard must not switch off the wildcard for later calls.
  EXPECT_EQ(VText("abcdef").Compare(pattern), 0);

  VText null, empty;
  null.SetNull(true);
  // Null comes before empty, though neither has characters; two nulls are equal.
  EXPECT_EQ(null.Compare(empty), -1);
  EXPECT_EQ(empty.Compare(null), 1);
  EXPECT_EQ(null.Compare(null), 0);

  EXPECT_TRUE(abc.EqualsCString("ABC"));
  EXPECT_EQ(abc.CompareWithUniCString(u"abd"), -1);
  EXPECT_EQ(abc.CompareCStringByLength("z"), -1);
  // Case counts in this comparison: without it "abc" would come before "ABD".
  EXPECT_EQ(abc.CompareCStringByLength("ABD"), 1);
  EXPECT_TRUE(VText("aab").ContainsCString("AB"));
  EXPECT_TRUE(empty.ContainsCString(""));
  EXPECT_EQ(VText("banana").CountChar('a'), 3);
}

// The search goes on behind each replacement and never looks into it; otherwise "aaaa" would
// shrink to "a", and replacing "b" by "bb" would not end. A count of -1 sets no limit, 0 replaces
// nothing, and an empty pattern matches nowhere.
TEST(StringTest, ReplacesAll) {
  const struct {
    const char *text, *pattern, *replacement;
    int32_t maxCount;
    const char* result;
  } cases[] = {{"aaaa", "aa", "a", -1, "aa"},
               {"aaaa", "aa", "a", 1, "aaa"},
               {"aaaa", "aa", "a", 0, "aaaa"},
               {"abab", "b", "bb", -1, "abbabb"},
               {"abab", "", "x", -1, "abab"}};
  for (const auto& c : cases) {
    VMacStr<31> text(c.text);
    text.ReplaceAll(VText(c.pattern), VText(c.replacement), 1, c.maxCount);
    EXPECT_EQ(Mac(text), c.result);
  }
  VText path(":abc");
  EXPECT_TRUE(path.RemovePrefixChar(':'));
  EXPECT_FALSE(path.RemovePrefixChar(':'));
  EXPECT_EQ(Mac(path), "abc");
}

TEST(StringTest, ArgumentsReplaceTheirPlaces) {
  VText text("Error %d in %S, %s 50%% %");
  // Arguments are taken in order, and inserted text is not searched again, so the "%d" in "Main%d"
  // stays. A doubled or lone percent sign is left as it is.
  text.SubstituteArgs({12, VStr<31>("Main%d"), "x"});
  EXPECT_EQ(Mac(text), "Error 12 in Main%d, x 50%% %");
  text = VText("%d %d %x %s");
  // "text" doesn't fit the first %d, which stays unfilled but uses the argument up, so the second
  // %d gets 1.
  text.SubstituteArgs({"text", 1, 2});
  EXPECT_EQ(Mac(text), "%d 1 %x %s");
}

TEST(StringTest, FolderPathsEndWithAColon) {
  VTextPath path;
  path.FromCString("Disk:Folder");
  // The result tells whether the colon was there before the call. The second call adds it but
  // still returns false; the third finds it and adds no other.
  EXPECT_FALSE(path.EnsureFolderSeparator(false));
  EXPECT_FALSE(path.EnsureFolderSeparator(true));
  EXPECT_TRUE(path.EnsureFolderSeparator(true));
  EXPECT_EQ(Mac(path), "Disk:Folder:");
}

TEST(StringTest, CrossesToStringsOfThePlatform) {
  // An "e" followed by a combining accent must arrive as the single character U+00E9.
  const CFOwned<CFString> decomposed = CFStringCreateWithCharacters(u"e\u0301", 2);
  const std::u16string longText(600, u'x');
  const CFOwned<CFString> longString = CFStringCreateWithCharacters(longText.data(), 600);
  for (const bool hidden : {false, true}) {
    TestHideCharacters(hidden);
    VText text;
    text.FromCFString(decomposed.get());
    EXPECT_EQ(text.GetView(), u"\u00E9");
    text.FromCFString(longString.get());
    EXPECT_EQ(text.GetView(), longText);
  }
  EXPECT_EQ(VMacStr<8>("\x8E").CreateCFString()->text, u"\u00E9");
  EXPECT_EQ(VText().CreateMutableCFString()->text, u"");
}

// The terminator is as wide as a character: one zero byte in Mac bytes, two in UniChars. Expected
// bytes that contain zeros are given with their length, since a plain literal would end at the
// first one.
TEST(StringTest, CrossesToHandles) {
  const struct {
    CharSet charSet;
    bool terminate;
    std::string bytes;
  } cases[] = {{kMacCharSet, true,
                std::string("\x8E"
                            "b\0",
                            3)},
               {kAnsiCharSet, false,
                "\xE9"
                "b"},
               {kUtf8CharSet, false,
                "\xC3\xA9"
                "b"},
               {kUniCharSet, true, std::string("\xE9\0b\0\0\0", 6)},
               {kOwnCharSet, false, std::string("\xE9\0b\0", 4)}};
  // The literal is split because "b" is a hex digit and would otherwise become part of the escape
  // before it.
  const VText text(
      "\x8E"
      "b");
  for (const auto& c : cases) {
    const OwnedHandle handle = text.ToNewHandle(c.charSet, c.terminate);
    EXPECT_EQ(std::string(*handle, GetHandleSize(handle.get())), c.bytes) << c.charSet;
  }
}

// A source with a single name and a single text. Its strings spell out which list and item were
// asked for, so list 7, item 2 gives "702". The handle stays the property of fText, which is why
// releasing does nothing.
class TestResources final : public ResourceSource {
 public:
  int16_t GetIDByName(ResType, const VString& name) override {
    return name.EqualsCString("known") ? 7 : -1;
  }
  Handle GetResource(ResType type, int16_t id, bool*) override {
    return type == "TEXT"_4 && id == 7 ? fText.get() : nullptr;
  }
  void ReleaseResource(Handle) override {}
  void GetString(VString& text, int16_t listId, int16_t item) override {
    text.FromLong(listId * 100 + item);
  }
  void AppendStringList(int16_t, VArrayString&) override {}

 private:
  OwnedHandle fText{NewHandleOf("caf\x8E", 4)};
};

TEST(StringTest, CrossesToResources) {
  TestResources file;
  const VStr<31> known("known"), unknown("unknown");
  VText text("old");
  text.FromResource(file, 1, 2, &known);
  EXPECT_EQ(Mac(text), "702");
  // The name takes the place of the list number. If it isn't found the text becomes empty; list 1,
  // which would give "102", is not used instead.
  text.FromResource(file, 1, 2, &unknown);
  EXPECT_EQ(Mac(text), "");
  text.FromResourceText(file, 7);
  EXPECT_EQ(text.GetView(), u"caf\u00E9");
  text.SetNull(true);
  // A missing resource also ends the null state.
  text.FromResourceText(file, 8);
  EXPECT_TRUE(text.IsEmpty());
  EXPECT_FALSE(text.IsNull());
}

class StringNumbers : public testing::Test {
 protected:
  void SetUp() override {
    TestClock("2026-03-05 12:00:00");
    gSettings.century = 0;
    gSettings.decimalSeparator = ',';
    gSettings.dateOrder = kDayMonthYear;
  }
};

// Spaces between digits are skipped, and values out of range stop at the nearest limit. The
// fraction is dropped before the exponent is applied, so "1,5e2" is 1 * 100 and not 150.
TEST_F(StringNumbers, WholeNumbers) {
  const struct {
    const char* text;
    int32_t value;
  } cases[] = {{"12,75", 12},
               {"-3e2", -300},
               {"1e10", INT32_MAX},
               {"abc", 0},
               {"1 234", 1234},
               {"5-", 5},
               {"-2147483648", INT32_MIN},
               {"1500e-2", 15},
               {"1,5e2", 100},
               {"1e99999999999", INT32_MAX}};
  for (const auto& c : cases) EXPECT_EQ(VText(c.text).GetLong(), c.value) << c.text;
  EXPECT_EQ(VText("12345678901").GetLong64(), 12345678901);
  EXPECT_EQ(VText("-12,5").GetLong64(), -12);
  // Only the low 16 bits remain: 65537 is 65536 + 1.
  EXPECT_EQ(VText("65537").GetWord(), 1);
}

TEST_F(StringNumbers, Reals) {
  const struct {
    const char* text;
    double value;
  } cases[] = {{"-1,5", -1.5}, {"2,5E1", 25},  {"1e100", 1e100}, {"1 000,25 EUR", 1000.25},
               {"1,2,3", 1.2}, {"1e-2", 0.01}, {"", 0},          {"0,1", 0.1}};
  // The comparison is exact, so "0,1" must give the very double that the literal 0.1 does. Reading
  // stops at what can't continue the number, such as a second comma or a unit.
  for (const auto& c : cases) EXPECT_EQ(VMacText(c.text).GetReal(), c.value) << c.text;
  EXPECT_TRUE(std::isinf(VText("1e99999999999").GetReal()));
}

// A time needs a colon or AM/PM, with digits on both sides of a colon. Hours may exceed 24 (100 *
// 3600 + 5 = 360005), but 61 minutes are refused. 12 PM stays 12 and 12 AM becomes 0.
TEST_F(StringNumbers, Times) {
  const struct {
    const char* text;
    int32_t seconds;
  } cases[] = {{"10:30", 37800}, {"10:30 PM", 81000},   {"10:61", kNoTime},   {"10h30", kNoTime},
               {"-1:00", -3600}, {"12:30 PM", 45000},   {"12:30 am", 1800},   {"10", kNoTime},
               {"10 AM", 36000}, {"100:00:05", 360005}, {"1:2:3:4", kNoTime}, {"", kNoTime},
               {"PM", kNoTime},  {":30", kNoTime},      {"10:", kNoTime}};
  for (const auto& c : cases) EXPECT_EQ(VText(c.text).GetTime(), c.seconds) << c.text;
}

// A day that doesn't exist, a zero or negative part, or anything behind the year gives a record of
// zeros.
TEST_F(StringNumbers, Dates) {
  const struct {
    const char* text;
    DateRecord date;
  } cases[] = {{"25/12/03", {25, 12, 2003}}, {"25/12/46", {25, 12, 2046}},
               {"31/02", {0, 0, 0}},         {"0/1/2000", {0, 0, 0}},
               {"1/-1/2000", {0, 0, 0}},     {"1/1/2000x", {0, 0, 0}}};
  for (const auto& c : cases) EXPECT_EQ(VText(c.text).GetDate(), c.date) << c.text;
  gSettings.century = 19;
  gSettings.centuryPivot = 2;
  EXPECT_EQ(VText("25/12/03").GetDate(), (DateRecord{25, 12, 1903}));
}

// Fixed hex layouts pad with zeros or keep the low digits, so 0x12345 in two digits is "45". The
// value counts as 32 bits without sign: -1 in 16 digits starts with eight zeros.
TEST_F(StringNumbers, Layouts) {
  const struct {
    int32_t value;
    NumberLayout layout;
    const char* text;
  } cases[] = {{-42, kDecimalLayout, "-42"},
               {INT32_MIN, kDecimalLayout, "-2147483648"},
               {255, kHex2Layout, "FF"},
               {255, kHex4Layout, "00FF"},
               {255, kHexLayout, "FF"},
               {0, kHexLayout, "0"},
               {0x12345, kHex2Layout, "45"},
               {-1, kHex8Layout, "FFFFFFFF"},
               {-1, kHex16Layout, "00000000FFFFFFFF"},
               {0x54455854, kFourCharLayout, "TEXT"},
               {5, kRealLayout, "5"}};
  for (const auto& c : cases) {
    VText text;
    text.AppendLong(c.value, c.layout);
    EXPECT_EQ(Mac(text), c.text);
  }
  VText text;
  text.AppendULong(4294967295);
  EXPECT_EQ(Mac(text), "4294967295");
  text.FromReal(-0.25);
  EXPECT_EQ(Mac(text), "-0,25");
  EXPECT_EQ(VText("TEXT").ToOSType(), "TEXT"_4);
  // Short texts are filled up with zero bytes at the right end.
  EXPECT_EQ(VText("AB").ToOSType(), 0x41420000u);
}

TEST_F(StringNumbers, ValuesAsText) {
  OpenTestResources();
  VText text;
  text.FromBoolean(true);
  EXPECT_EQ(Mac(text), "True");
  EXPECT_TRUE(text.GetBoolean());
  EXPECT_TRUE(VText("1").GetBoolean());
  EXPECT_FALSE(VText("yes").GetBoolean());
  text.FromTime(3661);
  EXPECT_EQ(Mac(text), "01:01:01");
  text.FromDate({5, 3, 2004});
  EXPECT_EQ(Mac(text), "05/03/04");
  text.FromLong64(INT64_MIN);
  EXPECT_EQ(Mac(text), "-9223372036854775808");
  text.FromLong(1234);
  text.ApplyNumberFormat(VText("### ##0"));
  EXPECT_EQ(Mac(text), "1 234");
  text.ApplyNumberFormat(VText(""));
  // The places are filled from the right, and the space counts as a character: "34" goes behind
  // the hyphen, "1 2" before it, and the unused places vanish.
  text.ApplyTextFormat(VText("#####-##"));
  EXPECT_EQ(Mac(text), "1 2-34");
}

}  // namespace
}  // namespace zv
