// Who may not read a table is told when a method or he himself works with it: nothing goes on as if
// there were no records.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <string>
#include <string_view>

#include "tests/app/client_process.h"
#include "tests/app/printed_documents.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Ann, who is in no group, may read everything but what the firms pay.
constexpr std::string_view kDatabase = R"(database "Refused"
design
table 1 "Firms"
  field 1 "ID" longint unique indexed
  form 1 "List" output from list.form
  form 1 "Entry" input from entry.form
table 2 "Pay"
  field 1 "ID" longint unique indexed
  field 2 "Firm" longint indexed -> 1.1 auto-one auto-many
  field 3 "Sum" longint indexed
  access read 1
  form 2 "Sums" output from sums.form
table 3 "Notes"
  field 1 "Pay" longint indexed -> 2.1 auto-one
  field 2 "Text" alpha 20
user 1 "Designer" password "secret"
user 2 "Administrator"
user 3 "Ann"
group "Office" "Administrator"
resource 'dusr' -1 hex 00000003
method "Try" from try.txt
method "Caught" from caught.txt
method "Same" from same.txt
data 1 from firms.csv
data 2 from pay.csv
data 3 from notes.csv
)";

// Its row method is called for each firm, whenever the list is drawn.
constexpr std::string_view kList = R"(form "List"
size auto 0 0
markers header 0 detail 20 break 20 footer 20
on +8
method <<
If (Form event=8)
Relate many([Firms]ID)
Query by formula([Pay];[Pay]Sum>1)
End if
>>
field ID at 6,2 40x16 readonly border=none transparent
)";

// Opens without a message, and without rows of the firm.
constexpr std::string_view kEntry = R"(form "Entry"
size auto 20 20
method <<
If (Form event=1)
Relate many([Firms]ID)
End if
>>
field ID at 20,20 40x20
button bCancel "Cancel" at 20,60 80x20 action=cancel key=esc
)";

// These steps start the method "Try" from the Execute Method dialog. They begin by waiting for
// both firms in the list, so a test whose list raises a message answers it before them. What "Try"
// does depends on the try.txt that the test has written before it started its server.
const std::string kRunTry = R"(
    wait "Firms: 2 of 2"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Try"
    click obj "bex"
    gone "Execute Method"
    idle 10
  )";

// Each test starts from the same small database and replaces only those files whose content
// matters to it, before it constructs its server. PrintedDocuments supplies the folder of the
// printed jobs and the access to their text.
class RefusedTablesTest : public PrintedDocuments {
 protected:
  void SetUp() override {
    Write("list.form", kList);
    Write("entry.form", kEntry);
    Write("sums.form",
          "form \"Sums\"\nsize auto 0 0\nmarkers header 0 detail 20 break 20 footer 20\n"
          "field Sum at 6,2 40x16 readonly\n");
    // Both payments, 100 and 200, belong to firm 1 and firm 2 has none. As both are above 1, the
    // formula Sum>1 would find two records for somebody who may read them, so an empty answer
    // without an error can't be mistaken for a true one.
    Write("firms.csv", "ID\n1\n2\n");
    Write("pay.csv", "ID,Firm,Sum\n1,1,100\n2,1,200\n");
    Write("notes.csv", "Pay,Text\n1,first\n2,second\n");
    // As error method it only notes the number, so the calling method goes on after a refusal and
    // can compare vError itself.
    Write("caught.txt", "vError:=Error\n");
    // It hands its argument back. A formula such as Same([Pay]Sum) thus reads the field while it
    // prepares a method call, which is another way to the value than a plain comparison.
    Write("same.txt", "$0:=$1\n");
  }
  // An existing file is replaced, so a test's own version wins over the one from SetUp. The stream
  // is a temporary and is closed at the end of the statement, hence the content is complete before
  // a server starts.
  static void Write(const std::string& name, std::string_view text) {
    std::ofstream(TestHomeFolder() + "/" + name) << text;
  }
};

