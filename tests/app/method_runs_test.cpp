// What methods set in the user's own process, and what of it he meets afterwards.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Each test starts a server process on a database text, drives a client by a script of clicks,
// keys and waits, and checks what is left of a method's doings once it is over. The fixture turns
// method sources into files in the test home folder and into lines of that text. These are written
// before the server starts. The methods report through a log file or through documents they
// create, and the tests read those, or a dump of the stopped server where stored records matter.
const std::string kReady = "wait \"Companies: 120 of 120\"\n";

class MethodRunsTest : public testing::Test {
 protected:
  // With methods in place of its own, or beside them.
  static std::string Sample(const std::map<std::string, std::string>& methods) {
    std::string text = PrepareSample();
    for (const auto& [name, source] : methods) {
      // The temporary stream closes at the end of the statement, so the whole source is on disk
      // before a server can read it. An entry "First" gives the file First.txt and the line:
      // method "First" from First.txt.
      std::ofstream(TestHomeFolder() + "/" + name + ".txt") << source;
      text += "method \"" + name + "\" from " + name + ".txt\n";
    }
    return text;
  }

  static std::string Execute(const std::string& method) {
    // The idle gives the method time to run, as the next step may already read its effects or quit
    // the client.
    return ExecuteMethod(method) + "idle 10\n";
  }
};

// The list of methods has become shorter since it was shown.
TEST_F(MethodRunsTest, AreOfTheMethodThatWasChosen) {
  const std::string mark = TestHomeFolder() + "/";
  // The source of a method whose only trace is an empty document, so the file found afterwards
  // tells which method ran.
  const auto leave = [&](const std::string& name) {
    return "$made:=Create document(\"" + mark + name + "\")\nClose document($made)\n";
  };
  // First is empty because it is only there to be deleted. Once it is gone, those listed after it
  // move up, and a choice remembered as a row number would mean Third instead of Second.
  const ServerProcess server(
      Sample({{"First", ""}, {"Second", leave("second")}, {"Third", leave("third")}}));
  const std::string chosen =
      "menu 1703 3\nwait \"Execute Method\"\nclick obj \"listeProc\" \"Second\"\n";
  // The pause lies between choosing and executing. Another client deletes First in that gap, so
  // the dialog goes on with a list that is out of date.
  ExpectCleanRun(RunClientWithPause(
      server, kReady + chosen + "pause\nclick obj \"bex\"\nidle 20\nkey cmd+q\n", [&](pid_t) {
        ExpectCleanRun(server, std::string(kReady) + R"(
          menu 1702 1
          wait "Explorer"
          click obj "explo_pages" "Methods"
          click obj "explo_lh_list" "First"
          click obj "explo_delete"
          click obj "bOK"
          idle 20
          key cmd+q
        )");
      }));
  EXPECT_TRUE(std::filesystem::exists(mark + "second"));
  EXPECT_FALSE(std::filesystem::exists(mark + "third"));
}

