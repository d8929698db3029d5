// 200 processes that wait, run or get messages, beside the event sources of GLib's main loop.
#include <benchmark/benchmark.h>
#include <glib.h>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "platform/ui/ui_host.h"

namespace {

constexpr int kCount = 200;
constexpr int32_t kHour = 60 * 60;  // seconds

// While one of these lives, the processes run this function.
class Processes {
 public:
  // `main` is a plain function pointer, so the lambdas passed here can't capture anything.
  explicit Processes(void (*main)()) {
    // Host, task users and scheduler are installed once for the whole program, while the process
    // tables are set up for each object and disposed of with it.
    static const bool isReady = [] {
      zv::HostStart({.headless = true});
      zv::InstallTaskUsers();
      zv::InstallScheduler();
      return true;
    }();
    benchmark::DoNotOptimize(isReady);
    zv::InitScheduler();
    for (int i = 0; i < kCount; ++i) zv::StartProcess({.main = main, .name = "bench"});
  }
  ~Processes() { zv::DisposeProcessTables(); }
};

// The counterpart of Processes: as many sources, all attached to GLib's default context, which the
// benchmarks then iterate.
class Sources {
 public:
  explicit Sources(GSource* (*make)()) {
    for (GSource*& source : fSources) {
      source = make();
      g_source_set_callback(
          source, [](gpointer) -> gboolean { return G_SOURCE_CONTINUE; }, nullptr, nullptr);
      g_source_attach(source, nullptr);
    }
  }
  ~Sources() {
    for (GSource* source : fSources) {
      // Destroying detaches the source from the context; the reference from its creation is
      // separate and has to be given back too.
      g_source_destroy(source);
      g_source_unref(source);
    }
  }

 private:
  GSource* fSources[kCount];
};

void PassWaiting_scheduler(benchmark::State& state) {
  const Processes processes([] {
    // The long wait keeps the processes idle, so a pass has 200 of them to look after and none to
    // run.
    for (zv::EventRecord event;;) zv::ProcGetNextEvent(zv::kEveryEvent, event, kHour * 60);
  });
  for (auto _ : state) zv::MainLoop(false);
}
BENCHMARK(PassWaiting_scheduler)->Unit(benchmark::kMicrosecond);

void PassWaiting_glib(benchmark::State& state) {
  const Sources sources([] { return g_timeout_source_new_seconds(kHour); });
  // With false, the iteration returns at once instead of sleeping until a timeout is due.
  for (auto _ : state) g_main_context_iteration(nullptr, false);
}
BENCHMARK(PassWaiting_glib)->Unit(benchmark::kMicrosecond);

void PassRunning_scheduler(benchmark::State& state) {
  const Processes processes([] {
    // Each process gives up its turn at once, so switching is nearly all that is timed.
    for (;;) zv::Yield();
  });
  for (auto _ : state) zv::MainLoop(false);
}
BENCHMARK(PassRunning_scheduler)->Unit(benchmark::kMicrosecond);

void PassRunning_glib(benchmark::State& state) {
  // Idle sources are always ready and share one priority, so a single iteration calls all 200.
  const Sources sources([] { return g_idle_source_new(); });
  for (auto _ : state) g_main_context_iteration(nullptr, false);
}
BENCHMARK(PassRunning_glib)->Unit(benchmark::kMicrosecond);

}  // namespace
