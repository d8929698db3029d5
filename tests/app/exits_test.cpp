// Work of every kind is left by every way out of a database, and nothing of it is lost.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "tests/app/client_process.h"
#include "tests/app/open_form.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// A record in a window of a method's own process, a page, a method and a form.
constexpr char kWork[] = R"steps(
  wait "Companies: 120 of 120"
  menu 1703 3
  wait "Execute Method"
  click obj "listeProc" "ABrowse"
  click obj "bex"
  wait "Company"
  click obj "Name"
  key cmd+a
  type "Typed"
  click "Companies: 120" 100 -10
  menu 1801 5
  wait "Chart Page"
  idle 10
  click "Chart Page" 122 15
  drag "Chart Page" 120 90 300 170
  menu 1702 1
  wait "Explorer"
  click obj "explo_pages" "Methods"
  click obj "explo_lh_list" "Count" x2
  wait "Method: Count"
  key cmd+a
  type query([companies];[companies]name;=;"@002")
  menu "Tools" "Explorer"
  idle 20
  wait "Explorer"
  click obj "explo_pages" "Forms"
  click obj "explo_lh_list" "Companies"
  key right
  click obj "explo_lh_list" "Entry" x2
  wait "Form: Entry"
  idle 10
  click obj "bAsk"
  click obj "listProps" "Title"
  type "Call"
  png work.png
)steps";

class ExitsTest : public testing::Test {
 protected:
  static std::string Sample() {
    std::string database = PrepareSample();
    std::ofstream(TestHomeFolder() + "/methods/aside.txt")
        << "If (Parameter count=0)\n"
           "$p:=New process(\"ABrowse\";0;\"Browse\";1)\n"
           "Else\n"
           "Query([Companies];[Companies]ID;=;1)\n"
           "Open window(300;120;980;640;8;\"Browse\")\n"
           "Modify record([Companies])\n"
           "End if\n";
    return database.insert(database.find("method \"Report\""),
                           "method \"ABrowse\" from methods/aside.txt\n");
  }
};

// The record is asked about, and the page; methods and forms are stored as they are.
void ExpectNothingLost(const std::string& database, const std::string& leave,
                       const std::string& afterwards = {}) {
  ServerProcess server(database);
  const std::string page = TestHomeFolder() + "/kept.ZCT";
  std::string way = leave;
  if (const size_t place = way.find("ADDRESS"); place != way.npos)
    way.replace(place, 7, server.Address());
  ExpectCleanRun(server, kWork + way + R"steps(
    click obj "bSave"
    file ")steps" + page + R"steps("
    wait obj "vOk"
    png page.png
    click obj "vOk"
  )steps" + afterwards);
  EXPECT_TRUE(std::filesystem::exists(page));
  ExpectCleanRun(server, R"steps(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Count"
    click obj "bex"
    wait "Companies: 1 of 120"
    key cmd+q
  )steps");
  server.Stop();
  EXPECT_NE(server.Dump().find("\"Typed\""), std::string::npos);
  EXPECT_NE(server.DumpForm("Entry").find("button bAsk \"Call\""), std::string::npos);
}

// A look at its row changes nothing, and what is typed there is added to all of it.
TEST_F(ExitsTest, LongTextsOfFormsStayWholeInTheListOfProperties) {
  const std::string text(300, 'x'), form = TestHomeFolder() + "/forms/companies-entry.form";
  const std::string database = Sample();
  std::ofstream(form, std::ios::app) << "text tLong \"" + text + "\" at 20,250 190x30\n";
  ServerProcess server(database);
  ExpectCleanRun(server, OpenForm("Entry") + R"steps(
    click obj "tLong"
    click obj "listProps" "Text"
    key end
    type " end"
    click obj "bAsk"
    key cmd+q
  )steps");
  server.Stop();
  EXPECT_NE(server.DumpForm("Entry").find(text + " end\""), std::string::npos);
}

