// Records between several users.

#include "tests/server/test_server.h"

namespace zv::server {
namespace {

// Record 0 of table 1 without the two bytes that a reply puts before it, as those differ with the
// lock: 0000 or 0001.
const std::string kRio =
    "0001 0018 0005 0100 0900 0000 0000 0004 0400 0008 0100 000E 0201 0018 "
    "00000001 03'Rio' 0003 0002 07D1 4005 C900000000000000 00000002 'ab'";

// Body of request 4: eight hex digits for the record, four for the table, then the stream. A
// negative record asks for a new one, whose number the reply tells: -3 goes out as FFFFFFFD and
// gives 3 in table 1 but 4 in table 2. The table must not be negative, since its sign would spread
// over eight digits.
std::string Save(int32_t record, int16_t table, const std::string& stream) {
  char head[16];
  std::snprintf(head, sizeof head, "%08X%04X", unsigned(record), unsigned(table));
  return Bytes(head) + stream;
}

TEST(Records, TravelAsTheyWereSaved) {
  const TestServer server;
  TestClient client(server);
  // A step holds the request's code and body, then the expected reply and status where these
  // matter.
  Play(client, {
                   {2, "00000000 0001", ("0000" + kRio).c_str()},
                   {2, "00000000 FFFF", ("0001" + kRio).c_str()},
                   {2, "00000009 0001", "", -10011},
                   {2, "00000000 0009", "", -10011},
               });
  const std::string firm = Firm(4, "Lima", std::string(100'000, 'x'));
  // Records 0 to 2 exist, so the new one becomes 3.
  EXPECT_EQ(Hex(Bytes("00000003")), Hex(client.Ask(4, Save(-3, 1, firm)).body));
  EXPECT_EQ(Bytes("0000") + firm, client.Ask(2, Bytes("00000003 0001")).body);
  // Old definitions had other fields: records are kept as they are.
  const std::string old = Bytes("0001 0004 0001 0000 0900 0000 00000063");
  EXPECT_EQ(0, client.Ask(4, Save(3, 1, old)).status);
  EXPECT_EQ(Bytes("0000") + old, client.Ask(2, Bytes("00000003 0001")).body);
}

TEST(Records, RefuseWhatIsDamagedOrDouble) {
  const TestServer server;
  TestClient client(server);
  // ID 9 is free, so that a case built on this stream is refused for the reason it names and not
  // for a double ID.
  const std::string good = Firm(9, "Rom");
  const struct {
    const char* what;
    std::string body;
    int16_t status;
  } cases[] = {
      {"an existing ID", Save(-3, 1, Firm(2, "Rom")), -10602},
      {"no such table", Save(-3, 7, good), -10603},
      {"no such record", Save(77, 1, good), -10011},
      {"half a record", Save(-3, 1, good.substr(0, good.size() / 2)), -10601},
      {"a value outside the data", Save(-3, 1, Bytes("0001 0004 0001 0000 0900 0002 00000063")),
       -10601},
      {"endless subrecords", Save(-3, 2, Bytes("0001 0008 0001 0001 0700 0000 z8 0001 0000 0000")),
       -10601},
      {"nothing", Save(-3, 1, ""), -10601},
  };
  for (const auto& [what, body, status] : cases)
    EXPECT_EQ(status, client.Ask(4, body).status) << what;
  // Nothing of the refused bodies may be left: the tables still count three and four records.
  Play(client, {{18, "0001", "00000003"}, {18, "0002", "00000004"}});
}

TEST(Records, BelongToWhoeverLoadsThemFirst) {
  const TestServer server;
  TestClient first(server), second(server);
  EXPECT_EQ(Bytes("0000"), first.Ask(2, Bytes("00000001 0001")).body.substr(0, 2));
  EXPECT_EQ(Bytes("0001"), second.Ask(2, Bytes("00000001 0001")).body.substr(0, 2));
  EXPECT_EQ(-10604, second.Ask(4, Save(1, 1, Firm(2, "Rom"))).status);
  // Who doesn't hold the record can read it, but neither save nor delete it. Request 125 tells the
  // state without loading: 0001 is locked, 0000 is free, FFFF is no such record.
  Play(second, {{8, "00000001 0001", "", -9986},
                {125, "00000001 0001", "0001"},
                {125, "00000002 0001", "0000"},
                {125, "00000009 0001", "FFFF"}});

  // Put aside, the record keeps its lock; it is given up as -(number + 1).
  Play(first, {{136, "00000001 0001"}, {10, "00000001 0001"}});
  Play(second, {{125, "00000001 0001", "0001"}});
  // FFFFFFFE is -2, thus -(1 + 1): record 1 is given up although it was put aside. The plain 1
  // sent before had left it locked.
  Play(first, {{10, "FFFFFFFE 0001"}});
  EXPECT_EQ(Bytes("0000"), second.Ask(2, Bytes("00000001 0001")).body.substr(0, 2));
  EXPECT_EQ(0, second.Ask(4, Save(1, 1, Firm(2, "Rom"))).status);
}

TEST(Records, AreHeldAsLongAsTheyAreInHand) {
  const TestServer server;
  TestClient client(server);
  // Goes by the two bytes before the record, which are 0001 if it came without a lock.
  const auto isWithoutLock = [&](int16_t code, const char* key) {
    return client.Ask(code, Bytes(key)).body.substr(0, 2) == Bytes("0001");
  };
  EXPECT_FALSE(isWithoutLock(3, "00000001 0001"));
  Play(client, {
                   {136, "00000001 0001"},
                   {137, "00000001 0001"},
                   {10, "00000001 0001"},
                   {125, "00000001 0001", "0000"},
                   {95, "0001"},
               });
  // After 95 the client loads from table 1 without locking, even though the record is free. 96
  // with FFFF ends that, so the next load locks again.
  EXPECT_TRUE(isWithoutLock(2, "00000001 0001"));
  Play(client, {{96, "FFFF"}});
  EXPECT_FALSE(isWithoutLock(2, "00000001 0001"));
  EXPECT_FALSE(isWithoutLock(2, "00000002 0001"));
  // Record 2 was loaded after record 1 and has taken its place in the hand: record 1 is free by
  // now, while record 2 is still locked after 178.
  Play(client, {
                   {178, "00000002 0001"},
                   {125, "00000001 0001", "0000"},
                   {125, "00000002 0001", "0001"},
               });
}

TEST(Records, AreFreeWhenTheirHolderIsGone) {
  const TestServer server;
  TestClient second(server);
  {
    // This client goes at the end of the block without giving up record 1, so that the server has
    // to free it when the connection breaks.
    TestClient first(server);
    first.Ask(2, Bytes("00000001 0001"));
  }
  // The server may hear of the broken connection after the next request.
  while (second.Ask(125, Bytes("00000001 0001")).body != Bytes("0000")) {
  }
  Play(second, {{8, "00000001 0001"}, {8, "00000001 0001", "", -10011}, {18, "0001", "00000002"}});
}

TEST(Records, GetNumbersThatNobodyElseGets) {
  const TestServer server;
  TestClient first(server), second(server);
  // The client counts on by one: 4 and 5.
  Play(first, {{88, "0001", "00000003"}, {88, "0001", "00000003"}});
  // The second user must not get the 3 that the first one was given, though no record has been
  // saved with it yet.
  Play(second, {{88, "0001", "00000004"}, {88, "FFFF", "00000005"}});
  EXPECT_EQ(Bytes("00000003"), first.Ask(4, Save(-3, 1, Firm(4, "Rom"))).body);
  // 134 with FFFF gives back what this user has drawn: the answer falls from 5 to 4 again.
  Play(second, {{134, "FFFF"}, {88, "FFFF", "00000004"}});
  Play(first, {{88, "0001", "00000004"}});
  // A deleted record's place isn't used again while somebody may still have its number.
  Play(first, {{8, "00000003 0001"}});
  // Place 3 is empty, yet the new record goes to 4.
  EXPECT_EQ(Bytes("00000004"), first.Ask(4, Save(-3, 1, Firm(5, "Rom"))).body);
}

// Sets that users have saved hold the numbers of records.
TEST(Records, NeverGetTheNumberOfADeletedOneAfterARestartEither) {
  // Both servers open this one file in turn. The inner block ends the first before the second
  // starts, which therefore knows just what the file tells.
  const std::string database = MakeTestDatabase();
  {
    const TestServer server(database);
    TestClient client(server);
    Play(client, {{8, "00000001 0001"}});
  }
  const TestServer server(database);
  TestClient client(server);
  // Record 1 was deleted and 2 is the last one: the new record goes to 3, not into the gap.
  EXPECT_EQ(Bytes("00000003"), client.Ask(4, Save(-3, 1, Firm(4, "Rom"))).body);
}

TEST(Records, KeepTheirNumbersWhileTheyWaitToBeSaved) {
  const TestServer server;
  TestClient client(server);
  // With 0001 the number 3 stays taken, so 4 follows. With FFFF the 4 is given back and comes
  // again, while 3 remains taken.
  Play(client, {{88, "0001", "00000003"}, {134, "0001"}, {88, "0001", "00000004"}});
  Play(client, {{134, "FFFF"}, {88, "0001", "00000004"}});
}

TEST(Records, LeaveNobodyToTheNextOneWhenTheyAreNotMade) {
  const std::string database = MakeTestDatabase();
  {
    const TestServer server(database);
    TestClient client(server);
    Play(client, {{88, "0001", "00000003"}});
    // The client makes ID 4 of the answer 3, and this person refers to that firm before it is
    // saved.
    const std::string personOfFirm4 =
        Bytes("0001 0008 0002 0000 0900 0000 0900 0004 00000005 00000004");
    EXPECT_EQ(Bytes("00000004"), client.Ask(4, Save(-3, 2, personOfFirm4)).body);
    // Giving 3 back doesn't bring it again, because a saved person belongs to firm 4. Nobody
    // refers to the firm that 4 stands for, so 4 is answered twice.
    Play(client,
         {{134, "FFFF"}, {88, "0001", "00000004"}, {134, "FFFF"}, {88, "0001", "00000004"}});
    Play(client, {{134, "FFFF"}});
  }
  TestServer server(database);
  {
    TestClient client(server);
    Play(client, {{88, "0001", "00000004"}});
    // Killed, the server can't put the unused 4 back as it did at its orderly end above, so the
    // next one starts at 5.
    server.Kill();
  }
  // Somebody may work for firm 5 by now, which was never saved.
  const TestServer next(database);
  TestClient client(next);
  Play(client, {{88, "0001", "00000005"}});
}

TEST(Records, BringTheirRelativesAlong) {
  const TestServer server;
  TestClient client(server);
  // Ann works for Rio: its selection is that firm, and it is locked too.
  const std::string ann = client.Ask(2, Bytes("00000000 0002")).body.substr(2);
  Reply reply = client.Ask(89, Bytes("00000000 0002 01 00 z32"));
  EXPECT_EQ(Hex(Bytes("0000 0000000C") + ann + Bytes("0001 00000000 0000 00000001")),
            Hex(reply.body));
  Play(client, {{23, "0001", "00000003 00000001 z8 00000002"}, {125, "00000000 0001", "0001"}});
  // Rio employs two.
  reply = client.Ask(89, Bytes("00000000 0001 01 01 z32"));
  // These twelve bytes follow the firm's own record. Two people are selected but none is loaded:
  // FFFFFFFF stands where Ann's reply had the number of her firm.
  EXPECT_EQ(Hex(Bytes("0002 FFFFFFFF 0000 00000002")),
            Hex(reply.body.substr(reply.body.size() - 12)));
  Play(client, {{37, "0002 00000000 00000002", "00000000 00000001"}});
  // Not when the table is excluded, or its relations are switched off.
  EXPECT_EQ(Bytes("00000000"),
            client.Ask(89, Bytes("00000000 0001 01 01 z31 04")).body.substr(2, 4));
  Play(client, {{128, "0002 0002 0002 0002 0000 z10"}});
  EXPECT_EQ(Bytes("00000000"), client.Ask(89, Bytes("00000000 0001 01 01 z32")).body.substr(2, 4));
}

TEST(Records, FillTheRowsOfAList) {
  const TestServer server;
  TestClient client(server);
  // A row begins with the numbers of the person's and the firm's records: Cid is 2 and his firm is
  // 2. Without a firm the second is FFFFFFFF and its fields are zero. The last request wants two
  // rows from place 3 of a selection that ends there, and is refused as a whole.
  Play(client, {
                   {17, "0002", "00000004"},
                   // Name, firm's ID and turnover of the last two people; Dan has no firm.
                   {189, "0003 0002 00000002 00000002 0002 0003 0002 0002 0001 0004",
                    "00 09 01"
                    "00000002 00000002 03'Cid' 00000003 40A7700000000000"
                    "00000003 FFFFFFFF 03'Dan' 00000000 0000000000000000"
                    "0000"},
                   {189, "0001 0002 00000003 00000002 0002 0003", "", -10603},
               });
  TestClient other(server);
  // The list keeps its four places after the deletion. Place 3 is answered by a row without a
  // record instead of an error.
  EXPECT_EQ(0, other.Ask(8, Bytes("00000003 0002")).status);
  Play(client, {{189, "0001 0002 00000003 00000001 0002 0003", "00 FFFFFFFF 00 0000"}});
}

}  // namespace
}  // namespace zv::server
