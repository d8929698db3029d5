/*
 * Runs the web server's two listeners and the connections in fStreams, both accepted and opened
 * ones. Poll accepts and reports at most one new connection for each call, and moves the others on
 * through Step when there is none to report. Close takes a connection out of reach at once; if it
 * still has to finish, it waits in fClosing until Step finds it closed.
 */
#include "net/tcp/web_streams.h"

#include <algorithm>
#include <cerrno>
#include <vector>

#include "platform/base/clock.h"

namespace zv {
namespace {

// The validity is noted before SLDTRSAKey gets the key, which is not used afterwards.
bool HasWebCertificate(Security& security) {
  SLKey* key = security.FileKey();
  const bool isValid = key && key->IsValid();
  security.SLDTRSAKey(key);
  return isValid;
}

bool IsWithoutRoom(int error) {
  return error == EMFILE || error == ENFILE || error == ENOBUFS || error == ENOMEM;
}

}  // namespace

// Listeners that exist are kept, so a changed port or address counts only after StopListening.
// Failure of the secure port shows in extraResult alone and leaves the plain one serving.
int32_t WebStreams::Listen(NetworkCallBlock& call) {
  int32_t result = 0;
  if (!fListener.socket)
    result = SocketListen(fListener.socket, nullptr, Encryption::kNone, fSettings.webAddress,
                          fSettings.webPort);
  const bool isSecure = fSettings.security && fSettings.security->UsesWebSSL() &&
                        HasWebCertificate(*fSettings.security);
  if (isSecure && !fSecureListener.socket)
    call.extraResult = SocketListen(fSecureListener.socket, fSettings.security, Encryption::kWeb,
                                    fSettings.webAddress, fSettings.secureWebPort);
  return result;
}

void WebStreams::StopListening() {
  fListener = {};
  fSecureListener = {};
}

int32_t WebStreams::Accept(Listener& listener, bool isSecure) {
  constexpr uint32_t kPause = kTicksPerSecond;
  if (!listener.socket) return 0;
  // After a shortage the listener rests for a second, then is watched again.
  if (listener.pauseStart != 0) {
    if (TickCount() - listener.pauseStart < kPause) return 0;
    listener.pauseStart = 0;
    listener.socket->Watch(SocketWatch::kBytes);
  }
  // The main loop looks many times while a process waits for the server.
  constexpr std::chrono::microseconds kMoment(100);
  const auto now = std::chrono::steady_clock::now();
  // After a vain look at 0 microseconds, a call at 60 returns here and one at 130 looks again. A
  // successful look sets no time, so waiting visitors are taken one call after another.
  if (now - listener.lastVain < kMoment) return 0;
  AcceptedPeer peer;
  std::unique_ptr<TcpSocket> socket;
  const int32_t result = SocketAccept(*listener.socket, socket, peer);
  if (result != 0) {
    // The broken listener is dropped, so later calls pass it over and Listen can open a new one.
    listener = {};
  } else if (socket) {
    fStreams.push_back(
        std::make_unique<StreamConnection>(++fLastNumber, std::move(socket), peer, isSecure));
  } else if (IsWithoutRoom(listener.socket->Handle().LastError())) {
    // It stays readable meanwhile, and would keep the program from sleeping.
    listener.socket->Watch(SocketWatch::kNothing);
    listener.pauseStart = TickCount();
  } else {
    listener.lastVain = now;
  }
  return result;
}

int32_t WebStreams::Poll(NetworkCallBlock& call) {
  const int32_t result = Accept(fListener, false);
  // A new connection from the plain port is reported first; the secure port then has to wait for
  // the next call.
  if (result != 0 || TakeNew(call)) return result;
  const int32_t secureResult = Accept(fSecureListener, true);
  if (!TakeNew(call)) Step();
  return secureResult;
}

bool WebStreams::TakeNew(NetworkCallBlock& call) {
  for (const auto& stream : fStreams) {
    if (!stream->TakeIsNew()) continue;
    call.session = call.connection = stream->Number();
    call.address = stream->Peer().ip;
    // The name field carries a number here, not a pointer to text, and must not be followed.
    call.name = reinterpret_cast<uint8_t*>(static_cast<intptr_t>(stream->Peer().ownIp));
    return true;
  }
  return false;
}

int32_t WebStreams::Open(NetworkCallBlock& call) {
  if (call.address == 0) return kZvNetNoSuchAddress;
  const bool isSecure = call.security != 0;
  std::unique_ptr<TcpSocket> socket =
      SocketOpen(isSecure ? fSettings.security : nullptr, Encryption::kWeb);
  if (!socket) return kZvNetNoSession;
  call.session = call.connection = ++fLastNumber;
  fStreams.push_back(std::make_unique<StreamConnection>(
      fLastNumber, std::move(socket), *reinterpret_cast<const ServerAddress*>(call.address),
      isSecure, call));
  // This moves all connections, not just the new one, and may already remove it if it is over. The
  // answer is call.result as it stands afterwards.
  Step();
  return call.result;
}

int32_t WebStreams::Close(const NetworkCallBlock& call) {
  const auto found = std::ranges::find_if(
      fStreams, [&](const auto& stream) { return stream->Number() == call.session; });
  if (found == fStreams.end()) return kZvNetConnectionLost;
  // Moving leaves an empty pointer in fStreams, which must be erased before Step or Find goes
  // through the list.
  if ((*found)->BeginToClose(call.optionValue == 0)) fClosing.push_back(std::move(*found));
  fStreams.erase(found);
  return 0;
}

// The pointer holds only until Step or Close removes the connection.
StreamConnection* WebStreams::Find(intptr_t session) const {
  const auto found = std::find_if(fStreams.begin(), fStreams.end(),
                                  [=](const auto& stream) { return stream->Number() == session; });
  return found == fStreams.end() ? nullptr : found->get();
}

bool WebStreams::Step() {
  // One look at all of them together costs less than a try of each.
  std::vector<pollfd> waiting;
  for (const auto& stream : fStreams) waiting.push_back(stream->WaitsFor());
  constexpr ptrdiff_t kWorthLooking = 5;
  // With four waiting, all descriptors are set to -1 and every connection is tried. With five,
  // poll looks once without waiting, and only those with an event, or with nothing to wait for,
  // count as ready.
  if (std::ranges::count_if(waiting, [](const pollfd& one) { return one.fd >= 0; }) < kWorthLooking)
    for (pollfd& stream : waiting) stream.fd = -1;
  else
    poll(waiting.data(), waiting.size(), 0);
  auto place = waiting.begin();
  bool hasMoved = false;
  std::erase_if(fClosing, [](const auto& stream) { return stream->IsClosed(); });
  // The entries of waiting match fStreams one to one, and place moves along with them. So each
  // connection must be visited once and in order, and none may be added to fStreams meanwhile.
  std::erase_if(fStreams, [&](const auto& stream) {
    const bool isReady = place->fd < 0 || place->revents != 0;
    ++place;
    const StreamConnection::Turn turn = stream->Step(isReady);
    hasMoved |= turn != StreamConnection::Turn::kQuiet;
    return turn == StreamConnection::Turn::kOver;
  });
  return hasMoved;
}

}  // namespace zv