// What the start-up method has set stays.
TEST_F(MethodRunsTest, AreOverWithAllThatTheyHaveSet) {
  const std::string log = TestHomeFolder() + "/log.txt", other = TestHomeFolder() + "/other.txt";
  // It has to exist because LookAround and LeaveAll both open it. LeaveAll doesn't close it, and
  // LookAround notes in $isOpened whether it can still be opened.
  std::ofstream(other) << "text";
  std::ofstream{log};  // to append to
  // LookAround writes one line about all that LeaveAll changes. The first line has "120 1 2050":
  // all 120 firms found, the document opened, and 1/1/50 read in the century set by Startup. If
  // the changes stayed, the line would start with "Nobody 22", and the year would be 1850,
  // followed by "left" and " more". The query that LeaveAll ends with * is left unfinished, and
  // would otherwise join the query of the next LookAround.
  const ServerProcess server(Sample({
      {"Startup", "Set default century(20)\n"},
      {"LookAround",
       "Get relation status([People]Company;$one;$many)\n"
       "Get automatic relations($allOne;$allMany)\n"
       "$turned:=0\n"
       "Get print option(2;$turned)\n"
       "Get print margins($margin)\n"
       "Query([Companies];[Companies]ID;>;0)\n"
       "$found:=Records in selection([Companies])\n"
       "$opened:=Open document(\"" +
           other +
           "\";2)\n"
           "$isOpened:=OK\n"
           "Close document($opened)\n"
           "$left:=\"\"\n"
           "Run program(\"printenv LEFT\";\"\";$left)\n"
           "$year:=Year of(Text to date(\"1/1/50\"))\n"
           "$state:=Error method+\" \"+Number to text($one*10+$many)+\" \"+"
           "Number to text($turned)+\" \"+Number to text($margin)+\" \"+Number to text($found)+\" "
           "\"+"
           "Number to text($isOpened)+\" \"+Number to text($year)+$left\n"
           "If (Is read only([Companies]) | $allOne | In transaction | Test semaphore(\"$mine\"))\n"
           "$state:=$state+\" more\"\n"
           "End if\n"
           "$log:=Append to document(\"" +
           log +
           "\")\n"
           "Send text($log;$state+Character(10))\n"
           "Close document($log)\n"},
      {"LeaveAll",
       "Set error method(\"Nobody\")\n"
       "Set relation status([People]Company;2;2)\n"
       "Set automatic relations(True;True)\n"
       "Set print option(2;2)\n"
       "Set query limit(2)\n"
       "Set default century(18)\n"
       "Read only([Companies])\n"
       "Start transaction\n"
       "$document:=Open document(\"" +
           other +
           "\")\n"
           "If (Set semaphore(\"$mine\"))\n"
           "End if\n"
           "Query([Companies];[Companies]Name;=;\"Nobody\";*)\n"
           "Set environment variable(\"LEFT\";\"left\")\n"},
      {"LeaveElsewhere", "$process:=New process(\"LeaveAll\";0)\n"},
  }));
  // One look before, one after LeaveAll has run directly, and one after it has run in a process of
  // its own. The longer idle is for that process, which LeaveElsewhere doesn't wait for.
  ExpectCleanRun(server, "wait \"Companies\"\n" + Execute("LookAround") + Execute("LeaveAll") +
                             Execute("LookAround") + Execute("LeaveElsewhere") + "idle 20\n" +
                             Execute("LookAround") + "key cmd+q\n");
  const std::string state = ReadTestFile(log);
  // The first line with its line feed. If there is none, npos + 1 wraps to 0 and the text is
  // empty, which the next check reports.
  const std::string before = state.substr(0, state.find('\n') + 1);
  EXPECT_NE(before.find("120 1 2050"), before.npos) << state;
  // This also fails when a run is missing or has written twice.
  EXPECT_EQ(state, before + before + before);
}

// Else a method that deletes them takes records that the list no longer shows, or all of a table in
// which none is highlighted.
TEST_F(MethodRunsTest, FindTheRowsThatAreHighlightedNow) {
  const std::string log = TestHomeFolder() + "/log.txt";
  std::ofstream{log};
  // DeleteMarked relies on the set alone and doesn't ask whether it is empty, so a set left over
  // from earlier would cost records at once.
  const ServerProcess server(
      Sample({{"Marked", "$log:=Append to document(\"" + log +
                             "\")\nSend text($log;Number to text(Records in set(\"UserSet\"))+\" "
                             "\")\nClose document($log)\n"},
              {"DeleteMarked", "Use set(\"UserSet\")\nDelete selection([People])\n"}}));
  // Marked runs three times. With row 3 highlighted it logs 1. After Show Subset and Show All
  // nothing is highlighted, hence 0. Then row 3 is highlighted again, but the search for ID>100
  // replaces the rows by the 20 firms from 101 to 120, hence 0 once more. In the table of people
  // DeleteMarked must find an empty set, and Show All proves that all 240 are still there.
  ExpectCleanRun(server, kReady + "click obj \"Name\" 3\n" + Execute("Marked") + R"(
    menu "Records" "Show Subset"
    wait "Companies: 1 of 120"
    menu "Records" "Show All"
    wait "Companies: 120 of 120"
)" + Execute("Marked") + R"(
    click obj "Name" 3
    menu 181 4
    wait "Search by Formula"
    type "ID>100"
    click obj "bOK"
    wait "Companies: 20 of 120"
)" + Execute("Marked") + R"(
    click "Tables" 90 40
    wait "People: 240 of 240"
)" + Execute("DeleteMarked") + R"(
    menu "Records" "Show All"
    wait "People: 240 of 240"
    key cmd+q
  )");
  EXPECT_EQ(ReadTestFile(log), "1 0 0 ");
}

