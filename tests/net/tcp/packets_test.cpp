/*
 * Plays the server's side of the packet protocol by hand against the real client component. Start
 * hands a call block to the component, Finish runs the network's idle work until the block's
 * result is no longer pending, and Do joins both for calls that need nothing from the server in
 * between. OpenSession brings up the connection with its first session and adds further ones on
 * other channels. The tests compare the exact bytes that arrive at the server, where a packet is a
 * header of 12 bytes and its message. For time limits they replace the clock and move it forward.
 */
#include <random>
#include <thread>

#include "platform/base/clock.h"
#include "tests/net/tcp/scripted_server.h"
#include "tests/net/tcp/tcp_fixture.h"
#include "tests/support/patience.h"

namespace zv {
namespace {

// Calls that the test completes itself, as the server's other side.
class PacketsTest : public TcpTest {
 protected:
  // Ends a test clock here and not in the tests, so that it also happens when an assertion has
  // stopped one halfway.
  void TearDown() override {
    TestClock(nullptr);
    TcpTest::TearDown();
  }

  struct Call : NetworkCallBlock {
    Call() : NetworkCallBlock{} {}
  };

  // The component fills in the result later, so the call and its data must live until the result
  // is no longer pending.
  void Start(Call& call, int32_t selector, intptr_t session, void* data = nullptr,
             size_t length = 0) const {
    // Clears the result of an earlier use, which lets a test start the same block again.
    call = Call();
    call.selector = selector;
    call.session = session;
    call.data = data;
    call.length = static_cast<int32_t>(length);
    CallNetworkComponent(call, fTcp);
  }
  int32_t Do(int32_t selector, intptr_t session, void* data = nullptr, size_t length = 0) const {
    Call call;
    Start(call, selector, session, data, length);
    Finish(call);
    return call.result;
  }
  // Nothing moves in the client unless somebody calls its idle work, so waiting means calling it.
  // It rests only when there was nothing to do. When the patience runs out the result is still
  // pending, and the caller's comparison fails instead of the test hanging.
  static void Finish(const Call& call) {
    for (const Patience patience; call.result == kZvNetPending && patience.Lasts();)
      if (NetworkIdleDefault() != kIdleActive) Patience::Rest();
  }

  void StartConnecting(Call& call) {
    call = Call();
    ASSERT_EQ(ResolveServerAddress(fServer.Address(), call.address, fTcp), 0);
    call.selector = kZvNetConnect;
    CallNetworkComponent(call, fTcp);
    // The address can go while the connecting is still under way; the call needs it only to start.
    FreeServerAddress(call.address, fTcp);
  }
  // The first one greets.
  intptr_t OpenSession(uint16_t channel = 1) {
    Call call;
    StartConnecting(call);
    // Later channels share the connection of the first, so for them there is nothing to accept or
    // greet, just the packet that opens the session.
    if (channel == 1) {
      EXPECT_TRUE(fServer.Accept());
      fServer.Greet();
    }
    EXPECT_EQ(fServer.Receive(12), fServer.Packet(kOpenPacket, channel));
    Finish(call);
    EXPECT_EQ(call.result, 0);
    return call.session;
  }

  // Breaks the connection and lets the client come back, whose connecting blocks.
  std::thread TakeBack(std::string_view message) {
    fServer.PlayAlone();
    // The thread keeps a view of the message, whose text must outlive it. It also writes
    // fQuestion, so a test has to join the thread before reading that.
    return std::thread([this, message] {
      fServer.HangUp();
      fServer.Accept();
      fServer.Greet();
      fQuestion = fServer.Receive(12);
      fServer.SendPacket(kMessagePacket, 1, message);
    });
  }

