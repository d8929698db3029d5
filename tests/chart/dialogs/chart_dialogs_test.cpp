// The dialogs of charts on a page, as their users meet them.
#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <string_view>
#include <vector>

#include "chart/building/creation_dialog.h"
#include "chart/document/chart_change.h"
#include "chart/document/objects/common_looks.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/text/tab_table.h"
#include "chart/drawing/plot/chart_calendar.h"
#include "chart/editor/chart_area.h"
#include "chart/menus/page_commands.h"
#include "forms/model/layout/form_reader.h"
#include "forms/runtime/entry/entry_dialog.h"
#include "platform/ui/ui_scrap.h"
#include "platform/ui/ui_test.h"
#include "resources/charts/menus.h"
#include "shell/dialogs.h"
#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

// Opens dialogs with the steps of a user already waiting, and checks what they leave in a chart or
// on its page. ShowChart comes first in tests of a page: it makes a hidden one with a single
// sample chart, and area is null before. Play hands over the steps, runs the command that opens
// the dialog and expects that no step failed. The helpers mark the page as saved after preparing
// it, so IsChanged speaks of the dialogs alone.
class ChartDialogsTest : public ControlTest {
 protected:
  ChartDialogsTest() {
    InstallFormReader();
    InstallDialogForms();
    // Lets steps name an object, as in click obj "vOK"; the name is looked up in the dialog in
    // front.
    UiSetResolver(FindObjectOfFrontDialog);
  }
  ~ChartDialogsTest() override { ChartArea::CloseHidden(); }

  void ShowChart(uint8_t kind) {
    // Closes the page before, so a loop over many kinds keeps one page at a time. References taken
    // from Page() or Settings() don't outlive this call.
    ChartArea::CloseHidden();
    area = ChartArea::MakeHidden();
    ChartRecord chart = ChartRecord::Sample(kind, {0, 0, 200, 300});
    chart.settings.legend.shown = true;
    // The sample was laid out before its legend was shown, so it is laid out again to make room
    // for it.
    chart.Layout();
    {
      // The change lasts until the end of this block. MarkSaved must come after it, or the page
      // would count as changed before a dialog opens.
      ChartChange change(Page(), ChartUndoKind::kInsert);
      change.Select({change.Add(
          MakeChart({0, 0, -200 * kUnitsPerPixel, 300 * kUnitsPerPixel}, std::move(chart)))});
    }
    Page().MarkSaved();
  }
  void SetData(ChartData data) {
    {
      ChartChange change(Page(), ChartUndoKind::kChart);
      ASSERT_EQ(change.Edit(size_t{0}).EditChart()->SetData(std::move(data)), kChartOk);
    }
    Page().MarkSaved();
  }
  // Of all series.
  void SetValues(const std::vector<double>& values) {
    ChartData data = Page().GetObjects().at(0)->GetChart()->Data();
    for (ChartSeries& series : data.series) series.values = ChartValueList::Of(values);
    SetData(std::move(data));
  }
  ChartDocument& Page() { return area->GetDocument(); }
  // Refers into the object that is on the page now. Ask again after a dialog, since an edit or an
  // undo can put another object in its place.
  const ChartSettings& Settings() { return Page().GetObjects().at(0)->GetChart()->settings; }
  // Answers the page's size and the bytes of its picture as one string, so that two states can be
  // compared. The size is part of it because a page can grow without any object looking different.
  std::string Shown() {
    const OwnedHandle picture = DrawPagePicture(Page().GetObjects());
    const DocRect& page = Page().GetSize().extent;
    return std::to_string(page.Width()) + "x" + std::to_string(page.Height()) +
           std::string(*picture, static_cast<size_t>(GetHandleSize(picture.get())));
  }
  void Play(int32_t command, const std::string& steps) {
    // The steps are handed over before the command runs, because the command returns only when its
    // dialog is closed.
    EXPECT_TRUE(UiRun(steps));
    EXPECT_TRUE(RunPageCommand(*area, command));
    EXPECT_EQ(UiFinish(), "");
  }

