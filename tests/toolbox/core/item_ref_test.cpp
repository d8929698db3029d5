/*
 * A reference is moved through a tree of lists and compared with the path it should have reached.
 * Tree supplies a count and its own kind of reference, TreeRef, while the moving itself is left to
 * their base classes. A reference has a position in its list and, inside a sublist, a nested
 * reference; PathOf strings these together from the outside in.
 */
#include "toolbox/core/item_ref.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

class Tree;

class TreeRef final : public VItemRef {
 public:
  explicit TreeRef(Tree& tree) : fTree(tree) {}
  VValueMultiple& GetList() const override;
  std::unique_ptr<VItemRef> Clone() const override { return std::make_unique<TreeRef>(*this); }

 private:
  Tree& fTree;
};

class Tree final : public VValueMultiple {
 public:
  explicit Tree(int32_t count) : fCount(count) {}
  int32_t GetCount() const override { return fCount; }

 private:
  std::unique_ptr<VItemRef> CreateItemRef() override { return std::make_unique<TreeRef>(*this); }
  int32_t fCount;
};

VValueMultiple& TreeRef::GetList() const { return fTree; }

// "2/1": the first element of the list that element 2 carries.
std::string PathOf(const VItemRef& ref) {
  const std::string here = std::to_string(ref.GetPosition());
  return ref.GetNested() ? here + "/" + PathOf(*ref.GetNested()) : here;
}

// Elements 1 to 4; the second carries a list of two.
class ItemRefTest : public testing::Test {
 protected:
  Tree tree{4};
  void SetUp() override { tree.SetSubList(2, std::make_unique<Tree>(2)); }
};

TEST_F(ItemRefTest, VisitsTheTreeInBothDirections) {
  const std::string order[] = {"1", "2", "2/1", "2/2", "3", "4"};
  auto ref = tree.NewItemRef(1, kMoveTo);
  for (const std::string& path : order) {
    EXPECT_EQ(PathOf(*ref), path);
    EXPECT_FALSE(ref->IsOffEnd());
    // The last of these moves goes off the end but keeps position 4.
    ref->Move(0, kMoveNext);
  }
  EXPECT_EQ(PathOf(*ref), "4");
  EXPECT_TRUE(ref->IsOffEnd());
  // From off the end the first step back leads to 3, not to 4 again.
  for (int i = 4; i >= 0; --i) EXPECT_EQ(PathOf(ref->Move(0, kMovePrevious)), order[i]);
  EXPECT_TRUE(ref->Move(0, kMovePrevious).IsOffEnd());
  EXPECT_EQ(tree.GetTotalCount(), 6);
  // Flat numbers start at 1 and count nested elements too: number 3 is 2/1.
  for (int i = 0; i < 6; ++i) EXPECT_EQ(PathOf(*tree.NewItemRef(i + 1, kMoveToFlat)), order[i]);
  EXPECT_TRUE(tree.NewItemRef(7, kMoveToFlat)->IsOffEnd());
}

TEST_F(ItemRefTest, MovesWithinAndBetweenLevels) {
  auto ref = tree.NewItemRef(2, kMoveTo);
  EXPECT_TRUE(ref->HasNested());
  EXPECT_EQ(PathOf(ref->Move(0, kMoveInto)), "2/1");
  EXPECT_EQ(ref->GetDepth(), 2);
  EXPECT_EQ(PathOf(ref->Move(0, kMoveNextSibling)), "2/2");
  EXPECT_TRUE(ref->Move(0, kMoveNextSibling).IsOffEnd());
  // The clone moves alone; ref stays at 2/2 and from there goes up and on to 3.
  EXPECT_EQ(PathOf(ref->Clone()->Move(0, kMoveOut)), "2");
  EXPECT_EQ(PathOf(ref->Move(0, kMoveNextOrUp)), "3");
  EXPECT_TRUE(ref->Move(0, kMoveOut).IsOffEnd());
  EXPECT_TRUE(ref->Move(0, kMoveInto).IsOffEnd());
  // A position that is too high is held at the last element and marked as off the end.
  EXPECT_EQ(PathOf(ref->Move(9, kMoveTo)), "4");
  EXPECT_TRUE(ref->IsOffEnd());

  Tree empty(0);
  EXPECT_EQ(PathOf(*empty.NewItemRef(1, kMoveTo)), "0");
}

}  // namespace
}  // namespace zv
