// Methods draw charts in the real program, for users, paper and records.
#include <signal.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// No folder is made here, so one named in the path must exist. The tests that write to "methods/"
// call PrepareSample first.
void WriteHomeFile(const std::string& name, std::string_view text) {
  std::ofstream(TestHomeFolder() + "/" + name) << text;
}

// A method draws the same chart on a page that it prints and closes, and then in a window, where
// the user goes on drawing by hand and throws the result away at the end.
TEST(ChartMethodsTest, DrawTheSalesOfTheSample) {
  std::string database = PrepareSample();
  WriteHomeFile("methods/try.txt",
                "$page:=New chart page\nSalesChart($page)\nPrint chart page($page;0;0)\n"
                "Close chart page($page)\nShowSales\n");
  // New methods are put in front of the sample's "Report". If that weren't found, insert would
  // throw.
  database.insert(database.find("method \"Report\""), "method \"ATry\" from methods/try.txt\n");
  const std::string folder = TestHomeFolder() + "/paper";
  std::filesystem::create_directories(folder);
  // Set before server and client start, as they inherit the environment.
  setenv("ZV_PRINT_DIR", folder.c_str(), true);
  const ServerProcess server(database);
  ExpectCleanRun(server, R"(
wait "Companies: 120 of 120"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "ATry"
click obj "bex"
wait "Sales"
idle 20
png sales.png
click "Sales" 150 15           # the user goes on by hand
drag "Sales" 350 300 500 400
png drawn.png
key cmd+z
key cmd+q
idle 10
click obj "vDiscard"
)");
  // These must be on the printed page as text: the title, three sums and a kind of firm.
  for (const char* shown : {"Sales by kind of firm", "257,900", "238,000", "230,100", "partner"}) {
    const std::string search =
        "pdftotext " + folder + "/job-001.pdf - | grep -q '" + std::string(shown) + "'";
    // The status is that of grep, which is 0 only if the text was found. If nothing was printed,
    // grep gets no input and the check fails as well.
    EXPECT_EQ(std::system(search.c_str()), 0) << shown;
  }
}

// Beside the record that the user has open, pages count others of its table. So may "About".
TEST(ChartMethodsTest, LeaveTheOpenRecordAlone) {
  std::string database = PrepareSample();
  WriteHomeFile("methods/startup.txt",
                "Declare text array(aMethods;1)\naMethods{1}:=\"ACount\"\n"
                "Set allowed methods(aMethods)\nSet about item(\"About Firms\";\"AFirm\")\n");
  // Called from the page's formula, from its event and from AFirm, this changes the selection of
  // the very table whose record the user is editing.
  WriteHomeFile("methods/count.txt",
                "Query([Companies];[Companies]Kind;=;\"customer\")\n"
                "$0:=Records in selection([Companies])\n");
  WriteHomeFile("methods/firm.txt", "ACount\nAlert([Companies]Name)\n");
  WriteHomeFile("methods/page.txt",
                "$page:=Open external window(560;300;990;690;8;\"Sales\";\"_Chart Page\")\n"
                "SalesChart($page)\n$text:=New chart text($page;300;20;500;50;\"Customers: \")\n"
                "Insert chart reference($page;$text;11;11;\"ACount\";\"\")\n"
                "Set chart event method(\"ACount\")\nSet chart events($page;2048)\n");
  database.insert(database.find("method \"Report\""),
                  "method \"Startup\" from methods/startup.txt\n"
                  "method \"ACount\" from methods/count.txt\n"
                  "method \"AFirm\" from methods/firm.txt\n"
                  "method \"APage\" from methods/page.txt\n");
  // Typing goes on between the disturbances: "Abc" comes before the clicks on the page, "d" after
  // its formula and event have counted, "e" after "About" has shown its alert.
  ServerProcess server(database);
  ExpectCleanRun(server, R"(
wait "Companies"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "APage"
click obj "bex"
wait "Sales"
idle 20
click "Companies" 100 30
menu 1800 5
wait "Companies: 120 of 120"
click obj "Name" "Firm 003" x2
wait "Entry for"
click obj "Phone"
type "77"
click obj "Name"
type "Abc"
click "Sales" 150 350     # its formula counts
idle 20
click "Sales" 150 350 x2  # and so does its event
idle 20
click "Entry for" 300 380
idle 10
type "d"
menu 1 1
idle 20
key return
idle 10
type "e"
png open.png
click obj "bOK"
idle 20
key cmd+q
idle 20
click obj "vDiscard"
)");
  server.Stop();
  // The name has all the letters in their order, so each went to the record that was open from the
  // beginning, and "bOK" saved that one.
  EXPECT_NE(server.Dump().find("\"Firm 003Abcde\", 1988-04-04, \"5550007\""), std::string::npos);
}

