// Queries and sorts of 200,000 records, beside PostgreSQL. What is found stays on the server.

#include <benchmark/benchmark.h>

#include "bench/data/records/sales.h"
#include "data/records/client_sort.h"
#include "net/link/query_lines.h"

namespace zv {
namespace {

// Times finding 2,000 of the 200,000 sales and sorting them all, on our server and on PostgreSQL.
// Find and Sort work on the database that OpenSales provides, while Ask fills one PostgreSQL table
// with the same formulas and then repeats a statement. Both servers are set up on first use and
// shared by the later benchmarks.
constexpr int16_t kIndexed = 1, kNumber = 2, kText = 3;

TypedValue Number(int32_t number) {
  TypedValue value{};
  value.type = kZvLongint;
  value.longint = number;
  return value;
}

void Find(benchmark::State& state, int16_t field, int32_t below) {
  OpenSales();
  const TypedValue limit = Number(below);
  for (auto _ : state) {
    AddQueryLine(kSalesTable, 0, field, kIsLess, &limit);
    // The count must equal `below`: the ids are 0 to 199,999 without repeats, and the amounts are
    // such numbers plus 0.5, so 1999.5 is the last one under 2000.
    Require(SendQuery(kSalesTable, true) == below, "the query");
  }
}

void Sort(benchmark::State& state, int16_t field) {
  OpenSales();
  for (auto _ : state) {
    // Makes each pass sort the whole table again, and is timed with it.
    SelectAllRecords(kSalesTable);
    AddSortCriterion(kSalesTable, {.field = field});
    Require(SortSelection(kSalesTable), "sorting");
  }
}

void Ask(benchmark::State& state, const char* sql) {
  static Postgres server;
  // Runs once, after `server` has been constructed, however many benchmarks call Ask.
  static const bool isFilled = [] {
    server.Run("create table sales(id int, amount float8, firm text, notes text)");
    // The same rows as in OpenSales: n = 1 gives id 7919, amount 47514.5 and "Firm 79190".
    server.Run(
        "insert into sales select n * 7919::bigint % 200000, (n + 5) * 7919::bigint % 200000 + 0.5,"
        " 'Firm ' || (n + 9) * 7919::bigint % 200000, repeat('x', 60)"
        " from generate_series(0, 199999) n");
    server.Run("create index on sales(id)");
    // Gives the planner statistics about the new rows, by which it chooses its plans.
    server.Run("analyze sales");
    return true;
  }();
  benchmark::DoNotOptimize(isFilled);
  for (auto _ : state) server.Run(sql);
}

void FindByIndex_Zv(benchmark::State& state) { Find(state, kIndexed, 2000); }
void FindByIndex_Postgres(benchmark::State& state) {
  // Counting `notes` makes the server visit the rows, as the index on id alone can't answer it.
  Ask(state, "select count(notes) from sales where id < 2000");
}
void FindWithoutIndex_Zv(benchmark::State& state) { Find(state, kNumber, 2000); }
void FindWithoutIndex_Postgres(benchmark::State& state) {
  Ask(state, "select count(notes) from sales where amount < 2000");
}
void SortByNumber_Zv(benchmark::State& state) { Sort(state, kNumber); }
void SortByNumber_Postgres(benchmark::State& state) {
  // offset 0 keeps the subquery apart from the outer query, so the sort is carried out, while only
  // a count comes back.
  Ask(state, "select count(*) from (select id from sales order by amount offset 0) sorted");
}
void SortByText_Zv(benchmark::State& state) { Sort(state, kText); }
void SortByText_Postgres(benchmark::State& state) {
  Ask(state, "select count(*) from (select id from sales order by firm offset 0) sorted");
}

// Real time, because PostgreSQL works in processes of its own, which the CPU time of this one
// leaves out.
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
