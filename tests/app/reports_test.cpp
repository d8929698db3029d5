// The user makes reports of the sample's firms, and the documents are read back.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/draw/fonts.h"
#include "report/model/report_stream.h"
#include "tests/app/client_process.h"
#include "tests/app/printed_documents.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Drives the report designer of a client with scripted steps and reads back what comes out: the
// text of a printed job, a text file or web page, a saved report document, or the server's dump.
// Tests that need the plain sample run on a SampleServer, and those with methods or fields of
// their own change the description from PrepareSample before they start a ServerProcess. Jobs are
// numbered in fFolder, so a test with one print looks for job-001, and an empty folder proves that
// nothing was printed.
class ProgramReports : public PrintedDocuments {
 protected:
  // The text of the report that the steps make of the firms, with single blanks.
  std::string Print(const std::string& steps) const {
    // The steps begin in the open designer and must leave it in front, since the run, closing it
    // and quitting follow here. The last OK answers the question about a report that was changed
    // but never saved. A test that saves its report or expects another end writes its own script.
    ExpectCleanRun(SampleServer(), "wait \"Companies\"\nmenu 1801 1\nwait \"Quick Report\"\n" +
                                       steps + R"(click obj "b_Run"
idle 35
click obj "b_Done"
wait "Companies"
key cmd+q
idle 5
click obj "bOK"                # it is in no document
)");
    // With -layout the cells of a row stay on one line, and tr makes each run of blanks a single
    // one. Tests can thus look for a whole row as one text, however wide the columns are.
    return OutputOf("pdftotext -layout " + fFolder + "/job-001.pdf - | tr -s ' '");
  }
};

TEST_F(ProgramReports, TheListWithGroupsInTwoClicks) {
  // A click on the field chooses it, and one on the button groups by it. The columns are those
  // that the designer begins with.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
png begun.png
click obj "hl_Fields" "Kind"
click obj "b_Group"
png designer.png
click obj "b_Run"
idle 35
click obj "b_Done"
wait "Companies"
png list.png
key cmd+q
idle 5
click obj "bOK"                # it is in no document
)");
  const std::string text = Text("job-001");
  // The three groups add up to the total: 257,900 + 238,000 + 230,100 = 726,000. Each number is to
  // appear once, so no group is torn into two.
  for (const char* sum : {"257,900.00", "238,000.00", "230,100.00", "726,000.00"})
    EXPECT_EQ(Count(text, sum), 1) << sum;
  EXPECT_EQ(Count(text, "Firm "), 120);
  // pdftotext ends each page with a form feed, so this compares the headings with the number of
  // pages.
  EXPECT_EQ(Count(text, "Turnover"), Count(text, "\f")) << "headings on each page";
}

TEST_F(ProgramReports, ByKeysAlone) {
  // No step uses the mouse, so each Tab has to reach the control that the comments in the script
  // name. A control added to the designer in between would shift them.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
key tab
key end                         # the last field
key tab
key space                       # becomes a column
idle 5
key down
type "Stars"
key return
idle 5
key cmd+i
idle 5
key tab                         # output, kind, preview, print
key tab
key tab
key tab
idle 5
key space
idle 35
key escape
wait "Companies"
key cmd+q
idle 5
click obj "bOK"                # it is in no document
)");
  const std::string text = Text("job-001");
  // The typed title proves that the new column had the keyboard. Only the start of the text is
  // shown on failure, as the report is long.
  EXPECT_NE(text.find("Stars"), text.npos) << text.substr(0, 300);
}

// A list with more columns than a sheet has room for.
TEST_F(ProgramReports, KeepAllDigitsOfNumbersAndSums) {
  // The database is put together here, because the sample has no table with so many columns of
  // numbers.
  std::string database = "database \"Books\"\nstart user\ntable 1 \"Invoices\"\n";
  std::string names = "Number", values = "20260001";
  database += "field 1 \"Number\" longint unique\nfield 2 \"Customer\" alpha 10\n";
  for (int field = 3; field <= 10; ++field) {
    const std::string name = "Sum" + std::to_string(field);
    database += "field " + std::to_string(field) + " \"" + name + "\" real\n";
    names += "," + name;
    // The number of the field goes in front: field 3 gets 36543.21 and field 10 gets 106543.21.
    // The columns can be told apart in the text, and the last has the longest number.
    values += "," + std::to_string(field) + "6543.21";
  }
  std::ofstream(TestHomeFolder() + "/invoices.csv") << names << '\n' << values << '\n';
  const ServerProcess server(database + "user 1 \"Designer\"\nuser 2 \"Administrator\"\n"
                                        "data 1 from invoices.csv\n");
  // Grouping by the customer adds a line of sums, which need as much room as the numbers
  // themselves.
  ExpectCleanRun(server, R"(wait "Invoices"
menu 1801 1
wait "Quick Report"
click obj "hl_Fields" "Customer"
click obj "b_Group"
png wide.png
click obj "b_Run"
idle 35
click obj "b_Done"
wait "Invoices"
key cmd+q
idle 5
click obj "bOK"                # it is in no document
)");
  const std::string text = Text("job-001");
  EXPECT_EQ(Count(text, "<"), 0) << text;
  // With a single record its group and the total have the same value, so the number has to be
  // there three times. One that was cut short anywhere would lower the count.
  EXPECT_EQ(Count(text, "106543.21"), 3) << "the record, its group and the total";
}

