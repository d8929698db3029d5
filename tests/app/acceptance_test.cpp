// The whole program with the sample database, as its users work with it. With ZV_SHOTS it leaves
// its pictures there.

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"

namespace zv {
namespace {

// A newline at the very end starts no further line, and an empty text has no lines at all.
std::vector<std::string> LinesOf(const std::string& text) {
  std::vector<std::string> lines;
  std::istringstream stream(text);
  for (std::string line; std::getline(stream, line);) lines.push_back(line);
  return lines;
}

// The lines of a text that another one lacks.
std::vector<std::string> OnlyIn(const std::string& text, const std::string& other) {
  const std::vector<std::string> others = LinesOf(other);
  std::vector<std::string> lines = LinesOf(text);
  // The order stays. How often a line occurs doesn't count: twice here and once there makes no
  // difference.
  std::erase_if(lines,
                [&](const std::string& line) { return std::ranges::count(others, line) > 0; });
  return lines;
}

struct TracedRequest {
  std::string name;
  int sent = 0, result = 0, locks = 0;  // those that its process holds afterwards
};

// One entry for each line about a request, in the order of the trace. A line of another form fails
// the test but still yields an entry, with what could be read of it.
std::vector<TracedRequest> RequestsIn(const std::string& trace) {
  std::vector<TracedRequest> requests;
  for (const std::string& line : LinesOf(trace)) {
    if (line.find(" was copied to ") != line.npos) continue;  // the server's own backup
    TracedRequest& request = requests.emplace_back();
    char name[64] = {};
    // Fields with a star are skipped and not counted, which leaves four: "1 hello(5) 2 -> 0 0, 0
    // locks" gives the name "hello", sent 2, result 0 and no locks. The limit of 63 leaves room
    // for the final null in the 64 characters.
    EXPECT_EQ(std::sscanf(line.c_str(), "%*d %63[^(](%*d) %d -> %d %*d, %d locks", name,
                          &request.sent, &request.result, &request.locks),
              4)
        << line;
    request.name = name;
  }
  return requests;
}

void ExpectOrderlyRequests(const std::string& trace) {
  // The last line doesn't have the form of a request, so it is checked here and cut off before
  // RequestsIn reads the rest.
  constexpr std::string_view kEnd = "1 closed\n";
  ASSERT_TRUE(trace.ends_with(kEnd)) << trace;
  const std::vector<TracedRequest> requests =
      RequestsIn(trace.substr(0, trace.size() - kEnd.size()));
  for (const TracedRequest& request : requests) EXPECT_EQ(request.result, 0) << request.name;
  // Some request must have left a lock, or having none at the end would prove nothing. This also
  // stops the test at an empty list, where back() would be undefined.
  ASSERT_TRUE(std::ranges::any_of(requests, &TracedRequest::locks));

  const TracedRequest& goodbye = requests.back();
  EXPECT_EQ(goodbye.name, "hello");
  EXPECT_EQ(goodbye.sent, 2);
  EXPECT_EQ(goodbye.locks, 0);
}

// The screen keeps some, and so do the cursors and icons that have been shown once.
std::string HandlesThatAlwaysStay() {
  // A short run on a fresh server that opens some windows and cancels them. Its count of handles
  // is the measure for a longer run: what a mere look leaves behind isn't a leak.
  ExpectCleanRun(SampleServer(), R"(
    handles after_a_look.txt
    wait "Companies"
    menu 1800 9
    click obj "tFields" "Turnover"
    click obj "bOne"
    click obj "bCancel"
    gone "Sort"
    menu 181 1
    click obj "bCancel"
    gone "Search"
    menu 1800 2
    click obj "Name"
    idle 10
    click obj "bCancel"
    key cmd+q
  )");
  return ReadScriptFile("after_a_look.txt");
}

TEST(Acceptance, ADayWithTheSample) {
  // No client works with this one, so its dump shows the sample as it was before the day.
  SampleServer untouched;
  untouched.Stop();
  SampleServer server({"--trace"});
  const std::string folder = TestSourceFolder() + "/tests/app/";
  // The line in front of the script has the handles counted into a file, which is read below once
  // the client has ended.
  const ClientRun run =
      RunClient(server, "handles after_a_day.txt\n" + ReadTestFile(folder + "acceptance.script"));
  ExpectCleanRun(run);
  server.Stop();

  using Lines = std::vector<std::string>;
  const std::string before = untouched.Dump(), after = server.Dump();
  // A changed record shows up in both comparisons, as "Firm 002" does, which becomes "Nordwind".
  // "Firm 004" is only among the lost lines, so it was deleted; "Zeta" and "Carl" are only among
  // the new ones, so they were added.
  EXPECT_EQ(OnlyIn(before, after),
            (Lines{R"(1 (2, "Firm 002", 1987-03-03, "5550002", 11900, no, "customer", "", 0))",
                   R"(3 (4, "Firm 004", 1989-05-05, "5550004", 11700, no, "customer", "", 0))"}));
  EXPECT_EQ(OnlyIn(after, before),
            (Lines{R"(1 (2, "Nordwind", 1987-03-03, "5551234", 1234.5, yes, "supplier", "", 0))",
                   R"(120 (121, "Zeta", 00-00-00, "", 0, no, "", "", 0))",
                   R"(240 (241, 1, "Carl", 0 bytes, 0, { }))"}));
  ExpectOrderlyRequests(server.Trace());
  // Both clients have ended by now. If the long day leaves more handles than the short look,
  // something that it opened wasn't released.
  EXPECT_EQ(std::stoi(ReadScriptFile("after_a_day.txt")), std::stoi(HandlesThatAlwaysStay()));
  // Needs that the file lists are accepted, and it may list more than occur; a new one fails the
  // test.
  EXPECT_EQ(OnlyIn(run.unmetNeeds, ReadTestFile(folder + "acceptance.unmet")), Lines());
}

// The password goes right behind the user's name, so the line reads: user 1 "Designer" password
// "secret". The sample must contain that user in just this spelling, as the position found isn't
// checked.
ServerProcess SampleWithPassword() {
  std::string text = PrepareSample();
  constexpr std::string_view kDesigner = "user 1 \"Designer\"";
  text.insert(text.find(kDesigner) + kDesigner.size(), " password \"secret\"");
  return ServerProcess(text);
}

// Choosing another user first shows that the password is asked of the one chosen last. After the
// wrong one the same window must still be there, with the user still chosen.
TEST(Acceptance, TheLoginStaysUntilThePasswordIsRight) {
  ExpectCleanRun(SampleWithPassword(), R"(
    wait "Log In"
    click obj "listpass" "Administrator"
    click obj "listpass" "Designer"
    click obj "password"
    type "wrong"
    png login.png
    key return
    idle 10
    wait "Log In"
    type "secret"  # for the same user
    key return
    wait "Companies: 120 of 120"
    key cmd+q
  )");
}

// Cancelling the login must lead on to the choice of a server, and quitting from there must be as
// orderly as from the main window.
TEST(Acceptance, WhoDoesNotLogInMayChooseAnotherServer) {
  ExpectCleanRun(SampleWithPassword(), R"(
    wait "Log In"
    click obj "bCancel"
    wait "Connect to a Server"
    png connect.png
    click obj "bQuit"
  )");
}

// A second alert would wait for ever, and end the run.
TEST(Acceptance, ALostServerIsReportedOnce) {
  SampleServer server;
  // The last line is reached only by a program that still runs well after the click on "bquit";
  // its text then tells why the run fails.
  const char script[] = R"(
    wait "Companies: 120 of 120"
    pause
    key cmd+g                       # all records, unless the client has heard of it already
    move obj "bquit"
    png lost.png
    click obj "bquit"
    idle 300
    wait "the program has not ended"
  )";
  ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) { server.Kill(); }));
}

