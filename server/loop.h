#pragma once

// The server's one thread: waits for sockets and times, and calls back.

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <vector>

namespace zv::server {

class Loop {
 public:
  using Time = std::chrono::steady_clock::time_point;
  using Timer = std::multimap<Time, std::function<void()>>::iterator;

  Loop();
  ~Loop();
  Loop(const Loop&) = delete;
  Loop& operator=(const Loop&) = delete;

  // `handler` gets the epoll events. It may forget any socket, its own included.
  void Watch(int socket, uint32_t events, std::function<void(uint32_t)> handler);
  void Change(int socket, uint32_t events);
  void Forget(int socket);

  // A timer is valid until it has run; cancel it only before.
  Timer After(std::chrono::milliseconds delay, std::function<void()> work);
  void Cancel(Timer timer) { fTimers.erase(timer); }
  // Before the loop waits again.
  void Soon(std::function<void()> work) { fSoon.push_back(std::move(work)); }

  void Run();
  void Stop() { fStopped = true; }

 private:
  int MillisecondsToNextTimer() const;
  void RunDueTimers();
  void RunSoon();

  int fPoll;
  bool fStopped = false;
  std::map<int, std::shared_ptr<std::function<void(uint32_t)>>> fHandlers;
  std::multimap<Time, std::function<void()>> fTimers;
  std::vector<std::function<void()>> fSoon;
};

}  // namespace zv::server