  // Whoever cancels a dialog, or takes it back, has the page from before. Whoever only looks at it
  // changes nothing.
  void ExpectTakenBack(int32_t command, const std::string& steps) {
    const std::string before = Shown();
    // A bare OK comes first: a dialog that writes back what it shows, rounded or worked out anew,
    // would mark the page as changed here.
    Play(command, "click obj \"vOK\"\n");
    EXPECT_FALSE(Page().IsChanged());
    Play(command, steps + "key escape\n");
    EXPECT_FALSE(Page().IsChanged());
    // The strings are compared inside EXPECT_TRUE because EXPECT_EQ would print both pictures,
    // byte by byte, when they differ.
    EXPECT_TRUE(Shown() == before);
    Play(command, steps + "click obj \"vOK\"\n");
    EXPECT_TRUE(Page().IsChanged());
    EXPECT_FALSE(Shown() == before);
    // A single undo has to take back everything the dialog did, however many fields were changed.
    Page().GetSteps().Undo();
    EXPECT_TRUE(Shown() == before);
  }

  ChartArea* area = nullptr;
};

constexpr uint8_t kAllKinds[] = {kAreaChart,    kColumnChart,  kPictureChart,   kLineChart,
                                 kPieChart,     kPolarChart,   kPointChart,     kColumnsInSpace,
                                 kLinesInSpace, kAreasInSpace, kSurfaceInSpace, kTrianglesInSpace,
                                 kSpikesInSpace};

TEST_F(ChartDialogsTest, LeaveThePageAsItWas) {
  const std::string title = "click obj \"vName\"\ntype \"Sold\"\n";
  const struct {
    int32_t command;
    std::string steps, inSpace = {};  // empty: the same
  } kDialogs[] = {
      {kChartLegendCommand,
       "click obj \"vOrder\"\nclick obj \"vrb5\"\nclick obj \"vTitle\"\ntype \"!\"\n"},
      {kChartDepthCommand, "type \"40\"\n"},
      {kChartValueLabelsCommand, "popup 2\nclick obj \"vPosition\"\n"},
      {kFirstAxisCommand, "click obj \"vReverse\"\n",
       "popup \"Beside the axis\"\nclick obj \"vPosition\"\n"},
      {kFirstAxisCommand + 1, "click obj \"vReverse\"\ntype \"-50\"\n",
       "popup \"Beside the axis\"\nclick obj \"vPosition\"\n"},
      {kFirstAxisCommand + 2, "", "type \"-50\"\n"},
      {kFirstGridCommand + 1, "click obj \"vMajor\"\nclick obj \"vMinor\"\n"},
      {kFirstTitleCommand, title},
      {kFirstTitleCommand + 1, title},
  };
  for (const auto& dialog : kDialogs)
    for (const uint8_t kind : kAllKinds) {
      SCOPED_TRACE(testing::Message() << MenuOfCommand(dialog.command) << "/"
                                      << ItemOfCommand(dialog.command) << " of " << int{kind});
      ShowChart(kind);
      const auto state = GetPageCommandState(PageState(*area), dialog.command);
      // Not every kind has every dialog. The row of the third axis relies on this: it has no steps
      // for charts in the plane, and a dialog closed without a step would fail the checks for a
      // change.
      if (!state || !state->isPossible) continue;
      const std::string steps =
          IsChartInSpace(kind) && !dialog.inSpace.empty() ? dialog.inSpace : dialog.steps;
      ExpectTakenBack(dialog.command, steps);
      // Stops at the first pair that fails. There are 9 rows and 13 kinds, and one fault in a
      // shared dialog would otherwise be reported many times.
      if (HasFailure()) return;
    }
}

