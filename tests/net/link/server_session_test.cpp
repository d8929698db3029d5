/*
 * Follows a client session from its opening to the loss of the server, with a scripted server at
 * the other end. Requests open the session when needed, a refusal closes it, and a broken or
 * silent line ends in an alert that may first ask about unsaved work. No test waits in real time:
 * a request without an answer calls gProcesses.Yield, and that hook advances the clock, runs the
 * network's idle step and decides when the line breaks. The hooks capture nothing, so what they
 * share with a test is static.
 */
#include "net/link/server_session.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <tuple>
#include <utility>

#include "net/components/network_call.h"
#include "net/link/connection_hold.h"
#include "net/link/link_host.h"
#include "net/link/network_alert.h"
#include "net/link/request_link.h"
#include "net/link/server_download.h"
#include "net/link/unsaved_work.h"
#include "net/link/user_host.h"
#include "platform/base/clock.h"
#include "platform/base/memory.h"
#include "tests/net/link/scripted_server.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

class ServerSessionTest : public testing::Test {
 protected:
  void SetUp() override { InstallRequestLink(); }
  void TearDown() override { CloseServerSession(); }

  ScriptedServer server;
};

TEST_F(ServerSessionTest, RefusalsCloseTheSession) {
  // The error may come with its bytes swapped: 0xF3FF turns into 0xFFF3, which is -13, and 0x94FF
  // into 0xFF94, which is -108. Either way the caller gets the plain error and no session stays
  // open.
  struct {
    int16_t word, error;
  } const cases[] = {{5, 5}, {-13, -13}, {int16_t(0xF3FF), -13}, {int16_t(0x94FF), -108}};
  for (const auto& [word, error] : cases) {
    server.firstWord = word;
    EXPECT_EQ(OpenServerConnection(1), error);
    EXPECT_EQ(GetLastRequestError(), error);
    EXPECT_EQ(server.OpenSessions(), 0);
  }
}

TEST_F(ServerSessionTest, VersionsMustFitOnBothSides) {
  constexpr uint32_t kOwn = 0xF0010807;
  // The low half of our own version is 0x0807: a server with 0x0806 is accepted, one with 0x0804
  // refused. An oldest client equal to our version still lets us in, one higher doesn't.
  struct {
    uint32_t server, oldestClient;
    bool servesBuiltClients;
    int16_t error;
  } const cases[] = {
      {0x00000806, kOwn, false, 0},  // the low half decides
      {kOwn, kOwn + 1, false, kWrongVersionError},
      {0xF0010804, 0, false, kWrongVersionError},
      {kOwn, kOwn, true, kBuiltClientsOnlyError},
  };
  for (const auto& test : cases) {
    // The identity takes 32 bytes, 2 + 4 + 4 + 18 + 1 + 3. An answer cut short, like the five
    // bytes at the end, counts as a wrong version.
    ByteWriter identity;
    identity.U16(0);
    identity.U32(test.server);
    identity.U32(test.oldestClient);
    identity.Zeros(18);
    identity.U8(test.servesBuiltClients);
    identity.Zeros(3);
    server.identity = identity.View();
    EXPECT_EQ(OpenServerConnection(1), test.error);
    EXPECT_EQ(server.OpenSessions(), test.error == 0);
    CloseServerSession();
  }
  server.identity = "short";
  EXPECT_EQ(OpenServerConnection(1), kWrongVersionError);
}

TEST_F(ServerSessionTest, UserIsSentAndDroppedWhenRefused) {
  static int dropped = 0;
  gUserHost.Identity = [](ProcessNumber) { return UserIdentity{"Ann", "scrambled"}; };
  gUserHost.DropUser = [](ProcessNumber) { ++dropped; };
  gLinkHost.Current().processName = "Import";
  ASSERT_EQ(OpenServerConnection(1), 0);
  ASSERT_TRUE(SendClientIdentity());

  // The opening call names no user, so its second slot is empty. The user's two strings and the
  // process name follow in the next call, once the session is open.
  ByteReader first(server.Calls()[0].body), later(server.Calls()[1].body);
  first.Skip(32);
  EXPECT_EQ(first.PStringSlot(32), "ZvC");
  EXPECT_EQ(first.PStringSlot(32), "");
  later.Skip(32);
  EXPECT_EQ(later.PStringSlot(32), "Ann");
  EXPECT_EQ(later.PStringSlot(32), "scrambled");
  EXPECT_EQ(later.PStringSlot(32), "Import");
  EXPECT_EQ(later.Left(), 2u);

  server.Answer(req_sendid2, {}, -9978);
  EXPECT_FALSE(SendClientIdentity());
  EXPECT_EQ(dropped, 1);
  EXPECT_EQ(server.OpenSessions(), 1) << "the process goes on without a user";
}