TEST_F(RefusedTablesTest, AreToldToMethodsAndUsers) {
  // One method tries the commands in turn and gathers the failing ones in vWrong, so a single
  // client run names them together. The error method has to be set before the first of them, and
  // aSums needs its one element for the query by array.
  std::string code = "Declare longint array(aSums;1)\nSet error method(\"Caught\")\nvWrong:=\"\"\n";
  // Before each command OK is 1 and the tables are selected anew, and vError is cleared last, so
  // that only the command itself can have set it. It passes with error -9991 and OK 0 together.
  // The name noted for a failure begins after the first line break, so "vKey:=100\nvFound:=..." is
  // listed as "vFound:=...". Without a break find gives npos, npos + 1 is 0, and the whole command
  // is listed.
  for (const std::string command :
       {"Query by formula([Pay];[Pay]Sum>1)",
        "Query selection by formula([Pay];[Pay]Sum>1)",
        "Query by formula([Notes];[Pay]Sum>1)",
        "Apply formula([Pay];[Pay]Sum:=1)",
        "Apply formula([Notes];[Notes]Text:=Number to text([Pay]Sum))",
        "Order by([Pay]Sum)",
        "Order by([Notes]Text;>;[Pay]Sum)",
        "Order by formula([Pay];[Pay]Sum*2)",
        "Order by index([Pay]Sum)",
        "Query by array([Pay]Sum;aSums)",
        "Relate many([Firms]ID)",
        "Relate many([Firms])",
        "Query by formula([Notes];Same([Pay]Sum)=0)",
        "Apply formula([Notes];[Notes]Text:=Number to text(Same([Pay]Sum)))",
        "Relate one([Notes]Pay)",
        "Relate one([Notes])",
        "Relate one or create([Notes]Pay)",
        "vKey:=100\nvFound:=Find key([Pay]Sum;vKey)",
        "First record([Pay])\nvSum:=[Pay]Sum",
        "Go to record([Pay];0)\nvSum:=[Pay]Sum",
        "First record([Pay])\nvSum:=Old value([Pay]Sum)",
        "First record([Pay])\nRelate many([Pay]ID)",
        "First record([Pay])\nRelate many([Pay])",
        "First record([Pay])\nRelate one([Pay]Firm)",
        "Print selection([Pay];*)",
        "Print record([Pay];*)",
        "Print labels([Pay];*)"})
    code +=
        "OK:=1\nSelect all records([Pay])\nSelect all records([Notes])\nSelect all "
        "records([Firms])\n"
        "vError:=0\n" +
        command + "\nIf ((vError#-9991) | (OK#0))\nvWrong:=vWrong+\"" +
        command.substr(command.find('\n') + 1) + "; \"\nEnd if\n";
  // The variables live in the client process, so the method leaves its result in a file that the
  // test can read after the run.
  const std::string log = TestHomeFolder() + "/log.txt";
  Write("try.txt", code + "$log:=Create document(\"" + log +
                       "\")\nSend text($log;\"Wrong: \"+vWrong)\nClose document($log)\n");
  ServerProcess server(kDatabase);
  // The first OK answers the one message of the list, whose row method searches the payments for
  // both firms. After the method has run, the same refusal is met by hand: a search by formula is
  // answered with a message, and the list still says "Pay: 2 of 2" instead of showing an empty
  // result.
  ExpectCleanRun(server, R"(
    wait "Firms: 2 of 2"
    idle 10
    click obj "bOK"                # one message, not one for each row
    idle 10
    click obj "ID" 1 x2
    wait "Entry for Firms"         # no message is in the way
    key escape
  )" + kRunTry + R"(
    click "Tables" 90 40
    wait "Pay"
    menu 181 4
    wait "Search by Formula"
    click obj "vFormula"
    type "Sum>1"
    click obj "bOK"
    gone "Search by Formula"
    click obj "bOK"
    wait "Pay: 2 of 2"
    key cmd+q
  )");
  // The bare prefix means that no command was listed. It also tells an empty list of failures from
  // a log that was never written.
  EXPECT_EQ(ReadTestFile(log), "Wrong: ");
  server.Stop();
  // Had one of the formulas applied to the notes gone through, a number would stand in place of
  // this text.
  EXPECT_NE(server.Dump().find("second"), std::string::npos) << "the notes are as they were";
}

