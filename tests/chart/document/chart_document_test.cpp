/*
 * Takes a ChartDocument through edits, undo and storage and checks what is left afterwards. Each
 * test has a fresh document and changes it by its own methods or by a ChartChange, which is closed
 * when it goes out of scope. Order lists the stack from back to front; Stored and StoredObjects
 * turn a page into bytes, so that two states can be compared whole. Ids count from 1 as objects
 * are added, and the expected lists rely on that.
 */
#include "chart/document/chart_document.h"

#include <gtest/gtest.h>

#include <unordered_set>

#include "chart/document/chart_change.h"
#include "chart/document/objects/attached_charts.h"
#include "chart/document/objects/common_looks.h"
#include "chart/document/storage/page_stream.h"
#include "tests/chart/document/random_page.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

constexpr int32_t kPixel = kUnitsPerPixel;

class ChartDocumentTest : public testing::Test {
 protected:
  ChartDocumentTest() { OpenTestResources(); }

  // Distances are pixels from the page's top left corner. v grows upward, so going down subtracts;
  // AddBox(10) spans 10 to 40 pixels from the left edge and is 20 high.
  int32_t AddBox(int left, int top = 0) {
    const DocRect& page = document->GetSize().extent;
    const DocPoint corner{page.top - top * kPixel, page.left + left * kPixel};
    ChartChange change(*document, ChartUndoKind::kInsert);
    return change.Add(
        MakeRectangle(RectBetween(corner, {corner.v - 20 * kPixel, corner.h + 30 * kPixel})));
  }
  std::vector<int32_t> Order() const {
    std::vector<int32_t> ids;
    for (const ChartObjectRef& object : document->GetObjects()) ids.push_back(object->id);
    return ids;
  }
  std::string Stored() const { return WritePage(*document); }
  std::string StoredObjects() const {
    ByteWriter bytes;
    WriteObjects(document->GetObjects(), bytes);
    return std::string(bytes.View());
  }

  std::shared_ptr<ChartDocument> document = ChartDocument::Make();
};

TEST_F(ChartDocumentTest, EditsThatChangeNothingAreNoSteps) {
  const int32_t id = AddBox(10);
  document->MarkSaved();
  {
    ChartChange change(*document, ChartUndoKind::kLooks);
    // The box has this colour already, so the change closes with nothing different.
    LineOf(*change.Edit(ObjectId(id)))->colour = 0;
  }
  EXPECT_FALSE(document->IsChanged());
  document->Select({id});
  EXPECT_FALSE(document->MoveInStack(StackMove::kToFront) && document->IsChanged());
  EXPECT_TRUE(document->MoveObjects(kPixel, 0));
  EXPECT_TRUE(document->IsChanged());
  document->GetSteps().Undo();
  EXPECT_FALSE(document->IsChanged());
}

TEST_F(ChartDocumentTest, StepsThroughTheStackByBlocks) {
  for (int i = 0; i < 4; ++i) AddBox(i * 40);
  document->Select({2, 3});
  document->MoveInStack(StackMove::kForward);
  // The block passes its one neighbour, 4, and keeps its inner order: 1 2 3 4 becomes 1 4 2 3.
  EXPECT_EQ(Order(), (std::vector<int32_t>{1, 4, 2, 3}));
  document->GetSteps().Undo();
  document->MoveInStack(StackMove::kBackward);
  EXPECT_EQ(Order(), (std::vector<int32_t>{2, 3, 1, 4}));
  document->MoveInStack(StackMove::kToFront);
  EXPECT_EQ(Order(), (std::vector<int32_t>{1, 4, 2, 3}));
}

TEST_F(ChartDocumentTest, GroupsStandWhereTheirFirstMemberStood) {
  for (int i = 0; i < 4; ++i) AddBox(i * 40);
  const std::string before = Stored();
  document->Select({1, 3});
  ASSERT_TRUE(document->GroupSelection());
  // The group gets the new id 5 and the place of 1, its lowest member.
  EXPECT_EQ(Order(), (std::vector<int32_t>{5, 2, 4}));
  EXPECT_EQ(document->GetSelection(), std::vector<int32_t>{5});
  ASSERT_TRUE(SetLook(*document, Look::kLineWidth, {.number = 4096}));
  EXPECT_EQ(LineOf(*document->Find(3))->width, 4096);
  ASSERT_TRUE(document->UngroupSelection());
  // Both members go where the group stood, so 3 stays beside 1 and doesn't return to its place
  // between 2 and 4.
  EXPECT_EQ(Order(), (std::vector<int32_t>{1, 3, 2, 4}));
  EXPECT_EQ(document->GetSelection(), (std::vector<int32_t>{1, 3}));
  for (int i = 0; i < 3; ++i) document->GetSteps().Undo();
  EXPECT_EQ(document->GetObjects().size(), 4u);
  EXPECT_EQ(Stored().size(), before.size());
}

