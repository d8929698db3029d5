// What the user chooses in the menus of the database.
#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <string>

#include "tests/app/client_process.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Each test writes methods and forms as files, adds menu bars to these tables, starts a server on
// the whole and sends a client through a script of menu choices, clicks and keys. The methods
// leave records behind, and the test looks for them in the server's dump. The order matters: files
// are written before the server that is to find them starts, and the server is stopped before its
// dump is read.
constexpr std::string_view kTables = R"(
database "Menus"
start menus
table 1 "Notes"
  field 1 "Text" alpha 80
table 2 "Things"
  field 1 "Name" alpha 30
user 1 "Designer"
user 2 "Administrator"
method "Note" from Note.txt
)";
// Leaves its parameter as a new record. The dump puts a number from 0 in front of each record, so
// the notes tell not just which methods ran but also in which order and how often.
constexpr char kNote[] = "Create record([Notes])\n[Notes]Text:=$1\nSave record([Notes])\n";

// Replaces a file of the same name. The stream is a temporary, so the text is written out and the
// file closed when the statement ends, before a server can ask for it.
void WriteFile(const std::string& name, std::string_view text) {
  std::ofstream(TestHomeFolder() + "/" + name) << text;
}

// They run their own methods wherever they stand now. Of one without a method a form hears.
TEST(CustomMenus, DoWhatTheyWereMadeForAfterMethodsHaveInsertedAndDeletedItems) {
  WriteFile("Note.txt", kNote);
  // Takes out "Pay", the second item, and puts two items behind the first. The menu is then
  // Change, New, Newer, Wipe, Open, Quit, so "Wipe" has moved from place 3 to 4 and must still run
  // its own method.
  WriteFile("Change.txt", "Delete menu item(1;2)\nInsert menu items(1;1;\"New;Newer\")\n");
  WriteFile("Pay.txt", "Note(\"Pay\")\n");
  WriteFile("Wipe.txt", "Note(\"Wipe\"+Number to text(Menu selected))\n");
  WriteFile("Open.txt", "Add record([Things])\n");
  // Menu selected holds 65536 times the menu plus the item. "Newer" is item 3 of menu 1, so it
  // gives 65539, and taking 65536 off leaves the 3 that Menu item needs.
  WriteFile("Entry.form", R"(form "Entry"
on +18
button bBack "Back" at 20,90 74x20 action=cancel
field Name at 20,20 200x22
method <<
If (Form event=18)
Note("Heard of "+Menu item(1;Menu selected-65536))
End if
>>
)");
  ServerProcess server(std::string(kTables) + R"(
method "Change" from Change.txt
method "Pay" from Pay.txt
method "Wipe" from Wipe.txt
method "Open" from Open.txt
menubar 1
  menu "Work"
    item "Change" method "Change"
    item "Pay" method "Pay"
    item "Wipe" method "Wipe"
    item "Open" method "Open"
    item "Quit" key Q action 27
form 2 "Entry" input from Entry.form
)");
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Change"
    menu "Work" "New"
    menu "Work" "Wipe"
    menu "Work" "Open"
    wait obj "bBack"
    menu "Work" "Newer"
    click obj "bBack"
    key cmd+q
  )");
  server.Stop();
  const std::string records = server.Dump();
  // Wipe65540 is 65536 + 4, the new place of "Wipe". "New" was chosen while no form was open and
  // has no method, so it leaves no note and Wipe's is number 0.
  EXPECT_NE(records.find("0 (\"Wipe65540\")\n1 (\"Heard of Newer\")"), records.npos) << records;
}

