// The main window, its menus and the list of tables, in the whole program. A script fails where it
// waits for a title that doesn't come, or chooses an item that is disabled.

#include <gtest/gtest.h>

#include <csignal>
#include <fstream>
#include <regex>

#include "platform/draw/image_codecs.h"
#include "tests/app/client_process.h"
#include "tests/app/open_form.h"
#include "tests/app/sample_server.h"
#include "tests/support/command_output.h"

namespace zv {
namespace {

// The name of the first firm has been typed over, and is not saved yet.
constexpr char kChangeFirstFirm[] = R"(
  wait "Companies: 120 of 120"
  click obj "Name" "Firm 001" x2
  wait "Entry for Companies"
  type "Changed"
)";

// Stops the server, so the client must have ended before. It looks for the word that
// kChangeFirstFirm types, and says nothing about a test that types another.
bool WasSaved(ServerProcess& server) {
  server.Stop();
  return Has(server.Dump(), "Changed");
}

TEST(UserEnvironment, FormsToTryAndNewRecordsComeInFrontOfAPage) {
  const SampleServer server;
  // The page stays open all along, and is brought to the front before each step that must come in
  // front of it. The counts rise from 120 to 121 and 122, as Return stores the tried record and
  // then the added one, and Escape leaves the empty one that opens next.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    menu "Tools" "Chart Page"
    wait "Chart Page"
  )" + OpenForm("Entry") + R"(
    click obj "T22"
    wait "Entry for Companies"
    type "Tried"
    key return
    idle 10
    key escape
    wait "Companies: 121 of 121"
    menu "Window" "Chart Page 1"
    idle 10
    menu "Records" "New Record"
    wait "Entry for Companies"
    type "Added"
    key return
    idle 10
    key escape
    wait "Companies: 122 of 122"
    menu "Window" "Chart Page 1"
    menu "Mode" "Design"
    wait "Explorer"
    menu 141 5
    wait "New Form"
    click obj "tFields" "Name" x2
    idle 40
    click obj "bCreateUse"
    gone "New Form"
    idle 20
    tree used.txt
    key cmd+q
  )");
  // The tree is written when "New Form" has gone. If the page were still in front, its menu would
  // be among the others.
  EXPECT_FALSE(Has(ReadScriptFile("used.txt"), "\"Fields\"")) << "the page has this menu";
}

TEST(UserEnvironment, MenusFollowWhatIsShown) {
  // The first tree is taken before a row is selected. Then row 2 is clicked and row 5 added with
  // cmd, so the subset has 2 of 120 records. The second tree is taken with a record open, and
  // cmd+g brings all records back.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies: 120 of 120"
    tree plain.txt
    click obj "Name" 2
    click obj "Name" 5 cmd
    menu "Records" "Show Subset"
    wait "Companies: 2 of 120"
    click obj "Name" 2
    png subset.png
    menu "Records" "Modify Record"
    wait "Entry for Companies"
    tree entry.txt
    key escape
    key cmd+g
    wait "Companies: 120 of 120"
    menu "File" "Flush Data Buffers"
    key cmd+q
  )");
  const std::string plain = ReadScriptFile("plain.txt"), entry = ReadScriptFile("entry.txt");
  // The state is part of what is looked for: "Show All\n" doesn't match "Show All (disabled)",
  // since the line has to end right behind the name.
  for (const char* item :
       {"Modify Record (disabled)", "Show Subset (disabled)", "Show All\n", "User (marked)",
        "Design\n", "Import (disabled)", "Page Setup…\n", "Print…\n", "7 Companies: 120 of 120"})
    EXPECT_TRUE(Has(plain, item));
  // With a record open, rows can be added, but what works on the whole list, such as sorting, is
  // disabled.
  for (const char* item : {"New Record\n", "Add Row\n", "New Record in List (disabled)",
                           "Show All (disabled)", "Sort… (disabled)", "Search\n"})
    EXPECT_TRUE(Has(entry, item));
}

// The user cancels the question once, and then answers it. True: the record has been saved.
bool LeaveChangedRecord(const std::string& command, const std::string& answer) {
  SampleServer server;
  // The command is played twice. After the first time bCancel must leave the same record open,
  // still changed, or the second time would bring no question. `answer` has to end the client too
  // where the command itself doesn't quit.
  ExpectCleanRun(server, kChangeFirstFirm + command + R"(
    move obj "bDontSave"
    png save.png
    click obj "bCancel"
    wait "Entry for Companies"
  )" + command + "\n" + answer);
  return WasSaved(server);
}

TEST(UserEnvironment, AsksAboutAChangedRecordBeforeItQuits) {
  // Both answers are needed: the second shows that a record isn't simply stored whatever the user
  // says.
  EXPECT_TRUE(LeaveChangedRecord("key cmd+q", "click obj \"bSave\""));
  EXPECT_FALSE(LeaveChangedRecord("key cmd+q", "click obj \"bDontSave\""));
}

// Its process has no menus, and goes on behind the record.
TEST(UserEnvironment, AsksAboutTheRecordOfAMethodBeforeItQuits) {
  std::ofstream(TestHomeFolder() + "/add.txt") << "Add record([Companies])\nAlert(\"Added\")\n";
  // The description names add.txt, so the file has to be written before the server starts.
  ServerProcess server(PrepareSample() + "method \"Add\" from add.txt\n");
  // `quit` stands in for cmd+q here. The first Return answers the question and stores the record,
  // by which Add record ends. The method then goes on to its Alert, and the program can end when
  // the second Return has closed that.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Add"
    click obj "cbnewprocess"
    click obj "bex"
    wait "Company"
    click obj "Name"
    type "Typed before the end"
    quit
    idle 20
    key return  # saves it
    idle 20
    key return  # the alert
  )");
  server.Stop();
  EXPECT_TRUE(Has(server.Dump(), "Typed before the end"));
}

