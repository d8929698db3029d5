/*
 * Starts test servers on fresh databases, asks them for backups and checks which copies lie in the
 * folder afterwards. A server that keeps copies makes a planned one when it starts, unless a
 * recent one is there; clients ask for those "by hand". Both kinds share one sequence of numbers,
 * but old ones are removed for each kind separately. The settings are read from Preferences/Backup
 * beside the database, so a test writes them, and creates the files and folders they name, before
 * it starts a server.
 */
#include <sqlite3.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <future>

#include "platform/files/catalog.h"
#include "server/backup_sets.h"
#include "server/building.h"
#include "server/store.h"
#include "shell/base/backup_settings.h"
#include "tests/server/test_server.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/file.h"

namespace zv::server {
namespace {

namespace fs = std::filesystem;

constexpr int16_t kBackUp = 112, kTellOfBackups = 197, kTellOfRestore = 198;

struct Fixture {
  Fixture() { options.keepsCopies = true; }

  fs::path Set(const std::string& name) const {
    return path.parent_path() / (path.stem().string() + " " + name + ".zvdb");
  }
  // Gives the part of the names after the database's own, sorted, so plain numbers come before "by
  // hand". The database isn't among them, as no space follows its name.
  std::vector<std::string> Sets() const {
    std::vector<std::string> names;
    const std::string begin = path.stem().string() + " ";
    for (const fs::directory_entry& entry : fs::directory_iterator(path.parent_path()))
      if (const std::string name = entry.path().stem().string();
          name.starts_with(begin) && entry.path().extension() == ".zvdb")
        names.push_back(name.substr(begin.size()));
    std::ranges::sort(names);
    return names;
  }

  const fs::path path = MakeTestDatabase();
  Options options;
};

using Names = std::vector<std::string>;

// The item has to exist, since a reference is made to it first. Files and folders are therefore
// created before WriteSettings names them.
std::string ColonPathOf(const fs::path& path) {
  FSRef item;
  std::u16string colons;
  EXPECT_EQ(0, FSPathMakeRef(path.string(), &item));
  EXPECT_EQ(0, ColonPathOfRef(item, &colons));
  return std::string(ByteView(VText(colons)));
}

// Beside the database.
void WriteSettings(const fs::path& database, const fs::path& folder,
                   const std::vector<fs::path>& files = {}, bool onlyIfChanged = false) {
  const fs::path place = database.parent_path() / "Preferences/Backup";
  fs::create_directories(place);
  BackupSettings settings;
  // A colon at the end marks a folder; attached files go without one.
  settings.folder = ColonPathOf(folder) + ":";
  settings.onlyIfChanged = onlyIfChanged;
  for (const fs::path& file : files)
    settings.attachedFiles.push_back(ColonPathOf(file) + (fs::is_directory(file) ? ":" : ""));
  VFile file{VText(PView(ColonPathOf(place) + ":Backup.xml"))};
  VText problem;
  const std::string name = ColonPathOf(database.parent_path()) + ":" + database.filename().string();
  ASSERT_TRUE(WriteBackupSettings(file, name, settings, problem));
}

void WriteText(const fs::path& file, std::string_view text) {
  fs::create_directories(file.parent_path());
  std::ofstream(file) << text;
}

std::string TextOf(const fs::path& file) {
  std::ifstream in(file);
  return {std::istreambuf_iterator<char>(in), {}};
}

// Each call runs a server from start to end. With times at 0 it does only what a start does, such
// as making a planned copy.
void BackUp(const fs::path& database, const Options& options, int times, int16_t status = 0) {
  const TestServer server(database, options);
  TestClient client(server);
  for (int i = 0; i < times; ++i) EXPECT_EQ(client.Ask(kBackUp).status, status);
}

TEST(Backups, KeepTheLastThreeOfEachKind) {
  const Fixture database;
  const TestServer server(database.path, database.options);
  EXPECT_EQ(database.Sets(), Names{"0001"}) << "before anybody works with it";
  TestClient client(server);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(client.Ask(kBackUp).status, 0);
    EXPECT_EQ(client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(100 + i, "Later")).status, 0);
  }
  // The start made 0001 and the clients 0002 to 0005. Of the four by hand the oldest has gone,
  // while the planned one doesn't count among them.
  EXPECT_EQ(database.Sets(), (Names{"0001", "by hand 0003", "by hand 0004", "by hand 0005"}));
}