TEST_F(ProgramReports, TheLastColumnIsReachedWhenOneIsAdded) {
  // The drag along the column heads makes the report wider than its view, so the last column has
  // to be scrolled to before its title can be clicked. The places are relative to the window, and
  // the steps depend on the designer's first size.
  const std::string text = Print(R"(drag "Quick Report" 613 117 940 117
click obj "hl_Fields" "Kind"
click obj "b_Group"
idle 5
click "Quick Report" 964 502    # the arrow of the scroll bar
click "Quick Report" 964 502
click "Quick Report" 964 502
click "Quick Report" 964 502
click "Quick Report" 964 502
click "Quick Report" 905 137
type "Busy"
key return
png last_column.png
)");
  // "Busy" tells that the click after scrolling has met a title, and "Turnover" that it was not
  // the title of that column which was overwritten.
  for (const char* heading : {"Busy", "Turnover"}) EXPECT_NE(text.find(heading), text.npos);
}

TEST_F(ProgramReports, TheBarsAreWhereTheUserHasLeftThem) {
  // Both clients work with the same server, one after the other, so the second can find what the
  // first has left.
  const SampleServer server;
  // One bar is moved and another is dragged out of its row, then one is hidden. Nothing in the
  // report itself is changed, hence quitting asks no question.
  ExpectCleanRun(server, R"(wait "Companies"
menu 1801 1
wait "Quick Report"
drag "Quick Report" 240 79 1050 300
drag "Quick Report" 359 53 240 300
popup "Hide"
click "Quick Report" 290 53 right
idle 10
png bars_moved.png
click obj "b_Done"
wait "Companies"
key cmd+q
)");
  // Waiting for "Totals" before anything is clicked shows that the bar dragged out comes back as a
  // window of its own. The dialog then shows the hidden bar again, and a click on its "Hide
  // Column" proves that it works.
  ExpectCleanRun(server, R"(wait "Companies"
menu 1801 1
wait "Totals"
click "Quick Report" 760 125
click "Totals" 14 13
popup "Tool Bars…"
click "Quick Report" 239 27 right
wait "Tool Bars"
click obj "vCheckList" "Columns"
click obj "bOk"
gone "Tool Bars"
png bars_again.png
click obj "nqr_area" "Hide Column"
click obj "b_Done"
gone "Totals"
wait "Companies"
key cmd+q
idle 5
click obj "bOK"                # it is in no document
)");
}

TEST_F(ProgramReports, TheSameAsTextAndWebPage) {
  // The same report is run twice without being built again, only its output changes in between.
  // Both files can therefore be held against the same number of rows.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
click obj "hl_Fields" "Kind"
click obj "b_Group"
click obj "dd_Output"
popup "Text Document"
file ")" + fFolder + R"(/kinds.txt"
click obj "b_Run"
idle 20
click obj "dd_Output"
popup "Web Page"
file ")" + fFolder + R"(/kinds.html"
click obj "b_Run"
idle 20
click obj "b_Done"
wait "Companies"
key cmd+q
idle 5
click obj "bOK"                # it is in no document
)");
  const std::string text = ReadTestFile(fFolder + "/kinds.txt");
  // 1 heading + 120 firms + 3 groups + 1 total = 125 lines.
  EXPECT_EQ(Count(text, "\n"), 125) << "headings, 120 firms, 3 groups, the total";
  // The line of a group keeps its empty cells as tabs, so the sum stays in the column of the
  // turnover.
  EXPECT_NE(text.find("customer\t\t\t\t\t\"257,900.00\"\t\n"), text.npos) << text;
  // The page is parsed and its table rows are counted, which also fails if the page can't be read
  // as HTML.
  const std::string rows =
      OutputOf("xmllint --html --xpath 'count(//tr)' " + fFolder + "/kinds.html");
  EXPECT_EQ(atoi(rows.c_str()), 125);
}

TEST_F(ProgramReports, CrossTable) {
  // The order of adding decides the roles: Kind gives the rows, Active the columns and Turnover
  // the values. Switching to a list and back before printing has to leave these three as they
  // were.
  const std::string text = Print(R"(click obj "dd_Kind"
popup "Cross Table"
click obj "hl_Fields" "Kind"
click obj "b_Add"
click obj "hl_Fields" "Active"
click obj "b_Add"
click obj "hl_Fields" "Turnover"
click obj "b_Add"
click obj "dd_Kind"
popup "List"
idle 10
click obj "dd_Kind"
popup "Cross Table"
idle 10
png cross.png
)");
  // The numbers agree in both directions: 131,900 + 126,000 = 257,900 for the customers, and
  // 131,900 + 116,000 + 112,100 = 360,000 for the first column. Looking for the whole line also
  // checks which cell a number stands in.
  for (const char* line :
       {"customer 131,900.00 126,000.00 257,900.00", "partner 116,000.00 122,000.00 238,000.00",
        "supplier 112,100.00 118,000.00 230,100.00", "Total 360,000.00 366,000.00 726,000.00"})
    EXPECT_EQ(Count(text, line), 1) << line << " in\n" << text;
}

