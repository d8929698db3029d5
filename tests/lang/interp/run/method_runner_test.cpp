/*
 * Runs whole methods and checks how control moves through loops, branches, calls and errors.
 * Sources go in as text, either straight to Run or ErrorOf or under a name with AddMethod, and
 * results come back through process variables and the pending error. Some tests replace
 * YieldIfSliceElapsed or GetResource, which are called while a method runs or is loaded, so that
 * code, names or processes change at just that moment. Loops of 300 passes are there to reach such
 * a yield.
 */
#include "lang/interp/process/error_method.h"
#include "platform/base/fiber.h"
#include "tests/lang/interp/process/test_scheduler.h"
#include "tests/lang/interp/run/test_methods.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

class MethodRunnerTest : public MethodsTest {};

TEST_F(MethodRunnerTest, RunsLoopsAsOftenAsTheyAreMeantTo) {
  // With only one bound the loop runs from there up to 0: -2, -1 and 0 join to "-2-10". The step
  // 0.9999995 still makes two passes, at 1 and 1.9999995.
  const struct {
    const char* head;
    const char* visited;
  } kLoops[] = {
      {"For ($i;1;3)", "123"},
      {"For ($i;3;1)", ""},
      {"For ($i;1;1)", "1"},
      {"For ($i;3;1;-1)", "321"},
      {"For ($i;1;2;0.9999995)", "12"},
      {"For ($i;-2)", "-2-10"},
  };
  // Characters count from 1, so the digit 0 is the first of "0123". The index is rounded, and
  // 1.9999995+1 therefore picks the 2.
  AddMethod("Digit",
            "$0:=\"\"\nIf ($1<0)\n$0:=\"-\"\n$1:=-$1\nEnd if\n"
            "$0:=$0+(\"0123\"[[$1+1]])");
  for (const auto& loop : kLoops) {
    Run(std::string("t:=\"\"\n") + loop.head + "\nt:=t+Digit($i)\nEnd for");
    EXPECT_EQ(Text("t"), loop.visited) << loop.head;
    EXPECT_EQ(PendingRuntimeError(), 0) << loop.head;
  }
  Run("n:=0\nWhile (n<5)\nn:=n+1\nEnd while\nm:=0\nRepeat\nm:=m+1\nUntil (m>=7)");
  EXPECT_EQ(Number("n"), 5);
  EXPECT_EQ(Number("m"), 7);
}

TEST_F(MethodRunnerTest, EndsLoopsWhoseCounterCantCount) {
  VZvVariables& variables = *CurrentTaskUser()->processVariables;
  variables.CreateVariable("text", TextValue("x"))->typed = true;
  variables.CreateVariable("whole", LongValue(0))->typed = true;
  EXPECT_EQ(ErrorOf("For (text;1;3)\nEnd for"), 54);
  EXPECT_EQ(ErrorOf("For (text)\nEnd for"), 54);
  // A longint counter would stand still here, as 1+0.4 is rounded back to 1.
  EXPECT_EQ(ErrorOf("For (whole;1;3;0.4)\nEnd for"), 54);
  // Doubles are 16 apart at 1E17, so adding 1 changes nothing and the loop would not end.
  EXPECT_EQ(ErrorOf("For ($i;1E17;2E17)\nEnd for"), 54);
  // The counter has no room beyond 2147483647, the last pass, and the loop has to end there all
  // the same.
  EXPECT_EQ(ErrorOf("For (whole;2147483646;2147483647)\nEnd for"), 0);
  // A step given as 0 is allowed, since the body may move the counter itself.
  EXPECT_EQ(ErrorOf("For (whole;1;3;0)\nwhole:=whole+1\nEnd for"), 0);
}

TEST_F(MethodRunnerTest, ChoosesAmongAlternatives) {
  // The inner Case of finds no match, and its End case mustn't be taken for the outer one. The
  // point added at the end shows that the chosen branches lead on past the structure.
  AddMethod("Name of",
            "Case of\n"
            ":($1=1)\n$0:=\"one\"\n"
            ":($1=2)\n"
            "  If (True3=3)\n$0:=\"two\"\nElse\n$0:=\"never\"\nEnd if\n"
            "  Case of\n:($1=5)\n$0:=\"never\"\nEnd case\n"
            ":($1=3)\n$0:=\"three\"\n"
            "Else\n$0:=\"many\"\n"
            "End case\n"
            "$0:=$0+\".\"");
  Run("True3:=3\na:=Name of(1)\nb:=Name of(2)\nc:=Name of(3)\nd:=Name of(4)");
  EXPECT_EQ(Text("a") + Text("b") + Text("c") + Text("d"), "one.two.three.many.");
}

