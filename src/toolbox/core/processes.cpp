#include "toolbox/core/processes.h"

#include <algorithm>
#include <utility>

#include "platform/base/clock.h"

namespace zv {
namespace {

// Who has something to give back when a process ends, oldest first. Never destroyed: static objects
// of other rooms take themselves out when the program exits.
template <class Holder>
class EndList {
 public:
  void Add(ProcessNumber process, Holder* holder) { fEntries.push_back({process, holder}); }

  void Remove(ProcessNumber process, Holder* holder) {
    std::erase(fEntries, Entry{process, holder});
  }

  void RemoveAll(Holder* holder) {
    std::erase_if(fEntries, [=](const Entry& entry) { return entry.second == holder; });
  }

  // The newest holder of the process, taken out of the list; null when none is left.
  Holder* TakeNewest(ProcessNumber process) {
    auto found = std::find_if(fEntries.rbegin(), fEntries.rend(),
                              [=](const Entry& entry) { return entry.first == process; });
    if (found == fEntries.rend()) return nullptr;
    Holder* holder = found->second;
    fEntries.erase(std::next(found).base());
    return holder;
  }

 private:
  using Entry = std::pair<ProcessNumber, Holder*>;
  std::vector<Entry> fEntries;
};

EndList<ProcessClaim>& Claims() {
  static auto* list = new EndList<ProcessClaim>;
  return *list;
}

EndList<ProcessValueKeeper>& Values() {
  static auto* list = new EndList<ProcessValueKeeper>;
  return *list;
}

struct EndStep {
  int step;
  void (*release)(ProcessNumber);
};

std::vector<EndStep>& EndSteps() {
  static auto* steps = new std::vector<EndStep>;
  return *steps;
}

}  // namespace

bool WaitYielding(const Condition& condition, int32_t ticks) {
  uint32_t start = TickCount();
  while (!condition()) {
    if (gProcesses.MustStop()) return false;
    if (ticks != kNoLimit && TickCount() - start >= static_cast<uint32_t>(ticks)) return false;
    gProcesses.Yield();
  }
  return true;
}

void ReleaseProcessClaims(ProcessNumber process) {
  while (ProcessClaim* claim = Claims().TakeNewest(process)) claim->ReleaseAllOf(process);
}

void RunProcessEndSteps(int step, ProcessNumber process) {
  for (const EndStep& entry : EndSteps()) {
    if (entry.step == step) entry.release(process);
  }
}

void DestroyProcessValues(ProcessNumber process) {
  while (ProcessValueKeeper* value = Values().TakeNewest(process)) value->Destroy(process);
}

void AtProcessEnd(int step, void (*release)(ProcessNumber process)) {
  EndSteps().push_back({step, release});
}

ProcessClaim::~ProcessClaim() { Claims().RemoveAll(this); }
void ProcessClaim::NoteHeldBy(ProcessNumber process) { Claims().Add(process, this); }
void ProcessClaim::NoteFreedBy(ProcessNumber process) { Claims().Remove(process, this); }

bool ProcessLock::Take(int32_t ticks) {
  if (!IsMine()) {
    if (!WaitYielding([this] { return fOwner == kFree; }, ticks)) return false;
    fOwner = gProcesses.Current();
    NoteHeldBy(fOwner);
  }
  ++fDepth;
  return true;
}

void ProcessLock::Give() {
  if (!IsMine() || --fDepth > 0) return;
  NoteFreedBy(fOwner);
  fOwner = kFree;
}

void ProcessLock::ReleaseAllOf(ProcessNumber process) {
  if (fOwner != process) return;
  fOwner = kFree;
  fDepth = 0;
}

void SharedCounter::Raise() {
  ProcessNumber process = gProcesses.Current();
  if (fShares.size() <= static_cast<size_t>(process)) fShares.resize(process + 1);
  if (fShares[process]++ == 0) NoteHeldBy(process);
  ++fTotal;
}

void SharedCounter::Lower() {
  ProcessNumber process = gProcesses.Current();
  if (static_cast<size_t>(process) >= fShares.size() || fShares[process] == 0) return;
  if (--fShares[process] == 0) NoteFreedBy(process);
  --fTotal;
}

void SharedCounter::ReleaseAllOf(ProcessNumber process) {
  fTotal -= std::exchange(fShares[process], 0);
}

ProcessValueKeeper::~ProcessValueKeeper() { Values().RemoveAll(this); }
void ProcessValueKeeper::NoteMadeFor(ProcessNumber process) { Values().Add(process, this); }
void ProcessValueKeeper::NoteGoneFor(ProcessNumber process) { Values().Remove(process, this); }

}  // namespace zv