// It stands in no list of fields.
TEST_F(ProgramReports, GroupsByAFormula) {
  // The new report is empty, so the formula becomes its first column, with its head at 330,117.
  // Choosing "Kind" in the list would make the button group by that field, and the click on the
  // head turns the choice back to the formula.
  const std::string text = Print(R"(popup "New Report"
click obj "nqr_area" "Report"
popup "Add Formula…"
click obj "nqr_area" "Layout"
wait "Formula"
type Year
type " "
type of([Companies]Since)
click obj "bOK"
click obj "hl_Fields" "Kind"
click "Quick Report" 330 117   # its column counts again, which is selected already
click obj "b_Group"
click obj "hl_Fields" "Turnover" x2
)");
  EXPECT_EQ(Count(text, "1985"), 2) << text;  // once above its firms, and in its line
}

// Whose values alone tell that they are numbers.
TEST_F(ProgramReports, FormatsAFormula) {
  // No field tells the designer that this column holds numbers, yet the format for numbers has to
  // be offered for it.
  const std::string text = Print(R"(popup "New Report"
click obj "nqr_area" "Report"
popup "Add Formula…"
click obj "nqr_area" "Layout"
wait "Formula"
type "[Companies]Turnover/8"
click obj "bOK"
gone "Formula"
popup "###,##0.00"
click "Quick Report" 330 117 right
)");
  // A turnover of 11,900 divided by 8 is 1,487.5. The second decimal and the comma come from the
  // chosen format.
  EXPECT_GT(Count(text, "1,487.50"), 0) << text;
}

// Also when the columns move before he has pressed Return, by a button or because of a new one.
TEST_F(ProgramReports, TypedTitlesBelongToTheColumnsWhereTheyWereBegun) {
  const std::string document = fFolder + "/firms.ZQR";
  // "First" is begun in the first column, which then moves to the right without Return having been
  // pressed. "Second" is begun in the column now standing first, and Rating is dropped in front of
  // it. The text has to go with its column both times, not with the place on the screen.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
click "Quick Report" 330 137
type "First"
click obj "nqr_area" "Move Right"
png moved.png
click "Quick Report" 330 137
type "Second"
press obj "hl_Fields" "Rating"
move "Quick Report" 200 300
move "Quick Report" 320 200
move "Quick Report" 300 150
release
idle 10
png dropped.png
click obj "nqr_area" "Report"
popup "Save As…"
file ")" + document + R"("
idle 10
click obj "b_Done"
wait "Companies"
key cmd+q
)");
  // The saved document is read with the program's own reader, so the order and titles are compared
  // as stored and not as drawn.
  CQR_Document report(1);
  ASSERT_TRUE(ReadReport(ReadTestFile(document), QROrigin::kDocument, report));
  // The columns are read by index below, so the test ends here if there are too few.
  ASSERT_GT(report.columns.size(), 3u);
  // Rating was dropped in front, which moved the other two one place further: Rating, Second,
  // First.
  EXPECT_EQ(report.columns[0].title, "Rating");
  EXPECT_EQ(report.columns[1].title, "Second");
  EXPECT_EQ(report.columns[2].title, "First");
}

// Undo takes back what the lists beside the report did. Whoever quits is asked about a document.
TEST_F(ProgramReports, ChangesAreTakenBackAndNotLost) {
  const std::string document = fFolder + "/firms.ZQR";
  // The group is taken back before the first save, and Rating is added after it, so the document
  // is unsaved again. Quitting and Escape both have to ask, and Cancel has to keep the designer
  // open. The last question is answered with Save.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
click obj "hl_Fields" "Kind"
click obj "b_Group"
key cmd+z
click obj "nqr_area" "Report"
popup "Save As…"
file ")" + document + R"("
idle 10
click obj "hl_Fields" "Rating" x2
quit
idle 30
click obj "bCancel"
wait "Quick Report"
key escape
idle 30
click obj "bCancel"
wait "Quick Report"
quit
idle 30
click obj "bSave"
)");
  const std::string saved = ReadTestFile(document);
  // Rating was added after "Save As…", so it can only be in the file because of the answer to the
  // last question.
  EXPECT_NE(saved.find("Rating"), saved.npos);
  EXPECT_EQ(saved.find("<Value>"), saved.npos) << "the group was taken back";
}

// Mails and other disks keep nothing but the name, also of one with points of its own.
TEST_F(ProgramReports, AreKnownByTheirNames) {
  // The name is typed into the dialog without an ending. The script's file step isn't used, since
  // it would give a whole path.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
popup "Save As…"
click obj "nqr_area" "Report"
wait "Save"
type "Until 1.7.2026"
key return
gone "Save"
click obj "b_Done"
wait "Companies"
key cmd+q
)");
  // ".2026" must not be taken for an ending of the name, or ".ZQR" would be left out or put in its
  // place.
  EXPECT_TRUE(std::filesystem::exists(TestHomeFolder() + "/Until 1.7.2026.ZQR"));
}

