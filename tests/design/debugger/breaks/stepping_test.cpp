/*
 * Runs small methods in the interpreter and checks at which lines the debugger stops. The fixture
 * replaces the callback that shows a stopped line with one that notes the stop and at once answers
 * with the next way from a queue, in place of a user. Stops fills the queue, asks for a trace and
 * runs the source, so stops and answers meet in static members that the callback reaches without a
 * capture.
 */
#include "design/debugger/breaks/stepping.h"

#include <functional>

#include "design/debugger/breaks/break_manager.h"
#include "lang/interp/run/line_watch.h"
#include "lang/interp/run/method_frame.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {
namespace {

class SteppingTest : public MethodsTest {
 protected:
  SteppingTest() {
    AddTestTable();
    AddMethod("Inner", "b:=1\nb:=2");
    AddMethod("Middle", "a:=1\nInner\na:=2");
    AddMethod("Deep", "If ($1>0)\nDeep($1-1)\nEnd if");
    InstallStepping();
    gShowStoppedLine = [](MethodFrame& frame, int32_t line, PView) {
      // Code with id 0 is the source given to Run; the letters of "imd" fit only while Inner,
      // Middle and Deep are added in this order and get consecutive ids.
      gStops += std::string(1, frame.code->id == 0 ? 'o' : "imd"[frame.code->id - kFirstMethod]) +
                std::to_string(line) + " ";
      // With the queue empty the code runs on freely, so a run has at most one stop more than it
      // was given ways.
      const StepWay way = gWays.empty() ? StepWay::kNotAtAll : gWays.front();
      if (!gWays.empty()) gWays.erase(gWays.begin());
      SetStepping(way, CurrentTaskUser()->callStack->TopCall());
      return line;
    };
  }

  // From the first line on.
  static std::string Stops(std::string_view source, std::vector<StepWay> ways) {
    gStops.clear();
    gWays = std::move(ways);
    gDebugger.RequestTrace(TraceReason::kCommand);
    Run(source);
    return gStops;
  }

  static inline std::string gStops;
  static inline std::vector<StepWay> gWays;
};

TEST_F(SteppingTest, GoesIntoOverAndOutOfCalls) {
  using enum StepWay;
  // A number one past the last line is the stop at the end of the code: Inner has two lines, so i3
  // comes before the return to o2.
  const struct {
    const char* source;
    std::vector<StepWay> ways;
    const char* stops;
  } kRuns[] = {
      {"Middle\nc:=1", {}, "o1 "},
      {"Middle\nc:=1", {kNotDeeper, kNotDeeper}, "o1 o2 o3 "},
      {"Middle\nc:=1", {kNextLine, kNextLine, kNextLine, kNotAtAll}, "o1 m1 m2 i1 "},
      {"Middle\nc:=1", {kNextLine, kNextLine, kNextLine, kOut, kOut}, "o1 m1 m2 i1 m3 o2 "},
      // At a method's end, over leads back to the caller.
      {"Inner\nc:=1", {kNextLine, kNotDeeper, kNotDeeper, kNotDeeper}, "o1 i1 i2 i3 o2 "},
      // The same method further in isn't the one that steps.
      {"Deep(3)\nc:=1",
       {kNextLine, kNotDeeper, kNotDeeper, kNotDeeper, kNotDeeper},
       "o1 d1 d2 d3 d4 o2 "},
  };
  for (const auto& run : kRuns) EXPECT_EQ(Stops(run.source, run.ways), run.stops);
}

TEST_F(SteppingTest, IgnoresTraceCommandsUntilTheUserAsks) {
  EXPECT_EQ(Stops("c:=1\nc:=2", {}), "o1 ");
  IgnoreTraceCommands();
  EXPECT_EQ(Stops("c:=1", {}), "");
  gDebugger.RequestTrace(TraceReason::kUser);
  EXPECT_EQ(Stops("c:=1", {}), "o1 ");
}

// A line that has failed may still call others before the process goes where the user wants it.
TEST_F(SteppingTest, LeavesAFailedLineForAnotherOne) {
  static int stops;
  stops = 0;
  gShowStoppedLine = [](MethodFrame&, int32_t line, PView) {
    SetStepping(StepWay::kNotAtAll, CurrentTaskUser()->callStack->TopCall());
    if (++stops > 1) return 3;
    gDebugger.ShowFailedLine("failed");
    return line;
  };
  gDebugger.RequestTrace(TraceReason::kUser);
  Run("Inner\nc:=1\nd:=1");
  EXPECT_EQ(stops, 2);
  EXPECT_EQ(Number("b"), 2);
  EXPECT_EQ(Number("c"), 0);
  EXPECT_EQ(Number("d"), 1);
}

}  // namespace
}  // namespace zv