// Whether a method or a standard action stands behind an item: who isn't in its group is told so.
TEST(CustomMenus, DoNothingForWhoIsNotInTheGroupOfTheItem) {
  WriteFile("Note.txt", kNote);
  WriteFile("Open.txt", "Select all records([Things])\nModify selection([Things])\n");
  WriteFile("List.form",
            "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
            "field Name at 6,2 100x16\n");
  WriteFile("things.csv", "Name\nkept\ngone\n");
  std::string text(kTables);
  // Replaces the ten characters of the quoted name with the name and a password, for this test
  // alone: kTables itself stays as it is.
  text.replace(text.find("\"Designer\""), 10, "\"Designer\" password \"secret\"");
  // Group 1 has the Administrator as its member, and Ann isn't in it. "Delete" and "Drop" share
  // action 13 and differ in the group alone, so a different outcome can come from nothing else.
  ServerProcess server(text + R"(
user 3 "Ann"
group "Chiefs" "Administrator"
resource 'dusr' -1 hex 00000003
method "Open" from Open.txt
menubar 1
  menu "Work"
    item "Open" method "Open"
    item "Quit" key Q action 27 group 1
menubar 2
  menu "Rows"
    item "Delete" action 13 group 1
    item "Drop" action 13
form 2 "List" output menubar 2 from List.form
data 2 from things.csv
)");
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Open"
    wait obj "Name"
    click obj "Name" 1
    menu "Rows" "Delete"
    click obj "bOK"                # she may not do this
    idle 35
    click obj "Name" 2
    menu "Rows" "Drop"
    click obj "bOK"
    idle 10
    key escape
    idle 10
    key cmd+q                      # anybody may
  )");
  server.Stop();
  const std::string records = server.Dump();
  // The first row was chosen for "Delete", the second for "Drop". The missing second record shows
  // that the action works in this list, so the first wasn't spared for some other reason.
  EXPECT_NE(records.find("(\"kept\")"), records.npos) << records;
  EXPECT_EQ(records.find("(\"gone\")"), records.npos) << records;
}

// Held for a moment, it would raise all prices many times.
TEST(CustomMenus, AKeyThatIsHeldRunsItsMethodOnce) {
  WriteFile("Note.txt", kNote);
  WriteFile("Add.txt", "Create record([Things])\n[Things]Name:=\"added\"\nSave record([Things])\n");
  // Comes back with a new empty record after each one that is accepted, and ends when one is
  // cancelled. An enter key that repeated would therefore store one record after the other.
  WriteFile("Open.txt", "Repeat\nAdd record([Things])\nUntil (OK=0)\n");
  WriteFile("Entry.form",
            "form \"Entry\"\nfield Name at 20,20 200x22\n"
            "button bBack \"Back\" at 20,90 74x20 action=cancel key=esc\n"
            "default bOK \"OK\" at 120,90 74x20 action=accept\n");
  ServerProcess server(std::string(kTables) + R"(
form 2 "Entry" input from Entry.form
method "Add" from Add.txt
method "Open" from Open.txt
menubar 1
  menu "File"
    item "Add" method "Add" key R
    item "Open" method "Open" key O
    item "All" key A action 22
    item "Copy" key C action 19
    item "Paste" key V action 20
    item "Quit" key Q action 27
)");
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    key cmd+r 5
    idle 30
    key cmd+o
    wait obj "Name"
    type "typed "
    key cmd+a
    key cmd+c
    key cmd+v 2                    # goes on pasting
    idle 10
    key enter 5                    # nor is the next record accepted
    idle 30
    key escape
    idle 10
    key cmd+q
  )");
  server.Stop();
  const std::string records = server.Dump();
  // Record 0 is the one that the held cmd+r has added. In record 1 the first paste replaces the
  // selected text and the next ones add to it, so the text stands there at least twice: pasting
  // does repeat.
  EXPECT_NE(records.find("0 (\"added\")\n1 (\"typed typed "), records.npos) << records;
  // A second run of "Add" or a second accepted record would be number 2.
  EXPECT_EQ(records.find("\n2 ("), records.npos) << records;
}

