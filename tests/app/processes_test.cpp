// Methods that run side by side, in one client and in two.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

#include "data/records/current_record.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "tests/app/client_process.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"
#include "tests/lang/interp/run/test_methods.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// A database whose first method is the script of the test. What it and the others find out they
// note in records, which the test reads in their order.
class ProcessesTest : public ProgramTest {
 protected:
  // Puts each source in its own file in the test's home folder and returns a description that
  // refers to the files by name, so they have to stay there until the server has read them. The
  // result is plain text, to which a test may append more, such as a menu bar.
  static std::string Database(const std::map<std::string, std::string>& methods) {
    std::string text =
        "database \"Processes\"\n"
        "table 1 \"Notes\"\n"
        "  field 1 \"Text\" alpha 80\n"
        "user 1 \"Designer\"\n"
        "user 2 \"Administrator\"\n";
    const std::map<std::string, std::string> all = [&] {
      auto result = methods;
      // Assigning replaces a method of this name that a test passes in, so the notes are stored
      // the same way everywhere.
      result["Note"] = "Create record([Notes])\n[Notes]Text:=$1\nSave record([Notes])\n";
      return result;
    }();
    for (const auto& [name, source] : all) {
      // The stream is a temporary, closed at the end of the statement, so the file is complete
      // before a server is started with the text.
      std::ofstream(TestHomeFolder() + "/" + name + ".txt") << source;
      text += "method \"" + name + "\" from " + name + ".txt\n";
    }
    return text;
  }

  // Reads the notes back through an application of its own on the same server, once the clients
  // under test have ended. Each note ends with a line break, so an empty one still shows as a
  // blank line.
  static std::string Notes(const ServerProcess& server) {
    // Static, because the function below captures nothing and could not reach a local variable. It
    // keeps its text between calls and has to be emptied first.
    static std::string notes;
    notes.clear();
    RunApplication(server, [] {
      SelectAllRecords(1);
      for (int32_t i = 0; i < StateOfTable(1)->selectionCount; ++i) {
        LoadRecord(GetSelectedRecordNumber(i, 1), 1);
        TypedValue text;
        GetRecordFieldValue(GetTable(1), StateOfTable(1)->buffer.get(), 1, text);
        notes += std::string(PView(text.alpha)) + '\n';
      }
    });
    return notes;
  }
};

// Main and Work take turns through variables they set in each other. Work reports ready only after
// declaring vList, so that Main's 5 finds an element 2 to go into. It then waits for the
// semaphore, which Main clears after noting "first"; this fixes the order of "first" and "second".
// Work stays alive until vMayEnd is 1, as Main still reads its variables and properties.
TEST_F(ProcessesTest, HandEachOtherValues) {
  const ServerProcess server(Database({
      {"Startup", "$main:=New process(\"Main\";0;\"Main\")\n"},
      {"Main",
       "vAnswer:=\"\"\n"
       "vIsReady:=0\n"
       "If (Set semaphore(\"turn\"))\n"
       "Note(\"taken\")\n"
       "End if\n"
       "Set database parameter(25;5)\n"
       "Note(Number to text(Database parameter(25)))\n"
       "$worker:=New process(\"Work\";0;\"Worker\";Current process;7;\"seven\")\n"
       "If (New process(\"Work\";0;\"Worker\";*)=$worker)\n"
       "Note(\"one worker\")\n"
       "End if\n"
       "If (New process(\"Rest\";0;*)#New process(\"Rest\";0;*))\n"
       "Note(\"two without a name\")\n"
       "End if\n"
       "While (vIsReady=0)\n"
       "Delay process(Current process;1)\n"
       "End while\n"
       "Set process variables($worker;vGiven;\"hello\";vList{2};5)\n"
       "Note(\"first\")\n"
       "Clear semaphore(\"turn\")\n"
       "While (vAnswer=\"\")\n"
       "Delay process(Current process;1)\n"
       "End while\n"
       "Note(vAnswer)\n"
       "vCopy:=\"\"\n"
       "Get process variables($worker;vKept;vCopy)\n"
       "Note(vCopy)\n"
       "Process properties($worker;vName;vState;vTicks;vVisible;vNumber;vOrigin)\n"
       "Note(vName+Number to text(vOrigin))\n"
       "Set process variables($worker;vMayEnd;1)\n"
       "While (Process state($worker)>=0)\n"
       "Delay process(Current process;1)\n"
       "End while\n"
       "Process properties(99;vName;vState;vTicks)\n"
       "Note(vName+Number to text(vState))\n"
       "Quit program\n"},
      {"Rest", "Delay process(Current process;36000)\n"},
      {"Work",
       "vMayEnd:=0\n"
       "vKept:=$3+Number to text($2)\n"
       "Declare longint array(vList;3)\n"
       "Set process variables($1;vIsReady;1)\n"
       "If (Set semaphore(\"turn\";6000))\n"
       "Note(\"no turn\")\n"
       "End if\n"
       "Note(\"second\")\n"
       "vText:=vGiven+Number to text(vList{2})\n"
       "Copy process variables($1;vAnswer;vText)\n"
       "While (vMayEnd=0)\n"
       "Delay process(Current process;1)\n"
       "End while\n"},
  }));
  ExpectCleanRun(server, "wait \"Tables\"\n");
  // "taken" is missing because setting a free semaphore gives False. Work joins "hello" and 5 from
  // Main to "hello5", and its own parameters "seven" and 7 to "seven7". Process 99 does not exist:
  // its name comes back empty and its state as -100.
  EXPECT_EQ(Notes(server),
            "10\none worker\ntwo without a name\nfirst\nsecond\nhello5\nseven7\nWorker4\n-100\n");
}

