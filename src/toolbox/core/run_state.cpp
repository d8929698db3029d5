/*
 * Keeps a stack of open runs for each process, so that what a run changes can be undone. A change
 * is noted in the innermost run with a function that restores the old state. Ending the run calls
 * these functions from the last to the first; keeping it hands them to the run around it.
 */
#include "toolbox/core/run_state.h"

#include <set>
#include <utility>
#include <vector>

namespace zv {
namespace {

struct Change {
  const void* what;
  std::function<void()> putBack;
};

struct Run {
  std::vector<Change> changes;  // the last one is put back first
  std::set<const void*> changed;

  void Add(Change change) {
    if (change.what && !changed.insert(change.what).second) return;
    changes.push_back(std::move(change));
  }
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
  // Until this is cleared IsFirstChangeInRun says no, so a putBack that touches a PerRun value
  // adds nothing to the list being emptied.
  runs.isPuttingBack = true;
  while (!runs.open.back().changes.empty()) {
    const Change last = std::move(runs.open.back().changes.back());
    runs.open.back().changes.pop_back();
    last.putBack();
  }
  runs.isPuttingBack = false;
  runs.open.pop_back();
}

void KeepRun() {
  std::vector<Run>& open = gRuns->open;
  if (open.empty()) return;
  Run kept = std::move(open.back());
  open.pop_back();
  if (open.empty()) return;
  // Add drops a change whose address the outer run already holds: its value is the older one and
  // must win.
  for (Change& change : kept.changes) open.back().Add(std::move(change));
}

bool IsFirstChangeInRun(const void* what) {
  const Runs& runs = *gRuns;
  return !runs.open.empty() && !runs.isPuttingBack && !runs.open.back().changed.contains(what);
}

void PutBackAfterRun(const void* what, std::function<void()> putBack) {
  if (IsFirstChangeInRun(what)) gRuns->open.back().Add({what, std::move(putBack)});
}

}  // namespace zv
