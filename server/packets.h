#pragma once

// The packets of one TCP connection: every one is a 12-byte header and, for messages, its bytes.

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "net/protocol/packet_header.h"
#include "server/loop.h"

namespace zv::server {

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
  void SendGreeting(const Greeting& greeting) {
    Queue(0, {reinterpret_cast<const char*>(&greeting), sizeof greeting});
  }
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

}  // namespace zv::server
