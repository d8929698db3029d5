// The user prints the sample, and the documents are read back.

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "tests/app/client_process.h"
#include "tests/app/printed_documents.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"

namespace zv {
namespace {

// Lets the whole client print by script and reads the documents back as text. Most cases write
// forms, methods and data below the test's home folder, start a server whose description names
// them, and compare what stands on the pages. Jobs are numbered in the order of printing, and
// pages are counted by the form feeds that pdftotext puts behind them. Where a record changes too,
// the server is stopped and its dump searched. The last cases print to a CUPS system of their own
// instead of the case's folder.
class ProgramPrints : public PrintedDocuments {
 protected:
  // Asks pdfinfo for what the text of the pages can't tell, such as the size of the paper and the
  // title of the document.
  std::string Information(const std::string& job) const {
    return OutputOf("pdfinfo " + fFolder + "/" + job + ".pdf");
  }

  // What stands on the pages when the user prints the first list with this form.
  std::string PrintedList(const ServerProcess& server, const std::string& title,
                          const std::string& form) const {
    // The title is awaited twice: first until the list has its records, then until it is back in
    // front after the dialog, so that the key to quit reaches the list. A title with its count, as
    // "Firms: 2 of 2", also proves that the data was loaded.
    ExpectCleanRun(server, "wait \"" + title + R"("
menu 1700 9
wait "Choose a Form"
click obj "lfield" ")" + form + R"("
key return
gone "Choose a Form"
wait ")" + title + "\"\nkey cmd+q\n");
    // The folder is emptied for each case, so the first job is the one just printed. A case that
    // has printed something before must ask for its later jobs by Text itself.
    return Text("job-001");
  }
};

// As their list with groups wants them.
constexpr char kSortFirms[] = R"(menu 1800 9
wait "Sort"
click obj "tFields" "Kind"
click obj "bOne"
click obj "tFields" "Name"
click obj "bOne"
click obj "bOK"
gone "Sort"
)";

// The numbers that stand behind the firms of a group.
std::string LineWith(const std::string& text, const std::string& part) {
  // Only the first place counts. A part that stands on several pages, such as a running sum, needs
  // a text that has been cut down to the page or line in question.
  const size_t at = text.find(part);
  // The answer names what was not found, so that a failed comparison reads "no 41 firms" instead
  // of showing an empty line.
  if (at == text.npos) return "no " + part;
  // In the first line there is no line end before the part: rfind gives npos, and adding 1 wraps
  // it round to 0, the start of the text.
  const size_t start = text.rfind('\n', at) + 1;
  std::string line;
  // Layout puts a changing number of blanks between columns. Leading ones are dropped and runs
  // become one, so "   41 firms      257,900.00" compares as "41 firms 257,900.00". A form feed is
  // no blank and stays, by which a case can see that a line opens a page.
  for (const char c : text.substr(start, text.find('\n', at) - start))
    if (c != ' ' || (!line.empty() && line.back() != ' ')) line += c;
  return line;
}

// Lines of the sample's description behind which AddField puts a further field. They must match it
// word for word, line end included, and the new field needs a number above 9 or 6.
constexpr char kLastOfFirms[] = "field 9 \"Rating\" integer\n",
               kLastOfInvoices[] = "field 6 \"Paid\" boolean\n";
// Changes the description in place, so it must run before a server is started from it. The text in
// `behind` has to occur there, since the position is worked out from where it is found, and
// `field` brings its own line end.
void AddField(std::string& database, const std::string& behind, const std::string& field) {
  database.insert(database.find(behind) + behind.size(), field);
}

// `entry`: its table, name and use, as in "1 \"Sheet\" paper".
void AddForm(std::string& database, const std::string& entry, const std::string& lines) {
  // From "1 \"Sheet\" paper" the quotes give the title Sheet, which names both the file
  // forms/Sheet.form and the form itself.
  const size_t name = entry.find('"') + 1;
  const std::string title = entry.substr(name, entry.find('"', name) - name);
  const std::string file = "forms/" + title + ".form";
  // The unnamed stream is closed at the end of the statement, so the file is complete before a
  // server reads it. The folder for forms must exist, for a stream doesn't create one.
  std::ofstream(TestHomeFolder() + "/" + file)
      << "form \"" + title + "\"\npage portrait\nsize auto 0 0\n" + lines;
  // The line break in front keeps the entry apart from whatever the description ended with, so
  // callers needn't care about its last character.
  database += "\nform " + entry + " from " + file + "\n";
}

// Whose list has more columns than a sheet has room for.
std::string WideTable() {
  // Neither users nor data are in it: each case appends its own lines. The start in the user's
  // environment brings up the list without any click.
  std::string database = "database \"Books\"\nstart user\ntable 1 \"Invoices\"\n";
  for (int field = 1; field <= 11; ++field) {
    const std::string number = std::to_string(field);
    database += "field " + number + " \"Sum" + number + "\" real\n";
  }
  return database;
}

// Nobody has chosen a paper for the form that the program has made.
TEST_F(ProgramPrints, AllColumnsOfAWideList) {
  // Only the first and the last of the eleven columns get a value. If 26543.21 is on the paper
  // once, the right end of the list was neither cut off nor repeated.
  std::ofstream(TestHomeFolder() + "/invoices.csv") << "Sum1,Sum11\n1,26543.21\n";
  const ServerProcess server(WideTable() +
                             "user 1 \"Designer\"\nuser 2 \"Administrator\"\n"
                             "data 1 from invoices.csv\n");
  const std::string text = PrintedList(server, "Invoices", "List");
  EXPECT_EQ(Count(text, "26543.21"), 1) << text;
}

// The scale that was offered is for the list alone.
TEST_F(ProgramPrints, FormsInTheirOwnSizeBehindAWideList) {
  std::ofstream(TestHomeFolder() + "/invoices.csv") << "Sum1\n1\n";
  // An upright A4 sheet is 595 points wide, so at its own size the text at 600 falls off the
  // paper. If the scale of the wide list were still in force, it would move onto the sheet and be
  // found.
  std::ofstream(TestHomeFolder() + "/ticket.form")
      << "form \"Ticket\"\nmarkers header 0 detail 20 break 20 footer 20\n"
         "text - \"Left\" at 10,2 60x16\ntext - \"Right\" at 600,2 60x16\n";
  std::ofstream(TestHomeFolder() + "/print.txt")
      << "Select all records([Invoices])\nPrint form([Invoices];\"Ticket\")\n";
  const ServerProcess server(
      WideTable() +
      "form 1 \"Ticket\" none from ticket.form\nmethod \"Print\" from print.txt\n"
      "user 1 \"Designer\"\nuser 2 \"Administrator\"\ndata 1 from invoices.csv\n");
  // Both prints must happen in one program, as a scale could only be carried over there. The wide
  // list becomes job-001, and the ticket that the method prints becomes job-002, the only one that
  // is looked at.
  ExpectCleanRun(server, R"(wait "Invoices"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "List"
key return
gone "Choose a Form"
wait "Invoices"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Print"
click obj "bex"
idle 60
key cmd+q
)");
  EXPECT_EQ(Count(Text("job-002"), "Left"), 1);
  EXPECT_EQ(Count(Text("job-002"), "Right"), 0) << "smaller, it would be on the paper";
}

// Designers keep fields that only methods need where nobody sees them.
TEST_F(ProgramPrints, AListInItsOwnSizeWhateverIsHiddenFarBesideIt) {
  // The second field stands at 2000, far off any sheet, and has no values. Were the list made
  // smaller to take it in, the rows would shrink as well, which the number of pages shows.
  std::ofstream(TestHomeFolder() + "/list.form")
      << "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
         "field Number at 6,2 60x16\nfield Code at 2000,2 60x16\n";
  std::ofstream data(TestHomeFolder() + "/bills.csv");
  data << "Number\n";
  for (int number = 1; number <= 60; ++number) data << number << '\n';
  // A named stream keeps its last lines in a buffer until it is closed. The server starts while
  // the stream is still in scope and would otherwise find too few bills.
  data.close();
  const ServerProcess server(
      "database \"Books\"\nstart user\ntable 1 \"Bills\"\nfield 1 \"Number\" longint\n"
      "field 2 \"Code\" longint\nform 1 \"List\" output from list.form\n"
      "user 1 \"Designer\"\nuser 2 \"Administrator\"\ndata 1 from bills.csv\n");
  // Sixty rows of 20 make 1200, more than the 842 points of an A4 sheet and less than twice that.
  // Fitted to a width of 2060 they would take only about a third of one page.
  EXPECT_EQ(Count(PrintedList(server, "Bills", "List"), "\f"), 2);
}

// The same method is printed twice in one program, with the checkbox for the names changed in
// between. So job-001 has the name at the top of its pages and job-002 has none.
TEST_F(ProgramPrints, MethodsBelowTheirNamesUnlessThePreferencesSayNo) {
  ExpectCleanRun(SampleServer(), R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "ImportVisitors" x2
    wait "Method: ImportVisitors"
    key cmd+p
    key "cmd+,"
    wait "Preferences"
    click obj "ftab" "Design"
    click obj "ftab" "Methods"
    click obj "bprinttitle"
    png preferences.png
    click obj "bOK"
    gone "Preferences"
    key cmd+p
    key cmd+q
  )steps");
  const std::string named = Text("job-001"), plain = Text("job-002");
  EXPECT_GT(Count(named, "\f"), 1);
  // The name is counted against the form feeds: once on each page. That works because the text of
  // the method doesn't contain its own name, as the second document confirms with none at all.
  EXPECT_EQ(Count(named, "ImportVisitors"), Count(named, "\f")) << named;
  EXPECT_EQ(Count(plain, "ImportVisitors"), 0);
  // Long lines are broken.
  const auto withoutBlanks = [](std::string text) {
    // A long source line may be broken anywhere on paper, even at the end of a page. Without
    // blanks, line ends and form feeds on both sides, it is found again however it was broken.
    std::erase_if(text, [](char c) { return c == ' ' || c == '\n' || c == '\f'; });
    return text;
  };
  std::ifstream source(TestHomeFolder() + "/methods/import-visitors.txt");
  // The document without names is searched, because in the other one a title would stand in the
  // middle of a line that goes on over the page.
  const std::string printed = withoutBlanks(plain);
  for (std::string line; std::getline(source, line);)
    EXPECT_NE(printed.find(withoutBlanks(line)), printed.npos) << line;
}

// A list that fits the sheet, and a page for each record.
TEST_F(ProgramPrints, FormsThatAreMadeForPaper) {
  SampleServer server;
  std::string steps = "wait \"Companies\"\nmenu 1702 1\nwait \"Explorer\"\n";
  // Each row holds the table, the kind and the name of a form that the next loop lets the user
  // create. The later loop takes the names from here by index, so the rows must stay in the order
  // of `prints`.
  const char* const forms[][3] = {{"Invoices", "Printed list", "Ledger"},
                                  {"People", "Printed page", "Badge"}};
  for (const auto& [table, kind, name] : forms)
    steps += std::string("menu 141 5\nwait \"New Form\"\nclick obj \"vFileName\"\npopup \"") +
             table + "\"\nclick obj \"tTypes\"\npopup \"" + kind +
             "\"\nidle 10\nclick obj \"bAll\"\nidle 20\nclick obj \"vName\"\nkey cmd+a\ntype \"" +
             name + "\"\nclick obj \"bCreateEdit\"\nwait \"Form: " + name + "\"\nkey cmd+w\n";
  // Leads from the design back to the list, whose menus and table window the printing steps need.
  steps += "menu 1501 2\nwait \"Companies\"\n";
  // The start of the window's title, and the height at which the table is clicked in the window of
  // tables.
  const std::pair<const char*, const char*> prints[] = {{"Invoices: 360", "64"},
                                                        {"People: 240", "40"}};
  for (size_t i = 0; i < std::size(prints); ++i)
    steps += std::string("click \"Tables\" 90 ") + prints[i].second + "\nwait \"" +
             prints[i].first + "\"\nmenu 1700 9\nwait \"Choose a Form\"\nclick obj \"lfield\" \"" +
             forms[i][2] + "\"\nkey return\ngone \"Choose a Form\"\nwait \"" + prints[i].first +
             "\"\n";
  ExpectCleanRun(server, steps + "key cmd+q\n");

  const std::string ledger = Text("job-001"), badges = Text("job-002");
  // Each invoice shows one date of that year, so 360 dates mean that no invoice is missing or
  // printed twice.
  EXPECT_EQ(Count(ledger, "/2024"), 360);
  EXPECT_EQ(Count(ledger, "Amount"), Count(ledger, "Page "));
  // Page 9 is there and page 10 is not, so the 360 invoices fill exactly nine pages, forty on
  // average. The search for one without the other also notices an empty page at the end.
  EXPECT_NE(ledger.find("Page 9"), std::string::npos);
  EXPECT_EQ(ledger.find("Page 10"), std::string::npos);
  EXPECT_EQ(Count(badges, "Photo:"), 240);
  // A page for each of the 240 people, and none behind the last.
  EXPECT_NE(badges.find("Page 240"), std::string::npos);
  EXPECT_EQ(badges.find("Page 241"), std::string::npos);
}

// No document is expected here. The first escape closes the choice of a form and must bring back
// the entry, and only the second one leaves it for the list. A record that stayed closed would
// leave the script waiting.
TEST_F(ProgramPrints, AndTheRecordThatWasOpenOpensAgain) {
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
click obj "Name" 3 x2
wait "Entry for"
key cmd+p
wait "Choose a Form"
key escape
wait "Entry for"
key escape
wait "Companies: 120"
key cmd+q
)");
}

// The sort by kind and name comes first, since the groups of the form follow from it. Printing
// then goes through the dialog's button, where other cases press return.
TEST_F(ProgramPrints, AListWithGroupsAndTheirSums) {
  ExpectCleanRun(SampleServer(), "wait \"Companies\"\n" + std::string(kSortFirms) + R"(menu 1700 9
wait "Choose a Form"
png choice.png
click obj "lfield" "Customer List"
click obj "bOk"
gone "Choose a Form"
wait "Companies"
png after.png
key cmd+q
)");
  const std::string text = Text("job-001");
  // The three groups have to add up to the last line: 41, 40 and 39 are 120 firms, and 257,900,
  // 238,000 and 230,100 are 726,000. So a record that is counted in the wrong group shows in two
  // lines at once.
  EXPECT_EQ(LineWith(text, "41 firms"), "41 firms 257,900.00");
  EXPECT_EQ(LineWith(text, "40 firms"), "40 firms 238,000.00");
  EXPECT_EQ(LineWith(text, "39 firms"), "39 firms 230,100.00");
  EXPECT_EQ(LineWith(text, "120 firms"), "120 firms 726,000.00");
  EXPECT_EQ(Count(text, "555-0"), 120) << "each firm once";
  const int pages = Count(text, "\f");
  EXPECT_EQ(Count(text, "Firms and their turnover"), pages);
  EXPECT_EQ(Count(text, "Page "), pages);
  // By name alone Firm 003 would come first. That Firm 118 stands before it shows that the kind
  // was the first key of the sort.
  EXPECT_LT(text.find("Firm 118"), text.find("Firm 003")) << "customers before partners";

  const std::string information = Information("job-001");
  // The size of the paper comes from pdfinfo, and so does the title, which has to carry the name
  // of the table.
  EXPECT_NE(information.find("A4"), information.npos);
  EXPECT_NE(information.find("Companies"), information.npos) << information;
}

// Whatever event their methods ask for: that of paper is none of them.
TEST_F(ProgramPrints, ListsWithoutPressingTheirButtons) {
  std::ofstream(TestHomeFolder() + "/firms.csv") << "ID,Name\n1,Rio\n2,Avila\n";
  // The button's method sets a title on event 8 and deletes its record on any other. A print that
  // ran it with an event of its own would therefore lose firms, and the dump would tell.
  std::ofstream(TestHomeFolder() + "/list.form") << R"(form "List"
markers header 0 detail 24 break 24 footer 24
field Name at 2,2 200x18
button bBin "Bin" at 210,2 60x18
method bBin <<
If (Form event=8)
Set title(bBin;[Firms]Name)
Else
Delete record([Firms])
End if
>>
)";
  ServerProcess server(std::string(ServerProcess::kSmallDatabase) +
                       "form 1 \"List\" output from list.form\ndata 1 from firms.csv\n");
  const std::string text = PrintedList(server, "Firms: 2 of 2", "List");
  EXPECT_NE(text.find("Avila"), text.npos) << text;
  server.Stop();
  // The dump is searched after the server has stopped. Avila on the paper shows that printing went
  // on to the second record, and Rio in the dump that the first one wasn't deleted.
  EXPECT_NE(server.Dump().find("\"Rio\""), std::string::npos) << server.Dump();
}