TEST_F(MethodRunnerTest, EndsWhereStructuresAreIncomplete) {
  Run("a:=1\nEnd while\na:=2");
  EXPECT_EQ(Number("a"), 1);
  Run("a:=1\nIf (a=2)\na:=3");
  EXPECT_EQ(Number("a"), 1);
  // Without its End for the loop doesn't run its body even once, though 1 to 3 leaves passes to
  // make.
  Run("a:=1\nFor ($i;1;3)\na:=4");
  EXPECT_EQ(Number("a"), 1);
  EXPECT_EQ(ErrorOf("For (a{1};1;3)\na:=5\nEnd for"), 45);
  EXPECT_EQ(Number("a"), 1);
}

TEST_F(MethodRunnerTest, FollowsTheLinksOfAFlowchart) {
  auto code = MakeCounted<MethodCode>();
  code->isFlowchart = true;
  code->lines = Tokenize("n:=0\nn:=n+1\nnever:=1\nn<3");
  const auto header = [&](int line) {
    return HPtr<TokenStreamHeader>(code->lines[line - 1].get());
  };
  header(1)->link = 4;
  header(2)->link = 4;
  header(4)->isCondition = true;
  header(4)->trueLink = 2;
  RunMethod(code, {});
  EXPECT_EQ(Number("n"), 3);
  EXPECT_EQ(Variable("never").type, kZvUndefined);
}

TEST_F(MethodRunnerTest, GivesWayAndEndsWhenItsProcessIsStopped) {
  // Spread(60) nests only 61 calls deep but would make more than 2^60 of them, so a stop must be
  // noticed in calls and not just in loops.
  AddMethod("Spread", "If ($1>0)\nSpread($1-1)\nSpread($1-1)\nEnd if");
  AddMethod("Take it", "taken:=1");
  // A stop isn't an error for the error method: taken must stay undefined.
  CurrentTaskUser()->hasErrorMethod = true;
  CurrentTaskUser()->errorMethod = "Take it";
  gProcesses.YieldIfSliceElapsed = [] { CurrentTaskUser()->abortRequested = true; };
  for (const char* endless : {"While (1=1)\nEnd while", "Repeat\nEnd while", "Spread(60)"}) {
    CurrentTaskUser()->abortRequested = false;
    EXPECT_EQ(ErrorOf(endless), -1000) << endless;
  }
  EXPECT_EQ(Variable("taken").type, kZvUndefined);
}

TEST_F(MethodRunnerTest, CallsMethodsThatCallThemselves) {
  // $n is added after the inner call returns, so each call must keep its own; a shared one would
  // be 0 by then.
  AddMethod("Sum to", "$n:=$1\nIf ($n=0)\n$0:=0\nElse\n$0:=Sum to($n-1)+$n\nEnd if");
  Run("x:=Sum to(100)");
  EXPECT_EQ(Number("x"), 5050);
}

TEST_F(MethodRunnerTest, EndsMethodsThatNeverStopCallingThemselves) {
  static int alerts, error;
  gDialogHost.MemoryIsLow = [](int16_t) { ++alerts; };
  AddMethod("Fall", "");
  WriteCode(kFirstMethod, "Fall\nfallen:=1");
  FiberMain();
  // A fiber of limited size, 1 << 18 = 262144, makes the recursion reach its end soon. Its
  // function switches back to the main fiber instead of returning, and it is deleted only after
  // that.
  Fiber* const process = FiberMake(1 << 18, [] {
    error = ErrorOf("Fall");
    FiberSwitch(FiberMain());
  });
  FiberSwitch(process);
  FiberDelete(process);
  EXPECT_EQ(error, kMemoryLowError);
  // The error passes up through many calls, but the alert may come only once.
  EXPECT_EQ(alerts, 1);
  EXPECT_EQ(Variable("fallen").type, kZvUndefined);
}

