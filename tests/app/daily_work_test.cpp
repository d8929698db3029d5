// What the menus of the user environment and of the database do, in the whole program.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/command_output.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// The script begins with a search that keeps 10 of the 120 firms, so that the formulas after it
// start again from the full list. The first formula assigns a name to the turnover and is refused;
// its error may come up for one firm only, after which the formula as a whole has ended. The
// second is correct and is stopped on its way through the firms.
TEST(DailyWork, SearchesByFormulaAndStopsLongWork) {
  // The server is slowed down so that the last formula is still at work when bStop is clicked. At
  // full speed it could have reached all firms by then, and the upper bound below would fail.
  SampleServer server({"--slow", "25"});
  ExpectCleanRun(server, R"(
    wait "Companies"
    menu 181 4
    wait "Search by Formula"
    click obj "vFormula"
    type "Turnover>11000"
    png formula.png
    click obj "bOK"
    wait "Companies: 10 of"
    menu 1800 5
    wait "Companies: 120"
    menu 1800 13
    wait "Formula"
    click obj "vFormula"
    type "Turnover:=Name"
    click obj "bOK"
    wait "Runtime Error"  # for the first firm only
    key return
    gone "Runtime Error"
    click obj "bOK"       # the formula has ended
    menu 1800 13
    wait "Formula"        # with the refused one, which gives way
    type "Turnover:=77777"
    click obj "bOK"
    idle 90
    png progress.png
    click obj "bStop"
    idle 35
    png question.png
    click obj "bCancel"   # he does want to stop
    menu 1800 5
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  size_t changed = 0;
  // The search goes on one character behind each hit, so a run of six sevens would count as two.
  // For the bounds below it is enough that each changed firm gives at least one hit.
  for (size_t at = dump.find("77777"); at != dump.npos; at = dump.find("77777", at + 1)) ++changed;
  // At least one firm must have its new turnover, since stopping does not take back what was
  // already stored. Fewer than 120 shows that the stop came before the last firm.
  EXPECT_GE(changed, 1u);
  EXPECT_LT(changed, 120u);
}

// The searches are told apart by their counts: 2 firms by turnover, 1 by phone, then 2 again. The
// turnover search is repeated so that the cancelled one starts from a selection of 2; a cancel
// that changed the selection would show another number. After that a record is opened and saved,
// to see that vKind can be used in the entry form again.
TEST(DailyWork, SearchesByExampleAndRunsMethods) {
  // The temporary server lives until the end of this whole statement, so it outlasts the script.
  // Tests that look at the dump afterwards need a named server instead.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    menu 181 2
    click obj "Turnover"
    type ">=11900"
    png example.png
    click obj "bOK"
    wait "Companies: 2 of"
    menu 181 2
    click obj "Phone"
    type "555-0107"  # as the form shows it; it is stored without the sign
    click obj "bOK"
    wait "Companies: 1 of"
    menu 181 2
    click obj "Turnover"
    type ">=11900"
    click obj "bOK"
    wait "Companies: 2 of"
    menu 181 2
    click obj "bCancel"
    wait "Companies: 2 of"
    click obj "Name" "Firm 001" x2
    click obj "vKind"  # the search has disabled it for its own time only
    idle 10            # until its list is open
    key p
    key return
    idle 10
    click obj "bOK"
    wait "Companies: 2 of"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Count"
    png methods.png
    click obj "bex"
    click obj "bOK"
    key cmd+q
  )");
}

// It would find all calls, whatever were typed there.
TEST(DailyWork, ASearchByExampleTakesNoTextInFieldsOfOtherTables) {
  const std::string sample = PrepareSample();
  // This puts a field of Companies on the entry form of Calls. PrepareSample has to come first,
  // because the line is appended to the form it has laid down. The stream is a temporary and
  // closes at the end of the statement, so the text is in the file before the server reads it.
  std::ofstream(TestHomeFolder() + "/forms/calls-entry.form", std::ios::app)
      << "page 0\nfield [Companies]Phone at 20,300 100x20\n";
  // The text must go to the field that has the caret and not to the Phone of the other table. As
  // no call holds "Nothing", 0 calls are found; a text taken by the foreign field would leave the
  // search without a condition.
  ExpectCleanRun(ServerProcess(sample), R"(
    wait "Companies"
    click "Tables" 90 86
    wait "Calls"
    menu 181 2
    wait "Search by Example"
    click obj "Phone"
    type "Nothing"                 # goes where the caret is
    png other_table.png
    click obj "bOK"
    wait "Calls: 0 of"
    key cmd+q
  )");
}

