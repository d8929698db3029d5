// Pages in the program: in a window of their own, and in the records of a table.
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "tests/app/client_process.h"
#include "tests/app/printed_documents.h"
#include "tests/app/sample_server.h"
#include "tests/support/command_output.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Tests that use this database write the named form and data files before they construct the
// server. An area called Page goes with the picture field Page_, so what is drawn there is stored
// with the record. An area called Plan has no such field, so its page is shared by the records and
// has to be saved for all of them. Since plans.csv has no column for Page_, the records start
// without a page.
constexpr char kDatabase[] = R"(
database "Pages"
table 1 "Plans"
  field 1 "Title" alpha 20
  field 2 "Page_" picture
  field 3 "Remark" alpha 20
form 1 "Entry" input from entry.form
form 1 "List" output from list.form
form 1 "Sheet" paper from sheet.form
user 1 "Designer"
user 2 "Administrator"
data 1 from plans.csv
)";

// A test puts its files into the home folder, starts a server and lets a client work through a
// script, one step a line. What the script can't tell is checked afterwards: files that were
// saved, the printed job-00N.pdf in fFolder, or the requests in the server's trace. A "file" line
// stands before the step that opens the file dialog, and "popup" before the click on a button with
// a menu, so that the answer is ready when it is needed.
class ChartPagesTest : public PrintedDocuments {
 protected:
  // Truncates the file if it exists, which the tests rely on when they replace one of the common
  // forms. The stream is a temporary that closes at the end of the statement, so the text is
  // complete on disk before a server is started. A file that can't be opened goes unnoticed here.
  static void Write(const std::string& name, std::string_view text) {
    std::ofstream(TestHomeFolder() + "/" + name) << text;
  }
  // Of a printed document, each with a blank behind it.
  std::string WordsOf(int job) const {
    // Each run of characters that aren't letters becomes one blank, so digits, line ends and page
    // breaks can't disturb a comparison: "Lamps  4" and a line end give "Lamps ". The sed takes
    // away a blank at the very start. With "job-00" in front, the number has to be a single digit.
    return OutputOf("pdftotext -layout " + fFolder + "/job-00" + std::to_string(job) +
                    ".pdf - | tr -cs A-Za-z ' ' | sed 's/^ //'");
  }
  // Nothing but the area is on this sheet, so words found in the printed document come from the
  // page and not from a field of the form. The area ends at 310, within the detail of 340.
  static void WriteSheetOfPlan() {
    Write("sheet.form",
          "form \"Sheet\"\n"
          "markers header 0 detail 340 break 340 footer 340\n"
          "area Plan at 10,10 500x300 format=\"_Chart Page\"\n");
  }
  // Sets up the data and the three forms that kDatabase names, with the page in the area Page,
  // which belongs to a record. Tests that need another form write it after this call, or it would
  // be replaced again.
  static void WriteForms() {
    Write("plans.csv", "Title,Remark\nFirst,one\nSecond,two\n");
    // The list shows the field Page_ itself, which is the stored picture, and not an area that
    // draws the page. A row is 60 high to hold the picture of 58.
    Write("list.form",
          "form \"List\"\n"
          "markers header 0 detail 60 break 60 footer 60\n"
          "field Title at 2,1 100x18\n"
          "field Page_ at 120,1 200x58\n");
    // With "tab" the area can be reached by the keyboard: StandInRecords presses tab in Title and
    // expects the page to have the focus. Remark follows the area, so that a test can also change
    // the record outside its page.
    Write("entry.form",
          "form \"Entry\"\n"
          "field Title at 10,10 200x20\n"
          "area Page at 10,40 600x300 format=\"_Chart Page\" tab\n"
          "field Remark at 10,350 200x20\n"
          "button bCancel \"Cancel\" at 10,380 80x20 action=cancel\n"
          "button bNext \"Next\" at 200,380 80x20 action=3\n"
          "default bOK \"OK\" at 100,380 80x20 action=accept\n");
    Write("sheet.form",
          "form \"Sheet\"\n"
          "markers header 0 detail 340 break 340 footer 340\n"
          "field Title at 10,10 200x20\n"
          "area Page at 10,40 400x300 format=\"_Chart Page\"\n");
  }
  // For pages that records share. Only the entry form differs from WriteForms, so the list and the
  // sheet still show the page of a record unless the test writes its own.
  static void WriteEntryWithPlan() {
    WriteForms();
    // Has to come after WriteForms, which writes an entry.form of its own.
    Write("entry.form",
          "form \"Entry\"\n"
          "field Title at 10,10 200x20\n"
          "area Plan at 10,40 600x300 format=\"_Chart Page\" tab\n"
          "button bCancel \"Cancel\" at 10,380 80x20 action=cancel\n"
          "default bOK \"OK\" at 100,380 80x20 action=accept\n");
  }
};

// Goes through the tools of an empty page by hand. The clicks at a height of 15 choose tools, and
// what follows happens on the paper. The rectangle reaches from 120,90 to 300,170, so the drag
// from 121,130 takes it by its left edge and moves it by 59 and 30, which cmd+z takes back. Even a
// page that has been emptied again counts as changed, so quitting still asks before it discards.
TEST_F(ChartPagesTest, DrawInAWindow) {
  const SampleServer server;
  ExpectCleanRun(server, R"(
wait "Companies"
menu 1801 5
wait "Chart Page"
click "Chart Page" 122 15
drag "Chart Page" 120 90 300 170
png rectangle.png
click "Chart Page" 72 15
click "Chart Page" 140 230
type "Our customers"
png text.png
click "Chart Page" 48 15
drag "Chart Page" 121 130 180 160
png moved.png
key cmd+z
png back.png
click "Chart Page" 125 95 ctrl
idle 20
png menu.png
key down
key right
idle 20
png colours.png
key escape
tree tree.txt
click "Chart Page" 400 300
key cmd+a
key backspace
png empty.png
key cmd+q
idle 10
png question.png
click obj "vDiscard"
)");
}

