// Arranging the boxes of tables.

#include "design/structure/table_layout.h"

#include <gtest/gtest.h>

#include "platform/ui/ui_test.h"

namespace zv {
namespace {

TableNode Node(int16_t width, int16_t height, std::vector<TableNode::Relation> relations = {}) {
  return {.width = width, .height = height, .fieldCount = 5, .relations = std::move(relations)};
}

class TableLayoutTest : public testing::Test {
 protected:
  void SetUp() override { UiTestStart(); }

  // Arranges without interruption: the callback says at every call to go on.
  static bool Arrange(std::vector<TableNode>& nodes) {
    return ArrangeTableNodes(nodes, [](size_t) { return true; });
  }
};

TEST_F(TableLayoutTest, MeasuresWhatLiesInsideABox) {
  constexpr Rect kBox{10, 10, 20, 30};  // top, left, bottom, right
  // Of the 40 from left to right, x 10 to 30 lies inside, which is 20; direction makes no
  // difference.
  EXPECT_EQ(SegmentOverlap(0, 15, 40, 15, kBox), 20);
  EXPECT_EQ(SegmentOverlap(40, 15, 0, 15, kBox), 20);
  // Here y runs from 0 to 12 and enters at 10, so 2 are inside.
  EXPECT_EQ(SegmentOverlap(15, 0, 15, 12, kBox), 2);
  EXPECT_EQ(SegmentOverlap(0, 21, 40, 21, kBox), 0);
  EXPECT_EQ(SegmentOverlap(0, 20, 40, 20, kBox), 20);  // the edge belongs to it
}

TEST_F(TableLayoutTest, KeepsBoxesApartAndRelatedOnesTogether) {
  // A chain of tables, and others that relate to nothing.
  std::vector<TableNode> nodes;
  // Tables 0 to 29 form the chain, each from 1 on relating to the one before; 30 to 59 stand
  // alone, and widths vary from 100 to 160.
  for (size_t i = 0; i < 60; ++i)
    nodes.push_back(Node(static_cast<int16_t>(100 + i % 7 * 10), 120,
                         i > 0 && i < 30 ? std::vector<TableNode::Relation>{{2, i - 1, 1}}
                                         : std::vector<TableNode::Relation>{}));
  nodes[40].relations.push_back({1, 40, 2});  // to itself
  ASSERT_TRUE(Arrange(nodes));
  for (size_t a = 0; a < nodes.size(); ++a) {
    EXPECT_GE(nodes[a].x, 0);
    EXPECT_GE(nodes[a].y, 0);
    for (size_t b = a + 1; b < nodes.size(); ++b) {
      // The comparisons are strict, so boxes that share an edge fail; a gap is needed on at least
      // one axis.
      const bool isApart =
          nodes[a].x + nodes[a].width < nodes[b].x || nodes[b].x + nodes[b].width < nodes[a].x ||
          nodes[a].y + nodes[a].height < nodes[b].y || nodes[b].y + nodes[b].height < nodes[a].y;
      EXPECT_TRUE(isApart) << a << " " << b;
    }
  }
  int64_t behindBoxes = 0;
  for (size_t node = 1; node < 30; ++node)
    behindBoxes += RelationLineCost(nodes, node, nodes[node].relations[0]).overlap;
  // The 29 lines of the chain together may run behind boxes for less than 400, about 14 a line.
  EXPECT_LT(behindBoxes, 400);
}

TEST_F(TableLayoutTest, BeginsAtTheCornerAndCanBeStopped) {
  std::vector<TableNode> one{Node(100, 100)};
  ASSERT_TRUE(Arrange(one));
  EXPECT_EQ(one[0].x, 0);
  EXPECT_EQ(one[0].y, 0);
  std::vector<TableNode> two{Node(100, 100), Node(100, 100)};
  // A callback that returns false ends the work, and the result says so.
  EXPECT_FALSE(ArrangeTableNodes(two, [](size_t) { return false; }));
}

}  // namespace
}  // namespace zv
