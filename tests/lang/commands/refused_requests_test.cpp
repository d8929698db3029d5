// What methods make of a server that refuses a request: the command is an error and OK is 0, and
// who goes on all the same finds nothing to work on.
#include <fstream>

#include "tests/lang/commands/record_commands_fixture.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// Goes to fServer.Refuse as text behind a request number, as in "35 -10605", and has to come back
// unchanged as the error of the command.
constexpr int kRefused = -10605;

// One case for Expect: before prepares, request is refused while work runs, and next then tries to
// do harm with whatever work has left behind. The defaults suit a command that needs neither
// preparation nor a sequel.
struct RefusedWork {
  // Negative when the failure comes only after the server's answer; error is then -kRefused, which
  // is 10605.
  int request;
  const char* work;
  const char* next = "";    // a line after the other, whatever the one before has come to
  const char* before = "";  // all records are selected then
  int error = kRefused;
};

// Sequels that would show in the stored records if a refused command had left something to work
// on. They differ in where the records would come from: the current selection, an array of record
// numbers, a set or a named selection. After a refused sort, kDeleteFirst would delete whichever
// record happened to be first.
constexpr char kDeleteFirms[] = "Delete selection([Firms])",
               kDeletePeople[] = "Delete selection([People])",
               kChangeFirm[] = "[Firms]Name:=\"\"\nSave record([Firms])",
               kDeleteListed[] = "Array to selection([Firms];aID)\nDelete selection([Firms])",
               kDeleteFirst[] = "Reduce selection([Firms];1)\nDelete selection([Firms])",
               kDeleteFew[] = "Use set(\"few\")\nDelete selection([Firms])",
               kDeleteAll[] = "Use set(\"all\")\nDelete selection([Firms])",
               kDeleteLocal[] = "Use set(\"$few\")\nDelete selection([Firms])",
               kDeleteNamed[] = "Use named selection(\"few\")\nDelete selection([Firms])";

// A command that sends several requests has a row for each, so "Query by formula" is refused at
// 17, 171, 183 and 91 in turn. Sets with "$" in front of their names go by other requests: 19
// where "few" takes 160. Where before has filled an array already, the refused command must not
// leave the old contents in it: kDeleteListed would delete by the old list, and "Arrays to fields"
// would write names in ascending order to records that are now in descending order.
constexpr RefusedWork kSelecting[] = {
    {17, "Select all records([Firms])", kDeleteFirms},
    {23, "Select all records([Firms])", kDeleteFirms},
    {35, "Query([Firms];[Firms]Name;=;\"Rio\")", kDeleteFirms},
    {97, "Query selection([Firms];[Firms]Name;=;\"Rio\")", kDeleteFirms},
    {35, "Search by index([Firms]Name;=;\"Rio\")", kDeleteFirms},
    {184, "Query by array([Firms]ID;aID)", kDeleteFirms, "Fields to arrays([Firms]ID;aID)"},
    {17, "Query by formula([Firms];[Firms]ID=1)", kDeleteFirms},
    {171, "Query by formula([Firms];[Firms]ID=1)", kDeleteFirms},
    {183, "Query by formula([Firms];[Firms]ID=1)", kDeleteFirms},
    {91, "Query by formula([Firms];[Firms]ID=1)", kDeleteFirms},
    {124, "Scan index([Firms]ID;1)", kDeleteFirms},
    {123, "Reduce selection([Firms];1)", kDeleteFirms},
    {22, "Reduce to record([Firms])", kDeleteFirms},
    {22, "Go to record([Firms];1)", kDeleteFirms},
    {36, "Order by([Firms]Name;<)", kDeleteFirst},
    {36, "Order by index([Firms]Name;<)", kDeleteFirst},
    {171, "Order by formula([Firms];0-[Firms]Turnover)", kDeleteFirst},
    {160, "Use set(\"few\")", kDeleteFirms, "Create set([Firms];\"few\")"},
    {160, "Use set(\"few\")", kChangeFirm, "Create set([Firms];\"few\")"},
    {19, "Use set(\"$few\")", kDeleteFirms, "Create set([Firms];\"$few\")"},
    {84, "Use named selection(\"few\")", kDeleteFirms, "Copy named selection([Firms];\"few\")"},
    {84, "Use named selection(\"few\")", kChangeFirm, "Copy named selection([Firms];\"few\")"},
    {171, "Array to selection([Firms];aID)", kDeleteFirms, "Selection to array([Firms];aID)"},
    {183, "Selection to array([Firms];aID)", kDeleteListed, "Selection to array([Firms];aID)"},
    {91, "Fields to arrays([Firms]Name;aName)", "Arrays to fields(aName;[Firms]Name)",
     "Order by([Firms]Name;>)\nFields to arrays([Firms]Name;aName)\nOrder by([Firms]Name;<)"},
    {35, "Relate many([Firms]ID)", kDeletePeople},
    {93, "Relate selection([People]Firm)", kDeletePeople},
    {122, "Project selection([People];[Firms])", kDeleteFirms},
    {79, "Relate one([People]Firm)", kDeleteFirms},
    {79, "Relate one or create([People]Firm)", kDeleteFirms},
};