// He is asked about what he has typed, though the program still waits for the answer. Who asks too
// early needn't ask again. On a busy machine the program may have asked for a sign of life before he
// presses OK, and finds no rest any more.
TEST(Acceptance, AUserCanQuitWhileTheServerIsSilent) {
  // The number becomes part of the script's quit command, hence strings. The same clicks must end
  // the program with either of them.
  for (const std::string ticks : {"400", "150"}) {
    SampleServer server;
    const std::string script = R"(
      wait "Companies: 120 of 120"
      click obj "Name" 1 x2
      click obj "Name"
      type "North"
      restless
      pause
      click obj "bOK"
      quit )" + ticks + R"(
      click obj "bquit"
      click obj "bOK"
      idle 300
      wait "the program has not ended"
    )";
    // Frozen rather than killed: the connection stays open and no error comes, so the client can
    // only notice that answers are missing.
    ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) { server.Freeze(); }));
    server.Kill();  // it hears no request to end
  }
}

// First the design environment ends, then the program.
TEST(Acceptance, TheDesktopCanQuitWhereTheLostServerIsReported) {
  SampleServer server;
  const char script[] = R"(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    pause
    move obj "bquit"
    idle 320
    quit
    wait "Companies: 120 of 120"
    move obj "bquit"
    quit
    idle 300
    wait "the program has not ended"
  )";
  ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) { server.Kill(); }));
}

