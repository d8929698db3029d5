/*
 * Checks the tree behind a list and the rows made from it. Items hang in the tree with their
 * children, and rows are the flat sequence of what is open. Most tests change the tree, then
 * compare the text from Rows, which first rebuilds the rows if they are out of date. Where a test
 * opens or closes items itself, it calls HListSetDirty, changes the items or rebuilds directly
 * before it reads the rows.
 */
#include "toolbox/views/lists/list_model.h"

#include <gtest/gtest.h>

#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

HListItem* Add(HList& list, std::string_view text, HListItem* parent = nullptr) {
  return HListAppendNewItem(list, {text}, parent);
}

// The rows with their levels, the selected one in brackets.
std::string Rows(HList& list) {
  // Row count and row items come from the built rows, so they must be up to date first. Rows count
  // from 1, and each level adds a dot: red under apple under fruit is "..red", or "[..red]" when
  // selected.
  HListRebuildIfNeeded(list);
  std::string rows;
  for (int32_t row = 1; row <= HListGetRowCount(list); ++row) {
    const HListItem* item = HListGetRowItem(&list, row);
    std::string text = std::string(HListGetItemLevel(item, list), '.') + item->text;
    if (HListIsItemSelected(*item, list)) text = "[" + text + "]";
    rows += text + " ";
  }
  return rows;
}

class ListModelTest : public testing::Test {
 protected:
  // Builds fruit with apple and pear, red inside apple, and tools beside fruit: five items on
  // three levels. All branches start closed, so just fruit and tools have rows.
  ListModelTest() {
    fruit = Add(list, "fruit");
    apple = Add(list, "apple", fruit);
    Add(list, "pear", fruit);
    red = Add(list, "red", apple);
    tools = Add(list, "tools");
  }
  HList list;
  HListItem *fruit, *apple, *red, *tools;
};

TEST_F(ListModelTest, ShowsWhatIsOpen) {
  EXPECT_EQ(Rows(list), "fruit tools ");
  EXPECT_EQ(HListCountItems(list), 5);
  // Red has no row yet. Selecting it opens fruit and apple above it, or the selection could not be
  // seen.
  EXPECT_TRUE(HListSelectItem(list, *red));
  EXPECT_EQ(Rows(list), "fruit .apple [..red] .pear tools ");
  EXPECT_EQ(HListGetParent(list, *red), apple);
  HListCollapseAll(*fruit, list);
  HListSetDirty(list);
  EXPECT_EQ(HListGetItemRow(red, &list), 3);  // until the rows are built anew
  Rows(list);
  EXPECT_EQ(HListGetItemRow(red, &list), 0);

  HList other;
  // An item of one list can't be selected in another that doesn't contain it.
  EXPECT_FALSE(HListSelectItem(other, *red));
}

TEST_F(ListModelTest, ChangesKeepTheTreeWhole) {
  HListSetItemExpanded(*fruit, list, true);
  HListInsertItemBefore(list, *apple, HListNewItem(list, {"plum"}));
  EXPECT_EQ(Rows(list), "fruit .plum .apple .pear tools ");
  // The share keeps the item alive after it leaves the tree, so its text can still be read below.
  const Counted<HListItem> kept = Counted<HListItem>::Share(apple);
  HListDeleteItem(list, *apple);
  EXPECT_EQ(Rows(list), "fruit .plum .pear tools ");
  EXPECT_EQ(kept->text, "apple");
  // Plum made it six items; apple took red along, which leaves four.
  EXPECT_EQ(HListCountItems(list), 4);
  HListSelectItem(list, *tools);
  // Tools was the last row, so the selection goes to the row before it, pear.
  HListRemoveSelectedItem(list);
  EXPECT_EQ(Rows(list), "fruit .plum [.pear] ");
  // This is the last item of the top level, not of the last row, and the next Add without a parent
  // lands behind it.
  EXPECT_EQ(HListGetLastItem(list), fruit);
  Add(list, "last");
  EXPECT_EQ(Rows(list), "fruit .plum [.pear] last ");
}

