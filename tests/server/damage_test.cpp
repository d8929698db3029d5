// Bytes that no client of ours sends. The server runs with the sanitizers, and must outlive them.

#include <random>

#include "platform/bytes.h"
#include "server/database_text.h"
#include "server/record_stream.h"
#include "server/values.h"
#include "tests/server/test_server.h"

namespace zv {
namespace {

class Damage {
 public:
  explicit Damage(unsigned seed) : fRandom(seed) {}

  uint32_t Below(uint32_t limit) {
    return std::uniform_int_distribution<uint32_t>(0, limit - 1)(fRandom);
  }

  std::string Bytes(size_t count) {
    std::string bytes(count, '\0');
    // Small numbers and the ends of their ranges hurt most.
    for (char& byte : bytes)
      byte = Below(3) ? char(Below(4)) : Below(2) ? char(Below(256)) : '\xFF';
    return bytes;
  }

  void Change(std::string& bytes) {
    for (uint32_t i = Below(4); i-- > 0 && !bytes.empty();)
      bytes[Below(uint32_t(bytes.size()))] = Bytes(1)[0];
    if (Below(4) == 0) bytes.resize(Below(uint32_t(bytes.size()) + 1));
  }

 private:
  std::mt19937 fRandom;
};

TEST(Damage, NeverStopsTheFrameReader) {
  const TestServer server;
  Damage damage(1);
  for (int round = 0; round < 300; ++round) {
    TestClient client(server, TestClient::Bare());
    std::string stream;
    for (int packet = 0; packet < 20; ++packet) {
      const std::string message = damage.Bytes(damage.Below(40));
      ByteWriter bytes;
      bytes.U8(uint8_t(damage.Below(5)));
      bytes.U8(0);
      bytes.U16(uint16_t(damage.Below(3)));
      bytes.U32(uint32_t(damage.Below(10) ? message.size() : 6));
      bytes.U32(0x01020304);
      bytes.Bytes(message);
      stream += bytes.View();
    }
    damage.Change(stream);
    // In pieces that don't keep to the packets.
    for (size_t at = 0; at < stream.size();) {
      const size_t size = 1 + damage.Below(50);
      client.SendRaw(std::string_view(stream).substr(at, size));
      at += size;
    }
  }
  TestClient client(server);
  Play(client, {{41, ""}});
}

TEST(Damage, IsRefusedByEveryRequest) {
  const TestServer server;
  Damage damage(2);
  constexpr int16_t kCloseConnect = 1, kSemaphore = 14;
  for (int round = 0; round < 60; ++round) {
    TestClient client(server);
    ByteWriter stream;
    for (int16_t code = 0; code < 203; ++code) {
      if (code == kCloseConnect || code == kSemaphore) continue;
      const std::string body = damage.Bytes(damage.Below(damage.Below(3) ? 24 : 200));
      // An answer to an exchange that may follow would be taken for a header: requests after such
      // a one end the channel, which is opened anew.
      client.Send(code, body);
      if (code % 25 == 0) client.SendPacket(2, 1, 0), client.SendPacket(1, 1, 0);
      if (code % 25 == 0) client.Send(196, Bytes("p32'a' p32'ZvC' z66"));
    }
  }
  TestClient client(server, "");
  Play(client, {{41, ""}});
}

TEST(Damage, IsSeenInRecordsAndValues) {
  Damage damage(3);
  const std::string record = Bytes(
      "0001 0018 0005 0101 0900 0000 0000 0004 0700 0008 0100 000E 0201 0018 "
      "00000001 03'Rio' z10 C900000000000000 "
      "0001 0004 0001 0000 0800 0000 00070000 0000 00000002 'ab'");
  const std::string array = Bytes("12 00000002 00000000 0000 0003'Ulm' 0003'Ems'");
  for (int round = 0; round < 50'000; ++round) {
    std::string bytes = record;
    damage.Change(bytes);
    const LoadedRecord loaded(bytes);
    InOrder(bytes, std::endian::little);
    bytes = array;
    damage.Change(bytes);
    ByteReader reader(bytes);
    std::vector<Value> values;
    ReadArray(reader, values);
  }
}

}  // namespace
}  // namespace zv