// The server forgets its clients where the script says "pause".
void ExpectCleanRunOverRestart(ServerProcess& server, std::string_view script) {
  // Both steps happen while the script pauses, so the client goes on with a dead connection but
  // finds a server when it tries again. The server is the caller's, who can stop and dump it
  // afterwards.
  ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) {
    server.Kill();
    server.Restart();
  }));
}

// Text is typed in three places before the server goes: in a record that a method adds in its own
// process, in a record opened from the list, and in a person of that firm. The script itself
// copies nothing, so the paste into "Notes" can only bring what the program has kept.
TEST(Acceptance, WhatWasTypedSurvivesALostServer) {
  // The file has to be there before the server starts, as its database description names it.
  std::ofstream(TestHomeFolder() + "/add.txt") << "Add record([Companies])\n";
  ServerProcess server(PrepareSample() + "method \"Add\" from add.txt\n");
  const char script[] = R"(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Add"
    click obj "cbnewprocess"
    click obj "bex"
    wait "Company"
    click obj "Name"
    type "Cooper"
    click "Companies" 300 400
    idle 35
    click obj "Name" 1 x2
    click obj "Name"
    key cmd+a
    type "North"
    click "Entry for" 500 150 x2  # a person of the firm
    wait "Entry for People"
    type "Baker"
    pause
    click obj "bOK"
    click obj "bretry"
    wait "Companies: 120 of 120"
    png again.png
    click obj "Name" 2 x2
    click obj "Notes"
    key cmd+v
    click obj "bOK"
    key cmd+q
  )";
  ExpectCleanRunOverRestart(server, script);
  // The dump is taken from a stopped server, after the pasted text was saved with "bOK".
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* typed : {"North", "Baker", "Cooper"})
    EXPECT_NE(dump.find(typed), std::string::npos) << typed;
}

// A search dialog is open when the server goes. After the new connection the menu must open
// another dialog, which shows that the old one no longer blocks the menus.
TEST(Acceptance, MenusCanBeUsedBehindALostServer) {
  ServerProcess server(PrepareSample());
  const char script[] = R"(
    wait "Companies: 120 of 120"
    menu 181 2
    wait "Search by Example"
    pause
    wait obj "bretry"
    click obj "bretry"
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    key escape
    key cmd+q
  )";
  ExpectCleanRunOverRestart(server, script);
}

// While the design environment asks how to go on, the list waits for its rows.
TEST(Acceptance, ALostServerIsReportedOverAHalfDrawnList) {
  ServerProcess server(PrepareSample());
  const char script[] = R"(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    key cmd+,
    wait "Preferences"
    pause
    key return
    wait obj "bretry"
    click obj "bretry"
    wait "Companies: 120 of 120"
    key cmd+q
  )";
  ExpectCleanRunOverRestart(server, script);
}

// Nobody would serve it any more.
TEST(Acceptance, AFileDialogGoesWithALostServer) {
  // With an empty name the command shows a file dialog, which the script awaits under the title
  // "Open".
  std::ofstream(TestHomeFolder() + "/open.txt") << "$d:=Open document(\"\")\n";
  ServerProcess server(PrepareSample() + "method \"Open\" from open.txt\n");
  const char script[] = R"(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Open"
    click obj "cbnewprocess"
    click obj "bex"
    gone "Execute Method"
    wait "Open"
    pause
    wait obj "bretry"
    click obj "bretry"
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    key escape
    key cmd+q
  )";
  ExpectCleanRunOverRestart(server, script);
}

}  // namespace
}  // namespace zv