  ScriptedServer fServer;
  std::string fQuestion;
  char fText[64] = {};
};

TEST_F(PacketsTest, CarryAllSessionsOnOneConnection) {
  const intptr_t first = OpenSession(), second = OpenSession(2);
  fServer.SendPacket(kMessagePacket, 2, "two");
  fServer.SendPacket(kMessagePacket, 7, "nobody");
  fServer.SendPacket(kMessagePacket, 1, "one");
  // The message for channel 2 came first and must wait for its session while this one gets its
  // own. The one for channel 7 belongs to no session and is dropped.
  EXPECT_EQ(Do(kZvNetReceive, first, fText, 3), 0);
  EXPECT_STREQ(fText, "one");
  EXPECT_EQ(Do(kZvNetNextLength, second), 3);
  EXPECT_EQ(Do(kZvNetReceive, second, fText, 3), 0);
  EXPECT_STREQ(fText, "two");

  EXPECT_EQ(Do(kZvNetCloseSession, first), 0);
  EXPECT_EQ(fServer.Receive(12), fServer.Packet(kClosePacket, 1));
  EXPECT_EQ(Do(kZvNetCloseSession, first), kZvNetNoSession);
  EXPECT_EQ(Do(kZvNetSend, second, fText, 3), 0);
  EXPECT_EQ(fServer.Receive(15), fServer.Packet(kMessagePacket, 2, "two"));
  EXPECT_EQ(Do(kZvNetCloseSession, second), 0);
  EXPECT_EQ(fServer.Receive(12), fServer.Packet(kClosePacket, 2));
  // The connection lasts as long as one session uses it, so it ends with the second close and not
  // with the first.
  EXPECT_TRUE(fServer.IsHungUp());
}

TEST_F(PacketsTest, SendMessagesOfAllLengthsWhole) {
  const intptr_t session = OpenSession();
  // With the header, 2988 bytes make a packet of exactly 3000 and 2989 one byte more. The 20
  // million are meant to need many turns, so the server has to read before the call is finished.
  for (const size_t length : {1u, 2988u, 2989u, 3000u, 20'000'000u}) {
    std::string message(length, 'x');
    // A different last byte shows that the end of the message arrived and not just the right
    // number of bytes.
    message.back() = 'y';
    Call call;
    Start(call, kZvNetSend, session, message.data(), length);
    EXPECT_EQ(fServer.Receive(12 + length), fServer.Packet(kMessagePacket, 1, message)) << length;
    Finish(call);
    EXPECT_EQ(call.result, 0);
  }
}

TEST_F(PacketsTest, KeepSmallMessagesForTheNextOne) {
  const intptr_t session = OpenSession();
  char header[] = "header", body[] = "body";
  EXPECT_EQ(Do(kZvNetBufferSmall, session, header, 6), 0);
  // One message at a time can be kept. A refused one isn't sent at all, so the server gets 12 + 6
  // + 12 + 4 = 34 bytes with a single header text.
  EXPECT_EQ(Do(kZvNetBufferSmall, session, header, 6), kZvNetNoSession);
  EXPECT_EQ(Do(kZvNetSend, session, body, 4), 0);
  EXPECT_EQ(fServer.Receive(34), fServer.Packet(kMessagePacket, 1, "header") +
                                     fServer.Packet(kMessagePacket, 1, "body"));
  std::string large(128, 'x');
  // Nothing is kept at this point, so it is the length of 128 that is refused.
  EXPECT_EQ(Do(kZvNetBufferSmall, session, large.data(), 128), kZvNetNoSession);
}

// Messages that were held back must still arrive whole and in order. The large one goes out
// although it announces another, as the server gets all 15 + 16 + 2512 bytes before the next send.
// "two" waits at most until "end", which announces nothing.
TEST_F(PacketsTest, MayWaitForTheMessageThatFollows) {
  const intptr_t session = OpenSession();
  const std::string large(2500, 'x');
  const auto send = [&](std::string_view text, bool moreFollows) {
    return SendToServer(session, text.data(), static_cast<int32_t>(text.size()), fTcp, moreFollows);
  };
  EXPECT_EQ(send("one", true), 0);
  EXPECT_EQ(SendToServerCounted(session, "head", 4, fTcp), 0);
  EXPECT_EQ(send(large, true), 0);
  EXPECT_EQ(fServer.Receive(15 + 16 + 2512), fServer.Packet(kMessagePacket, 1, "one") +
                                                 fServer.Packet(kMessagePacket, 1, "head") +
                                                 fServer.Packet(kMessagePacket, 1, large));
  EXPECT_EQ(send("two", true), 0);
  EXPECT_EQ(send("end", false), 0);
  EXPECT_EQ(fServer.Receive(30),
            fServer.Packet(kMessagePacket, 1, "two") + fServer.Packet(kMessagePacket, 1, "end"));
}

TEST_F(PacketsTest, GiveOneMessageToEachReceive) {
  const intptr_t session = OpenSession();
  Call waiting;
  Start(waiting, kZvNetReceive, session, fText, 10);
  // A session has one receive at a time. The second is turned away at once and leaves the first
  // one waiting.
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 10), kZvNetNotIdle);
  fServer.SendPacket(kMessagePacket, 1, "0123456789");
  Finish(waiting);
  EXPECT_EQ(waiting.result, 0);
  EXPECT_STREQ(fText, "0123456789");