// Both know a semaphore of the server. Its holder is killed, and so the other one gets it.
TEST_F(ProcessesTest, WorkForOtherClients) {
  const std::string killer = TestHomeFolder() + "/killer.sh";
  // In the shell, $PPID is the process that started it. KILL cannot be caught, so that process
  // gets no chance to give back its semaphore itself.
  std::ofstream(killer) << "kill -KILL $PPID\n";
  // The first client creates this file after it has taken the semaphore and registered. The second
  // starts only then, so it is certain which of them takes which branch of Main.
  const std::string registered = TestHomeFolder() + "/registered";
  // Both clients run the same Main, and the semaphore decides their parts: the first gets it and
  // serves as "Desk", the second finds it taken and calls. The second waits for three records,
  // "registered1", "Desk" and "hello7", so the call has been carried out before it adds "ready".
  // "Called" delays 120 ticks before the kill, which leaves time for that.
  const ServerProcess server(Database({
      {"Startup", "$main:=New process(\"Main\";0;\"Main\")\n"},
      {"Main",
       "If (Set semaphore(\"desk\"))\n"
       "Declare text array(aNames;0)\n"
       "Declare longint array(aCalls;0)\n"
       "Registered clients(aNames;aCalls)\n"
       "Note(aNames{1})\n"
       "Execute on client(\"Desk\";\"Called\";\"hello\";7)\n"
       "While (Records in table([Notes])<3)\n"
       "Delay process(Current process;60)\n"
       "End while\n"
       "Create record([Notes])\n"
       "[Notes]Text:=\"ready\"\n"
       "Save record([Notes])\n"
       "If (Set semaphore(\"desk\";6000))\n"
       "Note(\"never\")\n"
       "Else\n"
       "Note(\"mine\")\n"
       "End if\n"
       "Quit program\n"
       "Else\n"
       "Register client(\"Desk\";1)\n"
       "Note(\"registered\"+Number to text(OK))\n"
       "Run program(\"touch " +
           registered +
           "\")\n"
           "While (True)\n"
           "Delay process(Current process;60)\n"
           "End while\n"
           "End if\n"},
      {"Called",
       "Note($1+Number to text($2))\n"
       "Delay process(Current process;120)\n"
       "Run program(\"sh " +
           killer + "\")\n"},
  }));
  ClientRun second;
  RunClientWhile(
      server, "wait \"Tables\"\n", [&] { return std::filesystem::exists(registered); },
      [&](pid_t) { second = RunClient(server, "wait \"Tables\"\n"); });
  // Only the second client is expected to end cleanly, as the first is killed by its own method.
  ExpectCleanRun(second);
  EXPECT_EQ(Notes(server), "registered1\nDesk\nhello7\nready\nmine\n");
}