// The user is asked about the person first, and then about the firm from which that was opened.
TEST(UserEnvironment, AsksAboutEveryRecordThatIsOpenBeforeItQuits) {
  SampleServer server;
  // Cancelling the question about the person must stop the whole quitting, so cmd+q is pressed
  // again. After bSave the question about the firm comes without another key.
  ExpectCleanRun(server, std::string(kChangeFirstFirm) + R"(
    click obj "People" 1 x2
    wait "Entry for People"
    click obj "Name"
    key cmd+a
    type "Dora"
    key cmd+q
    move obj "bDontSave"
    click obj "bCancel"
    wait "Entry for People"
    key cmd+q
    click obj "bSave"
    wait "Entry for Companies"
    move obj "bDontSave"
    png second_question.png
    click obj "bDontSave"
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // The number before the name is that of the firm. The two answers differ, so each must have
  // reached its own record: Dora is stored, and the firm keeps its name.
  EXPECT_TRUE(Has(dump, "1, \"Dora\""));
  EXPECT_FALSE(Has(dump, "Changed"));
}

TEST(UserEnvironment, LeavesUntouchedRecordsOfAFirmWithoutAQuestion) {
  // A key that no menu knows must not count as a change to the firm. At the end a firm and a
  // person are open, and the script has no answer ready for a question.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    click obj "Name" 1 x2
    wait "Entry for Companies"
    key opt+x  # no menu has this letter
    click obj "People" 1 x2
    wait "Entry for People"
    key cmd+s
    wait "Search"
    png query.png
    key escape
    key cmd+q
  )");
}

TEST(UserEnvironment, AsksAboutAChangedRecordBeforeItShowsAnother) {
  // A click at 90, 40 in "Tables" chooses the second table, People. That doesn't end the program,
  // so the answer goes on to cmd+q.
  EXPECT_TRUE(LeaveChangedRecord("click \"Tables\" 90 40",
                                 "click obj \"bSave\"\nwait \"People\"\nkey cmd+q"));
  // Once the record is saved, cmd+n goes on to open a new one. bCancel gives that up before the
  // client quits.
  EXPECT_TRUE(
      LeaveChangedRecord("key cmd+n", "click obj \"bSave\"\nclick obj \"bCancel\"\nkey cmd+q"));
}

TEST(UserEnvironment, AQuestionKeepsTheKeysAfterAClickBesideIt) {
  SampleServer server;
  // `move` shows that the question is open before the click goes to the window behind it. Return
  // must still press bSave, and not go to the field where the name was typed.
  ExpectCleanRun(server, std::string(kChangeFirstFirm) + R"(
    key cmd+q
    move obj "bSave"
    click "Entry" 300 400
    key return
  )");
  EXPECT_TRUE(WasSaved(server));
}

// Two records, whose list takes what is typed.
std::string PrepareNotes() {
  // The first line of the file names the field, so two records remain, which is what the tests
  // wait for as "2 of 2".
  std::ofstream(TestHomeFolder() + "/notes.csv") << "Text\nfirst\nsecond\n";
  return R"(database "Notes"
table 1 "Notes"
  field 1 "Text" alpha 80
user 1 "Designer"
user 2 "Administrator"
data 1 from notes.csv
)";
}

// The click may still become a double click. The keys don't delete the record meanwhile.
TEST(UserEnvironment, ACellTakesWhatIsTypedRightBehindTheClick) {
  ServerProcess server(PrepareNotes());
  // The first click selects the row. After `idle 60` the second is too late to make a double click
  // with it, and enters the cell. No idle follows that one, so Backspace arrives while it is still
  // open what the click will become.
  ExpectCleanRun(server, R"(
    wait "Notes: 2 of 2"
    click obj "Text" 2
    idle 60
    click obj "Text" 2
    key backspace
    type "new "
    key return
    idle 60
    key cmd+q
  )");
  server.Stop();
  EXPECT_TRUE(Has(server.Dump(), "new ")) << server.Dump();
}

