// Who quits or logs out while a method waits for him ends it there: it never goes on as if he had
// answered. What is asked on the way out shows, and nothing that was stored goes.
#include <gtest/gtest.h>

#include <csignal>
#include <deque>
#include <fstream>
#include <vector>

#include "tests/app/client_process.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Each test builds a database from this text, with its own methods and entry form, and lets a
// client quit or log out at an awkward moment. Methods store a record with a marker such as "went
// on" behind the point in question, and the dump of the stopped server tells whether they got
// there. Some tests want the marker to be missing and others want it stored, so the same helpers
// serve both. "Others" has no form on purpose, and the subtable has two forms of its own.
constexpr char kDatabase[] = R"(
database "Leaving"
start user
table 1 "Things"
  field 1 "ID" longint unique
  field 2 "Name" alpha 30
  field 3 "Amount" longint
  field 4 "Notes" subtable { field 1 "Text" alpha 20 }
table 2 "Others"
  field 1 "ID" longint unique
form 1 "List" output from list.form
form 1 "Entry" input from entry.form
form 1.4 "List" output from notes.form
form 1.4 "Note" input from note.form
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from things.csv
)";

// Tests append buttons, a subform or methods to this text, so it has to end with a line break.
constexpr char kEntry[] = R"(form "Entry"
field Name at 10,10 200x22
field Amount at 220,10 100x22
default bOK "OK" at 90,230 70x20 action=accept
button bCancel "Cancel" at 220,230 70x20 action=cancel key=esc
)";

class LeavingTest : public testing::Test {
 protected:
  struct Method {
    // Just a pointer, so the text behind it has to live as long as the method is in use.
    const char* name;
    std::string text;
  };

  static std::string Database(const std::vector<Method>& methods,
                              const std::string& entry = kEntry) {
    std::string database = kDatabase;
    for (const Method& method : methods) {
      const std::string file = std::string(method.name) + ".txt";
      std::ofstream(TestHomeFolder() + "/" + file) << method.text;
      // The line goes in front of the first user. That place moves on with each insertion, so
      // methods keep the order in which they are given.
      database.insert(database.find("user 1"),
                      "method \"" + std::string(method.name) + "\" from " + file + "\n");
    }
    std::ofstream(TestHomeFolder() + "/entry.form") << entry;
    std::ofstream(TestHomeFolder() + "/list.form")
        << "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
           "field Name at 6,2 200x16\n";
    std::ofstream(TestHomeFolder() + "/notes.form")
        << "form \"List\"\nmarkers header 0 detail 20 break 20 footer 20\n"
           "field Text at 6,2 100x16\n";
    std::ofstream(TestHomeFolder() + "/note.form")
        << "form \"Note\"\nfield Text at 10,10 100x22\n"
           "button bCancel \"Cancel\" at 10,40 70x20 action=cancel key=esc\n";
    std::ofstream(TestHomeFolder() + "/things.csv") << "ID,Name,Amount\n1,One,1\n2,Two,2\n";
    return database;
  }

  static bool Has(ServerProcess& server, std::string_view text) {
    // The server is stopped before its dump is read. Some tests ask twice, so stopping has to bear
    // repetition.
    server.Stop();
    return server.Dump().find(text) != std::string::npos;
  }
};

struct WaitForUser {
  const char* line;
  // The inner quotes are part of the script: some waits are known by an object and others by the
  // title of a window.
  const char* window;  // for the script: what shows then
};
constexpr WaitForUser kWaits[] = {
    {"Alert(\"Two things are deleted now.\")", "obj \"bOK\""},
    {"Confirm(\"Keep them?\";\"Keep\";\"Delete\")", "obj \"bOK\""},
    {"$name:=Request(\"Which name?\")", "obj \"bOK\""},
    {"Form dialog([Things];\"Entry\")", "obj \"Amount\""},
    {"Modify record([Things])", "obj \"Amount\""},
    {"Add record([Things])", "obj \"Amount\""},
    {"Add record([Others])", "obj \"bOK\""},  // which has no form: that is told
    {"Modify selection([Things];1;False;*)", "obj \"Name\""},
    {"Query editor([Things])", "\"Search\""},
    {"$name:=Select document(\"\")", "\"Open\""},
    {"Print settings", "\"Page Setup\""},
};

