/*
 * Checks the lines that divide a form into header, rows, breaks and footer: how far they move, how
 * they push others, and how lines are added or removed. They live as plain positions and counts in
 * a FormRecord; each test changes that record and compares the list made from it, written as
 * number:place from top to bottom.
 */
#include "design/formeditor/edit/marker_lines.h"

#include <gtest/gtest.h>

#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

class MarkerLinesTest : public testing::Test {
 protected:
  MarkerLinesTest() {
    OpenTestResources();
    entry.usage = 4;
    entry.headerEnd = 60;
    entry.detailEnd = 77;
    entry.breakEnd = 100;
    entry.footerEnd = 130;
    entry.breakCount = 1;
  }
  std::string Places() {
    std::string places;
    for (const MarkerLine& line : ListMarkerLines(entry))
      places += std::to_string(line.number) + ":" + std::to_string(line.place) + " ";
    return places;
  }

  FormRecord entry{};
};

TEST_F(MarkerLinesTest, MoveBetweenTheirNeighboursOrPushThem) {
  constexpr int kRows = 3;
  // Without pushing, a line stays between its neighbours: 500 ends at the break's 100, and -10 at
  // the header's 60.
  MoveMarker(entry, kRows, 87);
  EXPECT_EQ(Places(), "2:60 3:87 4:100 1:130 ");
  MoveMarker(entry, kRows, 500);
  EXPECT_EQ(Places(), "2:60 3:100 4:100 1:130 ");
  MoveMarker(entry, kRows, -10);
  EXPECT_EQ(Places(), "2:60 3:60 4:100 1:130 ");
  // Pushing moves the lines below by the same distance: from 60 to 110 is 50, so 100 becomes 150
  // and 130 becomes 180.
  MoveMarker(entry, kRows, 110, true);
  EXPECT_EQ(Places(), "2:60 3:110 4:150 1:180 ");
  // The last line can't pass 32767, the most an int16_t holds. It lies 70 below the moved one,
  // which therefore stops at 32697, and the distances stay as they were.
  MoveMarker(entry, kRows, 40000, true);
  EXPECT_EQ(Places(), "2:60 3:32697 4:32737 1:32767 ");
}

TEST_F(MarkerLinesTest, GroupsGetHeadsAndBreaks) {
  SetHeadLevels(entry, 2);
  SetBreaks(entry, 3);
  // New head levels start at the header's place and new breaks at the last break's, so they have
  // no height until they are moved.
  EXPECT_EQ(Places(), "2:60 14:60 15:60 3:77 4:100 5:100 6:100 1:130 ");
  MoveMarker(entry, 15, 70);
  MoveMarker(entry, 4, 80);
  SetBreaks(entry, 0);
  SetHeadLevels(entry, 99);
  // 99 levels are cut down to 10; the other four are the header, rows, one break and footer, and
  // that break stays even when the number of breaks is set to 0.
  EXPECT_EQ(ListMarkerLines(entry).size(), 10u + 4);
  SetHeadLevels(entry, 0);
  EXPECT_EQ(Places(), "2:60 3:77 4:80 1:130 ");
}

TEST_F(MarkerLinesTest, AreRemovedAndDuplicatedByHand) {
  constexpr int kFoot = 1, kHead = 2, kRows = 3, kBreak = 4, kLevel = 14;
  for (const int fixed : {kFoot, kHead, kRows, kBreak}) EXPECT_FALSE(RemoveMarker(entry, fixed));
  // 0 says that the line can't be duplicated, otherwise the result is the number of the new line.
  EXPECT_EQ(DuplicateMarker(entry, kRows), 0);
  EXPECT_EQ(DuplicateMarker(entry, kFoot), 0);
  EXPECT_EQ(DuplicateMarker(entry, kHead), kLevel);
  EXPECT_EQ(DuplicateMarker(entry, kBreak), kBreak + 1);
  MoveMarker(entry, kBreak + 1, 110);
  // The copy takes number 5 again, and the break that had it, at 110, becomes 6. Removing 5 below
  // moves that one back.
  EXPECT_EQ(DuplicateMarker(entry, kBreak), kBreak + 1);
  EXPECT_EQ(Places(), "2:60 14:60 3:77 4:100 5:100 6:110 1:130 ");
  EXPECT_EQ(ListMarkerLines(entry)[3].sign, "B2") << "they count down to the last one";
  EXPECT_TRUE(RemoveMarker(entry, kBreak + 1));
  EXPECT_TRUE(RemoveMarker(entry, kLevel));
  EXPECT_EQ(Places(), "2:60 3:77 4:100 5:110 1:130 ");
  // Ends only because duplicating gives 0 once the most breaks are reached.
  while (DuplicateMarker(entry, kBreak) != 0) {
  }
  EXPECT_EQ(entry.breakCount, kMostBreaks);
}

}  // namespace
}  // namespace zv
