#include "net/tcp/discovery.h"
#include "tests/net/tcp/scripted_server.h"
#include "tests/net/tcp/tcp_fixture.h"
#include "tests/support/free_port.h"
#include "tests/support/patience.h"

namespace zv {
namespace {

// We are a server, and our own client.
class PublicationTest : public TcpTest {
 protected:
  void SetUp() override {
    TcpTest::SetUp();
    // A port of its own keeps the tests away from a real server on this machine. DiscoveryTest
    // binds its socket to the same one.
    fPort = FreePort();
    Set("port"_4, fPort);
    Set("brst"_4, 1);
  }

  void Set(uint32_t option, intptr_t value) {
    EXPECT_EQ(Option(kZvNetSetOption, option, value), 0);
  }
  // The block and the name live on the stack and the result is read at once, so this suits only
  // calls that finish before they return.
  int32_t Do(int32_t selector, intptr_t value = 0) {
    NetworkCallBlock call{};
    PStr<63> name = "Shared";
    call.selector = selector;
    call.label = name.bytes;
    call.optionValue = value;
    call.security = fSecurity;
    CallNetworkComponent(call, fTcp);
    return call.result;
  }

  void StartConnecting(NetworkCallBlock& call) {
    call = NetworkCallBlock{};
    ASSERT_EQ(ResolveServerAddress("127.0.0.1", call.address, fTcp), 0);
    call.selector = kZvNetConnect;
    call.security = fSecurity;
    CallNetworkComponent(call, fTcp);
    FreeServerAddress(call.address, fTcp);
  }
  // The session that a client opens, 0 when it can't.
  intptr_t Accept(NetworkCallBlock& connecting) {
    // Asks anew in each turn until a session is there. A negative result of the connecting means
    // that none will come, so there is no need to wait the patience out; a pending one isn't
    // negative.
    for (const Patience patience; patience.Lasts(); Patience::Rest()) {
      NetworkCallBlock call{};
      call.selector = kZvNetAccept;
      CallNetworkComponent(call, fTcp);
      if (call.result == 0) return call.session;
      if (connecting.result < 0) return 0;
    }
    return 0;
  }

  uint16_t fPort = 0;
  intptr_t fSecurity = 0;
};

TEST_F(PublicationTest, LetsClientsOpenSessions) {
  ASSERT_EQ(Do(kZvNetPublish), 0);
  NetworkCallBlock connecting;
  StartConnecting(connecting);
  const intptr_t session = Accept(connecting);
  ASSERT_NE(session, 0);
  // The label that was published reaches the client as the name of what it has connected to.
  EXPECT_EQ(PView(connecting.name), "Shared");
  EXPECT_EQ(SendToServer(connecting.session, "question", 8, fTcp), 0);
  EXPECT_EQ(Receive(session, 8), "question");
  EXPECT_EQ(SendToServer(session, "answer", 6, fTcp), 0);
  EXPECT_EQ(Receive(connecting.session, 6), "answer");
  intptr_t peer = 0;
  EXPECT_EQ(Option(kZvNetGetOption, "ipcl"_4, peer, session), 0);
  EXPECT_EQ(peer, 0x7F000001);
  EXPECT_EQ(CloseNetworkSession(session, fTcp), 0);
  EXPECT_EQ(Receive(connecting.session, 6), "failed");
}

TEST_F(PublicationTest, EncryptsWhenBothSidesWantIt) {
  ASSERT_TRUE(LoadCryptoBundle());
  const SecurityFiles files = LocalhostFiles();
  BundleSecurity security(*GetCryptoFunctions(), files);
  // First cast to the base and then to a number, because the number carries no type and a later
  // cast back to Security must find the base's own address.
  fSecurity = reinterpret_cast<intptr_t>(static_cast<Security*>(&security));
  gEncryption.server = true;
  ASSERT_EQ(Do(kZvNetPublish), 0);

  NetworkCallBlock plain, secure;
  // Started while the client doesn't want encryption, so it stays pending beside the second call.
  // If the two shared a connection, the second one's success would complete this one too.
  StartConnecting(plain);
  gEncryption.client = true;
  StartConnecting(secure);
  const intptr_t session = Accept(secure);
  ASSERT_NE(session, 0);
  EXPECT_EQ(SendToServer(secure.session, "secret", 6, fTcp), 0);
  EXPECT_EQ(Receive(session, 6), "secret");
  EXPECT_EQ(plain.result, kZvNetPending) << "not on the same connection";
  UnloadNetworkComponents();  // before what it encrypts with
}

TEST_F(PublicationTest, TurnsOthersAway) {
  ASSERT_EQ(Do(kZvNetPublish), 0);
  const char* patterns[] = {"-127.*", "+*"};
  NetworkCallBlock setting{}, connecting;
  setting.selector = kZvNetSetOption;
  setting.optionCode = "IPTa"_4;
  setting.data = patterns;
  // Counts the patterns and not bytes. A length of 0 later empties the list, or the last
  // connecting would be refused as well.
  setting.length = 2;
  CallNetworkComponent(setting, fTcp);
  StartConnecting(connecting);
  EXPECT_EQ(Accept(connecting), 0);
  EXPECT_EQ(connecting.result, kZvNetRefused);

  setting.length = 0;
  CallNetworkComponent(setting, fTcp);
  // While paused the server lets no one in, but it stays published: ending the pause is enough for
  // the next client.
  EXPECT_EQ(Do(kZvNetPause, 1), 0);
  StartConnecting(connecting);
  EXPECT_EQ(Accept(connecting), 0);
  EXPECT_EQ(Do(kZvNetPause, 0), 0);
  StartConnecting(connecting);
  EXPECT_NE(Accept(connecting), 0);
}

// A server of the network that answers as it is told.
class DiscoveryTest : public PublicationTest {
 protected:
  void SetUp() override {
    PublicationTest::SetUp();
    fServer = std::make_unique<DatagramSocket>(fPort);
    // Sends a single byte to all machines to see whether that works. It may come back to this
    // socket, where Question passes over it because of its size.
    if (!SocketSendTo(*fServer, "?", 1, kAllMachines, fPort))
      GTEST_SKIP() << "there is no network to ask";
  }