// Commands that don't select records themselves, or whose result goes elsewhere. In the rows with
// sets, the sequel uses the set that could not be made or changed, and must find nothing there to
// delete. The last row differs from the others: a refused "Validate transaction" raises no error,
// so 0 is expected, but OK is still 0 and the deletion inside the transaction must not last.
constexpr RefusedWork kOthers[] = {
    {79, "result:=Find key([Firms]ID;key)", "", "key:=1"},
    {151, "Set query limit(1)"},
    {151, "Set query destination(1;\"few\")", kDeleteFew, "Create set([Firms];\"few\")"},
    {151, "Set query destination(0)", "Query([Firms];[Firms]ID;=;0)\nDelete selection([Firms])",
     "Set query destination(1;\"few\")"},
    {154, "Create set([Firms];\"few\")", kDeleteFew},
    {155, "Create empty set([Firms];\"few\")", kDeleteFew},
    {156, "Add to set([Firms];\"few\")", kDeleteFew, "Create set([Firms];\"few\")"},
    {156, "Remove from set([Firms];\"few\")", kDeleteFew, "Create set([Firms];\"few\")"},
    {161, "Union(\"few\";\"few\";\"all\")", kDeleteAll, "Create set([Firms];\"few\")"},
    {162, "Copy set(\"few\";\"all\")", kDeleteAll, "Create set([Firms];\"few\")"},
    {152, "result:=Is in set(\"few\")", "", "Create set([Firms];\"few\")"},
    {167, "result:=Is in set(\"few\")", "", "Create set([Firms];\"few\")"},
    {153, "result:=Records in set(\"few\")", "", "Create set([Firms];\"few\")"},
    {20, "Create set([Firms];\"$few\")", kDeleteLocal},
    {83, "Copy named selection([Firms];\"few\")", kDeleteNamed},
    {35, "Query([Firms];[Firms]ID;=;1)",
     "Set query destination(0)\nUse set(\"few\")\nDelete selection([Firms])",
     "Set query destination(1;\"few\")"},
    {18, "result:=Records in table([Firms])"},
    {103, "result:=Sum([Firms]Turnover)"},
    {104, "result:=Average([Firms]Turnover)"},
    {105, "result:=Minimum([Firms]Turnover)"},
    {106, "result:=Maximum([Firms]Turnover)"},
    {88, "result:=Sequence number([Firms])"},
    {134, "result:=Sequence number([Firms])", "",
     "Create record([Firms])\n[Firms]ID:=Sequence number([Firms])\nPush record([Firms])\n"
     "Create record([Firms])"},
    {166, "Distinct values([Firms]Name;aName)"},
    {-166, "Distinct values([Firms]Name;aName)", "", "", -kRefused},
    {126, "result:=Current date(*)"},
    {127, "result:=Current time(*)"},
    {185, "result:=Data file name"},
    {183, "Apply formula([Firms];[Firms]Name:=\"\")"},
    {4, "Apply formula([Firms];[Firms]Name:=\"\")"},
    {4, "[Firms]Name:=\"\"\nSave record([Firms])", "Unload record([Firms])"},
    {16, kDeleteFirms},
    {8, "Delete record([Firms])"},
    {2, "First record([Firms])", "Delete record([Firms])"},
    {2, "Next record([Firms])", "Delete record([Firms])"},
    {2, "Last record([Firms])", "Delete record([Firms])"},
    {2, "Go to selected record([Firms];2)", "Delete record([Firms])"},
    {14, "result:=Set semaphore(\"few\")"},
    {14, "result:=Test semaphore(\"few\")"},
    {96, "Read write([Firms])", "Read write([Firms])", "Read only([Firms])"},
    {11, "Start transaction"},
    {13, "Cancel transaction", "Cancel transaction",
     "Start transaction\nDelete selection([Firms])"},
    {12, "Validate transaction", "", "Start transaction\nDelete selection([Firms])", 0},
};

class RefusedRequestsTest : public RecordCommandsFixture {
 protected:
  // Joins fields 1 to 3 of every record of both tables into one text, with a line for each table,
  // so a record that is deleted, added or changed in these fields makes the text differ. It
  // selects and loads records on its way, so whoever calls it loses the selections from before.
  static std::string Stored() {
    std::string all;
    for (const int16_t table : {kFirms, kPeople}) {
      SelectAllRecords(table);
      for (int32_t i = 0; i < State(table).selectionCount; ++i) {
        LoadRecord(GetSelectedRecordNumber(i, table), table);
        // The fixture's own Text reads a variable by its name; the qualified one reads a field of
        // the loaded record.
        for (const int16_t field : {1, 2, 3}) all += RecordsTest::Text(table, field) + " ";
      }
      all += "\n";
    }
    return all;
  }