TEST_F(ChartDialogsTest, OfShapesAndThePageAreTakenBack) {
  constexpr struct {
    int32_t command;
    const char* steps;
  } kDialogs[] = {{kRoundCornersCommand, "type \"30\"\n"},
                  {kAlignOnPageCommand, "click obj \"v1\"\nclick obj \"h3\"\n"},
                  {kPageSettingsCommand, "type \"1500\"\nkey tab\n"}};
  for (const auto& [command, steps] : kDialogs) {
    SCOPED_TRACE(testing::Message() << MenuOfCommand(command) << "/" << ItemOfCommand(command));
    ShowChart(kColumnChart);
    {
      ChartChange change(Page(), ChartUndoKind::kInsert);
      std::vector<int32_t> ids;
      // Two boxes at different places give the align dialog something to move. The offset is
      // subtracted from the top because heights grow upwards: 200 means 200 pixels right of the
      // page's left edge and 200 below its top.
      for (const int32_t at : {10, 200}) {
        DocRect place{0, 0, -80 * kUnitsPerPixel, 99 * kUnitsPerPixel};
        const DocRect& page = Page().GetSize().extent;
        place.Offset(page.left + at * kUnitsPerPixel, page.top - at * kUnitsPerPixel);
        ChartObject box = MakeRectangle(place);
        UseSettings(box, Page().settings);
        ids.push_back(change.Add(std::move(box)));
      }
      // Only the boxes are selected, not the chart, so the commands for shapes work on them.
      change.Select(ids);
    }
    Page().MarkSaved();
    ExpectTakenBack(command, steps);
  }
}

TEST_F(ChartDialogsTest, TakeWhatIsTyped) {
  ShowChart(kColumnChart);
  // The 2 goes to the field that has the caret when the dialog opens. In vCross, End and Backspace
  // remove a single character, so 12 comes out only if the field showed one.
  Play(
      kFirstAxisCommand,
      "type \"2\"\nclick obj \"vCross\"\nkey end\nkey backspace\ntype \"12\"\nclick obj \"vOK\"\n");
  const ChartAxis& categories = Settings().axes[kCategoryAxis];
  EXPECT_EQ(categories.labelStep, 2);
  EXPECT_FALSE(categories.autoLabelStep) << "who types a number wants it";
  EXPECT_EQ(categories.crossing, 12);

  // On a logarithmic scale the limit 0.01 is kept as its exponent, -2, because ten to the power of
  // -2 is 0.01.
  Play(kFirstAxisCommand + 1, "click obj \"vLog\"\ntype \"0.01\"\nclick obj \"vOK\"\n");
  EXPECT_EQ(Settings().scale.kind, kLogarithmicScale);
  EXPECT_NEAR(Settings().scale.minimum, -2, 1e-9) << "limits are kept as exponents";
  // Zero has no logarithm, so the typed number is passed over and the limit stays at -2.
  Play(kFirstAxisCommand + 1, "type \"0\"\nclick obj \"vOK\"\n");
  EXPECT_NEAR(Settings().scale.minimum, -2, 1e-9);
  // The crossing was 12 on the linear scale and becomes about 1.079, the exponent of 12. The axis
  // stays where it was.
  EXPECT_NEAR(Settings().axes[kCategoryAxis].crossing, std::log10(12), 1e-9) << "at the same value";
  Play(kFirstAxisCommand + 1, "click obj \"vLog\"\nclick obj \"vOK\"\n");
  EXPECT_NEAR(Settings().scale.minimum, 0.01, 1e-9) << "his own limits stay";
  EXPECT_FALSE(Settings().scale.autoMinimum);
  // Here the scale is linear again, so -50 is a valid limit until the click on vLog. It can't be
  // turned into an exponent, and the minimum goes back to automatic.
  Play(kFirstAxisCommand + 1, "type \"-50\"\nclick obj \"vLog\"\nclick obj \"vOK\"\n");
  EXPECT_TRUE(Settings().scale.autoMinimum) << "powers of ten have no such limit";
  EXPECT_GE(Settings().scale.minimum, 0);

  ShowChart(kPointChart);
  // The popup step stands before the click that opens the menu, since the click doesn't return
  // until something is chosen. The two formats differ so that a mix-up of the fields would show.
  Play(kChartTipsCommand,
       "click obj \"vXName\"\ntype \"##0.0\"\npopup \"##0.00\"\nclick obj \"vFormat\"\n"
       "click obj \"vOK\"\n");
  EXPECT_EQ(Settings().tips.xFormat.text, "##0.0");
  EXPECT_EQ(Settings().tips.format.text, "##0.00");
}