// Who leaves a lost server is asked, and who comes back has his page with the next one.
TEST_F(ChartPagesTest, SurviveALostServer) {
  // Not const, since the server is killed and restarted while the client runs.
  SampleServer server;
  const std::string saved = TestHomeFolder() + "/back.pict";
  // The page is drawn before the pause and never saved. The keys of escape go back through the
  // question about leaving, until the alert offers to retry. Retrying closes the old window, and
  // the page that the menu opens next has to bring the drawing back. It is saved as a picture to
  // prove that.
  ExpectCleanRun(RunClientWithPause(server, R"(
wait "Companies: 120 of 120"
menu 1801 5
wait "Chart Page"
click "Chart Page" 122 15
drag "Chart Page" 120 90 300 170
pause
key cmd+g                      # all records, unless the client has heard of it already
move obj "bquit"
click obj "bquit"
idle 5
png asked.png
key escape
idle 5
key escape                     # leaves the alert, and the program with it
idle 5
png escaped.png
key escape
idle 5
click obj "bretry"
gone "Chart Page"
wait "Companies: 120 of 120"
menu 1801 5
wait "Chart Page"
idle 10
png back.png
file ")" + saved + R"("
menu 8194 "Save as Picture…"
idle 10
key cmd+q
wait ""
click obj "vDiscard"
)",
                                    [&](pid_t) {
                                      // Both steps happen while the script stands at its pause.
                                      // The client then finds its connection broken, but a server
                                      // is there again by the time it clicks "bretry".
                                      server.Kill();
                                      server.Restart();
                                    }));
  EXPECT_TRUE(std::filesystem::exists(saved)) << "an empty page has nothing to save";
}

// It becomes a page of its own.
TEST_F(ChartPagesTest, OfARecordComesBackAfterALostServer) {
  // Here the drawing is in the area of a record whose form can't outlive the connection. The click
  // on "bOK" runs into the lost server, and after the retry "Entry for" is gone. The drawing has
  // to turn up in the next chart page window, without its record.
  SampleServer server;
  const std::string saved = TestHomeFolder() + "/record.pict";
  ExpectCleanRun(RunClientWithPause(server, R"(
wait "Companies: 120 of 120"
click "Tables" 60 134
wait "Overviews: 4 of 4"
click obj "Title" 4 x2
wait "Entry for"
idle 20
click "Entry for" 221 94
drag "Entry for" 200 170 400 260
png in_record.png
pause
click obj "bOK"
click obj "bretry"
gone "Entry for"
wait "Companies: 120 of 120"
menu 1801 5
wait "Chart Page"
idle 10
png of_record.png
file ")" + saved + R"("
menu 8194 "Save as Picture…"
idle 10
key cmd+q
wait obj "vDiscard"
click obj "vDiscard"
)",
                                    [&](pid_t) {
                                      server.Kill();
                                      server.Restart();
                                    }));
  EXPECT_TRUE(std::filesystem::exists(saved)) << "an empty page has nothing to save";
}

// No database is open there, and the program would end with the dialog.
TEST_F(ChartPagesTest, AreAskedForWhereAServerIsChosen) {
  // The password matters: after the loss a retry leads to "Log In" instead of straight back to the
  // list, and cancelling there leads to the dialog where a server is chosen.
  ServerProcess server(
      "database \"Locked\"\n"
      "table 1 \"Firms\"\n"
      "  field 1 \"Name\" alpha 20\n"
      "user 1 \"Designer\" password \"secret\"\n"
      "user 2 \"Administrator\"\n");
  const std::string saved = TestHomeFolder() + "/kept.pict";
  // Used twice, for the first start and for the return after the address has been typed. It ends
  // with a chart page open, which is empty the first time and has to show the kept drawing the
  // second time.
  const std::string logIn = R"(
wait "Log In"
click obj "listpass" "Designer"
click obj "password"
type "secret"
key return
wait "Firms: 0"
menu 1801 5
wait "Chart Page"
idle 10
)";
  // Leaving is tried in two ways, by the button "bQuit" and by quitting the program, and both have
  // to ask about the page first. Escape returns to the dialog each time, with the page still kept.
  // The script is put together before the client starts, so server.Address() is the address from
  // before the kill, and the test needs Restart to keep it.
  ExpectCleanRun(RunClientWithPause(server, logIn + R"(
click "Chart Page" 122 15
drag "Chart Page" 120 90 300 170
pause
key cmd+g
click obj "bretry"
wait "Log In"
click obj "bCancel"
wait "Connect to a Server"
click obj "bQuit"
move obj "mess0"
png leave.png
key escape
wait "Connect to a Server"
quit 1
move obj "mess0"
key escape
wait "Connect to a Server"
click "Connect to a Server" 300 22
click obj "vAddress"
type ")" + server.Address() + R"("
click obj "vBaseName"
type "Locked"
png address.png
click obj "bOK"
)" + logIn + R"(
png kept.png
file ")" + saved + R"("
menu 8194 "Save as Picture…"
idle 10
key cmd+q
wait ""
click obj "vDiscard"
)",
                                    [&](pid_t) {
                                      server.Kill();
                                      server.Restart();
                                    }));
  EXPECT_TRUE(std::filesystem::exists(saved)) << "an empty page has nothing to save";
}

TEST_F(ChartPagesTest, ShowChartsOfTheRecordsInFront) {
  const SampleServer server;
  // Menu item 3 asks for the fields and makes a chart, where item 5 opens an empty page. The
  // update comes last on purpose: labels.png is taken after it, so the kind, the legend and the
  // labels chosen before have to survive new values.
  ExpectCleanRun(server, R"(
wait "Companies"
menu 1801 3
wait "New Chart"
type "ki"
key right
click obj "vListF" "Turnover" x2
png chosen.png
key return
wait "Chart Page"
png columns.png
click "Chart Page" 17 15       # another kind for the selected chart
wait "Kind of Chart"
click obj "type2"
click obj "vOK"
gone "Kind of Chart"
png pie.png
click "Chart Page" 200 200 right
popup "Legend…"
wait "Legend"
click obj "vrb5"
click obj "vTitle"
type "Our "
png legend.png
click obj "vOK"
click "Chart Page" 200 200 right
popup "Value Labels…"
wait "Value Labels"
popup "Outside"
click obj "vPosition"
click obj "vOK"
click "Chart Page" 200 200 right
popup "Update from Records"
png labels.png
key cmd+q
wait ""
click obj "vDiscard"
)");
}

