#include "toolbox/core/run_state.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace zv {
namespace {

struct Change {
  const void* what;
  std::function<void()> putBack;
};

struct Runs {
  std::vector<Change> changes;  // of all runs that go on
  std::vector<size_t> begins;   // the first change of each, the innermost last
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

void BeginRun() { gRuns->begins.push_back(gRuns->changes.size()); }

void EndRun() {
  Runs& runs = *gRuns;
  if (runs.begins.empty()) return;
  runs.isPuttingBack = true;
  while (runs.changes.size() > runs.begins.back()) {
    const Change last = std::move(runs.changes.back());
    runs.changes.pop_back();
    last.putBack();
  }
  runs.isPuttingBack = false;
  runs.begins.pop_back();
}

bool IsFirstChangeInRun(const void* what) {
  const Runs& runs = *gRuns;
  if (runs.begins.empty() || runs.isPuttingBack) return false;
  const auto begin = runs.changes.begin() + static_cast<ptrdiff_t>(runs.begins.back());
  return !what ||
         std::ranges::find(begin, runs.changes.end(), what, &Change::what) == runs.changes.end();
}

void PutBackAfterRun(const void* what, std::function<void()> putBack) {
  if (IsFirstChangeInRun(what)) gRuns->changes.push_back({what, std::move(putBack)});
}

}  // namespace zv