// The groups are those of the last sort, while the list still stands in its order.
TEST_F(ProgramPrints, GroupsOfSortedRecordsOnly) {
  // The same steps serve twice, once for the sorted list and once for all records, so that nothing
  // but the state of the list can make the two documents differ.
  const std::string print = R"(wait "Companies: 120"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Customer List"
click obj "bOk"
gone "Choose a Form"
)";
  // Opening and accepting a record between the sort and the print must not lose the order. "Show
  // All" does give it up, so the second document has no groups.
  ExpectCleanRun(SampleServer(), "wait \"Companies\"\n" + std::string(kSortFirms) +
                                     R"(click obj "Name" 3 x2
wait "Entry for"
click obj "bOK"
)" + print + "wait \"Companies: 120\"\nmenu \"Records\" \"Show All\"\n" +
                                     print + "wait \"Companies: 120\"\nkey cmd+q\n");
  const std::string sorted = Text("job-001"), all = Text("job-002");
  EXPECT_EQ(LineWith(sorted, "41 firms"), "41 firms 257,900.00");
  // Three groups and the total make four lines with " firms". The title of the list has a capital
  // letter there and isn't counted. Without a sort only the total remains.
  EXPECT_EQ(Count(sorted, " firms"), 4);
  EXPECT_EQ(LineWith(all, "120 firms"), "120 firms 726,000.00");
  EXPECT_EQ(Count(all, " firms"), 1);
}

// One of them has gone to another firm since the list was sorted.
TEST_F(ProgramPrints, OneTotalForEachFirmThoughARecordHasChanged) {
  // After the sort the second bill moves from Avila to Rio, so the standing order reads Avila,
  // Rio, Avila, Rio. Printed like that, each firm would get two totals.
  std::ofstream(TestHomeFolder() + "/bills.csv")
      << "ID,Firm,Amount\n1,Avila,10\n2,Avila,20\n3,Avila,40\n4,Rio,100\n";
  std::ofstream(TestHomeFolder() + "/totals.form") << R"(form "Totals"
markers header 0 detail 20 break 40,60 footer 60
field Firm at 0,2 200x16
show vTotal at 0,22 300x16
method <<
If (Form event=6)
vTotal:="Total "+[Bills]Firm+" "+Number to text(Subtotal([Bills]Amount))
End if
>>
)";
  // The server is a temporary, which lives until the end of the whole statement and so as long as
  // the client runs. Cases that need its dump afterwards give it a name instead.
  ExpectCleanRun(ServerProcess("database \"T\"\ntable 1 \"Bills\"\nfield 1 \"ID\" longint unique\n"
                               "field 2 \"Firm\" alpha 20\nfield 3 \"Amount\" real\n"
                               "form 1 \"Totals\" paper from totals.form\nuser 1 \"Designer\"\n"
                               "user 2 \"Administrator\"\ndata 1 from bills.csv\n"),
                 R"(wait "Bills: 4 of 4"
menu 1800 9
wait "Sort"
click obj "tFields" "Firm" x2
click obj "tFields" "ID" x2
click obj "bOK"
gone "Sort"
click obj "Firm" 2 x2
wait "Entry for"
click obj "Firm"
key cmd+a
type "Rio"
click obj "bOK"
wait "Bills: 4 of 4"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Totals"
key return
gone "Choose a Form"
wait "Bills: 4 of 4"
key cmd+q
)");
  const std::string text = Text("job-001");
  // Bills 1 and 3 leave 10 + 40 = 50 for Avila, and the changed bill gives 20 + 100 = 120 for Rio.
  // Exactly one line for each proves that the records were brought together again before printing.
  EXPECT_EQ(Count(text, "Total Avila 50"), 1) << text;
  EXPECT_EQ(Count(text, "Total Rio 120"), 1) << text;
}

// A button of its form prints them all, and the form goes on with what has been typed.
TEST_F(ProgramPrints, AListFromTheFormOfOneOfItsRecords) {
  const std::string database = PrepareSample();
  // Replaces the method behind the button bAsk of the sample. PrepareSample must have run before,
  // or it would write its own one over this, and the server must start after it. The window title
  // at the end tells the script that the method is done.
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt")
      << "Print selection([Companies];*)\nSet window title(\"Printed\")\n";
  ServerProcess server(database);
  ExpectCleanRun(server, R"(
wait "Companies"
click obj "Name" 3 x2
wait "Entry for"
click obj "Name"
key cmd+a
type "Typed"
click obj "bAsk"
wait "Printed"
png printed.png
click obj "bOK"
wait "Companies: 120 of 120"
key cmd+q
)");
  server.Stop();
  // Record 3 was still being typed when the button printed all firms. The name must be saved
  // afterwards as it was typed, so printing has neither dropped the entry nor put another record
  // in its place.
  EXPECT_NE(server.Dump().find("(3, \"Typed\""), std::string::npos);
  EXPECT_EQ(Count(Text("job-001"), "Typed"), 1);
}

// Opens the sixth row, which is Firm 006 as long as the list is unsorted. The cases below rely on
// that number when they look for the name or the people of the firm.
const std::string kOpenFirm = R"(wait "Companies"
click obj "Name" 6 x2
wait "Entry for"
)";
// Leaves the firm by escape, so nothing of it is saved. It is built from kOpenFirm, which must
// stay above it, because objects of one source file are initialized in the order of their
// definitions.
const std::string kPrintFromFirm = kOpenFirm + R"(click obj "bAsk"
wait "Printed"
key escape
wait "Companies: 120 of 120"
key cmd+q
)";

// Also where its group ends and the method of the sums looks for others, and when nothing has been
// typed yet.
TEST_F(ProgramPrints, OthersFromTheFormOfARecordThatStays) {
  const std::string database = PrepareSample(), name = "forms/companies-customers.form",
                    place = "If (Form event=6)\n";
  std::string form = ReadTestFile(TestHomeFolder() + "/" + name);
  // Where a group ends, the form now looks for firm 1 alone. That replaces the selection being
  // printed and the record in the open form, and both have to be back before the next step.
  form.insert(form.find(place) + place.size(), "Query([Companies];[Companies]ID;=;1)\n");
  std::ofstream(TestHomeFolder() + "/" + name) << form;
  // The firms 1 to 7 include number 6, the one that is open. So the print passes through the very
  // record that the user is typing in.
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt")
      << "Query([Companies];[Companies]ID;<;8)\nOrder by([Companies]Kind;>;[Companies]Name;>)\n"
         "Output form([Companies];\"Customer List\")\nPrint selection([Companies];*)\n"
         "Set window title(\"Printed\")\n";
  // With nothing typed the entry counts as unchanged when the button is pressed, which is a case
  // of its own. Each turn starts a new server, so the second one finds the name as it was at
  // first.
  for (const std::string typed : {" Typed", ""}) {
    ServerProcess server(database);
    ExpectCleanRun(server, kOpenFirm + "click obj \"Name\"\nkey end\n" +
                               (typed.empty() ? "" : "type \"" + typed + "\"\n") +
                               R"(click obj "bAsk"
wait "Printed"
click obj "Name"
key end
type " behind"
click obj "bOK"
wait "Companies"
key cmd+q
)");
    server.Stop();
    // Record 6 must end as "Firm 006 Typed behind" in the first turn and as "Firm 006 behind" in
    // the second. What was typed before and after the print belongs to the same record.
    EXPECT_NE(server.Dump().find("(6, \"Firm 006" + typed + " behind\""), std::string::npos);
  }
}

// After the print the first row of the form's own list of people is opened and changed, then the
// firm is accepted. Which person gets the name depends on whether the list still holds the people
// of firm 6.
const std::string kPrintAndChangeFirstPerson = kOpenFirm + R"(click obj "Name"
key end
type " Typed"
click obj "bAsk"
wait "Printed"
click obj "People" 1 x2
wait "Entry for People"
click obj "Name"
key end
type " Seen"
key enter
gone "Entry for People"
key enter
wait "Companies: "
key cmd+q
)";

// Their people are in the sheets, and those of the form's own firm in its list.
TEST_F(ProgramPrints, SheetsOfOthersFromTheFormOfAChangedRecord) {
  const std::string database = PrepareSample();
  // Only firms 119 and 120 are printed. The open firm 6 isn't among them, so its people must be
  // fetched back after the sheets have used the same table for others.
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt")
      << "Query([Companies];[Companies]ID;>;118)\nOutput form([Companies];\"Data Sheet\")\n"
         "Print selection([Companies];*)\nSet window title(\"Printed\")\n";
  ServerProcess server(database);
  ExpectCleanRun(server, kPrintAndChangeFirstPerson);
  server.Stop();
  // Anna 006 is the first person of the open firm. Had the list kept the people of the last sheet,
  // the change would have gone to somebody of firm 120.
  EXPECT_NE(server.Dump().find("\"Anna 006 Seen\""), std::string::npos);
}

// Their methods look up what belongs to each firm. The form lists its own people behind them.
TEST_F(ProgramPrints, ListsLabelsAndReportsFromTheFormOfARecord) {
  // The description names two files that are written only below. That is fine, for they are read
  // when the server is started with it.
  const std::string database = PrepareSample() +
                               "\nform 1 \"Staff\" paper from forms/staff.form\n"
                               "method \"CountStaff\" from methods/count-staff.txt\n";
  std::ofstream(TestHomeFolder() + "/forms/staff.form") << R"(form "Staff"
markers header 0 detail 20 break 20 footer 20
show vStaff at 0,2 300x16
method <<
If ((Form event=1) | (Form event=23))
vStaff:=[Companies]Name+": "+Number to text(CountStaff)
End if
>>
)";
  // Looks for the people of the firm in hand and returns their number. It thereby replaces the
  // selection of people that the open form shows, each time when the paper or a formula calls it.
  std::ofstream(TestHomeFolder() + "/methods/count-staff.txt")
      << "Query([People];[People]Company;=;[Companies]ID)\n$0:=Records in selection([People])\n";
  // Runs five ways that call CountStaff in turn: a list, labels, a report, a formula applied to
  // records and a query by formula. The first three leave a document each; the other two only have
  // to leave the form's people as they were.
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt") << R"(
Query([Companies];[Companies]ID;>;118)
Output form([Companies];"Staff")
Print selection([Companies];*)
Print labels([Companies];*)
$report:=New report area([Companies])
Insert report column($report;1;"[Companies]Name")
Insert report column($report;2;"CountStaff")
Set report option($report;1;0)
Run report($report)
Close report area($report)
Apply formula([Companies];vStaff:=CountStaff)
Query by formula([Companies];CountStaff=2)
Set window title("Printed")
)";
  ServerProcess server(database);
  ExpectCleanRun(server, kPrintAndChangeFirstPerson);
  server.Stop();
  EXPECT_NE(server.Dump().find("\"Anna 006 Seen\""), std::string::npos);
  // Firms 119 and 120 are the only ones selected, so "Firm 1" has to stand twice in each document.
  for (const char* job : {"job-001", "job-002", "job-003"})
    EXPECT_EQ(Count(Text(job), "Firm 1"), 2) << job;
  // Each of the two firms has two people, counted by the method while the paper was made and not
  // by the open form, whose firm is another one.
  EXPECT_EQ(Count(Text("job-001"), ": 2"), 2);
}

// Paper and formulas look up the same record as the button, which changes it behind them.
TEST_F(ProgramPrints, AndButtonsGoOnWithTheRecordsInHand) {
  // Checks that the button's method keeps its product in hand across a printed record, a query by
  // formula, an applied formula and a sort by formula. All four call a method that looks up the
  // same product.
  const std::string database = PrepareSample() +
                               "\nform 1 \"Offer\" paper from forms/offer.form\n"
                               "method \"PriceNow\" from methods/price-now.txt\n";
  std::ofstream(TestHomeFolder() + "/forms/offer.form") << R"(form "Offer"
markers header 20 detail 40 break 40 footer 40
show vOffer at 0,2 300x16
field Name at 0,22 300x16
method <<
If (Form event=5)
vOffer:=Number to text(PriceNow)
End if
>>
)";
  std::ofstream(TestHomeFolder() + "/methods/price-now.txt")
      << "Query([Products];[Products]ID;=;1)\n$0:=[Products]Price\n";
  // Each step adds a word to the name of product 1 and saves it. If a step gave back the product
  // as it was before an earlier change, the next save would write the old name and lose a word.
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt") << R"(
Query([Products];[Products]ID;=;1)
Output form([Companies];"Offer")
Print record([Companies];*)
[Products]Name:=[Products]Name+", printed"
Save record([Products])
Query by formula([People];PriceNow=0)
[Products]Name:=[Products]Name+", found"
Save record([Products])
Apply formula([Companies];vOffer:=Number to text(PriceNow))
[Products]Name:=[Products]Name+", done"
Save record([Products])
Select all records([People])
Order by formula([People];PriceNow)
[Products]Name:=[Products]Name+", last"
Save record([Products])
Set window title("Printed")
)";
  ServerProcess server(database);
  ExpectCleanRun(server, kPrintFromFirm);
  server.Stop();
  // All four words in their order mean that each save started from the result of the one before.
  // One missing word tells which step brought back an old record.
  EXPECT_NE(server.Dump().find("\"Product 001, printed, found, done, last\""), std::string::npos);
}

// As on the list of invoices: neither the list of firms nor the form of one changes that.
TEST_F(ProgramPrints, ARecordWithItsOwnFirmWhateverIsOpen) {
  const std::string database = PrepareSample() + "\nform 3 \"Bill\" paper from forms/bill.form\n";
  std::ofstream(TestHomeFolder() + "/forms/bill.form") << R"(form "Bill"
markers header 0 detail 20 break 20 footer 20
field Item at 0,2 300x16
field [Companies]Name at 310,2 200x16
)";
  // Both methods print the same record: one is run from the list of firms, the other by the button
  // in the form of firm 6.
  for (const char* method : {"report", "ask-office"})
    std::ofstream(TestHomeFolder() + "/methods/" + method + ".txt")
        << "Query([Invoices];[Invoices]ID;>;3)\nOutput form([Invoices];\"Bill\")\n"
           "Print record([Invoices];*)\n";
  // Only the method of the button changes the window title, for which kPrintFromFirm waits. It is
  // appended, as the loop has just written the rest of the file.
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt", std::ios::app)
      << "Set window title(\"Printed\")\n";
  ExpectCleanRun(ServerProcess(database),
                 "wait \"Companies\"\n" + ExecuteMethod("Report") + kPrintFromFirm);
  // With three invoices for each firm, the first one above number 3 is invoice 4 of Firm 002.
  // Neither the first firm of the list nor the open Firm 006 may stand beside it.
  for (const char* job : {"job-001", "job-002"})
    EXPECT_EQ(LineWith(Text(job), "Advice"), "Advice and planning Firm 002") << job;
}

// Only who belongs to the new firm bears its name.
TEST_F(ProgramPrints, OthersWithTheirOwnFirmFromTheFormOfANewOne) {
  const std::string database = PrepareSample() + "\nform 3 \"Bill\" paper from forms/bill.form\n";
  std::ofstream(TestHomeFolder() + "/forms/bill.form") << R"(form "Bill"
markers header 0 detail 20 break 20 footer 20
field Item at 0,2 100x16
field [Companies]Name at 110,2 200x16
)";
  // The sample has 120 firms, so the new one gets number 121, to which the lamp belongs before the
  // firm is stored. Paper has no firm at all, and the two others belong to stored ones.
  std::ofstream(TestHomeFolder() + "/data/invoices.csv")
      << "ID,Company,Item\n1,13,Chair\n2,121,Lamp\n3,0,Paper\n4,14,Tools\n";
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt")
      << "Select all records([Invoices])\nOutput form([Invoices];\"Bill\")\n"
         "Print selection([Invoices];*)\nPrint labels([Invoices];*)\n"
         "Set window title(\"Printed\")\n";
  // The button is pressed while the new firm exists only in its form. Then the firm is accepted,
  // and the escape leaves the next empty entry.
  ExpectCleanRun(ServerProcess(database), R"(wait "Companies"
menu 1800 2
wait "Entry for"
click obj "Name"
type "Typed"
click obj "bAsk"
wait "Printed"
click obj "bOK"
key escape
wait "Companies"
key cmd+q
)");
  // Checked for the list and for the labels. The typed name belongs to the lamp alone: Paper must
  // not inherit it, and the stored firms must be read although a record of their table is open.
  for (const char* job : {"job-001", "job-002"})
    for (const auto& [item, line] : {std::pair("Chair", "Chair Firm 013"),
                                     {"Lamp", "Lamp Typed"},
                                     {"Paper", "Paper"},
                                     {"Tools", "Tools Firm 014"}})
      EXPECT_EQ(LineWith(Text(job), item), line) << job;
}