// The list that the chart was made from isn't open then.
TEST_F(ChartPagesTest, AreUpdatedOnTheNextDay) {
  const SampleServer server;
  // Carries the chart from the first client to the second, and gives the window its name "sales",
  // by which the scripts find it.
  const std::string file = TestHomeFolder() + "/sales";
  // Quitting gets no question here, since the page has just been saved and not changed again.
  ExpectCleanRun(server, R"(
wait "Companies"
click "Tables" 90 64
wait "Invoices"
menu 1801 3
wait "New Chart"
click obj "vListF" "Paid" x2
click obj "vListF" "Amount" x2
key return
wait "Chart Page"
file ")" + file + R"("
menu 8194 "Save"
wait "sales"
key cmd+q
)");
  // This client has the chart but no list of invoices, so the first update ends in a message,
  // which return puts away. Then the list is opened and one invoice deleted, from 360 to 359, so
  // that the second update has something to change. The question when quitting confirms that it
  // did.
  ExpectCleanRun(server, R"(
wait "Companies"
menu 1801 5
wait "Chart Page"
file ")" + file + R"("
menu 8194 "Open…"
wait "sales"
click "sales" 200 200
click "sales" 200 200 right
popup "Update from Records"
idle 10
png no_records.png
key return
menu 1601 "Companies: 120 of 120"
click "Tables" 90 64
wait "Invoices: 360"
click "Invoices" 300 50
key backspace
idle 10
key return
wait "Invoices: 359"
menu 1601 "sales"
wait "sales"
click "sales" 200 200 right
popup "Update from Records"
idle 10
png updated.png
key cmd+q
wait obj "vDiscard"            # the chart has changed
click obj "vDiscard"
)");
}

TEST_F(ChartPagesTest, StandInRecords) {
  WriteForms();
  // With "--trace" the server keeps a record of the requests, in which the test looks for
  // "saverec" at the end.
  ServerProcess server(kDatabase, {"--trace"});
  // Record 1 is drawn on in the form, changed further in the larger window that "tool7" opens, and
  // accepted. Afterwards it is opened again only to look, and record 2 is drawn on and cancelled.
  // So one save is due, although three records' worth of pages were shown. The sheet is printed in
  // between and becomes job-001.
  ExpectCleanRun(server, R"(
idle 60
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
png entry.png
click obj "Title"
key tab
png focus.png
click obj "Page" "tool3"
drag "Entry for" 120 200 300 270
click obj "Page" "tool1"
click "Entry for" 130 300
type "Our partners"
png drawn.png
key escape
key escape
key escape
key escape
click obj "Page" "tool7"
wait "Page"
idle 20
drag "Page" 250 175 300 195
png large.png
click "Entry for" 400 15
idle 20
png beside.png
click obj "Remark"
type "changed "
click obj "bOK"
wait "Plans"
png list.png
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Sheet"
key return
gone "Choose a Form"
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
png again.png
click obj "bNext"
idle 10
png next.png
click obj "Page" "tool5"
drag "Entry for" 120 200 300 270
click obj "bCancel"
key cmd+q
)");
  server.Stop();
  const std::string trace = server.Trace();
  const size_t save = trace.find("saverec");
  EXPECT_NE(save, trace.npos);
  // Searches on behind the first hit. If there was none, save + 1 wraps around to 0 and this
  // search finds nothing either, so only the check above fails.
  EXPECT_EQ(trace.find("saverec", save + 1), trace.npos)
      << "neither a record that was only looked at nor one that was cancelled";
  // Text that had been drawn as an image would not come out of pdftotext. The status of a pipeline
  // is that of its last command, so 0 means that grep has found the words.
  const std::string text = "pdftotext " + fFolder + "/job-001.pdf - | grep -q 'Our partners'";
  EXPECT_EQ(std::system(text.c_str()), 0) << "as text, not as an image";
}

TEST_F(ChartPagesTest, StayInTheirRecordWhenAFileGetsACopy) {
  WriteForms();
  ServerProcess server(kDatabase, {"--trace"});
  const std::string copy = TestHomeFolder() + "/copy";
  // "Save As…" writes a file, but must not turn the page into the page of that file. It still
  // belongs to the record, so "bOK" has to store it there.
  ExpectCleanRun(server, R"(
idle 60
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
click obj "Page" "tool3"
drag "Entry for" 120 200 300 270
file ")" + copy + R"("
popup "Save As…"
click obj "Page" "menu1"
idle 20
png copied.png
click obj "bOK"
wait "Plans"
key cmd+q
)");
  server.Stop();
  EXPECT_TRUE(std::filesystem::exists(copy));
  // The copy alone would not show that the record was stored, so the trace is asked too.
  EXPECT_NE(server.Trace().find("saverec"), std::string::npos);
}

TEST_F(ChartPagesTest, AreOnlyLookedAtWhileOthersHaveTheRecord) {
  WriteForms();
  ServerProcess server(kDatabase, {"--trace"});
  // Leaves the client with record 1 open, which keeps the record from others until the form is
  // closed.
  constexpr char kOpen[] = R"(
idle 60
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
)";
  // Runs as a second client while the first one waits at its pause with the record open. Return
  // puts away the message about that. The drag is then tried on a page that can't be changed, and
  // even "bOK" must not send the record.
  const auto other = [&](pid_t) {
    ExpectCleanRun(server, R"(
idle 60
wait "Plans"
click obj "Title" 1 x2
idle 60
key return
wait "Entry for"
click obj "Page" "tool3"
drag "Entry for" 120 200 300 270
png locked.png
click obj "bOK"
wait "Plans"
key cmd+q
)");
  };
  ExpectCleanRun(RunClientWithPause(server, std::string(kOpen) + R"(
pause
click obj "bCancel"
key cmd+q
)",
                                    other));
  server.Stop();
  // The first client cancels and the second one could only look, so neither has a reason to save.
  EXPECT_EQ(server.Trace().find("saverec"), std::string::npos);
}

