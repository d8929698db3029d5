// Connections that carry plain bytes: those of the web server and those to other web servers.
#pragma once

#include <poll.h>

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "net/tcp/server_address.h"
#include "net/tcp/tcp_socket.h"
#include "zvnet.h"

namespace zv {

class StreamConnection {
 public:
  // Accepted.
  StreamConnection(intptr_t number, std::unique_ptr<TcpSocket> socket, const AcceptedPeer& peer,
                   bool isSecure);
  // To be connected to a server, which `call` waits for.
  StreamConnection(intptr_t number, std::unique_ptr<TcpSocket> socket, const ServerAddress& address,
                   bool isSecure, NetworkCallBlock& call);
  ~StreamConnection() { Complete(kZvNetConnectionLost); }
  StreamConnection(const StreamConnection&) = delete;
  StreamConnection& operator=(const StreamConnection&) = delete;

  intptr_t Number() const { return fNumber; }
  const AcceptedPeer& Peer() const { return fPeer; }
  bool IsSecure() const { return fIsSecure; }
  void SetPatience(int32_t seconds) { fPatience = seconds; }

  // The call that waits fails. What the other side still sends is dropped: bytes left unread would
  // cut off what we sent last. False: nothing is to come, and the connection may go.
  [[nodiscard]] bool BeginToClose(bool expectsMore);
  bool IsClosed();  // for good; to be asked in every turn

  // True once, for an accepted one.
  bool TakeIsNew() { return std::exchange(fIsNew, false); }

  int32_t Receive(NetworkCallBlock& call);
  int32_t Send(NetworkCallBlock& call);
  // `server`: whose certificate is expected; none: that of the address.
  int32_t Encrypt(Security& security, PView server);

  // What its call goes on with. Without a descriptor: nobody but the connection itself can tell.
  pollfd WaitsFor() const;
  enum class Turn : uint8_t { kQuiet, kActive, kOver };
  Turn Step(bool isReady);

 private:
  int32_t Begin(NetworkCallBlock& call);
  SocketStep Advance();
  SocketStep StepOfCall();
  SocketStep ReceiveStep();
  void Complete(int32_t result);

  const intptr_t fNumber;
  std::unique_ptr<TcpSocket> fSocket;
  const AcceptedPeer fPeer;
  ServerAddress fAddress;
  bool fIsSecure;
  bool fIsNew;

  NetworkCallBlock* fCall = nullptr;  // pending; null: the connection is idle
  uint32_t fLastProgress = 0;         // ticks
  int32_t fPatience = 15;             // seconds without progress
  uint32_t fCloseStart = 0;           // ticks
};

}  // namespace zv
