/*
 * Drives the page menus of a chart area in two ways: by control-clicks that pick an item by its
 * text, and by running a command number directly. The outcome is read from the page's objects,
 * from the state reported for a command, or from a hash of what is shown. Most tests first draw
 * shapes or insert a chart, because what an item may do depends on the selection. The last test
 * needs no area and checks how item numbers map to commands and back.
 */
#include "chart/menus/page_menus.h"

#include <array>

#include "chart/document/objects/common_looks.h"
#include "chart/editor/chart_parts.h"
#include "chart/menus/item_numbers.h"
#include "chart/menus/page_commands.h"
#include "platform/draw/fonts.h"
#include "resources/charts/menus.h"
#include "tests/chart/editor/area_fixture.h"

namespace zv {
namespace {

class PageMenusTest : public ChartAreaTest {
 protected:
  void SetUp() override {
    ChartAreaTest::SetUp();
    InstallPageMenus();
  }
  // A command without a state counts as not possible, so a false answer does not tell a disabled
  // item from an unknown one. Where that matters, a test asks for the state itself, as for the
  // third axis below.
  bool IsPossible(int32_t command) {
    const auto state = GetPageCommandState(PageState(*area), command);
    return state && state->isPossible;
  }
  // Puts a chart of 300 by 200 pixels 20 pixels in from the page's top left corner. Page
  // coordinates grow upwards, hence the subtraction from the top. The new chart becomes the
  // selection, which the checks after it rely on.
  void InsertChart(uint8_t kind) {
    const DocRect& page = Page().GetSize().extent;
    const DocRect place{page.top - 20 * kUnitsPerPixel, page.left + 20 * kUnitsPerPixel,
                        page.top - 220 * kUnitsPerPixel, page.left + 320 * kUnitsPerPixel};
    ChartChange change(Page(), ChartUndoKind::kInsert);
    change.Select({change.Add(MakeChart(place, ChartRecord::Sample(kind, {0, 0, 200, 300})))});
  }
};

TEST_F(PageMenusTest, TheMenuUnderTheMouseChangesWhatIsSelected) {
  // The rectangles span 20 to 120 and 60 to 160 across, so they overlap, and a click at 30 across
  // meets the first one alone.
  for (const int left : {20, 60}) {
    area->SetTool(kRectangleTool);
    Drag({left, 30}, {left + 100, 90});
  }
  // The list runs from back to front, so entry 0 is the rectangle drawn first. Its id is kept
  // because its place in the list changes below.
  const int32_t back = Page().GetObjects()[0]->id;
  Page().Select({back});
  // The item is named before the click, since the click is what brings up the popup that needs the
  // answer.
  const auto choose = [&](int h, int v, std::string_view item) {
    UiPopup(item);
    Click(h, v, kControlModifier);
  };
  const auto line = [&] { return Page().Find(back)->As<ChartObject::Rectangle>()->line; };
  // A line of four pixels gives Hairline something to change.
  SetLook(Page(), Look::kLineWidth, {.number = 4 * kPixelWidth});
  choose(30, 31, "Hairline");
  EXPECT_EQ(line().width, kHairline);
  Shot("page-menu");
  choose(30, 31, "Bring to Front");
  EXPECT_EQ(Page().GetObjects().back()->id, back);
  choose(30, 31, "Duplicate");
  EXPECT_EQ(Page().GetObjects().size(), 3u);
  // The click lands well away from the two rectangles drawn. Three objects then become one group,
  // and ungrouping gives three again.
  choose(500, 300, "Select All");
  choose(30, 31, "Group");
  ASSERT_EQ(Page().GetObjects().size(), 1u);
  choose(30, 31, "Ungroup");
  EXPECT_EQ(Page().GetObjects().size(), 3u);

  area->SetTool(kTextTool);
  Click(50, 200);
  Type("Our partners");
  Key("escape");
  const int32_t text = Page().GetObjects().back()->id;
  const auto face = [&] {
    return Page().Find(text)->As<ChartObject::Text>()->styles.at(0).style.face;
  };
  // A face item toggles its own bit: plain becomes bold, then bold and italic, and a second Bold
  // takes away bold but leaves italic.
  choose(60, 198, "Bold");
  choose(60, 198, "Italic");
  EXPECT_EQ(face(), kFaceBold | kFaceItalic);
  choose(60, 198, "Bold");
  EXPECT_EQ(face(), kFaceItalic);

  area->SetTool(kTextTool);
  Click(50, 240);
  Type("Our customers");
  Key("escape");
  const int32_t plain = Page().GetObjects().back()->id;
  Page().Select({text, plain});
  // One text is italic and the other plain, so neither is bold and Bold is added to both. Now that
  // they share it, choosing it again removes it from both.
  choose(60, 198, "Bold");
  EXPECT_EQ(face(), kFaceBold | kFaceItalic) << "what differs stays";
  EXPECT_EQ(GetCommonLook(Page().GetSelected(), Look::kFontFace).value.number, kFaceBold);
  choose(60, 198, "Bold");
  EXPECT_EQ(face(), kFaceItalic);
}

// What each item needs of the selection.
TEST_F(PageMenusTest, OfferWhatIsPossible) {
  EXPECT_FALSE(IsPossible(kGroupOnPageCommand));
  EXPECT_FALSE(IsPossible(kExportPageCommand)) << "the page is empty";
  area->SetTool(kRectangleTool);
  Drag({20, 30}, {120, 90});
  EXPECT_TRUE(IsPossible(kRoundCornersCommand));
  EXPECT_TRUE(IsPossible(kExportSelectionCommand));
  EXPECT_FALSE(IsPossible(kGroupOnPageCommand)) << "it takes two";
  EXPECT_FALSE(IsPossible(kChartLegendCommand));
  // Names an item by its place, the third in whichever menu holds kOtherSizeCommand.
  EXPECT_FALSE(IsPossible(MenuCommand(MenuOfCommand(kOtherSizeCommand), 3))) << "it has no text";
  InsertChart(kPieChart);
  EXPECT_TRUE(IsPossible(kChartLegendCommand));
  EXPECT_FALSE(IsPossible(kFirstAxisCommand));
  InsertChart(kColumnsInSpace);
  EXPECT_TRUE(IsPossible(kFirstAxisCommand));
  // The axis commands follow one another, so adding 2 to the first gives the third.
  const auto thirdAxis = GetPageCommandState(PageState(*area), kFirstAxisCommand + 2);
  ASSERT_TRUE(thirdAxis);
  EXPECT_EQ(thirdAxis->name, "Value Axis\xC9");
  Page().SelectAll();
  EXPECT_TRUE(IsPossible(kGroupOnPageCommand));
  // A page that can't be stored refuses grouping even with enough objects selected, while copying
  // stays possible.
  Page().SetCanBeStored(false);
  EXPECT_FALSE(IsPossible(kGroupOnPageCommand));
  EXPECT_TRUE(IsPossible(kCopyFromPageCommand));
}

TEST_F(PageMenusTest, ChangeTheTextThatIsWritten) {
  area->SetTool(kTextTool);
  Click(50, 100);
  Type("Our ");
  // The item runs between two pieces of typing with no characters selected. The first four
  // characters keep their style, and a second style run starts with the next one typed.
  ASSERT_TRUE(RunPageCommand(*area, MenuCommand(8202, 2)));
  Type("partners");
  Key("escape");
  const auto& styles = Page().GetObjects().at(0)->As<ChartObject::Text>()->styles;
  ASSERT_EQ(styles.size(), 2u) << "what is typed next is bold";
  EXPECT_EQ(styles[1].style.face, kFaceBold);
}

TEST_F(PageMenusTest, GiveTheSelectedChartAnotherKind) {
  InsertChart(kColumnChart);
  const auto kind = [this] { return Page().GetObjects().at(0)->GetChart()->Kind(); };
  UiPopup("Pie");
  Click(120, 120, kControlModifier);
  EXPECT_EQ(kind(), kPieChart);
  Page().GetSteps().Undo();
  EXPECT_EQ(kind(), kColumnChart);
}

// Whatever an item does is taken back, to the last pixel.
TEST_F(PageMenusTest, ChangesAreTakenBack) {
  // The tool's number shifts each shape and sets its colour, so no two look the same and a change
  // in their order can show in the pixels.
  for (const ChartTool tool : {kRectangleTool, kLineTool, kOvalTool}) {
    area->SetTool(tool);
    Drag({20 + 30 * tool, 30}, {120 + 30 * tool, 90});
    SetLook(Page(), Look::kFillStyle, {.number = kPlainStyle, .pattern = kSolidFlag});
    SetLook(Page(), Look::kFillColour, {.number = 0x40 * tool});
  }
  constexpr int32_t kCommands[] = {kDuplicateOnPageCommand,
                                   kClearOnPageCommand,
                                   kObjectsToBackCommand,
                                   kGroupOnPageCommand,
                                   MenuCommand(MenuOfCommand(kOtherWidthCommand), 4),
                                   MenuCommand(8216, 4)};
  for (const int32_t command : kCommands) {
    // Sending the whole selection to the back would leave the order as it was, so that command
    // gets the frontmost object alone.
    const auto select = [this, command] {
      Page().SelectAll();
      if (command == kObjectsToBackCommand) Page().Select({Page().GetObjects().back()->id});
    };
    select();
    Serve();
    const uint64_t before = Shown();
    ASSERT_TRUE(RunPageCommand(*area, command)) << MenuOfCommand(command);
    Serve();
    const uint64_t after = Shown();
    // Without this, a command that does nothing would pass the comparison after the undo.
    EXPECT_NE(after, before) << MenuOfCommand(command) << "/" << ItemOfCommand(command);
    Page().GetSteps().Undo();
    // The selection is made again so that it is the same in both pictures compared.
    select();
    Serve();
    EXPECT_EQ(Shown(), before) << MenuOfCommand(command) << "/" << ItemOfCommand(command);
  }
}

TEST_F(PageMenusTest, MethodsForbidItems) {
  area->SetTool(kRectangleTool);
  Drag({20, 30}, {120, 90});
  // The list has no effect until areOn is set, which is why Duplicate is still possible just after
  // this. Item 0 stands for a whole menu: Round Corners is refused although its own number is not
  // listed.
  area->limits.forbidden = {kDuplicateOnPageCommand,
                            MenuCommand(MenuOfCommand(kRoundCornersCommand), 0)};
  EXPECT_TRUE(IsPossible(kDuplicateOnPageCommand));
  area->limits.areOn = true;
  // Running a forbidden command directly fails too, so the limit does not rest on the menu being
  // greyed.
  EXPECT_FALSE(RunPageCommand(*area, kDuplicateOnPageCommand));
  EXPECT_FALSE(IsPossible(kRoundCornersCommand)) << "nor anything else of its menu";
  EXPECT_TRUE(IsPossible(kCopyFromPageCommand));
}

// The thousands of a number choose the menu and the rest the item: 7002 is item 2 of menu 8200 and
// 13005 item 5 of menu 8206. Some don't follow this, such as 12005, which is item 4 of menu 8205.
// Numbers that name no item give 0.
TEST(PageMenuNumbersTest, NameItems) {
  constexpr struct {
    int32_t number, command;
  } kKnown[] = {{1003, kSavePageFileCommand},
                {1013, kInsertPageFileCommand},
                {2001, kUndoOnPageCommand},
                {4006, kChartLegendCommand},
                {4010, kChartOptionsCommand},
                {4012, kChartDepthCommand},
                {7002, MenuCommand(8200, 2)},
                {12005, MenuCommand(8205, 4)},
                {13005, MenuCommand(8206, 5)},
                {24006, kAlignOnPageCommand},
                {50001, kAboutChartsCommand},
                {24000, MenuCommand(8217, 0)},
                {51000, 0},
                {7, 0}};
  for (const auto& [number, command] : kKnown)
    EXPECT_EQ(PageCommandOfNumber(number), command) << number;
  // Goes from command to number and back. Items 3, 4 and 6 of menu 8205 lie around the place where
  // number and item differ, so a wrong shift there shows.
  for (const int32_t command :
       {kSavePageFileCommand, kChartDepthCommand, kUpdateChartCommand, kAlignOnPageCommand,
        kAboutChartsCommand, MenuCommand(8205, 3), MenuCommand(8205, 4), MenuCommand(8205, 6)})
    EXPECT_EQ(PageCommandOfNumber(NumberOfPageCommand(command, false)), command);
  EXPECT_EQ(NumberOfPageCommand(kChartDepthCommand, true), 4012);
}

}  // namespace
}  // namespace zv