// What the user has chosen himself holds for all of them, and a method changes it for itself alone.
TEST_F(MethodRunsTest, WriteTheCharactersThatTheUserHasChosen) {
  const std::string log = TestHomeFolder() + "/log.txt";
  std::ofstream{log};
  // Both methods share this text, so they differ only in the call that turns the character map
  // off.
  const std::string write =
      "$log:=Append to document(\"" + log + "\")\nSend text($log;\"A\")\nClose document($log)\n";
  const ServerProcess server(
      Sample({{"Write", write}, {"WritePlain", "Use character map(*;0)\n" + write}}));
  // 66 is the code of the letter B, so an A is written as B from now on.
  ExpectCleanRun(server, kReady + R"(
    menu 256 1
    wait "Export Characters"
    click obj "Code"
    key cmd+a
    type "66"
    key tab
    click obj "bOK"
    gone "Export Characters"
  )" + Execute("Write") + Execute("WritePlain") +
                             Execute("Write") + "key cmd+q\n");
  // B by the user's choice, A where WritePlain has dropped the map, and B again because that ended
  // with its run.
  EXPECT_EQ(ReadTestFile(log), "BAB");
}

// Return was pressed long before the question came.
TEST_F(MethodRunsTest, AskWhatNoEarlierKeyAnswers) {
  const std::string log = TestHomeFolder() + "/log.txt", pressed = ScriptFile("pressed.png");
  // Blocks the method until the picture exists, and a little longer. The script takes the picture
  // after pressing Return, so the key is certain to be older than the question.
  const std::string wait = "sh -c 'until test -e " + pressed + "; do sleep 0.1; done; sleep 1.1'";
  std::ofstream{log};
  const ServerProcess server(Sample({{"Ask", "Run program(\"" + wait +
                                                 "\")\nConfirm(\"Go on?\")\n$answer:=OK\n"
                                                 "$log:=Append to document(\"" +
                                                 log +
                                                 "\")\n"
                                                 "Send text($log;Number to text($answer))\n"
                                                 "Close document($log)\n"}}));
  // Had the early Return answered the question, "bCancel" would be gone by the time of the click,
  // and the log would hold 1. The idle before the click leaves time for such a late answer to
  // show.
  ExpectCleanRun(server, "wait \"Companies\"\nrestless\n" + Execute("Ask") + R"(
    key return
    png pressed.png
    wait obj "bCancel"
    idle 30
    click obj "bCancel"
    idle 30
    key cmd+q
  )");
  EXPECT_EQ(ReadTestFile(log), "0");
}