std::string WaitAndGoOn(const char* wait) {
  // The selection gives commands such as "Modify record" something to show. If the waiting command
  // came back to its method in whatever way, the lines behind it would store "went on".
  return "Open window(300;150;760;560;8)\nSelect all records([Things])\n" + std::string(wait) +
         "\nCreate record([Things])\n[Things]Name:=\"went on\"\nSave record([Things])\n";
}

TEST_F(LeavingTest, QuittingEndsTheMethodThatWaits) {
  for (const WaitForUser& wait : kWaits) {
    SCOPED_TRACE(wait.line);
    // Main gets a process of its own, so the startup method is over while Main waits.
    ServerProcess server(Database(
        {{"Startup", "$p:=New process(\"Main\";0;\"Main\")\n"}, {"Main", WaitAndGoOn(wait.line)}}));
    ExpectCleanRun(server, "wait " + std::string(wait.window) + "\npng waits.png\nquit\n");
    EXPECT_FALSE(Has(server, "went on"));
  }
}

// All of them at once, each in a process of its own.
TEST_F(LeavingTest, LoggingOutEndsTheMethodsThatWait) {
  // The startup method has to be the first element, because the loop adds a line to it for each
  // process.
  std::vector<Method> methods{{"Startup", ""}};
  for (const WaitForUser& wait : kWaits) {
    // One method is there already, so the names run from "MainB" to "MainL" for the eleven waits.
    const char number = static_cast<char>('A' + methods.size());
    const std::string name = std::string("Main") + number;
    methods[0].text += "$p:=New process(\"" + name + "\";0;\"" + name + "\")\n";
    // A Method keeps only the pointer to its name. A deque leaves its elements where they are when
    // it grows at the end, whereas a vector could move short strings and leave the earlier
    // pointers dangling.
    static std::deque<std::string> names;
    methods.push_back({names.emplace_back(name).c_str(), WaitAndGoOn(wait.line)});
  }
  ServerProcess server(Database(methods));
  ExpectCleanRun(
      RunClientWithPause(server, "wait \"Open\"\npng waits.png\npause\n", [](pid_t client) {
        // The second signal follows at once, so it comes while the client may still be busy with
        // the first.
        for (const int signal : {SIGTERM, SIGHUP}) kill(client, signal);
      }));
  EXPECT_FALSE(Has(server, "went on"));
}

// The message in front ends with the wish to quit, the other one while the exit method works.
TEST_F(LeavingTest, QuittingEndsTheMethodsThatWaitBehind) {
  // The delay in the exit method keeps the client alive for a while. A method that had been let go
  // by mistake would have time to store its record.
  ServerProcess server(Database({{"Startup",
                                  "$p:=New process(\"Main\";0;\"One\")\n"
                                  "$p:=New process(\"Main\";0;\"Two\")\n"},
                                 {"Main", WaitAndGoOn("Alert(\"Two things are deleted now.\")")},
                                 {"Exit", "Delay process(Current process;120)\n"}}));
  // The pause gives both processes time to show their message, one behind the other.
  ExpectCleanRun(server, "wait obj \"bOK\"\nidle 60\npng waits.png\nquit\n");
  EXPECT_FALSE(Has(server, "went on"));
}

// Half of its work would be stored. Nobody answers it any more, though, and what comes behind
// "Quit program" was never begun.
TEST_F(LeavingTest, QuittingLetsAMethodFinishItsWork) {
  // The loop ends when the method is told to stop, so the record "finished" is stored after
  // quitting has begun. The wait that follows then has to end the method before it reaches "went
  // on".
  const auto workAnd = [](const char* wait) {
    return "While (Not(Must stop))\nQuery([Things];[Things]ID;=;1)\nEnd while\n"
           "Create record([Things])\n[Things]ID:=3\n[Things]Name:=\"finished\"\n"
           "Save record([Things])\n" +
           WaitAndGoOn(wait);
  };
  // The queries behind "Quit program" give the method many occasions to be ended before its own
  // marker.
  const std::string start = "$p:=New process(\"Main\";0;\"Main\")\n",
                    quit = WaitAndGoOn(
                        "Quit program\nFor ($i;1;20)\n"
                        "Query([Things];[Things]ID;=;1)\nEnd for");
  // Once the startup method quits while Main works, and once it is the other way round.
  const std::vector<Method> ways[] = {
      {{"Startup", start + quit}, {"Main", workAnd("Add record([Things])")}},
      {{"Startup", start + workAnd("Confirm(\"Keep them?\";\"Keep\";\"Delete\")")},
       {"Main", quit}}};
  for (const std::vector<Method>& methods : ways) {
    SCOPED_TRACE(methods[0].text);
    ServerProcess server(Database(methods));
    // The script has no step for quitting, as one of the methods does that.
    ExpectCleanRun(server, "restless\n");
    server.Stop();
    EXPECT_NE(server.Dump().find("finished"), std::string::npos);
    EXPECT_EQ(server.Dump().find("went on"), std::string::npos);
  }
}

