// What users see when the server refuses a request: a message, and never the records of something
// else.
#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// This is the common head of the databases that tests here build for themselves. They append
// tables, forms, methods and data, and the order of those additions is their own matter. It is a
// std::string so that literals can be added with +.
const std::string kBills = R"(
database "Bills"
start user
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
)";
// The amounts can be typed into, so a test can fill a row that it has added right in the list. The
// relation decides which invoices are listed, not this form.
constexpr char kListOfAmounts[] = R"(form "List"
markers header 0 detail 20 break 20 footer 40
field Amount at 6,2 200x16
)";

TEST(RefusedWork, IsToldToUsers) {
  const SampleServer server;
  // The script pauses six times, once for each entry in the list below. Entries with a code are
  // followed by steps that meet a message, and the empty ones by steps that succeed again. After a
  // refusal the list says "0 of 120", so the records from before don't pass for the answer, and
  // Show All brings the 120 back.
  const ClientRun run = RunRefusedClient(server, R"(
    wait "Companies: 120 of 120"
    pause
    menu "Records" "Show All"
    click obj "bOK"
    wait "Companies: 0 of 120"
    pause
    menu "Records" "Show All"
    wait "Companies: 120 of 120"
    pause
    menu 181 4
    wait "Search by Formula"
    click obj "vFormula"
    type "ID<5"
    click obj "bOK"
    gone "Search by Formula"
    click obj "bOK"
    wait "Companies: 0 of 120"
    pause
    menu "Records" "Show All"
    wait "Companies: 120 of 120"
    click obj "ID" 1 x2
    wait obj "bCancel"
    click obj "bCancel"
    pause
    key cmd+n
    click obj "bOK"                # when it has got its number
    wait "Entry for Companies"
    pause
    click obj "bCancel"
    key cmd+q
  )",
                                         {"17 -10605", "", "171 -10605", "", "35 -10605", ""});
  ExpectCleanRun(run);
}

// It is open again, and stored with the next key.
TEST(RefusedWork, OnANewNameOfAMethodKeepsTheProgramOpen) {
  // Two client runs take the same way to the list of methods, the one that renames and the one
  // that looks for the result.
  const std::string toMethods = R"(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Methods"
)";
  const SampleServer server;
  // The first cmd+q has to store the new name, is refused, and leaves the program running with the
  // name still open for typing. After the second pause Return stores it, and only then does cmd+q
  // end the program.
  ExpectCleanRun(RunRefusedClient(server, toMethods + R"(
    click obj "explo_lh_list" "TidyUp"
    click obj "explo_rename"
    key cmd+a
    type Sweep
    pause
    key cmd+q
    click obj "bOK"
    pause
    idle 10
    key return
    idle 10
    key cmd+q
  )",
                                  {"26 -10605", ""}));
  // A new client has nothing but what the server tells it. That it finds "Sweep" shows that the
  // name was stored and not just kept by the first client.
  ExpectCleanRun(server, toMethods + R"(
    click obj "explo_lh_list" "Sweep" x2
    wait "Method: Sweep"
    key cmd+q
  )");
}

// It is still there, and may be read the next time.
TEST(RefusedWork, OnARecordLeavesItInTheList) {
  const SampleServer server;
  // The refusal is set before the client starts, without pauses. It meets only the first attempt
  // to open the record, for the same double click succeeds later on.
  server.Refuse("89 -10605 0 1");
  // The count stays at 120 of 120 after the message: a record that could not be read is not taken
  // for a deleted one.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    click obj "ID" 3 x2
    click obj "bOK"
    idle 20
    wait "Companies: 120 of 120"
    click obj "ID" 3 x2
    wait "Entry for Companies"
    key escape
    wait "Companies: 120 of 120"
    key cmd+q
  )");
}

// The message about that record alone would pass for all that isn't changed.
TEST(RefusedWork, OnARecordTellsThatTheFormulaHasEndedThere) {
  const SampleServer server;
  server.Refuse("4 -10605 3");
  // Two messages follow each other. The first has a button bAdd, which the second lacks, and
  // waiting until it is gone makes sure that the next click answers the second message and not the
  // first one again.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    menu 1800 13
    wait "Formula"
    click obj "vFormula"
    type "Turnover:=7"
    click obj "bOK"
    wait obj "bAdd"    # what is wrong with the record
    click obj "bOK"
    gone obj "bAdd"
    click obj "bOK"
    idle 10
    key cmd+q
  )");
}

