// The dialogs with the options of the kinds, as their users meet them.
#include "chart/drawing/options/kind_options.h"

#include <gtest/gtest.h>

#include "chart/drawing/kinds/chart_kind.h"
#include "forms/model/layout/form_reader.h"
#include "forms/runtime/entry/entry_dialog.h"
#include "platform/ui/ui_test.h"
#include "shell/dialogs.h"
#include "tests/chart/drawing/chart_fixture.h"
#include "tests/forms/model/runtime/control_fixture.h"

namespace zv {
namespace {

class KindOptionsTest : public ControlTest {
 protected:
  KindOptionsTest() {
    InstallFormReader();
    InstallDialogForms();
    // Lets the scripts name objects of the dialog in front, such as vOK.
    UiSetResolver(FindObjectOfFrontDialog);
  }

  // What the chart's options are after the user's steps, and in between.
  std::vector<std::vector<int32_t>> Play(ChartRecord& chart, const std::string& script) {
    std::vector<std::vector<int32_t>> shown;
    // The script is taken in first, because RunKindOptions returns when the dialog has closed. The
    // callback notes the options at each report, and UiFinish gives an empty text when all steps
    // went well.
    EXPECT_TRUE(UiRun(script));
    fChanged = RunKindOptions(chart, [&] { shown.push_back(chart.settings.options); });
    EXPECT_EQ(UiFinish(), "");
    return shown;
  }

  bool fChanged = false;
  const ChartData fData = NumbersData({{3, 5, 4}, {1, 2, 6}});
};

TEST_F(KindOptionsTest, TheChartFollowsEachChange) {
  ChartRecord chart = MakeChart(kColumnChart, fData, 300, 200);
  using Options = std::vector<int32_t>;
  // Three clicks before the OK bring four reports, because the third number goes to 100 in a
  // report of its own, before the second goes from 1 to 2.
  EXPECT_EQ(Play(chart,
                 "click obj \"vHoriz\"\nclick obj \"vStack\"\nclick obj \"vProp\"\n"
                 "click obj \"vOK\"\n"),
            (std::vector<Options>{{1, 0, 0, 25}, {1, 1, 0, 25}, {1, 1, 100, 25}, {1, 2, 100, 25}}));
  EXPECT_TRUE(fChanged);
}

TEST_F(KindOptionsTest, CancelPutsTheChartBack) {
  ChartRecord chart = MakeChart(kLineChart, fData, 300, 200);
  const auto shown = Play(chart, "click obj \"vRb1\"\nclick obj \"vStack\"\nkey escape\n");
  EXPECT_FALSE(fChanged);
  // Two clicks, and a third report when Escape puts the options back, so whoever follows the chart
  // sees that as well.
  ASSERT_EQ(shown.size(), 3u);
  EXPECT_EQ(chart.Kind(), kLineChart);
  EXPECT_EQ(shown.back(), (std::vector<int32_t>{0, 0, 1}));
}

TEST_F(KindOptionsTest, EveryDialogKeepsWhatNobodyTouches) {
  for (const uint8_t kind : {1, 2, 3, 4, 5, 6, 8, 100, 101, 102, 103, 104, 105}) {
    ChartRecord chart = MakeChart(kind, fData, 300, 200);
    EXPECT_TRUE(HasKindOptions(chart)) << int{kind};
    // No report at all means that the dialog, filled from the chart and closed by OK, found
    // nothing different to set.
    EXPECT_TRUE(Play(chart, "click obj \"vOK\"\n").empty()) << int{kind};
    EXPECT_FALSE(fChanged) << int{kind};
  }
}

}  // namespace
}  // namespace zv