// In the designer of the people: fields and records are those of the document's own table.
TEST_F(ProgramReports, DocumentsOfAnotherTableBringItsFieldsAlong) {
  // A report of the firms is saved first and then opened in the designer that was begun for the
  // people. Rating is added from the list of fields after that, which works only if the list has
  // followed the document.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
click obj "nqr_area" "Report"
popup "Save As…"
file ")" + fFolder + R"(/firms.ZQR"
idle 10
click obj "b_Done"
click "Tables" 90 40
wait "People"
menu 1801 1
wait "Quick Report"
click obj "nqr_area" "Report"
popup "Open…"
file ")" + fFolder + R"(/firms.ZQR"
idle 10
click obj "hl_Fields" "Rating" x2
click obj "b_Run"
idle 35
click obj "b_Done"
idle 30
click obj "bDontSave"
wait "People"
key cmd+q
)");
  const std::string text = Text("job-001");
  // The 120 firms are printed, not the 240 people whose window is behind the designer.
  EXPECT_EQ(Count(text, "Firm "), 120);
  EXPECT_NE(text.find("Rating"), text.npos);
}

TEST_F(ProgramReports, ChangesAreStoredBeforeAnotherReportBegins) {
  const std::string document = fFolder + "/firms.ZQR";
  // "New Report" has to ask about the changed document before it clears it. What was stored is
  // then opened again and printed, so the check covers the file and not what the designer still
  // had in memory.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
click obj "nqr_area" "Report"
popup "Save As…"
file ")" + document + R"("
idle 10
click obj "hl_Fields" "Rating" x2
click obj "nqr_area" "Report"
popup "New Report"
wait obj "bSave"
png asked.png
click obj "bSave"
idle 10
click obj "nqr_area" "Report"
popup "Open…"
file ")" + document + R"("
idle 10
click obj "b_Run"
idle 35
click obj "b_Done"
wait "Companies"
key cmd+q
)");
  EXPECT_NE(Text("job-001").find("Rating"), std::string::npos);
}

// Each of them changes what is printed, and what a document keeps.
TEST_F(ProgramReports, DialogsSayHowTheyLook) {
  const std::string document = fFolder + "/firms.ZQR";
  // Each dialog changes one thing: the head with a page number, the look of the whole report, the
  // border and style of one column, and the space below a group. Saving comes before printing, so
  // both are made from the same settings.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
click obj "hl_Fields" "Kind"
click obj "b_Group"
click obj "nqr_area" "Report"
popup "Heads and Feet…"
wait "Heads and Feet"
click obj "vHead2"
type "All firms "
click obj "bPage"
png heads.png
click obj "bOK"
gone "Heads and Feet"
click obj "nqr_area" "Report"
popup "Looks…"
wait "Looks"
click obj "rLook3"
png looks.png
click obj "bOK"
gone "Looks"
click "Quick Report" 480 157 right    # a record's day
popup "Borders…"
wait "Borders"
click obj "bBorder"
png borders.png
click obj "bOK"
gone "Borders"
click "Quick Report" 480 157 right
popup "Italic"
click "Quick Report" 260 177 right    # the line below a group
popup "Space Below…"
wait "Space Below the Group"
click obj "rPageBreak"
png space.png
click obj "bOK"
gone "Space Below the Group"
png all.png
click obj "nqr_area" "Report"
popup "Save As…"
file ")" + document + R"("
idle 10
click obj "b_Run"
idle 35
click obj "b_Done"
wait "Companies"
key cmd+q
)");
  const std::string text = Text("job-001");
  // Both places are needed to cut out the text between the end of the first group and the start of
  // the second. A sum that isn't found gives npos and fails the assertion before substr could use
  // it.
  const size_t sum = text.find("257,900.00"), next = text.find("partner");
  ASSERT_LT(sum, next) << text;
  EXPECT_EQ(Count(text.substr(sum, next - sum), "\f"), 1) << "each group begins a page";
  // Counts the form feeds, thus the pages. The last page bears this number, so finding it behind
  // the typed head shows that the page number was put in and counts up to the end.
  const int pages = Count(text, "\f");
  EXPECT_NE(text.find("All firms " + std::to_string(pages)), text.npos);

  CQR_Document report(1);
  ASSERT_TRUE(ReadReport(ReadTestFile(document), QROrigin::kDocument, report));
  // Two neighbouring columns are compared. The look chosen for the whole report shows in the one
  // that wasn't clicked, while border and italics belong only to the column whose cell was.
  const QRColumn &name = report.columns[2], &since = report.columns[3];
  EXPECT_NE(name.recordLook.font.secondBackground, kQRNoColor) << "striped";
  // The border was set for one column, so its neighbour must have none.
  EXPECT_EQ(name.recordLook.borders[kQRLeft].kind, kQRNoLine);
  EXPECT_EQ(since.recordLook.borders[kQRLeft].kind, kQRHairline);
  EXPECT_EQ(since.recordLook.font.style, kFaceItalic);
}