TEST_F(MethodRunnerTest, GivesEveryCallItsOwnVariables) {
  AddMethod("Inner", "$x:=$x+1\n$0:=$x");
  AddMethod("Outer", "$x:=10\n$y:=Inner\n$0:=$x");
  // Inner doesn't see the $x of Outer; its own is undefined, so the addition fails.
  EXPECT_EQ(ErrorOf("r:=Outer"), 15);  // an undefined variable and a number don't add up
  AddMethod("Set", "$x:=$1\n$0:=$x");
  Run("$x:=1\na:=Set(5)\nb:=$x\nc:=Set(6)");
  EXPECT_EQ(Number("a"), 5);
  EXPECT_EQ(Number("b"), 1);
  EXPECT_EQ(Number("c"), 6);
  // Case doesn't tell local variables apart: $Sum, $sum and $SUM are one variable, which ends at
  // 2.
  Run("$Sum:=1\n$sum:=$SUM+1\nd:=$Sum");
  EXPECT_EQ(Number("d"), 2);
}

TEST_F(MethodRunnerTest, StopsAtErrorsUnlessAMethodTakesThem) {
  EXPECT_EQ(ErrorOf("a:=1\na:=\"x\"+1\na:=2"), 15);
  EXPECT_EQ(Number("a"), 1);

  AddMethod("Fail", "a:=\"x\"+1\na:=3");
  EXPECT_EQ(ErrorOf("a:=1\nFail\na:=2"), 15);
  EXPECT_EQ(Number("a"), 1);

  // The second line fails in its turn. That doesn't start the method anew but cuts it short, so
  // seen keeps the 14 from adding two dates and isn't set to 0.
  AddMethod("Take error", "seen:=ERROR\nbad:=\"y\"+1\nseen:=0");
  CurrentTaskUser()->hasErrorMethod = true;
  CurrentTaskUser()->errorMethod = "Take error";
  EXPECT_EQ(ErrorOf("a:=1\na:=!01/01/04!+!01/01/04!\na:=2"), 15);  // the method's own error
  EXPECT_EQ(Number("seen"), 14);
  EXPECT_EQ(Number("a"), 1);

  AddMethod("Take it", "seen:=ERROR");
  CurrentTaskUser()->errorMethod = "Take it";
  // The error method ends normally, which clears the error; the method goes on after the failing
  // line and sets a to 2.
  EXPECT_EQ(ErrorOf("a:=1\na:=!01/01/04!+!01/01/04!\na:=2"), 0);
  EXPECT_EQ(Number("a"), 2);
  EXPECT_TRUE(CurrentTaskUser()->hasErrorMethod);

  // Later errors are taken also after it was cut short, and shown when there is no such method.
  AddMethod("Stop there", "seen:=ERROR\nbad:=\"y\"+1");
  CurrentTaskUser()->errorMethod = "Stop there";
  EXPECT_EQ(ErrorOf("a:=\"x\"+1"), 15);
  Run("seen:=0\na:=\"x\"+1");
  EXPECT_EQ(Number("seen"), 15);
  CurrentTaskUser()->errorMethod = "Misspelt";
  // The flag is still set, but the name belongs to no method, so the flag alone mustn't decide.
  EXPECT_FALSE(HasErrorMethod());
  CurrentTaskUser()->errorMethod = "Take it";

  // A case whose condition failed doesn't hold, and a value that failed isn't assigned.
  EXPECT_EQ(ErrorOf("Case of\n:(\"x\"+1)\na:=5\nElse\na:=6\nEnd case\na:=\"x\"+1"), 0);
  // The failed case leads to Else, which sets 6, and the failed assignment after it leaves that in
  // place.
  EXPECT_EQ(Number("a"), 6);
}

TEST_F(MethodRunnerTest, ForgetsMethodsThatHaveChanged) {
  AddMethod("Answer", "$0:=1");
  Run("a:=Answer");
  EXPECT_EQ(Number("a"), 1);
  // The first run has loaded the old code, so writing must make the next call load it again.
  WriteCode(kFirstMethod, "$0:=2");
  Run("a:=Answer");
  EXPECT_EQ(Number("a"), 2);
}

// Its calls follow, but not in lines that are running.
TEST_F(MethodRunnerTest, CallsMethodsThatWereRenamedMeanwhile) {
  AddMethod("Answer", "$0:=1");
  auto later = MakeCounted<MethodCode>();
  // Tokenized while the name still exists but run only after the renaming, so its call has nothing
  // left to find.
  later->lines = Tokenize("b:=Answer");
  gProcesses.YieldIfSliceElapsed = [] { AddMethods({{"Reply", kFirstMethod}}); };
  // The renaming happens in the loop. The two calls after it belong to the running method and
  // still reach Answer, so a becomes 1+1+1 = 3.
  Run("a:=Answer\nFor ($i;1;300)\nEnd for\na:=a+Answer\na:=a+Answer");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("a"), 3);
  RunMethod(later, {});
  EXPECT_NE(PendingRuntimeError(), 0) << "the name is gone";
  Run("For ($i;1;300)\nEnd for\nb:=Reply");
  EXPECT_EQ(Number("b"), 1);
}

