// Methods are stopped, looked at and let go in the real program.

#include <gtest/gtest.h>

#include <chrono>
#include <fstream>
#include <future>
#include <thread>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/app/web_server_fixture.h"
#include "tests/app/web_visitor.h"

namespace zv {
namespace {

// Gives the start of a script: it waits for the main window, picks the method by name and starts
// it with bDebug, so that it stops in the Trace window at once. The steps of the test are appended
// and can count on that window being open.
std::string DebugMethod(const std::string& name) {
  return "wait \"Companies: 120 of 120\"\nmenu 1703 3\nwait \"Execute Method\"\n"
         "click obj \"listeProc\" \"" +
         name + "\"\nclick obj \"bDebug\"\nwait \"Trace\"\n";
}

std::string LookAtTwoBreakPoints() {
  return DebugMethod("Report") + R"steps(
    click obj "marks" "18"
    click obj "marks" "20"
    key f6
    gone "Trace"
    menu 1703 4
    wait "Runtime Explorer"
    click @ 370 130
    idle 90
  )steps";
}

TEST(DebuggerTest, AMethodStopsWhereTheConditionOfABreakPointHolds) {
  const SampleServer server;
  ExpectCleanRun(server, DebugMethod("TidyUp") + R"steps(
    key f10
    key f10
    click obj "values" "$related=0"
    click obj "marks" "32" right
    popup "Edit…"
    wait "Break Point"
    click obj "vCondition"
    type "[People]Company=7"
    click obj "bOK"
    click obj "expressions" x2
    type "[People]Name"
    key return
    key f5
    idle 30
    click obj "expressions" [People]Name="Anna
    key f5
    idle 30
    click obj "expressions" [People]Name="Bert
    key f5
    gone "Trace"
    key return                      # tells what it has done
    key cmd+q
  )steps");
}

TEST(DebuggerTest, AMethodThatCallsItselfWithoutEndIsFound) {
  std::string database = PrepareSample();
  // The method consists of a call to itself. The program must answer with its error window, from
  // which bEdit leads to the method, and must still quit in the normal way.
  std::ofstream(TestHomeFolder() + "/deep.txt") << "ADeep\n";
  // The method is put before Report in the description. If Report were not there, find would give
  // npos and insert would throw, so the test cannot go on with a wrong database.
  database.insert(database.find("method \"Report\""), "method \"ADeep\" from deep.txt\n");
  ExpectCleanRun(ServerProcess(database), R"steps(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ADeep"
    click obj "bex"
    wait "Runtime Error"
    png deep.png
    click obj "bEdit"
    wait "Method: ADeep"
    key cmd+q
  )steps");
}

TEST(DebuggerTest, BreakPointsAreKeptAndStopTheMethodsOfForms) {
  // Both clients use this one server. The second has to find the break point that the first has
  // set, though the first has quit in between.
  const SampleServer server;
  ExpectCleanRun(server, DebugMethod("Report") + R"steps(
    click obj "marks" "20" right
    popup "Edit…"
    wait "Break Point"
    type "$i=3"
    click obj "bOK"
    key f6
    gone "Trace"
    key cmd+q
  )steps");
  ExpectCleanRun(server, R"steps(
    wait "Companies: 120 of 120"
    click obj "Name" 5 x2
    wait "Entry for Companies"
    click obj "bReport"
    wait "Trace"
    click obj "values" "$i=3"
    click obj "calls" "[Companies]Entry.bReport, line 1"
    key f7
    gone "Trace"
    key return                      # the report, before its caller goes on
    wait "Trace"
    click obj "calls" "[Companies]Entry.bReport, line 2"
    key f5
    gone "Trace"
    key escape
    wait "Companies: 120 of 120"
    key cmd+q
  )steps");
}

TEST(DebuggerTest, WhatIsLookedAtIsThereAgain) {
  // The expressions are entered in the first run and looked for by a second client, so they must
  // outlast the program that entered them.
  const SampleServer server;
  ExpectCleanRun(server, DebugMethod("Report") + R"steps(
    click obj "expressions" x2
    type "[People]"
    key return
    key right
    key tab
    key tab
    key down                        # from the code to the groups
    click obj "values" "Constants" right
    popup "Statistics"
    click obj "values" "Requests to the server" right
    popup "Add to Expressions"
    popup "Turnover"
    click obj "expressions" right
    click obj "expressions" "[Companies]Turnover=no record"
    popup "PeopleOf"
    click obj "expressions" right
    type (1)
    key return
    key f3
    key f6
    gone "Trace"
    key cmd+q
  )steps");
  // The delimiter steps is needed here: "PeopleOf (1)" contains a closing parenthesis followed by
  // a quotation mark, which would end a plain raw string in the middle of the script.
  ExpectCleanRun(server, DebugMethod("Report") + R"steps(
    click obj "expressions" "[People]Name=no record"
    click obj "expressions" "PeopleOf (1)"
    click obj "expressions" "Requests to the server" x2
    click obj "expressions" "Sent Requests by Process"
    key return
    type 0
    key return
    click obj "expressions" "Sent Requests by Process=0"
    key f6
    gone "Trace"
    key cmd+q
  )steps");
}

// The window comes and goes above the list, which must not begin anew because of it.
TEST(DebuggerTest, AListThatStopsForEachRowIsDrawnOnce) {
  const std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/forms/companies-list.form", std::ios::app)
      << "\nmethod <<\nIf (Form event=1)\nTrace\nEnd if\nIf (Form event=8)\n"
         "$name:=[Companies]Name\nEnd if\n>>\n";
  const ServerProcess server(database);
  // The first f5 leads from Trace to row 1, and the loop adds 23 more, which end at row 24. One
  // further f5 must close the window for good. If the list were drawn anew there would be more
  // than 24 stops, and the window would still be there or come back during the last wait.
  constexpr int kRowsInView = 24;
  std::string goOn;
  for (int row = 1; row < kRowsInView; ++row) goOn += "key f5\nidle 10\n";
  ExpectCleanRun(server, R"steps(
    wait "Trace"
    click obj "marks" "5"
    key f5
    idle 30
    click obj "values" [Companies]Name="Firm
  )steps" + goOn + R"steps(
    click obj "values" [Companies]Name="Firm
    key f5
    gone "Trace"
    idle 60
    gone "Trace"
    key cmd+q
  )steps");
}

// Where it goes on behind it.
TEST(DebuggerTest, AMethodStopsAtTheLineThatFails) {
  std::ofstream(TestHomeFolder() + "/faulty.txt") << "$text:=\"a\"\n$sum:=$text+1\n$next:=2\n";
  const ServerProcess server(PrepareSample() + "method \"Faulty\" from faulty.txt\n");
  ExpectCleanRun(server, R"steps(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Faulty"
    click obj "bex"
    click obj "bTrace"
    wait "Trace"
    png failed.png
    key f10
    key f10
    click obj "values" "$next=2"
    key f5
    gone "Trace"
    key cmd+q
  )steps");
}

TEST(DebuggerTest, TheExplorerShowsAndStopsProcesses) {
  // Called without a parameter, the method starts itself again in a new process and passes 1,
  // which leads that process into the other branch. There it loops without end, so it can be
  // paused, resumed and traced, and it ends only when f6 stops it in the Trace window.
  std::ofstream(TestHomeFolder() + "/busy.txt")
      << "If (Parameter count=0)\n$one:=New process(\"Busy\";0;\"Busy one\";1)\nElse\n"
         "vCount:=7\nWhile (True)\nDelay process(Current process;1)\nEnd while\nEnd if\n";
  const ServerProcess server(PrepareSample() + "method \"Busy\" from busy.txt\n");
  ExpectCleanRun(server, R"steps(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Busy"
    click obj "bex"
    menu 1703 4
    wait "Runtime Explorer"
    popup "Busy one"
    click obj "ar_ProcessName"
    idle 150
    click obj "xWatches" "vCount=7"
    click @ 273 130
    idle 150
    click obj "processes" "(2) Busy one=is delayed" x2
    click obj "bPause"
    idle 150
    click obj "processes" "(2) Busy one=is paused"
    click obj "bResume"
    click obj "bTrace"
    wait "Trace"
    key f6
    gone "Trace"
    idle 150
    click obj "processes" "(2) Busy one=has ended"
    png ended.png
    key cmd+q
  )steps");
}

// Also when he chooses another process before he has pressed Return.
TEST(DebuggerTest, TheExplorerGivesAValueToTheProcessForWhichItWasTyped) {
  // The two processes run the same code but get 1 and 2 as their parameter, so vCount tells which
  // of them the explorer is showing.
  std::ofstream(TestHomeFolder() + "/busy.txt")
      << "If (Parameter count=0)\n$one:=New process(\"Busy\";0;\"First\";1)\n"
         "$two:=New process(\"Busy\";0;\"Second\";2)\nElse\n"
         "vCount:=$1\nWhile (True)\nDelay process(Current process;1)\nEnd while\nEnd if\n";
  const ServerProcess server(PrepareSample() + "method \"Busy\" from busy.txt\n");
  // The 7 is typed for First, and Second is chosen before Return is pressed. Second must keep its
  // 2, which is looked at twice with a pause between, in case the value arrives late. Going back
  // to First must show the 7.
  ExpectCleanRun(server, "wait \"Companies: 120 of 120\"\n" + ExecuteMethod("Busy") + R"steps(
    menu 1703 4
    wait "Runtime Explorer"
    popup "First"
    click obj "ar_ProcessName"
    idle 150
    click obj "xWatches" "vCount=1"
    key return
    type "7"
    popup "Second"
    click obj "ar_ProcessName"
    idle 150
    click obj "xWatches" "vCount=2"
    idle 150
    click obj "xWatches" "vCount=2"
    popup "First"
    click obj "ar_ProcessName"
    idle 150
    click obj "xWatches" "vCount=7"
    key cmd+q
  )steps");
}

// What is set there stops the next run.
TEST(DebuggerTest, TheExplorerHasBreakPointsAndCatches) {
  const SampleServer server;
  ExpectCleanRun(server, LookAtTwoBreakPoints() + R"steps(
    click obj "xBreaks" "Report, line 18"
    click obj "bDeleteBreak"
    click obj "xBreaks" "Report, line 20"
    click obj "bToggleBreak"
    click @ 450 130
    idle 90
    click obj "bAddCatch"
    type "Alert"
    key return
    png catches.png
    click @ 34 99                   # its close box
    gone "Runtime Explorer"
)steps" + ExecuteMethod("Report") +
                             R"steps(
    wait "Trace"
    png caught.png
    click obj "calls" "Report, line 22"
    key f6
    gone "Trace"
    key cmd+q
  )steps");
}