TEST_F(ProgramReports, MethodsAndPlugInsMakeThem) {
  // The description is kept as text, so a method and a plug-in can be added before the server
  // reads it.
  std::string database = PrepareSample();
  // TurnoverReport prints first, then the plug-in makes a report of the three firms with an ID
  // below 4. Its text goes into the notes of firm 100, because a stored record is something that
  // the test can read from the dump.
  std::ofstream(TestHomeFolder() + "/methods/try.txt") << R"(
TurnoverReport
Query([Companies];[Companies]ID;<;4)
$report:=Sample_Ask(526;"shortArg1=1")+" "
$done:=Sample_Ask(527;$report+"shortArg1=1 shortArg2=7 flag1=1")
$done:=Sample_Ask(527;$report+"shortArg1=1 shortArg2=5")
$done:=Sample_Ask(530;$report+"long1=1398030676 long2=2 long3=1 long4=1")
$text:=Sample_Ask(522;$report+"shortArg1=1")
Query([Companies];[Companies]ID;=;100)
[Companies]Notes:=$text
Save record([Companies])
)";
  const std::string place = "method \"Report\"";
  // The method is put in front of an existing one, so it lands among the methods of the
  // description.
  database.insert(database.find(place), "method \"ATry\" from methods/try.txt\n");
  ServerProcess server(database + "\nplugin \"SamplePlug.bundle\" from sample.pack\n");
  ExpectCleanRun(server, R"(
    wait "Companies"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ATry"
    click obj "bex"
    idle 60
    key cmd+q
    idle 20
    key return                      # the plug-in has left its report open
)");
  server.Stop();
  // The printed job comes from TurnoverReport over all firms, hence the same sums as in the list
  // made by hand. The plug-in's text is checked separately below.
  const std::string printed = Text("job-001");
  for (const char* sum : {"257,900.00", "238,000.00", "230,100.00", "726,000.00"})
    EXPECT_EQ(Count(printed, sum), 1) << sum;
  const std::string dump = server.Dump();
  // Cells are parted by tabs and lines end with a return. The customers make 12000 + 11900 =
  // 23900, the only partner 11800, and the line of a group leaves its first cell empty.
  const std::string text =
      "Kind\tTurnover\rcustomer\t12000\rcustomer\t11900\r\t23900\rpartner\t11800\r\t11800\r";
  EXPECT_NE(dump.find(text), dump.npos);
}

// Methods that look for another person, or for another firm, leave the columns beside them those of
// the row, and the next rows and the list as they were selected.
TEST_F(ProgramReports, EachRowOfItsOwnRecord) {
  const std::string methods = TestHomeFolder() + "/methods/";
  // PrepareSample comes before the files are written, since the three methods go into its methods
  // folder.
  const std::string database = PrepareSample() +
                               "\nmethod \"ATry\" from methods/try.txt\n"
                               "method \"FirstOne\" from methods/first.txt\n"
                               "method \"OtherFirm\" from methods/other.txt\n";
  // This changes the selection and the current record of the very table that the report is going
  // through.
  std::ofstream(methods + "first.txt") << R"lines(
Query([People];[People]ID;=;1)
$0:="Boss: "+[People]Name
)lines";
  // This does the same to the firms, which the last column reads through the relation of the row's
  // person.
  std::ofstream(methods + "other.txt") << R"lines(
Query([Companies];[Companies]ID;=;50)
$0:="Not "+[Companies]Name
)lines";
  // Columns with disturbing methods stand before those with fields, so a wrong current record
  // would show in the fields. The query at the end takes the number of selected people as its
  // limit: only if the report has left the five selected does the list show firms 1 to 5.
  std::ofstream(methods + "try.txt") << R"lines(
Query([People];[People]ID;<;6)
$report:=New report area([People])
Insert report column($report;1;"[People]Photo")
Insert report column($report;2;"FirstOne")
Insert report column($report;3;"[People]Name+Character(33)")
Insert report column($report;4;"OtherFirm")
Insert report column($report;5;"[Companies]Name+Character(33)")
Set report option($report;1;0)
Run report($report)
Close report area($report)
Query([Companies];[Companies]ID;<=;Records in selection([People]))
)lines";
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + ExecuteMethod("ATry") + R"(
    wait "Companies: 5 of 120"
    key cmd+q
  )");
  const std::string printed = Text("job-001");
  EXPECT_EQ(Count(printed, "Boss: Anna 001"), 5) << printed;
  // The "!" is added by the report's formulas, so these texts can't be confused with the name in
  // "Boss: Anna 001". Each of the five people has to appear once.
  for (const char* one : {"Anna 001!", "Bert 001!", "Anna 002!", "Bert 002!", "Anna 003!"})
    EXPECT_EQ(Count(printed, one), 1) << one << printed;
  // Two of the five rows belong to firm 2. If the method had moved the firm, "Firm 050!" would
  // stand there instead.
  EXPECT_EQ(Count(printed, "Firm 002!"), 2);
  EXPECT_EQ(Count(printed, "Not Firm 050"), 5);
  // pdfimages lists the pictures of the job, and "rgb" picks out the photos, of which the five
  // people have three.
  EXPECT_EQ(Count(OutputOf("pdfimages -list " + fFolder + "/job-001.pdf"), " rgb "), 3)
      << "who has a photo";
}

