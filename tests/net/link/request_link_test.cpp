/*
 * Runs the client's side of the request connection against a ScriptedServer and compares what the
 * caller gets back with what the server has seen. The tests of RequestLinkTest run once for each
 * byte order of the server. ConnectionTest sends a request before the test proper, so that queued
 * errors hit the request under test and not the opening of the session. EndingProcessTest adds
 * fibers that stop in the middle of a request. A test fills the script first and sends afterwards,
 * and several end with a plain request whose "next" proves that no earlier message was left on the
 * connection.
 */
#include "net/link/request_link.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <tuple>

#include "net/link/keep_alive.h"
#include "net/link/link_host.h"
#include "net/link/network_alert.h"
#include "net/link/progress_request.h"
#include "net/link/server_connection.h"
#include "net/link/server_session.h"
#include "net/protocol/notices.h"
#include "net/protocol/result_codes.h"
#include "platform/base/clock.h"
#include "platform/base/fiber.h"
#include "platform/files/resources.h"
#include "tests/net/link/scripted_server.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

// Six bytes, the long number ahead of the short one. 70000 and 7 become 00 01 11 70 00 07 in
// big-endian order and 70 11 01 00 07 00 in the other.
std::string Record(std::endian order, uint32_t longNumber, uint16_t shortNumber) {
  ByteWriter bytes(order);
  bytes.U32(longNumber);
  bytes.U16(shortNumber);
  return std::string(bytes.View());
}

class RequestLinkTest : public testing::TestWithParam<std::endian> {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    InstallRequestLink();
  }
  void TearDown() override { CloseServerSession(); }

  // As a member it is made before SetUp and destroyed after TearDown, so CloseServerSession still
  // finds a component that answers.
  ScriptedServer server{GetParam()};
};

INSTANTIATE_TEST_SUITE_P(ByteOrders, RequestLinkTest,
                         testing::Values(std::endian::big, std::endian::little),
                         [](const auto& info) {
                           return info.param == std::endian::big ? "Ours" : "Other";
                         });

TEST_P(RequestLinkTest, FirstRequestOpensTheSessionAndNumbersArriveInTheServersOrder) {
  server.Answer(req_saverec, Record(GetParam(), 70000, 7).substr(0, 4));
  // The caller's bytes are big-endian for both parameters. 300000 is 00 04 93 E0, which has to
  // reach a little-endian server as E0 93 04 00, with the 3 behind it swapped by itself to 03 00.
  const std::string body = Record(std::endian::big, 300000, 3);
  const ServerReply reply = sendxrequest(req_saverec, body);

  EXPECT_EQ(reply.Error(), 0);
  EXPECT_EQ(reply.Reader().S32(), 70000);
  // The first req_sendid2 is answered with the identity, the second with an empty reply as it has
  // no script. With req_saverec that makes three calls, and the req_hello below is the fourth;
  // opening a session again would add more.
  EXPECT_EQ(server.Codes(), (std::vector<int16_t>{req_sendid2, req_sendid2, req_saverec}));
  EXPECT_EQ(server.Calls().back().body, Record(GetParam(), 300000, 3));

  std::ignore = sendxrequest(req_hello);
  EXPECT_EQ(server.Calls().size(), 4u) << "the session is kept";
}

TEST_P(RequestLinkTest, MaskCoversWholeWordsOfBodies) {
  constexpr uint32_t kMask = 0x01020304;
  // The layout is that of the identity from the constructor, 2 + 12 + 18 bytes, but the third
  // number is a mask instead of 0.
  ByteWriter identity(GetParam());
  identity.U16(0);
  for (const uint32_t number : {0xF0010807u, 0xF0010805u, kMask}) identity.U32(number);
  identity.Zeros(18);
  server.identity = identity.View();
  std::ignore = sendxrequest(req_hello);

  const bool isOurs = GetParam() == std::endian::big;
  server.Answer(req_putfic, isOurs ? "aaaa??" : "dddd??");
  const ServerReply reply = sendxrequest(req_putfic, "zzzzyy");
  // The server's own mask stays 0, so it records the body as it was sent. Each z (7A) is combined
  // by exclusive or with 01 02 03 04 to give {xy~, or with 04 03 02 01 when the server's order is
  // the other one. The last two bytes don't fill a word and pass unchanged, in the reply as well.
  EXPECT_EQ(server.Calls().back().body, isOurs ? "{xy~yy" : "~yx{yy");
  EXPECT_EQ(reply.Bytes(), isOurs ? "`cbe??" : "`gfe??");
}