// So does what the user has started himself, also when it prints.
TEST_F(LeavingTest, QuittingLetsAButtonFinishItsWork) {
  // The picture is also a signal. The button's method repeats its query until this file exists,
  // and the script takes the picture after "quit". So the method is certainly still at work when
  // the wish to quit arrives.
  const std::string pressed = ScriptFile("pressed.png");
  const auto store = [](const char* number) {
    return "Create record([Others])\n[Others]ID:=" + std::string(number) +
           "\nSave record([Others])\n";
  };
  // 777 is stored before printing and 888 after it. Together they show that printing doesn't cut
  // the method short on the way out.
  const std::string entry = std::string(kEntry) + "button bWork \"Work\" at 10,100 70x20\n" +
                            "method bWork <<\nWhile (Test path(\"" + pressed + "\")#1)\n" +
                            "Query([Things];[Things]ID;=;1)\nEnd while\n" + store("777") +
                            "Print selection([Things];*)\n" + store("888") + ">>\n";
  ServerProcess server(Database({}, entry));
  ExpectCleanRun(server, R"steps(
    wait "Things"
    click "Things" 60 10 x2
    wait obj "Amount"
    restless
    click obj "bWork"
    wait obj "bStop"
    quit
    idle 60
    png pressed.png
  )steps");
  EXPECT_TRUE(Has(server, "777"));
  EXPECT_TRUE(Has(server, "888"));
}

// The method "Print". `answers` are steps for what it asks then.
void QuitWhileItPrints(const ServerProcess& server, const std::string& answers = {}) {
  // The answers come after "quit", so they are given while the client is already leaving.
  ExpectCleanRun(server, R"steps(
    wait "Things"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "Print"
    restless
    click obj "bex"
    idle 90
    quit
  )steps" + answers);
}

// It has ten seconds, however often its window looks for a click on "Stop".
TEST_F(LeavingTest, QuittingEndsAMethodThatGoesOnPrinting) {
  // Left alone, the loop would end by itself after 1200 ticks and 999 would be stored. Its absence
  // shows that the method was ended before that.
  ServerProcess server(Database({{"Print",
                                  "$start:=Tick count\nWhile (Tick count-$start<1200)\n"
                                  "Print selection([Things];*)\nEnd while\n"
                                  "Create record([Others])\n[Others]ID:=999\n"
                                  "Save record([Others])\n"}}));
  QuitWhileItPrints(server);
  EXPECT_FALSE(Has(server, "999"));
}

// He has answered, so he sees that done, however long that took him.
TEST_F(LeavingTest, AMethodThatPrintsGoesOnWhenItsQuestionsAreAnsweredLate) {
  // Printing is split into three stretches of 150 ticks with a question between them. Added up
  // without the time for the questions, they are far shorter than the loop in the test above.
  const std::string print =
      "$start:=Tick count\nWhile (Tick count-$start<150)\n"
      "Print selection([Things];*)\nEnd while\n";
  ServerProcess server(Database({{"Print", print + "Confirm(\"Once more?\")\n" + print +
                                               "$file:=Select document(\"\")\n" + print +
                                               "Create record([Others])\n[Others]ID:=777\n"
                                               "Save record([Others])\n"}}));
  // Both questions stay open for a long while before they are answered, and that time must not
  // count against the method. Escape gives up the choice of a file, but the method still goes on
  // to 777.
  QuitWhileItPrints(server, R"steps(
    wait obj "bOK"
    idle 620
    click obj "bOK"
    wait "Open"
    idle 620
    key escape
  )steps");
  EXPECT_TRUE(Has(server, "777"));
}

