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
  explicit PlainSocket(int descriptor) : fDescriptor(descriptor) {}
  ~PlainSocket() override {
    if (fDescriptor >= 0) Close();
  }

  int64_t Receive(void* buffer, size_t size) override {
    fNeedsRoom = false;
    const int64_t got = Result(recv(fDescriptor, buffer, size, 0));
    fOtherHasEnded = got == 0;
    return got;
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
    fListenAddress = ip;
    const sockaddr_in place = SocketAddress(ip, port);
    return Result(bind(fDescriptor, reinterpret_cast<const sockaddr*>(&place), sizeof place)) ==
               0 &&
           Result(listen(fDescriptor, kMostUnaccepted)) == 0;
  }

  std::unique_ptr<SocketHandle> Accept(AcceptedPeer& peer) override {
    sockaddr_in other{};
    socklen_t size = sizeof other;
    const int accepted = accept4(fDescriptor, reinterpret_cast<sockaddr*>(&other), &size,
                                 SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (Result(accepted) < 0) return nullptr;
    const uint32_t own = fListenAddress != 0 ? fListenAddress : OwnAddress(accepted);
    peer = {ntohl(other.sin_addr.s_addr), own, ntohs(other.sin_port)};
    return std::make_unique<PlainSocket>(accepted);  // with the options of this one
  }

  void EndSending() override {
    if (!std::exchange(fHasEnded, true)) shutdown(fDescriptor, SHUT_WR);
  }
  void ExpectNoMore() override { fHasEnded = fOtherHasEnded = true; }

  int LastError() const override { return fError; }
  bool NeedsRoom() const override { return fNeedsRoom; }
  int Descriptor() const override { return fDescriptor; }
  int Release() override { return std::exchange(fDescriptor, -1); }

 private:
  int64_t Result(int64_t result) {
    fError = result < 0 ? errno : 0;
    return result;
  }

  static uint32_t OwnAddress(int descriptor) {
    sockaddr_in own{};
    socklen_t size = sizeof own;
    getsockname(descriptor, reinterpret_cast<sockaddr*>(&own), &size);
    return ntohl(own.sin_addr.s_addr);
  }

  // What the other side is still sending is taken, at most so much: bytes left unread would cut off
  // what we sent last.
  void Close() {
    constexpr int kMostBytes = 64 * 1024;
    EndSending();
    char dropped[512];
    int64_t got = fOtherHasEnded ? 0 : 1;
    for (int64_t total = 0; got > 0 && total < kMostBytes; total += got)
      got = recv(fDescriptor, dropped, sizeof dropped, 0);
    close(fDescriptor);
  }

  int fDescriptor;
  int fError = 0;
  uint32_t fListenAddress = 0;  // IPv4; 0: it listens on all of the machine's, or doesn't
  bool fNeedsRoom = false;
  bool fHasEnded = false, fOtherHasEnded = false;  // with sending
};

}  // namespace

std::unique_ptr<SocketHandle> NewPlainHandle() {
  const int descriptor = socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  const int on = 1;
  setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  return PlainHandleOf(descriptor);
}

std::unique_ptr<SocketHandle> PlainHandleOf(int descriptor) {
  return descriptor < 0 ? nullptr : std::make_unique<PlainSocket>(descriptor);
}

bool IsInProgress(int error) {
  return error == EAGAIN || error == EINPROGRESS || error == EALREADY || error == EINTR;
}

}  // namespace zv
