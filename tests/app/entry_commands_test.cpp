// Methods that open records and selections, and go on when the user is done.
#include <gtest/gtest.h>

#include <fstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/command_output.h"

namespace zv {
namespace {

// `form`: a further one of the companies, "Try". `refusals`: what the server won't do.
std::string RunInSample(const std::string& method, const std::string& script,
                        const std::string& form = "form \"Try\"\nfield Name at 10,10 90x20\n",
                        const std::string& refusals = {}) {
  // PrepareSample gives the description that the two new entries are added to. They go in just
  // before the method "Report". If that weren't found, the insertion at npos would throw, and the
  // test would fail instead of running without its method.
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/methods/try.txt") << method;
  std::ofstream(TestHomeFolder() + "/forms/try.form") << form;
  const std::string place = "method \"Report\"";
  database.insert(
      database.find(place),
      "form 1 \"Try\" input from forms/try.form\nmethod \"ATry\" from methods/try.txt\n");
  ServerProcess server(database);
  // The refusals are set before the client starts, so that they hold from its first request on.
  server.Refuse(refusals);
  // The method is run by hand from the "Execute Method" dialog, then the test's own steps follow,
  // and the program is quit. A script must therefore leave things so that cmd+q can end the client
  // cleanly.
  ExpectCleanRun(server,
                 "wait \"Companies\"\nmenu 1703 3\nwait \"Execute Method\"\n"
                 "click obj \"listeProc\" \"ATry\"\nclick obj \"bex\"\nidle 30\n" +
                     script + "key cmd+q\n");
  // The database is dumped after the client has quit and the server has stopped, so a test sees
  // what was stored and not what a window still shows.
  server.Stop();
  return server.Dump();
}

TEST(EntryCommands, LetTheUserEnterRecords) {
  // OK is copied to vAdded at once because the second command sets it again.
  const std::string dump = RunInSample(
      "Add record([Companies])\n"
      "vAdded:=OK\n"
      "Query([Companies];[Companies]ID;=;3)\n"
      "Modify record([Companies])\n"
      "[Companies]Notes:=\"answers \"+Number to text(vAdded)+Number to text(OK)\n"
      "Save record([Companies])\n",
      R"(
    type "Added Firm"
    png added.png
    click obj "bOK"
    idle 30
    png modified.png
    click obj "bCancel"
    idle 30
)");
  EXPECT_TRUE(Has(dump, "\"Added Firm\""));
  // The accepted new record leaves 1 in vAdded, the cancelled one leaves 0 in OK, and the two
  // digits stand side by side as "10".
  EXPECT_TRUE(Has(dump, "\"answers 10\""));
}

TEST(EntryCommands, LeaveTheWindowTheTitleThatAMethodOfTheFormGivesIt) {
  // The wait in the script is the check: the form is titled "Company", but its method names the
  // window "Firm 3" when it opens. Were the form's title set after that, the wait would find no
  // such window. The dump isn't needed.
  RunInSample(
      "$window:=Open window(100;100;500;300;8;\"Window\")\n"
      "Input form([Companies];\"Try\")\n"
      "Query([Companies];[Companies]ID;=;3)\n"
      "Modify record([Companies])\n",
      "wait \"Firm 3\"\nkey escape\nidle 30\n",
      "form \"Try\"\ntitle \"Company\"\nfield Name at 10,10 90x20\n"
      "button bNo \"No\" at 10,40 90x20 action=cancel\nmethod <<\nIf (Form event=1)\n"
      "Set window title(\"Firm \"+Number to text([Companies]ID))\nEnd if\n>>\n");
}

TEST(EntryCommands, GoOnWhereARecordIsStoredAtTheSecondTry) {
  // The first click tries to store the record, the second closes the message about the refusal,
  // and the third tries again. Modify record must not return before that, so OK is 1 when the
  // notes are written.
  const std::string dump = RunInSample(
      "Start transaction\n"
      "Query([Companies];[Companies]ID;=;3)\n"
      "Modify record([Companies])\n"
      "[Companies]Notes:=\"answers \"+Number to text(OK)\n"
      "Save record([Companies])\n"
      "Validate transaction\n",
      R"(
    type "Twice"
    click obj "bOK"
    idle 20
    click obj "bOK"                # the message
    idle 20
    click obj "bOK"
    idle 30
)",
      "form \"Try\"\nfield Name at 10,10 90x20\ndefault bOK \"OK\" at 10,40 90x20 action=accept\n",
      "4 -10605 0 1");
  // There is no closing quote, so the check holds whether or not some of the old name follows what
  // was typed.
  EXPECT_TRUE(Has(dump, "\"Twice"));
  EXPECT_TRUE(Has(dump, "\"answers 1\""));
}

// The server is slow to store the first one. Return was pressed twice, for that one.
TEST(EntryCommands, GiveANewRecordWhatWasTypedBeforeItsFormOpened) {
  // Run program keeps the method busy until the script has taken its picture, which it does after
  // typing the second firm, and for 1.1 seconds more. So that text surely arrives while no form is
  // open to take it. In later rounds the picture is there already, and just the 1.1 seconds
  // remain.
  const std::string wait = "Run program(\"sh -c 'until test -e " + ScriptFile("typed.png") +
                           "; do sleep 0.1; done; sleep 1.1'\")\n";
  // Three rounds: the first firm is stored with Return, the second with a click on OK, and the
  // third form is cancelled, which sets $isAdded to 0 and ends the loop. If the second Return
  // counted as well, it would store a record before its name had arrived.
  const std::string dump = RunInSample(
      "Repeat\nAdd record([Companies])\n$isAdded:=OK\n" + wait + "Until ($isAdded=0)\n", R"(
    type "First Firm"
    restless
    key return
    key return
    type "Second Firm"
    key tab
    type "1/2/03"
    png typed.png
    wait "Company"
    idle 30
    png second.png
    click obj "bOK"
    idle 90
    wait "Company"
    click obj "bCancel"
    wait "Companies"
    idle 90
)");
  EXPECT_TRUE(Has(dump, "\"First Firm\""));
  // The date is typed after a tab, so it shows that the order of the keys is kept too. "1/2/03" is
  // read with the month first.
  EXPECT_TRUE(Has(dump, "\"Second Firm\", 2003-01-02"));
}

// The form's method may have saved the new one for its rows. Else there is nothing to delete.
TEST(EntryCommands, WhatIsCancelledIsDeletedAlone) {
  // In the first round vSaves is 0 and the form saves nothing, so Delete record has nothing to
  // delete. In the second it is 1, and the form stores a record with ID 500 before it is
  // cancelled, which must go. The query selects firms 1 to 3 before each round, so a deletion that
  // fell back on the selection would hit one of them.
  const std::string dump = RunInSample(
      "Input form([Companies];\"Try\")\n"
      "vSaves:=0\n"
      "While (vSaves<2)\n"
      "Query([Companies];[Companies]ID;<;4)\n"
      "Add record([Companies])\n"
      "Delete record([Companies])\n"
      "vSaves:=vSaves+1\n"
      "End while\n",
      "key escape\nidle 30\nkey escape\nidle 30\n",
      "form \"Try\"\nfield Name at 10,10 90x20\nbutton bNo \"No\" at 10,40 90x20 action=cancel\n"
      "method <<\nIf ((Form event=1) & (vSaves=1))\n[Companies]ID:=500\n"
      "[Companies]Name:=\"Saved\"\nSave record([Companies])\nEnd if\n>>\n");
  EXPECT_TRUE(Has(dump, "\"Firm 001\""));
  EXPECT_TRUE(Has(dump, "\"Firm 002\""));
  EXPECT_FALSE(Has(dump, "\"Saved\""));
}

TEST(EntryCommands, ShowSelections) {
  const std::string dump = RunInSample(
      "Query([Companies];[Companies]ID;<;4)\n"
      "Modify selection([Companies];1;False;*;*)\n"
      "First record([Companies])\n"
      "[Companies]Notes:=\"seen \"+Number to text(Records in selection([Companies]))\n"
      "Save record([Companies])\n",
      "png selection.png\nkey escape\nidle 30\n");
  // The IDs below 4 are 1, 2 and 3. The count is taken after the list has closed, so the selection
  // must have outlived it.
  EXPECT_TRUE(Has(dump, "\"seen 3\""));
}

// Where no other list is open.
std::string RunInOwnProcess(const std::string& method, const std::string& script) {
  // The method runs twice. The first run finds <>vBegun undefined, sets it and starts the same
  // method in a new process; the second finds it set and does the work after Else. The variable
  // has to be set before the process starts, or that one would start yet another. The text passed
  // in must end with a line break, since "End if" follows it directly.
  return RunInSample(
      "If (Undefined(<>vBegun))\n"
      "<>vBegun:=1\n"
      "$process:=New process(\"ATry\";65536;\"Work\")\n"
      "Else\n" +
          method + "End if\n",
      script);
}

// The user has clicked below the rows, so that none is highlighted.
TEST(EntryCommands, MethodsGoOnWithTheRelatedRecordsThatTheyHadBeforeAList) {
  // The people are found by way of company 1, and the list then works on their records. Save
  // record comes after that without a new query, so it stores the notes only if company 1 is still
  // the current record.
  const std::string dump = RunInOwnProcess(
      "Query([Companies];[Companies]ID;=;1)\n"
      "Relate many([Companies]ID)\n"
      "Modify selection([People];1;False;*)\n"
      "[Companies]Notes:=\"has seen them\"\n"
      "Save record([Companies])\n",
      R"(
    wait "People"
    click obj "Name" 1
    idle 30
    click "People" 200 180
    idle 30
    key escape
    idle 30
)");
  EXPECT_TRUE(Has(dump, "\"has seen them\""));
}

TEST(EntryCommands, WhoIsPickedFromAListAndWorksForNobodyGetsNoEarlierFirm) {
  // Company 1 is made current on purpose before the list opens. The new person gets no company, so
  // picking that row must leave no company behind whose name the method could add.
  const std::string dump = RunInOwnProcess(
      "Create record([People])\n"
      "[People]Name:=\"Free\"\n"
      "Save record([People])\n"
      "Query([Companies];[Companies]ID;=;1)\n"
      "Query([People];[People]Name;=;\"Free\")\n"
      "Modify selection([People];1;False;*)\n"
      "[People]Name:=\"works for \"+[Companies]Name\n"
      "Save record([People])\n",
      R"(
    wait "People"
    click obj "Name" 1
    idle 30
    key escape
    idle 30
)");
  // The closing quote right after the space shows that the name of the company was empty.
  EXPECT_TRUE(Has(dump, "\"works for \""));
}

// Buttons below the rows end the list while one is being entered.
TEST(EntryCommands, RowsOfASelectionAreKeptWithOKAndDroppedWithCancel) {
  // The selection is shown twice. The first list ends with bOK while row 2 is being entered, and
  // the second with bCancel while an added row is. The buttons stand in the part below the rows,
  // so each click has to settle the open row before the list closes.
  const std::string dump = RunInSample(
      "Output form([Companies];\"Try\")\n"
      "Query([Companies];[Companies]ID;<;4)\n"
      "Modify selection([Companies];1;True;*)\n"
      "Modify selection([Companies];1;True;*)\n",
      R"(
    click obj "Name" 2
    idle 60
    click obj "Name" 2
    idle 60
    key cmd+a
    type "Kept"
    png row.png
    click obj "bOK"
    idle 60
    click obj "bAdd"
    idle 20
    type "Dropped"
    png added_row.png
    click obj "bCancel"
    idle 30
)",
      "form \"Try\"\n"
      "markers header 0 detail 20 break 20 footer 44\n"
      "field Name at 10,2 300x16\n"
      "button bAdd \"Add\" at 10,22 70x20 action=33\n"
      "button bCancel \"Cancel\" at 90,22 70x20 action=cancel\n"
      "button bOK \"OK\" at 170,22 70x20 action=accept\n");
  EXPECT_TRUE(Has(dump, "(2, \"Kept\""));
  // The form has no field for the ID, so an added row would be stored with 0 there.
  EXPECT_FALSE(Has(dump, "(0, \""));
}

