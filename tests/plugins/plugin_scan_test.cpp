/*
 * Builds plug-in bundles on disk, has LoadPlugins find them, and checks which ones become known,
 * in what order, and what the user is shown about the others. Add writes the folders, the code and
 * the resource file of one bundle; Names and FindPluginCommand read the result. The later tests
 * register records directly instead and feed in what the server says of them, the messages they
 * get, or the list stored in the database, including damaged versions of the tables.
 */
#include "plugins/plugin_scan.h"

#include <filesystem>
#include <fstream>

#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/process/process_start.h"
#include "net/link/database_open.h"
#include "net/link/process_status.h"
#include "net/link/server_session.h"
#include "plugins/plugin_call.h"
#include "shell/base/locations.h"
#include "shell/help/help_files.h"
#include "tests/data/pseudores/structure_fixture.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/modules/module_fixture.h"
#include "tests/net/link/scripted_server.h"
#include "tests/support/damage.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/utf8.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

// Plug-ins lie in the folders of a server. Their code is that of the sample.
class PluginScanTest : public testing::Test {
 protected:
  void SetUp() override {
    OpenTestResources();
    InstallTaskUsers();
    InstallTestDialogs();
    InstallPluginCalls();
    AdoptProcess("Test", kMethodProcess);
    // Comes before any use of FolderOf, since the plug-in folders are looked up for this server.
    SetLocationServer("Plugs", "test");
    gDatabaseIsOpen = true;
  }

  static fs::path FolderOf(SpecialLocation location) {
    VText path;
    EXPECT_TRUE(GetSpecialLocation(location, true)->GetPosixPath(path));
    return std::string(std::string_view(ByteView(path, kUtf8CharSet)));
  }

  // The defaults describe a complete plug-in that loads, so a test names only what differs. Two
  // bundles with the defaults share name and number. An empty code leaves the library out.
  struct Bundle {
    const char* folder;
    const char* name = "Tested";
    int16_t id = 15900;
    std::string command = "Tested";
    SpecialLocation location = kMacPluginsFolder;
    std::string code = TestModuleFolder() + "/SamplePlug.bundle/Contents/Linux/SamplePlug.so";
  };
  static void Add(const Bundle& bundle) {
    const fs::path contents = FolderOf(bundle.location) / bundle.folder / "Contents";
    // The files inside are named after the folder without its extension: "A.bundle" holds
    // Linux/A.so and Resources/A.rsrc.
    const std::string name = fs::path(bundle.folder).stem();
    fs::create_directories(contents / "Linux");
    fs::create_directories(contents / "Resources");
    if (!bundle.code.empty()) fs::copy(bundle.code, contents / "Linux" / (name + ".so"));
    // A string list begins with its 16-bit count, here one, followed by the strings with their
    // length bytes.
    ByteWriter list;
    list.U16(1);
    list.PString(bundle.command);
    // The number stands behind eight bytes that are left zero, and it is also the number of both
    // resources.
    ByteWriter head;
    head.Zeros(8);
    head.U16(static_cast<uint16_t>(bundle.id));
    const ResFile resources{0,
                            {{"ZBNX"_4, bundle.id, 0, bundle.name, std::string(head.View())},
                             {"STR#"_4, bundle.id, 0, "", std::string(list.View())}}};
    std::string bytes;
    ASSERT_EQ(WriteResFile(resources, bytes), 0);
    std::ofstream(contents / "Resources" / (name + ".rsrc"), std::ios::binary) << bytes;
  }

  // Lists the plug-ins in the order in which they are known, so comparing the string checks the
  // order as well.
  static std::string Names() {
    std::string names;
    for (const PlugInRecord& plugin : Plugins()) names += std::string(plugin.name.View()) + ' ';
    return names;
  }
};

// Of the two archives with number 12000 the server's wins, and the other is dropped without a
// dialog. C and D share a number too, the default 15900, yet both are kept in the plug-ins folder.
// Commands count on through the plug-ins: Tested is 1, One is 2 and Two is 3, found whatever its
// case.
TEST_F(PluginScanTest, TakesTheFirstOfTwoWithOneNumber) {
  Add({.folder = "A.bundle", .name = "Server's", .id = 12000, .location = kPluginArchivesFolder});
  Add({.folder = "B.bundle", .name = "Own", .id = 12000, .location = kOwnPluginArchivesFolder});
  Add({.folder = "C.bundle", .name = "One", .command = "One(&L)"});
  Add({.folder = "D.bundle", .name = "Two", .command = "Two(&L)"});
  EXPECT_TRUE(LoadPlugins());
  EXPECT_EQ(Names(), "Server's One Two ");
  EXPECT_EQ(FindPluginCommand("two"), 3);
  EXPECT_TRUE(gTestDialogs.shown.empty());
}

