#pragma once

// The packets of one TCP connection: every one is a 12-byte header and, for messages, its bytes.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"
#include "server/loop.h"

namespace zv {

enum PacketKind : uint8_t {
  kOpenChannel = 1,
  kCloseChannel = 2,
  kMessage = 3,
  kKeepAliveOld = 7,
  kReconnection = 66,
  kKeepAlive = 249,
};

struct PacketHeader {
  uint8_t kind;
  uint8_t unused;
  beu16 channel;
  beu32 length;  // of a message; keep-alive: the sender's interval in ticks
  uint8_t marks[4];
};
static_assert(sizeof(PacketHeader) == 12);

constexpr size_t kLongestMessage = 256 << 20;

class PacketReceiver {
 public:
  virtual ~PacketReceiver() = default;
  // False drops the connection.
  virtual bool ReceivePacket(const PacketHeader& header, std::string message) = 0;
  // Called once, in the middle of things: the stream must outlive the call.
  virtual void ConnectionLost() = 0;
};

class PacketStream {
 public:
  // Owns the socket. Nothing is received before Start.
  PacketStream(Loop& loop, int socket);
  ~PacketStream();
  PacketStream(const PacketStream&) = delete;
  PacketStream& operator=(const PacketStream&) = delete;

  void Start(PacketReceiver* receiver);
  void SetReceiver(PacketReceiver* receiver) { fReceiver = receiver; }

  // Queued until Flush. The first bytes of a connection belong to no packet.
  void SendGreeting(std::string_view bytes) { Queue(0, bytes); }
  void SendPacket(PacketKind kind, uint16_t channel, uint32_t length,
                  std::string_view message = {});
  void Flush();

  void Break() { Lose(); }

  // Takes back the channel's packets that haven't begun to leave.
  void DropUnsent(uint16_t channel);

 private:
  void HandleEvents(uint32_t events);
  void Queue(uint16_t channel, std::string_view bytes);
  bool ReadAvailable();
  bool TakeBytes(std::string_view bytes);
  bool FinishHeader();
  bool FinishMessage();
  void Lose();

  Loop& fLoop;
  int fSocket;
  PacketReceiver* fReceiver = nullptr;
  bool fIsLost = false;

  PacketHeader fHeader;
  size_t fHeaderBytes = 0;
  std::string fMessage;

  struct Unsent {
    uint16_t channel;
    size_t end;  // in fOut
  };
  std::string fOut;
  size_t fWritten = 0;
  std::vector<Unsent> fUnsent;
  bool fWaitsToWrite = false;
};

}  // namespace zv
