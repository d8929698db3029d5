/*
 * Moves bytes through a SocketHandle in steps that return at once, and keeps in the socket how far
 * each transfer has come. Reads draw on one buffer that Fill loads and Deliver empties; StepOf
 * turns the result of each transfer into a step. After kStepPending the caller repeats the same
 * call later, with WatchForStep to learn when it is worth it.
 */
#include "net/tcp/tcp_socket.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <string_view>
#include <utility>

#include "platform/base/clock.h"
#include "zvnet.h"

namespace zv {

TcpSocket::TcpSocket(std::unique_ptr<SocketHandle> handle)
    : fHandle(std::move(handle)), fBuffer(std::make_unique_for_overwrite<char[]>(kBufferSize)) {}

// The watch must end while the handle still exists: the system may give the number of a closed
// descriptor to another socket.
TcpSocket::~TcpSocket() { Watch(SocketWatch::kNothing); }

bool TcpSocket::Encrypt(Security& security) {
  Watch(SocketWatch::kNothing);
  fHandle = SecureHandle(security, std::move(fHandle));
  return fHandle != nullptr;
}

void TcpSocket::EndSending() {
  // This comes before the handle is exchanged, while the watched descriptor is still the current
  // one.
  Watch(SocketWatch::kNothing);
  // Encryption takes its leave as it ends.
  if (std::unique_ptr<SocketHandle> plain = fHandle->WithoutEncryption())
    fHandle = std::move(plain);
  fHandle->EndSending();
}

void TcpSocket::Watch(SocketWatch watch) {
  const int descriptor = fHandle->Descriptor();
  // The descriptor is compared too, because an exchanged handle can bring another one, for which
  // the host must be told again.
  if (watch == fWatch && descriptor == fWatched) return;
  HostWatchSocket(descriptor, watch);
  fWatch = watch;
  fWatched = descriptor;
}

void TcpSocket::WatchForStep() {
  // The handle decides, not the kind of step: under encryption a read may have to send first, and
  // a write may have to receive.
  Watch(fHandle->NeedsRoom() ? SocketWatch::kRoom : SocketWatch::kBytes);
}

void TcpSocket::SendAtOnce(bool on) {
  const int value = on;
  setsockopt(fHandle->Descriptor(), IPPROTO_TCP, TCP_NODELAY, &value, sizeof value);
}

bool TcpSocket::SendsAtOnce() const {
  int value = 0;
  socklen_t size = sizeof value;
  // If this fails, value stays 0 and the answer is false.
  getsockopt(fHandle->Descriptor(), IPPROTO_TCP, TCP_NODELAY, &value, &size);
  return value != 0;
}

// Zero bytes means that the other side has ended: the step fails, but HasEnded tells it from a
// fault. A negative count is pending only if the handle's last error says so, so nothing may touch
// the handle in between.
SocketStep TcpSocket::StepOf(int64_t moved) {
  if (moved > 0) return kStepDone;
  fHasEnded = moved == 0;
  return moved < 0 && IsInProgress(fHandle->LastError()) ? kStepPending : kStepFailed;
}

SocketStep TcpSocket::Fill() {
  // New bytes are fetched only into an empty buffer, since they are written from its start and
  // would overwrite unread ones.
  if (Buffered() > 0) return kStepDone;
  const int64_t got = fHandle->Receive(fBuffer.get(), kBufferSize);
  fStart = 0;
  // A negative result must count as no bytes; cast as it is, it would become a huge size.
  fEnd = static_cast<size_t>(std::max<int64_t>(got, 0));
  return StepOf(got);
}

// The count must not exceed Buffered(), or fStart would pass fEnd.
void TcpSocket::Deliver(void* destination, size_t count) {
  if (destination) std::memcpy(destination, fBuffer.get() + fStart, count);
  fStart += count;
}

std::unique_ptr<TcpSocket> SocketOpen(Security* security, Encryption encryption) {
  const bool isSecure = security && encryption != Encryption::kNone;
  std::unique_ptr<SocketHandle> handle =
      isSecure ? NewSecureHandle(*security, encryption) : NewPlainHandle();
  return handle ? std::make_unique<TcpSocket>(std::move(handle)) : nullptr;
}

int32_t SocketListen(std::unique_ptr<TcpSocket>& listener, Security* security,
                     Encryption encryption, uint32_t ip, uint16_t port) {
  std::unique_ptr<TcpSocket> socket = SocketOpen(security, encryption);
  if (!socket) return kZvNetNoSession;
  if (!socket->Handle().Listen(ip, port))
    return socket->Handle().LastError() == EADDRINUSE ? kZvNetPortTaken : kZvNetConnectionLost;
  socket->Watch(SocketWatch::kBytes);
  // The caller's listener is replaced only on success.
  listener = std::move(socket);
  return 0;
}

int32_t SocketAccept(TcpSocket& listener, std::unique_ptr<TcpSocket>& socket, AcceptedPeer& peer) {
  if (std::unique_ptr<SocketHandle> handle = listener.fHandle->Accept(peer)) {
    socket = std::make_unique<TcpSocket>(std::move(handle));
    return 0;
  }
  // All other faults are of the client that was to be accepted, or pass.
  const int error = listener.fHandle->LastError();
  // These errors concern the listener itself. For the others the answer is 0 with no socket, and
  // the caller can still ask the listener's handle for the error, as WebStreams::Accept does.
  const bool isBroken = error == EBADF || error == EINVAL || error == ENOTSOCK;
  return isBroken ? static_cast<int32_t>(kZvNetNoSession) : 0;
}

SocketStep SocketConnectStep(TcpSocket& socket, const ServerAddress& address) {
  constexpr uint32_t kPatience = 20 * kTicksPerSecond;
  if (socket.fConnectStart == 0) socket.fConnectStart = TickCount();
  if (socket.fHandle->Connect(address)) return kStepDone;
  if (!IsInProgress(socket.fHandle->LastError())) return kStepFailed;
  // The time is looked at only after a try, so a connection made late still counts. The unsigned
  // difference stays right when the tick count wraps around.
  return TickCount() - socket.fConnectStart > kPatience ? kStepTimedOut : kStepPending;
}

SocketStep SocketWriteAll(TcpSocket& socket, const void* data, size_t length) {
  // If 600 of 1000 bytes go out before a pending step, fWritten is 600 and the next call goes on
  // there. Only completion sets it back to 0.
  while (socket.fWritten < length) {
    const char* rest = static_cast<const char*>(data) + socket.fWritten;
    const int64_t sent = socket.fHandle->Send(rest, length - socket.fWritten);
    if (const SocketStep step = socket.StepOf(sent); step != kStepDone) return step;
    socket.fWritten += static_cast<size_t>(sent);
  }
  socket.fWritten = 0;
  return kStepDone;
}

SocketStep SocketReadExact(TcpSocket& socket, void* destination, size_t length) {
  while (socket.fDelivered < length) {
    const size_t left = length - socket.fDelivered;
    char* rest = destination ? static_cast<char*>(destination) + socket.fDelivered : nullptr;
    size_t count;
    // Large reads skip the buffer, but only when it is empty, or older bytes would be overtaken.
    // Of 70000 wanted, 45000 may arrive directly; the remaining 25000 are below the buffer's size
    // and go through it. Bytes to be dropped have no destination and need the buffer too.
    if (rest && socket.Buffered() == 0 && left >= TcpSocket::kBufferSize) {
      const int64_t got = socket.fHandle->Receive(rest, left);  // without a copy
      if (const SocketStep step = socket.StepOf(got); step != kStepDone) return step;
      count = static_cast<size_t>(got);
    } else {
      if (const SocketStep step = socket.Fill(); step != kStepDone) return step;
      count = std::min(left, socket.Buffered());
      socket.Deliver(rest, count);
    }
    socket.fDelivered += count;
  }
  socket.fDelivered = 0;
  return kStepDone;
}

SocketStep SocketReadLine(TcpSocket& socket, void* destination, size_t room, size_t& count) {
  if (const SocketStep step = socket.Fill(); step != kStepDone) return step;
  const std::string_view bytes(socket.fBuffer.get() + socket.fStart, socket.Buffered());
  const size_t end = bytes.find("\r\n");
  // With "GET\r\nHost" buffered the end is at 3, so 5 bytes are given. A line longer than the room
  // or split between two fills comes in pieces, and CR and LF may be parted; the caller knows a
  // whole line by its ending.
  count = std::min(room, end == bytes.npos ? bytes.size() : end + 2);
  socket.Deliver(destination, count);
  return kStepDone;
}

SocketStep SocketReadAvailable(TcpSocket& socket, void* destination, size_t room, size_t& count) {
  if (const SocketStep step = socket.Fill(); step != kStepDone) return step;
  count = std::min(room, socket.Buffered());
  socket.Deliver(destination, count);
  return kStepDone;
}

}  // namespace zv
