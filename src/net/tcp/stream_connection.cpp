/*
 * Carries one call at a time over a socket that never blocks. Begin keeps a pointer to the
 * caller's block, marks it pending and tries at once; Step goes on with what remains, until
 * Complete writes the result into the block. The block must therefore live until its result is no
 * longer pending. Closing starts with BeginToClose; when that answers true, IsClosed is asked
 * until the other side has ended or the time is up.
 */
#include "net/tcp/stream_connection.h"

#include "platform/base/clock.h"

namespace zv {

StreamConnection::StreamConnection(intptr_t number, std::unique_ptr<TcpSocket> socket,
                                   const AcceptedPeer& peer, bool isSecure)
    : fNumber(number), fSocket(std::move(socket)), fPeer(peer), fIsSecure(isSecure), fIsNew(true) {}

StreamConnection::StreamConnection(intptr_t number, std::unique_ptr<TcpSocket> socket,
                                   const ServerAddress& address, bool isSecure,
                                   NetworkCallBlock& call)
    : fNumber(number),
      fSocket(std::move(socket)),
      fAddress(address),
      fIsSecure(isSecure),
      fIsNew(false),
      fCall(&call) {
  call.result = kZvNetPending;
}

int32_t StreamConnection::Begin(NetworkCallBlock& call) {
  fCall = &call;
  fLastProgress = TickCount();
  call.result = kZvNetPending;
  // A failure isn't reported here: the call stays pending until Step ends it, which can also
  // answer kOver.
  if (const SocketStep step = Advance(); step == kStepDone) Complete(0);
  return call.result;
}

int32_t StreamConnection::Receive(NetworkCallBlock& call) {
  return fCall ? static_cast<int32_t>(kZvNetNotIdle) : Begin(call);
}

int32_t StreamConnection::Send(NetworkCallBlock& call) {
  return fCall || call.length < 0 ? static_cast<int32_t>(kZvNetSendPending) : Begin(call);
}

int32_t StreamConnection::Encrypt(Security& security, PView server) {
  if (fCall || fIsSecure) return kZvNetNotIdle;
  if (!server.empty()) fAddress.host = server;
  if (!fSocket->Encrypt(security)) return kZvNetConnectionLost;
  fIsSecure = true;
  // An agreement still in progress answers 0 too; only a failed step loses the connection. The
  // host has to be set before, as the certificate must be for it.
  return SocketConnectStep(*fSocket, fAddress) == kStepFailed
             ? static_cast<int32_t>(kZvNetConnectionLost)
             : 0;
}

SocketStep StreamConnection::ReceiveStep() {
  constexpr int32_t kLongestLine = 30000;
  // The sign of the length chooses the way to read: 100 waits for exactly 100 bytes, 0 for a line,
  // and -100 takes what has come, up to 100.
  const int32_t length = fCall->length;
  if (length > 0) return SocketReadExact(*fSocket, fCall->data, static_cast<size_t>(length));
  size_t count = 0;
  SocketStep step;
  if (length == 0) {
    const auto room = static_cast<int32_t>(fCall->optionValue);
    step = SocketReadLine(*fSocket, fCall->data,
                          static_cast<size_t>(room > 0 ? room : kLongestLine), count);
  } else {
    // Widened before the minus, because the lowest int32_t has no positive counterpart.
    step = SocketReadAvailable(*fSocket, fCall->data, static_cast<size_t>(-int64_t{length}), count);
  }
  // When the other side has ended, a read of a line or of what is available succeeds with length
  // 0, so the caller sees an end and not an error.
  if (step != kStepDone && !fSocket->HasEnded()) return step;
  fCall->length = static_cast<int32_t>(step == kStepDone ? count : 0);
  return kStepDone;
}

SocketStep StreamConnection::Advance() {
  const SocketStep step = StepOfCall();
  if (step == kStepPending) fSocket->WatchForStep();
  return step;
}

SocketStep StreamConnection::StepOfCall() {
  switch (fCall->selector) {
    case kZvNetOpenStream: return SocketConnectStep(*fSocket, fAddress);
    case kZvNetReceiveStream: return ReceiveStep();
    default: return SocketWriteAll(*fSocket, fCall->data, static_cast<size_t>(fCall->length));
  }
}

void StreamConnection::Complete(int32_t result) {
  if (!fCall) return;
  fSocket->Watch(SocketWatch::kNothing);
  std::exchange(fCall, nullptr)->result = result;
}

bool StreamConnection::BeginToClose(bool expectsMore) {
  Complete(kZvNetConnectionLost);
  if (!expectsMore && !fIsSecure) {
    fSocket->Handle().ExpectNoMore();
    return false;
  }
  fSocket->EndSending();
  fCloseStart = TickCount();
  return true;
}

bool StreamConnection::IsClosed() {
  constexpr uint32_t kPatience = 2 * kTicksPerSecond;
  constexpr int kMostPieces = 64;  // at once: some never stop sending
  char dropped[4096];
  size_t count;
  SocketStep step = kStepDone;
  for (int i = 0; i < kMostPieces && step == kStepDone; ++i)
    step = SocketReadAvailable(*fSocket, dropped, sizeof dropped, count);
  const bool isOpen = step == kStepDone || step == kStepPending;
  return !isOpen || TickCount() - fCloseStart >= kPatience;
}

pollfd StreamConnection::WaitsFor() const {
  const SocketHandle& handle = fSocket->Handle();
  // Bytes that are buffered already, or held by the encryption, don't make the descriptor
  // readable, so poll would miss them. It ignores an entry with -1.
  const bool isPlain = fCall && !fIsSecure && fSocket->Buffered() == 0;
  const int events = handle.NeedsRoom() ? POLLOUT : POLLIN;
  return {isPlain ? handle.Descriptor() : -1, static_cast<int16_t>(events), 0};
}

StreamConnection::Turn StreamConnection::Step(bool isReady) {
  if (!fCall) return Turn::kQuiet;
  const bool isConnecting = fCall->selector == kZvNetOpenStream;  // which has a limit of its own
  const size_t before = fSocket->Delivered() + fSocket->Written();
  const SocketStep step = isReady || isConnecting ? Advance() : kStepPending;
  if (step == kStepDone) {
    Complete(0);
    return Turn::kActive;
  }
  const uint32_t now = TickCount();
  const bool hasMoved = fSocket->Delivered() + fSocket->Written() != before;
  if (hasMoved) fLastProgress = now;
  const auto waited = static_cast<int32_t>((now - fLastProgress) / kTicksPerSecond);
  // Opening has to be left out, as its constructor doesn't set fLastProgress. Whole seconds are
  // compared: with a patience of 15, a wait of 14.9 seconds counts as 14 and the call goes on.
  const bool isTooLate = !isConnecting && waited >= fPatience;
  if (step != kStepPending || isTooLate) {
    Complete(kZvNetConnectionLost);
    return Turn::kOver;
  }
  return hasMoved ? Turn::kActive : Turn::kQuiet;
}

}  // namespace zv