  // The next question, to which the answers go.
  DiscoveryRecord Question() {
    DiscoveryRecord question;
    // Takes only whole records of 96 bytes, and notes the sender for Answer. When the patience
    // runs out the empty record is returned, which the comparisons then reject.
    for (const Patience patience; patience.Lasts(); Patience::Rest())
      if (SocketRecvFrom(*fServer, &question, sizeof question, fIp, fAskingPort) == 96) break;
    return question;
  }
  void Answer(const DiscoveryRecord& answer, size_t length = sizeof(DiscoveryRecord)) {
    EXPECT_TRUE(SocketSendTo(*fServer, &answer, length, fIp, fAskingPort));
  }

  std::unique_ptr<DatagramSocket> fServer;
  uint32_t fIp = 0;
  uint16_t fAskingPort = 0;
};

TEST_F(DiscoveryTest, ListsServersThatAnswer) {
  intptr_t browser;
  ASSERT_EQ(OpenServerBrowser(fTcp, browser), 0);
  ASSERT_EQ(SendServerQuery(fTcp, browser, "", 0), 0);
  EXPECT_STREQ(Question().service, "Zv Server");
  // Two of the four answers count. The second names another service and the third is one byte
  // short.
  Answer({"mac", "Zv Server", "Contacts"});
  Answer({"mac", "Other", "Contacts"});
  Answer({"mac", "Zv Server", "Short"}, 95);
  DiscoveryRecord unended("mac", "Zv Server", "");
  // Fills all 32 characters without a final zero, so reading the name must stop at the end of its
  // field.
  std::fill(std::begin(unended.database), std::end(unended.database), 'x');
  Answer(unended);
  usleep(1000);  // none of them has far to go
  const uint8_t* list;
  int32_t count;
  ASSERT_EQ(CollectServerAnswers(fTcp, browser, list, count), 0);
  ASSERT_EQ(count, 2);
  EXPECT_EQ(PView(list), "Contacts");
  // The list holds three texts for each server, each behind its length byte: "Contacts" takes 9
  // bytes, "mac" the 4 from there, and the address starts at 13. The next server begins after
  // that, at 14 and the address's length.
  EXPECT_EQ(PView(list + 9), "mac");
  EXPECT_EQ(PView(list + 13), FormatIPv4(fIp));
  EXPECT_EQ(PView(list + 14 + list[13]), std::string(32, 'x'));
  EXPECT_EQ(CloseServerBrowser(fTcp, browser), 0);
}

TEST_F(DiscoveryTest, FindsADatabaseOnTheWantedMachine) {
  NetworkCallBlock call{};
  // The database and the wanted machine, with a tab between them.
  PStr<63> name = "Contacts\tmine";
  call.selector = kZvNetResolve;
  call.name = name.bytes;
  CallNetworkComponent(call, fTcp);
  const DiscoveryRecord question = Question();
  // The tab as machine marks a question. As questions go to all machines, the client may hear its
  // own and must not take it for an answer.
  EXPECT_STREQ(question.machine, "\t");
  EXPECT_STREQ(question.database, "Contacts");
  Answer({"other", "Zv Server", "Contacts"});
  Answer({"\t", "Zv Server", "Contacts"});
  usleep(1000);
  NetworkIdleDefault();
  // Neither the other machine nor the echoed question may end the search, though both name the
  // right database.
  EXPECT_EQ(call.result, kZvNetPending);
  Answer({"mine", "Zv Server", "Contacts"});
  for (const Patience patience; call.result == kZvNetPending && patience.Lasts(); Patience::Rest())
    NetworkIdleDefault();
  ASSERT_EQ(call.result, 0);
  EXPECT_EQ(reinterpret_cast<const ServerAddress*>(call.address)->port, fPort);
  FreeServerAddress(call.address, fTcp);
}

std::unique_ptr<ServerAddress> LookUp(PView text) {
  // 7 is the port for texts that name none.
  AddressLookup lookup(text, 7);
  while (!lookup.IsOver()) usleep(1000);
  return lookup.Take();
}

// A port follows a comma or a colon and is read up to the first character that isn't a digit, so
// "12x" gives 12, and nothing after the comma gives 7. 99999 doesn't fit into 16 bits and makes
// the whole text fail, as does the name of a database with its machine.
TEST(ServerAddresses, AreReadFromTexts) {
  const struct {
    const char* text;
    const char* address;
    uint16_t port;
  } cases[] = {
      {"10.0.0.5,19813", "10.0.0.5", 19813}, {"10.0.0.5:80", "10.0.0.5", 80},
      {"10.0.0.5", "10.0.0.5", 7},           {"192.168.1.20,12x", "192.168.1.20", 12},
      {"localhost,", "127.0.0.1", 7},
  };
  for (const auto& test : cases) {
    const std::unique_ptr<ServerAddress> address = LookUp(test.text);
    ASSERT_NE(address, nullptr) << test.text;
    EXPECT_EQ(FormatIPv4(address->ip), test.address);
    EXPECT_EQ(address->port, test.port);
  }
  for (const char* text : {"", "Contacts\tmac", "10.0.0.5,99999", "255.255.255.255x"})
    EXPECT_EQ(LookUp(text), nullptr) << text;
}

}  // namespace
}  // namespace zv
