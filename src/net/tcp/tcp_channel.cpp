/*
 * Runs one session as a small state machine on a shared connection. Open, Send and Close put
 * packets into the connection's output, and HasSent makes the channel idle again after the first
 * two. Incoming messages pass through BeginMessage and FinishMessage, which give them to a waiting
 * receive or queue them for a later one. Whichever side ends the session, EndReceive runs first,
 * so that no receive stays pending, and fConnection becomes null.
 */
#include "net/tcp/tcp_channel.h"

#include <cstring>
#include <new>
#include <utility>

#include "net/tcp/tcp_connection.h"
#include "platform/base/clock.h"

namespace zv {

TcpChannel::~TcpChannel() { Close(nullptr); }

int32_t TcpChannel::Open(NetworkCallBlock& call) {
  fState = State::kOpening;
  call.result = kZvNetPending;
  fConnection->Output().Add(kOpenPacket, fId, 0, this, &call);
  fConnection->Write();
  return call.result;
}

int32_t TcpChannel::Stage(const NetworkCallBlock& call) {
  constexpr int32_t kSmallMessages = 128;
  const bool mayStage = fState == State::kIdle && !fHasStaged;
  if (!mayStage || call.length < 0 || call.length >= kSmallMessages) return kZvNetNoSession;
  AddStaged(call);
  fHasStaged = true;
  return 0;
}

void TcpChannel::AddStaged(const NetworkCallBlock& call) {
  const PacketHeader header(kMessagePacket, fId, static_cast<uint32_t>(call.length));
  fStaged.append(reinterpret_cast<const char*>(&header), sizeof header);
  fStaged.append(static_cast<const char*>(call.data), static_cast<size_t>(call.length));
}

int32_t TcpChannel::Send(NetworkCallBlock& call) {
  constexpr size_t kMostStaged = 2048;
  if (fState != State::kIdle || call.length < 0) return kZvNetNoSession;
  fHasStaged = false;
  fIsCutOff = false;
  // A call with an option value may be held back: with 2000 bytes staged, a message of 48 joins
  // them and answers 0, while one of 49 makes everything leave together.
  if (call.optionValue != 0 && fStaged.size() + static_cast<size_t>(call.length) <= kMostStaged) {
    AddStaged(call);
    return 0;
  }
  fState = State::kSending;
  call.result = kZvNetPending;
  fConnection->Output().AddMessage(std::exchange(fStaged, {}), fId, *this, call);
  fConnection->Write();
  return call.result;
}

void TcpChannel::HasSent() {
  if (fState == State::kOpening || fState == State::kSending) fState = State::kIdle;
}

int32_t TcpChannel::Take(const NetworkCallBlock& call, const Message& message) {
  const bool fits = message.bytes && message.length == static_cast<uint32_t>(call.length);
  if (fits) std::memcpy(call.data, message.bytes.get(), message.length);
  return fits ? 0 : kZvNetWrongLength;
}

int32_t TcpChannel::Receive(NetworkCallBlock& call) {
  if (fState != State::kIdle) return kZvNetNotIdle;
  // Messages that are queued go out before a renewed connection is reported. One whose length
  // isn't that of the call is removed all the same.
  if (!fMessages.empty()) {
    const int32_t result = Take(call, fMessages.front());
    fWaiting -= fMessages.front().length;
    fMessages.pop_front();
    return result;
  }
  if (fIsCutOff) return kZvNetReconnected;
  SetPatience(static_cast<int32_t>(call.security));
  // State and receiver are set before buffered bytes are read, since BeginMessage and
  // FinishMessage look at both.
  fState = State::kReceiving;
  fReceiver = &call;
  call.result = kZvNetPending;
  fConnection->ReadBuffered();
  return call.result;
}

// A receive may bring its own time after which a silent server is dropped. Others use the
// connection too, so it counts no longer than that.
void TcpChannel::SetPatience(int32_t seconds) {
  if (seconds < 0 || (seconds == 0 && !fHasOwnKeepAlive)) return;
  if (seconds == 0) {
    fConnection->SetKeepAlive(fUsualKeepAlive);
  } else {
    // Saved only the first time: after that the connection has a receive's own value, which would
    // later be restored as the usual one.
    if (!fHasOwnKeepAlive) fUsualKeepAlive = fConnection->KeepAlive();
    fConnection->SetKeepAlive(static_cast<uint32_t>(seconds) * kTicksPerSecond);
  }
  fHasOwnKeepAlive = seconds > 0;
}

int32_t TcpChannel::NextLength() const {
  if (fState >= State::kClosedByPeer) return -1;
  return fMessages.empty() ? 0 : static_cast<int32_t>(fMessages.front().length);
}

char* TcpChannel::BeginMessage(uint32_t length) {
  fIsDirect = fState == State::kReceiving && static_cast<uint32_t>(fReceiver->length) == length;
  if (fIsDirect) return static_cast<char*>(fReceiver->data);
  fIncoming = {length, std::unique_ptr<char[]>(new (std::nothrow) char[length])};
  return fIncoming.bytes.get();
}

void TcpChannel::FinishMessage() {
  if (std::exchange(fIsDirect, false)) return EndReceive(0);
  Message message = std::move(fIncoming);
  // The receive has another length than the message, or began after BeginMessage, so the bytes are
  // in fIncoming and Take has to check them.
  if (fState == State::kReceiving) return EndReceive(Take(*fReceiver, message));
  fWaiting += message.length;
  fMessages.push_back(std::move(message));
}

void TcpChannel::EndReceive(int32_t result) {
  SetPatience(0);
  if (fState == State::kReceiving) fState = State::kIdle;
  if (fReceiver) std::exchange(fReceiver, nullptr)->result = result;
}

int32_t TcpChannel::Close(NetworkCallBlock* call) {
  if (!fConnection) return 0;
  // This restores the keep-alive through fConnection, so the pointer may be cleared only
  // afterwards.
  EndReceive(kZvNetConnectionLost);
  TcpConnection& connection = *std::exchange(fConnection, nullptr);
  const bool isKnown = connection.Output().Forget(*this);
  connection.Remove(*this);
  if (!isKnown) return 0;
  if (call) call->result = kZvNetPending;
  // The packet is given no channel, because this one may be destroyed before it leaves.
  connection.Output().Add(kClosePacket, fId, 0, nullptr, call);
  connection.Write();
  return call ? call->result : 0;
}

void TcpChannel::ClosedByPeer() {
  EndReceive(kZvNetNoSession);
  fConnection->Output().Forget(*this);
  fState = State::kClosedByPeer;
  fConnection = nullptr;
}

void TcpChannel::ConnectionLost() {
  const bool wasOpening = fState == State::kOpening;
  EndReceive(kZvNetConnectionLost);
  // A session that failed to open is told apart because ServerSessions::Step erases it, while a
  // lost one stays until it is closed.
  fState = wasOpening ? State::kFailedToOpen : State::kLost;
  fConnection = nullptr;
}

void TcpChannel::ConnectionRenewed() {
  EndReceive(kZvNetReconnected);
  // A message received in part is given up; complete ones stay queued.
  fIncoming = {};
  fIsDirect = false;
  fIsCutOff = true;
}

}  // namespace zv