// Not all records, which the next key would delete.
TEST(UserEnvironment, SelectAllRightBehindTheClickMeansTheTextOfTheCell) {
  ServerProcess server(PrepareNotes());
  // In row 2 cmd+a comes right behind the click that enters the cell, and "second" becomes "new".
  // In row 1 the script waits until the cell is entered. Home and Delete then take away the "f"
  // alone, and "F" makes "First" of what is left.
  ExpectCleanRun(server, R"(
    wait "Notes: 2 of 2"
    click obj "Text" 2
    idle 60
    click obj "Text" 2
    key cmd+a
    key backspace
    type "new"
    key return
    idle 60
    click obj "Text" 1
    idle 60
    click obj "Text" 1
    key home
    key delete
    type "F"
    key return
    idle 60
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // The parentheses belong to what is looked for, so the text must be the whole record and have
  // nothing left of the old one before or behind it.
  EXPECT_TRUE(Has(dump, "(\"First\")")) << dump;
  EXPECT_TRUE(Has(dump, "(\"new\")")) << dump;
}

TEST(UserEnvironment, ADoubleClickBelowThePeopleOfAFirmAddsOne) {
  SampleServer server;
  // `click obj "People" x2` names no row, and so goes below the rows there are. After bOK the next
  // empty person opens, which bCancel closes, and bReport shows that the firm's form is back.
  ExpectCleanRun(server, R"(
    wait "Companies"
    click obj "Name" 7 x2
    click obj "People" x2
    move obj "Company"
    type "Dora"
    click obj "bOK"
    click obj "bCancel"  # the next one
    move obj "bReport"
    click obj "bOK"
    key cmd+q
  )");
  server.Stop();
  // The sample has 240 people, so the new one gets 241. The 7 is the firm from whose form she was
  // added.
  EXPECT_TRUE(Has(server.Dump(), "(241, 7, \"Dora\", "));
}

TEST(UserEnvironment, ANewFirmHasNoPeople) {
  SampleServer server;
  // A person who belongs to no firm is stored first, as a new firm without a number of its own
  // could show her among its people. The list of 241 shows that an untouched new firm is left
  // without a question. "Given up" then gets a person who is stored before the firm is cancelled,
  // and "Lima" is the one firm that is kept.
  ExpectCleanRun(server, R"(
    click "Tables" 90 40
    wait "People"
    key cmd+n
    type "Of no firm"
    click obj "bOK"
    click obj "bCancel"
    click "Tables" 90 12
    wait "Companies"
    key cmd+n
    wait "Entry for Companies"
    click "Tables" 90 40
    wait "People: 241 of 241"  # all, as the firm has left none selected
    click "Tables" 90 12
    wait "Companies"
    key cmd+n
    type "Given up"
    click obj "People" x2
    wait "Entry for People"
    type "Dora"
    click obj "bOK"
    click obj "bCancel"        # the next one
    wait "Entry for Companies"
    click obj "bCancel"
    wait "Companies"
    key cmd+n
    type "Lima"
    click obj "bOK"
    click obj "bCancel"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_EQ(dump.find("Dora"), dump.npos) << "the firm that was given up took her along";
  // Two new firms have been opened and left before this one. It still gets the number right behind
  // the sample's 120.
  EXPECT_TRUE(Has(dump, "(121, \"Lima\", "));
}

// Who sees the ring around "Cancel" must not lose his records.
TEST(UserEnvironment, ReturnPressesWhatHasTheFocus) {
  // Tab moves the focus in the first question, so Return cancels it and 120 records stay. The
  // second question is answered without Tab, and there Return deletes the record.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies: 120 of 120"
    click obj "Name" 1
    key backspace
    idle 10
    png question.png
    key tab
    key return
    wait "Companies: 120 of 120"
    key backspace
    key return
    wait "Companies: 119 of 119"
    key cmd+q
  )");
}

TEST(UserEnvironment, TheClipboardKeepsItsKeys) {
  SampleServer server;
  // The clipboard is opened twice, over a list with a selected row and over an open record.
  // Backspace and Return must not delete the row behind it, and neither "77" nor Clear may change
  // the record. cmd+w must close the clipboard alone, and Escape then leaves the record without a
  // question.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    click obj "Name" 1
    menu "Edit" "Show Clipboard"
    wait "Clipboard"
    key backspace
    key return
    key escape
    gone "Clipboard"
    click obj "Name" 1 x2
    wait "Entry for Companies"
    menu "Edit" "Show Clipboard"
    wait "Clipboard"
    type "77"
    menu "Edit" "Clear"
    key cmd+w
    gone "Clipboard"
    key escape
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  server.Stop();
  // The name would be gone if the row had been deleted or the keys had reached its field.
  EXPECT_TRUE(Has(server.Dump(), "\"Firm 001\""));
}

TEST(UserEnvironment, UndoTakesTheLastThingBack) {
  SampleServer server;
  // Three things are changed in turn: the name, Active and vKind. Each cmd+z takes one of them
  // back, the last one first, so after two of them only the name is still changed.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    click obj "Name" 2 x2
    wait "Entry for Companies"
    click obj "Name"
    key cmd+a
    type "Lima"
    key tab
    click obj "Active"
    click obj "vKind"
    key down
    key down
    key return
    png chosen.png
    key cmd+z
    key cmd+z
    png undone.png
    click obj "bOK"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_TRUE(Has(dump, R"((2, "Lima", 1987-03-03, "5550002", 11900, no, "customer")"));
}

// What came before it would go in its place.
TEST(UserEnvironment, UndoEndsAtARuler) {
  // With Tab the name is left before the ruler is clicked. With `idle 5` the caret is still in it
  // when the click comes. In both cases cmd+z behind the ruler must not reach back to the name.
  for (const std::string between : {"key tab", "idle 5"}) {
    SCOPED_TRACE(between);
    SampleServer server;
    ExpectCleanRun(server, R"(
      wait "Companies: 120 of 120"
      click "Tables" 90 40
      wait "People: 240 of 240"
      click obj "Name" 1 x2
      wait "Entry for People"
      click obj "Name"
      key cmd+a
      type "Zed Ray"
      )" + between + R"(
      click obj "vHours"
      key cmd+z
      click obj "bOK"
      wait "People: 240 of 240"
      key cmd+q
    )");
    server.Stop();
    EXPECT_TRUE(Has(server.Dump(), "\"Zed Ray\", "));
  }
}

TEST(UserEnvironment, APhotoTakesAPictureFile) {
  const std::string image = TestHomeFolder() + "/dot.png";
  // Four pixels make a file of far less than a thousand bytes, by which it can be told from the
  // photo that it replaces.
  std::ofstream(image, std::ios::binary) << WritePng({2, 2, {kOpaque, kOpaque, kOpaque, kOpaque}});
  SampleServer server;
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    click "Tables" 90 40
    wait "People: 240 of 240"
    click obj "Name" 1 x2
    wait "Entry for People"
    drop ")" + image + R"(" obj "Photo"
    idle 10
    click obj "bOK"
    wait "People: 240 of 240"
    key cmd+q
  )");
  // The digits stand between ", " and " bytes", so only sizes of two or three digits match. A
  // photo of 1000 bytes or more doesn't.
  server.Stop();
  // The photo before is larger.
  EXPECT_TRUE(std::regex_search(server.Dump(), std::regex("\"Anna 001\", [0-9]{2,3} bytes")));
}

// Nothing can be typed into the rows, so an empty record would be stored at once.
TEST(UserEnvironment, ARecordForAReadOnlyListIsEnteredInItsForm) {
  SampleServer server;
  // Both lists are tried. The menu opens the entry form for a firm, which is given up. Then
  // cmd+shift+/ asks the list of people in firm 7 for a row, and must open the person's form as
  // well. The last bOK closes the firm.
  ExpectCleanRun(server, R"(
    wait "Companies"
    menu "Records" "New Record in List"
    wait "Entry for Companies"
    click obj "bCancel"
    wait "Companies: 120 of 120"
    click obj "Name" 7 x2
    click obj "People" 1
    key cmd+shift+/
    move obj "Company"
    type "Dora"
    click obj "bOK"
    click obj "bCancel"  # the next one
    click obj "bOK"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  server.Stop();
  EXPECT_TRUE(Has(server.Dump(), ", 7, \"Dora\", "));
}

TEST(UserEnvironment, LeavesAnUntouchedRecordWithoutAQuestion) {
  // Going to People must close the untouched firm without a question, and quitting must do the
  // same with the person. Any question would keep the list from coming or the program from ending.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    click obj "Name" 1 x2
    wait "Entry for Companies"
    click "Tables" 90 40
    wait "People: 240 of 240"
    click obj "Name" 1 x2
    wait "Entry for People"
    key cmd+q
  )");
}

// The next one opens behind each that is stored.
TEST(UserEnvironment, LeavesAnEmptyNewRecordWithoutAQuestion) {
  SampleServer server;
  // bOK stores "Last one" and opens the next empty record, which is still open when the client
  // quits.
  ExpectCleanRun(server, R"(
    wait "Companies"
    menu 1800 2
    wait "Entry for Companies"
    click obj "Name"
    type "Last one"
    click obj "bOK"
    idle 35
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(121, \"Last one\""), dump.npos);
  // 122 is the number that the empty record would have if it had been stored on the way out.
  EXPECT_EQ(dump.find("(122, \"\""), dump.npos);
}

