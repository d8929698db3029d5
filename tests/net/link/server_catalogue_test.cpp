/*
 * Checks how the client keeps its copies of the server's files up to date, when it may run code
 * that a server brings, and how it replaces itself with a newer client. Refresh scripts a
 * catalogue and the files to be fetched, then starts the comparison; the tests look at the
 * folders, the number of downloads and the calls for quitting. The hooks for dialogs and for
 * quitting only count, so a test goes on where the program would stop. Counters in Question and
 * the fixture are static and start at 0 in each SetUp.
 */
#include "net/link/server_catalogue.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <sstream>

#include "net/link/cache_index.h"
#include "net/link/client_upgrade.h"
#include "net/link/link_host.h"
#include "net/link/server_code.h"
#include "net/link/server_session.h"
#include "net/link/structure_cache.h"
#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "platform/files/res_file.h"
#include "platform/files/resources.h"
#include "shell/base/locations.h"
#include "shell/base/xml_prefs.h"
#include "tests/net/link/scripted_server.h"
#include "tests/support/damage.h"
#include "tests/support/patience.h"
#include "tests/support/program_place.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/stream_file.h"
#include "toolbox/core/swap_templates.h"
#include "toolbox/system/archive/folder_archive_writer.h"
#include "toolbox/system/files/mac_resource_file.h"

namespace zv {
namespace {

// Above 2147483647, so a date that is handled as a signed number would turn negative.
constexpr uint32_t kModified = 3000000000;

// Answers the questions about code from the server.
struct Question final : Dialog {
  // Keeps only the text that was set last, whichever field it was meant for.
  void SetText(const char*, PView text) override { shown = text; }
  PStr<255> GetText(const char*) override { return {}; }
  void SetLong(const char*, int32_t) override {}
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char*, bool) override {}
  bool Step(PStr<31>&) override { return false; }
  bool WasCancelled() override { return !isAccepted; }

  // Static, because the dialog belongs to the code that opened it and is gone when the test looks
  // at the answers.
  static inline bool isAccepted = true;
  static inline int asked = 0;
  static inline std::string shown;
};

class ServerCatalogueTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    fPrograms = MoveTestProgram();
    // The session is opened here, so a test's own requests find it ready.
    ASSERT_EQ(OpenServerConnection(1), 0);
    // Together with the server's default address, 0x7F000001, this makes it a server on the same
    // machine, whose code is let in without a question.
    gCurrentServer.addressText = "127.0.0.1";
    NameCurrentServer("Sample");
    gDialogHost.Open = [](const char* form, WindowRef) -> std::unique_ptr<Dialog> {
      EXPECT_STRNE(form, "daccord") << "Return must not let the code in";
      ++Question::asked;
      return std::make_unique<Question>();
    };
    gLinkHost.QuitWithoutServer = [] { ++gQuits; };
    Question::asked = gQuits = 0;
  }
  void TearDown() override {
    CloseServerSession();
    // Undoes MoveTestProgram for the tests that follow.
    TestProgramFile({});
  }

  struct ServerFile {
    const char* name;
    std::string data;
    uint32_t modified = kModified;
  };

  // A count and the database name come first, then one entry of fixed size for each file. The size
  // is taken from the data, so it always agrees with what AnswerWithFile sends.
  static std::string CatalogueOf(const std::vector<ServerFile>& files) {
    ByteWriter catalogue;
    catalogue.U16(static_cast<uint16_t>(files.size()));
    catalogue.PStringSlot("Sample", 64);
    for (const ServerFile& file : files) {
      catalogue.PStringSlot(file.name, 32);
      catalogue.Zeros(32);
      catalogue.U32("PLUG"_4);
      catalogue.U32("????"_4);
      catalogue.U32(file.modified);
      catalogue.U32(static_cast<uint32_t>(file.data.size()));
      catalogue.U32(0xFFFFFFFF);
    }
    return std::string(catalogue.View());
  }

  // The server lists these files, and sends those in `asked`.
  void Refresh(CacheKind kind, const std::vector<ServerFile>& files,
               const std::vector<ServerFile>& asked) {
    server.Answer(req_GetZvXCatInfo, CatalogueOf(files));
    // All files answer the same request code, so `asked` must be in the order in which the client
    // fetches them. A download that isn't listed there gets an empty reply.
    for (const ServerFile& file : asked) AnswerWithFile(file.data);
    RefreshServerResourceCache(kind);
  }

  void AnswerWithFile(const std::string& data) {
    // The size goes ahead in a reply of its own, and the data follows without further headers.
    // 5000 bytes arrive as 2048, 2048 and 904.
    std::vector<std::string> messages{server.Header(0, 8),
                                      server.Longs({static_cast<int32_t>(data.size()), -1})};
    for (size_t at = 0; at < data.size(); at += 2048) messages.push_back(data.substr(at, 2048));
    server.AnswerWith(req_GetFileFinder, std::move(messages));
  }

  // Counts from the start of the test, so the expected numbers grow from one Refresh to the next.
  int Downloads() const {
    const std::vector<int16_t> codes = server.Codes();
    return static_cast<int>(std::count(codes.begin(), codes.end(), req_GetFileFinder));
  }

  // A missing folder and a missing file give texts of their own, which keeps them apart from an
  // empty file.
  static std::string Contents(SpecialLocation folder, const char* name) {
    const std::unique_ptr<VFolder> place = GetSpecialLocation(folder, false);
    if (!place) return "no folder";
    VFile file(*place, VText(name));
    if (file.Open(StreamFile::kRead) != 0) return "no file";
    std::string data(static_cast<size_t>(file.GetSize()), '\0');
    auto count = static_cast<int32_t>(data.size());
    file.GetData(data.data(), count);
    file.Close();
    return data;
  }

  ScriptedServer server;
  std::string fPrograms;  // the folder that holds the program
  static inline int gQuits = 0;
};

