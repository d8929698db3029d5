#include "toolbox/core/run_state.h"

#include <set>
#include <utility>
#include <vector>

namespace zv {
namespace {

struct Run {
  std::vector<std::function<void()>> putBack;  // the last change is put back first
  std::set<const void*> changed;
};

struct Runs {
  std::vector<Run> open;  // the innermost last
  bool isPuttingBack = false;
};
PerProcess<Runs> gRuns;

// Never destroyed: static objects of other rooms take themselves out when the program exits.
std::vector<RequestValueKeeper*>& RequestValues() {
  static auto* values = new std::vector<RequestValueKeeper*>;
  return *values;
}

}  // namespace

RequestValueKeeper::RequestValueKeeper() { RequestValues().push_back(this); }
RequestValueKeeper::~RequestValueKeeper() { std::erase(RequestValues(), this); }

void DestroyRequestValues(ProcessNumber process) {
  for (RequestValueKeeper* value : RequestValues()) value->EndRequest(process);
}

void BeginRun() { gRuns->open.emplace_back(); }

void EndRun() {
  Runs& runs = *gRuns;
  if (runs.open.empty()) return;
  runs.isPuttingBack = true;
  while (!runs.open.back().putBack.empty()) {
    const std::function<void()> last = std::move(runs.open.back().putBack.back());
    runs.open.back().putBack.pop_back();
    last();
  }
  runs.isPuttingBack = false;
  runs.open.pop_back();
}

bool IsFirstChangeInRun(const void* what) {
  const Runs& runs = *gRuns;
  return !runs.open.empty() && !runs.isPuttingBack && !runs.open.back().changed.contains(what);
}

void PutBackAfterRun(const void* what, std::function<void()> putBack) {
  if (!IsFirstChangeInRun(what)) return;
  Run& run = gRuns->open.back();
  run.putBack.push_back(std::move(putBack));
  if (what) run.changed.insert(what);
}

}  // namespace zv