  // Runs one case from preparation to comparison. The trace names the request and the command,
  // since all rows of a table share the same assertions.
  void Expect(const RefusedWork& one) {
    SCOPED_TRACE(std::to_string(one.request) + " " + one.work);
    // Comes before the selections are made, because Stored replaces them.
    const std::string before = Stored();
    Run("Select all records([Firms])\nSelect all records([People])");
    // Without its preparation a case proves nothing, so it ends here, before anything is refused;
    // the caller's loop goes on with the next row.
    ASSERT_EQ(ErrorOf(one.before), 0);
    // Refused only after before has run, which may need the same request: the row for "Fields to
    // arrays" fills its array with the very command that is to fail next.
    fServer.Refuse(std::to_string(one.request) + " " + std::to_string(kRefused));
    EXPECT_EQ(ErrorOf(one.work), one.error);
    EXPECT_EQ(ProcessOK(), 0);
    // The sequel has to meet a server that works again, or its deletions would fail for the wrong
    // reason and prove nothing.
    fServer.Refuse("");
    std::istringstream lines(one.next);
    // Each line is a run of its own, so an error in one doesn't keep the next from being tried: in
    // kChangeFirm, "Save record" runs even if the assignment has failed. The errors themselves
    // don't matter here, only what is stored afterwards.
    for (std::string line; std::getline(lines, line);) ErrorOf(line);
    EXPECT_EQ(Stored(), before);
  }
};

TEST_F(RefusedRequestsTest, SelectNothing) {
  for (const RefusedWork& one : kSelecting) Expect(one);
}

// The server has answered already, and tells it when the work ends.
TEST_F(RefusedRequestsTest, SelectNothingWhenTheWorkFailsLater) {
  // Copied, not referenced, because each row is turned into its late form: request 17 with error
  // -10605 becomes request -17 with error 10605.
  for (RefusedWork one : kSelecting) {
    const RequestShape shape = RowOfRequest(static_cast<int16_t>(one.request)).shape;
    // Rows whose request has the shape kReply are left out, as the answer is all there is to them
    // and no end of work follows that could report a failure.
    if (shape == RequestShape::kReply) continue;
    one.request = -one.request;
    one.error = -kRefused;
    Expect(one);
  }
}

TEST_F(RefusedRequestsTest, AreErrors) {
  for (const RefusedWork& one : kOthers) Expect(one);
}

// What a set was to keep would be deleted with the rest.
TEST_F(RefusedRequestsTest, MakeNoSetsOfWhatCouldNotBeSelected) {
  // Every name is tried plain and with "$" in front, as "keep" and "$keep", since the two kinds of
  // sets go by different requests.
  for (const std::string marker : {"", "$"}) {
    const auto name = [&](const char* set) { return '"' + marker + set + '"'; };
    // Deletes all firms but the selected ones: "keep" is made from the selection, "all" from every
    // record, and "gone" is "all" without "keep". If a refused selection counted as an empty one,
    // "keep" would be empty, "gone" would equal "all", and every firm would be deleted.
    const std::string rest =
        "\nCreate set([Firms];" + name("keep") + ")\nSelect all records([Firms])\n" +
        "Create set([Firms];" + name("all") + ")\nDifference(" + name("all") + ";" + name("keep") +
        ";" + name("gone") + ")\nUse set(" + name("gone") + ")\nDelete selection([Firms])";
    for (const RefusedWork& one : kSelecting) {
      // Takes only the rows that would have left a selection of firms to make a set of; sorts and
      // the rows for people have other sequels. The string_view makes this a comparison of texts,
      // where two bare pointers would be compared by address.
      if (std::string_view(one.next) != kDeleteFirms) continue;
      // What a method may do between the refused selection and the set. None of these steps may
      // turn the missing selection into an ordinary empty one: not sorting, narrowing, copying and
      // fetching back, nor a transaction that is cancelled.
      for (const char* const next :
           {"", "\nOrder by([Firms]Name;>)", "\nQuery selection([Firms];[Firms]ID;>;0)",
            "\nQuery selection by formula([Firms];[Firms]ID>0)", "\nReduce selection([Firms];1)",
            "\nCopy named selection([Firms];\"it\")\nSelect all records([Firms])\n"
            "Use named selection(\"It\")",
            "\nStart transaction\nCreate record([Firms])\nCancel transaction"}) {
        // RefusedWork holds only pointers, so this string has to live until Expect returns.
        const std::string lines = next + rest;
        Expect({one.request, one.work, lines.c_str(), one.before});
      }
    }
  }
}

// A refused selection is a state of its own, different from a selection of no records: work on it
// fails instead of giving 0, and it lasts until another selection succeeds.
TEST_F(RefusedRequestsTest, EndWithTheNextSelection) {
  fServer.Refuse("35 -10605");
  EXPECT_EQ(ErrorOf("Query([Firms];[Firms]ID;=;1)"), kRefused);
  // Only request 35 is refused here, while Sum sends 103, so this error comes from the missing
  // selection and not from the server.
  EXPECT_NE(ErrorOf("total:=Sum([Firms]ID)"), 0);
  EXPECT_NE(ErrorOf("Create set([Firms];\"none\")"), 0);
  EXPECT_NE(ErrorOf("isThere:=Is in set(\"none\")"), 0);
  // Both lines leave a proper selection of no records, one by finding nothing and one by cutting
  // down to 0. From then on sums and sets work again and give 0 without an error.
  for (const std::string none : {"Query([Firms];[Firms]ID;=;900)", "Reduce selection([Firms];0)"}) {
    fServer.Refuse("35 -10605");
    EXPECT_EQ(ErrorOf("Query([Firms];[Firms]ID;=;1)"), kRefused);
    fServer.Refuse("");
    EXPECT_EQ(ErrorOf(none), 0);
    EXPECT_EQ(ErrorOf("Create set([Firms];\"none\")\ncount:=Records in set(\"none\")"), 0) << none;
    EXPECT_EQ(ErrorOf("total:=Sum([Firms]ID)"), 0) << none;
    EXPECT_EQ(Number("count"), 0) << none;
    EXPECT_EQ(Number("total"), 0) << none;
  }
}