// The records are searched in the dialog; lists and the page are as before afterwards.
TEST_F(ChartPagesTest, PrintASheetForEachRecord) {
  const SampleServer server;
  // The search narrows 120 firms to the partners, but for the printing alone: "same page.png"
  // compares the page with its picture from before, and the list of companies has to show 120 of
  // 120 again.
  ExpectCleanRun(server, R"(
wait "Companies: 120 of 120"
click "Tables" 60 134
wait "Overviews: 4 of 4"
click obj "Title" 4 x2
wait "Entry for"
click "Entry for" 300 350
idle 20
png page.png
popup "Print for Records…"
click obj "Page" "menu1"
wait "Print for Records"
click obj "vList" "Companies"
click obj "vSearch"
wait "Search"
click obj "lfields" "Kind"
click obj "rechval"
type "partner"
png search.png
click obj "bOK"
gone "Search"
wait "Print for Records"
png records.png
click obj "vOK"
gone "Print for Records"
idle 5
gone "Printing"
wait "Entry for"
idle 20
same page.png
key escape
wait "Overviews: 4 of 4"
click "Tables" 60 14
wait "Companies: 120 of 120"
key cmd+q
)");
  // There are 40 partners, and each gets a sheet with one such line. grep -c counts lines, not
  // hits, and ends its number with a line break.
  EXPECT_EQ(OutputOf("pdftotext " + fFolder + "/job-001.pdf - | grep -c 'Thank you, Firm'"),
            "40\n");
}

// Its method looks for others of the same table. Neither the sheets nor the method that prints them
// go on with those.
TEST_F(ChartPagesTest, PrintASheetForEachRecordWhateverTheirFormulasLookFor) {
  const std::string database =
      PrepareSample() + "\nmethod \"Colleagues\" from methods/colleagues.txt\n";
  // Evaluating this formula replaces the selection of people by those with the same firm, which
  // are two. If that selection stayed, the printing would go on with them instead of the ten it
  // was started for. The stream makes no folders, so methods/ has to exist by now.
  std::ofstream(TestHomeFolder() + "/methods/colleagues.txt")
      << "$firm:=[People]Company\nQuery([People];[People]Company;=;$firm)\n"
         "$0:=Records in selection([People])\n";
  // The reference goes in at 8 before the field goes in at 4, because an insertion moves what is
  // behind it. In "No.  of ." position 8 is just before the last point and 4 is between the two
  // blanks, so person 231 gives "No. 231 of 2." The last query turns the number of people still
  // selected into a number of firms: 10 if the selection was kept, 2 if the formula's own had
  // remained.
  std::ofstream(TestHomeFolder() + "/methods/report.txt") << R"lines(
Declare text array(aMethods;1)
aMethods{1}:="Colleagues"
Set allowed methods(aMethods)
Query([People];[People]ID;>;230)
$page:=New chart page
$text:=New chart text($page;30;20;500;50;"No.  of .")
Insert chart reference($page;$text;8;8;"Colleagues";"")
Insert chart field($page;$text;4;4;2;1;"")
Print chart page($page;0;0)
Print chart page for records($page;2;0;0)
Close chart page($page)
Query([Companies];[Companies]ID;<=;Records in selection([People]))
)lines";
  // The list with 10 of 120 firms shows that the method went on with its own selection. The server
  // is a temporary that lives until the client has finished.
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + ExecuteMethod("Report") +
                                              "wait \"Companies: 10 of 120\"\nkey cmd+q\n");
  // The single page, printed first, is job-001, so the sheets of the records are the second
  // document.
  const std::string sheets = Text("job-002");
  for (int id = 231; id <= 240; ++id)
    EXPECT_NE(sheets.find("No. " + std::to_string(id) + " of 2."), sheets.npos) << sheets;
}

// Also while the list of the firms is open, whose highlighted one stays so. A firm that can't be
// read ends the printing.
TEST_F(ChartPagesTest, PrintEachPersonWithHisFirm) {
  const std::string database = PrepareSample() + "\nmethod \"Hear\" from methods/hear.txt\n";
  // As the error method it only sets a variable, so a firm that can't be read ends the printing
  // without a message that the script would have to answer.
  std::ofstream(TestHomeFolder() + "/methods/hear.txt") << "vHeard:=1\n";
  std::ofstream(TestHomeFolder() + "/methods/report.txt") << R"lines(
Set error method("Hear")
Query([People];[People]ID;>;230)
$page:=New chart page
$text:=New chart text($page;30;20;500;50;"Of .")
Insert chart field($page;$text;4;4;1;2;"")
Print chart page for records($page;2;0;0)
Close chart page($page)
)lines";
  // The same steps before and after the pause, once with the firms readable and once with a
  // refusal.
  const std::string run = ExecuteMethod("Report") + "wait \"Tables\"\nidle 20\n";
  const ServerProcess server(database);
  // Execute Method is opened and left once before marked.png is taken, so that the windows are in
  // the state in which a run of the report leaves them. "same" then compares the list with its
  // highlighted firm after the first printing.
  ExpectCleanRun(RunRefusedClient(server,
                                  R"(
        wait "Companies: 120 of 120"
        click obj "Name" 3
        menu 1703 3
        wait "Execute Method"
        key escape
        wait "Tables"
        idle 20
        png marked.png
      )" + run + "same marked.png\npause\n" +
                                      run + "key cmd+q\n",
                                  {"2 -10605 5 1"}));
  const std::string sheets = Text("job-001");
  // People 231 to 240 belong to firms 116 to 120, two to each, so every one of these names has to
  // appear twice. A firm that was read once and then kept for the next people would upset the
  // counts.
  for (int firm = 116; firm <= 120; ++firm)
    EXPECT_EQ(Count(sheets, "Firm " + std::to_string(firm)), 2) << sheets;
  // The second run was stopped by the refused firm, and must not leave a document with the sheets
  // up to there.
  EXPECT_FALSE(std::filesystem::exists(fFolder + "/job-002.pdf"));
}

// The dialog can't show formats that differ, and takes none of them away.
TEST_F(ChartPagesTest, KeepFormatsThatNobodyHasChanged) {
  // Steps that insert one field and give it a format. The click at 700,450 meets empty paper and
  // drops the selection, so the format reaches the new field and not the one inserted before.
  const auto insert = [](const std::string& field, const std::string& format) {
    return "click \"Chart Page\" 700 450\nmenu \"Fields\" \"Insert Field…\"\n"
           "wait obj \"vListFields\"\nclick obj \"vListTables\" \"Companies\"\n"
           "click obj \"vListFields\" \"" +
           field +
           "\"\nclick obj \"vOK\"\ngone obj \"vListFields\"\n"
           "menu \"Fields\" \"Format…\"\nwait obj \"vFormat\"\nclick obj \"vFormat\"\n"
           "key cmd+a\ntype \"" +
           format + "\"\nclick obj \"vOK\"\ngone obj \"vFormat\"\nidle 10\n";
  };
  const SampleServer server;
  // Both fields are selected and have different formats, and the dialog is accepted without
  // typing. If it wrote back what it shows, at least one format would be lost and the page would
  // no longer match formats.png. The record is opened first so that the fields have values to be
  // formatted.
  ExpectCleanRun(server, R"(
wait "Companies"
click obj "Name" 3 x2
wait "Entry for"
menu "Tools" "Chart Page"
wait "Chart Page"
idle 10
)" + insert("Turnover", "###,##0.00 EUR") +
                             insert("Rating", "##0 points") + R"(
click "Chart Page" 700 450
key cmd+a
idle 10
png formats.png
menu "Fields" "Format…"
wait obj "vFormat"
click obj "vOK"
gone obj "vFormat"
idle 10
same formats.png
quit
click obj "vDiscard"
)");
}