TEST(UserEnvironment, ASignalEndsItWhateverIsOpen) {
  // Gives up the changed firm first, then opens a page and drags on it, so that the signal finds a
  // page at work and no record.
  constexpr char kPage[] =
      "key escape\nclick obj \"bDontSave\"\nmenu 1801 5\nwait \"Chart Page\"\nidle 10\n"
      "click \"Chart Page\" 122 15\ndrag \"Chart Page\" 120 90 300 170\n";
  // The signal comes while a changed record is open, while the question about it is open, behind
  // `menu 1 1`, and on a page.
  for (const char* steps : {"", "key cmd+q\nmove obj \"bSave\"\n", "menu 1 1\n", kPage}) {
    SCOPED_TRACE(steps);
    SampleServer server({"--trace"});
    // Nothing has the title that the last line waits for. A client that outlives the signal
    // therefore fails its script.
    const std::string script =
        std::string(kChangeFirstFirm) + steps + "pause\nwait \"the program has not ended\"\n";
    // SIGTERM can be caught by a program, so the client has the chance to end in an orderly way.
    // It must use it without asking, and the check below expects that the typed name is given up.
    ExpectCleanRun(RunClientWithPause(server, script, [](pid_t client) { kill(client, SIGTERM); }));
    EXPECT_FALSE(WasSaved(server));
    EXPECT_TRUE(Has(server.Trace(), "hello(41) 2"));
  }
}

TEST(UserEnvironment, GivesUpALostServerWithRecordsOpen) {
  // Opens a person from the firm, so that there are two records to give up and not one.
  constexpr char kOpenPerson[] = "click \"Entry for\" 500 150 x2\nwait \"Entry for People\"\n";
  for (const char* steps : {"", kOpenPerson}) {
    SCOPED_TRACE(steps);
    SampleServer server;
    // "Lost" goes behind "Changed" in the firm, or into the person if one has been opened. The
    // server is gone when bOK tries to store it.
    const std::string script = std::string(kChangeFirstFirm) + steps + R"(type "Lost"
pause
      click obj "bOK"
      click obj "bquit"
      click obj "bOK"
      wait "the program has not ended"
    )";
    // The server is not started again, so there is nothing for the client to come back to. After
    // bquit and the last bOK it must end, although its records could not be stored.
    ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) { server.Kill(); }));
  }
}

TEST(UserEnvironment, EntersRowsInPlace) {
  const std::string sample = PrepareSample();
  // Must come behind PrepareSample, whose file it replaces, and before the server starts. The
  // fields are not readonly here, so the rows can be typed in.
  std::ofstream(TestHomeFolder() + "/forms/companies-list.form")
      << "form \"List\"\nmarkers header 0 detail 24 break 24 footer 24\n"
         "field ID at 6,2 40x20\nfield Name at 56,2 200x20\n";
  ServerProcess server(sample);
  // The new row takes the number, and Tab leads to the name. "Show All" leaves the row, which must
  // store it: 120 records become 121.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    menu "Records" "New Record in List"
    type "500"
    key tab
    type "Typed in its row"
    png in_place.png
    menu "Records" "Show All"
    wait "Companies: 121 of 121"
    key cmd+q
  )");
  server.Stop();
  EXPECT_TRUE(Has(server.Dump(), R"((500, "Typed in its row")"));
}

// `field`: the type of one that is empty until it is typed, and no two may be the same.
void TwoPeopleAddRows(const std::string& field, const std::string& one, const std::string& other) {
  std::ofstream(TestHomeFolder() + "/list.form")
      << "form \"List\"\nmarkers header 0 detail 24 break 24 footer 24\n"
         "field Name at 2,1 200x18\n";
  std::ofstream(TestHomeFolder() + "/entry.form")
      << "form \"Entry\"\nfield Name at 10,10 200x20\n"
         "button bFine \"OK\" at 10,40 70x20 action=accept\n"
         "button bCancel \"Cancel\" at 90,40 70x20 action=cancel key=esc\n";
  // `field` is put before " unique", so with "alpha 20" the line reads `field 1 "Name" alpha 20
  // unique`.
  ServerProcess server("database \"Firm\"\nstart user\ntable 1 \"Firms\"\n  field 1 \"Name\" " +
                       field +
                       " unique\nform 1 \"List\" output from list.form\n"
                       "form 1 \"Entry\" input from entry.form\n"
                       "user 1 \"Designer\"\nuser 2 \"Administrator\"\n");
  const std::string adds = "wait \"Firms\"\nmenu \"Records\" \"New Record in List\"\nidle 10\n";
  // The first client pauses in a new row with nothing typed. The second can't have an empty one as
  // well, since the field is unique, so it gets the entry form, where it clicks bFine. Escape
  // closes the next record there. After that the first client types its name in the row it has
  // held all the time.
  ExpectCleanRun(RunClientWithPause(server, adds + "pause\ntype " + one + R"(
    menu "Records" "Show All"
    wait "Firms: 2 of 2"
    key cmd+q
  )",
                                    [&](pid_t) {
                                      ExpectCleanRun(server, adds + "type " + other + R"(
    click obj "bFine"
    idle 10
    key escape
    wait "Firms"
    key cmd+q
  )");
                                    }));
  server.Stop();
  const std::string dump = server.Dump();
  for (const std::string& name : {one, other}) EXPECT_TRUE(Has(dump, name)) << dump;
}

TEST(UserEnvironment, TwoPeopleAddRowsWithUniqueNamesAtOnce) {
  TwoPeopleAddRows("alpha 20", "Rio", "Oslo");
}
TEST(UserEnvironment, TwoPeopleAddRowsWithUniqueNumbersAtOnce) {
  // The same with a number. Neither value is contained in the other, so one of them in the dump
  // can't pass for both.
  TwoPeopleAddRows("longint", "4713", "4714");
}

// The new one gets a number of its own at once, so it is typed in its row.
TEST(UserEnvironment, EntersRowsInPlaceAlsoWhereARecordHasNoNumber) {
  std::ofstream(TestHomeFolder() + "/list.form")
      << "form \"List\"\nmarkers header 0 detail 24 break 24 footer 24\n"
         "field ID at 6,2 40x18 readonly default=\"#N\"\nfield Name at 56,2 200x18\n";
  // Rio already has the number 0, so a new row that began with 0 would not be unique.
  std::ofstream(TestHomeFolder() + "/firms.csv") << "ID,Name\n0,Rio\n7,Oslo\n";
  ServerProcess server(
      "database \"Firm\"\nstart user\ntable 1 \"Firms\"\n  field 1 \"ID\" longint unique\n"
      "  field 2 \"Name\" alpha 20\nform 1 \"List\" output from list.form\n"
      "user 1 \"Designer\"\nuser 2 \"Administrator\"\ndata 1 from firms.csv\n");
  ExpectCleanRun(server, R"(
    wait "Firms: 2 of 2"
    menu "Records" "New Record in List"
    wait "Firms: 3 of 3"
    type "Avila"
    menu "Records" "Show All"
    idle 10
    key cmd+q
  )");
  server.Stop();
  // The number follows the highest one there is, which is Oslo's 7.
  EXPECT_TRUE(Has(server.Dump(), "(8, \"Avila\")"));
}