TEST_F(RefusedRequestsTest, LeaveNoRecordThatCantBeFound) {
  // One line for each refused request. The query's own request, 35, is answered, so the error
  // comes from a later step, and the command has to report it all the same.
  fServer.Refuse("5 -10605\n37 -10605");
  EXPECT_EQ(ErrorOf("Query([Firms];[Firms]ID;>;1)"), kRefused);
}

// It would write its old values back when it is saved.
TEST_F(RefusedRequestsTest, LeaveNoRecordThatArraysHaveChanged) {
  Run("Select all records([Firms])\nFields to arrays([Firms]Name;aName)\naName{1}:=\"Lima\"");
  fServer.Refuse("2 -10605");
  EXPECT_EQ(ErrorOf("Arrays to fields(aName;[Firms]Name)"), kRefused);
  // The error alone isn't enough: the record that was loaded before the arrays were written has to
  // be let go as well.
  EXPECT_FALSE(State(kFirms).isLoaded);
}

// Arguments that the commands can't use, in a method that goes on.
class DatabaseWithErrorMethod : public RecordsTest {
 protected:
  DatabaseWithErrorMethod() : RecordsTest(WithMethod()) {}

 private:
  // Static, because it makes the argument for the base class before there is an object. Each
  // stream is a temporary that closes at the end of its statement, so the files are complete by
  // the time RecordsTest gets the description that names them.
  static std::string WithMethod() {
    std::ofstream(TestHomeFolder() + "/firms.csv") << kFirmsData;
    std::ofstream(TestHomeFolder() + "/people.csv") << kPeopleData;
    // Keeps the error in a variable and returns, after which the failed method goes on with its
    // next line. Most tests below rely on this to see what a failed command has left behind.
    std::ofstream(TestHomeFolder() + "/take-it.txt") << "error:=ERROR\n";
    std::ofstream(TestHomeFolder() + "/look.txt") << "Query([Firms];[Firms]ID;=;3)\n";
    std::ofstream(TestHomeFolder() + "/give-up.txt") << "Stop method\n";
    std::ofstream(TestHomeFolder() + "/ask-once.txt") << "error:=ERROR\nSet error method(\"\")\n";
    // The 7 is there to be replaced: if the refused Sum left $0 alone, the caller would get 7 as
    // if it were an answer.
    std::ofstream(TestHomeFolder() + "/add-up.txt") << "$0:=7\n$0:=Sum([Firms]ID)\n";
    return std::string(kDatabase) +
           "method \"Take it\" from take-it.txt\nmethod \"Look\" from look.txt\n"
           "method \"Add up\" from add-up.txt\nmethod \"Give up\" from give-up.txt\n"
           "method \"Ask once\" from ask-once.txt\n";
  }
};

class WrongArgumentsTest : public WithRecordMethods<DatabaseWithErrorMethod> {
 protected:
  void SetUp() override {
    DatabaseWithErrorMethod::SetUp();
    StartLanguage();
    InstallCommands();
  }
};

TEST_F(WrongArgumentsTest, SelectNothing) {
  // Each case runs with all firms selected beforehand. In those with "*" the query is put together
  // from several lines, and one wrong part must spoil the whole: after "Since;=;5;*" has failed,
  // "ID;>;1" alone would find 2 firms, but 0 are expected.
  const struct {
    const char* lines;
    int error;
  } cases[] = {{"Query([Firms];[Firms]Since;=;5)", 54},
               {"Query([Firms];[Firms]Since;=;5;*)\nQuery([Firms];[Firms]ID;>;1)", 54},
               {"Query([Firms];[Firms]ID;>;1;*)\nQuery([Firms];[Firms]Since;=;5)", 54},
               {"Query([Firms];[Firms]ID;=;unset)", 59},
               {"Query([Firms];[Firms]ID;>;0;*)\nQuery([Firms];|;[Firms]ID;=;unset;*)\n"
                "Query([Firms];[Firms]ID;>;1)",
                59},
               {"Query selection([Firms];[Firms]ID;=;1+\"a\")", 15},
               {"Search by index([Firms]Name;=;20)", 18},
               {"Search by index([Firms]Name;=;unset)", 59},
               {"Scan index([Firms]ID;unset)", 59},
               {"Reduce selection([Firms];unset)", 59},
               {"Relate selection([Firms]Name)", 63},
               {"Go to record([Firms];900)", -10503},
               {"Go to record([Firms];unset)", 59},
               {"Query by array([Firms]Turnover;texts)", 19},
               {"Query by array([Firms]ID;texts)", 54},
               {"Order by([Firms]Notes;>)", 10},
               {"Order by([Firms]ID;unset)", 59},
               {"Scan index([Firms]ID;-1)", 0},
               {"Array to selection([Firms];wrong)", -10503},
               {"Array to selection([Firms];texts)", 54},
               {"Use set(unset)", 59},
               {"Use named selection(unset)", 59}};
  // No firm has the record number 900, and texts has the wrong type for the commands it is given
  // to.
  Run("Set error method(\"Take it\")\nDeclare longint array(wrong;1)\nwrong{1}:=900\n"
      "Declare text array(texts;1)");
  for (const auto& [lines, error] : cases) {
    SCOPED_TRACE(lines);
    // OK and the count are read right behind the lines, before other commands can change them.
    // Then the method tries to delete the current record and the selection; 3 firms left show that
    // there was neither. The last query has to find 2, so nothing of a query that failed halfway
    // may be joined to it.
    Run("Select all records([Firms])\nerror:=0\n" + std::string(lines) +
        "\nisOK:=OK\ncount:=Records in selection([Firms])\nDelete record([Firms])\n"
        "Delete selection([Firms])\nleft:=Records in table([Firms])\n"
        "Query([Firms];[Firms]ID;>;1)\nnext:=Records in selection([Firms])");
    EXPECT_EQ(Number("error"), error);
    // 1 only for "Scan index" with -1, which is no error but selects nothing either.
    EXPECT_EQ(Number("isOK"), error == 0);
    EXPECT_EQ(Number("count"), 0);
    EXPECT_EQ(Number("left"), 3);
    EXPECT_EQ(Number("next"), 2);
  }
}