// An area without a field has the same page in each record.
TEST_F(ChartPagesTest, ShowOneForAllRecords) {
  WriteEntryWithPlan();
  const ServerProcess server(kDatabase);
  const std::string saved = TestHomeFolder() + "/all.pict";
  // After "Save for All Records" the form is cancelled, which must not take the page back, since
  // it isn't part of the record. Opening the record anew loads the page again, and the picture is
  // saved from that.
  const std::string script = R"(
idle 60
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
click obj "Plan" "tool3"
drag "Entry for" 120 200 300 270
click "Entry for" 400 300
popup "Save for All Records"
click obj "Plan" "menu1"
idle 10
click obj "bCancel"
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
click "Entry for" 400 300
idle 10
file )" + saved + R"(
popup "Save as Picture…"
click obj "Plan" "menu1"
idle 10
click obj "bCancel"
wait "Plans"
key cmd+q
)";
  ExpectCleanRun(server, script);
  EXPECT_TRUE(std::filesystem::exists(saved));  // an empty page has nothing to save
}

// What was saved with the page is what the records were then.
TEST_F(ChartPagesTest, PrintTheRecordsAsTheyAreNow) {
  Write("plans.csv", "Title,Amount\nFirst,10\nSecond,20\n");
  Write("list.form",
        "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
        "field Title at 2,1 100x18\n");
  Write("entry.form",
        "form \"Entry\"\n"
        "field Title at 10,10 200x20\n"
        "field Amount at 220,10 100x20\n"
        "area Plan at 10,40 600x300 format=\"_Chart Page\" tab\n"
        "button bCancel \"Cancel\" at 10,380 80x20 action=cancel\n"
        "default bOK \"OK\" at 100,380 80x20 action=accept\n");
  WriteSheetOfPlan();
  const ServerProcess server(R"(
database "Pages"
table 1 "Plans"
  field 1 "Title" alpha 20
  field 2 "Amount" longint
form 1 "Entry" input from entry.form
form 1 "List" output from list.form
form 1 "Sheet" paper from sheet.form
user 1 "Designer"
user 2 "Administrator"
data 1 from plans.csv
)");
  // The chart is made and saved while the second amount is 20. The amount becomes 700 only after
  // that, so a print of the values saved with the page would still show 20.
  ExpectCleanRun(server, R"(
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
popup "New Chart…"
click obj "Plan" "menu4"
wait "New Chart"
click obj "vListF" "Title" x2
click obj "vListF" "Amount" x2
key return
gone "New Chart"
popup "Save for All Records"
click obj "Plan" "menu1"
idle 10
click obj "bCancel"
wait "Plans"
click obj "Title" 2 x2
wait "Entry for"
click obj "Amount"
key cmd+a
type "700"
click obj "bOK"
wait "Plans"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Sheet"
key return
gone "Choose a Form"
wait "Plans"
key cmd+q
)");
  // The sheet has no field for the amount, so 700 can only come from the chart.
  EXPECT_NE(Text("job-001").find("700"), std::string::npos);
}

// The same area shows them all, and drawing a row doesn't make the others old.
TEST_F(ChartPagesTest, StandInTheRowsOfLists) {
  WriteEntryWithPlan();
  // Replaces the list that WriteEntryWithPlan has written, so it has to follow that call. The area
  // is in the detail and is drawn once for each row.
  Write("list.form",
        "form \"List\"\n"
        "markers header 0 detail 170 break 170 footer 170\n"
        "field Title at 2,1 100x18\n"
        "area Plan at 120,2 400x160 format=\"_Chart Page\"\n");
  const ServerProcess server(kDatabase);
  // The field is placed on the shared page while record 1 is open, but in the list each row has to
  // show its own title.
  ExpectCleanRun(server, R"(
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
popup "Insert Field…"
click obj "Plan" "menu6"
wait obj "vListFields" "Title"
click obj "vListFields" "Title"
click obj "vOK"
gone obj "vListFields"
popup "Save for All Records"
click obj "Plan" "menu1"
idle 10
click obj "bCancel"
wait "Plans"
png rows.png
key cmd+q
)");
}

// The message covers the list, which is drawn again behind it.
TEST_F(ChartPagesTest, TellOnceOfFormulasThatFailInTheRowsOfLists) {
  WriteEntryWithPlan();
  Write("list.form",
        "form \"List\"\n"
        "markers header 0 detail 110 break 110 footer 110\n"
        "field Title at 2,1 100x18\n"
        "area Plan at 120,2 400x100 format=\"_Chart Page\"\n");
  // The server calls no method from a text on a page unless it is allowed, so Tell is allowed as
  // the database starts.
  Write("start.txt",
        "Declare text array(aAllowed;1)\naAllowed{1}:=\"Tell\"\nSet allowed methods(aAllowed)\n");
  // The formula works for "First" and fails for "Second", where it reads element 7 of an array of
  // two. So the page can be made in record 1 without an error, and the list has one row that
  // fails.
  Write("tell.txt",
        "Declare text array(aTexts;2)\n$0:=[Plans]Title\n"
        "If ($0=\"Second\")\n$0:=aTexts{7}\nEnd if\n");
  const ServerProcess server(std::string(kDatabase) +
                             "method \"Startup\" from start.txt\nmethod \"Tell\" from tell.txt\n");
  // Makes the text "Tell" into a value on the page and saves it for all records, for the next
  // client to find.
  ExpectCleanRun(server, R"(
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
idle 10
click obj "Plan" "tool1"
click "Entry for" 160 160
type "Tell"
key cmd+a
popup "Turn Text into Value"
click obj "Plan" "menu6"
idle 10
popup "Save for All Records"
click obj "Plan" "menu1"
idle 10
click obj "bCancel"
wait "Plans"
key cmd+q
)");
  // A new client meets the failing row as soon as it draws its list. Closing the message uncovers
  // the list and draws it again, which would bring the message back if the failure weren't
  // remembered. The idle time after "gone" gives it the chance to do so.
  ExpectCleanRun(server, R"(
wait obj "bContinue"
png message.png
click obj "bContinue"
gone obj "bContinue"
idle 20
png rows.png
key cmd+q
)");
}

