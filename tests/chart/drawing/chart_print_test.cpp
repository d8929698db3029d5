// Charts on paper: real text and lines.
#include <gtest/gtest.h>

#include <fstream>

#include "platform/dialogs/printing.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_test.h"
#include "tests/chart/drawing/chart_fixture.h"
#include "tests/platform/draw/draw_world.h"
#include "tests/support/command_output.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Prints into PDF files in the test's home folder, which command line tools then take apart. The
// session, settings and format are made for each test and released after it.
class PrintedCharts : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    ASSERT_NE(OpenProgramResources(), -1);
    PMTestSink(TestHomeFolder());
    PMCreateSession(&fSession);
    PMCreatePrintSettings(&fSettings);
    PMCreatePageFormat(&fFormat);
    PMSetJobName(fSettings, "Charts"_p);
  }
  void TearDown() override {
    PMRelease(fSettings);
    PMRelease(fFormat);
    PMRelease(fSession);
    PMTestSink("");
  }

  // One page with what is drawn; answers the document's path.
  std::string Print(const std::function<void()>& draw) {
    PMSessionBeginDocument(fSession, fSettings, fFormat);
    PMSessionBeginPage(fSession, nullptr, nullptr);
    CGrafPtr port = nullptr;
    PMSessionGetGraphicsContext(fSession, nullptr, &port);
    {
      // Makes the page's port the current one for draw; the block ends this before the page is
      // closed.
      const StPort current(port);
      draw();
    }
    PMSessionEndPage(fSession);
    PMSessionEndDocument(fSession);
    // Jobs are counted from 1 in each test, and the two zeros before the number make three digits
    // for up to nine jobs.
    return TestHomeFolder() + "/job-00" + std::to_string(++fJobs) + ".pdf";
  }

 private:
  PMPrintSession fSession = nullptr;
  PMPrintSettings fSettings = nullptr;
  PMPageFormat fFormat = nullptr;
  int fJobs = 0;
};

TEST_F(PrintedCharts, HaveRealTextAlsoWhereItIsTurned) {
  ChartRecord chart = MakeChart(kColumnChart, NumbersData({{12, 27, 35}, {8, 14, 21}}), 400, 250);
  ChartSettings& settings = chart.settings;
  settings.axes[kCategoryAxis].labels.orientation = kCounterClockwiseText;
  settings.axes[kValueAxis].title.text = "Upward";
  settings.axes[kValueAxis].title.position = 1;
  settings.depthH = -10;
  settings.depthV = 10;
  settings.legend.shown = true;
  chart.Layout();
  // Records the chart as a picture. The world gives the recording a port to draw in and is gone
  // afterwards, while the handle lives on until KillPicture.
  const PicHandle picture = [&] {
    const Rect frame = chart.Bounds();
    const TestWorld world(32, frame);
    const PicHandle recorded = OpenPicture(&frame);
    chart.Draw({0, 0});
    ClosePicture();
    return recorded;
  }();
  // 500 by 312 for a chart with a frame of 400 by 250, so the picture is enlarged by about a
  // quarter.
  const Rect large{100, 40, 412, 540};
  // Braces are evaluated from left to right: job 1 is the chart drawn directly, job 2 its picture.
  // Both are printed before the loop begins.
  for (const std::string& file : {Print([&] {
                                    chart.Draw({50, 50});
                                  }),
                                  Print([&] { DrawPicture(picture, &large); })}) {
    // Letters of enlarged texts stand a little apart.
    std::string text = OutputOf("pdftotext -layout " + file + " -");
    // This also joins "Name 1" to "Name1", which is why the words below have no spaces.
    std::erase(text, ' ');
    for (const char* word : {"Name1", "Name3", "Upward", "Series2", "35"})
      EXPECT_NE(text.find(word), std::string::npos) << word << " in " << text;
    const std::string images = OutputOf("pdfimages -list " + file);
    // The list has two lines of heading, so two line ends mean that the page holds no image and
    // nothing was printed as pixels.
    EXPECT_EQ(std::count(images.begin(), images.end(), '\n'), 2) << images;
    // The seven last characters are like "001.pdf", of which three are the job's number.
    if (const char* folder = std::getenv("ZV_SHOTS"))
      OutputOf("pdftoppm -png -r 100 " + file + " " + folder + "/printed_" +
               file.substr(file.size() - 7, 3));
  }
  KillPicture(picture);
}

}  // namespace
}  // namespace zv