TEST_F(ServerSessionTest, FirstRequestOfARefusedUserLeavesNoSession) {
  // Here the request itself opens the session and sends the identity, so a refusal closes it
  // again, unlike after a direct SendClientIdentity. The next request connects anew and succeeds.
  server.Answer(req_sendid2, {}, -9978);
  EXPECT_EQ(sendxrequest(req_hello).Error(), -9978);
  EXPECT_EQ(server.OpenSessions(), 0);
  EXPECT_EQ(sendxrequest(req_hello).Error(), 0);
}

// What the server keeps for the application's, such as selections, isn't the process's.
TEST_F(ServerSessionTest, ProcessesThatConnectWhenTheyNeedToShareNoConnection) {
  static LinkState own;
  own.process = 2;
  // The application's process makes the first session. Once the hooks are swapped, requests count
  // as process 2's: its hello passes without a session of its own, its getres opens one, and
  // resetting its connection closes that one alone.
  ASSERT_EQ(sendxrequest(req_getres).Error(), 0);
  gLinkHost.Current = []() -> LinkState& { return own; };
  gProcesses.Current = [] { return own.process; };
  ConnectWhenNeeded();
  EXPECT_EQ(sendxrequest(req_hello).Error(), 0);
  EXPECT_EQ(server.OpenSessions(), 1) << "it has asked for nothing yet";
  EXPECT_EQ(sendxrequest(req_getres).Error(), 0);
  EXPECT_EQ(server.OpenSessions(), 2);
  own.connection.reset();
  EXPECT_EQ(server.OpenSessions(), 1);
}

// Plays a user who presses one button: Step reports it once and then says that the dialog is
// closed. What the tests look at is static because it must outlive the dialog, which belongs to
// its opener.
struct AlertDialog final : Dialog {
  void SetText(const char* object, PView text) override {
    if (PView(object) == "mess0") shown = text;
  }
  PStr<255> GetText(const char*) override { return {}; }
  void SetLong(const char*, int32_t) override {}
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char* object, bool enabled) override {
    if (!enabled) disabled.insert(object);
  }
  bool Step(PStr<31>& hit) override {
    // Meanwhile others find out that the server is gone.
    EXPECT_EQ(sendxrequest(req_getres).Error(), kZvNetConnectionLost);
    hit = button;
    return std::exchange(isOpen, false);
  }
  bool WasCancelled() override { return false; }

  bool isOpen = true;
  static inline std::string shown;
  static inline std::set<std::string> disabled;
  static inline const char* button = "bok";
};

TEST_F(ServerSessionTest, UserIsAskedOnceWhenTheServerIsGone) {
  static int alerts = 0, quits = 0;
  static bool mustStop = false;
  gProcesses.MustStop = [] { return mustStop; };
  gProcesses.RequestStop = [](ProcessNumber) { mustStop = true; };
  gLinkHost.QuitWithoutServer = [] { ++quits; };
  gDialogHost.Open = [](const char* form, WindowRef) -> std::unique_ptr<Dialog> {
    EXPECT_STREQ(form, "alertrequest");
    ++alerts;
    return std::make_unique<AlertDialog>();
  };
  std::ignore = sendxrequest(req_hello);
  server.errors = {kZvNetConnectionLost};
  EXPECT_EQ(sendxrequest(req_saverec, "record").Error(), kZvNetConnectionLost);
  EXPECT_EQ(AlertDialog::shown, "-10002");
  EXPECT_EQ(AlertDialog::disabled, std::set<std::string>{"bok"})
      << "there is nothing to go on with";
  EXPECT_TRUE(mustStop && ErrorReportedFlag() && StopFlag());
  EXPECT_EQ(PendingRuntimeError(), kZvNetConnectionLost);

  // With the stop cleared, only the state of the dead connection can keep the second alert away.
  mustStop = false;
  EXPECT_EQ(sendxrequest(req_saverec, "record").Error(), kZvNetConnectionLost);
  EXPECT_EQ(alerts, 1) << "the connection stays dead, and the user knows";

  AlertDialog::button = "bquit";
  // Closing the session ends that state, so -1 raises the second alert, while kZvNetReconnected
  // raises none.
  CloseServerSession();
  ReportRequestError(-1);
  EXPECT_EQ(quits, 1);
  ReportRequestError(kZvNetReconnected);
  EXPECT_EQ(alerts, 2);
}