TEST_F(ChartDocumentTest, ObjectsStayOnThePage) {
  document->Select({AddBox(10)});
  const DocRect page = document->GetSize().extent;
  // The box reaches 40 pixels into the page, so this move puts its right side on the left edge.
  // That is the last place allowed: one pixel more is refused and the box stays.
  EXPECT_TRUE(document->MoveObjects(-40 * kPixel, 0));  // it touches the edge still
  EXPECT_FALSE(document->MoveObjects(-kPixel, 0));
  EXPECT_EQ(document->GetObjects()[0]->bounds.right, page.left);

  document->DuplicateSelection();
  document->MoveObjects(page.right - document->GetSelected()[0]->bounds.left - 20 * kPixel, 0);
  document->DuplicateSelection();  // as far away as the first copy it would be beside the page
  // The long offset is given up for one of 10 pixels, counted from a copy that stands 20 before
  // the edge.
  EXPECT_EQ(document->GetSelected()[0]->bounds.left, page.right - 10 * kPixel);
}

TEST_F(ChartDocumentTest, NewObjectsAreWholeOnOneSheet) {
  const PageFormat size = document->GetSize();
  const DocRect& page = size.extent;
  const int32_t fold = page.left + size.width;
  // The click is ten pixels below the top and ten left of the fold. A photo of 300 by 200 pixels
  // around it would cross both, so it has to end up flush with them.
  document->settings.lastClick = {page.top - 10 * kPixel, fold - 10 * kPixel};
  const auto insert = [&] {
    const DocRect photo{0, 0, -300 * kPixel, 200 * kPixel};
    document->Insert({std::make_shared<const ChartObject>(MakeRectangle(photo))});
    return document->GetSelected().at(0)->bounds;
  };
  // The order counts: the first insert leaves its photo selected, and the second is placed by that
  // selection and not by the click.
  const DocRect first = insert(), copy = insert();
  EXPECT_EQ(first.top, page.top);
  EXPECT_EQ(first.right, fold);
  EXPECT_GT(copy.right, fold) << "it belongs to the selected one";
}

// As a dialog does it, while a method of another process changes the page.
TEST_F(ChartDocumentTest, OpenChangesBeginAnew) {
  const int32_t id = AddBox(10);
  const std::string before = Stored();
  ChartChange change(*document, ChartUndoKind::kLooks);
  for (const uint32_t colour : {1u, 2u, 3u}) {
    // Each pass starts over, and Show puts the edit into the document while the change is still
    // open.
    change.Begin();
    LineOf(*change.Edit(ObjectId(id)))->colour = colour;
    change.Show();
    EXPECT_EQ(LineOf(*document->Find(id))->colour, colour);
  }
  change.GiveUp();
  EXPECT_EQ(Stored(), before);
}

// Whatever was done: it can be taken back and done again, and the page that is read from what was
// written is the same one.
TEST_F(ChartDocumentTest, RandomPagesLoseNothing) {
  constexpr int kSteps = 1000;
  RandomPage random(1);
  for (int step = 0; step < kSteps && !HasFailure(); ++step) {
    // In 30 of 100 rounds the series stays open and the action may join the step before it. Undo
    // can then take back more than this action, so the state before is compared only when the
    // series was ended.
    const bool joins = random.Chance(30);
    if (!joins) document->GetSteps().EndSeries();
    const std::string before = StoredObjects();
    const bool isStep = random.Act(*document);
    const std::string after = StoredObjects();
    std::unordered_set<int32_t> ids;
    ForEachObject(document->GetObjects(), [&](const ChartObject& object) {
      EXPECT_TRUE(ids.insert(object.id).second) << "step " << step << ", id " << object.id;
      return true;
    });
    if (step % 20 == 0) {
      const auto read = ChartDocument::Make();
      const std::string page = Stored();
      ASSERT_EQ(LoadPage(page, *read), kPageIsSound) << step;
      EXPECT_EQ(WritePage(*read), page) << step;
    }
    // An action that found nothing to do has made no step, and Undo would take back an earlier
    // one.
    if (isStep && after != before) {
      ASSERT_TRUE(document->GetSteps().Undo()) << step;
      if (!joins) {
        EXPECT_EQ(StoredObjects(), before) << step;
      }
      ASSERT_TRUE(document->GetSteps().Redo()) << step;
      EXPECT_EQ(StoredObjects(), after) << step;
    }
  }
}

TEST_F(ChartDocumentTest, ChartsThatFillThePageFollowIt) {
  const auto add = [&](ChartAttachment attachment) {
    ChartObject chart = MakeChart({0, 0, -100 * kPixel, 100 * kPixel}, ChartRecord());
    chart.EditChart()->source.attachment = attachment;
    ChartChange change(*document, ChartUndoKind::kInsert);
    return change.Add(std::move(chart));
  };
  const int32_t free = add(kFreeChart), page = add(kChartFillsPage), view = add(kChartFillsView);
  const auto widthOf = [&](int32_t id) { return document->Find(id)->bounds.Width() / kPixel; };
  const int64_t before = widthOf(free);
  document->MarkSaved();
  for (const int width : {400, 700}) {
    FitAttachedCharts(*document, kChartFillsPage, {0, 0, -500 * kPixel, width * kPixel});
    // Of the page's width 20 pixels stay free: 400 gives 380, 700 gives 680.
    EXPECT_EQ(widthOf(page), width - 20);
  }
  // Ten pixels less those 20 would be a negative width, so the chart keeps the one it began with.
  FitAttachedCharts(*document, kChartFillsView, {0, 0, -10 * kPixel, 10 * kPixel});
  EXPECT_EQ(widthOf(view), before) << "there is no room";
  EXPECT_EQ(widthOf(free), before);
  EXPECT_FALSE(document->IsChanged());
}

}  // namespace
}  // namespace zv
