/*
 * Keeps notices of structure changes in a queue and applies them when a process waits for events.
 * Most kinds only lead to a refresh of the method list or to a poll of the server; the rest are
 * taken out and dropped. One process at a time works through the queue and skips what only the
 * design process may take. Applying can itself add notices, so each is copied out and removed
 * before it is acted on.
 */
#include "lang/interp/scheduler/structure_changes.h"

#include <algorithm>
#include <deque>
#include <vector>

#include "data/structure/design_process.h"
#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/database_steps.h"
#include "net/link/keep_alive.h"
#include "net/link/link_host.h"
#include "platform/base/bytes.h"

namespace zv {
namespace {

constexpr size_t kMostWaiting = 1000;  // nobody may fill the memory with them

std::deque<StructureChangeRecord> gWaiting;
ProcessLock gIsApplying;

// The bytes are read as consecutive 16-bit numbers: field, table, depth, then the steps of the
// path.
ZvFieldReference ReferenceOf(const StructureChangeRecord& change) {
  ByteReader bytes(
      std::string_view(reinterpret_cast<const char*>(change.references), sizeof change.references));
  ZvFieldReference reference{};
  reference.field = bytes.S16();
  reference.table = bytes.S16();
  reference.depth = bytes.S16();
  for (int16_t& step : reference.path) step = bytes.S16();
  return reference;
}

bool IsForDesigners(const StructureChangeRecord& change) {
  return change.kind == kObjectDeleted || change.kind == kObjectChange;
}

// A table that isn't known here yet: what the server has told of it is waiting, or comes now.
void LookForTable(const StructureChangeRecord& change) {
  const ZvFieldReference reference = ReferenceOf(change);
  const bool isKnown = reference.depth > 0 ? static_cast<bool>(ResolveFieldToken(reference))
                                           : static_cast<bool>(GetTable(reference.table));
  // Numbers from 0 down name no table and cause no poll.
  if (!isKnown && reference.table > 0) PollServerNow();
}

// Designers hear of it as of an object that isn't named.
void ApplyEverything() {
  StructureChangeRecord change{};
  change.kind = kObjectChange;
  // The zeroed references mean all objects. The design process takes this notice in the same
  // round; with any other process it stays in the queue.
  gWaiting.push_back(change);
  MethodListChanged();
  TablesHaveChanged();
  PollServer();
}

void Apply(const StructureChangeRecord& change) {
  switch (change.kind) {
    case StructureChangeRecord::kEverything: return ApplyEverything();
    case kTableChange:
    case kFormChange: return LookForTable(change);
    case kListChange:
      if (change.references[0] == kMethodsChanged) MethodListChanged();
      return;
    default: return;  // all else follows the resources themselves
  }
}

// The first that this process may apply. False: there is none.
bool TakeNext(StructureChangeRecord& change) {
  // Notices for designers are passed over and keep their place, so they don't hold up later ones
  // for everybody.
  const bool designs = gStructureHost.IsDesignProcess();
  const auto next = std::ranges::find_if(gWaiting, [designs](const StructureChangeRecord& waiting) {
    return designs || !IsForDesigners(waiting);
  });
  if (next == gWaiting.end()) return false;
  change = *next;
  gWaiting.erase(next);
  return true;
}

}  // namespace

void QueueStructureChange(const StructureChangeRecord& change) {
  // When 1000 are waiting, the oldest makes room for the new one.
  if (gWaiting.size() >= kMostWaiting) gWaiting.pop_front();
  gWaiting.push_back(change);
}

void ApplyStructureChanges() {
  if (GetCurrentProcessNumber() == 0) return;
  // Polling comes before the look at the queue, so that what it brings can be applied in this
  // call.
  if (AreTablesOld()) PollServer();
  // A process that is already applying changes can come here again while it polls. The test of the
  // owner turns it away as it does all others.
  if (gWaiting.empty() || gIsApplying.Owner() != ProcessLock::kFree || !gIsApplying.Take()) return;
  for (StructureChangeRecord change; TakeNext(change);) Apply(change);
  gIsApplying.Give();
}

void ClearStructureChangeQueue() { gWaiting.clear(); }

void InstallStructureChanges() {
  gLinkHost.QueueStructureChange = QueueStructureChange;
  AtDatabaseClose(kReleaseTables, [](bool) { ClearStructureChangeQueue(); });
}

}  // namespace zv
