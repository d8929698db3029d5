/*
 * Drives a list of 12 rows and 2 columns in a real window, through direct calls, scripted clicks
 * and keys. Clicks are queued first; ClickNext then takes the press from the queue and hands it to
 * LClick, which follows the mouse from there. Selected and LRect tell what came of it. The last
 * test leaves the list to a control and the window's standard handler, and watches the drawing
 * callback instead.
 */
#include "platform/ui/ui_lists.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

class ListsTest : public testing::Test {
 protected:
  // 5 rows of 20 points are in view.
  void SetUp() override {
    // The screen must be started before a window can be made on it. Rects are top, left, bottom,
    // right and cell sizes height first: the view is 100 by 200 points and shows rows 0 to 4 with
    // both columns.
    UiTestStart();
    const Rect content{100, 100, 400, 500}, view{10, 10, 110, 210}, cells{0, 0, 12, 2};
    CreateNewWindow(kDocumentWindow, 0, &content, &fWindow);
    ShowWindow(fWindow);
    fList = LNew(&view, &cells, {20, 100}, nullptr, fWindow, true, false, false, true);
  }
  void TearDown() override {
    LDispose(fList);
    EXPECT_EQ(UiFailure(), "");
  }

  // The rows and columns that are selected, as text.
  std::string Selected() const {
    std::string text;
    // LGetSelect moves the cell on to the next selected one, and the step past it keeps the loop
    // from finding it again. After 1.1 the search starts at column 2, beyond the last, and goes on
    // to 2.0.
    for (ListCell cell{0, 0}; LGetSelect(true, &cell, fList); ++cell.h)
      text += std::to_string(cell.v) + "." + std::to_string(cell.h) + " ";
    return text;
  }

  static void RunFor(uint32_t ticks) {
    EventRecord record;
    for (const uint32_t end = TickCount() + ticks; TickCount() < end;)
      WaitNextEvent(kEveryEvent, &record, 10, nullptr);
  }

  Boolean ClickNext() {
    EventRecord press;
    while (!WaitNextEvent(EventMaskOf(kMouseDown), &press, 60, nullptr) && UiFailure().empty()) {
    }
    // GlobalToLocal works on the current port, so the window's port has to be set first.
    SetPortWindowPort(fWindow);
    GlobalToLocal(&press.where);
    return LClick(press.where, static_cast<int16_t>(press.modifiers), fList);
  }

  WindowRef fWindow = nullptr;
  ListRef fList = nullptr;
};

TEST_F(ListsTest, CellsMoveWithTheirRows) {
  LSetCell("five", 4, {5, 1}, fList);
  // Two rows put in before row 3 push the text from row 5 to row 7.
  EXPECT_EQ(LAddRow(2, 3, fList), 3);
  char data[3];
  // The size goes in as the room in the buffer and comes out as the length copied, so it is set
  // anew before each call. Four letters in three bytes give "fiv".
  int16_t size = sizeof data;
  LGetCell(data, &size, {7, 1}, fList);
  EXPECT_EQ(std::string(data, static_cast<size_t>(size)), "fiv");
  // Takes out rows 1 to 6, which brings row 7 up to row 1.
  LDelRow(6, 1, fList);
  size = sizeof data;
  LGetCell(data, &size, {1, 1}, fList);
  EXPECT_EQ(size, 3);
  size = sizeof data;
  LGetCell(data, &size, {99, 0}, fList);
  EXPECT_EQ(size, 0);
  // A count of 0 empties the list, so the row added next is row 0 although 99 was asked for.
  LDelRow(0, 0, fList);
  EXPECT_EQ(LAddRow(1, 99, fList), 0);
  EXPECT_TRUE(LKey(kDownArrowCharacter, fList));
}

TEST_F(ListsTest, ClicksSelect) {
  struct {
    Point at;
    uint16_t modifiers;
    const char* selected;
  } const clicks[] = {
      {{35, 20}, 0, "1.0 "},
      {{75, 150}, kShiftModifier, "1.0 1.1 2.0 2.1 3.0 3.1 "},
      {{55, 20}, kCommandModifier, "1.0 1.1 2.1 3.0 3.1 "},
      {{15, 150}, 0, "0.1 "},
  };
  for (const auto& click : clicks) {
    UiClick(fWindow, click.at, click.modifiers);
    EXPECT_FALSE(ClickNext());
    EXPECT_EQ(Selected(), click.selected);
    UiIdle(60);
    UiFinish();
  }
}

