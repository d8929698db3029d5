/*
 * Checks how an editor above a row of lists divides a window's area, in exact coordinates, down to
 * windows too low for both.
 */
#include "design/methodeditor/band_places.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

std::string TextOf(const Rect& rect) {
  return std::to_string(rect.top) + "," + std::to_string(rect.left) + "-" +
         std::to_string(rect.bottom) + "," + std::to_string(rect.right);
}

TEST(BandPlacesTest, LeaveRoomForTheText) {
  const float halves[] = {50, 50};
  // The lists want 180: from 360 to 540, of which 3 are margin, with 20 left below. Half of 400 is
  // 200, so the splitter between them spans 198 to 202.
  const BandPlaces places = PlaceBand(400, 560, 30, 180, halves);
  EXPECT_EQ(TextOf(places.editor), "30,0-334,400");
  EXPECT_EQ(TextOf(places.splitter), "335,0-339,400");
  ASSERT_EQ(places.lists.size(), 2u);
  EXPECT_EQ(TextOf(places.lists[0].title), "340,3-358,197");
  EXPECT_EQ(TextOf(places.lists[0].list), "360,3-537,197");
  EXPECT_EQ(TextOf(places.lists[0].splitter), "340,198-537,202");
  EXPECT_EQ(TextOf(places.lists[1].list), "360,203-537,397");
  EXPECT_EQ(places.height, 560);

  // The lists give way, and then the window grows.
  const BandPlaces low = PlaceBand(400, 300, 40, 250, halves);
  // The editor keeps 50, and the 250 shrinks to 164.
  EXPECT_EQ(TextOf(low.editor), "40,0-90,400");
  EXPECT_EQ(TextOf(low.lists[0].title), "96,3-114,197");
  EXPECT_EQ(TextOf(low.lists[0].list), "116,3-277,197");
  EXPECT_EQ(PlaceBand(400, 130, 40, 250, halves).height, 161);
}

}  // namespace
}  // namespace zv