TEST_P(RequestLinkTest, PushedBlocksAreHandledAheadOfTheReply) {
  // The hooks capture nothing, so what they write to has to be static. It therefore survives from
  // one byte order to the next and is emptied at the start.
  static std::vector<ResourceNotice> notices;
  static int changes;
  notices.clear();
  changes = 0;
  gLinkHost.TakeResourceNotice = [](const ResourceNotice& notice) { notices.push_back(notice); };
  gLinkHost.QueueStructureChange = [](const StructureChangeRecord&) { ++changes; };
  // 4 + 2 + 4 + 1 + 1 bytes, which is the 12 that the header in front of it announces.
  ByteWriter notice(GetParam());
  notice.U32("List"_4);
  notice.U16(12);
  notice.U32(1);
  notice.U8(ResourceNotice::kRemoved);
  notice.U8(0);

  // Four headers come back for one request, and only the one with status 0 is its reply. The
  // length of 400 in the unknown block must not be waited for: the next message is already another
  // header, and reading 400 bytes would fail with a wrong length.
  server.AnswerWith(req_hello,
                    {server.Header(3, 12), std::string(notice.View()),
                     server.Header(9, 400),  // unknown: nothing follows
                     server.Header(5, 50), std::string(50, '\0'), server.Header(0, 4), "body"});
  EXPECT_EQ(sendxrequest(req_hello).Bytes(), "body");
  ASSERT_EQ(notices.size(), 1u);
  EXPECT_EQ(notices[0].type, "List"_4);
  EXPECT_EQ(notices[0].id, 12);
  EXPECT_EQ(notices[0].kind, ResourceNotice::kRemoved);
  EXPECT_EQ(changes, 1);
}

TEST_P(RequestLinkTest, ErrorsOfTheServerMayComeWithABody) {
  server.Answer(req_getreslock, "held", -4444);
  const ServerReply held = sendxrequest(req_getreslock);
  EXPECT_EQ(held.Error(), -4444);
  EXPECT_EQ(held.Bytes(), "held");
  EXPECT_EQ(GetLastRequestError(), -4444);

  // Status 0 with a length of -1 is no success. The caller gets an error of its own for it, and
  // the next good reply sets the last error back to 0.
  server.AnswerWith(req_getres, {server.Header(0, -1)});
  EXPECT_EQ(sendxrequest(req_getres).Error(), kNoReplyError);
  EXPECT_EQ(sendxrequest(req_hello).Error(), 0);
  EXPECT_EQ(GetLastRequestError(), 0);
}

TEST_P(RequestLinkTest, WhatFindsNoMemoryIsTakenFromTheNetworkAllTheSame) {
  std::ignore = sendxrequest(req_hello);
  server.Answer(req_getres, "too much");
  // With no memory for the eight bytes of the body they still have to be read. Otherwise they
  // would be taken for the header of the next reply.
  TestFailAlloc(1);
  const ServerReply lost = sendxrequest(req_getres);
  EXPECT_EQ(lost.Error(), kMemoryFull);
  EXPECT_FALSE(lost.HasBody());

  server.AnswerWith(req_getres,
                    {server.Header(3, 12), std::string(12, '\0'), server.Header(0, 4), "next"});
  // This time the pushed block is the first to need memory. It is dropped, and the reply behind it
  // arrives undisturbed.
  TestFailAlloc(1);
  EXPECT_EQ(sendxrequest(req_getres).Bytes(), "next");
}

TEST_P(RequestLinkTest, NothingLooksDoneWhileTheAlertIsOpen) {
  // The request fails at once and its code never reaches the server, so a save can't be mistaken
  // for done.
  gLinkHost.Current().alertShowing = true;
  EXPECT_EQ(sendxrequest(req_saverec, "record").Error(), kZvNetConnectionLost);
  gLinkHost.Current().alertShowing = false;
  EXPECT_EQ(std::ranges::count(server.Codes(), req_saverec), 0);
}

