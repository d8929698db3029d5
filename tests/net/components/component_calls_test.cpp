/*
 * Runs the calls of the network layer against a sample component loaded from a module file. The
 * sample echoes messages, so a test can send and then receive on one session without a server.
 * ComponentCalls registers the sample and puts the global hosts back afterwards; ProcessCalls adds
 * a second process, made of a fiber, to show what happens when a call has to wait. Control then
 * passes between the main fiber and that process by explicit switches, so the order of the steps
 * in those tests matters.
 */
#include <gtest/gtest.h>

#include <functional>
#include <tuple>

#include "net/components/component_table.h"
#include "net/components/network_call.h"
#include "net/components/network_host.h"
#include "net/components/server_calls.h"
#include "net/components/stream_calls.h"
#include "platform/base/fiber.h"
#include "platform/files/catalog.h"
#include "tests/support/test_places.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/file.h"

namespace zv {
namespace {

constexpr int16_t kSampleKind = 40;

std::unique_ptr<VLibrary> SampleModule() {
  FSRef file;
  EXPECT_EQ(FSPathMakeRef(TestModuleFolder() + "/SampleNet.zvnet", &file), 0);
  return std::make_unique<VLibrary>(VFile(file));
}

int32_t RegisterSample() {
  std::unique_ptr<VLibrary> code = SampleModule();
  // The entry point is looked up before the library is moved away. The registration takes over the
  // library, whose code the entry belongs to.
  auto* entry = reinterpret_cast<ZvNetEntry>(code->GetProcAddress("ZvFragmentMain"));
  return RegisterNetworkComponent(entry, std::move(code));
}

// A component whose sessions return what they are sent, each after one idle call.
class ComponentCalls : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(RegisterSample(), 0);
    UseNetworkComponent(kSampleKind);
    gNetworkHost.ReportRequestError = [](int32_t error) { gReported = error; };
    gReported = 0;
  }
  void TearDown() override {
    UnloadNetworkComponents();
    gNetworkHost = NetworkHost();
    gProcesses = Processes();
  }

  // Passes on the session alone. FindNetworkComponent gives 1 for the sample, the number that
  // these calls take last.
  static intptr_t Connect() {
    intptr_t address, session, connection;
    EXPECT_EQ(ResolveServerAddress("^anywhere", address, 1), 0);
    EXPECT_EQ(ConnectToServerAddress(address, session, connection, 1), 0);
    return session;
  }

  inline static int32_t gReported;
};

TEST_F(ComponentCalls, FindComponentsByTheirNumberAndKind) {
  PStr<63> name;
  GetNetworkComponentName(1, name);
  EXPECT_TRUE(name.View().starts_with("Sample (")) << name.View();
  GetNetworkComponentName(0, name);
  EXPECT_EQ(name, "");
  EXPECT_EQ(FindNetworkComponent(kSampleKind), 1);
  // No TCP component is registered here, so the kind chosen by UseNetworkComponent in SetUp takes
  // its place.
  EXPECT_EQ(NetworkComponentKindOrDefault(kZvNetTcpKind), kSampleKind);
  // A second component of the same kind is refused and leaves the count at 1.
  EXPECT_EQ(RegisterSample(), kZvNetKindTaken);
  EXPECT_EQ(CountNetworkComponents(), 1);
}

TEST_F(ComponentCalls, WaitForMessages) {
  const intptr_t session = Connect();
  char text[8] = "abc";
  EXPECT_EQ(SendToServerCounted(session, "12", 2, 1), 0);
  EXPECT_EQ(SendToServer(session, text, 3, 1), 0);
  // The messages come back in the order sent. Two bytes overwrite "ab" and the old c stays, which
  // shows that no more than the requested length is written.
  EXPECT_EQ(ReceiveFromServer(session, text, 2, 1), 0);
  EXPECT_STREQ(text, "12c");
  EXPECT_EQ(gReported, 0);
  // The waiting message "abc" has 3 bytes, so asking for 4 fails, and the error also reaches the
  // host.
  EXPECT_EQ(ReceiveFromServer(session, text, 4, 1), kZvNetWrongLength);
  EXPECT_EQ(gReported, kZvNetWrongLength);
  EXPECT_EQ(CloseNetworkSession(session, 1), 0);
}