// A call from another client has the preferences, menus and a search open when the method that
// serves such calls ends. Both clients can use what it had.
TEST_F(ProcessesTest, LeaveNothingOpenWhenTheyAreStopped) {
  // Calls method $1 through the client's own registration, repeating until OK is 1, and waits
  // until that method has set <>isCalled. After $2 more delays it unregisters while the called
  // method is still busy. The flag is reset at the end because the next call waits for it again.
  const std::string serve =
      "Register client(\"Desk\";1)\n"
      "Repeat\n"
      "Delay process(Current process;5)\n"
      "Execute on client(\"Desk\";$1)\n"
      "Until (OK=1)\n"
      "While (<>isCalled=0)\n"
      "Delay process(Current process;5)\n"
      "End while\n"
      "For ($i;1;$2)\n"  // in turn with the script, however slow the machine is
      "Delay process(Current process;1)\n"
      "End for\n"
      "Unregister client\n"
      "<>isCalled:=0\n";
  // The 60 notes make the search long enough: Slow delays 10 ticks for a record, about 600 in all,
  // while Serve unregisters after 180 delays. The search is therefore still running when it is
  // stopped.
  const ServerProcess server(
      Database({
          {"Startup", "$main:=New process(\"Main\";0;\"Main\")\n"},
          {"Main",
           "<>isCalled:=0\nFor ($i;1;60)\nNote(\"\")\nEnd for\n"
           "Serve(\"Settings\";60)\nServe(\"Search\";180)\n"},
          {"Serve", serve},
          {"Settings", "<>isCalled:=1\nSet menu bar(1)\nOpen preferences(\"\")\n"},
          {"Search",
           "<>isCalled:=1\nSet menu bar(1)\nSelect all records([Notes])\n"
           "Query by formula([Notes];Slow)\n"},
          {"Slow", "Delay process(Current process;10)\n$0:=True\n"},
      }) +
      "menubar 1\n"
      "  menu \"Work\"\n"
      "    item \"Tables\" action 25\n");
  // Nothing in the script closes the first preferences window; it has to go when the serving
  // method ends. At the pause the second client opens and cancels the preferences, then this one
  // does so too, which shows that neither is kept out.
  const ClientRun run = RunClientWithPause(server, R"(
    wait "Preferences"
    gone "Preferences"
    move obj "bStop"
    png search.png
    gone "Desk"
    tree left.txt
    pause
    key "cmd+,"
    wait "Preferences"
    click obj "bCancel"
    menu 1702 3
    wait "Custom Menus"
    menu "Work" "Tables"
    wait "Notes"
    key cmd+q
  )",
                                           [&](pid_t) {
                                             ExpectCleanRun(server, R"(
    wait "Preferences"
    click obj "bCancel"
    key cmd+q
  )");
                                           });
  ExpectCleanRun(run);
  EXPECT_EQ(ReadScriptFile("left.txt").find("window 5 \"\""), std::string::npos);
}

// The server knows a selection and a transaction for each connection.
TEST_F(ProcessesTest, OnlyInTheProgramLeaveItsSelectionsAndTransactionsAlone) {
  // The processes alternate by raising <>turn from 1 to 4, and Wait returns once the number is
  // reached. Startup deletes its selection and stores a note while Work has another selection and
  // an open transaction, which is cancelled only afterwards.
  const ServerProcess server(Database({
      {"Startup",
       "Note(\"one\")\nNote(\"two\")\nNote(\"three\")\n"
       "Query([Notes];[Notes]Text;=;\"one\")\n"
       "<>turn:=1\n"
       "$work:=New process(\"Work\";0;\"$Work\")\n"
       "Wait(2)\n"
       "Delete selection([Notes])\n"
       "Note(\"stored\")\n"
       "<>turn:=3\n"
       "Wait(4)\n"},
      {"Work",
       "Query([Notes];[Notes]Text;=;\"three\")\n"
       "Start transaction\n"
       "Note(\"taken back\")\n"
       "<>turn:=2\n"
       "Wait(3)\n"
       "Cancel transaction\n"
       "<>turn:=4\n"},
      {"Wait", "While (<>turn<$1)\nDelay process(Current process;1)\nEnd while\n"},
  }));
  ExpectCleanRun(server, "wait \"Tables\"\nkey cmd+q\n");
  // Startup's selection held "one", so that record is gone and Work's "three" remains. "stored"
  // outlives the cancelled transaction, and "taken back" does not. With a shared selection or
  // transaction the list would differ.
  EXPECT_EQ(Notes(server), "two\nthree\nstored\n");
}