// Holds a key in three places: a menu key over the list, return on a row, and space on a button in
// the form. A method or an accepted record must follow once, while cmd+right, which moves between
// records, may repeat.
TEST(CustomMenus, AKeyThatIsHeldInAListOrOnAButtonRunsItsMethodOnce) {
  WriteFile("Note.txt", kNote);
  WriteFile("Add.txt", "Note(\"by menu\")\n");
  WriteFile("List.form",
            "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
            "field Name at 6,2 100x16 readonly\n");
  WriteFile("Entry.form", R"(form "Entry"
field Name at 20,20 200x22
button bNote "Note" at 20,60 74x20 tab
button bNext "Next" at 120,60 74x20 action=3 key=cmd+right
default bOK "OK" at 120,90 74x20 action=accept
method bNote <<
Note("by button")
>>
)");
  WriteFile("things.csv", "Name\none\ntwo\nthree\n");
  std::string text(kTables);
  // These eleven characters are the line that starts in the menus. Here the client has to start
  // with the lists of records instead.
  text.replace(text.find("start menus"), 11, "start user");
  ServerProcess server(text + R"(
method "Add" from Add.txt
menubar 1
  menu "Work"
    item "Add" method "Add" key E
form 2 "List" output menubar 1 from List.form
form 2 "Entry" input from Entry.form
data 2 from things.csv
)");
  ExpectCleanRun(server, R"(
    wait "Notes"
    click "Tables" 60 32
    wait "Things"
    key cmd+e 5
    idle 30
    click obj "Name" 1
    key return 5
    wait obj "bNote"
    click obj "bNote"
    key space 5
    idle 30
    key cmd+right 1                # goes on to the third record
    idle 10
    click obj "Name"
    key cmd+a
    type "last"
    key enter 5                    # nor is the record opened again
    wait "Things: "
    key cmd+q
  )");
  server.Stop();
  const std::string records = server.Dump();
  // One note comes from the held menu key and two from the button: one for the click and one for
  // the held space.
  EXPECT_NE(records.find("0 (\"by menu\")\n1 (\"by button\")\n2 (\"by button\")\n"), records.npos)
      << records;
  EXPECT_EQ(records.find("\n3 (\"by"), records.npos) << records;
  // The dump counts from 0, so this is the third record, which the held cmd+right has reached. The
  // text is stored by the enter key that is held afterwards.
  EXPECT_NE(records.find("2 (\"last\")"), records.npos) << records;
}

// Methods take the number of an item for an element of their array.
TEST(CustomMenus, CountItemsWithoutTextThatMethodsAddOneByOne) {
  WriteFile("Note.txt", kNote);
  // The menu starts with two items, so $before is 2. Anna becomes item 3, the empty text 4 and the
  // control character 5; the insertion behind item 3 makes them 5 and 6, and Clara comes to 7,
  // which is $before+5. The semicolon behind Clara adds no item, so 7-2 gives 5.
  WriteFile("Fill.txt",
            "$before:=Count menu items(1)\nAppend menu items(1;\"Anna\")\n"
            "Append menu items(1;\"\")\nAppend menu items(1;Character(1))\n"
            "Insert menu items(1;$before+1;\"\")\n"
            "Append menu items(1;\"Clara;\")\nNote(Menu item(1;$before+5)+\" is \"+"
            "Number to text(Count menu items(1)-$before))\n");
  ServerProcess server(std::string(kTables) + R"(
method "Fill" from Fill.txt
menubar 1
  menu "Work"
    item "Fill" method "Fill"
    item "Quit" key Q action 27
)");
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Fill"
    idle 10
    key cmd+q
  )");
  server.Stop();
  EXPECT_NE(server.Dump().find("0 (\"Clara is 5\")"), std::string::npos) << server.Dump();
}

// The method "Open" shows a form with the menu "Form", whose item "Pay" leaves a note.
std::string FormWithMenu(const std::string& open, const std::string& pay,
                         const std::string& more = "") {
  WriteFile("Note.txt", kNote);
  // The caller's lines run before the form is shown, so they can prepare what the test needs, such
  // as the tool bar.
  WriteFile("Open.txt", open + "Add record([Things])\n");
  WriteFile("Pay.txt", "Note(\"Pay\")\n");
  WriteFile("Entry.form",
            "form \"Entry\"\nbutton bBack \"Back\" at 20,90 74x20 action=cancel\n"
            "field Name at 20,20 200x22\n");
  // The form brings its own bar 2 with it. `pay` is the rest of the line of the item "Pay", so
  // each caller says what stands behind it, and `more` ends the description.
  return std::string(kTables) + R"(
method "Open" from Open.txt
method "Pay" from Pay.txt
menubar 1
  menu "Work"
    item "Open" method "Open"
    item "Quit" key Q action 27
menubar 2
  menu "Form"
    item "Pay" )" +
         pay + R"(
form 2 "Entry" input menubar 2 from Entry.form
)" + more;
}