TEST(EntryCommands, WindowsTakeTheShapeOfTheChosenFormAndThoseOfPluginsClose) {
  // The first window is opened with 0 for its right and bottom edges, so its size has to come from
  // the chosen form, as does its title. The plugin's page is then closed in two ways, by its
  // number and as the front window. After the second, the window "Later" must be in front again.
  const std::string dump = RunInSample(
      "Input form([Companies];\"Try\";*)\n"
      "vWindow:=Open window(60;90;0;0;8)\n"
      "Get window place(vLeft;vTop;vRight;vBottom;vWindow)\n"
      "vSeen:=Window title(vWindow)+Number to text(vRight-vLeft)+\"x\"+"
      "Number to text(vBottom-vTop)\n"
      "Close window(vWindow)\n"
      "vWindow:=Open window(60;90;160;190;8;\"Later\")\n"
      "vPage:=Open external window(300;300;700;600;8;\"Page\";\"_Chart Page\")\n"
      "Close window(vPage)\n"
      "vPage:=Open external window(300;300;700;600;8;\"Page\";\"_Chart Page\")\n"
      "Close window(Front window)\n"
      "vSeen:=vSeen+Window title(Front window)\n"
      "Query([Companies];[Companies]ID;=;3)\n"
      "[Companies]Notes:=vSeen\n"
      "Save record([Companies])\n",
      "idle 30\n", "form \"Try\"\ntitle \"Tried\"\nsize 310 x 210\nfield Name at 10,10 90x20\n");
  // "Tried" is the title of the form, 310x210 its size, and "Later" the window that came to the
  // front.
  EXPECT_TRUE(Has(dump, "\"Tried310x210Later\""));
}

