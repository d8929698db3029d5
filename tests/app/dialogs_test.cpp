// The dialogs that a user meets before anything else.

#include <gtest/gtest.h>

#include <fstream>

#include "tests/app/client_process.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

void ExpectCleanRun(const ServerProcess& server, std::string_view script) {
  const ClientRun run = RunClient(server, script);
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "");
}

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
                 "wait \"\"\n"
                 "click obj \"bOK\"\n"
                 "key cmd+q\n");
}

TEST(FirstDialogs, ALostServerCanBeGivenUp) {
  std::ofstream(TestHomeFolder() + "/startup.txt")
      << "Alert(\"Hello\")\nCreate record([Firms])\nSave record([Firms])\n";
  ServerProcess server(kTalking);
  const ClientRun run = RunClientWithPause(server,
                                           "wait \"\"\n"
                                           "pause\n"
                                           "click obj \"bOK\"\n"
                                           "idle 60\n"
                                           "click obj \"bquit\"\n",
                                           [&] { server.Kill(); });
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "");
}

constexpr char kLocked[] =
    "database \"Locked\"\n"
    "table 1 \"Firms\"\n"
    "  field 1 \"Name\" alpha 20\n"
    "user 1 \"Designer\" password \"secret\"\n"
    "user 2 \"Administrator\"\n";

TEST(FirstDialogs, TheLoginStaysUntilThePasswordIsRight) {
  const ServerProcess server(kLocked);
  ExpectCleanRun(server,
                 "wait \"Log In\"\n"
                 "click obj \"listpass\" \"Designer\"\n"
                 "click obj \"password\"\n"
                 "type \"wrong\"\n"
                 "key return\n"
                 "wait \"Log In\"\n"
                 "click obj \"listpass\" 2\n"
                 "click obj \"password\"\n"
                 "type \"secret\"\n"
                 "key return\n"
                 "gone \"Log In\"\n"
                 "key cmd+q\n");
}

TEST(FirstDialogs, WhoDoesNotLogInMayChooseAnotherServer) {
  const ServerProcess server(kLocked);
  ExpectCleanRun(server,
                 "wait \"Log In\"\n"
                 "click obj \"bCancel\"\n"
                 "wait \"Connect to a Server\"\n"
                 "click obj \"bQuit\"\n");
}

}  // namespace
}  // namespace zv