// A method that deletes firms without pay would delete them all.
TEST_F(RefusedTablesTest, AreNotCountedBehindRelations) {
  const std::string log = TestHomeFolder() + "/log.txt";
  // vError is cleared after Relate many and before the count, so the number that is told can only
  // come from Records in selection. The text is never empty, which the waiting method relies on.
  Write("same.txt",
        "Set error method(\"Caught\")\nSelect all records([Firms])\nRelate many([Firms])\n"
        "vError:=0\n$count:=Records in selection([Pay])\n<>told:=\"Error \"+Number to "
        "text(vError)\n");
  // The search runs in a process of its own, and <>told carries the answer across. It is emptied
  // before the process starts, because the loop ends as soon as it holds something. The delay lets
  // the other process work meanwhile.
  Write("try.txt",
        "<>told:=\"\"\n$process:=New process(\"Same\";0)\nWhile (<>told=\"\")\n"
        "Delay process(Current process;1)\nEnd while\n$log:=Create document(\"" +
            log + "\")\nSend text($log;<>told)\nClose document($log)\n");
  // The server is a temporary that lives until the end of this statement, thus for the whole
  // client run.
  ExpectCleanRun(ServerProcess(kDatabase), R"(
    wait "Firms: 2 of 2"
    idle 10
    click obj "bOK"
  )" + kRunTry + "key cmd+q\n");
  // "Error 0" would mean that the count had passed for a real number of payments.
  EXPECT_EQ(ReadTestFile(log), "Error -9991");
}

