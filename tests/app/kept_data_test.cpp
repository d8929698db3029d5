// What users type is stored, or they hear why not; and what they do to a record is never done to
// another one. In the whole program, with methods that do what they shouldn't.

#include <gtest/gtest.h>

#include <fstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Runs the client against a server with a small database of firms, people, countries and tasks,
// drives it by scripts of clicks and keys, and checks what the server holds afterwards. The
// constants are the texts of the database and its forms, whose buttons run methods that search,
// save or step on while a record is being entered. Work writes them to the test's folder, starts
// the server, plays the script, stops the server and answers its records as text. Most tests look
// for pieces of records in that text; where a test ignores it, the waits in the script are the
// check. Runs share nothing, since Work writes the files and starts a server anew each time.
constexpr char kDatabase[] = R"(
database "Trade"
start user
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20 indexed
  field 3 "Country" longint -> 3.1 auto-one
  field 4 "Since" date
table 2 "People"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Firm" longint -> 1.1 auto-one auto-many copy
  field 4 "Country" longint -> 3.1 auto-one
table 3 "Countries"
  field 1 "ID" longint unique
  field 2 "Land" alpha 20
table 4 "Tasks"
  field 1 "ID" longint unique
  field 2 "Title" alpha 20
  field 3 "Firm" longint -> 1.1 auto-one
  field 4 "Steps" subtable { field 1 "Text" alpha 20 }
form 1 "List" output from firms.form
form 1 "Entry" input from firm.form
form 2 "List" output from people.form
form 2 "Entry" input from person.form
form 4 "Entry" input from task.form
form 4 "Ask" input from ask.form
form 4.4 "List" output from steps.form
form 4.4 "Entry" input from step.form
method "Startup" from forget.txt
method "Aside" from aside.txt
method "Browse" from browse.txt
method "Try" from try.txt
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from firms.csv
data 2 from people.csv
data 3 from countries.csv
data 4 from tasks.csv
)";

// Rows are 20 high, so a click at height 10 hits the first row and one at 30 the second. Name is
// readonly but Land and Since can be entered, which the test with Modify selection needs. Work
// appends to this text, so it has to end with a line break.
constexpr char kFirmsForm[] = R"(form "List"
markers header 0 detail 20 break 20 footer 20
field ID at 6,2 40x16 readonly border=none
field Name at 56,2 200x16 readonly border=none
field [Countries]Land at 260,2 100x16 border=none
field Since at 370,2 100x16 border=none
)";
// The buttons with methods disturb the record that is being entered. bFind moves the selection to
// firm 3, while bTrick leaves firms 3 and 4 selected but brings back the record it has pushed.
// bMove changes the country and loads it, bSave stores without closing, and Since cancels the
// entry when it gets 01/01/90. Tests append more objects and a form method behind the last one.
constexpr char kFirmForm[] = R"(form "Entry"
field Name at 10,10 200x22
field Since at 220,10 100x22
field Country at 10,40 60x22
field [Countries]Land at 80,40 130x22
subform People at 10,70 300x110 table=People list="List" detail="Entry"
button bTrick "Trick" at 10,200 70x20
button bNext "Next" at 90,200 70x20 action=3
button bDelete "Delete" at 170,200 70x20 action=7
button bCancel "Cancel" at 220,40 70x20 action=cancel key=esc
default bOK "OK" at 90,230 70x20 action=accept
button bQuit "Quit" at 170,230 70x20 action=27
button bFind "Find" at 250,200 50x20
button bStep "Step" at 250,230 50x20
button bSave "Save" at 10,260 50x20
button bMove "Move" at 70,260 50x20
button bAdd "Add" at 130,260 50x20
button bOther "Other" at 190,260 60x20
button bAsk "Ask" at 260,260 50x20
method bFind <<
Query([Firms];[Firms]ID;=;3)
>>
method bAsk <<
Query([Firms])
Query by formula([Firms])
Query editor([Firms])
>>
method bStep <<
Next record([Firms])
>>
method bSave <<
Save record([Firms])
>>
method bMove <<
[Firms]Country:=2
Relate one([Firms]Country)
>>
method bAdd <<
Add record([People])
>>
method bOther <<
Query([Countries];[Countries]ID;=;3)
>>
method Since <<
If ([Firms]Since=!01/01/90!)
Cancel
End if
>>
method bTrick <<
Push record([Firms])
Query([Firms];[Firms]ID;>;2)
Pop record([Firms])
>>
)";
// Serves both as the list of people and as the rows in the form of a firm. Land comes from the
// country of each person, so drawing the rows needs other records of the table whose field the
// firm's form may be changing.
constexpr char kPeopleForm[] = R"(form "List"
markers header 0 detail 20 break 20 footer 20
field ID at 6,2 40x16 readonly border=none
field Name at 56,2 100x16 border=none
field [Countries]Land at 160,2 100x16 readonly border=none
)";
// In a new person Firm is still empty, so the relations in bRelate find nothing. The name it
// assigns afterwards has to reach the person on the form all the same.
constexpr char kPersonForm[] = R"(form "Entry"
field Name at 10,10 200x22
field Firm at 10,80 60x22
field [Countries]Land at 80,80 130x22
field Country at 10,110 60x22
button bCancel "Cancel" at 10,50 70x20 action=cancel key=esc
default bOK "OK" at 90,50 70x20 action=accept
button bRelate "Relate" at 170,50 70x20
method bRelate <<
Relate one([People]Firm)
Relate many([Firms]ID)
[People]Name:="Related"
>>
)";
// Steps are subrecords, kept inside their task, so whatever happens to the task's record while a
// step is open concerns the step as well.
constexpr char kTaskForm[] = R"(form "Entry"
field Title at 10,10 200x22
subform Steps at 10,40 200x24 subtable=Steps list="List" detail="Entry"
button bCancel "Cancel" at 10,80 70x20 action=cancel
button bOK "OK" at 90,80 70x20 action=accept
button bAsk "Ask" at 170,80 70x20
method bAsk <<
Form dialog([Tasks];"Ask")
>>
)";
constexpr char kStepsForm[] = R"(form "List"
markers header 0 detail 20 break 20 footer 20
field Text at 6,2 180x16 readonly border=none
)";
// The names bFine and bGiveUp differ from bOK and bCancel of the task's form, so a script can tell
// which of the two forms it clicks in. bFindHere selects task 2 and bSaveHere saves the task, both
// while the step is still being entered.
constexpr char kStepForm[] = R"(form "Entry"
field Text at 10,10 200x22
button bGiveUp "Cancel" at 10,50 70x20 action=cancel
button bFine "OK" at 10,80 70x20 action=accept
button bAskHere "Ask" at 90,50 70x20
button bFindHere "Find" at 170,50 70x20
button bSaveHere "Save" at 250,50 70x20
method bAskHere <<
Form dialog([Tasks];"Ask")
>>
method bSaveHere <<
Save record([Tasks])
>>
method bFindHere <<
Query([Tasks];[Tasks]ID;=;2)
>>
)";
// bLook searches between a push and a pop, so the task is current again afterwards but the
// selection holds task 2. bRename changes a field of the task from within the dialog, which a
// cancel has to take back.
constexpr char kAskForm[] = R"(form "Ask"
button bNo "No" at 10,10 70x20 action=cancel
button bLook "Look" at 90,10 70x20
button bRename "Rename" at 170,10 70x20
method bLook <<
Push record([Tasks])
Query([Tasks];[Tasks]ID;=;2)
Pop record([Tasks])
>>
method bRename <<
[Tasks]Title:="Wrong"
>>
)";

