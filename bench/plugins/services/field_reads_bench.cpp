// A field of the current record as plug-ins read it, beside a column read through SQLite's C
// interface.

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include "bench/support/database_client.h"
#include "data/records/current_record.h"
#include "plugins/host_entry.h"
#include "plugins/services/services.h"
#include "zvservices.h"

namespace zv {
namespace {

constexpr char kDatabase[] =
    "database \"Read\"\ntable 1 \"Names\"\nfield 1 \"Name\" alpha 40\nfield 2 \"Size\" longint\n"
    "user 1 \"Designer\"\nuser 2 \"Administrator\"\ndata 1 from names.csv\n";

const char* DatabaseWithData() {
  // The file must exist before the server builds its database, because kDatabase names it as the
  // data of table 1. The temporary stream is closed at the end of this statement, so the row is
  // written out by the time the text is returned.
  std::ofstream(Folder() + "/names.csv") << "Name,Size\nSomebody 1234,70000\n";
  return kDatabase;
}

void ReadFields_Zv(benchmark::State& state) {
  // Static, so that repeated runs share one server and one connection.
  static const DatabaseClient client(DatabaseWithData());
  InstallServices();
  LoadRecord(GetSelectedRecordNumber(0, 1), 1);
  for (auto _ : state) {
    // Both blocks ask for table 1; shortArg2 picks the field, 1 for Name and 2 for Size. They are
    // fresh on each pass, so an old answer can't satisfy the check.
    HostCallBlock name{.shortArg1 = 1, .shortArg2 = 1}, size{.shortArg1 = 1, .shortArg2 = 2};
    PluginCallback(-kZvReadField, &name);
    PluginCallback(-kZvReadField, &size);
    benchmark::DoNotOptimize(name.name);
    // The first byte of the name is its length: "Somebody 1234" has 13 characters.
    if (name.name[0] != 13 || size.long5 != 70000) state.SkipWithError("another value came back");
  }
}
BENCHMARK(ReadFields_Zv);

void ReadFields_SQLite(benchmark::State& state) {
  sqlite3* database = nullptr;
  sqlite3_open(":memory:", &database);
  sqlite3_exec(database,
               "CREATE TABLE names(name TEXT, size INTEGER);"
               "INSERT INTO names VALUES('Somebody 1234', 70000)",
               nullptr, nullptr, nullptr);
  sqlite3_stmt* row = nullptr;
  sqlite3_prepare_v2(database, "SELECT name, size FROM names", -1, &row, nullptr);
  // One step puts the statement on its only row, where it stays. The loop therefore times reading
  // columns, without running the query again.
  sqlite3_step(row);
  for (auto _ : state) {
    char name[82];
    const int length = sqlite3_column_bytes(row, 0);
    // Copies the 13 bytes without a terminating zero, since the pointer belongs to SQLite and the
    // plug-in's side gets a copy too.
    std::memcpy(name, sqlite3_column_text(row, 0), size_t(length));
    benchmark::DoNotOptimize(name);
    if (length != 13 || sqlite3_column_int(row, 1) != 70000)
      state.SkipWithError("another value came back");
  }
  // The statement goes first: sqlite3_close refuses to close a database that still has one.
  sqlite3_finalize(row);
  sqlite3_close(database);
}
BENCHMARK(ReadFields_SQLite);

}  // namespace
}  // namespace zv
