/*
 * Drives a table view in a window and checks positions, scrolling, clicks, panes, headers and
 * zoom. The test table labels its cells, counts those it is asked to draw and logs clicks as text.
 * Picture checks hash the table's part of the window after partial drawing and again after a full
 * redraw, and the two must agree. Mouse points are given on the screen with the vertical part
 * first: the window's content is taken to start at 100/100, and the table lies 20 to the right and
 * 10 below that.
 */
#include "toolbox/views/cells/cell_view.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <string>
#include <vector>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_controls.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/startup.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

// At 20 a row this makes a height of 2000000, far more than a 16-bit coordinate holds.
constexpr int32_t kColumns = 50, kRows = 100000;

class TestTable final : public VCellView {
 public:
  using VCellView::VCellView;
  int drawnCells = 0;
  std::string clicks;

 protected:
  // Gets a run of rows in one column. The count grows by one per cell, so a test can set it to 0
  // and see how much a scroll step drew anew.
  void DrawCells(VPainter& painter, int32_t column, int32_t firstRow, int32_t lastRow) override {
    painter.SetFontByIndex(kLabelFont);
    for (int32_t row = firstRow; row <= lastRow; ++row) {
      ++drawnCells;
      const VRect cell = GetCellRect(column, row);
      VStr<31> text;
      text.FromCString((std::to_string(column) + "/" + std::to_string(row)).c_str());
      painter.SetLineColor(0xDDDDDD);
      painter.FrameRect(cell);
      painter.DrawTextInRect(text, kAlignStart, kAlignCenter, cell, true);
    }
  }
  // Each entry ends in a space, so one comparison of the string checks which clicks came and in
  // what order.
  void CellsClicked(int32_t column, int32_t row, VClic&) override {
    clicks += std::to_string(column) + "/" + std::to_string(row) + " ";
  }
  void ColumnHeaderClicked(int32_t column, VClic&) override {
    clicks += "header" + std::to_string(column) + " ";
  }
  void RowHeaderClicked(int32_t row, VClic&) override {
    clicks += "row" + std::to_string(row) + " ";
  }
  void FooterClicked(int32_t column, VClic&) override {
    clicks += "footer" + std::to_string(column) + " ";
  }
};

class CellViewTest : public ServedWindowTest {
 protected:
  // The bridge, the looks and the toolbox come before the window, and TearDown ends the window
  // before it shuts the toolbox down.
  void SetUp() override {
    InstallBridge();
    InstallLooks();
    ToolboxInit(nullptr);
    ServedWindowTest::SetUp();
    const VRect place(20, 10, 250, 170);
    table = new TestTable(window.get(), &place);
    table->ShowHeaders(true, 17);
    table->ShowScrollBars(true, true);
    table->InsertColumns(1, kColumns);
    table->SetRowCount(kRows);
    Serve();
  }
  void TearDown() override {
    ServedWindowTest::TearDown();
    ToolboxShutdown();
  }

  uint64_t Picture() const {
    // The same rectangle as the table's place, here as edges: 20 + 250 is 270 and 10 + 170 is 180.
    Rect area;
    SetRect(&area, 20, 10, 270, 180);
    return DrawTestHash(GetWindowPort(window->GetWindowRef()), area);
  }
  // What a drawing from scratch gives.
  void ExpectSoundPicture(const char* after) {
    // Drawing that is still pending has to be done before the first hash, or the two pictures
    // would differ merely because of it.
    Serve();
    const uint64_t shown = Picture();
    table->Refresh(Redraw::kLater);
    Serve();
    EXPECT_EQ(Picture(), shown) << after;
  }
  void Shot(const std::string& name) const {
    // Pictures are written only if the variable names a folder; the tests do not depend on them.
    if (const char* folder = getenv("ZV_SHOTS"))
      UiShot(std::string(folder) + "/" + name + ".png", window->GetWindowRef());
  }

  TestTable* table = nullptr;
};