// The server can't select the list again, once a method has counted others for the first rows.
TEST_F(ProgramReports, NothingWhoseListIsLostWhileItsColumnsAreMeasured) {
  const std::string home = TestHomeFolder(), log = home + "/log.txt";
  const std::string database = PrepareSample() +
                               "\nmethod \"Colleagues\" from methods/colleagues.txt\n"
                               "method \"Hear\" from methods/hear.txt\n";
  // The error method counts its calls, so the log can tell one message from several.
  std::ofstream(home + "/methods/hear.txt") << "vHeard:=vHeard+1\n";
  std::ofstream(home + "/methods/colleagues.txt")
      << "Query([People];[People]Company;=;[People]Company)\n$0:=Records in selection([People])\n";
  // OK is kept right after the report has run, before the following commands can set it again. The
  // log gets it together with the number of errors.
  std::ofstream(home + "/methods/report.txt")
      << "Set error method(\"Hear\")\nvHeard:=0\nQuery([People];[People]ID;<;9)\n"
         "$report:=New report area([People])\nInsert report column($report;1;\"Colleagues\")\n"
         "Set report option($report;1;0)\nRun report($report)\n$ok:=OK\n"
         "Close report area($report)\n$log:=Create document(\""
      << log << "\")\nSend text($log;Number to text($ok)+\" \"+Number to text(vHeard))\n"
      << "Close document($log)\n";
  const ServerProcess server(database);
  ExpectCleanRun(RunRefusedClient(server,
                                  "wait \"Companies: 120 of 120\"\npause\n" +
                                      ExecuteMethod("Report") +
                                      "wait \"Companies: 120 of 120\"\nkey cmd+q\n",
                                  {"84 -10605 3 1"}));
  // The report has failed and was told once, not again for each row measured.
  EXPECT_EQ(ReadTestFile(log), "0 1");
  // Not even an empty job may be left, as it would look like a report of nobody.
  EXPECT_TRUE(std::filesystem::is_empty(fFolder));
}

// And a report that a method never closes is told when the database closes.
TEST_F(ProgramReports, TheirCommandMethodsCloseTheForm) {
  std::string database = PrepareSample();
  const auto write = [](const char* file, const char* text) {
    std::ofstream(TestHomeFolder() + "/" + file) << text;
  };
  // The report area fills a form that a method opens, so its commands can be handed to a method
  // instead of being carried out at once.
  write("maker.form",
        "form \"Maker\"\n"
        "area vReport at 0,0 620x300 format=\"%Quick report\" tab\n");
  // The command method is set before the form opens, so that it is asked for commands given there.
  // The last line makes a second report that is never closed, which is what the message at
  // quitting is about.
  write("make.txt",
        "Set report command method(0;\"Decide\")\n"
        "Open window(200;120;820;420;8)\n"
        "Form dialog([Companies];\"Maker\")\n"
        "Close window\n"
        "$left:=New report area([Companies])\n");
  // Only the command 2000 cancels the form, others pass without effect on it.
  write("decide.txt", "If ($2=2000)\nCancel\nEnd if\n");
  // Forms and methods are inserted in front of existing ones of their kind, so each stands in the
  // right part of the description.
  database.insert(database.find("form 1 \"Steps\""), "form 1 \"Maker\" none from maker.form\n");
  database.insert(database.find("method \"Report\""),
                  "method \"AMake\" from make.txt\nmethod \"Decide\" from decide.txt\n");
  // The state of the windows is written out three times: with the form open, after the command,
  // and at quitting. Menu keys are used for the command, so it goes through the area's own menu
  // bar.
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + ExecuteMethod("AMake") + R"(
    idle 20
    png maker.png
    tree maker.txt
    key opt+r                       # the first command of the bar's first menu
    key down
    key return
    idle 20
    tree closed.txt
    key cmd+q
    idle 20
    png told.png
    tree told.txt
    key return
  )");
  // The four numbers are those given to Open window in make.txt, which tells this window from the
  // others in the list.
  const std::string form = "window 6 \"\" 200 120 820 420", alert = "window 2 \"\"";
  EXPECT_NE(ReadScriptFile("maker.txt").find(form), std::string::npos);
  // The form has to be gone before the program quits, so it was the command method that closed it.
  EXPECT_EQ(ReadScriptFile("closed.txt").find(form), std::string::npos);
  EXPECT_NE(ReadScriptFile("told.txt").find(alert), std::string::npos);
}

// One window tells how far they are from the first record on, in front of the designer, and the
// user can stop them there at any time.
TEST_F(ProgramReports, EndWhereTheUserStopsThem) {
  const auto write = [](const char* file, const char* text) {
    std::ofstream(TestHomeFolder() + "/" + file) << text;
  };
  // The column needs a query for each row, which gives the steps below the time to stop the run.
  write("slow.txt", "Query([People];[People]ID;=;1)\n$0:=\"A\"\n");
  // A formula typed by the user may call only methods that were allowed. This runs as the Startup
  // method, so the permission is there before the designer opens.
  write("allow.txt", "Declare text array(a1;1)\na1{1}:=\"ASlow\"\nSet allowed methods(a1)\n");
  std::string database = PrepareSample();
  database.insert(database.find("method \"Report\""),
                  "method \"ASlow\" from slow.txt\nmethod \"Startup\" from allow.txt\n");
  // The run is stopped twice, by the button and by Escape. After the first time the designer has
  // to be ready for another run, and after the second it has to close normally.
  ExpectCleanRun(ServerProcess(database, {"--slow", "20"}), R"(wait "Companies"
menu 1801 1
wait "Quick Report"
popup "Add Formula…"
click obj "nqr_area" "Layout"
wait "Formula"
type "ASlow"
click obj "bOK"
gone "Formula"
restless
click obj "b_Run"
wait "Printing"
png progress.png
click obj "vStop"
gone "Printing"
click obj "b_Run"
wait "Printing"
key escape
gone "Printing"
click obj "b_Done"
gone "Quick Report"
key cmd+q
wait obj "bOK"
click obj "bOK"                # it is in no document
)");
  // Two runs were begun and both were stopped, so neither may leave a document.
  EXPECT_TRUE(std::filesystem::is_empty(fFolder));
}