// Designed on a large screen. What lies beyond the edges of this one could never be seen.
TEST(EntryCommands, WindowsHaveRoomOnTheScreenAndTheirFormsScroll) {
  // The entry ends at 1490 across and 1120 down, so the form is large with either way of giving
  // its size.
  for (const char* size : {"size 1600 x 1200", "size auto 20 20"}) {
    // The form's method notes the place of the window, and vText reaches the notes only if the
    // right and bottom edges are within the screen. Finding "seen" therefore proves two things:
    // the window was cut to fit, and the field and the button beyond its edge could still be
    // reached.
    const std::string dump = RunInSample(
        "Query([Companies];[Companies]ID;=;3)\n"
        "Open window(60;90;1660;1290;8)\n"
        "Form dialog([Companies];\"Try\")\n"
        "If ((vRight<=Screen width) & (vBottom<=Screen height))\n"
        "[Companies]Notes:=vText\n"
        "End if\n"
        "Save record([Companies])\n",
        R"(
    key tab
    type "seen"
    png large_form.png
    click obj "bOK"
    idle 30
)",
        "form \"Try\"\n" + std::string(size) +
            "\n"
            "field Name at 10,10 90x20\n"
            "entry vText at 1400,1100 90x20\n"
            "button bOK \"OK\" at 1400,1060 70x20 action=accept\n"
            "method <<\n"
            "Get window place(vLeft;vTop;vRight;vBottom)\n"
            ">>\n");
    EXPECT_TRUE(Has(dump, "\"seen\"")) << size;
  }
}