// The method has one in hand, changes it behind both, and goes on with the next one.
TEST_F(ProgramPrints, RecordsOfNobodyWithoutTheOwnerThatAMethodHasInHand) {
  std::string database = PrepareSample();
  const std::string home = TestHomeFolder();
  // Gives a firm an owner from the table of people. An invoice now reaches a person in two steps,
  // over its firm, while the method below holds a person of its own.
  AddField(database, kLastOfFirms, "  field 10 \"Owner\" longint -> 2.1 auto-one\n");
  // Oslo belongs to Bob. The desk has no firm and so no owner, and the lamp belongs to Oslo.
  std::ofstream(home + "/data/companies.csv") << "ID,Name,Owner\n1,Oslo,2\n";
  std::ofstream(home + "/data/people.csv") << "ID,Name\n1,Ann\n2,Bob\n3,Cid\n";
  std::ofstream(home + "/data/invoices.csv") << "ID,Company,Item\n1,0,Desk\n2,1,Lamp\n";
  AddForm(database, "3 \"Owned\" paper", R"(markers header 0 detail 20 break 20 footer 20
field Item at 0,2 100x16
field [People]Name at 110,2 200x16
)");
  // Each turn of the loop has another person in hand, prints a list and labels, and only then
  // changes and saves that person. Next record must still work afterwards, or the loop would end
  // too early or never.
  std::ofstream(home + "/methods/report.txt") << R"(
Select all records([Invoices])
Output form([Invoices];"Owned")
Select all records([People])
While (Not(End of selection([People])))
Print selection([Invoices];*)
Print labels([Invoices];*)
[People]Name:=[People]Name+"!"
Save record([People])
Next record([People])
End while
)";
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + ExecuteMethod("Report") +
                                              "wait \"Companies: \"\nkey cmd+q\n");
  // Three people with two documents each make six jobs. That stays below ten, as the name is built
  // with two fixed zeros.
  for (int job = 1; job <= 2 * 3; ++job) {
    const std::string text = Text("job-00" + std::to_string(job));
    EXPECT_EQ(LineWith(text, "Desk"), "Desk") << job;
    // Bob is the second person, and his name gets its mark after the fourth document. So jobs 1 to
    // 4 show "Bob" and jobs 5 and 6 "Bob!", whoever is in hand. The desk never shows anybody.
    EXPECT_EQ(LineWith(text, "Lamp"), job <= 4 ? "Lamp Bob" : "Lamp Bob!") << job;
  }
}

// A method has looked for firms, people and invoices, prints some of them, and changes the others
// behind that, or goes on through them: it would mark those that the paper has shown.
TEST_F(ProgramPrints, AndAMethodGoesOnWithAllThatItHadInHand) {
  // The table and form to print, and the two other tables whose records must be the same before
  // and after.
  struct Printed {
    const char *table, *form, *others[2];
  };
  constexpr Printed kPrinted[] = {{"Companies", "Data Sheet", {"People", "Invoices"}},
                                  {"People", "Badge", {"Companies", "Invoices"}}};
  // In each text % stands for the table that is printed. The last way, a report, also calls
  // LookAround, which looks for an invoice while the report runs.
  constexpr const char* kWays[] = {
      "Print selection([%];*)", "Print record([%];*)", "Print labels([%];*)",
      "$r:=New report area([%])\nInsert report column($r;1;\"[Companies]Name\")\n"
      "Insert report column($r;2;\"LookAround\")\nDeclare longint array(aOrder;1)\n"
      "aOrder{1}:=2\nSet report order($r;aOrder)\nSet report option($r;1;0)\n"
      "Run report($r)\nClose report area($r)"};
  // Of the others: a record is changed, none is in hand, or a loop has passed the last one.
  constexpr const char* kHands[] = {"[%]ID:=[%]ID+10000", "Unload record([%])",
                                    "Last record([%])\nNext record([%])"};
  const auto fill = [](std::string text, const std::string& table) {
    // Starts again from the front after each replacement. This ends because no name of a table
    // contains the sign itself.
    for (size_t at; (at = text.find('%')) != text.npos;) text.replace(at, 1, table);
    return text;
  };
  std::string method, database = PrepareSample();
  // Two tables, four ways and three states in hand give 24 rounds, all written into one method. A
  // new entry in one of the tables above joins the others without further changes.
  for (const Printed& one : kPrinted)
    for (const std::string way : kWays)
      for (const std::string hand : kHands) {
        // Builds an expression in the language of the methods, not a value. It begins with an
        // empty text to which the number, place and count of each other table are added, and is
        // worked out anew wherever it is put in.
        std::string state = "\"\"";
        for (const char* table : one.others)
          state += fill(
              "+Number to text([%]ID)+\" at \"+Number to text(Selected record number([%]))+"
              "\" of \"+Number to text(Records in selection([%]))+\" \"",
              table);
        // Each round sets up its selections again, so that damage from one round doesn't show up
        // in the next. The invoices are sorted downwards, by which a selection restored in the
        // wrong order would be noticed.
        method +=
            "Query([Companies];[Companies]ID;<;4)\nQuery([People];[People]ID;>;234)\n"
            "Query([Invoices];[Invoices]ID;>;350)\nOrder by([Invoices]ID;<)\n";
        for (const char* table : one.others) method += fill(hand, table) + "\n";
        // Notes the state, prints, and compares it with the same expression worked out again. A
        // line is logged only if they differ, with the first letters of the way and of the state
        // in hand, which are enough to tell the rounds apart.
        method += "vBefore:=" + state + "\nOutput form([" + one.table + "];\"" + one.form +
                  "\")\n" + fill(way, one.table) + "\nIf (vBefore#(" + state + "))\nvLog:=vLog+\"" +
                  one.table + ", " + way.substr(0, 13) + ", " + hand.substr(0, 6) +
                  ": \"+vBefore+\"-> \"+" + state + "+Character(10)\nEnd if\n";
      }
  AddForm(database, "2 \"Badge\" paper", R"(markers header 0 detail 20 break 20 footer 20
field Hours at 0,2 200x16
field [Companies]Name at 210,2 200x16
)");
  const std::string home = TestHomeFolder(), log = home + "/log.txt";
  database += "\nmethod \"LookAround\" from methods/look-around.txt\n";
  // Replaces the ten invoices of a round by a single one. A report that didn't put them back would
  // change their place and count in the log.
  std::ofstream(home + "/methods/look-around.txt")
      << "Query([Invoices];[Invoices]ID;=;1)\n$0:=[Invoices]ID\n";
  // "Done" is sent even if nothing differs, so an empty or missing log means that the method broke
  // off. The alert then gives the script something to wait for.
  std::ofstream(home + "/methods/report.txt")
      << "vLog:=\"\"\n" + method + "$log:=Create document(\"" + log +
             "\")\nSend text($log;vLog+\"Done\")\nClose document($log)\nAlert(\"Done\")\n";
  const ServerProcess server(database);
  // The whole method runs twice, with the list of firms in front and with that of the products.
  // Firms are among the tables printed and watched, products are not.
  for (const std::string front : {"Companies", "Products"}) {
    // The log of the first turn must not be there in the second, where it would be read as if it
    // were new.
    std::filesystem::remove(log);
    ExpectCleanRun(server, "wait \"Companies\"\n" +
                               std::string(front == "Products" ? "click \"Tables\" 90 112\n" : "") +
                               "wait \"" + front + ": \"\n" + ExecuteMethod("Report") +
                               "wait obj \"mess0\"\nclick obj \"bOK\"\nkey cmd+q\n");
    // Nothing may stand before "Done"; each round that changed something would have put its line
    // there.
    EXPECT_EQ(ReadTestFile(log), "Done") << front;
  }
}

// A method goes through the list of people in front, and a button stands in the form of one.
TEST_F(ProgramPrints, TheRowsOfEachFirmWhateverIsOpenOfTheirTable) {
  const std::string database = PrepareSample(), name = "/forms/people-entry.form";
  std::string form = ReadTestFile(TestHomeFolder() + name);
  // The new button is put before one that the form has already, and its method goes to the end of
  // the file. The insertion needs that button's line to be there.
  form.insert(form.find("button bDelete"), "button bSheets \"Sheets\" at 20,310 70x20\n");
  std::ofstream(TestHomeFolder() + name)
      << form
      << "method bSheets <<\nQuery([Companies];[Companies]ID;<;4)\n"
         "Output form([Companies];\"Data Sheet\")\nPrint selection([Companies];*)\n"
         "Print record([Companies];*)\nSet window title(\"Printed\")\n>>\n";
  // Six people belong to the first three firms. The loop prints a sheet for each of them, so each
  // firm comes twice, and jobs 1 to 6 belong to this method.
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Query([People];[People]Company;<;4)\nFirst record([People])\n"
         "Output form([Companies];\"Data Sheet\")\nWhile (Not(End of selection([People])))\n"
         "Relate one([People]Company)\nPrint record([Companies];*)\nNext record([People])\n"
         "End while\n";
  ServerProcess server(database);
  ExpectCleanRun(server, "wait \"Companies\"\nclick \"Tables\" 90 40\nwait \"People: 240\"\n" +
                             ExecuteMethod("Report") + R"(wait "People: 6"
click obj "Name" 2 x2
wait "Entry for"
click obj "Name"
key end
type " Typed"
click obj "bSheets"
wait "Printed"
key enter
wait "People: 6"
key cmd+q
)");
  server.Stop();
  EXPECT_NE(server.Dump().find("\"Bert 001 Typed\""), std::string::npos);
  // The list in front holds six people, while a sheet lists only the two of its firm. Jobs 1, 3
  // and 6 cover the three firms, as people 1 and 2 belong to the first one, 3 and 4 to the second,
  // 5 and 6 to the third.
  for (const char* job : {"job-001", "job-003", "job-006"}) {
    EXPECT_EQ(Count(Text(job), "Anna "), 1) << job;
    EXPECT_EQ(Count(Text(job), "Bert "), 1) << job;
  }
  EXPECT_EQ(Count(Text("job-006"), "Firm 003"), 1);
  // The seventh job is the list that the button prints while Bert 001 is being typed.
  const std::string sheets = Text("job-007");
  for (const char* firm : {"001", "002", "003"})
    EXPECT_EQ(Count(sheets, std::string("Anna ") + firm), 1) << sheets;
  // Together with the loop above this leaves one Anna for each of the three firms and none
  // besides.
  EXPECT_EQ(Count(sheets, "Anna "), 3);
}

// It names the sender, who is a firm, too. The first record of each page and group has its own one,
// or none.
TEST_F(ProgramPrints, RecordsWithTheirOwnFirmBehindAHeadThatLooksForAnother) {
  const std::string database =
      PrepareSample() + "\nform 3 \"Ledger\" paper from forms/ledger.form\n";
  // The head of each page looks for firm 77 and so leaves that firm in hand. The records below
  // must get their own firm again before they show its name, also the first one under the head.
  std::ofstream(TestHomeFolder() + "/forms/ledger.form") << R"(form "Ledger"
markers header 20 levels 40 detail 60 break 80 footer 100
show vHead at 0,2 550x16
show vGroup at 0,22 550x16
field Company at 0,42 90x16 border=none
field [Companies]Name at 100,42 250x16 border=none
method <<
If (Form event=5)
Query([Companies];[Companies]ID;=;77)
vHead:="From "+[Companies]Name
End if
>>
)";
  std::ofstream invoices(TestHomeFolder() + "/data/invoices.csv");
  invoices << "ID,Company\n";
  // Invoices 1 to 49 belong to the firm of the same number, and 50 to 99 to none. Firm 77 has no
  // invoice, so it can only come from the head.
  for (int i = 1; i < 100; ++i) invoices << i << "," << (i < 50 ? i : 0) << "\n";
  invoices.close();
  // Three documents: unsorted, sorted by firm so that those without one come first, and the first
  // record of that order alone. The last one therefore has no firm to show.
  std::ofstream(TestHomeFolder() + "/methods/report.txt") << R"(
Select all records([Invoices])
Output form([Invoices];"Ledger")
Print selection([Invoices];*)
Order by([Invoices]Company;>;[Invoices]ID;>)
Print selection([Invoices];*)
First record([Invoices])
Print record([Invoices];*)
)";
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + ExecuteMethod("Report") +
                                              "wait \"Companies: \"\nkey cmd+q\n");
  for (const auto& [job, records] : {std::pair("job-001", 49), {"job-002", 49}, {"job-003", 0}}) {
    const std::string text = Text(job);
    // The head's own line contains " Firm 0" as well, once on each page, and is subtracted. What
    // is left are the records with a firm: 49 in both lists and 0 for the single one.
    EXPECT_EQ(Count(text, " Firm 0") - Count(text, "From Firm 077"), records) << job;
    // Firm 077 may stand nowhere but in the head; in a row it would be the firm that the head left
    // behind.
    EXPECT_EQ(Count(text, "Firm 077") - Count(text, "From Firm 077"), 0) << text;
  }
}

// Nothing else relates the products to their firm. The groups go on over several pages.
TEST_F(ProgramPrints, GroupsWithTheFirmThatTheirHeadHasLookedFor) {
  const std::string database =
      PrepareSample() + "\nform 5 \"Prices\" paper from forms/prices.form\n";
  // The group's head is what fetches the firm of its products, and the page's head fetches firm 77
  // afterwards on each new page. The rows behind a page break must show the group's firm again.
  std::ofstream(TestHomeFolder() + "/forms/prices.form") << R"(form "Prices"
page portrait
markers header 20 levels 40 detail 60 break 60 footer 60
show vHead at 0,2 550x16
show vGroup at 0,22 550x16
field [Companies]Name at 0,42 250x16
method vHead <<
Query([Companies];[Companies]ID;=;77)
vHead:="From "+[Companies]Name
>>
method vGroup <<
Relate one([Products]Company)
>>
)";
  std::ofstream products(TestHomeFolder() + "/data/products.csv");
  products << "ID,Company\n";
  // Whole division gives the numbers 0 to 59 to firm 1 and 60 to 119 to firm 2.
  for (int i = 0; i < 120; ++i) products << i << "," << i / 60 + 1 << "\n";
  products.close();
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Select all records([Products])\nOrder by([Products]Company;>;[Products]ID;>)\n"
         "Output form([Products];\"Prices\")\n"
         "Set break levels(1)\nAccumulate([Products]Price)\nPrint selection([Products];*)\n";
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + ExecuteMethod("Report") +
                                              "wait \"Companies: \"\nkey cmd+q\n");
  const std::string text = Text("job-001");
  // More than two heads prove that at least one group runs over a page break, without which the
  // case would show nothing.
  EXPECT_GT(Count(text, "From Firm 077"), 2);
  // Sixty rows for each firm, including those that follow a page's head. A row with the wrong firm
  // would make one count too small.
  for (const char* firm : {"Firm 001", "Firm 002"}) EXPECT_EQ(Count(text, firm), 60) << text;
}

// It says who has printed them. The people of each firm go on over several pages.
TEST_F(ProgramPrints, AllRowsOfSheetsWhoseHeadLooksForOneOfThem) {
  const std::string database = PrepareSample(), name = "/forms/companies-sheet.form",
                    place = "method <<\n";
  std::string form = ReadTestFile(TestHomeFolder() + name);
  // The head of each page now looks for person 170. The sheet lists people too, so this replaces
  // the rows that are still to be printed when the page turns.
  form.insert(form.find(place) + place.size(),
              "If (Form event=5)\nQuery([People];[People]ID;=;170)\nEnd if\n");
  std::ofstream(TestHomeFolder() + name) << form;
  std::ofstream people(TestHomeFolder() + "/data/people.csv");
  people << "ID,Company,Name\n";
  // Sixty people for each of three firms, enough for several pages. The names run from 1000 to
  // 1179, all equally long, so that none is found as the beginning of another.
  for (int i = 0; i < 180; ++i) people << i << "," << i / 60 + 1 << ",Person " << 1000 + i << "\n";
  people.close();
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Query([Companies];[Companies]ID;<;4)\nOutput form([Companies];\"Data Sheet\")\n"
         "Print selection([Companies];*)\nFirst record([Companies])\n"
         "Print record([Companies];*)\n";
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + ExecuteMethod("Report") +
                                              "wait \"Companies: 3\"\nkey cmd+q\n");
  // The record printed alone is the first firm. Its sixty people must all be there, although
  // person 170 belongs to the third one.
  EXPECT_EQ(Count(Text("job-002"), "Person "), 60);
  const std::string text = Text("job-001");
  // Each person is searched for separately: a row that is printed twice could otherwise make up
  // for one that is missing.
  int printedOnce = 0;
  for (int i = 0; i < 180; ++i)
    printedOnce += Count(text, "Person " + std::to_string(1000 + i)) == 1;
  EXPECT_EQ(printedOnce, 180);
}

