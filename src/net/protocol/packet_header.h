// What travels on a connection to a server: first the server's greeting, then packets, each a
// header and, for messages, the bytes. All numbers are big-endian, whatever the server.
#pragma once

#include <array>
#include <cstdint>

#include "platform/base/types.h"

namespace zv {

struct Greeting {
  beu32 size{sizeof(Greeting)};
  beu32 version{2};
  uint8_t databaseName[64]{};  // length-prefixed
};
static_assert(sizeof(Greeting) == 72);

enum PacketKind : uint8_t {
  kGreetingBytes = 0,  // what comes before all packets
  kOpenPacket = 1,     // a channel
  kClosePacket = 2,
  kMessagePacket = 3,
  kOldKeepAlivePacket = 7,
  kReconnectionPacket = 66,  // the client goes on where its last connection broke
  kKeepAlivePacket = 249,
};

struct PacketHeader {
  uint8_t kind = 0;
  uint8_t unused = 0;
  beu16 channel{0};
  beu32 length{0};  // of the message; keep-alive: the sender's interval in ticks
  std::array<uint8_t, 4> marks = kMarks;

  static constexpr std::array<uint8_t, 4> kMarks = {1, 2, 3, 4};

  PacketHeader() = default;
  PacketHeader(PacketKind packetKind, uint16_t channelId, uint32_t messageLength = 0)
      : kind(packetKind), channel(channelId), length(messageLength) {}

  // One right mark is enough.
  bool IsValid() const {
    for (size_t i = 0; i < marks.size(); ++i)
      if (marks[i] == kMarks[i]) return true;
    return false;
  }
};
static_assert(sizeof(PacketHeader) == 12);

constexpr uint16_t kReconnectionChannel = 1;
constexpr uint32_t kReconnectionLength = 1111;

}  // namespace zv