// Clearing a list that does not exist raises error 68, which Caught notes before Startup goes on.
// Seen acts only on key code 120, the letter x, and then removes itself, so the second x leaves no
// note.
TEST_F(ProcessesTest, MeetErrorsAndEvents) {
  const ServerProcess server(Database({
      {"Startup",
       "Set event method(\"Seen\";\"Watcher\")\n"
       "Set error method(\"Caught\")\n"
       "Clear list(12345)\n"
       "Note(Current method+\" \"+Error method+\" \"+Event method)\n"
       "Execute line(\"vSum:=1+2\")\n"
       "Note(Number to text(vSum))\n"
       "Set error method(\"\")\n"
       "Note(Error method+\".\")\n"},
      {"Caught", "Note(\"error \"+Number to text(ERROR))\n"},
      {"Seen",
       "If (Keycode=120)\n"
       "Note(\"key\")\n"
       "Set event method(\"\")\n"
       "Note(Event method+\".\")\n"
       "End if\n"},
  }));
  // The idle time after the first x lets Seen finish removing itself before the second x arrives.
  ExpectCleanRun(server, "wait \"Tables\"\nkey x\nidle 60\nkey x\nidle 60\nkey cmd+q\n");
  EXPECT_EQ(Notes(server), "error 68\nStartup Caught Seen\n3\n.\nkey\n.\n");
}

// Seen removes itself at the first key but goes on running for 30 ticks. The shortcut typed
// meanwhile has to reach the program and open the preferences, without a second "seen".
TEST_F(ProcessesTest, PassOnWhatTheirEventMethodNoLongerSees) {
  const ServerProcess server(Database({
      {"Startup", "Set event method(\"Seen\")\n"},
      {"Seen",
       "Note(\"seen\")\n"
       "Set event method(\"\")\n"
       "Delay process(Current process;30)\n"},
  }));
  ExpectCleanRun(server,
                 "wait \"Tables\"\nkey x\nkey \"cmd+,\"\nwait \"Preferences\"\n"
                 "click obj \"bCancel\"\nkey cmd+q\n");
  EXPECT_EQ(Notes(server), "seen\n");
}

// Main keeps record 0, its own first note, loaded until Other sets vEnds, so the record stays held
// while Other asks about it. Other sets vEnds even if it finds no lock; a failure then shows as a
// missing note and not as an endless wait.
TEST_F(ProcessesTest, TellWhoHoldsARecord) {
  const ServerProcess server(Database({
      {"Startup", "$main:=New process(\"Main\";0;\"Main\")\n"},
      {"Main",
       "Note(\"first\")\n"
       "Go to record([Notes];0)\n"
       "vEnds:=0\n"
       "$other:=New process(\"Other\";0;\"Other\";Current process)\n"
       "While (vEnds=0)\n"
       "Delay process(Current process;5)\n"
       "End while\n"
       "Unload record([Notes])\n"
       "Quit program\n"},
      {"Other",
       "Go to record([Notes];0)\n"
       "Locked by([Notes];vProcess;vUser;vComputer;vName)\n"
       "If (Record locked([Notes]) & (vProcess>0))\n"
       "Note(vUser+\" in \"+vName)\n"
       "End if\n"
       "Set process variables($1;vEnds;1)\n"},
  }));
  ExpectCleanRun(server, "wait \"Tables\"\n");
  EXPECT_EQ(Notes(server), "first\nDesigner in Main\n");
}

// The using declarations make these members public here, so that a test whose fixture lacks them
// can call them by the name of the struct.
struct Methods : WithMethods<ProgramTest> {
  using WithMethods<ProgramTest>::ErrorOf;
  using WithMethods<ProgramTest>::Number;
};

TEST_F(ProcessesTest, KeepListsAsChoiceLists) {
  const ServerProcess server;
  RunApplication(server, [] {
    // The item's ID 7 has to survive saving and loading under the name "Fruits".
    EXPECT_EQ(
        Methods::ErrorOf(
            "vList:=New list\nAppend to list(vList;\"apples\";7)\nSave list(vList;\"Fruits\")\n"
            "vLoaded:=Load list(\"Fruits\")\nGet list item(vLoaded;1;vID)"),
        0);
    EXPECT_EQ(Methods::Number("vID"), 7);
    // Storing the array under the same name replaces the list, so the count is 2 and not 3.
    // Loading an unknown name gives 0 and raises no error.
    EXPECT_EQ(
        Methods::ErrorOf("Declare text array(aTexts;2)\nArray to list(aTexts;\"Fruits\")\nvOK:=OK\n"
                         "vLoaded:=Load list(\"Fruits\")\nvCount:=Count list items(vLoaded)\n"
                         "vNone:=Load list(\"Nuts\")"),
        0);
    EXPECT_EQ(Methods::Number("vOK"), 1);
    EXPECT_EQ(Methods::Number("vCount"), 2);
    EXPECT_EQ(Methods::Number("vNone"), 0);
  });
}

