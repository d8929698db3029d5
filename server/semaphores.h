#pragma once

// Named claims that one process has at a time.

#include <cstdint>
#include <deque>
#include <map>
#include <string>
#include <string_view>

namespace zv::server {

class Session;

class Semaphores {
 public:
  // Waits so many ticks for its turn; who came first gets it first. 0: taken; else the holder.
  int16_t Take(Session& session, std::string_view name, int32_t ticks);
  int16_t Holder(std::string_view name) const;  // 0: nobody
  void Release(int16_t process, std::string_view name);
  void ReleaseAll(int16_t process);
  size_t CountHeldBy(int16_t process) const;

 private:
  struct Semaphore {
    int16_t holder = 0;
    std::deque<Session*> waiters;
  };
  void Give(Semaphore& semaphore, int16_t process);
  void PassOn(Semaphore& semaphore);

  std::map<std::string, Semaphore> fSemaphores;
  std::map<int16_t, size_t> fCounts;  // by holder
};

}  // namespace zv::server
