/*
 * Tests the stream calls with both ends in one program: the component listens on a free port and
 * also opens connections to it. Because one thread plays visitor and web server, a call that needs
 * the other end must be started and left pending while the test does the other end's work; Visit()
 * does this for encrypted streams. Other tests stop the clock, use a scripted peer or run a call
 * in a fiber, to see how streams end.
 */
#include <tuple>

#include "net/components/network_options.h"
#include "net/components/stream_calls.h"
#include "platform/base/clock.h"
#include "platform/base/fiber.h"
#include "tests/net/tcp/scripted_server.h"
#include "tests/net/tcp/tcp_fixture.h"
#include "tests/support/free_port.h"
#include "tests/support/patience.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

// The web server and its visitors, in one program.
class StreamsTest : public TcpTest {
 protected:
  void SetUp() override {
    TcpTest::SetUp();
    fPort = FreePort();
    // The port has to be set before listening starts.
    SetWebPort(fPort);
    ASSERT_EQ(StartListening("Test", fTcp), 0);
  }
  void TearDown() override {
    // The real clock comes back before the base class unloads the components, as a test may have
    // stopped it.
    TestClock(nullptr);
    TcpTest::TearDown();
  }

  // Returns 0 when the connection fails, with the reason in fResult. The address is freed in
  // either case.
  intptr_t Open(const std::string& host, uint16_t port, bool ssl = false) {
    intptr_t address, session, connection;
    EXPECT_EQ(ResolveServerAddress(host + ":" + std::to_string(port), address, fTcp), 0);
    fResult = OpenStreamConnection(address, session, connection, fTcp, ssl);
    FreeServerAddress(address, fTcp);
    return session;
  }
  // A poll that finds nobody still succeeds and leaves session 0, so only the session tells
  // whether a visitor has come.
  intptr_t Accept() {
    intptr_t session = 0, connection;
    for (const Patience patience; session == 0 && patience.Lasts();) {
      EXPECT_EQ(PollIncomingConnection(session, connection, fTcp, fPeer, fLocal), 0);
      if (session == 0) Patience::Rest();
    }
    return session;
  }

  // The call replaces length with the number of bytes it delivered, and the text is cut to that.
  // Length 0 asks for one line, at most room bytes if that is given; a negative length asks for
  // whatever there is, up to that many.
  std::string Receive(intptr_t session, int32_t length, int32_t room = 0) {
    char text[100];
    fResult = ReceiveFromStream(session, text, length, fTcp, room);
    return fResult == 0 ? std::string(text, static_cast<size_t>(length)) : "failed";
  }
  int16_t Send(intptr_t session, std::string_view text) const {
    return SendToStream(session, text.data(), static_cast<int32_t>(text.size()), fTcp);
  }

  uint16_t fPort = 0;
  int16_t fResult = 0;
  uint32_t fPeer = 0, fLocal = 0;
};

TEST_F(StreamsTest, CarryLinesAndBytes) {
  const intptr_t client = Open("127.0.0.1", fPort), server = Accept();
  ASSERT_NE(client, 0);
  EXPECT_EQ(fPeer, 0x7F000001u);
  EXPECT_EQ(fLocal, 0x7F000001u);
  EXPECT_EQ(Send(client, "GET / HTTP/1.0\r\nHost: x\r\n\r\n12345rest"), 0);
  // A line keeps its line end: asked with length 0, this comes back with length 16.
  EXPECT_EQ(Receive(server, 0), "GET / HTTP/1.0\r\n");
  EXPECT_EQ(Receive(server, 0, 4), "Host") << "no more than there is room for";
  EXPECT_EQ(Receive(server, 0), ": x\r\n");
  EXPECT_EQ(Receive(server, 0), "\r\n");
  EXPECT_EQ(Receive(server, 5), "12345");
  // Only 4 bytes are left, and they are delivered without waiting for 100.
  EXPECT_EQ(Receive(server, -100), "rest");

  EXPECT_EQ(CloseStreamConnection(client, fTcp), 0);
  EXPECT_EQ(Receive(server, 1), "failed");
  EXPECT_EQ(fResult, kZvNetConnectionLost);
  // Starts as true, so that the check below proves the call has written it.
  bool isSSL = true;
  EXPECT_EQ(IsStreamConnectionSSL(server, fTcp, isSSL), 1) << "it is gone";
  EXPECT_FALSE(isSSL);
  EXPECT_EQ(CloseStreamConnection(server, fTcp), kZvNetConnectionLost);
}

