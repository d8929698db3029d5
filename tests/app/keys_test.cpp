// Keys that users type or pick are those of one record, though an "@" or an accent may make them
// look like others.
#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "tests/app/client_process.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

constexpr char kDatabase[] = R"(
database "Keys"
start user
choices "Buyers" "anna@web.de" "Müller" "ann@web.de" "Muller"
table 1 "Firms"
  field 1 "Mail" alpha 40 unique
  field 2 "Name" alpha 20
table 2 "Orders"
  field 1 "ID" longint unique
  field 2 "Mail" alpha 40 -> 1.1 auto-one
  field 3 "Buyer" alpha 20 choices "Buyers"
form 1 "Entry" input from firm.form
form 2 "Entry" input from order.form
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from orders.csv
)";

TEST(Keys, MeanThemselvesWhereUsersTypeOrPickThem) {
  const std::string home = TestHomeFolder();
  std::ofstream(home + "/firms.csv") << "Mail,Name\njohn@web.de,John\njohnny@web.de,Johnny\n";
  std::ofstream(home + "/orders.csv") << "ID,Mail,Buyer\n1,john@web.de,ann@web.de\n";
  const std::string buttons =
      "button bCancel \"Cancel\" at 10,110 70x20 action=cancel\n"
      "default bOK \"OK\" at 90,110 70x20 action=accept\n";
  std::ofstream(home + "/firm.form") << "form \"Entry\"\nfield Mail at 10,10 200x22\n"
                                        "field Name at 10,40 200x22\n"
                                     << buttons;
  // The script types no ID for the new order, so the 2 that is expected in the dump has to come
  // from this default.
  std::ofstream(home + "/order.form") << "form \"Entry\"\nfield ID at 10,10 200x22 default=\"#N\"\n"
                                         "field Mail at 10,40 200x22\n"
                                         "field Buyer at 10,70 200x22\n"
                                      << buttons;
  ServerProcess server(kDatabase);
  ExpectCleanRun(server, R"(wait "Firms"
menu 1800 2
wait "Entry for Firms"
type "jo@web.de"
key tab
type "Jo"
click obj "bOK"
idle 10
key escape
wait "Firms: 3 of 3"
click "Tables" 60 32
wait "Orders"
menu 1800 2
wait "Entry for Orders"
key tab
type "john@"
key tab
wait obj "tRecords"
key escape                      # none of the two is meant: the text may be corrected
idle 10
key cmd+a
type "jo@web.de"
key tab
wait obj "MyEnumList"
click obj "MyEnumList" 4
click obj "bOK"
gone obj "MyEnumList"
click obj "bOK"
idle 10
key escape
wait "Orders: 2 of 2"
click obj "Buyer" 1 x2
wait "Entry for Orders"
click obj "Buyer"
wait obj "MyEnumList"
click obj "bOK"                 # the value that the field has is selected
gone obj "MyEnumList"
click obj "bOK"
wait "Orders: 2 of 2"
key cmd+q
)");
  server.Stop();
  const std::string dump = server.Dump();
  // The quotes belong to what is searched for, so a longer or accented neighbour such as "Müller"
  // doesn't pass for "Muller".
  for (const char* record : {"(\"jo@web.de\", \"Jo\")", "(1, \"john@web.de\", \"ann@web.de\")",
                             "(2, \"jo@web.de\", \"Muller\")"})
    EXPECT_NE(dump.find(record), dump.npos) << record << " in\n" << dump;
}