// The menu "Form" stands in both bars.
TEST(CustomMenus, OfAFormRunTheirMethodsThereAlsoWhenTheProcessHasThemAlready) {
  // "Pay" is chosen while Open still waits in its form, so its method has to run within that one
  // and let it go on: bBack is clicked afterwards.
  ServerProcess server(
      FormWithMenu("", "method \"Pay\"",
                   "resource 'BAZv' 1 hex 000200000000000000000000000100000000000200000000\n"));
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Open"
    wait obj "bBack"
    menu "Form" "Pay"
    click obj "bBack"
    key cmd+q
  )");
  server.Stop();
  EXPECT_NE(server.Dump().find("0 (\"Pay\")"), std::string::npos) << server.Dump();
}

// The script never chooses "Pay" in the menu. The note can come only from the click into the tool
// bar, where the item stands as a picture while Add record waits.
TEST(CustomMenus, HavePicturesThatWorkWhileAMethodShowsAForm) {
  ServerProcess server(FormWithMenu("Show tool bar\n", "method \"Pay\" picture 1"));
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Open"
    wait obj "bBack"
    wait "ToolBar"
    click "ToolBar" 12 15
    click obj "bBack"
    key cmd+q
  )");
  server.Stop();
  EXPECT_NE(server.Dump().find("0 (\"Pay\")"), std::string::npos) << server.Dump();
}

// Neither its commands nor its keys reach the record behind it.
TEST(CustomMenus, EditTheChartPageInFront) {
  WriteFile("Note.txt", kNote);
  WriteFile("Open.txt", "Add record([Things])\n");
  // The button opens the chart page over a record that is still being entered. Both have something
  // to cut, paste and type into, so a command that went to the wrong one would change the name.
  WriteFile("Entry.form", R"(form "Entry"
field Name at 20,20 200x22
default bOK "OK" at 20,60 74x20 action=accept
button bChart "Chart" at 120,60 74x20
method bChart <<
$page:=Open external window(300;200;800;600;8;"Sketch";"_Chart Page")
>>
)");
  ServerProcess server(std::string(kTables) + R"(
method "Open" from Open.txt
menubar 1
  menu "Work"
    item "Open" method "Open"
    item "Cut Out" action 18
    item "Quit" key Q action 27
form 2 "Entry" input from Entry.form
)");
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Open"
    wait obj "bOK"
    type "Oak"
    click obj "bChart"
    wait "Sketch"
    click "Sketch" 122 15
    drag "Sketch" 120 90 300 170
    key cmd+x
    key cmd+z
    menu "Work" "Cut Out"
    menu "Edit" "Undo Cut"
    menu "Edit" "Paste"
    type "xyz"
    key escape
    key escape
    key escape
    key cmd+w
    click obj "vDiscard"
    gone "Sketch"
    click obj "bOK"
    key cmd+q
  )");
  server.Stop();
  // The record is accepted after all the cutting, pasting, typing and escaping on the page. The
  // name is still what was typed before the page opened, so none of it got through.
  EXPECT_NE(server.Dump().find("0 (\"Oak\")"), std::string::npos) << server.Dump();
}

// What the others save would go with it when the user quits.
TEST(CustomMenus, GoOnBehindAMethodThatHasFailedInItsTransaction) {
  WriteFile("Note.txt", kNote);
  // Adding 1 to a text fails, and the user aborts there. Validate transaction is never reached,
  // and "Half" must go with the transaction.
  WriteFile("Book.txt", "Start transaction\nNote(\"Half\")\n$sum:=\"a\"+1\nValidate transaction\n");
  WriteFile("Pay.txt", "Note(\"Pay\")\n");
  // Begin leaves its transaction open when it ends without an error, and Store validates it from
  // another method. The cleaning up after Book must not take this away: OK is then 1, and "Begun"
  // is stored.
  WriteFile("Begin.txt", "Start transaction\nNote(\"Begun\")\n");
  WriteFile("Store.txt", "Validate transaction\nNote(\"Stored \"+Number to text(OK))\n");
  ServerProcess server(std::string(kTables) + R"(
method "Book" from Book.txt
method "Pay" from Pay.txt
method "Begin" from Begin.txt
method "Store" from Store.txt
menubar 1
  menu "Work"
    item "Book" method "Book"
    item "Pay" method "Pay"
    item "Begin" method "Begin"
    item "Store" method "Store"
    item "Quit" key Q action 27
)");
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Book"
    wait "Runtime Error"
    alert 1                # he reads what isn't stored
    click obj "bAbort"
    gone "Runtime Error"
    menu "Work" "Pay"
    menu "Work" "Begin"
    menu "Work" "Store"
    key cmd+q
  )");
  server.Stop();
  const std::string records = server.Dump();
  for (const char* stored : {"(\"Pay\")", "(\"Begun\")", "(\"Stored 1\")"})
    EXPECT_NE(records.find(stored), records.npos) << records;
  EXPECT_EQ(records.find("Half"), records.npos) << records;
}

