// Formulas that name related records mean the same wherever they are worked out.
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Formulas are run by methods and typed into the client's own windows, and both have to find the
// same related records. Each test writes its methods to files before the server starts, since the
// database text names those files. Results come back through a log that the method writes, through
// the dump of the stopped server, or through the counts in the window titles.
TEST(Formulas, SeeTheRecordsThatRelationsLeadTo) {
  const std::string log = TestHomeFolder() + "/log.txt";
  // Makes an empty file for the method to append to. The braces matter: with parentheses this
  // would declare a variable called log.
  std::ofstream{log};
  std::string text = PrepareSample();
  // Two people belong to each of the 120 firms. Firms 1 to 3 thus give 6 people, and 120 firms
  // have exactly two. Sorted by 0-ID upwards, -120 comes first, so the first person is of firm
  // 120. Both tables are selected in full at the end, because the script waits for those counts.
  std::ofstream(TestHomeFolder() + "/look.txt")
      << "Query by formula([People];[Companies]ID<=3)\n"
         "$found:=Number to text(Records in selection([People]))\n"
         "Query by formula([Companies];Records in selection([People])=2)\n"
         "$found:=$found+\" \"+Number to text(Records in selection([Companies]))\n"
         "Select all records([People])\n"
         "Order by formula([People];0-[Companies]ID;>)\n"
         "First record([People])\n"
         "$found:=$found+\" \"+Number to text([People]Company)\n"
         "$log:=Append to document(\"" +
             log +
             "\")\n"
             "Send text($log;$found+\"; \")\n"
             "Close document($log)\n"
             "Select all records([People])\n"
             "Select all records([Companies])\n";
  ServerProcess server(text + "method \"Look\" from look.txt\n");
  // The method runs once with Companies in front and once with People. Then the user sets Hours to
  // the firm's ID+1000. The formula with [Calls] fails and must leave Hours alone, which the last
  // search proves: it still finds 240 of 240 people.
  ExpectCleanRun(server, "wait \"Companies\"\n" + ExecuteMethod("Look") + R"(
    wait "Companies: 120 of 120"
    click "Tables" 90 40
    wait "People: 240 of 240"
    menu 1703 3  # the list in front makes no difference
    wait "Execute Method"
    click obj "listeProc" "Look"
    click obj "bex"
    gone "Execute Method"
    idle 30  # by then it has ended, or shows that it works
    gone obj "bStop"
    menu 1800 13
    wait "Formula"
    click obj "vFormula"
    type "Hours:=[Companies]ID+1000"
    click obj "bOK"
    gone obj "bStop"  # it may take long enough to be shown
    menu 1800 13
    wait "Formula"
    click obj "vFormula"
    type "Hours:=[Calls]ID"  # no relation leads there
    click obj "bOK"
    wait "Runtime Error"
    png refused.png
    key return
    gone "Runtime Error"
    click obj "bOK"  # it has ended the formula
    menu 181 4
    wait "Search by Formula"
    click obj "vFormula"
    type "[Companies]ID+1000=Hours"
    click obj "bOK"
    wait "People: 240 of 240"
    key cmd+q
  )");
  // The method appends, so the two runs stand one behind the other and have to be equal.
  EXPECT_EQ(ReadTestFile(log), "6 120 120; 6 120 120; ");
}

// Cancelled, it leaves the selection and OK tells the method.
TEST(Formulas, AreWrittenByTheUserWhenAMethodHasNone) {
  // ID<9 leaves 8 firms, and the user's ID>5 keeps 6, 7 and 8 of them: OK is 1 and the count 3.
  // The second window is cancelled, which sets OK to 0. The title must still say 3 of 120 then.
  const std::string text = PrepareSample(), log = TestHomeFolder() + "/log.txt";
  std::ofstream(TestHomeFolder() + "/ask.txt")
      << "Query([Companies];[Companies]ID;<;9)\n"
         "Query selection by formula([Companies])\n"
         "$found:=Number to text(OK)+\" \"+Number to text(Records in selection([Companies]))\n"
         "Query by formula([Companies])\n"
         "$found:=$found+\", \"+Number to text(OK)\n"
         "$log:=Create document(\"" +
             log +
             "\")\n"
             "Send text($log;$found)\n"
             "Close document($log)\n";
  ServerProcess server(text + "method \"Ask\" from ask.txt\n");
  ExpectCleanRun(server, "wait \"Companies\"\n" + ExecuteMethod("Ask") + R"(
    wait "Search by Formula"
    click obj "vFormula"
    type "ID>5"
    click obj "bOK"
    idle 60  # the next one has the same name
    click obj "bCancel"
    gone "Search by Formula"
    wait "Companies: 3 of 120"
    key cmd+q
  )");
  EXPECT_EQ(ReadTestFile(log), "1 3, 0");
}

// A firm is open, with a name that isn't stored yet, when its button changes all people.
TEST(Formulas, LookPastTheRecordThatIsOpen) {
  const std::string database = PrepareSample();
  // This replaces the method that bAsk runs. It is written after PrepareSample, which provides the
  // folder, and before the server starts.
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt")
      << "Select all records([People])\n"
         "Apply formula([People];[People]Name:=[Companies]Name)\n";
  ServerProcess server(database);
  ExpectCleanRun(server, R"(
    wait "Companies"
    click obj "Name" 3 x2
    wait "Entry for"
    click obj "Name"
    key cmd+a
    type "Typed"
    click obj "bAsk"
    click obj "bOK"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  server.Stop();
  // Firm 3 is open and has the new name, which is stored by OK. The people are changed before
  // that, and each must get the stored name of their own firm: person 3 belongs to firm 2, person
  // 240 to firm 120.
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(3, \"Typed\""), dump.npos);        // the firm itself
  EXPECT_NE(dump.find("(3, 2, \"Firm 002\""), dump.npos);  // a person
  EXPECT_NE(dump.find("(240, 120, \"Firm 120\""), dump.npos);
}

