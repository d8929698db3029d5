// The structure of a database on the local server, in either byte order.

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_chain.h"
#include "data/pseudores/pseudo_res_custom.h"
#include "net/components/component_table.h"
#include "net/link/database_open.h"
#include "net/link/hooks.h"
#include "net/link/network_alert.h"
#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "net/tcp/tcp_entry.h"
#include "platform/resources.h"
#include "tests/support/program_place.h"
#include "tests/support/server_process.h"
#include "toolbox/core/hooks.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

std::string Text(Handle data) {
  return data ? std::string(*data, static_cast<size_t>(GetHandleSize(data))) : "none";
}

class StructureResourcesTest : public testing::TestWithParam<std::vector<std::string>> {
 protected:
  static void SetUpTestSuite() {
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
  static void Disconnect() {
    RunDatabaseCloseSteps(kCloseStructureFiles, kUnloadNetwork, false);
    CloseServerSession();
    UnloadNetworkComponents();
  }

  // Another program, which connects and then does one thing after the other when told. Make it
  // while this one isn't connected: they would share the connection.
  class OtherProgram {
   public:
    OtherProgram(const StructureResourcesTest& test, std::vector<void (*)()> steps) {
      EXPECT_EQ(pipe(fOrders), 0);
      EXPECT_EQ(pipe(fAnswers), 0);
      fProcess = fork();
      if (fProcess != 0) return;
      char order;
      for (const auto step : steps) {
        if (read(fOrders[0], &order, 1) != 1) break;
        if (!StructurePseudoResFile()) test.Connect();
        step();
        if (write(fAnswers[1], &order, 1) != 1) break;
      }
      _exit(testing::Test::HasFailure());
    }
    ~OtherProgram() {
      int status = 0;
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

  ServerProcess server{ServerProcess::kSmallDatabase, GetParam()};
};

INSTANTIATE_TEST_SUITE_P(Servers, StructureResourcesTest,
                         testing::Values(std::vector<std::string>{},
                                         std::vector<std::string>{"--order=little"}),
                         [](const auto& info) {
                           return info.param.empty() ? "Ours" : "OtherOrder";
                         });

TEST_P(StructureResourcesTest, AreReadChangedNamedAndRemoved) {
  const Handle structure = gStructure.GetResource("PRZv"_4, 0);
  ASSERT_TRUE(structure);
  EXPECT_EQ(HPtr<be16>(structure)[0], 1) << "tables";
  EXPECT_EQ(HPtr<be16>(structure)[5], 4444);
  EXPECT_EQ(Text(gStructure.GetResource("WNZv"_4, 0)).substr(0, 6), "\5Firms");

  const int16_t id = gStructure.UniqueId("schd"_4);
  EXPECT_GT(id, 0);
  EXPECT_EQ(gStructure.PutResource("schd"_4, id, std::string_view("\1\2\3\4", 4)), 0);
  EXPECT_TRUE(SetPseudoResourceName("schd"_4, id, "Mine"));
  EXPECT_EQ(GetPseudoResourceName("schd"_4, id), "Mine");
  EXPECT_EQ(GetPseudoResIDByName("schd"_4, "mine"), id);

  Disconnect();
  Connect();
  EXPECT_EQ(Text(gStructure.GetResource("schd"_4, id)), "\1\2\3\4");
  EXPECT_EQ(GetPseudoResourceSize("schd"_4, id), 4);
  EXPECT_EQ(GetPseudoResourceName("schd"_4, id), "Mine");
  EXPECT_EQ(gStructure.RemoveResource("schd"_4, id), 0);
  EXPECT_EQ(gStructure.GetResource("schd"_4, id), nullptr);
}

TEST_P(StructureResourcesTest, UsersOwnFormsLieInAFileBesideIt) {
  CPseudoCustResFile* custom = gPseudoResManager.StructureFile()->CustomFile();
  ASSERT_TRUE(custom);
  EXPECT_EQ(custom->GetResource({"FOZv"_4, 1}), nullptr);
  EXPECT_TRUE(custom->AddResource(OwnedHandle(NewHandleOf("FORMs", 5)), {"FOZv"_4, 1}));
  EXPECT_EQ(GetPseudoResource("FOZv"_4, 1), nullptr) << "searches don't see it";
  EXPECT_NE(FindPseudoResFileOfHandle(custom->Peek({"FOZv"_4, 1})), 0);
  Disconnect();
  Connect();
  custom = gPseudoResManager.StructureFile()->CustomFile();
  EXPECT_EQ(Text(custom->GetResource({"FOZv"_4, 1})), "FORMs");
}

TEST_P(StructureResourcesTest, TwoProgramsEditInTurnAndSeeEachOthersChanges) {
  ASSERT_EQ(gStructure.PutResource("schd"_4, 5, std::string_view("\0\1", 2)), 0);
  Disconnect();
  const OtherProgram other(*this, {[] {
                                     bool lockedByOther;
                                     const Handle settings =
                                         GetPseudoResourceForEdit("schd"_4, 5, lockedByOther);
                                     EXPECT_FALSE(lockedByOther);
                                     (*settings)[1] = 2;
                                     EXPECT_TRUE(WritePseudoResource(settings));
                                   },
                                   [] { EXPECT_TRUE(UnloadPseudoResource("schd"_4, 5)); }});
  Connect();
  other.DoNext();
  {
    const EditLock lock("schd"_4, 5);
    EXPECT_TRUE(lock.IsHeldByOther());
    EXPECT_NE(GetPseudoResourceLockOwner("schd"_4, 5), 0);
  }
  EXPECT_EQ(Text(GetPseudoResource("schd"_4, 5)), std::string("\0\2", 2));
  other.DoNext();
  const EditLock lock("schd"_4, 5);
  EXPECT_TRUE(lock.IsHeld());
}

}  // namespace
}  // namespace zv