TEST_F(ProgramPrints, OnlyTheSelectedFirmsThoughTheRowsInTheirSheetsLookForOthers) {
  const std::string database = PrepareSample();
  // Each row of a sheet now looks for the firms above 100, and so changes the selection being
  // printed while one of its records is on the paper. The text is appended, since the method may
  // stand at the end of the form.
  std::ofstream(TestHomeFolder() + "/forms/people-card.form", std::ios::app)
      << "method <<\nIf (Form event=23)\nQuery([Companies];[Companies]ID;>;100)\nEnd if\n>>\n";
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Query([Companies];[Companies]ID;<;4)\nOutput form([Companies];\"Data Sheet\")\n"
         "Print selection([Companies];*)\nFirst record([Companies])\n"
         "While (Not(End of selection([Companies])))\nPrint record([Companies];*)\n"
         "Next record([Companies])\nEnd while\n";
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + ExecuteMethod("Report") +
                                              "wait \"Companies: \"\nkey cmd+q\n");
  const std::string text = Text("job-001");
  // Had the rows' query been kept, the list would have gone on with firms above 100, all of which
  // begin with "Firm " too.
  EXPECT_EQ(Count(text, "Firm "), 3) << text;
  EXPECT_EQ(Count(text, "Firm 003"), 1);
  EXPECT_EQ(Count(Text("job-004"), "Firm 003"), 1) << "and each alone";
  // The list is job 1, and the loop makes jobs 2 to 4 for three firms. A fifth one would mean that
  // the loop went on through the firms that a row had found.
  EXPECT_FALSE(std::filesystem::exists(fFolder + "/job-005.pdf"));
}

// Its method looks for others, too.
TEST_F(ProgramPrints, TheSheetOfAFirmThatIsNotStoredYet) {
  const std::string database = PrepareSample(), name = "forms/companies-sheet.form",
                    place = "method <<\n";
  std::string form = ReadTestFile(TestHomeFolder() + "/" + name);
  // The sheet's method looks for other firms of the same table. A stored record could be read
  // again after that, but this one exists only in the entry, so it must be kept aside.
  form.insert(form.find(place) + place.size(),
              "If (Form event=23)\nQuery([Companies];[Companies]ID;>;100)\nEnd if\n");
  std::ofstream(TestHomeFolder() + "/" + name) << form;
  ServerProcess server(database);
  ExpectCleanRun(server, R"(wait "Companies"
menu 1800 2
wait "Entry for"
click obj "Name"
type "Typed"
click obj "bSheet"
idle 30
click obj "bOK"
key escape
wait "Companies"
key cmd+q
)");
  server.Stop();
  EXPECT_EQ(Count(Text("job-001"), "Typed"), 1);
  // The firm is stored with the next free number, 121, and with its typed name. So the print has
  // neither stored it itself under another number nor lost it.
  EXPECT_NE(server.Dump().find("(121, \"Typed\""), std::string::npos);
}

TEST_F(ProgramPrints, TheSameGroupsAgainThoughItsMethodSortsOthers) {
  const std::string database = PrepareSample(), name = "forms/companies-customers.form",
                    place = "vOne:=1\n";
  std::string form = ReadTestFile(TestHomeFolder() + "/" + name);
  // Looks for the firms of the same kind and sorts them by turnover while the groups are being
  // printed. Neither may be taken for the user's own sort, on which the groups depend.
  form.insert(form.find(place),
              "Query([Companies];[Companies]Kind;=;[Companies]Kind)\n"
              "Order by([Companies]Turnover;<)\n");
  std::ofstream(TestHomeFolder() + "/" + name) << form;
  const std::string print = R"(menu 1700 9
wait "Choose a Form"
click obj "lfield" "Customer List"
click obj "bOk"
gone "Choose a Form"
wait "Companies: 120"
)";
  // Both prints follow a single sort. The second one would have no groups, or others, if the sort
  // inside the form's method had replaced the user's.
  ExpectCleanRun(ServerProcess(database),
                 "wait \"Companies\"\n" + std::string(kSortFirms) + print + print + "key cmd+q\n");
  for (const char* job : {"job-001", "job-002"}) {
    EXPECT_EQ(LineWith(Text(job), "41 firms"), "41 firms 257,900.00") << job;
    EXPECT_EQ(Count(Text(job), " firms"), 4) << job;
  }
}

// People lead to their firms, whose list is open meanwhile.
TEST_F(ProgramPrints, AndLeavesTheListOfRelatedRecordsAsItIs) {
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/methods/people.txt")
      << "Query([People];[People]ID;<;5)\nPrint selection([People];*)\n";
  const ServerProcess server(database + "\nmethod \"APeople\" from methods/people.txt\n");
  const std::string printPeople = ExecuteMethod("APeople");
  // Takes effect at the pause, after the first two documents. Until then the same steps must work,
  // and so the script prints people both before and after it.
  const auto refuse = [&](pid_t) { server.Refuse("84 -10605"); };  // to select them again
  ExpectCleanRun(RunClientWithPause(server,
                                    "wait \"Companies\"\n" + std::string(kSortFirms) + printPeople +
                                        R"(wait "Companies: 120 of 120"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Customer List"
click obj "bOk"
gone "Choose a Form"
wait "Companies: 120 of 120"
pause
)" + printPeople + R"(png refused.png
key return
wait "Companies: 0 of 120"
png nothing.png
key cmd+q
)",
                                    refuse));
  // People 1 to 4 are printed, two for each of the first two firms, which makes four names.
  EXPECT_EQ(Count(Text("job-001"), "Firm 00"), 4) << Text("job-001");
  EXPECT_EQ(LineWith(Text("job-002"), "41 firms"), "41 firms 257,900.00") << "still sorted";
}

TEST_F(ProgramPrints, FormsWithoutMarkersAndNumbersWithoutRoom) {
  std::string database = PrepareSample();
  // The form has no line with markers, so where a record ends follows from its fields alone. The
  // column for the number is only 30 wide, too narrow for six digits.
  std::ofstream(TestHomeFolder() + "/forms/plain.form") << R"(form "Plain"
size auto 0 0
field Name at 0,22 200x16 border=none
field ID at 210,22 30x16 border=none
field Turnover at 250,22 100x16 border=none
)";
  std::ofstream(TestHomeFolder() + "/data/companies.csv")
      << "ID,Name,Turnover\n1,Firm 001,123456\n299978,Firm 002,7\n3,Firm 003,7\n";
  database += "\nform 1 \"Plain\" paper from forms/plain.form\n";
  const std::string text = PrintedList(ServerProcess(database), "Companies: 3 of 3", "Plain");
  EXPECT_EQ(LineWith(text, "Firm 001"), "Firm 001 1 123456");
  // Signs stand in place of 299978: the first digits alone would read like another, smaller
  // number.
  EXPECT_EQ(LineWith(text, "Firm 002").rfind("Firm 002 <<", 0), 0u) << text;
  EXPECT_EQ(LineWith(text, "Firm 003"), "Firm 003 3 7");
  // The three records follow each other on one page, though the form doesn't say where one of them
  // ends.
  EXPECT_EQ(Count(text, "\f"), 1);
}

// Without their last digits they would be others.
TEST_F(ProgramPrints, NumbersThatThePaperWouldCutWholeOrNotAtAll) {
  std::ofstream(TestHomeFolder() + "/firms.csv") << "ID,Name\n1,Rio\n";
  // All numbers have room in the form, but their fields end at 640 to 660, beyond the 595 points
  // of the sheet. What matters is the part before the edge: from 480 it holds 1,234.50, from 540
  // it doesn't, and from 548 hardly anything is left.
  std::ofstream(TestHomeFolder() + "/wide.form") << R"(form "Wide"
page portrait
size auto 0 0
markers header 0 detail 220 break 220 footer 220
text - "Whole" at 0,2 100x16
show vWhole at 480,2 180x16 format="###,##0.00"
text - "Hidden" at 0,32 100x16
show vHidden at 540,32 100x16 format="###,##0.00"
text - "High" at 0,62 100x16
show vHigh at 540,62 100x34 format="###,##0.00"
text - "Edge" at 0,200 100x16
show vEdge at 548,200 100x16 format="###,##0.00"
array aSums at 480,100 180x30 format="###,##0.00"
listbox lSums at 400,140 260x50 noheaders
  column aCells "Sums" width=240 type=real format="###,##0.00"
method <<
If (Form event=23)
vWhole:=1234.5
vHidden:=1234.5
vHigh:=1234.5
vEdge:=1234.5
Declare real array(aSums;1)
aSums{1}:=2234.5
Declare real array(aCells;1)
aCells{1}:=3234.5
End if
>>
)";
  const ServerProcess server(std::string(ServerProcess::kSmallDatabase) +
                             "form 1 \"Wide\" output from wide.form\ndata 1 from firms.csv\n");
  const std::string text = PrintedList(server, "Firms: 1 of 1", "Wide");
  EXPECT_EQ(LineWith(text, "Whole"), "Whole 1,234.50");
  // The sign for too little room must take the place of the number, which would otherwise appear
  // without its last digits.
  EXPECT_EQ(LineWith(text, "Hidden").rfind("Hidden <", 0), 0u) << text;
  EXPECT_EQ(LineWith(text, "High").rfind("High <", 0), 0u) << "not in several lines: " << text;
  EXPECT_EQ(LineWith(text, "Edge"), "Edge") << "hardly anything of it is on the paper";
  // The array and the column of the list box reach over the edge like the first field, and their
  // numbers, too, have to be whole.
  EXPECT_EQ(Count(text, "2,234.50"), 1) << text;
  EXPECT_EQ(Count(text, "3,234.50"), 1) << text;
}

// Buttons do nothing on paper; an error ends the document when the user says so.
TEST_F(ProgramPrints, NothingWhenTheUserAbortsAMethod) {
  std::string database = PrepareSample();
  // The form's method fails only once vWrong has a value: it then adds a text and a number. So the
  // same form prints well first and breaks off later, without a second form.
  std::ofstream(TestHomeFolder() + "/forms/wrong.form") << R"(form "Wrong"
markers header 0 detail 40 break 40 footer 40
field Name at 0,2 200x16
button bGo "Go" at 0,20 60x18
method <<
If (Not(Undefined(vWrong)))
vText:="A"+[Companies]ID
End if
>>
method bGo <<
Alert("pressed")
>>
)";
  const std::string printed = R"(menu 1700 9
wait "Choose a Form"
click obj "lfield" "Wrong"
key return
gone "Choose a Form"
)";
  database += "\nform 1 \"Wrong\" paper from forms/wrong.form\n";
  // Sets vWrong between the two prints.
  std::ofstream(TestHomeFolder() + "/methods/report.txt") << "vWrong:=7\n";
  ExpectCleanRun(ServerProcess(database),
                 "wait \"Companies: 120 of 120\"\n" + printed + "wait \"Companies: 120 of 120\"\n" +
                     ExecuteMethod("Report") + printed + R"(wait "Runtime Error"
click obj "bAbort"
gone "Runtime Error"
wait "Companies: 120 of 120"
key cmd+q
)");
  EXPECT_EQ(Count(Text("job-001"), "Firm "), 120);
  // The first print also shows that bGo wasn't pressed, as its alert would have held up the
  // script. After the abort no second document may remain, not even one with the records before
  // the error.
  EXPECT_FALSE(std::filesystem::exists(fFolder + "/job-002.pdf"));
}

// A document has no edge where nothing can be printed.
TEST_F(ProgramPrints, UpToTheEdgesOfTheSheet) {
  const std::string database = PrepareSample();
  // Each piece reaches from 88 to 105 of the form and is 17 high. Forty-five of them make 765 of
  // the 842 points of an A4 sheet, with all margins set to 0.
  std::ofstream(TestHomeFolder() + "/methods/report.txt") << R"(Select all records([Companies])
Set print margins(0;0;0;0)
For ($i;1;45)
$height:=Print form([Companies];"Customer List";88;105)
Next record([Companies])
End for
Page break
)";
  ExpectCleanRun(
      ServerProcess(database),
      "wait \"Companies: 120 of 120\"\n" + ExecuteMethod("Report") + R"(wait "Companies: 120 of 120"
key cmd+q
)");
  // Each piece shows one phone number, so all 45 were printed and none was lost at an edge.
  EXPECT_EQ(Count(Text("job-001"), "555-0"), 45);
}

TEST_F(ProgramPrints, EveryPersonOnADataSheet) {
  std::string database = PrepareSample();
  // Leaves a single firm and gives it all five people, where a firm of the sample has two. The
  // sheet has to make room for the additional rows.
  std::ofstream(TestHomeFolder() + "/data/companies.csv") << "ID,Name\n1,Firm 001\n";
  std::ofstream people(TestHomeFolder() + "/data/people.csv");
  people << "ID,Company,Name\n";
  for (int person = 1; person <= 5; ++person) people << person << ",1,Person " << person << "\n";
  // The file must be complete before PrintedList gets its server, as the stream itself is still in
  // scope then.
  people.close();
  const std::string text = PrintedList(ServerProcess(database), "Companies: 1 of 1", "Data Sheet");
  for (int person = 1; person <= 5; ++person)
    EXPECT_EQ(Count(text, "Person " + std::to_string(person)), 1) << person;
}

// The notes of each firm have so many words.
class ServerWithNotes : public ServerProcess {
 public:
  // The number of firms is the length of the vector, and each entry says how many words the notes
  // of its firm have.
  explicit ServerWithNotes(const std::vector<int>& words)
      : ServerProcess(PrepareSampleWithNotes(words)) {}

 private:
  // Static, because it runs before the base class is constructed: the files have to be there when
  // ServerProcess starts.
  static std::string PrepareSampleWithNotes(const std::vector<int>& words) {
    const std::string text = PrepareSample();
    std::ofstream firms(TestHomeFolder() + "/data/companies.csv");
    firms << "ID,Name,Since,Phone,Turnover,Active,Kind,Notes\n";
    for (size_t firm = 1; firm <= words.size(); ++firm) {
      firms << firm << ",Firm " << firm << ",1986-02-02,5550001,12000,yes,customer,";
      // The words are numbered from w1, by which a case can find out which one is missing, doubled
      // or out of order.
      for (int word = 1; word <= words[firm - 1]; ++word) firms << 'w' << word << ' ';
      firms << "\n";
    }
    // The stream is closed when the function is left, still before the base class gets the
    // description.
    return text;
  }
};

TEST_F(ProgramPrints, ARecordWithALongTextOverSeveralPages) {
  const std::string text = PrintedList(ServerWithNotes({900}), "Companies: 1 of 1", "Data Sheet");
  // Each search goes on behind the last hit. So the words must not only be there but also follow
  // each other, over all page breaks.
  size_t at = 0;
  for (int word = 1; word <= 900; ++word) {
    const std::string wanted = "w" + std::to_string(word) + " ";
    // Searched without the blank, because at the end of a line a line break stands there instead.
    // The text with the blank serves the message only.
    const size_t found = text.find("w" + std::to_string(word), at);
    ASSERT_NE(found, text.npos) << wanted;
    at = found + 1;
  }
  EXPECT_EQ(Count(text, "w500"), 1) << "no line is printed twice";
  EXPECT_LT(text.find("w900"), text.find("Anna")) << "the people follow";
  // Each page has the head of the sheet, also those that are filled by the notes alone.
  EXPECT_EQ(Count(text, "Data sheet"), Count(text, "\f"));
}

// The frame with the people reaches a page's end sooner or later.
TEST_F(ProgramPrints, WhatStandsBelowALongTextInOnePiece) {
  std::vector<int> words;
  // The notes have 500 to 1020 words in steps of 40. What stands below them so begins at another
  // height each time, and some firm meets the end of a page.
  for (int firm = 0; firm < 14; ++firm) words.push_back(500 + 40 * firm);
  const std::string text = PrintedList(ServerWithNotes(words), "Companies: 14 of 14", "Data Sheet");
  EXPECT_EQ(Count(text, "Anna 0"), 14);
  EXPECT_EQ(Count(text, "Bert 0"), 14);
  EXPECT_EQ(Count(text, "Data sheet"), Count(text, "\f"));
  EXPECT_EQ(Count(text, "Page "), Count(text, "\f"));
}

// The head of the list has no room on the first page. The third one would be blank.
TEST_F(ProgramPrints, LabelsBesideLongTextsOnceAndNoEmptyPages) {
  std::string database = PrepareSample();
  // The detail reaches from 20 to 1700, about two sheets high, but its last field ends at 740. The
  // list at 720 has a head of 60 and so doesn't fit on what is left of the first page.
  std::ofstream(TestHomeFolder() + "/forms/labels.form") << R"(form "Labels"
page portrait
size auto 0 0
markers header 20 detail 1700 break 1700 footer 1720
text - "Notes:" at 0,22 90x16
field Notes at 100,22 200x16 border=none grows
field Name at 0,42 200x16 border=none
subform People at 0,720 400x20 table=People list="Staff" detail="Entry"
)";
  std::ofstream(TestHomeFolder() + "/forms/staff.form") << R"(form "Staff"
