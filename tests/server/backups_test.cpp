#include <sqlite3.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <future>

#include "server/building.h"
#include "server/store.h"
#include "shell/base/backup_settings.h"
#include "tests/server/test_server.h"
#include "toolbox/core/stream.h"

namespace zv::server {
namespace {

namespace fs = std::filesystem;

constexpr int16_t kBackUp = 112, kTellOfBackups = 197, kTellOfRestore = 198;

struct Fixture {
  Fixture() { options.keepsCopies = true; }

  fs::path Set(const std::string& name) const {
    return path.parent_path() / (path.stem().string() + " " + name + ".zvdb");
  }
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

TEST(Backups, KeepTheLastThreeOfEachKind) {
  const Fixture database;
  const TestServer server(database.path, database.options);
  EXPECT_EQ(database.Sets(), Names{"0001"}) << "before anybody works with it";
  TestClient client(server);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(client.Ask(kBackUp).status, 0);
    EXPECT_EQ(client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(100 + i, "Later")).status, 0);
  }
  EXPECT_EQ(database.Sets(), (Names{"0001", "by hand 0003", "by hand 0004", "by hand 0005"}));
}

TEST(Backups, AreMadeWhateverTheDateOfTheLast) {
  // One of yesterday can be young enough until noon.
  for (const int hours : {48, -48}) {
    const Fixture database;
    for (const std::string& set : database.Sets()) fs::remove(database.Set(set));
    std::ofstream(database.Set("0007")) << "old";
    const auto then = fs::file_time_type::clock::now() + std::chrono::hours(hours);
    fs::last_write_time(database.Set("0007"), then);
    const TestServer server(database.path, database.options);
    EXPECT_EQ(database.Sets(), (Names{"0007", "0008"})) << hours;
  }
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
    EXPECT_EQ(Hex(client.Ask(kTellOfRestore).body), Hex(std::string(10, '\0')));
  }
  EXPECT_EQ(DumpDatabase(database.path), DumpDatabase(database.Set("0001")));
  fs::copy_file(database.Set("0001"), database.path, fs::copy_options::overwrite_existing);
  const TestServer server(database.path);
  TestClient client(server);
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
    ASSERT_EQ(SQLITE_OK, sqlite3_exec(file, kHundredMegabytes, nullptr, nullptr, nullptr))
        << sqlite3_errmsg(file);
    sqlite3_close(file);
  }
  const TestServer server(database.path);
  TestClient asker(server), saver(server);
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
    meanwhile += !isBackedUp();
  }
  RecordProperty("longest_reply_ms", static_cast<int>(longest.count() * 1000));
  EXPECT_EQ(0, backup.get());
  EXPECT_GT(meanwhile, 0);
}

TEST(Backups, LeaveNoLargeFileBesideTheDatabase) {
  const std::string path = MakeTestDatabase();
  Store store(path, Store::kOpen);
  const auto write = [&](size_t bytes) {
    Change change(store);
    store.SetMeta("test", std::string(bytes, 'x'));
    change.Commit();
  };
  ASSERT_TRUE(store.HoldFile());
  for (int i = 0; i < 20; ++i) write(1 << 20);
  EXPECT_GT(fs::file_size(path + "-wal"), 20 << 20);
  store.LetFileChange();
  for (int i = 0; i < 3; ++i) write(10);
  EXPECT_LT(fs::file_size(path + "-wal"), 8 << 20);
}

}  // namespace
}  // namespace zv::server
