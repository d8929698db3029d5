// A selection sorted by a formula, beside SQLite sorting by an expression in the same process. For
// a formula that may read anything the client loads every record, else it fetches columns.

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include "bench/data/records/sales.h"
#include "data/records/client_sort.h"
#include "data/records/current_record.h"
#include "net/link/language_host.h"

namespace zv {
namespace {

// Times three sorts: a selection by a formula whose needs are declared, the same by one whose
// needs are left open, and SQLite rows by an expression. No formula text is interpreted:
// SortByFormula hooks PrepareFormula so that a C++ callback gives the first character of field 1
// in the current record. Its two wrappers must set NeedsOfFormula in the shared gLanguageHost
// before calling it, as it leaves that hook alone.
bool FirstLetter(int16_t table, int32_t, Handle, TypedValue& result) {
  TypedValue name;
  GetRecordFieldValue(GetTable(table), GetCurrentRecordBuffer(GetTable(table)), 1, name);
  result.type = kZvLongint;
  result.longint = name.alpha[0];
  return true;
}

void SortByFormula(benchmark::State& state) {
  OpenSales();
  SelectAllRecords(kNamesTable);
  gLanguageHost.PrepareFormula = [](int16_t table, Handle formula) -> LanguageHost::RecordFormula {
    return [=](int32_t record, TypedValue& result) {
      return FirstLetter(table, record, formula, result);
    };
  };
  bool ascending = false;
  for (auto _ : state) {
    // The selection stays sorted between passes, so turning the direction round keeps the sort
    // from meeting rows already in the wanted order.
    ascending = !ascending;
    AddSortCriterion(kNamesTable, {.ascending = ascending, .formula = OwnedHandle(NewHandle(4))});
    Require(SortSelection(kNamesTable), "sorting");
  }
  state.SetItemsProcessed(state.iterations() * kNames);
}

void SortByFormula_Zv(benchmark::State& state) {
  // Must name what FirstLetter reads, which is field 1 and nothing else.
  gLanguageHost.NeedsOfFormula = [](int16_t table, Handle) {
    return FormulaNeeds{.fields = {{table, 1}}, .areAll = true};
  };
  SortByFormula(state);
}

void SortByAnyFormula_Zv(benchmark::State& state) {
  // A fresh LanguageHost supplies the default hook, replacing the one that SortByFormula_Zv may
  // have left in the global.
  gLanguageHost.NeedsOfFormula = LanguageHost().NeedsOfFormula;
  SortByFormula(state);
}

void SortByExpression_SQLite(benchmark::State& state) {
  sqlite3* database = nullptr;
  sqlite3_open(":memory:", &database);
  sqlite3_exec(database, "CREATE TABLE names(name TEXT)", nullptr, nullptr, nullptr);
  for (int n = 0; n < kNames; ++n)
    sqlite3_exec(database, ("INSERT INTO names VALUES('" + NameOf(n) + "')").c_str(), nullptr,
                 nullptr, nullptr);
  sqlite3_stmt* sorted = nullptr;
  sqlite3_prepare_v2(database, "SELECT rowid FROM names ORDER BY length(name), rowid DESC", -1,
                     &sorted, nullptr);
  for (auto _ : state) {
    while (sqlite3_step(sorted) == SQLITE_ROW)
      benchmark::DoNotOptimize(sqlite3_column_int(sorted, 0));
    // Rewinds the statement, so the next pass sorts again from the start.
    sqlite3_reset(sorted);
  }
  state.SetItemsProcessed(state.iterations() * kNames);
  sqlite3_finalize(sorted);
  sqlite3_close(database);
}

BENCHMARK(SortByFormula_Zv)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SortByAnyFormula_Zv)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(SortByExpression_SQLite)->UseRealTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
