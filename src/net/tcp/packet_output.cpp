#include "net/tcp/packet_output.h"

#include <algorithm>
#include <utility>

#include "net/tcp/tcp_channel.h"

namespace zv {
namespace {

constexpr size_t kShortWrite = 3000;

template <class Record>
std::string BytesOf(const Record& record) {
  return std::string(reinterpret_cast<const char*>(&record), sizeof record);
}

}  // namespace

void PacketOutput::Packet::Complete(int32_t result) {
  if (sender) sender->HasSent();
  if (call) call->result = kind == kClosePacket ? 0 : result;
  sender = nullptr;
  call = nullptr;
}

void PacketOutput::AddGreeting(const Greeting& greeting) {
  fPackets.push_back({.kind = kGreetingBytes, .head = BytesOf(greeting)});
}

void PacketOutput::Add(PacketKind kind, uint16_t channel, uint32_t length, TcpChannel* sender,
                       NetworkCallBlock* call) {
  fPackets.push_back({.kind = kind,
                      .head = BytesOf(PacketHeader(kind, channel, length)),
                      .sender = sender,
                      .call = call});
}

void PacketOutput::AddMessage(std::string before, uint16_t channel, TcpChannel& sender,
                              NetworkCallBlock& call) {
  const std::string_view message(static_cast<const char*>(call.data),
                                 static_cast<size_t>(call.length));
  std::string head = std::move(before);
  const size_t room = kShortWrite - head.size() - sizeof(PacketHeader);
  head.reserve(head.size() + sizeof(PacketHeader) + std::min(room, message.size()));
  head += BytesOf(PacketHeader(kMessagePacket, channel, static_cast<uint32_t>(message.size())));
  head += message.substr(0, room);
  fPackets.push_back({.kind = kMessagePacket,
                      .head = std::move(head),
                      .rest = message.substr(std::min(room, message.size())),
                      .sender = &sender,
                      .call = &call});
}

SocketStep PacketOutput::WritePart(TcpSocket& socket, Packet& packet, std::string_view part,
                                   bool& hasMoved) {
  const size_t before = socket.Written();
  const SocketStep step = SocketWriteAll(socket, part.data(), part.size());
  if (step != kStepDone && socket.Written() == before) return step;
  packet.hasBegun = true;
  if (packet.kind != kKeepAlivePacket) hasMoved = true;
  return step;
}

SocketStep PacketOutput::Write(TcpSocket& socket, bool& hasMoved) {
  while (!fPackets.empty()) {
    Packet& packet = fPackets.front();
    SocketStep step = kStepDone;
    if (!packet.head.empty()) step = WritePart(socket, packet, packet.head, hasMoved);
    if (step != kStepDone) return step;
    packet.head.clear();
    if (!packet.rest.empty()) step = WritePart(socket, packet, packet.rest, hasMoved);
    if (step != kStepDone) return step;
    packet.Complete(0);
    fPackets.pop_front();
  }
  return kStepDone;
}

bool PacketOutput::Forget(const TcpChannel& sender) {
  bool isKnown = true;
  for (Packet& packet : fPackets) {
    if (packet.sender != &sender) continue;
    if (packet.kind == kOpenPacket && !packet.hasBegun) isKnown = false;
    packet.ownRest.assign(packet.rest.begin(), packet.rest.end());
    packet.rest = {packet.ownRest.data(), packet.ownRest.size()};
    packet.Complete(kZvNetConnectionLost);
    packet.isForgotten = !packet.hasBegun;
  }
  std::erase_if(fPackets, [](const Packet& packet) { return packet.isForgotten; });
  return isKnown;
}

void PacketOutput::Restart() {
  for (Packet& packet : fPackets)
    if (packet.kind == kMessagePacket) packet.Complete(kZvNetReconnected);
  std::erase_if(fPackets, [](const Packet& packet) {
    return packet.kind != kOpenPacket && packet.kind != kClosePacket;
  });
}

void PacketOutput::Fail(int32_t error) {
  for (Packet& packet : fPackets) packet.Complete(error);
  fPackets.clear();
}

}  // namespace zv