// No window tells how far it is: the designer itself is behind the message.
TEST_F(ProgramReports, StayOneDocumentWhereAMethodShowsAMessage) {
  const auto write = [](const char* file, const char* text) {
    std::ofstream(TestHomeFolder() + "/" + file) << text;
  };
  // The message comes for firm 110 alone, near the end of the list, so the report is already well
  // under way when it appears.
  write("tell.txt", "If ([Companies]ID=110)\nAlert(\"110\")\nEnd if\n$0:=\"A\"\n");
  write("allow.txt", "Declare text array(a1;1)\na1{1}:=\"ATell\"\nSet allowed methods(a1)\n");
  std::string database = PrepareSample();
  database.insert(database.find("method \"Report\""),
                  "method \"ATell\" from tell.txt\nmethod \"Startup\" from allow.txt\n");
  const ServerProcess server(database);
  // The first client turns the progress window off. This is a run of its own, so the second client
  // starts with the setting as it was stored.
  ExpectCleanRun(server, R"(wait "Companies"
key cmd+,
wait "Preferences"
click obj "bPrintProgress"
click obj "bOK"
gone "Preferences"
key cmd+q
)");
  // The method is called for a firm once while columns are measured and once more while pages are
  // made, so the same message has to be answered twice.
  ExpectCleanRun(server, R"(wait "Companies"
menu 1801 1
wait "Quick Report"
popup "Add Formula…"
click obj "nqr_area" "Layout"
wait "Formula"
type "ATell"
click obj "bOK"
gone "Formula"
click obj "b_Run"
idle 30
key return                      # while the columns are measured
idle 30
key return                      # while the third page is made
idle 40
click obj "b_Done"
gone "Quick Report"
key cmd+q
wait obj "bOK"
click obj "bOK"                # it is in no document
)");
  EXPECT_TRUE(std::filesystem::exists(fFolder + "/job-001.pdf"));
  // A second file would mean that the message had cut the job in two.
  EXPECT_FALSE(std::filesystem::exists(fFolder + "/job-002.pdf"));
}

TEST_F(ProgramReports, AsChartAndSpreadsheet) {
  // The reference keeps the temporary server running until the end of the test. Its port is needed
  // before the client starts, as it is part of the name of the plug-in folder.
  const ServerProcess& server = SampleServer();
  const std::filesystem::path plugins = TestHomeFolder() + "/.config/Zv/Contacts_127_0_0_1_" +
                                        std::to_string(server.Port()) + "/MacZvX";
  std::filesystem::create_directories(plugins);
  // A bundle is a folder, so it has to be copied with what is in it.
  std::filesystem::copy(TestModuleFolder() + "/SampleSheet.bundle", plugins / "SampleSheet.bundle",
                        std::filesystem::copy_options::recursive);
  // The plug-in gets as many rows as the text file has lines, 125. The chart is tried twice: with
  // Kind alone there are no numbers, and a message is expected, then Turnover gives it something
  // to draw.
  ExpectCleanRun(server, R"(wait "Companies"
menu 1801 1
wait "Quick Report"
click obj "hl_Fields" "Kind"
click obj "b_Group"
click obj "dd_Output"
popup "Spreadsheet"
click obj "b_Run"
wait "Sheet of 125 rows"
png sheet.png
menu 1801 1
wait "Quick Report"
popup "New Report"
click obj "nqr_area" "Report"
click obj "hl_Fields" "Kind"
click obj "b_Group"
click obj "dd_Output"
popup "Chart"
click obj "b_Run"
idle 10
png nothing_to_draw.png
key return
click obj "hl_Fields" "Turnover" x2
click obj "b_Run"
wait "Chart Page"
png chart.png
key cmd+q
idle 5
click obj "bOK"                # the report is in no document
idle 10
click obj "vDiscard"
)");
}

// It knows its paper since Page Setup. The method says where it goes, and how often.
TEST_F(ProgramReports, GoWhereMethodsSayThoughTheyWereSetUp) {
  const std::string database = PrepareSample();
  // The paper is set up by a command on the report itself, before the print options are given.
  // These come later and have to hold for this report too, although it already has settings of its
  // own.
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "$report:=New report area([Companies])\n"
         "Insert report column($report;1;\"[Companies]Name\")\n"
         "Do report command($report;2006)\nSet report option($report;1;0)\n"
         "Set print option(9;3)\nSet print option(4;2)\n"
         "Run report($report)\nClose report area($report)\n";
  ExpectCleanRun(ServerProcess(database),
                 "wait \"Companies\"\n" + ExecuteMethod("Report") + "idle 30\nkey cmd+q\n");
  // The job leaves a text beside it that tells what was asked of the printer, which is where
  // destination and copies can be seen.
  const std::string asked = ReadTestFile(fFolder + "/job-001.txt");
  EXPECT_NE(asked.find("destination: file"), asked.npos) << asked;
  EXPECT_NE(asked.find("copies: 2"), asked.npos) << asked;
}