TEST_F(ListsTest, SecondClickOnTheSameCellIsDouble) {
  UiClick(fWindow, {35, 20}, 0, 2);
  EXPECT_FALSE(ClickNext());
  EXPECT_TRUE(ClickNext());
  EXPECT_EQ(LLastClick(fList), (ListCell{1, 0}));
  // Soon after the double click, but in row 2: another cell starts a new count.
  UiClick(fWindow, {55, 20});
  EXPECT_FALSE(ClickNext());
}

TEST_F(ListsTest, DraggingOutScrolls) {
  LSetSelectionFlags(kListOnlyOne, fList);
  // These points are of the screen, 100 more than local ones each way. The drag starts in row 1
  // and ends at local 130, below the view's bottom of 110, so the list scrolls until the release.
  UiDrag({145, 120}, {230, 120});
  ClickNext();
  EXPECT_GE(LLastClick(fList).v, 5);
  Rect box;
  LRect(&box, LLastClick(fList), fList);
  EXPECT_EQ(box.bottom, 110);
  // A cell out of view has an empty box.
  LRect(&box, {0, 0}, fList);
  EXPECT_TRUE(EmptyRect(&box));
}

TEST_F(ListsTest, KeysMoveTheSelectionAndShowIt) {
  struct {
    uint8_t key;
    // With nothing selected, the down arrow starts at row 0. At row 11, the last, it stays. Page
    // Up goes back by the five rows in view, from 11 to 6.
    const char* selected;
  } const keys[] = {{kDownArrowCharacter, "0.0 "}, {kDownArrowCharacter, "1.0 "},
                    {kEndCharacter, "11.0 "},      {kDownArrowCharacter, "11.0 "},
                    {kPageUpCharacter, "6.0 "},    {kUpArrowCharacter, "5.0 "},
                    {kHomeCharacter, "0.0 "}};
  for (const auto& key : keys) {
    EXPECT_TRUE(LKey(key.key, fList));
    EXPECT_EQ(Selected(), key.selected);
    ListCell cell{0, 0};
    Rect box;
    LGetSelect(true, &cell, fList);
    LRect(&box, cell, fList);
    EXPECT_EQ(box.bottom - box.top, 20) << int{key.key};
  }
  EXPECT_FALSE(LKey('a', fList));
}

TEST_F(ListsTest, BarScrollsTheRows) {
  UiClick(fWindow, {100, 217});  // the lower arrow
  ClickNext();
  Rect box;
  LRect(&box, {1, 0}, fList);
  // Row 1 began at 30; one click on the arrow moved it up by a row of 20.
  EXPECT_EQ(box.top, 10);
}

std::string gDrawn;
void RecordDrawing(int16_t message, Boolean selected, const Rect*, ListCell at, const void*,
                   int16_t, ListRef) {
  gDrawn += (message == kListDraw ? "draw " : "highlight ") + std::to_string(at.v) +
            (selected ? " on\n" : "\n");
}

TEST_F(ListsTest, ListBoxTakesKeysAndClicks) {
  const Rect content{100, 100, 200, 300}, bounds{0, 0, 62, 150};
  WindowRef window;
  CreateNewWindow(kHelpWindow, kWindowStandardHandler, &content, &window);
  ShowWindow(window);
  const ControlRef box = NewListBox(window, &bounds, {20, 5000}, RecordDrawing, false);
  const ListRef list = GetListBoxList(box);
  LAddRow(3, 0, list);
  gDrawn.clear();
  ShowControl(box);
  EXPECT_EQ(gDrawn, "draw 0\ndraw 1\ndraw 2\n");

  SetUserFocusWindow(window);
  SetKeyboardFocus(window, box, kListBoxPart);
  // Lets the events of showing and focusing pass first, so that the log holds only what the key
  // and the click cause.
  RunFor(60);
  gDrawn.clear();
  UiKey("down");
  UiClick(window, {50, 20});
  RunFor(200);
  EXPECT_EQ(gDrawn, "highlight 0 on\nhighlight 0\nhighlight 2 on\n");
  EXPECT_EQ(LLastClick(list), (ListCell{2, 0}));
  DisposeWindow(window);
}

}  // namespace
}  // namespace zv