// Names that only accents or capitals tell apart, which "=" takes for one another.
TEST(Keys, LeadToTheRecordWithJustThatText) {
  const std::string home = TestHomeFolder(), log = home + "/log.txt";
  // The method appends to this file, so it is made empty beforehand. The braces are needed: with
  // parentheses the line would declare a second variable called log.
  std::ofstream{log};
  // The towns tell which of the three firms was found, as the names alone are easily mistaken for
  // one another.
  std::ofstream(home + "/firms.csv")
      << "Name,Town,Sign\nMuller,Bern,Muller\nMÜLLER,Bonn,MÜLLER\nMüller,Ulm,Müller\n";
  // The first three orders have a firm with just their text. The fourth has none and may fall back
  // on one that "=" finds.
  std::ofstream(home + "/orders.csv") << "ID,Firm\n1,Müller\n2,MÜLLER\n3,Muller\n4,muller\n";
  // Each order is followed to its firm in three ways: from an array of Orders, from an array of
  // Notes and by "Relate one". The second call fills aID anew, which does no harm because both
  // tables are loaded from the same rows in the same order.
  std::ofstream(home + "/try.txt") << R"(Select all records([Orders])
Fields to arrays([Orders]ID;aID;[Firms]Town;aTown)
Select all records([Notes])
Fields to arrays([Notes]ID;aID;[Firms]Town;aNoted)
$towns:=""
For ($i;1;Array size(aID))
Query([Orders];[Orders]ID;=;aID{$i})
Relate one([Orders]Firm)
$towns:=$towns+aTown{$i}+" "+aNoted{$i}+" "+[Firms]Town+"; "
End for
$log:=Append to document(")" + log + R"(")
Send text($log;$towns)
Close document($log)
)";
  // Orders point to the indexed "Name" and Notes to "Sign", which has the same texts but no index.
  // So the search is tried with an index and without one.
  ExpectCleanRun(ServerProcess(R"(
database "Keys"
start user
table 1 "Firms"
  field 1 "Name" alpha 40 indexed
  field 2 "Town" alpha 40
  field 3 "Sign" alpha 40
table 2 "Orders"
  field 1 "ID" longint unique
  field 2 "Firm" alpha 40 -> 1.1
table 3 "Notes"
  field 1 "ID" longint unique
  field 2 "Firm" alpha 40 -> 1.3
method "Try" from try.txt
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from orders.csv
data 3 from orders.csv
)"),
                 R"(wait "Firms"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Try"
click obj "bex"
gone "Execute Method"
idle 30
key cmd+q
)");
  // Order 1 is "Müller" and gives Ulm three times, order 2 Bonn and order 3 Bern. "muller" of
  // order 4 ends at "Muller" in Bern.
  EXPECT_EQ(ReadTestFile(log), "Ulm Ulm Ulm; Bonn Bonn Bonn; Bern Bern Bern; Bern Bern Bern; ");
}

TEST(Keys, StayInCellsWhoseListIsOnlyOpened) {
  const std::string home = TestHomeFolder();
  std::ofstream(home + "/firms.csv") << "Mail,Name\n";
  std::ofstream(home + "/orders.csv") << "ID,Mail,Buyer\n1,,\n";
  std::ofstream(home + "/firm.form") << "form \"Entry\"\nfield Mail at 10,10 200x22\n";
  // Form event 1 puts "Müller" into the single cell, and OK copies the cell into the field. The
  // field itself is readonly, so what gets stored shows what the cell held after its list was
  // opened.
  std::ofstream(home + "/order.form") << R"(form "Entry"
listbox lBuyers at 10,10 300x100 vscroll rowheight=20
  column aBuyer "Buyer" width=200 choices=1
field Buyer at 10,120 200x22 readonly
default bOK "OK" at 10,150 70x20 action=accept
method <<
If (Form event=1)
Declare text array(aBuyer;1)
aBuyer{1}:="Müller"
End if
>>
method bOK <<
[Orders]Buyer:=aBuyer{1}
>>
)";
  ServerProcess server(kDatabase);
  // Return closes the list without a choice. If opening it had selected a similar entry such as
  // "Muller", that would now be in the cell and then in the record.
  ExpectCleanRun(server, R"(wait "Firms"
click "Tables" 60 32
wait "Orders"
click obj "Buyer" 1 x2
wait "Entry for Orders"
click "Entry for" 288 37        # the arrow of the cell
idle 10
key return
idle 10
click obj "bOK"
wait "Orders: 1 of 1"
key cmd+q
)");
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(1, \"\", \"Müller\")"), dump.npos) << dump;
}

}  // namespace
}  // namespace zv
