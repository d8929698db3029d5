// The sample plug-in, from the server that offers it into the user's forms.
#include <filesystem>
#include <fstream>

#include "tests/app/client_process.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Drives the plug-in's area, window and settings with client scripts and checks what it leaves in
// records, forms and logs. The fixture writes a base set of files; a test replaces those it needs,
// appends a plugin line to this text and only then starts the server. The method Exit runs as the
// client quits and stores Sample_Log in [Notes], which is how the plug-in's own log gets into the
// dump.
constexpr char kDatabase[] = R"(
database "Plugs"
table 1 "Firms"
  field 1 "Name" alpha 20
  field 2 "Phone" alpha 20
table 2 "Notes"
  field 1 "Text" text
form 1 "Entry" input from entry.form
form 1 "List" output from list.form
method "Exit" from exit.txt
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
)";

class PluginsTest : public testing::Test {
 protected:
  // Runs before each test's body, so a later Write of the same name replaces a file. This exit.txt
  // needs both [Notes] and Sample_Log; a test that drops the table or the plug-in must write
  // another.
  PluginsTest() {
    Write("firms.csv", "Name,Phone\nRio,5550001\nOslo,5550002\n");
    Write("list.form",
          "form \"List\"\n"
          "markers header 0 detail 20 break 20 footer 20\n"
          "field Name at 2,1 100x18\n");
    Write("exit.txt", "Create record([Notes])\n[Notes]Text:=Sample_Log\nSave record([Notes])\n");
  }
  // The text is appended after the last button and must be whole lines; an empty one gives a form
  // without a method. Cancel is the only button, so typed values aren't stored.
  static void WriteForm(const std::string& method) {
    Write("entry.form",
          "form \"Entry\"\n"
          "field Name at 10,10 200x20\n"
          "area vArea at 10,40 200x40 format=\"%Sample_Area\" tab\n"
          "field Phone at 10,90 200x20\n"
          "button bCancel \"Cancel\" at 10,120 80x20 action=cancel\n" +
              method);
  }
  static void Write(const std::string& name, std::string_view text) {
    std::ofstream(TestHomeFolder() + "/" + name) << text;
  }
};

TEST_F(PluginsTest, ComeFromTheServerAndFollowTheRecord) {
  WriteForm(
      "method <<\n"
      "If (Form event=1)\n"
      "Sample_SetText(vArea;[Firms]Name)\n"
      "End if\n"
      ">>\n");
  ServerProcess server(std::string(kDatabase) + "plugin \"SamplePlug.bundle\" from sample.pack\n");
  ExpectCleanRun(server, R"(wait "Firms"
click obj "Name" 2 x2
menu 1801 6
wait "Sample Window"
png window.png
click "Sample Window" 40 10
popup "Phone"
click "Entry for" 300 100
click obj "vArea"
type "x"
click obj "Phone"
key cmd+a
type "5557777"
key tab
png form.png
click obj "bCancel"
idle 30
key cmd+q
)");
  server.Stop();
  const std::string dump = server.Dump();
  // Row 2 is Oslo. 5557777 was typed over its number and then cancelled, so the old number must
  // remain.
  EXPECT_NE(dump.find("\"5550002\""), dump.npos) << dump;
  size_t at = 0;
  for (const char* told : {"start 2", "tables 2", "area 602", "area 16", "area 20", "area 6",
                           "area 21", "area 40", "area 3", "area 22", "area 41", "window '5557777'",
                           "area 17", "window ''", "window ends"}) {
    const size_t found = dump.find(told, at);
    EXPECT_NE(found, dump.npos) << told << " in " << dump;
    // The entries must come in this order, so each search starts at the last hit. After a miss the
    // start stays put, and the later entries are still checked.
    if (found != dump.npos) at = found;
  }
}

TEST_F(PluginsTest, AreDraggedOntoFields) {
  // WriteForm's form has no drag, no drop and no accepting button, so this one is written out. The
  // drag goes from 50, 60 in the area (y 40 to 80) to 50, 100 in Phone (y 90 to 110).
  Write("entry.form",
        "form \"Entry\"\n"
        "area vArea at 10,40 200x40 format=\"%Sample_Area\" tab drag\n"
        "field Phone at 10,90 200x20 drop on=+16,+21\n"
        "button bOkay \"OK\" at 10,120 80x20 action=accept\n"
        "method Phone <<\n"
        "If (Form event=16)\n"
        "[Firms]Phone:=\"dropped\"\n"
        "End if\n"
        ">>\n");
  ServerProcess server(std::string(kDatabase) + "plugin \"SamplePlug.bundle\" from sample.pack\n");
  ExpectCleanRun(server, R"(wait "Firms"
click obj "Name" 2 x2
idle 35
drag "Entry for" 50 60 50 100
idle 20
click obj "bOkay"
idle 30
key cmd+q
)");
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("\"dropped\""), dump.npos) << dump;
}

