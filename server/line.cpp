/*
 * Carries bytes over a plain socket. The line that PlainLine makes owns the descriptor and closes
 * it when destroyed.
 */
#include "server/line.h"

#include <sys/socket.h>
#include <unistd.h>

namespace zv::server {
namespace {

class SocketLine final : public Line {
 public:
  explicit SocketLine(int socket) : fSocket(socket) {}
  ~SocketLine() override { close(fSocket); }

  int Socket() const override { return fSocket; }
  ssize_t Receive(char* buffer, size_t size) override { return recv(fSocket, buffer, size, 0); }
  ssize_t Send(std::span<const iovec> parts) override {
    msghdr message{};
    message.msg_iov = const_cast<iovec*>(parts.data());
    message.msg_iovlen = parts.size();
    // Without MSG_NOSIGNAL, a peer that is gone would raise SIGPIPE, which by default ends the
    // process.
    return sendmsg(fSocket, &message, MSG_NOSIGNAL);
  }

 private:
  const int fSocket;
};

}  // namespace

// Writes to the socket itself, past the virtual Send, and ignores a failure.
void Line::Refuse(RefusalReason reason) const {
  const Refusal refusal{.reason = beu32(reason)};
  [[maybe_unused]] const ssize_t sent = send(Socket(), &refusal, sizeof refusal, MSG_NOSIGNAL);
}

std::unique_ptr<Line> PlainLine(int socket) { return std::make_unique<SocketLine>(socket); }

}  // namespace zv::server