// The other break point moves into its row while the condition is typed.
TEST(DebuggerTest, ADeletedBreakPointTakesItsConditionAlong) {
  const SampleServer server;
  ExpectCleanRun(server, LookAtTwoBreakPoints() + R"steps(
    click obj "xBreaks" "Report, line 18"
    key return
    type "$i=3"
    click obj "bDeleteBreak"
    click obj "xBreaks" "Report, line 20"
    click @ 34 99                   # its close box
    gone "Runtime Explorer"
)steps" + ExecuteMethod("Report") +
                             R"steps(
    wait "Trace"
    click obj "values" "$i=1"
    key f6
    gone "Trace"
    key cmd+q
  )steps");
}

// Nobody waits long for what is looked at, unless he has asked for it.
TEST(DebuggerTest, ASlowExpressionWaitsForItsKey) {
  // The method does nothing but wait for 150 ticks and then returns 5 through $0. As an expression
  // it holds up the window that long, so it is given up at first. Only f9 lets it take its time,
  // and then the 5 must appear.
  std::ofstream(TestHomeFolder() + "/slow.txt")
      << "$end:=Tick count+150\nWhile (Tick count<$end)\nEnd while\n$0:=5\n";
  const ServerProcess server(PrepareSample() + "method \"Slow\" from slow.txt\n");
  ExpectCleanRun(server, DebugMethod("Report") + R"steps(
    click obj "expressions" x2
    type "Slow"
    key return
    idle 90
    key f9
    idle 30
    click obj "expressions" "Slow =5"
    key f6
    gone "Trace"
    key cmd+q
  )steps");
}