TEST_F(ServerCatalogueTest, FetchesWhatIsNewAndDeletesWhatIsGone) {
  // Lies in another folder than the server's copies and is in no catalogue, so it shows whether
  // the clean-up goes too far.
  VFile own(*GetSpecialLocation(kMacPluginsFolder, true), VText("Own"));
  EXPECT_EQ(own.Create(true), 0);
  own.Close();
  const std::string large(5000, 'x');
  const ServerFile first{"First", large}, second{"Second", "2"};
  Refresh(kStructureCache, {first, second}, {first, second});
  EXPECT_EQ(gQuits, 1) << "without a structure file the program can't go on";
  EXPECT_EQ(Contents(kServerFilesFolder, "First"), large);
  EXPECT_EQ(Downloads(), 2);
  EXPECT_EQ(gCurrentServer.name, "Sample");

  // Dates may differ a little: 3000000009 against a copy of 3000000000 counts as unchanged,
  // 3000000010 is fetched. That makes one more download.
  ServerFile almost = second, newer = first;
  almost.modified += 9;
  newer.modified += 10;
  Refresh(kStructureCache, {almost, newer}, {newer});
  EXPECT_EQ(Downloads(), 3);
  // "First" is no longer listed and loses its copy. "Second" stays without being fetched again.
  Refresh(kStructureCache, {almost}, {});
  EXPECT_EQ(Contents(kServerFilesFolder, "First"), "no file");
  EXPECT_EQ(Contents(kServerFilesFolder, "Second"), "2");
  EXPECT_EQ(Contents(kMacPluginsFolder, "Own"), "") << "the user's plug-ins are his";
}

TEST_F(ServerCatalogueTest, TellsWhetherTheServerOrThisComputerRefuses) {
  const ServerFile file{"Held", "data"};
  // A folder already has the name of the file, so the copy can't be stored although the server
  // delivers it. The message has to point to this computer and not to the server.
  VFolder(*GetSpecialLocation(kTemporaryFolder, true), VText("Held")).Create(true);
  Refresh(kClientArchives, {file}, {file});
  EXPECT_EQ(gQuits, 1);
  EXPECT_NE(Question::shown.find("home folder"), std::string::npos) << Question::shown;
}