TEST_F(WrongArgumentsTest, LeaveNoRecordCurrent) {
  Run("Set error method(\"Take it\")\nSelect all records([Firms])\n"
      "Go to selected record([Firms];unset)\nisOK:=OK\nrecord:=Record number([Firms])");
  EXPECT_EQ(Number("error"), 59);
  EXPECT_EQ(Number("isOK"), 0);
  // No record is current now, so a method that goes on can't change the one from before by
  // mistake.
  EXPECT_EQ(Number("record"), -1);
}

// A method goes on with the place that it has been told.
TEST_F(WrongArgumentsTest, LeaveNoPlaceFromBefore) {
  Run("Set error method(\"Take it\")\nDeclare text array(names;3)\nkey:=unset");
  for (const std::string search :
       {"Find in array(names;unset)", "Find in array(names;5)", "Find in array(unset;5)",
        "Count in array(names;unset)", "Find key([Firms]ID;key)", "Records in set(unset)",
        "Test path(unset)"}) {
    // place starts as 2, so the -1 shows that the failed function has replaced the old value and
    // not just left it.
    Run("error:=0\nplace:=2\nplace:=" + search);
    EXPECT_NE(Number("error"), 0) << search;
    EXPECT_EQ(Number("place"), -1) << search;
  }
}

// Methods create what there isn't, and delete what isn't to be kept.
TEST_F(WrongArgumentsTest, TakeNoRefusalForNo) {
  // isMissing is the condition by which a method would conclude that the record or the set isn't
  // there.
  const struct {
    int request;
    const char *question, *isMissing;
  } cases[] = {{79, "Find key([Firms]ID;key)", "answer<0"},
               {152, "Is in set(\"kept\")", "Not(answer)"},
               {167, "Is in set(\"kept\")", "Not(answer)"}};
  Run("Set error method(\"Take it\")\nSelect all records([Firms])\n"
      "Create set([Firms];\"kept\")\nkey:=1");
  for (const auto& [request, question, isMissing] : cases) {
    SCOPED_TRACE(std::to_string(request) + " " + question);
    fServer.Refuse(std::to_string(request) + " " + std::to_string(kRefused));
    Run("error:=0\nanswer:=" + std::string(question));
    EXPECT_EQ(Number("error"), kRefused);
    // Asks again and branches on the answer. A plain -1 or False would make "answer<0" or
    // "Not(answer)" hold and store "none"; found stays as it was only if the refusal keeps the
    // method out of the If.
    Run("found:=\"\"\nanswer:=" + std::string(question) + "\nIf (" + isMissing +
        ")\nfound:=\"none\"\nEnd if");
    EXPECT_EQ(Text("found"), "");
    fServer.Refuse("");
  }
}

// Lines of files are texts, and "12,50" would be 12.
TEST_F(WrongArgumentsTest, StoreNoPartsOfTexts) {
  // The second text is a proper number, but it must not be stored either: the total stays at
  // 3120.5, so one bad text stops the whole column.
  Run("Set error method(\"Take it\")\nSelect all records([Firms])\nDeclare text array(texts;3)\n"
      "texts{1}:=\"12,50\"\ntexts{2}:=\"7\"\nArrays to fields(texts;[Firms]Turnover)\nisOK:=OK\n"
      "Select all records([Firms])\ntotal:=Sum([Firms]Turnover)\n"
      "Fields to arrays([Firms]Since;texts)");
  EXPECT_NE(Number("error"), 0);
  EXPECT_EQ(Number("isOK"), 0);
  EXPECT_EQ(Number("total"), 3120.5);
  EXPECT_EQ(Variable("texts").type, kZvDateArray);
  // Spaces around a number are ignored and a blank text counts as 0: 12.5 + 7 + 0 is 19.5.
  Run("Declare text array(texts;3)\ntexts{1}:=\"12.5\"\ntexts{2}:=\" 7 \"\ntexts{3}:=\" \"\n"
      "Arrays to fields(texts;[Firms]Turnover)\nSelect all records([Firms])\n"
      "total:=Sum([Firms]Turnover)");
  EXPECT_EQ(Number("total"), 19.5);
}

