#include "net/tcp/publication.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <tuple>

#include "net/protocol/access_list.h"

namespace zv {

int32_t Publication::Publish(PView databaseName) {
  if (fListener) return 0;
  Security* security =
      fSettings.security && fSettings.security->UsesServerSSL() ? fSettings.security : nullptr;
  fDatabaseName = databaseName;
  const int32_t result =
      SocketListen(fListener, security, Encryption::kFramedLink, 0, fSettings.port);
  if (result != 0 || !fSettings.broadcasts) return result;
  fAnnouncement = std::make_unique<ServerAnnouncement>(fSettings.publishedService,
                                                       fDatabaseName.View(), fSettings.port);
  if (fAnnouncement->IsOpen()) return 0;
  Stop();
  return kZvNetConnectionLost;
}

void Publication::Stop() {
  fListener.reset();
  fAnnouncement.reset();
}

int32_t Publication::Accept(NetworkCallBlock& call) {
  if (call.length == kZvNetReattach) {
    fSessions.GoOn(call.connection);
    return 1;
  }
  if (fListener) AcceptClient(call);
  if (fAnnouncement) fAnnouncement->AnswerAll(fIsPaused);
  fSessions.Step();
  return fSessions.TakeOpened(call) ? 0 : 1;
}

void Publication::AcceptClient(NetworkCallBlock& call) {
  AcceptedPeer peer;
  std::unique_ptr<TcpSocket> socket;
  if (SocketAccept(*fListener, socket, peer) != 0) fListener.reset();
  if (!socket || fIsPaused) return;
  const std::string address = FormatIPv4(peer.ip);
  if (!MayConnect(fSettings.acceptPatterns, address)) {
    const Refusal refusal;
    std::ignore = SocketWriteAll(*socket, &refusal, sizeof refusal);  // who is refused may miss it
    return;
  }
  socket->SendAtOnce(fSettings.sendsAtOnce);
  call.address = peer.ip;
  call.optionValue = peer.port;
  fSessions.Add(std::make_unique<TcpConnection>(std::move(socket),
                                                ServerAddress{peer.ip, peer.port, address},
                                                fDatabaseName, fSettings.KeepAliveTicks()));
}

}  // namespace zv