// Not even while the exit method works.
TEST_F(LeavingTest, QuitProgramEndsItsMethod) {
  // The text begins with a quote because it closes the literal that the caller has opened, as in
  // $name:="went on.
  const std::string saving =
                        "\"\nCreate record([Things])\n[Things]Name:=$name\nSave record([Things])\n",
                    quit = "Quit program\nFor ($i;1;20)\nQuery([Things];[Things]ID;=;1)\n"
                           "End for\n$name:=\"went on" +
                           saving;
  const std::vector<Method> ways[] = {
      {{"Startup", quit}},
      {{"Startup", "$p:=New process(\"Main\";0;\"Main\")\n"}, {"Main", quit}}};
  // Taken by value, since the exit method is added to the list.
  for (std::vector<Method> methods : ways) {
    SCOPED_TRACE(methods[0].text);
    // The delay gives the method that has quit a chance to go on, if anything let it. "last words"
    // proves that the exit method itself ran to its end.
    methods.push_back({"Exit", "Delay process(Current process;60)\n$name:=\"last words" + saving});
    ServerProcess server(Database(methods));
    ExpectCleanRun(server, "restless\n");
    server.Stop();
    EXPECT_NE(server.Dump().find("last words"), std::string::npos);
    EXPECT_EQ(server.Dump().find("went on"), std::string::npos);
  }
}

// The next dialog would hold up those who are to end it.
TEST_F(LeavingTest, QuittingEndsTheMethodsThatWaitForThePrinter) {
  // Nine processes want the same dialog. When quitting ends the one that has it, the next must not
  // open it in turn, as the script has no step to close another.
  ServerProcess server(Database({{"Startup",
                                  "For ($i;1;9)\n$p:=New process(\"Main\";0;\"Main\"+Number to "
                                  "text($i))\nEnd for\n"},
                                 {"Main", WaitAndGoOn("Print settings")}}));
  ExpectCleanRun(server, "wait \"Page Setup\"\nidle 60\nquit\n");
  EXPECT_FALSE(Has(server, "went on"));
}

TEST_F(LeavingTest, TheExitMethodMayAskHowToPrint) {
  // Here the marker is wanted: a question of the exit method gets its answer, and the lines behind
  // it run.
  ServerProcess server(Database({{"Startup", ""}, {"Exit", WaitAndGoOn("Print settings")}}));
  ExpectCleanRun(server, "idle 10\nquit\nwait \"Page Setup\"\nkey escape\n");
  EXPECT_TRUE(Has(server, "went on"));
}

// Like WaitAndGoOn, but with record 1 alone in its entry form, so that tests can type into a known
// record.
constexpr char kOpenFirst[] =
    "Open window(300;150;760;560;8)\nQuery([Things];[Things]ID;=;1)\nModify record([Things])\n"
    "Create record([Things])\n[Things]Name:=\"went on\"\nSave record([Things])\n";

// He has said "Save", so the record is stored once its form has its answer.
TEST_F(LeavingTest, AFormMayAskWhileItsRecordIsSavedOnTheWayOut) {
  // Form event 3 comes before the record is stored. Overriding it when the user says no refuses
  // the saving, and with it the quitting.
  const std::string entry = std::string(kEntry) +
                            "method <<\n"
                            "If (Form event=3)\n"
                            "Confirm(\"Save it like this?\")\n"
                            "If (OK=0)\n"
                            "Override form event\n"
                            "End if\n"
                            "End if\n"
                            ">>\n";
  ServerProcess server(Database(
      {{"Startup", "$p:=New process(\"Main\";0;\"Main\")\n"}, {"Main", kOpenFirst}}, entry));
  // In the first round the form's question is answered with "bCancel", so the form stays open and
  // nothing is left. The second round types a new text and confirms, which stores the record and
  // lets the client go.
  ExpectCleanRun(server, R"steps(
    wait obj "Amount"
    click obj "Name"
    key cmd+a
    type "Typed"
    quit
    wait obj "bSave"
    click obj "bSave"
    wait obj "mess0"
    png asks.png
    click obj "bCancel"
    wait obj "Amount"
    png stays.png
    click obj "Name"
    key cmd+a
    type "Typed again"
    quit
    wait obj "bSave"
    click obj "bSave"
    wait obj "mess0"
    click obj "bOK"
  )steps");
  server.Stop();
  const std::string dump = server.Dump();
  // The closing quote is right behind "again", so the text has replaced the earlier one
  // completely.
  EXPECT_NE(dump.find("\"Typed again\""), std::string::npos);
  EXPECT_EQ(dump.find("went on"), std::string::npos);
}