TEST_F(CellViewTest, KnowsWhereItsCellsAre) {
  EXPECT_EQ(table->GetColumnPosition(3), 160);
  EXPECT_EQ(table->GetColumnAtPosition(159), 2);
  EXPECT_EQ(table->GetColumnAtPosition(160), 3);
  // Positions count from 0, so 80 * 50 is the first one behind the last column, and 0 means no
  // column.
  EXPECT_EQ(table->GetColumnAtPosition(80 * kColumns), 0);
  EXPECT_EQ(table->GetRowAtPosition(20LL * kRows), 0);
  // A hidden column takes no room: with column 1 now 30 wide, column 3 begins at 30.
  table->SetColumnVisible(2, false);
  table->SetColumnWidth(1, 30);
  EXPECT_EQ(table->GetColumnAtPosition(30), 3);
  // Column 1 becomes 3 and the two behind it move up, so the hidden one is now column 1.
  table->MoveColumn(1, 3);
  EXPECT_EQ(table->GetColumnWidth(3), 30);
  EXPECT_FALSE(table->IsColumnVisible(1));
  // A count that is too large stops at the last column, which leaves 2. Columns 0 and 7 do not
  // exist, so nothing happens. Inserting at 9 adds the 3 columns at the end, which makes 5.
  table->DeleteColumns(3, 1000);
  table->DeleteColumns(0, 1);
  table->DeleteColumns(7, 1);
  table->InsertColumns(9, 3);
  EXPECT_EQ(table->GetColumnCount(), 5);
  table->SetRowCount(2000000000);
  table->SetRowHeight(32000);
  // The last pixel of the last row lies near 64000000000000, so positions need 64 bits.
  EXPECT_EQ(table->GetRowAtPosition(table->GetRowPosition(2000000000) + 31999), 2000000000);
  table->ScrollCellIntoView(0, 2000000000);
  EXPECT_EQ(table->GetRowAt(0), 2000000000);
}

TEST_F(CellViewTest, ScrollsByBarWheelAndKeysLeavingASoundPicture) {
  Shot("cells_top");
  const int32_t height = table->GetCellArea().GetHeight();
  table->drawnCells = 0;
  // Row 4 starts at 60, so the step of 48 is rounded up to three whole rows.
  table->ScrollPanes(0, 48);
  EXPECT_EQ(table->GetFirstVisibleRow(), 4);  // by whole rows
  EXPECT_LE(table->drawnCells, 4 * 4);        // only what came into view
  ExpectSoundPicture("a step");

  // One notch, given as -1, moves on by three rows, from 4 to 7.
  VClic wheel(EventRecord{kWheelEvent, static_cast<uint32_t>(-1), 0, {200, 200}, 0});
  window->DispatchWheel(wheel);
  EXPECT_EQ(table->GetFirstVisibleRow(), 7);
  ExpectSoundPicture("the wheel");

  VKeySwitch end(0, kEndKey, false, false, false), right(0, kRightKey, false, false, false);
  table->HandleKey(end);
  EXPECT_EQ(table->GetRowAt(height - 1), kRows);
  table->HandleKey(right);
  ExpectSoundPicture("keys");
  Shot("cells_end");

  // The thumb is at the end: up to the top.
  UiDrag({static_cast<int16_t>(100 + 10 + 17 + height - 20), 100 + 262}, {60, 100 + 262});
  Serve();
  EXPECT_EQ(table->GetFirstVisibleRow(), 1);
  ExpectSoundPicture("the thumb");
  // An arrow, held for a while.
  UiClick({static_cast<int16_t>(100 + 10 + 17 + height - 5), 100 + 262});
  Serve();
  EXPECT_EQ(table->GetFirstVisibleRow(), 2);
  ExpectSoundPicture("the arrow");
}

TEST_F(CellViewTest, IsSoundAfterBeingCoveredAndResized) {
  {
    VWindow cover(nullptr, ToolboxWindow::kDocument);
    cover.SetPosition(150, 150, Redraw::kLater);
    cover.SetSize(100, 60, Redraw::kLater);
    cover.SetVisible(true);
    // Part of the table lies under the other window, so that part cannot simply be moved on the
    // screen. When the window goes at the end of the block, it uncovers the place as well.
    table->ScrollPanes(30, 60);
    Serve();
  }
  ExpectSoundPicture("scrolling under a window");
  // Both distances are past the end, as the cells measure 4000 by 2000000. The view then shrinks
  // while it stands at its last position.
  table->ScrollPanes(100000, 10000000);
  table->SetSize(180, 120, Redraw::kLater);
  ExpectSoundPicture("a new size");
  // Three rows need only 60 and fit in, so the old position is no longer valid and the view has to
  // return to the top.
  table->SetRowCount(3);
  EXPECT_EQ(table->GetFirstVisibleRow(), 1);
  ExpectSoundPicture("fewer rows");
  Shot("cells_few");
}