TEST_F(ComponentCalls, AnswerWithoutAComponent) {
  NetworkCallBlock call{};
  call.selector = kZvNetSend;
  // Starts at 7 so that the 0 below must have been written by the call.
  call.result = 7;
  CallNetworkComponent(call, 0);
  EXPECT_EQ(call.result, 0);

  intptr_t address, session, connection;
  EXPECT_EQ(ResolveServerAddress("^", address, 1), kZvNetNoSuchAddress);
  EXPECT_EQ(ConnectToServerAddress(1, session, connection, 0), kZvNetNoSession);
  EXPECT_EQ(OpenStreamConnection(1, session, connection, 1, false), kZvNetFailed);
}

TEST_F(ComponentCalls, CountAndTimeThemselves) {
  gNetworkStatistics = {};
  gNetworkStatistics.isOn = true;
  const intptr_t session = Connect();
  EXPECT_EQ(SendToServer(session, "abc", 3, 1), 0);
  EXPECT_EQ(gNetworkStatistics.current.calls[kZvNetSend], 1);
  // The sample answers after an idle call, so waiting for the send has to produce at least one.
  EXPECT_GT(gNetworkStatistics.current.calls[kZvNetIdle], 0);
  EXPECT_EQ(gNetworkStatistics.bytesSent, 3);
  // ComponentCalls does not reset the statistics itself, so the test leaves them cleared for those
  // that follow.
  gNetworkStatistics = {};
  CloseNetworkSession(session, 1);
}

// One process beside the main program.
class ProcessCalls : public ComponentCalls {
 protected:
  void SetUp() override {
    ComponentCalls::SetUp();
    // Process 0 is the main fiber and any other fiber counts as process 1, the number that
    // EndProcess releases.
    gProcesses.Current = [] { return FiberCurrent() == FiberMain() ? 0 : 1; };
    gProcesses.Yield = [] { FiberSwitch(FiberMain()); };
    gProcesses.SetIOWaitWord = [](const int32_t* word) { gWaitWord = word; };
  }

  // Until it yields or ends.
  void StartProcess(std::function<void()> main) {
    // Kept in a static because the fiber's entry function captures nothing. The entry switches to
    // the main fiber at its end, which brings control back to StartProcess.
    gMain = std::move(main);
    fProcess = FiberMake(256 * 1024, [] {
      gMain();
      FiberSwitch(FiberMain());
    });
    FiberSwitch(fProcess);
  }
  void EndProcess() {
    // The claims go first, while the fiber still exists; after that its stack is gone.
    ReleaseProcessClaims(1);
    FiberDelete(fProcess);
  }

  inline static std::function<void()> gMain;
  inline static const int32_t* gWaitWord = nullptr;
  Fiber* fProcess = nullptr;
};

TEST_F(ProcessCalls, LetOthersRunWhileTheyWait) {
  const intptr_t session = Connect();
  int16_t result = -1;
  // The send finds its answer pending and yields, so StartProcess returns with result still -1.
  // The idle call from the main fiber then completes it, and the wait word drops to 0. Only the
  // next switch lets the process see that and store its result.
  StartProcess([&] { result = SendToServer(session, "abc", 3, 1); });
  ASSERT_NE(gWaitWord, nullptr);
  EXPECT_EQ(*gWaitWord, kZvNetPending);
  NetworkIdleDefault();
  EXPECT_EQ(*gWaitWord, 0);
  FiberSwitch(fProcess);
  EXPECT_EQ(result, 0);
  EXPECT_EQ(gWaitWord, nullptr);
  EndProcess();
  CloseNetworkSession(session, 1);
}

TEST_F(ProcessCalls, GoOnWhenTheirProcessEnds) {
  const intptr_t session = Connect();
  // The receive outlives its process, so the buffer must not lie on the fiber's stack. Being
  // static it also starts with zeros, which ends the string after three bytes.
  static char text[4];
  StartProcess([&] { std::ignore = ReceiveFromServer(session, text, 3, 1); });
  EndProcess();
  EXPECT_EQ(SendToServer(session, "abc", 3, 1), 0);
  EXPECT_EQ(FinishAbandonedCall(session), 0);
  EXPECT_STREQ(text, "abc");
  EXPECT_EQ(FinishAbandonedCall(session), 0) << "there is none any more";
  CloseNetworkSession(session, 1);
}

TEST(NetworkComponents, TellTheUserWhenThereAreNone) {
  static bool isTold;
  // Set apart from the declaration, because a static is initialised once even if the test is
  // repeated.
  isTold = false;
  gDialogHost.Note = [](PView) { isTold = true; };
  EXPECT_FALSE(LoadNetworkComponents());
  EXPECT_TRUE(isTold);
  gDialogHost = DialogHost();
}

}  // namespace
}  // namespace zv