// As the main loop does while processes wait.
void ListenFor(int seconds) {
  // The idle step runs after each half second because silence counts only while somebody listens;
  // one long advance wouldn't do.
  for (int i = 0; i < 2 * seconds; ++i) {
    TestAdvance(kTicksPerSecond / 2);
    NetworkIdleDefault();
  }
}

TEST_F(ServerSessionTest, WhoGaveUpASilentServerOpensTheDatabaseAnewWhenItIsBack) {
  static ScriptedServer& silent = server;
  static int reopened = 0;
  gLinkHost.ReopenDatabase = [] { ++reopened; };
  gDialogHost.Open = [](const char*, WindowRef) -> std::unique_ptr<Dialog> {
    return std::make_unique<AlertDialog>();
  };
  AlertDialog::button = "bretry";
  std::ignore = sendxrequest(req_hello);
  gCurrentServer.reconnects = true;
  TestClock();
  gProcesses.Current = [] { return ProcessNumber{1}; };
  gProcesses.MaySwitch = [] { return true; };
  // Each Yield passes six seconds of silence until GiveUpSilentServer agrees. The hook then breaks
  // the line, and the idle step brings the loss to the waiting request. The check of hangs keeps
  // this from happening twice.
  gProcesses.Yield = [] {
    ListenFor(6);
    if (!silent.hangs || !GiveUpSilentServer(1)) return;
    silent.hangs = false;
    silent.errors = {kZvNetConnectionLost};
    NetworkIdleDefault();
  };
  server.hangs = true;
  EXPECT_EQ(sendxrequest(req_saverec, "record").Error(), kZvNetConnectionLost);
  EXPECT_EQ(reopened, 1) << "its session is closed, whatever else the line carries";
}

TEST_F(ServerSessionTest, AnnouncedBytesThatNeverComeEndTheConnection) {
  static ScriptedServer& silent = server;
  static int32_t waited = 0;
  // The answer announces 100 bytes and brings none. The server may hang only after Begin has taken
  // the announcement.
  server.AnswerWith(req_getresmap, {server.Header(0, 4), server.Longs({100})});
  ServerDownload download;
  EXPECT_EQ(download.Begin({req_getresmap}).Error(), 0);
  TestClock();
  gProcesses.Current = [] { return ProcessNumber{1}; };
  gProcesses.MaySwitch = [] { return true; };
  // Comparing the sessions before and after shows in which round the download is given up. It is
  // the third, so the limit lies above 20 and at most at 30 seconds.
  gProcesses.Yield = [] {
    const int sessions = silent.OpenSessions();
    ListenFor(10);
    waited += 10;
    GiveUpMissingPieces();
    if (silent.OpenSessions() == sessions) return;
    silent.hangs = false;
    silent.errors = {kZvNetConnectionLost};
    NetworkIdleDefault();
  };
  server.hangs = true;
  NetworkIdleDefault();
  char piece[100];
  EXPECT_EQ(download.ReceiveServerBytes(piece, sizeof piece), kZvNetConnectionLost);
  EXPECT_EQ(waited, 30) << "a line that breaks is back earlier";
}

