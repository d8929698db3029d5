// A database whose methods were compiled does what it does without that.
#include <gtest/gtest.h>

#include <fstream>
#include <map>

#include "tests/app/client_process.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// The methods of tests/app/compiled as lines. Their code has numbers from 2 on, in
// this order; the button's is the first.
const std::map<std::string, std::string> kMethods = {
    {"AverageOfList", R"(vTotal:=0
For ($i;1;Array size(vList))
vTotal:=vTotal+vList{$i}
End for
$0:=vTotal/Array size(vList)
)"},
    {"CountOnes", R"(Query([Notes];[Notes]Text;=;"Total@")
$0:=Records in selection([Notes])
Query by formula([Notes];IsSum)
$0:=$0+(10*Records in selection([Notes]))
Select all records([Notes])
Order by([Notes]Text;<)
$0:=$0+(100*Length([Notes]Text))
$found:=0
Set query destination(3;$found)
Query([Notes];[Notes]Text;=;"Total@")
Set query destination(0)
$0:=$0+(10000*$found)
)"},
    {"Describe", "$0:=$1+\": \"+Number to text($2)\n"},
    {"Double", "$1->:=$1->*2\n"},
    {"Fail", R"(Append to array(vTotal;1)
vTotal:=vError
[Notes]Text:=1
vTotal:=vTotal+vError
Use set("nowhere")
vError:=vTotal+(10000*OK)
)"},
    {"Fill", R"(Declare real array(vList;0)
For ($i;1;$1)
Append to array(vList;$i*1.5)
End for
)"},
    {"Forever", R"(While (vTotal>=0)
vTotal:=vTotal+1
End while
)"},
    {"IsSum", "$0:=[Notes]Text=\"Sum@\"\n"},
    {"Note",
     "Create record([Notes])\n[Notes]Text:=$1\n"
     "[Notes]Compiled:=Is compiled\nSave record([Notes])\n"},
    {"Search",
     "While (vTotal>=0)\nSelect all records([Notes])\nEnd while\nNote(\"not reached\")\n"},
    {"Startup", R"(Set error method("Trouble")
Fill(5)
Note(Describe("Average";AverageOfList))
Double(->vTotal)
Note(Describe("Total";vTotal))
<>vDone:=0
<>vSum:=0
$one:=New process("Worker";0;"One";1)
$two:=New process("Worker";0;"Two";2)
Worker(3)
While (<>vDone<3)
Delay process(Current process;1)
End while
Note(Describe("Sum";<>vSum))
Note(Describe("Found";CountOnes))
Fail
Note(Describe("Error";vError))
)"},
    {"Trouble", R"(vError:=ERROR
Query([Notes];[Notes]Text;=;"none")
vError:=vError+(1000*OK)
)"},
    {"Worker", R"(For ($i;1;3)
<>vSum:=<>vSum+$1
Delay process(Current process;1)
End for
<>vDone:=<>vDone+1
)"},
    {"WriteCount", "vTotal:=Records in table([Notes])\nNote(Describe(\"Records\";vTotal))\n"},
};

constexpr char kListForm[] = R"(form "List"
markers header 0 detail 20 break 20 footer 20
field Text at 6,2 200x16 readonly border=none
field Compiled at 216,2 60x16 readonly border=none
)";
// The button's note stands behind an endless loop, so it is written only if the loop comes to an
// end and the method goes on instead of being stopped.
constexpr char kEntryForm[] = R"(form "Entry"
field Text at 10,10 200x22
default bOK "OK" at 90,60 70x20 action=accept
button bEndless "Endless" at 10,60 70x20
method bEndless <<
vTotal:=0
Forever
Note("not reached")
>>
)";

// Writes the forms and the source of each method into the test's home folder and returns the
// description that names them. The sources are there in both cases; compiled code comes in as
// `more`, at the end of the text.
std::string Database(const std::string& more) {
  std::string text = R"(database "Notes"
start user
table 1 "Notes"
  field 1 "Text" alpha 80
  field 2 "Compiled" boolean
form 1 "List" output from list.form
form 1 "Entry" input from entry.form
user 1 "Designer"
user 2 "Administrator"
)";
  std::ofstream(TestHomeFolder() + "/list.form") << kListForm;
  std::ofstream(TestHomeFolder() + "/entry.form") << kEntryForm;
  // The map goes by name, and that order gives the methods their numbers: the first is 2, Trouble
  // 13, Worker 14 and WriteCount 15. A new name in between shifts all behind it, and the C code
  // must follow.
  for (const auto& [name, source] : kMethods) {
    std::ofstream(TestHomeFolder() + "/" + name + ".txt") << source;
    text += "method \"" + name + "\" from " + name + ".txt\n";
  }
  return text + more;
}

