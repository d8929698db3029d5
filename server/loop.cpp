/*
 * Waits on one epoll descriptor and calls back for sockets, timers and queued work. Each turn of
 * Run handles the ready sockets first, then the timers that are due, then the work in fSoon;
 * fStopped is looked at only between turns. Callbacks run one after another inside Run, so a slow
 * one holds up the rest.
 */
#include "server/loop.h"

#include <sys/epoll.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <stdexcept>
#include <utility>

namespace zv::server {

Loop::Loop() : fPoll(epoll_create1(EPOLL_CLOEXEC)) {
  if (fPoll < 0) throw std::runtime_error("no event queue");
}

Loop::~Loop() { close(fPoll); }

void Loop::Watch(int socket, uint32_t events, std::function<void(uint32_t)> handler) {
  fHandlers[socket] = std::make_shared<std::function<void(uint32_t)>>(std::move(handler));
  epoll_event event{events, {.fd = socket}};
  epoll_ctl(fPoll, EPOLL_CTL_ADD, socket, &event);
}

void Loop::Change(int socket, uint32_t events) {
  epoll_event event{events, {.fd = socket}};
  epoll_ctl(fPoll, EPOLL_CTL_MOD, socket, &event);
}

void Loop::Forget(int socket) {
  epoll_ctl(fPoll, EPOLL_CTL_DEL, socket, nullptr);
  fHandlers.erase(socket);
}

Loop::Timer Loop::After(std::chrono::milliseconds delay, std::function<void()> work) {
  return fTimers.emplace(std::chrono::steady_clock::now() + delay, std::move(work));
}

int Loop::MillisecondsToNextTimer() const {
  if (!fSoon.empty()) return 0;
  if (fTimers.empty()) return -1;
  // Rounded up: with 0.4 ms left, rounding down would give 0, and the loop would spin until the
  // timer is due.
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(fTimers.begin()->first -
                                                                 std::chrono::steady_clock::now());
  return int(std::clamp<int64_t>(left.count(), 0, 60'000));
}

void Loop::RunDueTimers() {
  const Time now = std::chrono::steady_clock::now();
  while (!fTimers.empty() && fTimers.begin()->first <= now) {
    // Moved out and erased before it runs, so the work may itself add timers.
    const auto work = std::move(fTimers.begin()->second);
    fTimers.erase(fTimers.begin());
    work();
  }
}

void Loop::RunSoon() {
  // Work queued meanwhile lands in the emptied list and runs in the next turn, which then doesn't
  // wait.
  for (const auto& work : std::exchange(fSoon, {})) work();
}

void Loop::Run() {
  std::array<epoll_event, 64> events;
  while (!fStopped) {
    const int count =
        epoll_wait(fPoll, events.data(), int(events.size()), MillisecondsToNextTimer());
    for (int i = 0; i < count; ++i) {
      // An earlier handler may have forgotten this socket.
      const auto found = fHandlers.find(events[size_t(i)].data.fd);
      if (found == fHandlers.end()) continue;
      // This copy of the shared pointer keeps the handler alive while it runs, even if it forgets
      // its own socket.
      const auto handler = found->second;
      (*handler)(events[size_t(i)].events);
    }
    RunDueTimers();
    RunSoon();
  }
}

}  // namespace zv::server