// As in fields and for "Text to number".
TEST_F(WrongArgumentsTest, TakeNumbersInTextsAsTheDesktopWritesThem) {
  Run("Set error method(\"Take it\")");
  gSettings.decimalSeparator = ',';
  gSettings.thousandsSeparator = '.';
  // With a comma for decimals, a point followed by three digits groups thousands, so "1.250" is
  // 1250. "12.50" has only two digits behind it and "0.125" starts with 0, so there the point is
  // taken as a decimal one. shown is the way back: a decimal comma and no grouping.
  const struct {
    const char *text, *shown;
    double value;
  } cases[] = {{"1.250", "1250", 1250},   {"1.250,50", "1250,5", 1250.5}, {"12,5", "12,5", 12.5},
               {"12.50", "12,5", 12.5},   {"-3,25", "-3,25", -3.25},      {" 7 ", "7", 7},
               {"0.125", "0,125", 0.125}, {"1e-3", "0,001", 0.001}};
  for (const auto& [text, shown, value] : cases) {
    SCOPED_TRACE(text);
    Run("error:=0\nSelect all records([Firms])\nReduce selection([Firms];1)\n"
        "Declare text array(texts;1)\ntexts{1}:=\"" +
        std::string(text) +
        "\"\nArrays to fields(texts;[Firms]Turnover)\nis:=[Firms]Turnover\n"
        "Declare text array(back;0)\nFields to arrays([Firms]Turnover;back)\nshown:=back{1}");
    EXPECT_EQ(Number("error"), 0);
    EXPECT_EQ(Number("is"), value);
    EXPECT_EQ(Text("shown"), shown);
  }
  Run("texts{1}:=\"12,5 m\"\nArrays to fields(texts;[Firms]Turnover)");
  EXPECT_NE(Number("error"), 0);

  // Alone, "1.125" would be 1125, like "1.250" above. "12.5" can't be grouped in thousands, so it
  // settles the point as a decimal one for the whole array.
  Run("error:=0\nSelect all records([Firms])\nReduce selection([Firms];2)\n"
      "Declare text array(texts;2)\ntexts{1}:=\"1.125\"\ntexts{2}:=\"12.5\"\n"
      "Arrays to fields(texts;[Firms]Turnover)\nis:=[Firms]Turnover");
  EXPECT_EQ(Number("error"), 0);
  EXPECT_EQ(Number("is"), 1.125) << "the other one shows what the point means";

  // texts still has "1.125" from the run before, and "2.250" is just as ambiguous. Only "12.50" in
  // the array for Size decides, so all columns have to be looked at before any is converted.
  Run("error:=0\nSelect all records([Firms])\nReduce selection([Firms];2)\n"
      "Declare text array(other;2)\nother{1}:=\"12.50\"\nother{2}:=\"7\"\n"
      "texts{2}:=\"2.250\"\nArrays to fields(other;[Firms]Size;texts;[Firms]Turnover)\n"
      "is:=[Firms]Turnover");
  EXPECT_EQ(Number("error"), 0);
  EXPECT_EQ(Number("is"), 1.125) << "so does another column";
}

// Names were 0 in an array that a field of numbers had used before. Numbers are converted.
TEST_F(WrongArgumentsTest, TakeArraysThatHoldTheFieldsValues) {
  // type is what the array has to be after the command, whatever it was declared as. A longint
  // array can't hold names and becomes a text array, but it stays longint for Turnover; a text
  // array stays one for ID and becomes a date array for Since.
  const struct {
    const char *declared, *field;
    int type;
  } cases[] = {{"text", "Name", kZvTextArray},           {"text", "ID", kZvTextArray},
               {"text", "Since", kZvDateArray},          {"longint", "Name", kZvTextArray},
               {"longint", "Turnover", kZvLongintArray}, {"boolean", "Name", kZvTextArray},
               {"pointer", "ID", kZvLongintArray},       {"real", "ID", kZvRealArray}};
  for (const auto& [declared, field, type] : cases) {
    for (const char* command : {"Fields to arrays", "Distinct values"}) {
      Run("Select all records([Firms])\nDeclare " + std::string(declared) + " array(values;0)\n" +
          command + "([Firms]" + field + ";values)");
      EXPECT_EQ(Variable("values").type, type) << command << " " << declared << " " << field;
    }
  }
}

