#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "net/tcp/socket_handle.h"

namespace zv {
namespace {

class PlainSocket final : public SocketHandle {
 public:
  explicit PlainSocket(int descriptor) : fDescriptor(descriptor) {
    const int on = 1;
    setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  }
  ~PlainSocket() override {
    if (fDescriptor >= 0) Close();
  }

  int64_t Receive(void* buffer, size_t size) override {
    fNeedsRoom = false;
    return Result(recv(fDescriptor, buffer, size, 0));
  }
  int64_t Send(const void* data, size_t length) override {
    fNeedsRoom = true;
    return Result(send(fDescriptor, data, length, MSG_NOSIGNAL));
  }

  bool Connect(const ServerAddress& address) override {
    fNeedsRoom = true;
    const sockaddr_in place = SocketAddress(address.ip, address.port);
    return Result(connect(fDescriptor, reinterpret_cast<const sockaddr*>(&place), sizeof place)) ==
               0 ||
           fError == EISCONN;
  }

  bool Listen(uint32_t ip, uint16_t port) override {
    const int on = 1;
    setsockopt(fDescriptor, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    const sockaddr_in place = SocketAddress(ip, port);
    return Result(bind(fDescriptor, reinterpret_cast<const sockaddr*>(&place), sizeof place)) ==
               0 &&
           Result(listen(fDescriptor, kMostUnaccepted)) == 0;
  }

  std::unique_ptr<SocketHandle> Accept(AcceptedPeer& peer) override {
    sockaddr_in other{}, own{};
    socklen_t size = sizeof other;
    const int accepted = accept4(fDescriptor, reinterpret_cast<sockaddr*>(&other), &size,
                                 SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (Result(accepted) < 0) return nullptr;
    size = sizeof own;
    getsockname(accepted, reinterpret_cast<sockaddr*>(&own), &size);
    peer = {ntohl(other.sin_addr.s_addr), ntohl(own.sin_addr.s_addr), ntohs(other.sin_port)};
    return std::make_unique<PlainSocket>(accepted);
  }

  void EndSending() override { shutdown(fDescriptor, SHUT_WR); }

  int LastError() const override { return fError; }
  bool NeedsRoom() const override { return fNeedsRoom; }
  int Descriptor() const override { return fDescriptor; }
  int Release() override { return std::exchange(fDescriptor, -1); }

 private:
  int64_t Result(int64_t result) {
    fError = result < 0 ? errno : 0;
    return result;
  }

  // What the other side is still sending is taken, at most so much: bytes left unread would cut off
  // what we sent last.
  void Close() {
    constexpr int kMostBytes = 64 * 1024;
    shutdown(fDescriptor, SHUT_WR);
    char dropped[512];
    int64_t got = 1;
    for (int64_t total = 0; got > 0 && total < kMostBytes; total += got)
      got = recv(fDescriptor, dropped, sizeof dropped, 0);
    close(fDescriptor);
  }

  int fDescriptor;
  int fError = 0;
  bool fNeedsRoom = false;
};

}  // namespace

std::unique_ptr<SocketHandle> NewPlainHandle() {
  return PlainHandleOf(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

std::unique_ptr<SocketHandle> PlainHandleOf(int descriptor) {
  return descriptor < 0 ? nullptr : std::make_unique<PlainSocket>(descriptor);
}

bool IsInProgress(int error) {
  return error == EAGAIN || error == EINPROGRESS || error == EALREADY || error == EINTR;
}

}  // namespace zv