// One message, not one for each row, and then again whenever the list is drawn.
TEST(RefusedWork, OnRelatedRecordsIsToldOnceForAList) {
  const SampleServer server;
  // Two kinds of request are refused from the start, one on each line.
  server.Refuse("79 -10605\n189 -10605");
  // The list of 240 people is answered with a single OK. Coming back from an entry form draws it
  // again, and the last keys would not reach it if that raised another message.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    click "Tables" 90 40
    wait "People: 240 of 240"
    idle 10
    click obj "bOK"
    idle 10
    click obj "ID" 2 x2
    wait "Entry for People"        # no message is in the way
    key escape
    key cmd+q
  )");
}

// The form adds up the rows that it lists, and those are stored. One that was added is gone. What
// its method has added to the country is added once, and what the user has typed there stays.
TEST(RefusedWork, OnATransactionLeavesTheRowsFromBefore) {
  const std::string home = TestHomeFolder() + "/";
  // Each attempt to store adds up the invoices and counts one more save, both in the firm and in
  // its country. An attempt that is refused and then repeated would therefore show in the numbers,
  // unless the first one is taken back.
  std::ofstream(home + "firm.form") << R"(form "Entry"
field Total at 10,10 60x22
field Note at 80,10 60x22
field [Countries]Name at 150,10 60x22 name=Land
subform Invoices at 10,40 300x110 table=Invoices list="List"
button bFine "OK" at 90,170 70x20 action=accept
method <<
If (Form event=3)
[Firms]Total:=Sum([Invoices]Amount)
[Firms]Saves:=[Firms]Saves+1
[Countries]Saves:=[Countries]Saves+1
End if
>>
)";
  std::ofstream(home + "rows.form") << kListOfAmounts;
  std::ofstream(home + "firms.csv") << "ID,Country\n1,7\n";
  std::ofstream(home + "countries.csv") << "ID,Saves\n7,5\n";
  // The stored invoices make 20 + 3 = 23, and the country begins with 5 saves.
  std::ofstream(home + "invoices.csv") << "Firm,Amount\n1,20\n1,3\n";
  ServerProcess server(kBills + R"(
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Total" longint
  field 3 "Note" alpha 10
  field 4 "Country" longint -> 3.1 auto-one
  field 5 "Saves" longint
table 2 "Invoices"
  field 1 "Firm" longint -> 1.1 auto-one auto-many copy
  field 2 "Amount" longint
table 3 "Countries"
  field 1 "ID" longint unique
  field 2 "Name" alpha 10
  field 3 "Saves" longint
form 1 "Entry" input from firm.form
form 2 "List" output from rows.form
data 1 from firms.csv
data 2 from invoices.csv
data 3 from countries.csv
)");
  // The refusal begins at the pause before the first OK and ends at the one before the second.
  // Meanwhile the user has added a row of 500 and typed a note and a name for the country. Return
  // answers the message, and the form stays open for another try.
  ExpectCleanRun(RunRefusedClient(server, std::string(kAutomaticTransactions) + R"(
    click "Firms: 1 of 1" 60 30 x2
    wait obj "bFine"
    menu "Records" "Add Row"
    idle 10
    type "500"
    key tab
    click obj "Note"
    type "x"
    click obj "Land"
    type "Peru"
    pause
    click obj "bFine"
    png transaction_refused.png
    key return
    png rows_from_before.png
    pause
    click obj "bFine"
    gone obj "bFine"
    key cmd+q
  )",
                                  {"12 -10605 0 1", ""}));
  server.Stop();
  const std::string dump = server.Dump();
  // The total is 23 and not 523, as the added row is gone. The last number is 1 although OK was
  // pressed twice, and the typed "x" has stayed.
  EXPECT_NE(dump.find("(1, 23, \"x\", 7, 1)"), dump.npos) << dump;
  // The saves go from 5 to 6, not to 7, and the name typed before the refusal is stored with them.
  EXPECT_NE(dump.find("(7, \"Peru\", 6)"), dump.npos) << dump;
}

