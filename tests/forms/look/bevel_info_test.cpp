/*
 * Checks how the settings of a bevel button are read from parts divided by semicolons, and how
 * they decide which part of the button a point hits and where its picture goes. Two tests
 * overwrite rectangles or the menu after reading, so that HitPart and Place can be tried on plain
 * numbers. The last test merges two such strings.
 */
#include "forms/look/bevel_info.h"

#include <gtest/gtest.h>

#include "forms/look/look_context.h"

namespace zv {
namespace {

TEST(BevelInfoTest, ReadsTheTitleOfTheButton) {
  const VI_BevelInfoBlock info("Go;:12;;3;1;1;7;;4;2;2");
  EXPECT_TRUE(info.isComplete);
  EXPECT_EQ(info.title, "Go");
  EXPECT_EQ(info.picture, ":12");
  EXPECT_EQ(info.titlePosition, 3);
  EXPECT_TRUE(info.showsTitle && info.showsPicture && !info.underlinesPressed);
  EXPECT_EQ(info.kind, kToolBevel);
  EXPECT_EQ(info.menu, kMenuOnArrow);
  // Ten parts are too few; the string above has eleven and is complete.
  EXPECT_FALSE(VI_BevelInfoBlock("Go;;;3;1;1;7;10;10;0").isComplete);
  EXPECT_EQ(VI_BevelInfoBlock("").kind, kPlainBevel);
  EXPECT_EQ(VI_BevelInfoBlock("Go").marginH, 10);
  EXPECT_TRUE(VI_BevelInfoBlock(";;;;1;0;7;0;0;0;0;1").underlinesPressed);
  EXPECT_FALSE(VI_BevelInfoBlock(";;;;1;0;2000;0;0;0;0").IsUsable());
}

TEST(BevelInfoTest, KnowsThePartThatIsPressed) {
  VI_BevelInfoBlock info(";;;;1;0;7;0;0;0;2");
  info.bounds = {0, 0, 20, 89};
  info.arrow = {0, 89, 20, 100};
  // A Point is v, h. At 88 the point is on the button but left of the arrow, and 89 is the arrow's
  // first column.
  EXPECT_EQ(info.HitPart({5, 88}), 0);
  EXPECT_EQ(info.HitPart({5, 89}), 2);
  info.arrow.left = 91;  // so narrow that it takes what is near
  EXPECT_EQ(info.HitPart({5, 89}), 2);
  info.menu = kMenuOnAll;
  EXPECT_EQ(info.HitPart({5, 5}), 2);
  info.menu = kNoBevelMenu;
  EXPECT_EQ(info.HitPart({5, 5}), 1);
  // Without a menu the arrow counts for nothing, and 95 is past the button's right edge at 89.
  EXPECT_EQ(info.HitPart({5, 95}), 0);
}

TEST(BevelInfoTest, PlacesThePictureBesideNothing) {
  VI_BevelInfoBlock info(";;;;0;1;2;0;0;0;0");
  info.content = {0, 0, 40, 60};
  NamedPicture picture;
  picture.picture = reinterpret_cast<PicHandle>(&info);  // it is only measured
  picture.width = 20;
  picture.height = 80;  // four frames
  info.Place(VIObj(), picture);
  // One frame is 80 / 4 = 20 high, so the centred picture starts at (40 - 20) / 2 = 10 and (60 -
  // 20) / 2 = 20.
  EXPECT_EQ(info.pictureRect, (Rect{10, 20, 30, 40}));
  info.titlePosition = 1;
  info.Place(VIObj(), picture);
  EXPECT_EQ(info.pictureRect, (Rect{10, 20, 30, 40})) << "there is no title to stand beside";
}

TEST(BevelInfoTest, MergesPartByPart) {
  // An empty part of the second string keeps that of the first, but a second string that is wholly
  // empty empties the result.
  EXPECT_EQ(ParamStringMerger("x;y;z;w", "p;;q"), "p;y;q;w");
  EXPECT_EQ(ParamStringMerger("x", "p;;q"), "p;;q");
  EXPECT_EQ(ParamStringMerger("x;y", ""), "");
}

}  // namespace
}  // namespace zv
