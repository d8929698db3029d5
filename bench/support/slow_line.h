// A connection to a server on this machine that takes as long as one to another town.
#pragma once

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <cstdlib>
#include <deque>
#include <string>
#include <thread>

namespace zv {

// Listens on a port of its own and carries each connection on to the server in a separate thread.
// Bytes for the server wait in a queue until they are due; answers pass at once.
class SlowLine {
 public:
  explicit SlowLine(uint16_t server) {
    // Port 0 lets the system pick a free one, and getsockname then tells which.
    sockaddr_in place = Local(0);
    socklen_t size = sizeof place;
    const int listener = socket(AF_INET, SOCK_STREAM, 0);
    if (bind(listener, reinterpret_cast<sockaddr*>(&place), size) != 0 || listen(listener, 4) != 0)
      std::abort();
    getsockname(listener, reinterpret_cast<sockaddr*>(&place), &size);
    fPort = ntohs(place.sin_port);
    // The thread holds copies of the socket and the port and nothing of this object, so it can go
    // on accepting after the object is gone.
    std::thread([=] {
      for (;;) {
        const int client = accept(listener, nullptr, nullptr);
        std::thread(Carry, client, server).detach();
      }
    }).detach();
  }
  SlowLine(const SlowLine&) = delete;

  uint16_t Port() const { return fPort; }

  // Of all lines; for what goes to the server.
  static inline std::atomic<int> milliseconds = 0;

 private:
  static sockaddr_in Local(uint16_t port) {
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_port = htons(port);
    place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return place;
  }

  static void Carry(int client, uint16_t port) {
    const int server = socket(AF_INET, SOCK_STREAM, 0), yes = 1;
    const sockaddr_in place = Local(port);
    if (connect(server, reinterpret_cast<const sockaddr*>(&place), sizeof place) != 0) std::abort();
    for (const int end : {client, server})
      setsockopt(end, IPPROTO_TCP, TCP_NODELAY, &yes, sizeof yes);
    std::deque<Late> toServer;
    pollfd ends[] = {{client, POLLIN, 0}, {server, POLLIN, 0}};
    for (bool isOpen = true; isOpen;) {
      // Sleeps until either end has something or the oldest waiting bytes are due. With nothing
      // waiting, -1 means no time limit.
      poll(ends, 2, toServer.empty() ? -1 : MillisecondsUntil(toServer.front().due));
      if (ends[0].revents) {
        // The delay is read when bytes arrive, so a change applies to later ones only. Delays
        // overlap: at 50 ms, bytes that come at 0 and at 10 leave at 50 and at 60.
        toServer.push_back({Clock::now() + std::chrono::milliseconds(milliseconds), Read(client)});
        isOpen = !toServer.back().bytes.empty();
      }
      // Only the front is tested, which keeps the bytes in order even if the delay has been
      // shortened meanwhile.
      for (; !toServer.empty() && toServer.front().due <= Clock::now(); toServer.pop_front())
        Write(server, toServer.front().bytes);
      if (ends[1].revents) {
        const std::string answer = Read(server);
        Write(client, answer);
        // &= and not =, so that an answer can't undo the end noted above for the client.
        isOpen &= !answer.empty();
      }
    }
    close(client);
    close(server);
  }

  using Clock = std::chrono::steady_clock;
  struct Late {
    Clock::time_point due;
    std::string bytes;
  };
  static int MillisecondsUntil(Clock::time_point time) {
    // Rounded up, so that 0.4 ms left gives 1 and poll doesn't wake early and spin with a timeout
    // of 0. Time already past gives 0, since a negative timeout would wait without limit.
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(time - Clock::now());
    return std::max(static_cast<int>(left.count()), 0);
  }
  // Empty: that end has closed.
  static std::string Read(int from) {
    std::string bytes(65536, '\0');
    // A failed read gives -1, which becomes 0 here and so looks like a closed end.
    bytes.resize(static_cast<size_t>(std::max<ssize_t>(read(from, bytes.data(), bytes.size()), 0)));
    return bytes;
  }
  static void Write(int to, const std::string& bytes) {
    for (size_t sent = 0; sent < bytes.size();) {
      // write may take only part of the bytes; the loop goes on with the rest.
      const ssize_t step = write(to, bytes.data() + sent, bytes.size() - sent);
      if (step <= 0) return;
      sent += static_cast<size_t>(step);
    }
  }

  uint16_t fPort = 0;
};

}  // namespace zv