// Somebody may have asked for many more of them.
TEST(Backups, AllStayWhileTheirPlanCannotBeRead) {
  const Fixture database;
  const fs::path plan = database.path.parent_path() / "Preferences/Backup/Backup.xml";
  WriteSettings(database.path, database.path.parent_path());
  const std::string text = TextOf(plan);
  // Half of the file can't be read as settings, so nothing may be removed: 1 planned and 4 by hand
  // make 5.
  WriteText(plan, text.substr(0, text.size() / 2));
  const TestServer server(database.path, database.options);
  TestClient client(server);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(client.Ask(kBackUp).status, 0);
  EXPECT_EQ(database.Sets().size(), 5u);

  WriteText(plan, text);
  EXPECT_EQ(client.Ask(kBackUp).status, 0);
  // With the plan readable again, the fifth by hand leaves the last three of them and the planned
  // one.
  EXPECT_EQ(database.Sets().size(), 4u);
  fs::remove(plan);
  // A link to itself exists but can't be opened. That must not be taken for a missing plan, so the
  // new copy is added and none is removed.
  fs::create_symlink(plan.filename(), plan);  // can't be reached
  EXPECT_EQ(client.Ask(kBackUp).status, 0);
  EXPECT_EQ(database.Sets().size(), 5u);

  fs::remove(plan);  // whoever can't mend it makes a new one
  EXPECT_EQ(client.Ask(kBackUp).status, 0);
  // Without any plan the usual limit of three holds again.
  EXPECT_EQ(database.Sets().size(), 4u);
}

// Their disk has failed, or isn't mounted: nobody may notice for days.
TEST(Backups, KeepTheLastFilesThatTheyHave) {
  const Fixture database;
  const fs::path home = database.path.parent_path(), letters = home / "letters",
                 folder = home / "copies";
  WriteText(letters / "ann.txt", "Dear Ann");
  fs::create_directories(folder);
  WriteSettings(database.path, folder, {letters});
  BackUp(database.path, database.options, 2);
  fs::remove_all(letters);
  // Each of these five is answered with an error because the attached folder has gone. They are
  // 0004 to 0008, and however many follow, they must not push out 0003, the last set that has the
  // letters.
  BackUp(database.path, database.options, 5, -10605);
  const std::string name = database.path.stem().string();
  EXPECT_EQ(TextOf(folder / (name + " by hand 0003/letters/ann.txt")), "Dear Ann");
  // 0003 has the same letters and is newer, so this one could go.
  EXPECT_FALSE(fs::exists(folder / (name + " by hand 0002.zvdb")));
  EXPECT_FALSE(fs::exists(folder / (name + " by hand 0004.zvdb")));
}

// Last year's database, and the firm's letters, may have the name of a copy.
TEST(Backups, LeaveAloneWhatOnlyHasTheirName) {
  const Fixture database;
  fs::copy_file(database.path, database.Set("by hand 2024"));
  fs::copy_file(database.path, database.Set("2025"));
  // Without the extension this is the folder where the files of set 0002 would go.
  const fs::path letters = database.Set("by hand 0002").replace_extension();
  WriteText(letters / "letter.txt", "Dear");
  BackUp(database.path, database.options, 5);
  // The taken folder makes the copies by hand start at 0003, so five of them end at 0007 and the
  // last three stay. The names 2024 and 2025 neither raise the numbers nor count as copies to be
  // removed.
  EXPECT_EQ(database.Sets(), (Names{"0001", "2025", "by hand 0005", "by hand 0006", "by hand 0007",
                                    "by hand 2024"}));
  EXPECT_EQ(TextOf(letters / "letter.txt"), "Dear");
}

// An old copy is served elsewhere for a test, with the settings of the database that it was made
// of.
TEST(Backups, OfTwoDatabasesShareAFolder) {
  const Fixture live;
  const fs::path folder = live.path.parent_path() / "copies",
                 other = live.path.parent_path() / "test" / live.path.filename();
  fs::create_directories(folder);
  fs::create_directories(other.parent_path());
  WriteSettings(live.path, folder);
  WriteSettings(other, folder);
  BackUp(live.path, live.options, 3);
  const std::string name = live.path.stem().string();
  const std::vector<fs::path> own = {
      folder / (name + " 0001.zvdb"), folder / (name + " by hand 0002.zvdb"),
      folder / (name + " by hand 0003.zvdb"), folder / (name + " by hand 0004.zvdb")};
  // Both databases now have the same file name and the same origin, so neither can tell the copies
  // in the folder apart.
  fs::copy_file(own[0], other);
  BackUp(other, live.options, 5);
  for (const fs::path& set : own) EXPECT_TRUE(fs::exists(set)) << set;
  // The other database made one planned copy and five by hand, of which the last three stay. It
  // may remove only its own.
  EXPECT_EQ(4 + 4, std::distance(fs::directory_iterator(folder), {}));
}