TEST_F(ListModelTest, FindsItems) {
  red->id = 7;
  red->reference = 70;
  red->kind = 3;
  EXPECT_EQ(HListFindItemByID(list, 7), red);
  // Id 0 fits fruit as well as tools: the plain search gives the later one, and true asks for the
  // earlier.
  EXPECT_EQ(HListFindItemByID(list, 0), tools);
  EXPECT_EQ(HListFindItemByID(list, 0, true), fruit);
  EXPECT_EQ(HListFindItemByRef(list, 70), red);
  // The last argument also asks for a kind. Red has the reference but kind 3, so 4 finds nothing.
  EXPECT_EQ(HListFindItemByRef(list, 70, 4), nullptr);
  EXPECT_EQ(HListFindItemByKind(list, 3), red);
  EXPECT_TRUE(HListSelectItemByText(list, "pear"));
  // Pear is the last of its branch, so its neighbour is the item after that branch.
  EXPECT_EQ(HListGetSelectionNeighbour(list), tools);
}

TEST_F(ListModelTest, SortsAllLevelsAndKeepsTheSelection) {
  HListSelectItem(list, *apple);
  // False sorts downwards, inside the branches too: pear now stands before apple. Selecting apple
  // has opened fruit, which is why both have rows.
  HListSort(list, false);
  EXPECT_EQ(Rows(list), "tools fruit .pear [.apple] ");
  HListSort(list);
  EXPECT_EQ(Rows(list), "fruit [.apple] .pear tools ");
}

// Else "Delete" would take another one.
TEST_F(ListModelTest, TheSelectionStaysWithItsItem) {
  EXPECT_TRUE(HListSelectItem(list, *tools));
  // Tools moves from row 2 to row 3 here and to row 5 once fruit is open. The selection must
  // follow the item, not the row number.
  HListInsertItemBefore(list, *fruit, HListNewItem(list, {"bread"}));
  EXPECT_EQ(Rows(list), "bread fruit [tools] ");
  HListSetItemExpanded(*fruit, list, true);
  HListSetDirty(list);
  EXPECT_EQ(Rows(list), "bread fruit .apple .pear [tools] ");
  EXPECT_TRUE(HListSelectItem(list, *apple));
  // The selected apple loses its row, and no other row may take over the brackets.
  HListCollapseAll(*fruit, list);
  HListSetDirty(list);
  EXPECT_EQ(Rows(list), "bread fruit tools ");
  EXPECT_TRUE(HListSelectItem(list, *tools));
  HListDeleteItem(list, *fruit);
  EXPECT_EQ(Rows(list), "bread [tools] ");
}

TEST_F(ListModelTest, ListsStandInOtherLists) {
  auto* colours = new HList;
  Add(*colours, "blue");
  // The list takes the sublist over: deleting tools further down ends colours as well, so the test
  // never deletes it.
  ASSERT_TRUE(HListSetSublist(list, *tools, colours));
  // Refused because list already contains colours, and the tree would go round in a circle.
  EXPECT_FALSE(HListSetSublist(*colours, *HListGetLastItem(*colours), &list));
  HListSetItemExpanded(*tools, list, true);
  // The new child of tools goes into the sublist itself, whose count rises to 2.
  Add(list, "green", tools);
  EXPECT_EQ(Rows(list), "fruit tools .blue .green ");
  EXPECT_EQ(HListCountItems(*colours), 2);

  HList copy;
  // The copy gets a sublist of its own, so its rows survive the deletion of tools in the source.
  HListCopy(list, copy);
  HListDeleteItem(list, *tools);
  EXPECT_FALSE(HListIsValid(colours));
  EXPECT_EQ(Rows(copy), "fruit tools .blue .green ");
}