// Firms with invoices, which are related to them in this way; "firm.form" is still to be written.
std::string WriteBills(const std::string& relation) {
  const std::string home = TestHomeFolder() + "/";
  std::ofstream(home + "rows.form") << kListOfAmounts;
  // bOthers works on firm 2 while an invoice of firm 1 is open. It puts both records aside first
  // and takes them back in the opposite order. If the deletion ends it, neither Pop record is
  // reached, and the form is left to get its records back by itself.
  std::ofstream(home + "invoice.form") << R"(form "Entry"
field Amount at 10,10 60x22
button bDone "Done" at 90,170 70x20 action=accept
button bOthers "Others" at 170,170 70x20
method bOthers <<
Push record([Firms])
Push record([Invoices])
Query([Firms];[Firms]ID;=;2)
Query([Invoices];[Invoices]Firm;=;2)
Delete selection([Invoices])
Pop record([Invoices])
Pop record([Firms])
>>
)";
  // An error method that stops at once: the method in which the error arose doesn't reach its next
  // line either.
  std::ofstream(home + "stop.txt") << "Stop method\n";
  std::ofstream(home + "firms.csv") << "ID,Total\n1,0\n2,0\n";
  // Firm 1 owns 20 and 3, firm 2 owns 500. Expected totals rest on these numbers: 23 is right for
  // firm 1, and 500 tells that the rows of the other firm were added up.
  std::ofstream(home + "invoices.csv") << "Firm,Amount\n1,20\n1,3\n2,500\n";
  // The text given as relation completes the line of the field, so "copy" and "auto-one auto-many
  // copy" both follow directly after the target 1.1.
  return kBills + R"(
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Total" longint
  field 3 "Note" alpha 10
table 2 "Invoices"
  field 1 "Firm" longint -> 1.1 )" +
         relation + R"(
  field 2 "Amount" longint
form 1 "Entry" input from firm.form
form 2 "List" output from rows.form
form 2 "Entry" input from invoice.form
method "Stop" from stop.txt
data 1 from firms.csv
data 2 from invoices.csv
)";
}

// It has selected the rows of another firm, and ends before it selects the form's own ones again.
TEST(RefusedWork, OfAButtonLeavesTheFormItsOwnRows) {
  // bTidy remembers the form's rows as "own", but a refusal at the deletion keeps it from
  // selecting them again. bTry doesn't remember them at all and ends by its error method. bClear
  // deletes whatever is selected, which shows whether the form has really got its own rows back.
  std::ofstream(TestHomeFolder() + "/firm.form") << R"(form "Entry"
field Total at 10,10 60x22
subform Invoices at 10,40 300x110 table=Invoices list="List"
button bFine "OK" at 90,170 70x20 action=accept
button bTidy "Tidy Up" at 170,170 70x20
method bTidy <<
Copy named selection([Invoices];"own")
Query([Invoices];[Invoices]Firm;=;2)
Delete selection([Invoices])
Use named selection("own")
>>
button bTry "Try" at 330,170 70x20
method bTry <<
Set error method("Stop")
Query([Invoices];[Invoices]Firm;=;2)
Delete selection([Invoices])
>>
button bClear "Clear" at 250,170 70x20
method bClear <<
Delete selection([Invoices])
>>
method <<
If (Form event=3)
[Firms]Total:=Sum([Invoices]Amount)
End if
>>
)";
  struct Way {
    const char* button;
    // If set, bClear is pressed after the refused button, and the rows of firm 1 are meant to go.
    bool clears;
  };
  // Each round has a server of its own, and WriteBills writes the data again, so a deletion in one
  // round doesn't reach the next.
  for (const auto& [button, clears] :
       {Way{"bTidy", false}, Way{"bTidy", true}, Way{"bTry", false}}) {
    SCOPED_TRACE(button);
    ServerProcess server(WriteBills("auto-one auto-many copy"));
    server.Refuse("16 -9986 0 1");  // a colleague has one of them open
    // Return answers the message of the button. The 7 typed into the total changes the firm, and
    // the method then puts the sum in its place when the form is accepted.
    ExpectCleanRun(server, std::string(R"(
    click "Firms: 2 of 2" 60 30 x2
    wait obj "bFine"
    click obj ")") + button + R"("
    key return
    click obj "Total"
    type "7"
)" + (clears ? "click obj \"bClear\"\n" : "") +
                               R"(
    click obj "bFine"
    gone obj "bFine"
    key cmd+q
  )");
    server.Stop();
    const std::string dump = server.Dump();
    // Without bClear the total is 20 + 3 = 23. With it no rows are left to add up, which gives 0.
    // A total of 500 would come from the rows of firm 2.
    EXPECT_NE(dump.find(clears ? "(1, 0, " : "(1, 23, "), dump.npos) << dump;
    EXPECT_NE(dump.find("(2, 500)"), dump.npos) << dump;
    // The invoice of 20 has to be missing exactly in the round that clears, while that of firm 2
    // stays in each round, since its deletion was refused.
    EXPECT_EQ(dump.find("(1, 20)") == dump.npos, clears) << dump;
  }
}