// Scripts and methods go in as text and the stored records come out as text. addToList and
// addToForm are appended to the two forms of the firms, and method becomes the method "Try".
class KeptDataTest : public testing::Test {
 protected:
  // Answers the records afterwards.
  std::string Work(const std::string& script, const std::string& addToList = "",
                   const std::string& method = "", const std::string& addToForm = "") {
    // The records are chosen so that mix-ups show. Rio and Lima share country 1, while Ann and
    // Bob, the people of Rio, live in 2 and 3. A change of Brazil that lands in Spain or Norway
    // thus betrays that the country of a person was taken for that of the firm. No firm has a
    // date, so Since is dumped as 00-00-00 until one is stored.
    const std::pair<const char*, std::string> files[] = {
        {"firms.form", kFirmsForm + addToList},
        {"firm.form", kFirmForm + addToForm},
        {"people.form", kPeopleForm},
        {"person.form", kPersonForm},
        {"task.form", kTaskForm},
        {"steps.form", kStepsForm},
        {"step.form", kStepForm},
        {"ask.form", kAskForm},
        {"forget.txt",
         "Start transaction\nSet query destination(1;\"Found\")\nSet query limit(1)\nHide menu "
         "bar\n"},
        {"aside.txt", "$p:=New process(\"Browse\";0;\"Browse\")\n"},
        {"browse.txt",
         "Open window(600;120;1000;420;8;\"Browse\")\n"
         "Select all records([Firms])\n"
         "Modify selection([Firms])\n"},
        {"try.txt", method},
        {"firms.csv", "ID,Name,Country\n1,Rio,1\n2,Avila,2\n3,Oslo,3\n4,Lima,1\n"},
        {"people.csv", "ID,Name,Firm,Country\n1,Ann,1,2\n2,Bob,1,3\n3,Cid,3,1\n"},
        {"countries.csv", "ID,Land\n1,Brazil\n2,Spain\n3,Norway\n"},
        {"tasks.csv", "ID,Title,Firm\n1,Paint,1\n2,Sweep,2\n"}};
    // The files have to be there before the server starts, as the database text names them. Each
    // temporary stream closes at the end of its statement, which flushes the text. A second run in
    // the same test overwrites what the first has left.
    for (const auto& [name, text] : files) std::ofstream(TestHomeFolder() + "/" + name) << text;
    ServerProcess server(kDatabase);
    // Each script starts once all four firms are listed and is followed by cmd+q, so changes also
    // have to outlive quitting. The line break before the key lets scripts end without one of
    // their own.
    ExpectCleanRun(server, "wait \"Firms: 4 of 4\"\n" + script + "\nkey cmd+q\n");
    server.Stop();
    return server.Dump();
  }
  // Runs the method from the dialog "Execute Method" and plays the script against the forms that
  // it opens. The records are answered as by Work.
  std::string WorkInMethod(const std::string& method, const std::string& script,
                           const std::string& addToForm = "") {
    // The script only starts when the dialog is gone, or its first clicks could still land there.
    // The method may be waiting in a form by then, and the script has to finish that for the lines
    // behind it to run.
    return Work(R"(
      menu 1703 3
      wait "Execute Method"
      click obj "listeProc" "Try"
      click obj "bex"
      gone "Execute Method"
    )" + script,
                "", method, addToForm);
  }
  // A plain search for a piece of text. Checks that must tell records apart therefore include the
  // ID, as in (1, "Rome", since the name alone could stand in any record.
  static bool Has(const std::string& dump, std::string_view part) {
    return dump.find(part) != dump.npos;
  }
};

// What users enter behind a method that leaves its transaction open would be gone when they quit,
// and their searches would show nothing.
TEST_F(KeptDataTest, WhatAMethodForgetsToEndEndsWithIt) {
  // Startup leaves behind an open transaction, searches that go to a set, a limit of one record
  // and a hidden menu bar. The formula ID<3 fits Rio and Avila, so "2 of 4" needs both the
  // destination and the limit to be gone: the limit alone would leave one.
  const std::string dump = Work(R"(
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" 1
    type "Startup"
    click obj "bex"
    gone "Execute Method"
    click obj "Name" "Rio" x2
    wait "Entry"
    click obj "Name"
    key cmd+a
    type "Rome"
    click obj "bOK"
    wait "Firms"
    menu 181 4
    wait "Search by Formula"
    click obj "vFormula"
    type "ID<3"
    click obj "bOK"
    wait "Firms: 2 of 4"
  )");
  // Fails if the change was still inside the transaction of the method, which ends without being
  // validated.
  EXPECT_TRUE(Has(dump, "Rome"));
}

// Leaves firm 1 renamed but not stored in a second window, which belongs to a process of its own.
// The double click at 80,10 opens the first row, and 80,20 then lies on the field Name at 10,10.
// The last click brings the main window to the front, so quitting begins from there.
constexpr char kTypeInOtherProcess[] = R"(
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Aside"
    click obj "bex"
    wait "Browse"
    click "Browse" 80 10 x2
    idle 35
    click "Browse" 80 20
    key cmd+a
    type "Rome"
    click "Firms" 300 300
)";

TEST_F(KeptDataTest, QuittingAsksAboutRecordsInWindowsOfOtherProcesses) {
  // Escape answers the question of the first cmd+q, so the program goes on. bOK then stores the
  // record in the other window, which shows that its form is still open and still has what was
  // typed.
  const std::string dump = Work(std::string(kTypeInOtherProcess) + R"(
    key cmd+q
    idle 30
    png asked.png
    key escape
    idle 30
    click obj "bOK"
    idle 30
  )");
  EXPECT_TRUE(Has(dump, "\"Rome\""));
}

