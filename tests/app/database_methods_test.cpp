/*
 * Checks which methods a database runs by itself when it is opened and closed, and how it finds
 * them: by name, by number or through a resource of the structure. Each test writes its methods as
 * text files into the test's home folder and then starts a server whose description refers to
 * them, so the files have to be there first. The methods leave records in Firms as their trace.
 * These are counted from inside the program with RunApplication, or looked for in the server's
 * dump.
 */
#include <fstream>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/current_record.h"
#include "data/structure/method_list.h"
#include "platform/base/bytes.h"
#include "tests/app/client_process.h"
#include "tests/app/program_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

using DatabaseMethodsTest = ProgramTest;

TEST_F(DatabaseMethodsTest, RunWhenItOpensAndCloses) {
  // Each method saves one firm that bears the method's own name.
  for (const char* method : {"startup", "exit"})
    std::ofstream(TestHomeFolder() + "/" + method + ".txt")
        << "Create record([Firms])\n[Firms]Name:=\"" << method << "\"\nSave record([Firms])\n";
  const ServerProcess server(
      "database \"Methods\"\n"
      "table 1 \"Firms\"\n"
      "  field 1 \"Name\" alpha 20\n"
      "method \"Startup\" from startup.txt\n"
      "method \"Exit\" from exit.txt\n"
      "user 1 \"Designer\"\n"
      "user 2 \"Administrator\"\n");
  const ClientRun run = RunClient(server, "wait \"Tables\"\nkey cmd+q\n");
  EXPECT_EQ(run.status, 0);
  EXPECT_EQ(run.errors, "");

  RunApplication(server, [] {
    SelectAllRecords(1);
    // One firm comes from opening and one from closing. A third would mean that a method ran
    // twice, or that looking at the table ran one again.
    EXPECT_EQ(StateOfTable(1)->selectionCount, 2);
  });
}

// Here the numbers 1 and 2 take the place of the names. Both methods use the same file, so two
// firms mean that each has run once.
TEST_F(DatabaseMethodsTest, MayHaveNoNames) {
  std::ofstream(TestHomeFolder() + "/own.txt") << "Create record([Firms])\nSave record([Firms])\n";
  const ServerProcess server(
      "database \"Methods\"\n"
      "table 1 \"Firms\"\n"
      "  field 1 \"Name\" alpha 20\n"
      "method 1 from own.txt\n"
      "method 2 from own.txt\n"
      "user 1 \"Designer\"\n"
      "user 2 \"Administrator\"\n");
  EXPECT_EQ(RunClient(server, "wait \"Tables\"\nkey cmd+q\n").status, 0);
  RunApplication(server, [] {
    SelectAllRecords(1);
    EXPECT_EQ(StateOfTable(1)->selectionCount, 2);
  });
}

// The windows of the program come after the process has begun.
TEST_F(DatabaseMethodsTest, AFormThatWaitsFromTheStartIsInFront) {
  std::ofstream(TestHomeFolder() + "/start.txt") << "$p:=New process(\"Enter\";0;\"Enter\")\n";
  std::ofstream(TestHomeFolder() + "/enter.txt") << "Add record([Firms])\n";
  std::ofstream(TestHomeFolder() + "/firm.form")
      << "form \"Firm\"\nfield Name at 10,10 100x20\n"
         "button bOK \"OK\" at 10,40 70x20 action=accept key=return\n";
  // The starting method only begins a process, and that process waits in Add record with the form
  // open.
  ServerProcess server(
      "database \"Methods\"\n"
      "table 1 \"Firms\"\n"
      "  field 1 \"Name\" alpha 20\n"
      "form 1 \"Firm\" input from firm.form\n"
      "method 1 from start.txt\n"
      "method \"Enter\" from enter.txt\n"
      "user 1 \"Designer\"\n"
      "user 2 \"Administrator\"\n");
  // The keys go to whatever is in front. "Typed" is stored only if the form has stayed above the
  // program's own windows.
  EXPECT_EQ(RunClient(server, "wait obj \"bOK\"\ntype \"Typed\"\nkey return\nkey cmd+q\n").status,
            0);
  server.Stop();
  EXPECT_NE(server.Dump().find("Typed"), std::string::npos);
}

TEST_F(DatabaseMethodsTest, TheStructureNamesItsOwnExitMethod) {
  std::ofstream(TestHomeFolder() + "/last.txt") << "Create record([Firms])\nSave record([Firms])\n";
  // "Last" is neither the name nor the number of an exit method, so only the resource below can
  // make it run.
  const ServerProcess server(
      "database \"Methods\"\n"
      "table 1 \"Firms\"\n"
      "  field 1 \"Name\" alpha 20\n"
      "method \"Last\" from last.txt\n"
      "user 1 \"Designer\"\n"
      "user 2 \"Administrator\"\n");
  RunApplication(server, [] {
    // The resource has 20 bytes: a zero word, the code id of the only method, and 16 zeros.
    ByteWriter methods;
    methods.U16(0);
    methods.U16(static_cast<uint16_t>(ProjectMethods()[0].codeId));
    methods.Zeros(16);
    ASSERT_TRUE(PutPseudoResource(methods.View(), "DBPR"_4, 0));
    // The resource has to be in place before the closing steps, which look up the method to run.
    RunDatabaseCloseSteps(kRunExitMethod, kRestoreMenuBar, true);
    SelectAllRecords(1);
    EXPECT_EQ(StateOfTable(1)->selectionCount, 1);
  });
}

}  // namespace
}  // namespace zv