// What the plug-in shows and asks in the form editor is stored with the form, and reaches the area.
TEST_F(PluginsTest, KeepSettingsWithTheirAreas) {
  WriteForm("");
  // [Notes] is cut out of the database below, so the fixture's exit method, which creates a record
  // there, has to go too.
  Write("exit.txt", "` nothing\n");
  std::string database = kDatabase;
  const size_t notes = database.find("table 2");  // without forms, for which designers are asked
  database.erase(notes, database.find("form 1") - notes);
  ServerProcess server(database + "plugin \"SamplePlug.bundle\" from sample.pack\n");
  ExpectCleanRun(server, R"(wait "Firms"
menu 1702 1
wait "Explorer"
click obj "explo_pages" "Forms"
click obj "explo_lh_list" "Firms"
key right
click obj "explo_lh_list" "Entry" x2
wait "Form: Entry"
click obj "vArea"
png designed.png
click obj "listProps" "Settings"
type "Choose…"
key return
idle 10
png asked.png
type "Hello"
key return
idle 10
png changed.png
click obj "T22"
wait "Entry for"
idle 10
png running.png
click obj "bCancel"
idle 10
key cmd+q
)");
  server.Stop();
  const std::string form = server.DumpForm("Entry");
  EXPECT_NE(form.find("settings=48656C6C6F"), form.npos) << form;
}

// What passes between it and the program stands in the full log alone.
TEST_F(PluginsTest, AreFollowedByTheLog) {
  WriteForm("");
  for (const char* level : {"1", "2"}) {
    // Logging is switched on and off around a single call in the method that runs at quitting, so
    // the script only has to quit.
    Write("exit.txt", "Set database parameter(34;" + std::string(level) +
                          ")\n$answer:=Sample_Ask(6;\"\")\nSet database parameter(34;0)\n");
    ServerProcess server(std::string(kDatabase) +
                         "plugin \"SamplePlug.bundle\" from sample.pack\n");
    ExpectCleanRun(server, "wait \"Firms\"\nkey cmd+q\n");
    const std::string file = FindTestFile("ZvDebugLog.txt");
    const std::string log = ReadTestFile(file);
    std::filesystem::remove(file);  // the next server has a folder of its own
    EXPECT_NE(log.find("plugInName: SamplePlug; cmd: Sample_Ask"), log.npos) << log;
    // The method's call is logged at both levels. The plug-in's own call 6 into the program must
    // appear at level 2 and be absent at level 1, so the search result is compared with the level.
    EXPECT_EQ(log.find("plugInName: SamplePlug; externCall: 6") != log.npos, level[0] == '2')
        << log;
  }
}

// Nothing of it is there then, and all else works.
TEST_F(PluginsTest, AreLeftOutWhenTheServerOrAGroupSaysSo) {
  WriteForm("");
  Write("exit.txt", "Create record([Notes])\nSave record([Notes])\n");
  std::string database = kDatabase;
  constexpr std::string_view kDesigner = "\"Designer\"";
  database.insert(database.find(kDesigner) + kDesigner.size(), " password \"secret\"");
  database += "user 3 \"Ann\"\nresource 'dusr' -1 hex 00000003\n";  // who is in no group
  // Both texts directly follow the plugin line: the first adds a word to it, the second ends it
  // and adds a resource line.
  for (const char* more : {" off\n", "\nresource 'grac' 15600 hex 00000001\n"}) {
    ServerProcess server(database + "plugin \"SamplePlug.bundle\" from sample.pack" + more);
    ExpectCleanRun(server, R"(wait "Firms"
click obj "Name" 2 x2
idle 30
tree open.txt
key cmd+q
)");
    EXPECT_EQ(ReadScriptFile("open.txt").find("Sample Window"), std::string::npos) << more;
  }
}

}  // namespace
}  // namespace zv
