/*
 * Connects a test to its own server process, opens the structure of its small database, and lets a
 * second program do the same beside it. What the program needs once is prepared once, while SetUp
 * and TearDown connect and disconnect for each test. Tests also call Disconnect and Connect
 * themselves to read back what was stored. OtherProgram forks a child that waits for a byte on one
 * pipe, runs its next step and answers on the other, so the steps of both programs have a fixed
 * order.
 */
#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>
#include <utility>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "net/components/component_table.h"
#include "net/components/server_calls.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "net/link/network_alert.h"
#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "net/tcp/tcp_entry.h"
#include "platform/files/resources.h"
#include "tests/support/child_process.h"
#include "tests/support/program_place.h"
#include "tests/support/server_process.h"
#include "toolbox/core/swap_templates.h"

namespace zv {

inline std::string Text(Handle data) {
  // A missing resource gives "none" and an empty one "", so a test can tell them apart.
  return data ? std::string(*data, static_cast<size_t>(GetHandleSize(data))) : "none";
}

// The structure of a small database on a server with these options, without its tables and records.
class StructureResourcesTest : public testing::TestWithParam<std::vector<std::string>> {
 protected:
  static void SetUpTestSuite() {
    // Derived suites call this too and share the flag.
    if (std::exchange(gIsReady, true)) return;
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    MoveTestProgram();
  }
  void SetUp() override { Connect(); }
  void TearDown() override { Disconnect(); }

  void Connect() const {
    InstallTcpComponent();
    InstallRequestLink();
    static const bool isInstalled = (InstallPseudoResources(), true);
    ASSERT_TRUE(isInstalled);
    ASSERT_TRUE(LoadNetworkComponents());
    ASSERT_TRUE(ConnectToServer({"", server.Address(), kZvNetTcpKind}));
    ASSERT_TRUE(RunDatabaseOpenStep(kOpenStructureFile));
  }
  // From then on this program hears what others change.
  static void LogIn() {
    gDatabaseIsOpen = true;
    ASSERT_EQ(SendUserIdentity({.name = "Designer", .password = {}}), 0);
  }
  static void Disconnect() {
    RunDatabaseCloseSteps(kCloseStructureFiles, kUnloadNetwork, false);
    CloseServerSession();
    FreeServerAddress(std::exchange(gCurrentServer.address, 0), DefaultNetworkComponent());
    UnloadNetworkComponents();
  }

  // Another program, which connects and then does one thing after the other when told. Make it
  // while this one isn't connected: they would share the connection.
  class OtherProgram {
   public:
    OtherProgram(const StructureResourcesTest& test, std::vector<void (*)()> steps) {
      EXPECT_EQ(pipe(fOrders), 0);
      EXPECT_EQ(pipe(fAnswers), 0);
      // The pipes must exist before the fork, or the two programs wouldn't share them.
      fProcess = ForkChild();
      if (fProcess != 0) return;
      char order;
      for (const auto step : steps) {
        if (read(fOrders[0], &order, 1) != 1) break;
        if (!StructurePseudoResFile()) test.Connect();
        step();
        if (write(fAnswers[1], &order, 1) != 1) break;
      }
      // The child never leaves the constructor, and a failed check in it becomes a nonzero status
      // for the destructor.
      _exit(testing::Test::HasFailure());
    }
    ~OtherProgram() {
      int status = 0;
      // Each step must have been ordered before, or the child still waits for an order and this
      // wait doesn't end.
      waitpid(fProcess, &status, 0);
      EXPECT_EQ(status, 0);
    }
    void DoNext() const {
      char answer = 0;
      EXPECT_EQ(write(fOrders[1], &answer, 1), 1);
      EXPECT_EQ(read(fAnswers[0], &answer, 1), 1);
    }

   private:
    int fOrders[2], fAnswers[2];
    pid_t fProcess;
  };

  static inline bool gIsReady = false;
  ServerProcess server{ServerProcess::kSmallDatabase, GetParam()};
};

}  // namespace zv
