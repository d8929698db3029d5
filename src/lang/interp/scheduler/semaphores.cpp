/*
 * Grants named semaphores to processes, either from a table in this program or by asking the
 * server. Local ones pass directly from the owner to the first waiter, while global ones are asked
 * for again and again until the server grants them or time runs out. Because processes that share
 * the application's connection look like one to the server, a second table records which of them
 * took a global name. Waiting lets other processes run, so table entries are looked up anew
 * afterwards.
 */
#include "lang/interp/scheduler/semaphores.h"

#include <algorithm>
#include <deque>
#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "net/link/connection_hold.h"
#include "net/link/database_steps.h"
#include "net/link/link_host.h"
#include "net/link/request_link.h"
#include "platform/base/clock.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr ProcessNumber kNobody = ProcessLock::kFree;

enum class SemaphoreMode : int16_t { kTest = 0, kSet = 1, kClear = 2 };

struct SemaphoreBody {
  PStr<31> name;
  be32 ticks;
  be16 mode;
};
static_assert(sizeof(SemaphoreBody) == 38);

// An entry exists only while somebody owns the semaphore; the last release without waiters erases
// it.
struct LocalSemaphore {
  ProcessNumber owner;
  std::deque<ProcessNumber> waiters;
};

// One of the server's that was taken over the application's connection. The server takes all
// processes that share it for one.
struct SharedSemaphore {
  PStr<31> name;
  ProcessNumber owner;
};

struct {
  std::map<std::string, LocalSemaphore> local;
  std::map<std::string, SharedSemaphore> shared;  // by the key of the name
} gSemaphores;

bool IsLocal(PView name) { return name.starts_with('$'); }

// Sleeps in between, so that a long wait costs nothing. Others end the sleep with Wake.
bool WaitAsleep(const Condition& condition, int32_t ticks, int32_t sleep) {
  const ProcessNumber process = gProcesses.Current();
  const uint32_t start = TickCount();
  while (!condition()) {
    // The condition is tested before the time, so it runs once even with 0 ticks. The unsigned
    // difference stays right when the tick count wraps.
    if (gProcesses.MustStop() || TickCount() - start >= static_cast<uint32_t>(ticks)) return false;
    gProcesses.Delay(process, sleep);
    gProcesses.Yield();
    // The process may have been resumed early; no rest of the sleep may stay behind.
    gProcesses.Delay(process, 0);
  }
  return true;
}

void Wake(ProcessNumber process) { gProcesses.Delay(process, 0); }

// --- Within this program ---

ProcessNumber OwnerOf(const std::string& name) {
  const auto found = gSemaphores.local.find(name);
  return found == gSemaphores.local.end() ? kNobody : found->second.owner;
}

bool WaitsFor(const std::string& name, ProcessNumber process) {
  const auto found = gSemaphores.local.find(name);
  return found != gSemaphores.local.end() &&
         std::ranges::find(found->second.waiters, process) != found->second.waiters.end();
}

// Only the running process can wait.
bool TakeLocal(const std::string& name, ProcessNumber process, int32_t ticks) {
  // A new entry belongs to the process at once. An existing one is left as it is, so the next line
  // also answers yes to an owner who asks again.
  const auto place = gSemaphores.local.try_emplace(name, LocalSemaphore{process, {}}).first;
  if (place->second.owner == process) return true;
  if (ticks <= 0) return false;
  place->second.waiters.push_back(process);
  // The wait ends when the process is no longer in the queue: a release made it the owner, or the
  // queue was cleared or cleaned up. Which of these it was shows only in the owner, read at the
  // end.
  WaitAsleep([&] { return !WaitsFor(name, process); }, ticks, 1);
  // After a timeout the process must leave the queue, or a later release would hand the semaphore
  // to somebody who has stopped waiting. The entry itself may have been erased during the wait.
  if (const auto found = gSemaphores.local.find(name); found != gSemaphores.local.end())
    std::erase(found->second.waiters, process);
  return OwnerOf(name) == process;
}

