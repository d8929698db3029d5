// Fifty clients at once, who save every tenth record that they ask for, beside PostgreSQL.

#include <benchmark/benchmark.h>

#include "bench/server/people.h"

namespace zv::server {
namespace {

constexpr int kClients = 50, kRecordsOfEach = kRecords / kClients;

template <class Link>
void FiftyClients(benchmark::State& state) {
  Link link;
  const int first = state.thread_index() * kRecordsOfEach + 1;
  int turn = state.thread_index();
  for (auto _ : state) {
    const int id = first + ++turn % kRecordsOfEach;
    turn % 10 == 0 ? link.Save(id) : link.Load(id);
  }
  state.SetItemsProcessed(state.iterations());
}

BENCHMARK(FiftyClients<ZvLink>)->Name("FiftyClients_Zv")->Threads(kClients)->UseRealTime();
BENCHMARK(FiftyClients<PostgresLink>)
    ->Name("FiftyClients_Postgres")
    ->Threads(kClients)
    ->UseRealTime();

}  // namespace
}  // namespace zv::server
