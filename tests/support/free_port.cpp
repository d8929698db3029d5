/*
 * Walks a range of ports from a random start. For each it first binds a socket name made from the
 * number, then the port itself for a moment. Claiming comes first, so two processes don't try one
 * port together.
 */
#include "tests/support/free_port.h"

#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <random>

namespace zv {
namespace {

bool Bind(int socket, const void* address, size_t size) {
  return bind(socket, static_cast<const sockaddr*>(address), static_cast<socklen_t>(size)) == 0;
}

// By a name without a file, which the system forgets when this process ends.
bool Claim(int port) {
  sockaddr_un name{.sun_family = AF_UNIX, .sun_path = {}};
  const int length = std::snprintf(name.sun_path + 1, sizeof name.sun_path - 1, "zvtest-%d", port);
  const int claim = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  // For port 12000 the name is a zero byte and twelve characters, and its length leaves out the
  // final zero. The socket stays open on success, for closing it would give up the claim.
  if (Bind(claim, &name, offsetof(sockaddr_un, sun_path) + 1 + static_cast<size_t>(length)))
    return true;
  close(claim);
  return false;
}

bool IsFree(int port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(static_cast<uint16_t>(port));
  const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const int on = 1;
  // Connections of an ended server that linger in TIME_WAIT don't make the port look taken.
  setsockopt(listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  const bool isFree = Bind(listener, &address, sizeof address);
  close(listener);
  return isFree;
}

}  // namespace

uint16_t FreePort() {
  constexpr int kFirst = 12000, kCount = 20000;  // connections get those above
  static auto next = static_cast<int>(std::random_device()() % kCount);  // others are near
  for (int tries = 0; tries < kCount; ++tries)
    if (const int port = kFirst + next++ % kCount; Claim(port) && IsFree(port))
      return static_cast<uint16_t>(port);
  std::abort();
}

}  // namespace zv