// The related records of one firm aren't those of the next, nor what a method has looked at before
// it selected others.
TEST_F(ChartPagesTest, ShowWhatIsRelatedToEachRecord) {
  Write("firms.csv", "ID,Name\n1,First\n2,Second\n3,Third\n4,Fourth\n");
  // Chosen so that the firms can't be mistaken for each other: one order, two orders, none at all,
  // and two of which the form's method selects one.
  Write("orders.csv", "Firm,Item,Amount\n1,Lamps,4\n2,Chairs,5\n2,Paper,6\n4,Tools,7\n4,Desks,8\n");
  Write("list.form",
        "form \"List\"\nmarkers header 0 detail 160 break 160 footer 160\n"
        "field Name at 2,1 100x18\n"
        "area Plan at 110,1 400x150 format=\"_Chart Page\"\n");
  // For firm 4 the method first counts the objects, which makes it look at the page, and only then
  // selects the desks. What the page knows of the related orders by then is out of date, and
  // printing has to use the new selection.
  Write("entry.form",
        "form \"Entry\"\n"
        "field Name at 10,10 200x20\n"
        "area Plan at 10,40 600x300 format=\"_Chart Page\" tab\n"
        "button bCancel \"Cancel\" at 10,380 80x20 action=cancel\n"
        "button bNext \"Next\" at 200,380 80x20 action=3\n"
        "method <<\n"
        "If ((Form event=1) & ([Firms]ID=4))\n"
        "$count:=Count chart objects(Plan;-1)\n"
        "Query([Orders];[Orders]Item;=;\"Desks\")\n"
        "End if\n"
        ">>\n");
  WriteSheetOfPlan();
  const ServerProcess server(R"(
database "Pages"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
table 2 "Orders"
  field 1 "Firm" longint -> 1.1 auto-one auto-many
  field 2 "Item" alpha 20
  field 3 "Amount" longint
form 1 "Entry" input from entry.form
form 1 "List" output from list.form
form 1 "Sheet" paper from sheet.form
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from orders.csv
)");
  // The waiting behind the click lets a document be finished before the next step, as the checks
  // depend on the order in which they are numbered.
  constexpr char kPrint[] = "idle 10\npopup \"Print…\"\nclick obj \"Plan\" \"menu1\"\nidle 35\n";
  std::string script = R"(
wait "Firms"
click obj "Name" 1 x2
wait "Entry for"
popup "New Chart…"
click obj "Plan" "menu4"
wait "New Chart"
click obj "vListT" "Orders"
click obj "vListF" "Item" x2
click obj "vListF" "Amount" x2
key return
gone "New Chart"
)";
  // Goes on to the next firm and prints its page, so that documents 1 to 4 belong to firms 1 to 4.
  const std::string next = std::string("click obj \"bNext\"\n") + kPrint;
  script += kPrint + next;  // also before it is saved
  script += "popup \"Save for All Records\"\nclick obj \"Plan\" \"menu1\"\n" + next + next;
  // The list is left and opened again so that it takes the newly saved page. It is pictured before
  // and after the form of firm 1 was open in front of it, and the sheets of the four firms are
  // printed last, as document 5.
  script += R"(
click obj "bCancel"
wait "Firms"
click "Tables" 60 39
wait "Orders"
click "Tables" 60 14
wait "Firms"                   # whose list has the page now
click obj "Name" 1
idle 40
png rows.png
click obj "Name" 1 x2
wait "Entry for"
click obj "bCancel"
wait "Firms"
idle 40
png behind_first.png
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Sheet"
key return
gone "Choose a Form"
wait "Firms"
key cmd+q
)";
  ExpectCleanRun(server, script);
  EXPECT_EQ(WordsOf(1), "Lamps ");
  EXPECT_EQ(WordsOf(2), "Chairs Paper ");
  // Firm 3 has no orders, and must not show those of firm 2, which was in front before it.
  EXPECT_EQ(WordsOf(3), "No records ");
  EXPECT_EQ(WordsOf(4), "Desks ");
  // Tools is back here: the sheet doesn't run the method of the entry form, so firm 4 has both of
  // its orders again.
  EXPECT_EQ(WordsOf(5), "Lamps Chairs Paper No records Tools Desks ");
  // Having a record open must not change what the rows behind it show.
  EXPECT_TRUE(ReadScriptFile("rows.png") == ReadScriptFile("behind_first.png"));
}

// Fields on a page show the record in front, whoever draws, looks or prints: also on a page that
// is not saved yet, and in a window beside the record.
TEST_F(ChartPagesTest, ShowTheFieldsOfEachRecord) {
  WriteForms();
  Write("entry.form",
        "form \"Entry\"\n"
        "field Title at 10,10 200x20\n"
        "area Plan at 10,40 600x300 format=\"_Chart Page\" tab\n"
        "button bCancel \"Cancel\" at 10,380 80x20 action=cancel\n"
        "button bNext \"Next\" at 200,380 80x20 action=3\n"
        "default bOK \"OK\" at 100,380 80x20 action=accept\n");
  WriteSheetOfPlan();
  const ServerProcess server(kDatabase);
  // Answers the dialog for a field, which is the same for the area in the form and for the page in
  // a window.
  constexpr char kChooseTitle[] = R"(
wait obj "vListFields" "Title"
click obj "vListFields" "Title"
click obj "vOK"
gone obj "vListFields"
)";
  constexpr char kPrint[] = "idle 10\npopup \"Print…\"\nclick obj \"Plan\" \"menu1\"\nidle 35\n";
  // Five documents are printed: the unsaved page in records 1 and 2, the sheet for both records,
  // and the window twice. The window is opened beside record 1, which then moves on to record 2,
  // so the window has to follow. Its last print comes after the form was cancelled.
  const std::string script =
      std::string("wait \"Plans\"\nclick obj \"Title\" 1 x2\nwait \"Entry for\"\n") +
      "popup \"Insert Field…\"\nclick obj \"Plan\" \"menu6\"\n" + kChooseTitle + kPrint +
      "click obj \"bNext\"\n" + kPrint + R"(