TEST_F(CellViewTest, GivesClicksToFramesInCellsFirst) {
  // Down the screen, 150 - 100 - 10 - 17 is 23, which is row 2; across, 130 - 120 is 10, which is
  // column 1. The next click is 5 below the table's top and so in the header, 90 across in column
  // 2.
  UiClick({150, 130});
  UiClick({115, 210});
  Serve();
  EXPECT_EQ(table->clicks, "1/2 header2 ");

  class Taker final : public VFrame {
   public:
    Taker(VView* parent, int& taken) : VFrame(parent), fTaken(taken) {}
    // The count is above 0 after the increment, so this returns true and the click counts as
    // taken.
    bool HandleClick(VClic&) override { return ++fTaken > 0; }

   private:
    int& fTaken;
  };
  int taken = 0;
  auto* frame = new Taker(table, taken);
  // Turns false when the frame is destroyed, which lets the last line check that without touching
  // the frame.
  const FrameRef guard(frame);
  table->SetCell(1, 2, frame);
  UiClick({150, 130});
  Serve();
  EXPECT_EQ(taken, 1);
  // It goes with its column, hides when it is scrolled away, and ends with its row.
  table->MoveColumn(1, 2);
  EXPECT_TRUE(VRect(*frame) == table->GetCellRect(2, 2));
  // Two rows of 20 go out at the top, and row 2 with its frame is the second.
  table->ScrollPanes(0, 40);
  EXPECT_FALSE(frame->IsShown());
  table->ScrollPanes(0, -40);
  EXPECT_TRUE(frame->IsShown());
  // A column of 2000 is wider than the view, so the frame is cut to the width of the cell area.
  table->SetColumnWidth(2, 2000);
  table->ScrollCellIntoView(2, 2);
  EXPECT_TRUE(frame->IsShown()) << "as far as its cell is in view";
  EXPECT_EQ(frame->GetWidth(), table->GetCellArea().GetWidth());
  table->SetRowCount(1);
  EXPECT_FALSE(guard);
}

TEST_F(CellViewTest, HasScrollBarsLikeThoseOfWindows) {
  const WindowRef other = window->GetWindowRef();
  Rect area, bounds;
  const int32_t height = table->GetCellArea().GetHeight();
  SetRect(&area, 20 + 235, 27, 20 + 250, 27 + height);
  table->ScrollPanes(0, 700000);
  Serve();
  // Has to be taken before the control is shown, since that is drawn in the same window over the
  // same place.
  const uint64_t own = DrawTestHash(GetWindowPort(other), area);
  bounds = area;
  const ControlRef bar =
      NewControl(other, &bounds, ""_p, false, 0, 0, 0, kThemeLiveScrollBarProc, 0);
  // The largest value is the height of all rows less the part in view. It is set before the value,
  // which would otherwise be held down to the old maximum of 0.
  SetControl32BitMaximum(bar, 20 * kRows - height);
  SetControl32BitValue(bar, 700000);
  SetControlViewSize(bar, height);
  SetControlVisibility(bar, true, true);
  EXPECT_EQ(DrawTestHash(GetWindowPort(other), area), own);
}