// A dialog of the platform holds up who would take the answer.
TEST_F(ServerSessionTest, TheServerIsNotSilentWhileNobodyListens) {
  static ScriptedServer& answering = server;
  std::ignore = sendxrequest(req_hello);
  TestClock();
  gProcesses.Current = [] { return ProcessNumber{1}; };
  gProcesses.MaySwitch = [] { return true; };
  gProcesses.Yield = [] {
    ListenFor(2);
    // A minute passes without the idle step, so nobody could have noticed an answer. It must not
    // count as silence, and the two seconds before are too few to give up.
    TestAdvance(60 * kTicksPerSecond);
    EXPECT_FALSE(GiveUpSilentServer(1));
    GiveUpSilentServers(kTicksPerSecond);
    answering.hangs = false;
    NetworkIdleDefault();
    EXPECT_FALSE(GiveUpSilentServer(1)) << "nor right behind it";
  };
  server.hangs = true;
  EXPECT_EQ(sendxrequest(req_hello).Error(), 0);
}

// Leaves the alert with Escape or a button, until the second question.
struct Leaving final : Dialog {
  static std::unique_ptr<Dialog> Open(const char* form, WindowRef) {
    opened.emplace_back(form);
    return std::make_unique<Leaving>();
  }
  void SetText(const char*, PView) override {}
  PStr<255> GetText(const char*) override { return {}; }
  void SetLong(const char*, int32_t) override {}
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char*, bool) override {}
  bool Step(PStr<31>& hit) override {
    hit = button;
    if (hit == "bcopy") button = "";  // pressed once
    return !hit.IsEmpty() && opened.back() == "alertrequest";
  }
  // The question is cancelled while fewer than four dialogs have been opened. The first "danger"
  // is the second dialog and leads back to the alert; the next is the fourth and is confirmed.
  bool WasCancelled() override { return opened.size() < 4; }
  static inline std::vector<std::string> opened;
  static inline const char* button;
};

TEST_F(ServerSessionTest, WhatWasTypedIsDroppedOnlyAfterAQuestion) {
  RegisterUnsavedWork({.text = [] { return std::string("typed"); }});
  gDialogHost.Open = Leaving::Open;
  for (const char* button : {"", "bquit"}) {
    Leaving::button = button;
    Leaving::opened.clear();
    ReportRequestError(kZvNetConnectionLost);
    EXPECT_EQ(Leaving::opened,
              (std::vector<std::string>{"alertrequest", "danger", "alertrequest", "danger"}))
        << button;
  }
}

TEST_F(ServerSessionTest, APastedPictureStaysInTheClipboardBesideWhatWasTyped) {
  RegisterUnsavedWork({.text = [] { return std::string("typed"); }});
  gDialogHost.Open = Leaving::Open;
  Leaving::button = "bcopy";
  ClearClipboard();
  // The picture goes in first: copying the typed text must add TEXT beside it without clearing the
  // clipboard.
  PutClipboardData(5, "PICT"_4, "photo");
  ReportRequestError(kZvNetConnectionLost);
  const auto inClipboard = [](OSType type) {
    const OwnedHandle data(NewHandle(0));
    return std::string(*data, std::max(GetClipboardData(data.get(), type), 0));
  };
  EXPECT_EQ(inClipboard("TEXT"_4), "typed");
  EXPECT_EQ(inClipboard("PICT"_4), "photo");
}

// Escape ends the process alone, unless it is the application's. What other processes leave is kept
// for the next connection.
TEST_F(ServerSessionTest, WhatNoTextCanHoldIsDroppedOnlyAfterAQuestion) {
  RegisterUnsavedWork({.isThere = [] { return true; }});
  gDialogHost.Open = Leaving::Open;
  for (const char* button : {"", "bquit"}) {
    Leaving::button = button;
    Leaving::opened.clear();
    ReportRequestError(kZvNetConnectionLost);
    EXPECT_EQ(Leaving::opened,
              (std::vector<std::string>{"alertrequest", "danger", "alertrequest", "danger"}))
        << button;
  }
  // With another state as the application's, the reporting process is an ordinary one, and Escape
  // brings one alert and no question. The usual hook is put back before TearDown closes the
  // session.
  const auto usual = std::exchange(gLinkHost.Application, []() -> LinkState& {
    static LinkState application;
    return application;
  });
  Leaving::opened.clear();
  Leaving::button = "";
  ReportRequestError(kZvNetConnectionLost);
  EXPECT_EQ(Leaving::opened, std::vector<std::string>{"alertrequest"});
  gLinkHost.Application = usual;
}

}  // namespace
}  // namespace zv
