// What travels on a connection to a server: first the server's greeting, then packets, each a
// header and, for messages, the bytes. All numbers are big-endian, whatever the server.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>

#include "platform/base/types.h"

namespace zv {

// Who knows it goes on with a connection whose line has broken.
using LineSecret = std::array<uint8_t, 16>;

struct Greeting {
  beu32 size{sizeof(Greeting)};
  beu32 version{2};
  uint8_t databaseName[64]{};  // length-prefixed

  // Servers that keep broken connections tell their secret behind the name.
  void SetSecret(const LineSecret& secret) {
    std::ranges::copy(kSecretFollows, databaseName + kSecretPlace);
    std::ranges::copy(secret, databaseName + kSecretPlace + kSecretFollows.size());
  }
  std::optional<LineSecret> Secret() const {
    const uint8_t* place = databaseName + kSecretPlace;
    const bool isThere = databaseName[0] < kSecretPlace &&
                         std::equal(kSecretFollows.begin(), kSecretFollows.end(), place);
    if (!isThere) return {};
    LineSecret secret;
    std::copy_n(place + kSecretFollows.size(), secret.size(), secret.begin());
    return secret;
  }

 private:
  static constexpr std::array<uint8_t, 4> kSecretFollows = {'L', 'a', 's', 't'};
  static constexpr size_t kSecretPlace = 44;
};
static_assert(sizeof(Greeting) == 72);

// What comes in its place to a client who isn't let in.
enum RefusalReason : uint32_t { kNotWelcome = 0, kMustEncrypt = 1 };
struct Refusal {
  beu32 size{0};
  beu32 reason{kNotWelcome};
};
static_assert(sizeof(Refusal) == 8);

enum PacketKind : uint8_t {
  kGreetingBytes = 0,  // what comes before all packets
  kOpenPacket = 1,     // a channel
  kClosePacket = 2,
  kMessagePacket = 3,
  kOldKeepAlivePacket = 7,
  kReconnectionPacket = 66,  // the client begins anew with the sessions of a broken connection
  kCountPacket = 67,         // how many bytes have come since the greeting: those can be forgotten
  kResumptionPacket = 68,    // of a new line; the client's has a LineResumption behind it
  kKeepAlivePacket = 249,
};

struct PacketHeader {
  uint8_t kind = 0;
  uint8_t unused = 0;
  beu16 channel{0};
  beu32 length{0};  // of the message; keep-alive: the sender's interval in ticks; or a count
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

struct LineResumption {
  LineSecret secret;  // of the broken line's greeting
  beu32 received;     // by the client, as the server's answer tells it in place of a length
};
static_assert(sizeof(LineResumption) == 20);

constexpr uint16_t kReconnectionChannel = 1;
constexpr uint32_t kReconnectionLength = 1111;

}  // namespace zv
