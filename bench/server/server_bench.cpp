// A request to zvserver beside the same job done by PostgreSQL's client library and by plain
// SQLite. All three keep what they save: nothing returns before it is on disk.

#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sqlite3.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <string>

#include "bench/support/servers.h"
#include "platform/base/bytes.h"
#include "server/record_stream.h"

namespace zv::server {
namespace {

constexpr int kRecords = 10'000;

// Never the same twice: a store may leave out what changes nothing.
std::string Person(int id) {
  static int64_t version = 0;
  RecordWriter record;
  record.Add(kLongintField, ValueBytes(kLongintField, IntegerValue(id)));
  record.Add(kAlphaField, "Somebody " + std::to_string(id));
  record.Add(kTextField, std::to_string(++version) + std::string(200, 'x'));
  return record.Finish();
}

// A client that has opened a session.
class ZvLink {
 public:
  ZvLink() : fServer(People()) {
    Connect(fServer.Port());
    ReceiveRaw(72);
    ByteWriter opening;
    AddPacket(opening, 1, {});
    SendRaw(opening.View());
    ReceiveRaw(14);
    Ask(196, std::string(130, '\0'));
  }
  ~ZvLink() { close(fSocket); }

  std::string Ask(int16_t code, std::string_view body) {
    ByteWriter header;
    header.U16(uint16_t(code));
    header.U32(uint32_t(body.size()));
    ByteWriter packets;
    AddPacket(packets, 3, header.View());
    if (!body.empty()) AddPacket(packets, 3, body);
    SendRaw(packets.View());
    const std::string reply = ReceiveRaw(12 + 6);
    ByteReader answer(std::string_view(reply).substr(12));
    Require(answer.S16() == 0, "a request");
    const int32_t size = answer.S32();
    return size > 0 ? ReceiveRaw(size_t(size) + 12).substr(12) : std::string();
  }

 private:
  static std::string People() {
    std::ofstream data(Folder() + "/people.csv");
    data << "ID,Name,Notes\n";
    for (int id = 1; id <= kRecords; ++id)
      data << id << ",Somebody " << id << ',' << std::string(200, 'x') << '\n';
    return "database \"People\"\ntable 1 \"People\"\n"
           "field 1 \"ID\" longint unique\nfield 2 \"Name\" alpha 40\n"
           "field 3 \"Notes\" text\ndata 1 from people.csv\n";
  }

