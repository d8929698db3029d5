// Buttons that designers put into their lists and entry forms, whose methods work on the records
// there.
#include <gtest/gtest.h>

#include <fstream>
#include <string>
#include <utility>
#include <vector>

#include "tests/app/client_process.h"
#include "tests/support/command_output.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Plays scripts of clicks and keys in a client of a real server process and compares the records
// stored afterwards. Each test goes through Work: it writes the forms, methods and data as files,
// starts the server with a database description that names them, runs the script and answers a
// dump of the database. The tests replace some of the files, mostly to give a button a method, and
// look in the dump for records written as text. The expected numbers tell which record a method
// has worked on, and how often.
constexpr char kDatabase[] = R"(
database "Trade"
start user
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20 indexed
  field 3 "Hours" longint
table 2 "People"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Firm" longint -> 1.1 auto-one auto-many copy
  field 4 "Hours" longint
form 1 "List" output from firms.form
form 1 "Entry" input from firm.form
form 2 "List" output from people.form
form 2 "Entry" input from person.form
method "Other" from other.txt
method "Show" from show.txt
method "Take" from take.txt
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from firms.csv
data 2 from people.csv
)";

// The detail area is 20 high and the footer 50, so buttons that tests append at a height of 22
// stand below the rows. Everything is readonly here, so a click highlights a row; RowsToTypeIn
// lifts that for the name.
constexpr char kRows[] = R"(form "List"
markers header 0 detail 20 break 20 footer 50
field ID at 6,2 40x16 readonly border=none
field Name at 56,2 100x16 readonly border=none
field Hours at 160,2 60x16 readonly border=none
)";
// It serves firms and people alike, as both tables have the fields Name and ID. bTry has no method
// yet: tests append "method bTry <<" with what they want to try.
constexpr char kEntry[] = R"(form "Entry"
field Name at 10,10 200x22
field ID at 10,40 60x22 readonly default="#N"
button bCancel "Cancel" at 10,150 70x20 action=cancel key=esc
default bOK "OK" at 90,150 70x20 action=accept
button bTry "Try" at 170,150 70x20
)";

// It ends with the new name still in the field and nothing accepted. Whatever a test appends
// therefore meets a record with an unsaved change.
constexpr char kRenameFirst[] = R"(
    click obj "Name" 1 x2
    wait "Entry for Firms"
    click obj "Name"
    key cmd+a
    type "Bergen"
)";

// The method that opens the first firm.
const std::pair<std::string, std::string> kShowFirms(
    "show.txt", "Select all records([Firms])\nModify record([Firms])\n");

// Rows whose names can be typed in place, with more below them.
std::string RowsToTypeIn(const std::string& below) {
  std::string rows = kRows;
  // 15 is the length of "100x16 readonly". The first match is the column Name, since ID is 40x16
  // and Hours 60x16. A change to the widths in kRows has to be repeated here.
  rows.replace(rows.find("100x16 readonly"), 15, "100x16");
  return rows + below;
}

// The second click opens the cell, once it can't be a double click any more.
std::string TypeIntoName(int row) {
  // The script ends with the whole cell selected, so what is typed next replaces the old name.
  const std::string click = "click obj \"Name\" " + std::to_string(row) + "\nidle 60\n";
  return click + click + "key cmd+a\n";
}

// The item "Run" of the menu "Do", which shows with this form alone, runs the method "Other".
std::string WithMenuOf(const std::string& form) {
  std::string database = kDatabase;
  // "user 1" is found in the line of the designer, not in "start user" at the top, so the menu bar
  // lands behind the methods.
  database.insert(database.find("user 1"),
                  "menubar 1\nmenu \"Do\"\nitem \"Run\" method \"Other\"\n");
  // For "people.form" the line becomes: form 2 "List" output menubar 1 from people.form. The name
  // has to occur in the description, as insert throws when find has found nothing.
  return database.insert(database.find("from " + form), "menubar 1 ");
}

class RecordButtonsTest : public testing::Test {
 protected:
  using Files = std::vector<std::pair<std::string, std::string>>;

  // Answers the records afterwards. `changes`: files in place of the usual ones. While the script
  // says "pause", a colleague runs the method "Take".
  static std::string Work(const std::string& script, const Files& changes,
                          const char* database = kDatabase) {
    // The usual list of people has the button without a method, for tests that need it to be there
    // but not to do anything.
    const std::string buttonBelow = "button bTry \"Try\" at 10,22 70x20\n";
    Files files{{"firms.form", kRows},
                {"firm.form", kEntry},
                {"people.form", kRows + buttonBelow},
                {"person.form", kEntry},
                {"show.txt",
                 "Select all records([People])\n"
                 "Modify selection([People];1;False;*)\n"},
                {"other.txt", ""},
                {"take.txt", ""},
                {"firms.csv", "ID,Name,Hours\n1,Rio,1\n2,Avila,2\n3,Oslo,3\n"},
                {"people.csv", "ID,Name,Firm,Hours\n1,Ann,1,7\n2,Bob,1,8\n3,Cid,3,9\n"}};
    // The changes go to the end, and files are written in order. A name that occurs twice is
    // written twice, and the later text replaces the earlier one; tests use this also within their
    // own lists.
    files.insert(files.end(), changes.begin(), changes.end());
    // The stream is a temporary, so each file is closed at the end of its statement and is
    // complete before the server starts.
    for (const auto& [name, text] : files) std::ofstream(TestHomeFolder() + "/" + name) << text;
    ServerProcess server(database);
    // Both clients wait for three firms before they begin. Test data for firms.csv therefore needs
    // three rows, whatever else it changes.
    const std::string begin = "wait \"Firms: 3 of 3\"\n", end = "\nkey cmd+q\n";
    // The function given here is for the pause: a second client of the same server runs "Take" and
    // quits, while the first one keeps its windows and its highlighted rows.
    ExpectCleanRun(RunClientWithPause(server, begin + script + end, [&](pid_t) {
      ExpectCleanRun(server, begin + ExecuteMethod("Take") + end);
    }));
    // The dump is taken when the server has stopped, so tests compare what was stored and not what
    // a form has shown.
    server.Stop();
    return server.Dump();
  }
};

// The method pushes the firm, finds firm 2 and is then cut short before it can pop. Once an error
// ends it and once "Stop method", which shows no message; in both cases the form has to get back
// firm 1 with the typed name.
TEST_F(RecordButtonsTest, LeaveWhatIsTypedAlsoWhenTheyAreCutShort) {
  const std::string abort =
      "wait \"Runtime Error\"\nclick obj \"bAbort\"\ngone \"Runtime Error\"\n";
  // The first line multiplies a name, which is text, so a runtime error comes up and has to be
  // aborted. The steps belong to the line, as a script that waits for a window that doesn't open
  // would fail.
  for (const auto& [line, steps] :
       {std::pair("[Firms]Hours:=[Firms]Name*2", abort), {"Stop method", "idle 20\n"}}) {
    const std::string dump = Work(kRenameFirst + ("click obj \"bTry\"\n" + steps) +
                                      "png back.png\nclick obj \"bOK\"\nwait \"Firms\"\n",
                                  {{"firm.form", std::string(kEntry) +
                                                     "method bTry <<\nPush record([Firms])\n"
                                                     "Query([Firms];[Firms]ID;=;2)\n" +
                                                     line + "\nPop record([Firms])\n>>\n"}});
    // Hours is still 1, as the assignment has failed. Had the form stayed with the firm that was
    // found, the name would have gone to number 2.
    EXPECT_TRUE(Has(dump, R"((1, "Bergen", 1))")) << "and not the one that was found: " << line;
  }
}