TEST(Backups, BringFilesAlongEachInItsPlace) {
  const Fixture database;
  // The folder for the copies lies inside an attached folder, so copying it whole would take in
  // the earlier copies, and the set being made.
  const fs::path home = database.path.parent_path(), office = home / "office",
                 folder = office / "copies";
  for (const char* place : {"north", "south"}) WriteText(home / place / "prices.csv", place);
  for (int i = 0; i < 5; ++i) WriteText(office / "letters" / std::to_string(i), "Dear");
  fs::create_directories(folder);
  WriteSettings(database.path, folder,
                {home / "north/prices.csv", home / "south/prices.csv", office});
  const std::string name = database.path.stem().string();
  const fs::path files = folder / (name + " by hand 0002");
  BackUp(database.path, database.options, 1);
  EXPECT_EQ(TextOf(files / "prices.csv"), "north");
  // Two attached files of the same name end up in one folder, so the second gets a number.
  EXPECT_EQ(TextOf(files / "prices 2.csv"), "south");
  EXPECT_EQ(5, std::distance(fs::directory_iterator(files / "office/letters"), {}));
  EXPECT_TRUE(fs::is_empty(files / "office/copies")) << "copies aren't copied again";

  // What can't come along is told; what somebody has put there stays when the set goes.
  fs::create_directory_symlink(home / "north", office / "link");
  WriteText(files / "note.txt", "mine");
  // The link keeps these three from being complete, so 0002 stays although three newer ones follow
  // it.
  BackUp(database.path, database.options, 3, -10605);
  EXPECT_EQ(TextOf(files / "prices.csv"), "north") << "the last set with all files";
  fs::remove(office / "link");
  BackUp(database.path, database.options, 3);
  EXPECT_FALSE(fs::exists(folder / (name + " by hand 0002.zvdb")));
  // Three complete sets have followed, so 0002 goes with the files it brought, and only the added
  // note is left.
  EXPECT_EQ(1, std::distance(fs::directory_iterator(files), {}));
}

TEST(Backups, CountWhenAllOfThemIsThere) {
  const Fixture database;
  const fs::path home = database.path.parent_path();
  BackUp(database.path, database.options, 0);
  const BackupSets sets(database.path);
  EXPECT_EQ(1u, sets.List(home, BackupSets::kPlanned).size());
  // As a server leaves it that is cut off while it copies files.
  {
    NewSet unfinished(sets, home, BackupSets::kPlanned, 1);
    const fs::path place = unfinished.Database().parent_path();
    fs::copy_file(database.Set("0001"), unfinished.Database());
    WriteText(unfinished.PlaceFor("film"), "half of it");
    EXPECT_EQ(1u, sets.List(home, BackupSets::kPlanned).size());
    // This copy outlives the block, whatever becomes of the place that NewSet uses itself. It
    // stands for what a server leaves that was cut off.
    fs::copy(place, place.string() + ".new");
  }
  const auto count = [&] { return std::distance(fs::directory_iterator(home), {}); };
  const auto before = count();
  BackUp(database.path, database.options, 0);
  // The next start removes the leftover and makes no new copy, since 0001 is recent; otherwise the
  // count would differ.
  EXPECT_EQ(before - 1, count());
}

TEST(Backups, AreMadeWhateverTheDateOfTheLast) {
  // One of yesterday can be young enough until noon.
  for (const int hours : {48, -48}) {
    const Fixture database;
    WriteSettings(database.path, database.path.parent_path(), {}, true);
    // Each round has to begin without copies, so that the server's first one is 0001.
    for (const std::string& set : database.Sets()) fs::remove(database.Set(set));
    BackUp(database.path, database.options, 0);
    fs::rename(database.Set("0001"), database.Set("0007"));
    const auto then = fs::file_time_type::clock::now() + std::chrono::hours(hours);
    fs::last_write_time(database.Set("0007"), then);
    const TestServer server(database.path, database.options);
    // A date in the future must not pass for a recent backup, and one two days old is due. The new
    // number follows the highest one there, not the count of copies.
    EXPECT_EQ(database.Sets(), (Names{"0007", "0008"})) << hours;
  }
}

TEST(Backups, AreMadeAsPlannedWhateverIsMadeByHand) {
  const Fixture database;
  BackUp(database.path, database.options, 1);
  fs::last_write_time(database.Set("0001"),
                      fs::file_time_type::clock::now() - std::chrono::hours(48));
  const TestServer server(database.path, database.options);
  // The copy by hand is fresh, but only planned ones tell when the next is due. It still takes a
  // number, so the new one is 0003.
  EXPECT_EQ(database.Sets(), (Names{"0001", "0003", "by hand 0002"}));
}