  // One of another length is lost, whether it came before or after it was asked for.
  fServer.SendPacket(kMessagePacket, 1, "twelve bytes");
  // The first message has 12 bytes and the call asks for 10, so that call fails and uses the
  // message up. The next call gets the one with 10.
  fServer.SendPacket(kMessagePacket, 1, "ten bytes!");
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 10), kZvNetWrongLength);
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 10), 0);
  EXPECT_STREQ(fText, "ten bytes!");
}

// The marks are the last four bytes of the header, 8 to 11. One right mark is enough: with 9 to 11
// spoiled the message is still taken, and when 8 is spoiled too the connection ends.
TEST_F(PacketsTest, EndTheConnectionWhenNoMarkIsRight) {
  const intptr_t session = OpenSession();
  std::string packet = fServer.Packet(kMessagePacket, 1, "ab");
  packet.replace(9, 3, "???");
  fServer.Send(packet);
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 2), 0);
  packet[8] = '?';
  fServer.Send(packet);
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 2), kZvNetConnectionLost);
  // Without a connection there is no next length, but the session still has to be closed, and that
  // succeeds.
  EXPECT_EQ(Do(kZvNetNextLength, session), -1);
  EXPECT_EQ(Do(kZvNetCloseSession, session), 0);
}

TEST_F(PacketsTest, EndTheConnectionToAServerThatFillsTheMemory) {
  const intptr_t session = OpenSession();
  std::string packet = fServer.Packet(kMessagePacket, 1, "ab");
  // Byte 4 is the highest of the length, which turns from 2 into 0x20000002.
  packet.replace(4, 1, "\x20");  // half a gigabyte
  fServer.Send(packet);
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 2), kZvNetConnectionLost);
}

// Each round opens a new connection, sends 20 packets of mixed kinds with up to three spoiled
// bytes, and hangs up. What the receives return doesn't matter, as long as none stays pending
// after that. The fixed seed makes the rounds repeatable.
TEST_F(PacketsTest, SurviveAnyBytes) {
  std::minstd_rand random(1);
  const auto below = [&](uint32_t limit) { return static_cast<uint32_t>(random() % limit); };
  for (int round = 0; round < 300; ++round) {
    const intptr_t session = OpenSession();
    Call waiting;
    Start(waiting, kZvNetReceive, session, fText, 1 + below(sizeof fText));
    std::string bytes;
    for (int packet = 0; packet < 20; ++packet) {
      // A kind is drawn as often as it is listed, so 3 comes up in four of ten cases. Channels run
      // from 0 to 2 though only 1 is open, and lengths go up to 127 while a receive asks for at
      // most 64.
      constexpr uint8_t kKinds[] = {1, 2, 3, 3, 3, 3, 7, 66, 249, 13};
      bytes += fServer.Packet(kKinds[below(sizeof kKinds)], static_cast<uint16_t>(below(3)),
                              std::string(below(2 * sizeof fText), 'x'));
    }
    for (uint32_t damage = below(4); damage > 0; --damage)
      bytes[below(static_cast<uint32_t>(bytes.size()))] = static_cast<char>(below(256));
    fServer.Send(bytes);
    for (int turn = 0; turn < 5; ++turn) {
      NetworkIdleDefault();
      // A receive that has ended is replaced at once, so that the later packets meet a waiting
      // call too.
      if (waiting.result != kZvNetPending)
        Start(waiting, kZvNetReceive, session, fText, 1 + below(sizeof fText));
    }
    fServer.HangUp();
    Finish(waiting);
    EXPECT_NE(waiting.result, kZvNetPending);
    // The session may have lost its connection by now, so the result isn't checked. The idle turns
    // then let the client clear up before the next round connects.
    Do(kZvNetCloseSession, session);
    for (int turn = 0; turn < 5; ++turn) NetworkIdleDefault();
  }
}

