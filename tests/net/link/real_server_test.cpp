// The link with the local server, over TCP.

#include <gtest/gtest.h>

#include <tuple>
#include <utility>
#include <vector>

#include "net/components/component_table.h"
#include "net/link/connect_flow.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "net/link/link_host.h"
#include "net/link/network_alert.h"
#include "net/link/progress_request.h"
#include "net/link/query_lines.h"
#include "net/link/registered_client.h"
#include "net/link/request_link.h"
#include "net/link/server_choice.h"
#include "net/link/server_session.h"
#include "net/link/user_host.h"
#include "net/tcp/tcp_entry.h"
#include "platform/files/resources.h"
#include "shell/base/locations.h"
#include "tests/support/server_process.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

constexpr int16_t kFirms = 1, kID = 1, kName = 2;

// The name becomes the last part of the test's name; the options go to the server's command line.
struct ServerKind {
  const char* name;
  std::vector<std::string> options;
};

// A test gets a server process of its own with the small database, so records saved by one test do
// not show up in another.
class RealServerTest : public testing::TestWithParam<ServerKind> {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    // Comes before LoadNetworkComponents, which reports failure when there is no component.
    InstallTcpComponent();
    InstallRequestLink();
    ASSERT_TRUE(LoadNetworkComponents());
    UseNetworkComponent(kZvNetTcpKind);
  }
  void TearDown() override {
    CloseServerSession();
    UnloadNetworkComponents();
  }

  ConnectionBlock Place() const { return {"", server.Address(), kZvNetTcpKind}; }

  // The number of the new record.
  static int32_t SaveFirm(int32_t id, std::string_view name) {
    // Room for the length byte and the characters, rounded up to an even size: "Firm" needs 5 and
    // gets 6.
    const auto paddedName = static_cast<uint16_t>((name.size() + 2) / 2 * 2);
    ByteWriter record;
    record.U32(static_cast<uint32_t>(-3));  // a new one
    record.U16(kFirms);
    record.U16(1);
    // The size of the data at the end, a four-byte ID and the padded name: 10 for "Firm".
    record.U16(4 + paddedName);
    record.U16(2);
    record.U16(0);
    // Describes the two fields. The last numbers, 0 and 4, match where the ID and the name begin
    // in the data.
    for (const uint16_t field : {uint16_t{0x0900}, uint16_t{0}}) {
      record.U8(static_cast<uint8_t>(field >> 8));
      record.U8(0);
      record.U16(field == 0 ? 4 : 0);
    }
    record.U32(static_cast<uint32_t>(id));
    record.PStringSlot(name, paddedName);
    const ServerReply reply = sendxrequest(req_saverec, record.View());
    EXPECT_EQ(reply.Error(), 0);
    return reply.Reader().S32();
  }

  static int32_t FindFirms(QueryComparison comparison, int32_t id) {
    TypedValue value{};
    value.type = kZvLongint;
    value.longint = id;
    AddQueryLine(kFirms, 0, kID, comparison, &value);
    // -1 keeps a failed query apart from one that finds nothing.
    return SendQuery(kFirms, true).value_or(-1);
  }

  ServerProcess server{ServerProcess::kSmallDatabase, GetParam().options};
};

INSTANTIATE_TEST_SUITE_P(
    Servers, RealServerTest,
    testing::Values(ServerKind{"Plain", {}}, ServerKind{"OtherByteOrder", {"--order=little"}},
                    ServerKind{"Masked", {"--mask=A1B2C3D4"}}, ServerKind{"Pushing", {"--push"}},
                    ServerKind{"MaskedOtherOrder", {"--order=little", "--mask=A1B2C3D4"}}),
    [](const auto& info) { return info.param.name; });

TEST_P(RealServerTest, SavesFindsAndSorts) {
  ASSERT_TRUE(ConnectToServer(Place()));
  EXPECT_EQ(gCurrentServer.name, "Small");
  // Record numbers start at 0, so the firm with ID 1 gets record 0 and ID 20 gets record 19.
  for (int32_t id = 1; id <= 20; ++id) EXPECT_EQ(SaveFirm(id, "Firm"), id - 1);

  static int32_t selected = 0;
  gLinkHost.TakeSelection = [](int16_t, int32_t count, int32_t, int32_t) { selected = count; };
  // The IDs 16 to 20 are greater than 15.
  EXPECT_EQ(FindFirms(kIsGreater, 15), 5);
  EXPECT_EQ(selected, 5);
  EXPECT_EQ(ProcessOK(), 1);

  AddQueryLine(kFirms, 0, kID, kSortDown);
  std::ignore = SendSort(kFirms);
  EXPECT_EQ(ProcessOK(), 1);
  ByteWriter position;
  // Asks for the first place in the sorted selection. Sorted downwards, that is ID 20, which is
  // record 19.
  position.U32(0);
  position.U16(kFirms);
  EXPECT_EQ(sendxrequest(req_getfic, position.View()).Reader().S32(), 19);
}