TEST(ProgramReportsToAFile, KeepItWhenTheMethodPrintsMore) {
  // The report goes to a path chosen by the method and not to the folder of the jobs, so the test
  // needs no fixture.
  const std::string database = PrepareSample(), document = TestHomeFolder() + "/mine.pdf";
  // The file is named before the report runs. The person is printed afterwards by the same method,
  // while the option still holds, and must not take the report's place in the file.
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Set print option(9;3;\"" + document +
             "\")\n"
             "$report:=New report area([Companies])\n"
             "Insert report column($report;1;\"[Companies]Name\")\nSet report option($report;1;0)\n"
             "Run report($report)\nClose report area($report)\n"
             "Query([People];[People]ID;=;1)\nPrint selection([People];*)\n";
  ExpectCleanRun(ServerProcess(database),
                 "wait \"Companies\"\n" + ExecuteMethod("Report") + "idle 30\nkey cmd+q\n");
  // The text is written beside the document. The quotes keep the path together in the shell.
  const std::string read = "pdftotext -layout '" + document + "' '" + document + ".txt'";
  // Without a successful conversion there would be no text to read.
  ASSERT_EQ(std::system(read.c_str()), 0);
  EXPECT_NE(ReadTestFile(document + ".txt").find("Firm 001"), std::string::npos);
}

// "Save as PDF…" is meant for this report alone, whatever was set up before.
TEST(ProgramReportsToAFile, LeaveItAloneAfterwards) {
  const std::string document = TestHomeFolder() + "/mine.pdf";
  // The second round goes through Page Setup first, so that the program already has settings when
  // the report is saved as PDF.
  for (const char* before :
       {"", "menu 1700 8\nwait \"Page Setup\"\nkey return\ngone \"Page Setup\"\n"}) {
    // After the report is saved by hand, a method prints another one in the same session. If the
    // file chosen in the dialog were still in force, that report would overwrite it.
    ExpectCleanRun(SampleServer(), "wait \"Companies: 120 of 120\"\n" + std::string(before) +
                                       R"(menu 1801 1
wait "Quick Report"
click obj "b_Run"
wait "Print"
file ")" + document + R"("
click "Print" 80 232           # "Save as PDF…"
gone "Print"
idle 20
click obj "b_Done"
wait "Companies: 120 of 120"
)" + ExecuteMethod("TurnoverReport") + R"(idle 30
key cmd+q
)");
    const std::string read = "pdftotext -layout '" + document + "' '" + document + ".txt'";
    ASSERT_EQ(std::system(read.c_str()), 0);
    // This is a telephone number from the list of firms, so the file still holds the report that
    // was saved by hand.
    EXPECT_NE(ReadTestFile(document + ".txt").find("555-0001"), std::string::npos) << before;
  }
}

// Long whole numbers come with the firms themselves.
TEST_F(ProgramReports, NothingWhereTheNumbersOfAFirmCannotBeRead) {
  std::string database = PrepareSample();
  const std::string last = "field 9 \"Rating\" integer\n", log = TestHomeFolder() + "/log.txt",
                    report = TestHomeFolder() + "/report.txt";
  // The new field goes directly behind the last one of the firms, so the place is the start of
  // that line plus its length.
  database.insert(database.find(last) + last.size(), "  field 10 \"Stock\" int64\n");
  std::ofstream(TestHomeFolder() + "/methods/hear.txt") << "vHeard:=1\n";
  // The report is made of invoices, and its only column belongs to the related firm. Its output is
  // a text file, so a report with gaps would leave something to find.
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Set error method(\"Hear\")\nSelect all records([Invoices])\n"
         "$report:=New report area([Invoices])\n"
         "Insert report column($report;1;\"[Companies]Stock\")\n"
         "Set report output($report;2;\""
      << report << "\")\nRun report($report)\n$ok:=OK\nClose report area($report)\n"
      << "$log:=Create document(\"" << log
      << "\")\nSend text($log;Number to text($ok))\nClose document($log)\n";
  database += "\nmethod \"Hear\" from methods/hear.txt\n";
  const ServerProcess server(database);
  // The refusal begins at the pause, after the list has been read, and so meets the report and not
  // the opening of the database.
  ExpectCleanRun(RunRefusedClient(server,
                                  "wait \"Companies\"\npause\n" + ExecuteMethod("Report") +
                                      "wait \"Companies\"\nidle 10\nkey cmd+q\n",
                                  {"2 -10605 600 1"}));
  // OK is 0: the method learns that the report wasn't made, and can act on it.
  EXPECT_EQ(ReadTestFile(log), "0");
  // A file with empty or zero stocks would look like a finished report, so none may be left.
  EXPECT_FALSE(std::filesystem::exists(report));
}

}  // namespace
}  // namespace zv