TEST_F(ServerCatalogueTest, NamesStayInTheirFolder) {
  // Holds steps to parent folders, a slash, and the colon that separates names in classic Mac
  // paths.
  const ServerFile hostile{"../../:evil", "x"};
  Refresh(kClientArchives, {hostile}, {hostile});
  EXPECT_EQ(gQuits, 0);
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kTemporaryFolder, false);
  ASSERT_TRUE(folder);
  // One item means that the file was stored under some harmless name inside the folder and not
  // merely refused.
  EXPECT_EQ(folder->GetContents()->GetCount(), 1);
}

TEST_F(ServerCatalogueTest, FailuresLeaveTheCopiesAlone) {
  const ServerFile file{"Kept", "data"};
  Refresh(kClientArchives, {file}, {file});
  server.Answer(req_GetZvXCatInfo, {}, -10605);
  RefreshServerResourceCache(kClientArchives);
  EXPECT_EQ(gQuits, 1);
  // The connection is opened again so that the next failure comes from the list and not from a
  // closed session.
  ASSERT_EQ(OpenServerConnection(1), 0);
  // The count says 7, but only 70 bytes follow. The zeros and numbers of a single entry in
  // CatalogueOf already take 52, so seven can't fit.
  server.Answer(req_GetZvXCatInfo, std::string("\0\7", 2) + std::string(70, '\0'));
  RefreshServerResourceCache(kClientArchives);
  EXPECT_EQ(gQuits, 2) << "the list is shorter than it says";
  EXPECT_EQ(Contents(kTemporaryFolder, "Kept"), "data");
}

// An archive with one file, as the server would send it.
std::string ArchiveOf(const std::string& path, std::string_view contents) {
  namespace fs = std::filesystem;
  // Both lie in the test's home folder. The scratch folder is packed as a whole, so `path` may
  // contain folders, which then appear in the archive.
  const fs::path scratch = TestHomeFolder() + "/scratch", packed = TestHomeFolder() + "/packed";
  fs::create_directories((scratch / path).parent_path());
  std::ofstream(scratch / path, std::ios::binary) << contents;
  // FSPathMakeRef needs a file that exists, so an empty one is made for the archive to be written
  // into.
  std::ofstream{packed};
  FSRef folder, archive;
  EXPECT_EQ(FSPathMakeRef(scratch.string(), &folder), 0);
  EXPECT_EQ(FSPathMakeRef(packed.string(), &archive), 0);
  VFile file(archive);
  EXPECT_EQ(WriteFolderArchive(VFolder(folder), file), 0);
  std::ostringstream bytes;
  bytes << std::ifstream(packed, std::ios::binary).rdbuf();
  // Otherwise the next archive would also contain the file of this one.
  fs::remove_all(scratch);
  return bytes.str();
}

TEST_F(ServerCatalogueTest, PluginsComeAndGoWithTheirArchives) {
  // The index ties the archive to the item that is unpacked from it, and that is how the client
  // knows what to delete later.
  const ServerFile index{kCacheIndexName,
                         "<CacheFiles><File><ArchiveName>Archive</ArchiveName><Name>Plugin</Name>"
                         "<Type>File</Type></File></CacheFiles>"};
  const ServerFile archive{"Archive", ArchiveOf("Plugin", "code")};
  Refresh(kPluginCache, {index, archive}, {index, archive});
  EXPECT_EQ(Contents(kPluginArchivesFolder, "Plugin"), "code");

  // 100 is well beyond the difference that still counts as unchanged. The index keeps its date and
  // isn't fetched again.
  ServerFile changed{"Archive", ArchiveOf("Plugin", "other code"), kModified + 100};
  Refresh(kPluginCache, {index, changed}, {changed});
  EXPECT_EQ(Contents(kPluginArchivesFolder, "Plugin"), "other code");

  // The index still names the plug-in, but its archive has left the catalogue, and that decides.
  Refresh(kPluginCache, {index}, {});
  EXPECT_EQ(Contents(kPluginArchivesFolder, "Plugin"), "no file") << "it goes with its archive";
}

