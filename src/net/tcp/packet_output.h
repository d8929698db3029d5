// Packets on their way out of one connection, in the order in which they were added.
#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "net/protocol/packet_header.h"
#include "net/tcp/tcp_socket.h"
#include "zvnet.h"

namespace zv {

class TcpChannel;

class PacketOutput {
 public:
  ~PacketOutput() { Fail(kZvNetConnectionLost); }

  void AddGreeting(const Greeting& greeting);
  // `sender` is told when the packet has left; `call` gets its result then.
  void Add(PacketKind kind, uint16_t channel, uint32_t length = 0, TcpChannel* sender = nullptr,
           NetworkCallBlock* call = nullptr);
  // `before` are packets that leave in front. What doesn't fit into one short write is taken from
  // the caller's buffer later on.
  void AddMessage(std::string before, uint16_t channel, TcpChannel& sender, NetworkCallBlock& call);

  // All that the socket takes. `hasMoved` becomes true when more than keep-alives left.
  SocketStep Write(TcpSocket& socket, bool& hasMoved);
  bool IsEmpty() const { return fPackets.empty(); }

  // The sender is closing: what has begun to leave goes on without its buffer, the rest is dropped.
  // False: the other side has never heard of the channel.
  bool Forget(const TcpChannel& sender);
  // On a new socket: messages are given up, but channels still open and close.
  void Restart();
  void Fail(int32_t error);  // all of them; closing counts as done

 private:
  struct Packet {
    PacketKind kind;
    std::string head;
    std::string_view rest;      // behind it
    std::vector<char> ownRest;  // when the sender's buffer is gone
    TcpChannel* sender = nullptr;
    NetworkCallBlock* call = nullptr;
    bool hasBegun = false;
    bool isForgotten = false;

    void Complete(int32_t result);
  };
  static SocketStep WritePart(TcpSocket& socket, Packet& packet, std::string_view part,
                              bool& hasMoved);

  std::deque<Packet> fPackets;
};

}  // namespace zv