// Nothing is there that another drawing would change.
TEST_F(RecordButtonsTest, OfAListShowOthersWhileARowIsTypedIn) {
  // A dialog is opened in front of the list and given up again, which makes the list draw what was
  // covered. It is done before the typing and once more after the first picture.
  const std::string drawAnew =
      "menu 1703 3\nwait \"Execute Method\"\nkey escape\ngone \"Execute Method\"\nidle 10\n";
  const std::string dump = Work(drawAnew + TypeIntoName(1) + R"(
    type "Bergen"
    click obj "bTry"
    idle 10
    png left.png
  )" + drawAnew + "png again.png\n",
                                {{"firms.form", RowsToTypeIn(R"(
button bTry "Try" at 10,22 70x20
method bTry <<
Order by([Firms]Name;<)
>>
)")}});
  // Sorting moves through the records of the table while a name is being typed, and the name still
  // belongs to number 1.
  EXPECT_TRUE(Has(dump, R"((1, "Bergen", 1))"));
  // The pictures are compared inside EXPECT_TRUE, so a failure prints the expression and not the
  // bytes of two images.
  EXPECT_TRUE(ReadScriptFile("left.png") == ReadScriptFile("again.png"));
}

// Else what follows would be typed into the form.
TEST_F(RecordButtonsTest, ThatOnlyLookForSomethingLetPeopleTypeOnInTheirRow) {
  // The subform begins at 10,200. The click is thus 80 to the right and 10 down in it, which is
  // the first row's name: that column goes from 56 to 156 and the row is 20 high. The second click
  // opens the cell, as in TypeIntoName.
  const std::string click = "click \"Entry\" 90 210\nidle 60\n";
  const std::string dump =
      Work("click obj \"Name\" 1 x2\nwait \"Entry for Firms\"\n" + click + click +
               "key cmd+a\ntype \"An\"\nclick obj \"bTry\"\nidle 10\ntype \"na\"\n"
               "click obj \"bOK\"\nwait \"Firms: 3 of 3\"\n",
           {{"people.form", RowsToTypeIn("")}, {"firm.form", std::string(kEntry) + R"(
subform People at 10,200 250x100 table=People
method bTry <<
Copy named selection([People];"rows")
Query([People];[People]Hours;>;5)
Use named selection("rows")
>>
)"}});
  // "An" is typed before the button is pressed and "na" after it, without another click. "Anna"
  // comes out if the cell stays open with its text and the insertion point behind it.
  EXPECT_TRUE(Has(dump, "(1, \"Anna\", 1, ")) << dump;
}

// The rows around the typed one are those from before the search.
TEST_F(RecordButtonsTest, DeleteNoRowThatIsNotShown) {
  // The click on the button leaves the typed cell, and that runs the method of Name. Its query
  // leaves Oslo alone in the selection, while the list still shows three rows with the second one
  // typed in. The deletion that follows must not fall on what has taken the place of the row.
  const std::string dump =
      Work(ExecuteMethod("Show") + "wait obj \"bDelete\"\n" + TypeIntoName(2) + R"(
    type "Bergen"
    click obj "bDelete"
    idle 20
    key return
    idle 10
    key escape
  )",
           {{"show.txt", "Select all records([Firms])\nModify selection([Firms];1;True)\n"},
            {"firms.form", RowsToTypeIn(R"(
button bDelete "Delete" at 10,22 70x20 action=13
method Name <<
If (Form event=20)
Query([Firms];[Firms]Hours;=;3)
End if
>>
)")}});
  // The typed name is stored with its own row, although the query came between the typing and the
  // storing.
  EXPECT_TRUE(Has(dump, R"((2, "Bergen", 2))"));
  EXPECT_TRUE(Has(dump, R"((3, "Oslo", 3))"));
}

// The cell is emptied although the field is mandatory now. The row could not be stored in this
// state, but it is to be deleted, so the rule must not keep the user in the cell.
TEST_F(RecordButtonsTest, DeleteARowThatLacksWhatItNeeds) {
  std::string database = kDatabase;
  // Firms have the one field that is indexed, so the first match is their name: alpha 20 mandatory
  // indexed.
  database.insert(database.find(" indexed"), " mandatory");
  const std::string dump =
      Work(TypeIntoName(2) + R"(
    key delete
    click obj "bDelete"
    idle 20
    key return
    idle 10
  )",
           {{"firms.form", RowsToTypeIn("button bDelete \"Delete\" at 10,22 70x20 action=13\n")}},
           database.c_str());
  EXPECT_TRUE(Has(dump, R"((1, "Rio", 1))"));
  // Avila is looked for by name, and the emptied name must not have been stored either; Rio above
  // shows that the other rows were left.
  EXPECT_FALSE(Has(dump, "Avila"));
}

// The method names no row. A click highlights Bob, who thereby becomes the current record of the
// table, and the button changes him.
TEST_F(RecordButtonsTest, OfAListChangeTheHighlightedRow) {
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    click obj "Name" 2
    png highlighted.png
    click obj "bTry"
    idle 20
    png tried.png
    key escape
  )",
                                {{"people.form", std::string(kRows) + R"(
button bTry "Try" at 10,22 70x20
method bTry <<
[People]Hours:=[People]Hours+10
Save record([People])
>>
)"}});
  // Bob had 8 hours, and 8+10 is 18. Ann would have got 17 and Cid 19.
  EXPECT_TRUE(Has(dump, R"((2, "Bob", 1, 18))"));
}

// Also when its form was open before, or others have changed it since it was highlighted.
TEST_F(RecordButtonsTest, InMenusChangeTheHighlightedRow) {
  // The list of people gets the menu, so "Run" is there as long as that list is in front.
  const std::string database = WithMenuOf("people.form");
  const std::string open = "click obj \"Name\" 2 x2\nwait obj \"bOK\"\nkey escape\n";
  // In the first case Bob's form is opened and left with escape, and 8+10 gives 18. In the second
  // a colleague stores 50 hours while Bob is highlighted, and 50+10 gives 60. An answer of 18
  // there would mean that the method had worked on the record as it was when the row was clicked.
  for (const auto& [before, bob] :
       {std::pair(open, "\"Bob\", 1, 18)"), {"click obj \"Name\" 2\npause\n", "\"Bob\", 1, 60)"}}) {
    const std::string dump =
        Work(ExecuteMethod("Show") + before +
                 "wait obj \"Name\" 2\nidle 10\nmenu \"Do\" \"Run\"\nidle 20\nkey escape\n",
             {{"people.form", kRows},
              {"other.txt", "[People]Hours:=[People]Hours+10\nSave record([People])\n"},
              {"take.txt",
               "Query([People];[People]ID;=;2)\n[People]Hours:=50\nSave record([People])\n"}},
             database.c_str());
    EXPECT_TRUE(Has(dump, bob)) << dump;
  }
}

// In the main window, too, where several can be highlighted, and behind a record that was open.
TEST_F(RecordButtonsTest, InMenusOfTheMainListChangeTheHighlightedRows) {
  // Here the menu belongs to the list of firms, which the main window shows from the start, so no
  // method has to open it.
  const std::string database = WithMenuOf("firms.form");
  // Firm 2 is opened and cancelled first, which leaves a record behind the list. The method takes
  // the highlighted rows from the set "UserSet", so it changes Avila and not what the closed form
  // had in hand.
  const std::string dump = Work(
      "click obj \"Name\" 2 x2\nwait \"Entry for Firms\"\nclick obj \"bCancel\"\n"
      "wait \"Firms: 3 of 3\"\nclick obj \"Name\" 2\nmenu \"Do\" \"Run\"\nidle 20\n",
      {{"other.txt",
        "Use set(\"UserSet\")\n[Firms]Hours:=[Firms]Hours+10\nSave record([Firms])\n"}},
      database.c_str());
  EXPECT_TRUE(Has(dump, "(2, \"Avila\", 12)")) << dump;
}

// The form hears of an item that a method has added, and of what is typed below its rows.
TEST_F(RecordButtonsTest, OfAListShareTheHighlightedRowWithAllThatIsBesideIt) {
  const std::string database = WithMenuOf("people.form");
  std::string rows = kRows;
  // The form's method below waits for event 18. The line asks for that event in addition to the
  // usual ones, and it has to stand in front of the markers.
  rows.insert(rows.find("markers"), "on +18\n");
  // `mode` is the second argument of Modify selection. With 1 a single row can be highlighted and
  // is the current record; with 2 several can be, and then there is no current one.
  const auto work = [&](const std::string& mode, const std::string& script) {
    return Work(ExecuteMethod("Show") + script + "idle 20\nkey escape\n",
                {{"show.txt", "Select all records([People])\nModify selection([People];" + mode +
                                  ";False;*)\n"},
                 {"other.txt", "Append menu items(1;\"Delete\")\n"},
                 {"people.form", rows + R"(
text - "More:" at 10,22 40x16
entry vMore at 56,22 60x20
method vMore <<
If (Form event=20)
[People]Hours:=[People]Hours+10
Save record([People])
End if
>>
method <<
If (Form event=18)
If (Menu item(1;Menu selected-65536)="Delete")
Delete record([People])
End if
End if
>>
)"}},
                database.c_str());
  };
  // Tab books the 5 and runs the method of vMore, which adds 10 hours to the highlighted person:
  // 8+10 is 18. That Bob's own form was open before makes no difference.
  const std::string typed = work("1",
                                 "click obj \"Name\" 2 x2\nwait obj \"bOK\"\nkey escape\n"
                                 "click obj \"vMore\"\ntype \"5\"\nkey tab\n");
  EXPECT_TRUE(Has(typed, "\"Bob\", 1, 18)")) << typed;
  // "Run" appends "Delete" as the second item of menu 1, and the form's method recognizes it: the
  // chosen menu comes as 65536+2, and 2 is left for the item. Delete record then ends in an error,
  // as Cid is highlighted but not current in this mode.
  const std::string chosen =
      work("2",
           "click obj \"Name\" 3\nmenu \"Do\" \"Run\"\nmenu \"Do\" \"Delete\"\n"
           "wait \"Runtime Error\"\nclick obj \"bAbort\"\ngone \"Runtime Error\"\n");
  // All three people have to be there still, so the error has come before anything was deleted.
  for (const char* person : {"Ann", "Bob", "Cid"}) EXPECT_TRUE(Has(chosen, person)) << chosen;
}

// What is booked by typing is booked once: these keys type nothing.
TEST_F(RecordButtonsTest, AndTypedValuesChangeRowsOnceWhateverKeyFollows) {
  // After return has booked the 5, each of these keys leaves the value as it is: there is nothing
  // behind the end to delete, nothing before the start to remove, and the filter doesn't take an
  // x. The field must not take them for a new entry.
  for (const char* keys :
       {"escape", "f5", "end\nkey delete", "home\nkey backspace", "end\ntype \"x\""}) {
    const std::string dump =
        Work("click obj \"Name\" 2\nclick obj \"vMore\"\ntype \"5\"\nkey return\nidle 10\nkey " +
                 std::string(keys) + "\nclick obj \"Name\" 2\nidle 40\n",
             {{"firms.form", std::string(kRows) + R"(
entry vMore at 56,22 60x20 filter="&9"
method vMore <<
If (Form event=20)
Query([Firms];[Firms]ID;=;2)
[Firms]Hours:=[Firms]Hours+10
Save record([Firms])
Select all records([Firms])
End if
>>
)"}});
    // 2+10 is 12, and a second booking would make it 22. The method selects all firms again at its
    // end, as its query would otherwise leave one row for the clicks that follow.
    EXPECT_TRUE(Has(dump, "(2, \"Avila\", 12)")) << keys << dump;
  }
}

// Where several can be highlighted, none is the current record, and another one isn't meant. A loop
// through all of them works as long as none is highlighted.
TEST_F(RecordButtonsTest, OfAListDeleteNoOtherRowThanTheHighlightedOnes) {
  // Each button tries another way to a current record: none at all, the first one set beforehand,
  // a new order, and loops through the selection. They stand side by side in one form, and the
  // scripts below press those that they need.
  const std::string rows = kRows + std::string(R"(
button bOne "One" at 10,22 70x20
button bSort "Sort" at 90,22 70x20
button bAll "All" at 170,22 70x20
button bFirst "First" at 250,22 70x20
method bFirst <<
First record([Firms])
>>
button bRest "Rest" at 330,22 70x20
method bRest <<
While (Not(End of selection([Firms])))
[Firms]Hours:=[Firms]Hours+10
Save record([Firms])
Next record([Firms])
End while
>>
method bOne <<
Delete record([Firms])
>>
method bSort <<
Order by([Firms]Name;>)
Delete record([Firms])
>>
method bAll <<
While (Records in selection([Firms])>0)
Delete record([Firms])
End while
>>
)");
  // Every call starts from a new server with the usual three firms, so a deletion in one case
  // doesn't reach the next.
  const auto press = [&](const std::string& clicks) {
    return Work(clicks + "idle 60\npng pressed.png\n", {{"firms.form", rows}});
  };
  const std::string refused =
      "wait \"Runtime Error\"\nclick obj \"bAbort\"\ngone \"Runtime Error\"\n";
  const std::string third = "click obj \"Name\" 3\nidle 60\n";
  // Oslo is highlighted, but in this list that doesn't make it the current record. The deletion is
  // refused with an error instead of falling on some other firm.
  const std::string one = press(third + "click obj \"bOne\"\n" + refused);
  for (const char* firm : {"Rio", "Avila", "Oslo"}) EXPECT_TRUE(Has(one, firm)) << one;
  // First record has put Rio in hand before the click on the third row. The click has to take it
  // out again, otherwise the deletion would remove Rio while Oslo is highlighted.
  const std::string left =
      press("click obj \"bFirst\"\n" + third + "click obj \"bOne\"\n" + refused);
  EXPECT_TRUE(Has(left, "Rio")) << "it was in hand before: " << left;
  // No step of this loop depends on the highlighted row. It begins where First record has left it
  // and gives 1+10, 2+10 and 3+10.
  const std::string rest = press("click obj \"bFirst\"\n" + third + "click obj \"bRest\"\n");
  for (const char* hours : {"11)", "12)", "13)"}) EXPECT_TRUE(Has(rest, hours)) << rest;
  // Order by is a choice of the method's own: it makes the first record in the new order current.
  // By name that is Avila, who is deleted although Oslo is highlighted.
  const std::string sorted = press(third + "click obj \"bSort\"\n");
  EXPECT_TRUE(Has(sorted, "Rio") && !Has(sorted, "Avila") && Has(sorted, "Oslo")) << sorted;
  // The same loop is run with and without a highlighted row. With one the first deletion is
  // refused, and the script aborts the error; without one the loop empties the table.
  const std::string loop = press(third + "click obj \"bAll\"\n" + refused);
  for (const char* firm : {"Rio", "Avila", "Oslo"}) EXPECT_TRUE(Has(loop, firm)) << loop;
  const std::string all = press("click obj \"bAll\"\n");
  for (const char* firm : {"Rio", "Avila", "Oslo"}) EXPECT_FALSE(Has(all, firm)) << all;
}

// Whichever row was drawn last.
TEST_F(RecordButtonsTest, OfAListWorkInTheRowsThatShowThem) {
  std::string clicks;
  // These are heights in the list with rows of 20: 10 is in Rio's row, 30 in Avila's and 50 in
  // Oslo's. 260 lies within the button, which goes from 230 to 290. Going back and forth makes the
  // row under the click differ from the one clicked or drawn before it.
  for (const char* row : {"10", "50", "30", "50", "10"})
    clicks += std::string("click \"Firms: \" 260 ") + row + "\nidle 60\n";
  const std::string dump = Work(clicks, {{"firms.form", std::string(kRows) + R"(
button bPay "Pay" at 230,2 60x16
method <<
If (Form event=8)
Set visible(bPay;([Firms]ID<3))
End if
>>
method bPay <<
[Firms]Hours:=[Firms]Hours+10
Save record([Firms])
>>
)"}});
  // Rio's button is pressed twice, so 1+10+10 is 21. Avila's is pressed once, for 2+10.
  EXPECT_TRUE(Has(dump, R"((1, "Rio", 21))"));
  EXPECT_TRUE(Has(dump, R"((2, "Avila", 12))"));
  // The form's method hides the button where the number is not below 3. Both clicks in Oslo's row
  // therefore change nothing.
  EXPECT_TRUE(Has(dump, R"((3, "Oslo", 3))")) << "it is hidden there";
}

// Ann belongs to firm 1 when she is highlighted. In the pause the colleague gives her to firm 2,
// and the method that is pressed then has to find the firm by the stored record and not by the one
// seen before.
TEST_F(RecordButtonsTest, OfAListChangeTheFirmToWhichOthersHaveMovedTheRow) {
  const std::string dump = Work(
      ExecuteMethod("Show") + R"(
    click obj "Name" 1
    pause
    click obj "bTry"
    idle 20
    key escape
  )",
      {{"people.form", std::string(kRows) + R"(
button bTry "Try" at 10,22 70x20
method bTry <<
[Firms]Hours:=[Firms]Hours+10
Save record([Firms])
>>
)"},
       {"take.txt", "Query([People];[People]ID;=;1)\n[People]Firm:=2\nSave record([People])\n"}});
  // Avila gets the hours, 2+10. Rio would have 11 if the relation had been followed when the row
  // was clicked.
  EXPECT_TRUE(Has(dump, R"((1, "Rio", 1))"));
  EXPECT_TRUE(Has(dump, R"((2, "Avila", 12))"));
}

// What they show afterwards is new, and what was entered before stays as it was stored.
TEST_F(RecordButtonsTest, OfAnEntrySaveTheRecordAndBeginANewOne) {
  // The method stores the firm and puts an empty one in its place while the form stays open. The
  // form has to notice both, as it did neither itself.
  const Files form{{"firm.form", std::string(kEntry) + R"(
method bTry <<
Save record([Firms])
Create record([Firms])
>>
)"}};
  // After the button the next name is typed without a click, so the new record must also begin
  // with its first field, empty. What is typed last is stored by OK and not by the method.
  const char script[] = R"(
    wait "Entry for Firms"
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "bTry"
    png next.png
    type "Quito"
    click obj "bTry"
    type "Turku"
    click obj "bOK"
    key escape
    wait "Firms:"
  )";
  // Begun with a new firm, three names make three records behind the existing ones, 4 to 6, and
  // Rio stays as it is.
  const std::string fromNew = Work(std::string("menu 1800 2\n") + script, form);
  for (const char* firm : {"(1, \"Rio\"", "(4, \"Bergen\"", "(5, \"Quito\"", "(6, \"Turku\""})
    EXPECT_TRUE(Has(fromNew, firm));
  // Begun with firm 1, the first name replaces Rio and just two records are added, 4 and 5.
  const std::string fromOld = Work(std::string("click obj \"Name\" 1 x2\n") + script, form);
  for (const char* firm : {"(1, \"Bergen\"", "(4, \"Quito\"", "(5, \"Turku\""})
    EXPECT_TRUE(Has(fromOld, firm));
}

// The program would wait for an answer.
// The form hears when the user comes back from another window, and nothing of messages: a method
// that doesn't look at the event would show them without end.
TEST_F(RecordButtonsTest, OfAnEntryAskWithoutAnEventOfTheWindow) {
  // The alert comes up while the form opens, and the confirmation while its button is at work. The
  // script closes both with return. Between the two presses of bTry a real window, "Other", is
  // opened and left again.
  const std::string dump = Work(R"(
    idle 20
    click obj "Name" 1 x2
    idle 10
    key return
    wait "Entry for Firms"
    click obj "bTry"
    idle 10
    key return
    click obj "bDone"
    gone "Other"
    click obj "bTry"
    click obj "bOK"
    wait "Firms"
  )",
                                {{"person.form", R"(form "Entry"
button bDone "Done" at 10,10 70x20 action=accept
)"},
                                 {"firm.form", std::string(kEntry) + R"(
method <<
Declare text(vEvents)
If (Form event#12)
vEvents:=vEvents+Number to text(Form event)+" "
End if
If (Form event=1)
Alert("Welcome")
End if
>>
method bTry <<
[Firms]Name:=vEvents
If (vEvents="1 ")
Confirm("Open it?")
Open window(100;200;500;400;5;"Other")
Form dialog([People];"Entry")
Close window
End if
>>
)"}});
  // The first press finds "1 " in the list of events, so the alert has added nothing; otherwise
  // the window would not be opened. The second press stores what has come in since, 4 and 11, both
  // after the first press had read the list. Event 12 is left out by the form's method itself.
  EXPECT_TRUE(Has(dump, R"((1, "1 4 11 ", 1))")) << dump;
}

// The button stores the firm and begins an empty one. The script then quits at once without an
// answer to any question, so a form that asked about the untouched record would hold up the run.
TEST_F(RecordButtonsTest, LeaveNothingToAskAboutWhenAllIsStored) {
  const std::string dump = Work(std::string(kRenameFirst) + R"(
    click obj "bTry"
    png empty.png
  )",
                                {{"firm.form", std::string(kEntry) + R"(
method bTry <<
Save record([Firms])
Create record([Firms])
>>
)"}});
  EXPECT_TRUE(Has(dump, "(1, \"Bergen\""));
  // The usual data end with number 3, so a new firm that was stored would be number 4.
  EXPECT_FALSE(Has(dump, "(4, "));
}

// A field says how many are called so, letter by letter.
TEST_F(RecordButtonsTest, LeaveWhatIsBeingTypedWhileMethodsLookForOthers) {
  // The option is put at the end of the line for Name: field Name at 10,10 200x22 on=+28. The
  // field's method then hears event 28 as well.
  std::string form = kEntry;
  form.insert(form.find("\nfield ID"), " on=+28");
  // While "Bergen" is typed, the method looks for names that begin with what is there so far. Such
  // a query exchanges the selection of the very table whose record is open, and still the record
  // has to keep its place and the field its text.
  const std::string dump = Work(std::string(kRenameFirst) + "click obj \"bOK\"\nwait \"Firms:\"\n",
                                {{"firm.form", form + R"(
method Name <<
If (Form event=28)
Query([Firms];[Firms]Name;=;Edited text+"@")
End if
>>
)"}});
  EXPECT_TRUE(Has(dump, "(1, \"Bergen\""));
}

// Also when it is the method of the field that the button leaves.
TEST_F(RecordButtonsTest, KeepAnEntryOpenWhoseMethodsHaveFailed) {
  // The failing method is once that of the OK button and once that of the field Hours. The second
  // runs because the click on OK leaves that field.
  for (const char* failing : {"bOK", "Hours"}) {
    const std::string dump =
        Work(R"(
    click obj "Name" 1 x2
    wait "Entry for Firms"
    click obj "Hours"
    key cmd+a
    type "3"
    click obj "bOK"
    key return                          # the message
    click obj "Hours"
    key cmd+a
    type "9"
    click obj "bOK"
    wait "Firms: 3 of 3"
  )",
             {{"firm.form", kEntry + std::string("field Hours at 80,40 60x22\nmethod ") + failing +
                                R"( <<
Query([People];[People]ID;=;2)
[People]ID:=[Firms]Hours
Save record([People])
>>
)"}});
    // The method gives Bob the number typed as hours. 3 belongs to Cid and is refused, as the
    // numbers are unique, so the form has to stay open with the firm unsaved. 9 is free: both
    // records are stored then, with 9 in each.
    for (const char* record : {"(1, \"Rio\", 9)", "(9, \"Bob\""})
      EXPECT_TRUE(Has(dump, record)) << failing;
  }
}

// Nobody could say what became of them.
TEST_F(RecordButtonsTest, OfAnEntryAskAboutUnsavedChangesAlone) {
  // bTry stores the firm before it goes on, so there is nothing to ask, and the script goes
  // straight to the next name. bNew leaves "Quito" unsaved, which is a reason to ask; return saves
  // it.
  const std::string dump = Work(std::string(kRenameFirst) + R"(
    click obj "bTry"
    png saved_and_next.png
    click obj "Name"
    key cmd+a
    type "Quito"
    click obj "bNew"
    png question.png
    key return
    type "Turku"
    click obj "bOK"
    wait "Firms: 4 of 4"
  )",
                                {{"firm.form", std::string(kEntry) + R"(
button bNew "New" at 250,150 70x20
method bTry <<
Save record([Firms])
Next record([Firms])
>>
method bNew <<
Create record([Firms])
>>
)"}});
  // Bergen was saved by the method, Quito by the answer and Turku by OK. A new firm that took the
  // place of the second one unasked would lose Quito.
  for (const char* firm : {"(1, \"Bergen\"", "(2, \"Quito\"", "(4, \"Turku\""})
    EXPECT_TRUE(Has(dump, firm));
}

// It waits as long as the user doesn't leave the one in its place.
TEST_F(RecordButtonsTest, BringAPushedRecordBackWithWhatWasTyped) {
  // Escape answers that the user stays with the new firm, so the pushed one isn't brought back
  // yet. Pressing the button again asks again, and return saves.
  const std::string stay = "click obj \"bTry\"\nwait obj \"bDontSave\"\nkey escape\n";
  const std::string save = "click obj \"bTry\"\nwait obj \"bDontSave\"\nkey return\n";
  // In the second way the method has saved the new firm itself, so popping has nothing to ask
  // about and a single click is enough.
  const std::pair<std::string, std::string> ways[] = {
      {"", stay + save}, {"Save record([Firms])\n", "click obj \"bTry\"\n"}};
  for (const auto& [first, steps] : ways) {
    const std::string dump = Work(std::string(kRenameFirst) + R"(
    click obj "bPush"
    type "Quito"
    )" + steps + R"(
    png popped.png
    click obj "bOK"
    wait "Firms:"
  )",
                                  {{"firm.form", std::string(kEntry) + R"(
button bPush "Push" at 10,180 70x20
method bPush <<
Push record([Firms])
Create record([Firms])
>>
method bTry <<
)" + first + "Pop record([Firms])\n>>\n"}});
    // "Bergen" was typed but not stored when the firm was pushed. It has to come back with the
    // record, as the last OK stores it from there.
    for (const char* firm : {"(1, \"Bergen\"", "(4, \"Quito\""})
      EXPECT_TRUE(Has(dump, firm)) << first;
  }
}

// While it waits, the method may make others of its table.
TEST_F(RecordButtonsTest, OfANewRecordGiveOthersTheirOwnNumbers) {
  // The method takes a number of its own for the second firm. The one in the form is still unsaved
  // at this time, but its number 4 must count as taken.
  const std::string branch = "Create record([Firms])\n[Firms]ID:=Sequence number([Firms])\n";
  // `method` says what becomes of the second firm, and `end` what the user does before he presses
  // OK.
  const auto work = [&](const std::string& method, const std::string& end) {
    return Work(
        "menu 1800 2\nwait \"Entry for Firms\"\nclick obj \"Name\"\ntype \"Lima\"\n"
        "click obj \"bTry\"\n" +
            end + "click obj \"bOK\"\nkey escape\nwait \"Firms:\"\n",
        {{"firm.form", kEntry + ("method bTry <<\n" + branch + method + ">>\n")}});
  };
  // The second firm is stored within the method as number 5. The form then goes on with Lima,
  // which OK stores as number 4.
  const std::string saved = work("[Firms]Name:=\"Quito\"\nSave record([Firms])\n", "");
  EXPECT_TRUE(Has(saved, "(4, \"Lima\"") && Has(saved, "(5, \"Quito\"")) << saved;
  // The form goes on with the other one, whether the first is saved or not.
  for (const char* answer : {"bSave", "bDontSave"}) {
    // Without a save the second firm takes the place of Lima in the form, so the user is asked
    // about Lima first. The answer decides whether Lima is stored, but the other firm has number 5
    // in both cases.
    const std::string shown =
        work("", std::string("click obj \"") + answer + "\"\nclick obj \"Name\"\ntype \"Quito\"\n");
    EXPECT_TRUE(Has(shown, "(5, \"Quito\"")) << answer;
  }
}

// They change it before the form has it back. Nor does a second try store it.
TEST_F(RecordButtonsTest, OfAnEntryNeverStoreItOverWhatOthersHaveSaved) {
  // The query takes the form's table to another firm, and while the method waits, a process stores
  // new hours for firm 1. The loop gives up its turn with Delay process, as the other process has
  // to run to set <>done, the variable that both see.
  const Files form{
      {"firm.form", std::string(kEntry) + R"(
method bTry <<
Query([Firms];[Firms]ID;=;2)
Unlock records([Firms])
<>done:=False
$process:=New process("Take";0)
While (Not(<>done))
Delay process(Current process;1)
End while
>>
)"},
      {"take.txt",
       "Query([Firms];[Firms]ID;=;1)\n[Firms]Hours:=99\nSave record([Firms])\n<>done:=True\n"}};
  // OK is clicked four times: the first and third click try to store, the second and fourth close
  // the message. The form is cancelled in the end, since trying again doesn't help.
  const std::string dump = Work(std::string(kRenameFirst) + R"(
    click obj "bTry"
    click obj "bOK"
    png refused.png
    click obj "bOK"
    click obj "bOK"
    png refused_again.png
    click obj "bOK"
    click obj "bCancel"
    wait "Firms:"
  )",
                                form);
  // The hours are those of the other process, and the name is not the typed one. A form that
  // stored its old copy would bring back 1 hour.
  EXPECT_TRUE(Has(dump, "(1, \"Rio\", 99)"));
}

// Changing a person in the form of a firm begins the firm's transaction.
TEST_F(RecordButtonsTest, EndTheTransactionOfTheRecordThatTheyLeave) {
  // With automatic transactions the change to Anna stays open until her firm is done with. The
  // method then saves the firm and begins a new one, which is the moment to end the transaction;
  // it is not to be carried along to the new firm.
  const std::string dump = Work(std::string(kAutomaticTransactions) + R"(
    click obj "Name" 1 x2
    wait "Entry for Firms"
    click obj "Name"
    key cmd+a
    type "Bergen"
    click "Entry" 90 210 x2
    wait "Entry for People"
    click obj "Name"
    key cmd+a
    type "Anna"
    click obj "bOK"
    wait "Entry for Firms"
    click obj "bTry"
    type "Quito"
    click obj "bTry"
    png next.png
    key escape
    wait "Firms: 1 of 4"
  )",
                                {{"firm.form", std::string(kEntry) + R"(
subform People at 10,200 250x100 table=People
method bTry <<
Save record([Firms])
Create record([Firms])
>>
)"}});
  // All three have to survive the escape at the end. It gives up an empty firm, and a transaction
  // still open then would take the others with it.
  for (const char* record : {"(1, \"Bergen\"", "(4, \"Quito\"", "\"Anna\""})
    EXPECT_TRUE(Has(dump, record));
}

// However many records the user goes to meanwhile.
TEST_F(RecordButtonsTest, LeaveTheTransactionOfAMethodToMethods) {
  // The transaction is started by a button here, not by the form. Bergen is saved by a method,
  // Quito by the answer to a question, and Turku is given up. None of these steps may end the
  // transaction, so its end decides about the first two together.
  const auto workAndEnd = [](const std::string& method, const std::string& end) {
    return Work(kAutomaticTransactions + ExecuteMethod("Show") + R"(
      wait obj "bStart"
      click obj "bStart"
      click obj "Name"
      key cmd+a
      type "Bergen"
      click obj "bTry"
      click obj "Name"
      key cmd+a
      type "Quito"
      click obj "bNext"
      wait obj "bDontSave"
      key return
      gone obj "bDontSave"
      click obj "Name"
      key cmd+a
      type "Turku"
      click obj "bBack"
      wait obj "bDontSave"
      click obj "bDontSave"
      gone obj "bDontSave"
    )" + end + "\ngone obj \"bStart\"",
                {kShowFirms, {"firm.form", kEntry + std::string(R"(
button bStart "Start" at 10,180 70x20
button bNext "Next" at 90,180 70x20
button bBack "Back" at 170,180 70x20
button bEnd "End" at 250,180 70x20
method bStart <<
Start transaction
>>
method bTry <<
Save record([Firms])
Next record([Firms])
>>
method bNext <<
Next record([Firms])
>>
method bBack <<
Previous record([Firms])
>>
method bEnd <<
)") + method + "\n>>\n"}});
  };
  const std::string endAndClose = "click obj \"bEnd\"\nclick obj \"bCancel\"";
  // Cancelling it takes back Bergen and Quito alike, though the user had gone on to other records
  // in between.
  const std::string cancelled = workAndEnd("Cancel transaction", endAndClose);
  for (const char* firm : {"(1, \"Rio\"", "(2, \"Avila\"", "(3, \"Oslo\""})
    EXPECT_TRUE(Has(cancelled, firm));
  // Who gives up the form would lose them all, and is asked.
  const std::string askAndSave = "key escape\nwait obj \"bDontSave\"\nkey return";
  // In the second round the button for the end isn't pressed, so the method given here doesn't
  // run. Escape brings up the question instead, and saving keeps the same two names.
  for (const std::string& end : {endAndClose, askAndSave}) {
    const std::string validated = workAndEnd("Validate transaction", end);
    // Turku was refused by the user in both rounds, so the third firm keeps its name.
    for (const char* firm : {"(1, \"Bergen\"", "(2, \"Quito\"", "(3, \"Oslo\""})
      EXPECT_TRUE(Has(validated, firm)) << end;
  }
}

// The person's form is opened from a row of firm 1, and its button begins another person. The
// method sets no firm, so the form has to enter the one around it.
TEST_F(RecordButtonsTest, AddPeopleToTheFirmWhoseFormIsAround) {
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    wait "Entry for Firms"
    click "Entry" 90 210 x2
    wait "Entry for People"
    click obj "bTry"
    type "Dan"
    click obj "bOK"
    wait "Entry for Firms"
    click obj "bOK"
    wait "Firms: 3 of 3"
  )",
                                {{"person.form", std::string(kEntry) + R"(
method bTry <<
Create record([People])
>>
)"},
                                 {"firm.form", std::string(kEntry) + R"(
subform People at 10,200 250x100 table=People
)"}});
  // 4 is the next free number for people, and the 1 behind the name is the firm.
  EXPECT_TRUE(Has(dump, "(4, \"Dan\", 1, "));
}

// The transaction had nothing to do with it.
TEST_F(RecordButtonsTest, KeepTheSelectionOfASubformWhenATransactionIsTakenBack) {
  // bFind narrows the people to Ann before the transaction begins. The cancelled transaction
  // changes the firm alone, and bDelete then deletes whatever is selected.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    wait obj "bFind"
    click obj "bFind"
    click obj "bTry"
    click obj "bDelete"
    click obj "bOK"
    gone obj "bFind"
  )",
                                {kShowFirms, {"firm.form", kEntry + std::string(R"(
subform People at 10,200 250x100 table=People
button bFind "Find" at 250,150 70x20
button bDelete "Delete" at 250,180 70x20
method bFind <<
Query([People];[People]ID;=;1)
>>
method bTry <<
Start transaction
[Firms]Hours:=5
Save record([Firms])
Cancel transaction
>>
method bDelete <<
Delete selection([People])
>>
)")}});
  // Ann and Bob both belong to the open firm. If the subform got its usual rows back with the
  // cancellation, Bob would be deleted as well.
  EXPECT_TRUE(!Has(dump, "\"Ann\"") && Has(dump, "\"Bob\"")) << dump;
}

// It alone can end its transaction.
TEST_F(RecordButtonsTest, LeaveTheMethodBehindTheFormAloneWhenTheyFail) {
  // The transaction belongs to "Show", which waits behind the form. The button's method fails, as
  // number 1 is taken, and the user goes on after the message.
  const std::string dump =
      Work(ExecuteMethod("Show") + R"(
    wait obj "bTry"
    click obj "bTry"
    key return                          # the message
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "bOK"
    gone obj "bTry"
  )",
           {{"show.txt",
             "Start transaction\nSelect all records([Firms])\nModify record([Firms])\n"
             "Validate transaction\n"},
            {"firm.form", kEntry + std::string(R"(
method bTry <<
Query([People];[People]ID;=;2)
[People]ID:=1
Save record([People])
>>
)")}});
  // The name is stored within the transaction and kept by the Validate transaction at the end of
  // "Show". Had the error ended either of them, Rio would still be there.
  EXPECT_TRUE(Has(dump, "(1, \"Bergen\""));
}

// Though a method has left them in its transaction.
TEST_F(RecordButtonsTest, OfAFormKeepTheRecordsThatTheUserHasLeft) {
  const char cancelAndSave[] = "click obj \"bCancel\"\nwait obj \"bDontSave\"\nkey return",
             deleteThis[] = "click obj \"bDelete\"\nkey return";
  // Bergen is saved in the method's transaction, and the form then shows firm 2. The user either
  // cancels and saves when asked, or deletes the firm shown.
  for (const std::string end : {cancelAndSave, deleteThis}) {
    const std::string dump = Work(kAutomaticTransactions + ExecuteMethod("Show") + R"(
    wait obj "bStart"
    click obj "bStart"
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "bTry"
    )" + end + "\ngone obj \"bStart\"",
                                  {kShowFirms, {"firm.form", kEntry + std::string(R"(
button bStart "Start" at 10,180 70x20
button bDelete "Delete" at 90,180 70x20 action=7
method bStart <<
Start transaction
>>
method bTry <<
Save record([Firms])
Next record([Firms])
>>
)")}});
    EXPECT_TRUE(Has(dump, "(1, \"Bergen\"")) << end;
    // Avila is gone just where firm 2 was deleted. The comparison works on the text, as `end` is a
    // string.
    EXPECT_EQ(end == deleteThis, !Has(dump, "Avila"));
  }
}

// Whatever the button's method looks for then.
TEST_F(RecordButtonsTest, DeleteTheRecordThatTheUserWasAskedAbout) {
  // The user is asked about Avila. The first query finds Rio and Avila, with Rio in front; the
  // second finds nothing, as the numbers end at 3. In both cases the selection of the method must
  // not decide what is deleted.
  for (const std::string found : {"<;3", ">;3"}) {
    const std::string dump = Work(R"(
    click obj "Name" 2 x2
    wait "Entry for Firms"
    click obj "bDelete"
    key return
    gone obj "bDelete"
  )",
                                  {{"firm.form", kEntry + std::string(R"(
button bDelete "Delete" at 90,180 70x20 action=7
method bDelete <<
Query([Firms];[Firms]ID;)") + found + ")\n>>\n"}});
    EXPECT_TRUE(Has(dump, "Rio") && !Has(dump, "Avila")) << found;
  }
}

// Behind a deleted record there is none that the form could store with it.
TEST_F(RecordButtonsTest, DeleteInTheTransactionOfAMethod) {
  // The method deletes Rio in a transaction that another button has started. The script then
  // presses OK, either with the transaction open or after it was cancelled.
  for (const std::string end : {"", "click obj \"bEnd\""}) {
    const std::string dump = Work(kAutomaticTransactions + ExecuteMethod("Show") + R"(
    wait obj "bStart"
    click obj "bStart"
    click obj "bTry"
    )" + end + R"(
    click obj "bOK"
    gone obj "bStart"
  )",
                                  {kShowFirms, {"firm.form", kEntry + std::string(R"(
button bStart "Start" at 10,180 70x20
button bEnd "End" at 90,180 70x20
method bStart <<
Start transaction
>>
method bTry <<
Delete record([Firms])
>>
method bEnd <<
Cancel transaction
>>
)")}});
    // Rio is gone if the transaction was left to the form and back if it was cancelled. OK must
    // not store the deleted firm again in the first case.
    EXPECT_EQ(end.empty(), !Has(dump, "Rio")) << end;
    EXPECT_TRUE(Has(dump, "Avila"));
  }
}

// The next one has moved up to its place.
TEST_F(RecordButtonsTest, GoOnBehindTheRecordThatAnotherOneHasDeleted) {
  // When Rio is deleted, Avila moves up to the first place. Next record then has to show Avila;
  // counting on from the old place would skip to Oslo.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    wait obj "bNext"
    click obj "bTry"
    click obj "bNext"
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "bOK"
    gone obj "bNext"
  )",
                                {kShowFirms, {"firm.form", kEntry + std::string(R"(
button bNext "Next" at 90,180 70x20
method bTry <<
Delete record([Firms])
>>
method bNext <<
Next record([Firms])
>>
)")}});
  // The number 2 beside the typed name shows that Avila was open. With Oslo it would be 3.
  EXPECT_TRUE(Has(dump, R"((2, "Bergen", 2))"));
  EXPECT_FALSE(Has(dump, "Rio"));
}

// A form that is cancelled doesn't end it, but takes back the row that is being added.
TEST_F(RecordButtonsTest, LeaveNoHalfRowInTheTransactionOfAMethod) {
  // The script begins a row in the subform and cancels the form around it. "Take" goes on behind
  // the form and validates its transaction, which would store whatever the form had left there.
  const std::string dump = Work(std::string(kAutomaticTransactions) + ExecuteMethod("Take") + R"(
    wait obj "bCancel"
    key cmd+shift+/
    png added.png
    click obj "bCancel"
    gone obj "bCancel"
  )",
                                {{"take.txt", R"(
Start transaction
Query([Firms];[Firms]ID;=;1)
Modify record([Firms])
Validate transaction
)"},
                                 {"people.form", R"(form "List"
markers header 0 detail 20 break 20 footer 20
field Name at 56,2 100x16 border=none
)"},
                                 {"firm.form", std::string(kEntry) + R"(
subform People at 10,200 250x100 table=People
)"}});
  // Cid shows that the people are in the dump, which gives the next line its meaning: a row
  // without number and name would read (0, "".
  EXPECT_TRUE(Has(dump, "\"Cid\""));
  EXPECT_FALSE(Has(dump, "(0, \"\""));
}

// The form has begun it, for the person.
TEST_F(RecordButtonsTest, CancelTheTransactionThatTheFormHasBegun) {
  // The change to Anna makes the form begin a transaction. bStart comes later, so bEnd ends what
  // has been going on since then, and that includes the person.
  const std::string dump = Work(std::string(kAutomaticTransactions) + R"(
    click obj "Name" 1 x2
    wait "Entry for Firms"
    click "Entry" 90 210 x2
    wait "Entry for People"
    click obj "Name"
    key cmd+a
    type "Anna"
    click obj "bOK"
    wait "Entry for Firms"
    click obj "bStart"
    click obj "Name"
    key cmd+a
    type "Bergen"
    click obj "bTry"
    click obj "bEnd"
    key escape
    wait "Firms: 3 of 3"
  )",
                                {{"firm.form", std::string(kEntry) + R"(
subform People at 10,200 250x100 table=People
button bStart "Start" at 10,310 70x20
button bEnd "End" at 90,310 70x20
method bStart <<
Start transaction
>>
method bTry <<
Save record([Firms])
Next record([Firms])
>>
method bEnd <<
Cancel transaction
>>
)"}});
  // Bergen was saved after bStart and Anna before it, and both are taken back together.
  for (const char* record : {"(1, \"Rio\"", "(1, \"Ann\""}) EXPECT_TRUE(Has(dump, record));
}

// The form stores it under the number that it has got.
TEST_F(RecordButtonsTest, EndTheTransactionInWhichTheRecordAsideWasSaved) {
  // The first press stores the new firm within the transaction of "Show", under number 4. The name
  // is changed once more, and bEnd looks at firm 2 before it validates, so the form's record is
  // aside while its transaction ends.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    wait obj "bEnd"
    click obj "Name"
    type "Bergen"
    click obj "bTry"
    click obj "Name"
    key cmd+a
    type "Quito"
    click obj "bEnd"
    click obj "bOK"
    gone obj "bEnd"
  )",
                                {{"show.txt", "Start transaction\nAdd record([Firms])\n"},
                                 {"firm.form", kEntry + std::string(R"(
button bEnd "End" at 250,150 70x20
method bTry <<
Save record([Firms])
>>
method bEnd <<
Query([Firms];[Firms]ID;=;2)
Validate transaction
>>
)")}});
  // Quito has replaced Bergen under the same number. Avila is still there, so OK hasn't stored the
  // form's values in the firm that was found last.
  EXPECT_TRUE(Has(dump, "(4, \"Quito\"") && Has(dump, "Avila"));
}

// A refused save sets OK to 0 without stopping the method. The alert makes this visible, and a
// script has to click it away before it can go on.
constexpr char kAddHours[] = R"(
method bTry <<
[People]Hours:=[People]Hours+10
Save record([People])
If (OK=0)
Alert("Not saved")
End if
>>
)";

// As long as the form in the window "Taken" is open, it holds Bob's record and others can't store
// him.
constexpr char kTakeBob[] =  // in a process of its own
    "Open window(600;120;900;420;8;\"Taken\")\n"
    "Query([People];[People]ID;=;2)\n"
    "Modify record([People])\n";

// Somebody has the record open meanwhile, and stores it between two clicks.
TEST_F(RecordButtonsTest, OfAListWorkOnWhatOthersHaveLeft) {
  const Files list{
      {"people.form", kRows +
                          std::string("button bTry \"Try\" at 10,22 70x20\n"
                                      "button bOther \"Other\" at 90,22 70x20\n") +
                          kAddHours + "method bOther <<\n$p:=New process(\"Take\";0)\n>>\n"},
      {"take.txt", kTakeBob}};
  // The hours are tried first while the other window has Bob, and the alert is closed with bOK.
  // After the other window has stored "Rob", the same button is pressed again without a new click
  // on the row.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    click obj "Name" 2
    click obj "bOther"
    wait "Taken"
    click obj "Name"
    key cmd+a
    type "Rob"
    click "Firms" 300 370
    click obj "bTry"
    png not_saved.png
    click obj "bOK"
    click "Taken" 250 250
    click obj "bOK"
    gone "Taken"
    click obj "bTry"
    png saved.png
    key escape
  )",
                                list);
  // The name comes from the other window and the hours from the second try: 8+10 is 18. 28 would
  // mean that the refused addition was kept, and "Bob" that the old copy was stored.
  EXPECT_TRUE(Has(dump, R"((2, "Rob", 1, 18))"));
}

// A row stays highlighted when the one above it is deleted, and its record is the current one.
TEST_F(RecordButtonsTest, OfAListFindTheRecordThatIsHighlighted) {
  const Files list{{"people.form", kRows +
                                       std::string("button bTry \"Try\" at 10,22 70x20\n"
                                                   "button bDelete \"Delete\" at 90,22 70x20\n") +
                                       kAddHours +
                                       "method bDelete <<\nDelete record([People])\n>>\n"}};
  // Ann's row is highlighted and deleted by a method. The highlight stays on the first row, which
  // is Bob's now, and bTry is pressed without another click.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    click obj "Name" 1
    click obj "bDelete"
    click obj "bTry"
    png after_deletion.png
    key escape
  )",
                                list);
  EXPECT_TRUE(Has(dump, R"((2, "Bob", 1, 18))"));
  EXPECT_FALSE(Has(dump, "Ann"));
}

// What the first one has changed is stored by the second, and others may have the record until
// then.
TEST_F(RecordButtonsTest, OfAListHoldNoRecordBetweenTwoClicks) {
  // The method of bTry changes the hours and saves nothing. The list has to keep the change for
  // bSave, but must not keep the record from others meanwhile, as bOther opens it in a process of
  // its own.
  const Files list{{"people.form", kRows + std::string(R"(
button bTry "Try" at 10,22 70x20
button bOther "Other" at 90,22 70x20
button bSave "Save" at 170,22 70x20
method bTry <<
[People]Hours:=[People]Hours+10
>>
method bOther <<
$p:=New process("Take";0)
>>
method bSave <<
Save record([People])
>>
)")},
                   {"take.txt", kTakeBob}};
  // The other window is left with escape, so it stores nothing. It has to open for typing all the
  // same, though the list has an unsaved change to the same person.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    click obj "Name" 2
    click obj "bTry"
    click obj "bOther"
    wait "Taken"
    click obj "Name"
    png taken.png
    key escape
    gone "Taken"
    click obj "bSave"
    png saved.png
    key escape
  )",
                                list);
  // The addition from the first click is stored by the third button: 8+10 is 18.
  EXPECT_TRUE(Has(dump, R"((2, "Bob", 1, 18))"));
}

// The list shows Cid alone then.
TEST_F(RecordButtonsTest, OfAListLeaveThePoppedRecordThatItDoesntShow) {
  // The method pushes Bob, finds Cid and pops Bob again. Bob is then the record in hand, but the
  // list shows what the query has found.
  const Files list{{"people.form", kRows + std::string(R"(
button bTry "Try" at 10,22 70x20
button bOther "Other" at 90,22 70x20
method bOther <<
Push record([People])
Query([People];[People]ID;=;3)
Pop record([People])
>>
)") + kAddHours}};
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    click obj "Name" 2
    click obj "bOther"
    png found.png
    click obj "bTry"
    png tried.png
    key escape
  )",
                                list);
  // Bob keeps his 8 hours, and Cid gets 9+10, as his is the row that the user sees.
  EXPECT_TRUE(Has(dump, R"((2, "Bob", 1, 8))"));
  EXPECT_TRUE(Has(dump, R"((3, "Cid", 3, 19))"));
}

// What was to become another record and isn't stored isn't that of the row.
TEST_F(RecordButtonsTest, OfAListLeaveTheRowItsRecord) {
  // The name can be typed in the row here, unlike in kRows, as the test has to store something
  // through the row after the button.
  const std::string rows = R"(form "List"
markers header 0 detail 20 break 20 footer 50
field Name at 56,2 100x16
button bTry "Try" at 10,22 70x20
button bOK "OK" at 90,22 70x20 action=accept
)";
  // Both commands leave a record in hand that has no row yet. A copy has Bob's name and an empty
  // one has none, and neither is saved by the method.
  for (const char* method : {"Duplicate record([People])", "Create record([People])"}) {
    const std::string dump = Work(ExecuteMethod("Show") + R"(
      click obj "Name" 2
      idle 60
      click obj "bTry"
      click obj "Name" 2
      idle 60
      click obj "Name" 2
      idle 60
      key cmd+a
      type "Kept"
      png row.png
      click obj "bOK"
      gone obj "bTry"
    )",
                                  {{"show.txt",
                                    "Select all records([People])\n"
                                    "Modify selection([People];1;True;*)\n"},
                                   {"people.form", rows + "method bTry <<\n" + method + "\n>>\n"}});
    // The typed name has gone to number 2, with Bob's firm and hours. "Bob" must not occur any
    // more, as a stored copy would still have that name.
    EXPECT_TRUE(Has(dump, R"((2, "Kept", 1, 8))")) << method;
    EXPECT_FALSE(Has(dump, "Bob")) << method;
  }
}

// The hours belong to the firm and not to the person. The field shows them through the relation,
// so typing in it changes the firm that is entered above it.
constexpr char kPersonOfFirm[] = R"(form "Entry"
field Name at 10,10 200x22
field Firm at 10,40 60x22
field [Firms]Hours at 10,70 60x22
button bCancel "Cancel" at 10,150 70x20 action=cancel key=esc
default bOK "OK" at 90,150 70x20 action=accept
)";

// The form works with the firm that is typed there, and the list and its method go on with theirs.
TEST_F(RecordButtonsTest, OfAListOpenFormsThatShowOthersOfItsRecords) {
  // The list has Avila highlighted, and its method adds a person. In that form the user enters
  // firm 3 and changes its hours to 30. The method's next lines mean Avila again, though the form
  // had Oslo in hand.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    click obj "Name" 2
    click obj "bTry"
    wait obj "Firm"
    click obj "Name"
    type "Zoe"
    key tab
    type "3"
    key tab
    png related.png
    key cmd+a
    type "30"
    click obj "bOK"
    gone obj "Firm"
    click obj "Name" 3
    png list.png
    click obj "bSeen"
    key escape
    wait "Firms: 3 of 3"
  )",
                                {{"show.txt",
                                  "Select all records([Firms])\n"
                                  "Modify selection([Firms];1;False;*)\n"},
                                 {"person.form", kPersonOfFirm},
                                 {"firms.form", std::string(kRows) + R"(
button bTry "Try" at 10,22 70x20
button bSeen "Seen" at 90,22 70x20
method bTry <<
Add record([People])
[Firms]Hours:=[Firms]Hours+100
Save record([Firms])
>>
method bSeen <<
[Firms]Name:="Seen"
Save record([Firms])
>>
)"}});
  // Avila gets 2+100. Oslo has the 30 hours from the form, and bSeen renames it later without
  // bringing back the old hours. With the wrong firm in hand, Oslo would have 130.
  for (const char* record :
       {R"((1, "Rio", 1))", R"((2, "Avila", 102))", R"((3, "Seen", 30))", R"("Zoe", 3)"})
    EXPECT_TRUE(Has(dump, record));
}

// Though another one was typed in the form, which may also end the transaction.
TEST_F(RecordButtonsTest, OfAListGoOnWithTheRecordThatTheyHaveMade) {
  // The method makes firm 9, saves it and then adds a person, for whom the user enters firm 3. In
  // the second round this happens in a transaction, which a button of the person's form validates
  // before the method goes on.
  for (const std::string start : {"", "Start transaction\n"}) {
    const std::string dump =
        Work(ExecuteMethod("Show") + R"(
    click obj "bTry"
    wait obj "Firm"
    click obj "Name"
    type "Zoe"
    key tab
    type "3"
    key tab
    )" + (start.empty() ? "" : "click obj \"bEnd\"") +
                 R"(
    click obj "bOK"
    gone obj "Firm"
    key escape
    wait "Firms: )" +
                 (start.empty() ? "1" : "0") + " of 4\"\n",
             {{"show.txt",
               "Select all records([Firms])\n"
               "Modify selection([Firms];1;False;*)\n"},
              {"person.form", kPersonOfFirm + std::string("button bEnd \"End\" at 170,150 70x20\n"
                                                          "method bEnd <<\n"
                                                          "Validate transaction\n>>\n")},
              {"firms.form", kRows +
                                 std::string("button bTry \"Try\" at 10,22 70x20\n"
                                             "method bTry <<\n") +
                                 start + R"(Create record([Firms])
[Firms]ID:=9
Save record([Firms])
Add record([People])
[Firms]Hours:=100
Save record([Firms])
>>
)"}});
    // The 100 hours belong to firm 9, which the method had made, and Oslo keeps its 3.
    for (const char* record : {R"((9, "", 100))", R"((3, "Oslo", 3))", R"("Zoe", 3)"})
      EXPECT_TRUE(Has(dump, record)) << start;
  }
}

// The firm of the row before would be changed.
TEST_F(RecordButtonsTest, OfAListChangeNoFirmWhereNoRowIsHighlighted) {
  // Cid is highlighted for the first press. Then either a click below the rows takes the highlight
  // away, or the row itself is deleted, and the button is pressed a second time.
  for (const char* leave : {"click \"@\" 250 300", "click obj \"bDelete\"\nkey return"}) {
    const std::string dump = Work(
        ExecuteMethod("Show") + "click obj \"Name\" 3\nidle 60\nclick obj \"bTry\"\nidle 10\n" +
            leave + "\nidle 30\npng left.png\nclick obj \"bTry\"\nkey escape\n",
        {{"people.form", std::string(kRows) + R"(
button bTry "Try" at 10,22 70x20
button bDelete "Delete" at 90,22 70x20 action=13
method bTry <<
[Firms]Hours:=[Firms]Hours+100
Save record([Firms])
>>
)"}});
    // 3+100 is 103. With 203 the second press would still have found the firm of a row that is no
    // longer highlighted.
    EXPECT_TRUE(Has(dump, R"((3, "Oslo", 103))")) << leave << dump;
  }
}

// Behind the user's list of firms, which stays as it is.
TEST_F(RecordButtonsTest, OfAListFollowRelationsToItsRecords) {
  // The list of people stands in front of the user's list of firms. Its methods follow relations
  // to firms and back, and the script then opens the third firm, which has to be where it was.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    click obj "Name" 1
    click obj "bDelete"
    png deleted.png
    click obj "Name" 1
    click obj "bTry"
    key escape
    wait "Firms: 3 of 3"
    click obj "Name" 3 x2
    wait "Entry for Firms"
    click obj "bCancel"
  )",
                                {{"show.txt",
                                  "vSeen:=\"\"\n"
                                  "Select all records([People])\n"
                                  "Modify selection([People];1;False;*)\n"},
                                 {"people.form", std::string(kRows) + R"(
button bTry "Try" at 10,22 70x20
button bDelete "Delete" at 90,22 70x20
method <<
If (Form event=8)
vSeen:=vSeen+[Firms]Name
End if
>>
method bTry <<
Relate one([People])
[Firms]Name:=vSeen
Save record([Firms])
>>
method bDelete <<
Relate one([People])
Relate many([Firms])
Delete selection([People])
>>
)"}});
  // Ann leads to Rio, and Rio to Ann and Bob. Delete selection removes both, while Cid belongs to
  // another firm.
  EXPECT_FALSE(Has(dump, "Ann") || Has(dump, "Bob")) << dump;
  EXPECT_TRUE(Has(dump, R"("Cid", 3, 9))"));
  // The form's method adds the firm's name for each row drawn: Rio for Ann, Rio for Bob, Oslo for
  // Cid. The quotation mark at the end is left out on purpose, as further drawing may add more
  // names.
  EXPECT_TRUE(Has(dump, R"((3, "RioRioOslo)"));
}

// The firm whose form is open belongs to its own people alone.
TEST_F(RecordButtonsTest, OfAnEntryFollowRelationsPastItsRecord) {
  // The method goes through all people and changes the firm of each, while firm 1 is open with an
  // unsaved name. For Ann and Bob that is the form's own record, and for Cid another one.
  const std::string dump = Work(std::string(kRenameFirst) + R"(
    click obj "bTry"
    idle 20
    png tried.png
    click obj "bOK"
    wait "Firms: 3 of 3"
  )",
                                {{"firm.form", std::string(kEntry) + R"(
method bTry <<
Select all records([People])
While (Not(End of selection([People])))
Relate one([People])
[Firms]Hours:=[Firms]Hours+100
Save record([Firms])
Next record([People])
End while
>>
)"}});
  // 1+100+100 is 201 for the open firm, which also keeps the typed name. Oslo gets 3+100, and the
  // form doesn't take it for its own.
  for (const char* firm : {R"((1, "Bergen", 201))", R"((3, "Oslo", 103))"})
    EXPECT_TRUE(Has(dump, firm)) << dump;
}

// What they have set there last and not saved was maybe meant for the form's own. The user hears
// it, and the method that waits for the form goes on.
TEST_F(RecordButtonsTest, OfAnEntryLoseNothingSilentlyBehindRelations) {
  // The button's method goes from Cid to Oslo, sets 99 hours there and saves nothing. The form
  // stores its own firm, and return closes the message about the other change.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    wait obj "bOK"
    click obj "Name"
    key cmd+a
    type "Told"
    click obj "bOK"
    idle 20
    png told.png
    key return
    idle 20
  )",
                                {{"show.txt",
                                  "Query([Firms];[Firms]ID;=;1)\n"
                                  "Modify record([Firms])\n"
                                  "[Firms]Hours:=[Firms]Hours+OK\n"
                                  "Save record([Firms])\n"},
                                 {"firm.form", std::string(kEntry) + R"(
method bOK <<
Query([People];[People]ID;=;3)
Relate one([People])
[Firms]Hours:=99
>>
)"}});
  // "Show" has gone on behind the form and added OK to the hours: 1+1 is 2. This also tells that
  // the form counts as accepted. The 99 hours have reached neither firm.
  for (const char* firm : {R"((1, "Told", 2))", R"((3, "Oslo", 3))"})
    EXPECT_TRUE(Has(dump, firm)) << dump;
}

// A list that a button shows goes by the firm of each row, and so do methods of a form there.
// Fields of the firm around take nothing.
TEST_F(RecordButtonsTest, OfAnEntryShowOthersWithTheirOwn) {
  // The firm's form has "Bergen" typed but not stored when its button opens a list of all people.
  // From there Cid's form is opened, with a firm that is not the one around it.
  const std::string dump = Work(std::string(kRenameFirst) + R"(
    click obj "bTry"
    wait obj "Name" 3
    png list.png
    click obj "Name" 3 x2
    wait obj "bDone"
    png person.png
    click obj "Name"
    key tab
    key cmd+a
    type "1"
    click obj "bDone"
    wait obj "Name" 3
    key escape
    wait "Entry for Firms"
    click obj "bOK"
    wait "Firms: 3 of 3"
  )",
                                {{"firm.form", std::string(kEntry) + R"(
method bTry <<
vSeen:=""
Select all records([People])
Modify selection([People];1;False;*)
[Firms]Name:=[Firms]Name+vSeen
>>
)"},
                                 {"people.form", std::string(kRows) + R"(
field [Firms]Name at 230,2 100x16 readonly name=Firm
on +8
method <<
If ((Form event=8) & (Length(vSeen)<10))
vSeen:=vSeen+[Firms]Name
End if
>>
)"},
                                 {"person.form", R"(form "Entry"
field Name at 10,10 200x22
field [Firms]Name at 10,40 200x22 name=There
field Hours at 10,70 60x22
default bDone "Done" at 90,150 70x20 action=accept
method <<
If (Form event=3)
[People]Name:="at "+[Firms]Name
End if
>>
)"}});
  // The rows show the stored names, so Rio stands twice and not Bergen. The method stops at 10
  // letters, which RioRioOslo has, so later drawing adds nothing. In Cid's form tab passes over
  // the firm's name, and the 1 lands in his hours.
  for (const char* record : {R"((1, "BergenRioRioOslo", 1))", R"((3, "at Oslo", 3, 1))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

// The person's form shows the firm as it stands around it, until he is given to another one. Then
// its methods work with that, and what they change there is stored with him.
TEST_F(RecordButtonsTest, OfAnEntryLeaveItsFirmToItsOwnPeople) {
  // Ann's form first shows the open firm, where "er" makes Bergener. Then she is given to firm 3,
  // and tab goes past the name of Oslo to her own, which becomes "Moved". The first press of bTry
  // adds an hour to Oslo, 3+1; the second finds 4 there and looks up firm 2 instead.
  const std::string dump = Work(std::string(kRenameFirst) + R"(
    click "Entry" 90 210 x2
    wait "Entry for People"
    click obj "There"
    type "er"
    click obj "Firm"
    key cmd+a
    type "3"
    key tab
    key cmd+a
    type "Moved"
    png moved.png
    click obj "bTry"
    click obj "bTry"
    click obj "bOK"
    wait "Entry for Firms"
    click obj "bOK"
    wait "Firms:"
  )",
                                {{"person.form", R"(form "Entry"
field Firm at 10,10 60x22
field [Firms]Name at 10,40 200x22 name=There
field Name at 10,70 200x22
default bOK "OK" at 90,150 70x20 action=accept
button bTry "Try" at 170,150 70x20
method bTry <<
If ([Firms]Hours=4)
Query([Firms];[Firms]ID;=;2)
Else
[Firms]Hours:=[Firms]Hours+1
End if
>>
method <<
If (Form event=3)
[People]Name:=[People]Name+" to "+[Firms]Name
[Firms]Hours:=[Firms]Hours+100
End if
>>
)"},
                                 {"firm.form", std::string(kEntry) + R"(
subform People at 10,200 250x100 table=People
)"}});
  // When the person is accepted, the form's method still works with Oslo and not with the firm
  // looked up last: the name gets " to Oslo", and 4+100 is 104. The open firm keeps its one hour.
  for (const char* record :
       {R"((1, "Bergener", 1))", R"((1, "Moved to Oslo", 3, 7))", R"((3, "Oslo", 104))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

// Somebody else has the firm that the person's method changes, so the form stays open. The error
// method hears why, and may work with other people.
TEST_F(RecordButtonsTest, OfAnEntryTellTheErrorMethodWhatIsRefused) {
  // "Other" starts itself again with a parameter, and that second process keeps Oslo in hand.
  // "Show" then opens Rio, and its button opens Cid, who belongs to Oslo. Accepting Cid would
  // change Oslo's hours, which is refused.
  const std::string dump =
      Work(ExecuteMethod("Other") + "wait \"Firms: 3 of 3\"\n" + ExecuteMethod("Show") + R"(
    wait obj "bTry"
    click obj "bTry"
    idle 20
    click obj "Name"
    type "X"
    click obj "bOK"
    idle 20
    png refused.png
    click obj "bCancel"
    idle 20
    click obj "bOK"
    idle 20
  )",
           {{"other.txt",
             "If (Parameter count=0)\n$holder:=New process(\"Other\";0;\"Holder\";1)\n"
             "Else\nQuery([Firms];[Firms]ID;=;3)\n"
             "Delay process(Current process;99999)\nEnd if\n"},
            {"show.txt",
             "Set error method(\"Take\")\nQuery([Firms];[Firms]ID;=;1)\n"
             "Modify record([Firms])\n[Firms]Hours:=77\nSave record([Firms])\n"},
            {"take.txt",
             "$error:=Error\nCreate record([People])\n[People]ID:=78\n"
             "[People]Name:=\"error \"+Number to text($error)\n"
             "Save record([People])\n"},
            {"firm.form", std::string(kEntry) + R"(
method bTry <<
Query([People];[People]ID;=;3)
Modify record([People])
>>
)"},
            {"person.form", std::string(kEntry) + R"(
method <<
If (Form event=3)
[Firms]Hours:=[Firms]Hours+1
End if
>>
)"}});
  // The error method has added person 78, with the number of the error as the name. Cid has
  // neither the typed X nor other hours, and Oslo is unchanged. Rio's 77 hours show that "Show"
  // went on after the forms were closed.
  for (const char* record : {R"((1, "Rio", 77))", R"((3, "Oslo", 3))", R"((3, "Cid", 3, 9))",
                             R"((78, "error -9986", 0, 0))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

// A firm names its contact, who works for another one; the form's own record stays in both.
TEST_F(RecordButtonsTest, OfAnEntryKeepItsRecordWhereRelationsGoInACircle) {
  // The description is copied, as the other tests need firms without a contact.
  std::string database = kDatabase;
  const std::string hours = "\n  field 3 \"Hours\" longint\n";
  // The new field goes right behind the hours of firms. In people the hours are field 4, so the
  // text is found once, and the length is added to get behind it.
  database.insert(database.find(hours) + hours.size(),
                  "  field 4 \"Contact\" longint -> 2.1 auto-one\n");
  // Both forms get the same method for their own table: it follows the relation from the record in
  // the form and then adds 100 hours to that record.
  const auto form = [](const std::string& table) {
    return kEntry + ("method bTry <<\nRelate one([" + table + "])\n[" + table + "]Hours:=[" +
                     table + "]Hours+100\n>>\n");
  };
  // Rio's contact is Cid, and Cid works for Oslo, so the relations lead from one firm to another
  // one. In the second half Ann leads to Rio, whose contact is Cid, another person.
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    wait obj "bTry"
    click obj "bTry"
    click obj "bOK"
    wait "Firms: 3 of 3"
  )" + ExecuteMethod("Show") + R"(
    click obj "Name" 1 x2
    wait obj "bOK"
    click obj "bTry"
    click obj "bOK"
    wait obj "Name" 3
    key escape
  )",
                                {{"firm.form", form("Firms")},
                                 {"person.form", form("People")},
                                 {"firms.csv",
                                  "ID,Name,Hours,Contact\n1,Rio,1,3\n2,Avila,2,0\n3,Oslo,3,2\n"}},
                                database.c_str());
  // Rio has 1+100 and Ann 7+100. Oslo and Cid, who were reached on the way, keep their 3 and 9
  // hours.
  for (const char* record : {R"((1, "Rio", 101, 3))", R"((3, "Oslo", 3, 2))",
                             R"((1, "Ann", 1, 107))", R"((3, "Cid", 3, 9))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

// Whose own method runs once more when it closes. The next line of the method behind it works on
// what the user has seen.
TEST_F(RecordButtonsTest, OfAListThatClosesLeaveItsSelection) {
  // When the list closes, event 24 runs its method, which narrows the people to those of firm 3.
  // "Show" counts them in its next line and stores the count as Rio's hours.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    wait obj "Name"
    key escape
    wait "Firms:"
  )",
                                {{"show.txt",
                                  "Select all records([People])\n"
                                  "Modify selection([People];1;False;*)\n"
                                  "Query([Firms];[Firms]ID;=;1)\n"
                                  "[Firms]Hours:=Records in selection([People])\n"
                                  "Save record([Firms])\n"},
                                 {"people.form", std::string(kRows) + R"(
on +24
method <<
If (Form event=24)
Query([Firms];[Firms]ID;=;3)
Relate many([Firms])
End if
>>
)"}});
  // Three people were listed. With 1 the count would be that of the closing method, which finds
  // Cid alone.
  EXPECT_TRUE(Has(dump, R"((1, "Rio", 3))"));
}

// Also in front of a record of the user, to which the method of the list belongs.
TEST_F(RecordButtonsTest, OfAListSelectOnPurpose) {
  // The filter is pressed by the user, so its selection is meant to last, unlike one that a form's
  // method makes while the list closes. It also follows the relation to Rio, which is open behind
  // the list.
  const std::string dump = Work(R"(
    click obj "Name" 1 x2
    wait "Entry for Firms"
    click obj "bTry"
    wait obj "bFilter"
    click obj "Name" 1
    click obj "bFilter"
    click obj "bDone"
    gone obj "bDone"
    wait obj "bTry"
    click obj "bOK"
  )",
                                {{"firm.form", std::string(kEntry) + R"(
method bTry <<
Select all records([People])
Modify selection([People];1;False;*)
[Firms]Hours:=10+Records in selection([People])
>>
)"},
                                 {"people.form", std::string(kRows) + R"(
button bFilter "Filter" at 10,22 70x20
default bDone "Done" at 90,22 70x20 action=accept
method bFilter <<
Relate one([People]Firm)
Query([People];[People]ID;=;2)
>>
)"}});
  // The filter leaves Bob alone, so 10+1 is 11. Without it the three people would make 13.
  EXPECT_TRUE(Has(dump, R"((1, "Rio", 11))"));
}

// The list's method hears of each record that opens, and may follow its relations.
TEST_F(RecordButtonsTest, OfANewRecordLeaveItInTheList) {
  // Event 25 comes for the new firm, too, and the method follows the relation to its people, of
  // whom there are none. The script waits for 4 of 4, so the firm has to be counted in the list as
  // well as stored.
  const std::string dump = Work(R"(
    key cmd+n
    wait "Entry for Firms"
    click obj "Name"
    type "Bergen"
    click obj "bOK"
    click obj "bCancel"
    wait "Firms: 4 of 4"
  )",
                                {{"firms.form", std::string(kRows) + R"(
on +25
method <<
If (Form event=25)
Relate many([Firms])
End if
>>
)"}});
  EXPECT_TRUE(Has(dump, "(4, \"Bergen\""));
}

// A firm that nobody knew is entered from the person's form, and gets another number there.
TEST_F(RecordButtonsTest, OfALinkedRecordDecideWhichOneItIs) {
  // The number typed for the firm is 99, which nobody has, so its form opens after the question.
  // The user enters 9 there instead. In the second way the button saves firm 9 and begins firm 12,
  // which is the one accepted in the end.
  const std::string number = "click obj \"ID\"\nkey cmd+a\ntype \"9\"\n";
  for (const std::string& way : {number, number + "click obj \"bTry\"\n"}) {
    const std::string dump = Work(ExecuteMethod("Show") + R"(
    wait obj "Firm"
    click obj "Name"
    type "Zoe"
    click obj "Firm"
    type "99"
    key tab
    wait obj "yes"
    key return
    wait obj "bTry"
    )" + way + R"(
    click obj "Name"
    type "Nine"
    click obj "bOK"
    wait obj "Firm"
    png linked.png
    click obj "bOK"
    gone obj "Firm"
  )",
                                  {{"show.txt", "Add record([People])\n"},
                                   {"person.form", kPersonOfFirm},
                                   {"firm.form", R"(form "Entry"
field Name at 10,10 200x22
field ID at 10,40 60x22 default="#N"
default bOK "OK" at 90,150 70x20 action=accept
button bTry "Try" at 170,150 70x20
method bTry <<
Save record([Firms])
Create record([Firms])
[Firms]ID:=12
>>
)"}});
    // The person gets the number of the firm with which the form was closed, 9 or 12, and not the
    // 99 that was typed to get there.
    const char* linked = way == number ? "\"Zoe\", 9" : "\"Zoe\", 12";
    EXPECT_TRUE(Has(dump, linked)) << way;
  }
}

// Relations form a chain here: a person leads to a firm and the firm to a country, while towns
// stand beside it. A country can thus be reached from a person's form through the firm. The field
// Seen takes what a method has found, so the dump can tell.
constexpr char kCountries[] = R"(
database "Trade"
start user
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
  field 3 "Country" longint -> 3.1 auto-one auto-many copy
table 2 "People"
  field 1 "ID" longint unique
  field 2 "Firm" longint -> 1.1 auto-one
  field 3 "Town" longint -> 4.1 auto-one
  field 4 "Seen" alpha 20
table 3 "Countries"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
table 4 "Towns"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
form 1 "List" output from firms.form
form 1 "Entry" input from firm.form
form 2 "Entry" input from person.form
form 3 "Entry" input from country.form
method "Show" from show.txt
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from firms.csv
data 2 from people.csv
data 3 from countries.csv
data 4 from towns.csv
)";
// Files that aren't listed here, such as person.form, come from Work unless a test adds them.
// Oslo's country 3 isn't among the countries; PersonInFrontOfFirm adds it.
const std::vector<std::pair<std::string, std::string>> kCountryFiles{
    {"show.txt", "Query([People];[People]ID;=;1)\nModify record([People])\n"},
    {"firms.form",
     "form \"List\"\nmarkers header 0 detail 20 break 20 footer 50\n"
     "field ID at 6,2 40x16 readonly border=none\n"},
    {"country.form", R"(form "Entry"
field Name at 10,10 200x22 name=Land
field ID at 10,40 60x22
default bOK "OK" at 90,150 70x20 action=accept
)"},
    {"firms.csv", "ID,Name,Country\n1,Rio,1\n2,Avila,2\n3,Oslo,3\n"},
    {"people.csv", "ID,Firm\n1,1\n"},
    {"countries.csv", "ID,Name\n1,Brazil\n2,Spain\n"},
    {"towns.csv", "ID,Name\n1,Porto\n"}};

// A firm's form, and in front of it that of somebody who belongs to another one.
std::vector<std::pair<std::string, std::string>> PersonInFrontOfFirm(const std::string& form) {
  // The list is copied and the new files go behind the old ones. Work writes them in this order,
  // so the second people.csv and countries.csv count.
  std::vector<std::pair<std::string, std::string>> files = kCountryFiles;
  // Person 1 belongs to Oslo and person 2 to Avila. The tests open Rio and from there person 1, so
  // the two forms have different firms and countries.
  files.emplace_back("people.csv", "ID,Firm\n1,3\n2,2\n");
  files.emplace_back("countries.csv", "ID,Name\n1,Brazil\n2,Spain\n3,Norway\n");
  files.emplace_back("person.form", form);
  // After the person's form is closed, the method goes on and adds the country's name to the
  // firm's. The result shows which firm and country are in hand then.
  files.emplace_back("firm.form", std::string(kEntry) + R"(
field [Countries]Name at 10,70 200x22 name=Land
method bTry <<
Query([People];[People]ID;=;1)
Modify record([People];*)
[Firms]Name:=[Firms]Name+[Countries]Name
>>
)");
  return files;
}

// A person's form in front of another firm's finds his own firm. What its methods have looked up
// behind firms is theirs until they follow the relations themselves.
TEST_F(RecordButtonsTest, OfAnEntryGoOnWithWhatTheyHaveLookedUpInFrontOfAFirm) {
  // Event 1 selects all countries, with Brazil in front. Next record goes to Spain, so the button
  // writes "OsloSpain": the person's own firm beside a country that the method has chosen. At
  // event 3 the method follows the relations again, which brings Norway.
  const Files files = PersonInFrontOfFirm(R"(form "Entry"
field Seen at 10,10 200x22
default bDone "Done" at 90,150 70x20 action=accept
button bNext "Next" at 170,150 70x20
method bNext <<
Next record([Countries])
[People]Seen:=[Firms]Name+[Countries]Name
>>
method <<
If (Form event=1)
Select all records([Countries])
End if
If (Form event=3)
Relate one([People])
[People]Seen:=[People]Seen+[Countries]Name
End if
>>
)");
  const std::string dump = Work(R"(
    click obj "ID" 1 x2
    wait "Entry for Firms"
    click obj "bTry"
    wait obj "bNext"
    click obj "bNext"
    click obj "bDone"
    wait "Entry for Firms"
    click obj "bOK"
    wait "Firms: 3 of 3"
  )",
                                files, kCountries);
  // Spain has stayed until the method asked for the relations itself. Behind the person's form Rio
  // has Brazil again, not one of the countries looked up in front of it.
  for (const char* record : {R"("OsloSpainNorway")", R"((1, "RioBrazil", 1))"})
    EXPECT_TRUE(Has(dump, record)) << record << dump;
}

// A form may open or close behind it.
std::string Click(const std::string& button) { return "click obj \"" + button + "\"\nidle 20\n"; }

std::string GiveTo(const std::string& firm) {
  // Tab leaves the field, so the relation to the new firm is followed before the next step of the
  // script.
  return "click obj \"Firm\"\nkey cmd+a\ntype \"" + firm + "\"\nkey tab\n";
}

// Nor does the open firm bring its country back between them, unless the person is given to it.
// What they change behind his own firm is stored with him.
TEST_F(RecordButtonsTest, OfAnEntryKeepWhatLiesBehindItsFirmInFrontOfAnother) {
  // Event 1 looks up Spain between two calls of Relate one. The second call brings Oslo's country
  // back, so the cases below begin with Oslo and Norway.
  const Files files = PersonInFrontOfFirm(R"(form "Entry"
field Firm at 10,10 60x22
button bCancel "Cancel" at 10,150 70x20 action=cancel
default bDone "Done" at 90,150 70x20 action=accept
button bNext "Next" at 170,150 70x20
button bOther "Other" at 250,150 70x20
method bNext <<
[People]Seen:=[Firms]Name+[Countries]Name
[Firms]Name:=[Firms]Name+"1"
[Countries]Name:=[Countries]Name+"2"
>>
method bOther <<
Query([Countries];[Countries]ID;=;2)
>>
button bThird "Third" at 330,150 70x20
method bThird <<
Push record([People])
Query([People];[People]ID;=;2)
Modify record([People];*)
Pop record([People])
[People]Seen:=[Firms]Name+[Countries]Name
>>
method <<
If (Form event=1)
Relate one([People])
Query([Countries];[Countries]ID;=;2)
Relate one([People])
End if
>>
)");
  const std::string next = Click("bNext"), other = Click("bOther"), done = Click("bDone");
  const std::string cancel = Click("bCancel"), third = Click("bThird");
  // In the first case the button writes OsloNorway and changes both names, which are stored with
  // the person. In the second Spain was looked up before, so it is changed instead of Norway.
  // Cancelling stores none of it. In the fourth another person's form opens in between and changes
  // Spain, and the pop brings Oslo and Norway back for the first person.
  const struct {
    std::string clicks;
    std::vector<const char*> records;
  } cases[] = {
      {next + done, {R"("OsloNorway")", R"("Oslo1", 3))", R"((3, "Norway2"))"}},
      {other + next + done, {R"("OsloSpain")", R"("Oslo1", 3))", R"((2, "Spain2"))"}},
      {next + cancel, {R"((1, 3, 0, "")", R"("Oslo", 3))", R"((3, "Norway"))"}},
      {third + next + done + done, {R"("OsloNorway")", R"("AvilaSpain")", R"((2, "Spain2"))"}},
      {next + GiveTo("2") + next + done,
       {R"("AvilaSpain")", R"((2, "Spain2"))", R"((3, "Norway2"))"}},
      {next + GiveTo("1") + done, {R"((1, 1, 0, "OsloNorway"))", R"((3, "Norway2"))"}},
  };
  // The last two cases give the person to another firm after Norway was changed. That change is
  // still stored with him, and the firm given last decides what the next press finds: Avila with
  // Spain, or the open firm.
  for (const auto& one : cases) {
    // "ia" is typed behind Brazil in the firm's form and not stored when the person's form opens.
    // The changed country belongs to the open firm and has to wait there.
    const std::string dump = Work(R"(
    click obj "ID" 1 x2
    wait "Entry for Firms"
    click obj "Land"
    type "ia"
    click obj "bTry"
    wait obj "bNext"
    )" + one.clicks + R"(
    gone obj "bNext"
    click obj "bOK"
    wait "Firms: 3 of 3"
  )",
                                  files, kCountries);
    // This holds for all cases, whatever the person's form did: the country is stored with the
    // typed ending, and the firm's method has read it that way.
    EXPECT_TRUE(Has(dump, R"((1, "RioBrazilia", 1))") && Has(dump, R"((1, "Brazilia"))")) << dump;
    for (const char* record : one.records)
      EXPECT_TRUE(Has(dump, record)) << one.clicks << record << dump;
  }
}

// Whoever has had it in hand meanwhile, the open firm is there again behind them, with its country
// and what was changed in both.
TEST_F(RecordButtonsTest, OfAnEntryLeaveTheOpenFirmItsOwnBehindTwoForms) {
  // Here the method of the button adds a mark to both names and writes nothing into the person. A
  // 1 in a firm and a 2 in a country therefore count the presses that have reached them.
  Files files = PersonInFrontOfFirm(R"(form "Entry"
field Firm at 10,10 60x22
button bCancel "Cancel" at 10,150 70x20 action=cancel
default bDone "Done" at 90,150 70x20 action=accept
button bNext "Next" at 170,150 70x20
button bThird "Third" at 250,150 70x20
method bNext <<
[Firms]Name:=[Firms]Name+"1"
[Countries]Name:=[Countries]Name+"2"
>>
method bThird <<
Push record([People])
Query([People];[People]ID;=;2)
Modify record([People];*)
Pop record([People])
>>
method <<
If (Form event=1)
Relate one([People])
End if
>>
)");
  // Person 2 now belongs to firm 1, which is the open one in most cases. His form comes up in
  // front of that of person 1, who belongs to Oslo.
  files.emplace_back("people.csv", "ID,Firm\n1,3\n2,1\n");
  // This form takes the place of the one from PersonInFrontOfFirm. bAdd puts a + behind the firm
  // and a * behind the country, once before the people's forms and once after them.
  files.emplace_back("firm.form", std::string(kEntry) + R"(
button bAdd "Add" at 250,150 70x20
method bAdd <<
[Firms]Name:=[Firms]Name+"+"
[Countries]Name:=[Countries]Name+"*"
>>
method bTry <<
Query([People];[People]ID;=;1)
Modify record([People];*)
>>
)");
  const std::string next = Click("bNext"), third = Click("bThird");
  const std::string done = Click("bDone"), cancel = Click("bCancel");
  // In the second case person 2 makes Rio+ into Rio+1 and person 1 makes Oslo into Oslo1; the last
  // bAdd turns Rio+1 into Rio+1+. If person 2 is cancelled, his marks are gone, but the + from
  // before stays. In the last case Oslo itself is open, so both presses in the form of person 1
  // reach it: Oslo+11+.
  const struct {
    std::string clicks;
    std::vector<const char*> records;
    // Firm 1 is opened unless a case names another one, as the last does.
    std::string openFirm = "1";
  } cases[] = {
      {third + done + done, {R"("Rio++", 1))", R"("Brazil**"))", R"("Oslo", 3))", R"("Norway"))"}},
      {third + next + done + next + done,
       {R"("Rio+1+", 1))", R"("Brazil*2*"))", R"("Oslo1", 3))", R"("Norway2"))"}},
      {third + next + cancel + done, {R"("Brazil**"))", R"("Oslo", 3))", R"("Norway"))"}},
      {next + third + cancel + done,
       {R"("Rio++", 1))", R"("Brazil**"))", R"("Oslo1", 3))", R"("Norway2"))"}},
      {GiveTo("1") + GiveTo("3") + next + done,
       {R"("Rio++", 1))", R"("Brazil**"))", R"("Oslo1", 3))", R"("Norway2"))"}},
      {next + third + done + next + done, {R"("Oslo+11+", 3))", R"("Norway*22*"))"}, "3"},
  };
  for (const auto& one : cases) {
    // bAdd leaves the firm and its country changed but unsaved when the people's forms open. It is
    // pressed again after they have closed, and both marks have to stand in one record then.
    const std::string dump = Work("click obj \"ID\" " + one.openFirm + R"( x2
    wait "Entry for Firms"
    click obj "bAdd"
    click obj "bTry"
    wait obj "bNext"
    )" + one.clicks + R"(
    gone obj "bNext"
    click obj "bAdd"
    click obj "bOK"
    wait "Firms: 3 of 3"
  )",
                                  files, kCountries);
    for (const char* record : one.records)
      EXPECT_TRUE(Has(dump, record)) << one.clicks << record << dump;
  }
}

// Its key leads to firms, but none takes the place of the one that is entered there.
TEST_F(RecordButtonsTest, OfALinkedRecordLeaveTheFormAroundItsOthers) {
  // Each field of this form lies behind a relation: the firm's name and country, and the number of
  // that country. The same number can thus be typed as the firm's key or as the country's own.
  Files files = kCountryFiles;
  files.emplace_back("person.form", R"(form "Entry"
field [Firms]Name at 10,40 200x22
field [Firms]Country at 10,70 60x22
field [Countries]ID at 80,70 60x22
default bOK "OK" at 90,150 70x20 action=accept
)");
  // The firm's name is typed and not stored yet when the countries are changed. It has to survive
  // the form that may open for a new country.
  const std::string rename = ExecuteMethod("Show") +
                             "wait obj \"Country\"\nclick obj \"Name\"\nkey cmd+a\n"
                             "type \"Typed\"\n";
  const std::string number = "click obj \"ID\"\nkey cmd+a\ntype \"98\"\nkey tab\n";
  // Country 99 doesn't exist, so its form opens after the question, and the number typed there is
  // 98. The field "ID" in this part of the script is that of the country's form.
  const std::string entered = Work(rename + R"(
    click obj "Country"
    key cmd+a
    type "99"
    key tab
    wait obj "yes"
    key return
    wait obj "Land"
    )" + number + R"(
    click obj "bOK"
    wait obj "Country"
    png linked.png
    click obj "bOK"
    gone obj "Country"
  )",
                                   files, kCountries);
  // The firm takes over 98, the number with which the country was stored, and keeps the name typed
  // before.
  EXPECT_TRUE(Has(entered, R"((1, "Typed", 98))"));
  // Without the detour "ID" is the field in the person's form and belongs to Brazil. Typing there
  // renumbers that country and doesn't choose another one.
  const std::string changed =
      Work(rename + number + "click obj \"bOK\"\ngone obj \"Country\"\n", files, kCountries);
  // The firm still has 1 as its key, though Brazil is number 98 now. A field of the country must
  // not be taken for a change of the firm's relation.
  EXPECT_TRUE(Has(changed, R"((1, "Typed", 1))"));
  EXPECT_TRUE(Has(changed, R"((98, "Brazil"))"));
}

// The country of the firm before is still there, and its name would change for all. That of a firm
// whose form is open behind a new person can be entered.
TEST_F(RecordButtonsTest, OfANewRecordLeaveTheCountryOfTheOneBefore) {
  // "Show" begins with Rio and its country in hand, and `method` follows. Brazil is thus current
  // when the new record's form opens, though that record has no country of its own.
  const auto enter = [&](const std::string& method, const std::string& script) {
    Files files = kCountryFiles;
    files.emplace_back("show.txt", "Query([Firms];[Firms]ID;=;1)\nRelate one([Firms])\n" + method);
    files.emplace_back("firm.form", R"(form "Entry"
field Name at 10,40 200x22
field [Countries]Name at 10,70 60x22 name=Land
default bOK "OK" at 90,150 70x20 action=accept
button bTry "Try" at 170,150 70x20
method bTry <<
Add record([People])
>>
)");
    files.emplace_back("person.form", R"(form "Entry"
field Firm at 10,10 60x22
field [Countries]Name at 10,40 60x22 name=There
field ID at 10,70 60x22
default bDone "Done" at 90,100 70x20 action=accept
)");
    return Work(ExecuteMethod("Show") + script, files, kCountries);
  };
  // The new firm has no country, so the field Land must not take anything. The click doesn't get
  // into it, and "er" goes on behind "New".
  const std::string added = enter("Add record([Firms])\n", R"(
    wait obj "Land"
    click obj "Name"
    type "New"
    click obj "Land"
    type "er"
    click obj "bOK"
    gone obj "Land"
  )");
  // "Newer" proves where the letters went, and the firm's country is still 0.
  EXPECT_TRUE(Has(added, R"((0, "Newer", 0))"));
  EXPECT_TRUE(Has(added, R"((1, "Brazil"))"));
  // The new person is given to firm 1, whose form is open behind. Now there is a country that
  // belongs to the person's firm, and its name may be changed.
  const std::string behind = enter("Modify record([Firms])\n", R"(
    wait obj "Land"
    click obj "bTry"
    wait obj "There"
    click obj "Firm"
    type "1"
    click obj "There"
    key cmd+a
    type "Chile"
    click obj "bDone"
    gone obj "There"
    click obj "bOK"
    gone obj "Land"
  )");
  EXPECT_TRUE(Has(behind, R"((1, "Chile"))"));
  // The person is given to firm 99, which is entered on the way and has no country. Afterwards the
  // click on There is refused, and the 5 lands in the person's number.
  const std::string another = enter("Query([People];[People]ID;=;1)\nModify record([People])\n", R"(
    wait obj "There"
    click obj "Firm"
    key cmd+a
    type "99"
    key tab
    wait obj "yes"
    key return
    wait obj "Land"
    click obj "bOK"
    wait obj "There"
    click obj "There"
    type "5"
    click obj "bDone"
    gone obj "There"
  )");
  // 5 is the person's new number and 99 the firm. Brazil, the country of the firm before, keeps
  // its name.
  EXPECT_TRUE(Has(another, "(5, 99"));
  EXPECT_TRUE(Has(another, R"((1, "Brazil"))"));
  // The method has renamed Spain and not saved it when it adds a person. The form must neither
  // take letters for that country nor lose the change, as the method saves it afterwards.
  const std::string changed = enter(R"(Query([Countries];[Countries]ID;=;2)
[Countries]Name:="Espana"
Add record([People])
Save record([Countries])
)",
                                    R"(
    wait obj "There"
    click obj "ID"
    type "8"
    click obj "There"
    type "7"
    click obj "bDone"
    gone obj "There"
  )");
  // The 7 was meant for the country's name and stands behind the 8 in the person's number: 87.
  EXPECT_TRUE(Has(changed, "(87, 0"));
  EXPECT_TRUE(Has(changed, R"((2, "Espana"))"));
}

// The row leads to its country, and the firm around it to another one.
TEST_F(RecordButtonsTest, OfANewRecordEnterWhatItsRowsLeadTo) {
  std::string database = kCountries;
  // The town of a person leads to the countries now. 6 is the length of "-> 4.1". A country can
  // thus be reached from a row directly and also through its firm.
  database.replace(database.find("-> 4.1"), 6, "-> 3.1");
  database += "form 2 \"List\" output from rows.form\n";
  Files files = kCountryFiles;
  files.emplace_back("show.txt", "Add record([Firms])\n");
  files.emplace_back("firm.form", R"(form "Entry"
field Name at 10,10 200x22
field Country at 10,40 60x22
subform People at 10,70 300x70 table=People list="List" detail="Entry"
default bOK "OK" at 90,150 70x20 action=accept
button bRow "Row" at 170,150 70x20 action=33
)");
  files.emplace_back("person.form", "form \"Entry\"\nfield ID at 10,10 60x22\n");
  files.emplace_back("rows.form", R"(form "List"
markers header 0 detail 20 break 20 footer 30
field Town at 6,2 60x16
field [Countries]Name at 76,2 100x16
field Seen at 186,2 100x16
)");
  // The firm gets country 2, and the row gets country 1. "Chile" is typed in the row's column for
  // the country's name, while the new firm around it isn't stored yet.
  const std::string dump = Work(ExecuteMethod("Show") + R"(
    wait obj "bRow"
    click obj "Country"
    type "2"
    click obj "bRow"
    idle
    type "1"
    key tab
    type "Chile"
    key tab
    type "Hello"
    png row.png
    click obj "bOK"
    gone obj "bOK"
  )",
                                files, database.c_str());
  // The row has its key 1 and the text typed last. Brazil has become Chile, and Spain, which
  // belongs to the firm around, is unchanged.
  EXPECT_TRUE(Has(dump, R"(1, "Hello"))"));
  EXPECT_TRUE(Has(dump, R"((1, "Chile"))"));
  EXPECT_TRUE(Has(dump, R"((2, "Spain"))"));
}

// The row goes on with the key that nobody knows, to be typed over.
TEST_F(RecordButtonsTest, OfALinkedRecordGiveTheRowItsKeyBack) {
  // Country 99 is unknown and its form is cancelled. The row then shows 99 again as selected text,
  // so the 12 that is typed without a click replaces it.
  const std::string dump = Work(R"(
    menu "Records" "New Record in List"
    idle
    type "7"
    key tab
    type "99"
    key tab
    wait obj "yes"
    key return
    wait obj "Land"
    click obj "bCancel"
    gone obj "Land"
    type "12"
    key tab
    key return
    wait "Firms: 4 of 4"
  )",
                                {{"firms.form", R"(form "List"
markers header 0 detail 20 break 20 footer 50
field ID at 6,2 40x16
field Country at 56,2 40x16
field Name at 106,2 40x16
)"},
                                 {"firm.form", "form \"Entry\"\nfield ID at 10,10 60x22\n"},
                                 {"person.form", "form \"Entry\"\nfield ID at 10,10 60x22\n"},
                                 {"country.form", R"(form "Entry"
field Name at 10,10 200x22 name=Land
button bCancel "Cancel" at 10,150 70x20 action=cancel
)"},
                                 {"show.txt", "\n"},
                                 {"firms.csv", "ID,Name,Country\n1,Rio,1\n2,Avila,1\n3,Oslo,1\n"},
                                 {"people.csv", "ID,Firm\n1,1\n"},
                                 {"countries.csv", "ID,Name\n1,Brazil\n12,Spain\n"},
                                 {"towns.csv", "ID,Name\n1,Porto\n"}},
                                kCountries);
  // 9912 would mean that the key was there but not selected. Country 12 is in the data, so it is
  // taken without another question.
  EXPECT_TRUE(Has(dump, R"((7, "", 12))"));
}

// What was changed beside it is stored with the form around, or not at all. Nor does that show what
// methods have looked at meanwhile.
TEST_F(RecordButtonsTest, OfALinkedRecordLeaveTheFormAroundAsItIs) {
  // The form shows a country through the firm and a town that the person doesn't have. Its OK
  // button writes the town between brackets, so the dump tells what the form had in hand.
  Files files = kCountryFiles;
  files.emplace_back("person.form", R"(form "Entry"
field Firm at 10,10 60x22
field [Countries]Name at 10,40 200x22 name=Land
field [Towns]Name at 10,70 200x22 name=Town
button bCancel "Cancel" at 10,150 70x20 action=cancel
default bOK "OK" at 90,150 70x20 action=accept
method bOK <<
[People]Seen:="<"+[Towns]Name+">"
>>
)");
  // The button selects all towns, which makes Porto current while the firm's form is open in front
  // of the person's.
  files.emplace_back("firm.form", R"(form "Entry"
field Name at 10,10 200x22
default bOK "OK" at 90,150 70x20 action=accept
button bTry "Try" at 170,150 70x20
method bTry <<
Select all records([Towns])
>>
)");
  // The country is renamed and firm 99 is entered in a form of its own. Then the person's form is
  // cancelled or accepted.
  for (const std::string end : {"bCancel", "bOK"}) {
    const std::string dump = Work(ExecuteMethod("Show") + R"(
    wait obj "Land"
    click obj "Land"
    key cmd+a
    type "Typed"
    click obj "Firm"
    key cmd+a
    type "99"
    key tab
    wait obj "yes"
    key return
    wait obj "bTry"
    click obj "bTry"
    click obj "Name"
    type "Nine"
    click obj "bOK"
    wait obj "Land"
    png linked.png
    click obj ")" + end + R"("
    gone obj "Land"
  )",
                                  files, kCountries);
    const bool isStored = end == "bOK";
    // The firm is stored in both cases, as its own form was accepted with OK.
    EXPECT_TRUE(Has(dump, R"((99, "Nine")"));
    // The name typed for the country belongs to the person's form, though its firm was exchanged
    // later. It is stored with him or given up with him.
    EXPECT_TRUE(Has(dump, isStored ? R"((1, "Typed"))" : R"((1, "Brazil"))"));
    // The empty brackets show that Porto, which the other form's method had selected, hasn't come
    // into this one. When cancelled, the person keeps firm 1 and no text.
    EXPECT_TRUE(Has(dump, isStored ? R"((1, 99, 0, "<>"))" : R"((1, 1, 0, "")"));
  }
}

// The person's form adds his hours to the firm, whose form is around. His number is taken at first.
TEST_F(RecordButtonsTest, OfALinkedRecordAddToTheFormAroundOnce) {
  // Number 2 is Bob's, so the first OK is refused after the form's method has run. The user types
  // 9 and accepts again, which runs the method a second time, or cancels.
  for (const std::string end : {"bOK", "bCancel"}) {
    const std::string dump = Work(R"(
      click obj "Name" 1 x2
      wait "Entry for Firms"
      click "Entry" 90 210 x2
      wait "Entry for People"
      click obj "Number"
      key cmd+a
      type "2"
      click obj "bOK"
      key return
      key cmd+a
      type "9"
      click obj ")" + end + R"("
      wait "Entry for Firms"
      click obj "Name"
      key cmd+a
      type "Bergen"
      click obj "bOK"
      wait "Firms:"
    )",
                                  {{"firm.form", std::string(kEntry) + R"(
subform People at 10,200 250x100 table=People
)"},
                                   {"person.form", std::string(kEntry) + R"(
field ID at 80,40 60x22 name="Number"
method <<
If (Form event=3)
[Firms]Hours:=[Firms]Hours+[People]Hours
End if
>>
)"}});
    // Ann's 7 hours are added to the firm's 1, which makes 8. Kept from the refused try, they
    // would count twice and give 15; after a cancellation none may be left.
    EXPECT_TRUE(Has(dump, end == "bOK" ? R"((1, "Bergen", 8))" : R"((1, "Bergen", 1))")) << dump;
  }
}

// A method adds a person whose number is taken. The form goes on with those of its firm.
TEST_F(RecordButtonsTest, OfAnEntryLeaveItsRowsWhenASaveIsRefused) {
  // The method's new person takes number 1, which is Ann's, so the save is refused and return
  // closes the message. The subform had to make room for that record and has to show the firm's
  // people again.
  const std::string dump = Work(std::string(kRenameFirst) + R"(
    click obj "bTry"
    png refused_row.png
    key return
    png rows_again.png
    click obj "bOK"
    wait "Firms:"
  )",
                                {{"firm.form", std::string(kEntry) + R"(
subform People at 10,200 250x100 table=People
method <<
If (Form event=3)
[Firms]Hours:=Sum([People]Hours)
End if
>>
method bTry <<
Create record([People])
[People]ID:=1
Save record([People])
>>
)"}});
  // The form's method adds up the hours of the rows when the firm is stored: Ann's 7 and Bob's 8
  // are 15. Another sum would mean that other rows were in hand.
  EXPECT_TRUE(Has(dump, R"((1, "Bergen", 15))")) << dump;
}

// The user goes on with the person, too, and another number can be taken.
TEST_F(RecordButtonsTest, OfAnEntryKeepTheNewRecordWhoseSaveIsRefused) {
  // The person is refused because of the number 1, and her record stays in hand. The name is then
  // typed in a field of the firm's form that belongs to people, and bAgain changes just the number
  // and saves.
  const std::string dump = Work(std::string(kRenameFirst) + R"(
    click obj "bTry"
    key return
    click obj "Person"
    type "Dora"
    click obj "bAgain"
    idle 10
    click obj "bOK"
    wait "Firms:"
  )",
                                {{"firm.form", std::string(kEntry) + R"(
subform People at 10,200 250x100 table=People
field [People]Name at 80,40 160x22 name="Person"
button bAgain "Again" at 250,150 70x20
method bTry <<
Create record([People])
[People]ID:=1
[People]Firm:=1
Save record([People])
>>
method bAgain <<
[People]ID:=9
Save record([People])
>>
)"}});
  // The typed name and the firm from the first method are in one record with the new number. Had
  // the refused record been dropped, there would be no new person to renumber.
  EXPECT_TRUE(Has(dump, R"((9, "Dora", 1)")) << dump;
}

}  // namespace
}  // namespace zv