size auto 0 0
markers header 60 detail 80 break 80 footer 80
text - "Staff" at 0,40 60x16
field Name at 0,62 200x16 border=none
)";
  // One firm has no notes, one a single word of 300 letters that has no blank to break at, and one
  // a short text. The label beside them must stand there once in all three cases.
  std::ofstream(TestHomeFolder() + "/data/companies.csv")
      << "ID,Name,Notes\n1,Firm 001,\n2,Firm 002," << std::string(300, 'm')
      << "\n3,Firm 003,short\n";
  database +=
      "\nform 1 \"Labels\" paper from forms/labels.form\n"
      "form 2 \"Staff\" paper from forms/staff.form\n";
  const std::string text = PrintedList(ServerProcess(database), "Companies: 3 of 3", "Labels");
  EXPECT_EQ(Count(text, "Notes:"), 3);
  EXPECT_EQ(Count(text, "Firm 00"), 3);
  EXPECT_EQ(Count(text, "Staff"), 3);
  // The head of the list comes only after the first form feed, as a whole and not cut at the end
  // of the page.
  EXPECT_GT(text.find("Staff"), text.find('\f'));
  // Two pages for each of three records. What remains of the 1680 units on a third page holds
  // nothing and is left out.
  EXPECT_EQ(Count(text, "\f"), 6);
}

// What methods draw there is higher than its frame, and than a page.
TEST_F(ProgramPrints, APageOfChartsWithAllThatItHolds) {
  std::string database = PrepareSample();
  // The frame of vDrawn is 100 high, while its drawing goes down to 1520. The method draws only
  // into an empty chart, so that further calls don't put the same texts there twice. The chart in
  // the head is drawn beyond its frame as well, but must stay within it.
  std::ofstream(TestHomeFolder() + "/forms/drawn.form") << R"(form "Drawn"
page portrait
size auto 0 0
markers header 20 detail 200 break 200 footer 220
text - "Head" at 0,2 90x16
text - "Beside" at 420,22 90x16
chart vTop at 300,2 100x16
chart vDrawn at 0,22 400x100
field Name at 0,130 200x16 border=none
method <<
If ((Form event=1)&(Count chart objects(vDrawn;-1)=0))
$text:=New chart text(vTop;0;0;100;16;"Mark")
$text:=New chart text(vTop;0;30;100;50;"Below")
$text:=New chart text(vDrawn;10;10;200;30;"First")
$text:=New chart text(vDrawn;10;600;200;620;"Middle")
$text:=New chart text(vDrawn;10;1500;200;1520;"Last")
End if
>>
)";
  std::ofstream(TestHomeFolder() + "/data/companies.csv") << "ID,Name\n1,Firm 001\n2,Firm 002\n";
  database += "\nform 1 \"Drawn\" paper from forms/drawn.form\n";
  const std::string text = PrintedList(ServerProcess(database), "Companies: 2 of 2", "Drawn");
  size_t at = 0;
  // A search starts at the last hit itself, not behind it. This works as long as no two neighbours
  // in the list are equal. The name of each firm has to come below the whole drawing, though the
  // form puts it at 130.
  for (const char* shown : {"First", "Middle", "Last", "Firm 001", "First", "Last", "Firm 002"}) {
    at = text.find(shown, at);
    ASSERT_NE(at, text.npos) << shown << "\n" << text;
  }
  // Once for each of the two records, however many pages a drawing takes.
  for (const char* once : {"First", "Middle", "Last", "Beside"}) EXPECT_EQ(Count(text, once), 2);
  EXPECT_EQ(Count(text, "Head"), Count(text, "\f"));
  EXPECT_GE(Count(text, "Mark"), Count(text, "\f") - 1) << text;  // before the first record
  // This text lies at 30 in a chart that is 16 high. In the head nothing grows, so it never
  // appears.
  EXPECT_EQ(Count(text, "Below"), 0);
}

TEST_F(ProgramPrints, AListBoxWithAllOfItsRows) {
  ServerProcess server(PrepareSample());
  // Only the second firm is left in the list before printing, so the document holds one record
  // with all its products.
  ExpectCleanRun(server, R"(wait "Companies: 120 of 120"
click obj "Name" 2
menu "Records" "Show Subset"
wait "Companies: 1 of 120"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Products"
key return
gone "Choose a Form"
wait "Companies: 1 of 120"
key cmd+q
)");
  const std::string text = Text("job-001");
  for (int product = 61; product <= 120; ++product) {
    // Adding 1000 and dropping the first digit fills up with zeros: 61 becomes 1061 and then
    // "061".
    const std::string number = std::to_string(1000 + product).substr(1);
    EXPECT_EQ(Count(text, "Product " + number), 1) << number;
  }
  // More than one page is needed, or the count of the headers below would prove nothing.
  EXPECT_GT(Count(text, "\f"), 1);
  EXPECT_EQ(Count(text, "In stock"), Count(text, "\f")) << "headers on each page";
}

// The buttons of a company. What is entered afterwards is saved.
TEST_F(ProgramPrints, TheRecordThatIsOpen) {
  ServerProcess server(PrepareSample());
  // Two buttons print the open record as jobs 1 and 2, and the entry goes on after each. The name
  // is changed only then, so it has to reach the server although the record was printed before.
  ExpectCleanRun(server, R"(wait "Companies: 120 of 120"
click obj "Name" 2 x2
click obj "bSheet"
wait "Entry for Companies"
click obj "bStatement"
wait "Entry for Companies"
click obj "Name"
key cmd+a
type "Nordwind"
click obj "bOK"
wait "Companies: 120 of 120"
click "Tables" 90 38
wait "People"
click obj "Name" 1 x2
png photo.png
click obj "bCancel"
key cmd+q
)");
  server.Stop();
  EXPECT_NE(server.Dump().find("\"Nordwind\""), std::string::npos);
  EXPECT_EQ(Count(Text("job-001"), "Clara") + Count(Text("job-001"), "Anna 002"), 1);
  // Dates end in "/24 " there, one for each invoice of the firm.
  EXPECT_EQ(Count(Text("job-001"), "/24 "), 3) << "its invoices";
  EXPECT_EQ(Count(Text("job-002"), "\f"), 1);
  EXPECT_EQ(Count(Text("job-002"), "Firm 002"), 1);
  // pdfimages lists the pictures of a document, which its text can't show.
  const std::string images = OutputOf("pdfimages -list " + fFolder + "/job-001.pdf");
  EXPECT_EQ(Count(images, " rgb "), 2) << "the logo and a photo";
}

// The foot of the first page knows only the firms above it. Their turnovers fall by 100. Notes take
// the room that they need, and most firms have none; their names stand beside them all the same.
TEST_F(ProgramPrints, WhatIsSummedUpSoFar) {
  std::string database = PrepareSample();
  // Event 7 fills the foot of each page with what was summed up until then. The field for the
  // notes grows, so how many firms fit on a page isn't known beforehand.
  std::ofstream(TestHomeFolder() + "/forms/sums.form") << R"(form "Sums"
page portrait
size auto 0 0
markers header 20 detail 40 break 60 footer 80
field Name at 0,22 200x16 border=none transparent
field Notes at 210,22 300x16 border=none grows
show vSums at 0,62 500x16
method <<
If (Form event=7)
vSums:="So far "+Number to text(Sum([Companies]Turnover))+" at most "
vSums:=vSums+Number to text(Maximum([Companies]Turnover))+" at least "
vSums:=vSums+Number to text(Minimum([Companies]Turnover))+" on average "
vSums:=vSums+Number to text(Average([Companies]Turnover))+" around "
vSums:=vSums+Number to text(Round(Standard deviation([Companies]Turnover);0))
End if
>>
)";
  database += "\nform 1 \"Sums\" paper from forms/sums.form\n";
  const std::string text = PrintedList(ServerProcess(database), "Companies: 120 of 120", "Sums");
  const std::string firstPage = text.substr(0, text.find('\f'));
  const int firms = Count(firstPage, "Firm ");
  // The first page must hold some firms but by far not all 120. Otherwise the sum so far would
  // equal the total and the next check would say little.
  ASSERT_GT(firms, 10);
  ASSERT_LT(firms, 60);
  // The n firms have 12000, 11900 and so on, which makes 12000n - 100n(n-1)/2. For 20 firms that
  // is 240000 - 19000 = 221000.
  const int sum = firms * 12000 - 100 * firms * (firms - 1) / 2;
  EXPECT_EQ(
      LineWith(firstPage, "So far").rfind("So far " + std::to_string(sum) + " at most 12000", 0),
      0u)
      << LineWith(firstPage, "So far");
  // The last foot covers all 120 firms, hence rfind. Their sum is 726000 and the average 6050. The
  // deviation of 3479 is the one that divides by 119; dividing by 120 would give 3464.
  EXPECT_EQ(LineWith(text.substr(text.rfind("So far")), "So far"),
            "So far 726000 at most 12000 at least 100 on average 6050 around 3479");
}

// The firms aren't sorted, and so make no groups. Nothing of the sums is left for other methods.
TEST_F(ProgramPrints, WhatItsMethodHasSummedUpOnTheWay) {
  std::string database = PrepareSample();
  // Run after the print, it sums the turnover of firm 1 alone and stores the result in the name.
  // If the sums of the print were still in force, it would write another number than 12000.
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Query([Companies];[Companies]ID;=;1)\n"
         "[Companies]Name:=\"Sum \"+Number to text(Sum([Companies]Turnover))\n"
         "Save record([Companies])\n";
  // The head asks for the groups and the sums, instead of a method that starts the print. The list
  // isn't sorted, so only the line over all records can follow.
  std::ofstream(TestHomeFolder() + "/forms/sums.form") << R"(form "Sums"
page portrait
size auto 0 0
markers header 20 detail 40 break 60 footer 80
field Name at 0,22 200x16 border=none transparent
show vSums at 0,42 500x16
method <<
If (Form event=5)
Set break levels(2)
Accumulate([Companies]Turnover)
End if
If (Form event=6)
vSums:="All "+Number to text(Subtotal([Companies]Turnover))
End if
>>
)";
  ServerProcess server(database + "\nform 1 \"Sums\" paper from forms/sums.form\n");
  ExpectCleanRun(server, R"(wait "Companies: 120 of 120"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Sums"
key return
gone "Choose a Form"
wait "Companies: 120 of 120"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Report"
click obj "bex"
gone "Execute Method"
wait "Companies: 1 of 120"
key cmd+q
)");
  server.Stop();
  EXPECT_NE(Text("job-001").find("All "), std::string::npos) << Text("job-001");
  // 12000 is the turnover of the first firm by itself, and 726000 would be that of all.
  EXPECT_NE(server.Dump().find("\"Sum 12000\""), std::string::npos);
}

// As the records show them, the last one included.
TEST_F(ProgramPrints, SumsOfWhatMethodsWorkOutForEachRecord) {
  const std::string database =
      PrepareSample() + "\nform 1 \"Doubled\" paper from forms/doubled.form\n";
  // The doubled turnovers are 20, 40 and 15. The third is the only one of its kind, so the last
  // group has to be closed right after the last record.
  std::ofstream(TestHomeFolder() + "/data/companies.csv")
      << "ID,Name,Kind,Turnover\n1,Firm 001,a,10\n2,Firm 002,a,20\n3,Firm 003,b,7.5\n";
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Order by([Companies]Kind;>;[Companies]Name;>)\n"
         "Output form([Companies];\"Doubled\")\nPrint selection([Companies];*)\n";
  // Each record works out vDouble, and only then do the sums take it in. In the group's line
  // Subtotal begins again for each kind, while Sum, Minimum, Maximum and Average go over all
  // records so far.
  std::ofstream(TestHomeFolder() + "/forms/doubled.form") << R"(form "Doubled"
page portrait
size auto 0 0
markers header 20 detail 40 break 60 footer 60
show vDetail at 0,22 500x16
show vGroup at 0,42 500x16
method <<
If (Form event=23)
vDouble:=[Companies]Turnover*2
vDetail:=[Companies]Name+" brings "+Number to text(Sum(vDouble))
End if
If (Form event=6)
vGroup:="Level "+Number to text(Break level)+" has "+Number to text(Subtotal(vDouble))
vGroup:=vGroup+" of "+Number to text(Sum(vDouble))+" from "+Number to text(Minimum(vDouble))
vGroup:=vGroup+" to "+Number to text(Maximum(vDouble))+" and "+Number to text(Average(vDouble))
End if
>>
)";
  ExpectCleanRun(ServerProcess(database), "wait \"Companies: 3 of 3\"\n" + ExecuteMethod("Report") +
                                              R"(wait "Companies: 3 of 3"
key cmd+q
)");
  const std::string text = Text("job-001");
  // The lines are picked by their first words and joined in the expected order, so that one
  // comparison shows all that differs.
  std::string lines;
  for (const char* part :
       {"Firm 001", "Firm 002", "Level 1 has 60", "Firm 003", "Level 1 has 15", "Level 0"})
    lines += LineWith(text, part) + "\n";
  // The sums run 20, then 20 + 40 = 60, then 60 + 15 = 75. The second group has 15 of its own
  // within the 75, and the average is 75 / 3 = 25.
  EXPECT_EQ(lines,
            "Firm 001 brings 20\nFirm 002 brings 60\nLevel 1 has 60 of 60 from 20 to 40 and 30\n"
            "Firm 003 brings 75\nLevel 1 has 15 of 75 from 15 to 40 and 25\n"
            "Level 0 has 75 of 75 from 15 to 40 and 25\n")
      << text;
}

// As a method finds them for each firm, itself or through another one.
TEST_F(ProgramPrints, SumsOfTheRecordsThatItsMethodsFind) {
  const std::string database =
      PrepareSample() + "\nform 1 \"Bought\" paper from forms/bought.form\n";
  std::ofstream(TestHomeFolder() + "/data/companies.csv")
      << "ID,Name\n1,Firm 001\n2,Firm 002\n3,Firm 003\n";
  // Firm 1 has two invoices, firm 2 one and firm 3 none, so the sum over nothing is tried as well.
  std::ofstream(TestHomeFolder() + "/data/invoices.csv")
      << "ID,Company,Amount\n1,1,10\n2,1,20\n3,2,5\n";
  std::ofstream(TestHomeFolder() + "/methods/report.txt") << "$0:=Average([Invoices]Amount)\n";
  // The sums here are those of records that the method has just found, even of the printed table
  // itself. They must not be mixed up with the sums that go along with the printed records.
  std::ofstream(TestHomeFolder() + "/forms/bought.form") << R"(form "Bought"
page portrait
size auto 0 0
markers header 20 detail 40 break 60 footer 80
show vBought at 0,22 500x16
method <<
If (Form event=23)
Query([Invoices];[Invoices]Company;=;[Companies]ID)
vBought:=[Companies]Name+" has "+Number to text(Sum([Invoices]Amount))
vBought:=vBought+" of "+Number to text(Report)+" each"
Query([Companies];[Companies]ID;<;3)
vBought:=vBought+", "+Number to text(Sum([Companies]ID))
End if
>>
)";
  const std::string text = PrintedList(ServerProcess(database), "Companies: 3 of 3", "Bought");
  // 10 + 20 are 30, and half of that is 15, worked out by the other method. The 3 at the end is 1
  // + 2, the numbers of the firms that were found last, and is the same in each line.
  EXPECT_EQ(LineWith(text, "Firm 001"), "Firm 001 has 30 of 15 each, 3");
  EXPECT_EQ(LineWith(text, "Firm 002"), "Firm 002 has 5 of 5 each, 3");
  EXPECT_EQ(LineWith(text, "Firm 003"), "Firm 003 has 0 of 0 each, 3");
}

// A frame for three people, in a form whose list of people contains that list again.
TEST_F(ProgramPrints, ARecordAgainUntilAllRowsHadRoomInItsFrame) {
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/data/companies.csv") << "ID,Name\n1,Firm 001\n2,Firm 002\n";
  std::ofstream people(TestHomeFolder() + "/data/people.csv");
  people << "ID,Company,Name\n";
  // All seven people belong to the first firm; the second has none.
  for (int person = 1; person <= 7; ++person) people << person << ",1,Person " << person << "\n";
  people.close();
  // The frame is 82 high. After the list's head of 22 there is room for three rows of 20, and
  // "again" asks for the record to be repeated until all rows have been shown.
  std::ofstream(TestHomeFolder() + "/forms/framed.form") << R"(form "Framed"
page portrait
size auto 0 0
markers header 20 detail 140 break 140 footer 160
field Name at 0,22 200x16 border=none
subform People at 0,42 242x82 table=People list="Nested" detail="Entry" prints=again
)";
  // The list inside a row names its own form. Its frame is only 2 high and cut, so no row of it
  // may appear, and printing has to come to an end.
  std::ofstream(TestHomeFolder() + "/forms/nested.form") << R"(form "Nested"