void ReleaseLocal(const std::string& name, ProcessNumber process) {
  if (OwnerOf(name) != process) return;
  LocalSemaphore& semaphore = gSemaphores.local.find(name)->second;
  if (semaphore.waiters.empty()) {
    gSemaphores.local.erase(name);
    return;
  }
  // The semaphore is never free in between, so no latecomer can overtake the queue. With owner 3
  // and waiters 5 and 7, the release leaves owner 5 and waiter 7.
  semaphore.owner = semaphore.waiters.front();
  semaphore.waiters.pop_front();
  Wake(semaphore.owner);
}

// --- On the server ---

bool SharesConnection() { return &ConnectionOwner() == &gLinkHost.Application(); }

// Testing goes out as the same request as setting; only the mode in the body tells them apart.
ServerReply Ask(PView name, SemaphoreMode mode, int32_t ticks = 0) {
  const SemaphoreBody body{PStr<31>(name), be32(ticks), be16(static_cast<int16_t>(mode))};
  return sendxrequest(mode == SemaphoreMode::kClear ? req_clearsemaphore : req_setsemaphore,
                      BytesOf(body));
}

// The server takes back what is left when its process ends.
void GiveBack(PView name) { std::ignore = Ask(name, SemaphoreMode::kClear); }

struct Answer {
  bool isTaken = false;
  bool hasFailed = false;
};

Answer TakeOnServer(PView name, int32_t ticks) {
  const ServerReply reply = Ask(name, SemaphoreMode::kSet, ticks);
  // A failed request is kept apart from a refusal, since TakeGlobal repeats only after a refusal.
  const bool hasFailed = reply.Error() != 0 || !reply.HasBody();
  return {!hasFailed && reply.Reader().S16() == 0, hasFailed};
}

Answer TakeOverSharedConnection(PView name) {
  const std::string key = TextKey(name);
  const ProcessNumber process = gProcesses.Current();
  const auto found = gSemaphores.shared.find(key);
  // A name that a process of this connection holds is decided here. The server would see the same
  // client again and couldn't tell the two processes apart.
  if (found != gSemaphores.shared.end()) return {found->second.owner == process};
  const Answer answer = TakeOnServer(name, 0);
  if (!answer.isTaken) return answer;
  // Another process may have had the same answer meanwhile.
  const auto place = gSemaphores.shared.try_emplace(key, SharedSemaphore{PStr<31>(name), process});
  // Whoever entered the name first keeps it; try_emplace leaves that entry alone, and the later
  // process is refused and tries again.
  return {place.first->second.owner == process};
}

// A single request would occupy the connection for the whole time, and outlast the patience of the
// network. One that is shared isn't occupied at all: the holder may need it to give the semaphore
// back. Between the requests it sleeps, by which those who end it see that it only waits.
bool TakeGlobal(PView name, int32_t ticks) {
  constexpr int32_t kLongestRequest = 60, kPause = 10;
  const bool isShared = SharesConnection();
  const uint32_t start = TickCount();
  Answer answer;
  WaitAsleep(
      [&] {
        // With 150 ticks to wait, the first request may take 60, and the last ones only what is
        // left. After the final sleep the rest can be negative, which the clamp makes 0: one last
        // try without waiting.
        const int32_t left = ticks - static_cast<int32_t>(TickCount() - start);
        answer = isShared ? TakeOverSharedConnection(name)
                          : TakeOnServer(name, std::clamp(left, 0, kLongestRequest));
        return answer.isTaken || answer.hasFailed;
      },
      ticks, isShared ? kPause : 1);
  return answer.isTaken;
}

void ReleaseGlobal(PView name) {
  if (!SharesConnection()) {
    GiveBack(name);
    return;
  }
  const auto found = gSemaphores.shared.find(TextKey(name));
  // To the server a release by another process of this connection would look like the holder's
  // own, so the owner is checked here.
  if (found == gSemaphores.shared.end() || found->second.owner != gProcesses.Current()) return;
  GiveBack(name);  // the others of this connection wait until it is done
  gSemaphores.shared.erase(TextKey(name));
}