TEST(DailyWork, ASearchByExampleForgetsWhatWasGivenUpOnAnotherPage) {
  const std::string sample = PrepareSample();
  // Opened without append, so this form replaces the one of the sample. Name is only on page 1 and
  // Notes only on page 2, while the tabs and bOK are on page 0 and can be reached from both.
  std::ofstream(TestHomeFolder() + "/forms/companies-entry.form") << R"(form "Entry"
page 0
tabs pg at 10,100 400x22 values "Main|More" action=15
button bOK "OK" at 300,300 80x20 action=accept
page 1
field Name at 20,40 200x20
page 2
field Notes at 20,140 300x100
)";
  // The first search is given up with "Nothing" typed into Notes on the second page. The next one
  // fills in only Name and must find 1 of 120; if the old text were still a condition on the
  // hidden page, it would find none.
  ExpectCleanRun(ServerProcess(sample), R"(
    wait "Companies"
    menu 181 2
    wait "Search by Example"
    click "Search by Example" 240 112
    click obj "Notes"
    type "Nothing"
    png given_up.png
    key escape
    wait "Companies: 120"
    menu 181 2
    wait "Search by Example"
    click obj "Name"
    type "Firm 003"
    click obj "bOK"
    wait "Companies: 1 of 120"
    key cmd+q
  )");
}

// The same dialog is drawn twice, once before any record was opened and once after the entry form
// of Firm 003 was shown and left. Only the record lies between the two, so a value left over from
// it would show in the second picture.
TEST(DailyWork, ASearchByExampleShowsNothingOfTheRecordBefore) {
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    menu 181 2
    wait "Search by Example"
    click obj "Active"  # where no caret blinks
    idle 10
    png before.png
    click obj "bCancel"
    wait "Companies: 120"
    click obj "Name" "Firm 003" x2
    wait "Entry for"
    key escape
    wait "Companies: 120"
    menu 181 2
    wait "Search by Example"
    click obj "Active"  # from the choice that was given up round to it again
    click obj "Active"
    click obj "Active"
    idle 10
    png after.png
    click obj "bCancel"
    wait "Companies: 120"
    key cmd+q
  )");
  // The files are compared byte for byte, so both pictures need the same choice in Active. That is
  // why the clicks differ, one before and three after, and why each picture waits a little for the
  // drawing to end.
  EXPECT_EQ(ReadScriptFile("after.png"), ReadScriptFile("before.png"));
}

// Methods and other programs store phones with the sign, forms without it.
TEST(DailyWork, SearchesFindTextsAsTheyAreStoredAndAsFormsShowThem) {
  const std::string sample = PrepareSample();
  // Firm 121 stores its phone with the sign, while the sample stores the same number as 5550107.
  // Both firms show 555-0107 in a form, and the lists now count 121 firms.
  std::ofstream(TestHomeFolder() + "/data/companies.csv", std::ios::app)
      << "121,Firm 121,1987-12-24,555-0107,1400,yes,supplier,\n";
  // Typing 555-0107 must find both ways of storing, hence 2. With the name added, both conditions
  // have to hold and 1 is left, although the phone now ends in the wildcard @. In the last search
  // "5-0107" is no part of the stored 5550107, so that firm is found only by the text its form
  // shows, and the count is 2 again.
  ExpectCleanRun(ServerProcess(sample), R"(
    wait "Companies: 121"
    menu 181 2
    click obj "Phone"
    type "555-0107"
    click obj "bOK"
    wait "Companies: 2 of"
    menu 181 2
    click obj "Name"
    type "Firm 121"
    click obj "Phone"
    type "555-01@"
    click obj "bOK"
    wait "Companies: 1 of"
    menu 181 1
    wait "Search"
    click obj "bClearAll"
    click obj "lfields" "Phone"
    click obj "lcomp" "contains"
    click obj "rechval"
    type "5-0107"
    click obj "bOK"
    wait "Companies: 2 of"
    key cmd+q
  )");
}