// It can't ask about its record itself.
TEST_F(LeavingTest, NothingTypedGoesWithoutAQuestionWhileItsMethodWorks) {
  // The loop has no end of its own, so the form can't get round to its usual question while the
  // button's method runs.
  const std::string entry = std::string(kEntry) +
                            "button bWork \"Work\" at 10,100 70x20\n"
                            "method bWork <<\n"
                            "Set window title(\"At work\")\n"
                            "While (True)\n"
                            "Delay process(Current process;60)\n"
                            "End while\n"
                            ">>\n";
  const ServerProcess server(Database(
      {{"Startup", "$p:=New process(\"Main\";0;\"Main\")\n"}, {"Main", kOpenFirst}}, entry));
  // The user quits from the window behind. Escape takes that back and the method works on, so
  // quitting again has to ask again. There is no check on the dump: the steps that wait for
  // "mess0" would fail if the question didn't come.
  ExpectCleanRun(server, R"steps(
    restless
    wait obj "Amount"
    click obj "Name"
    key cmd+a
    type "Typed"
    click obj "bWork"
    wait "At work"
    click "Things" 60 280
    key cmd+q
    wait obj "mess0"
    png asks.png
    key escape
    gone obj "mess0"
    png goes_on.png
    click "Things" 60 280
    key cmd+q
    wait obj "mess0"
    click obj "bOK"
  )steps");
}

std::string EntryWithNotes() {
  return std::string(kEntry) +
         "subform Notes at 10,60 200x100 subtable=Notes list=\"List\" detail=\"Note\"\n";
}

// Only the method can validate its transaction.
TEST_F(LeavingTest, WhatIsSavedOnTheWayOutOfATransactionIsStored) {
  // Saving on the way out has to bring the method out of its loop but not end it, or "Validate
  // transaction" wouldn't be reached and the record would be lost. The dialog for the printer in
  // between still shows and gets its answer.
  ServerProcess server(Database({{"Startup", "$p:=New process(\"Main\";0;\"Main\")\n"},
                                 {"Main",
                                  "Open window(300;150;760;560;8)\nStart transaction\nRepeat\n"
                                  "Add record([Things])\nUntil (OK=0)\nPrint settings\n"
                                  "Validate transaction\n"}}));
  ExpectCleanRun(server, R"steps(
    wait obj "Amount"
    click obj "Name"
    type "Typed"
    quit
    wait obj "bSave"
    click obj "bSave"
    wait "Page Setup"
    key escape
  )steps");
  EXPECT_TRUE(Has(server, "\"Typed\""));
}

// It was about to refuse the amount.
TEST_F(LeavingTest, WhoLeavesBehindTheMessageOfAFieldStoresNothingUnasked) {
  // Form event 20 refuses the new amount, but its message is still open when the user quits. The
  // 77 has therefore been neither accepted nor refused.
  ServerProcess server(
      Database({}, std::string(kEntry) + "method Amount <<\nIf (Form event=20)\nAlert(\"No\")\n"
                                         "Override form event([Things]Amount)\nEnd if\n>>\n"));
  ExpectCleanRun(server, R"steps(
    wait "Things"
    click "Things" 60 10 x2
    wait obj "Amount"
    click obj "Amount"
    key cmd+a
    type "77"
    click obj "bOK"
    idle 20
    quit
    wait obj "bDontSave"
    click obj "bDontSave"
  )steps");
  // The amount is still 1, as the user has chosen not to save.
  EXPECT_TRUE(Has(server, "\"One\", 1,"));
}

// Here the method shows what it has changed, and the user leaves.
TEST_F(LeavingTest, WhatMethodsChangeInManyRecordsAtOnceIsStored) {
  // The first change writes 77 to the second record through an array. The second one deletes
  // record 1, and its text begins with the end of the last form line, so it is found only if
  // record 2 comes first in the dump.
  const std::pair<const char*, const char*> changes[] = {
      {"Fields to arrays([Things]Amount;aAmount)\naAmount{2}:=77\n"
       "Arrays to fields(aAmount;[Things]Amount)\n",
       "\"Two\", 77"},
      {"Query([Things];[Things]ID;=;1)\nDelete selection([Things])\nSelect all records([Things])\n",
       "input\n1 (2, \"Two\""}};
  for (const auto& [change, stored] : changes) {
    SCOPED_TRACE(change);
    ServerProcess server(Database({{"Startup", "$p:=New process(\"Main\";0;\"Main\")\n"},
                                   {"Main",
                                    "Open window(300;150;760;560;8)\nStart transaction\n"
                                    "Select all records([Things])\n" +
                                        std::string(change) +
                                        "Modify selection([Things];1;False;*)\n"
                                        "Validate transaction\n"}}));
    ExpectCleanRun(server, "wait obj \"Name\"\npng changed.png\nquit\n");
    EXPECT_TRUE(Has(server, stored)) << server.Dump();
  }
}

