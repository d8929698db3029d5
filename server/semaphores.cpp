/*
 * Keeps named claims with a queue of waiting sessions each. Take enters a free claim at once or
 * queues the session and pauses it; Release and ReleaseAll hand the claim to the first in the
 * queue and wake it. An entry is erased when nobody holds it, and fCounts follows each change of
 * holder.
 */
#include "server/semaphores.h"

#include <algorithm>

#include "server/session.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {

int16_t Semaphores::Take(Session& session, std::string_view name, int32_t ticks) {
  const std::string key = TextKey(name);
  Semaphore& semaphore = fSemaphores[key];
  if (semaphore.holder == 0) Give(semaphore, session.Process());
  // Taking it again succeeds without being counted, so one Release frees it.
  if (semaphore.holder == session.Process()) return 0;
  if (ticks <= 0) return semaphore.holder;

  // The session may be cut off while it waits.
  struct Place {
    std::deque<Session*>& waiters;
    Session* session;
    ~Place() { std::erase(waiters, session); }
  };
  semaphore.waiters.push_back(&session);
  const Place place{semaphore.waiters, &session};
  // Sixty ticks are a second: 90 make 1500 ms. PassOn sets the holder before it wakes the session,
  // so the holder tells whether the wait succeeded.
  session.Pause(std::chrono::milliseconds(int64_t(ticks) * 1000 / 60));
  return semaphore.holder == session.Process() ? int16_t(0) : semaphore.holder;
}

int16_t Semaphores::Holder(std::string_view name) const {
  const auto found = fSemaphores.find(TextKey(name));
  return found == fSemaphores.end() ? int16_t(0) : found->second.holder;
}

void Semaphores::Give(Semaphore& semaphore, int16_t process) {
  if (semaphore.holder != 0) --fCounts[semaphore.holder];
  if (process != 0) ++fCounts[process];
  semaphore.holder = process;
}

void Semaphores::PassOn(Semaphore& semaphore) {
  if (semaphore.waiters.empty()) return Give(semaphore, 0);
  Session* next = semaphore.waiters.front();
  semaphore.waiters.pop_front();
  Give(semaphore, next->Process());
  next->Wake();
}

void Semaphores::Release(int16_t process, std::string_view name) {
  const auto found = fSemaphores.find(TextKey(name));
  if (found == fSemaphores.end() || found->second.holder != process) return;
  PassOn(found->second);
  if (found->second.holder == 0) fSemaphores.erase(found);
}

void Semaphores::ReleaseAll(int16_t process) {
  for (auto& [name, semaphore] : fSemaphores)
    if (semaphore.holder == process) PassOn(semaphore);
  // Erasing waits until the loop is done, as it would break the loop's iterator.
  std::erase_if(fSemaphores, [](const auto& entry) { return entry.second.holder == 0; });
  fCounts.erase(process);
}

size_t Semaphores::CountHeldBy(int16_t process) const {
  const auto found = fCounts.find(process);
  return found == fCounts.end() ? 0 : found->second;
}

}  // namespace zv::server
