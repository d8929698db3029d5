#pragma once

// The packets of one TCP connection: every one is a 12-byte header and, for messages, its bytes.

#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "net/protocol/packet_header.h"
#include "server/line.h"
#include "server/loop.h"

namespace zv::server {

class PacketReceiver {
 public:
  virtual ~PacketReceiver() = default;
  // False drops the connection.
  [[nodiscard]] virtual bool ReceivePacket(const PacketHeader& header, std::string message) = 0;
  // Called once, in the middle of things: the stream must outlive the call.
  virtual void ConnectionLost() = 0;
  // The client may come back.
  virtual void LineLost() {}
  // Whatever the waiting messages tell must hold from now on.
  virtual void AboutToSend() {}
};

class PacketStream {
 public:
  // Nothing is received before Start.
  PacketStream(Loop& loop, std::unique_ptr<Line> line);
  ~PacketStream();
  PacketStream(const PacketStream&) = delete;
  PacketStream& operator=(const PacketStream&) = delete;

  void Start(PacketReceiver* receiver);
  // Until then nobody has said who he is, and only short messages are taken from him.
  void Trust() { fIsTrusted = true; }
  bool IsTrusted() const { return fIsTrusted; }

  // Queued until Flush. The first bytes of a connection belong to no packet.
  void SendGreeting(const Greeting& greeting) {
    const auto* bytes = reinterpret_cast<const char*>(&greeting);
    Queue({0, false, {bytes, bytes + sizeof greeting}});
  }
  void SendPacket(PacketKind kind, uint16_t channel, uint32_t length,
                  std::string_view message = {});
  void SendMessage(uint16_t channel, std::vector<char> message);  // a long one isn't copied
  void Flush() {
    if (!fWaitsToWrite) Write();  // else it leaves as soon as the reader takes something
  }

  // Packets that have come with the one at hand may be answered, too.
  bool ExpectsToSendMore() const;
  // So much waits for him that nothing more is read from him.
  bool IsReaderBehind() const;

  void Break() { Lose(); }

  // The client has to speak first when the line is encrypted.
  bool IsSilent() const { return fLine && !fLine->HasAgreed() && !fHasSpoken; }
  void Refuse(RefusalReason reason) const { fLine->Refuse(reason); }

  // The client may come back with another line, and gets then what it hasn't got. Both sides count
  // bytes from the greeting on; what the other one has is forgotten. Who counts from where he can't
  // go on has given up the connection.
  bool Lasts() const { return fLasts; }
  void Confirm(uint32_t count);
  // The newer stream is over then. False: it isn't possible, or the newer one has broken, too.
  [[nodiscard]] bool GoOnWith(PacketStream& newer, uint32_t count);

  // Takes back the channel's packets that haven't begun to leave.
  void DropUnsent(uint16_t channel);

 private:
  // Bytes that leave together. A long message is a piece of its own behind its header.
  struct Piece {
    uint16_t channel;
    bool continuesPacket;
    std::vector<char> bytes;
  };

  void HandleEvents(uint32_t events);
  void Queue(Piece piece);
  [[nodiscard]] bool SendSome();
  void WatchReader();
  void Write();
  void WatchEvents();
  [[nodiscard]] bool ReadAvailable();
  [[nodiscard]] bool TakeBytes(std::string_view bytes);
  [[nodiscard]] bool FinishHeader();
  [[nodiscard]] bool FinishMessage();
  bool Agree();
  void Lose();
  void LoseLine();
  void DropLine();
  void SendCount();
  void ForgetOldest();
  void ForgetWhatIsTooMuch();

  Loop& fLoop;
  std::unique_ptr<Line> fLine;  // null: it has broken
  bool fHasSpoken = false;
  PacketReceiver* fReceiver = nullptr;
  bool fIsLost = false;
  bool fIsTrusted = false;

  PacketHeader fHeader;
  size_t fHeaderBytes = 0;
  std::string fMessage;
  bool fHasMore = false;  // behind it

  std::deque<Piece> fOut;
  size_t fWritten = 0;  // of the first piece
  size_t fUnsent = 0;   // bytes in all

  bool fLasts = false;
  std::deque<Piece> fUnconfirmed;  // sent
  size_t fUnconfirmedBytes = 0;
  int64_t fPlace;  // of its first byte, or of the first one that is to be sent
  uint32_t fReceived = 0, fToldCount = 0;
  uint32_t fEvents;  // that are waited for
  bool fWaitsToWrite = false;
  Loop::Time fProgress;  // when the reader took something last
  std::optional<Loop::Timer> fWatch;
};

}  // namespace zv::server
