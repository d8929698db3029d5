// A request on its whole way, from the caller through the client's own network component to the
// local server and back, beside PostgreSQL's client library doing the same.

#include <benchmark/benchmark.h>

#include "bench/support/servers.h"
#include "net/components/component_table.h"
#include "net/components/server_calls.h"
#include "net/link/network_alert.h"
#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "net/tcp/tcp_entry.h"
#include "platform/ui/ui_host.h"

namespace zv {
namespace {

constexpr size_t kLargeValue = 10'000'000;

// Sent as its raw bytes, so the order of the fields is the order on the wire. The same key stores
// the value and asks for it back.
struct LargeResource {
  be32 file{1}, type{static_cast<int32_t>("Larg"_4)};
  be16 id{1};
};

// A server and the client side that talks to it. The destructor's body runs before fServer is
// destroyed, so the session closes while the server still exists.
class Client {
 public:
  Client() : fServer("database \"Large\"\ntable 1 \"T\"\nfield 1 \"ID\" longint\n") {
    HostStart({.headless = true});
    InstallTcpComponent();
    InstallRequestLink();
    Require(LoadNetworkComponents(), "the network");
    UseNetworkComponent(kZvNetTcpKind);
    Require(ResolveServerAddress("127.0.0.1," + std::to_string(fServer.Port()),
                                 gCurrentServer.address, DefaultNetworkComponent()) == 0,
            "the address");
    // Stored once during the set-up: the key, then 10,000,000 bytes that TenMegabytes_Zv reads
    // back.
    Ask(req_addres, std::string(BytesOf(LargeResource())) + std::string(kLargeValue, 'x'));
  }
  ~Client() {
    CloseServerSession();
    UnloadNetworkComponents();
  }

  // A reply with an error fails the Require, so a refused request cannot pass for a fast one.
  size_t Ask(RequestCode request, std::string_view body = {}) {
    const ServerReply reply = sendxrequest(request, body);
    Require(reply.Error() == 0, RequestName(request));
    return reply.Bytes().size();
  }

 private:
  const ZvServer fServer;
};

Client& Zv() {
  static Client client;
  return client;
}

Postgres& Pg() {
  static Postgres postgres;
  return postgres;
}

void SmallRequest_Zv(benchmark::State& state) {
  Client& client = Zv();  // started before the clock
  for (auto _ : state) client.Ask(req_hello);
}
void SmallRequest_PostgresSelect1(benchmark::State& state) {
  Postgres& server = Pg();
  for (auto _ : state) server.Run("SELECT 1");
}

void TenMegabytes_Zv(benchmark::State& state) {
  Client& client = Zv();
  const LargeResource resource;
  // The check is a lower bound, so an answer that carries more than the value passes.
  for (auto _ : state)
    Require(client.Ask(req_getres, BytesOf(resource)) >= kLargeValue, "a large answer");
  state.SetBytesProcessed(state.iterations() * int64_t{kLargeValue});
}
void TenMegabytes_Postgres(benchmark::State& state) {
  Postgres& server = Pg();
  // The benchmark library may call this function several times while it settles the number of
  // iterations. Without the drop, the second CREATE TABLE would fail.
  server.Run("DROP TABLE IF EXISTS large");
  server.Run("CREATE TABLE large(value text)");
  server.Run("ALTER TABLE large ALTER value SET STORAGE EXTERNAL");  // not compressed
  server.Run("INSERT INTO large VALUES(repeat('x', 10000000))");
  for (auto _ : state) server.Run("SELECT value FROM large");
  state.SetBytesProcessed(state.iterations() * int64_t{kLargeValue});
}

// Wall time, because the CPU time of this thread would leave out the wait for the server.
BENCHMARK(SmallRequest_Zv)->UseRealTime();
BENCHMARK(SmallRequest_PostgresSelect1)->UseRealTime();
BENCHMARK(TenMegabytes_Zv)->UseRealTime();
BENCHMARK(TenMegabytes_Postgres)->UseRealTime();

}  // namespace
}  // namespace zv