std::vector<int> steps;
bool fails = false;

void EnterSteps() {
  steps.clear();
  static bool areEntered = false;
  // The steps stay entered for the rest of the program while this test runs once for each kind of
  // server, so they are entered a single time; the list is cleared on each call.
  if (std::exchange(areEntered, true)) return;
  AtDatabaseOpen(kOpenStructureFile, [] {
    steps.push_back(kOpenStructureFile);
    return GetLastRequestError() == 0;
  });
  AtDatabaseOpen(kLoadTables, [] {
    steps.push_back(kLoadTables);
    return !fails;
  });
  AtDatabaseOpen(kShowDatabase, [] {
    EXPECT_TRUE(gDatabaseIsOpen);
    steps.push_back(kShowDatabase);
    return true;
  });
}

TEST_P(RealServerTest, OpensInStepsAndClosesWhenOneFails) {
  EnterSteps();
  EXPECT_TRUE(OpenDatabase(Place()));
  EXPECT_EQ(steps, (std::vector<int>{kOpenStructureFile, kLoadTables, kShowDatabase}));
  CloseServerSession();

  // The second step now refuses, which must leave neither an open database nor a connection.
  fails = true;
  EXPECT_FALSE(OpenDatabase(Place()));
  EXPECT_FALSE(gDatabaseIsOpen);
  EXPECT_EQ(gLinkHost.Current().connection, nullptr);
  // Later tests that open a database run the same steps, so the refusal has to be taken back.
  fails = false;
}

TEST_P(RealServerTest, NoOtherServerGetsTheSavedLogin) {
  static const ServerProcess* other;
  static ServerProcess* office;
  const ServerProcess second(ServerProcess::kSmallDatabase);
  other = &second;
  office = &server;
  VFile file(*GetSpecialLocation(kFavoritesFolder, true), VText("Office"), kConnectionFileType, 0);
  ASSERT_EQ(WriteConnectionFile(file, {Place(), {"Ann", "secret"}}), 0);
  file.GetPath(gStartupConnectionFile);
  // With the saved server down, the chooser appears. It restarts that server and picks it, and the
  // first login, as Ann, is turned down. The chooser then picks the other server, where the login
  // must come without a name.
  office->Kill();  // until the user has seen that it is down

  static std::vector<std::string> logins;
  gUserHost.LogIn = [](bool asks) {
    logins.emplace_back(gStartupLogin.name.View());
    // The first login fails on purpose, which brings back the chooser; the second goes through
    // without a password.
    return logins.size() > 1 && UserHost::LogInWithoutPassword(asks);
  };
  gShowServerChooser = [](ServerChooser& chooser) {
    if (logins.empty()) office->Restart();
    chooser.GoToPage(kAddressPage);
    chooser.typedName = "Small";
    // Read after the restart, so that the address is the one now in use.
    chooser.typedAddress = (logins.empty() ? office : other)->Address();
    // After two logins the chooser gives up, which keeps a failure from going round for ever.
    return logins.size() < 2;
  };
  EXPECT_TRUE(OpenDatabaseInteractive());
  EXPECT_EQ(logins, (std::vector<std::string>{"Ann", ""}));
  EXPECT_TRUE(gStartupLogin.name.IsEmpty());
}

TEST_P(RealServerTest, CompiledDatabasesNeedTheirCode) {
  gCompiledVariables.AreUsed = [] { return true; };
  EXPECT_FALSE(OpenDatabase(Place()));
  // Put back because it is global and other tests open databases as well.
  gCompiledVariables = {};
}

TEST_P(RealServerTest, PausesWhileTheUserChoosesAreNoSettings) {
  ASSERT_TRUE(OpenDatabase(Place()));
  SetServerParameter(0, 13, 20);
  // Announcing a pause may affect the connection for a while, but the value read back must remain
  // the 20 that was set.
  gDialogHost.ExpectPause(600);
  EXPECT_EQ(ServerParameter(0, 13), 20);
}

TEST_P(RealServerTest, WhatWasAnsweredSurvivesTheEndOfTheServer) {
  ASSERT_TRUE(ConnectToServer(Place()));
  SaveFirm(7, "Kept");
  // The save was answered before the kill, so the record must be found again after the restart.
  server.Kill();
  EXPECT_NE(sendxrequest(req_hello).Error(), 0);
  // Once the first request has failed, the next one reports the lost connection.
  EXPECT_EQ(sendxrequest(req_getfic).Error(), kZvNetConnectionLost);
  server.Restart();
  CloseServerSession();
  ASSERT_TRUE(ConnectToServer(Place()));
  EXPECT_EQ(FindFirms(kIsEqual, 7), 1);
}

}  // namespace
}  // namespace zv