// To Ann, by the list in her form. A lost one has neither a person nor a locker.
void AddPass(const std::string& person, const std::string& locker, const std::string& typing,
             const std::string& added) {
  const std::string home = TestHomeFolder() + "/";
  std::ofstream(home + "person.form")
      << "form \"Entry\"\nfield Name at 10,10 120x22\n"
         "subform Passes at 10,40 300x110 table=Passes list=\"List\"\n"
         "default bFine \"OK\" at 90,170 70x20 action=accept\n";
  std::ofstream(home + "passes.form")
      << "form \"List\"\nmarkers header 0 detail 20 break 20 footer "
         "20\nfield Code at 6,2 160x16\n";
  std::ofstream(home + "pass.form")
      << "form \"Entry\"\nfield Code at 10,10 120x22\nfield Locker at 10,40 120x22\n"
         "button bAdd \"Add\" at 10,70 70x20 action=accept\n"
         "button bCancel \"Cancel\" at 90,70 70x20 action=cancel key=esc\n";
  std::ofstream(home + "people.csv") << "ID,Name\n1,Ann\n";
  // This pass is why emptiness matters: its person is 0, and so is its locker, as the file has no
  // such column. A new pass that began with the same 0 in a unique field would clash with it.
  std::ofstream(home + "passes.csv") << "Person,Code\n0,lost\n";
  std::ofstream(home + "lockers.csv") << "ID\n6\n";
  // `person` and `locker` are put right behind the types of their fields. With " unique" the first
  // line reads `field 1 "Person" longint unique -> 1.1`, and so on, while an empty text leaves the
  // field as it is.
  ServerProcess server(
      "database \"Passes\"\nstart user\ntable 1 \"People\"\n  field 1 \"ID\" longint unique\n"
      "  field 2 \"Name\" alpha 20\ntable 2 \"Passes\"\n  field 1 \"Person\" longint" +
      person + " -> 1.1 auto-one auto-many copy\n  field 2 \"Code\" alpha 20\n" +
      "  field 3 \"Locker\" longint" + locker +
      "\ntable 3 \"Lockers\"\n  field 1 \"ID\" longint unique\n"
      "form 1 \"Entry\" input from person.form\nform 2 \"List\" output from passes.form\n"
      "form 2 \"Entry\" input from pass.form\n"
      "user 1 \"Designer\" window 24 72 560 400\nuser 2 \"Administrator\"\n"
      "data 1 from people.csv\ndata 2 from passes.csv\ndata 3 from lockers.csv\n");
  // Opens Ann and adds a row, in which "X1" is the code. `typing` is what a test has to do before
  // bFine can close Ann's form, and is empty if the row is entered in the list.
  ExpectCleanRun(server, R"(
    click "People: 1 of 1" 60 30 x2
    wait obj "bFine"
    menu "Records" "Add Row"
    idle 10
    type "X1"
  )" + typing + R"(
    click obj "bFine"
    gone obj "bFine"
    key cmd+q
  )");
  server.Stop();
  // The values stand in the order of the fields: person, code and locker.
  EXPECT_TRUE(Has(server.Dump(), added));
}

TEST(UserEnvironment, AddsNoRowsToAListThatIsOnlyShown) {
  const std::string home = TestHomeFolder() + "/";
  std::ofstream(home + "person.form")
      << "form \"Entry\"\nfield Name at 10,10 120x22\n"
         "subform Log at 10,40 300x110 subtable=Log list=\"List\" readonly\n"
         "default bFine \"OK\" at 90,170 70x20 action=accept\n";
  std::ofstream(home + "log.form")
      << "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\nfield Text at 6,2 160x16\n";
  std::ofstream(home + "people.csv") << "Name\nAnn\n";
  ServerProcess server(
      "database \"Logs\"\nstart user\ntable 1 \"People\"\n  field 1 \"Name\" alpha 20\n"
      "  field 2 \"Log\" subtable { field 1 \"Text\" alpha 20 }\n"
      "form 1 \"Entry\" input from person.form\nform 1.2 \"List\" output from log.form\n"
      "user 1 \"Designer\" window 24 72 560 400\nuser 2 \"Administrator\"\n"
      "data 1 from people.csv\n");
  // The same key adds a person to a firm in another test. Here the list is readonly, so the key
  // and the text behind it must leave it without a row.
  ExpectCleanRun(server, R"(
    click "People: 1 of 1" 60 30 x2
    wait obj "bFine"
    click obj "Log"
    key cmd+shift+/
    idle 10
    type "X1"
    click obj "bFine"
    gone obj "bFine"
    key cmd+q
  )");
  server.Stop();
  // The braces hold the rows of the subtable, and there are none.
  EXPECT_TRUE(Has(server.Dump(), "(\"Ann\", { })"));
}

TEST(UserEnvironment, EntersRowsInPlaceThatBelongToTheFormAlone) {
  // Person is unique, and the lost pass has the 0. The new row still can be typed in the list, as
  // it belongs to Ann and gets her 1.
  AddPass(" unique", "", "", "(1, \"X1\", 0)");
}

TEST(UserEnvironment, AsksForTheUniqueNumberOfARowThatOnlyAnotherFormWouldFill) {
  // Here the locker must be unique and its 0 is taken, but the list shows only the code. So the
  // pass opens in its own form, where Tab leads to the locker. bAdd stores it, and Escape closes
  // the next one and goes back to Ann.
  AddPass("", " unique -> 3.1 copy", R"(
    key tab
    type "6"
    click obj "bAdd"
    idle 10
    key escape
    wait obj "bFine"
  )",
          "(1, \"X1\", 6)");
}

