// One TCP connection between a client and a server, which carries the sessions of all processes.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "net/protocol/packet_header.h"
#include "net/tcp/lasting_socket.h"
#include "net/tcp/packet_output.h"
#include "net/tcp/server_address.h"
#include "net/tcp/tcp_channel.h"
#include "net/tcp/tcp_socket.h"
#include "toolbox/core/pstring.h"

namespace zv {

class TcpConnection {
 public:
  // To a server. `security` is null for plain ones. Keep-alives count in ticks; 0: none.
  TcpConnection(const ServerAddress& address, Security* security, uint32_t keepAlive);
  // From a client.
  TcpConnection(std::unique_ptr<TcpSocket> socket, const ServerAddress& peer, PView databaseName,
                uint32_t keepAlive);
  ~TcpConnection();
  TcpConnection(const TcpConnection&) = delete;
  TcpConnection& operator=(const TcpConnection&) = delete;

  bool HasSocket() const { return fSocket != nullptr; }
  bool LeadsTo(const ServerAddress& address, bool isSecure) const {
    return fAddress == address && isSecure == (fSecurity != nullptr);
  }
  const ServerAddress& Address() const { return fAddress; }
  bool IsToServer() const { return fIsToServer; }
  TcpSocket& Socket() { return *fSocket; }
  // The server's greeting; its name is empty until it has come.
  Greeting& ServerGreeting() { return fGreeting; }

  // Null: all ids are in use.
  std::unique_ptr<TcpChannel> NewChannel();
  // The next one that the client has opened; null: none.
  std::unique_ptr<TcpChannel> TakeOpened();

  enum class Turn : uint8_t { kQuiet, kActive, kOver };
  // Does what can be done without waiting. When it is over, all channels are lost.
  Turn Step(bool mayReconnect);

  // Connects anew and goes on with the same channels, whose pending calls answer kZvNetReconnected.
  // Waits for it, up to 20 seconds.
  [[nodiscard]] bool Reconnect();
  bool TakeHasReconnected() { return std::exchange(fHasReconnected, false); }
  // The client of another connection has come back with this new one.
  bool WantsToGoOn() const { return fWantsToGoOn; }
  void GoOnWith(TcpConnection& newer);

  // For channels.
  PacketOutput& Output() { return fOutput; }
  void Write();
  void ReadBuffered();
  void Remove(const TcpChannel& channel);
  uint32_t KeepAlive() const { return fKeepAlive; }
  void SetKeepAlive(uint32_t ticks);

 private:
  enum class Phase : uint8_t { kConnecting, kGreeting, kReady };
  enum class Incoming : uint8_t { kHeader, kMessageAhead, kMessage };
  enum class Probe : uint8_t { kNone, kBlocked, kSent, kUnanswered };

  bool Advance();
  void AddCount();
  SocketStep SendOutput();
  SocketStep ReadGreeting();
  void PrepareToLast();
  SocketStep Read();
  SocketStep ReadHeader();
  SocketStep ReadMessage();
  bool HandleHeader();
  bool HasRoomFor(uint64_t message) const;
  void HandleOpening();
  void HandleKeepAlive();
  bool CheckKeepAlive();
  void SendKeepAlive();
  void NoteActivity();
  bool IsUnused() const;
  void Lose();
  int32_t Failure() const;
  void StartAnew();
  TcpChannel* FindChannel(uint16_t id) const;

  const ServerAddress fAddress;
  Security* const fSecurity;
  const bool fIsToServer;
  std::unique_ptr<TcpSocket> fSocket;
  LastingSocket* fLasting = nullptr;  // of the socket; null: the server forgets broken lines
  Phase fPhase;
  Greeting fGreeting;
  PacketOutput fOutput;

  Incoming fIncoming = Incoming::kHeader;
  PacketHeader fHeader;
  TcpChannel* fReceiver = nullptr;  // of the message; null: its bytes are dropped
  char* fDestination = nullptr;
  bool fHasServed = false;  // a message was complete in this turn

  std::vector<TcpChannel*> fChannels;
  std::vector<std::unique_ptr<TcpChannel>> fOpened;  // by the client, not yet taken
  uint16_t fLastId = 0;

  uint32_t fKeepAlive;
  uint32_t fLastActivity;  // ticks
  Probe fProbe = Probe::kNone;
  uint32_t fProbeStart = 0;

  bool fHasMoved = false;   // something did, in this turn
  bool fHasFailed = false;  // found by a channel; the next turn sees to it
  bool fHasHadChannels = false;
  bool fMayReconnect = false;  // a packet has come since the last time
  bool fHasReconnected = false;
  bool fWantsToGoOn = false;
};

}  // namespace zv
