// What was acknowledged survives the server's sudden end, whole.

#include <signal.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <thread>

#include "platform/base/bytes.h"
#include "server/record_stream.h"
#include "server/records.h"
#include "server/resources.h"
#include "tests/server/test_server.h"
#include "tests/support/test_places.h"

// What a power cut leaves of each file lies beside it: all that was there when somebody waited for
// the disk last.
static bool gPowerMayFail = false;
static constexpr char kLeft[] = ".left";

extern "C" int fdatasync(int file) {
  const std::string path = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file));
  if (gPowerMayFail && std::filesystem::is_regular_file(path)) {
    std::filesystem::copy_file(path, path + ".new",
                               std::filesystem::copy_options::overwrite_existing);
    std::filesystem::rename(path + ".new", path + kLeft);
  }
  return static_cast<int>(syscall(SYS_fdatasync, file));
}

namespace zv::server {
namespace {

void CutPower(const std::string& path) {
  for (const std::string& file : {path, path + "-wal"}) std::filesystem::rename(file + kLeft, file);
}

// Saves until the connection breaks. Every transaction makes a firm and a person with the same ID.
struct Acknowledged {
  std::vector<int32_t> firms, pairs;
};

std::string NewRecord(int16_t table, const std::string& stream) {
  ByteWriter head;
  head.U32(uint32_t(-3));
  head.U16(uint16_t(table));
  return std::string(head.View()) + stream;
}

bool IsAcknowledged(TestClient& client, int16_t code, const std::string& body, size_t replySize) {
  client.Send(code, body);
  const std::string reply = client.ReceiveRaw(12 + 6 + (replySize ? 12 + replySize : 0));
  return reply.size() == 12 + 6 + (replySize ? 12 + replySize : 0);
}

Acknowledged WorkUntilTheEnd(TestClient& client, int32_t firstID) {
  Acknowledged done;
  for (int32_t id = firstID;; id += 2) {
    if (!IsAcknowledged(client, 4, NewRecord(1, Firm(id, "Single")), 4)) return done;
    done.firms.push_back(id);
    IsAcknowledged(client, 11, Bytes("0000"), 0);
    IsAcknowledged(client, 4, NewRecord(1, Firm(id + 1, "Pair", std::string(5000, 'x'))), 4);
    IsAcknowledged(client, 4, NewRecord(2, Person(id + 1, id + 1, "Pair")), 4);
    if (!IsAcknowledged(client, 12, Bytes("44556677 FFFFFFFF FFFFFFFF"), 12)) return done;
    done.pairs.push_back(id + 1);
  }
}

std::map<int32_t, int> CountIDs(Records& records, const Schema& schema, int table) {
  std::map<int32_t, int> ids;
  for (const int32_t record : records.All(table)) {
    const LoadedRecord loaded(records.Load(table, record));
    EXPECT_TRUE(loaded.isThere);
    ++ids[int32_t(ReadValues(loaded.view, schema, table, {1})[0].integer)];
  }
  return ids;
}

TEST(Crash, LosesNothingThatWasAcknowledged) {
  const std::string path = MakeTestDatabase();
  for (int round = 0; round < 6; ++round) {
    SCOPED_TRACE(round);
    gPowerMayFail = round % 2 == 1;
    auto server = std::make_unique<TestServer>(path);
    TestClient one(*server), two(*server);
    Acknowledged ofOne, ofTwo;
    std::thread first([&] { ofOne = WorkUntilTheEnd(one, 1'000'000 * (round + 1)); });
    std::thread second([&] { ofTwo = WorkUntilTheEnd(two, 1'000'000 * (round + 1) + 500'000); });
    usleep(useconds_t(20'000 + 35'000 * round));
    server->Kill();
    first.join();
    second.join();
    if (gPowerMayFail) CutPower(path);

    Store store(path, Store::kOpen);
    DatabaseResources resources(store);
    Schema schema;
    ASSERT_TRUE(schema.Read([&](ResType type, int16_t id) {
      const auto resource = resources.Get(kStructureFile, type, id);
      return resource ? resource->data : std::string();
    }));
    Records records(store, schema);
    const auto firms = CountIDs(records, schema, 1), people = CountIDs(records, schema, 2);
    for (const Acknowledged* done : {&ofOne, &ofTwo}) {
      for (const int32_t id : done->firms) EXPECT_EQ(1, firms.count(id)) << id;
      for (const int32_t id : done->pairs) EXPECT_EQ(1, firms.count(id) * people.count(id)) << id;
    }
    // Half a transaction would be a pair without its person.
    for (const int32_t record : records.All(1)) {
      const LoadedRecord firm(records.Load(1, record));
      if (ReadValues(firm.view, schema, 1, {2})[0].text != "Pair") continue;
      EXPECT_EQ(1u, people.count(int32_t(ReadValues(firm.view, schema, 1, {1})[0].integer)));
    }
    // The indexes know all of it.
    const Indexes::Index* index = records.GetIndexes().Find(1, {1});
    ASSERT_TRUE(index);
    EXPECT_EQ(records.All(1).size(), records.GetIndexes().Search(*index, {}, {}).size());
  }
}

std::string BackupOf(const std::string& path, int number) {
  return path.substr(0, path.rfind('.')) + " 000" + std::to_string(number) + ".zvdb";
}

void PutCopyInPlace(const std::string& path) {
  Options options;
  options.keepsCopies = true;
  auto server = std::make_unique<TestServer>(path, options);
  TestClient client(*server);
  for (int32_t id = 100; id < 300; ++id)
    IsAcknowledged(client, 4, NewRecord(1, Firm(id, "Later", std::string(5000, 'x'))), 4);
  server->Kill();
  ASSERT_TRUE(std::filesystem::exists(std::filesystem::canonical(path).string() + "-wal"));
  std::filesystem::copy_file(BackupOf(path, 1), path,
                             std::filesystem::copy_options::overwrite_existing);
  for (const int32_t id : {100, 101}) {  // also when it is opened again
    const TestServer again(path);
    TestClient other(again);
    EXPECT_EQ(0, other.Ask(4, NewRecord(1, Firm(id, "New"))).status);
    ByteWriter count;
    count.U32(uint32_t(id - 96));
    EXPECT_EQ(Hex(count.View()), Hex(other.Ask(18, Bytes("0001")).body));
  }
}

// Whoever puts a copy in the place of a database that was cut off gets the copy.
TEST(Crash, LeavesNothingThatRuinsACopy) { PutCopyInPlace(MakeTestDatabase()); }

TEST(Crash, LeavesNothingThatRuinsACopyBehindALink) {
  const std::string path = MakeTestDatabase(), link = TestHomeFolder() + "/firm.zvdb";
  std::filesystem::create_directory(TestHomeFolder() + "/disk");
  std::filesystem::rename(path, TestHomeFolder() + "/disk/test.zvdb");
  std::filesystem::create_symlink("disk/test.zvdb", link);
  PutCopyInPlace(link);
}

// Also one that isn't the server's own, whatever the dead server had changed.
TEST(Crash, LeavesNothingThatRuinsAnOlderFile) {
  for (const bool onlyChanges : {true, false}) {
    SCOPED_TRACE(onlyChanges);
    const std::string path = MakeTestDatabase(), older = path + ".cp", aside = path + "-wal.1";
    for (const std::string& former : {older, aside}) std::filesystem::remove(former);
    { const TestServer before(path); }
    std::filesystem::copy_file(path, older);
    auto server = std::make_unique<TestServer>(path);
    TestClient client(*server);
    for (int32_t id = 100; id < (onlyChanges ? 101 : 300); ++id)
      IsAcknowledged(client, 4,
                     onlyChanges ? Bytes("00000001 0001") + Firm(2, "Later")
                                 : NewRecord(1, Firm(id, "Later", std::string(5000, 'x'))),
                     4);
    server->Kill();
    const auto log = std::filesystem::file_size(path + "-wal");
    std::filesystem::copy_file(older, path, std::filesystem::copy_options::overwrite_existing);
    std::string firm;
    for (int i = 0; i < 2; ++i) {  // also when the next one is cut off
      auto again = std::make_unique<TestServer>(path);
      TestClient other(*again);
      const std::string now = other.Ask(2, Bytes("00000001 0001")).body;
      EXPECT_EQ(std::string::npos, now.find("Later"));
      EXPECT_NE(std::string::npos, now.find(i == 0 ? "vila" : "Mine")) << Hex(now);
      EXPECT_TRUE(IsAcknowledged(other, 4, Bytes("00000001 0001") + Firm(2, "Mine"), 4));
      again->Kill();
    }
    EXPECT_EQ(log, std::filesystem::file_size(aside)) << "it may still be wanted";
  }
}

TEST(Crash, LetsTheServerStartOnAFullDisk) {
  const std::string path = MakeTestDatabase();
  auto server = std::make_unique<TestServer>(path);
  TestClient client(*server);
  for (int32_t id = 100; id < 120; ++id)
    IsAcknowledged(client, 4, NewRecord(1, Firm(id, "Later", std::string(5000, 'x'))), 4);
  server->Kill();

  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit full{std::filesystem::file_size(path), limit.rlim_max};
  signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &full);
  Options options;
  options.keepsCopies = true;
  const TestServer onFullDisk(path, options);
  setrlimit(RLIMIT_FSIZE, &limit);
  TestClient reader(onFullDisk);
  Play(reader, {{18, "0001", "00000017"}});
}

TEST(Crash, IsNoAnswerToAFullDisk) {
  const std::string path = MakeTestDatabase();
  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  const rlimit little{1 << 20, limit.rlim_max};
  signal(SIGXFSZ, SIG_IGN);
  setrlimit(RLIMIT_FSIZE, &little);
  const TestServer server(path);
  setrlimit(RLIMIT_FSIZE, &limit);

  TestClient client(server);
  int32_t saved = 0;
  Reply reply;
  do {
    reply = client.Ask(4, NewRecord(1, Firm(100 + saved, "Big", std::string(100'000, 'x'))));
    saved += reply.status == 0;
  } while (reply.status == 0 && saved < 100);
  EXPECT_EQ(-10605, reply.status);
  EXPECT_GT(saved, 3);
  ByteWriter count;
  count.U32(uint32_t(3 + saved));
  EXPECT_EQ(Hex(count.View()), Hex(client.Ask(18, Bytes("0001")).body));
  EXPECT_EQ(0, client.Ask(2, Bytes("00000003 0001")).status);
}

}  // namespace
}  // namespace zv::server