// The user stops what a button does, and goes on with the form and its other buttons.
TEST_F(MethodRunsTest, StopOnlyWhatTheUserWaitsFor) {
  const std::string log = TestHomeFolder() + "/log.txt";
  std::ofstream{log};
  const auto note = [&](const std::string& text) {
    return "$log:=Append to document(\"" + log + "\")\nSend text($log;\"" + text +
           "\")\nClose document($log)\n";
  };
  // Long but finite. It stands in the method that shows the form and in the report button, so a
  // stop that reached too far would keep their notes from being written.
  const std::string work = "For ($i;1;20000)\nvN:=$i\nEnd for\n";
  const std::string database =
      Sample({{"MyForm", "Query([Companies];[Companies]ID;=;1)\nModify record([Companies])\n" +
                             work + note("behind")}});
  // Only a stop gets past this loop. The note after it shows whether the stop ended the whole
  // method or merely the loop.
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt")
      << "While (True)\nvN:=1\nEnd while\n" + note("never");
  std::ofstream(TestHomeFolder() + "/methods/report.txt") << work + note("report ");
  // The server is a temporary that lives until the end of this full expression, and so as long as
  // the client runs.
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + Execute("MyForm") + R"(
    wait "Company"
    restless
    click obj "bAsk"
    wait obj "bStop"
    png works.png
    click obj "bStop"
    gone obj "bStop"
    png stopped.png
    click obj "bReport"
    idle 60
    click obj "bOK"
    wait "Companies: 1 of 120"
    idle 60
    key cmd+q
  )");
  // No "never", because the stopped method ended where it stood. The report ran to its end
  // afterwards, and MyForm went on behind its form once that was closed.
  EXPECT_EQ(ReadTestFile(log), "report behind");
}

// A record that the list has opened: a button works without end, and so does the check of the name.
TEST_F(MethodRunsTest, StopInRecordsOfTheList) {
  // The body and end of a loop without its head: the form and the button each put their own While
  // in front of it.
  const std::string work = "vN:=1\nEnd while\n",
                    entry = TestHomeFolder() + "/forms/companies-entry.form";
  const std::string database = Sample({});
  std::string form = ReadTestFile(entry);
  // The check goes in before the form's own code for event 1 and loops for as long as the name is
  // "Endless". If that line weren't in the form, find would give npos and insert would throw.
  form.insert(form.find("If (Form event=1)"),
              "If (Form event=3)\nWhile ([Companies]Name=\"Endless\")\n" + work + "End if\n");
  std::ofstream(entry) << form;
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt") << "While (True)\n" + work;
  ServerProcess server(database);
  // First the button is stopped by a click, then the check by Escape. The record stays open after
  // both, so the name can be corrected and saved. At the end the client is told to quit while the
  // button of a second record is still at work.
  ExpectCleanRun(server, R"(
    wait "Companies"
    click obj "Name" 1 x2
    wait "Entry for"
    click obj "Name"
    key cmd+a
    type "Endless"
    restless
    click obj "bAsk"
    wait obj "bStop"
    png button.png
    click obj "bStop"
    gone obj "bStop"
    click obj "bOK"
    wait obj "bStop"
    png check.png
    key escape
    gone obj "bStop"
    png unchecked.png    # the record is still open
    click obj "Name"
    key cmd+a
    type "Sound"
    click obj "bOK"
    wait "Companies: 120 of 120"
    idle 60
    click obj "Name" 2 x2
    wait "Entry for"
    click obj "bAsk"
    wait obj "bStop"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("\"Sound\""), dump.npos);
  // A check that was stopped doesn't count as passed, so the name it was looking at must not be
  // stored.
  EXPECT_EQ(dump.find("\"Endless\""), dump.npos);
}