// The record would be stored with it, for everybody.
TEST_F(WrongArgumentsTest, GiveNoNumberToStore) {
  // ofOther is a value of the field's own type that found holds beforehand. If a refused function
  // left its target untouched, this value would go into the field and be noticed.
  const struct {
    int request;
    const char *function, *field = "Turnover", *ofOther = "7";
  } cases[] = {{103, "Sum([Firms]ID)"},
               {104, "Average([Firms]ID)"},
               {105, "Minimum([Firms]ID)"},
               {106, "Maximum([Firms]ID)"},
               {91, "Variance([Firms]ID)"},
               {18, "Records in table([Firms])"},
               {88, "Sequence number([Firms])"},
               {126, "Current date(*)", "Since", "!01/02/2003!"},
               {185, "Data file name", "Name", "\"Lima\""}};
  Run("Set error method(\"Take it\")");
  for (const auto& [request, function, name, ofOther] : cases) {
    SCOPED_TRACE(function);
    const std::string field = std::string("[Firms]") + name, answer = function;
    // Makes firm 1 current and notes its value while the server still answers.
    Run("Query([Firms];[Firms]ID;=;1)\nbefore:=" + field);
    fServer.Refuse(std::to_string(request) + " -9991");
    // The refused answer is to reach the field in three ways: directly, through a variable, and
    // through a variable that is set by a pointer.
    for (const std::string& lines :
         {field + ":=" + answer, "found:=" + answer + "\n" + field + ":=found",
          "pointer:=->found\npointer->:=" + answer + "\n" + field + ":=found"}) {
      Run("error:=0\nfound:=" + std::string(ofOther) + "\n" + lines);
      EXPECT_EQ(Number("error"), -9991);
      Run("isKept:=" + field + "=before");
      EXPECT_TRUE(Variable("isKept").boolean) << lines;
    }
    fServer.Refuse("");
  }
  fServer.Refuse("103 -9991");
  Run("before:=[Firms]Turnover");
  // Nor does what is worked out from it.
  for (const std::string lines :
       {"sum:=Add up", "sum:=Add up+1", "total:=Sum([Firms]ID)*2", "sum:=sum+Sum([Firms]ID)",
        "sum:=Round(Sum([Firms]ID);2)", "part:=Sum([Firms]ID)\nsum:=part*2",
        "part:=Sum([Firms]ID)\nsum:=Round(part;2)", "part:=Sum([Firms]ID)\nsum:=sum-part"}) {
    Run("sum:=7\n" + lines + "\n[Firms]Turnover:=sum\nisKept:=[Firms]Turnover=before");
    EXPECT_TRUE(Variable("isKept").boolean) << lines;
  }
}

TEST_F(WrongArgumentsTest, LeaveNothingInSets) {
  Run("Set error method(\"Take it\")\nDeclare longint array(wrong;1)\nwrong{1}:=900\n"
      "Declare text array(texts;1)");
  for (const char* array : {"wrong", "texts"}) {
    // The set holds all firms at first, so a count of 0 shows that the failed command has emptied
    // it and not left the old contents for the method to use.
    Run("Select all records([Firms])\nCreate set([Firms];\"kept\")\nerror:=0\n"
        "Array to set([Firms];" +
        std::string(array) + ";\"kept\")\nisOK:=OK\ncount:=Records in set(\"kept\")");
    EXPECT_NE(Number("error"), 0) << array;
    EXPECT_EQ(Number("isOK"), 0) << array;
    EXPECT_EQ(Number("count"), 0) << array;
  }
}

TEST_F(WrongArgumentsTest, LeaveAQueryThatIsPutTogetherToItsMethod) {
  // "Look" runs a finished query of its own while the method's query is still being put together.
  // The method's two parts must still join: ID over 1 and under 3 finds 1 firm. Had "Look" used up
  // the first part, the second alone would find 2.
  Run("Set error method(\"Look\")\nQuery([Firms];[Firms]ID;>;1;*)\nReduce "
      "selection([Firms];unset)\n"
      "Query([Firms];[Firms]ID;<;3)\ncount:=Records in selection([Firms])");
  EXPECT_EQ(Number("count"), 1);
}

// A semaphore that can't be had isn't free, however its method asks.
TEST_F(WrongArgumentsTest, LeaveSemaphoresToOthers) {
  Run("Set error method(\"Take it\")\nyes:=True\nno:=False");
  const struct {
    const char* condition;
    bool isMine;  // that is what it means when it holds
  } conditions[] = {{"Set semaphore(\"one\")", false},
                    {"Test semaphore(\"one\")", false},
                    {"Set semaphore(unset)", false},
                    {"Not(Set semaphore(\"one\"))", true},
                    {"Set semaphore(\"one\")=False", true},
                    {"Set semaphore(\"one\")=True", false},
                    {"(yes=False) | Set semaphore(\"one\") | no", false},
                    {"Not(Set semaphore(\"one\")) & yes", true}};
  fServer.Refuse("14 -10605");
  for (const auto& [condition, isMine] : conditions) {
    SCOPED_TRACE(condition);
    // The outcome that would be wrong, set before each test, so that a line which is skipped can't
    // pass for one that has decided correctly.
    const std::string asked(condition), held = isMine ? "True" : "False";
    // Puts the same condition into an assignment, an If, a Case, a Repeat and a While, since each
    // might treat a failed condition in its own way. error is cleared after the assignment, so the
    // value checked below comes from the branches and loops. The limits on tries and rounds end
    // the loops whatever the condition gives.
    Run("answer:=" + held + "\nanswer:=" + asked + "\nerror:=0\nchosen:=" + held + "\nIf (" +
        asked + ")\nchosen:=True\nElse\nchosen:=False\nEnd if\ncase:=" + held + "\nCase of\n:(" +
        asked +
        ")\ncase:=True\nElse\ncase:=False\nEnd case\ntries:=0\nRepeat\ntries:=tries+1\nUntil ((" +
        asked + ") | (tries>2))\nrounds:=0\nWhile ((" + asked +
        ") & (rounds<3))\nrounds:=rounds+1\nEnd while");
    EXPECT_NE(Number("error"), 0);
    EXPECT_EQ(Variable("answer").boolean, !isMine);
    EXPECT_EQ(Variable("chosen").boolean, !isMine);
    EXPECT_EQ(Variable("case").boolean, !isMine);
    // A condition that would mean "mine" never holds, so Repeat goes on to its limit of 3 and
    // While doesn't start. The others hold at once: one try, and three rounds up to the limit.
    EXPECT_EQ(Number("tries"), isMine ? 3 : 1);
    EXPECT_EQ(Number("rounds"), isMine ? 0 : 3);
  }
}