// That one has left a destination for searches, and a search that was to go on.
TEST(CustomMenus, KeepWhatMethodsHaveSetButNothingOfOneThatHasFailed) {
  WriteFile("Note.txt", kNote);
  // Stop method ends this one on purpose, which is no failure: the default table that it has set
  // must still hold when "Purge" is chosen.
  WriteFile("Fill.txt",
            "Note(\"one\")\nNote(\"two\")\nNote(\"three\")\nDefault table([Notes])\nStop method\n");
  // Fails at the sum with three things set: another default table, a destination for searches and
  // a search with a star that waits for its next line. The lines that would finish them aren't
  // reached.
  WriteFile("Count.txt",
            "Default table([Things])\n"
            "Query([Notes];[Notes]Text;=;\"one\")\n"
            "Set query destination(3;vCount)\n"
            "Query([Notes];[Notes]Text;=;\"two\";*)\n"
            "$sum:=\"a\"+1\n"
            "Query([Notes])\n"
            "Set query destination(0)\n");
  // Names no table for the deletion, so it needs the default table of Fill. With the destination
  // of Count still in force its search would give a number and no selection, and the open search
  // for "two" would mix with its own.
  WriteFile("Purge.txt", "Query([Notes]Text;=;\"three\")\nDelete selection\n");
  ServerProcess server(std::string(kTables) + R"(
method "Fill" from Fill.txt
method "Count" from Count.txt
method "Purge" from Purge.txt
menubar 1
  menu "Work"
    item "Fill" method "Fill"
    item "Count" method "Count"
    item "Purge" method "Purge"
    item "Quit" key Q action 27
)");
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Fill"
    menu "Work" "Count"
    wait "Runtime Error"
    click obj "bAbort"
    gone "Runtime Error"
    menu "Work" "Purge"
    key cmd+q
  )");
  server.Stop();
  const std::string records = server.Dump();
  for (const char* kept : {"(\"one\")", "(\"two\")"})
    EXPECT_NE(records.find(kept), records.npos) << records;
  EXPECT_EQ(records.find("(\"three\")"), records.npos) << records;
}

// The error method ends the failed one by Stop method, so no error window appears and nobody
// clicks Abort. What Count has set must be dropped on this way too.
TEST(CustomMenus, KeepNothingOfAMethodThatTheErrorMethodHasEnded) {
  WriteFile("Note.txt", kNote);
  WriteFile("Startup.txt", "Set error method(\"Failed\")\n");
  WriteFile("Failed.txt", "Stop method\n");
  WriteFile("Count.txt",
            "Note(\"one\")\nNote(\"two\")\nQuery([Notes];[Notes]Text;=;\"one\")\n"
            "Set query destination(3;vCount)\n$sum:=\"a\"+1\nSet query destination(0)\n");
  // Count has left "one" selected. If its destination still held, this search would leave that
  // selection as it is, and the deletion would take "one" instead of "two". That is why both
  // records are looked for below.
  WriteFile("Purge.txt", "Query([Notes];[Notes]Text;=;\"two\")\nDelete selection([Notes])\n");
  ServerProcess server(std::string(kTables) + R"(
method "Startup" from Startup.txt
method "Failed" from Failed.txt
method "Count" from Count.txt
method "Purge" from Purge.txt
menubar 1
  menu "Work"
    item "Count" method "Count"
    item "Purge" method "Purge"
    item "Quit" key Q action 27
)");
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Count"
    menu "Work" "Purge"
    key cmd+q
  )");
  server.Stop();
  const std::string records = server.Dump();
  EXPECT_NE(records.find("(\"one\")"), records.npos) << records;
  EXPECT_EQ(records.find("(\"two\")"), records.npos) << records;
}