// Below the edge of the screen, nobody could press it.
TEST(EntryCommands, DialogsThatTheScreenCutsScrollToTheirButtons) {
  // The window is asked to be 600 x 1200, just as large as the form, and the button lies at 1160,
  // near its lower end. The wheel has to bring it into view before the click. The notes are
  // written only if OK is 1, so closing the dialog in another way wouldn't pass.
  const std::string dump = RunInSample(
      "Query([Companies];[Companies]ID;=;3)\n"
      "Open window(60;90;660;1290;5)\n"
      "Form dialog([Companies];\"Try\")\n"
      "If (OK=1)\n"
      "[Companies]Notes:=\"pressed\"\n"
      "End if\n"
      "Save record([Companies])\n",
      R"(
    wheel -100
    click obj "bOK"
    idle 30
)",
      R"(form "Try"
size 600 x 1200
field Name at 10,10 90x20
button bOK "OK" at 500,1160 70x20 action=accept
)");
  EXPECT_TRUE(Has(dump, "\"pressed\""));
}

// The menus and the tool bar always cut a window that is as large as the screen.
TEST(EntryCommands, DialogsThatFitHaveNoScrollBarsInWindowsAsLargeAsTheScreen) {
  RunInSample(
      "Open window(0;0;Screen width;Screen height;8;\"Desk\")\n"
      "Form dialog([Companies];\"Try\")\n",
      "tree dialog.txt\nclick obj \"bOK\"\nidle 30\n",
      "form \"Try\"\nfield Name at 10,10 90x20\n"
      "button bOK \"OK\" at 10,60 70x20 action=accept\n");
  const std::string tree = ReadScriptFile("dialog.txt");
  const size_t window = tree.find("\"Desk\"");
  ASSERT_NE(window, std::string::npos) << tree;
  // The line after the one with the title is the first thing inside the window. The 13 characters
  // compared are the line break, two spaces of indentation and "scroll bar".
  EXPECT_NE(tree.compare(tree.find('\n', window), 13, "\n  scroll bar"), 0) << tree;
}