size auto 0 0
markers header 22 detail 42 break 42 footer 42
text - "Row" at 200,24 34x16
field Name at 54,24 104x16 readonly
subform Again at 0,40 242x2 table=People list="Nested" detail="Entry" prints=cut
)";
  database +=
      "\nform 1 \"Framed\" paper from forms/framed.form\n"
      "form 2 \"Nested\" paper from forms/nested.form\n";
  const std::string text = PrintedList(ServerProcess(database), "Companies: 2 of 2", "Framed");
  // Seven people in threes need the record three times: 3, 3 and 1. The second firm comes once,
  // with an empty frame.
  EXPECT_EQ(Count(text, "Firm 001"), 3);
  EXPECT_EQ(Count(text, "Firm 002"), 1);
  EXPECT_EQ(Count(text, "Person"), 7);
  // Four frames with three rows each. More than 12 would mean that rows of the inner list were
  // printed, too.
  EXPECT_EQ(Count(text, "Row"), 4 * 3) << "empty rows fill the frame";
}

// No page would have room for its whole text.
TEST_F(ProgramPrints, RowsThatAreHigherThanTheirFrameAsHighAsInTheForm) {
  std::ofstream(TestHomeFolder() + "/firms.csv") << "ID,Name\n1,Rio\n";
  // The second text has nine lines, within quotes in the file. In a field that grows it would be
  // higher than the whole frame of 80, and repeating the record could never help.
  std::ofstream(TestHomeFolder() + "/lines.csv")
      << "Firm,Text,Price\n1,short,100\n1,\"long\n2\n3\n4\n5\n6\n7\n8\n9\",200\n1,last,300\n";
  std::ofstream(TestHomeFolder() + "/framed.form") << R"(form "Framed"
markers header 0 detail 120 break 120 footer 120
field Name at 0,2 200x16 border=none
subform Lines at 0,22 300x80 table=Lines list="Line" prints=again
text - "Below" at 0,102 100x16
)";
  std::ofstream(TestHomeFolder() + "/line.form") << R"(form "Line"
markers header 0 detail 20 break 20 footer 20
field Text at 0,2 100x16 border=none grows
field Price at 110,2 100x16 border=none
)";
  const ServerProcess server(std::string(ServerProcess::kSmallDatabase) + R"(table 2 "Lines"
  field 1 "Firm" longint -> 1.1 auto-one auto-many
  field 2 "Text" text
  field 3 "Price" real
form 1 "Framed" output from framed.form
form 2 "Line" output from line.form
data 1 from firms.csv
data 2 from lines.csv
)");
  const std::string text = PrintedList(server, "Firms: 1 of 1", "Framed");
  EXPECT_EQ(LineWith(text, "short"), "short 100");
  // The row stays 20 high, so its first line and the price stand beside each other and the next
  // row follows.
  EXPECT_EQ(LineWith(text, "long"), "long 200");
  EXPECT_EQ(LineWith(text, "last"), "last 300");
  // 100, 200 and 300 stand there once each, so the record wasn't printed again for the row that is
  // too high.
  EXPECT_EQ(Count(text, "00"), 3) << text;
}

// Who marks what has been printed would mark those that are missing, too.
class ProgramPrintsRefused : public ProgramPrints,
                             public testing::WithParamInterface<const char*> {};

TEST_P(ProgramPrintsRefused, Nothing) {
  const std::string database = PrepareSample() + "\nmethod \"Hear\" from methods/hear.txt\n";
  const std::string log = TestHomeFolder() + "/log.txt";
  const std::string name = TestHomeFolder() + "/forms/invoices-statement.form",
                    place = "method <<\n";
  // The case changes its form by the refusal it gets: this one needs a method in the form that
  // looks for other invoices.
  const bool looksForOthers = std::string_view(GetParam()).starts_with("84");
  // Only the first digit is compared, so a new value that begins with 2 or 7 would get the firm's
  // field and the sort as well.
  const bool showsFirms = GetParam()[0] == '2' || GetParam()[0] == '7';
  std::string form = ReadTestFile(name);
  if (looksForOthers)
    form.insert(form.find(place) + place.size(), "Query([Invoices];[Invoices]ID;=;1)\n");
  // The field puts something of the firm on the page, so that printing an invoice also has to read
  // a firm. It goes before the form's method, as fields stand above it in the file.
  if (showsFirms) form.insert(form.find(place), "field [Companies]Turnover at 90,191 10x16\n");
  std::ofstream(name) << form;
  std::ofstream(TestHomeFolder() + "/methods/hear.txt") << "vHeard:=vHeard+1\n";
  // Writes three digits into the log: OK after the list, OK after the labels, and how often the
  // error method was called. "002" stands for two prints that failed and were both heard.
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Set error method(\"Hear\")\nvHeard:=0\nQuery([Invoices];[Invoices]Company;<;25)\n"
      << (showsFirms ? "Order by([Invoices]Company;>;[Invoices]Date;>)\n" : "")
      << "Output form([Invoices];\"Statement\")\nPrint selection([Invoices];*)\n$records:=OK\n"
         "Print labels([Invoices];*)\n$labels:=OK\n$log:=Create document(\""
      << log << "\")\nSend text($log;Number to text($records)+Number to text($labels)+"
      << "Number to text(vHeard))\nClose document($log)\n";
  const ServerProcess server(database);
  // The pause comes when the method is chosen but not yet started. Until then the server answers
  // as usual, or the list itself couldn't open.
  ExpectCleanRun(RunRefusedClient(server, R"(wait "Companies: 120 of 120"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Report"
pause
click obj "bex"
gone "Execute Method"
wait "Companies: 120 of 120"
key cmd+q
)",
                                  {GetParam()}));
  // Between two methods nobody hears it but the user, and no record is left for the labels.
  EXPECT_EQ(ReadTestFile(log), looksForOthers ? "000" : "002");
  // Not even the pages before the refused record may be left as a document.
  EXPECT_FALSE(std::filesystem::exists(fFolder + "/job-001.pdf"));
}

// A record can't be read, nobody knows which ones come behind the first 64, or which ones they were
// before a method has looked for others, or a firm can't be read to which one belongs, or not be
// found again for its total.
INSTANTIATE_TEST_SUITE_P(OneRecord, ProgramPrintsRefused,
                         testing::Values("89 -10605 2", "37 -10605 1\n5 -10605", "84 -10605 0 1",
                                         "2 -10605 7", "79 -10605 1 1\n89 -10605 74"));

// Its form is known by then, but not those of its lists, or their records can't be counted.
class ProgramPrintsWithoutRows : public ProgramPrints,
                                 public testing::WithParamInterface<const char*> {};

TEST_P(ProgramPrintsWithoutRows, Nothing) {
  const std::string database = PrepareSample() + "\nmethod \"Hear\" from methods/hear.txt\n";
  const std::string log = TestHomeFolder() + "/log.txt";
  std::ofstream(TestHomeFolder() + "/methods/hear.txt") << "vHeard:=vHeard+1\n";
  // An empty selection is printed first to have the form at hand, and Hear is called once with -1,
  // which sets the counter to 0. The alert then marks the place from which on the server may
  // refuse.
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Output form([Companies];\"Data Sheet\")\nReduce selection([Companies];0)\n"
         "Print selection([Companies];*)\nvHeard:=-1\nHear\nQuery([Companies];[Companies]ID;=;2)\n"
         "Alert(\"Ready\")\nSet error method(\"Hear\")\nPrint record([Companies];*)\n"
         "$printed:=OK\n$log:=Create document(\""
      << log << "\")\nSend text($log;Number to text($printed)+Number to text(vHeard))\n"
      << "Close document($log)\n";
  const ServerProcess server(database);
  // The pause falls while the alert is open, and return lets the method go on to the print that
  // has to fail.
  ExpectCleanRun(RunRefusedClient(server, R"(wait "Companies: 120 of 120"
)" + ExecuteMethod("Report") + R"(wait obj "mess0"
pause
key return
wait "Companies: 1 of 120"
key cmd+q
)",
                                  {GetParam()}));
  // OK is 0 after the print, and the error method was called exactly once.
  EXPECT_EQ(ReadTestFile(log), "01");
  // The print of the empty selection must not have left a document either.
  EXPECT_FALSE(std::filesystem::exists(fFolder + "/job-001.pdf"));
}

INSTANTIATE_TEST_SUITE_P(OneRecord, ProgramPrintsWithoutRows,
                         testing::Values("24 -10605", "23 -10605 2 1"));

// Else nobody else could print until the user quits.
TEST_F(ProgramPrints, TheDocumentOfAMethodThatRunsAtTheStartAtOnce) {
  const std::string database = PrepareSample() + "\nmethod \"Startup\" from methods/startup.txt\n";
  // Print form only adds to a page, and nothing in the method ends the document. It has to be
  // finished when the method is over, while the program goes on running.
  std::ofstream(TestHomeFolder() + "/methods/startup.txt")
      << "Select all records([Companies])\n$height:=Print form([Companies];\"Data Sheet\")\n";
  const auto isWhole = [this] {
    std::ifstream file(fFolder + "/job-001.pdf");
    // A PDF file ends with this mark, so a file that is still being written doesn't count yet. As
    // long as there is none, the stream gives an empty text and the answer is no.
    return std::string(std::istreambuf_iterator<char>(file), {}).ends_with("%%EOF\n");
  };
  // The script fails unless the client may end before.
  const std::string script = "wait \"Companies: 120\"\nwait \"Nothing that ever opens\"\n";
  ExpectCleanRun(RunClientWhile(ServerProcess(database), script, isWhole, [](pid_t) {}));
}

TEST_F(ProgramPrints, PiecesThatAMethodPutsTogether) {
  std::string database = PrepareSample();
  // The pieces are printed only if OK was 0 twice before, once for margins that leave no room and
  // once for the form that cancels itself. If either had succeeded, the document below would be
  // another one or missing.
  std::ofstream(TestHomeFolder() + "/methods/pieces.txt")
      << R"(Set print margins(5000;5000;5000;5000)
Print selection([Companies];*)
vRefused:=OK
Set print margins(-1;-1;-1;-1)
Output form([Companies];"Stops")
Print selection([Companies];*)
If ((vRefused=0) & (OK=0))
Select all records([Companies])
vHeight:=0
While (Not(End of selection([Companies])))
vHeight:=vHeight+Print form([Companies];"Data Sheet";40;150)
Next record([Companies])
End while
vHeight:=vHeight/120
vHeight:=Print form([Companies];"Data Sheet";0;vHeight-74)
End if
)";
  // Cancels at the fifth firm, when four are already on the page. That print has to end without a
  // document and leave the first number to the pieces.
  std::ofstream(TestHomeFolder() + "/forms/stops.form") << R"(form "Stops"
page portrait
size auto 0 0
markers header 20 detail 40 break 40 footer 40
field Name at 0,22 200x16
method <<
If ((Form event=23) & ([Companies]ID=5))
Cancel
End if
>>
)";
  database +=
      "\nform 1 \"Stops\" paper from forms/stops.form\n"
      "method \"Pieces\" from methods/pieces.txt\n";
  ExpectCleanRun(ServerProcess(database), R"(wait "Companies: 120 of 120"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Pieces"
click obj "bex"
wait ""
png refused.png
key return
idle 100
gone "Printing"
key cmd+q
)");
  // Each piece goes from 40 to 150, so 120 of them divided by 120 give 110. The last piece then
  // reaches from 0 to 110 - 74 = 36 and brings the title, which is outside the others. With wrong
  // heights it would be missing.
  EXPECT_EQ(Count(Text("job-001"), "Data sheet"), 1) << "each piece tells its height";
  EXPECT_EQ(Count(Text("job-001"), "555-0"), 120);
}

// The firms come in the order of their numbers, and the first has the greatest turnover.
// While the list of firms is open, and while one of them is being entered. Both go on as they were.
TEST_F(ProgramPrints, TheNamesOfFirmsOnLettersOfAMethod) {
  const std::string database = PrepareSample();
  // Sorted by firm, the nine invoices of the first three firms become three letters. Relations
  // lead from each to a firm, whose table is the one that is open.
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Query([Invoices];[Invoices]Company;<;4)\nOrder by([Invoices]Company;>;[Invoices]Date;>)\n"
         "Output form([Invoices];\"Statement\")\nPrint selection([Invoices];*)\n";
  // The trace is needed for the last check and is only written with this option.
  ServerProcess server(database, {"--trace"});
  ExpectCleanRun(server, "wait \"Companies: 120 of 120\"\n" + ExecuteMethod("Report") +
                             R"(wait "Companies: 120 of 120"
click obj "Name" 2 x2
wait "Entry for Companies"
click obj "Name"
key cmd+a
type "Nordwind"
click obj "bReport"
wait "Entry for Companies"
click obj "bOK"
wait "Companies: 120 of 120"
key cmd+q
)");
  for (const char* firm : {"Firm 001", "Firm 002", "Firm 003"})
    EXPECT_EQ(Count(Text("job-001"), firm), 1);
  // The second firm's new name was typed but not yet saved when the button printed. The letter
  // shows it all the same, while the others are read from the server.
  for (const char* firm : {"Firm 001", "Nordwind", "Firm 003"})
    EXPECT_EQ(Count(Text("job-002"), firm), 1);
  server.Stop();
  // The name is stored in exactly one record, the one that was open, whatever firm the letters had
  // read last.
  EXPECT_EQ(Count(server.Dump(), "\"Nordwind\""), 1);
  EXPECT_EQ(Count(server.Trace(), " 5 locks"), 0) << "others may change what has been printed";
}

// The list still has the second firm.
TEST_F(ProgramPrints, NothingInPlaceOfWhatOthersHaveDeleted) {
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/data/companies.csv")
      << "ID,Name\n1,Firm 001\n2,Firm 002\n3,Firm 003\n";
  // Another process of the same client deletes the second firm. The list in front isn't told and
  // still counts three.
  std::ofstream(TestHomeFolder() + "/methods/begin.txt") << "$other:=New process(\"Remove\";0)\n";
  std::ofstream(TestHomeFolder() + "/methods/remove.txt")
      << "Query([Companies];[Companies]ID;=;2)\nDelete record([Companies])\n";
  database +=
      "\nmethod \"Begin\" from methods/begin.txt\nmethod \"Remove\" from methods/remove.txt\n";
  // The idle time lets the other process finish its deletion before the print begins.
  ExpectCleanRun(ServerProcess(database),
                 "wait \"Companies: 3 of 3\"\n" + ExecuteMethod("Begin") + R"(idle 30
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Data Sheet"
key return
gone "Choose a Form"
wait "Companies"
key cmd+q
)");
  const std::string text = Text("job-001");
  // Two sheets, not three: neither an empty one for the deleted firm nor one of its neighbours
  // twice. Its people are still stored, but must not turn up on any sheet.
  EXPECT_EQ(Count(text, "Turnover:"), 2) << text;
  EXPECT_EQ(Count(text, "Firm 00"), 2);
  EXPECT_EQ(Count(text, "Anna 001"), 1);
  EXPECT_EQ(Count(text, "Anna 002"), 0);
}

TEST_F(ProgramPrints, TheNextRecordAfterOneThatAMethodDeletesMeanwhile) {
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/data/companies.csv")
      << "ID,Name\n1,Firm 001\n2,Firm 002\n3,Firm 003\n4,Firm 004\n";
  // The method deletes the very record that is being printed. If the print only counted on by one,
  // the third firm would move up into the second place and be passed over.
  std::ofstream(TestHomeFolder() + "/forms/drops.form") << R"(form "Drops"
page portrait
size auto 0 0
markers header 20 detail 40 break 40 footer 40
field Name at 0,22 200x16
method <<
If ((Form event=23) & ([Companies]ID=2))
Delete record([Companies])
End if
>>
)";
  database += "\nform 1 \"Drops\" paper from forms/drops.form\n";
  const std::string text = PrintedList(ServerProcess(database), "Companies", "Drops");
  for (const char* firm : {"Firm 001", "Firm 003", "Firm 004"}) EXPECT_EQ(Count(text, firm), 1);
}