TEST_F(CellViewTest, IsDividedIntoPanesThatScrollTogether) {
  table->ShowSplitBoxes(true);
  Serve();
  // Out of the box above the vertical bar.
  UiDrag({100 + 29, 100 + 262}, {100 + 100, 100 + 262});
  Serve();
  ASSERT_EQ(table->CountPanes(Split::kRows), 2);
  ExpectSoundPicture("a line between rows");
  VScrolledView& above = *table->GetPane(1, 1)->GetScrolledView();
  VScrolledView& below = *table->GetPane(1, 2)->GetScrolledView();
  EXPECT_EQ(above.GetScrollV(), 0);
  EXPECT_GT(below.GetScrollV(), 0) << "it goes on where the other one ends";

  ASSERT_TRUE(table->SplitPanes(Split::kColumns, 1, 100));
  ASSERT_FALSE(table->SplitPanes(Split::kColumns, 1, 10)) << "there is no room";
  Serve();
  // Pane 2/2 shares its horizontal position with 2/1 above it and its vertical one with 1/2 beside
  // it. Pane 1/1 shares neither and stays at 0.
  table->GetPane(2, 2)->ScrollBy(400, 4000, Redraw::kNow);
  EXPECT_EQ(table->GetPane(2, 1)->GetScrolledView()->GetScrollH(),
            table->GetPane(2, 2)->GetScrolledView()->GetScrollH());
  EXPECT_EQ(below.GetScrollV(), table->GetPane(2, 2)->GetScrolledView()->GetScrollV());
  EXPECT_EQ(above.GetScrollV(), 0);
  EXPECT_EQ(above.GetScrollH(), 0);
  ExpectSoundPicture("scrolling a pane");
  Shot("cells_panes");

  UiClick({100 + 10 + 17 + 5, 100 + 20 + 5});
  UiClick({100 + 120, 100 + 200});
  Serve();
  EXPECT_EQ(table->clicks.substr(0, 4), "1/1 ");
  EXPECT_EQ(&table->GetActivePane(), table->GetPane(2, 2));
  // The click in pane 2/2 has made it the active one, so the cell is looked up by the distance
  // from that pane's corner, taken as 125 across and 108 down in the window.
  EXPECT_EQ(table->clicks, "1/1 " + std::to_string(table->GetColumnAt(200 - 125)) + "/" +
                               std::to_string(table->GetRowAt(120 - 108)) + " ");

  // They keep their share when the table grows. A double click takes a line away, and so does a
  // pane without room.
  table->SetSize(250 + 250, 170, Redraw::kLater);
  // Twice the width gives the left pane about twice its 100. The tolerance is there because the
  // line and the scroll bar do not grow.
  EXPECT_NEAR(table->GetPane(1, 1)->GetWidth(), 200, 3);
  table->SetSize(250, 170, Redraw::kLater);
  Serve();
  UiClick({100 + 60, 100 + 20 + 102}, 0, 2);
  Serve();
  EXPECT_EQ(table->CountPanes(Split::kColumns), 1);
  // Drags the line up into the column header, which leaves the upper pane no room.
  UiDrag({100 + 100, 100 + 40}, {100 + 20, 100 + 40});
  Serve();
  EXPECT_EQ(table->CountPanes(Split::kRows), 1);
  ExpectSoundPicture("one pane again");

  ASSERT_TRUE(table->SplitPanes(Split::kRows, 1, 80));
  table->FixLine(Split::kRows, 1);
  Serve();
  const int32_t height = table->GetPane(1, 1)->GetHeight();
  UiDrag({100 + 82, 100 + 40}, {100 + 20, 100 + 40});
  UiClick({100 + 82, 100 + 40}, 0, 2);
  Serve();
  ASSERT_EQ(table->CountPanes(Split::kRows), 2);
  EXPECT_EQ(table->GetPane(1, 1)->GetHeight(), height);
}

TEST_F(CellViewTest, HasHeadersOfRowsFootersAndAZoom) {
  table->ShowRowHeaders(40);
  table->ShowFooters(18);
  Serve();
  // This is 30 below the header, in row 2, and 10 from the left, inside the row headers of 40. The
  // next click is 5 above the lower scroll bar, inside the footers of 18, and 90 past the row
  // headers, in column 2.
  UiClick({100 + 10 + 17 + 30, 100 + 20 + 10});
  UiClick({100 + 10 + 170 - 15 - 5, 100 + 20 + 40 + 90});
  Serve();
  EXPECT_EQ(table->clicks, "row2 footer2 ");
  table->ScrollPanes(0, 200);
  ExpectSoundPicture("scrolling with headers of rows");
  Shot("cells_headers");

  table->SetZoom(1.5);
  Serve();
  // The zoom shows in the sizes and positions given out: 80 * 1.5 is 120 and 20 * 1.5 is 30.
  EXPECT_EQ(table->GetColumnWidth(1), 120);
  EXPECT_EQ(table->GetRowHeight(), 30);
  EXPECT_EQ(table->GetColumnAtPosition(119), 1);
  EXPECT_EQ(table->GetColumnAtPosition(120), 2);
  table->ScrollPanes(0, 31);
  ExpectSoundPicture("scrolling what is larger");
  Shot("cells_zoom");
}

}  // namespace
}  // namespace zv
