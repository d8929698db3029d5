#include "tests/net/tcp/tcp_fixture.h"
#include "tests/support/server_process.h"

namespace zv {
namespace {

using SessionsTest = TcpTest;

// The first identity of a session: who we are, without a user.
std::string Identity() {
  ByteWriter body;
  for (const char* text : {"tester", "ZvC", "", "Test"}) body.PStringSlot(text, 32);
  body.Zeros(2);
  return std::string(body.View());
}

TEST_F(SessionsTest, ExchangeRequestsWithTheServer) {
  const ServerProcess server;
  const intptr_t session = Connect(server.Address());
  ASSERT_NE(session, 0);
  EXPECT_EQ(Receive(session, 2), std::string(2, '\0'));  // the server has our byte order

  const std::string body = Identity();
  ByteWriter header;
  header.U16(196);
  header.U32(static_cast<uint32_t>(body.size()));
  EXPECT_EQ(SendToServerCounted(session, header.Data(), 6, fTcp), 0);
  EXPECT_EQ(SendToServer(session, body.data(), static_cast<int32_t>(body.size()), fTcp), 0);
  const std::string answer = Receive(session, 6);
  ByteReader reply(answer);
  EXPECT_EQ(reply.S16(), 0);
  ASSERT_EQ(reply.S32(), 32);
  const std::string versions = Receive(session, 32);
  EXPECT_EQ(versions.substr(2, 4), "\xF0\x01\x08\x07");
  EXPECT_EQ(CloseNetworkSession(session, fTcp), 0);
}

TEST_F(SessionsTest, OpenAgainWhenTheServerIsBack) {
  ServerProcess server;
  const intptr_t session = Connect(server.Address());
  EXPECT_EQ(Receive(session, 2), std::string(2, '\0'));
  server.Kill();
  EXPECT_EQ(Receive(session, 6), "failed");
  EXPECT_EQ(Connect(server.Address()), 0);
  server.Restart();
  const intptr_t next = Connect(server.Address());
  EXPECT_EQ(Receive(next, 2), std::string(2, '\0'));
}

}  // namespace
}  // namespace zv