// Its method reads them all, and so meets that others have deleted some.
TEST_F(ProgramPrints, EachRecordThatIsLeftWhenOthersDeleteThoseBefore) {
  std::string database = PrepareSample();
  // Eight firms, the first two of which are deleted while the fifth is on its way to the paper.
  std::ofstream(TestHomeFolder() + "/data/companies.csv")
      << "ID,Name\n1,Firm 001\n2,Firm 002\n3,Firm 003\n4,Firm 004\n5,Firm 005\n6,Firm 006\n7,Firm "
         "007\n8,Firm 008\n";
  // The fifth record starts the other process and waits until the shared variable tells that it
  // has finished. Then it reads all names, so that this process learns of the gap during its own
  // print.
  std::ofstream(TestHomeFolder() + "/forms/reads.form") << R"(form "Reads"
page portrait
size auto 0 0
markers header 20 detail 40 break 40 footer 40
field Name at 0,22 200x16
method <<
If ((Form event=23) & ([Companies]ID=5))
<>done:=False
$other:=New process("Remove";0)
While (Not(<>done))
Delay process(Current process;1)
End while
Fields to arrays([Companies]Name;aNames)
End if
>>
)";
  std::ofstream(TestHomeFolder() + "/methods/remove.txt")
      << "Query([Companies];[Companies]ID;<;3)\nDelete selection([Companies])\n<>done:=True\n";
  database +=
      "\nform 1 \"Reads\" paper from forms/reads.form\n"
      "method \"Remove\" from methods/remove.txt\n";
  const std::string text = PrintedList(ServerProcess(database), "Companies", "Reads");
  // With two firms gone, Firm 005 moves from the fifth place to the third. A print that went on
  // with the sixth place would reach Firm 008 and lose 006 and 007. The first two were printed
  // before they were deleted.
  for (int firm = 1; firm <= 8; ++firm)
    EXPECT_EQ(Count(text, "Firm 00" + std::to_string(firm)), 1) << firm;
}

// Each document asks a method for each of its records, which counts others of the same table. Once
// it waits until somebody has deleted some before the one in its turn, at last also those around.
TEST_F(ProgramPrints, EachRecordThatIsLeftThoughItsMethodCountsOthers) {
  std::string database = PrepareSample();
  const auto write = [](const std::string& file, const std::string& text) {
    std::ofstream(TestHomeFolder() + "/" + file) << text;
  };
  std::string firms = "ID,Name\n", people = "ID,Company,Name\n";
  // The numbers begin at 101 and all have three digits, so that no name is found within a longer
  // one. There are 90 firms, and all nine people belong to the last.
  for (int firm = 101; firm <= 190; ++firm)
    firms += std::to_string(firm) + ",Firm " + std::to_string(firm) + "\n";
  for (int person = 1; person <= 9; ++person)
    people += std::to_string(person) + ",190,Person " + std::to_string(person) + "\n";
  write("data/companies.csv", firms);
  write("data/people.csv", people);
  // Deletes the firms and people in the given range, but spares the firm in its turn and the one
  // before it. The people have no such exception, so a person can vanish in its own turn.
  write("methods/remove.txt", R"(Query([Companies];[Companies]ID;>=;<>from)
Query selection([Companies];[Companies]ID;<=;<>to)
Query selection([Companies];[Companies]ID;#;<>turn)
Query selection([Companies];[Companies]ID;#;<>turn-1)
Delete selection([Companies])
Query([People];[People]ID;>=;<>from)
Query selection([People];[People]ID;<=;<>to)
Delete selection([People])
<>done:=True
)");
  // Called for each record. When the wanted one comes up for the vTimes-th time, it starts the
  // deletion and waits for it. After that it always replaces both selections, which the print has
  // to restore.
  write("methods/alike.txt", R"(If ($1=<>turn)
vTimes:=vTimes-1
If (vTimes=0)
<>done:=False
$other:=New process("Remove";0)
While (Not(<>done))
Delay process(Current process;1)
End while
End if
End if
Query([Companies];[Companies]ID;>;180)
Query([People];[People]ID;=;7)
$0:=Records in selection([Companies])
)");
  const std::string report = TestHomeFolder() + "/report.txt";
  // Writes the part of the method for one document: whose turn starts the deletion, at which call,
  // and what range goes. All firms are selected anew, so each document starts with what the
  // earlier ones have left.
  const auto print = [](int turn, int times, int from, int to, const std::string& command) {
    return "<>turn:=" + std::to_string(turn) + "\nvTimes:=" + std::to_string(times) +
           "\n<>from:=" + std::to_string(from) + "\n<>to:=" + std::to_string(to) +
           "\nSelect all records([Companies])\n" + command + "\n";
  };
  const std::string kPrintLast =
      "Query([Companies];[Companies]ID;=;190)\nPrint selection([Companies];*)";
  // The deletions build on each other, and so do the expected ranges below. The report comes third
  // but writes into a file, so it takes no job number.
  write("methods/report.txt",
        "Output form([Companies];\"Counts\")\n" +
            print(106, 1, 101, 103, "Print selection([Companies];*)") +
            print(110, 1, 104, 107, "Print labels([Companies];*)") +
            print(120, 3, 109, 111,
                  "$report:=New report area([Companies])\n"
                  "Insert report column($report;1;\"[Companies]Name\")\n"
                  "Insert report column($report;2;\"Alike([Companies]ID)\")\n"
                  "Set report output($report;2;\"" +
                      report + "\")\nRun report($report)\nClose report area($report)") +
            print(130, 1, 115, 180, "Print selection([Companies];*)") +
            print(6, 1, 1, 3, "Output form([Companies];\"Staff\")\n" + kPrintLast) +
            "Read only([People])\nOutput form([Companies];\"Pairs\")\n" +
            print(6, 1, 6, 6, kPrintLast) + print(7, 2, 7, 7, kPrintLast));
  // The beginning of a form's method, left open behind the bracket. Each form adds the table whose
  // number it passes on and the closing lines.
  constexpr char kMethod[] = "method <<\nIf (Form event=1)\nvAlike:=Alike(";
  constexpr char kRow[] =
      "markers header 0 detail 20 break 20 footer 20\nfield Name at 0,2 100x16\n";
  // The inner brackets are needed: two character arrays can't be added, so one of the operands
  // must be a string first.
  AddForm(database, "1 \"Counts\" paper",
          kRow + (kMethod + std::string("[Companies]ID)\nEnd if\n>>\n")));
  AddForm(database, "2 \"Person\" none",
          kRow + (kMethod + std::string("[People]ID)\nEnd if\n>>\n")));
  AddForm(
      database, "1 \"Staff\" paper",
      "markers header 0 detail 60 break 60 footer 60\n"
      "subform People at 0,2 300x40 table=People list=\"Person\" detail=\"Entry\" prints=full\n");
  AddForm(
      database, "1 \"Pairs\" none",
      "markers header 0 detail 60 break 60 footer 60\n"
      "subform People at 0,2 300x40 table=People list=\"Person\" detail=\"Entry\" prints=again\n");
  database +=
      "\nmethod \"Alike\" from methods/alike.txt\nmethod \"Remove\" from methods/remove.txt\n";
  ExpectCleanRun(ServerProcess(database), "wait \"Companies: 90 of 90\"\n" +
                                              ExecuteMethod("Report") +
                                              "wait \"Companies\"\nkey cmd+q\n");
  // Exactly one hit for each number. One that was skipped because the places moved gives 0, and
  // one that came again gives 2.
  const auto expectAll = [](const std::string& text, const std::string& what, int from, int to) {
    for (int one = from; one <= to; ++one)
      EXPECT_EQ(Count(text, what + std::to_string(one)), 1) << what << one;
  };
  // Firms 101 to 103 are deleted in the turn of 106, when they are printed already. So the first
  // document is complete, and the next one begins at 104.
  expectAll(Text("job-001"), "Firm ", 101, 190);
  expectAll(Text("job-002"), "Firm ", 104, 190);
  expectAll(ReadTestFile(report), "Firm ", 108, 190);
  // In the turn of 130 the firms 115 to 180 go, except 129 and 130. Those up to 130 were printed
  // before, the following fifty can't be, and the list has to go on with 181.
  expectAll(Text("job-003"), "Firm ", 112, 130);
  expectAll(Text("job-003"), "Firm ", 181, 190);
  // People 1 to 3 are deleted in the turn of the sixth, when their rows have been shown, so all
  // nine are still expected here and only six afterwards.
  expectAll(Text("job-004"), "Person ", 1, 9);
  expectAll(Text("job-005"), "Person ", 4, 5);
  expectAll(Text("job-005"), "Person ", 7, 9);  // 6 went before its page
  // Person 7 is deleted only when the method is asked for the second time, so whether that row
  // appears isn't checked.
  expectAll(Text("job-006"), "Person ", 4, 5);
  expectAll(Text("job-006"), "Person ", 8, 9);
}

TEST_F(ProgramPrints, EachRecordThoughItsMethodCountsOthers) {
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/data/companies.csv")
      << "ID,Name,Kind\n1,Firm 001,customer\n2,Firm 002,partner\n3,Firm 003,customer\n";
  // Each record replaces the selection of firms by those of its own kind, and the rows of its list
  // replace that of the people. Both loops, the outer and the inner one, have to go on with their
  // own records.
  AddForm(database, "1 \"Counts\" paper", R"(markers header 20 detail 100 break 100 footer 100
field Name at 0,22 200x16
show vAlike at 210,22 100x16
subform People at 0,42 242x40 table=People list="Looks" detail="Entry"
method <<
If (Form event=23)
Query([Companies];[Companies]Kind;=;[Companies]Kind)
vAlike:="alike: "+Number to text(Records in selection([Companies]))
End if
>>
)");
  AddForm(database, "2 \"Looks\" none", R"(markers header 0 detail 20 break 20 footer 20
field Name at 0,2 200x16
method <<
If (Form event=23)
Query([People];[People]ID;<;3)
End if
>>
)");
  const std::string text = PrintedList(ServerProcess(database), "Companies", "Counts");
  // Two customers and one partner: the count is that of the method's query, though the print goes
  // on with all three firms.
  EXPECT_EQ(LineWith(text, "Firm 001"), "Firm 001 alike: 2") << text;
  EXPECT_EQ(LineWith(text, "Firm 002"), "Firm 002 alike: 1");
  EXPECT_EQ(LineWith(text, "Firm 003"), "Firm 003 alike: 2");
  // The rows look for people 1 and 2 each time. These may neither appear on the sheets of other
  // firms nor take the place of their rows.
  for (const char* person : {"Anna 001", "Bert 001", "Anna 002", "Bert 002", "Anna 003"})
    EXPECT_EQ(Count(text, person), 1) << text;
}

TEST_F(ProgramPrints, SortedRowsWithTheirTotalAndTheOwnerBelowAndEachFirmInItsOwnFormat) {
  std::string database = PrepareSample();
  // An invoice now leads to a person as its seller, and the firm leads to one as its owner. The
  // form shows the same field for both, so which person is meant depends on the record that it
  // belongs to.
  AddField(database, kLastOfInvoices, "  field 7 \"Seller\" longint -> 2.1 auto-one\n");
  AddField(database, kLastOfFirms, "  field 10 \"Owner\" longint -> 2.1 auto-one\n");
  const std::string home = TestHomeFolder();
  std::ofstream(home + "/data/companies.csv")
      << "ID,Name,Turnover,Owner\n1,Firm 001,100,2\n2,Firm 002,200,0\n";
  std::ofstream(home + "/data/people.csv") << "ID,Company,Name\n1,1,Ann\n2,2,Bob\n";
  std::ofstream(home + "/data/invoices.csv")
      << "ID,Company,Item,Amount,Seller\n1,1,Lamp,10,1\n2,1,Desk,20,2\n3,2,Chair,5,2\n"
         "4,2,Shelf,7,1\n";
  // The list stands above the sum and the owner, and its rows change both the person in hand and
  // vSum. So the parts below must be filled in after the rows. The format is changed for firm 1
  // only.
  AddForm(database, "1 \"Sells\" paper", R"(markers header 20 detail 122 break 122 footer 122
field Name at 0,22 100x16
field Turnover at 110,22 100x16 format="##0 EUR"
subform Invoices at 0,42 300x56 table=Invoices list="Sold" detail="Entry" prints=cut
show vSum at 0,102 100x16
field [People]Name at 110,102 100x16 name=Owner
method <<
If (Form event=23)
Order by([Invoices]ID;<)
If ([Companies]ID=1)
Set format([Companies]Turnover;"##0 USD")
End if
End if
>>
)");
  // The head of the list sets the total back to 0, so that each firm begins anew. Each row then
  // writes the sum so far into the variable that the outer form shows.
  AddForm(database, "3 \"Sold\" none", R"(markers header 2 detail 20 break 20 footer 20
field Item at 0,3 100x16
field [People]Name at 110,3 100x16
method <<
If (Form event=5)
vTotal:=0
End if
If (Form event=23)
vTotal:=vTotal+[Invoices]Amount
vSum:="sum "+Number to text(vTotal)
End if
>>
)");
  const std::string text = PrintedList(ServerProcess(database), "Companies", "Sells");
  // The sorting is downwards, so Lamp, sold by Ann, is the last row of the first firm.
  EXPECT_EQ(LineWith(text, "Desk"), "Desk Bob") << text;
  EXPECT_EQ(LineWith(text, "Shelf"), "Shelf Ann");
  // 10 + 20 are 30, and beside it stands Bob, the owner, not Ann from the last row. The second
  // firm has 5 + 7 = 12 and no owner, so Bob, who sold its last row, must not stand there.
  EXPECT_EQ(LineWith(text, "sum 30"), "sum 30 Bob") << "who owns the firm";
  EXPECT_EQ(LineWith(text, "sum 12"), "sum 12");
  EXPECT_EQ(LineWith(text, "Firm 001"), "Firm 001 100 USD");
  // The format of the first firm must be undone before the second, or 200 would be shown in USD.
  EXPECT_EQ(LineWith(text, "Firm 002"), "Firm 002 200 EUR");
}

// Each person has sold some. Below them the firm has its own, which others may have sold.
TEST_F(ProgramPrints, ListsInTheRowsOfAListWithWhatBelongsToEachRow) {
  std::string database = PrepareSample();
  AddField(database, kLastOfInvoices, "  field 7 \"Seller\" longint -> 2.1 auto-one auto-many\n");
  const std::string home = TestHomeFolder();
  std::ofstream(home + "/data/companies.csv") << "ID,Name\n1,Oslo\n2,Rio\n";
  std::ofstream(home + "/data/people.csv") << "ID,Company,Name\n1,1,Ann\n2,1,Bob\n3,2,Cid\n";
  // Ann has sold the chair of the other firm as well. So a person's rows and a firm's rows are
  // different selections of the same table.
  std::ofstream(home + "/data/invoices.csv")
      << "ID,Company,Item,Seller\n1,1,Lamp,1\n2,1,Desk,2\n3,2,Chair,1\n";
  AddForm(database, "1 \"Staff\" paper", R"(markers header 0 detail 102 break 102 footer 102
field Name at 0,2 100x16
subform People at 0,22 300x36 table=People list="Sells" detail="Entry" prints=full
text - "all:" at 0,62 100x16
subform Invoices at 0,82 300x16 table=Invoices list="Sold" detail="Entry" prints=full
)");
  // The list of invoices within a person's row looks them up by the seller, while the outer form
  // has a list of the same form by the company. The relation follows from the record around each
  // list.
  AddForm(database, "2 \"Sells\" none", R"(markers header 0 detail 40 break 40 footer 40
field Name at 0,2 100x16
subform Invoices at 0,20 300x16 table=Invoices list="Sold" detail="Entry" prints=full
)");
  AddForm(database, "3 \"Sold\" none", R"(markers header 0 detail 20 break 20 footer 20
field Item at 0,2 100x16
)");
  std::istringstream words(PrintedList(ServerProcess(database), "Companies", "Staff"));
  std::string printed;
  // Reading word by word drops all blanks, line ends and form feeds, so only the order of the
  // texts is compared.
  for (std::string word; words >> word;) printed += word + " ";
  // Cid has sold nothing and gets no rows, but "all:" for Rio still has the chair. After the inner
  // lists, Oslo must again have its own two invoices, Lamp and Desk.
  EXPECT_EQ(printed, "Oslo Ann Lamp Chair Bob Desk all: Lamp Desk Rio Cid all: Chair ");
}

// Also where a page turns before one of them, or one has hidden something. What it sets is its own.
TEST_F(ProgramPrints, RecordsAsTheHeadsOfTheirPagesWantThem) {
  std::string database = PrepareSample();
  const std::string home = TestHomeFolder();
  std::ofstream(home + "/data/invoices.csv")
      << "ID,Company,Amount\n1,1,10\n2,1,20\n3,1,30\n4,1,40\n";
  // A record is 300 high, so two of them fill a page. The head gives each page its own format for
  // the amount, and record 2 sets another one and hides a field, both of which must end with that
  // record.
  AddForm(database, "3 \"Priced\" paper", R"(markers header 20 detail 320 break 320 footer 320
field ID at 0,22 20x16 format="##0:"
field Amount at 30,22 100x16 format="##0 EUR"
field Company at 140,22 100x16 name=Firm
method <<
If (Form event=5)
Set format([Invoices]Amount;"##0 p"+Number to text(Printing page))
End if
If ((Form event=1) & ([Invoices]ID=2))
Set format([Invoices]Amount;"##0 USD")
Set visible(*;"Firm";False)
End if
>>
)");
  std::ofstream(home + "/methods/report.txt") << R"(
Select all records([Invoices])
Output form([Invoices];"Priced")
Print selection([Invoices];*)
Print labels([Invoices];*)
)";
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + ExecuteMethod("Report") +
                                              "wait \"Companies: \"\nkey cmd+q\n");
  const std::string list = Text("job-001"), labels = Text("job-002");
  // The first two characters of each line serve to find it, as "1:" or the form feed with the 3.
  // LineWith keeps the form feed, which proves that record 3 opens the second page. It is
  // formatted like its head again, not like record 2.
  for (const char* line : {"1: 10 p1 1", "2: 20 USD", "\f3: 30 p2 1", "4: 40 p2 1"})
    EXPECT_EQ(LineWith(list, std::string(line, 2)), line) << list;
  // Labels have no head, so the form's own EUR remains. They stand two in a row and are thus read
  // as one line, in which the format and the hidden field of the second must not reach the others.
  for (const char* line : {"1: 10 EUR 1 2: 20 USD", "3: 30 EUR 1 4: 40 EUR 1"})
    EXPECT_EQ(LineWith(labels, std::string(line, 2)), line);
}

