/*
 * Runs a registered client, a process that asks the server for methods to execute, against a
 * scripted server and a test clock. The language host is replaced by lambdas that find, permit and
 * run made-up methods and note their parameters in globals. StartProcess calls the client's main
 * function directly, so StartRegisteredClient returns after the client has ended, and a test must
 * script the answers and the reason to stop beforehand.
 */
#include "net/link/registered_client.h"

#include <gtest/gtest.h>

#include <utility>

#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "net/link/server_session.h"
#include "platform/base/clock.h"
#include "platform/files/resources.h"
#include "tests/net/link/scripted_server.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

std::vector<int32_t> gReceived;
bool gMustStop = false;
std::string gProcessName;

class RegisteredClientTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    gReceived.clear();
    gMustStop = false;
    TestClock();
    gProcesses.MustStop = [] { return gMustStop; };
    // Time moves on with the yields, so a wait for the clock comes to an end.
    gProcesses.Yield = [] { TestAdvance(1); };
    // The process runs to its end before its starter goes on.
    gLanguageHost.StartProcess = [](void (*main)(), PView name) {
      gProcessName = name;
      main();
      DestroyProcessValues(0);
      return 7;
    };
    // Print is method 12 and may run, OfOthers is 13 and may not, and 0 means that there is no
    // such method.
    gLanguageHost.FindProjectMethod = [](PView name) -> int16_t {
      return name == "Print" ? 12 : name == "OfOthers" ? 13 : 0;
    };
    gLanguageHost.MayRunMethod = [](int16_t method) { return method != 13; };
    gLanguageHost.RunMethod = [](int16_t method, std::span<TypedValue> parameters) {
      EXPECT_EQ(method, 12);
      // Leaves error 55 behind each time and expects 0 on entry, so the client has to clear the
      // error between two methods.
      EXPECT_EQ(std::exchange(PendingRuntimeError(), 55), 0) << "an error of the last method";
      for (const TypedValue& parameter : parameters) gReceived.push_back(parameter.longint);
    };
  }
  void TearDown() override { CloseServerSession(); }

  // Builds a call as the server sends it: 32 bytes of name, 100 zeros, the count in two bytes,
  // then five bytes for a parameter.
  static std::string Call(const char* method, std::initializer_list<int32_t> parameters) {
    ByteWriter call;
    call.PStringSlot(method, 32);
    call.Zeros(100);
    call.U16(static_cast<uint16_t>(parameters.size()));
    for (const int32_t parameter : parameters) {
      call.U8(kZvLongint);
      call.U32(static_cast<uint32_t>(parameter));
    }
    return std::string(call.View());
  }

  int Count(RequestCode code) const {
    const std::vector<int16_t> codes = server.Codes();
    return static_cast<int>(std::count(codes.begin(), codes.end(), code));
  }

  ScriptedServer server;
};

TEST_F(RegisteredClientTest, RunsWhatItIsAskedForUntilItMustStop) {
  server.Answer(req_getproctoexec, Call("Print", {3, 4}));
  server.Answer(req_getproctoexec, Call("Print", {5}));
  server.Answer(req_getproctoexec, Call("Unknown", {5}));
  server.Answer(req_getproctoexec, Call("OfOthers", {5}));
  std::string damaged = Call("Print", {6});
  // Byte 133 is the low half of the count. Nine parameters would need 134 + 45 = 179 bytes, but
  // the call has 139, so it must not run.
  damaged[133] = 9;  // more parameters than there are
  server.Answer(req_getproctoexec, damaged);
  const uint32_t start = TickCount();
  gRegisteredClientHost.CloseWhatIsLeft = [] { gReceived.push_back(-1); };
  gProcesses.Delay = [](ProcessNumber, int32_t ticks) {
    TestAdvance(ticks);
    // The five scripted calls are followed by two requests without work. Each leads to a delay,
    // and the second delay ends the client, which makes seven requests and at least 2 * 120 ticks.
    static int delays = 0;
    if (++delays == 2) gMustStop = true;
  };
  EXPECT_EQ(StartRegisteredClient("Printer"), 7);
  EXPECT_EQ(ProcessOK(), 1);
  EXPECT_EQ(gProcessName, "Printer");
  // The -1 comes from the cleaning up after a method that ran. The unknown, forbidden and damaged
  // calls add nothing.
  EXPECT_EQ(gReceived, (std::vector<int32_t>{3, 4, -1, 5, -1}));
  EXPECT_EQ(Count(req_registerclient), 1);
  EXPECT_EQ(Count(req_getproctoexec), 7) << "without work it waits for two seconds";
  EXPECT_GE(TickCount() - start, 240u);
  EXPECT_EQ(Count(req_unregisterclient), 1);
  EXPECT_EQ(gRegistration.process, 0);
}

TEST_F(RegisteredClientTest, NeedsTheVariablesOfCompiledCode) {
  static int ends = 0;
  gMustStop = true;
  gLanguageHost.EndCompiledProcess = [] { ++ends; };
  StartRegisteredClient("Printer", true);
  EXPECT_EQ(ends, 1);

  gMustStop = false;
  // When the compiled part cannot start, the client does not register, reports the failed start
  // and has no compiled process to end, so ends stays at 1.
  gLanguageHost.StartCompiledProcess = [] { return false; };
  gLanguageHost.ReportStart = [](bool isRunning) { EXPECT_FALSE(isRunning); };
  StartRegisteredClient("Printer", true);
  EXPECT_EQ(Count(req_registerclient), 0);
  EXPECT_EQ(ends, 1);
}

TEST_F(RegisteredClientTest, MayMarkTheNameOfItsProcess) {
  // A refused registration ends the client before it asks for work, and there is nothing to
  // unregister.
  server.Answer(req_registerclient, {}, -10600);
  StartRegisteredClient("Printer", true);
  EXPECT_EQ(gProcessName, "$Printer");
  EXPECT_EQ(Count(req_getproctoexec), 0) << "the server refused it";
  EXPECT_EQ(Count(req_unregisterclient), 0);
  // Without a name no process is started: the result is 0 and so is OK.
  EXPECT_EQ(StartRegisteredClient(""), 0);
  EXPECT_EQ(ProcessOK(), 0);
}

TEST_F(RegisteredClientTest, TakesNoCallsAnyMoreWhenTheServerRefusesThem) {
  // gMustStop stays false, so it is this error that ends the loop. The client had registered and
  // therefore still unregisters.
  server.Answer(req_getproctoexec, {}, -10605);
  StartRegisteredClient("Printer", true);
  EXPECT_EQ(Count(req_unregisterclient), 1);
}

}  // namespace
}  // namespace zv