// Firms ("ID,Name" lines) in a list whose form is the text.
std::string FirmsInList(const std::string& firms, const std::string& form) {
  // `firms` has no header and `form` no first line, as both are added here. The records go to
  // table 1 of the small database, which has just the ID and the name.
  std::ofstream(TestHomeFolder() + "/firms.csv") << "ID,Name\n" << firms;
  std::ofstream(TestHomeFolder() + "/list.form") << "form \"List\"\n" << form;
  return std::string(ServerProcess::kSmallDatabase) +
         "form 1 \"List\" output from list.form\ndata 1 from firms.csv\n";
}

// What is typed next would go over another record, and Escape would delete that.
TEST(UserEnvironment, EntersANewRowWhereTheMethodOfTheListSortsIt) {
  ServerProcess server(FirmsInList("1,Rio\n2,Avila\n", R"(
on +1
markers header 0 detail 24 break 24 footer 24
field Name at 2,1 200x18
method <<
If (Form event=1)
Order by([Firms]Name;>)
End if
>>
)"));
  // The new record is empty when the method sorts the list, so its row need not be the last. The
  // first round gives the row up with Escape, and the second fills it. If either hit the wrong
  // row, one of the three names would be missing.
  ExpectCleanRun(server, R"(
    wait "Firms: 2 of 2"
    menu "Records" "New Record in List"
    idle 20
    key escape
    idle 20
    menu "Records" "New Record in List"
    idle 20
    type "Oslo"
    key return
    idle 20
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* name : {"Rio", "Avila", "Oslo"}) EXPECT_TRUE(Has(dump, name));
}

// The record being entered is pushed, as Query would make another one the current record, and
// popped behind the deletion. The selection is put back by its name. When the method runs again,
// firm 1 is gone and the query finds nothing to delete.
constexpr char kDeletesTheFirst[] = R"(
Copy named selection([Firms];"all")
Push record([Firms])
Query([Firms];[Firms]ID;=;1)
Delete selection([Firms])
Pop record([Firms])
Use named selection("all")
)";

// Sixty firms whose names and numbers are typed in the list. The method runs behind each name.
std::string ListWithMethod(const std::string& method) {
  std::string firms;
  for (int id = 1; id <= 60; ++id) firms += std::to_string(id) + ",Rio\n";
  // `method` comes right behind the condition and right before "End if", so it has to begin and
  // end with a line break.
  return FirmsInList(firms, R"(
markers header 0 detail 24 break 24 footer 24
field Name at 2,1 200x18
field ID at 210,1 60x18
method Name <<
If (Form event=20))" + method + "End if\n>>\n");
}

// The list follows when the row is left.
TEST(UserEnvironment, ARowAtTheEndIsEnteredToItsEndWhenItsMethodDeletesAnother) {
  ServerProcess server(ListWithMethod(kDeletesTheFirst));
  // The new row is the last of 61. Tab leaves the name, and the method deletes firm 1, by which
  // this row would move up by one. "500" must still go into the same record as "Oslo".
  ExpectCleanRun(server, R"(
    wait "Firms: 60 of 60"
    menu "Records" "New Record in List"
    idle 20
    type "Oslo"
    key tab
    idle 20
    type "500"
    png behind_deletion.png
    key return
    idle 20
    png left.png
    key cmd+q
  )");
  server.Stop();
  EXPECT_TRUE(Has(server.Dump(), "(500, \"Oslo\""));
}

// The one that shows there, wherever it is now.
TEST(UserEnvironment, TheNextRowIsEnteredBehindOneWhoseMethodMovesTheRows) {
  // The first method deletes firm 1, so the rows behind it move up and firm 6 stands where firm 5
  // was. The second sorts by name, which takes "Oslo" away from row 5 to the top, before all the
  // Rios.
  for (const char* method :
       {kDeletesTheFirst, "\nSave record([Firms])\nOrder by([Firms]Name;>)\n"}) {
    ServerProcess server(ListWithMethod(method));
    // Tab goes from the name to the number, and the second Tab to the next row. "Rome" must go to
    // firm 6 under both methods, and not to whichever record has taken the place that was counted
    // on.
    ExpectCleanRun(server, R"(
      wait "Firms: 60 of 60"
      click obj "Name" 5
      idle 40
      click obj "Name" 5
      idle 40
      key cmd+a
      type "Oslo"
      key tab
      key tab
      idle 20
      key cmd+a
      type "Rome"
      key return
      idle 20
      key cmd+q
    )");
    server.Stop();
    const std::string dump = server.Dump();
    EXPECT_TRUE(Has(dump, "(5, \"Oslo\"") && Has(dump, "(6, \"Rome\"")) << dump;
  }
}

// The row is left for it, which runs its method first.
TEST(UserEnvironment, TheWindowIsResizedWhileARowIsEntered) {
  ServerProcess server(ListWithMethod(kDeletesTheFirst));
  // The click above the window's content changes its size while "Oslo" is typed and not yet
  // stored. The method that this sets off deletes firm 1, so row 5 is no longer firm 5 when the
  // name is stored.
  ExpectCleanRun(server, R"(
    wait "Firms: 60 of 60"
    click obj "Name" 5
    idle 40
    click obj "Name" 5
    idle 40
    key cmd+a
    type "Oslo"
    click "Firms" 33 -12
    idle 20
    png resized.png
    key cmd+q
  )");
  server.Stop();
  EXPECT_TRUE(Has(server.Dump(), "(5, \"Oslo\""));
}

// The list follows the designer when the row is left.
TEST(UserEnvironment, ARowIsEnteredToItsEndWhenADesignerSavesTheList) {
  const std::string sample = PrepareSample();
  // Replaces the sample's list, so that its rows can be typed in and it has a button that the
  // designer can take away.
  std::ofstream(TestHomeFolder() + "/forms/companies-list.form")
      << "form \"List\"\nmarkers header 0 detail 24 break 24 footer 64\n"
         "field ID at 6,2 40x20\nfield Name at 56,2 200x20\n"
         "button bOld \"Old\" at 6,30 80x20\n";
  ServerProcess server(sample);
  // The text is typed in two halves, and the designer saves the list between them. The second half
  // must go on in the same cell. bOld may only disappear when "Show All" has left the row.
  const std::string user = R"(
    wait "Companies: 120 of 120"
    menu "Records" "New Record in List"
    type "500"
    key tab
    type "Typed in"
    restless
    pause
    idle 60
    type " its row"
    png typed_on.png
    menu "Records" "Show All"
    gone obj "bOld"
    png followed.png
    key cmd+q
  )";
  ExpectCleanRun(RunClientWithPause(server, user, [&](pid_t) {
    std::string steps = OpenForm("List");  // there is one row more now
    // OpenForm waits for the sample's 120 records, but the first client's new row is already
    // counted. If the text weren't there, find would give npos and replace would throw.
    steps.replace(steps.find("120 of 120"), 10, "121 of 121");
    ExpectCleanRun(server, steps + R"(
      click obj "bOld"
      key delete
      png deleted_button.png
      key cmd+s
      idle 10
      key cmd+q
    )");
  }));
  server.Stop();
  EXPECT_TRUE(Has(server.Dump(), R"((500, "Typed in its row")"));
}

