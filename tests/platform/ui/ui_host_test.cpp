/*
 * Checks what ends or runs inside a wait of the host: a watched socket, a signal, timers and
 * deferred work. Most tests arm one of these, wait, and then look at TickCount or a log; the first
 * one only reads a screen description from ZV_SCREEN. HostWait counts in microseconds and
 * TickCount sixty to the second, so a wait of 500000 lasts about 30 ticks.
 */
#include "platform/ui/ui_host.h"

#include <sys/socket.h>
#include <unistd.h>

#include <csignal>

#include "platform/base/fiber.h"
#include "platform/files/process.h"
#include "platform/ui/socket_waits.h"
#include "tests/platform/ui/ui_fixture.h"

namespace zv {
namespace {

using HostTest = UiTest;

TEST_F(HostTest, EnvironmentDescribesTheScreen) {
  struct Case {
    const char* screen;
    int16_t width, height;
    double scale;
    bool fixed, headless;
  };
  // What a description leaves out keeps its default: "headless" alone still gives 1280 by 800 at
  // scale 1.
  for (const Case& c : {Case{"1024x768", 1024, 768, 1, false, false},
                        {"1280x800@1.5,fixed", 1280, 800, 1.5, true, false},
                        {"900x700,headless,fixed", 900, 700, 1, true, true},
                        {"headless", 1280, 800, 1, false, true}}) {
    setenv("ZV_SCREEN", c.screen, 1);
    const HostConfig config = HostConfigFromEnvironment();
    EXPECT_EQ(config.width, c.width) << c.screen;
    EXPECT_EQ(config.height, c.height) << c.screen;
    EXPECT_EQ(config.scale, c.scale) << c.screen;
    EXPECT_EQ(config.fixedSize, c.fixed) << c.screen;
    EXPECT_EQ(config.headless, c.headless) << c.screen;
  }
}

TEST_F(HostTest, ReadableSocketEndsAWait) {
  int ends[2];
  ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
  HostWatchSocket(ends[0], SocketWatch::kBytes);
  EXPECT_FALSE(HostSocketReady());
  ASSERT_EQ(write(ends[1], "x", 1), 1);
  EXPECT_TRUE(HostSocketReady());
  uint32_t start = TickCount();
  // The byte is never read, so the socket stays ready. With this set, the wait ends within 2 ticks
  // of a possible 600.
  gServesSockets = true;
  HostWait(10000000);
  gServesSockets = false;
  EXPECT_LT(TickCount() - start, 2u);
  HostTrackStep(500);
  EXPECT_GE(TickCount() - start, 28u) << "a menu or dialog reads nothing, and must not spin";
  start = TickCount();
  HostWatchSocket(ends[0], SocketWatch::kNothing);
  EXPECT_FALSE(HostSocketReady());
  HostWait(500000);
  EXPECT_GE(TickCount() - start, 28u);
  close(ends[0]);
  close(ends[1]);
}

TEST_F(HostTest, SocketWithRoomEndsAWaitForRoomAlone) {
  int ends[2];
  // The ends must not block, as the loop below fills the buffer until a write fails.
  ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK, 0, ends), 0);
  HostWatchSocket(ends[0], SocketWatch::kRoom);
  EXPECT_TRUE(HostSocketReady());
  const std::string bytes(10000, 'x');
  while (write(ends[0], bytes.data(), bytes.size()) > 0) continue;
  EXPECT_FALSE(HostSocketReady());
  // This gives ends[0] something to read but no room to write, so kRoom stays silent and kBoth
  // answers.
  ASSERT_EQ(write(ends[1], "x", 1), 1);
  EXPECT_FALSE(HostSocketReady());
  HostWatchSocket(ends[0], SocketWatch::kBoth);
  EXPECT_TRUE(HostSocketReady());
  HostWatchSocket(ends[0], SocketWatch::kNothing);
  close(ends[0]);
  close(ends[1]);
}

std::string gFiberLog;
void WaitOnFiber() {
  HostWait(100000);
  gFiberLog += "fiber ";
  FiberSwitch(FiberMain());
}

TEST_F(HostTest, DeferredWorkRunsOnTheMainFiberOnly) {
  Fiber* fiber = FiberMake(200000, WaitOnFiber);
  // The wait inside the fiber must leave this work alone; the later one on the main fiber runs it,
  // hence "fiber " before "work ".
  DeferToWait([] { gFiberLog += FiberCurrent() == FiberMain() ? "work " : "astray "; });
  FiberSwitch(fiber);
  HostWait(100000);
  EXPECT_EQ(gFiberLog, "fiber work ");
  FiberDelete(fiber);
}

// Whoever waited when the signal came has run what the program does about it.
TEST_F(HostTest, ASignalToEndIsHeardByEveryLoop) {
  OnSignal(SIGTERM, [](int) {});
  EXPECT_FALSE(HostMustEnd());
  raise(SIGTERM);
  HostWait(0);
  EXPECT_FALSE(IsSignalWaiting(SIGTERM));
  EXPECT_TRUE(HostMustEnd());
}

TEST_F(HostTest, TimersRunFromWaitsAndMayStopEachOther) {
  std::string log;
  int32_t second = 0;
  HostStartTimer(5, [&] {
    // Runs three times: at lengths 1 and 2 it asks for another 5, at length 3 it returns 0 and
    // ends. The other timer is stopped on the first run, before its turn, so no 'b' appears.
    log += 'a';
    HostStopTimer(second);
    return log.size() < 3 ? 5 : 0;
  });
  second = HostStartTimer(5, [&] {
    log += 'b';
    return 0;
  });
  HostWaitForChange(1000000);
  for (int i = 0; i < 4; ++i) HostWaitForChange(500000);
  EXPECT_EQ(log, "aaa");
}

}  // namespace
}  // namespace zv
