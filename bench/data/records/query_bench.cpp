// Queries and sorts of 200,000 records, beside PostgreSQL. What is found stays on the server.

#include <benchmark/benchmark.h>

#include "bench/support/database_client.h"
#include "data/records/client_sort.h"
#include "net/link/query_lines.h"

namespace zv {
namespace {

constexpr int kRecords = 200'000;
constexpr int16_t kIndexed = 1, kNumber = 2, kText = 3;

int Shuffled(int record) { return static_cast<int>(int64_t{record} * 7919 % kRecords); }

const char* DatabaseWithData() {
  std::ofstream data(Folder() + "/sales.csv");
  data << "ID,Amount,Firm,Notes\n";
  for (int record = 0; record < kRecords; ++record)
    data << Shuffled(record) << ',' << Shuffled(record + 5) << ".5,Firm " << Shuffled(record + 9)
         << ',' << std::string(60, 'x') << '\n';
  return "database \"Sales\"\ntable 1 \"Sales\"\n  field 1 \"ID\" longint indexed\n"
         "  field 2 \"Amount\" real\n  field 3 \"Firm\" alpha 40\n  field 4 \"Notes\" text\n"
         "user 1 \"Designer\"\nuser 2 \"Administrator\"\ndata 1 from sales.csv\n";
}

void Open() { static const DatabaseClient client(DatabaseWithData()); }

TypedValue Number(int32_t number) {
  TypedValue value{};
  value.type = kZvLongint;
  value.longint = number;
  return value;
}

void Find(benchmark::State& state, int16_t field, int32_t below) {
  Open();
  const TypedValue limit = Number(below);
  for (auto _ : state) {
    AddQueryLine(1, 0, field, kIsLess, &limit);
    Require(SendQuery(1, true) == below, "the query");
  }
}

void Sort(benchmark::State& state, int16_t field) {
  Open();
  for (auto _ : state) {
    SelectAllRecords(1);
    AddSortCriterion(1, {.field = field});
    Require(SortSelection(1), "sorting");
  }
}

void Ask(benchmark::State& state, const char* sql) {
  static Postgres server;
  static const bool isFilled = [] {
    server.Run("create table sales(id int, amount float8, firm text, notes text)");
    server.Run(
        "insert into sales select n * 7919::bigint % 200000, (n + 5) * 7919::bigint % 200000 + 0.5,"
        " 'Firm ' || (n + 9) * 7919::bigint % 200000, repeat('x', 60)"
        " from generate_series(0, 199999) n");
    server.Run("create index on sales(id)");
    server.Run("analyze sales");
    return true;
  }();
  benchmark::DoNotOptimize(isFilled);
  for (auto _ : state) server.Run(sql);
}

void FindByIndex_Zv(benchmark::State& state) { Find(state, kIndexed, 2000); }
void FindByIndex_Postgres(benchmark::State& state) {
  Ask(state, "select count(notes) from sales where id < 2000");
}
void FindWithoutIndex_Zv(benchmark::State& state) { Find(state, kNumber, 2000); }
void FindWithoutIndex_Postgres(benchmark::State& state) {
  Ask(state, "select count(notes) from sales where amount < 2000");
}
void SortByNumber_Zv(benchmark::State& state) { Sort(state, kNumber); }
void SortByNumber_Postgres(benchmark::State& state) {
  Ask(state, "select count(*) from (select id from sales order by amount offset 0) sorted");
}
void SortByText_Zv(benchmark::State& state) { Sort(state, kText); }
void SortByText_Postgres(benchmark::State& state) {
  Ask(state, "select count(*) from (select id from sales order by firm offset 0) sorted");
}

BENCHMARK(FindByIndex_Zv)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(FindByIndex_Postgres)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(FindWithoutIndex_Zv)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(FindWithoutIndex_Postgres)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SortByNumber_Zv)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SortByNumber_Postgres)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SortByText_Zv)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SortByText_Postgres)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