// Who cancels one of the questions is left in peace, and nothing has ended.
TEST_F(KeptDataTest, QuittingEndsWithTheFirstRecordThatStaysOpen) {
  // A second browsing window opens firm 2, as height 30 lies in the second row, and gets "Par".
  // Return lets the first record be stored, and escape stops at the second. The "is" typed next
  // completes "Paris" only if that form has kept both its text and its cursor.
  const std::string dump = Work(std::string(kTypeInOtherProcess) + R"(
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Aside"
    click obj "bex"
    gone "Execute Method"
    idle 35
    click "Browse" 80 30 x2
    idle 35
    click "Browse" 80 20
    key cmd+a
    type "Par"
    click "Firms" 300 300
    key cmd+q
    idle 30
    key return
    idle 30
    key escape
    idle 60
    type "is"
    click obj "bOK"
    idle 30
  )");
  EXPECT_TRUE(Has(dump, "\"Rome\""));
  EXPECT_TRUE(Has(dump, "\"Paris\""));
}

TEST_F(KeptDataTest, SoDoesAButtonThatQuits) {
  // The point 200,240 lies on bQuit, which covers 170 to 240 across and 230 to 250 down. Quitting
  // by a button thus has to ask about the open record just as cmd+q does.
  const std::string dump = Work(std::string(kTypeInOtherProcess) + R"(
    click "Browse" 200 240
    idle 35
    click "Browse" 200 240
    click obj "yes"
    idle 30
    key return
    idle 30
  )");
  EXPECT_TRUE(Has(dump, "Rome"));
}

// Their relations select others there.
TEST_F(KeptDataTest, OpenedRecordsLeaveTheListsOfOtherTablesAlone) {
  // The waits are the check here, so the records are not looked at. Opening a person loads the
  // firm, and opening a firm selects its people, yet "1 of 4" and "3 of 3" must still stand in the
  // lists. The later part repeats it for a subset of the people, and for one that a deletion has
  // emptied.
  Work(R"(
    click obj "Name" 2
    menu "Records" "Show Subset"
    wait "Firms: 1 of 4"
    click "Tables" 90 40
    wait "People: 3 of 3"
    click obj "Name" 3 x2
    click obj "bCancel"
    click "Tables" 90 12
    wait "Firms: 1 of 4"
    menu "Records" "Show All"
    click obj "Name" 1 x2
    click obj "bCancel"
    click "Tables" 90 40
    wait "People: 3 of 3"
    click obj "Name" 1
    menu "Records" "Show Subset"
    click "Tables" 90 12
    click "Tables" 90 40
    wait "People: 1 of 3"
    idle 35
    click obj "Name" 1
    idle 10
    menu "Edit" "Clear"
    key return
    wait "People: 0 of 2"
    click "Tables" 90 12
    click obj "Name" 1 x2
    click obj "bCancel"
    click "Tables" 90 40
    wait "People: 2 of 2"  # all, as none were left
  )");
}

TEST_F(KeptDataTest, DeletesTheRecordThatShows) {
  // After bTrick Avila shows, but the selection holds firms 3 and 4. A deletion that goes by the
  // selection or by the place in the list would hit one of those.
  const std::string dump = Work(R"(
    click obj "Name" 2 x2
    click obj "bTrick"
    click obj "bDelete"
    click obj "bOK"
    menu "Records" "Show All"
    wait "Firms: 3 of 3"
  )");
  EXPECT_FALSE(Has(dump, "Avila")) << dump;
}

TEST_F(KeptDataTest, DeletesTheRecordThatWasOpenWhenTheListSortsItselfAnew) {
  // The appended method sorts the list by falling ID, which turns 1, 2, 3, 4 into 4, 3, 2, 1. The
  // third place then holds Avila instead of Oslo, so the form has to remember the record and not
  // its place.
  const std::string dump = Work(R"(
    click obj "Name" 3 x2
    click obj "bDelete"
    click obj "bOK"
    wait "Firms: 3 of 3"
  )",
                                R"(method <<
If (Form event=26)
Order by([Firms]ID;<)
End if
>>
)");
  EXPECT_FALSE(Has(dump, "Oslo")) << dump;
}

TEST_F(KeptDataTest, DeletesTheRowThatIsSeen) {
  // The first row of the subset is Avila, while the first row of the whole list is Rio. After
  // "Show All" the places shift again, and Lima is deleted by its name. Rio and Oslo remain only
  // if both deletions went by what the rows showed.
  const std::string dump = Work(R"(
    click obj "Name" 2
    click obj "Name" 3 cmd
    menu "Records" "Show Subset"
    wait "Firms: 2 of 4"
    click obj "Name" 1
    key del
    click obj "bOK"
    menu "Records" "Show All"
    wait "Firms: 3 of 3"
    png all_again.png
    click obj "Name" "Lima"
    key del
    click obj "bOK"
    wait "Firms: 2 of 2"
  )");
  EXPECT_TRUE(Has(dump, "Rio") && Has(dump, "Oslo")) << dump;
  EXPECT_FALSE(Has(dump, "Lima") || Has(dump, "Avila")) << dump;
}

TEST_F(KeptDataTest, DeletesNoRowThatOnlyTheListOfAMethodHasShown) {
  // Oslo gets marked in the list that the method shows, and then the method returns to a selection
  // with Rio alone. The shift click adds to the marks there are, so a mark left over from Oslo
  // would be deleted along with Rio. "0 of 3" says that one record went.
  const std::string dump = WorkInMethod(R"(
Query([Firms];[Firms]ID;=;1)
Copy named selection([Firms];"Before")
Select all records([Firms])
Show selection([Firms])
Use named selection("Before")
)",
                                        R"(
    click obj "Name" "Oslo"
    key escape
    wait "Firms: 1 of 4"
    click obj "Name" "Rio" shift
    key del
    png asked.png
    click obj "bOK"
    wait "Firms: 0 of 3"
  )");
  EXPECT_TRUE(Has(dump, "Oslo")) << dump;
  EXPECT_FALSE(Has(dump, "Rio")) << dump;
}

// Changes the country of Rio and then enters the row of Ann. The point 80,80 falls in the first
// row of the rows that begin at 10,70, on the name. The pause keeps the two clicks apart, since a
// double click on a row opens the form of the person instead.
constexpr char kRenameCountryAndEnterRow[] = R"(
    click obj "Name" 1 x2
    wait "Entry for Firms"
    click obj "Land"
    key cmd+a
    type "Brasil"
    click "Entry" 80 80
    idle 60
    click "Entry" 80 80
    idle 60
)";

// The row, whose person has another country, is still being entered.
TEST_F(KeptDataTest, SavesTheRelatedRecordOfTheFormBesideThatOfARow) {
  // Both the form and the row have a record of Countries at this moment: country 1 for Rio and
  // country 2 for Ann. OK has to store the first with its change although loading the second came
  // later.
  const std::string dump = Work(std::string(kRenameCountryAndEnterRow) + R"(
    key cmd+a
    type "Anna"
    png row_beside_related.png
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, "\"Brasil\"") && Has(dump, "\"Anna\"")) << dump;
}