// The array has two elements more than there are notes, which tells the runs apart. The first run
// stores 2 elements and notes "1 2". The second finds that one note and tries to store 3, but is
// refused: OK is 0 and the list still has 2.
TEST_F(ProcessesTest, StoreNoListThatOthersMayBeChanging) {
  const ServerProcess server(Database({
      {"Startup",
       "Set error method(\"Caught\")\n"
       "Select all records([Notes])\n"
       "Declare text array(aTexts;Records in selection([Notes])+2)\n"
       "Array to list(aTexts;\"Fruits\")\n"
       "$stored:=Number to text(OK)\n"
       "Note($stored+\" \"+Number to text(Count list items(Load list(\"Fruits\"))))\n"},
      {"Caught", "Note(\"error \"+Number to text(ERROR))\n"},
  }));
  const char* const quit = "wait \"Tables\"\nkey cmd+q\n";
  ExpectCleanRun(server, quit);
  server.Refuse("42 -10605");  // to say who changes it
  ExpectCleanRun(server, quit);
  // The refusal is lifted before the notes are read through the same server.
  server.Refuse("");
  EXPECT_EQ(Notes(server), "1 2\nerror -10605\n0 2\n");
}

// The sample's method for it: ten people more, with other IDs.
TEST_F(ProcessesTest, CopyRecordsThroughADocument) {
  SampleServer server;
  ExpectCleanRun(server, R"(
    wait "Companies"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Relay"
    click obj "bex"
    idle 120
    png relay.png
    click obj "bOK"
    idle 60
    key cmd+q
  )");
  server.Stop();
  // Each name of the first ten, and its firm, stands there once more.
  std::stringstream dump(server.Dump());
  // Counts rows by their text from the first comma on, which leaves out the ID in front. A person
  // and the copy differ only there, so they fall on the same key and give 2.
  std::map<std::string, int> people;
  std::string line;
  // The empty loop moves the dump to the heading of the people; the next one stops at the
  // following table.
  while (std::getline(dump, line) && line != "table 2 \"People\"") {
  }
  while (std::getline(dump, line) && !line.starts_with("table"))
    if (const size_t comma = line.find(','); comma != line.npos) ++people[line.substr(comma)];
  EXPECT_EQ(std::ranges::count_if(people, [](const auto& person) { return person.second == 2; }),
            10);
}

// In the sample with a password: the new user can log in, and choose another password before.
TEST_F(ProcessesTest, LetInWhoHasBeenAdded) {
  std::string database = PrepareSample();
  const std::string designer = "user 1 \"Designer\"";
  // The search has to find the user's line, since replacing at npos would throw. With a password
  // set there, the client begins with the login window.
  database.replace(database.find(designer), designer.size(), designer + " password \"secret\"");
  const ServerProcess server(database);
  // The Designer runs the method Staff, which adds the user. The "pear" typed here is the password
  // that the next run gives as the old one.
  ExpectCleanRun(server, R"(
    wait "Log In"
    click obj "listpass" "Designer"
    click obj "password"
    type "secret"
    png login.png
    click obj "bOK"
    wait "Companies"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" 1
    type "Staff"
    click obj "bex"
    idle 30
    png name.png
    click obj "bOK"
    idle 30
    type "pear"
    click obj "bOK"
    idle 30
    png staff.png
    click obj "bOK"
    key cmd+q
  )");
  // The same server still knows the new user, third in the list. "pear" is changed to "plum",
  // typed twice, and the login then uses "plum"; reaching "Companies" shows that it was accepted.
  ExpectCleanRun(server, R"(
    wait "Log In"
    click obj "listpass" 3
    click obj "bChange"
    wait "Change Password"
    click obj "password0"
    type "pear"
    click obj "password1"
    type "plum"
    click obj "password2"
    type "plum"
    png change.png
    click obj "bOK"
    idle 30
    click obj "password"
    type "plum"
    click obj "bOK"
    wait "Companies"
    key cmd+q
  )");
}

}  // namespace
}  // namespace zv
