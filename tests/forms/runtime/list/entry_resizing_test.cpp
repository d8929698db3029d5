/*
 * Changes the size of an entry's window and checks where its objects end up, when the form scrolls
 * instead, and which limits the window gets. Resize sets the window size and then sends an idle
 * message, in which the entry notices the new size and moves its objects. Forms with limits
 * stretch down to a least size and scroll below it, while forms without them scroll from the
 * start. Lists and subforms pass the width on to their rows and footers.
 */
#include "forms/runtime/list/list_records.h"
#include "forms/runtime/list/subform_object.h"
#include "tests/forms/runtime/entry/entry_fixture.h"

namespace zv {
namespace {

// A form of 400 x 300, as the window is.
class EntryResizingTest : public RecordEntryTest {
 protected:
  void InstallLists() override { InstallSubforms(); }
  // The outermost edges are those of bOK at 390 and 290. With the margin of 10 that `size auto 10
  // 10` adds, the form comes to 400 x 300, so the window starts without any difference to share
  // out.
  void ServeSized(const std::string& size) {
    ServeFirms(size + R"(
page 1
field Name at 10,10 380x20 h=grow
field Size at 10,40 140x20
button bOK "OK" at 320,270 70x20 h=move v=move
page 2
field ID at 10,10 380x200 h=grow v=grow
method <<
Alert("form")
>>
)");
  }
  void OpenList() {
    entry = std::make_unique<saisierec_list>(GetTable(kPeople));
    entry->formIndex = 1;
    entry->showScrollBars = true;
    entry->SetWindow(std::make_unique<VFormWindow>(window));
    RecordEntrySendMessage(*entry, kFormOpened);
  }
  void Resize(int16_t width, int16_t height) {
    SizeWindow(window, width, height, true);
    RecordEntrySendMessage(*entry, kFormIdle);
  }
  // Prints left, top, right and bottom, which is not the order of the members in Rect.
  std::string Place(PView name) {
    const Rect& area = Object(name).GetStoredRect();
    return testing::PrintToString(std::vector<int>{area.left, area.top, area.right, area.bottom});
  }
};

constexpr char kResizable[] = "size auto 10 10\nlimits 0..900 x 100..700";

TEST_F(EntryResizingTest, ObjectsOfAllPagesFollowTheEdges) {
  ServeSized(kResizable);
  Open(0);
  entry->GetForm()->eventMask = uint64_t{1} << kEventResize;
  gLog.clear();
  // The window gains 100 in width and 50 in height. What grows moves its right or lower edge by
  // that much, and what moves shifts as a whole: bOK goes from 320, 270 to 420, 320. ID follows
  // although its page is not shown.
  Resize(500, 350);
  EXPECT_EQ(Place("Name"), "{ 10, 10, 490, 30 }");
  EXPECT_EQ(Place("Size"), "{ 10, 40, 150, 60 }");
  EXPECT_EQ(Place("bOK"), "{ 420, 320, 490, 340 }");
  EXPECT_EQ(Place("ID"), "{ 10, 10, 490, 260 }");
  Resize(500, 350);
  // The second call with the same size adds no event, so there is one 29 for the two.
  EXPECT_EQ(gLog, "form29");
  Resize(400, 300);
  EXPECT_EQ(Place("bOK"), "{ 320, 270, 390, 290 }");
}

TEST_F(EntryResizingTest, WhatStandsBeforeASplitterStays) {
  ServeFirms(std::string(kResizable) + R"(
page 1
field Name at 10,10 380x90 h=grow v=grow
splitter sPanes at 10,104 380x6 h=grow
field ID at 10,114 380x146 h=grow v=grow
button bOK "OK" at 320,270 70x20 h=move v=move
)");
  Open(0);
  // Name and ID both grow downwards, but the splitter lies between them. Name therefore keeps its
  // lower edge at 100, and ID takes all of the 100 that are gained, from 260 to 360.
  Resize(500, 400);
  EXPECT_EQ(Place("Name"), "{ 10, 10, 490, 100 }");
  EXPECT_EQ(Place("sPanes"), "{ 10, 104, 490, 110 }");
  EXPECT_EQ(Place("ID"), "{ 10, 114, 490, 360 }");
  EXPECT_GE(entry->window.GetSizeLimits().minimum.v, 124);
}

TEST_F(EntryResizingTest, AFormWithoutSizingOptionsIsScrolled) {
  ServeSized("size auto 10 10");
  Open(0, [](saisierec& opened) { opened.showScrollBars = true; });
  Resize(200, 300);
  EXPECT_EQ(Place("bOK"), "{ 320, 270, 390, 290 }");
  // The form stays 400 wide with 200 of it visible, so 200 are left to scroll.
  EXPECT_EQ(entry->GetMaxScrollH(), 200);
  EXPECT_EQ(entry->window.GetSizeLimits().minimum.h, 0);
  entry->ScrollToH(200, true, VFormContext::ScrollDrawing::kLater);
  // Now just 20 are hidden. The old position of 200 would show empty space behind the form and is
  // pulled back to 20.
  Resize(380, 300);
  EXPECT_EQ(entry->GetScrollH(), 20);
}

TEST_F(EntryResizingTest, BelowItsMinimumItScrollsAndComesBackUnharmed) {
  ServeSized(kResizable);
  // A margin beside the objects, and a width of its own.
  for (const auto& [wanted, narrowest] : {std::pair<int16_t, int>{-10, 135}, {400, 125}}) {
    SCOPED_TRACE(wanted);
    Open(0, [](saisierec& opened) { opened.showScrollBars = true; });
    entry->GetForm()->size.horizontal = wanted;
    Resize(400, 300);
    const std::string before = Place("Name");
    // Both widths are below the minimum, so Name stops at the same edge for each and the rest is
    // reached by scrolling. If the objects shrank further, their old sizes could not be worked out
    // again when the window grows.
    for (const int16_t width : {100, 120}) {
      Resize(width, 300);
      EXPECT_EQ(Object("Name").GetStoredRect().right, narrowest);
      EXPECT_GT(entry->GetMaxScrollH(), 0);
    }
    Resize(400, 300);
    EXPECT_EQ(Place("Name"), before);
    EXPECT_EQ(entry->GetMaxScrollH(), 0);
    Close();
  }
}

TEST_F(EntryResizingTest, TheGrowBoxStopsWhereObjectsWouldBeLost) {
  ServeSized(kResizable);
  Open(0);
  // The points give the vertical place first, so the drag pulls the corner far to the left. It
  // stops at 160: Size cannot shrink and ends at 150, and the margin adds 10.
  UiDrag({395, 495}, {395, 110});
  Feed(*entry);
  EXPECT_EQ(entry->GetVisibleWidth(), 160);
  EXPECT_EQ(Place("Name"), "{ 10, 10, 150, 30 }");

  entry->GetForm()->size.hasFixedHeight = true;
  const EntrySizeLimits limits = entry->window.GetSizeLimits();
  EXPECT_EQ(limits.minimum.v, 300);
  // A fixed height makes both limits the same, in place of the 100 and 700 of the form. The width
  // keeps its own limit.
  EXPECT_EQ(limits.maximum.v, 300);
  EXPECT_EQ(limits.maximum.h, 900);
}

TEST_F(EntryResizingTest, ZoomingStopsAtTheMaximum) {
  ServeSized("size auto 10 10\nlimits 0..450 x 100..320");
  Open(0);
  Point box{90, 100};
  // Searches the title bar from the left for the zoom box, and then goes two further to be inside
  // it.
  for (WindowRef hit; FindWindow(box, &hit) < kInZoomIn && box.h < 500;) ++box.h;
  box.h += 2;
  UiClick(box);
  Feed(*entry);
  // The maximum of 450 x 320 is 50 wider and 20 higher than the form, and bOK has moved by just
  // that.
  EXPECT_EQ(Place("bOK"), "{ 370, 290, 440, 310 }");
}

// Else a price of 1250 is 12 there.
TEST_F(EntryResizingTest, TheLastColumnOfAListScrollsOutOfTheScrollBar) {
  ServeFirms("field Name at 10,10 100x20\n", R"(size auto 0 0
markers header 0 detail 20 break 20 footer 20
field Name at 0,0 400x18
)");
  OpenList();
  for (const int16_t width : {250, 410}) {
    Resize(width, 200);
    // The visible width excludes the scroll bar. In a window of 410 the column of 400 would seem
    // to fit, but the bar takes 15, so 395 are visible and 5 must still scroll.
    EXPECT_EQ(entry->GetMaxScrollH(), 400 - entry->GetVisibleWidth()) << width;
  }
}

TEST_F(EntryResizingTest, TheFooterOfAListFollowsWhereItsRowsScroll) {
  ServeFirms("field Name at 10,10 100x20\n", R"(size auto 0 0
limits 0..900 x 0..900
markers header 0 detail 20 break 20 footer 50
field Name at 0,0 400x18
button bGo "Go" at 310,25 70x20 h=move
)");
  OpenList();
  Resize(250, 200);
  EXPECT_EQ(Place("Name"), "{ 0, 0, 400, 18 }");
  // Of the 250 the scroll bar leaves 235, which is 165 less than the 400 of the rows. The button
  // moves left by that much, from 310 to 145, while the column keeps its width and is scrolled.
  EXPECT_EQ(Place("bGo"), "{ 145, 25, 215, 45 }");
}

TEST_F(EntryResizingTest, TheRowsOfASubformGrowWithIt) {
  ServeFirms(kResizable + std::string(R"(
subform People at 10,10 365x265 table=People list="Rows" h=grow v=grow
)"));
  Open(0);
  // This is a reference to the bounds in the form of the rows, so it shows the new place after the
  // resize, while `before` is a copy of the old one.
  const Rect& town =
      FormFindObjectByName(*ListOfSubform(&Object("People"))->Context().GetForm(), "Town")->bounds;
  const Rect before = town;
  Resize(500, 400);
  EXPECT_EQ(town.right, before.right + 100);
  // The greater height does not stretch the rows, just their width follows the subform.
  EXPECT_EQ(town.bottom, before.bottom);
}

TEST_F(EntryResizingTest, ItsEventWaitsForTheOneThatIsRunning) {
  ServeSized(kResizable);
  Open(0);
  entry->GetForm()->eventMask = uint64_t{1} << kEventResize | uint64_t{1} << kEventClick;
  gLog.clear();
  gInMethod = [this](PView, int32_t event) {
    // The resize event runs this hook too, and without the test it would change the size once
    // more.
    if (event != kEventClick) return;
    Resize(450, 300);
    gLog += " done";
  };
  ClickOn("bOK");
  // The idle message inside the method already sees the new size, yet event 29 comes after "done",
  // as the click is still being handled until then.
  EXPECT_EQ(gLog, "form4 done form29");
}

}  // namespace
}  // namespace zv
