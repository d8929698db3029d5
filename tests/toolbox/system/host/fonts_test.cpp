/*
 * Checks the font list that VSystem::LoadFonts builds and the way between font names and numbers.
 * The list has to be loaded before names are read.
 */
#include "toolbox/system/host/fonts.h"

#include <gtest/gtest.h>

#include "platform/draw/fonts.h"

namespace zv {
namespace {

TEST(FontsTest, AreListedByName) {
  VSystem::LoadFonts();
  VSystem::LoadFonts();  // takes the place of the old list
  const VArrayString& names = VSystem::GetFontNames();
  ASSERT_GT(names.GetCount(), 3);
  EXPECT_EQ(VSystem::GetFontDisplayNames().GetCount(), names.GetCount());
  for (int32_t i = 1; i <= names.GetCount(); ++i) {
    const VString& name = *names.GetAt(i);
    // Names that begin with "%" or "." are kept out of the list.
    EXPECT_NE(name.GetCharAt(1), u'%');
    EXPECT_NE(name.GetCharAt(1), u'.');
    if (i > 1) {
      // Strictly ascending, which also rules out duplicates.
      EXPECT_LT(names.GetAt(i - 1)->CompareNoWildcard(name), 0);
    }
    EXPECT_FALSE(VSystem::GetFontDisplayNames().GetAt(i)->IsEmpty());
    VStr<255> found;
    VSystem::GetFontName(VSystem::GetFontNumber(name), found);
    EXPECT_TRUE(found.Equals(name));
  }
}

TEST(FontsTest, HaveNumbersThatStandForTheProgramsOwn) {
  VSystem::LoadFonts();
  VStr<255> system, application;
  VSystem::GetFontName(kSystemFont, system);
  VSystem::GetFontName(kApplicationFont, application);
  // The names behind these two constants lead back to the numbers that GetSysFont and GetAppFont
  // give.
  EXPECT_EQ(VSystem::GetFontNumber(system), GetSysFont());
  EXPECT_EQ(VSystem::GetFontNumber(application), GetAppFont());
  EXPECT_EQ(VSystem::GetFontNumber(VStr<31>("No such font")), 0);
  // Not listed, but still found when asked for by name.
  EXPECT_EQ(VSystem::GetFontNumber(VStr<31>("%Menu")), FMGetFontFamilyFromName("%Menu"_p));
}

}  // namespace
}  // namespace zv
