// Transactions, and semaphores.

#include "server/schema.h"
#include "tests/server/test_server.h"

namespace zv::server {
namespace {

constexpr char kFirstNew[] = "0112A880";  // 18000000

TEST(Transactions, BecomeTrueAsAWhole) {
  const TestServer server;
  TestClient client(server), other(server);
  Play(client, {{17, "0001", "00000003"}, {11, "0000"}});
  EXPECT_EQ(Bytes(kFirstNew), client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(4, "Rom")).body);
  EXPECT_EQ(Bytes("0112A881"), client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(5, "Bern")).body);
  client.Ask(2, Bytes("00000000 0001"));
  client.Ask(4, Bytes("00000000 0001") + Firm(1, "Rio II"));
  Play(client, {
                   {10, "00000000 0001"},
                   {8, "00000001 0001"},
                   {142, "0001", "00000002"},
                   {18, "0001", "00000004"},
                   {131, "0112A881 0001"},
                   {20, "FFFF", "02000000"},
                   {2, "00000001 0001", "", -10011},
               });
  // Nobody else sees it, and what it has changed stays taken.
  Play(other, {{18, "0001", "00000003"}, {125, "00000000 0001", "0001"}});
  const std::string rio = other.Ask(2, Bytes("00000000 FFFF")).body;
  EXPECT_NE(std::string::npos, rio.find("Rio"));
  EXPECT_EQ(std::string::npos, rio.find("Rio II"));

  // In hand are the second new firm, and a person without a lock.
  Play(client, {
                   {12, "44556677 0112A881 01E84802", "00000000 00000004 00000002"},
                   {23, "0001", "00000005 00000003 z8 00000005"},
                   {37, "0001 00000000 00000004", "00000000 00000002 00000004 FFFFFFFF"},
                   {142, "0001", "00000000"},
               });
  Play(other,
       {{18, "0001", "00000004"}, {125, "00000004 0001", "0001"}, {125, "00000000 0001", "0000"}});
}

TEST(Transactions, LeaveNothingWhenCancelledOrDouble) {
  const TestServer server;
  TestClient client(server), other(server);
  Play(client, {{11, "0000"}});
  client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(9, "Rom"));
  Play(client, {{131, "0112A880 0001"},
                {13, ""},
                {18, "0001", "00000003"},
                {5, "00000000 0001", "FFFFFFFF"}});

  // Names become unique while two firms are made that have the same one: nothing of it is stored.
  Play(client, {{11, "0000"}});
  client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(9, "Rom"));
  client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(10, "Rom"));
  client.Ask(4, Bytes("FFFFFFFD 0002") + Person(9, 1, "Eve"));
  const std::string key = "00000001 'FIZv' 0001";
  const std::string definition = other.Ask(24, Bytes(key + "0000")).body;
  auto table = ReadTable(std::string_view(definition).substr(0, definition.size() - 4));
  ASSERT_TRUE(table);
  table->fields[1].attributes |= kFieldUnique;
  EXPECT_EQ(0, other.Ask(26, Bytes(key) + WriteTable(*table)).status);
  Play(client, {
                   {12, "44556677 0112A880 FFFFFFFF", "FFFFD696 FFFFFFFD FFFFFFFF"},
                   {18, "0001", "00000003"},
                   {18, "0002", "00000004"},
               });
  // Those who leave take their transaction with them.
  {
    TestClient third(server);
    Play(third, {{11, "0000"}, {8, "00000000 0001"}});
  }
  while (other.Ask(125, Bytes("00000000 0001")).body != Bytes("0000")) {
  }
  Play(other, {{18, "0001", "00000003"}});
}

// Whoever comes second hears of it at once, not when all that he has entered is to be stored.
TEST(Transactions, TakeTheirValuesAtOnce) {
  const TestServer server;
  TestClient client(server), other(server);
  const auto add = [](TestClient& user, int32_t id) {
    return user.Ask(4, Bytes("FFFFFFFD 0001") + Firm(id, "New")).status;
  };
  Play(client, {{11, "0000"}});
  Play(other, {{11, "0000"}});
  EXPECT_EQ(0, add(client, 4));
  EXPECT_EQ(-10602, add(other, 4));
  Play(other, {{88, "0001", "00000004"}});  // the next one is 5
  EXPECT_EQ(0, add(other, 5));
  Play(client, {{13, ""}});
  EXPECT_EQ(0, add(other, 4));
  Play(other, {{12, "44556677 FFFFFFFF FFFFFFFF", "00000000 FFFFFFFF FFFFFFFF"},
               {18, "0001", "00000005"}});
}

TEST(Semaphores, GoToWhoWaitedLongest) {
  const TestServer server;
  TestClient first(server), second(server), third(server);
  const std::string set = Bytes("p32'Door' 00007FFF 0001"), look = Bytes("p32'door' 00000000 0000");
  EXPECT_EQ(Bytes("0000"), first.Ask(14, set).body);
  EXPECT_EQ(Bytes("0000"), first.Ask(14, set).body);
  EXPECT_EQ(Bytes("0001"), second.Ask(14, look).body);
  EXPECT_EQ(Bytes("0001"), second.Ask(14, Bytes("p32'Door' 00000001 0001")).body);
  second.Send(14, set);
  while (third.Ask(102).body != Bytes("0003")) {
  }
  // The waiting client's connection lives on, and the others are served.
  second.SendPacket(249, 0, 2400);
  second.ReceiveRaw(12);
  third.Send(14, set);
  third.SendPacket(249, 0, 2400);
  third.ReceiveRaw(12);
  EXPECT_EQ(0, first.Ask(15, set).status);
  EXPECT_EQ(Bytes("0000"), second.ReceiveReply().body);
  EXPECT_EQ(Bytes("0002"), first.Ask(14, look).body);
  second.SendPacket(2, 1, 0);  // its end gives it up
  EXPECT_EQ(Bytes("0000"), third.ReceiveReply().body);
}

}  // namespace
}  // namespace zv::server