// Most methods of buttons ask no event what it is. Those that do may name or hide the button.
TEST(UserEnvironment, ButtonsOfAListWaitForTheirClick) {
  ServerProcess server(FirmsInList("1,Rio\n2,Avila\n", R"(
markers header 30 detail 54 break 54 footer 54
button bAll "All" at 2,4 80x20
field Name at 2,32 200x18
button bRow "Row" at 210,32 60x18
pictbutton bBin at 90,4 20x20
button bAsks "Asks" at 120,4 60x20
method bAll <<
Apply formula([Firms];[Firms]Name:=[Firms]Name+"+"+vSeen)
>>
method bBin <<
Delete selection([Firms])
>>
method bAsks <<
If (Form event=5)
vSeen:="!"
End if
>>
method bRow <<
Delete selection([Firms])
>>
)"));
  // Only bAll is clicked. bRow and bBin would delete the firms if their methods ran before a
  // click, as these don't look at the event.
  ExpectCleanRun(server, R"(
    wait "Firms: 2 of 2"
    menu "Records" "Show All"
    idle 10
    click obj "bAll"
    idle 10
    png clicked.png
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // bAll adds "+" and vSeen. The "!" shows that the method of bAsks has run with event 5 though
  // nobody clicked it, and the single "+" that the method of bAll has run once.
  EXPECT_TRUE(Has(dump, "\"Rio+!\"") && Has(dump, "\"Avila+!\"")) << dump;
}

TEST(UserEnvironment, BringsItsWindowBackWithinReach) {
  std::string database = ServerProcess::kSmallDatabase;
  // Put at the end of the line of user 1, which gives that user a small window close to the corner
  // of the screen.
  database.insert(database.find("\nuser 2"), " window 3 50 80 60");
  ExpectCleanRun(ServerProcess(database), R"(
    wait "Firms"
    menu "Window" "Minimize"
    menu "Mode" "User"
    tree back.txt
    key cmd+q
  )");
  // The numbers are left, top, right and bottom. The window was to be 80 by 60 at 3, 50. It must
  // come back at 10, 99 and be 110 by 70.
  EXPECT_TRUE(Has(ReadScriptFile("back.txt"), "\"Firms: 0 of 0\" 10 99 120 169"));
}

TEST(UserEnvironment, ShowsWhyThereAreNoRows) {
  std::string invisible = ServerProcess::kSmallDatabase;
  // The two texts are the ends of the field lines of the small database. With " invisible" behind
  // both, the list has no field to show.
  for (const char* field : {"longint unique", "alpha 20 indexed"})
    invisible.insert(invisible.find(field) + std::string(field).size(), " invisible");
  ExpectCleanRun(ServerProcess(invisible), "wait \"Firms\"\npng no_list.png\nkey cmd+q\n");

  std::string empty = PrepareSample();
  // Takes away everything from the first record file on, so the tables and forms remain without
  // records. The double click below must then open a new one.
  empty.erase(empty.find("data 1"));
  ExpectCleanRun(ServerProcess(empty), R"(
    wait "Companies: 0 of 0"
    png no_records.png
    click "Companies" 300 300 x2
    wait "Entry for Companies"
    type "First"
    click obj "bOK"
    click obj "bCancel"
    wait "Companies: 1 of 1"
    png one_record.png
    key cmd+q
  )");
}

TEST(UserEnvironment, GoesOnWhenAnotherUserHasDeletedARow) {
  const SampleServer server;
  // Another client deletes the third firm while the first one stands at `pause`, with a list that
  // still counts 120.
  const auto deleteThirdFirm = [&server](pid_t) {
    ExpectCleanRun(server, R"(
      click obj "Name" 3
      key del
      click obj "bOK"
      wait "Companies: 119 of 119"
      key cmd+q
    )");
  };
  // The first client clicks the row of the deleted firm, which must do no harm. Only cmd+g makes
  // its list count anew.
  ExpectCleanRun(RunClientWithPause(server, R"(
    wait "Companies: 120 of 120"
pause
    click obj "Name" 3
    png deleted_row.png
    key cmd+g
    wait "Companies: 119 of 119"
    key cmd+q
  )",
                                    deleteThirdFirm));
}

TEST(UserEnvironment, AnErrorInTheMiddleOfDrawingCanBeAnswered) {
  const std::string sample = PrepareSample();
  // Appended to the sample's form. Event 1 sets the count to 0 and event 8 raises it, so the Alert
  // comes at exactly the second time. As it can't open while the list is drawn, it turns into an
  // error that Return must be able to close.
  std::ofstream(TestHomeFolder() + "/forms/people-list.form", std::ios::app)
      << "method <<\nIf (Form event=1)\nvRows:=0\nEnd if\n"
         "If (Form event=8)\nvRows:=vRows+1\nIf (vRows=2)\nAlert(\"Second\")\nEnd if\nEnd if\n>>\n";
  ExpectCleanRun(ServerProcess(sample), R"(
    click "Tables" 90 40
    wait "Runtime Error"  # no alert may open there
    png runtime_error.png
    key return
    gone "Runtime Error"
    key cmd+q
  )");
}

TEST(UserEnvironment, RemembersWhereTheUserPutItsWindows) {
  const SampleServer server;
  // The first drag takes "Tables" by its title bar, as -8 is above its content, and moves it by
  // -100 and 200. The second pulls the lower right corner of the main window in by 100 both ways.
  ExpectCleanRun(server, R"(
    wait "Tables"
    drag "Tables" 70 -8 -30 192
    drag "Companies" 733 491 633 391
    png resized.png
    tree before.txt
    key cmd+q
  )");
  // A new client of the same server, which moves nothing. What it shows can only come from what
  // the first one has left behind.
  ExpectCleanRun(server, "wait \"Tables\"\ntree after.txt\nkey cmd+q\n");
  const std::string before = ReadScriptFile("before.txt");
  EXPECT_TRUE(Has(before, "\"Tables\" 750 305 890 485"));
  // The sample's window is 740 by 498. Less 100 each way it is 640 by 398, which is 664 - 24 and
  // 525 - 127.
  EXPECT_TRUE(Has(before, "120\" 24 127 664 525"));
  EXPECT_EQ(ReadScriptFile("after.txt"), before);
}

TEST(TableList, OpensAndClosesByItsCommand) {
  // The same item closes the list and opens it again. The click on People shows that the list also
  // works after that.
  ExpectCleanRun(SampleServer(), R"(
    wait "Tables"
    menu "Records" "Tables"
    gone "Tables"
    menu "Records" "Tables"
    click "Tables" 90 40
    wait "People"
    key cmd+q
  )");
}

TEST(TableList, ScrollsUntilTheLastTableStandsAtTheBottom) {
  std::string tables = "database \"Many\"\nuser 1 \"Designer\"\nuser 2 \"Administrator\"\n";
  for (int table = 1; table <= 10; ++table)
    tables += "table " + std::to_string(table) + " \"T" + std::to_string(table) + "_\"\n" +
              "  field 1 \"Name\" alpha 20\n";
  // The same place is clicked before and after one step of the wheel, and gives T1 and then T2:
  // the list has moved by one table. The click below the thumb scrolls on to the end, where T10
  // must be the lowest.
  ExpectCleanRun(ServerProcess(tables), R"(
    wait "T1_"
    move "Tables" 90 12
    wheel -1
    click "Tables" 90 12
    wait "T2_"
    click "Tables" 132 140  # below the thumb
    click "Tables" 90 156
    wait "T10_"
    png many_tables.png
    key cmd+q
  )");
}

// Where nobody has moved it, it begins close to the screen's edges.
TEST(UserEnvironment, TheMainWindowIsWhereItWasWhenADesignerComesBack) {
  // Takes the user's stored window out of the sample, so the program has to find a place itself.
  const ServerProcess server(
      std::regex_replace(PrepareSample(), std::regex(" window 24 72 740 498"), ""));
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    tree before.txt
    menu 1702 1
    wait "Explorer"
    menu 1501 2
    wait "Companies: 120 of 120"
    idle 10
    tree after.txt
    key cmd+q
  )");
  // Cuts out the title of the main window and the numbers behind it, up to " active", as the rest
  // of the tree may differ. substr throws if there is no such title.
  const auto place = [](const std::string& tree) {
    const size_t at = tree.find("\"Companies: ");
    return tree.substr(at, tree.find(" active", at) - at);
  };
  const std::string before = place(ReadScriptFile("before.txt"));
  EXPECT_TRUE(Has(before, " 3 101 "));
  EXPECT_EQ(place(ReadScriptFile("after.txt")), before);
}