popup "Save for All Records"
click obj "Plan" "menu1"
idle 10
click obj "bCancel"
wait "Plans"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Sheet"
key return
gone "Choose a Form"
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
menu "Tools" "Chart Page"
wait "Chart Page"
idle 20
menu "Fields" "Insert Field…"
)" + kChooseTitle +
      R"(
click "Entry for" 500 20
idle 10
click obj "bNext"
idle 20
menu "Window" "Chart Page 1"
idle 20
menu "Page" "Print…"
idle 40
click "Entry for" 500 20
idle 10
click obj "bCancel"
idle 20
menu "Window" "Chart Page 1"
idle 20
menu "Page" "Print…"
idle 40
key cmd+w
idle 10
click obj "vDiscard"
gone "Chart Page"
wait "Plans"
key cmd+q
)";
  ExpectCleanRun(server, script);
  EXPECT_EQ(WordsOf(1), "First ");
  EXPECT_EQ(WordsOf(2), "Second ");
  EXPECT_EQ(WordsOf(3), "First Second ");
  EXPECT_EQ(WordsOf(4), "Second ") << "the window beside the record";
  EXPECT_EQ(WordsOf(5), "Second ") << "the record's form has closed";
}

// Lists and reports show the page as it is stored.
TEST_F(ChartPagesTest, AreStoredWithTheNewValuesOfTheirRecord) {
  WriteForms();
  // Shows the stored picture in Page_ instead of an area, which would draw the page with current
  // values and so hide a picture that is out of date.
  Write("sheet.form",
        "form \"Sheet\"\n"
        "markers header 0 detail 340 break 340 footer 340\n"
        "field Page_ at 10,10 400x300 format=\"-----\"\n");
  ServerProcess server(kDatabase, {"--trace"});
  // One visit to record 1 that ends with "bOK", whether or not the work in between has changed
  // something.
  const auto change = [](const std::string& work) {
    return "wait \"Plans\"\nclick obj \"Title\" 1 x2\nwait \"Entry for\"\nidle 10\n" + work +
           "click obj \"bOK\"\nwait \"Plans\"\nidle 10\n";
  };
  // Three visits: the field is put on the page, then only the title is changed, then nothing. The
  // second one has to store a new picture although nobody has touched the page itself.
  ExpectCleanRun(server, change(R"(
popup "Insert Field…"
click obj "Page" "menu6"
wait obj "vListFields" "Title"
click obj "vListFields" "Title"
click obj "vOK"
gone obj "vListFields"
)") + change("click obj \"Title\"\nkey cmd+a\ntype \"Changed\"\n") +
                             change("") + R"(
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Sheet"
key return
gone "Choose a Form"
wait "Plans"
key cmd+q
)");
  server.Stop();
  EXPECT_NE(Text("job-001").find("Changed"), std::string::npos);
  const std::string trace = server.Trace();
  size_t stored = 0;
  // Stepping past each hit is needed, or find would return the same one forever. The two expected
  // are for the inserted field and for the changed title.
  for (size_t at = 0; (at = trace.find("saverec", at)) != trace.npos; ++at) ++stored;
  EXPECT_EQ(stored, 2u) << "who only looks at a record changes nothing";
}

// The form closes in any case, so the page is saved for all records, or given up on purpose.
TEST_F(ChartPagesTest, AreSavedForAllRecordsWhenTheirFormCloses) {
  WriteEntryWithPlan();
  const ServerProcess server(kDatabase);
  const std::string saved = TestHomeFolder() + "/all.pict";
  // Accepting the record doesn't save a shared page, so "bOK" leads to a question. Escape doesn't
  // settle it, and "vOk" can still be clicked afterwards. The picture is taken from record 2,
  // where nothing was drawn, to show that the page was saved for both.
  ExpectCleanRun(server, R"(
idle 60
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
click obj "Plan" "tool3"
drag "Entry for" 120 200 300 270
click obj "bOK"
idle 10
png question.png
key escape
idle 10
click obj "vOk"
wait "Plans"
click obj "Title" 2 x2
wait "Entry for"
idle 10
file )" + saved + R"(
popup "Save as Picture…"
click obj "Plan" "menu1"
idle 10
click obj "bCancel"
wait "Plans"
key cmd+q
)");
  EXPECT_TRUE(std::filesystem::exists(saved));  // an empty page has nothing to save
}

// Whoever has drawn meanwhile doesn't lose it to the next one who saves.
TEST_F(ChartPagesTest, ForAllRecordsReplaceOnlyWhatTheirUserHasSeen) {
  WriteEntryWithPlan();
  const ServerProcess server(kDatabase);
  const auto open = [](const std::string& record) {
    return "wait \"Plans\"\nclick obj \"Title\" " + record + " x2\nwait \"Entry for\"\n";
  };
  // Exports the page of the open record, so that what two clients see can be compared as files.
  const auto saveTo = [](const std::string& name) {
    return "file " + TestHomeFolder() + "/" + name +
           "\npopup \"Save as Picture…\"\nclick obj \"Plan\" \"menu1\"\nidle 10\n";
  };
  const std::string end = "click obj \"bCancel\"\nwait \"Plans\"\nkey cmd+q\n";
  // This client has loaded the page before the other one saves, so its view is out of date when it
  // accepts. Return agrees to save and meets a second question, whether to replace what the other
  // has drawn. Escape declines that and leads back to the first, where the drawing is discarded.
  const std::string slow = open("1") + R"(
click obj "Plan" "tool3"
drag "Entry for" 120 200 300 270
pause
click obj "bOK"
idle 10
png save.png
key return
idle 10
png replace.png
key escape
idle 10
png again.png
click obj "vDiscard"
wait "Plans"
key cmd+q
)";
  // During the pause the second client draws something else from record 2, saves it for all
  // records and keeps a picture of it as drawn.pict.
  ExpectCleanRun(RunClientWithPause(server, slow, [&](pid_t) {
    ExpectCleanRun(server, open("2") + "click obj \"Plan\" \"tool3\"\n" +
                               "drag \"Entry for\" 150 180 200 200\nclick \"Entry for\" 400 300\n" +
                               "popup \"Save for All Records\"\nclick obj \"Plan\" \"menu1\"\n" +
                               "idle 10\n" + saveTo("drawn.pict") + end);
  }));
  ExpectCleanRun(server, open("2") + saveTo("left.pict") + end);
  // cmp is silent only if both files exist and are equal, byte for byte. With 2>&1 a missing file
  // gives output too, so it can't pass for a match.
  EXPECT_EQ(OutputOf("cd " + TestHomeFolder() + " && cmp left.pict drawn.pict 2>&1"), "");
}