TEST_F(StreamsTest, ReportEachVisitorOnce) {
  const intptr_t first = Open("127.0.0.1", fPort), second = Open("127.0.0.1", fPort);
  const intptr_t one = Accept(), other = Accept();
  EXPECT_NE(one, other);
  EXPECT_EQ(Send(first, "1"), 0);
  EXPECT_EQ(Send(second, "2"), 0);
  // Besides being reported once, the visitors come in the order in which they connected.
  EXPECT_EQ(Receive(one, 1) + Receive(other, 1), "12");
}

TEST_F(StreamsTest, EndWhenNothingMoves) {
  ScriptedServer peer;
  const intptr_t session = Open("127.0.0.1", peer.Port());
  ASSERT_TRUE(peer.Accept());
  // Stops the clock, so that only TestAdvance moves it. At 60 ticks a second the steps below are
  // 14, 14 and 15 seconds.
  TestClock();
  char text[8];
  NetworkCallBlock call{};
  call.selector = kZvNetReceiveStream;
  call.session = session;
  call.data = text;
  // One byte more than the peer will send, so the call is still waiting when time runs out.
  call.length = 3;
  CallNetworkComponent(call, fTcp);
  for (const char* byte : {"a", "b"}) {
    TestAdvance(14 * 60);
    peer.Send(byte);
    // The byte travels through a real socket, so the component gets many turns to pick it up
    // before the clock moves on.
    for (int turn = 0; turn < 100; ++turn) NetworkIdleDefault();
    // After the second byte 28 seconds have passed in all and the call still waits: each byte
    // starts the count anew. Only 15 seconds without any end it.
    EXPECT_EQ(call.result, kZvNetPending);
  }
  TestAdvance(15 * 60);
  NetworkIdleDefault();
  EXPECT_EQ(call.result, kZvNetConnectionLost);
  EXPECT_EQ(Send(session, "x"), kZvNetConnectionLost);
}

// Its buffer is gone with its frames.
TEST_F(StreamsTest, CloseWithTheProcessThatUsesThem) {
  // Static, because the fiber's function captures nothing and could not reach a local variable.
  static intptr_t client;
  client = Open("127.0.0.1", fPort);
  const intptr_t server = Accept();
  // The main fiber passes for process 0 and the other for process 1. Yielding leads back to the
  // main fiber, so the switch below returns as soon as the receiving call starts to wait.
  gProcesses.Current = [] { return FiberCurrent() == FiberMain() ? 0 : 1; };
  gProcesses.Yield = [] { FiberSwitch(FiberMain()); };
  Fiber* process = FiberMake(64 * 1024, [] {
    char text[8];
    int32_t length = sizeof text;
    std::ignore = ReceiveFromStream(client, text, length, DefaultNetworkComponent());
  });
  FiberSwitch(process);
  // Must come before the fiber is deleted: the pending call points to text on the fiber's stack.
  // The bytes sent afterwards and the last idle turn would otherwise be written into freed memory.
  ReleaseProcessClaims(1);
  FiberDelete(process);
  gProcesses = Processes();
  Send(server, "too late");
  bool isSSL;
  EXPECT_EQ(IsStreamConnectionSSL(client, fTcp, isSSL), 1) << "it is closed";
  NetworkIdleDefault();
}

TEST_F(StreamsTest, ReportWhatCannotBeReached) {
  // FreePort gives a port on which nobody listens.
  EXPECT_EQ(Open("127.0.0.1", FreePort()), 0);
  EXPECT_EQ(fResult, kZvNetConnectionLost);
  EXPECT_EQ(StartListening("Test", fTcp), 0) << "it listens already";
}

class SecureStreamsTest : public StreamsTest {
 protected:
  void SetUp() override {
    StreamsTest::SetUp();
    ASSERT_TRUE(LoadCryptoBundle());
    fSecurity = std::make_unique<BundleSecurity>(*GetCryptoFunctions(), fFiles);
    gEncryption.web = true;
    SetSSLPort(fSecurePort = FreePort());
    NetworkCallBlock call{};
    call.selector = kZvNetListen;
    // Cast to Security* first: an integer carries no type, and the address of a base can differ
    // from that of the whole object.
    call.security = reinterpret_cast<intptr_t>(static_cast<Security*>(fSecurity.get()));
    CallNetworkComponent(call, fTcp);
    ASSERT_EQ(call.extraResult, 0);
  }