// Reading the list asks the server, and others call the method meanwhile.
TEST_F(MethodRunnerTest, CallsMethodsWhoseListIsBeingRead) {
  AddMethod("Answer", "$0:=1");
  auto caller = MakeCounted<MethodCode>();
  caller->lines = Tokenize("a:=Answer");
  RunMethod(caller, {});
  // The run before has found the method once; now the list has to be read again for the same call.
  MethodListChanged();
  static decltype(gStructure.GetResource) read;
  read = gStructure.GetResource;
  gStructure.GetResource = [](ResType type, int16_t id) {
    // Put back first, so that the reads of the inner run go straight through and don't start
    // another one.
    gStructure.GetResource = read;
    Run("b:=Answer");
    return read(type, id);
  };
  RunMethod(caller, {});
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Number("b"), 1);
}

TEST_F(MethodRunnerTest, RunsReplacedCodeToItsEnd) {
  AddMethod("Work", "For ($i;1;300)\nEnd for\n$0:=Work\n$0:=$0+1");
  // The code changes while the first call is in its loop. That call goes on with its old lines,
  // and its call of Work runs the new code: 10, plus 1, is 11. With the old code again it would
  // call itself without end.
  gProcesses.YieldIfSliceElapsed = [] { WriteCode(kFirstMethod, "$0:=10"); };
  Run("a:=Work");
  EXPECT_EQ(Number("a"), 11);
}

// While one process waits for the code, another one may load it, too, and run it already.
TEST_F(MethodRunnerTest, ProcessesLoadAMethodSideBySide) {
  TestScheduler::Install();
  AddMethod("Work", "For ($i;1;300)\nEnd for\n$0:=1");
  static auto* const load = gStructure.GetResource;
  static bool isAlone = true;
  gStructure.GetResource = [](ResType type, int16_t id) {
    const auto workToo = [] {
      Run("a:=Work");
      KeepBasicTaskUser(gProcesses.Current());
    };
    // The exchange lets only the first load of code start the other process; its own load then
    // passes straight through.
    if (type == "CCZv"_4 && std::exchange(isAlone, false))
      StartProcess({.main = workToo, .name = "other"});
    return load(type, id);
  };
  gProcesses.YieldIfSliceElapsed = [] {
    // The other process gives way inside its loop, so it is in the middle of Work when the load
    // that started it goes on.
    if (gProcesses.Current() != 0) gProcesses.Yield();
  };
  Run("b:=Work");
  EXPECT_EQ(Number("b"), 1);
  while (!gProcesses.IsFree(TestScheduler::gRequests.back().number)) TestScheduler::RunAll();
}

TEST_F(MethodRunnerTest, RefusesDamagedCode) {
  const auto load = [](std::string bytes) {
    AddToStructure("CCZv"_4, 7, bytes);
    return LoadMethodCode(7);
  };
  using namespace std::literals;
  // Eight bytes stand before the lines. Seven are refused, while eight followed by two zero bytes
  // are a method without lines.
  const std::string window(8, '\0');
  EXPECT_EQ(load(window.substr(1)).error, -1);
  EXPECT_EQ(load(window + "\x80\0"s).error, -1);
  EXPECT_EQ(load(window + "\xFF\xFF\0\0"s).error, -1);
  EXPECT_EQ(load(window + "\xFF\xFF\0\x20zv"s).error, -1);
  EXPECT_FALSE(load(window + "\xFF\xFE\0\x02zv"s).code);
  const LoadedMethod empty = load(window + "\0\0"s);
  ASSERT_TRUE(empty.code);
  EXPECT_TRUE(empty.code->lines.empty());
  const LoadedMethod shortLine = load(window + "\xFF\xFF\0\x02zv"s);
  ASSERT_TRUE(shortLine.code);
  // No result is checked; what counts is that running so short a line comes back.
  RunMethod(shortLine.code, {});
}

}  // namespace
}  // namespace zv
