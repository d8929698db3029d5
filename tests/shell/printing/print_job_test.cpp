/*
 * Runs print jobs in scheduled processes and checks who gets the printer, by a shared log and by
 * the PDF files that appear. A process begun with Start runs at once until it first gives up its
 * turn; MainLoop then lets the processes go on. They append to gLog, which SetUp clears, so the
 * string shows how their steps interleave.
 */
#include "shell/printing/print_job.h"

#include <filesystem>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "tests/shell/shell_fixture.h"
#include "toolbox/graphics/printing/print_session.h"

namespace zv {
namespace {

std::string gLog;

class PrintJobTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    InitScheduler();
    PMTestSink(TestHomeFolder());
    gLog.clear();
  }

  static ProcessNumber Start(void (*main)(), PView name) {
    return StartProcess({.main = main, .name = name});
  }
  static bool IsPrinted(int job) {
    return std::filesystem::exists(TestHomeFolder() + "/job-00" + std::to_string(job) + ".pdf");
  }
};

// One page, with a turn for the others before it ends.
void PrintPage() {
  GetPrintOptions().hidesProgress = true;
  gLog += std::to_string(BeginPrintJob()) + " ";
  if (!HoldsPrintJob() || !PrintPageBegin()) return;
  gLog += "page ";
  // The page is still open here, so the next process asks for the printer while this one holds it.
  Yield();
  PrintPageEnd();
  FinishPrintJob();
  gLog += "printed ";
}

TEST_F(PrintJobTest, OneProcessPrintsAfterTheOther) {
  const ProcessNumber first = Start(PrintPage, "First");
  const ProcessNumber second = Start(PrintPage, "Second");
  EXPECT_EQ(gLog, "0 page ");
  const ProcessNumber third = Start(PrintPage, "Third");
  gProcesses.RequestStop(third);
  for (int pass = 0; pass < 50; ++pass) MainLoop();
  EXPECT_FALSE(IsProcessInUse(first) || IsProcessInUse(second) || IsProcessInUse(third));
  // The third is stopped while it waits: its 128 falls into the turn that the second gives up in
  // the middle of its page, and it leaves before a page begins.
  EXPECT_EQ(gLog, "0 page printed 0 page 128 printed ") << "who is stopped prints nothing";
  EXPECT_TRUE(IsPrinted(2));
  EXPECT_FALSE(IsPrinted(3));
}

TEST_F(PrintJobTest, AProcessThatEndsGivesThePrinterBack) {
  static constexpr auto kBegin = [] {
    GetPrintOptions().hidesProgress = true;
    // Two begins and an open page are left without their ends, so the end of the process has to
    // undo them all.
    BeginPrintJob();
    BeginPrintJob();
    PrintPageBegin();
  };
  Start([] { kBegin(); }, "Ends");
  EXPECT_FALSE(GetPrintSession());
  EXPECT_TRUE(IsPrinted(1)) << "with what it has printed";

  const ProcessNumber stopped = Start(
      [] {
        kBegin();
        while (!gProcesses.MustStop()) Yield();
      },
      "Stopped");
  gProcesses.RequestStop(stopped);
  for (int pass = 0; pass < 10; ++pass) MainLoop();
  EXPECT_FALSE(GetPrintSession());
  EXPECT_FALSE(IsPrinted(2));
  Start(PrintPage, "Next");
  for (int pass = 0; pass < 10; ++pass) MainLoop();
  EXPECT_EQ(gLog, "0 page printed ");
}

TEST_F(PrintJobTest, MarginsCountFromTheEdgesOfThePaper) {
  const auto printable = [] {
    const Rect area = ComputePrintableRect(GetJobPrintRecord());
    return std::to_string(area.left) + "," + std::to_string(area.top) + " " +
           std::to_string(area.right) + "," + std::to_string(area.bottom);
  };
  EXPECT_EQ(printable(), "0,0 559,806");
  // The origin stays at the corner of the printer's own area, so the paper begins at -18: it is
  // 577 + 18 = 595 wide and 824 + 18 = 842 high.
  GetPrintOptions().margins = {0, 0, 0, 0};
  EXPECT_EQ(printable(), "-18,-18 577,824");
  GetPrintOptions().margins = {300, PrintMargins::kOfPrinter, 400, PrintMargins::kOfPrinter};
  Start(
      [] {
        // 300 + 400 = 700 is more than the paper's width of 595, so no page can begin.
        GetPrintOptions().margins = {300, 0, 400, 0};
        gLog += PrintPageBegin() ? "page" : "no room";
        EndPrintJob();
      },
      "Narrow");
  EXPECT_EQ(gLog, "no room");
}

}  // namespace
}  // namespace zv
