#include "net/tcp/web_streams.h"

#include <algorithm>

namespace zv {

int32_t WebStreams::Listen(NetworkCallBlock& call) {
  int32_t result = 0;
  if (!fListener)
    result = SocketListen(fListener, nullptr, Encryption::kNone, fSettings.webAddress,
                          fSettings.webPort);
  const bool isSecure = fSettings.security && fSettings.security->UsesWebSSL();
  if (isSecure && !fSecureListener)
    call.extraResult = SocketListen(fSecureListener, fSettings.security, Encryption::kWeb,
                                    fSettings.webAddress, fSettings.secureWebPort);
  return result;
}

void WebStreams::StopListening() {
  fListener.reset();
  fSecureListener.reset();
}

int32_t WebStreams::Accept(std::unique_ptr<TcpSocket>& listener, bool isSecure) {
  if (!listener) return 0;
  AcceptedPeer peer;
  std::unique_ptr<TcpSocket> socket;
  const int32_t result = SocketAccept(*listener, socket, peer);
  if (result != 0) listener.reset();
  if (socket)
    fStreams.push_back(
        std::make_unique<StreamConnection>(++fLastNumber, std::move(socket), peer, isSecure));
  return result;
}

int32_t WebStreams::Poll(NetworkCallBlock& call) {
  int32_t result = Accept(fListener, false);
  Step();
  if (result != 0 || TakeNew(call)) return result;
  result = Accept(fSecureListener, true);
  TakeNew(call);
  return result;
}

bool WebStreams::TakeNew(NetworkCallBlock& call) {
  for (const auto& stream : fStreams) {
    if (!stream->TakeIsNew()) continue;
    call.session = call.connection = stream->Number();
    call.address = stream->Peer().ip;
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
  Step();
  return call.result;
}

int32_t WebStreams::Close(const NetworkCallBlock& call) {
  const size_t closed =
      std::erase_if(fStreams, [&](const auto& stream) { return stream->Number() == call.session; });
  return closed > 0 ? 0 : kZvNetConnectionLost;
}

StreamConnection* WebStreams::Find(intptr_t session) const {
  const auto found = std::find_if(fStreams.begin(), fStreams.end(),
                                  [=](const auto& stream) { return stream->Number() == session; });
  return found == fStreams.end() ? nullptr : found->get();
}

bool WebStreams::Step() {
  bool hasMoved = false;
  std::erase_if(fStreams, [&](const auto& stream) {
    const StreamConnection::Turn turn = stream->Step();
    hasMoved |= turn != StreamConnection::Turn::kQuiet;
    return turn == StreamConnection::Turn::kOver;
  });
  return hasMoved;
}

}  // namespace zv
