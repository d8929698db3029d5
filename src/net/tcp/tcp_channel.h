// One session of a process with a server. All sessions with the same server are channels of one
// connection and exchange whole messages. Calls answer at once, or stay pending until the
// connection's next steps complete them.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>

#include "net/protocol/packet_header.h"
#include "zvnet.h"

namespace zv {

class TcpConnection;

class TcpChannel {
 public:
  TcpChannel(TcpConnection& connection, uint16_t id) : fConnection(&connection), fId(id) {}
  ~TcpChannel();
  TcpChannel(const TcpChannel&) = delete;
  TcpChannel& operator=(const TcpChannel&) = delete;

  // Each answers the call's result.
  int32_t Open(NetworkCallBlock& call);
  int32_t Send(NetworkCallBlock& call);
  int32_t Stage(const NetworkCallBlock& call);  // leaves with the next message
  int32_t Receive(NetworkCallBlock& call);
  int32_t NextLength() const;  // 0: none waits; -1: there will be no more
  // The channel may be destroyed at once, whatever is pending. `call` may be null.
  int32_t Close(NetworkCallBlock* call);

  uint16_t Id() const { return fId; }
  TcpConnection* Connection() const { return fConnection; }  // null: it is gone
  bool NeverOpened() const { return fState == State::kFailedToOpen; }

  // For the connection.

  uint64_t WaitingBytes() const { return fWaiting; }  // that nobody has received yet
  // Where the bytes of the next message go; null when there is no room, so that they are dropped.
  char* BeginMessage(uint32_t length);
  void FinishMessage();
  void HasSent();
  void ClosedByPeer();
  void ConnectionLost();
  void ConnectionRenewed();

 private:
  enum class State : uint8_t {
    kIdle,
    kOpening,
    kSending,
    kReceiving,
    kClosedByPeer,
    kLost,  // its connection is
    kFailedToOpen,
  };
  struct Message {
    uint32_t length = 0;
    std::unique_ptr<char[]> bytes;  // null: there was no room for them
  };

  void AddStaged(const NetworkCallBlock& call);
  void SetPatience(int32_t seconds);
  static int32_t Take(const NetworkCallBlock& call, const Message& message);
  void EndReceive(int32_t result);

  TcpConnection* fConnection;
  const uint16_t fId;
  State fState = State::kIdle;
  std::string fStaged;      // whole packets
  bool fHasStaged = false;  // the last of them; the others wait for a message that follows

  NetworkCallBlock* fReceiver = nullptr;  // waits for a message
  std::deque<Message> fMessages;
  uint64_t fWaiting = 0;  // their bytes
  Message fIncoming;
  bool fIsDirect = false;  // the incoming message goes to the receiver's own buffer
  bool fIsCutOff = false;  // nothing will answer what was sent before the connection was renewed
  uint32_t fUsualKeepAlive = 0;  // of the connection, while a receive has set another one
  bool fHasOwnKeepAlive = false;
};

}  // namespace zv