  static void Fill(NetworkCallBlock& call, int32_t selector, intptr_t session, char* text,
                   int32_t length) {
    // Clears the whole block, so that no result or address of an earlier call stays in it.
    call = NetworkCallBlock{};
    call.selector = selector;
    call.session = session;
    call.data = text;
    call.length = length;
  }

  // The visitor's call, while the web server lets it in and waits for three bytes.
  int32_t Visit(NetworkCallBlock& call) {
    CallNetworkComponent(call, fTcp);
    for (const Patience patience; call.result == kZvNetPending && patience.Lasts();) {
      intptr_t session, connection;
      std::ignore = PollIncomingConnection(session, connection, fTcp, fPeer, fLocal);
      if (session == 0) continue;
      Fill(fReceiving, kZvNetReceiveStream, session, fText, 3);
      CallNetworkComponent(fReceiving, fTcp);
    }
    return call.result;
  }

  int32_t OpenSecure(const std::string& host, intptr_t& session) {
    NetworkCallBlock call;
    Fill(call, kZvNetOpenStream, 0, nullptr, 0);
    EXPECT_EQ(ResolveServerAddress(host + ":" + std::to_string(fSecurePort), call.address, fTcp),
              0);
    call.security = reinterpret_cast<intptr_t>(GetSecurity());
    const int32_t result = Visit(call);
    session = call.session;
    FreeServerAddress(call.address, fTcp);
    return result;
  }

  const SecurityFiles fFiles = LocalhostFiles();
  std::unique_ptr<BundleSecurity> fSecurity;
  uint16_t fSecurePort = 0;
  NetworkCallBlock fReceiving{};
  // One byte more than is received, so the text stays terminated by a zero.
  char fText[4] = {};
};

TEST_F(SecureStreamsTest, ConnectOnlyToWhomTheyWant) {
  intptr_t session;
  // The same server both times. Its certificate is for "localhost", so it does not match when the
  // visitor asks for the bare address.
  EXPECT_EQ(OpenSecure("127.0.0.1", session), kZvNetConnectionLost);
  ASSERT_EQ(OpenSecure("localhost", session), 0);
  EXPECT_EQ(Send(session, "abc"), 0);
  while (fReceiving.result == kZvNetPending) NetworkIdleDefault();
  EXPECT_STREQ(fText, "abc");
  bool isSSL = false;
  EXPECT_EQ(IsStreamConnectionSSL(fReceiving.session, fTcp, isSSL), 0);
  EXPECT_TRUE(isSSL);
}

TEST_F(SecureStreamsTest, EndForTheVisitorAsSoonAsTheyAreClosed) {
  intptr_t session;
  ASSERT_EQ(OpenSecure("localhost", session), 0);
  CloseStreamConnection(fReceiving.session, fTcp);
  char rest[4];
  NetworkCallBlock call;
  // A negative length takes what there is, so the end of the stream shows as success with 0 bytes
  // instead of an error.
  Fill(call, kZvNetReceiveStream, session, rest, -4);
  CallNetworkComponent(call, fTcp);
  for (const Patience patience; call.result == kZvNetPending && patience.Lasts(); Patience::Rest())
    NetworkIdleDefault();
  EXPECT_EQ(call.result, 0);
  EXPECT_EQ(call.length, 0);
}

// The way there may lead through a proxy, whose name says nothing.
TEST_F(SecureStreamsTest, BecomeSecureLater) {
  const intptr_t session = Open("127.0.0.1", fSecurePort);
  // The stream was opened by address and without encryption; the name the certificate has to match
  // is given only now.
  ASSERT_EQ(StartStreamSSL(session, fTcp, "localhost"), 0);
  char text[] = "abc";
  NetworkCallBlock call;
  Fill(call, kZvNetSendStream, session, text, 3);
  // Sending needs the handshake to be finished, so it goes through Visit() as well, which lets the
  // web server answer.
  EXPECT_EQ(Visit(call), 0);
  while (fReceiving.result == kZvNetPending) NetworkIdleDefault();
  EXPECT_STREQ(fText, "abc");
}

}  // namespace
}  // namespace zv