// Its method looks another one up, and nobody has asked for that in the list.
TEST(ChartMethodsTest, AboutLeavesTheListAsItWas) {
  std::string database = PrepareSample();
  WriteHomeFile("methods/startup.txt", "Set about item(\"About Firms\";\"AFirm\")\n");
  // This query leaves a single firm, so a list that shared the method's selection would no longer
  // show 120 of 120.
  WriteHomeFile("methods/firm.txt",
                "Query([Companies];[Companies]ID;=;50)\nAlert([Companies]Name)\n");
  database.insert(database.find("method \"Report\""),
                  "method \"Startup\" from methods/startup.txt\n"
                  "method \"AFirm\" from methods/firm.txt\n");
  // "About" is chosen twice, once from the list and once while a record is open. The list must be
  // complete after both.
  ExpectCleanRun(ServerProcess(database), R"(
wait "Companies: 120 of 120"
menu 1 1
idle 20
key return
idle 60
wait "Companies: 120 of 120"
click obj "Name" "Firm 003" x2
wait "Entry for"
menu 1 1
idle 20
key return
idle 20
png about.png
key escape
idle 60
wait "Companies: 120 of 120"
key cmd+q
)");
}

// The page of a window answers to what the user does there, and the database to a wrong call.
TEST(ChartMethodsTest, HearOfErrorsAndOfWhatUsersDraw) {
  std::string database = PrepareSample();
  // The error method is set before the last line, whose kind 99 is the wrong call. The events
  // asked for, 18, are 16 and 2 together, the two that the script waits for.
  WriteHomeFile("methods/watch.txt",
                "vPage:=Open external window(300;300;700;600;8;\"Watched\";\"_Chart Page\")\n"
                "Set chart error method(\"AFault\")\nSet chart event method(\"AnEvent\")\n"
                "Set chart events(vPage;18)\nSet chart kind(vPage;99;2)\n");
  // Keeps the error's number in a variable, from which the event method takes it later.
  WriteHomeFile("methods/fault.txt", "vFault:=$2\n");
  // The event opens a window with both numbers in its title, as that is something a script can
  // wait for.
  WriteHomeFile(
      "methods/event.txt",
      "$other:=Open external window(20;300;280;600;8;\"Event \"+Number to text($2)+\" after \"+"
      "Number to text(vFault);\"_Chart Page\")\n");
  database.insert(database.find("method \"Report\""),
                  "method \"AWatch\" from methods/watch.txt\n"
                  "method \"AFault\" from methods/fault.txt\n"
                  "method \"AnEvent\" from methods/event.txt\n");
  const ServerProcess server(database);
  // "Event 16 after 12" appears when the user has drawn something, and so proves the error method
  // too. "Event 2 after 12" follows when the window is closed and its page discarded.
  ExpectCleanRun(server, R"(
wait "Companies: 120 of 120"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "AWatch"
click obj "bex"
wait "Watched"
idle 10
click "Watched" 122 15
drag "Watched" 120 90 300 170
wait "Event 16 after 12"
png told.png
menu 1601 "Watched"
wait "Watched"
key cmd+w
idle 10
click obj "vDiscard"
wait "Event 2 after 12"
key cmd+q
)");
}

// With all its objects, as forms show it and as other pages take it.
TEST(ChartMethodsTest, KeepPagesInFields) {
  WriteHomeFile("plans.csv", "Title\nFirst\n");
  WriteHomeFile("list.form",
                "form \"List\"\nmarkers header 0 detail 60 break 60 footer 60\n"
                "field Title at 2,1 100x18\nfield Page_ at 120,1 200x58\n");
  // A page with two objects is stored in a picture field and read back into another page. The
  // title shows objects times ten plus the error: 2 * 10 + 0 gives "Found 20", so a lost object or
  // an error would change it.
  WriteHomeFile("keep.txt", R"(Select all records([Plans])
$page:=New chart page
$box:=New chart rectangle($page;10;10;100;40;0)
$text:=New chart text($page;10;50;200;70;"Plan")
Chart page to field($page;1;2;3;-2)
$error:=Chart error(vWhy)
Save record([Plans])
$other:=New chart page
Field to chart page($other;1;2)
$found:=Count chart objects($other;-1)
$window:=Open external window(400;300;700;500;8;"Found "+Number to text($found*10+$error);"_Chart Page")
Close chart page($page)
)");
  ServerProcess server(R"(
database "Plans"
table 1 "Plans"
  field 1 "Title" alpha 20
  field 2 "Page_" picture
form 1 "List" output from list.form
method "Keep" from keep.txt
user 1 "Designer"
user 2 "Administrator"
data 1 from plans.csv
)");
  // Shared by both runs below, which end the client in different ways. Each run adds a record to
  // the same server.
  const std::string keep = R"(
idle 60
wait "Plans"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Keep"
click obj "bex"
wait "Found 20"
idle 10
png list.png
)";
  // The method forgets one of its pages. A signal doesn't wait for an answer.
  ExpectCleanRun(server, keep + "key cmd+q\nidle 20\npng forgotten.png\nkey return\n");
  // The client is told to end by a signal while the script pauses, with the forgotten page still
  // open, and must finish cleanly without the question that the first run answers by return.
  ExpectCleanRun(
      RunClientWithPause(server, keep + "pause\n", [](pid_t client) { kill(client, SIGTERM); }));
}

}  // namespace
}  // namespace zv
