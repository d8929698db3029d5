#include "server/semaphores.h"

#include <algorithm>

#include "server/session.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {

int16_t Semaphores::Take(Session& session, std::string_view name, int32_t ticks) {
  const std::string key = TextKey(name);
  Semaphore& semaphore = fSemaphores[key];
  if (semaphore.holder == 0) semaphore.holder = session.Process();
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
  session.Pause(std::chrono::milliseconds(int64_t(ticks) * 1000 / 60));
  return semaphore.holder == session.Process() ? int16_t(0) : semaphore.holder;
}

int16_t Semaphores::Holder(std::string_view name) const {
  const auto found = fSemaphores.find(TextKey(name));
  return found == fSemaphores.end() ? int16_t(0) : found->second.holder;
}

void Semaphores::PassOn(Semaphore& semaphore) {
  semaphore.holder = 0;
  if (semaphore.waiters.empty()) return;
  Session* next = semaphore.waiters.front();
  semaphore.waiters.pop_front();
  semaphore.holder = next->Process();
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
  std::erase_if(fSemaphores, [](const auto& entry) { return entry.second.holder == 0; });
}

}  // namespace zv::server