// Each answer of the user becomes a part of the notes.
TEST(EntryCommands, FormsMayAskWhenTheyOpen) {
  // The request opens while the form itself is still opening. The first bOK answers it and the
  // second closes the form. The notes are written after that, from the variable that the form's
  // method has filled.
  const std::string dump = RunInSample(
      "vSeen:=\"\"\n"
      "Query([Companies];[Companies]ID;=;3)\n"
      "Form dialog([Companies];\"Try\")\n"
      "[Companies]Notes:=vSeen\n"
      "Save record([Companies])\n",
      R"(
    png asked_on_load.png
    type "in"
    click obj "bOK"
    idle 20
    click obj "bOK"
    idle 30
)",
      "form \"Try\"\n"
      "field Name at 10,10 300x20\n"
      "default bOK \"OK\" at 100,100 70x20 action=accept\n"
      "method <<\n"
      "If (Form event=1)\n"
      "vSeen:=vSeen+Request(\"Which?\")\n"
      "End if\n"
      ">>\n");
  EXPECT_TRUE(Has(dump, "\"in"));
}

// Preferences, the choice of a document, and the spelling of what is being entered.
TEST(EntryCommands, OpenTheDialogsOfTheProgram) {
  // OK is kept in vChosen right after the choice of a document, because the form dialog that
  // follows sets it again.
  const std::string dump = RunInSample(
      "Open preferences(\"\")\n"
      "vName:=Select document(\"\")\n"
      "vChosen:=OK\n"
      "Query([Companies];[Companies]ID;=;3)\n"
      "Form dialog([Companies];\"Try\")\n"
      "[Companies]Notes:=[Companies]Notes+\" \"+Number to text(vChosen)\n"
      "Save record([Companies])\n",
      R"(
    wait "Preferences"
    click obj "bCancel"
    idle 20
    png document.png
    key escape
    idle 20
    click obj "Notes"
    key cmd+a
    type "I recieve letters"
    click obj "bCheck"
    wait "Spelling"
    png spelling.png
    click obj "butChange"
    idle 20
    click obj "bOK"
    idle 30
)",
      "form \"Try\"\n"
      "field Notes at 10,10 300x80\n"
      "button bCheck \"Check\" at 10,100 70x20\n"
      "default bOK \"OK\" at 100,100 70x20 action=accept\n"
      "method bCheck <<\nSet spelling language\nCheck spelling\n>>\n");
  // The escape from the choice of a document gives the 0, and the rest is the typed sentence with
  // "recieve" put right.
  EXPECT_TRUE(Has(dump, "\"I receive letters 0\""));
}

TEST(EntryCommands, ReplaceNumbersInFieldsOfAnyHeight) {
  const std::string dump = RunInSample(
      "Input form([Companies];\"Try\")\nQuery([Companies];[Companies]ID;=;3)\n"
      "Modify record([Companies])\n",
      R"(
    key tab
    type "7"
    click obj "bOK"
    idle 30
)",
      R"(form "Try"
field Name at 10,10 90x20
field Turnover at 10,40 90x30
button bOK "OK" at 10,80 90x20 action=accept
)");
  // The 7 stands alone between its commas, so it has replaced the old number and wasn't added to
  // its digits. The field is 30 high, the one above it 20.
  EXPECT_TRUE(Has(dump, "\"5550003\", 7,")) << dump;
}

// Who presses Return there wants to go on.
TEST(EntryCommands, KeepADateInAHighFieldWhenReturnIsPressed) {
  // The entry for the date is 40 high, where Return might have begun a new line. The date is
  // compared after the dialog has closed, so the notes are written only if Return has neither
  // changed nor emptied it.
  const std::string dump = RunInSample(
      "Declare date(vDay)\nvDay:=Text to date(\"1/2/03\")\n"
      "Form dialog([Companies];\"Try\")\n"
      "Query([Companies];[Companies]ID;=;3)\n"
      "If (vDay=Text to date(\"1/2/03\"))\n[Companies]Notes:=\"kept\"\nEnd if\n"
      "Save record([Companies])\n",
      R"(
    key tab
    key return
    click obj "bOK"
    idle 30
)",
      R"(form "Try"
text - "First:" at 10,12 50x17
entry vFirst at 70,10 90x20
text - "Day:" at 10,42 50x17
entry vDay at 70,40 90x40
default bOK "OK" at 10,90 90x20 action=accept
)");
  EXPECT_TRUE(Has(dump, "\"kept\""));
}

