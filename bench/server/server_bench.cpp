// A request to zvserver beside the same job done by PostgreSQL's client library and by plain
// SQLite. All three keep what they save: nothing returns before it is on disk.

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <string>

#include "bench/server/people.h"

namespace zv::server {
namespace {

// One logged-in link for all benchmarks here, made at the first call. That call also starts the
// server if nothing has yet.
ZvLink& Zv() {
  static ZvLink link;
  return link;
}

class Sqlite {
 public:
  Sqlite() {
    sqlite3_open((Folder() + "/people.sqlite").c_str(), &fDatabase);
    // With synchronous = FULL the log is synced at each commit, which makes a save wait for the
    // disk. The BEGIN at the end puts all the first records into one transaction, so filling the
    // table doesn't wait 10,000 times.
    Run("PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA locking_mode = EXCLUSIVE;"
        "CREATE TABLE people(id INTEGER PRIMARY KEY, data BLOB); BEGIN");
    for (int id = 1; id <= kRecords; ++id) Save(id);
    // From here on no transaction is open, so each Save commits by itself.
    Run("COMMIT");
  }
  ~Sqlite() {
    // Statements have to be finalized before the database closes. One that was never prepared is
    // null, which sqlite3_finalize accepts.
    for (sqlite3_stmt* statement : {fLoad, fSave}) sqlite3_finalize(statement);
    sqlite3_close(fDatabase);
  }

  void Save(int id) {
    // Prepared at the first use and kept. REPLACE inserts a new id and overwrites a known one, so
    // the same statement fills the table and changes it later.
    if (!fSave) Prepare("REPLACE INTO people VALUES(?, ?)", fSave);
    const std::string data = Person(id);
    sqlite3_bind_int(fSave, 1, id);
    // SQLITE_STATIC makes SQLite use the bytes where they lie, without a copy. `data` must
    // therefore live until the step is done.
    sqlite3_bind_blob(fSave, 2, data.data(), int(data.size()), SQLITE_STATIC);
    Require(sqlite3_step(fSave) == SQLITE_DONE, "saving");
    // Without the reset, the bindings of the next call would be refused.
    sqlite3_reset(fSave);
  }
  std::string Load(int id) {
    if (!fLoad) Prepare("SELECT data FROM people WHERE id = ?", fLoad);
    sqlite3_bind_int(fLoad, 1, id);
    Require(sqlite3_step(fLoad) == SQLITE_ROW, "loading");
    // Copied before the reset, after which the pointer to the blob is no longer valid.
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

PostgresLink& Pg() {
  static PostgresLink link;
  return link;
}

void RoundTrip_Zv(benchmark::State& state) {
  ZvLink& server = Zv();  // started before the clock
  // An empty body, so the request is a single header packet.
  for (auto _ : state) server.Ask(41, {});
}
void RoundTrip_PostgresSelect1(benchmark::State& state) {
  PostgresLink& server = Pg();
  for (auto _ : state) server.Run("SELECT 1");
}

// Goes through 1 to kRecords and round again: 0 gives 1, 9,999 gives 10,000, and 10,000 gives
// 10000 % 10000 + 1 = 1. It changes the caller's id as well as returning it.
int NextID(int& id) { return id = id % kRecords + 1; }

void LoadRecord_Zv(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) Zv().Load(NextID(id));
}
void LoadRecord_Postgres(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) Pg().Load(NextID(id));
}
void LoadRecord_SqliteWithoutServer(benchmark::State& state) {
  int id = 0;
  // The loaded string is handed to the library so that the compiler can't drop it as unused.
  for (auto _ : state) benchmark::DoNotOptimize(Lite().Load(NextID(id)));
}

void SaveRecord_Zv(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) Zv().Save(NextID(id));
}
void SaveRecord_Postgres(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) Pg().Save(NextID(id));
}
void SaveRecord_SqliteWithoutServer(benchmark::State& state) {
  int id = 0;
  for (auto _ : state) Lite().Save(NextID(id));
}

// Real time, here and below, because much of the work is done by other processes or spent waiting
// for the disk, and the processor time of this thread would leave that out.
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
