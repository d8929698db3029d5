// The dialogs that a user meets before anything else.

#include <gtest/gtest.h>

#include <fstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// The text of the method is in a separate file, so each test writes its own startup.txt before it
// starts a server with this description.
constexpr char kTalking[] =
    "database \"Talking\"\n"
    "table 1 \"Firms\"\n"
    "  field 1 \"Name\" alpha 20\n"
    "method \"Startup\" from startup.txt\n"
    "user 1 \"Designer\"\n"
    "user 2 \"Administrator\"\n";

TEST(FirstDialogs, MethodsTalkToTheUser) {
  std::ofstream(TestHomeFolder() + "/startup.txt") << "Alert(\"Hello\")\n";
  const ServerProcess server(kTalking);
  ExpectCleanRun(server,
                 "click obj \"bOK\"\n"
                 "wait \"Firms\"\n"
                 "key cmd+q\n");
}

TEST(FirstDialogs, ALostServerCanBeGivenUp) {
  std::ofstream(TestHomeFolder() + "/startup.txt")
      << "Alert(\"Hello\")\nCreate record([Firms])\nSave record([Firms])\n";
  ServerProcess server(kTalking);
  // The pointer already rests on the button of the alert when the script pauses. The server is
  // killed during that pause, so the click lets the method go on to create and save a record with
  // nobody there to take it. Giving up with "bquit" must still end the program with status 0 and
  // without errors.
  const ClientRun run = RunClientWithPause(server,
                                           "move obj \"bOK\"\n"
                                           "pause\n"
                                           "click obj \"bOK\"\n"
                                           "idle 60\n"
                                           "click obj \"bquit\"\n",
                                           [&](pid_t) { server.Kill(); });
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "");
}

// Ends with a wait, so that what follows it in a script finds the dialog open.
constexpr char kChooseServer[] = "key cmd+o\nwait \"Connect to a Server\"\n";

TEST(FirstDialogs, AnotherServerTakesThePlaceOfTheFirst) {
  const ServerProcess first;
  const SampleServer second;
  std::string script = "wait \"Tables\"\n";
  script += kChooseServer;
  script += "click \"Connect to a Server\" 300 22\n";  // the last tab
  script += "click obj \"vAddress\"\ntype \"" + second.Address() + "\"\n";
  script += "click obj \"bOK\"\n";  // refused: the name is missing, and gets the focus
  script += "type \"Contacts\"\nkey return\nwait \"Companies: 120\"\nkey cmd+q\n";
  ExpectCleanRun(first, script);
}

TEST(FirstDialogs, WhoChoosesNoOtherServerGoesOnOrQuits) {
  const ServerProcess server;
  std::string script = "wait \"Tables\"\n";
  script += kChooseServer;
  // The dialog must be gone before the keys that open it come again, or the second wait would be
  // content with the first dialog.
  script += "key escape\ngone \"Connect to a Server\"\n";
  script += kChooseServer;
  ExpectCleanRun(server, script + "click obj \"bQuit\"\n");
}

}  // namespace
}  // namespace zv
