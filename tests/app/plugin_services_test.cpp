// A method asks a plug-in, which asks the program.

#include <gtest/gtest.h>

#include <fstream>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

// Lets a method call the sample plug-in, whose Sample_Ask takes a number and named values and
// returns the program's reply as text. The tests write the method to try.txt, enter it as ATry in
// the sample database, and start it from the Execute Method window. Results reach a test through
// the Notes of company 100 in the dump, or through the windows that the script waits for.
TEST(PluginServices, WorkForMethods) {
  std::string database = PrepareSample();
  // Call 30 gets a statement as text, which calls the plug-in again from within; that result
  // arrives in vInner, while 30 itself replies nothing. The dot after 221 closes the log, so the
  // expected text also shows that nothing follows error=-1.
  std::ofstream(TestHomeFolder() + "/methods/try.txt") << R"(
Query([Companies];[Companies]ID;<;4)
vLog:="6 "+Sample_Ask(6;"shortArg1=1")
vLog:=vLog+"; 48 "+Sample_Ask(48;"shortArg1=1 long1=300 long2=200")
vLog:=vLog+"; 5 "+Sample_Ask(5;"shortArg1=1 longArg0=1")
vLog:=vLog+"; 17 "+Sample_Ask(17;"shortArg1=1 shortArg2=1")
vLog:=vLog+"; 18 "+Sample_Ask(18;"shortArg1=1 shortArg2=2 name='Changed Firm'")
vLog:=vLog+"; 2 "+Sample_Ask(2;"shortArg1=1")
vAsked:="text=[People]Hours"
vLog:=vLog+"; 30 "+Sample_Ask(30;"handle='vInner:=Sample_Ask(50;vAsked)'")
vLog:=vLog+"; 50 "+vInner
vLog:=vLog+"; 179 "+Sample_Ask(179;"long1=0")
If (Length(Sample_Ask(402;"text=Logo"))>0)
vLog:=vLog+"; 402 drawn"
End if
vLog:=vLog+"; 221 "+Sample_Ask(221;"")+"."
Query([Companies];[Companies]ID;=;100)
[Companies]Notes:=vLog
Save record([Companies])
)";
  // Inserting at npos throws std::out_of_range, so the sample has to keep a method "Report".
  const std::string place = "method \"Report\"";
  database.insert(database.find(place), "method \"ATry\" from methods/try.txt\n");
  ServerProcess server(database + "\nplugin \"SamplePlug.bundle\" from sample.pack\n");
  // The method waits inside its calls for the popup and the Logo window, so the script must serve
  // them in the order of those calls. The picked Phone comes back in the reply to 48.
  ExpectCleanRun(server, R"(
    wait "Companies"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ATry"
    click obj "bex"
    png menu.png
    popup "Phone"
    wait "Logo"
    drag "Logo" 300 200 380 260
    click obj "bOK"
    gone "Logo"
    idle 30
    png bar.png
    key cmd+q
)");
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* part :
       {"(2, \"Changed Firm\"",
        "\"6 long1=3; 48 shortArg2=4 name='Phone'; 5 ; 17 long1=9 long5=2; 18 ; 2 ; 30 ; "
        "50 shortArg1=2 shortArg2=5; 179 ; 402 drawn; 221 error=-1.\""})
    EXPECT_NE(dump.find(part), dump.npos) << part;
}

// A file of its own, with two related tables; and what the program says of a form.
TEST(PluginServices, BuildStructuresAndDescribeForms) {
  std::string database = PrepareSample();
  // Subtext cuts the first reply after its first space, and that piece goes before the arguments
  // of the calls that build the tables, so that they work on the same file.
  std::ofstream(TestHomeFolder() + "/methods/try.txt") << R"(
vFile:=Sample_Ask(346;"text=Out:Built")
vFile:=Subtext(vFile;1;Position(" ";vFile))
vDone:=Sample_Ask(349;vFile+" text=Firms flag2=1")
vDone:=Sample_Ask(349;vFile+" text=Projects flag2=1")
vDone:=Sample_Ask(350;vFile+" text=ID long1=1 long2=9")
vDone:=Sample_Ask(350;vFile+" text=Firm long1=2 long2=9")
vDone:=Sample_Ask(351;vFile+" long1=2 long2=1 long3=1 long4=1")
vDone:=Sample_Ask(348;vFile)
Query([Companies];[Companies]ID;=;100)
[Companies]Notes:=Sample_Ask(601;"long1=1 name=Entry")
Save record([Companies])
)";
  database.insert(database.find("method \"Report\""), "method \"ATry\" from methods/try.txt\n");
  ServerProcess server(database + "\nplugin \"SamplePlug.bundle\" from sample.pack\n");
  // Stays set for the rest of the test process; the 1 replaces an earlier value.
  setenv("ZV_VOLUMES", ("Out=" + TestHomeFolder()).c_str(), 1);
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ATry"
    click obj "bex"
    idle 60
    key cmd+q
)");
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* part :
       {"Entry; ", "; Name 118,53 222x20", "; bReport ", "; bSheet ", "Output form([Companies];"})
    EXPECT_NE(dump.find(part), dump.npos) << part;
}

TEST(PluginServices, ANewTableShowsInTheListOfTables) {
  std::string database = PrepareSample();
  std::ofstream(TestHomeFolder() + "/methods/try.txt") << R"(
vFile:=Sample_Ask(347;"")
vTable:=Sample_Ask(349;vFile+" text=Projects flag2=1")
vField:=Sample_Ask(350;vFile+" text=ID long1=6 long2=9")
)";
  const std::string place = "method \"Report\"";
  database.insert(database.find(place), "method \"ATry\" from methods/try.txt\n");
  const ServerProcess server(database + "\nplugin \"SamplePlug.bundle\" from sample.pack\n");
  // The script itself is the check here, as it waits for Projects. It clicks a fixed point, so it
  // depends on where the list draws the new table.
  ExpectCleanRun(server, R"(
    wait "Companies: 120 of 120"
    menu 1703 3
    wait "Execute Method"
    click obj "listeProc" "ATry"
    click obj "bex"
    idle 120
    png tables.png
    click "Tables" 90 152
    wait "Projects"
    key cmd+q
)");
}

}  // namespace
}  // namespace zv