TEST_F(ListModelTest, DisplaysShowTheSameItemsTheirOwnWay) {
  HList first, second;
  HListLinkDisplay(list, first);
  HListLinkDisplay(list, second);
  Rows(first);
  Rows(second);
  // Opening and colour belong to one display: second keeps fruit closed and in the standard
  // colour. An added item, in contrast, appears without a call to HListSetDirty on the display.
  HListSetItemExpanded(*fruit, first, true);
  HListSetItemColor(*fruit, first, 5);
  HListSetDirty(first);
  EXPECT_EQ(Rows(first), "fruit .apple .pear tools ");
  EXPECT_EQ(Rows(second), "fruit tools ");
  EXPECT_EQ(HListGetItemColor(fruit, second), kListTextColor);
  Add(list, "new");
  EXPECT_EQ(Rows(first), "fruit .apple .pear tools new ");
  HListUnlinkDisplay(second);
  EXPECT_EQ(Rows(second), "");
}

TEST_F(ListModelTest, SelectsSeveralRows) {
  HListSetMultiSelect(list, true);
  Rows(list);
  HListSelectItem(list, *fruit);
  HListDeselectOthers(list, true);
  // Starting from row 0 marks tools in row 2 and leaves the mark of fruit alone.
  HListMoveMark(list, 0, 2);
  EXPECT_EQ(Rows(list), "[fruit] [tools] ");
  EXPECT_EQ(HListGetFirstMarkedRow(list), 1);
  HListDeselectOthers(list, false);
  EXPECT_EQ(Rows(list), "[fruit] tools ");
}

TEST_F(ListModelTest, AClosedBranchTakesItsMarksAlong) {
  HListSetMultiSelect(list, true);
  HListSelectItem(list, *apple);
  // Apple is hidden with its mark. Deselecting the others must reach it there too, or it would
  // come back marked when fruit opens.
  HListCollapseAll(*fruit, list);
  HListSetDirty(list);
  HListSelectItem(list, *tools);
  HListDeselectOthers(list, true);
  HListSetItemExpanded(*fruit, list, true);
  HListSetDirty(list);
  EXPECT_EQ(Rows(list), "fruit .apple .pear [tools] ");

  // The user who closes it has the branch itself then.
  HListSelectItem(list, *apple);
  HListToggleRow(list, 1);
  EXPECT_TRUE(fruit->isSelected);
  EXPECT_FALSE(apple->isSelected);
}

TEST(ListTest, CutsTextsAndKnowsWhatLives) {
  auto list = std::make_unique<HList>(5);
  EXPECT_EQ(Add(*list, "abcdefgh")->text, "abcde");
  const void* address = list.get();
  // List addresses must stay below 2 to the 31st, so that they fit a positive 32-bit number.
  EXPECT_LT(reinterpret_cast<uintptr_t>(address), 0x80000000u);
  EXPECT_TRUE(HListIsValid(address));
  list.reset();
  // The address no longer belongs to a list, so the check has to do without reading what it points
  // to.
  EXPECT_FALSE(HListIsValid(address));
  EXPECT_FALSE(HListIsValid(nullptr));
}

TEST_F(ListModelTest, WhatChangesInAClosedBranchComesBackClosed) {
  auto* sublist = new HList;
  HListItem* saws = Add(*sublist, "saws");
  HListItem* fretsaw = Add(*sublist, "fretsaw", saws);
  HListSetSublist(list, *tools, sublist);
  // Selecting fretsaw opens saws, and it stays open after the selection moves on to fruit.
  HListSelectItem(list, *fretsaw);
  HListSelectItem(list, *fruit);
  const auto reopen = [&](bool changes) {
    HListSetItemExpanded(*tools, list, false);
    if (changes) Add(*sublist, "files");
    // Builds the rows once while tools is closed; otherwise the closing would never show in them.
    // With no change meanwhile saws comes back open, but after files is added it comes back
    // closed.
    HListRebuildRows(list);
    HListSetItemExpanded(*tools, list, true);
    HListSetDirty(list);
    return Rows(list);
  };
  EXPECT_EQ(reopen(false), "[fruit] tools .saws ..fretsaw ");
  EXPECT_EQ(reopen(true), "[fruit] tools .saws .files ");
  EXPECT_FALSE(HListSetSublist(list, *saws, sublist)) << "it would stand in itself";
}

}  // namespace
}  // namespace zv
