#include <algorithm>
#include <filesystem>
#include <fstream>

#include "server/building.h"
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
  const Fixture database;
  std::ofstream(database.Set("0007")) << "old";
  const auto tomorrow = fs::file_time_type::clock::now() + std::chrono::hours(30);
  fs::last_write_time(database.Set("0007"), tomorrow);
  const TestServer server(database.path, database.options);
  EXPECT_EQ(database.Sets(), (Names{"0007", "0008"}));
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

}  // namespace
}  // namespace zv::server