// What a method has put together when an error ends it is no part of the next query.
TEST_F(WrongArgumentsTest, EndQueriesWithTheirMethod) {
  // No error method is set, so the error ends the run: once in a part of the query itself, once in
  // a line that has nothing to do with it. If "ID;=;1" were still waiting, the next query would
  // ask for 1 and over 1 together and find 0 firms instead of 2.
  for (const char* wrong : {"Query([Firms];[Firms]Since;=;5;*)", "sum:=\"a\"+1"}) {
    EXPECT_NE(ErrorOf("Query([Firms];[Firms]ID;=;1;*)\n" + std::string(wrong)), 0);
    EXPECT_EQ(ErrorOf("Query([Firms];[Firms]ID;>;1)\ncount:=Records in selection([Firms])"), 0);
    EXPECT_EQ(Number("count"), 2) << wrong;
  }
}

// Nor is what it was to be sorted by a part of the next sort.
TEST_F(WrongArgumentsTest, EndSortsWithTheirMethod) {
  const std::string unfinished = "Order by([Firms]Turnover;<;*)\n",
                    next = "Order by([Firms]Name;>)\nname:=[Firms]Name";
  // Here the run ends without an error and the sort is simply never finished. The two further
  // cases end it by an error, and by a failed "Order by" in a method that goes on. Each time
  // Turnover would come before Name if it were still waiting.
  BeginRun();
  Run(unfinished);
  EndRun();
  Run("Select all records([Firms])\n" + next);
  EXPECT_EQ(Text("name"), "Avila");
  Run(unfinished + "sum:=\"a\"+1");
  Run("Select all records([Firms])\n" + next);
  EXPECT_EQ(Text("name"), "Avila") << "behind an error";
  Run("Set error method(\"Take it\")\n" + unfinished +
      "Order by([Firms]ID;unset)\nSelect all records([Firms])\n" + next);
  EXPECT_EQ(Text("name"), "Avila");
}

// What a method has set before its own "Stop method" was meant to stay.
TEST_F(WrongArgumentsTest, LeaveLaterSearchesAsTheyWere) {
  const std::string wrong = "sum:=\"a\"+1\n";
  // The number is how many firms the later query finds: 1 if the limit set by the method stays, 2
  // if the earlier limit is back. An error without an error method brings it back, and so does a
  // "Stop method" inside the error method; the method's own "Stop method" doesn't, nor does an
  // error after which it goes on.
  const std::pair<std::string, int> ends[] = {
      {"", 1},
      {"Stop method\n", 1},
      {wrong, 2},
      {"Set error method(\"Take it\")\n" + wrong, 1},
      {"Set error method(\"Give up\")\n" + wrong, 2},
  };
  for (const auto& [end, found] : ends) {
    // Also clears the error method, which the case before may have set.
    Run("Set error method(\"\")\nSet query limit(2)");
    Run("Set query limit(1)\n" + end);
    Run("Query([Firms];[Firms]ID;>;0)\ncount:=Records in selection([Firms])");
    EXPECT_EQ(Number("count"), found) << end;
  }
}

TEST_F(WrongArgumentsTest, AreMetByTheUsualErrorMethodAfterARunThatHasSwitchedItOff) {
  Run("Set error method(\"Ask once\")");
  // The first run calls "Ask once", which switches itself off. error is set to 0 again in the
  // second, so it can only be other than 0 there if the method is back in force.
  for (int run = 0; run < 2; ++run) {
    BeginRun();
    Run("error:=0\nsum:=\"a\"+1");
    EndRun();
    EXPECT_NE(Number("error"), 0) << run;
  }
}

// A method that looks for duplicates so would make one.
TEST_F(WrongArgumentsTest, TakeNoRefusedTableForAnEmptyOne) {
  Run("Set error method(\"Take it\")\nSet query destination(3;count)");
  fServer.Refuse("17 -10605");
  // The query's result goes into count here and not into a selection. -1 is neither the 7 from
  // before nor the 0 that would say there is no such firm.
  Run("count:=7\nQuery by formula([Firms];[Firms]ID=1)\nisOK:=OK");
  EXPECT_EQ(Number("error"), kRefused);
  EXPECT_EQ(Number("count"), -1);
  EXPECT_EQ(Number("isOK"), 0);
}

}  // namespace
}  // namespace zv
