/*
 * Runs client sessions against a real server process, first over a direct connection and then over
 * a line that fails on purpose. BreakingLine sits between the two as a forwarding proxy: one
 * thread accepts, and each accepted client gets a thread of its own that passes bytes both ways
 * until a budget is spent. The tests log in through it, send requests, and check from the server's
 * answers and from the bytes seen on the way that sessions resume, end or are encrypted as they
 * must.
 */
#include <netinet/in.h>
#include <poll.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <mutex>
#include <string_view>
#include <thread>
#include <tuple>
#include <vector>

#include "net/components/network_options.h"
#include "net/protocol/packet_header.h"
#include "tests/net/tcp/tcp_fixture.h"
#include "tests/support/program_place.h"
#include "tests/support/server_process.h"

namespace zv {
namespace {

class SessionsTest : public TcpTest {
 protected:
  // Answers the body of the reply.
  std::string Ask(intptr_t session, int16_t code, const std::string& body) const;
};

// The first identity of a session: who we are, without a user.
std::string Identity() {
  ByteWriter body;
  for (const char* text : {"tester", "ZvC", "", "Test"}) body.PStringSlot(text, 32);
  body.Zeros(2);
  return std::string(body.View());
}

// Leads to a port of this machine, and breaks each time when so many bytes have gone either way.
// The second time it leads nowhere for a while: after the first one a client may have to encrypt.
class BreakingLine {
 public:
  BreakingLine(uint16_t port, int mostBytes) : fPort(port), fMostBytes(mostBytes) {
    fListener = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in place = PlaceOf(0);
    socklen_t size = sizeof place;
    EXPECT_EQ(bind(fListener, reinterpret_cast<sockaddr*>(&place), size), 0);
    EXPECT_EQ(listen(fListener, 8), 0);
    getsockname(fListener, reinterpret_cast<sockaddr*>(&place), &size);
    fOwnPort = ntohs(place.sin_port);
    // Started last, since Run uses the listener at once.
    fThread = std::thread([this] { Run(); });
  }
  // The order matters. Shutting the listener down makes the blocked accept fail, so Run returns
  // and can be joined; only then is the descriptor closed, as its number could otherwise be reused
  // while Run still accepts on it. After the join nobody adds to fLines, whose threads see fEnds
  // and are joined when the member is destroyed.
  ~BreakingLine() {
    fEnds = true;
    shutdown(fListener, SHUT_RDWR);
    fThread.join();
    close(fListener);
  }

  std::string Address() const { return "127.0.0.1," + std::to_string(fOwnPort); }
  int Breaks() const { return fBreaks; }
  // Until it is mended nothing but the server's greeting comes through.
  void Cut() { fIsCut = true; }
  void Mend() { fIsCut = false; }
  bool HasSeen(std::string_view text) const {
    return fSeen.find(text) != fSeen.npos;
  }  // at its end

 private:
  static sockaddr_in PlaceOf(uint16_t port) {
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_port = htons(port);
    place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return place;
  }

  // The accepting thread. Once two lines have broken it closes the next three clients straight
  // away, so a client has to keep trying. Those three do not count as breaks.
  void Run() {
    int inVain = 3;
    for (int client; (client = accept(fListener, nullptr, nullptr)) >= 0;) {
      if (fBreaks == 2 && inVain-- > 0) {
        close(client);
        continue;
      }
      fLines.emplace_back([this, client] { Serve(client); });
    }
  }

  // One client's line from start to end. A server that cannot be reached counts as a break too, as
  // the client loses its connection just the same.
  void Serve(int client) {
    const int server = socket(AF_INET, SOCK_STREAM, 0);
    const sockaddr_in place = PlaceOf(fPort);
    if (connect(server, reinterpret_cast<const sockaddr*>(&place), sizeof place) == 0)
      Forward(client, server);
    // Counted before the client's socket is closed: the client may connect again as soon as it
    // notices, and Run must then already see the new number.
    ++fBreaks;
    close(client);
    close(server);
  }