TEST_P(RequestLinkTest, ProgressEndsWithItsResult) {
  static std::vector<std::pair<int32_t, int32_t>> updates;
  updates.clear();
  gDialogHost.UpdateProgress = [](int32_t value, int32_t maximum) {
    updates.emplace_back(value, maximum);
    return true;
  };
  // The first reply carries the maximum, 100. The headers after it carry the values 40 and 10 in
  // their length field, -1 marks the end, and four result numbers follow.
  server.AnswerWith(req_search,
                    {server.Header(0, 4), server.Longs({100}), server.Header(0, 40),
                     server.Header(0, 10), server.Header(0, -1), server.Longs({3, 8, 0, 5})});
  ProgressRequest search;
  EXPECT_EQ(search.Run(req_search, "query"), 0);
  EXPECT_EQ(search.Result(0), 3);
  EXPECT_EQ(search.Result(3), 5);
  // Three words for four headers: one for the maximum and one for each value, none for the end.
  EXPECT_EQ(server.Answers(), (std::vector<int16_t>{0, 0, 0}));
  // The value falls from 40 to 10, and with that the maximum handed to the window goes from 100 to
  // 101.
  EXPECT_EQ(updates, (std::vector<std::pair<int32_t, int32_t>>{{40, 100}, {10, 101}}));
}

// The server's work ends early, and nothing of it is left on the connection.
TEST_P(RequestLinkTest, ProgressThatIsStoppedOrFails) {
  gDialogHost.UpdateProgress = [](int32_t, int32_t) { return false; };
  server.AnswerWith(req_join, {server.Header(0, 4), server.Longs({100}), server.Header(0, 1),
                               server.Header(0, -1)});
  ProgressRequest stopped;
  EXPECT_EQ(stopped.Run(req_join, "join"), kStoppedByUser);
  EXPECT_EQ(GetLastRequestError(), kStoppedByUser);
  EXPECT_FALSE(stopped.HasResult());
  EXPECT_TRUE(StopFlag());
  // The 0 answers the maximum. The window then returns false, and -1 tells the server to stop.
  EXPECT_EQ(server.Answers(), (std::vector<int16_t>{0, -1}));

  // A failure comes in the status of the closing header. Run returns it with the sign turned,
  // 10605 for -10605.
  server.AnswerWith(req_sort,
                    {server.Header(0, 4), server.Longs({100}), server.Header(-10605, -1)});
  EXPECT_EQ(ProgressRequest().Run(req_sort, "sort"), 10605);

  server.Answer(req_hello, "next");
  EXPECT_EQ(sendxrequest(req_hello).Bytes(), "next");
}

class ConnectionTest : public testing::Test {
 protected:
  void SetUp() override {
    InstallRequestLink();
    std::ignore = sendxrequest(req_hello);
  }
  void TearDown() override { CloseServerSession(); }

  ScriptedServer server;
};

TEST_F(ConnectionTest, RequestIsRepeatedOnceAfterAReconnection) {
  server.Answer(req_saverec, "saved");
  // The error is used up by the next transfer, so the repetition finds an empty queue and
  // succeeds.
  server.errors = {kZvNetReconnected};
  EXPECT_EQ(sendxrequest(req_saverec, "record").Bytes(), "saved");

  // Both attempts fail here. There is no third, and the caller learns of the error.
  server.errors = {kZvNetReconnected, kZvNetReconnected};
  EXPECT_EQ(sendxrequest(req_saverec, "record").Error(), kZvNetReconnected)
      << "a save that was lost must not look done";
}