// A note is begun and given up, and nothing else is done. What ended that is no reason to delete
// the record around it.
TEST_F(LeavingTest, LoggingOutDeletesNothing) {
  ServerProcess server(
      Database({{"Startup", "$p:=New process(\"Main\";0;\"Main\")\n"}, {"Main", kOpenFirst}},
               EntryWithNotes()));
  // The signal comes when the note has been given up with Escape and the record is in front again,
  // itself untouched.
  ExpectCleanRun(RunClientWithPause(server, R"steps(
    wait obj "Amount"
    click obj "Notes" x2
    wait obj "Text"
    png note.png
    key escape
    wait obj "Amount"
    png record.png
    pause
  )steps",
                                    [](pid_t client) { kill(client, SIGTERM); }));
  EXPECT_TRUE(Has(server, "\"One\""));
}

// The desktop ends while he holds a button.
TEST_F(LeavingTest, LoggingOutPressesNoButton) {
  const std::string entry =
      std::string(kEntry) + "highlight bMore at 10,100 70x20 action=accept\n";
  // The first point is on "bOK", which covers 90 to 160 across and 230 to 250 down. The second one
  // is on "bMore", at 10 to 80 and 100 to 120. Both buttons accept the form.
  for (const char* button : {"120 240", "40 110"}) {
    SCOPED_TRACE(button);
    ServerProcess server(Database(
        {{"Startup", "$p:=New process(\"Main\";0;\"Main\")\n"}, {"Main", kOpenFirst}}, entry));
    // The button is pressed but not released when the signal comes. If leaving counted as letting
    // go over it, the typed text would be stored.
    ExpectCleanRun(RunClientWithPause(server,
                                      R"steps(
      wait obj "Amount"
      click obj "Name"
      key cmd+a
      type "Typed"
      press "" )steps" + std::string(button) +
                                          "\npng held.png\npause\n",
                                      [](pid_t client) { kill(client, SIGTERM); }));
    EXPECT_FALSE(Has(server, "Typed"));
  }
}

TEST_F(LeavingTest, NobodyIsAskedAboutARecordThatIsAsItWas) {
  // Opening a note and giving it up changes nothing in the record. The script ends with the keys
  // for quitting, so a question would find no answer.
  ExpectCleanRun(ServerProcess(Database({}, EntryWithNotes())), R"steps(
    wait "Things"
    click "Things" 60 10 x2
    wait obj "Amount"
    click obj "Notes" x2
    wait obj "Text"
    png note.png
    key escape
    wait obj "Amount"
    key cmd+q
  )steps");
}

// Meanwhile the list that showed in its window closes.
TEST_F(LeavingTest, TheExitMethodGoesOnBehindAForm) {
  // Main quits by itself after its delay, when the list is already showing. The script has no
  // answer for the form of the exit method either, yet the lines behind "Add record" have to run.
  ServerProcess server(Database({{"Startup", "$p:=New process(\"Main\";0;\"Main\")\n"},
                                 {"Main", "Delay process(Current process;90)\nQuit program\n"},
                                 {"Exit",
                                  "Add record([Things])\nCreate record([Things])\n"
                                  "[Things]Name:=\"went on\"\nSave record([Things])\n"}}));
  ExpectCleanRun(server, "wait \"Things\"\n");
  EXPECT_TRUE(Has(server, "went on"));
}

TEST_F(LeavingTest, TheExitMethodGetsItsAnswers) {
  // OK is written into the record, so "answer 1" shows that the click on "bOK" has reached the
  // method, not merely that its question has gone away.
  ServerProcess server(Database({{"Exit",
                                  "Confirm(\"Is all done?\")\n"
                                  "$answer:=\"answer \"+Number to text(OK)\n"
                                  "Create record([Things])\n"
                                  "[Things]Name:=$answer\n"
                                  "Save record([Things])\n"}}));
  ExpectCleanRun(server, R"steps(
    wait "Things"
    key cmd+q
    click obj "bOK"
  )steps");
  EXPECT_TRUE(Has(server, "answer 1"));
}

}  // namespace
}  // namespace zv
