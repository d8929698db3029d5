// The whole program without a window, and its application process.
#pragma once

#include <gtest/gtest.h>

#include <utility>

#include "app/install.h"
#include "forms/look/look_manager.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "net/components/component_table.h"
#include "net/components/server_calls.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "net/link/server_session.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_host.h"
#include "tests/support/server_process.h"
#include "toolbox/core/swap_templates.h"

namespace zv {

// Brings up the program inside a test and runs a function in its application process. SetUp starts
// the host first and the scheduler last; TearDown disposes of the process tables before it unloads
// the network components. RunApplication starts a process that opens the database, calls the
// test's function and waits for the quit message. Meanwhile the test turns the main loop through
// PassUntil, sends that message and watches the process end. gOpened tells afterwards whether the
// database was opened.
class ProgramTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(HostStart());
    InstallProgram();
    CreateLookManager();  // what takes long on a busy machine shows its progress
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    ASSERT_TRUE(LoadNetworkComponents());
    InitScheduler();
  }
  void TearDown() override {
    DisposeProcessTables();
    // Only who has made it can free it.
    if (const intptr_t address = std::exchange(gCurrentServer.address, 0))
      FreeServerAddress(address, DefaultNetworkComponent());
    UnloadNetworkComponents();
    DeleteLookManager();
  }

  // As the application's process does: opens the database, runs `work` and waits until it is asked
  // to quit.
  static void RunApplication(const ServerProcess& server, void (*work)()) {
    // The lambda for `.main` captures nothing, so the connection and the function reach it through
    // statics. They are assigned below and not initialized here, as an initializer would keep the
    // values of the first call.
    static ConnectionBlock place;
    static void (*task)();
    place = {"", server.Address(), kZvNetTcpKind};
    task = work;
    gOpened = false;
    const ProcessNumber application = StartProcess({.main =
                                                        [] {
                                                          gOpened = OpenDatabase(place);
                                                          if (gOpened) task();
                                                          WaitForQuit();
                                                          Close();
                                                        },
                                                    .name = "Application",
                                                    .kind = kApplicationProcess});
    ASSERT_EQ(application, kApplicationProcessNumber);
    ASSERT_TRUE(PassUntil([] { return GetProcessState(1) == kProcessWaitsForEvent; }));
    PostProcessMessage(application, kQuitMessage);
    ASSERT_TRUE(PassUntil([] { return !IsProcessInUse(1); }));
  }

  static void WaitForQuit() {
    EventRecord event;
    do {
      // Other events are passed over, so nothing but the quit message ends the loop.
      WaitProcessEvent(kEveryEvent, event);
    } while (event.what != kProcessMessage || static_cast<uint32_t>(event.message) != kQuitMessage);
  }

  static void Close() {
    RunDatabaseCloseSteps(kStopRegisteredClientStep, kDatabaseCloseSteps, true);
    gDatabaseIsOpen = false;
    CloseServerSession();
  }

  static bool PassUntil(bool (*condition)()) {
    // After 30 seconds the condition is asked once more, so one that comes true in the last pass
    // still counts.
    const uint32_t end = TickCount() + 30 * kTicksPerSecond;
    while (!condition() && TickCount() < end) MainLoop();
    return condition();
  }

  static inline bool gOpened = false;
};

}  // namespace zv