// The user looks at "About" in its form, whose method sets and leaves this and that.
TEST(CustomMenus, LeaveToAMethodThatWaitsWhatItHasPrepared) {
  setenv("ZV_PRINT_DIR", TestHomeFolder().c_str(), true);
  WriteFile("Note.txt", kNote);
  WriteFile("Startup.txt", "Set about item(\"About Notes\";\"Look\")\n");
  // Leaves a limit behind. If it reached Work, the last search there would find one note instead
  // of two.
  WriteFile("Look.txt", "Set query limit(1)\n");
  // Prepares three things before Modify record waits: a record pushed, a position in print and
  // searches without limit. The user opens "About" meanwhile. Afterwards each part of the note
  // checks one of them: "one" comes from the popped record, " prints" from the position, and 2
  // from a search that finds both notes.
  WriteFile("Work.txt", R"(Note("one")
Note("two")
$height:=Print form([Notes];"Sheet")
Query([Notes];[Notes]Text;=;"one")
Push record([Notes])
Query([Notes];[Notes]Text;=;"two")
Modify record([Notes];*)
Pop record([Notes])
$text:=[Notes]Text
If (Get print position>0)
$text:=$text+" prints"
End if
Query([Notes];[Notes]Text;#;"")
Note($text+" of "+Number to text(Records in selection([Notes])))
)");
  WriteFile("note.form", "form \"Entry\"\nfield Text at 10,10 200x22\n");
  WriteFile("sheet.form",
            "form \"Sheet\"\nmarkers header 0 detail 40 break 40 footer 40\n"
            "field Text at 0,2 200x16\n");
  ServerProcess server(std::string(kTables) + R"(
form 1 "Entry" input from note.form
form 1 "Sheet" paper from sheet.form
method "Startup" from Startup.txt
method "Look" from Look.txt
method "Work" from Work.txt
menubar 1
  menu "Work"
    item "Work" method "Work"
    item "Quit" key Q action 27
)");
  ExpectCleanRun(server, R"(
    wait "Custom Menus"
    menu "Work" "Work"
    wait obj "Text"
    menu 1 1
    wait obj "Text"
    key escape
    idle 20
    key cmd+q
  )");
  server.Stop();
  const std::string records = server.Dump();
  EXPECT_NE(records.find("(\"one prints of 2\")"), records.npos) << records;
}

// The user's own one runs behind it, and what he does later is stored.
TEST(CustomMenus, ComeBehindAStartupMethodThatHasFailedInItsTransaction) {
  WriteFile("Note.txt", kNote);
  // Tells the first start from the second by the number of records. The first gives user 1 the
  // startup method "Mine"; the second fails inside a transaction, and Validate transaction isn't
  // reached.
  WriteFile("Startup.txt",
            "If (Records in table([Notes])=0)\n"
            "Note(\"User \"+Number to text(Set user properties(1;\"Designer\";\"Mine\";*;0;"
            "!01/01/2000!)))\n"
            "Else\n"
            "Start transaction\n"
            "Note(\"Half\")\n"
            "$sum:=\"a\"+1\n"
            "Validate transaction\n"
            "End if\n");
  WriteFile("Mine.txt", "Note(\"Mine\")\n");
  WriteFile("Pay.txt", "Note(\"Pay\")\n");
  ServerProcess server(std::string(kTables) + R"(
method "Startup" from Startup.txt
method "Mine" from Mine.txt
method "Pay" from Pay.txt
menubar 1
  menu "Work"
    item "Pay" method "Pay"
    item "Quit" key Q action 27
)");
  // Both clients use the same server, so the second one finds the records and the user's startup
  // method that the first has left.
  ExpectCleanRun(server, "wait \"Custom Menus\"\nkey cmd+q\n");
  ExpectCleanRun(server, R"(
    wait "Runtime Error"
    alert 1                # he reads what isn't stored
    click obj "bAbort"
    wait "Custom Menus"
    menu "Work" "Pay"
    key cmd+q
  )");
  server.Stop();
  const std::string records = server.Dump();
  // The first start leaves 0 and 1, the second 2 and 3. "Mine" at 2 shows that the user's method
  // still runs after the failure, and with "Pay" right behind it there is no place for "Half".
  EXPECT_NE(records.find("0 (\"User 1\")\n1 (\"Mine\")\n2 (\"Mine\")\n3 (\"Pay\")"), records.npos)
      << records;
}

}  // namespace
}  // namespace zv