TEST_F(KeptDataTest, QuittingAsksAboutTheRelatedRecordBesideARow) {
  // bSave answers the question that quitting brings. It has to cover the country too, as nothing
  // was typed into a field of the firm itself.
  const std::string dump = Work(std::string(kRenameCountryAndEnterRow) + R"(
    key cmd+q
    wait obj "bSave"
    click obj "bSave"
  )");
  EXPECT_TRUE(Has(dump, "\"Brasil\"")) << dump;
}

// The rows of its people show their own countries, also the one that was entered before.
TEST_F(KeptDataTest, ChangesTheRelatedRecordThatShowsAlone) {
  // Entering the row of Ann loads Spain, and then Land is changed in the form around it. The
  // change belongs to country 1, which the form shows, and not to the country loaded last.
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    wait "Entry for Firms"
    click obj "People" 1
    idle 60
    click "Entry" 80 80
    idle 60
    png related.png
    click obj "Land"
    key cmd+a
    type "Brasil"
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, R"((1, "Brasil"))")) << dump;
  EXPECT_TRUE(Has(dump, R"((2, "Spain"))") && Has(dump, R"((3, "Norway"))")) << dump;
}

// A new firm has no country that could keep it, until somebody names one.
TEST_F(KeptDataTest, WhatIsTypedNeedsARecordThatKeepsIt) {
  // Without a country Land takes no input, so the "!" stays with the name and makes "Quito!". Once
  // Country is 1, Land can be changed to "Brasil". In the second half Rio loses its country, and
  // "Lost" must not replace the name of the one it had.
  const std::string dump = Work(R"(
    menu 1800 2
    wait "Entry for Firms"
    click obj "Name"
    type "Quito"
    click obj "Land"
    type "!"
    png no_country.png
    click obj "Country"
    type "1"
    click obj "Land"
    key cmd+a
    type "Brasil"
    png country.png
    click obj "bOK"
    key escape
    wait "Firms:"
    click obj "Name" 1 x2
    wait "Entry for Firms"
    click obj "Country"
    key cmd+a
    key delete
    click obj "Land"
    type "Lost"
    png country_gone.png
    click obj "bOK"
    wait "Firms:"
  )");
  EXPECT_TRUE(Has(dump, R"("Quito!", 1)") && Has(dump, R"((1, "Brasil"))")) << dump;
}

TEST_F(KeptDataTest, ChangesOfARelatedRecordSurviveThatTheFormGoesToAnother) {
  // Ends in the middle of a command, so that each run can name its own button. The land is changed
  // while the firm is in country 1, and the firm moves to country 2 afterwards.
  const char steps[] = R"(
    click obj "Name" 1 x2
    click obj "Land"
    key cmd+a
    type "Brasil"
    click obj "Country"
    key cmd+a
    type "2"
    key tab
    click obj )";
  // OK keeps the change of country 1, which the form has left by then, as well as the move of Rio
  // to country 2.
  const std::string saved = Work(steps + std::string("\"bOK\"\nwait \"Firms\""));
  EXPECT_TRUE(Has(saved, R"((1, "Brasil"))") && Has(saved, R"((2, "Spain"))")) << saved;
  EXPECT_TRUE(Has(saved, R"((1, "Rio", 2)")) << saved;
  // Cancel has to drop both, the change of the country that is no longer shown and the move.
  const std::string dropped = Work(steps + std::string("\"bCancel\"\nwait \"Firms\""));
  EXPECT_TRUE(Has(dropped, R"((1, "Brazil"))") && Has(dropped, R"((1, "Rio", 1)")) << dropped;
}

// The other firm lies in the same country, and in another one.
TEST_F(KeptDataTest, ChangesSurviveThatARecordFurtherOnIsLoaded) {
  // Land is reached over two relations here, from the person to the firm and on to its country:
  // Ann's own country is 2, but the change is expected in 1. Firm 4 leads to country 1 again,
  // which must not be read anew over the change, and firm 3 leads to country 3, which must not
  // receive it.
  for (const char* firm : {"4", "3"}) {
    const std::string dump = Work(std::string(R"(
      click "Tables" 90 40
      wait "People: 3 of 3"
      click obj "Name" 1 x2
      click obj "Land"
      key cmd+a
      type "Brasil"
      click obj "Firm"
      key cmd+a
      type ")") + firm + R"("
      key tab
      png further_on.png
      click obj "bOK"
      wait "People"
    )");
    EXPECT_TRUE(Has(dump, R"((1, "Brasil"))") && Has(dump, R"((3, "Norway"))")) << firm << dump;
  }
}

// They have countries of their own.
TEST_F(KeptDataTest, ChangesOfARelatedRecordSurviveALookAtThePeople) {
  // Either only the row is chosen, or the person's form is opened and left by Cancel or by OK.
  // Ann's country is Spain, so each way can load another country. The "!" typed afterwards has to
  // follow "Brasil", which proves that the form still holds its changed country 1.
  for (const char* steps : {"", "click obj \"People\" 1 x2\nclick obj \"bCancel\"\n",
                            "click obj \"People\" 1 x2\nclick obj \"bOK\"\n"}) {
    const std::string dump = Work(std::string(R"(
      click obj "Name" 1 x2
      click obj "Land"
      key cmd+a
      type "Brasil"
      click obj "People" 1
      idle 60
    )") + steps + R"(
      png people_seen.png
      click obj "Land"
      key end
      type "!"
      click obj "bOK"
      wait "Firms"
    )");
    EXPECT_TRUE(Has(dump, R"((1, "Brasil!"))") && Has(dump, R"((2, "Spain"))")) << steps << dump;
  }
}

// As of a price in millionths.
TEST(KeptData, IsAskedAboutHoweverLittleItHasChanged) {
  // The number typed differs from 12000 by one ten-millionth. If a comparison took the two as
  // equal, escape would close the form without a question and the wait for bDontSave would fail.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    click obj "Name" 1 x2
    wait "Entry for Companies"
    click obj "Turnover"
    key cmd+a
    type "12000.0000001"
    key escape
    wait obj "bDontSave"
    click obj "bDontSave"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
}

TEST_F(KeptDataTest, CancellingNeverAsksForAValidDate) {
  // The date that cannot exist is left standing in its field each time. bCancel has to close the
  // form without complaining about it, and quitting and escape have to get as far as their
  // question. Its bCancel returns to the form, and bDontSave drops the entry.
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    click obj "Since"
    type "99/99/99"
    click obj "bCancel"
    wait "Firms: 4 of 4"
    click obj "Name" 1 x2
    click obj "Since"
    type "99/99/99"
    key cmd+q
    click obj "bCancel"  # the question
    key escape
    png escape.png
    click obj "bDontSave"
    wait "Firms: 4 of 4"
  )");
  // The date is still the empty one, so nothing of 99/99/99 was stored.
  EXPECT_TRUE(Has(dump, R"((1, "Rio", 1, 00-00-00)")) << dump;
}