// It is opened from the list of a firm, which adds up its own ones.
TEST(RefusedWork, OfAButtonInTheFormOfARowLeavesTheFormAroundItsRecordAndRows) {
  // The list of invoices names a form for its rows, so a double click opens the invoice above the
  // firm. Two forms then depend on the current records that bOthers changes.
  std::ofstream(TestHomeFolder() + "/firm.form") << R"(form "Entry"
field Note at 10,10 60x22
subform Invoices at 10,40 300x110 table=Invoices list="List" detail="Entry"
button bFine "OK" at 90,170 70x20 action=accept
method <<
If (Form event=3)
[Firms]Total:=Sum([Invoices]Amount)
End if
>>
)";
  ServerProcess server(WriteBills("auto-one auto-many copy"));
  server.Refuse("16 -9986 0 1");  // a colleague has one of them open
  // The note of the firm and the amount of the invoice are both typed before the refused button
  // and stored after it. The button must lose neither of them.
  ExpectCleanRun(server, R"(
    click "Firms: 2 of 2" 60 30 x2
    wait obj "bFine"
    click obj "Note"
    type "new"
    click obj "Invoices" 1 x2
    wait obj "bOthers"
    click obj "Amount"
    type "4"
    click obj "bOthers"
    key return
    click obj "bDone"
    click obj "bFine"
    gone obj "bFine"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // The 4 is typed behind the 20, which makes 204, and 204 + 3 = 207. So the changed row is
  // counted, and the firm around it has kept its note.
  EXPECT_NE(dump.find("(1, 207, \"new\")"), dump.npos) << dump;
  EXPECT_NE(dump.find("(1, 204)"), dump.npos) << dump;
}

// The form couldn't find them again, nor add them up.
TEST(RefusedWork, OfAButtonKeepsTheRowsThatMethodsHaveSelected) {
  struct Way {
    // The parts of a case: the relation's text for WriteBills, what the form's method selects on
    // opening, what bClear does before it deletes, and how the firm's line in the dump has to
    // begin.
    const char *relation, *opens, *clears, *total;
  };
  // In the first case the relation doesn't select rows by itself, the method does, and both are
  // added up: 23. In the second the method narrows the related rows to amounts above 10, so only
  // 20 counts. Sorting them twice before the deletion changes their order but not which ones they
  // are.
  const Way ways[] = {
      {"copy", "Relate many([Firms]ID)", "Relate many([Firms]ID)", "(1, 23, "},
      {"auto-one auto-many copy", "Query selection([Invoices];[Invoices]Amount;>;10)",
       "Order by([Invoices]Amount;<)\nOrder by([Invoices]Amount;>)", "(1, 20, "}};
  for (const auto& [relation, opens, clears, total] : ways) {
    SCOPED_TRACE(opens);
    // The form is written anew in each round, with the commands of the case put into its methods,
    // and before the server starts.
    std::ofstream(TestHomeFolder() + "/firm.form") << R"(form "Entry"
field Total at 10,10 60x22
subform Invoices at 10,40 300x110 table=Invoices list="List"
button bFine "OK" at 90,170 70x20 action=accept
button bClear "Clear" at 170,170 70x20
method bClear <<
)" << clears << R"(
Delete selection([Invoices])
>>
method <<
If (Form event=1)
)" << opens << R"(
End if
If (Form event=3)
[Firms]Total:=Sum([Invoices]Amount)
End if
>>
)";
    ServerProcess server(WriteBills(relation));
    server.Refuse("16 -9986 0 1");  // a colleague has one of them open
    // The deletion is refused, so nothing is lost. The form has to go on with the rows that its
    // methods selected, not with those that the relation alone would give.
    ExpectCleanRun(server, R"(
    click "Firms: 2 of 2" 60 30 x2
    wait obj "bFine"
    click obj "bClear"
    key return
    click obj "Total"
    type "7"
    click obj "bFine"
    gone obj "bFine"
    key cmd+q
  )");
    server.Stop();
    EXPECT_NE(server.Dump().find(total), std::string::npos) << server.Dump();
  }
}