TEST_F(ServerCatalogueTest, DamagedIndexesNameNothingOutsideTheFolder) {
  const std::string index =
      "<CacheFiles><File><ArchiveName>../Archive</ArchiveName><Name>/tmp/Plugin</Name>"
      "<Type>File</Type></File></CacheFiles>";
  VFile file(*GetSpecialLocation(kPluginArchivesFolder, true), VText(kCacheIndexName));
  // The generator starts from its fixed default seed, so a failure comes back in the next run.
  std::mt19937 random;
  size_t read = 0;
  for (int round = 0; round < 100; ++round) {
    // Round 0 reads the index undamaged, with its path in both names. The other 99 rounds change
    // it at random.
    const std::string bytes = round == 0 ? index : Damaged(index, random);
    ASSERT_EQ(file.Create(true), 0);
    file.PutData(bytes.data(), static_cast<int32_t>(bytes.size()));
    file.Close();
    for (const CachedArchive& archive : ReadCacheIndex(kPluginArchivesFolder)) {
      EXPECT_FALSE(archive.archive.ContainsCString("/"));
      EXPECT_FALSE(archive.item.ContainsCString("/"));
      ++read;
    }
  }
  // Without this the test would also pass if no entry had ever been read and checked.
  EXPECT_GT(read, 0u);
}

TEST_F(ServerCatalogueTest, UnattendedClientsNameTheServersThatTheyTrust) {
  VFile file(*GetSpecialLocation(kClientLocalFolder, true), VText("ClientLocalPrefs.xml"));
  VXmlPrefsFile preferences(file);
  VArrayString servers;
  servers.AppendObject(std::make_unique<VText>("10.0.0.1"));
  ASSERT_TRUE(preferences.Load() &&
              preferences.SetStringList("/ClientLocal/AllowServerCode", servers));
  EXPECT_TRUE(preferences.Save());
  gCurrentServer.addressText = "10.0.0.1";
  server.address = 0x0A000001;
  EXPECT_TRUE(MayRunCodeOfServer());
  EXPECT_EQ(Question::asked, 0);
}

// Their databases bring methods, which can do whatever the user can.
TEST_F(ServerCatalogueTest, ServersOnOtherMachinesAreLetInOnce) {
  // `isAccepted` is the answer in case a question comes. A result of true with false passed in
  // therefore means that nobody was asked.
  const auto isLetIn = [this](const char* address, bool isAccepted) {
    gCurrentServer.addressText = address;
    Question::isAccepted = isAccepted;
    return MayRunCodeOfServer();
  };
  EXPECT_TRUE(isLetIn("localhost", false));
  EXPECT_EQ(Question::asked, 0);
  server.address = 0x0A000002;
  EXPECT_FALSE(isLetIn("localhost", false)) << "where it has led counts, not where it leads now";
  EXPECT_FALSE(isLetIn("10.0.0.2", false));
  EXPECT_TRUE(isLetIn("10.0.0.2", true)) << "who has refused is asked again";
  EXPECT_TRUE(isLetIn("10.0.0.2", false));
  // One question for "localhost", one for the refusal and one for the consent. The fourth call is
  // let in by that consent and asks nothing.
  EXPECT_EQ(Question::asked, 3);
  EXPECT_FALSE(isLetIn("10.0.0.3", false));
}