  void Forward(int client, int server) {
    // Remembers the state it began with, so that both Cut() and Mend() end the lines that are open
    // and the client has to come back under the new rule.
    const bool isCut = fIsCut;
    // One budget for both directions together. With 997 and full buffers the reads are 256, 256,
    // 256 and 229 bytes, so a break can fall in the middle of a packet.
    int left = isCut ? sizeof(Greeting) : fMostBytes;
    while (left > 0 && !fEnds && fIsCut == isCut) {
      pollfd ends[] = {{client, POLLIN, 0}, {server, POLLIN, 0}};
      // Waits at most 50 ms, so that fEnds and fIsCut are noticed on a silent line too.
      poll(ends, 2, 50);
      for (int i = 0; i < 2; ++i) {
        // A hang-up or an error sets revents as well; recv then reports it and the line ends.
        if (!ends[i].revents) continue;
        char bytes[256];
        const ssize_t got = recv(ends[i].fd, bytes, size_t(std::min<int>(left, sizeof bytes)), 0);
        if (got <= 0) return;
        {
          // A line that is ending and its successor can run at the same time, and both append
          // here.
          const std::lock_guard lock(fIsSeeing);
          fSeen.append(bytes, size_t(got));
        }
        // The other end may be gone already. The failure is ignored here because the next recv
        // shows it, and MSG_NOSIGNAL keeps it from killing the test.
        std::ignore = send(ends[1 - i].fd, bytes, size_t(got), MSG_NOSIGNAL);
        left -= int(got);
        if (left == 0) return;
      }
    }
  }