// What was typed stays in the field that has the caret, and must not count again.
TEST_F(ChartDialogsTest, WorkValuesOutAgain) {
  ShowChart(kColumnChart);
  Play(kFirstAxisCommand, "type \"2\"\nclick obj \"vChFreq\"\nclick obj \"vOK\"\n");
  EXPECT_TRUE(Settings().axes[kCategoryAxis].autoLabelStep);
  Play(kFirstAxisCommand + 1, "type \"-50\"\nclick obj \"vChMin\"\nclick obj \"vOK\"\n");
  EXPECT_TRUE(Settings().scale.autoMinimum);
  EXPECT_GE(Settings().scale.minimum, 0);
  // Two clicks turn the logarithmic scale on and off again, and the number under the caret is
  // rewritten each time. Neither that nor the idle time after it may count as typing, so the
  // minimum stays automatic.
  Play(kFirstAxisCommand + 1,
       "click obj \"vLog\"\nclick obj \"vLog\"\nidle 5\nclick obj \"vOK\"\n");
  EXPECT_TRUE(Settings().scale.autoMinimum);
}

// The beginning of a number may be no limit yet.
TEST_F(ChartDialogsTest, LetUsersFinishANumber) {
  ShowChart(kColumnChart);
  Play(kFirstAxisCommand + 1, "type \"100\"\nkey tab\ntype \"200\"\nclick obj \"vOK\"\n");
  ASSERT_EQ(Settings().scale.maximum, 200);
  // On the way to 300 the field holds 3 and then 30, both below the minimum of 100. If each of
  // them were applied as a limit, the minimum would have to give way and 100 would be lost.
  Play(kFirstAxisCommand + 1, "key tab\ntype \"300\"\nclick obj \"vOK\"\n");
  EXPECT_EQ(Settings().scale.minimum, 100);
  EXPECT_EQ(Settings().scale.maximum, 300);
}

// The caret stands in a number that is worked out, and changes with the rest.
TEST_F(ChartDialogsTest, LeaveWhatNobodyHasTyped) {
  ShowChart(kColumnChart);
  SetValues({-5, 7, 3});
  // The double click selects the whole number, so that typing replaces it. The minimum is still
  // automatic and follows the wide steps of a scale up to 10000, which puts it below -100 although
  // the lowest value is -5.
  Play(kFirstAxisCommand + 1, "click obj \"vEdMax\" x2\ntype \"10000\"\nclick obj \"vOK\"\n");
  ASSERT_LT(Settings().scale.minimum, -100);
  // The dialog opens with that large negative minimum under the caret. When the maximum becomes
  // automatic, the minimum must be worked out anew; taking the old text for typed input would fix
  // it below -100.
  Play(kFirstAxisCommand + 1, "click obj \"vChMax\"\nclick obj \"vReverse\"\nclick obj \"vOK\"\n");
  EXPECT_TRUE(Settings().scale.autoMaximum);
  EXPECT_TRUE(Settings().scale.autoMinimum);
  EXPECT_GT(Settings().scale.minimum, -100);
}

TEST_F(ChartDialogsTest, TakeOnlyDatesThatWereTyped) {
  ShowChart(kColumnChart);
  ChartData data;
  // The dates are written with the month first, as 3/20/2005 shows. A value axis with dates gets a
  // date scale by itself.
  ASSERT_EQ(ReadTabTable("\tDue\rRoof\t3/20/2005\rWalls\t8/4/2005\rDoors\t11/9/2005\r", data), 0);
  SetData(std::move(data));
  ASSERT_EQ(Settings().scale.kind, kDateScale);
  const double before = Settings().scale.minimum;
  Play(kFirstAxisCommand + 1,
       "popup \"Years\"\nclick obj \"vLiMajU\"\nclick obj \"vReverse\"\nclick obj \"vOK\"\n");
  EXPECT_EQ(Settings().scale.majorUnit, kYearUnit);
  EXPECT_TRUE(Settings().scale.autoMinimum);
  EXPECT_LT(Settings().scale.minimum, before) << "where the year begins";
  // Also month first: ChartDayOf takes day, month and year, so the expected day is the first of
  // February.
  Play(kFirstAxisCommand + 1, "type \"02/01/2004\"\nclick obj \"vOK\"\n");
  EXPECT_FALSE(Settings().scale.autoMinimum);
  EXPECT_EQ(Settings().scale.minimum, ChartDayOf({1, 2, 2004}));
}