TEST_F(ServerCatalogueTest, StructureFileIsFetchedWhenItsCheckValueChanges) {
  std::string image;
  // A resource file without resources, but well formed, so that the client can accept it as a
  // structure file.
  ASSERT_EQ(WriteResFile({}, image), 0);
  // Scripts both steps: the check value, then the file in pieces of 512 bytes behind a reply with
  // its size.
  const auto answer = [&](int32_t check) {
    server.Answer(req_getcheckres, server.Longs({check}));
    std::vector<std::string> messages{server.Header(0, 4),
                                      server.Longs({static_cast<int32_t>(image.size())})};
    for (size_t at = 0; at < image.size(); at += 512) messages.push_back(image.substr(at, 512));
    server.AnswerWith(req_getindresstruct, std::move(messages));
  };
  const auto downloads = [&] {
    const std::vector<int16_t> codes = server.Codes();
    return std::count(codes.begin(), codes.end(), req_getindresstruct);
  };
  bool couldStore = false;
  answer(77);
  ASSERT_TRUE(RefreshStructureFile(couldStore));
  // Only the check value is scripted. It is still 77, so the copy is kept and the count stays at
  // 1.
  server.Answer(req_getcheckres, server.Longs({77}));
  ASSERT_TRUE(RefreshStructureFile(couldStore));
  EXPECT_EQ(downloads(), 1);
  answer(78);
  EXPECT_TRUE(RefreshStructureFile(couldStore));
  EXPECT_EQ(downloads(), 2);
}

TEST_F(ServerCatalogueTest, UpgradeHandsTheNewClientToItsScript) {
  const std::string result = TestHomeFolder() + "/result";
  // printf repeats its format for each argument, so the file holds the working folder and then the
  // arguments, each closed by a bar.
  const std::string script = "#!/bin/sh\nprintf '%s|' \"$PWD\" \"$@\" > " + result + "\n";
  const ServerFile archive{"archive.mac", ArchiveOf("Any.app/Contents/Scripts/upgclnt.sh", script)};
  const ServerFile description{"info.xml",
                               "<BuildInfo><BuildName>Stock</BuildName>"
                               "<BuildExtentionFolder>Scripts</BuildExtentionFolder></BuildInfo>"};
  const ServerFile other{"archive.win", "x"};
  server.Answer(req_GetZvXCatInfo, CatalogueOf({archive, other, description}));
  // Two of the three listed files are fetched, in this order. The archive for the other platform
  // is left alone, hence the 2 below.
  AnswerWithFile(archive.data);
  AnswerWithFile(description.data);
  RunClientUpgrade();
  EXPECT_EQ(gQuits, 1);
  EXPECT_EQ(Downloads(), 2);
  EXPECT_EQ(server.OpenSessions(), 0);
  // Any.app has been renamed: "Stock" comes from BuildName in the description.
  EXPECT_TRUE(std::filesystem::exists(fPrograms + "/$TempoZvClient/Client MAC/Stock Client.app"));

  std::string arguments;
  // The script runs on its own and may still be writing, so the file is read again until the last
  // argument is there or patience runs out.
  for (const Patience patience; !arguments.ends_with("|ZvClient|") && patience.Lasts();) {
    Patience::Rest();
    std::ifstream written(result);
    std::getline(written, arguments);
  }
  // The first path is the script's working folder, the second its first argument; both are the
  // folder that holds the program.
  EXPECT_TRUE(arguments.starts_with(fPrograms + "|" + fPrograms +
                                    "|Stock Client|Client MAC|"
                                    "$TempoZvClient|$TrashZv|upgclnt.sh|"))
      << arguments;
}

TEST_F(ServerCatalogueTest, UpgradeWithoutDescriptionLeavesTheOldClient) {
  // The archive alone arrives, without the info.xml that would give the new client its name. The
  // program is still told to quit, once.
  const ServerFile archive{"archive.mac", ArchiveOf("Any.app/Contents/file", "x")};
  server.Answer(req_GetZvXCatInfo, CatalogueOf({archive}));
  AnswerWithFile(archive.data);
  RunClientUpgrade();
  EXPECT_EQ(gQuits, 1);
}

}  // namespace
}  // namespace zv