  const uint16_t fPort;
  const int fMostBytes;
  int fListener;
  uint16_t fOwnPort = 0;
  std::atomic<bool> fEnds = false, fIsCut = false;
  std::atomic<int> fBreaks = 0;
  std::mutex fIsSeeing;
  std::string fSeen;
  // Declared after all that Serve uses: members are destroyed in reverse order, so these threads
  // are joined while the text, its mutex and the flags still exist.
  std::vector<std::jthread> fLines;  // that are open, or were
  std::thread fThread;
};

// A request is a header of 6 bytes, the code in 2 and the body's length in 4, followed by the
// body. The reply begins with 6 bytes too: a result, which must be 0, and the length of what
// follows. With length 0 nothing more is read, as there is nothing to wait for.
std::string SessionsTest::Ask(intptr_t session, int16_t code, const std::string& body) const {
  ByteWriter header;
  header.U16(static_cast<uint16_t>(code));
  header.U32(static_cast<uint32_t>(body.size()));
  EXPECT_EQ(SendToServerCounted(session, header.Data(), 6, fTcp), 0);
  EXPECT_EQ(SendToServer(session, body.data(), static_cast<int32_t>(body.size()), fTcp), 0);
  const std::string answer = Receive(session, 6);
  ByteReader reply(answer);
  EXPECT_EQ(reply.S16(), 0);
  const int32_t length = reply.S32();
  return length > 0 ? Receive(session, length) : std::string();
}

TEST_F(SessionsTest, ExchangeRequestsWithTheServer) {
  const ServerProcess server;
  const intptr_t session = Connect(server.Address());
  ASSERT_NE(session, 0);
  EXPECT_EQ(Receive(session, 2), std::string(2, '\0'));  // the server has our byte order

  const std::string versions = Ask(session, 196, Identity());
  ASSERT_EQ(versions.size(), 32u);
  EXPECT_EQ(versions.substr(2, 4), "\xF0\x01\x08\x07");
  EXPECT_EQ(CloseNetworkSession(session, fTcp), 0);
}

class BrokenSessionsTest : public SessionsTest {
 protected:
  intptr_t LogIn(const BreakingLine& line);
  // Each request is done, and none of them twice.
  void WorkOver(BreakingLine& line);
};

// Sends two identities: the first without a user, as in Identity(), the second with the name
// "Designer". That name is what the tests later look for in the bytes seen on the line.
intptr_t BrokenSessionsTest::LogIn(const BreakingLine& line) {
  const intptr_t session = Connect(line.Address());
  EXPECT_NE(session, 0);
  EXPECT_EQ(Receive(session, 2), std::string(2, '\0'));
  Ask(session, 196, Identity());
  ByteWriter designer;
  for (const char* text : {"tester", "Designer", "", "Test"}) designer.PStringSlot(text, 32);
  designer.Zeros(2);
  Ask(session, 196, std::string(designer.View()));
  SetAutoReconnect(true);  // as the database's settings say, which have just come
  return session;
}

void BrokenSessionsTest::WorkOver(BreakingLine& line) {
  // Large enough for the traffic to outlast several budgets of the line, which the check of
  // Breaks() below confirms.
  constexpr int kRequests = 200;
  const intptr_t session = LogIn(line);
  // The lengths are given because the texts contain zeros, at which a plain C string would end.
  const std::string addRecord("\0\0\0\0\0\1", 6), table("\0\1", 2);
  for (int i = 0; i < kRequests; ++i) Ask(session, 131, addRecord);
  const std::string counts = Ask(session, 23, table);
  // The count follows the first 4 bytes of the reply. A request lost in a break would make it less
  // than 200, and one carried out again after reconnecting would make it more.
  EXPECT_EQ(ByteReader(std::string_view(counts).substr(4)).S32(), kRequests);
  EXPECT_GT(line.Breaks(), 5);
  EXPECT_EQ(CloseNetworkSession(session, fTcp), 0);
}

TEST_F(BrokenSessionsTest, GoOnWhereTheyWere) {
  const ServerProcess server;
  BreakingLine line(server.Port(), 997);
  WorkOver(line);
  EXPECT_TRUE(line.HasSeen("Designer"));
}

// Whoever connects anew would find locked by himself what he had in hand.
TEST_F(BrokenSessionsTest, AreOverWhenTheirUserConnectsAnew) {
  const ServerProcess server;
  // The budget is practically endless, so that this line fails only when the test cuts it.
  BreakingLine line(server.Port(), INT32_MAX);
  const intptr_t lost = LogIn(line);
  ByteWriter semaphore;
  semaphore.PStringSlot("Invoices", 32);
  semaphore.U32(0);
  semaphore.U16(1);  // take it
  const std::string take(semaphore.View()), isTaken("\0\0", 2);
  EXPECT_EQ(Ask(lost, 14, take), isTaken);
  // The open line ends within one poll of 50 ms. New ones pass only as many bytes as a greeting
  // has, so the session cannot be resumed and the next Receive fails.
  line.Cut();
  EXPECT_EQ(Receive(lost, 6), "failed");
  CloseNetworkSession(lost, fTcp);
  line.Mend();
  const intptr_t session = LogIn(line);
  // The same answer as the first time: the semaphore is free again, so the server has let go of
  // what the lost session held.
  EXPECT_EQ(Ask(session, 14, take), isTaken);
  EXPECT_EQ(CloseNetworkSession(session, fTcp), 0);
}

// The client learns from the server that it has to.
TEST_F(BrokenSessionsTest, CanBeReadByNobodyWhenTheServerEncryptsThem) {
  signal(SIGPIPE, SIG_IGN);  // as the program does at its start
  ASSERT_TRUE(LoadCryptoBundle());
  const SecurityFiles files = LocalhostFiles();
  std::filesystem::copy_file(files.certificate, TestHomeFolder() + "/cert.pem");
  std::filesystem::copy_file(files.key, TestHomeFolder() + "/key.pem");
  // The server is started after the certificate and key are in place, and its database carries one
  // more resource than the small one.
  const ServerProcess server(std::string(ServerProcess::kSmallDatabase) +
                             "resource 'eSSL' -2 hex 00000001\n");
  BreakingLine line(server.Port(), 4001);
  WorkOver(line);
  EXPECT_TRUE(gEncryption.client);
  // The name was sent in the second identity, as in GoOnWhereTheyWere, where the line does see it.
  // Here it must have passed only in encrypted form.
  EXPECT_FALSE(line.HasSeen("Designer"));
  UnloadNetworkComponents();  // before what it encrypts with
}

// Who only pretends to be the firm's server might ask for no encryption.
TEST_F(SessionsTest, GoToServersOfTheirAuthorityAlone) {
  ASSERT_TRUE(LoadCryptoBundle());
  const ServerProcess server;
  const std::string elsewhere = "0.0.0.0," + std::to_string(server.Port());
  EXPECT_NE(Connect(elsewhere), 0);
  // From here on an authority's certificate lies beside the program. The unencrypted server that
  // was accepted a moment ago is now refused, except over the loopback address.
  std::filesystem::copy_file(LocalhostFiles().certificate, MoveTestProgram() + "/ca.pem");
  EXPECT_EQ(Connect(elsewhere), 0);
  EXPECT_EQ(fError, kZvNetUntrusted);
  EXPECT_NE(Connect(server.Address()), 0) << "on this machine";
  UnloadNetworkComponents();  // before what it encrypts with
  TestProgramFile({});
}

TEST_F(SessionsTest, OpenAgainWhenTheServerIsBack) {
  ServerProcess server;
  const intptr_t session = Connect(server.Address());
  EXPECT_EQ(Receive(session, 2), std::string(2, '\0'));
  // Without SetAutoReconnect the session simply fails. A new one is refused while the server is
  // down and works once it has restarted.
  server.Kill();
  EXPECT_EQ(Receive(session, 6), "failed");
  EXPECT_EQ(Connect(server.Address()), 0);
  server.Restart();
  const intptr_t next = Connect(server.Address());
  EXPECT_EQ(Receive(next, 2), std::string(2, '\0'));
}

}  // namespace
}  // namespace zv
