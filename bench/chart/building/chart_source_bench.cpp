// A chart of 100,000 records, summed up by their kind: from a server, beside SQLite, which has them
// in its own process.

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include "bench/support/database_client.h"
#include "chart/building/chart_source.h"

namespace zv {
namespace {

constexpr int kRecords = 100'000;

// 7919 has no common factor with 12, so the kinds take turns: 0, 11, 10 and so on, all twelve
// within any twelve records.
std::string KindOf(int record) { return "Kind " + std::to_string(record * 7919 % 12); }

std::string WriteDatabase() {
  std::ofstream data(Folder() + "/sales.csv");
  data << "Kind,Turnover\n";
  for (int record = 0; record < kRecords; ++record)
    data << KindOf(record) << ',' << record % 1000 << '\n';
  return "database \"Sales\"\ntable 1 \"Sales\"\n  field 1 \"Kind\" alpha 20\n"
         "  field 2 \"Turnover\" real\nuser 1 \"Designer\"\nuser 2 \"Administrator\"\n"
         "data 1 from sales.csv\n";
}

void ChartOfRecords(benchmark::State& state) {
  // Static, so that the server is filled once even if the library calls this function again with
  // more iterations.
  static const DatabaseClient client(WriteDatabase().c_str());
  // The first field makes the categories, and the second gives the values to be summed up.
  ChartChoice choice{.kind = kColumnChart,
                     .table = 1,
                     .categories = {.field = 1, .formula = {}},
                     .rows = {},
                     .values = {{.field = 2, .formula = {}}}};
  ChartRecord chart;
  for (auto _ : state)
    Require(BuildChart(choice, {0, 0, 250, 400}, chart) == kChartOk, "the chart");
  // Twelve kinds must give twelve categories; one for each record would mean that nothing was
  // grouped.
  Require(chart.Data().CategoryCount() == 12, "grouping");
}
BENCHMARK(ChartOfRecords)->UseRealTime()->Unit(benchmark::kMillisecond);

void ChartOfRecords_Sqlite(benchmark::State& state) {
  const std::string path = Folder() + "/sales.sqlite";
  sqlite3* database = nullptr;
  Require(sqlite3_open(path.c_str(), &database) == SQLITE_OK, "SQLite");
  const auto run = [&](const char* sql) {
    Require(sqlite3_exec(database, sql, nullptr, nullptr, nullptr) == SQLITE_OK, sql);
  };
  // The file may still have the table of an earlier call. The transaction stays open until all
  // rows are in, which spares a commit for each.
  run("begin; drop table if exists sales; create table sales(kind text, turnover real)");
  sqlite3_stmt* insert = nullptr;
  sqlite3_prepare_v2(database, "insert into sales values(?, ?)", -1, &insert, nullptr);
  for (int record = 0; record < kRecords; ++record) {
    // The text is a temporary that is gone after this statement. SQLITE_TRANSIENT makes SQLite
    // take its own copy.
    sqlite3_bind_text(insert, 1, KindOf(record).c_str(), -1, SQLITE_TRANSIENT);
    sqlite3_bind_double(insert, 2, record % 1000);
    sqlite3_step(insert);
    // A statement that has been stepped must be reset before it takes new values.
    sqlite3_reset(insert);
  }
  // The connection can't be closed while a statement is left.
  sqlite3_finalize(insert);
  run("commit");
  // Without a callback, the sums are computed and then dropped.
  for (auto _ : state) run("select kind, sum(turnover) from sales group by kind");
  sqlite3_close(database);
}
BENCHMARK(ChartOfRecords_Sqlite)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