// The lists show everything afterwards, whatever the methods had selected.
TEST(DailyWork, ImportsTidiesAndExportsPeople) {
  // The server has a name here because its dump is read after the client has ended.
  SampleServer server;
  const std::string fair = TestHomeFolder() + "/fair.txt";
  // Four rows are added to the fair's own file. The first three must be refused: a date that
  // begins with the year, an amount with a comma, and one that is no number. The last must be
  // taken, with its negative amount and although its line ends in a carriage return and a line
  // feed.
  std::ofstream(fair)
      << ReadTestFile(TestSourceFolder() + "/tests/support/firms/fair.txt")
      << "Ida Iso\t\t\t2004-03-08\t1.00\n"  // no month comes first
      << "Cam Comma\tFirm 001\t\t03/08/2004\t1,234.50\nNat None\tFirm 001\t\t03/08/2004\tabc\n"
      << "Min Minus\tFirm 001\t\t03/08/2004\t-1234.50\r\n";
  const std::string text = TestHomeFolder() + "/people.txt";
  const std::string variables = TestHomeFolder() + "/people.variables";
  // The answers to the file dialogs stand before the script in the order in which they are used:
  // the import reads the first path, the export writes the other two.
  std::string answers;
  for (const std::string& path : {fair, text, variables}) answers += "file \"" + path + "\"\n";
  // The import brings the firms from 120 to 123. The same number is awaited after each of the
  // three methods, because the list has to go back to all records whatever selection a method has
  // left behind.
  ExpectCleanRun(server, answers + R"(
    wait "Companies"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ImportVisitors"
    click obj "bex"
    idle 30
    png imported.png
    click obj "bOK"
    wait "Companies: 123"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" 1
    type "TidyUp"
    click obj "bex"
    idle 30
    png tidied.png
    click obj "bOK"
    wait "Companies: 123"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ExportPeople"
    click obj "bex"
    idle 30
    png exported.png
    click obj "bOK"
    wait "Companies: 123"
    png lists.png
    key cmd+q
  )");
  server.Stop();
  // The name must end its line and follow a tab, with its accented letters unharmed. The dump is
  // searched for it as well, which checks the way into the database apart from the way out.
  EXPECT_TRUE(Has(ReadTestFile(text), "\tZoë Müller\n"));
  EXPECT_FALSE(ReadTestFile(variables).empty());
  const std::string dump = server.Dump();
  EXPECT_TRUE(Has(dump, "Zoë Müller"));
  EXPECT_TRUE(Has(dump, "Northern Light"));
  // The amount was read as a number: -1234.50 in the file is stored as -1234.5.
  EXPECT_TRUE(Has(dump, "-1234.5"));
  for (const char* refused : {"Ida Iso", "Cam Comma", "Nat None"})
    EXPECT_FALSE(Has(dump, refused)) << refused;
}

// Its buttons would do nothing then.
TEST(DailyWork, TheToolBarIsDimmedWhileADialogIsOpen) {
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    idle 30
    png free.png "ToolBar"
    menu 181 1
    wait "Search"
    idle 30
    png dialog.png "ToolBar"
    click obj "bCancel"
    menu 181 2
    idle 30
    png example.png "ToolBar"
    click obj "bCancel"
    idle 30
    png free_again.png "ToolBar"
    key cmd+q
  )");
  // Each picture shows the tool bar alone. Search and Search by Example must dim it in exactly the
  // same way, and closing the last dialog must bring back the first picture.
  const std::string free = ReadScriptFile("free.png"), dimmed = ReadScriptFile("dialog.png");
  EXPECT_NE(dimmed, free);
  EXPECT_EQ(ReadScriptFile("example.png"), dimmed);
  EXPECT_EQ(ReadScriptFile("free_again.png"), free);
}

// The full phone moves on by itself, and the tab key is pressed all the same.
TEST(DailyWork, TheAmountBehindAPhoneIsStored) {
  SampleServer server;
  // After the seven digits the caret has already left the phone, and then the tab key comes. If
  // that tab moved on once more, 900 would go into the field behind the amount.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    click obj "Name" 2 x2
    wait "Entry for"
    click obj "Phone"
    key cmd+a
    type "5551234"
    key tab
    type "900"
    click obj "bOK"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // The row is looked for up to and including the amount, so the phone must be stored without a
  // sign and 900 must stand directly behind it. The dump is printed if the row is not there.
  EXPECT_NE(dump.find(R"((2, "Firm 002", 1987-03-03, "5551234", 900, )"), dump.npos) << dump;
}