TEST_F(PacketsTest, TellOfWhatTheServerEnds) {
  const intptr_t session = OpenSession(), other = OpenSession(2);
  Call waiting;
  Start(waiting, kZvNetReceive, session, fText, 2);
  // The server ends one session here, while the other goes on using the connection until the
  // server hangs up. The first waiting call is told that its session is gone, the second that the
  // connection is.
  fServer.SendPacket(kClosePacket, 1);
  Finish(waiting);
  EXPECT_EQ(waiting.result, kZvNetNoSession);
  // The client must still close a session that the server has ended.
  EXPECT_EQ(Do(kZvNetCloseSession, session), 0);

  Start(waiting, kZvNetReceive, other, fText, 2);
  fServer.HangUp();
  Finish(waiting);
  EXPECT_EQ(waiting.result, kZvNetConnectionLost);
  EXPECT_EQ(Do(kZvNetSend, other, fText, 2), kZvNetNoSession);
}

TEST_F(PacketsTest, RefuseServersThatGreetOtherwise) {
  Call call;
  StartConnecting(call);
  ASSERT_TRUE(fServer.Accept());
  fServer.Send(std::string(72, '?'));
  Finish(call);
  EXPECT_EQ(call.result, kZvNetConnectionLost);
  EXPECT_EQ(Do(kZvNetCloseSession, call.session), kZvNetNoSession) << "nobody keeps it";
}

// Otherwise the other sessions would read its rest as packets.
TEST_F(PacketsTest, FinishTheMessageOfASessionThatCloses) {
  const intptr_t session = OpenSession(), other = OpenSession(2);
  // Far more than the connection takes at once, so the send is still under way when the session
  // closes. The next assertion makes sure of that.
  const std::string sent(30'000'000, 'x');
  std::string message = sent;
  Call sending, closing, next;
  Start(sending, kZvNetSend, session, message.data(), message.size());
  ASSERT_EQ(sending.result, kZvNetPending);
  Start(closing, kZvNetCloseSession, session);
  // The send ends at once and its memory belongs to the caller again. Overwriting it shows that
  // the client took its own copy of the rest, as the server must still get every "x".
  EXPECT_EQ(sending.result, kZvNetConnectionLost);
  message.assign(message.size(), '?');
  Start(next, kZvNetSend, other, fText, 3);

  // Compared as a plain condition, so that a failure doesn't print 30 million characters.
  EXPECT_TRUE(fServer.Receive(12 + sent.size()) == fServer.Packet(kMessagePacket, 1, sent));
  EXPECT_EQ(fServer.Receive(12), fServer.Packet(kClosePacket, 1));
  EXPECT_EQ(fServer.Receive(15), fServer.Packet(kMessagePacket, 2, std::string(3, '\0')));
  Finish(closing);
  EXPECT_EQ(closing.result, 0);
}

TEST_F(PacketsTest, KeepLateAnswersFromNewSessions) {
  // The first session stays open throughout, as the connection would end with the last one.
  const intptr_t session = OpenSession(), other = OpenSession(2);
  EXPECT_EQ(Do(kZvNetSend, other, fText, 1), 0);
  EXPECT_EQ(Do(kZvNetCloseSession, other), 0);
  // Takes the message of 1 byte and the closing packet off the line, 13 + 12 bytes, so that
  // OpenSession finds its own packet next.
  fServer.Receive(13 + 12);
  fServer.SendPacket(kMessagePacket, 2, "late");
  // The new session gets channel 3 although 2 is free again. On channel 2 it would take "late" for
  // its first message.
  const intptr_t third = OpenSession(3);
  fServer.SendPacket(kMessagePacket, 3, "first");
  EXPECT_EQ(Do(kZvNetReceive, third, fText, 5), 0);
  EXPECT_EQ(Do(kZvNetCloseSession, session), 0);
}