bool IsMine(PView name) {
  const ProcessNumber process = gProcesses.Current();
  if (IsLocal(name)) return OwnerOf(std::string(name)) == process;
  const auto found = gSemaphores.shared.find(TextKey(name));
  return found != gSemaphores.shared.end() && found->second.owner == process;
}

// Waiters find themselves in no queue afterwards, stop waiting and are told that they didn't get
// it.
void ForgetAll() {
  gSemaphores.local.clear();
  gSemaphores.shared.clear();
}

}  // namespace

bool SetSemaphore(PView name, int32_t ticks) {
  const PStr<31> cut(name);
  // WaitAsleep compares unsigned, where a negative number would be an enormous wait.
  ticks = std::max(ticks, 0);
  const bool wasMine = IsMine(cut);
  const bool isTaken =
      IsLocal(cut) ? TakeLocalSemaphore(cut, gProcesses.Current(), ticks) : TakeGlobal(cut, ticks);
  // Only a fresh claim is scheduled for release. One that the process already had belongs to
  // whoever took it earlier. The lambda keeps its own copy of the name, as the caller's may be
  // gone by then.
  if (isTaken && !wasMine) PutBackAfterRun(nullptr, [cut] { ClearSemaphore(cut); });
  return !isTaken;
}

int32_t TestSemaphore(PView name) {
  const PStr<31> cut(name);
  if (IsLocal(cut)) return OwnerOfLocalSemaphore(cut);
  // The server's number is turned round: -7 there is 7 here.
  return -Ask(cut, SemaphoreMode::kTest).Reader().S16();
}

void ClearSemaphore(PView name) {
  const PStr<31> cut(name);
  IsLocal(cut) ? ReleaseLocalSemaphore(cut, gProcesses.Current()) : ReleaseGlobal(cut);
}

bool TakeLocalSemaphore(PView name, ProcessNumber process, int32_t ticks) {
  return TakeLocal(std::string(PStr<31>(name).View()), process, ticks);
}

void ReleaseLocalSemaphore(PView name, ProcessNumber process) {
  ReleaseLocal(std::string(PStr<31>(name).View()), process);
}

ProcessNumber OwnerOfLocalSemaphore(PView name) {
  // Negative process numbers come out as 0.
  return std::max(OwnerOf(std::string(PStr<31>(name).View())), 0);
}

std::vector<std::string> LocalSemaphoreNames() {
  std::vector<std::string> names;
  for (const auto& [name, semaphore] : gSemaphores.local)
    if (semaphore.owner != kNobody) names.push_back(name);
  return names;
}

void ReleaseProcessSemaphores(ProcessNumber process) {
  std::vector<std::string> held;
  // Names are collected first, because releasing erases entries from the map that is being walked.
  // The process also leaves every queue before the first release.
  for (auto& [name, semaphore] : gSemaphores.local) {
    std::erase(semaphore.waiters, process);
    if (semaphore.owner == process) held.push_back(name);
  }
  for (const std::string& name : held) ReleaseLocal(name, process);
  std::vector<PStr<31>> names;
  for (const auto& [key, semaphore] : gSemaphores.shared)
    if (semaphore.owner == process) names.push_back(semaphore.name);
  for (const PStr<31>& name : names) {
    // ReleaseGlobal would compare the owner with the running process, which needn't be the one
    // that ended.
    GiveBack(name);
    gSemaphores.shared.erase(TextKey(name.View()));
  }
}

void InstallSemaphores() {
  AtProcessEnd(kReleaseListsStep, ReleaseProcessSemaphores);
  AtDatabaseClose(kReleaseSemaphores, [](bool) { ForgetAll(); });
}

}  // namespace zv
