// Bytes that no client of ours sends. The server runs with the sanitizers, and must outlive them.

#include <random>
#include <tuple>

#include "platform/base/bytes.h"
#include "server/database_text.h"
#include "server/record_stream.h"
#include "server/values.h"
#include "tests/server/test_server.h"

namespace zv::server {
namespace {

class Damage {
 public:
  // --gtest_random_seed brings other damage.
  explicit Damage(unsigned test) : fRandom(unsigned(GTEST_FLAG_GET(random_seed)) * 10 + test) {}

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

// Sound requests, of which a few bytes are changed.
constexpr struct {
  int16_t code;
  const char* body;
} kRequests[] = {
    {2, "00000001 0001"},
    {4, "FFFFFFFD 0001 0001 0004 0001 0000 0900 0000 00000063"},
    {4, "00000001 0002 0001 0008 0001 0001 0700 0000 z8 0001 0002 0001 0000 0800 0000 0007 0000"},
    {5, "00000001 0001"},
    {6, "00000001 0001 00000002"},
    {7, "0001 00000005"},
    {8, "00000001 0002"},
    {10, "00000001 0001"},
    {11, "0000"},
    {12, "44556677 00000001 00000001"},
    {13, ""},
    {16, "0002"},
    {17, "0001"},
    {17, "0002"},
    {19, "0700 0001 00000003"},
    {20, "0001"},
    {21, "0001 00000001"},
    {25,
     "00000001 'FIZv' 0003 0001 0000 0003 0003 z22 p32'F' 0900 0000 0000 0000 0000 0000 FFFF FFFF "
     "0C z17"},
    {26, "00000001 'WNZv' 0000 p32'Firms' p32'People'"},
    {37, "0001 00000000 00000003"},
    {39, "0100 00000003 0002"},
    {40, "00000001 0001"},
    {42, "00000001 'PRZv' 0000 0000"},
    {75, "z4 p32'Someone' z76 0002"},
    {77, "0001 0001 p32'Staff' 0001 0001 0001"},
    {79, "00 00 03'Rio' z80 0002 FFFF"},
    {89, "00000001 0002 01 01 z32"},
    {91, "00000000 00000002 0001 0001 0001 0002 0015 0004"},
    {92, "0001 0001 0001 0001 0002 12 00000001 00000000 0000 0003'Ulm'"},
    {103, "0004 0001 z10 FFFFFFFF"},
    {114, "0001 00000000 00000001"},
    {128, "0002 0003 0002 0002 0000 z10"},
    {144, "00000003 p32'x' z32"},
    {154, "p81'A' 00 00000001 00000001 00000000"},
    {157, "00000000 FFFFFFFF 0001 00000003 p82'F' 02 0000"},
    {158, "p81'A'"},
    {160, "p81'A'"},
    {161, "0003 01'A' 01'F' 01'C'"},
    {168, "'TEXT' 0000 p32'x'"},
    {171, "p82'N' 0000 0001 0002 00000001 00000002"},
    {176, "p32'P' p32'me' z68 0001 09 00000005"},
    {184, "0000 0002 0001 0000 z80 12 00000001 00000000 0000 0003'Rio'"},
    {189, "0002 0002 00000000 00000002 0002 0003 0001 0004"},
    {201, "00000001 'FIZv' 0002 01 01"},
    {35,
     "0002 0001 0001 0001 04 00 09 00 00000001 z80 00000000 0002 0001 01 00 00 00 02'r@' z81 "
     "01000000"},
    {36, "0001 0001 0002 0002 03 00 05 00 z84 00000000"},
};

TEST(Damage, IsRefusedByEveryRequest) {
  const TestServer server;
  Damage damage(2);
  for (int round = 0; round < 150; ++round) {
    TestClient client(server, "");  // damage may have changed the users
    for (int i = 0; i < 60; ++i) {
      const auto& [code, sound] = kRequests[damage.Below(std::size(kRequests))];
      std::string body = Bytes(sound);
      damage.Change(body);
      client.Send(code, body);
    }
  }
  TestClient client(server, "");
  Play(client, {{41, ""}});
}

TEST(Damage, IsRefusedWhateverItIs) {
  const TestServer server;
  Damage damage(3);
  constexpr int16_t kCloseConnect = 1, kSemaphore = 14;  // would end the channel, or wait
  for (int round = 0; round < 30; ++round) {
    TestClient client(server, "");
    for (int16_t code = 0; code < 203; ++code)
      if (code != kCloseConnect && code != kSemaphore)
        client.Send(code, damage.Bytes(damage.Below(damage.Below(3) ? 24 : 200)));
  }
  TestClient client(server, "");
  Play(client, {{41, ""}});
}

TEST(Damage, IsSeenInRecordsAndValues) {
  Damage damage(4);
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
    std::ignore = ReadArray(reader, values);
  }
}

}  // namespace
}  // namespace zv::server