// In a row of the first firm's form.
constexpr char kRenameAnn[] = R"(
    click obj "Name" 1 x2
    click obj "People" 1
    idle 60
    click "Entry" 80 80
    idle 60
    key cmd+a
    type "Amy"
)";

TEST_F(KeptDataTest, ARowOfASubformIsDroppedWithItsForm) {
  // The row is still being entered when the button is clicked, so OK has to take its text first,
  // and Cancel has to drop it with the form.
  const std::string steps = std::string(kRenameAnn) + "png row.png\nclick obj ";
  EXPECT_TRUE(Has(Work(steps + "\"bCancel\""), "Ann"));
  EXPECT_TRUE(Has(Work(steps + "\"bOK\""), "Amy"));
}

// As totals of invoices, also when the user has left the rows again, or goes without OK.
TEST_F(KeptDataTest, WhatTheFormAddsUpFollowsItsRows) {
  // Event 3 comes when the form is to be stored. The method then builds the name of the firm from
  // the names of its people, as "Ann" and "Bob" would give "AnnBob". The result shows which rows
  // the method has seen, and in which state.
  constexpr char kNames[] = R"(method <<
If (Form event=3)
Fields to arrays([People]Name;aName)
[Firms]Name:=""
For ($i;1;Array size(aName))
[Firms]Name:=[Firms]Name+aName{$i}
End for
End if
>>
)";
  // The click on Since ends the entry of the row before OK, so the form itself has no open row
  // left that would tell it of a change.
  const std::string leaveRows = "click obj \"Since\"\nclick obj \"bOK\"\nidle 20\n";
  const std::string edited = Work(kRenameAnn + leaveRows, "", "", kNames);
  EXPECT_TRUE(Has(edited, "(1, \"AmyBob\"")) << edited;
  // Here the form is opened by Modify record within a method, and the first row is deleted instead
  // of changed. The return confirms that, and only "Bob" is left to add up.
  const std::string deleted =
      WorkInMethod("Query([Firms];[Firms]ID;=;1)\nModify record([Firms])\n", R"(
    click obj "People" 1
    key del
    idle 20
    key return
    idle 20
  )" + leaveRows,
                   kNames);
  EXPECT_TRUE(Has(deleted, "(1, \"Bob\"")) << deleted;

  // Changes the rows without the user having touched them, as Apply formula runs through the
  // people selected by the form. Both become "Amy", which gives "AmyAmy".
  constexpr char kButton[] = R"(button bAll "All" at 320,200 50x20
method bAll <<
Apply formula([People];[People]Name:="Amy")
>>
)";
  const std::string changed = Work(R"(
    click obj "Name" 1 x2
    click obj "bAll"
    idle 20
  )" + leaveRows,
                                   "", "", std::string(kButton) + kNames);
  EXPECT_TRUE(Has(changed, "(1, \"AmyAmy\"")) << changed;

  // Nothing is asked, since he has typed nothing into the record.
  for (const std::string leave : {"click \"Tables\" 90 40", "key cmd+q"}) {
    // The form is left by going to another table or by quitting, without OK. The script has no
    // answer for a question, yet the form's method must have run and its result must be stored.
    const std::string left = Work(R"(
      click obj "Name" 1 x2
      click obj "bAll"
      idle 20
    )" + leave + "\nidle 20\n",
                                  "", "", std::string(kButton) + kNames);
    EXPECT_TRUE(Has(left, "(1, \"AmyAmy\"")) << leave << "\n" << left;
  }
}

// A number without gaps is given late: when the record is stored, or by a button that stores it.
TEST_F(KeptDataTest, RowsBelongToARecordThatGetsItsNumberBehindThem) {
  // There are two moments at which the firm gets its ID. bNumber assigns 78 and saves while the
  // form is open, and the form's method assigns 77 at the end if the ID is still 0. The condition
  // keeps it from replacing a number that the button has given.
  constexpr char kNumber[] = R"(button bNumber "Number" at 320,260 70x20
method bNumber <<
[Firms]ID:=78
Save record([Firms])
>>
method <<
If ((Form event=3) & ([Firms]ID=0))
[Firms]ID:=77
End if
>>
)";
  // The row for Amy is entered while the ID of Bergen is still 0, so her field Firm cannot have
  // its final value yet.
  constexpr char kAddAmy[] = R"(
    menu "Records" "New Record"
    wait "Entry"
    click obj "Name"
    type "Bergen"
    menu "Records" "Add Row"
    idle 20
    type "Amy"
    key tab
    click obj "Name"
  )";
  // The number comes with OK here, and Amy has to be stored with 77, not with the 0 from when her
  // row was made.
  const std::string late =
      Work(std::string(kAddAmy) + "click obj \"bOK\"\nidle 20\n", "", "", kNumber);
  EXPECT_TRUE(Has(late, "(77, \"Bergen\"") && Has(late, "\"Amy\", 77")) << late;
  // The button stores the firm first. The OK that follows finds an ID other than 0, so 78 stays
  // for the firm and for Amy.
  const std::string stored =
      Work(std::string(kAddAmy) + "click obj \"bNumber\"\nidle 20\nclick obj \"bOK\"\nidle 20\n",
           "", "", kNumber);
  EXPECT_TRUE(Has(stored, "(78, \"Bergen\"") && Has(stored, "\"Amy\", 78")) << stored;
}

TEST_F(KeptDataTest, WhatIsTypedStaysWithItsRecordWhenAMethodLooksForOthers) {
  // bFind makes Oslo the current record while "Rome" stands in the form of Rio. Storing the
  // current record would rename Oslo, so firm 3 is checked too.
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    click obj "Name"
    key cmd+a
    type "Rome"
    click obj "bFind"
    png found.png
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, R"((1, "Rome")") && Has(dump, R"((3, "Oslo")")) << dump;
}

TEST_F(KeptDataTest, WhatIsTypedBehindASearchThatWasGivenUpStaysWithItsRecord) {
  // bAsk opens searches, which the script gives up by escape. The text typed only afterwards still
  // has to reach firm 3, which the form showed all along.
  const std::string dump = Work(R"(
    click obj "Name" 3 x2
    click obj "bAsk"
    wait "Search by Formula"
    key escape
    idle 20
    key escape
    idle 20
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "bOK"
  )");
  EXPECT_TRUE(Has(dump, "(3, \"Bergen\"")) << dump;
}

TEST_F(KeptDataTest, AMethodThatStepsToAnotherRecordAsksAboutWhatIsTyped) {
  // The first step brings a question, and return stores "Rome". The form then shows Avila, which
  // gets a "!" and is saved by bSave, so the second step has to pass without a question. The last
  // "!" goes to Oslo and is stored by OK.
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    click obj "Name"
    key cmd+a
    type "Rome"
    click obj "bStep"
    idle 30
    png step_question.png
    key return
    idle 30
    click obj "Name"
    key end
    type "!"
    png step.png
    click obj "bSave"
    click obj "bStep"  # nobody asks about what is saved
    click obj "Name"
    key end
    type "!"
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, R"((1, "Rome")") && Has(dump, R"((2, "Avila!")")) << dump;
  EXPECT_TRUE(Has(dump, R"((3, "Oslo!")")) << dump;
}