// Both carry the default name. Unlike a number used twice among the archives, this makes
// LoadPlugins fail, with one dialog.
TEST_F(PluginScanTest, TwoWithOneNameEndTheOpening) {
  Add({.folder = "A.bundle"});
  Add({.folder = "B.bundle"});
  EXPECT_FALSE(LoadPlugins());
  ASSERT_EQ(gTestDialogs.shown.size(), 1u);
}

// The user is told, and the others work.
TEST_F(PluginScanTest, GoesOnWithoutCode) {
  const std::string broken = TestHomeFolder() + "/broken.so";
  std::ofstream(broken) << "no code";
  Add({.folder = "A.bundle", .name = "Empty", .code = ""});
  Add({.folder = "B.bundle", .name = "Broken", .code = broken});
  Add({.folder = "C.bundle", .name = "Sound"});
  EXPECT_TRUE(LoadPlugins());
  EXPECT_EQ(Names(), "Sound ");
  // One dialog for each bad bundle, in the order of the folders, so the second is about Broken.
  ASSERT_EQ(gTestDialogs.shown.size(), 2u);
  std::string told;
  // The newline after each text lets the search for "\nB.so: " match only where a text begins with
  // it.
  for (const auto& [object, text] : gTestDialogs.shown[1].texts) told += text + '\n';
  EXPECT_NE(told.find("Broken"), told.npos) << told;
  EXPECT_NE(told.find("\nB.so: "), told.npos) << told;  // what the loader says
}

TEST_F(PluginScanTest, ThoseForOtherSystemsAreKnownByName) {
  Add({.folder = "A.bundle", .name = "Foreign", .command = "Elsewhere(&T)"});
  // Moves the description to where a bundle for Windows has it, so nothing in Resources describes
  // the plug-in to this system. It is still listed and its command gets number 1, but it isn't
  // enabled.
  const fs::path contents = FolderOf(kMacPluginsFolder) / "A.bundle/Contents";
  fs::create_directory(contents / "Windows");
  fs::rename(contents / "Resources/A.rsrc", contents / "Windows/A.rsr");
  EXPECT_TRUE(LoadPlugins());
  ASSERT_EQ(Names(), "Foreign ");
  EXPECT_FALSE(Plugins()[0].isEnabled);
  ASSERT_EQ(FindPluginCommand("Elsewhere"), 1);

  // The quiet call has to go first, because the error that the reported one leaves would still be
  // pending at its check.
  CallPluginCommandEntry(1, nullptr, nullptr, PluginRefusal::kQuiet);
  EXPECT_EQ(PendingRuntimeError(), 0);
  CallPluginCommandEntry(1, nullptr, nullptr, PluginRefusal::kReported);
  EXPECT_EQ(PendingRuntimeError(), -9949);
}

TEST_F(PluginScanTest, BringPagesForTheHelpMenu) {
  Add({.folder = "A.bundle"});
  std::ofstream(FolderOf(kMacPluginsFolder) / "A.bundle/Contents/Linux/All about A.htm") << "Help";
  EXPECT_TRUE(LoadPlugins());
  ASSERT_EQ(PluginHelp().size(), 1u);
  // The entry of the menu is the file's name without ".htm".
  EXPECT_EQ(PluginHelp()[0].name, "All about A");
}

TEST_F(PluginScanTest, AHelpPageIsFoundByTheNameOfItsDatabaseAlsoWithUmlauts) {
  // The server's name is held in the program's own character set, while the file's name is UTF-8.
  // The path must come out in the second form and the title in the first.
  gCurrentServer.name = TextFromUtf8("Müller");
  fs::create_directories(FolderOf(kMacPluginsFolder));
  std::ofstream(FolderOf(kMacPluginsFolder) / "Müller.htm") << "Help";
  EXPECT_TRUE(DatabaseHelp().path.ends_with("/Müller.htm"));
  EXPECT_EQ(DatabaseHelp().name, TextFromUtf8("Müller"));
}

// --- What the server says of them ---

// As it is sent: names, numbers, and whether they are on.
std::string TableOfServer(const std::vector<std::pair<std::string_view, bool>>& plugins) {
  ByteWriter table;
  // Numbers are given out from 1 in the order of the list, so One and Two match the records of the
  // test below, and Nobody gets a 3 that no record has.
  int16_t id = 1;
  for (const auto& [name, isOn] : plugins) {
    table.PStringSlot(name, 32);
    table.U16(static_cast<uint16_t>(id++));
    table.Zeros(15);
    table.U8(isOn);
    table.Zeros(108);
  }
  return std::string(table.View());
}