// The server has forgotten the work, and what was selected before isn't its result.
TEST_F(ConnectionTest, WorkThatAReconnectionCutsOffHasFailed) {
  static ScriptedServer* cut;
  cut = &server;
  static std::deque<int32_t> errors;
  // The errors are put in place only when the window shows 40, so the start of the work is
  // untouched. Each 0 in front lets one more transfer through before the connection is cut.
  gDialogHost.UpdateProgress = [](int32_t, int32_t) {
    cut->errors = errors;
    return true;
  };
  for (const std::deque<int32_t>& at : {std::deque<int32_t>{kZvNetReconnected},  // its news,
                                        {0, kZvNetReconnected},                  // our answer,
                                        {0, 0, kZvNetReconnected}}) {            // its results
    SCOPED_TRACE(at.size());
    errors = at;
    server.AnswerWith(req_search, {server.Header(0, 4), server.Longs({100}), server.Header(0, 40),
                                   server.Header(0, -1), server.Longs({3, 8, 0, 5})});
    ProgressRequest search;
    EXPECT_EQ(search.Run(req_search, "query"), kZvNetReconnected);
    EXPECT_EQ(GetLastRequestError(), kZvNetReconnected);
    EXPECT_FALSE(search.HasResult());
    // The rest of the script may still wait to be delivered. Closing the session drops it, so that
    // the next round begins with its own messages.
    CloseServerSession();  // with what it still had to say
  }
}

// The server would end the connection, and with it all that is open.
TEST_F(ConnectionTest, WhatIsTooLongForTheServerIsRefusedHere) {
  // One byte more than 256 MiB, 268435457 in all. It is tried ahead and directly, and the last
  // code the server has seen must still be the req_hello from SetUp.
  const std::string record((256 << 20) + 1, 'x');
  const ServerRequest ahead[] = {{req_saverec, record}};
  AskServerAhead(ahead);
  EXPECT_EQ(sendxrequest(req_saverec, record).Error(), ServerResult::kTooLarge);
  EXPECT_EQ(server.Codes().back(), req_hello);
}

TEST_F(ConnectionTest, BusyServerIsAskedAgainAfterTwoSeconds) {
  TestClock();
  // Time has to move while the client waits, and it does so with each yield. Two refusals with two
  // seconds each make at least 240 ticks.
  gProcesses.Yield = [] { TestAdvance(1); };
  const uint32_t start = TickCount();
  server.Answer(req_saverec, {}, -9976);
  server.Answer(req_saverec, {}, -9976);
  server.Answer(req_saverec, "saved");
  EXPECT_EQ(sendxrequest(req_saverec, "record").Bytes(), "saved");
  EXPECT_GE(TickCount() - start, 240u);
  // Two calls of req_sendid2, the req_hello from SetUp and three attempts to save.
  EXPECT_EQ(server.Codes().size(), 6u);
}

TEST_F(ConnectionTest, WhatNobodyWaitsForIsHeardAllTheSame) {
  server.Answer(req_liberefiche, {}, -9976);
  // The reply can't arrive while TellServer runs, so its refusal is only found once the next
  // request uses the connection.
  server.hangs = true;
  TellServer(req_liberefiche, "busy");
  server.hangs = false;
  server.Answer(req_hello, "next");
  EXPECT_EQ(sendxrequest(req_hello).Bytes(), "next");
  server.errors = {kZvNetReconnected};
  TellServer(req_liberefiche, "lost");
  EXPECT_EQ(sendxrequest(req_hello).Error(), 0);
  std::string told;
  for (const ScriptedServer::Call& call : server.Calls())
    if (call.code == req_liberefiche) told += call.body + " ";
  // "busy" was refused and sent again, so it shows twice. "lost" shows once, because a transfer
  // that fails never gets into the server's calls.
  EXPECT_EQ(told, "busy busy lost ");
}

TEST_F(ConnectionTest, RecordsThatAreReleasedAheadAreFreeInTheEnd) {
  const ServerRequest busy[] = {{req_liberefiche, "busy"}, {req_accesfiche, "wanted"}};
  const ServerRequest lost[] = {{req_liberefiche, "lost"}, {req_liberefiche, "sent"}};
  server.Answer(req_liberefiche, {}, -9976);
  server.Answer(req_accesfiche, "record");
  AskServerAhead(busy);
  // The script holds "record" once. Asking the server a second time would bring an empty body, so
  // this is the reply to the request made ahead.
  EXPECT_EQ(sendxrequest(req_accesfiche, "wanted").Bytes(), "record");
  server.errors = {kZvNetReconnected};
  AskServerAhead(lost);
  EXPECT_EQ(sendxrequest(req_hello).Error(), 0);
  std::string released;
  for (const ScriptedServer::Call& call : server.Calls())
    if (call.code == req_liberefiche) released += call.body + " ";
  // The failed transfer hit "lost", while "sent" behind it went through. The repetition comes
  // last, hence the order.
  EXPECT_EQ(released, "busy busy sent lost ");
}