// They look for others of the same table, say, to count them. That is no part of the work that runs
// them, and each formula goes on with its own record.
TEST(Formulas, CallMethodsThatSearchAndSort) {
  const std::string text = PrepareSample(), log = TestHomeFolder() + "/log.txt";
  // Counts the firms of the same kind as the current one. It searches and sorts the very table
  // that the calling formula is going through, so the caller's selection and record must be
  // restored after each call.
  std::ofstream(TestHomeFolder() + "/alike.txt")
      << "Query([Companies];[Companies]Kind;=;[Companies]Kind)\n"
         "Order by([Companies]Name;<)\n"
         "$0:=Records in selection([Companies])\n";
  // The first search puts its count into vFound and leaves the selection alone. The searches
  // inside Alike must not follow that destination, or their own counts would be wrong. It is set
  // back to 0 before the next query, which has to select. Alike*0 is the same for each firm but
  // still runs the method during the sort, so ID downwards decides the order.
  std::ofstream(TestHomeFolder() + "/look.txt")
      << "Set query destination(3;vFound)\n"
         "Query by formula([Companies];(Alike>40)&([Companies]ID<9))\n"
         "Set query destination(0)\n"
         "Query([Companies];[Companies]ID;<;8)\n"
         "Apply formula([Companies];[Companies]Turnover:=Alike+[Companies]ID)\n"
         "Order by formula([Companies];Alike*0;>;[Companies]ID;<)\n"
         "vLog:=Number to text(vFound)\n"
         "For ($i;1;Records in selection([Companies]))\n"
         "Go to selected record([Companies];$i)\n"
         "vLog:=vLog+\" \"+Number to text([Companies]ID)\n"
         "vLog:=vLog+\"=\"+Number to text([Companies]Turnover)\n"
         "End for\n"
         "Text to BLOB(vLog;vBytes;3)\n"
         "BLOB to document(\"" +
             log + "\";vBytes)\n";
  // The server is a temporary that lives until the end of this statement, which is long enough for
  // the run. The log is a file of its own and can be read afterwards.
  ExpectCleanRun(
      ServerProcess(text + "method \"Alike\" from alike.txt\nmethod \"Look\" from look.txt\n"),
      "wait \"Companies\"\n" + ExecuteMethod("Look") + R"(
    wait "Companies: 7 of 120"
    key cmd+q
  )");
  // Four firms below 9 have more than 40 of their kind: 1, 2, 4 and 7 with 41 each. Turnover is
  // that count plus the ID, so firm 7 has 41+7=48 and firm 5 has 39+5=44.
  EXPECT_EQ(ReadTestFile(log), "4 7=48 6=46 5=44 4=45 3=43 2=43 1=42");
}

// The method was looking for a firm. No relation leads there by itself. The only record of settings
// can be meant.
TEST(Formulas, OfTheUserTakeNoRecordThatAMethodHasLeft) {
  // Leaves firm 2 as the current record and the single record of settings selected. The relation
  // from Orders to Firms isn't marked as automatic, unlike the one in the sample, so a formula for
  // orders has no firm of its own.
  std::ofstream(TestHomeFolder() + "/find.txt")
      << "Query([Firms];[Firms]ID;=;2)\nSelect all records([Settings])\n";
  std::ofstream(TestHomeFolder() + "/orders.csv") << "ID,Firm\n1,1\n2,2\n";
  std::ofstream(TestHomeFolder() + "/firms.csv") << "ID,Name\n1,Rio\n2,Avila\n";
  std::ofstream(TestHomeFolder() + "/settings.csv") << "Motto\nBest\n";
  ServerProcess server(R"(
database "Trade"
table 1 "Orders"
  field 1 "ID" longint unique
  field 2 "Firm" longint -> 2.1
  field 3 "Note" alpha 20
table 2 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
table 3 "Settings"
  field 1 "Motto" alpha 20
method "Find" from find.txt
user 1 "Designer"
user 2 "Administrator"
data 1 from orders.csv
data 2 from firms.csv
data 3 from settings.csv
)");
  // The first formula must end in an error and not write "Avila", the firm that the method has
  // left, into the notes. The second names a table with one record, and is accepted.
  ExpectCleanRun(server, "wait \"Orders: 2 of 2\"\n" + ExecuteMethod("Find") + R"(
    menu 1800 13
    wait "Formula"
    click obj "vFormula"
    type "Note:=[Firms]Name"
    click obj "bOK"
    wait "Runtime Error"
    key return
    gone "Runtime Error"
    click obj "bOK"  # it has ended the formula
    menu 1800 13
    wait "Formula"
    click obj "vFormula"
    key cmd+a
    type "Note:=[Settings]Motto"
    click obj "bOK"
    gone "Formula"
    key cmd+q
  )");
  server.Stop();
  // Order 1 of firm 1 has the motto as its note, so the refused formula has left nothing that
  // stood in the way of the second.
  EXPECT_NE(server.Dump().find(R"((1, 1, "Best"))"), std::string::npos);
}

}  // namespace
}  // namespace zv