TEST_F(PacketsTest, DropAServerThatSaysNothing) {
  intptr_t timeout = 31;
  EXPECT_EQ(Option(kZvNetSetOption, "time"_4, timeout), 0);
  EXPECT_EQ(Option(kZvNetGetOption, "time"_4, timeout), 0);
  // The time is kept in coarser steps than seconds, so 31 comes back as 30.
  EXPECT_EQ(timeout, 30);
  const intptr_t session = OpenSession();
  TestClock();
  NetworkIdleDefault();
  Call waiting;
  Start(waiting, kZvNetReceive, session, fText, 2);
  // The clock counts 60 ticks a second. After 600 ticks of silence the client asks for a sign of
  // life, and the server answers this once.
  TestAdvance(601);
  EXPECT_EQ(fServer.Receive(12), fServer.Header(kKeepAlivePacket, 0, 600));
  fServer.Send(fServer.Header(kKeepAlivePacket, 0, 600));
  NetworkIdleDefault();
  // Counted from that answer, two intervals make 1202 ticks, less than the 30 seconds or 1800
  // ticks allowed. The third makes 1803 and ends the connection.
  for (int interval = 0; interval < 2; ++interval) {
    TestAdvance(601);
    NetworkIdleDefault();
    EXPECT_EQ(waiting.result, kZvNetPending);
  }
  TestAdvance(601);
  NetworkIdleDefault();
  EXPECT_EQ(waiting.result, kZvNetConnectionLost);
}

TEST_F(PacketsTest, AServerThatNeverGreetsIsGivenUp) {
  intptr_t address;
  ASSERT_EQ(ResolveServerAddress(fServer.Address(), address, fTcp), 0);
  Call waiting;
  waiting.selector = kZvNetConnect;
  waiting.address = address;
  waiting.result = 0;
  // The clock is replaced before the call starts, so that the start is measured on it too.
  TestClock();
  CallNetworkComponent(waiting, fTcp);
  ASSERT_TRUE(fServer.Accept());
  // A greeting that has begun doesn't extend the limit, which lies between 19 seconds, still
  // pending, and 21, given up.
  fServer.Send(std::string(2, '\0'));  // and then nothing
  NetworkIdleDefault();
  TestAdvance(19 * 60);
  NetworkIdleDefault();
  EXPECT_EQ(waiting.result, kZvNetPending);
  TestAdvance(2 * 60);
  NetworkIdleDefault();
  EXPECT_EQ(waiting.result, kZvNetConnectionLost);
  FreeServerAddress(address, fTcp);
}

TEST_F(PacketsTest, GoOnOnANewConnection) {
  intptr_t on = 1;
  EXPECT_EQ(Option(kZvNetSetOption, "reco"_4, on), 0);
  const intptr_t session = OpenSession();
  fServer.SendPacket(kMessagePacket, 1, "ab");
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 2), 0);
  EXPECT_EQ(Do(kZvNetSend, session, fText, 2), 0);
  fServer.Receive(14);
  Call waiting;
  Start(waiting, kZvNetReceive, session, fText, 4);
  // Half a message: four bytes are announced and two come. They must be forgotten with the old
  // connection, so the last receive gives "back" and nothing of "ha".
  fServer.Send(fServer.Header(kMessagePacket, 1, 4) + "ha");

  std::thread server = TakeBack("back");
  Finish(waiting);
  server.join();
  // The waiting call gets no message but learns of the new connection, so that the caller can ask
  // its question again.
  EXPECT_EQ(waiting.result, kZvNetReconnected);
  EXPECT_EQ(fQuestion, fServer.Header(kReconnectionPacket, 1, 1111));
  EXPECT_EQ(Do(kZvNetSend, session, fText, 1), 0);
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 4), 0);
  EXPECT_STREQ(fText, "back");
}

TEST_F(PacketsTest, ComeBackWhenAsked) {
  const intptr_t session = OpenSession();
  std::thread server = TakeBack("back");
  intptr_t address, none, connection;
  ASSERT_EQ(ResolveServerAddress(fServer.Address(), address, fTcp), 0);
  // This call blocks until the client is connected again, which is why the server plays on its own
  // thread.
  EXPECT_EQ(ConnectToServerAddress(address, none, connection, fTcp, true), 0);
  server.join();
  FreeServerAddress(address, fTcp);
  // "back" may have arrived already, but the session hasn't asked anything on the new connection.
  // It is told of the change first and gets the same message after its next send.
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 4), kZvNetReconnected) << "nothing was asked since";
  EXPECT_EQ(Do(kZvNetSend, session, fText, 1), 0);
  EXPECT_EQ(Do(kZvNetReceive, session, fText, 4), 0);
  EXPECT_STREQ(fText, "back");
}

}  // namespace
}  // namespace zv