TEST_F(KeptDataTest, AnEntryThatAMethodCancelsIsNotStoredByTheClickThatFollows) {
  // Clicking bOK first takes the date from its field, and the method of Since cancels when it is
  // 01/01/90. The click that began this must not store the firm after that.
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    click obj "Name"
    key cmd+a
    type "Rome"
    click obj "Since"
    key cmd+a
    type "1/1/90"
    click obj "bOK"
    wait "Firms: 4 of 4"
  )");
  // The old name has to be there and the new one nowhere, since a stored "Rome" would mean that OK
  // won over the cancel.
  EXPECT_TRUE(Has(dump, "Rio") && !Has(dump, "Rome")) << dump;
}

TEST_F(KeptDataTest, UndoNeverReachesIntoAnotherRecord) {
  // "Rome" was typed into firm 1, which is stored by the answer to the question. Undo in the form
  // of firm 2 must not put "Rio" there.
  const std::string stepped = Work(R"(
    click obj "Name" 1 x2
    click obj "Name"
    key cmd+a
    type "Rome"
    click obj "bStep"
    idle 30
    key return
    idle 30
    key tab
    key cmd+z
    png undo_in_next.png
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(stepped, R"((1, "Rome")") && Has(stepped, R"((2, "Avila")")) << stepped;
  // The same for a related record: bMove replaces country 1 by country 2 on the form, and undoing
  // the change of Land would write "Brazil" into Spain.
  const std::string related = Work(R"(
    click obj "Name" 1 x2
    click obj "Land"
    key cmd+a
    type "Brasil"
    click obj "Name"
    click obj "bMove"
    key cmd+z
    png undo_in_related.png
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(related, R"((2, "Spain"))")) << related;
}

// The server has the new value, so the old one is a change again.
TEST_F(KeptDataTest, WhatIsTakenBackAfterAMethodHasSavedItIsAskedAbout) {
  // Undo returns to "Rio", which is what the form was opened with, but bSave has stored "Rome"
  // meanwhile. The form has to compare with what was saved last, or escape would close it without
  // a question and "Rome" would stay.
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    click obj "Name"
    key cmd+a
    type "Rome"
    key tab
    click obj "bSave"
    key cmd+z
    png undo_saved.png
    key escape
    idle 10
    png undo_question.png
    key return
    wait "Firms: 4 of 4"
  )");
  EXPECT_TRUE(Has(dump, R"((1, "Rio")") && !Has(dump, "Rome")) << dump;
}

// The date has been taken, but its field not been left.
TEST_F(KeptDataTest, UndoBeginsWithWhatWasEnteredLast) {
  // bSave stores both entries while the cursor is still in Since. One undo must then take back the
  // date, which came last, and leave "Rome" alone, and OK stores the empty date again.
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    click obj "Name"
    key cmd+a
    type "Rome"
    key tab
    key cmd+a
    type "2/2/92"
    click obj "bSave"
    key cmd+z
    png last_undone.png
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, R"((1, "Rome", 1, 00-00-00)")) << dump;
}

TEST_F(KeptDataTest, AMisspelledFormulaIsRefused) {
  // The misspelled field and the misspelled command each leave the dialog open, so the next
  // formula is typed over the last one. The variable vShift set by one formula still has its value
  // in the next. For Rio that gives 1+10+0.3, rounded to 11, and for Lima 4+10+0.3, rounded to 14.
  const std::string dump = Work(R"(
    menu 1800 13
    wait "Formula"
    type "ID:=Idd*2"
    key cmd+return
    idle 10
    png misspelled_field.png
    key cmd+a
    type "Name:=Uper case(Name) "
    key cmd+return
    idle 10
    png misspelled_command.png
    key cmd+a
    type "Name:=Upper case(Name) "
    key cmd+return
    wait "Firms"
    menu 1800 13
    wait "Formula"
    type "vShift:=10"
    key cmd+return
    wait "Firms"
    menu 1800 13
    wait "Formula"
    type "ID:=Round(ID+vShift+0.3;0) "
    key cmd+return
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, R"((11, "RIO")") && Has(dump, R"((14, "LIMA")")) << dump;
}

// Nothing could be typed there, and OK would store nothing.
TEST_F(KeptDataTest, ARecordThatIsInUseGetsNoRows) {
  // The other window holds Rio, so the main window opens it as "in use" once return has answered.
  // A double click among the people would otherwise begin a new row, and the title is awaited
  // again to see that the form stays as it was. The last return answers the question about the
  // other window.
  Work(std::string(kTypeInOtherProcess) + R"(
    click obj "Name" 1 x2
    idle 30
    key return
    wait "Entry for Firms, in use"
    click obj "People" x2
    idle 30
    png row_in_use.png
    wait "Entry for Firms, in use"
    click obj "bCancel"
    wait "Firms"
    key cmd+q
    idle 30
    key return
    idle 30
  )");
}

// The third press falls where the record has a button by now.
TEST_F(KeptDataTest, ATripleClickOnARowOnlyOpensIt) {
  // Two presses open the form and the third must be ignored. If it pressed the button under it,
  // bCancel might no longer be there to click.
  Work(R"(
    click "@" 254 177 x3
    wait "Entry for Firms"
    click obj "bCancel"
  )");
}

// The records stay there for the lines that follow, as they are stored.
TEST_F(KeptDataTest, WhatIsCancelledIsStoredByNothingThatFollows) {
  // Narrows the selection to Rio, so that Modify record opens firm 1 for two of the roads.
  const std::string rio = "Query([Firms];[Firms]ID;=;1)\n";
  // Changes a field of the firm and one of its country. The last click leaves Land, so both
  // changes have been taken when the entry is given up.
  const std::string change = R"(
    wait obj "Country"
    click obj "Name"
    key cmd+a
    type "Wrong"
    click obj "Land"
    key cmd+a
    type "Wrong"
    click obj "Name"
  )";
  // Adds a person after each cancelled entry. Storing it is a chance for changes left behind in
  // the firm or its country to be stored along with it.
  const std::string addPerson = R"(
    wait obj "Firm"
    click obj "Name"
    type "Zoe"
    click obj "bOK"
    gone obj "Firm"
  )";
  // Three ways to give up an entry: by bCancel, with a Save record behind it; by stepping on and
  // refusing to save, then OK on the next firm; and by escape in a list whose Land was being
  // changed.
  const struct {
    std::string method, script;
  } roads[] = {
      {rio + "Modify record([Firms])\nSave record([Firms])\nAdd record([People])\n",
       change + "click obj \"bCancel\"\n" + addPerson},
      {"Select all records([Firms])\nModify record([Firms])\nAdd record([People])\n", change + R"(
         click obj "bStep"
         wait obj "bDontSave"
         click obj "bDontSave"
         gone obj "bDontSave"
         click obj "bOK"
       )" + addPerson},
      {rio + "Modify selection([Firms];1;True;*)\nAdd record([People])\n",
       R"(
         click obj "Land" 1
         idle 60
         click obj "Land" 1
         idle 60
         key cmd+a
         type "Wrong"
         key tab
         png given_up.png
         key escape
         key escape
       )" + addPerson},
  };
  std::string method, script;
  // The roads are joined into one method and one script in the same order, so all of them run in a
  // single process. What one road leaves behind would also show in those after it.
  for (const auto& road : roads) {
    method += road.method + "Delete record([People])\n";  // the next one has the same ID
    script += road.script;
  }
  const std::string dump = WorkInMethod(method, script + "wait \"Firms\"\n");
  // "Wrong" was typed into firms and countries alike, so one look for it covers each road and both
  // tables.
  EXPECT_FALSE(Has(dump, "Wrong")) << dump;
}