TEST(TableList, OffersTheFormsOfATableAndKeepsTheChoice) {
  const std::string sample = PrepareSample();
  std::ofstream(TestHomeFolder() + "/notes.form")
      << "form \"Notes\"\nmarkers header 0 detail 20 break 20 footer 20\n"
         "field Notes at 6,2 300x16 readonly\n";
  std::ofstream(TestHomeFolder() + "/short.form")
      << "form \"Short\"\nfield Name at 20,20 200x22\n"
         "button bBack \"Back\" at 20,60 74x20 action=cancel\n";
  const ServerProcess server(sample +
                             "form 1 \"Notes\" output from notes.form\n"
                             "form 1 \"Short\" input from short.form\n");
  // Pressing at 36 offers the forms for the list, and holding the name at 90 those for entry.
  // bReport shows that the usual entry form opens first. "Short" then takes its place while the
  // record is open, and bBack belongs to that form.
  ExpectCleanRun(server, R"(
    wait "Companies"
    press "Tables" 36 12
    png forms.png
    popup 2  # neither input forms nor those for paper are offered
    release
    click obj "Notes" 1 x2
    move obj "bReport"
    press "Tables" 90 12  # and hold
    idle 60
    popup "Short"
    release
    click obj "bBack"
    key cmd+q
  )");
  // A second client chooses nothing. The field Notes and the button bBack are there only if the
  // server has kept both choices.
  ExpectCleanRun(server, "click obj \"Notes\" 1 x2\nclick obj \"bBack\"\nkey cmd+q\n");
}

TEST(FormCommands, TurnPagesAndTellWhatTheFormIsLike) {
  const std::string text = PrepareSample();
  // The buttons are on page 0, and work on whichever page is shown: bLast is clicked on page 2 and
  // bBack on page 3. vPage and vSize each stand on one page only, so finding them tells which page
  // is open.
  std::ofstream(TestHomeFolder() + "/pages.form")
      << "form \"Pages\"\npage 0\nbutton bNext \"Next\" at 20,60 74x20\n"
         "button bLast \"Last\" at 100,60 74x20\nbutton bBack \"Back\" at 20,90 74x20 "
         "action=cancel\npage 1\nfield Name at 20,20 200x22\npage 2\n"
         "show vPage at 20,20 200x22\npage 3\nshow vSize at 20,20 200x22\n"
         "method bNext <<\nNext page\nvPage:=Current page\n>>\n"
         "method bLast <<\nGet form properties([Companies];\"Pages\";vWidth;vHeight;vPages)\n"
         "vSize:=vPages\nLast page\n>>\n";
  const ServerProcess server(text + "form 1 \"Pages\" input from pages.form\n");
  // bNext goes from page 1 to 2 and sets vPage to 2. bLast asks for the properties first, so vSize
  // is 3, the number of pages, and then goes to page 3.
  ExpectCleanRun(server, R"(
    wait "Companies"
    press "Tables" 20 12
    popup "Pages"
    release
    click obj "Name" 1 x2
    click obj "bNext"
    move obj "vPage"
    png second.png
    click obj "bLast"
    move obj "vSize"
    png third.png
    click obj "bBack"
    key cmd+q
  )");
}

TEST(ToolBar, HasTheMenuItemsWithPicturesWhereThereAreNoUserButtons) {
  ServerProcess server(PrepareSample() + "\nresource 'TBar' -128 hex 00000001\n");
  // The two pictures are told apart by what they do. The one at 42 opens something that bOK
  // closes, and the one at 10 leads from the custom menus back to the list of records.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    menu "Mode" "Custom Menus"
    wait "Custom Menus"
    idle 20
    png pictures.png
    click "ToolBar" 42 14
    click obj "bOK"
    idle 20
    click "ToolBar" 10 14
    wait "Companies: 120 of 120"
    key cmd+q
  )");
}

}  // namespace
}  // namespace zv