// A minimum of three tenths has more digits than the dialog shows.
TEST_F(ChartDialogsTest, LeaveWhatTheyShowWithFewerDigits) {
  ShowChart(kLineChart);
  SetValues({0.35, 0.8, 1.2});
  ASSERT_NEAR(Settings().scale.minimum, 0.3, 1e-9);
  // Makes sure that the case arises: the limit is close to 0.3 but not the same double. If the
  // dialog read its own 0.3 back, it would see a new number and turn the automatic minimum off.
  ASSERT_NE(Settings().scale.minimum, 0.3);
  Play(kFirstAxisCommand + 1, "click obj \"vOK\"\n");
  EXPECT_TRUE(Settings().scale.autoMinimum);
  EXPECT_FALSE(Page().IsChanged());
}

TEST_F(ChartDialogsTest, TurnTitlesWithTheirAxes) {
  ShowChart(kColumnChart);
  const auto direction = [this](ChartAxisNumber axis) {
    return int{Settings().axes[axis].title.orientation};
  };
  const int across = direction(kCategoryAxis), upwards = direction(kValueAxis);
  // If both titles ran the same way, the exchange checked below could not be seen.
  ASSERT_NE(across, upwards);
  Play(kChartOptionsCommand, "click obj \"vHoriz\"\nclick obj \"vOK\"\n");
  EXPECT_EQ(direction(kCategoryAxis), upwards);
  EXPECT_EQ(direction(kValueAxis), across);
}

// Alerts are refused here.
TEST_F(ChartDialogsTest, AskBeforeTheKindChanges) {
  const auto kind = [this] { return Page().GetObjects().at(0)->GetChart()->Kind(); };
  constexpr int32_t kPie = kFirstKindInPlaneCommand + 3;
  ShowChart(kColumnChart);
  Page().settings.alerts = true;
  // Nothing changes, yet Play still expects RunPageCommand to answer true: a refused alert counts
  // as a command that was carried out.
  Play(kPie, "");
  EXPECT_EQ(kind(), kColumnChart);
  Page().settings.alerts = false;
  Play(kPie, "");
  EXPECT_EQ(kind(), kPieChart);
}

// Fields of points stand in two lists. What leaves one of them moves nothing to the other.
TEST_F(ChartDialogsTest, KeepTheAxesOfPointsApart) {
  constexpr std::string_view kTable =
      "Place\tWeek\tSold\tMonth\tMade\rHere\t1\t10\t2\t30\rThere\t3\t20\t4\t40";
  ScrapRef scrap;
  ClearCurrentScrap();
  // The reference is fetched after the scrap is cleared, because clearing makes earlier references
  // invalid.
  ASSERT_EQ(GetCurrentScrap(&scrap), 0);
  ASSERT_EQ(PutScrapFlavor(scrap, "TEXT"_4, 0, static_cast<int32_t>(kTable.size()), kTable.data()),
            0);
  // The dialog is called directly and not through a page command, so the steps are handed over
  // here and not by Play.
  EXPECT_TRUE(
      UiRun("click obj \"typeE\"\nclick obj \"vClip\"\n"
            "click obj \"vListF\" 1 x2\nclick obj \"vListF\" 2 x2\nclick obj \"vListF\" 3 x2\n"
            "click obj \"vListF\" 4 x2\nclick obj \"vListF\" 5 x2\n"
            "click obj \"vXAxisLst\" 1\nclick obj \"vDelListX\"\n"
            "click obj \"vListF\" 2 x2\nclick obj \"vOK\"\n"));
  ChartRecord chart;
  EXPECT_TRUE(RunNewChartDialog(0, *ChartDocument::Make(), chart));
  EXPECT_EQ(UiFinish(), "");
  std::string names;
  for (size_t i = 0; i < chart.Data().SeriesCount(); ++i)
    names += std::string(chart.Data().names.Text(i)) + " ";
  // Each x field stands before its y field. The lists begin as Week, Month and Sold, Made.
  // Deleting Week leaves Month alone in the first, and Week comes back behind it, so the pairs are
  // Month with Sold and Week with Made.
  EXPECT_EQ(names, "Month Sold Week Made ");
}

}  // namespace
}  // namespace zv