// Users are kept from changing such a page, methods aren't.
TEST_F(ChartPagesTest, AreStoredWhateverMethodsDrawOnThem) {
  WriteForms();
  // The button first closes the page to the user and then draws on it, so a page that is saved
  // only if its user could have changed it would lose the text.
  Write("entry.form",
        "form \"Entry\"\n"
        "field Title at 10,10 200x20\n"
        "area Page at 10,40 600x300 format=\"_Chart Page\" tab\n"
        "button bDraw \"Draw\" at 200,380 80x20\n"
        "default bOK \"OK\" at 100,380 80x20 action=accept\n"
        "method bDraw <<\n"
        "Set chart page enterable(Page;0;0)\n"
        "$text:=New chart text(Page;10;50;200;70;\"By a method\")\n"
        ">>\n");
  ServerProcess server(kDatabase, {"--trace"});
  ExpectCleanRun(server, R"(
idle 60
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
click obj "bDraw"
idle 10
png drawn.png
click obj "bOK"
wait "Plans"
key cmd+q
)");
  server.Stop();
  EXPECT_NE(server.Trace().find("saverec"), std::string::npos);
}

// They show what methods draw there, and nothing else; nobody can change it.
TEST_F(ChartPagesTest, ShowWhatMethodsDrawInPlainAreas) {
  WriteForms();
  // A plain chart area without the page format, and so without its tools. The count keeps the
  // method from drawing the box and the text again when it runs once more.
  Write("entry.form",
        "form \"Entry\"\n"
        "field Title at 10,10 200x20\n"
        "chart vDrawn at 10,40 400x200\n"
        "button bCancel \"Cancel\" at 10,380 80x20 action=cancel\n"
        "method <<\n"
        "If (Count chart objects(vDrawn;-1)=0)\n"
        "$box:=New chart rectangle(vDrawn;10;10;100;40;0)\n"
        "$text:=New chart text(vDrawn;10;50;200;70;\"Plan\")\n"
        "End if\n"
        ">>\n");
  const ServerProcess server(kDatabase);
  // After the first picture the script tries a drag, a right click and backspace on the drawing.
  // None of them may select, move or delete an object, which touched.png shows.
  ExpectCleanRun(server, R"(
idle 60
wait "Plans"
click obj "Title" 1 x2
wait "Entry for"
idle 20
png plain.png
drag "Entry for" 60 90 200 200
idle 5
click "Entry for" 60 100 right
idle 5
key backspace
idle 5
png touched.png
click obj "bCancel"
wait "Plans"
key cmd+q
)");
}

// What one page publishes shows on another one, and follows when the first is saved.
TEST_F(ChartPagesTest, ShowPartsOfOthers) {
  const SampleServer server;
  // The second page is exported once with the edition as published, and again after the first page
  // has a line of 4 pt and has been saved. Nothing is done to the second page in between but bring
  // it to the front.
  ExpectCleanRun(server, R"(
wait "Companies"
menu 1801 5
wait "Chart Page 1"
click "Chart Page 1" 122 15
drag "Chart Page 1" 60 90 180 140
menu 8199 "Publish…"
wait "Edition"
click obj "vName"
type "Logo"
click obj "vOK"
gone "Edition"
menu 1801 5
wait "Chart Page 2"
menu 8199 "Show Edition…"
wait "Edition"
click obj "vName"
type "Logo"
click obj "vOK"
gone "Edition"
file ")" + TestHomeFolder() +
                             R"(/second.pict"
menu 8194 "Save as Picture…"
menu 1601 "Chart Page 1"
wait "Chart Page 1"
click "Chart Page 1" 120 91
menu 8215 "4 pt"
file ")" + TestHomeFolder() +
                             R"(/first.zct"
key cmd+s
menu 1601 "Chart Page 2"
wait "Chart Page 2"
idle 10
file ")" + TestHomeFolder() +
                             R"(/followed.pict"
menu 8194 "Save as Picture…"
idle 10
key cmd+q
wait ""
click obj "vDiscard"
)");
  const auto read = [](const char* name) {
    // A file that doesn't exist gives an empty string here, without an error.
    std::stringstream bytes;
    bytes << std::ifstream(TestHomeFolder() + name).rdbuf();
    return bytes.str();
  };
  // Needed before the comparison, as a picture that was never written would also differ from the
  // first one.
  EXPECT_FALSE(read("/followed.pict").empty());
  EXPECT_NE(read("/second.pict"), read("/followed.pict"));
}

// Print and Close mean the page in front, not the list behind it.
TEST_F(ChartPagesTest, TakeTheKeysOfTheirMenus) {
  const SampleServer server;
  // While the page is in front, cmd+d doubles the rectangle, cmd+p prints the page and cmd+w
  // closes its window. The list has to be there afterwards with its 120 firms. Saving comes before
  // closing, so there is no question about changes.
  ExpectCleanRun(server, R"(
wait "Companies"
menu 1801 5
wait "Chart Page"
click "Chart Page" 122 15
drag "Chart Page" 120 90 300 170
key cmd+d
idle 10
png two.png
key cmd+p
idle 10
file ")" + fFolder + R"(/page.zct"
key cmd+s
idle 10
key cmd+w
gone "page.zct"
wait "Companies: 120 of 120"
key cmd+q
)");
  EXPECT_TRUE(std::filesystem::exists(fFolder + "/job-001.pdf"));
  EXPECT_TRUE(std::filesystem::exists(fFolder + "/page.zct"));
}

}  // namespace
}  // namespace zv
