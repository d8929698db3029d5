// What the menus of the user environment and of the database do, in the whole program.
#include <gtest/gtest.h>

#include <algorithm>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"

namespace zv {
namespace {

testing::AssertionResult Has(const std::string& text, std::string_view part) {
  if (text.find(part) != text.npos) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "no \"" << part << "\" in\n" << text;
}

TEST(DailyWork, SearchesByFormulaAndStopsLongWork) {
  SampleServer server({"--slow", "25"});
  ExpectCleanRun(server, R"(
    wait "Companies"
    menu 181 4
    wait "Formula"
    click obj "vFormula"
    type "Turnover>11000"
    png formula.png
    click obj "bOK"
    wait "Companies: 10 of"
    menu 1800 5
    wait "Companies: 120"
    menu 1800 13
    wait "Formula"
    click obj "vFormula"
    type "Turnover:=Name"
    click obj "bOK"
    wait "Runtime Error"  # for the first firm only
    key return
    gone "Runtime Error"
    menu 1800 13
    wait "Formula"
    click obj "vFormula"
    type "Turnover:=77777"
    click obj "bOK"
    idle 90
    png progress.png
    click obj "bStop"
    idle 35
    png question.png
    click obj "bOK"       # he does want to stop
    menu 1800 5
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  size_t changed = 0;
  for (size_t at = dump.find("77777"); at != dump.npos; at = dump.find("77777", at + 1)) ++changed;
  EXPECT_GE(changed, 1u);
  EXPECT_LT(changed, 120u);
}

TEST(DailyWork, SearchesByExampleAndRunsMethods) {
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    menu 181 2
    click obj "Turnover"
    type ">=11900"
    png example.png
    click obj "bOK"
    wait "Companies: 2 of"
    menu 181 2
    click obj "bCancel"
    wait "Companies: 2 of"
    click obj "Name" "Firm 001" x2
    click obj "vKind"  # the search has disabled it for its own time only
    idle 10            # until its list is open
    key p
    key return
    idle 10
    click obj "bOK"
    wait "Companies: 2 of"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Count"
    png methods.png
    click obj "bex"
    click obj "bOK"
    key cmd+q
  )");
}

TEST(DailyWork, ASearchByExampleBeginsEmpty) {
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    menu 181 2
    wait "Query"
    click obj "Active"  # where no caret blinks
    idle 10
    png before.png
    click obj "bCancel"
    wait "Companies: 120"
    click obj "Name" "Firm 003" x2
    wait "Entry for"
    key escape
    wait "Companies: 120"
    menu 181 2
    wait "Query"
    click obj "Active"  # where no caret blinks
    idle 10
    png after.png
    click obj "bCancel"
    wait "Companies: 120"
    key cmd+q
  )");
  EXPECT_EQ(ReadScriptFile("after.png"), ReadScriptFile("before.png"));
}

// The lists show everything afterwards, whatever the methods had selected.
TEST(DailyWork, ImportsTidiesAndExportsPeople) {
  SampleServer server;
  const std::string fair = TestSourceFolder() + "/tests/support/firms/fair.txt";
  const std::string text = TestHomeFolder() + "/people.txt";
  const std::string variables = TestHomeFolder() + "/people.variables";
  std::string answers;
  for (const std::string& path : {fair, text, variables}) answers += "file \"" + path + "\"\n";
  ExpectCleanRun(server, answers + R"(
    wait "Companies"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ImportVisitors"
    click obj "bex"
    idle 30
    png imported.png
    click obj "bOK"
    wait "Companies: 123"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" 1
    type "TidyUp"
    click obj "bex"
    idle 30
    png tidied.png
    click obj "bOK"
    wait "Companies: 123"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ExportPeople"
    click obj "bex"
    idle 30
    png exported.png
    click obj "bOK"
    wait "Companies: 123"
    png lists.png
    key cmd+q
  )");
  server.Stop();
  EXPECT_TRUE(Has(ReadTestFile(text), "\tZoë Müller\n"));
  EXPECT_FALSE(ReadTestFile(variables).empty());
  const std::string dump = server.Dump();
  EXPECT_TRUE(Has(dump, "Zoë Müller"));
  EXPECT_TRUE(Has(dump, "Northern Light"));
}

// Its buttons would do nothing then.
TEST(DailyWork, TheToolBarIsDimmedWhileADialogIsOpen) {
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    idle 30
    png free.png "ToolBar"
    menu 181 1
    wait "Search"
    idle 30
    png dialog.png "ToolBar"
    click obj "bCancel"
    menu 181 2
    idle 30
    png example.png "ToolBar"
    click obj "bCancel"
    idle 30
    png free_again.png "ToolBar"
    key cmd+q
  )");
  const std::string free = ReadScriptFile("free.png"), dimmed = ReadScriptFile("dialog.png");
  EXPECT_NE(dimmed, free);
  EXPECT_EQ(ReadScriptFile("example.png"), dimmed);
  EXPECT_EQ(ReadScriptFile("free_again.png"), free);
}

TEST(DailyWork, WorksUnderTheMenusOfTheDatabase) {
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    menu 1702 3
    idle 10
    png menus.png
    tree menus.txt
    menu "Firms" "Count"
    click obj "bOK"
    menu "Firms" "Count in a Process"
    idle 60
    click obj "bOK"
    idle 60  # until its process has given the menus back
    menu "File" "Tables"
    wait "Companies"
    clip "Nordwind"
    menu 1701 10
    wait "Clipboard"
    png clipboard.png
    key cmd+q
  )");
  const std::string menus = ReadScriptFile("menus.txt");
  EXPECT_TRUE(Has(menus, "Firms"));
  EXPECT_TRUE(Has(menus, "Count in a Process"));
}

}  // namespace
}  // namespace zv