TEST_F(ProgramPrints, FormsThatLookForTheirRecordThemselves) {
  std::string database = PrepareSample();
  // The method selects no firm itself. It only sets vID, and the form finds the record while it is
  // being printed.
  std::ofstream(TestHomeFolder() + "/methods/badges.txt")
      << "For ($i;5;7)\nvID:=$i\nvHeight:=Print form([Companies];\"Badge\")\nEnd for\n";
  std::ofstream(TestHomeFolder() + "/forms/badge.form") << R"(form "Badge"
page portrait
size auto 0 0
markers header 0 detail 40 break 40 footer 40
field Name at 0,2 200x16
method <<
If (Form event=23)
Query([Companies];[Companies]ID;=;vID)
End if
>>
)";
  database +=
      "\nform 1 \"Badge\" paper from forms/badge.form\n"
      "method \"Badges\" from methods/badges.txt\n";
  // The last query of the form stays in force after the method, so the list shows one firm at the
  // end.
  ExpectCleanRun(ServerProcess(database),
                 "wait \"Companies: 120 of 120\"\n" + ExecuteMethod("Badges") + R"(
wait "Companies: 1 of 120"
key cmd+q
)");
  for (const char* firm : {"Firm 005", "Firm 006", "Firm 007"})
    EXPECT_EQ(Count(Text("job-001"), firm), 1) << firm;
}

TEST_F(ProgramPrints, EachRecordThoughItsMethodFollowsRelationsAndBack) {
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/data/companies.csv")
      << "ID,Name\n1,Firm 001\n2,Firm 002\n3,Firm 003\n";
  // Goes from the firm to its people and back, twice. The way back selects a firm through its
  // person and so replaces the selection that is being printed.
  std::ofstream(TestHomeFolder() + "/forms/follows.form") << R"(form "Follows"
page portrait
size auto 0 0
markers header 20 detail 40 break 40 footer 40
field Name at 0,22 200x16
method <<
If (Form event=23)
Relate many([Companies])
Relate one([People]Company)
Relate many([Companies]ID)
Relate one([People]Company)
End if
>>
)";
  database += "\nform 1 \"Follows\" paper from forms/follows.form\n";
  const std::string text = PrintedList(ServerProcess(database), "Companies", "Follows");
  for (const char* firm : {"Firm 001", "Firm 002", "Firm 003"})
    EXPECT_EQ(Count(text, firm), 1) << text;
}

TEST_F(ProgramPrints, ALetterToEachFirmWithItsTotal) {
  // The second sort dialog is filled in and then cancelled. Its choice must not be remembered as
  // the last sort, for the letters need the groups of the first one.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
click "Tables" 90 64
wait "Invoices: 360 of 360"
menu 1800 9
wait "Sort"
click obj "tFields" "Company"
click obj "bOne"
click obj "tFields" "Date"
click obj "bOne"
click obj "bOK"
gone "Sort"
menu 1800 9
wait "Sort"
click obj "bRemoveAll"
click obj "tFields" "Amount"
click obj "bOne"
click obj "bCancel"
gone "Sort"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Statement"
key return
gone "Choose a Form"
wait "Invoices: 360 of 360"
key cmd+q
)");
  const std::string text = Text("job-001");
  EXPECT_EQ(Count(text, "\f"), 120);
  int firm = 0;
  // Cuts the text at the form feeds, one page for each firm, and counts the firms along with the
  // pages.
  for (size_t start = 0, end; (end = text.find('\f', start)) != text.npos; start = end + 1) {
    const std::string page = text.substr(start, end - start);
    char name[16], total[16];
    std::snprintf(name, sizeof name, "Firm %03d", ++firm);
    // Firm 1 has 12000 and each further one 100 less, down to 100 for Firm 120.
    const int turnover = 12100 - 100 * firm;
    // From 1000 on a comma is needed: Firm 1 gives "12,000.00" and Firm 112 "900.00". In the short
    // form the last argument is simply not used.
    std::snprintf(total, sizeof total, turnover < 1000 ? "%d.00" : "%d,%03d.00",
                  turnover < 1000 ? turnover : turnover / 1000, turnover % 1000);
    EXPECT_EQ(Count(page, "Firm "), 1);
    EXPECT_NE(page.find(name), page.npos) << page;
    EXPECT_EQ(Count(page, "/24 "), 3) << page;
    // The total belongs to the three invoices of this page, so a firm that got records of its
    // neighbour fails here.
    EXPECT_EQ(LineWith(page, "Total"), std::string("Total ") + total);
  }
}

// Printing lasts long enough to show its progress, however fast the machine is.
const std::vector<std::string> kSlowServer = {"--slow", "20"};

// The list goes on working, and the next document is printed.
TEST_F(ProgramPrints, NothingWhenTheUserStopsIt) {
  std::string steps = "wait \"Companies: 120 of 120\"\n";
  // Three ways to stop: the button, the keys in the progress window, and the usual shortcut. Each
  // one is tried on a new print, which also shows that the list still works after the last.
  for (const char* stop : {"click obj \"vStop\"", "key space\nkey escape", "key cmd+."})
    steps += std::string(R"(menu 1700 9
wait "Choose a Form"
click obj "lfield" "Data Sheet"
key return
wait "Printing"
png progress.png
)") + stop + R"(
gone "Printing"
wait "Companies: 120 of 120"
png stopped.png
)";
  // A choice that is given up at once, and then a print that goes through to its end.
  ExpectCleanRun(SampleServer(kSlowServer), steps + R"(menu 1700 9
wait "Choose a Form"
key escape
gone "Choose a Form"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Customer List"
key return
gone "Choose a Form"
wait "Companies: 120 of 120"
key cmd+q
)");
  // The finished list is the first job, so none of the three stopped ones has left a document or
  // used up a number.
  EXPECT_EQ(Count(Text("job-001"), "Firms and their turnover"), 3);
  EXPECT_FALSE(std::filesystem::exists(fFolder + "/job-002.pdf"));
}

TEST_F(ProgramPrints, NoHalfDocumentWhenTheServerDies) {
  SampleServer server(kSlowServer);
  const char script[] = R"(wait "Companies: 120 of 120"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Data Sheet"
key return
wait "Printing"
pause
wait ""
click obj "bquit"
)";
  // The server is killed while the progress window is open, so pages have been begun but the rest
  // can't be read.
  ExpectCleanRun(RunClientWithPause(server, script, [&](pid_t) { server.Kill(); }));
  // The whole folder has to be empty, so an unfinished file under another name would be noticed as
  // well.
  EXPECT_TRUE(std::filesystem::is_empty(fFolder));
}

// A printing system of the test's own, whose only queue prints nowhere and keeps what it got.
class PrintingSystem {
 public:
  PrintingSystem() : fFolder(TestHomeFolder() + "/cups") {
    for (const char* folder : {"root", "state", "cache", "spool", "tmp"}) {
      std::filesystem::create_directories(fFolder + "/" + folder);
      // The daemon works as the user nobody, as its configuration below says, so these folders
      // must be writable for others than their owner.
      std::filesystem::permissions(fFolder + "/" + folder, std::filesystem::perms::all);
    }
    // All paths lead into the test's own folder, so nothing of the machine's printing system is
    // touched. FileDevice lets a queue print into a file, which the queues here need.
    std::ofstream(fFolder + "/files.conf")
        << "ServerRoot " << fFolder << "/root\nStateDir " << fFolder << "/state\nCacheDir "
        << fFolder << "/cache\nRequestRoot " << fFolder << "/spool\nTempDir " << fFolder
        << "/tmp\nPrintcap " << fFolder << "/printcap\nAccessLog " << fFolder
        << "/access\nErrorLog " << fFolder << "/error\nPageLog " << fFolder
        << "/page\nUser nobody\nGroup nogroup\nSystemGroup root\nFileDevice yes\n";
    // The daemon listens on a socket in the folder and accepts each operation without a password,
    // which lpadmin needs here. PreserveJobFiles keeps the documents in the spool after printing,
    // where Document finds them.
    std::ofstream(fFolder + "/cupsd.conf")
        << "Listen " << fFolder << "/socket\nDefaultAuthType None\nWebInterface No\n"
        << "PreserveJobFiles Yes\n<Policy default>\n<Limit All>\nOrder allow,deny\nAllow all\n"
        << "</Limit>\n</Policy>\n";
    // The CUPS tools and each client that is started later inherit this variable and so talk to
    // this daemon only.
    setenv("CUPS_SERVER", (fFolder + "/socket").c_str(), true);
    const std::string files = " -c " + fFolder + "/cupsd.conf -s " + fFolder + "/files.conf";
    // Started in the background, with the shell telling its process number. Its output is
    // redirected, or it would hold the pipe open and OutputOf would wait until the daemon ends.
    fProcess = OutputOf("/usr/sbin/cupsd -f" + files + " >/dev/null 2>&1 </dev/null & echo $!");
    const std::string ask = "/usr/sbin/lpadmin -p Office -E -v file:/dev/null 2>/dev/null";
    // The daemon needs a moment to listen, and until then lpadmin fails. It is tried up to 100
    // times, a tenth of a second apart, and the loop ends with the first success.
    OutputOf("for i in $(seq 100); do " + ask + " && break; sleep 0.1; done");
    OutputOf("/usr/sbin/lpadmin -d Office");
  }
  // The number still has the line break of echo behind it, which atoi ignores.
  ~PrintingSystem() { kill(std::atoi(fProcess.c_str()), SIGTERM); }

  // The name has five digits for the job, of which four are fixed zeros, so it holds for jobs 1 to
  // 9. Each job here has one document, number 001.
  std::string Document(int job) const {
    return fFolder + "/spool/d0000" + std::to_string(job) + "-001";
  }

 private:
  const std::string fFolder;
  std::string fProcess;
};

// The second key is pressed before its dialog is there.
TEST(ProgramPrintsToAQueue, AfterTheUserHasAcceptedBothDialogs) {
  const PrintingSystem system;
  ExpectCleanRun(SampleServer(), R"(wait "Companies: 120 of 120"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Customer List"
key return
wait "Page Setup"
key return
key return
gone "Print"
wait "Companies: 120 of 120"
key cmd+q
)");
  // Asks for all jobs, finished ones included, as the queue may have done its work by then.
  const std::string jobs = OutputOf("lpstat -W all -o");
  EXPECT_NE(jobs.find("Office-1"), jobs.npos) << jobs;
  EXPECT_EQ(Count(OutputOf("pdftotext -layout " + system.Document(1) + " -"), "555-0"), 120);
}

// It has room for ten of them where their document's own has fourteen.
TEST(ProgramPrintsToAQueue, LabelsOnThePaperThatTheUserChooses) {
  const PrintingSystem system;
  // The paper is turned only in the dialog, after the method has asked for labels, so the program
  // has to divide the page anew.
  ExpectCleanRun(SampleServer(), R"(wait "Companies: 120 of 120"
click "Tables" 90 40
wait "People: 240 of 240"
file ")" + TestSourceFolder() + R"(/sample/documents/Badges"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "PrintBadges"
click obj "bex"
wait "Page Setup"
click "Page Setup" 275 159
popup "Landscape"
key return
gone "Page Setup"
key return
gone "Print"
wait "People: 240 of 240"
key cmd+q
)");
  const std::string text = OutputOf("pdftotext " + system.Document(1) + " -");
  // At ten a sheet the 240 badges need 24 pages. If the program still counted on fourteen, those
  // without room would be missing here.
  EXPECT_EQ(Count(text, "Anna") + Count(text, "Bert"), 240);
}

// Page Setup holds from then on, and what was chosen for a form holds for that form.
TEST(ProgramPrintsToAQueue, AsTheUserHasSetUpThePage) {
  const PrintingSystem system;
  // The same steps serve three times and end while the next dialog is open, so each use goes on
  // with its own choice of pages.
  const std::string print = R"(menu 1700 9
wait "Choose a Form"
click obj "lfield" "Customer List"
key return
wait "Page Setup"
png setup.png
key return
gone "Page Setup"
idle 10
)";
  // The first print takes all pages. The second asks for page 9, which the list doesn't have, and
  // must end in a message instead of a job. The third shows that printing still works after that.
  ExpectCleanRun(SampleServer(), R"(wait "Companies: 120 of 120"
menu 1700 8
wait "Page Setup"
click "Page Setup" 275 159
popup "Landscape"
key return
gone "Page Setup"
)" + print + "key return\ngone \"Print\"\nwait \"Companies: 120 of 120\"\n" +
                                     print +
                                     R"(key tab
type "9"
key return
idle 60
png none.png
key return
wait "Companies: 120 of 120"
)" + print + R"(key tab
type "2"
key tab
type "1"
key return
gone "Print"
wait "Companies: 120 of 120"
key cmd+q
)");
  // Job 2 comes from the third print, as the second one has sent nothing. Both have the 842 x 595
  // points of an A4 sheet lying on its side, though the paper was turned only once, before the
  // first.
  for (const int job : {1, 2}) {
    const std::string pages = OutputOf("pdfinfo " + system.Document(job));
    EXPECT_NE(pages.find("842 x 595"), pages.npos) << job << pages;
  }
}

// Reports have no printer of their own.
TEST(ProgramPrintsToAQueue, OnThePrinterThatTheUserHasChosen) {
  const PrintingSystem system;
  // A second queue besides Office, which stays the default. So a job on it can only come from the
  // user's choice.
  OutputOf("/usr/sbin/lpadmin -p Attic -E -v file:/dev/null 2>/dev/null");
  // The printer is chosen for the first run alone, and the second one just accepts the dialog.
  ExpectCleanRun(SampleServer(), R"(wait "Companies: 120 of 120"
menu 1801 1
wait "Quick Report"
click obj "b_Run"
wait "Print"
click "Print" 275 33
popup "Attic"
key return
gone "Print"
click obj "b_Run"
wait "Print"
key return
gone "Print"
click obj "b_Done"
wait "Companies"
key cmd+q
idle 5
click obj "bOK"                # it is in no document
)");
  const std::string jobs = OutputOf("lpstat -W all -o");
  EXPECT_NE(jobs.find("Attic-1"), jobs.npos) << jobs;
  // CUPS counts its jobs over all queues, so the second run would be Office-2 if the choice had
  // been forgotten.
  EXPECT_NE(jobs.find("Attic-2"), jobs.npos) << jobs;
}

// "Save as PDF…" is meant for the user's own list alone.
TEST(ProgramPrintsToAFile, AndMethodsThatTurnThePaperLeaveItAlone) {
  const std::string database = PrepareSample(), document = TestHomeFolder() + "/mine.pdf";
  // The method prints three firms on turned paper in the same program in which the user has just
  // saved a file.
  std::ofstream(TestHomeFolder() + "/methods/report.txt")
      << "Query([Companies];[Companies]ID;<;4)\nOutput form([Companies];\"Customer List\")\n"
         "Set print option(2;2)\nPrint selection([Companies];*)\n";
  ExpectCleanRun(ServerProcess(database), R"(wait "Companies: 120 of 120"
menu 1700 9
wait "Choose a Form"
click obj "lfield" "Customer List"
key return
wait "Page Setup"
key return
gone "Page Setup"
file ")" + document + R"("
click "Print" 80 232           # "Save as PDF…"
gone "Print"
wait "Companies: 120 of 120"
)" + ExecuteMethod("Report") + R"(wait "Companies: 3 of 120"
key cmd+q
)");
  // The user's file must still hold all 120 firms. Had the method's print gone to the same place,
  // only three would be found.
  EXPECT_EQ(Count(OutputOf("pdftotext -layout '" + document + "' -"), "555-0"), 120);
}

}  // namespace
}  // namespace zv