TEST(Backups, AreDescribedAndPutBack) {
  const Fixture database;
  {
    const TestServer server(database.path, database.options);
    TestClient client(server);
    const Reply reply = client.Ask(kTellOfBackups);
    VPtrStream stream(reply.body.data(), static_cast<int64_t>(reply.body.size()));
    ASSERT_EQ(stream.DoOpenReading(), 0);
    stream.SetFormat(kLittleEndian, kBigEndian);
    BackupSettings settings;
    std::string place;
    ReadBackupReply(stream, settings, place);
    EXPECT_EQ(settings.currentSet, 1);
    EXPECT_TRUE(settings.last.IsSet());
    EXPECT_TRUE(settings.lastPath.ends_with(" 0001.zvdb")) << settings.lastPath;
    EXPECT_TRUE(place.ends_with(':' + database.path.filename().string())) << place;
    // Ten zero bytes are the answer while the database hasn't been put back from a copy.
    EXPECT_EQ(Hex(client.Ask(kTellOfRestore).body), Hex(std::string(10, '\0')));
  }
  EXPECT_EQ(DumpDatabase(database.path), DumpDatabase(database.Set("0001")));
  // The block above has ended its server, so the file can be replaced.
  fs::copy_file(database.Set("0001"), database.path, fs::copy_options::overwrite_existing);
  const TestServer server(database.path);
  TestClient client(server);
  // The copy itself lets the next server know that it was put back, as nothing else was changed.
  EXPECT_NE(Hex(client.Ask(kTellOfRestore).body), Hex(std::string(10, '\0')));
}

// Nobody waits for a large one, and what was written meanwhile doesn't stay beside the database.
TEST(Backups, AreMadeWhileClientsSave) {
  const Fixture database;
  {
    sqlite3* file = nullptr;
    ASSERT_EQ(SQLITE_OK, sqlite3_open(database.path.c_str(), &file));
    const char* const kHundredMegabytes =
        "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100)"
        "INSERT INTO res(file, type, id, name, date, data)"
        "  SELECT (SELECT max(file) FROM res), 1953719668, i, x'', 0, randomblob(1048576) FROM n";
    // A hundred rows of 1 MiB each make the backup last long enough for others to save meanwhile.
    ASSERT_EQ(SQLITE_OK, sqlite3_exec(file, kHundredMegabytes, nullptr, nullptr, nullptr))
        << sqlite3_errmsg(file);
    sqlite3_close(file);
  }
  const TestServer server(database.path);
  TestClient asker(server), saver(server);
  // A client waits for its reply, so the backup has a client and a thread of its own. Declared
  // after them, the future goes first when the test ends early, and waits for the thread that
  // still uses both.
  std::future<int16_t> backup =
      std::async(std::launch::async, [&] { return asker.Ask(kBackUp).status; });
  const std::string notes(30000, 'n');
  const auto isBackedUp = [&] {
    return backup.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  };
  int saved = 0, meanwhile = 0;  // however slow the disk is
  std::chrono::duration<double> longest{};
  while (!isBackedUp()) {
    const auto begin = std::chrono::steady_clock::now();
    ASSERT_EQ(0, saver.Ask(4, Bytes("FFFFFFFD 0001") + Firm(1000 + saved++, "Busy", notes)).status);
    longest =
        std::max<std::chrono::duration<double>>(longest, std::chrono::steady_clock::now() - begin);
    // Asked again after the reply, so that a save counts only if the backup was still running when
    // it was answered.
    meanwhile += !isBackedUp();
  }
  // Only recorded and not tested, as it depends on the machine.
  RecordProperty("longest_reply_ms", static_cast<int>(longest.count() * 1000));
  EXPECT_EQ(0, backup.get());
  EXPECT_GT(meanwhile, 0);
}

TEST(Backups, LeaveNoLargeFileBesideTheDatabase) {
  const std::string path = MakeTestDatabase();
  Store store(path, Store::kOpen);
  // Each call is one transaction that replaces the same value, so the database hardly grows while
  // the -wal file receives each version.
  const auto write = [&](size_t bytes) {
    Change change(store);
    store.SetMeta("test", std::string(bytes, 'x'));
    change.Commit();
  };
  // While the file is held, the changes can't move from the -wal file into the database, and 20 of
  // 1 MiB pile up there.
  ASSERT_TRUE(store.HoldFile());
  for (int i = 0; i < 20; ++i) write(1 << 20);
  EXPECT_GT(fs::file_size(path + "-wal"), 20 << 20);
  store.LetFileChange();
  for (int i = 0; i < 3; ++i) write(10);
  // SQLite usually reuses a -wal file without making it shorter, so its size has to be cut as
  // well, and a few small changes must be enough for that.
  EXPECT_LT(fs::file_size(path + "-wal"), 8 << 20);
}

}  // namespace
}  // namespace zv::server
