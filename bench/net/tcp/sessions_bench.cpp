// Requests through the program's own network component, beside PostgreSQL's client library.

#include <benchmark/benchmark.h>

#include <vector>

#include "bench/support/servers.h"
#include "net/components/component_table.h"
#include "net/components/server_calls.h"
#include "net/tcp/tcp_entry.h"
#include "platform/base/bytes.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

// The INSERT in TenMegabytes_Postgres repeats this number, and the two must stay equal for a fair
// comparison.
constexpr int32_t kLargeValue = 10'000'000;
constexpr int16_t kHello = 41, kGetResource = 24, kAddResource = 25, kIdentify = 196;

// Its file, type and id.
std::string LargeResource() {
  // Ten bytes in all: four, four and two.
  ByteWriter resource;
  resource.U32(1);
  resource.U32("Larg"_4);
  resource.U16(1);
  return std::string(resource.View());
}

// Writes and reads the request headers itself, on one connection kept for all its requests.
// fServer is destroyed after the destructor's body has unloaded the components.
class Session {
 public:
  Session() : fServer("database \"Large\"\ntable 1 \"T\"\nfield 1 \"ID\" longint\n") {
    HostStart({.headless = true});
    InstallTcpComponent();
    LoadNetworkComponents();
    UseNetworkComponent(kZvNetTcpKind);
    fTcp = DefaultNetworkComponent();
    intptr_t address, connection;
    ResolveServerAddress("127.0.0.1," + std::to_string(fServer.Port()), address, fTcp);
    Require(ConnectToServerAddress(address, fSession, connection, fTcp) == 0, "connecting");
    // The server speaks first. These two bytes are read and dropped, or they would be taken for
    // the start of the first reply's header.
    char word[2];
    ReceiveFromServer(fSession, word, sizeof word, fTcp);
    Ask(kIdentify, std::string(130, '\0'));
    Ask(kAddResource, LargeResource() + std::string(kLargeValue, 'x'));
  }
  ~Session() { UnloadNetworkComponents(); }

  // The size of the answer, which is in the buffer.
  int32_t Ask(int16_t code, std::string_view body) {
    ByteWriter request;
    // The header is two bytes of code and four of body size. Asking for the large resource sends
    // code 24 and size 10, then the ten bytes of its key.
    request.U16(static_cast<uint16_t>(code));
    request.U32(static_cast<uint32_t>(body.size()));
    // Without a body the header is the whole request, so it goes out by the plain call and nothing
    // follows it.
    if (body.empty()) {
      SendToServer(fSession, request.Data(), kHeader, fTcp);
    } else {
      SendToServerCounted(fSession, request.Data(), kHeader, fTcp);
      SendToServer(fSession, body.data(), static_cast<int32_t>(body.size()), fTcp);
    }
    char header[kHeader];
    ReceiveFromServer(fSession, header, kHeader, fTcp);
    // The reply's header has the same shape, with the error in place of the code.
    ByteReader reply(header, kHeader);
    Require(reply.S16() == 0, "a request");
    const int32_t size = reply.S32();
    // The answer is read to its end though callers want just the size, since the next reply's
    // header follows it on the connection.
    if (size > 0) ReceiveFromServer(fSession, fAnswer.data(), size, fTcp);
    return size;
  }

 private:
  static constexpr int32_t kHeader = 6;

  const ZvServer fServer;
  int16_t fTcp;
  intptr_t fSession;
  // Allocated once, with 100 bytes beyond the value, so no pass pays for a buffer.
  std::vector<char> fAnswer = std::vector<char>(kLargeValue + 100);
};

Session& Zv() {
  static Session session;
  return session;
}

Postgres& Pg() {
  static Postgres postgres;
  return postgres;
}

void SmallRequest_Zv(benchmark::State& state) {
  Session& session = Zv();  // started before the clock
  for (auto _ : state) session.Ask(kHello, {});
}
void SmallRequest_PostgresSelect1(benchmark::State& state) {
  Postgres& server = Pg();
  for (auto _ : state) server.Run("SELECT 1");
}

void TenMegabytes_Zv(benchmark::State& state) {
  Session& session = Zv();
  const std::string resource = LargeResource();
  for (auto _ : state)
    Require(session.Ask(kGetResource, resource) >= kLargeValue, "a large answer");
  // iterations() is 64 bits wide, so the product is too; 300 passes already make 3,000,000,000,
  // more than an int32_t holds.
  state.SetBytesProcessed(state.iterations() * kLargeValue);
}
void TenMegabytes_Postgres(benchmark::State& state) {
  Postgres& server = Pg();
  // This function may be called more than once in a run, so it clears away the table of the call
  // before.
  server.Run("DROP TABLE IF EXISTS large");
  server.Run("CREATE TABLE large(value text)");
  server.Run("ALTER TABLE large ALTER value SET STORAGE EXTERNAL");  // not compressed
  server.Run("INSERT INTO large VALUES(repeat('x', 10000000))");
  for (auto _ : state) server.Run("SELECT value FROM large");
  state.SetBytesProcessed(state.iterations() * kLargeValue);
}

BENCHMARK(SmallRequest_Zv)->UseRealTime();
BENCHMARK(SmallRequest_PostgresSelect1)->UseRealTime();
BENCHMARK(TenMegabytes_Zv)->UseRealTime();
BENCHMARK(TenMegabytes_Postgres)->UseRealTime();

}  // namespace
}  // namespace zv