// Undo goes back to fields that were left, and what is as it was needs no question.
TEST(DailyWork, TakesBackWhatWasEnteredInOtherFields) {
  SampleServer server;
  // Name and then Phone are changed, and each undo takes back one of them, the phone first. Escape
  // then closes the form at once, because nothing differs from the record any more. With the
  // photo, undo has to bring back a picture instead of a text, also after the field was left, and
  // redo is tried before the record is saved.
  ExpectCleanRun(server, R"(
    wait "Companies"
    click obj "Name" 2 x2
    wait "Entry for"
    idle 10
    click obj "Name"
    idle 5
    png before.png
    key cmd+a
    type "Another"
    key tab
    key tab
    type "5550000"
    key tab
    png entered.png
    key cmd+z
    png phone.png
    key cmd+z
    png name.png
    key escape            # without a question
    wait "Companies: 120 of 120"
    click "Tables" 90 40
    wait "People: 240 of 240"
    click obj "Name" 1 x2
    wait "Entry for"
    idle 10
    click obj "Photo"
    key backspace
    idle 5
    png deleted.png
    key cmd+z
    idle 5
    png back.png
    key escape
    wait "People: 240 of 240"
    click obj "Name" 1 x2
    wait "Entry for"
    click obj "Photo"
    key backspace
    key tab
    key cmd+z
    key tab
    key cmd+z
    idle 5
    menu 1701 2          # Redo
    click obj "bOK"
    wait "People: 240 of 240"
    key cmd+q
  )");
  server.Stop();
  // The name was typed but taken back before the form was left, so it must not have reached the
  // server.
  EXPECT_FALSE(Has(server.Dump(), "Another"));
}

// It leaves room for the tool bar all the time.
TEST(DailyWork, TheMainWindowStandsStillWhileOtherProcessesComeToTheFront) {
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    idle 30
    tree before.txt
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Count"
    click obj "cbnewprocess"
    click obj "bex"
    idle 60
    png other.png
    tree other.txt
    click obj "bOK"
    idle 60
    key cmd+q
  )");
  // Gives the line of the window tree that describes the main window, up to the word that marks it
  // as active. That word has to go, as the window is not in front in the second tree; what stands
  // before it must be equal in both.
  const auto place = [](const char* tree) {
    const std::string text = ReadScriptFile(tree);
    const size_t at = text.find("Companies: 120 of 120");
    // On the first line rfind finds no line break and gives npos; adding 1 wraps that to 0, the
    // start of the text.
    const size_t start = text.rfind('\n', at) + 1;
    const std::string line = text.substr(start, text.find('\n', at) - start);
    return line.substr(0, line.find(" active"));
  };
  // Without this, a title missing from both trees could give two empty texts, and these would pass
  // as equal.
  EXPECT_NE(place("before.txt"), "");
  EXPECT_EQ(place("before.txt"), place("other.txt"));
}

// As "Open Another Database" does, with that server filled in.
TEST(DailyWork, OpensLinksThatAreDroppedOnTheProgram) {
  const std::string file = TestHomeFolder() + "/Office.zvlink";
  // The link is 148 bytes long and mostly zeros. Its first byte is the length of the text behind
  // it, 9 characters, so 10 bytes are replaced by 10 and the size stays the same. The last byte,
  // at index 147, is set by itself.
  std::string connection(148, '\0');
  // The literal is split because a hexadecimal escape takes in all digits that follow; written as
  // one, the digits of the text would become part of the length byte.
  connection.replace(0, 10,
                     "\x9"
                     "10.0.0.77");
  connection[147] = 29;
  // Writing a std::string puts out its full size, zeros included, where a plain C string would end
  // at the first zero.
  std::ofstream(file) << connection;
  std::ofstream(TestHomeFolder() + "/letter.txt") << "no connection";
  // The script is put together around the two paths, and the quotation marks next to them belong
  // to the script. The link file and the web address must both open Connect. The letter is no
  // link, so nothing waits for Connect there and Return answers what comes up instead.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    drop ")" + file + R"(" "Companies" 300 300
    wait "Connect"
    png file.png
    tree file.txt
    click obj "bCancel"
    gone "Connect"
    drop "https://zv.example.org:8080/ZvMETHOD/Start" "Companies" 300 300
    wait "Connect"
    png page.png
    click obj "bCancel"
    gone "Connect"
    drop ")" + TestHomeFolder() + R"(/letter.txt" "Companies" 300 300
    idle 20
    png letter.png
    key return
    key cmd+q
  )");
}

TEST(DailyWork, WorksUnderTheMenusOfTheDatabase) {
  // The first choice brings up the menus of the database, whose entries are then chosen by title
  // instead of by number. Count runs once directly and once in a process of its own; both times
  // its message has to be closed before the menus can be used again.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    menu 1702 3
    idle 10
    png menus.png
    tree menus.txt
    menu "Firms" "Count"
    click obj "bOK"
    menu "Firms" "Count in a Process"
    idle 60
    click obj "bOK"
    idle 60  # until its process has given the menus back
    menu "File" "Tables"
    wait "Companies"
    clip "Nordwind"
    menu 1701 10
    wait "Clipboard"
    png clipboard.png
    key cmd+q
  )");
  const std::string menus = ReadScriptFile("menus.txt");
  EXPECT_TRUE(Has(menus, "Firms"));
  EXPECT_TRUE(Has(menus, "Count in a Process"));
}

}  // namespace
}  // namespace zv