using VisitorsMethodTest = WebServerTest;

// He waits; the user at the screen has all dialogs meanwhile.
TEST_F(VisitorsMethodTest, StopsForTheUserAtTheScreen) {
  std::ofstream(TestHomeFolder() + "/greet.txt")
      << "Trace\nvName:=\"Ann\"\nSend HTML text(\"Hello \"+vName)\n";
  const ServerProcess server(Sample("method \"Greet\" from greet.txt\n"));
  // Set before the client is started, because a new process takes over the environment as it is at
  // that moment.
  setenv("ZV_VOLUMES", ("ContactsWeb=" + WebFolder()).c_str(), true);
  // The visitor needs a thread of his own: his request stays open while the method is stopped, and
  // it is the script below that lets it go on.
  std::future<WebReply> visit = std::async(std::launch::async, [this] {
    WebReply reply;
    // A status of 0 means that there is no answer yet. The web server is started only by the
    // script, so the visitor asks again every 200 milliseconds until he gets one.
    while (reply.status == 0) {
      std::this_thread::sleep_for(std::chrono::milliseconds(200));
      reply = Get(fPort, "/ZvACTION/Greet");
    }
    return reply;
  });
  ExpectCleanRun(server, R"steps(
    wait "Companies: 120 of 120"
    menu 1703 6
    wait "Trace"
    click obj "marks" "3" right
    popup "Edit…"
    wait "Break Point"
    click obj "cBreakv5"
    png visitor.png
    click obj "bOK"
    key f5
    idle 20
    click obj "values" "Variables"
    key f5
    gone "Trace"
    idle 60
    key cmd+q
  )steps");
  // get waits for the visitor's thread. The name is set after Trace, so "Hello Ann" shows that the
  // method ran on to its end after both stops and that the answer still reached him.
  EXPECT_EQ(visit.get().body, "Hello Ann");
}

}  // namespace
}  // namespace zv