// What nobody fetched may have changed since.
TEST_F(ConnectionTest, WhatIsAskedAheadAnewIsTheNewAnswer) {
  const ServerRequest ahead[] = {{req_getres, "a"}};
  server.Answer(req_getres, "old");
  AskServerAhead(ahead);
  server.Answer(req_getres, "new");
  AskServerAhead(ahead);
  EXPECT_EQ(sendxrequest(req_getres, "a").Bytes(), "new");
}

// A notice comes ahead of the next reply, whatever that answers.
TEST_F(ConnectionTest, ResourcesThatOthersChangeMeanwhileAreReadAnew) {
  const ServerRequest ahead[] = {{req_getres, "a"}};
  server.Answer(req_getres, "old");
  AskServerAhead(ahead);
  // The notice travels with the reply for "b" but also voids the answer kept for "a". That one
  // must be asked for again and then brings "new".
  server.AnswerWith(req_getres, {server.Header(kResourceNotices, 12), std::string(12, '\0'),
                                 server.Header(0, 4), "else"});
  EXPECT_EQ(sendxrequest(req_getres, "b").Bytes(), "else");
  server.Answer(req_getres, "new");
  EXPECT_EQ(sendxrequest(req_getres, "a").Bytes(), "new");
}

// Processes as fibers: the test is the scheduler.
class EndingProcessTest : public ConnectionTest {
 protected:
  void SetUp() override {
    ConnectionTest::SetUp();
    gProcesses.Current = [] { return gRunning; };
    // Process 0 is the test itself and has nowhere to switch to. Any other process goes back to
    // the test, which resumes behind its FiberSwitch in RunAndEnd.
    gProcesses.Yield = [] {
      if (gRunning != 0) FiberSwitch(FiberMain());
    };
  }

  // Until it yields. Then it ends, as it stands.
  void RunAndEnd(void (*main)()) {
    gRunning = 1;
    Fiber* fiber = FiberMake(1 << 18, main);
    FiberSwitch(fiber);
    gRunning = 0;
    // The claims go while the fiber still exists but will never run again. A request made in the
    // name of process 1 afterwards must fail without a new call to the server.
    ReleaseProcessClaims(1);
    // What is released for it doesn't wait for the server.
    const size_t calls = server.Calls().size();
    gLinkHost.Current().process = 1;
    EXPECT_EQ(sendxrequest(req_annultrans).Error(), kZvNetConnectionLost);
    EXPECT_EQ(server.Calls().size(), calls);
    gLinkHost.Current().process = 0;
    DestroyProcessValues(1);
    FiberDelete(fiber);
  }

  static inline ProcessNumber gRunning = 0;
};

TEST_F(EndingProcessTest, LeavesTheConnectionToTheNext) {
  // Called on the test's own stack before another fiber is made, since the Yield hook switches to
  // what it returns.
  FiberMain();
  server.Answer(req_saverec, "for the one that ended");
  // The request stops at a receive that is still pending. The server keeps a pointer to that call
  // block and fills it later, so the block has to outlive the process.
  server.hangs = true;
  RunAndEnd([] { std::ignore = sendxrequest(req_saverec, "record"); });
  server.hangs = false;
  server.Answer(req_hello, "next");
  EXPECT_EQ(sendxrequest(req_hello).Bytes(), "next");

  // In the middle of a query whose window lets others run.
  gDialogHost.UpdateProgress = [](int32_t, int32_t) {
    gProcesses.Yield();
    return true;
  };
  server.AnswerWith(req_search, {server.Header(0, 4), server.Longs({9}), server.Header(0, 1),
                                 server.Header(0, -1), server.Longs({0, 8, 0, 5})});
  RunAndEnd([] { std::ignore = ProgressRequest().Run(req_search, "query"); });
  server.Answer(req_hello, "next");
  EXPECT_EQ(sendxrequest(req_hello).Bytes(), "next");
  // The 0 was sent by the query itself. The -1 stops the abandoned work, and the request after it
  // still gets its own reply.
  EXPECT_EQ(server.Answers(), (std::vector<int16_t>{0, -1})) << "nobody wants the rest";
}

}  // namespace
}  // namespace zv