  void Connect(uint16_t port) {
    fSocket = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    Require(connect(fSocket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0,
            "connecting");
    const int on = 1;
    setsockopt(fSocket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  }

  static void AddPacket(ByteWriter& packets, uint8_t kind, std::string_view message) {
    packets.U32(uint32_t(kind) << 24 | 1);
    packets.U32(uint32_t(message.size()));
    packets.U32(0x01020304);
    packets.Bytes(message);
  }

  void SendRaw(std::string_view bytes) {
    Require(send(fSocket, bytes.data(), bytes.size(), MSG_NOSIGNAL) == ssize_t(bytes.size()),
            "sending");
  }

  std::string ReceiveRaw(size_t count) {
    std::string bytes(count, '\0');
    Require(recv(fSocket, bytes.data(), count, MSG_WAITALL) == ssize_t(count), "receiving");
    return bytes;
  }

  const ZvServer fServer;
  int fSocket = -1;
};

ZvLink& Zv() {
  static ZvLink link;
  return link;
}

Postgres& Pg() {
  static Postgres postgres;
  static const bool isFilled = [] {
    postgres.Run("CREATE TABLE people(id int PRIMARY KEY, name text, notes text)");
    postgres.Run(
        "INSERT INTO people SELECT i, 'Somebody ' || i, repeat('x', 200) "
        "FROM generate_series(1, 10000) i");
    return true;
  }();
  benchmark::DoNotOptimize(isFilled);
  return postgres;
}

class Sqlite {
 public:
  Sqlite() {
    sqlite3_open((Folder() + "/people.sqlite").c_str(), &fDatabase);
    Run("PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA locking_mode = EXCLUSIVE;"
        "CREATE TABLE people(id INTEGER PRIMARY KEY, data BLOB); BEGIN");
    for (int id = 1; id <= kRecords; ++id) Save(id);
    Run("COMMIT");
  }
  ~Sqlite() {
    for (sqlite3_stmt* statement : {fLoad, fSave}) sqlite3_finalize(statement);
    sqlite3_close(fDatabase);
  }

  void Save(int id) {
    if (!fSave) Prepare("REPLACE INTO people VALUES(?, ?)", fSave);
    const std::string data = Person(id);
    sqlite3_bind_int(fSave, 1, id);
    sqlite3_bind_blob(fSave, 2, data.data(), int(data.size()), SQLITE_STATIC);
    Require(sqlite3_step(fSave) == SQLITE_DONE, "saving");
    sqlite3_reset(fSave);
  }
  std::string Load(int id) {
    if (!fLoad) Prepare("SELECT data FROM people WHERE id = ?", fLoad);
    sqlite3_bind_int(fLoad, 1, id);
    Require(sqlite3_step(fLoad) == SQLITE_ROW, "loading");
    const std::string data(static_cast<const char*>(sqlite3_column_blob(fLoad, 0)),
                           size_t(sqlite3_column_bytes(fLoad, 0)));
    sqlite3_reset(fLoad);
    return data;
  }

 private:
  void Run(const char* sql) {
    Require(sqlite3_exec(fDatabase, sql, nullptr, nullptr, nullptr) == SQLITE_OK, sql);
  }
  void Prepare(const char* sql, sqlite3_stmt*& statement) {
    Require(sqlite3_prepare_v2(fDatabase, sql, -1, &statement, nullptr) == SQLITE_OK, sql);
  }

  sqlite3* fDatabase = nullptr;
  sqlite3_stmt *fLoad = nullptr, *fSave = nullptr;
};

Sqlite& Lite() {
  static Sqlite sqlite;
  return sqlite;
}

std::string Key(int record) {
  ByteWriter key;
  key.U32(uint32_t(record));
  key.U16(1);
  return std::string(key.View());
}

void RoundTrip_Zv(benchmark::State& state) {
  ZvLink& server = Zv();  // started before the clock
  for (auto _ : state) server.Ask(41, {});
}
void RoundTrip_PostgresSelect1(benchmark::State& state) {
  Postgres& server = Pg();
  for (auto _ : state) server.Run("SELECT 1");
}

int NextID(int& id) { return id = id % kRecords + 1; }

void LoadRecord_Zv(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) benchmark::DoNotOptimize(Zv().Ask(2, Key(NextID(id) - 1)));
}
void LoadRecord_Postgres(benchmark::State& state) {
  int id = 0;
  for (auto _ : state)
    Pg().Run(("SELECT * FROM people WHERE id = " + std::to_string(NextID(id))).c_str());
}
void LoadRecord_SqliteWithoutServer(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) benchmark::DoNotOptimize(Lite().Load(NextID(id)));
}

void SaveRecord_Zv(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) {
    NextID(id);
    Zv().Ask(4, Key(id - 1) + Person(id));
  }
}
void SaveRecord_Postgres(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) {
    NextID(id);
    Pg().Run(("UPDATE people SET notes = '" + std::to_string(id) + std::string(200, 'y') +
              "' WHERE id = " + std::to_string(id))
                 .c_str());
  }
}
void SaveRecord_SqliteWithoutServer(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) Lite().Save(NextID(id));
}

BENCHMARK(RoundTrip_Zv)->UseRealTime();
BENCHMARK(RoundTrip_PostgresSelect1)->UseRealTime();
BENCHMARK(LoadRecord_Zv)->UseRealTime();
BENCHMARK(LoadRecord_Postgres)->UseRealTime();
BENCHMARK(LoadRecord_SqliteWithoutServer)->UseRealTime();
BENCHMARK(SaveRecord_Zv)->UseRealTime();
BENCHMARK(SaveRecord_Postgres)->UseRealTime();
BENCHMARK(SaveRecord_SqliteWithoutServer)->UseRealTime();

}  // namespace
}  // namespace zv::server