// The menus of the database are one run: each method there finds what those before have set.
TEST_F(MethodRunsTest, OfCustomMenusEndWithThem) {
  const std::string log = TestHomeFolder() + "/log.txt";
  std::ofstream{log};
  std::string database = Sample({
      {"SetAll", "Set default century(18)\nSet automatic relations(True;True)\n"},
      {"LookAround",
       "Get automatic relations($one;$many)\n"
       "$log:=Append to document(\"" +
           log +
           "\")\n"
           "Send text($log;Number to text(Year of(Text to date(\"1/1/50\"))))\n"
           "If ($one & $many)\n"
           "Send text($log;\" all\")\n"
           "End if\n"
           "Send text($log;\";\")\n"
           "Close document($log)\n"},
  });
  // Placed before an existing item, so both methods become items of the menu that holds it.
  database.insert(database.find("    item \"More Menus\""),
                  "    item \"Set\" method \"SetAll\"\n    item \"Look\" method \"LookAround\"\n");
  ExpectCleanRun(ServerProcess(database), "wait \"Companies\"\n" + Execute("LookAround") + R"(
    menu "Mode" "Custom Menus"
    wait "Custom Menus"
    menu "Firms" "Set"
    idle 10
    menu "Firms" "Look"
    idle 10
    menu "File" "Tables"
    wait "Companies"
)" + Execute("LookAround") + "key cmd+q\n");
  // The first run sees the defaults. Within the custom menus Look finds the century 18 and both
  // relations that Set has left, hence "1850 all". Back among the tables it is 1950 again, without
  // "all".
  EXPECT_EQ(ReadTestFile(log), "1950;1850 all;1950;");
}

// A button begins a transaction, which nobody ends. The user goes on with another firm.
TEST_F(MethodRunsTest, OfFormsEndWithThem) {
  const std::string database = PrepareSample();
  // Everything the method does could outlast the form: the open transaction, the limit of 2 and
  // the changed note.
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt")
      << "Start transaction\nSet query limit(2)\n[Companies]Notes:=\"lost\"\n"
         "Save record([Companies])\n";
  ServerProcess server(database);
  // The second firm is saved after the abandoned transaction and must not be lost with it. The
  // search for ID>0 has to find all 120 firms, where a limit that stayed would give 2.
  ExpectCleanRun(server, R"(
    wait "Companies"
    click obj "Name" 1 x2
    wait "Entry for"
    click obj "bAsk"
    idle 10
    click obj "bOK"
    idle 10
    png left_open.png
    key return            # he reads that it is lost
    wait "Companies: 120 of 120"
    click obj "Name" 2 x2
    wait "Entry for"
    click obj "Name"
    key cmd+a
    type "Kept Firm"
    click obj "bOK"
    menu 181 4
    wait "Search by Formula"
    click obj "vFormula"
    type "ID>0"
    click obj "bOK"
    wait "Companies: 120 of 120"
    key cmd+q
  )");
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("Kept Firm"), dump.npos);
  // The quotes belong to the search, so only a stored value that is exactly this word counts.
  EXPECT_EQ(dump.find("\"lost\""), dump.npos);
}

// A button of a firm's form looks at a person, whom somebody else changes next.
TEST_F(MethodRunsTest, LeaveRecordsToOthersThatTheyHaveOnlyLookedAt) {
  const std::string log = TestHomeFolder() + "/log.txt";
  // Take asks from a process of its own, since a lock shows only to others than its holder. It
  // creates its log itself, so none has to be there before.
  const std::string database = Sample({
      {"Other", "$process:=New process(\"Take\";0)\n"},
      {"Take",
       "Query([People];[People]ID;=;9)\n"
       "$state:=\"free\"\n"
       "If (Record locked([People]))\n"
       "$state:=\"locked\"\n"
       "End if\n"
       "$log:=Create document(\"" +
           log +
           "\")\n"
           "Send text($log;$state)\n"
           "Close document($log)\n"},
  });
  std::ofstream(TestHomeFolder() + "/methods/ask-office.txt") << "Query([People];[People]ID;=;9)\n";
  const ServerProcess server(database);
  // The form is closed before Other runs, so a lock on person 9 could only be one that the
  // button's query left behind.
  ExpectCleanRun(server, R"(
    wait "Companies"
    click obj "Name" 1 x2
    wait "Entry for"
    click obj "bAsk"
    idle 10
    click obj "bOK"
    wait "Companies: 120 of 120"
  )" + Execute("Other") + "key cmd+q\n");
  EXPECT_EQ(ReadTestFile(log), "free");
}

}  // namespace
}  // namespace zv