class CompiledDatabaseTest : public testing::Test {
 protected:
  void SetUp() override {
    // Without the cross compiler there is no code to compare with, so the tests are skipped and
    // don't fail.
    if (fCode.empty())
      GTEST_SKIP() << "gcc-powerpc-linux-gnu isn't installed: see tools/test_packages.txt";
  }
  const std::string fCode = ReadTestFile(TestModuleFolder() + "/../compiled/app/resources.zvt");
};

// Runs the same script on the same database twice, first from the sources and then with the
// compiled code, and compares what both servers have stored. The startup method does the real
// work: it leaves five notes, which the script waits for.
TEST_F(CompiledDatabaseTest, DoesTheSame) {
  std::string notes[2];
  for (const bool isCompiled : {false, true}) {
    ServerProcess server(Database(isCompiled ? fCode : ""));
    ExpectCleanRun(server, R"(wait "Notes: 1 of 5"
menu 1800 5
wait "Notes: 5 of 5"
png notes.png
menu 1703 4
wait "Runtime Explorer"
png explorer.png
click @ 363 130
idle 150
png processes.png
key cmd+q
)");
    server.Stop();
    notes[isCompiled] = server.Dump();
  }
  // Guards against two runs that agree because both went wrong. Fill(5) makes 1.5, 3, 4.5, 6 and
  // 7.5, whose sum is 22.5, and Double turns that into 45.
  EXPECT_NE(notes[0].find("Total: 45"), std::string::npos) << notes[0];
  // Note stores what Is compiled says, so this field differs by design and is levelled before the
  // comparison. The loop ends because the new text doesn't contain the old one.
  for (size_t at = 0; (at = notes[0].find(", no)")) != std::string::npos;)
    notes[0].replace(at, 5, ", yes)");
  EXPECT_EQ(notes[0], notes[1]) << "only the second one says that it is compiled";
}

// Also where it calls nobody, and nothing else runs meanwhile. Other keys are no hindrance.
TEST_F(CompiledDatabaseTest, IsStoppedByTheUser) {
  ServerProcess server(Database(fCode));
  // Three endless loops are stopped in turn: Forever by escape, Forever again by the button bStop
  // after return has left it running, and Search, which calls a command in each round, by escape
  // while bStop is shown.
  ExpectCleanRun(server, R"(wait "Notes: 1 of 5"
click obj "Text" 1 x2
wait "Entry"
click obj "bEndless"
key escape
png stopped.png
restless
click obj "bEndless"
key return
wait obj "bStop"
png works.png
click obj "bStop"
gone obj "bStop"
click obj "bOK"
wait "Notes: 1 of 5"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Search"
click obj "bex"
wait obj "bStop"
key return
key escape
gone obj "bStop"
idle 30
key cmd+q
)");
  server.Stop();
  // Both the button's method and Search would write this note right behind their loops, so one
  // check covers all three stops.
  EXPECT_EQ(std::string::npos, server.Dump().find("not reached"));
}

// It has no window to stop it by, and nobody else gets a turn.
TEST_F(CompiledDatabaseTest, IsStoppedInTheBackground) {
  const ServerProcess server(Database(fCode));
  // The second Execute Method window is the proof: it can open only if the client gets a turn
  // again after escape, though Forever itself never gives one up.
  ExpectCleanRun(server, R"(wait "Notes: 1 of 5"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Forever"
click obj "cbnewprocess"
restless
click obj "bex"
key a                         # lies before the next one
key escape
menu 1703 3
wait "Execute Method"
click obj "bCancel"
key cmd+q
)");
}

// Its variables can't be empty, and a 0 would be stored.
TEST_F(CompiledDatabaseTest, StoresNoNumberThatTheServerRefuses) {
  ServerProcess server(Database(fCode));
  // Each copy of this part begins with a pause, at which the server's behaviour is changed before
  // WriteCount runs.
  const std::string writeCount = R"(
pause
menu 1703 3
wait "Execute Method"
click obj "listeProc" "WriteCount"
click obj "bex"
idle 60
)";
  bool isRefused = false;
  // Called at each pause. The first call turns the refusal on and the second turns it off, so the
  // first WriteCount meets a server that refuses and the second one that answers.
  const auto change = [&](pid_t) { server.Refuse((isRefused = !isRefused) ? "18 -10605" : ""); };
  ExpectCleanRun(RunClientWithPause(
      server, "wait \"Notes: 1 of 5\"" + writeCount + writeCount + "key cmd+q\n", change));
  server.Stop();
  const std::string notes = server.Dump();
  EXPECT_EQ(std::string::npos, notes.find("Records: 0")) << notes;
  // The startup method has left five notes. That the later count is still 5 shows that the refused
  // run has added none.
  EXPECT_NE(std::string::npos, notes.find("Records: 5")) << notes;
}

}  // namespace
}  // namespace zv