TEST_F(ExitsTest, QuittingLosesNothing) { ExpectNothingLost(Sample(), "key cmd+q\n"); }

TEST_F(ExitsTest, AnotherDatabaseLosesNothing) {
  ExpectNothingLost(Sample(), R"steps(
    key cmd+o
    wait "Connect to a Server"
    click "Connect to a Server" 300 22
    click obj "vAddress"
    type "ADDRESS"
    click obj "vBaseName"
    type "Contacts"
    click obj "bOK"
  )steps",
                    "wait \"Companies: 120 of 120\"\nkey cmd+q\n");
}

// The process that shows the record passes the wish to quit on when it ends, which takes a slow
// server some time. It would cancel the next question if that came before.
TEST_F(ExitsTest, ASlowServerCancelsNoQuestion) {
  ServerProcess server(Sample(), {"--slow", "60"});
  ExpectCleanRun(server, R"steps(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ABrowse"
    click obj "bex"
    wait "Company"
    click obj "Name"
    key cmd+a
    type "Typed"
    click "Companies: 120" 100 -10
    menu 1801 5
    wait "Chart Page"
    idle 10
    click "Chart Page" 122 15
    drag "Chart Page" 120 90 300 170
    key cmd+q
    click obj "bSave"
    wait obj "vDiscard"
    click obj "vDiscard"
  )steps");
  server.Stop();
  EXPECT_NE(server.Dump().find("\"Typed\""), std::string::npos);
}

// He has agreed to lose his report, but another question keeps him in the database.
TEST_F(ExitsTest, WhoStaysAfterAllIsAskedAboutHisReportAgain) {
  ExpectCleanRun(ServerProcess(Sample()), R"steps(
    wait "Companies: 120 of 120"
    menu 1801 1
    wait "Quick Report"
    click obj "hl_Fields" "Kind"
    click obj "b_Group"
    click obj "b_Done"
    idle 10
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ABrowse"
    click obj "bex"
    wait "Company"
    click obj "Name"
    key cmd+a
    type "Typed"
    click "Companies: 120" 100 -10
    key cmd+q
    idle 10
    click obj "bOK"
    wait obj "bSave"
    click obj "bCancel"
    gone obj "bSave"
    click "Companies: 120" 100 -10
    key cmd+q
    idle 10
    png again.png
    click obj "bOK"
    wait obj "bDontSave"
    click obj "bDontSave"
  )steps");
}

// Also when the process has ended meanwhile: then the table has the report.
TEST_F(ExitsTest, ReportsOfMethodsWithProcessesOfTheirOwnAreAskedAbout) {
  const std::string browse = "Open window(300;120;980;640;8)\nModify selection([Companies])\n";
  for (const std::string& rest : {std::string(), browse}) {
    const std::string stays = rest.empty() ? "ended.txt" : "open.txt";
    const std::string database = Sample();
    std::ofstream(TestHomeFolder() + "/methods/aside.txt")
        << "If (Parameter count=0)\n"
           "$p:=New process(\"ABrowse\";0;\"Reports\";1)\n"
           "Else\n"
           "Quick report([Companies];\"new\";*)\n" +
               rest + "End if\n";
    ExpectCleanRun(ServerProcess(database), R"steps(
      wait "Companies: 120 of 120"
      menu 1703 3
      wait "Execute Method"
      click obj "listeProc" "ABrowse"
      click obj "bex"
      wait "Quick Report"
      click obj "hl_Fields" "Kind"
      click obj "b_Group"
      click obj "b_Done"
      gone "Quick Report"
      idle 10
      click "Companies: 120" 100 -10
      key cmd+q
      idle 10
      png asked.png
      click obj "bCancel"
      idle 10
      tree )steps" + stays + R"steps(
      key cmd+q
      idle 10
      click obj "bOK"
    )steps");
    EXPECT_NE(ReadScriptFile(stays).find("Companies: 120 of 120"), std::string::npos);
  }
}

}  // namespace
}  // namespace zv