// A customer 0 would own all orders that name nobody.
TEST(RefusedWork, OnTheNumberOfANewRecordLeavesNoneWithoutIt) {
  const std::string home = TestHomeFolder() + "/";
  // The ID can't be typed, it comes from the default "#N" alone. Without a number from the server
  // there is nothing that the user could put in its place.
  std::ofstream(home + "firm.form") << R"(form "Entry"
field ID at 10,10 60x22 readonly default="#N"
field Name at 80,10 60x22
subform Orders at 10,40 300x110 table=Orders list="List"
button bCancel "Cancel" at 10,170 70x20 action=cancel
default bFine "OK" at 90,170 70x20 action=accept
)";
  // The orders take their numbers in the same way, so adding a row can be refused like adding a
  // firm.
  std::ofstream(home + "rows.form") << R"(form "List"
markers header 0 detail 20 break 20 footer 40
field ID at 6,2 60x16 readonly default="#N"
field Amount at 76,2 100x16
)";
  std::ofstream(home + "add.txt") << "Add record([Firms])\n";
  std::ofstream(home + "firms.csv") << "ID,Name\n1,Ann\n";
  ServerProcess server(kBills + R"(
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 10
table 2 "Orders"
  field 1 "ID" longint unique
  field 2 "Firm" longint -> 1.1 auto-one auto-many copy
  field 3 "Amount" longint
form 1 "Entry" input from firm.form
form 2 "List" output from rows.form
method "Add" from add.txt
data 1 from firms.csv
)");
  // Bob already has his number when the refusal begins, so he is stored, and it is the next empty
  // form that gets none. The ways to a new record are then tried one after the other: the form
  // that follows, the menu, the command Add record and a row in the list. After the second pause
  // Zoe gets her number.
  ExpectCleanRun(RunRefusedClient(server, std::string(kAutomaticTransactions) + R"(
    wait "Firms: 1 of 1"
    menu "Records" "New Record"
    wait obj "bFine"
    click obj "Name"
    type "Bob"
    pause
    click obj "bFine"              # stores him; the next one gets no number
    key return
    key return                     # once more, by mistake
    wait "Firms: 2 of 2"
    gone obj "bFine"
    menu "Records" "New Record"
    key return
    gone obj "bFine"
)" + ExecuteMethod("Add") + R"(
    key return
    gone obj "bFine"
    click "Firms: 2 of 2" 60 30 x2
    wait obj "bFine"
    menu "Records" "Add Row"
    key return
    idle 10
    png no_number.png
    click obj "bFine"
    gone obj "bFine"
    pause
    menu "Records" "New Record"
    wait obj "bFine"
    click obj "Name"
    type "Zoe"
    click obj "bFine"
    click obj "bCancel"
    wait "Firms: 3 of 3"
    key cmd+q
  )",
                                  {"88 -10605", ""}));
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(2, \"Bob\")"), dump.npos) << dump;
  // Zoe follows Bob directly: 2, then 3.
  EXPECT_NE(dump.find("(3, \"Zoe\")"), dump.npos) << dump;
  // This looks through the whole dump, so it covers a firm as well as an order without a number.
  EXPECT_EQ(dump.find("(0, "), dump.npos) << dump;
}

}  // namespace
}  // namespace zv