// By the method that has opened the form, or in the form around it. Where the user has chosen
// another related record, the lines that follow work with the one from before.
TEST_F(KeptDataTest, WhatWasChangedBeforeSurvivesACancel) {
  // Follows values that were current before a form opened. "Norge" is set but not saved before the
  // first form is cancelled, and the method's Save record has to find it again. In the last form
  // Rio goes to country 2 and is cancelled, so the "!" belongs behind "Brasil" of country 1 and
  // not behind "Spain".
  const std::string dump = WorkInMethod(R"(
Query([Countries];[Countries]ID;=;3)
[Countries]Land:="Norge"
Add record([Firms])
Save record([Countries])
Add record([People])
Query([Firms];[Firms]ID;=;1)
Modify record([Firms])
Add record([People])
Modify record([Firms])
[Countries]Land:=[Countries]Land+"!"
Save record([Countries])
)",
                                        R"(
    wait obj "Country"
    click obj "Land"
    key cmd+a
    type "Wrong"
    key tab
    click obj "bCancel"
    wait obj "Firm"
    click obj "bCancel"
    wait obj "Country"
    click obj "Land"
    key cmd+a
    type "Brasil"
    click obj "bAdd"
    wait obj "Firm"
    click obj "Name"
    type "Wrong"
    click obj "bCancel"
    wait obj "Country"
    click obj "bOK"
    wait obj "Firm"
    click obj "bCancel"
    wait obj "Country"
    click obj "Country"
    key cmd+a
    type "2"
    key tab
    click obj "bCancel"
    wait "Firms"
  )");
  // "Norge" comes from the method, and "Brasil" from the form whose inner form was cancelled, with
  // the "!" that the method adds at the end.
  EXPECT_TRUE(Has(dump, R"((3, "Norge"))") && Has(dump, R"((1, "Brasil!"))")) << dump;
  EXPECT_TRUE(Has(dump, R"((2, "Spain"))") && !Has(dump, "Wrong")) << dump;
}

// A method of the dialog has looked for others meanwhile, as for duplicates.
TEST_F(KeptDataTest, WhatWasTypedBeforeADialogSurvivesItsCancel) {
  // Lets the dialog search for task 2 before it is cancelled. Giving up its changes must bring
  // back the task as it was when the dialog opened, with its unsaved fields, and not as the server
  // has it.
  const std::string look = R"(
    wait obj "bLook"
    click obj "bLook"
    idle 30
    click obj "bNo"
    gone obj "bNo"
  )";
  // Tries three kinds of unsaved tasks: one being modified in a form, one created by the method
  // without any form, and one being added. The second dialog is opened by the method itself once
  // the first form is stored.
  const std::string dump = WorkInMethod(R"(
Query([Tasks];[Tasks]ID;=;1)
Modify record([Tasks])
Create record([Tasks])
[Tasks]ID:=3
[Tasks]Title:="Mop"
Form dialog([Tasks];"Ask")
Save record([Tasks])
Add record([Tasks])
)",
                                        R"(
    wait obj "Title"
    click obj "Title"
    key cmd+a
    type "Polish"
    click obj "bAsk"
  )" + look + R"(
    png asked_in_task.png
    click obj "bOK"
  )" + look + R"(
    wait obj "Title"
    click obj "Title"
    type "Dust"
    click obj "bAsk"
  )" + look + R"(
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, "Polish") && Has(dump, "Mop") && Has(dump, "Dust")) << dump;
}

// The form stores them or drops them, whatever its methods store and look for meanwhile.
TEST_F(KeptDataTest, ChangesOfARelatedRecordStayWithTheirForm) {
  // Changes the country of Rio and then stores a new person from a button of the same form. Zoe
  // gets country 2, so her form also loads another record of Countries.
  const char addPerson[] = R"(
    click obj "Name" 1 x2
    click obj "Land"
    key cmd+a
    type "Brasil"
    click obj "bAdd"
    wait obj "Firm"
    click obj "Name"
    type "Zoe"
    click obj "Country"
    key cmd+a
    type "2"
    click obj "bOK"
    gone obj "Firm"
  )";
  // Zoe was stored by her own form and stays. The change of Brazil belongs to the form of the
  // firm, so it has to go with the cancel, although a record was stored in between.
  const std::string dropped = Work(addPerson + std::string("click obj \"bCancel\"\n"));
  EXPECT_TRUE(Has(dropped, R"((1, "Brazil"))") && Has(dropped, "Zoe")) << dropped;
  // bOther selects Norway while "Brasil" is unsaved. The "!" still has to go behind "Brasil", and
  // bSave in the question of bStep stores it. The cancel at the end only concerns the next firm.
  const std::string stored = Work(addPerson + std::string(R"(
    click obj "bOther"
    click obj "Land"
    key end
    type "!"
    click obj "bStep"
    wait obj "bDontSave"
    click obj "bSave"
    gone obj "bDontSave"
    click obj "bCancel"
  )"));
  EXPECT_TRUE(Has(stored, R"((1, "Brasil!"))") && Has(stored, R"((2, "Spain"))")) << stored;
  // Norway was the current country after the search, so it would have taken the change if the form
  // had lost its own.
  EXPECT_TRUE(Has(stored, R"((3, "Norway"))")) << stored;
}

TEST_F(KeptDataTest, RelationsThatLeadNowhereLeaveTheRecordOfTheForm) {
  // The name "Related" is assigned after two relations without a result. It is stored only if the
  // new person is still the current record then.
  const std::string dump = WorkInMethod("Add record([People])\n", R"(
    wait obj "bRelate"
    click obj "bRelate"
    png related.png
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, "Related")) << dump;
}

