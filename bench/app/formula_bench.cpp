// A query by formula over 100000 records, beside Python's sqlite3, which calls the same condition
// as a function for each row of its own file.

#include <benchmark/benchmark.h>

#include <cstdio>

#include "bench/app/program.h"
#include "bench/support/servers.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "forms/runtime/userenv/formula_scan.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_stream.h"

namespace zv {
namespace {

void FindByFormula(benchmark::State& state) {
  DoInProgram([&](saisierec_list&) {
    // The formula is tokenized once, ahead of the timing, so the loop measures the query alone.
    const OwnedHandle formula = NewTokenStream();
    Require(TokenizeLine(GetTable(1), formula.get(), "Column2>150000"), "the formula");
    for (auto _ : state) QueryByFormula(formula.get(), 1);
    // Column2 holds three times the number of the record, so record 50000 has exactly 150000 and
    // fails the condition. The first match is 50001, which leaves 100000 - 50001 = 49999 records.
    constexpr int kFirstFound = 150000 / 3 + 1;
    Require(StateOfTable(1)->selectionCount == kRecords - kFirstFound, "the query");
  });
}
BENCHMARK(FindByFormula)->UseRealTime()->Unit(benchmark::kMillisecond);

// The values 3 * i are those of Column2. It prints the shortest of five runs, in seconds.
constexpr char kScript[] = R"(
import sqlite3, sys, time
db = sqlite3.connect(sys.argv[1])
db.execute('create table rows(value)')
db.executemany('insert into rows values(?)', ((3 * i,) for i in range(int(sys.argv[2]))))
db.commit()
db.create_function('wanted', 1, lambda value: value > 150000)
def run():
    start = time.perf_counter()
    db.execute('select rowid from rows where wanted(value)').fetchall()
    return time.perf_counter() - start
print(min(run() for _ in range(5)))
)";

void FindByFormula_Python(benchmark::State& state) {
  std::ofstream(Folder() + "/query.py") << kScript;
  for (auto _ : state) {
    // The script creates its table unconditionally and would fail on a file that already has one.
    std::filesystem::remove(Folder() + "/python.db");
    const std::string command =
        "python3 " + Folder() + "/query.py " + Folder() + "/python.db " + std::to_string(kRecords);
    std::FILE* output = popen(command.c_str(), "r");
    double seconds = 0;
    Require(output && std::fscanf(output, "%lf", &seconds) == 1, "Python");
    pclose(output);
    // The script's own figure replaces the elapsed time, so neither the start of Python nor the
    // filling of the table counts.
    state.SetIterationTime(seconds);
  }
}
BENCHMARK(FindByFormula_Python)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace zv