// The one that was to count them can't say any more where later searches go.
TEST_F(RefusedTablesTest, LeaveTheSearchesOfOtherButtonsAlone) {
  // The database names try.txt, which SetUp doesn't write. A test that never runs "Try" gives it
  // an empty method.
  Write("try.txt", "");
  // The form opens with both notes selected. bCount sends its search into vCount and is refused at
  // the query, before it can set the destination back. bPurge then searches for one note and
  // deletes what is selected.
  Write("entry.form", R"(form "Entry"
size auto 20 20
method <<
If (Form event=1)
Select all records([Notes])
End if
>>
field ID at 20,20 40x20
button bCount "Count" at 20,60 80x20
button bPurge "Purge" at 120,60 80x20
button bCancel "Cancel" at 220,60 80x20 action=cancel key=esc
method bCount <<
Set query destination(3;vCount)
Query([Pay];[Pay]Sum;>;1)
Set query destination(0)
>>
method bPurge <<
Query([Notes];[Notes]Text;=;"second")
Delete selection([Notes])
>>
)");
  ServerProcess server(kDatabase);
  ExpectCleanRun(server, R"(
    wait "Firms: 2 of 2"
    idle 10
    click obj "bOK"
    idle 10
    click obj "ID" 1 x2
    wait "Entry for Firms"
    click obj "bCount"
    idle 10
    click obj "bOK"                # he reads it
    click obj "bPurge"
    idle 10
    key escape
    wait "Firms: 2 of 2"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  // If the search of bPurge still went into vCount, the selection from the opening of the form
  // would remain, and both notes would be deleted. So "first" has to be there and "second" has to
  // be gone.
  EXPECT_NE(dump.find("first"), dump.npos) << dump;
  EXPECT_EQ(dump.find("second"), dump.npos) << dump;
}

// Its method would store what it works out of the rows.
TEST_F(RefusedTablesTest, AreLeftByOKBehindAClickIntoAList) {
  std::string database(kDatabase);
  // The payments become readable here, and it is the firms that may not be changed. The same
  // literal gives the place and the length, so exactly this line goes, with its line break.
  database.erase(database.find("  access read 1\n"), std::strlen("  access read 1\n"));
  // An access line belongs to the table above it, so it has to stand before the first form of the
  // firms, inside the block of table 1.
  database.insert(database.find("  form 1 \"List\""), "  access change 1\n");
  Write("try.txt", "");
  // For firm 1 the method would put 100 + 200 = 300 into the ID, a change that the user may not
  // store.
  Write("entry.form", R"(form "Entry"
size auto 20 20
field ID at 10,10 60x22 readonly
subform Pay at 10,40 400x110 table=Pay list="Sums"
button bOK "OK" at 90,170 70x20 action=accept
method <<
If (Form event=3)
[Firms]ID:=Sum([Pay]Sum)
End if
>>
)");
  // The click at 36,50 falls into the list of payments, which begins at 10,40. OK has to close the
  // form all the same, which the last wait for the list of firms shows.
  ExpectCleanRun(ServerProcess(database), R"(
    wait "Firms: 2 of 2"
    click obj "ID" 1 x2
    wait "Entry for Firms"
    click "Entry for Firms" 36 50
    idle 40
    click obj "bOK"
    idle 10
    png behind_ok.png
    wait "Firms: 2 of 2"
    key cmd+q
  )");
}

// What is left of a list and of a report is printed, the report as one group.
TEST_F(RefusedTablesTest, DoNotKeepOthersFromBeingPrinted) {
  // The text of the row is set before the query that is refused, so there is something to print
  // for each firm even if the method ends at the query. The method answers to event 23 alone,
  // hence the list on the screen opens without a message.
  Write("list.form",
        "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\nmethod <<\n"
        "If (Form event=23)\nvRow:=\"Row \"+Number to text([Firms]ID)\n"
        "Query by formula([Pay];[Pay]Sum>1)\nEnd if\n>>\n"
        "show vRow at 6,2 100x16 type=text\n");
  Write("try.txt", "Output form([Firms];\"List\")\nPrint selection([Firms];*)\n");
  // First "Try" prints the firms, with one message for both rows. Then a report of the notes is
  // grouped by the sum of the related payment, which can't be read. It goes into a text file,
  // where its lines can be counted.
  ExpectCleanRun(ServerProcess(kDatabase), kRunTry + R"(
    click obj "bOK"                # one message, not one for each row
    wait "Firms: 2 of 2"
    click "Tables" 90 64
    wait "Notes"
    menu 1801 1
    wait "Quick Report"
    click obj "hl_Fields" "Pay"
    key right
    click obj "hl_Fields" "Sum"
    click obj "b_Group"
    click obj "dd_Output"
    popup "Text Document"
    file ")" + fFolder + R"(/notes.txt"
    click obj "b_Run"
    idle 20
    click obj "b_Done"
    wait "Notes"
    key cmd+q
    idle 5
    click obj "bOK"                # it is in no document
  )");
  const std::string text = Text("job-001");
  // Both firms have to be on the paper, also the one whose row came after the message.
  for (const char* row : {"Row 1", "Row 2"}) EXPECT_NE(text.find(row), text.npos) << text;
  const std::string notes = ReadTestFile(fFolder + "/notes.txt");
  // Unreadable values count as equal, so the two notes form one group: 1 heading + 2 notes + 1
  // group + 1 total = 5 lines.
  EXPECT_EQ(std::ranges::count(notes, '\n'), 5) << "heading, two notes, one group, total\n"
                                                << notes;
}

// 0 would pass for what the firm pays.
TEST_F(RefusedTablesTest, LeaveTheirFieldsInOtherListsEmpty) {
  // This list has no method, unlike the one from SetUp, so no message stands in the way when the
  // steps begin.
  Write("list.form",
        "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\nfield ID at 6,2 40x16\n");
  // The second column reaches over the relation from a note to its payment, a table that the user
  // may not read.
  Write("notes.form",
        "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\nfield Text at 6,2 80x16\n"
        "field [Pay]Sum at 90,2 80x16\n");
  Write("try.txt", "Select all records([Notes])\nPrint selection([Notes];*)\n");
  // The form of the notes is added at the end of the description, as only this test needs one for
  // table 3.
  ExpectCleanRun(ServerProcess(std::string(kDatabase) + "form 3 \"List\" output from notes.form\n"),
                 kRunTry + "wait \"Firms: 2 of 2\"\nkey cmd+q\n");
  const std::string text = Text("job-001");
  EXPECT_NE(text.find("second"), text.npos) << text;
  // The notes "first" and "second" contain no digit. A 0 could thus only come from the column of
  // sums, be it as a made-up 0 or from the real 100 and 200.
  EXPECT_EQ(text.find('0'), text.npos) << text;
}

// Labels without a word in that place would look complete.
TEST_F(RefusedTablesTest, LeaveAMarkOnLabels) {
  // The list of firms loses its method here, so that the only message to answer is the one about
  // the unsaved labels at the end.
  Write("list.form",
        "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\nfield ID at 6,2 40x16\n");
  Write("try.txt", "");
  // The label gets the note's own text and, behind the opened relation "Pay", the sum that can't
  // be read.
  ExpectCleanRun(ServerProcess(kDatabase), R"(
    wait "Firms: 2 of 2"
    click "Tables" 90 64
    wait "Notes"
    menu 1801 2
    wait "Labels for Notes"
    click obj "hl_FilesFields" "Text" x2
    click obj "hl_FilesFields" "Pay"
    key right
    click obj "hl_FilesFields" "Sum" x2
    click obj "b_LabelsPrint"
    gone "Labels for Notes"
    wait "Notes"
    key cmd+q
    idle 5
    click obj "bOK"                # they are in no document
  )");
  const std::string text = Text("job-001");
  EXPECT_NE(text.find("first"), text.npos) << text;
  // There are two notes, so two labels with one mark each.
  EXPECT_EQ(std::ranges::count(text, '?'), 2) << text;
}

}  // namespace
}  // namespace zv
