// Work of every kind is left by every way out of a database, and nothing of it is lost.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "tests/app/client_process.h"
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
  wait "Browse"
  click obj "Name"
  key cmd+a
  type "Typed"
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
  click "Explorer" 100 5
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

struct Exit {
  const char* name;
  const char* steps;
};
constexpr Exit kExits[] = {
    {"Quit", "key cmd+q\n"},
    {"AnotherDatabase",
     "key cmd+o\nwait \"Connect to a Server\"\nclick \"Connect to a Server\" 300 22\n"},
};

// The record is asked about, and the page; methods and forms are stored as they are.
class WaysOut : public ExitsTest, public testing::WithParamInterface<Exit> {};

TEST_P(WaysOut, LoseNothing) {
  ServerProcess server(Sample());
  const std::string page = TestHomeFolder() + "/kept.ZCT";
  const bool quits = std::string(GetParam().name) == "Quit";
  std::string script = std::string(kWork) + GetParam().steps;
  if (!quits)
    script += "click obj \"vAddress\"\ntype \"" + server.Address() +
              "\"\nclick obj \"vBaseName\"\ntype \"Contacts\"\nclick obj \"bOK\"\n";
  script += R"steps(
    idle 30
    png record.png
    click obj "bSave"
    file ")steps" +
            page + R"steps("
    wait ""
    png page.png
    click obj "bOK"
  )steps";
  if (!quits) script += "wait \"Companies: 120 of 120\"\npng other.png\nkey cmd+q\n";
  ExpectCleanRun(server, script);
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

INSTANTIATE_TEST_SUITE_P(Exits, WaysOut, testing::ValuesIn(kExits),
                         [](const auto& info) { return info.param.name; });

}  // namespace
}  // namespace zv
