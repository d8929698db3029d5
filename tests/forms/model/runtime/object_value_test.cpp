/*
 * Checks how form objects read and write the variables behind them, how values become text for
 * display and for entry, and how a value cache drops old rows. The object tests build a form in
 * memory, call Load, and then work on a variable from both sides: Run changes it by code, the
 * object's setters change it from the form. The text tests need no form, only the converter from
 * GetIntlMgr, and compare exact characters or lengths.
 */
#include "forms/model/runtime/value_text.h"

#include "tests/forms/model/runtime/test_context.h"
#include "tests/toolbox/system/intl/intl_fixture.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/typed_values.h"

namespace zv {
namespace {

TEST_F(FormTest, ReadsAndWritesTheVariablesOfObjects) {
  AddVariable("n");
  AddVariable("all").isInterprocess = true;
  ASSERT_TRUE(Load());
  VFormObject& object = Object("n");
  EXPECT_EQ(object.GetValueType(), kZvUndefined);
  EXPECT_FALSE(object.IsDisabled());
  Run("n:=2.5");
  EXPECT_EQ(object.GetLongValue(), 2);
  EXPECT_EQ(object.GetRealValue(), 2.5);
  // Asking with true also makes the object remember the value it found, so the second call in a
  // row returns false.
  EXPECT_TRUE(object.HasValueChanged(true));
  EXPECT_FALSE(object.HasValueChanged(true));
  object.SetLongValue(7);
  EXPECT_EQ(Number("n"), 7);
  EXPECT_FALSE(object.HasValueChanged(true)) << "its own change";
  Run("n:=8");
  // This overwrites an 8 that the object never read. Writing must not mark that foreign change as
  // seen, or the form would miss it.
  object.SetLongValue(9);
  EXPECT_TRUE(object.HasValueChanged(true)) << "it has not seen the 8";

  object.SetDisabled(true);
  EXPECT_TRUE(object.IsDisabled());
  EXPECT_EQ(Number("n"), 9);
  Object("all").SetBoolValue(true);
  // The object writes the interprocess variable, so the plain variable of the same name stays 0.
  EXPECT_EQ(Number("all"), 0);
  EXPECT_TRUE(Object("all").GetBoolValue());
  ReleaseInterprocessVariables();
}

TEST_F(FormTest, MatchesReferences) {
  AddVariable("bOK1");
  AddVariable("count");
  Add<ShapeRecord>(1, "box", {}, kRectangleObject);
  ASSERT_TRUE(Load());
  const auto name = [](PView text) { return VFormObjectRef::OfName(text); };
  // A trailing @ matches any rest, and case is ignored: BOK@ finds bOK1.
  EXPECT_TRUE(Object("bOK1").MatchesReference(name("BOK@").get()));
  EXPECT_FALSE(Object("count").MatchesReference(name("bOK@").get()));
  EXPECT_FALSE(Object("box").MatchesReference(name("").get()));
  EXPECT_FALSE(Object("box").MatchesReference(nullptr));
}

using ValueTextTest = IntlTest;

TEST_F(ValueTextTest, ShowsValuesAsFormatsSay) {
  const Counted<VIntlMgr> converter = GetIntlMgr();
  TypedValue real{.type = kZvReal}, date{.type = kZvDate}, time{.type = kZvTime};
  real.real = 1234.5;
  date.date = {5, 3, 2004};
  time.time = 3600;
  TypedValue yes{.type = kZvBoolean}, no{.type = kZvBoolean}, none{.type = kZvPicture};
  yes.boolean = 1;
  const OwnedValue text = [] {
    OwnedValue value;
    SetValueFromPString("5551234", value);
    return value;
  }();
  const struct {
    const TypedValue& value;
    const char *format, *expected;
    int16_t justification;
  } cases[] = {
      {real, "###,##0.00", "1,234.50", kJustRight},  {real, "", "1234.5", kJustRight},
      {date, "\7", "03/05/2004", kJustOfSystem},     {time, "\2", "01:00", kJustOfSystem},
      {yes, "paid;open", "paid", kJustOfSystem},     {no, "paid;open", "open", kJustOfSystem},
      {text, "###-####", "555-1234", kJustOfSystem}, {text, "", "5551234", kJustOfSystem},
  };
  for (const auto& c : cases) {
    VStr<255> shown;
    // It has no start value, so the call must set it in every case, also where the result is
    // kJustOfSystem.
    int16_t justification;
    EXPECT_TRUE(WriteFormattedValue(c.value, c.format, *converter, shown, &justification));
    EXPECT_TRUE(shown.EqualsCString(c.expected)) << c.expected;
    EXPECT_EQ(justification, c.justification) << c.expected;
  }
  VStr<255> shown;
  // A picture has no text form, so the call reports false.
  EXPECT_FALSE(WriteFormattedValue(none, "", *converter, shown));
}

TEST_F(ValueTextTest, GivesDatesTheYearsThatTheFilterHasRoomFor) {
  const Counted<VIntlMgr> converter = GetIntlMgr();
  TypedValue date{.type = kZvDate};
  date.date = {5, 3, 2004};
  const auto entered = [&](PView filter, PView format) {
    VStr<255> text;
    EXPECT_TRUE(WriteValueAsEntryText(date, filter, format, *converter, text));
    return text.GetLength();
  };
  // A filter with four places for the year gives 10 characters, and one with two places gives 8
  // even though the format \7 alone would give 10. Without a filter the format decides.
  EXPECT_EQ(entered("&9##/##/####", ""), 10);
  EXPECT_EQ(entered("&9##/##/##", "\7"), 8);
  EXPECT_EQ(entered("", "\7"), 10);
  EXPECT_EQ(entered("", ""), 8);
  date.date.year = 1925;  // is written in full, where it isn't to fill six places
  EXPECT_EQ(entered("&9##/##/##", ""), 8);
  EXPECT_EQ(entered("", ""), 10);
  date.date = {};
  EXPECT_EQ(entered("", ""), 0) << "the user would type between its zeros";
}

TEST_F(ValueTextTest, ShowsAllDigitsOfLargeNumbers) {
  const Counted<VIntlMgr> converter = GetIntlMgr();
  TypedValue large{.type = kZvInteger64};
  // This is 2^53 + 1, the first whole number that a double can't hold. A detour through a real
  // would show a last digit of 2.
  large.integer64 = 9007199254740993;
  VStr<255> shown, entered;
  EXPECT_TRUE(WriteFormattedValue(large, "", *converter, shown));
  EXPECT_TRUE(WriteValueAsEntryText(large, "", "", *converter, entered));
  EXPECT_TRUE(shown.EqualsCString("9007199254740993"));
  EXPECT_TRUE(entered.EqualsCString("9007199254740993"));
}

TEST_F(ValueTextTest, RealsAreEditedWithAllTheirDigits) {
  const Counted<VIntlMgr> converter = GetIntlMgr();
  // With the separators swapped, writing and reading must both follow the settings to agree. The
  // settings are global, so the swap is undone at the end for the tests that follow.
  std::swap(gSettings.decimalSeparator, gSettings.thousandsSeparator);
  for (const double number : {123456789012345678.0, -1.2345678901234567e200, 1.23456789e-20, 0.3}) {
    VStr<255> entered;
    TypedValue value{.type = kZvReal};
    value.real = number;
    EXPECT_TRUE(WriteValueAsEntryText(value, "", "", *converter, entered));
    PStr<255> typed;
    entered.ToPString(typed);
    EXPECT_EQ(ReadTypedNumber(typed), number) << typed.View();
  }
  std::swap(gSettings.decimalSeparator, gSettings.thousandsSeparator);
}

TEST(ValueCacheTest, KeepsTheRowsNearTheLastOnes) {
  VCVCache cache;
  TypedValue value{.type = kZvLongint};
  // The entry for kNoRow is stored first and is thus the oldest, yet it must outlast row 0, which
  // the later rows push out.
  for (int32_t row = kNoRow; row < 1000; ++row) {
    value.longint = row;
    cache.Store(row, value, false);
  }
  EXPECT_EQ(cache.Fetch(0), nullptr);
  ASSERT_NE(cache.Fetch(kNoRow), nullptr);
  EXPECT_EQ(cache.Fetch(990)->value.longint, 990);
  cache.Store(500, value, true);
  EXPECT_TRUE(cache.Fetch(500)->isDisabled);
}

}  // namespace
}  // namespace zv