// A method of its form has looked for other records before.
TEST_F(KeptDataTest, WhatIsTypedIntoASubrecordStaysWithIt) {
  // The step belongs to task 1, but bFindHere makes task 2 current before anything is typed. The
  // check names the whole record, so "Sand" has to be in the steps of "Paint".
  const std::string dump = WorkInMethod(R"(
Query([Tasks];[Tasks]ID;=;1)
Create subrecord([Tasks]Steps)
Save record([Tasks])
Modify record([Tasks])
)",
                                        R"(
    wait obj "Title"
    click obj "Steps" x2
    wait obj "bFine"
    click obj "bFindHere"
    click obj "Text"
    type "Sand"
    click obj "bFine"
    wait obj "Title"
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, R"((1, "Paint", 1, { ("Sand") }))")) << dump;
}

// The first dialog changes nothing, the second one looks for others and changes another field.
TEST_F(KeptDataTest, ASubrecordIsGivenUpAfterACancelledDialog) {
  // Giving up the step has to restore "Good" after two dialogs, a search for task 2 and a Save
  // record in between. The title "Polish" was typed before the step was opened, so it must
  // survive, while the title set by bRename goes with the second dialog.
  const std::string dump = WorkInMethod(R"(
Query([Tasks];[Tasks]ID;=;1)
Create subrecord([Tasks]Steps)
[Tasks]Steps'Text:="Good"
Save record([Tasks])
Modify record([Tasks])
)",
                                        R"(
    wait obj "Title"
    click obj "Title"
    key cmd+a
    type "Polish"
    click obj "Steps" x2
    wait obj "bAskHere"
    click obj "Text"
    key cmd+a
    type "Wrong"
    click obj "bAskHere"
    wait obj "bNo"
    click obj "bNo"
    gone obj "bNo"
    click obj "bAskHere"
    wait obj "bNo"
    click obj "bLook"
    click obj "bRename"
    idle 30
    click obj "bNo"
    gone obj "bNo"
    click obj "bFindHere"
    click obj "bSaveHere"
    png wrong_step.png
    click obj "bGiveUp"
    wait obj "Title"
    click obj "bOK"
    wait "Firms"
  )");
  EXPECT_TRUE(Has(dump, "Polish") && Has(dump, "Good") && !Has(dump, "Wrong")) << dump;
}

// The method runs again with the next OK: once the number is another one, or the country is free.
TEST_F(KeptDataTest, WhatAFormAddsBeforeItIsRefusedIsAddedOnce) {
  // Adds a "+" to the country and to the name whenever the form is to be stored. If a refused
  // attempt left its additions in place, the next one would give "Bergen++". bFree tells the other
  // process to let go and waits until it has done so.
  constexpr char kAdd[] = R"(
field ID at 330,10 60x22
button bFree "Free" at 330,40 60x20
method <<
If (Form event=3)
[Countries]Land:=[Countries]Land+"+"
[Firms]Name:=[Firms]Name+"+"
End if
>>
method bFree <<
<>held:=False
While (Not(<>free))
Delay process(Current process;1)
End while
>>
)";
  // The method runs twice, told apart by whether <>held exists yet. The first run creates the
  // variables and starts the second in a new process, then waits until that has loaded country 1.
  // The second keeps the country until bFree sets <>held to False, then unloads it and reports by
  // <>free. The firm's form is thus opened only when the country is in use.
  constexpr char kHold[] = R"(
If (Not(Undefined(<>held)))
Query([Countries];[Countries]ID;=;1)
<>held:=True
While (<>held)
Delay process(Current process;1)
End while
Unload record([Countries])
<>free:=True
Else
<>held:=False
<>free:=False
$p:=New process("Try";0)
While (Not(<>held))
Delay process(Current process;1)
End while
End if
)";
  // Stops with the ID selected, so that each case can type the number it needs.
  const std::string begin = R"(
    click obj "Name" 1 x2
    wait obj "bOK"
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "ID"
    key cmd+a
  )";
  // The return answers the message that refuses the record, and the form has to stay open for what
  // follows.
  const std::string refused = R"(
    click obj "bOK"
    png refused.png
    key return
  )";
  const std::string end = R"(
    click obj "bOK"
    gone obj "bOK"
  )";
  // In the first case ID 2 is taken by Avila, so OK is refused until it becomes 9. In the second
  // the number is free but country 1 is held, and OK is refused twice before bFree. Either way one
  // "+" may remain in the name and one in the country.
  for (const std::string& dump :
       {Work(begin + "type \"2\"" + refused + "click obj \"ID\"\nkey cmd+a\ntype \"9\"" + end, "",
             "", kAdd),
        WorkInMethod(kHold, begin + "type \"9\"" + refused + refused + "click obj \"bFree\"" + end,
                     kAdd)})
    EXPECT_TRUE(Has(dump, R"((9, "Bergen+", 1,)") && Has(dump, R"((1, "Brazil+"))")) << dump;
}

// The same where it has ended halfway: nothing is stored then, and the next OK runs it again.
TEST_F(KeptDataTest, AFormWhoseMethodHasEndedHalfwayIsNotStored) {
  // Two ways for the method to end early, each with the keys or clicks that answer it. The first
  // gives Bob the ID of Ann, which is unique, and the second loops until the user stops it.
  const std::pair<const char*, const char*> failures[] = {
      {"Query([People];[People]ID;=;2)\n[People]ID:=1\nSave record([People])", "key return\n"},
      {"While (True)\nEnd while",
       "restless\nwait obj \"bStop\"\nclick obj \"bStop\"\ngone obj \"bStop\"\n"},
  };
  for (const auto& [line, answer] : failures) {
    // The additions come before the failing line and the "!" behind it. With ID 8 the method stops
    // between them, and with 9 it runs through, so a name with "+!" has seen one complete run.
    const std::string form = std::string(R"(
field ID at 330,10 60x22
method <<
If (Form event=3)
[Countries]Land:=[Countries]Land+"+"
[Firms]Name:=[Firms]Name+"+"
If ([Firms]ID=8)
)") + line + "\nEnd if\n[Firms]Name:=[Firms]Name+\"!\"\nEnd if\n>>\n";
    // The first OK meets the failure and the answer deals with it. Then the ID is changed to 9 in
    // the same form, which is still open because nothing was stored.
    const std::string dump = Work(std::string(R"(
    click obj "Name" 1 x2
    wait obj "bOK"
    click obj "ID"
    key cmd+a
    type "8"
    click obj "bOK"
)") + answer + R"(    click obj "ID"
    key cmd+a
    type "9"
    click obj "bOK"
    gone obj "bOK"
)",
                                  "", "", form.c_str());
    // The name must end in "+!" and contain no "++", which would mean that the broken run left its
    // additions behind. "Brazil+" shows the same for the related country.
    EXPECT_TRUE(Has(dump, "+!\", 1,") && !Has(dump, "++") && Has(dump, R"((1, "Brazil+"))"))
        << dump;
  }
}

}  // namespace
}  // namespace zv
