/*
 * Checks the lookup between font names and family numbers in both directions, the walk over the
 * families and the fonts of the theme. NameOf turns a number into a name for most of the tests;
 * only the theme test needs a port, since one of its fonts is that of the current port.
 */
#include "platform/draw/fonts.h"

#include <map>
#include <string>

#include "platform/draw/draw_port.h"
#include "tests/platform/draw/text_fixture.h"

namespace zv {
namespace {

// The buffer isn't initialised, so GetFontName has to set the length byte even for an unknown
// family, where an empty name is expected.
std::string NameOf(FMFontFamily family) {
  Str255 name;
  GetFontName(family, name);
  return std::string(ViewOf(name));
}

TEST(Fonts, NumbersStoredInDocumentsKeepTheirMeaning) {
  const std::pair<ConstStr255Param, FMFontFamily> families[] = {
      {"New York"_p, 2}, {"Geneva"_p, 3},           {"Monaco"_p, 4},
      {"Times"_p, 20},   {"Helvetica"_p, 21},       {"Courier"_p, 22},
      {"Symbol"_p, 23},  {"Lucida Grande"_p, 1024}, {"DejaVu Sans"_p, 8670},
  };
  for (const auto& [name, number] : families) {
    // Starts at -1 so that a call that stores nothing can't pass.
    FMFontFamily found = -1;
    GetFNum(name, &found);
    EXPECT_EQ(found, number) << ViewOf(name);
    EXPECT_EQ(FMGetFontFamilyFromName(name), number);
    EXPECT_EQ(NameOf(number), ViewOf(name));
  }
  FMFontFamily found = -1;
  GetFNum("hELVETICA"_p, &found);
  EXPECT_EQ(found, 21);
}

TEST(Fonts, UnknownFamiliesAnswerNothing) {
  FMFontFamily found = -1;
  GetFNum("No Such Font"_p, &found);
  // The two lookups report failure differently: GetFNum stores 0, which is also the number of the
  // system font, while FMGetFontFamilyFromName returns -1.
  EXPECT_EQ(found, 0);
  EXPECT_EQ(FMGetFontFamilyFromName("No Such Font"_p), -1);
  EXPECT_EQ(NameOf(1999), "");
  EXPECT_FALSE(RealFont(1999, 12));
  EXPECT_TRUE(RealFont(21, 7));
}

TEST(Fonts, ZeroAndOneStandForSystemAndApplicationFont) {
  EXPECT_EQ(NameOf(0), "Lucida Grande");
  EXPECT_EQ(NameOf(1), NameOf(GetAppFont()));
}

TEST(Fonts, TheWalkMeetsEveryFamilyOnce) {
  std::map<std::string, FMFontFamily> seen;
  FMFontFamilyIterator walk;
  ASSERT_EQ(FMCreateFontFamilyIterator(&walk), 0);
  for (FMFontFamily family; FMGetNextFontFamily(&walk, &family) == 0;) {
    // The key is the name, so two numbers with the same name fail as well.
    EXPECT_TRUE(seen.emplace(NameOf(family), family).second);
    EXPECT_NE(family, 102);  // means hidden characters
    EXPECT_NE(family, 200);  // means the port's own font
  }
  EXPECT_TRUE(seen.contains("%Menu"));
  EXPECT_TRUE(seen.contains("Liberation Sans"));
}

TEST_F(TextPortTest, ThemeFontsHaveTheirSizesAndFollowThePort) {
  Str255 name;
  int16_t size;
  uint8_t face;
  GetThemeFont(kThemeSmallSystemFont, 0, name, &size, &face);
  EXPECT_EQ(ViewOf(name), "Lucida Grande");
  EXPECT_EQ(size, 11);
  EXPECT_EQ(face, kFacePlain);

  TextFont(20);
  TextSize(17);
  TextFace(kFaceItalic);
  GetThemeFont(kThemeCurrentPortFont, 0, name, &size, &face);
  EXPECT_EQ(ViewOf(name), "Times");
  EXPECT_EQ(size, 17);
  EXPECT_EQ(face, kFaceItalic);
}

}  // namespace
}  // namespace zv