TEST_F(PluginScanTest, TheServerSwitchesOffWhatItNames) {
  ScriptedServer server;
  ASSERT_EQ(OpenServerConnection(1), 0);
  AddPluginRecord({.name = "One", .id = 1});
  AddPluginRecord({.name = "Two", .id = 2});
  const std::string table = TableOfServer({{"One", true}, {"Two", false}, {"Nobody", false}});
  server.Answer(req_gettabpack, table);
  EXPECT_TRUE(LoadPlugins());
  EXPECT_TRUE(Plugins()[0].isEnabled);
  EXPECT_FALSE(Plugins()[1].isEnabled);

  // The fixed seed repeats the same damage in each run. A damaged table may switch plug-ins on or
  // off, so only the load itself and the list of names are checked: none may be added or lost.
  std::mt19937 random(60);
  for (int round = 0; round < 200; ++round) {
    server.Answer(req_gettabpack, Damaged(table, random));
    EXPECT_TRUE(LoadPlugins());
  }
  EXPECT_EQ(Names(), "One Two ");
  CloseServerSession();
}

// --- Messages, to plug-ins that are functions of the test ---

std::string gHeard;
// What both plug-ins reply to each message. Together with the interface version below, which they
// claim at kZvInitialise, it decides which later messages they get.
int32_t gAnswer = -1;
int32_t gVersion = 0;

void Hear(const char* name, int32_t selector, void* params, void* result) {
  gHeard += name + std::to_string(selector) + ' ';
  // Params is a ZvInitBlock only for this message, so the cast must stay behind the check.
  if (selector == kZvInitialise) static_cast<ZvInitBlock*>(params)->interfaceVersion = gVersion;
  *static_cast<int32_t*>(result) = gAnswer;
}
// Each record gets an entry function of its own, so that gHeard shows by its letter who got a
// message.
void First(int32_t selector, void* params, intptr_t*, void* result) {
  Hear("a", selector, params, result);
}
void Second(int32_t selector, void* params, intptr_t*, void* result) {
  Hear("b", selector, params, result);
}

std::string HeardOf(int32_t message) {
  gHeard.clear();
  BroadcastPluginMessage(message);
  return gHeard;
}

TEST_F(PluginScanTest, MessagesReachThoseWhoAskedForThem) {
  AddPluginRecord({.name = "a", .id = 1, .kind = kBuiltInPlugin, .entry = First});
  AddPluginRecord({.name = "b", .id = 2, .kind = kBuiltInPlugin, .entry = Second});
  EXPECT_EQ(HeardOf(kZvEnd), "");  // none has begun
  // Claiming 1615 brings neither the start of a process nor the shortage of memory. After
  // beginning again with 1616 and the reply kZvWantsMemoryShort, they hear of processes and of
  // memory. The end is told in reverse order, b before a.
  gVersion = 1615;
  EXPECT_EQ(HeardOf(kZvInitialise), "a-1 b-1 ");
  EXPECT_EQ(HeardOf(kZvProcessStarts) + HeardOf(kZvMemoryShort), "");
  gVersion = 1616;
  gAnswer = kZvWantsMemoryShort;
  HeardOf(kZvInitialise);
  EXPECT_EQ(HeardOf(kZvProcessEnds), "a-4 b-4 ");
  EXPECT_EQ(HeardOf(kZvMemoryShort), "a-10 b-10 ");
  EXPECT_EQ(HeardOf(kZvEnd), "b-2 a-2 ");
  EXPECT_EQ(CurrentPlugin().number, 0);
}

// --- What the database has stored of them ---

class UsedPluginsTest : public StructureResourcesTest {};
INSTANTIATE_TEST_SUITE_P(, UsedPluginsTest, testing::Values(std::vector<std::string>{}));

TEST_P(UsedPluginsTest, DamagedListsDoNoHarm) {
  SetLocationServer("Plugs", "test");
  InstallPlugins();
  // The list is a 32-bit count followed by slots of fixed size for the names.
  ByteWriter list;
  list.U32(2);
  list.PStringSlot("One", 64);
  list.PStringSlot("Two", 64);
  const std::string sound(list.View());
  std::mt19937 random(64);
  for (int round = 0; round < 100; ++round) {
    // Round 0 stores the undamaged list and proves that both names are taken from it. The other
    // rounds may lose names but must never produce more than two, whatever count the damage
    // leaves.
    ASSERT_TRUE(PutPseudoResource(round == 0 ? sound : Damaged(sound, random), "CPEL"_4, 0));
    EXPECT_TRUE(RunDatabaseOpenStep(kLoadPlugins));
    const size_t known = gPluginNames.elementKeys.size();
    EXPECT_TRUE(round == 0 ? known == 2 : known <= 2) << known;
  }
}

}  // namespace
}  // namespace zv
