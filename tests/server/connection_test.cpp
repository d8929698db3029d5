// How clients connect: packets, messages, the opening conversation.

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/base/bytes.h"
#include "server/building.h"
#include "server/database_text.h"
#include "server/record_stream.h"
#include "tests/server/test_server.h"
#include "tests/support/test_places.h"

namespace zv::server {
namespace {

constexpr char kMarks[] = "01020304";

std::string Packet(const std::string& front, const std::string& message = "") {
  return Bytes(front + kMarks + message);
}

TEST(Connection, OpensByteForByte) {
  const TestServer server;
  TestClient client(server, TestClient::Bare());
  // Behind the name stands the secret of the connection.
  const std::string greeting = Bytes("00000048 00000002 p44'Test' 'Last'");
  EXPECT_EQ(Hex(greeting), Hex(client.ReceiveRaw(72).substr(0, greeting.size())));

  client.SendRaw(Packet("01 00 0001 00000000"));
  const std::string word = Packet("03 00 0001 00000002", "0000");
  EXPECT_EQ(Hex(word), Hex(client.ReceiveRaw(word.size())));

  client.SendRaw(Packet("03 00 0001 00000006", "00C4 00000082"));
  client.SendRaw(Packet("03 00 0001 00000082", "p32'me' p32'ZvC' z32 p32'Main' 0000"));
  const std::string reply = Packet("03 00 0001 00000006", "0000 00000020") +
                            Packet("03 00 0001 00000020", "0000 F0010807 F0010805 z22");
  EXPECT_EQ(Hex(reply), Hex(client.ReceiveRaw(reply.size())));
}

// Nobody waits for the rest of a packet to get the answers to those before it.
TEST(Connection, AnswersAllRequestsThatComeTogether) {
  const TestServer server;
  TestClient client(server);
  const std::string question =
      Packet("03 00 0001 00000006", "0012 00000002") + Packet("03 00 0001 00000002", "0001");
  std::string questions;
  constexpr int kQuestions = 300;
  for (int i = 0; i < kQuestions; ++i) questions += question;
  constexpr size_t kPart = 15;
  client.SendRaw(questions + question.substr(0, kPart));
  for (int i = 0; i < kQuestions; ++i)
    ASSERT_EQ(Hex(Bytes("00000003")), Hex(client.ReceiveReply().body));
  client.SendRaw(question.substr(kPart));
  EXPECT_EQ(Hex(Bytes("00000003")), Hex(client.ReceiveReply().body));
}

TEST(Connection, AnswersTheStartUpConversation) {
  const TestServer server;
  TestClient client(server, "");
  const std::string files = "0000 p64'Test'";
  Play(client, {
                   {143, "00000000", files.c_str()},
                   {143, "00000005", files.c_str()},
                   {194, "", "0002 00000001 'BAS5' 0000 04'Test' 00000002 'AlDB' 0000 06'Custom'"},
                   {34, "z8"},
                   {32, "00000002", "00000000 0000"},
                   {72, ""},
               });
  // What the map names needs no question, and what it lacks the client makes.
  const std::string map = client.Ask(32, Bytes("00000001")).body;
  for (const char* type : {"PRZv", "WNZv", "FIZv", "TFZv", "TPZv", "DBPR", "LIBA", "LEZv", "LiHe",
                           "Look", "XXZv", "XCXC", "schd", "PAZv"})
    EXPECT_NE(std::string::npos, map.find(type)) << type;
  const std::string users = client.Ask(24, Bytes("00000001 'PAZv' 0001 0000")).body;
  EXPECT_EQ(Hex(map.substr(map.size() - 4)), Hex(users.substr(users.size() - 4)));

  const std::string sides = client.Ask(74, Bytes("0002")).body;
  EXPECT_EQ(Hex(Bytes("A0A0 0002 0000 00000000 p32'Designer'")), Hex(sides.substr(4, 42)));
  EXPECT_EQ(4 + 6 + 2 * 112 + 6u, sides.size());
  EXPECT_EQ(0, client.Identify(1, "Designer").status);
  Play(client, {
                   {60, ""},
                   {41, "0001"},
                   {23, "FFFF", "00000003 00000004  00000000 00000000  00000001 00000001"},
                   {17, "0001", "00000003"},
                   {23, "0001", "00000003 00000003 z8 00000002"},
                   {37, "0001 00000000 00000004", "00000000 00000001 00000002 FFFFFFFF"},
                   {18, "0001", "00000003"},
                   {10, "00000000 0001"},
                   {9, "", "", -10600},
               });
  EXPECT_EQ(4u, client.Ask(127, Bytes("0001")).body.size());
}

TEST(Connection, TellsAboutTheServer) {
  {
    const TestServer server;
    TestClient client(server);
    Play(client, {
                     {38, ""},
                     {101, "", "0001"},
                     {111, "05'x.log'"},
                     {172, "01 00 0001 0000000D 00000005", "00000000"},
                     {172, "00 00 0001 0000000D 00000000", "00000005"},
                     {185, "", "'test.zvdb'"},
                     {190, "", "00"},
                     {199, "", "'x.log'"},
                     {146, "z76", "00000000"},
                 });
    EXPECT_EQ(6u, client.Ask(126).body.size());
    EXPECT_EQ(8u, client.Ask(188).body.size());
  }
}

TEST(Connection, ServesStrangersNothingElse) {
  const TestServer server;
  TestClient client(server, TestClient::Bare());
  client.ReceiveRaw(72);
  client.Open(1);
  Play(client, {{41, ""}, {17, "0001", "", -10600}});
}

TEST(Connection, SendsTheStructureInPiecesOfFixedSize) {
  const TestServer server;
  TestClient client(server);
  const std::string check = client.Ask(117).body;
  EXPECT_NE(Bytes("00000000"), check);
  const Reply reply = client.Ask(121, Bytes("0001"));
  size_t left = std::stoul(Hex(reply.body), nullptr, 16);
  EXPECT_GT(left, 0u);
  for (; left > 0; left -= std::min<size_t>(left, 512)) client.Receive(std::min<size_t>(left, 512));
  Play(client, {{41, ""}});
}

TEST(Connection, SendsTheFilesThatClientsKeep) {
  const TestServer server;
  TestClient client(server);
  const std::string list = client.Ask(143, Bytes("00000003")).body;
  EXPECT_EQ(Hex(Bytes("0001 p64'Test' p32'Charts' z32 'BNDL' 'ZvCh'")), Hex(list.substr(0, 138)));
  const std::string file = ReadWholeFile(TestHomeFolder() + "/firms.csv");
  const std::string sizes = client.Ask(144, Bytes("00000003 p32'Charts' z32")).body;
  ByteWriter wanted;
  wanted.U32(uint32_t(file.size()));
  wanted.U32(UINT32_MAX);
  EXPECT_EQ(Hex(wanted.View()), Hex(sizes));
  EXPECT_EQ(file, client.Receive(file.size()));
  Play(client, {{144, "00000003 p32'Maps' z32", "FFFFFFFF FFFFFFFF"}});
}

TEST(Connection, EndsWhatBreaksTheRules) {
  const TestServer server;
  const struct {
    const char* what;
    std::string bytes;
    bool losesConnection;  // else the channel
  } cases[] = {
      {"no packet at all", Bytes("'GET / HTTP/1.1' 0D0A0D0A"), true},
      {"an unknown kind", Packet("2A 00 0001 00000000"), true},
      {"a channel opened twice", Packet("01 00 0001 00000000"), true},
      {"a message that is too long", Packet("03 00 0001 7FFFFFFF"), true},
      {"a reconnection", Packet("42 00 0001 00000457"), true},
      {"a request header of 5 bytes", Packet("03 00 0001 00000005", "0029000000"), false},
      {"a body of another size",
       Packet("03 00 0001 00000006", "0011 00000002") + Packet("03 00 0001 00000003", "000100"),
       false},
  };
  for (const auto& [what, bytes, losesConnection] : cases) {
    SCOPED_TRACE(what);
    TestClient client(server);
    client.SendRaw(bytes);
    if (losesConnection) {
      EXPECT_TRUE(client.IsClosed());
    } else {
      EXPECT_EQ(Hex(Packet("02 00 0001 00000000")), Hex(client.ReceiveRaw(12)));
      EXPECT_EQ(0, client.Open(1));
    }
  }
}

TEST(Connection, ToleratesADamagedMarkAndUnknownChannels) {
  const TestServer server;
  TestClient client(server);
  client.SendRaw(Bytes("03 FF 0007 00000002 00000004 0000"));
  client.SendRaw(Bytes("F9 00 0000 00000960 01020304"));
  EXPECT_EQ(Hex(Bytes("F9 00 0000 00000960 01020304")), Hex(client.ReceiveRaw(12)));
  Play(client, {{41, ""}});
}

TEST(Connection, CarriesSeveralSessions) {
  const TestServer server;
  TestClient client(server);
  EXPECT_EQ(0, client.Open(2));
  client.Identify(2, "");
  EXPECT_EQ(0, client.Identify(2, "Designer", "", "Second").status);
  EXPECT_EQ(Hex(Bytes("0002")), Hex(client.Ask(102, "").body));
  EXPECT_EQ(Hex(Bytes("0002")), Hex(client.Ask(147, Bytes("06'Second'")).body));
  EXPECT_EQ(Hex(Bytes("p32'tester' 0001 p32'Second'")), Hex(client.Ask(46, Bytes("0002")).body));
  // A number that is free again serves a new session at once.
  client.SendPacket(2, 2, 0);
  EXPECT_EQ(0, client.Open(2));
  EXPECT_EQ(0, client.Ask(1, "", 2).status);
  EXPECT_EQ(Hex(Packet("02 00 0002 00000000")), Hex(client.ReceiveRaw(12)));
}

TEST(Connection, HasRoomForAllVisitorsOfAWebServer) {
  constexpr uint16_t kVisitors = 600;
  const TestServer server;
  TestClient client(server);
  for (uint16_t channel = 2; channel <= kVisitors; ++channel)
    ASSERT_EQ(0, client.Open(channel)) << channel;
}

TEST(Connection, AnswersThoseWhoLookForServers) {
  const TestServer server;
  const int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
  const timeval patience{20, 0};
  setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(server.Port());
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  const auto ask = [&](const std::string& question) {
    sendto(socket, question.data(), question.size(), 0, reinterpret_cast<sockaddr*>(&address),
           sizeof address);
  };
  ask("too short");
  ask(Bytes("z32 'Zv Server' z23 'Other' z27"));
  ask(Bytes("z32 'Zv Server' z23 'Test' z28"));
  char answer[200];
  EXPECT_EQ(96, recv(socket, answer, sizeof answer, 0));
  EXPECT_EQ(Hex(Bytes("'Zv Server' z23 'Test' z28")), Hex({answer + 32, 64}));
  close(socket);
}

// What a server may do to its clients, for their tests.

std::string Masked(std::string bytes, const std::string& mask) {
  for (size_t i = 0; i < bytes.size() / 4 * 4; ++i) bytes[i] ^= mask[i % 4];
  return bytes;
}

TEST(Connection, MasksBodiesWhenAsked) {
  Options options;
  options.mask = 0x11223344;
  const TestServer server(MakeTestDatabase(), options);
  TestClient client(server, "");
  const std::string mask = Bytes("11223344");
  const std::string identity = Bytes("p32'me' p32'Designer' z32 p32'Main' 0000");
  EXPECT_EQ(0, client.Ask(196, Masked(identity, mask)).status);
  Play(client, {{17, "0001", "11223347"}});
  EXPECT_EQ(Masked(Bytes("00000000 00000001"), mask),
            client.Ask(37, Masked(Bytes("0001 00000000 00000002"), mask)).body);
}

TEST(Connection, SpeaksTheOtherByteOrderWhenAsked) {
  Options options;
  options.isLittleEndian = true;
  const TestServer server(MakeTestDatabase(), options);
  TestClient client(server, TestClient::Bare());
  client.ReceiveRaw(72);
  EXPECT_EQ(-1, client.Open(1));
  const auto ask = [&](const char* header, const std::string& body, size_t replySize) {
    client.SendMessage(Bytes(header));
    client.SendMessage(body);
    client.Receive(6);
    return client.Receive(replySize);
  };
  EXPECT_EQ(Hex(Bytes("0000 070801F0 050801F0 z22")),
            Hex(ask("C400 82000000", Bytes("p32'me' p32'ZvC' z66"), 32)));
  EXPECT_EQ(Hex(Bytes("03000000")), Hex(ask("1100 02000000", Bytes("0100"), 4)));
  // Records come in the server's order, and may be saved in either.
  const std::string rio = ask("0200 06000000", Bytes("00000000 0100"), 60).substr(2);
  EXPECT_EQ(Hex(Bytes("0100 1800 0500")), Hex(rio.substr(0, 6)));
  for (const std::string& stream : {rio, InOrder(rio, std::endian::big)})
    EXPECT_EQ(Hex(Bytes("00000000")),
              Hex(ask("0400 40000000", Bytes("00000000 0100") + stream, 4)));
  EXPECT_EQ(rio, ask("0200 06000000", Bytes("00000000 0100"), 60).substr(2));
}

TEST(Connection, MakesTroubleWhenAsked) {
  Options options;
  options.pushesNotices = true;
  options.busyEvery = 5;
  options.cutAfter = 7;
  const TestServer server(MakeTestDatabase(), options);
  TestClient client(server);
  client.Ask(32, Bytes("00000001"));
  const Reply reply = client.Ask(41);
  ASSERT_EQ(2u, reply.pushed.size());
  EXPECT_EQ(Hex(Bytes("'XCXC' 0000 00000001 01 00")), Hex(reply.pushed[0].block));
  EXPECT_EQ(4, reply.pushed[1].status);
  EXPECT_EQ(-1, reply.pushed[1].length);
  Play(client, {{41, "", "", -9976}});
  client.Ask(41);
  client.Ask(41);
  client.Send(41, "");
  EXPECT_TRUE(client.IsClosed());
}

TEST(Connection, RefusesChosenRequests) {
  Options options;
  options.refusals = TestHomeFolder() + "/refusals";
  const TestServer server(MakeTestDatabase(), options);
  TestClient client(server);
  const auto refuse = [&](const char* lines) {
    std::ofstream(options.refusals + ".new") << lines;
    std::filesystem::rename(options.refusals + ".new", options.refusals);
  };
  const Step count = {18, "0001", "00000003"}, refused = {18, "0001", "", -10605};
  Play(client, {count});
  refuse("17 -10606\n18 -10605 1 2\n");
  Play(client,
       {count, refused, refused, count, {17, "0001", "", -10606}, {17, "0001", "", -10606}});
  refuse("18 -10605");
  Play(client, {{17, "0001", "00000003"}, refused});
  refuse("");
  Play(client, {count});
}

}  // namespace
}  // namespace zv::server