// Who ticks a box or presses Return once more, since nothing happens, means the same again.
TEST(EntryCommands, KeepWhatIsTypedOnWhileAFieldsMethodWorks) {
  // Makes a method that is busy until the script has taken the named picture, and for 1.1 seconds
  // more. The loop of ten ticks after it keeps the method itself running a little longer, so that
  // it is also at work when Run program has returned.
  const auto waitFor = [](std::string_view picture) {
    return "Run program(\"sh -c 'until test -e " + ScriptFile(picture) +
           "; do sleep 0.1; done; sleep 1.1'\")\n$start:=Tick count\n"
           "While (Tick count-$start<10)\nEnd while\n";
  };
  // The record is opened twice in a row. The first form is left by the Return that was typed
  // ahead, the second with Cancel. A second Return that was still counted would therefore reach
  // the second form and run the method of bOK again.
  const std::string dump = RunInSample(
      "Input form([Companies];\"Try\")\nQuery([Companies];[Companies]ID;=;3)\n"
      "Modify record([Companies])\nModify record([Companies])\n",
      R"(
    restless
    click obj "cRush"
    idle 10
    click obj "cRush"
    png pressed.png
    idle 150
    click obj "Name"
    key cmd+a
    type "Rio"
    key tab
    key cmd+a
    type "5551"
    click obj "Kind"
    key cmd+a
    type "Lake"
    key return
    key return
    png typed.png
    idle 150
    click obj "bCancel"
    idle 30
)",
      R"(form "Try"
field Name at 10,10 90x20
field Phone at 10,40 90x20
field Kind at 10,70 90x20
check cRush "Rush" at 110,10 90x20 tab
button bCancel "Cancel" at 10,100 90x20 action=cancel
default bOK "OK" at 110,100 90x20 action=accept
method Name <<
)" + waitFor("typed.png") + R"([Companies]Notes:="named "
>>
method cRush <<
)" + waitFor("pressed.png") + R"([Companies]Rating:=[Companies]Rating+1
>>
method bOK <<
[Companies]Notes:=[Companies]Notes+"stored "
>>
)");
  EXPECT_TRUE(Has(dump, "\"Rio\"")) << dump;
  EXPECT_TRUE(Has(dump, "\"5551\"")) << dump;
  // Name's method writes "named " and bOK's adds "stored ", each once. A Return too many would
  // give "named stored stored ", and a second run of cRush's method would raise the rating once
  // more.
  EXPECT_TRUE(Has(dump, "\"Lake\", \"named stored \", 1)")) << dump;
}

// What stands at that place now is something else than the user has seen.
TEST(EntryCommands, ClicksWhileAFieldsMethodWorksPressNothingOnThePageThatItShows) {
  // bCall on page 1 and bClear on page 2 have the same place. The click is made while Name's
  // method is still at work, and when the method ends it has turned to page 2. The click must be
  // dropped then, while the text typed for Phone, which is on page 0, must still arrive.
  const std::string dump = RunInSample(
      "Input form([Companies];\"Try\")\nQuery([Companies];[Companies]ID;=;3)\n"
      "Modify record([Companies])\n",
      R"(
    key cmd+a
    type "Rio"
    restless
    key tab
    key cmd+a
    type "5551"
    click obj "bCall"
    png typed.png
    idle 150
    click obj "bOK"
    idle 30
)",
      R"(form "Try"
page 0
field Name at 10,10 90x20
field Phone at 10,40 90x20
default bOK "OK" at 110,70 90x20 action=accept
page 1
button bCall "Call" at 10,100 90x20
page 2
button bClear "Clear" at 10,100 90x20
method Name <<
Run program("sh -c 'until test -e )" +
          ScriptFile("typed.png") + R"(; do sleep 0.1; done; sleep 1.1'")
$start:=Tick count
While (Tick count-$start<10)
End while
Next page
>>
method bClear <<
[Companies]Notes:="cleared"
>>
)");
  EXPECT_TRUE(Has(dump, "\"5551\"")) << dump;
  EXPECT_FALSE(Has(dump, "\"cleared\"")) << dump;
}

}  // namespace
}  // namespace zv
